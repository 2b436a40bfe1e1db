#include "engine/tracker/colourRegion.h"

#include <algorithm>
#include <cstring>

namespace {

// The pixels on the outline of a rectangle. All four limits belong to it.
std::vector<myrPoint> outline(int32_t left, int32_t top, int32_t right, int32_t bottom)
{
    std::vector<myrPoint> points;
    for (const int32_t y : {top, bottom})
        for (int32_t x = left; x <= right; ++x)
            points.push_back({x, y});
    for (const int32_t x : {right, left})
        for (int32_t y = top; y <= bottom; ++y)
            points.push_back({x, y});
    return points;
}

} // namespace

void myrRegionMap::reset(zunSize2D newSize)
{
    size_ = newSize;
    count_ = 0;
    labels_.assign(size_t(size_.width) * size_.height, 0);
}

template <class Joins>
uint32_t myrRegionMap::flood(myrPoint start, Joins&& joins)
{
    at(start.x, start.y) = ++count_;
    queue_.assign(1, start);
    for (size_t i = 0; i < queue_.size(); ++i) {
        const myrPoint from = queue_[i];
        for (const myrPoint to :
             {myrPoint{from.x - 1, from.y}, {from.x, from.y + 1}, {from.x + 1, from.y}, {from.x, from.y - 1}})
            if (to.x >= 0 && to.y >= 0 && to.x < int32_t(size_.width) && to.y < int32_t(size_.height) &&
                !at(to.x, to.y) && joins(from, to)) {
                at(to.x, to.y) = count_;
                queue_.push_back(to);
            }
    }
    return uint32_t(queue_.size());
}

void myrRegionGrow(const myrImage& image, const std::vector<myrPoint>& seeds, int32_t threshold,
                   myrReference reference, myrRegionMap& map)
{
    map.reset(image.size());
    const auto difference = [&](myrPoint a, myrPoint b) {
        int32_t sum = 0;
        for (uint32_t k = 0; k < image.planes; ++k) {
            const uint8_t* const plane = image.plane[k];
            const int32_t d = plane[size_t(a.y) * image.stride + uint32_t(a.x)] -
                              plane[size_t(b.y) * image.stride + uint32_t(b.x)];
            sum += d * d;
        }
        return sum;
    };
    for (const myrPoint seed : seeds)
        for (int32_t x = seed.x - 1; x <= seed.x + 1; ++x)
            for (int32_t y = seed.y - 1; y <= seed.y + 1; ++y)
                if (x >= 2 && y >= 2 && x + 2 < int32_t(image.width) && y + 2 < int32_t(image.height) &&
                    !map.at(x, y))
                    map.flood({x, y}, [&](myrPoint from, myrPoint to) {
                        return difference(to, reference == myrReference::seed ? seed : from) < threshold;
                    });
}

myrImage myrWindow(const myrImage& image, const myrRect& part)
{
    myrImage window = image;
    window.width = part.w;
    window.height = part.h;
    for (uint32_t k = 0; k < image.planes; ++k)
        window.plane[k] += size_t(part.y) * image.stride + part.x;
    return window;
}

myrColorRegionModel::myrColorRegionModel(const myrImage& image)
    : size_(image.size()), probability_(size_t(size_.width) * size_.height), objectMask_(probability_.size())
{
}

uint8_t* myrColorRegionModel::centred(zunSize2D window)
{
    return &probability_[size_t((size_.height - window.height) / 2) * size_.width +
                         (size_.width - window.width) / 2];
}

void myrColorRegionModel::update(const myrImage& image, const myrRect& box)
{
    constexpr uint32_t minSide = 13, border = 6, around = 4;
    const uint32_t right = myrRectRight(box), bottom = myrRectBottom(box);
    std::fill(objectMask_.begin(), objectMask_.end(), 0);
    if (!right || !bottom || !myrIsWithin(box, size_))
        return;
    myrRect part = box;
    myrRectExpand(part, {around, around}, size_);
    const zunSize2D window{part.w, part.h};
    if (isFirst_)
        for (uint32_t v = 0; v < part.h; ++v)
            memset(centred(window) + size_t(v) * size_.width, 255, part.w);
    isFirst_ = false;
    if (box.w >= minSide && box.h >= minSide && box.x >= border && box.y >= border &&
        right + border <= size_.width && bottom + border <= size_.height)
        reinforce(window, findObject(myrWindow(image, part)));

    // The mask stays 0 in the window's first three and last two columns and rows. "from", the window's first
    // pixel in "probability_", can lie a column further right or a row further down than centred(window),
    // which rounds differently: results depend on it.
    constexpr uint32_t first = 3, last = 2;
    const uint8_t* const from =
        &probability_[size_t(size_.height / 2 - part.h / 2) * size_.width + size_.width / 2 - part.w / 2];
    for (uint32_t v = first; v + last < part.h; ++v)
        for (uint32_t u = first; u + last < part.w; ++u)
            objectMask_[size_t(part.y + v) * size_.width + part.x + u] = from[size_t(v) * size_.width + u];
}

// Labels the areas that can't be reached from the window's border through background pixels. Returns the
// label of the largest one, or 0 when there is none.
uint32_t myrColorRegionModel::findObject(const myrImage& window)
{
    const int32_t w = int32_t(window.width), h = int32_t(window.height);
    myrRegionGrow(window, outline(3, 3, w - 4, h - 4), 40, myrReference::neighbour, background_);
    myrRegionGrow(window, outline(3 * w / 8, 3 * h / 8, 5 * w / 8, 5 * h / 8), 30, myrReference::neighbour,
                  object_);

    const auto isBorder = [&](int32_t x, int32_t y) { return !x || !y || x == w - 1 || y == h - 1; };
    const auto isBackground = [&](myrPoint, myrPoint at) {
        return background_.at(at.x, at.y) && !object_.at(at.x, at.y);
    };
    border_.reset(window.size());
    areas_.reset(window.size());
    for (int32_t y = 0; y < h; ++y)
        for (int32_t x = 0; x < w; ++x)
            if (isBorder(x, y) && !border_.at(x, y) && isBackground({}, {x, y}))
                border_.flood({x, y}, isBackground);

    const auto isObject = [&](myrPoint, myrPoint at) {
        return !isBorder(at.x, at.y) && !border_.at(at.x, at.y);
    };
    uint32_t largest = 0, label = 0;
    for (int32_t y = 0; y < h; ++y)
        for (int32_t x = 0; x < w; ++x)
            if (!areas_.at(x, y) && isObject({}, {x, y}))
                if (const uint32_t pixels = areas_.flood({x, y}, isObject); pixels > largest) {
                    largest = pixels;
                    label = areas_.regions();
                }
    return label;
}

// Fades the probabilities of the window's pixels, and of the column to its right and the row below it. Then
// raises those of pixels with the object's label. If no object was found (label 0), that is every pixel.
// Results depend on the additional column and row.
void myrColorRegionModel::reinforce(zunSize2D window, uint32_t objectLabel)
{
    constexpr float fade = 0.952381f, gain = 12.142857f;
    uint8_t* const start = centred(window);
    for (uint32_t v = 0; v <= window.height; ++v)
        for (uint32_t u = 0; u <= window.width; ++u) {
            uint8_t& pixel = start[size_t(v) * size_.width + u];
            const bool inside = u < window.width && v < window.height;
            const uint32_t label = inside ? areas_.at(int32_t(u), int32_t(v)) : 0;
            pixel = uint8_t(float(pixel) * fade + (label == objectLabel ? gain : 0));
        }
}
