/*
 * Settles an object's box for each frame from two sources, the optical flow and the detector.
 * myrFuse() scores both with the verifier and merges the detections into clusters; follow() then
 * corrects the flow's box or moves to another place, while findAgain() handles a frame without a
 * flow box. judge() checks the outcome before the counters are updated. Confirmations, counters
 * and the previous result live in the object's state, so frames must come in order, one call for
 * each.
 */
#include "engine/tracker/fusion.h"

#include <algorithm>
#include <cmath>

namespace {

struct Cluster {
    myrRect box;
    float score;
};

using Detections = std::vector<DetectionScaleResult>;
using Clusters = std::vector<Cluster>;

void verifyFlow(const myrFusionInput& input, MYRResult& flow)
{
    // The box from optical flow counts as verified when its score is above 0.05. For a detection, a score
    // above 0 is enough.
    constexpr float surplus = 0.05f;
    if (flow.box.empty())
        return;
    flow.confidence = 1;
    if (input.patches)
        flow.confidence = myrVerifierCheckBox(*input.patches, input.scales, flow.box, input.window).score;
    flow.verified = flow.confidence > surplus;
}

// Returns the detections that the verifier accepts, with its scores. When there are more than it checks,
// input.detections is sorted, the best first: the learning also takes only the first ones.
Detections keepVerified(const myrFusionInput& input)
{
    Detections& all = input.detections;
    if (all.size() > myrMaxVerified)
        std::stable_sort(all.begin(), all.end(),
                         [](const auto& a, const auto& b) { return a.score > b.score; });
    // The copy receives the verifier's scores, while input.detections keeps the detector's.
    // Sorting must come before this cut, or better detections beyond the limit would be lost.
    Detections kept(all.begin(), all.begin() + std::min<ptrdiff_t>(all.size(), myrMaxVerified));
    if (input.patches)
        myrVerifierCheckCandidates(*input.patches, input.scales, kept);
    else
        for (DetectionScaleResult& detection : kept)
            detection.score = 1;
    return kept;
}

bool awaitsConfirmation(const MYRObjectState& state)
{
    return std::any_of(std::begin(state.confirmations), std::end(state.confirmations),
                       [](bool flag) { return flag; });
}

// Merges detections into at most two clusters. Each takes the best remaining detection and all that intersect
// it; its box is their weighted mean.
Clusters cluster(Detections detections)
{
    Clusters clusters;
    while (clusters.size() < 2) {
        const auto seed = std::max_element(detections.begin(), detections.end(),
                                           [](const auto& a, const auto& b) { return a.score < b.score; });
        if (seed == detections.end() || seed->score <= 0)
            break;
        // A copy is needed because the partition moves elements, after which seed may point to
        // another detection. The members end up at the back, where they can be erased together.
        const DetectionScaleResult best = *seed;
        const auto members =
            std::stable_partition(detections.begin(), detections.end(),
                                  [&](const auto& other) { return !myrRectIntersects(best.box, other.box); });
        std::vector<myrRect> boxes;
        std::vector<float> scores;
        for (auto member = members; member != detections.end(); ++member) {
            boxes.push_back(member->box);
            scores.push_back(member->score);
        }
        clusters.push_back({myrRectMean(boxes.data(), scores.data(), uint32_t(boxes.size())), best.score});
        detections.erase(members, detections.end());
    }
    return clusters;
}

void forgetConfirmations(MYRObjectState& state)
{
    std::fill(std::begin(state.confirmations), std::end(state.confirmations), false);
}

// Notes where the object was seen in this frame. Returns true when it was seen near the same place in three
// of four frames.
bool confirm(MYRObjectState& state, const Cluster& seen)
{
    // The flags form a ring of four, indexed by state.confirmation. Three sightings near each
    // other give true on the third call; hit, miss, hit, hit gives it on the fourth. Each box is
    // compared with the one before it, so after a miss the new place becomes the reference.
    auto& flags = state.confirmations;
    if (!awaitsConfirmation(state)) {
        state.confirmation = 0;
        flags[0] = true;
    } else {
        myrRect around = state.seenElsewhere;
        myrRectScale(around, 1);
        state.confirmation = (state.confirmation + 1) % 4;
        flags[state.confirmation] = myrRectIntersects(seen.box, around);
    }
    state.seenElsewhere = seen.box;
    state.seenElsewhereScore = seen.score;
    if (std::count(std::begin(flags), std::end(flags), true) < 3)
        return false;
    forgetConfirmations(state);
    return true;
}

// Replaces the flow's box by the mean of the detections that overlap it by more than 0.8. A verified flow
// takes part in the mean and excludes detections with a lower score.
void correct(MYRResult& flow, const Detections& detections)
{
    std::vector<myrRect> boxes;
    std::vector<float> weights;
    for (const DetectionScaleResult& detection : detections)
        if (myrRectOverlap(detection.box, flow.box) > 0.8f &&
            !(flow.verified && detection.score < flow.confidence)) {
            boxes.push_back(detection.box);
            weights.push_back(detection.score);
        }
    if (boxes.empty())
        return;
    if (flow.verified) {
        // This must come before flow.box is added, so that size() counts only detections. With a
        // confidence of 0.5 and detections scored 0.6, 0.6 and 0.8, the flow weighs 1.5 against
        // their 2.0.
        weights.push_back(flow.confidence * float(boxes.size()));
        boxes.push_back(flow.box);
    }
    flow.box = myrRectMean(boxes.data(), weights.data(), uint32_t(boxes.size()));
}

MYRResult follow(MYRObjectState& state, const MYRResult& flow, const Detections& detections,
                 const Clusters& clusters)
{
    const auto better = [&](const Cluster& cluster) {
        return cluster.score > flow.confidence && myrRectOverlap(cluster.box, flow.box) < 0.5f;
    };
    MYRResult result = flow;
    // Two better clusters contradict each other, so only a single one can be confirmed. Until that
    // happens the flow's box is kept uncorrected.
    if (std::count_if(clusters.begin(), clusters.end(), better) == 1) {
        const Cluster& elsewhere = *std::find_if(clusters.begin(), clusters.end(), better);
        if (confirm(state, elsewhere))
            result = {elsewhere.box, elsewhere.score, false};
    } else {
        forgetConfirmations(state);
        correct(result, detections);
    }
    return result;
}

MYRResult findAgain(MYRObjectState& state, const Clusters& clusters)
{
    // previous holds the last frame's result, so this shortcut serves the frame right after a
    // verified one: the same place needs no confirmation.
    if (state.previous.verified)
        for (const Cluster& cluster : clusters)
            if (myrRectOverlap(cluster.box, state.previous.box) > 0.8f) {
                forgetConfirmations(state);
                return {cluster.box, cluster.score, false};
            }
    // clusters[0] has the higher score. 0.9 against 0.5 is clear, as 0.9 > 0.75, but 0.9 against
    // 0.7 isn't. An empty list isn't clear either, which guards the access to clusters[0].
    const bool clear =
        clusters.size() == 1 || (clusters.size() == 2 && clusters[0].score > 1.5f * clusters[1].score);
    if (clear && confirm(state, clusters[0]))
        return {clusters[0].box, clusters[0].score, false};
    return {};
}

void fitAspect(myrRect& box, float aspect, zunSize2D frame)
{
    const float own = float(box.w) / float(box.h);
    if (std::fabs(own - aspect) < 0.01f)
        return;
    // Only one side grows: with aspect 2, a box of 60 x 20 becomes 60 x 30. The corner moves only
    // when the box would otherwise cross the frame's edge.
    if (own > aspect)
        box.h = std::min(uint32_t(float(box.w) / aspect), frame.height);
    else
        box.w = std::min(uint32_t(float(box.h) * aspect), frame.width);
    box.x = std::min(box.x, frame.width - box.w);
    box.y = std::min(box.y, frame.height - box.h);
}

void judge(const myrFusionInput& input, const MYRObjectState& state, MYRResult& result)
{
    // Fitting changes the box, so the verifier has to check it again below.
    fitAspect(result.box, state.aspect, input.frame);
    result.confidence = 1;
    result.verified = true;
    if (input.patches) {
        const auto [found, margin] =
            myrVerifierCheckBox(*input.patches, input.scales, result.box, input.window);
        result.confidence = margin + input.patches->positiveThreshold;
        result.verified = found == myrClass::object;
    }
    const auto& [x, y, w, h] = result.box;
    const bool inside = x > 1 && y > 1 && x + w < input.frame.width && y + h < input.frame.height;
    if (!inside && result.confidence < 0.35f)
        result = {};
}

bool isWorthLearning(MYRObjectState& state, const MYRResult& flow)
{
    const MYRResult& found = state.fused;
    // verifiedRun already includes this frame, so certainty takes five verified frames in a row.
    // Uncertain boxes are also accepted while learned is at most 19.
    const bool certain = found.verified && flow.verified && state.verifiedRun > 4;
    if (!certain && (found.box.empty() || state.learned > 19))
        return false;
    const float growth = float(found.box.w) / float(state.initialWidth);
    // The count rises even if the frame is then refused. Otherwise it would stay at 91 and never
    // reach the next multiple of 5: 91 to 94 are refused, 95 passes.
    if (growth > 0.5f && growth < 2)
        ++state.learned;
    return (state.learned <= 90 || state.learned % 5 == 0) && state.stuck <= 20;
}

} // namespace

bool myrFuse(MYRObjectState& state, const myrFusionInput& input)
{
    MYRResult flow = input.flow;
    verifyFlow(input, flow);
    Detections kept;
    // Until learned exceeds 10, kept and clusters stay empty, so the flow alone decides and a lost
    // object isn't found again.
    if (state.learned > 10) {
        state.detections = uint32_t(input.detections.size());
        kept = keepVerified(input);
    }
    const Clusters clusters = cluster(kept);
    state.clusters = uint32_t(clusters.size());

    MYRResult& found = state.fused;
    found = flow.box.empty() ? findAgain(state, clusters) : follow(state, flow, kept, clusters);
    // This is set before judge(), so a box that judge() drops doesn't count as lost here.
    state.lost = found.box.empty() ? state.lost + 1 : 0;
    if (!found.box.empty())
        judge(input, state, found);

    if (found.verified) {
        state.unverified = 0;
        state.verifiedWidth = found.box.w;
        state.verifiedHeight = found.box.h;
        ++state.verifiedRun;
    } else {
        state.verifiedRun = 0;
        // The 61st unverified frame in a row clears the result, as do those after it until a
        // verified one resets the count.
        if (++state.unverified > 60)
            found = {};
    }
    state.reported = found;
    // Needs the last frame's box, so previous may be replaced only afterwards.
    state.stuck = state.previous.box == found.box ? state.stuck + 1 : 0;
    state.previous = found;
    return isWorthLearning(state, flow);
}
