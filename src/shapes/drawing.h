// Draws lines and fills polygons that are given by their edges. Templates take a canvas for the image's
// layout, and float or integer arithmetic for the slopes.
#pragma once

#include "core/assertion.h"
#include "core/scratch.h"
#include "nimbro/drawing.h"

#include <algorithm>
#include <cstddef>
#include <cstring>

namespace nmb::shapes {

// ---- Canvases: images to draw into, with the colour. set() writes a pixel, row() a run of them: from
// column x up to, but not including, "end". fillLine is the source line that the log names when fillEdges()
// has no memory.

struct OneChannel {
    uint8_t* data;
    uint32_t stride;
    uint8_t color;

    static constexpr int fillLine = 592;

    void set(int32_t x, int32_t y) const { data[ptrdiff_t(stride) * y + x] = color; }
    void row(int32_t x, int32_t end, int32_t y) const
    {
        memset(data + ptrdiff_t(stride) * y + x, color, size_t(end - x));
    }
};

struct Interleaved {
    uint8_t* data;
    uint32_t stride;
    uint8_t color[3];

    static constexpr int fillLine = 846;

    void set(int32_t x, int32_t y) const
    {
        memcpy(data + ptrdiff_t(stride) * y + 3 * ptrdiff_t(x), color, 3);
    }
    void row(int32_t x, int32_t end, int32_t y) const
    {
        for (; x < end; ++x)
            set(x, y);
    }
};

struct Planar {
    uint8_t* data;
    uint32_t stride;
    uint8_t color[3];
    uint32_t height;

    static constexpr int fillLine = 955;

    OneChannel plane(size_t i) const { return {data + i * height * stride, stride, color[i]}; }
    void set(int32_t x, int32_t y) const
    {
        for (size_t i = 0; i < 3; ++i)
            plane(i).set(x, y);
    }
    void row(int32_t x, int32_t end, int32_t y) const
    {
        for (size_t i = 0; i < 3; ++i)
            plane(i).row(x, end, y);
    }
};

// ---- slopes, in floating-point or integer arithmetic
//
// LineSlope(minor, major) belongs to a line that is "major" pixels long along its longer axis and "minor"
// along the other one. minorAfter(n) is the line's offset along the shorter axis after n pixels.
//
// SideSlope(columns, rows) belongs to a polygon's side. columnAbove(end, n) is the side's column n rows above
// its lower end, which lies in column "end".

struct FloatSlopes {
    using Edge = INMB_Edges;

    struct LineSlope {
        double slope;

        LineSlope(int32_t minor, int32_t major) : slope(double(minor) / major) {}
        int32_t minorAfter(int32_t n) const { return static_cast<int32_t>(slope * n); }
    };
    struct SideSlope {
        float slope;

        SideSlope(int32_t columns, int32_t rows) : slope(float(columns) / float(rows)) {}
        int32_t columnAbove(int32_t end, int32_t n) const
        {
            return static_cast<int32_t>(float(end) - slope * float(n));
        }
    };
};

struct IntegerSlopes {
    using Edge = INMB_Edges_Fix;

    struct LineSlope {
        int64_t minor, major;

        LineSlope(int32_t minor, int32_t major) : minor(minor), major(major) {}
        int32_t minorAfter(int32_t n) const // rounded down
        {
            const int64_t product = minor * n;
            return static_cast<int32_t>((product < 0 ? product - major + 1 : product) / major);
        }
    };
    struct SideSlope : LineSlope {
        using LineSlope::LineSlope;
        // Rounds the side's distance from "end" down to whole columns: 2.5 becomes 2. To the right of "end",
        // a whole distance loses a column, too: 2 becomes 1. Results depend on this.
        int32_t columnAbove(int32_t end, int32_t n) const { return end - minorAfter(n) - (minor * n < 0); }
    };
};

// ---- lines

// Draws a line, but leaves out its last pixel "to", unless that is the only one.
template <class Slopes, class Canvas>
void drawLine(const Canvas& canvas, INMB_Points from, INMB_Points to)
{
    const int32_t dx = to.x - from.x, dy = to.y - from.y;
    const int32_t stepX = dx < 0 ? -1 : 1, stepY = dy < 0 ? -1 : 1;
    if (!dy) {
        if (!dx)
            canvas.set(from.x, from.y);
        else if (dx > 0)
            canvas.row(from.x, to.x, from.y);
        else
            canvas.row(to.x + 1, from.x + 1, from.y);
    } else if (dx * stepX > dy * stepY) {
        const typename Slopes::LineSlope slope(dy, dx * stepX);
        for (int32_t i = 0; i < dx * stepX; ++i)
            canvas.set(from.x + i * stepX, from.y + slope.minorAfter(i));
    } else {
        const typename Slopes::LineSlope slope(dx, dy * stepY);
        for (int32_t i = 0; i < dy * stepY; ++i)
            canvas.set(from.x + slope.minorAfter(i), from.y + i * stepY);
    }
}

template <class Slopes, class Canvas>
void drawEdges(const Canvas& canvas, const typename Slopes::Edge* edges, uint32_t count)
{
    for (uint32_t i = 0; i < count; ++i)
        drawLine<Slopes>(canvas, {edges[i].x0, edges[i].y0}, {edges[i].x1, edges[i].y1});
}

// ---- polygons

template <class Edge>
void swapEnds(Edge& edge)
{
    std::swap(edge.x0, edge.x1);
    std::swap(edge.y0, edge.y1);
}

// Scan-line fill: each row is filled from its first edge to the second, from the third to the fourth, and so
// on. The row of an edge's lower end and the last pixel of a span are left out.
template <class Slopes, class Canvas>
void fillEdges(const Canvas& canvas, typename Slopes::Edge* edges, uint32_t count,
               int logLine = Canvas::fillLine)
{
    // An edge that crosses the current row, in column x. It ends at (endX, endY).
    struct ActiveEdge {
        int32_t x, endX, endY;
        typename Slopes::SideSlope slope;
    };

    if (count < 2)
        return;
    for (uint32_t i = 0; i < count; ++i)
        if (edges[i].y0 > edges[i].y1)
            swapEnds(edges[i]);
    std::sort(edges, edges + count, [](const auto& a, const auto& b) { return a.y0 < b.y0; });
    const Scratch<ActiveEdge> activeEdges(count, unalignedScratch);
    NMB_ASSERT("src/cpu/nimbroSegmentMaskC", logLine, , activeEdges);

    uint32_t next = 0, active = 0;
    for (int32_t y = edges[0].y0;; ++y) {
        uint32_t left = 0;
        for (uint32_t i = 0; i < active; ++i)
            if (activeEdges[i].endY != y)
                activeEdges[left++] = activeEdges[i];
        active = left;
        for (; next < count && edges[next].y0 == y; ++next) {
            const typename Slopes::Edge& edge = edges[next];
            if (edge.y1 == y)
                drawLine<Slopes>(canvas, {edge.x0, y}, {edge.x1, y});
            else
                activeEdges[active++] = {edge.x0, edge.x1, edge.y1, {edge.x1 - edge.x0, edge.y1 - y}};
        }
        if (!active) {
            if (next == count)
                return;
            y = edges[next].y0 - 1;
            continue;
        }
        const auto leftFirst = [](const ActiveEdge& a, const ActiveEdge& b) { return a.x < b.x; };
        if (!std::is_sorted(+activeEdges, activeEdges + active, leftFirst))
            std::sort(+activeEdges, activeEdges + active, leftFirst);
        for (uint32_t i = 0; i + 1 < active; i += 2) {
            ActiveEdge &a = activeEdges[i], &b = activeEdges[i + 1];
            canvas.row(a.x, std::max(a.x + 1, b.x), y);
            for (ActiveEdge* edge : {&a, &b})
                edge->x = edge->slope.columnAbove(edge->endX, edge->endY - y - 1);
        }
    }
}

inline bool onOneLine(int64_t ax, int64_t ay, int64_t bx, int64_t by, int64_t cx, int64_t cy)
{
    return (bx - ax) * (cy - ay) == (by - ay) * (cx - ax);
}

// Implements inmbRetrieveEdges() and inmbRetrieveEdgesFix(), which differ only in the type of the edges.
template <class Edge>
uint32_t retrieveEdges(uint32_t count, const uint32_t* points, Edge* edges)
{
    const auto point = [points](size_t i) {
        return INMB_Points{int32_t(points[2 * i]), int32_t(points[2 * i + 1])};
    };
    uint32_t written = 0;
    const auto write = [&](INMB_Points from, INMB_Points to) {
        Edge& edge = edges[written++];
        edge.x0 = from.x;
        edge.y0 = from.y;
        edge.x1 = to.x;
        edge.y1 = to.y;
    };
    if (!count)
        return 0;
    const INMB_Points first = point(0), last = point(count - 1);
    if (count > 1) {
        INMB_Points start = first, end = point(1);
        for (uint32_t i = 2; i < count; ++i) {
            const INMB_Points next = point(i);
            if (!onOneLine(start.x, start.y, end.x, end.y, next.x, next.y)) {
                write(start, end);
                start = end;
            }
            end = next;
        }
        write(start, end);
    }
    if (std::abs(last.x - first.x) <= 1 && std::abs(last.y - first.y) <= 1)
        write(last, first);
    return written;
}

// ---- contours

// The contours of an image as a finder returned them.
struct Contours {
    uint32_t width, height;   // of the image
    const uint32_t* holeFlag; // may be null
    const uint32_t* numPoints;
    uint32_t* const* starts;
    const nmbContourLinks* hierarchy;
};

// Calls visit(c) for a contour and all contours inside it, parents before their children. A contour whose
// entry in "starts" is null is visited, but not the contours inside it. When a call returns false, no more
// follow, and the result is false.
template <class Visit>
bool eachWithin(const Contours& contours, int32_t contour, const Visit& visit, uint32_t level = 0)
{
    if (!visit(contour))
        return false;
    // Every region or hole around another one takes at least one pixel on each side. More levels than fit in
    // the image mean that the links form a loop.
    if (!contours.starts[contour] || level > std::min(contours.width, contours.height) / 2)
        return true;
    const nmbContourLinks* const links = contours.hierarchy;
    for (int32_t inner = links[contour].firstChild; inner >= 0; inner = links[inner].next)
        if (!eachWithin(contours, inner, visit, level + 1))
            return false;
    return true;
}

// Writes a contour's edges to "edges" and returns their number. If the contour is a hole, fills it at once
// with the colour of holeCanvas. Returns 0 for a contour whose entry in "starts" is null, or with points
// outside the image.
template <class Slopes, class Canvas>
uint32_t retrieveContour(const Canvas& holeCanvas, const Contours& contours, int32_t contour,
                         typename Slopes::Edge* edges)
{
    if (!contours.starts[contour])
        return 0;
    const uint32_t count = retrieveEdges(contours.numPoints[contour], contours.starts[contour], edges);
    for (uint32_t i = 0; i < count; ++i)
        if (uint32_t(std::max(edges[i].x0, edges[i].x1)) >= contours.width ||
            uint32_t(std::max(edges[i].y0, edges[i].y1)) >= contours.height ||
            (edges[i].x0 | edges[i].x1 | edges[i].y0 | edges[i].y1) < 0)
            return 0;
    if (contours.holeFlag && contours.holeFlag[contour])
        fillEdges<Slopes>(holeCanvas, edges, count);
    return count;
}

} // namespace nmb::shapes
