/*
 * Gives the templates of shapes/drawing.h plain function names, for both edge types and for each
 * layout. Two macros do this: EDGES for making, comparing and sorting edges, DRAWING for using
 * them on an image. Data usually passes from points through a retrieve function into an edge array
 * that the caller owns, and from there to an outline or fill function. A fill turns and reorders
 * the edges in that array, so their order as a contour is lost afterwards.
 */
#include "shapes/drawing.h"

#include <algorithm>

using namespace nmb::shapes;

// Subtracts two comparisons: 7 gives 1 - 0 = 1, -7 gives 0 - 1 = -1, and 0 gives 0. As v itself
// isn't negated, the smallest int32_t works, too.
int32_t inmbSign(int32_t v)
{
    return (v > 0) - (v < 0);
}

// Compares two cross products in 64 bits, as differences of 100000 already give products beyond 32
// bits. For (0,0), (2,1) and (4,2) both sides are 4, so the result is 1. If a and b are the same
// point, the result is 1 for any c.
int32_t inmbIscolinear(int32_t ax, int32_t ay, int32_t bx, int32_t by, int32_t cx, int32_t cy)
{
    return onOneLine(ax, ay, bx, by, cx, cy);
}

// ---- sorting and copying, for INMB_Edges and INMB_Edges_Fix

template <class Edge, class Order>
static void sortEdges(Edge* edges, int32_t left, int32_t right, Order* compare)
{
    // "right" is the index of the last edge, while std::sort wants the position after it. The test
    // lets an empty range, such as 0 to -1, and a single edge pass untouched. compare() has to
    // return 0 for equal edges, or std::sort has no valid order to work with; equal edges may end
    // up in any order.
    if (left < right)
        std::sort(edges + left, edges + right + 1,
                  [compare](const Edge& a, const Edge& b) { return compare(&a, &b) != 0; });
}

// Moves the edges that come before the pivot to its left and returns the pivot's new index.
// pivotIndex has to lie between "left" and "right", both inclusive. With y0 values 5, 2, 8, 3,
// pivotIndex 0 and an order by y0, the swap gives 3, 2, 8, 5, the loop leaves "end" at 2, and the
// last swap gives 3, 2, 5, 8.
template <class Edge, class Order>
static int32_t partitionEdges(Edge* edges, int32_t left, int32_t right, int32_t pivotIndex, Order* compare)
{
    // A copy, because the next line moves the pivot to the end, out of the loop's way.
    const Edge pivot = edges[pivotIndex];
    std::swap(edges[pivotIndex], edges[right]);
    // Edges from "left" up to, but not including, "end" come before the pivot; those from "end" up
    // to "i" don't.
    int32_t end = left;
    for (int32_t i = left; i < right; ++i)
        if (compare(&edges[i], &pivot))
            std::swap(edges[i], edges[end++]);
    // Puts the pivot between both groups; the edge it replaces belongs to the right one, so it may
    // go to the end.
    std::swap(edges[right], edges[end]);
    return end;
}

// The comparisons return 1 for "before" and otherwise 0, not a three-way result. Sorting and
// partitioning take any value other than 0 as "before", so a function that returns -1, 0 or 1
// doesn't fit. "retrieve" needs room for as many edges as there are points.
#define EDGES(Edge, Order, retrieve, compareX, compareY, copy, swapValues, turn, sort, partition)            \
    uint32_t retrieve(uint32_t count, const uint32_t* points, Edge* edges)                                   \
    {                                                                                                        \
        return retrieveEdges(count, points, edges);                                                          \
    }                                                                                                        \
    int32_t compareX(const Edge* a, const Edge* b)                                                           \
    {                                                                                                        \
        return a->x0 < b->x0;                                                                                \
    }                                                                                                        \
    int32_t compareY(const Edge* a, const Edge* b)                                                           \
    {                                                                                                        \
        return a->y0 < b->y0;                                                                                \
    }                                                                                                        \
    void copy(Edge* dst, const Edge* src)                                                                    \
    {                                                                                                        \
        *dst = *src;                                                                                         \
    }                                                                                                        \
    void swapValues(Edge* a, Edge* b)                                                                        \
    {                                                                                                        \
        std::swap(*a, *b);                                                                                   \
    }                                                                                                        \
    void turn(Edge* edge)                                                                                    \
    {                                                                                                        \
        swapEnds(*edge);                                                                                     \
    }                                                                                                        \
    void sort(Edge* edges, int32_t left, int32_t right, Order* compare)                                      \
    {                                                                                                        \
        sortEdges(edges, left, right, compare);                                                              \
    }                                                                                                        \
    int32_t partition(Edge* edges, int32_t left, int32_t right, int32_t pivotIndex, Order* compare)          \
    {                                                                                                        \
        return partitionEdges(edges, left, right, pivotIndex, compare);                                      \
    }

// Mind the similar names: inmbSwapEdgeValue exchanges two whole edges, while inmbSwapEdge
// exchanges the two ends of one.
EDGES(INMB_Edges, inmbEdgeOrder, inmbRetrieveEdges, edgeCompareX, edgeCompareY, inmbCopyEdge,
      inmbSwapEdgeValue, inmbSwapEdge, inmbQuicksortEdges, inmbQuicksortPartitionEdges)
EDGES(INMB_Edges_Fix, inmbEdgeOrderFix, inmbRetrieveEdgesFix, edgeCompareXFix, edgeCompareYFix,
      inmbCopyEdgeFix, inmbSwapEdgeValueFix, inmbSwapEdgeFix, inmbQuicksortEdgesFix,
      inmbQuicksortPartitionEdgesFix)

// ---- drawing in every layout

// Writes the edges of a contour and of all contours inside it; with a depth other than 0 also those of its
// next siblings. Returns their number.
template <class Slopes, class Canvas>
static uint32_t retrieveAll(const Canvas& holeCanvas, int32_t first, uint32_t depth, const Contours& contours,
                            typename Slopes::Edge* edges)
{
    uint32_t count = 0;
    // "depth" is a switch, not a number of levels: nested contours are included either way. With
    // siblings 0, 1 and 2 and "first" 1, a depth of 0 takes contour 1, any other depth 1 and 2. A
    // negative "first" gives 0 edges. The sibling links have to end with a negative number.
    for (int32_t next = first; next >= 0; next = depth ? contours.hierarchy[next].next : -1)
        eachWithin(contours, next, [&](int32_t contour) {
            // The caller's array needs room for one edge per point of the contours visited,
            // because retrieveContour() writes a contour's edges before it checks them against the
            // image.
            count += retrieveContour<Slopes>(holeCanvas, contours, contour, edges + count);
            return true;
        });
    return count;
}

// Defines the functions of one layout. The parameters for the colour, and the canvas made from them, contain
// commas: they stand in parentheses, which UNPACKED removes.
#define UNPACKED(...) __VA_ARGS__
// The expression for the canvas uses the parameters dst, stride, height and the colours by name,
// so these names have to match in the macro and its uses. height is marked as possibly unused
// because only the planar canvas reads it. The unnamed parameters have no effect. In "retrieve"
// the colours are those of the holes. "line", "outline" and "fill" don't clip: their coordinates
// have to lie inside the image.
#define DRAWING(line, outline, fill, retrieve, Slopes, colors, canvas, fillLine)                             \
    void line(uint8_t* dst, uint32_t, [[maybe_unused]] uint32_t height, uint32_t stride, INMB_Points p0,     \
              INMB_Points p1, int32_t, UNPACKED colors)                                                      \
    {                                                                                                        \
        drawLine<Slopes>(UNPACKED canvas, p0, p1);                                                           \
    }                                                                                                        \
    void outline(uint8_t* dst, uint32_t, [[maybe_unused]] uint32_t height, uint32_t stride,                  \
                 const Slopes::Edge* edges, uint32_t count, int32_t, UNPACKED colors)                        \
    {                                                                                                        \
        drawEdges<Slopes>(UNPACKED canvas, edges, count);                                                    \
    }                                                                                                        \
    void fill(uint8_t* dst, uint32_t, [[maybe_unused]] uint32_t height, uint32_t stride,                     \
              Slopes::Edge* edges, uint32_t count, int32_t, UNPACKED colors)                                 \
    {                                                                                                        \
        fillEdges<Slopes>(UNPACKED canvas, edges, count, fillLine);                                          \
    }                                                                                                        \
    uint32_t retrieve(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride, int32_t contour,       \
                      uint32_t depth, const uint32_t*, const uint32_t* holeFlag,                             \
                      const uint32_t* numContourPoints, uint32_t* const* contourStartPoints,                 \
                      const nmbContourLinks* hierarchy, Slopes::Edge* edges, UNPACKED colors)                \
    {                                                                                                        \
        return retrieveAll<Slopes>(                                                                          \
            UNPACKED canvas, contour, depth,                                                                 \
            {width, height, holeFlag, numContourPoints, contourStartPoints, hierarchy}, edges);              \
    }

// This argument is expanded before UNPACKED meets it, so UNPACKED finds the parentheses it needs.
#define THREE_COLORS (uint8_t color0, uint8_t color1, uint8_t color2)

// The versions with integer slopes share the canvas with the first ones, so they pass their own
// line for the log. Their pixels can differ: for a side from (5,0) to (10,2), row 1 starts from 10
// - 2.5, which is column 7 in floating point, but 10 - 2 = 8 in integers. Edges and functions of
// the two kinds therefore belong together.
DRAWING(inmbDrawLine, inmbDrawEgdeBuffer, inmbFillEgdeBuffer, inmbRetrieveAllEdges, FloatSlopes,
        (uint8_t color), (OneChannel{dst, stride, color}), OneChannel::fillLine)
DRAWING(inmbDrawLineFix, inmbDrawEgdeBufferFix, inmbFillEgdeBufferFix, inmbRetrieveAllEdgesFix, IntegerSlopes,
        (uint8_t color), (OneChannel{dst, stride, color}), 702)
DRAWING(inmbDrawLineInterleaved, inmbDrawEgdeBufferInterleaved, inmbFillEgdeBufferInterleaved,
        inmbRetrieveAllEdgesInterleaved, FloatSlopes, THREE_COLORS,
        (Interleaved{dst, stride, {color0, color1, color2}}), Interleaved::fillLine)
DRAWING(inmbDrawLinePlanar, inmbDrawEgdeBufferPlanar, inmbFillEgdeBufferPlanar, inmbRetrieveAllEdgesPlanar,
        FloatSlopes, THREE_COLORS, (Planar{dst, stride, {color0, color1, color2}, height}), Planar::fillLine)
