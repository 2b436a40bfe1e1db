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

// Labels all pixels of a region, beginning with "start": the pixels without a label that are linked to it,
// directly or through others. The region grows by runs of pixels in a row, so that memory is read in order.
// rowAt(y) returns a row: its "labels", and what the other functions need. isLinked(row, x, from, fromX) says
// whether pixel x may join the region of its neighbour, fromX of the row "from". Each run, from its first to
// its last pixel, is passed to addRun(row, first, last). "waiting" has room for all pixels but one.
template <class Position, class RowAt, class IsLinked, class AddRun>
void growRegion(uint32_t width, uint32_t height, Position* waiting, Position start, uint32_t label,
                RowAt&& rowAt, IsLinked&& isLinked, AddRun&& addRun)
{
    size_t count = 0;
    rowAt(start.y).labels[start.x] = label;
    for (;; start = waiting[--count]) {
        const uint32_t y = start.y;
        const auto row = rowAt(y);
        uint32_t first = start.x, last = first;
        for (; first && !row.labels[first - 1] && isLinked(row, first - 1, row, first); --first)
            row.labels[first - 1] = label;
        for (; last + 1 < width && !row.labels[last + 1] && isLinked(row, last + 1, row, last); ++last)
            row.labels[last + 1] = label;
        addRun(row, first, last);
        const auto search = [&](uint32_t nextY) {
            const auto next = rowAt(nextY);
            bool isReached = false; // whether the pixel before belongs to a run that waits already
            for (uint32_t x = first; x <= last; ++x) {
                if (next.labels[x]) {
                    isReached = false;
                } else if (!(isReached && isLinked(next, x, next, x - 1))) {
                    isReached = isLinked(next, x, row, x);
                    if (isReached) {
                        next.labels[x] = label;
                        waiting[count++] = {decltype(start.x)(x), decltype(start.y)(nextY)};
                    }
                }
            }
        };
        if (y)
            search(y - 1);
        if (y + 1 < height)
            search(y + 1);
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
        : src_(src), width_(width), height_(height), srcStride_(srcStride), threshold_(threshold),
          minRegionSize_(minRegionSize), pixels_(size_t(width) * height)
    {
        // For each pixel the work buffer has 12 bytes for labels, best_ and waiting_, and 2 + Channels
        // bytes for isSmall_, isNear_ and means_. It may begin at any address: waiting_ needs an entry less
        // than there are pixels, which leaves room to align the words.
        uint32_t* const words =
            reinterpret_cast<uint32_t*>((reinterpret_cast<uintptr_t>(work) + 3) & ~uintptr_t(3));
        labels_ = words;
        best_ = labels_ + pixels_;
        waiting_ = reinterpret_cast<PixelPosition<uint16_t>*>(best_ + pixels_);
        // The following arrays are indexed by region number, from 1 to pixels_. Entry 0 is unused: it lies
        // on the last entry of the array before.
        isSmall_ = reinterpret_cast<uint8_t*>(best_ + 2 * pixels_ - 1);
        isNear_ = isSmall_ + pixels_;
        means_ = isNear_ + pixels_ + 1 - Channels;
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
            std::swap(labels_, nextLabels);
            const float removed = float(regions - remaining), all = float(regions);
            if (double(removed) < double(all) * 0.05)
                break;
            regions = remaining;
        }
        if (labels_ != dst)
            memcpy(dst, labels_, 4 * pixels_);
    }

private:
    const uint8_t* at(uint32_t x, uint32_t y) const
    {
        return src_ + size_t(y) * srcStride_ + size_t(x) * Channels;
    }
    size_t index(uint32_t x, uint32_t y) const { return size_t(y) * width_ + x; }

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
            difference[i] = means_[size_t(a) * Channels + i] - means_[size_t(b) * Channels + i];
        return distance(difference);
    }

    // Makes a region of all pixels that are linked, directly or through others: links[i] has a flag where
    // pixel i is linked to the one on its left, and one where it is linked to that above. Writes the labels
    // of all pixels, and means_ and isSmall_ of the regions; calls finish(label) after each region. Returns
    // their number.
    template <class Finish>
    uint32_t labelRegions(uint32_t* to, const uint8_t* links, Finish&& finish)
    {
        struct Row {
            const uint8_t *src, *links;
            uint32_t* labels;
        };
        const auto rowAt = [=, this](uint32_t y) {
            return Row{at(0, y), links + index(0, y), to + index(0, y)};
        };
        const auto isLinked = [](const Row& row, uint32_t x, const Row& from, uint32_t fromX) {
            return x == fromX ? std::max(row.links, from.links)[x] & toAbove
                              : row.links[std::max(x, fromX)] & toLeft;
        };
        memset(to, 0, 4 * pixels_);
        uint32_t label = 0;
        for (uint32_t y = 0; y < height_; ++y)
            for (uint32_t x = 0; x < width_; ++x) {
                if (to[index(x, y)])
                    continue;
                ++label;
                uint32_t count = 0;
                uint64_t sums[Channels] = {};
                const auto addRun = [&](const Row& row, uint32_t first, uint32_t last) {
                    count += last - first + 1;
                    for (uint32_t i = 0; i < Channels; ++i) {
                        uint32_t sum = 0;
                        for (uint32_t x = first; x <= last; ++x)
                            sum += row.src[size_t(x) * Channels + i];
                        sums[i] += sum;
                    }
                };
                const size_t i = index(x, y);
                if (links[i] || (i + 1 < pixels_ && links[i + 1] & toLeft) ||
                    (i + width_ < pixels_ && links[i + width_] & toAbove)) {
                    growRegion(width_, height_, waiting_, {uint16_t(x), uint16_t(y)}, label, rowAt, isLinked,
                               addRun);
                } else { // a single pixel, as are most regions of textures
                    to[i] = label;
                    addRun(rowAt(y), x, x);
                }
                // Most regions are small, and their sums can be divided in 32 bits, which is much faster than
                // in 64.
                const bool isShort = count <= UINT32_MAX / 255;
                for (uint32_t i = 0; i < Channels; ++i)
                    means_[size_t(label) * Channels + i] = uint8_t(count == 1 ? sums[i]
                                                                   : isShort  ? uint32_t(sums[i]) / count
                                                                              : sums[i] / count);
                isSmall_[label] = count < minRegionSize_;
                finish(label);
            }
        return label;
    }

    // Makes a region of all pixels that are connected through similar neighbours, and returns the number of
    // regions.
    uint32_t joinSimilarPixels()
    {
        uint8_t* const links = reinterpret_cast<uint8_t*>(best_);
        const auto compare = [limit = threshold_](const uint8_t* a, const uint8_t* b, uint32_t n,
                                                  uint8_t flag, uint8_t* to) {
            for (size_t x = 0; x < n; ++x)
                to[x] |= similar(a + x * Channels, b + x * Channels, limit) ? flag : 0;
        };
        memset(links, 0, pixels_);
        for (uint32_t y = 0; y < height_; ++y) {
            compare(at(0, y), at(1, y), width_ - 1, toLeft, links + index(1, y));
            if (y)
                compare(at(0, y), at(0, y - 1), width_, toAbove, links + index(0, y));
        }
        // Whether region k is small replaces the link between pixel k and the one below. That matters only
        // when pixel k has no label yet, which means that the pixels 0 to k - 1 lie in k different regions.
        // Results depend on this.
        return labelRegions(labels_, links, [=, this](uint32_t label) {
            if (label + width_ < pixels_)
                links[label + width_] =
                    uint8_t((links[label + width_] & toLeft) | (isSmall_[label] ? toAbove : 0));
        });
    }

    // Sets isNear_ for each region with a neighbour whose mean colour differs by less than the threshold, and
    // best_ to the neighbour with which the region may merge. That isn't the one with the nearest colour of
    // all: wherever a pixel touches regions other than its own and best_, the one of them with the nearest
    // colour replaces best_. Results depend on this.
    void findNearestNeighbours()
    {
        memset(isNear_, 0, pixels_);
        memset(best_, 0, 4 * pixels_);
        for (uint32_t y = 1; y + 1 < height_; ++y)
            for (uint32_t x = 1; x + 1 < width_; ++x) {
                const uint32_t* const pixel = labels_ + index(x, y);
                const uint32_t own = *pixel;
                int32_t nearest = 2000;
                for (const uint32_t other : {pixel[-ptrdiff_t(width_)], pixel[width_], pixel[-1], pixel[1]}) {
                    if (other == own || other == best_[own - 1])
                        continue;
                    const int32_t distance = meanDistance(own, other);
                    if (distance < nearest) {
                        nearest = distance;
                        best_[own - 1] = other;
                    }
                }
                if (nearest < threshold_)
                    isNear_[own] = 1;
            }
    }

    uint32_t mergeRegions(uint32_t* to)
    {
        const auto joins = [this](uint32_t a, uint32_t b) {
            return best_[a - 1] == b && (isSmall_[a] || isNear_[a]);
        };
        const auto belong = [=](uint32_t a, uint32_t b) { return a == b || joins(a, b) || joins(b, a); };
        // The links take the place of the labels, from the end: each one that is overwritten has been read.
        uint8_t* const links = reinterpret_cast<uint8_t*>(labels_) + 3 * pixels_;
        for (uint32_t y = height_; y-- > 0;)
            for (uint32_t x = width_; x-- > 0;) {
                const uint32_t* const pixel = labels_ + index(x, y);
                const bool left = x && belong(pixel[0], pixel[-1]);
                const bool above = y && belong(pixel[0], pixel[-ptrdiff_t(width_)]);
                links[index(x, y)] = uint8_t((left ? toLeft : 0) | (above ? toAbove : 0));
            }
        return labelRegions(to, links, [](uint32_t) {});
    }

    enum : uint8_t { toLeft = 1, toAbove = 2 };

    const uint8_t* const src_;
    const uint32_t width_, height_, srcStride_;
    const int32_t threshold_;
    const uint32_t minRegionSize_;
    const size_t pixels_;

    // Indexed by region number.
    uint8_t *isSmall_, *isNear_; // isNear_: the mean of a neighbour differs by less than the threshold
    uint8_t* means_;             // with all channels of a region side by side
    uint32_t* best_;             // region r may merge with its neighbour best_[r - 1]

    PixelPosition<uint16_t>* waiting_;
    uint32_t* labels_; // of each pixel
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
    struct Row {
        const int16_t* src;
        uint32_t* labels;
    };
    const auto rowAt = [=](uint32_t y) { return Row{src.row(y), dst.row(y)}; };
    uint32_t label = 0;
    for (uint32_t i = 0; i < numSeeds; ++i) {
        const uint32_t seedX = seeds[2 * size_t(i)], seedY = seeds[2 * size_t(i) + 1];
        if (seedX >= width || seedY >= height)
            continue;
        const int16_t* const seed = src.row(seedY) + size_t(seedX) * Channels;
        const auto isLinked = [=](const Row& row, uint32_t x, const Row& from, uint32_t fromX) {
            return isSimilar<Channels>(row.src + size_t(x) * Channels,
                                       fixedRange ? seed : from.src + size_t(fromX) * Channels, threshold);
        };
        // The 3 x 3 pixels around the seed
        for (uint32_t y = seedY - (seedY > 0); y <= std::min(seedY + 1, height - 1); ++y)
            for (uint32_t x = seedX - (seedX > 0); x <= std::min(seedX + 1, width - 1); ++x)
                if (!dst.row(y)[x])
                    growRegion(width, height, waiting, {x, y}, ++label, rowAt, isLinked,
                               [](const Row&, uint32_t, uint32_t) {});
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
