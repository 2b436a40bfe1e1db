/* The steps of the contour drawers, for callers with points and edges of their own. To draw lines and boxes,
 * take nmbPolyLine of nimbro/shapes.h, and for filled shapes its nmbFillConvexPolyu8: they clip. Here nothing
 * is clipped: every point must lie in the image. Arguments called "reserved" have no effect. */
#ifndef NIMBRO_DRAWING_H
#define NIMBRO_DRAWING_H

#include "nimbro/shapes.h"

NIMBRO_BEGIN

typedef struct INMB_Points {
    int32_t x, y;
} INMB_Points;

/* A line from (x0, y0) to (x1, y1). invSlope, mantissa and exponent have no effect. */
typedef struct INMB_Edges {
    int32_t x0, y0, x1, y1;
    float invSlope;
} INMB_Edges;

typedef struct INMB_Edges_Fix {
    int32_t x0, y0, x1, y1;
    int32_t mantissa;
    int16_t exponent;
} INMB_Edges_Fix;

/* Returns 1, 0 or -1: the sign of v. */
NIMBRO_API int32_t inmbSign(int32_t v);
/* Returns 1 if the three points lie on a line, else 0. */
NIMBRO_API int32_t inmbIscolinear(int32_t ax, int32_t ay, int32_t bx, int32_t by, int32_t cx, int32_t cy);

/* ---- Edges ---- */

/* Turns the points of a contour, as the finders return them, into edges: consecutive points on one straight
 * line become one edge. When the last point touches the first, another edge closes the polygon. Returns the
 * number of edges, which is at most that of points. */
NIMBRO_API uint32_t inmbRetrieveEdges(uint32_t count, const uint32_t* points, INMB_Edges* edges);

/* Compares two edges for sorting. The result isn't 0 when a comes before b. */
typedef int32_t inmbEdgeOrder(const INMB_Edges* a, const INMB_Edges* b);
/* edgeCompareX puts the smallest x0 first, edgeCompareY the smallest y0. */
NIMBRO_API inmbEdgeOrder edgeCompareX, edgeCompareY;
/* Copies an edge. */
NIMBRO_API void inmbCopyEdge(INMB_Edges* dst, const INMB_Edges* src);
/* Exchanges two edges. */
NIMBRO_API void inmbSwapEdgeValue(INMB_Edges* a, INMB_Edges* b);
/* Exchanges the ends of an edge. */
NIMBRO_API void inmbSwapEdge(INMB_Edges* edge);
/* Sorts edges[left] to edges[right], both included. */
NIMBRO_API void inmbQuicksortEdges(INMB_Edges* edges, int32_t left, int32_t right, inmbEdgeOrder* compare);
/* A quicksort's partition: moves the edges that come before edges[pivotIndex] in front of it and returns the
 * pivot's new index. */
NIMBRO_API int32_t inmbQuicksortPartitionEdges(INMB_Edges* edges, int32_t left, int32_t right,
                                               int32_t pivotIndex, inmbEdgeOrder* compare);

/* ---- Drawing in one channel, three interleaved channels, or three planes one after the other ---- */

/* A line goes from p0 to p1. p1 itself is left out, unless both points are the same. */

/* Draws a line in one channel. */
NIMBRO_API void inmbDrawLine(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride, INMB_Points p0,
                             INMB_Points p1, int32_t reserved, uint8_t color);
/* Draws a line in three interleaved channels. */
NIMBRO_API void inmbDrawLineInterleaved(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                        INMB_Points p0, INMB_Points p1, int32_t reserved, uint8_t color0,
                                        uint8_t color1, uint8_t color2);
/* Draws a line in three planes. */
NIMBRO_API void inmbDrawLinePlanar(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                   INMB_Points p0, INMB_Points p1, int32_t reserved, uint8_t color0,
                                   uint8_t color1, uint8_t color2);
/* Draws every edge as a line, in one channel. */
NIMBRO_API void inmbDrawEgdeBuffer(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                   const INMB_Edges* edges, uint32_t count, int32_t reserved, uint8_t color);
/* Draws every edge as a line, in three interleaved channels. */
NIMBRO_API void inmbDrawEgdeBufferInterleaved(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                              const INMB_Edges* edges, uint32_t count, int32_t reserved,
                                              uint8_t color0, uint8_t color1, uint8_t color2);
/* Draws every edge as a line, in three planes. */
NIMBRO_API void inmbDrawEgdeBufferPlanar(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                         const INMB_Edges* edges, uint32_t count, int32_t reserved,
                                         uint8_t color0, uint8_t color1, uint8_t color2);

/* Filling reorders the edges: afterwards each begins with its upper end, and they are sorted by that end's
 * row. */

/* Fills the polygons that the edges enclose, in one channel. */
NIMBRO_API void inmbFillEgdeBuffer(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                   INMB_Edges* edges, uint32_t count, int32_t reserved, uint8_t color);
/* Fills the polygons that the edges enclose, in three interleaved channels. */
NIMBRO_API void inmbFillEgdeBufferInterleaved(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                              INMB_Edges* edges, uint32_t count, int32_t reserved,
                                              uint8_t color0, uint8_t color1, uint8_t color2);
/* Fills the polygons that the edges enclose, in three planes. */
NIMBRO_API void inmbFillEgdeBufferPlanar(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                         INMB_Edges* edges, uint32_t count, int32_t reserved, uint8_t color0,
                                         uint8_t color1, uint8_t color2);

/* Unless holeFlag is null, these functions also paint: they fill each hole among the contours with the hole
 * colour, in dst.
 *
 * With a depth above 0, "edges" also gets those of the contour's next siblings. The result is the number of
 * edges, at most one for each point. */

/* Collects the edges of a contour and of all inside it, and fills holes in one channel. */
NIMBRO_API uint32_t inmbRetrieveAllEdges(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                         int32_t contour, uint32_t depth, const uint32_t* pointBuffer,
                                         const uint32_t* holeFlag, const uint32_t* numContourPoints,
                                         uint32_t* const* contourStartPoints,
                                         const nmbContourLinks* hierarchy, INMB_Edges* edges,
                                         uint8_t holeColor);
/* Collects the edges of a contour and of all inside it, and fills holes in three interleaved channels. */
NIMBRO_API uint32_t inmbRetrieveAllEdgesInterleaved(
    uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride, int32_t contour, uint32_t depth,
    const uint32_t* pointBuffer, const uint32_t* holeFlag, const uint32_t* numContourPoints,
    uint32_t* const* contourStartPoints, const nmbContourLinks* hierarchy, INMB_Edges* edges,
    uint8_t holeColor0, uint8_t holeColor1, uint8_t holeColor2);
/* Collects the edges of a contour and of all inside it, and fills holes in three planes. */
NIMBRO_API uint32_t inmbRetrieveAllEdgesPlanar(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                               int32_t contour, uint32_t depth, const uint32_t* pointBuffer,
                                               const uint32_t* holeFlag, const uint32_t* numContourPoints,
                                               uint32_t* const* contourStartPoints,
                                               const nmbContourLinks* hierarchy, INMB_Edges* edges,
                                               uint8_t holeColor0, uint8_t holeColor1, uint8_t holeColor2);

/* ---- The functions above for an image of one channel, with slopes calculated in integers ---- */

/* Slopes are calculated from the ends of each edge: its mantissa and exponent are ignored. */

/* Turns the points of a contour into edges as inmbRetrieveEdges does. */
NIMBRO_API uint32_t inmbRetrieveEdgesFix(uint32_t count, const uint32_t* points, INMB_Edges_Fix* edges);
typedef int32_t inmbEdgeOrderFix(const INMB_Edges_Fix* a, const INMB_Edges_Fix* b);
/* edgeCompareXFix puts the smallest x0 first, edgeCompareYFix the smallest y0. */
NIMBRO_API inmbEdgeOrderFix edgeCompareXFix, edgeCompareYFix;
/* Copies an edge. */
NIMBRO_API void inmbCopyEdgeFix(INMB_Edges_Fix* dst, const INMB_Edges_Fix* src);
/* Exchanges two edges. */
NIMBRO_API void inmbSwapEdgeValueFix(INMB_Edges_Fix* a, INMB_Edges_Fix* b);
/* Exchanges the ends of an edge. */
NIMBRO_API void inmbSwapEdgeFix(INMB_Edges_Fix* edge);
/* Sorts edges[left] to edges[right], both included. */
NIMBRO_API void inmbQuicksortEdgesFix(INMB_Edges_Fix* edges, int32_t left, int32_t right,
                                      inmbEdgeOrderFix* compare);
/* Partitions edges as inmbQuicksortPartitionEdges does. */
NIMBRO_API int32_t inmbQuicksortPartitionEdgesFix(INMB_Edges_Fix* edges, int32_t left, int32_t right,
                                                  int32_t pivotIndex, inmbEdgeOrderFix* compare);
/* Draws a line as inmbDrawLine does. */
NIMBRO_API void inmbDrawLineFix(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                INMB_Points p0, INMB_Points p1, int32_t reserved, uint8_t color);
/* Draws every edge as a line. */
NIMBRO_API void inmbDrawEgdeBufferFix(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                      const INMB_Edges_Fix* edges, uint32_t count, int32_t reserved,
                                      uint8_t color);
/* Fills the polygons that the edges enclose, as inmbFillEgdeBuffer does. */
NIMBRO_API void inmbFillEgdeBufferFix(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                      INMB_Edges_Fix* edges, uint32_t count, int32_t reserved, uint8_t color);
/* Collects edges and fills holes as inmbRetrieveAllEdges does. */
NIMBRO_API uint32_t inmbRetrieveAllEdgesFix(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                            int32_t contour, uint32_t depth, const uint32_t* pointBuffer,
                                            const uint32_t* holeFlag, const uint32_t* numContourPoints,
                                            uint32_t* const* contourStartPoints,
                                            const nmbContourLinks* hierarchy, INMB_Edges_Fix* edges,
                                            uint8_t holeColor);

NIMBRO_END

#endif
