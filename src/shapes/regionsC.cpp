#include "core/marks.h"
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
// directly or through others. Returns their number. The region grows by runs of pixels in a row, so that
// memory is read in order. rowAt(y) returns a row: its "labels", and what isLinked needs. isLinked(row, x,
// from, fromX) says whether pixel x may join the region of its neighbour, fromX of the row "from". "waiting"
// has room for all pixels but one.
template <class Position, class RowAt, class IsLinked>
size_t growRegion(uint32_t width, uint32_t height, Position* waiting, Position start, uint32_t label,
                  RowAt&& rowAt, IsLinked&& isLinked)
{
    size_t size = 0;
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
        size += last - first + 1;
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
            return size;
    }
}

// ---- splitting an image into regions

// Splits an image into regions. First it joins similar pixels. Then regions that are small or similar to a
// neighbour merge, in several passes.
template <uint32_t Channels>
class Segmentation {
public:
    Segmentation(const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride, int32_t threshold,
                 uint32_t minRegionSize, uint32_t* labels, uint8_t* work)
        : src_(src), width_(width), height_(height), srcStride_(srcStride), threshold_(threshold),
          minRegionSize_(minRegionSize), pixels_(size_t(width) * height), labels_(labels)
    {
        // For each pixel the work buffer has 12 bytes for numbers_, best_ and waiting_, and 2 + Channels
        // bytes for isSmall_, isNear_ and means_. It may begin at any address: waiting_ needs an entry less
        // than there are pixels, which leaves room to align the words.
        numbers_ = reinterpret_cast<uint32_t*>((reinterpret_cast<uintptr_t>(work) + 3) & ~uintptr_t(3));
        best_ = numbers_ + pixels_;
        waiting_ = reinterpret_cast<PixelPosition<uint16_t>*>(best_ + pixels_);
        // The following arrays are indexed by region number, from 1 to pixels_. Entry 0 is unused: it lies
        // on the last entry of the array before.
        isSmall_ = reinterpret_cast<uint8_t*>(best_ + 2 * pixels_ - 1);
        isNear_ = isSmall_ + pixels_;
        means_ = isNear_ + pixels_ + 1 - Channels;
    }

    // Splits the image, and writes each pixel's region number (its label) in packed rows. The merging ends
    // with a pass that removes less than 5 % of the regions.
    void run()
    {
        uint32_t regions = joinSimilarPixels();
        for (;;) {
            measureRegions(regions);
            findNearestNeighbours();
            const uint32_t remaining = mergeRegions(regions);
            const float removed = float(regions - remaining), all = float(regions);
            if (double(removed) < double(all) * 0.05)
                break;
            regions = remaining;
        }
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

    // Makes a region of all pixels that are connected through similar neighbours, and returns the number of
    // regions.
    uint32_t joinSimilarPixels()
    {
        enum : uint8_t { toLeft = 1, toAbove = 2 };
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

        struct Row {
            const uint8_t* links;
            uint32_t* labels;
        };
        const auto rowAt = [=, this](uint32_t y) { return Row{links + index(0, y), labels_ + index(0, y)}; };
        const auto isLinked = [](const Row& row, uint32_t x, const Row& from, uint32_t fromX) {
            return x == fromX ? std::max(row.links, from.links)[x] & toAbove
                              : row.links[std::max(x, fromX)] & toLeft;
        };
        memset(labels_, 0, 4 * pixels_);
        uint32_t label = 0;
        for (uint32_t y = 0; y < height_; ++y)
            for (uint32_t x = 0; x < width_; ++x) {
                const size_t i = index(x, y);
                if (labels_[i])
                    continue;
                ++label;
                size_t size = 1;
                const bool isSingle = !links[i] && !(i + 1 < pixels_ && links[i + 1] & toLeft) &&
                                      !(i + width_ < pixels_ && links[i + width_] & toAbove);
                if (isSingle) { // as are most regions of textures
                    labels_[i] = label;
                    std::copy_n(at(x, y), Channels, means_ + size_t(label) * Channels);
                } else {
                    size = growRegion(width_, height_, waiting_, {uint16_t(x), uint16_t(y)}, label, rowAt,
                                      isLinked);
                }
                isSmall_[label] = isSingle; // for measureRegions()
                // Overwrites a link: pixel k, where k is the new region's label, now counts as linked to the
                // pixel below it if, and only if, this region is small. That has an effect only when pixel k
                // has no label yet, which means that the pixels 0 to k - 1 lie in k different regions.
                // Results depend on this.
                if (label + width_ < pixels_)
                    links[label + width_] =
                        uint8_t((links[label + width_] & toLeft) | (size < minRegionSize_ ? toAbove : 0));
            }
        return label;
    }

    // Sets means_ and isSmall_ of all regions. Until then isSmall_ marks single pixels whose means are known.
    void measureRegions(uint32_t regions)
    {
        uint32_t *const sizes = numbers_, *const sums = best_;
        uint8_t* const carries = isNear_ + 1; // the upper 8 bits of the sums
        std::fill_n(sizes, regions, 0);
        for (uint32_t channel = 0; channel < Channels; ++channel) {
            std::fill_n(sums, regions, 0);
            std::fill_n(carries, regions, uint8_t(0));
            for (uint32_t y = 0; y < height_; ++y) {
                const uint8_t* const pixels = at(0, y) + channel;
                const uint32_t* const labels = labels_ + index(0, y);
                for (uint32_t x = 0; x < width_;) {
                    const uint32_t first = x, label = labels[x], region = label - 1;
                    if (isSmall_[label]) {
                        ++x;
                        continue;
                    }
                    uint32_t sum = 0;
                    do
                        sum += pixels[size_t(x++) * Channels];
                    while (x < width_ && labels[x] == label);
                    sizes[region] += channel ? 0 : x - first;
                    sums[region] += sum;
                    carries[region] += sums[region] < sum;
                }
            }
            for (uint32_t i = 0; i < regions; ++i)
                if (!isSmall_[i + 1])
                    means_[size_t(i + 1) * Channels + channel] =
                        uint8_t(carries[i] ? (uint64_t(carries[i]) << 32 | sums[i]) / sizes[i]
                                           : sums[i] / sizes[i]); // much faster than in 64 bits
        }
        for (uint32_t i = 0; i < regions; ++i)
            isSmall_[i + 1] = std::max(sizes[i], 1u) < minRegionSize_;
    }

    // Sets isNear_ for each region with a neighbour whose mean colour differs by less than the threshold, and
    // best_ to the neighbour with which the region may merge. That isn't the one with the nearest colour of
    // all: wherever a pixel touches regions other than its own and best_, the one of them with the nearest
    // colour replaces best_. Results depend on this.
    void findNearestNeighbours()
    {
        constexpr int32_t farthest = 2000;
        memset(isNear_, 0, pixels_);
        memset(best_, 0, 4 * pixels_);
        uint8_t* const marks = reinterpret_cast<uint8_t*>(waiting_); // a row's pixels beside other regions
        for (uint32_t y = 1; y + 1 < height_; ++y) {
            const uint32_t *const row = labels_ + index(0, y), *const above = row - width_,
                                  *const below = row + width_;
            for (uint32_t x = 1; x + 1 < width_; ++x)
                marks[x] = (row[x] != row[x - 1]) | (row[x] != row[x + 1]) | (row[x] != above[x]) |
                           (row[x] != below[x]);
            if (farthest < threshold_) // then even regions without a neighbour count as near
                for (uint32_t x = 1; x + 1 < width_; ++x)
                    isNear_[row[x]] = 1;
            const auto visit = [=, this](size_t i) {
                const size_t x = i + 1;
                const uint32_t own = row[x];
                int32_t nearest = farthest;
                for (const uint32_t other : {above[x], below[x], row[x - 1], row[x + 1]}) {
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
                return true;
            };
            if (width_ > 2)
                eachMarked<1>(marks + 1, width_ - 2, visit);
        }
    }

    // Merges regions with their neighbours, and returns how many remain. These are numbered in the order of
    // their first pixels, as before.
    uint32_t mergeRegions(uint32_t regions)
    {
        // Union-find: until the regions are renumbered, numbers_[i - 1] is the parent of region i, a region
        // with a lower number, or i itself.
        const auto firstOf = [this](uint32_t region) {
            while (numbers_[region - 1] != region)
                region = numbers_[region - 1] = numbers_[numbers_[region - 1] - 1];
            return region;
        };
        for (uint32_t i = 1; i <= regions; ++i)
            numbers_[i - 1] = i;
        for (uint32_t i = 1; i <= regions; ++i)
            if (best_[i - 1] && (isSmall_[i] || isNear_[i])) {
                const uint32_t a = firstOf(i), b = firstOf(best_[i - 1]);
                numbers_[std::max(a, b) - 1] = std::min(a, b);
            }
        uint32_t remaining = 0;
        for (uint32_t i = 1; i <= regions; ++i)
            numbers_[i - 1] = numbers_[i - 1] == i ? ++remaining : numbers_[numbers_[i - 1] - 1];
        if (remaining < regions) {
            for (size_t i = 0; i < pixels_; ++i)
                labels_[i] = numbers_[labels_[i] - 1];
            memset(isSmall_, 0, pixels_);
        }
        return remaining;
    }

    const uint8_t* const src_;
    const uint32_t width_, height_, srcStride_;
    const int32_t threshold_;
    const uint32_t minRegionSize_;
    const size_t pixels_;

    // Indexed by region number.
    uint8_t *isSmall_, *isNear_; // isNear_: the mean of a neighbour differs by less than the threshold
    uint8_t* means_;             // with all channels of a region side by side
    // Region r has the index r - 1.
    uint32_t* best_;    // the neighbour with which a region may merge
    uint32_t* numbers_; // regions' numbers after merging

    PixelPosition<uint16_t>* waiting_;
    uint32_t* const labels_; // of each pixel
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
                    growRegion(width, height, waiting, {x, y}, ++label, rowAt, isLinked);
    }
}

} // namespace

nmbResult nmbImageSegmentationRegionGrowC(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, uint32_t nChannel, int32_t threshold,
                                          uint32_t minRegionSize, uint32_t* dst, uint32_t dstStride,
                                          void* workBuffer)
{
    const auto split = [&]<uint32_t Channels>(Segmentation<Channels> segmentation) {
        segmentation.run();
        unpackRows(dst, srcWidth, srcHeight, dstStride);
    };
    if (std::max(srcWidth, srcHeight) > 65536)
        return NIMBRO_RESULT_FAIL;
    uint8_t* const work = static_cast<uint8_t*>(workBuffer);
    if (nChannel == 1)
        split(Segmentation<1>(src, srcWidth, srcHeight, srcStride, threshold, minRegionSize, dst, work));
    else if (nChannel == 3)
        split(Segmentation<3>(src, srcWidth, srcHeight, srcStride, threshold, minRegionSize, dst, work));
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
