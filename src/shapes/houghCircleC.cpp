#include "core/scratch.h"
#include "nimbro/edges.h"
#include "nimbro/shapes.h"
#include "shapes/findOther.h"
#include "shapes/functions.h"
#include "shapes/houghCircle.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

using namespace nmb::shapes;

void calc_accumDataC(int32_t stepX, int32_t stepY, int32_t x0, int32_t y0, int32_t minRadius,
                     int32_t maxRadius, uint32_t accStride, uint32_t* accum, uint32_t height, uint32_t width)
{
    const Ray forward = {x0, y0, stepX, stepY};
    for (const Ray& ray : {forward, forward.reversed()})
        ray.vote(minRadius, ray.countInside(minRadius, maxRadius, width, height), accum, accStride);
}

// ---- sorting: the quicksort of Bentley and McIlroy

namespace {

// The order of indices by their keys, the largest key first.
struct DescendingKeys {
    const int32_t* keys;

    bool before(int32_t a, int32_t b) const { return keys[a] > keys[b]; }

    int32_t* median(int32_t* a, int32_t* b, int32_t* c) const
    {
        if (before(*a, *b))
            return before(*b, *c) ? b : before(*a, *c) ? c : a;
        return before(*c, *b) ? b : before(*a, *c) ? a : c;
    }

    int32_t* pivot(int32_t* first, int32_t* last) const
    {
        const ptrdiff_t n = last - first + 1, d = n / 8;
        int32_t *low = first, *middle = first + n / 2, *high = last;
        if (n > 40) {
            low = median(low, low + d, low + 2 * d);
            middle = median(middle - d, middle, middle + d);
            high = median(high - 2 * d, high - d, high);
        }
        return median(low, middle, high);
    }

    void insertionSort(int32_t* first, int32_t* last) const
    {
        for (int32_t* next = first + 1; next <= last; ++next)
            for (int32_t* at = next; at > first && before(at[0], at[-1]); --at)
                std::swap(at[0], at[-1]);
    }
};

// Indices from "first" to "last", both included.
struct IndexRange {
    int32_t *first, *last;

    ptrdiff_t size() const { return last - first + 1; }
};

// Three-way partition: moves the keys before the pivot to the front, those after it to the end, and those
// equal to it between them. False when nothing but the pivot was moved.
bool partition(const DescendingKeys& order, IndexRange all, IndexRange& front, IndexRange& end)
{
    std::swap(*order.pivot(all.first, all.last), *all.first);
    const int32_t pivot = *all.first;
    // Keys equal to the pivot are gathered at both ends first, and moved to the middle afterwards.
    int32_t *left = all.first + 1, *right = all.last, *leftEqual = left, *rightEqual = right;
    bool moved = false;
    for (;; ++left, --right) {
        for (; left <= right && !order.before(pivot, *left); ++left)
            if (!order.before(*left, pivot)) {
                std::swap(*leftEqual++, *left);
                moved = true;
            }
        for (; left <= right && !order.before(*right, pivot); --right)
            if (!order.before(pivot, *right)) {
                std::swap(*rightEqual--, *right);
                moved = true;
            }
        if (left > right)
            break;
        std::swap(*left, *right);
        moved = true;
    }
    const ptrdiff_t smaller = left - leftEqual, larger = rightEqual - right;
    const ptrdiff_t fromLeft = std::min(leftEqual - all.first, smaller);
    const ptrdiff_t fromRight = std::min(all.last - rightEqual, larger);
    if (moved) {
        std::swap_ranges(all.first, all.first + fromLeft, left - fromLeft);
        std::swap_ranges(left, left + fromRight, all.last - fromRight + 1);
    }
    front = {all.first, all.first + smaller - 1};
    end = {all.last - larger + 1, all.last};
    return moved;
}

} // namespace

void _houghSortDescent32s(int32_t* indices, uint32_t n, const int32_t* keys)
{
    const DescendingKeys order = {keys};
    IndexRange waiting[32]; // enough for 2^32 indices, as the shorter part is always sorted first
    int count = 0;
    if (n > 1)
        waiting[count++] = {indices, indices + n - 1};
    while (count) {
        IndexRange range = waiting[--count], front, end;
        while (range.size() > 1) {
            if (range.size() <= 7 || !partition(order, range, front, end)) {
                order.insertionSort(range.first, range.last);
                break;
            }
            const bool frontWaits = front.size() > end.size();
            const IndexRange& longer = frontWaits ? front : end;
            range = frontWaits ? end : front;
            if (range.size() > 1)
                waiting[count++] = longer;
            else
                range = longer;
        }
    }
}

// ---- the detector

namespace {

// The image's edges and gradients in packed rows, and working memory.
struct CircleSearch {
    uint32_t width, height;
    const uint8_t* edges;
    int16_t *dx, *dy;        // replaced, at edge pixels, by the step along the gradient in 1/1024 pixels
    uint32_t* accumulator;   // at first all 0; in rows of width + 2 cells, the last two unused
    uint8_t *work, *workEnd; // overlaps the edges and gradients: usable once the votes are cast
};

struct CircleLimits {
    uint32_t maxCircles, minDistance, threshold, minRadius, maxRadius;
};

struct EdgePoint {
    int32_t x, y;
};

// A sequence with storage of its own, which it releases.
struct OwningSequence : nmbSeq {
    explicit OwningSequence(uint32_t elemSize)
    {
        nmbInitMemStorage(&own);
        nmbInitSeq(this, elemSize, &own);
    }
    ~OwningSequence() { nmbDeInitMemStorage(&own); }
    OwningSequence(const OwningSequence&) = delete;

    nmbMemStorage own;
};

int32_t rounded(float value) // halves away from zero
{
    return int32_t(value < 0 ? value - 0.5 : value + 0.5);
}

// Lists the edge pixels that have a gradient, and scales their gradients to steps of one pixel.
void findEdgePoints(const CircleSearch& image, nmbSeq& points)
{
    for (uint32_t y = 0; y < image.height; ++y) {
        const size_t row = size_t(y) * image.width;
        const uint8_t* const edges = image.edges + row;
        for (uint32_t x = 0; (x = findOtherValue(edges, x, image.width, 0)) < image.width; ++x) {
            const size_t at = row + x;
            if (!(image.dx[at] | image.dy[at]))
                continue;
            const float dx = image.dx[at], dy = image.dy[at], length = std::sqrt(dx * dx + dy * dy);
            image.dx[at] = int16_t(rounded(dx * 1024 / length));
            image.dy[at] = int16_t(rounded(dy * 1024 / length));
            const EdgePoint point = {int32_t(x), int32_t(y)};
            nmbSeqPush(&points, &point);
        }
    }
}

template <class Visit>
void eachPoint(const nmbSeq& points, Visit visit)
{
    uint32_t left = uint32_t(points.total);
    for (const nmbMemBlock* block = points.storage->firstBlock; left; block = block->next) {
        const EdgePoint* const here = reinterpret_cast<const EdgePoint*>(block + 1);
        const uint32_t count = std::min(left, points.elemsPerBlock);
        for (uint32_t i = 0; i < count; ++i)
            visit(here[i]);
        left -= count;
    }
}

// Lets every edge point vote for the centres along its gradient, on both sides. Long rays cross so much of a
// large accumulator that every vote would miss the cache. Therefore all points vote in one band of rows that
// fits in the cache before they vote in the next band. When rays are short the whole image is one band.
void castVotes(const CircleSearch& image, const CircleLimits& limits, const nmbSeq& points)
{
    const uint32_t stride = image.width + 2, cachedRows = std::max((1u << 17) / stride, 16u);
    const int32_t minRadius = int32_t(limits.minRadius), maxRadius = int32_t(limits.maxRadius);
    const uint32_t rows = maxRadius > int64_t(16) * cachedRows ? cachedRows : image.height;
    for (uint32_t top = 0; top < image.height; top += std::min(rows, image.height - top)) {
        const uint32_t height = std::min(rows, image.height - top);
        uint32_t* const band = image.accumulator + size_t(top) * stride;
        eachPoint(points, [&](const EdgePoint& point) {
            const int32_t y = point.y - int32_t(top);
            if (int64_t(y) + maxRadius < 0 || int64_t(y) - maxRadius >= height)
                return;
            const size_t at = size_t(point.y) * image.width + size_t(point.x);
            const Ray forward = {point.x * 1024, y * 1024, image.dx[at], image.dy[at]};
            for (const Ray& ray : {forward, forward.reversed()}) {
                const int64_t first = ray.enterRows(minRadius, height);
                ray.vote(first, ray.countInside(first, maxRadius, image.width, height), band, stride);
            }
        });
    }
}

// Lists the indices of those accumulator cells that have more votes than the threshold and than their four
// neighbours.
void findCentres(const CircleSearch& image, uint32_t threshold, nmbSeq& centres)
{
    const uint32_t stride = image.width + 2;
    for (uint32_t y = 1; y + 1 < image.height; ++y)
        for (uint32_t x = 1; x + 1 < image.width; ++x) {
            const uint32_t* const cell = image.accumulator + size_t(y) * stride + x;
            if (*cell > threshold && *cell > cell[-1] && *cell > cell[1] &&
                *cell > cell[-ptrdiff_t(stride)] && *cell > cell[stride]) {
                const int32_t index = int32_t(cell - image.accumulator);
                nmbSeqPush(&centres, &index);
            }
        }
}

// The distances of the edge points from a centre, with a histogram by whole pixels. The arrays "unsorted" and
// "sorted" have room for all edge points.
class Distances {
public:
    Distances(uint32_t maxDistance, float* unsorted, float* sorted)
        : counts(Size(maxDistance) + 2), maxDistance(maxDistance), unsorted(unsorted), sorted(sorted)
    {
    }
    explicit operator bool() const { return bool(counts); } // false without memory

    // Calculates the distances of the edge points from (x, y), and keeps those whose square is at least
    // minSquared and at most maxSquared.
    void measure(const nmbSeq& points, float x, float y, float minSquared, float maxSquared)
    {
        std::fill_n(+counts, maxDistance + 2, 0u);
        n = 0;
        eachPoint(points, [=, this](const EdgePoint& point) {
            const float dx = x - float(point.x), dy = y - float(point.y), squared = dy * dy + dx * dx;
            unsorted[n] = squared;
            n += squared >= minSquared && squared <= maxSquared;
        });
        for (uint32_t i = 0; i < n; ++i) {
            unsorted[i] = std::sqrt(unsorted[i]);
            ++counts[uint32_t(unsorted[i])];
        }
    }

    // Quick test from the histogram: false when no ring one pixel wide has more than "threshold" points.
    bool mayExceed(uint32_t threshold) const
    {
        for (uint32_t i = 0; i <= maxDistance; ++i)
            if (counts[i] + counts[i + 1] > threshold)
                return true;
        return false;
    }

    // Divides the points into rings about one pixel wide. The best ring is that with the most points in
    // proportion to its radius: returns its number of points and sets its radius.
    uint32_t findBestRing(float maxRadius, float& radius)
    {
        sort();
        uint32_t start = 0, best = 0;
        radius = 0;
        for (uint32_t i = 1; i < n && sorted[i] <= maxRadius; ++i) {
            if (sorted[i] - sorted[start] <= 1)
                continue;
            const uint32_t count = i - start;
            const float middle = sorted[(start + i + 1) / 2];
            if (radius * float(count) >= float(best) * middle || (radius < 1.1920929e-07f && count >= best)) {
                radius = middle;
                best = count;
            }
            start = i;
        }
        return best;
    }

private:
    // Sorts the distances: first into buckets of whole pixels, whose sizes the histogram has, then within
    // each bucket.
    void sort()
    {
        uint32_t end = 0;
        for (uint32_t i = 0; i <= maxDistance + 1; ++i) // counts[i] becomes the first index of bucket i
            end += std::exchange(counts[i], end);
        for (uint32_t i = 0; i < n; ++i) // counts[i] moves on to the end of bucket i
            sorted[counts[uint32_t(unsorted[i])]++] = unsorted[i];
        for (uint32_t i = 0, begin = 0; i <= maxDistance + 1; begin = counts[i++])
            std::sort(sorted + begin, sorted + counts[i]);
    }

    const Scratch<uint32_t> counts;
    const uint32_t maxDistance;
    float *const unsorted, *const sorted;
    uint32_t n = 0;
};

// Writes the circles around the centres with the most votes, and returns their number.
uint32_t findCircles(const CircleSearch& image, const CircleLimits& limits, nmbCircle* circles)
{
    OwningSequence points(sizeof(EdgePoint)), centres(sizeof(int32_t));
    findEdgePoints(image, points);
    if (!points.total)
        return 0;
    castVotes(image, limits, points);
    findCentres(image, limits.threshold, centres);
    if (!centres.total)
        return 0;

    int32_t* const sorted = reinterpret_cast<int32_t*>(image.work);
    const int32_t count = centres.total;
    nmbSeqPopMulti(&centres, sorted, count);
    _houghSortDescent32s(sorted, uint32_t(count), reinterpret_cast<const int32_t*>(image.accumulator));
    nmbClearSeq(&centres);
    nmbSeqPushMulti(&centres, sorted, count);
    if (4 * (uint64_t(std::max(count, points.total)) + uint64_t(points.total)) >
        uint64_t(image.workEnd - image.work)) {
        logPrint(logError, libraryTag, "%s", "please allocate larger buffer\n");
        return 0;
    }

    const uint32_t maxDistance = std::min(limits.maxRadius, image.width + image.height);
    float* const values = reinterpret_cast<float*>(image.work);
    Distances distances(maxDistance, values, values + points.total);
    if (!distances)
        return 0;
    const float minDistance = float(std::max(limits.minDistance, 1u)), minRadius = float(limits.minRadius),
                maxRadius = float(limits.maxRadius);
    uint32_t found = 0;
    nmbSeqReader reader;
    nmbStartReadSeq(&centres, &reader);
    for (int32_t i = 0; i < centres.total && found < limits.maxCircles;
         ++i, nmbNextSeqElem(&reader, sizeof(int32_t))) {
        const uint32_t cell = *reinterpret_cast<const uint32_t*>(reader.current), stride = image.width + 2;
        const int32_t column = int32_t(cell % stride), row = int32_t(cell / stride);
        const float x = float(column) + 0.5f, y = float(row) + 0.5f;
        const bool isTooNear = std::any_of(circles, circles + found, [=](const nmbCircle& other) {
            const float dx = float(other.x) - x, dy = float(other.y) - y;
            return dx * dx + dy * dy < minDistance * minDistance;
        });
        if (isTooNear)
            continue;
        distances.measure(points, x, y, minRadius * minRadius, maxRadius * maxRadius);
        float radius;
        if (distances.mayExceed(limits.threshold) &&
            distances.findBestRing(maxRadius, radius) > limits.threshold)
            circles[found++] = {column, row, rounded(radius)};
    }
    return found;
}

} // namespace

void nmbHoughCircleu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                       nmbCircle* circles, uint32_t* numCircle, uint32_t maxCircle, uint32_t minDist,
                       uint32_t cannyThreshold, uint32_t accThreshold, uint32_t minRadius, uint32_t maxRadius,
                       void* data)
{
    *numCircle = 0;
    // data has 16 bytes for each pixel. It holds the votes, both planes of the gradient, and the edges.
    // Images that are one pixel wide or high, or have only a few pixels, would need more: in these no circle
    // is found.
    const uint64_t size = uint64_t(srcWidth) * srcHeight,
                   votes = (uint64_t(srcWidth) + 2) * (uint64_t(srcHeight) + 2) * sizeof(uint32_t),
                   used = votes + size * (2 * sizeof(int16_t) + 1);
    if (used > 16 * size || 16 * size > SIZE_MAX)
        return;
    memset(data, 0, size_t(used));
    uint8_t* const work = static_cast<uint8_t*>(data) + votes;
    int16_t *const dx = reinterpret_cast<int16_t*>(work), *const dy = dx + size;
    uint8_t* const edges = reinterpret_cast<uint8_t*>(dy + size);
    nmbFilterCanny3x3u8_v2(src, srcWidth, srcHeight, srcStride, edges, srcWidth,
                           int32_t(std::max(cannyThreshold / 2, 1u)), int32_t(cannyThreshold));
    nmbImageGradientSobelPlanars16_v3(src, srcWidth, srcHeight, srcStride, dx, dy, 2 * srcWidth);

    if (!maxRadius)
        maxRadius = std::max(srcWidth, srcHeight);
    else if (maxRadius <= minRadius)
        maxRadius = minRadius + 2;
    const CircleSearch search = {.width = srcWidth,
                                 .height = srcHeight,
                                 .edges = edges,
                                 .dx = dx,
                                 .dy = dy,
                                 .accumulator = static_cast<uint32_t*>(data),
                                 .work = work,
                                 .workEnd = static_cast<uint8_t*>(data) + 16 * size};
    const CircleLimits limits = {.maxCircles = maxCircle,
                                 .minDistance = minDist,
                                 .threshold = accThreshold,
                                 .minRadius = minRadius,
                                 .maxRadius = maxRadius};
    *numCircle = findCircles(search, limits, circles);
}
