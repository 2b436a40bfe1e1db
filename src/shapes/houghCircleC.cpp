#include "core/scratch.h"
#include "core/storage.h"
#include "nimbro/edges.h"
#include "nimbro/shapes.h"
#include "shapes/findOther.h"
#include "shapes/functions.h"
#include "shapes/houghCircle.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>
#include <span>
#include <utility>

using namespace nmb::shapes;

void calc_accumDataC(int32_t stepX, int32_t stepY, int32_t x0, int32_t y0, int32_t minRadius,
                     int32_t maxRadius, uint32_t accStride, uint32_t* accum, uint32_t height, uint32_t width)
{
    const Ray forward = {x0, y0, stepX, stepY};
    for (Ray ray : {forward, forward.reversed()})
        for (ray.start(minRadius, maxRadius, width, height); ray.votes;)
            ray.vote(accum, accStride);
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

void sortRange(const DescendingKeys& order, IndexRange range)
{
    IndexRange front, end;
    while (range.size() > 7 && partition(order, range, front, end)) {
        const bool frontIsLonger = front.size() > end.size();
        sortRange(order, frontIsLonger ? end : front); // the shorter part: few calls are ever nested
        range = frontIsLonger ? front : end;
    }
    order.insertionSort(range.first, range.last);
}

} // namespace

void _houghSortDescent32s(int32_t* indices, uint32_t n, const int32_t* keys)
{
    if (n)
        sortRange({keys}, {indices, indices + n - 1});
}

// ---- the detector

namespace {

// The image's edges and gradients in packed rows, and working memory.
struct CircleSearch {
    uint32_t width, height;
    const uint8_t* edges;
    int16_t *dx, *dy;        // once the edge points are listed: the steps of their rays, in the same order
    uint32_t* accumulator;   // at first all 0; in rows of width + 2 cells, the last two unused
    uint8_t *work, *workEnd; // overlaps the edges and gradients: usable once the votes are cast
};

struct CircleLimits {
    uint32_t maxCircles, minDistance, threshold, minRadius, maxRadius;
};

struct EdgePoint {
    uint32_t x, y;
};

int32_t rounded(float value) // halves away from zero
{
    return int32_t(value < 0 ? value - 0.5 : value + 0.5);
}

template <class Visit>
void eachEdgePixel(const CircleSearch& image, Visit visit)
{
    const uint8_t* row = image.edges;
    for (uint32_t y = 0; y < image.height; ++y, row += image.width)
        for (uint32_t x = 0; (x = findOtherValue(row, x, image.width, 0)) < image.width; ++x)
            visit(x, y);
}

// Lists the edge pixels that have a gradient, and returns their number. Their rays' steps are one pixel long
// and point downwards, in 1/1024 pixels.
uint32_t findEdgePoints(const CircleSearch& image, EdgePoint* points)
{
    uint32_t count = 0;
    eachEdgePixel(image, [&](uint32_t x, uint32_t y) {
        const size_t at = size_t(y) * image.width + x;
        const float dx = image.dx[at], dy = image.dy[at], length = std::sqrt(dx * dx + dy * dy);
        if (!length)
            return;
        const float scale = dy < 0 ? -1024 : 1024;
        image.dx[count] = int16_t(rounded(dx * scale / length));
        image.dy[count] = int16_t(rounded(dy * scale / length));
        points[count++] = {x, y};
    });
    return count;
}

// Lets every edge point vote for the centres along its gradient, on both sides. Votes are scattered over an
// accumulator that is larger than the caches. Therefore all rays advance together, through one band of rows
// after the other, each small enough for the L1 cache: first those that go down, then, with the image upside
// down, those that go up. "rays" has room for a ray of each point.
void castVotes(const CircleSearch& image, const CircleLimits& limits, std::span<const EdgePoint> points,
               Ray* rays)
{
    const uint32_t stride = image.width + 2, rows = std::max(8192 / stride, 4u);
    for (const bool up : {false, true}) {
        uint32_t* const first = image.accumulator + (up ? size_t(image.height - 1) * stride : 0);
        Ray* end = rays;
        size_t next = 0;
        for (uint32_t bottom = 0; bottom < image.height;) {
            bottom += std::min(rows, image.height - bottom);
            for (; next < points.size(); ++next) {
                const size_t i = up ? points.size() - 1 - next : next;
                const uint32_t y = up ? image.height - 1 - points[i].y : points[i].y;
                if (y >= bottom)
                    break;
                // Upside down, y in 1/1024 pixels becomes 1024 * height - 1 - y: its fraction 0 becomes 1023.
                Ray ray = {int32_t(points[i].x * 1024), int32_t(y * 1024 + (up ? 1023 : 0)),
                           up ? -image.dx[i] : image.dx[i], image.dy[i]};
                if (ray.start(int32_t(limits.minRadius), int32_t(limits.maxRadius), image.width,
                              image.height))
                    *end++ = ray;
            }
            const int32_t limit = int32_t(bottom * 1024);
            Ray* const open = std::exchange(end, rays);
            for (const Ray* at = rays; at < open; ++at) {
                Ray ray = *at;
                const auto vote = [&] { ray.vote(first, up ? -ptrdiff_t(stride) : ptrdiff_t(stride)); };
                while (ray.votes > 3 && ray.y < limit - 3 * ray.stepY)
                    vote(), vote(), vote(), vote();
                while (ray.votes && ray.y < limit)
                    vote();
                if (ray.votes)
                    *end++ = ray;
            }
        }
    }
}

// Lists those accumulator cells that have more votes than the threshold and than their four neighbours: their
// indices and their votes. Returns their number.
uint32_t findCentres(const CircleSearch& image, uint32_t threshold, uint32_t* cells, int32_t* votes)
{
    const ptrdiff_t stride = ptrdiff_t(image.width) + 2;
    uint32_t count = 0;
    for (uint32_t y = 1; y + 1 < image.height; ++y) {
        const uint32_t *cell = image.accumulator + y * stride + 1, *const end = cell + image.width - 2;
#pragma clang loop unroll_count(4)
        for (; cell < end; ++cell)
            if (*cell > threshold && *cell > cell[-1] && *cell > cell[1] && *cell > cell[-stride] &&
                *cell > cell[stride]) {
                cells[count] = uint32_t(cell - image.accumulator);
                votes[count++] = int32_t(*cell);
            }
    }
    return count;
}

// The distances of the edge points from a centre, with a histogram by whole pixels. The arrays "unsorted" and
// "sorted" have room for all edge points.
class Distances {
public:
    Distances(uint32_t maxDistance, float* unsorted, float* sorted)
        : counts_(Size(maxDistance) + 2), maxDistance_(maxDistance), unsorted_(unsorted), sorted_(sorted)
    {
    }
    explicit operator bool() const { return bool(counts_); } // false without memory

    // Calculates the distances of the edge points from (x, y), and keeps those whose square is at least
    // minSquared and at most maxSquared.
    void measure(std::span<const EdgePoint> points, float x, float y, float minSquared, float maxSquared)
    {
        std::fill_n(+counts_, maxDistance_ + 2, 0u);
        n_ = 0;
        for (const EdgePoint& point : points) {
            const float dx = x - float(point.x), dy = y - float(point.y), squared = dy * dy + dx * dx;
            unsorted_[n_] = squared;
            n_ += squared >= minSquared && squared <= maxSquared;
        }
        for (uint32_t i = 0; i < n_; ++i) {
            unsorted_[i] = std::sqrt(unsorted_[i]);
            ++counts_[uint32_t(unsorted_[i])];
        }
    }

    // Quick test from the histogram: false when no ring one pixel wide has more than "threshold" points.
    bool mayExceed(uint32_t threshold) const
    {
        for (uint32_t i = 0; i <= maxDistance_; ++i)
            if (counts_[i] + counts_[i + 1] > threshold)
                return true;
        return false;
    }

    // Divides the points into rings about one pixel wide. The best ring is that with the most points in
    // proportion to its radius: returns its number of points and sets its radius.
    uint32_t findBestRing(float maxRadius, float& radius)
    {
        divideByPixels();
        uint32_t start = 0, best = 0;
        radius = 0;
        for (uint32_t pixel = 0, i = 0, next = 0; pixel <= maxDistance_; ++pixel) {
            std::sort(sorted_ + i, sorted_ + counts_[pixel]);
            for (; i < counts_[pixel] && sorted_[i] <= maxRadius; ++i) {
                if (sorted_[i] - sorted_[start] <= 1)
                    continue;
                const uint32_t count = i - start;
                const float middle = sorted_[(start + i + 1) / 2];
                if (radius * float(count) >= float(best) * middle ||
                    (radius < 1.1920929e-07f && count >= best)) {
                    radius = middle;
                    best = count;
                }
                start = i;
            }
            // Most often the best ring is a small one. A ring that begins at "next" has at most the points of
            // two buckets. The search ends when none of the rings to come can have more in proportion; the
            // factor covers rounding.
            next = std::max(next, uint32_t(sorted_[start]));
            while (next <= maxDistance_ &&
                   radius * float(counts_[next + 1] - (next ? counts_[next - 1] : 0)) * 1.001f <
                       float(best) * float(next))
                ++next;
            if (next > maxDistance_)
                break;
        }
        return best;
    }

private:
    // Sorts the distances into buckets of whole pixels, whose sizes the histogram has. Afterwards
    // counts_[i] is the end of bucket i.
    void divideByPixels()
    {
        uint32_t end = 0;
        for (uint32_t i = 0; i <= maxDistance_ + 1; ++i)
            end += std::exchange(counts_[i], end);
        for (uint32_t i = 0; i < n_; ++i)
            sorted_[counts_[uint32_t(unsorted_[i])]++] = unsorted_[i];
    }

    const Scratch<uint32_t> counts_;
    const uint32_t maxDistance_;
    float *const unsorted_, *const sorted_;
    uint32_t n_ = 0;
};

// Writes the circles around the centres with the most votes, and returns their number.
uint32_t findCircles(const CircleSearch& image, const CircleLimits& limits, nmbCircle* circles)
{
    uint32_t edgePixels = 0;
    eachEdgePixel(image, [&](uint32_t, uint32_t) { ++edgePixels; });
    const ScratchParts<EdgePoint, Ray> memory({edgePixels, edgePixels});
    if (!memory) {
        logStorage("cannot allocate new block\n");
        return 0;
    }
    const auto [first, rays] = memory.parts();
    const std::span<const EdgePoint> points(first, findEdgePoints(image, first));
    castVotes(image, limits, points, rays);

    // At most every second pixel inside the border is a centre.
    const size_t most = (size_t(image.width - 2) * (image.height - 2) + 1) / 2;
    uint32_t* const cells = reinterpret_cast<uint32_t*>(image.work);
    int32_t *const votes = reinterpret_cast<int32_t*>(cells + most), *const order = votes + most;
    const uint32_t count = findCentres(image, limits.threshold, cells, votes);
    std::iota(order, order + count, 0);
    _houghSortDescent32s(order, count, votes);
    // The accumulator isn't needed any more: the centres take its place, those with the most votes first.
    const std::span<const uint32_t> centres(image.accumulator, count);
    std::transform(order, order + count, image.accumulator, [=](int32_t i) { return cells[i]; });
    if (!count)
        return 0;
    if (4 * (uint64_t(std::max<size_t>(count, points.size())) + points.size()) >
        uint64_t(image.workEnd - image.work)) {
        logPrint(logError, libraryTag, "%s", "please allocate larger buffer\n");
        return 0;
    }

    const uint32_t maxDistance = std::min(limits.maxRadius, image.width + image.height);
    float* const values = reinterpret_cast<float*>(image.work);
    Distances distances(maxDistance, values, values + points.size());
    if (!distances)
        return 0;
    const float minDistance = float(std::max(limits.minDistance, 1u)), minRadius = float(limits.minRadius),
                maxRadius = float(limits.maxRadius);
    nmbCircle* end = circles;
    for (const uint32_t cell : centres) {
        if (end == circles + limits.maxCircles)
            break;
        const int32_t column = int32_t(cell % (image.width + 2)), row = int32_t(cell / (image.width + 2));
        const float x = float(column) + 0.5f, y = float(row) + 0.5f;
        const bool isTooNear = std::any_of(circles, end, [=](const nmbCircle& other) {
            const float dx = float(other.x) - x, dy = float(other.y) - y;
            return dx * dx + dy * dy < minDistance * minDistance;
        });
        if (isTooNear)
            continue;
        distances.measure(points, x, y, minRadius * minRadius, maxRadius * maxRadius);
        float radius;
        if (distances.mayExceed(limits.threshold) &&
            distances.findBestRing(maxRadius, radius) > limits.threshold)
            *end++ = {column, row, rounded(radius)};
    }
    return uint32_t(end - circles);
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
    // Positions, in 1/1024 pixels, must fit in 32 bits.
    if (used > 16 * size || 16 * size > SIZE_MAX || std::max(srcWidth, srcHeight) > 2000000)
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
