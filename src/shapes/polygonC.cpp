#include "nimbro/unprefixed.h"
#include "shapes/functions.h"
#include "shapes/polygon.h"

#include <cmath>

using namespace nmb::shapes;

namespace {

struct Point {
    uint32_t x, y;

    bool operator==(const Point&) const = default;
};

Point vertex(const uint32_t* list, uint32_t i)
{
    return {list[2 * size_t(i)], list[2 * size_t(i) + 1]};
}

struct Vector {
    int64_t x, y;
};

Vector operator-(Point a, Point b)
{
    return {int32_t(a.x - b.x), int32_t(a.y - b.y)};
}

int64_t dot(Vector a, Vector b)
{
    return int64_t(uint64_t(a.x * b.x) + uint64_t(a.y * b.y));
}

int64_t cross(Vector a, Vector b)
{
    return int64_t(uint64_t(a.x * b.y) - uint64_t(a.y * b.x));
}

// ---- the distance to a polygon's nearest edge

// A product of two 64-bit numbers in 128 bits.
struct Product {
    uint64_t high, low;

    Product(uint64_t a, uint64_t b)
    {
        const uint64_t a0 = uint32_t(a), a1 = a >> 32, b0 = uint32_t(b), b1 = b >> 32;
        const uint64_t middle = a1 * b0 + (a0 * b0 >> 32), other = a0 * b1 + uint32_t(middle);
        high = a1 * b1 + (middle >> 32) + (other >> 32);
        low = a * b;
    }
    bool operator<(const Product& other) const
    {
        return high != other.high ? high < other.high : low < other.low;
    }
};

struct Fraction {
    uint64_t numerator, denominator;

    bool operator<(const Fraction& other) const
    {
        if (denominator == other.denominator) // mostly both are 1
            return numerator < other.numerator;
        return Product(numerator, other.denominator) < Product(other.numerator, denominator);
    }
};

// The squared distance of p from the edge between a and b.
Fraction squaredDistance(Point p, Point a, Point b)
{
    const Vector edge = b - a, fromA = p - a, fromB = p - b;
    if (dot(edge, fromA) <= 0)
        return {uint64_t(dot(fromA, fromA)), 1};
    if (dot(edge, fromB) >= 0)
        return {uint64_t(dot(fromB, fromB)), 1};
    // The squared distance is area^2 / squaredLength; the area is that of the parallelogram with the sides
    // "edge" and "fromA".
    const uint64_t area = uint64_t(std::abs(cross(edge, fromA))), squaredLength = uint64_t(dot(edge, edge));
    if (area <= UINT32_MAX)
        return {area * area, squaredLength};
    // area * area doesn't fit in 64 bits, so the quotient is calculated in double precision. Quotients below
    // 2^40 are returned in units of 2^-22, so that small ones stay exact.
    const double squared = double(area) / double(squaredLength) * double(area);
    const uint64_t scale = squared < double(1ull << 40) ? 1 << 22 : 1;
    return {std::max<uint64_t>(uint64_t(squared * double(scale)), 1), scale};
}

// How far x lies outside the range from a to b; 0 inside.
uint32_t gap(uint32_t x, uint32_t a, uint32_t b)
{
    return std::max(x, std::min(a, b)) - std::min(x, std::max(a, b));
}

// ---- edges that can be skipped, found by loops that compilers vectorise

constexpr uint32_t edgesAtOnce = 16, farthest = 32767;

// The squared distance of p from the bounding box of the edge between a and b. The distances in x and in y
// are limited to "farthest", so that the sum fits in 32 bits.
uint32_t squaredGap(Point p, Point a, Point b)
{
    const uint32_t x = std::min(gap(p.x, a.x, b.x), farthest), y = std::min(gap(p.y, a.y, b.y), farthest);
    return x * x + y * y;
}

// The squared distance of p from the nearest corner: an edge that is farther away can't be the nearest.
// Returns UINT32_MAX, so that no edge is skipped, if that distance was limited, or if a coordinate is 2^31 or
// more: squaredDistance() wraps then.
uint32_t nearestCorner(const uint32_t* corners, uint32_t n, Point p)
{
    uint32_t nearest = UINT32_MAX, bits = p.x | p.y;
    for (uint32_t i = 0; i < n; ++i) {
        const Point a = vertex(corners, i);
        nearest = std::min(nearest, squaredGap(p, a, a));
        bits |= a.x | a.y;
    }
    return nearest < farthest * farthest && bits <= INT32_MAX ? nearest : UINT32_MAX;
}

// Whether the first edgesAtOnce edges can be skipped: none touches the ray from p to the right, and the
// squared distance of each from p exceeds "limit".
bool canSkip(const uint32_t* corners, Point p, uint32_t limit)
{
    uint32_t needed = 0;
    for (uint32_t i = 0; i < edgesAtOnce; ++i) {
        const Point a = vertex(corners, i), b = vertex(corners, i + 1);
        const bool touchesRay = !gap(p.y, a.y, b.y) && std::max(a.x, b.x) >= p.x;
        needed |= touchesRay | (squaredGap(p, a, b) <= limit);
    }
    return !needed;
}

// ---- the hull

// The orientation of three successive points as seen in the image: positive for a left turn at b, negative
// for a right turn, 0 when they lie on one line.
int64_t turn(Point a, Point b, Point c)
{
    return cross(c - b, b - a);
}

bool turnsLeft(Point a, Point b, Point c)
{
    return turn(a, b, c) > 0;
}

} // namespace

void nmbBoundingRectangleC(const uint32_t* xy, uint32_t numPoints, uint32_t* rectTopLeftX,
                           uint32_t* rectTopLeftY, uint32_t* rectWidth, uint32_t* rectHeight)
{
    Point low = numPoints ? vertex(xy, 0) : Point{0, 0}, high = low;
    for (uint32_t i = 1; i < numPoints; ++i) {
        const Point p = vertex(xy, i);
        low = {std::min(low.x, p.x), std::min(low.y, p.y)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y)};
    }
    *rectTopLeftX = low.x;
    *rectTopLeftY = low.y;
    *rectWidth = high.x - low.x;
    *rectHeight = high.y - low.y;
}

void nmbPolyLine(int32_t x0, int32_t y0, int32_t x1, int32_t y1, uint32_t nChannel, const uint8_t* color,
                 uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    defaultStride(dstStride, dstWidth * nChannel);
    onCanvas({dst, dstWidth, dstHeight, dstStride, nChannel, color}, [=](const auto& canvas) {
        drawSegment(canvas, {x0, y0, x1, y1});
    });
}

void nmbFillConvexPolyu8C(uint32_t nPts, const int32_t* polygon, uint32_t nChannel, const uint8_t* color,
                          uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    onCanvas({dst, dstWidth, dstHeight, dstStride, nChannel, color}, [=](const auto& canvas) {
        fillConvex(canvas, polygon, nPts, [&](uint8_t* pixel, size_t count) {
            if (canvas.pixelBytes() == 1)
                memset(pixel, color[0], count);
            else
                for (const auto set = canvas.brush(); count; --count, pixel += canvas.pixelBytes())
                    set(pixel);
        });
    });
}

void nmbPointPolygonTestC(uint32_t nPtsContour, const uint32_t* polygonContour, uint32_t px, uint32_t py,
                          float* distance, int16_t* resultFlag)
{
    const Point p = {px, py};
    const uint32_t n = nPtsContour / 2;
    Fraction nearest = {INT64_MAX, 1};
    // The smallest |dx| + |dy| from the point to a corner so far. An edge whose bounding box is farther away
    // than that in x or in y can't be the nearest.
    uint32_t reach = UINT32_MAX;
    const uint32_t limit = distance && n > edgesAtOnce ? nearestCorner(polygonContour, n, p) : 0;
    const uint32_t edges = n ? n - nPtsContour % 2 : 0; // an odd count leaves out the closing edge
    bool inside = false, onEdge = false;
    for (uint32_t i = 0, next = 0; i < edges && !onEdge; ++i) {
        if (i == next) {
            next += edgesAtOnce;
            if (next < n && canSkip(polygonContour + 2 * size_t(i), p, limit)) {
                i = next - 1;
                continue;
            }
        }
        const Point a = vertex(polygonContour, i), b = vertex(polygonContour, i + 1 < n ? i + 1 : 0);
        if ((a.y > py) != (b.y > py)) {
            // The edge crosses the point's row. Crossings to the right of the point are counted: inside,
            // their number is odd.
            if (a.x >= px || b.x >= px) {
                const int64_t side = cross(b - a, p - a);
                onEdge = !side;
                inside ^= b.y < a.y ? side < 0 : side > 0;
            }
        } else {
            onEdge = b.y == py && (b.x == px || (a.y == py && !gap(px, a.x, b.x)));
        }
        if (!distance)
            continue;
        reach = std::min(reach, gap(px, a.x, a.x) + gap(py, a.y, a.y));
        if (std::max(gap(px, a.x, b.x), gap(py, a.y, b.y)) <= reach) {
            const Fraction here = squaredDistance(p, a, b);
            if (!i || here < nearest)
                nearest = here;
        }
    }
    *resultFlag = onEdge ? 0 : inside ? 1 : -1;
    if (distance) {
        const float length = onEdge ? 0 : std::sqrt(float(nearest.numerator) / float(nearest.denominator));
        *distance = *resultFlag < 0 ? -length : length;
    }
}

int32_t v_cross_sgn(int32_t x0, int32_t y0, int32_t x1, int32_t y1, int32_t x2, int32_t y2)
{
    return turnsLeft({uint32_t(x0), uint32_t(y0)}, {uint32_t(x1), uint32_t(y1)},
                     {uint32_t(x2), uint32_t(y2)});
}

int32_t v_collinear(int32_t x0, int32_t y0, int32_t x1, int32_t y1, int32_t x2, int32_t y2)
{
    return !turn({uint32_t(x0), uint32_t(y0)}, {uint32_t(x1), uint32_t(y1)}, {uint32_t(x2), uint32_t(y2)});
}

// Finds the hull by Melkman's algorithm. The hull of the vertices so far is a list that grows at both ends;
// its first and its last point are the same.
void nmbFindConvexHullC(const uint32_t* polygonContour, uint32_t nPtsContour, uint32_t* convexHull,
                        uint32_t* nPtsHull, uint32_t* tmpBuff)
{
    const uint32_t n = nPtsContour / 2;
    uint32_t at = 0;
    // Returns the next vertex; skips vertices on a straight line between their neighbours.
    const auto next = [&] {
        while (
            at && at + 1 < n &&
            !turn(vertex(polygonContour, at - 1), vertex(polygonContour, at), vertex(polygonContour, at + 1)))
            ++at;
        return vertex(polygonContour, at++);
    };
    if (n < 3)
        return;
    const Point first = next(), second = next();
    if (at == n)
        return;
    const Point third = next();

    // The hull starts in the middle of tmpBuff, at tmpBuff[nPtsContour - 1], so that it can grow at both
    // ends. "points" is tmpBuff as pairs (x, y). It begins at tmpBuff[1] when the hull starts at an odd
    // index.
    uint32_t* const points = tmpBuff + (nPtsContour % 2 ? 0 : 1);
    uint32_t bottom = (nPtsContour - 1) / 2, top = bottom;
    const auto get = [&](uint32_t i) { return vertex(points, i); };
    const auto put = [&](uint32_t i, Point p) {
        points[2 * size_t(i)] = p.x;
        points[2 * size_t(i) + 1] = p.y;
    };
    const bool left = turnsLeft(first, second, third);
    for (const Point p : {third, left ? first : second, left ? second : first, third})
        put(top++, p);
    --top;
    while (at < n) {
        const Point p = next();
        const auto bottomHolds = [&] { return turnsLeft(p, get(bottom), get(bottom + 1)); };
        const auto topHolds = [&] { return turnsLeft(get(top - 1), get(top), p); };
        if (bottomHolds() && topHolds())
            continue;
        // When the polygon touches itself there may be no left turn at all: two points always remain.
        while (top - bottom > 1 && !topHolds())
            --top;
        put(++top, p);
        while (top - bottom > 1 && !bottomHolds())
            ++bottom;
        put(--bottom, p);
    }
    *nPtsHull = 2 * (top - bottom + 1);
    memcpy(convexHull, points + 2 * size_t(bottom), *nPtsHull * sizeof(uint32_t));
}
