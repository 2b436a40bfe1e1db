/*
 * Turns one sliding-window scan of a frame into a list of detections. prepare() clears the old
 * candidates and lets the scanner choose the scales and the offset of its sparse grid, scanScale()
 * classifies the windows of one scale into that scale's own list, and collect() joins the lists
 * and maps the windows to the frame. All three need the same pyramid, and collect() must wait
 * until the scanScale() calls have ended.
 */
#include "engine/tracker/detector.h"

#include "engine/tracker/numbers.h"

#include <algorithm>

using nmb::toInteger;

const std::vector<myrScanner::Region>& myrScanner::select(const ImagePyramidGaussian& scales,
                                                          myrRect searched, zunSize2D window,
                                                          zunSize2D minSize, zunSize2D maxSize)
{
    regions_.clear();
    const myrImage& frame = scales[0].image;
    // Returning here leaves the phases alone, so a call with nothing to search doesn't use up a
    // grid offset.
    if (searched.empty() || searched.x + 1 >= frame.width || searched.y + 1 >= frame.height)
        return regions_;
    searched.w = std::min(searched.w, frame.width - searched.x);
    searched.h = std::min(searched.h, frame.height - searched.y);

    // phaseX_ takes an extra step when phaseY_ wraps to 0. From (0, 0), the pairs (x, y) run (1,
    // 1), (2, 2), (3, 3), (1, 0), (2, 1) and so on. In 4 calls x gains 5, which is 1 modulo 4, so
    // 16 calls visit all 16 pairs; with equal steps only 4 pairs would occur.
    phaseY_ = (phaseY_ + 1) % cycle;
    phaseX_ = (phaseX_ + (phaseY_ ? 1 : 2)) % cycle;

    const auto factors = [&](zunSize2D size) {
        return std::pair(float(size.width) / float(window.width), float(size.height) / float(window.height));
    };
    const auto [lowX, lowY] = factors(minSize);
    const auto [highX, highY] = factors(maxSize);
    for (uint32_t i = 0; i < ImagePyramidGaussian::count; ++i) {
        const auto& [image, sx, sy] = scales[i];
        // A window at scale sx covers window.width * sx pixels of the frame. For a 16 x 16 window
        // and objects of 32 to 128 pixels, the scales from 2 to 8 remain.
        if (sx < std::min(lowX, lowY) || sx > std::max(highX, highY) ||
            window.width >= toInteger<uint32_t>(float(searched.w) / sx) ||
            window.height >= toInteger<uint32_t>(float(searched.h) / sy))
            continue;
        const uint32_t x = toInteger<uint32_t>(float(searched.x) / sx);
        const uint32_t y = toInteger<uint32_t>(float(searched.y) / sy);
        const uint32_t right = toInteger<uint32_t>(float(myrRectRight(searched)) / sx);
        const uint32_t bottom = toInteger<uint32_t>(float(myrRectBottom(searched)) / sy);
        regions_.push_back(
            {i, {x, y, std::min(right + 1, image.width) - x, std::min(bottom + 1, image.height) - y}});
    }
    return regions_;
}

DetectionScaleResult myrDetection(const ImagePyramidGaussian& scales, uint32_t scale, const myrRect& window,
                                  float score)
{
    const auto& [image, sx, sy] = scales[scale];
    const myrRect box{myrRound<uint32_t>(float(window.x) * sx), myrRound<uint32_t>(float(window.y) * sy),
                      myrRound<uint32_t>(float(window.w) * sx), myrRound<uint32_t>(float(window.h) * sy)};
    return {box, score, window, uint8_t(scale), sx, sy};
}

myrObjectDetector::myrObjectDetector(uint32_t planes, zunSize2D window, const myrLinearModel& model)
    : planes_(planes), window_(window)
{
    updateModel(model);
}

// Must not run during a scan, because scanScale() reads model_ and features_.
void myrObjectDetector::updateModel(const myrLinearModel& newModel)
{
    constexpr uint32_t usedFeatures = 128;
    model_ = newModel;
    features_.fill(myrPixelPairFeatures(planes_, myrLinearModelSelect(model_, usedFeatures)));
}

void myrObjectDetector::prepare(const ImagePyramidGaussian& scales, zunSize2D frame, zunSize2D object)
{
    // This includes the scales that select() leaves out now: scanScale() returns early for them,
    // and collect() would report their old candidates again.
    for (auto& found : candidates_)
        found.clear();
    scanner_.select(scales, {0, 0, frame.width, frame.height}, window_, myrSizeScale(object, 0.5f),
                    myrSizeScale(object, 2));
}

void myrObjectDetector::scanScale(const ImagePyramidGaussian& scales, uint32_t scale)
{
    const auto& regions = scanner_.selected();
    const auto region = std::find_if(regions.begin(), regions.end(),
                                     [&](const myrScanner::Region& region) { return region.scale == scale; });
    if (region == regions.end())
        return;
    const myrImage& image = scales[scale].image;
    features_[scale].setSize(window_, image.stride);
    std::vector<Candidate>& found = candidates_[scale];
    std::vector<int32_t> sums(image.width);
    scanner_.scan(*region, window_, [&](const myrWindowRow& row) {
        features_[scale].weigh(image, row, model_.weights, sums.data());
        for (uint32_t i = 0; i < row.count && found.size() < myrMaxDetections; ++i) {
            const auto [result, score] = myrLinearModelClassify(model_, sums[i]);
            if (result == myrClass::object)
                found.push_back({row.x + i * row.step, row.y, score});
        }
        return found.size() < myrMaxDetections;
    });
}

void myrObjectDetector::collect(const ImagePyramidGaussian& scales,
                                std::vector<DetectionScaleResult>& detections) const
{
    detections.clear();
    for (uint32_t i = 0; i < ImagePyramidGaussian::count; ++i)
        for (const auto& [x, y, score] : candidates_[i]) {
            // The limit holds for all scales together, so candidates of the first scales take
            // precedence over those of later ones.
            if (detections.size() == myrMaxDetections)
                return;
            detections.push_back(myrDetection(scales, i, {x, y, window_.width, window_.height}, score));
        }
}
