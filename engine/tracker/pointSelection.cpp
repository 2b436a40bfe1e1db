#include "engine/tracker/pointSelection.h"

#include "engine/tracker/numbers.h"

#include <algorithm>
#include <tuple>

using nmb::toInteger;

namespace {

// A pixel joins a region when its squared difference from the seed, summed over all planes, is below this.
constexpr int32_t maxDifference = 655;

// The bounding box of all labelled pixels; empty when there are none.
myrRect bounds(myrRegionMap& map, int32_t width, int32_t height)
{
    int32_t left = width, top = height, right = -1, bottom = -1;
    for (int32_t y = 0; y < height; ++y)
        for (int32_t x = 0; x < width; ++x)
            if (map.at(x, y)) {
                left = std::min(left, x);
                right = std::max(right, x);
                top = std::min(top, y);
                bottom = y;
            }
    if (right < 0)
        return {};
    return {uint32_t(left), uint32_t(top), uint32_t(right - left + 1), uint32_t(bottom - top + 1)};
}

// How far from the point the second search places its seeds: farther when the first one has found a larger
// region.
int32_t distanceFor(const myrRect& found)
{
    constexpr uint32_t sides[] = {17, 20, 30, 45, 65, 80};
    const uint32_t side = std::min(found.w, found.h);
    return found.empty() ? 7
                         : 1 + int32_t(std::upper_bound(std::begin(sides), std::end(sides), side) - sides);
}

void widen(uint32_t& start, uint32_t& length, uint32_t minimum, uint32_t frame)
{
    if (length >= minimum)
        return;
    const uint32_t more = (minimum - length) / 2;
    length = minimum;
    start = start < more ? 0 : std::min(start - more, frame - 1 - minimum);
}

} // namespace

myrPointSelection::myrPointSelection(const myrFrameFormat& format)
    : format_(format), maxSize_{toInteger<uint32_t>(float(format.width) * 0.3f) / format.factor(),
                                toInteger<uint32_t>(float(format.height) * 0.5f) / format.factor()},
      working_(format.workingImage()), scratch_(myrReduceScratch(format))
{
    const size_t plane = size_t(working_.stride) * working_.height;
    pixels_.resize(plane * working_.planes);
    for (uint32_t k = 0; k < working_.planes; ++k)
        working_.plane[k] = pixels_.data() + k * plane;
}

std::optional<myrRect> myrPointSelection::step(const uint8_t* luma, const uint8_t* chroma, int32_t x,
                                               int32_t y, uint32_t mode)
{
    if (mode & start) {
        const float factor = float(format_.factor());
        point_ = {std::clamp(myrRound<int32_t>(float(x) / factor), 0, int32_t(working_.width) - 1),
                  std::clamp(myrRound<int32_t>(float(y) / factor), 0, int32_t(working_.height) - 1)};
        attempts_.clear();
    }
    myrReduce(format_, luma, chroma, working_, myrReduction::plain, scratch_);
    attempts_.insert(attempts_.begin(), scaleToFrame(find()));
    attempts_.resize(std::min<size_t>(attempts_.size(), maxAttempts));
    if (attempts_.size() < maxAttempts && !(mode & finish))
        return {};

    std::vector<myrRect> byArea = attempts_;
    std::stable_sort(byArea.begin(), byArea.end(),
                     [](const myrRect& a, const myrRect& b) { return a.w * a.h < b.w * b.h; });
    return byArea[(byArea.size() - 1) / 2];
}

myrRect myrPointSelection::scaleToFrame(const myrRect& found) const
{
    const uint32_t factor = format_.factor(), x = found.x * factor, y = found.y * factor;
    if (found.empty() || x >= format_.width || y >= format_.height)
        return {};
    return {x, y, std::min(found.w * factor, format_.width - x),
            std::min(found.h * factor, format_.height - y)};
}

// Finds the region around the point that has the point's colour. Returns the bounding box in the working
// image, or an empty one when nothing was found or the region is too large.
myrRect myrPointSelection::find()
{
    const int32_t halfWidth = int32_t(maxSize_.width / 2), halfHeight = int32_t(maxSize_.height / 2);
    const int32_t left = std::max(point_.x - halfWidth, 0), top = std::max(point_.y - halfHeight, 0);
    const int32_t width = std::min(point_.x + halfWidth, int32_t(working_.width) - 1) - left;
    const int32_t height = std::min(point_.y + halfHeight, int32_t(working_.height) - 1) - top;
    if (width <= 0 || height <= 0)
        return {};
    const myrImage window =
        myrWindow(working_, {uint32_t(left), uint32_t(top), uint32_t(width), uint32_t(height)});

    // The first search grows regions from the point's neighbours. The second one grows them from a square
    // around the point, whose size depends on what the first has found, and gives the result.
    std::vector<myrPoint> seeds;
    const myrPoint at{point_.x - left, point_.y - top};
    const auto square = [&](int32_t distance) {
        seeds.clear();
        return std::tuple(std::max(at.x - distance, 0), std::max(at.y - distance, 0),
                          std::min(at.x + distance, width - 1), std::min(at.y + distance, height - 1));
    };
    const auto [x0, y0, x1, y1] = square(1);
    for (int32_t x = x0; x <= x1; ++x)
        for (int32_t y = y0; y <= y1; ++y)
            seeds.push_back({x, y});
    myrRegionGrow(window, seeds, maxDifference, myrReference::seed, map_);
    const auto [l, t, r, b] = square(distanceFor(bounds(map_, width, height)));
    for (int32_t x = l; x <= r; ++x)
        seeds.insert(seeds.end(), {{x, t}, {x, b}});
    for (int32_t y = t; y <= b; ++y)
        seeds.insert(seeds.end(), {{l, y}, {r, y}});
    myrRegionGrow(window, seeds, maxDifference, myrReference::seed, map_);
    myrRect found = bounds(map_, width - 1, height - 1);
    if (found.empty())
        return {};
    found.x += uint32_t(left);
    found.y += uint32_t(top);
    constexpr uint32_t minSide = 16;
    widen(found.x, found.w, minSide, working_.width);
    widen(found.y, found.h, minSide, working_.height);
    return found.w <= maxSize_.width && found.h <= maxSize_.height ? found : myrRect{};
}
