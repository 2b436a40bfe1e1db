#include "core/scratch.h"
#include "nimbro/edges.h"
#include "nimbro/shapes.h"
#include "shapes/functions.h"
#include "shapes/houghCircle.h"

#include <cmath>
#include <cstring>
#include <utility>

using namespace nmb::shapes;

void calc_accumDataC(int32_t stepX, int32_t stepY, int32_t x0, int32_t y0, int32_t minRadius,
                     int32_t maxRadius, uint32_t accStride, uint32_t* accum, uint32_t height, uint32_t width)
{
    const Ray ray = {x0, y0, stepX, stepY};
    for (const Ray& way : {ray, ray.back()})
        way.vote(minRadius, way.inside(minRadius, maxRadius, width, height), accum, accStride);
}

// ---- sorting: a quicksort after Bentley and McIlroy. Its steps decide which of equal keys comes first.

namespace {

struct Order {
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

struct Range {
    int32_t *first, *last;

    ptrdiff_t size() const { return last - first + 1; }
};

// Leaves in front what comes before the pivot, at the end what comes after it, and equal keys between them.
// False when it found nothing to move.
bool partition(const Order& order, Range all, Range& front, Range& end)
{
    std::swap(*order.pivot(all.first, all.last), *all.first);
    const int32_t pivot = *all.first;
    // Equal keys gather at both ends first.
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
    const Order order = {keys};
    Range waiting[48]; // the longer parts: each is at most half of the one before it
    int count = 0;
    if (n > 1)
        waiting[count++] = {indices, indices + n - 1};
    while (count) {
        Range range = waiting[--count], front, end;
        while (range.size() > 1) {
            if (range.size() <= 7 || !partition(order, range, front, end)) {
                order.insertionSort(range.first, range.last);
                break;
            }
            const bool frontWaits = front.size() > end.size();
            const Range& longer = frontWaits ? front : end;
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

// What the detector knows of an image, and its work area.
struct CircleSearch {
    uint32_t width, height;
    const uint8_t* edges;    // in packed rows
    int16_t *dx, *dy;        // likewise; for edge points they become steps of 1/1024 pixels
    uint32_t* accumulator;   // cleared; rows of width + 2
    uint8_t *work, *workEnd; // may begin with the edges and gradients, which are read first
};

struct CircleRules {
    uint32_t most, minDistance, threshold, minRadius, maxRadius;
};

struct Point {
    int32_t x, y;
};

// A sequence that releases its blocks.
struct Sequence : nmbSeq {
    explicit Sequence(uint32_t elemSize)
    {
        nmbInitMemStorage(&own);
        nmbInitSeq(this, elemSize, &own);
    }
    ~Sequence() { nmbDeInitMemStorage(&own); }
    Sequence(const Sequence&) = delete;

    nmbMemStorage own;
};

int32_t rounded(float value) // halves away from zero
{
    return int32_t(value < 0 ? value - 0.5 : value + 0.5);
}

void findEdgePoints(const CircleSearch& image, nmbSeq& points)
{
    size_t at = 0;
    for (uint32_t y = 0; y < image.height; ++y)
        for (uint32_t x = 0; x < image.width; ++x, ++at) {
            if (!image.edges[at] || !(image.dx[at] | image.dy[at]))
                continue;
            const float dx = image.dx[at], dy = image.dy[at], size = std::sqrt(dx * dx + dy * dy);
            image.dx[at] = int16_t(rounded(dx * 1024 / size));
            image.dy[at] = int16_t(rounded(dy * 1024 / size));
            const Point point = {int32_t(x), int32_t(y)};
            nmbSeqPush(&points, &point);
        }
}

template <class Visit>
void eachPoint(const nmbSeq& points, Visit visit)
{
    uint32_t left = uint32_t(points.total);
    for (const nmbMemBlock* block = points.storage->firstBlock; left; block = block->next) {
        const Point* const here = reinterpret_cast<const Point*>(block + 1);
        const uint32_t count = std::min(left, points.elemsPerBlock);
        for (uint32_t i = 0; i < count; ++i)
            visit(here[i]);
        left -= count;
    }
}

// Long rays cross so much of a large accumulator that each vote would wait for memory. So all vote in one
// band of rows, which a cache holds, before they go on in the next. Shorter ones stay among few rows anyway.
void vote(const CircleSearch& image, const CircleRules& rules, const nmbSeq& points)
{
    const uint32_t stride = image.width + 2, cached = std::max((1u << 17) / stride, 16u);
    const int32_t least = int32_t(rules.minRadius), most = int32_t(rules.maxRadius);
    const uint32_t rows = most > int64_t(16) * cached ? cached : image.height;
    for (uint32_t top = 0; top < image.height; top += std::min(rows, image.height - top)) {
        const uint32_t height = std::min(rows, image.height - top);
        uint32_t* const band = image.accumulator + size_t(top) * stride;
        eachPoint(points, [&](const Point& point) {
            const int32_t y = point.y - int32_t(top);
            if (int64_t(y) + most < 0 || int64_t(y) - most >= height)
                return;
            const size_t at = size_t(point.y) * image.width + size_t(point.x);
            const Ray ray = {point.x * 1024, y * 1024, image.dx[at], image.dy[at]};
            for (const Ray& way : {ray, ray.back()}) {
                const int64_t first = way.enters(least, height);
                way.vote(first, way.inside(first, most, image.width, height), band, stride);
            }
        });
    }
}

// Cells with more votes than the threshold and than their neighbours at the sides.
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

// Distances of the edge points from a centre, by whole pixels.
class Distances {
public:
    Distances(uint32_t farthest, float* unsorted, float* sorted)
        : counts(Size(farthest) + 2), farthest(farthest), unsorted(unsorted), sorted(sorted)
    {
    }
    explicit operator bool() const { return bool(counts); }

    void measure(const nmbSeq& points, float x, float y, float least, float most)
    {
        std::fill_n(+counts, farthest + 2, 0u);
        n = 0;
        eachPoint(points, [=, this](const Point& point) {
            const float dx = x - float(point.x), dy = y - float(point.y), squared = dy * dy + dx * dx;
            unsorted[n] = squared;
            n += squared >= least && squared <= most;
        });
        for (uint32_t i = 0; i < n; ++i) {
            unsorted[i] = std::sqrt(unsorted[i]);
            ++counts[uint32_t(unsorted[i])];
        }
    }

    // Whether more than "threshold" may lie within a pixel of each other.
    bool mayHold(uint32_t threshold) const
    {
        for (uint32_t i = 0; i <= farthest; ++i)
            if (counts[i] + counts[i + 1] > threshold)
                return true;
        return false;
    }

    // The radius around which the most lie for its length, and how many they are.
    uint32_t best(float maxRadius, float& radius)
    {
        sort();
        uint32_t start = 0, most = 0;
        radius = 0;
        for (uint32_t i = 1; i < n && sorted[i] <= maxRadius; ++i) {
            if (sorted[i] - sorted[start] <= 1)
                continue;
            const uint32_t count = i - start;
            const float middle = sorted[(start + i + 1) / 2];
            if (radius * float(count) >= float(most) * middle || (radius < 1.1920929e-07f && count >= most)) {
                radius = middle;
                most = count;
            }
            start = i;
        }
        return most;
    }

private:
    void sort()
    {
        uint32_t end = 0;
        for (uint32_t i = 0; i <= farthest + 1; ++i) // where each whole distance begins
            end += std::exchange(counts[i], end);
        for (uint32_t i = 0; i < n; ++i)
            sorted[counts[uint32_t(unsorted[i])]++] = unsorted[i];
        for (uint32_t i = 0, begin = 0; i <= farthest + 1; begin = counts[i++])
            std::sort(sorted + begin, sorted + counts[i]);
    }

    const Scratch<uint32_t> counts;
    const uint32_t farthest;
    float *const unsorted, *const sorted;
    uint32_t n = 0;
};

// Returns the number of circles.
uint32_t findCircles(const CircleSearch& image, const CircleRules& rules, nmbCircle* circles)
{
    Sequence points(sizeof(Point)), centres(sizeof(int32_t));
    findEdgePoints(image, points);
    if (!points.total)
        return 0;
    vote(image, rules, points);
    findCentres(image, rules.threshold, centres);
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

    const uint32_t farthest = std::min(rules.maxRadius, image.width + image.height);
    float* const values = reinterpret_cast<float*>(image.work);
    Distances distances(farthest, values, values + points.total);
    if (!distances)
        return 0;
    const float apart = float(std::max(rules.minDistance, 1u)), least = float(rules.minRadius),
                most = float(rules.maxRadius);
    uint32_t found = 0;
    nmbSeqReader reader;
    nmbStartReadSeq(&centres, &reader);
    for (int32_t i = 0; i < centres.total && found < rules.most;
         ++i, nmbNextSeqElem(&reader, sizeof(int32_t))) {
        const uint32_t cell = *reinterpret_cast<const uint32_t*>(reader.current), stride = image.width + 2;
        const int32_t column = int32_t(cell % stride), row = int32_t(cell / stride);
        const float x = float(column) + 0.5f, y = float(row) + 0.5f;
        const bool taken = std::any_of(circles, circles + found, [=](const nmbCircle& other) {
            const float dx = float(other.x) - x, dy = float(other.y) - y;
            return dx * dx + dy * dy < apart * apart;
        });
        if (taken)
            continue;
        distances.measure(points, x, y, least * least, most * most);
        float radius;
        if (distances.mayHold(rules.threshold) && distances.best(most, radius) > rules.threshold)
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
    // The votes, both planes of the gradient and the edges; only the smallest images lack the room for them.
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
    const CircleRules rules = {.most = maxCircle,
                               .minDistance = minDist,
                               .threshold = accThreshold,
                               .minRadius = minRadius,
                               .maxRadius = maxRadius};
    *numCircle = findCircles(search, rules, circles);
}
