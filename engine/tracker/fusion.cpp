#include "engine/tracker/fusion.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

struct Cluster {
    myrRect box;
    float score;
};

using Detections = std::vector<DetectionScaleResult>;
using Clusters = std::vector<Cluster>;

bool isBetter(const DetectionScaleResult& a, const DetectionScaleResult& b)
{
    return a.score > b.score;
}

void verifyFlow(const myrFusionInput& input, MYRResult& flow)
{
    constexpr float surplus = 0.05f; // more than the detector's windows need
    if (flow.box.empty())
        return;
    flow.confidence = 1;
    if (input.patches)
        flow.confidence = myrVerifierCheckBox(*input.patches, input.scales, flow.box, input.window).score;
    flow.verified = flow.confidence > surplus;
}

Detections keepVerified(const myrFusionInput& input)
{
    Detections kept = input.detections;
    if (kept.size() > myrMaxVerified)
        std::stable_sort(kept.begin(), kept.end(), isBetter);
    if (input.patches)
        myrVerifierCheckCandidates(*input.patches, input.scales, kept);
    else {
        kept.resize(std::min<size_t>(kept.size(), myrMaxVerified));
        for (DetectionScaleResult& detection : kept)
            detection.score = 1;
    }
    return kept;
}

bool awaitsConfirmation(const MYRObjectState& state)
{
    return std::any_of(std::begin(state.confirmations), std::end(state.confirmations),
                       [](bool flag) { return flag; });
}

// Moves and resizes the box as long as it looks more like the object.
Cluster fit(const myrFusionInput& input, const myrRect& start)
{
    constexpr struct {
        int32_t right, down, growth;
    } changes[] = {{-1, 0, 0}, {1, 0, 0}, {0, -1, 0}, {0, 1, 0}, {0, 0, -1}, {0, 0, 1}};
    constexpr int32_t minSide = 8;

    const auto look = [&](const myrRect& box, zunSize2D window) -> Cluster {
        return {box, myrVerifierCheckBox(*input.patches, input.scales, box, window).score};
    };
    // In the usual scale the pixels are larger than the last steps.
    const zunSize2D finer = myrSizeScale(input.window, 2);
    Cluster best = look(start, finer);
    for (int32_t step = int32_t(std::min(start.w, start.h) / 8); step; step /= 2)
        for (bool moved = true; std::exchange(moved, false);) {
            const myrRect from = best.box;
            for (const auto& [right, down, growth] : changes) {
                const int32_t w = int32_t(from.w) + 2 * step * growth;
                const int32_t h = growth ? w * int32_t(start.h) / int32_t(start.w) : int32_t(from.h);
                const int32_t x = int32_t(from.x) + step * (right - growth);
                const int32_t y = int32_t(from.y) + step * down - (h - int32_t(from.h)) / 2;
                const myrRect box{uint32_t(x), uint32_t(y), uint32_t(w), uint32_t(h)};
                if (std::min(w, h) < minSide || !myrIsWithin(box, input.frame))
                    continue;
                if (const Cluster changed = look(box, finer); changed.score > best.score) {
                    best = changed;
                    moved = true;
                }
            }
        }
    return look(best.box, input.window);
}

// The detector looks at some windows only, so an object that is out of sight may reappear between them.
Detections searchAround(const myrFusionInput& input, const MYRObjectState& state)
{
    constexpr size_t maxPlaces = 8;
    // A fitted box looks like the object more easily, and far from where that was it may well be another one.
    constexpr float surplusNear = 0.05f, surplusElsewhere = 0.1f;
    std::vector<myrRect> places;
    if (awaitsConfirmation(state))
        places.push_back(state.seenElsewhere);
    Detections detections = input.detections;
    std::stable_sort(detections.begin(), detections.end(), isBetter);
    for (const DetectionScaleResult& detection : detections)
        if (places.size() < maxPlaces && std::none_of(places.begin(), places.end(), [&](const auto& place) {
                return myrRectOverlap(place, detection.box) > 0.5f;
            }))
            places.push_back(detection.box);

    myrRect near = state.previous.box;
    myrRectScale(near, 1);
    Detections found;
    for (const myrRect& place : places) {
        const auto [box, score] = fit(input, place);
        if (score > (myrRectIntersects(near, box) ? surplusNear : surplusElsewhere))
            found.push_back({.box = box, .score = score});
    }
    return found;
}

// The two best places; each is the mean of the windows that intersect its best one.
Clusters cluster(Detections detections)
{
    Clusters clusters;
    while (clusters.size() < 2) {
        const auto seed = std::max_element(detections.begin(), detections.end(),
                                           [](const auto& a, const auto& b) { return a.score < b.score; });
        if (seed == detections.end() || seed->score <= 0)
            break;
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

// True when the object was seen near the same place in three of four frames.
bool confirm(MYRObjectState& state, const Cluster& seen)
{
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

// Corrects the flow's box where detections agree with it. Their windows have few sizes and lie on a coarse
// grid, so a box that looks right is only moved half-way to where it fits clearly better.
void refine(const myrFusionInput& input, MYRResult& flow, const Detections& detections)
{
    constexpr float gain = 0.05f;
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
    if (flow.verified && input.patches) {
        const Cluster fitted = fit(input, flow.box);
        if (fitted.score < flow.confidence + gain)
            return;
        boxes = {flow.box, fitted.box};
        weights = {1, 1};
    }
    flow.box = myrRectMean(boxes.data(), weights.data(), uint32_t(boxes.size()));
}

MYRResult follow(const myrFusionInput& input, MYRObjectState& state, const MYRResult& flow,
                 const Detections& detections, const Clusters& clusters)
{
    const auto better = [&](const Cluster& cluster) {
        return cluster.score > flow.confidence && myrRectOverlap(cluster.box, flow.box) < 0.5f;
    };
    MYRResult result = flow;
    if (std::count_if(clusters.begin(), clusters.end(), better) == 1) {
        const Cluster& elsewhere = *std::find_if(clusters.begin(), clusters.end(), better);
        if (confirm(state, elsewhere))
            result = {elsewhere.box, elsewhere.score, false};
    } else {
        forgetConfirmations(state);
        refine(input, result, detections);
    }
    return result;
}

MYRResult findAgain(MYRObjectState& state, const Clusters& clusters)
{
    if (state.previous.verified)
        for (const Cluster& cluster : clusters)
            if (myrRectOverlap(cluster.box, state.previous.box) > 0.8f) {
                forgetConfirmations(state);
                return {cluster.box, cluster.score, false};
            }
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
    if (own > aspect)
        box.h = std::min(uint32_t(float(box.w) / aspect), frame.height);
    else
        box.w = std::min(uint32_t(float(box.h) * aspect), frame.width);
    box.x = std::min(box.x, frame.width - box.w);
    box.y = std::min(box.y, frame.height - box.h);
}

void judge(const myrFusionInput& input, const MYRObjectState& state, MYRResult& result)
{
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
    const bool certain = found.verified && flow.verified && state.verifiedRun > 4;
    if (!certain && (found.box.empty() || state.learned > 19))
        return false;
    const float growth = float(found.box.w) / float(state.initialWidth);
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
    if (state.learned > 10) {
        state.detections = uint32_t(input.detections.size());
        kept = input.patches && !flow.verified ? searchAround(input, state) : keepVerified(input);
    }
    const Clusters clusters = cluster(kept);
    state.clusters = uint32_t(clusters.size());

    MYRResult& found = state.fused;
    found = flow.box.empty() ? findAgain(state, clusters) : follow(input, state, flow, kept, clusters);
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
        if (++state.unverified > 60)
            found = {};
    }
    state.reported = found;
    state.stuck = state.previous.box == found.box ? state.stuck + 1 : 0;
    state.previous = found;
    return isWorthLearning(state, flow);
}
