#include "engine/tracker/learning.h"

#include "nimbro.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float maxOverlap = 0.2f; // windows that overlap the object by more aren't used as negative samples

// True when the box keeps a margin of 5 % to the frame's border, where an object may be only partly visible.
bool isInside(const myrRect& box, zunSize2D frame)
{
    const uint32_t x = frame.width / 20, y = frame.height / 20;
    return box.x > x && box.y > y && myrRectRight(box) + x < frame.width &&
           myrRectBottom(box) + y < frame.height;
}

bool isFirst(const MYRObjectState& state)
{
    return state.frames == 1;
}

// Boxes of the object's size around it: four that touch it, four that overlap a quarter of it, and four that
// overlap one of its corners.
std::vector<myrRect> neighbours(const myrRect& object, zunSize2D frame)
{
    const auto& [x, y, w, h] = object;
    const auto& [width, height] = frame;
    std::vector<myrRect> result{{x < w ? 0 : x - w, y, w, h},
                                {x, y < h ? 0 : y - h, w, h},
                                {x, y + 2 * h < height ? y + h : height - 1 - h, w, h},
                                {x + 2 * w < width ? x + w : width - 1 - w, y, w, h}};
    const auto add = [&, x = x, y = y, w = w, h = h, width = width, height = height](int32_t dx, int32_t dy) {
        const int32_t left = int32_t(x) + dx, top = int32_t(y) + dy;
        if (left >= 0 && top >= 0 && (dx <= 0 || left + w < width) && (dy <= 0 || top + h < height))
            result.push_back({uint32_t(left), uint32_t(top), w, h});
    };
    const int32_t mostX = int32_t(3 * w / 4), mostY = int32_t(3 * h / 4);
    const int32_t halfX = int32_t(w / 2), halfY = int32_t(h / 2);
    add(-mostX, 0);
    add(0, -mostY);
    add(0, mostY);
    add(mostX, 0);
    for (int32_t dy : {-halfY, halfY})
        for (int32_t dx : {-halfX, halfX})
            add(dx, dy);
    return result;
}

} // namespace

myrDetectorLearning::myrDetectorLearning(const myrImage& frame, zunSize2D window)
    : window_(window), trainer_(frame.planes * myrFeaturesPerPlane), features_(frame.planes),
      turned_(size_t(frame.planes) * frame.stride * frame.height)
{
    linear_.dimension = frame.planes * myrFeaturesPerPlane;
    linear_.upperThreshold = 0.5f;
}

bool myrDetectorLearning::learn(myrFrameBuffer* frame, const MYRObjectState& state,
                                const myrDetections& detections)
{
    if (frame && !isFirst(state) && !isInside(state.fused.box, frame->image().size()))
        return false;
    const bool learned = frame && learnFrame(*frame, state, detections);
    return (!isFirst(state) && adaptThreshold(state)) || learned;
}

bool myrDetectorLearning::learnFrame(myrFrameBuffer& frame, const MYRObjectState& state,
                                     const myrDetections& detections)
{
    const ImagePyramidGaussian& scales = frame.scaleSpace();
    const myrRect& object = state.fused.box;
    addAll_ = isFirst(state);
    added_ = false;
    addVariants(scales, object, state.frames < 12);
    if (isFirst(state))
        addSurroundings(scales, object);
    for (const DetectionScaleResult& detection : detections)
        if (myrRectOverlap(detection.box, object) <= maxOverlap)
            addWindow(scales[detection.scale].image, detection.window, false);
    trainer_.train(linear_, isFirst(state) ? 500 : 10);
    return added_;
}

void myrDetectorLearning::addSurroundings(const ImagePyramidGaussian& scales, const myrRect& object)
{
    const auto& [width, height] = scales[0].image.size();
    const uint32_t middleX = object.x + object.w / 2, middleY = object.y + object.h / 2;
    const myrRect searched[] = {{0, 0, middleX, height},
                                {object.x, 0, object.w, middleY},
                                {object.x, middleY, object.w, height - 1 - middleY},
                                {middleX, 0, width - 1 - middleX, height}};
    myrScanner scanner;
    for (const myrRect& part : searched)
        for (const auto& region :
             scanner.select(scales, part, window_, myrSizeScale({object.w, object.h}, 0.5f),
                            myrSizeScale({object.w, object.h}, 2)))
            scanner.scan(region, window_, [&](const myrWindowRow& row) {
                for (uint32_t i = 0; i < row.count; ++i)
                    addWindow(scales[region.scale].image,
                              {row.x + i * row.step, row.y, window_.width, window_.height}, false);
                return true;
            });
}

// Adds positive samples: the object slightly rotated, scaled and shifted. A young object, about which little
// is known, gets more variation.
void myrDetectorLearning::addVariants(const ImagePyramidGaussian& scales, const myrRect& object, bool young)
{
    constexpr float radians = 0.017453292f, angleStep = 5, scaleStep = 0.05f;
    const int32_t steps = young ? 2 : 1; // in each direction, of rotation, scale and shift

    const auto [scale, box] = myrScaleSpaceMap(scales, object, window_.width);
    const myrImage& from = scales[scale].image;
    myrRect area = box;
    const float margin =
        (1 + float(steps) / float(std::min(box.w, box.h))) * (1 + float(steps) * scaleStep) - 1;
    myrRectScale(area, margin, from.size());

    myrImage to = from;
    std::fill(turned_.begin(), turned_.end(), 0);
    for (uint32_t k = 0; k < to.planes; ++k)
        to.plane[k] = turned_.data() + size_t(k) * to.stride * to.height;
    const size_t start = size_t(area.y) * to.stride + area.x;
    const float centre[] = {float(area.x) + float(area.w) / 2, float(area.y) + float(area.h) / 2};

    for (int32_t turn = -steps; turn <= steps; ++turn) {
        const float angle = float(turn) * angleStep * radians;
        const float matrix[] = {std::cos(angle), -std::sin(angle), std::sin(angle), std::cos(angle)};
        bool complete = true;
        for (uint32_t k = 0; k < to.planes; ++k)
            complete = complete &&
                       !nmbTransformAffineu8_v2(from.plane[k], from.width, from.height, from.stride, centre,
                                                matrix, to.plane[k] + start, area.w, area.h, to.stride);
        if (!complete)
            continue;
        for (int32_t growth = -steps; growth <= steps; ++growth) {
            const zunSize2D size = myrSizeScale({box.w, box.h}, 1 + float(growth) * scaleStep);
            for (int32_t dy = -steps; dy <= steps; ++dy)
                for (int32_t dx = -steps; dx <= steps; ++dx) {
                    const int64_t x = int64_t(box.x) + dx, y = int64_t(box.y) + dy;
                    if (x >= 0 && y >= 0 && x + size.width <= to.width && y + size.height <= to.height)
                        addWindow(to, {uint32_t(x), uint32_t(y), size.width, size.height}, true);
                }
        }
    }
}

void myrDetectorLearning::addWindow(const myrImage& image, const myrRect& at, bool positive)
{
    if (at.empty()) // the DSP may report an empty window, and a thin box may be scaled down to nothing
        return;
    int8_t values[myrMaxFeatures];
    features_.setSize({at.w, at.h}, image.stride);
    features_.extract(image, at.x, at.y, values);
    if (!addAll_ &&
        myrLinearModelScore(linear_, values).result == (positive ? myrClass::object : myrClass::other))
        return;
    trainer_.addSample(values, positive);
    added_ = true;
}

// Lowers the detector's threshold after 31 successive frames with few detections, because a lost object would
// be hard to find, and raises it after 31 with more than 100. Returns true when the threshold has changed.
bool myrDetectorLearning::adaptThreshold(const MYRObjectState& state)
{
    constexpr uint32_t patience = 31;
    if (state.frames < 12)
        return false;
    const uint32_t found = state.detections, clusters = state.clusters;
    const bool few = clusters == 0 ? found < 20 : clusters <= 2 && found < 2 * clusters;
    const bool many = found > 100 && (clusters || found > 120);
    framesWithFew_ = few ? framesWithFew_ + 1 : 0;
    framesWithMany_ = many ? framesWithMany_ + 1 : 0;
    if (framesWithFew_ == patience) {
        framesWithFew_ = 0;
        linear_.upperThreshold = std::clamp(linear_.upperThreshold - 0.1f, -0.5f, 0.5f);
        return true;
    }
    if (framesWithMany_ == patience) {
        framesWithMany_ = 0;
        linear_.upperThreshold += 0.08f;
        return true;
    }
    return false;
}

myrVerifierLearning::myrVerifierLearning(zunSize2D window) : window_(window)
{
    patches_.positiveThreshold = 0.63f;
}

bool myrVerifierLearning::learn(myrFrameBuffer* frame, const MYRObjectState& state,
                                const myrDetections& detections)
{
    const myrRect& object = state.fused.box;
    if (!frame || (!isFirst(state) && !isInside(object, frame->image().size())))
        return false;
    const ImagePyramidGaussian& scales = frame->scaleSpace();
    const auto [scale, box] = myrScaleSpaceMap(scales, object, window_.width);
    bool learned = learnWindow(scales[scale].image, box, true);

    // In the object's first frame, boxes around it become negative samples. They are taken in the size of the
    // detector's window, like the detections that the verifier will check.
    if (isFirst(state))
        for (const myrRect& neighbour : neighbours(object, frame->image().size()))
            if (myrRectOverlap(neighbour, object) <= maxOverlap) {
                const auto [neighbourScale, at] = myrScaleSpaceMap(scales, neighbour, window_.width);
                learned |= learnWindow(scales[neighbourScale].image,
                                       {at.x, at.y, window_.width, window_.height}, false);
            }
    uint32_t looked = 0;
    for (const DetectionScaleResult& detection : detections)
        if (looked < myrMaxVerified && myrRectOverlap(detection.box, object) <= maxOverlap) {
            ++looked;
            learned |= learnWindow(scales[detection.scale].image, detection.window, false);
        }
    return learned;
}

// Adds a sample that the model misjudges, or judges right by less than 0.1. Samples that it misjudges by far
// are left out, because there the tracker itself may be wrong.
bool myrVerifierLearning::learnWindow(const myrImage& image, const myrRect& at, bool positive)
{
    const myrPatch patch = myrVerifierExtract(image, at);
    if (patches_.positiveCount && patches_.negativeCount) {
        const float margin = myrPatchModelClassify(patches_, patch).score + (positive ? -0.1f : 0.1f);
        if (positive ? margin > 0 || margin <= -0.8f : margin < 0 || margin >= 0.7f)
            return false;
    }
    return myrPatchModelAdd(patches_, patch, positive);
}
