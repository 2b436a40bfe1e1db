#include "core/rows.h"
#include "core/scratch.h"
#include "shapes/functions.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

using namespace nmb::shapes;

namespace {

template <class Coordinate>
struct PixelPosition {
    Coordinate x, y;
};

// Grows a region from a pixel over its four neighbours, from these over theirs, and so on. join(from, x, y)
// says whether the pixel (x, y), reached from its neighbour "from", belongs to the region; it must return
// false for pixels that already belong to one. "waiting" has room for all pixels but one.
template <class Coordinate, class Join>
void growRegion(uint32_t width, uint32_t height, PixelPosition<Coordinate>* waiting,
                PixelPosition<Coordinate> from, Join&& join)
{
    size_t count = 0;
    const auto reach = [&](uint32_t x, uint32_t y) {
        if (join(from, x, y))
            waiting[count++] = {Coordinate(x), Coordinate(y)};
    };
    for (;; from = waiting[--count]) {
        const uint32_t x = from.x, y = from.y;
        if (x)
            reach(x - 1, y);
        if (x + 1 < width)
            reach(x + 1, y);
        if (y)
            reach(x, y - 1);
        if (y + 1 < height)
            reach(x, y + 1);
        if (!count)
            return;
    }
}

// ---- splitting an image into regions

// Splits an image into regions. First it joins similar pixels. Then regions that are small or similar to a
// neighbour merge, in several passes.
template <uint32_t Channels>
class Segmentation {
public:
    Segmentation(const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride, int32_t threshold,
                 uint32_t minRegionSize, uint8_t* work)
        : src(src), width(width), height(height), srcStride(srcStride), threshold(threshold),
          minRegionSize(minRegionSize), pixels(size_t(width) * height)
    {
        // For each pixel the work buffer has 12 bytes for labels, "best" and "waiting", and 2 + Channels
        // bytes for isSmall, isNear and the means. It may begin at any address: "waiting" needs an entry less
        // than there are pixels, which leaves room to align the words.
        uint32_t* const words =
            reinterpret_cast<uint32_t*>((reinterpret_cast<uintptr_t>(work) + 3) & ~uintptr_t(3));
        labels = words;
        best = labels + pixels;
        waiting = reinterpret_cast<PixelPosition<uint16_t>*>(best + pixels);
        // The following arrays are indexed by region number, from 1 to "pixels". Entry 0 is unused: it lies
        // on the last entry of the array before.
        isSmall = reinterpret_cast<uint8_t*>(best + 2 * pixels - 1);
        isNear = isSmall + pixels;
        for (uint32_t i = 0; i < Channels; ++i)
            means[i] = isNear + pixels * (i + 1);
    }

    // Splits the image, and writes each pixel's region number (its label) in packed rows. The merging ends
    // with a pass that removes less than 5 % of the regions.
    void run(uint32_t* dst)
    {
        uint32_t regions = joinSimilarPixels();
        uint32_t* nextLabels = dst;
        for (;;) {
            findNearestNeighbours();
            const uint32_t remaining = mergeRegions(nextLabels);
            std::swap(labels, nextLabels);
            const float removed = float(regions - remaining), all = float(regions);
            if (double(removed) < double(all) * 0.05)
                break;
            regions = remaining;
        }
        if (labels != dst)
            memcpy(dst, labels, 4 * pixels);
    }

private:
    const uint8_t* at(uint32_t x, uint32_t y) const
    {
        return src + size_t(y) * srcStride + size_t(x) * Channels;
    }
    size_t index(uint32_t x, uint32_t y) const { return size_t(y) * width + x; }

    static int32_t distance(const int32_t (&difference)[Channels])
    {
        if constexpr (Channels == 1)
            return std::abs(difference[0]);
        int32_t sum = 0;
        for (const int32_t d : difference)
            sum += d * d;
        return sum;
    }
    static bool similar(const uint8_t* a, const uint8_t* b, int32_t threshold)
    {
        int32_t difference[Channels];
        for (uint32_t i = 0; i < Channels; ++i)
            difference[i] = a[i] - b[i];
        return distance(difference) < threshold;
    }
    int32_t meanDistance(uint32_t a, uint32_t b) const
    {
        int32_t difference[Channels];
        for (uint32_t i = 0; i < Channels; ++i)
            difference[i] = means[i][a] - means[i][b];
        return distance(difference);
    }

    // Grows a region from each pixel that has none yet, over neighbouring pixels. join(from, x, y) tells
    // whether pixel (x, y) joins the region of its neighbour "from". Writes the labels of all pixels, and
    // means and isSmall of the regions. Returns the number of regions.
    template <class Join>
    uint32_t labelRegions(uint32_t* to, Join&& join)
    {
        memset(to, 0, 4 * pixels);
        uint32_t label = 0;
        for (uint32_t y = 0; y < height; ++y)
            for (uint32_t x = 0; x < width; ++x) {
                if (to[index(x, y)])
                    continue;
                ++label;
                uint32_t count = 0;
                uint64_t sums[Channels] = {};
                const auto take = [&](uint32_t x, uint32_t y) {
                    to[index(x, y)] = label;
                    ++count;
                    for (uint32_t i = 0; i < Channels; ++i)
                        sums[i] += at(x, y)[i];
                };
                take(x, y);
                growRegion<uint16_t>(width, height, waiting, {uint16_t(x), uint16_t(y)},
                                     [&](PixelPosition<uint16_t> from, uint32_t x, uint32_t y) {
                                         if (to[index(x, y)] || !join(from, x, y))
                                             return false;
                                         take(x, y);
                                         return true;
                                     });
                // Most regions are small, and their sums can be divided in 32 bits, which is much faster than
                // in 64.
                const bool isShort = count <= UINT32_MAX / 255;
                for (uint32_t i = 0; i < Channels; ++i)
                    means[i][label] = uint8_t(count == 1 ? sums[i]
                                              : isShort  ? uint32_t(sums[i]) / count
                                                         : sums[i] / count);
                isSmall[label] = count < minRegionSize;
            }
        return label;
    }

    // Makes a region of all pixels that are connected through similar neighbours, and returns the number of
    // regions. Two flags for each pixel say whether it is similar to the pixel below ("down") and to that on
    // the left ("left"). They lie in the memory of isSmall and isNear.
    //
    // labelRegions() writes isSmall while the flags are still read: isSmall[k], written when region k is
    // complete, overwrites down[k]. That matters only when pixel k has no label yet, which means that the
    // pixels 0 to k - 1 lie in k different regions. Then isSmall[k] decides whether pixel k joins the pixel
    // below. Results depend on this, so the memory must stay shared.
    uint32_t joinSimilarPixels()
    {
        uint8_t *const down = isSmall, *const left = isNear;
        const auto compare = [limit = threshold](const uint8_t* a, const uint8_t* b, uint32_t n,
                                                 uint8_t* to) {
            for (size_t x = 0; x < n; ++x)
                to[x] = similar(a + x * Channels, b + x * Channels, limit);
        };
        for (uint32_t y = 0; y < height; ++y) {
            left[index(0, y)] = false;
            compare(at(0, y), at(1, y), width - 1, left + index(1, y));
            if (y + 1 < height)
                compare(at(0, y), at(0, y + 1), width, down + index(0, y));
            else
                memset(down + index(0, y), false, width);
        }
        return labelRegions(labels, [=, this](PixelPosition<uint16_t> from, uint32_t x, uint32_t y) {
            return x == from.x ? down[index(x, std::min<uint32_t>(y, from.y))]
                               : left[index(std::max<uint32_t>(x, from.x), y)];
        });
    }

    // Sets isNear for each region with a neighbour whose mean colour differs by less than the threshold, and
    // "best" to the neighbour with which the region may merge. That isn't the one with the nearest colour of
    // all: wherever a pixel touches regions other than its own and "best", the one of them with the nearest
    // colour replaces "best". Results depend on this.
    void findNearestNeighbours()
    {
        memset(isNear, 0, pixels);
        memset(best, 0, 4 * pixels);
        for (uint32_t y = 1; y + 1 < height; ++y)
            for (uint32_t x = 1; x + 1 < width; ++x) {
                const uint32_t* const pixel = labels + index(x, y);
                const uint32_t own = *pixel;
                int32_t nearest = 2000;
                for (const uint32_t other : {pixel[-ptrdiff_t(width)], pixel[width], pixel[-1], pixel[1]}) {
                    if (other == own || other == best[own - 1])
                        continue;
                    const int32_t distance = meanDistance(own, other);
                    if (distance < nearest) {
                        nearest = distance;
                        best[own - 1] = other;
                    }
                }
                if (nearest < threshold)
                    isNear[own] = 1;
            }
    }

    uint32_t mergeRegions(uint32_t* to)
    {
        const auto joins = [this](uint32_t a, uint32_t b) {
            return best[a - 1] == b && (isSmall[a] || isNear[a]);
        };
        return labelRegions(to, [=, this](PixelPosition<uint16_t> from, uint32_t x, uint32_t y) {
            const uint32_t a = labels[index(from.x, from.y)], b = labels[index(x, y)];
            return a == b || joins(a, b) || joins(b, a);
        });
    }

    const uint8_t* const src;
    const uint32_t width, height, srcStride;
    const int32_t threshold;
    const uint32_t minRegionSize;
    const size_t pixels;

    // Indexed by region number.
    uint8_t *isSmall, *isNear; // isNear: the mean of a neighbour differs by less than the threshold
    uint8_t* means[Channels];
    uint32_t* best; // region r may merge with its neighbour best[r - 1]

    PixelPosition<uint16_t>* waiting;
    uint32_t* labels; // of each pixel
};

// Moves packed rows of labels to their places in an image with this stride, the last row first, and clears
// the gaps between them.
void unpackRows(uint32_t* labels, uint32_t width, uint32_t height, uint32_t stride)
{
    const size_t pitch = stride / 4;
    uint8_t* end = reinterpret_cast<uint8_t*>(labels) + size_t(stride) * height;
    for (size_t y = height; y-- > 0;) {
        uint32_t* const row = labels + y * pitch;
        memmove(row, labels + y * width, 4 * size_t(width));
        uint8_t* const gap = reinterpret_cast<uint8_t*>(row + width);
        memset(gap, 0, size_t(end - gap));
        end = reinterpret_cast<uint8_t*>(row);
    }
}

// ---- growing regions from seeds

template <uint32_t Channels>
bool isSimilar(const int16_t* a, const int16_t* b, uint32_t threshold)
{
    if constexpr (Channels == 1)
        return uint32_t(std::abs(a[0] - b[0])) < threshold;
    uint32_t sum = 0;
    for (uint32_t i = 0; i < Channels; ++i)
        sum += uint32_t(a[i] - b[i]) * uint32_t(a[i] - b[i]);
    return sum < threshold;
}

template <uint32_t Channels>
void growSeeds(Plane<const int16_t> src, uint32_t width, uint32_t height, uint32_t threshold,
               const uint32_t* seeds, uint32_t numSeeds, bool fixedRange, Plane<uint32_t> dst,
               PixelPosition<uint32_t>* waiting)
{
    const auto at = [=](uint32_t x, uint32_t y) { return src.row(y) + size_t(x) * Channels; };
    uint32_t label = 0;
    for (uint32_t i = 0; i < numSeeds; ++i) {
        const uint32_t seedX = seeds[2 * size_t(i)], seedY = seeds[2 * size_t(i) + 1];
        if (seedX >= width || seedY >= height)
            continue;
        const int16_t* const seed = at(seedX, seedY);
        for (uint32_t k = 0; k < 9; ++k) { // the 3 x 3 pixels around the seed
            const uint32_t x = seedX + k % 3 - 1, y = seedY + k / 3 - 1;
            if (x >= width || y >= height || dst.row(y)[x])
                continue;
            dst.row(y)[x] = ++label;
            growRegion<uint32_t>(
                width, height, waiting, {x, y}, [&](PixelPosition<uint32_t> from, uint32_t x, uint32_t y) {
                    uint32_t& pixel = dst.row(y)[x];
                    if (pixel ||
                        !isSimilar<Channels>(at(x, y), fixedRange ? seed : at(from.x, from.y), threshold))
                        return false;
                    pixel = label;
                    return true;
                });
        }
    }
}

} // namespace

nmbResult nmbImageSegmentationRegionGrowC(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, uint32_t nChannel, int32_t threshold,
                                          uint32_t minRegionSize, uint32_t* dst, uint32_t dstStride,
                                          void* workBuffer)
{
    const auto split = [&]<uint32_t Channels>(Segmentation<Channels> segmentation) {
        segmentation.run(dst);
        unpackRows(dst, srcWidth, srcHeight, dstStride);
    };
    if (std::max(srcWidth, srcHeight) > 65536)
        return NIMBRO_RESULT_FAIL;
    uint8_t* const work = static_cast<uint8_t*>(workBuffer);
    if (nChannel == 1)
        split(Segmentation<1>(src, srcWidth, srcHeight, srcStride, threshold, minRegionSize, work));
    else if (nChannel == 3)
        split(Segmentation<3>(src, srcWidth, srcHeight, srcStride, threshold, minRegionSize, work));
    return NIMBRO_RESULT_OK;
}

nmbResult nmbImageSegmentationSeedRegionGrows16C(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcStride, uint32_t nChannel, uint32_t threshold,
                                                 const uint32_t* seeds, uint32_t numSeeds,
                                                 uint32_t fixedRange, uint32_t* dst, uint32_t dstStride)
{
    memset(dst, 0, size_t(dstStride) * srcHeight);
    const Scratch<PixelPosition<uint32_t>> waiting(Size(srcWidth) * srcHeight);
    if (!waiting)
        return NIMBRO_RESULT_NO_MEMORY;
    const auto grow = nChannel == 1 ? growSeeds<1> : nChannel == 3 ? growSeeds<3> : nullptr;
    if (grow)
        grow({src, srcStride}, srcWidth, srcHeight, threshold, seeds, numSeeds, fixedRange, {dst, dstStride},
             waiting);
    return NIMBRO_RESULT_OK;
}
