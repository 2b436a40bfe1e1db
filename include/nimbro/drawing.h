/* The routines behind the contour drawers, for callers that have points and edges of their own. Nothing is
 * clipped: every point must lie in the image. Arguments called reserved aren't read. */
#ifndef NIMBRO_DRAWING_H
#define NIMBRO_DRAWING_H

#include "nimbro/shapes.h"

NIMBRO_BEGIN

typedef struct INMB_Points {
    int32_t x, y;
} INMB_Points;

/* A line from the first point to the second. The last fields belong to the fill. */
typedef struct INMB_Edges {
    int32_t x0, y0, x1, y1;
    float invSlope;
} INMB_Edges;

typedef struct INMB_Edges_Fix {
    int32_t x0, y0, x1, y1;
    int32_t mantissa;
    int16_t exponent;
} INMB_Edges_Fix;

/* -1, 0 or 1. */
NIMBRO_API int32_t inmbSign(int32_t v);
/* Whether three points lie on a line. */
NIMBRO_API int32_t inmbIscolinear(int32_t ax, int32_t ay, int32_t bx, int32_t by, int32_t cx, int32_t cy);

/* ---- Edges ---- */

/* The edges of a contour as the finders return it: runs of points on a line become one edge, and the last one
 * closes the polygon if its ends touch. Returns their number, at most one for each point. */
NIMBRO_API uint32_t inmbRetrieveEdges(uint32_t count, const uint32_t* points, INMB_Edges* edges);

/* Whether a comes before b. */
typedef int32_t inmbEdgeOrder(const INMB_Edges* a, const INMB_Edges* b);
NIMBRO_API inmbEdgeOrder edgeCompareX, edgeCompareY;
NIMBRO_API void inmbCopyEdge(INMB_Edges* dst, const INMB_Edges* src);
NIMBRO_API void inmbSwapEdgeValue(INMB_Edges* a, INMB_Edges* b);
/* Turns an edge round. */
NIMBRO_API void inmbSwapEdge(INMB_Edges* edge);
/* Sorts the edges from left to right inclusive. */
NIMBRO_API void inmbQuicksortEdges(INMB_Edges* edges, int32_t left, int32_t right, inmbEdgeOrder* compare);
/* Puts what comes before the pivot in front of it and returns its new place. */
NIMBRO_API int32_t inmbQuicksortPartitionEdges(INMB_Edges* edges, int32_t left, int32_t right,
                                               int32_t pivotIndex, inmbEdgeOrder* compare);

/* ---- Drawing: one channel, three interleaved ones, three planes that follow each other ---- */

/* Without the last point, unless it is the only one. */
NIMBRO_API void inmbDrawLine(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride, INMB_Points p0,
                             INMB_Points p1, int32_t reserved, uint8_t color);
NIMBRO_API void inmbDrawLineInterleaved(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                        INMB_Points p0, INMB_Points p1, int32_t reserved, uint8_t color0,
                                        uint8_t color1, uint8_t color2);
NIMBRO_API void inmbDrawLinePlanar(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                   INMB_Points p0, INMB_Points p1, int32_t reserved, uint8_t color0,
                                   uint8_t color1, uint8_t color2);
/* Each edge as a line. */
NIMBRO_API void inmbDrawEgdeBuffer(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                   const INMB_Edges* edges, uint32_t count, int32_t reserved, uint8_t color);
NIMBRO_API void inmbDrawEgdeBufferInterleaved(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                              const INMB_Edges* edges, uint32_t count, int32_t reserved,
                                              uint8_t color0, uint8_t color1, uint8_t color2);
NIMBRO_API void inmbDrawEgdeBufferPlanar(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                         const INMB_Edges* edges, uint32_t count, int32_t reserved,
                                         uint8_t color0, uint8_t color1, uint8_t color2);
/* The area between the edges. They are left in order of their upper ends, which come first. */
NIMBRO_API void inmbFillEgdeBuffer(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                   INMB_Edges* edges, uint32_t count, int32_t reserved, uint8_t color);
NIMBRO_API void inmbFillEgdeBufferInterleaved(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                              INMB_Edges* edges, uint32_t count, int32_t reserved,
                                              uint8_t color0, uint8_t color1, uint8_t color2);
NIMBRO_API void inmbFillEgdeBufferPlanar(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                         INMB_Edges* edges, uint32_t count, int32_t reserved, uint8_t color0,
                                         uint8_t color1, uint8_t color2);

/* The edges of a contour and of all that lie in it; with a depth above 0 also of those that follow it on its
 * level. Holes are filled on the way. There must be room for an edge for each point. */
NIMBRO_API uint32_t inmbRetrieveAllEdges(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                         int32_t contour, uint32_t depth, const uint32_t* pointBuffer,
                                         const uint32_t* holeFlag, const uint32_t* numContourPoints,
                                         uint32_t* const* contourStartPoints,
                                         const nmbContourLinks* hierarchy, INMB_Edges* edges,
                                         uint8_t holeColor);
NIMBRO_API uint32_t inmbRetrieveAllEdgesInterleaved(
    uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride, int32_t contour, uint32_t depth,
    const uint32_t* pointBuffer, const uint32_t* holeFlag, const uint32_t* numContourPoints,
    uint32_t* const* contourStartPoints, const nmbContourLinks* hierarchy, INMB_Edges* edges,
    uint8_t holeColor0, uint8_t holeColor1, uint8_t holeColor2);
NIMBRO_API uint32_t inmbRetrieveAllEdgesPlanar(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                               int32_t contour, uint32_t depth, const uint32_t* pointBuffer,
                                               const uint32_t* holeFlag, const uint32_t* numContourPoints,
                                               uint32_t* const* contourStartPoints,
                                               const nmbContourLinks* hierarchy, INMB_Edges* edges,
                                               uint8_t holeColor0, uint8_t holeColor1, uint8_t holeColor2);

/* ---- The same without floating point, for one channel ---- */

NIMBRO_API uint32_t inmbRetrieveEdgesFix(uint32_t count, const uint32_t* points, INMB_Edges_Fix* edges);
typedef int32_t inmbEdgeOrderFix(const INMB_Edges_Fix* a, const INMB_Edges_Fix* b);
NIMBRO_API inmbEdgeOrderFix edgeCompareXFix, edgeCompareYFix;
NIMBRO_API void inmbCopyEdgeFix(INMB_Edges_Fix* dst, const INMB_Edges_Fix* src);
NIMBRO_API void inmbSwapEdgeValueFix(INMB_Edges_Fix* a, INMB_Edges_Fix* b);
NIMBRO_API void inmbSwapEdgeFix(INMB_Edges_Fix* edge);
NIMBRO_API void inmbQuicksortEdgesFix(INMB_Edges_Fix* edges, int32_t left, int32_t right,
                                      inmbEdgeOrderFix* compare);
NIMBRO_API int32_t inmbQuicksortPartitionEdgesFix(INMB_Edges_Fix* edges, int32_t left, int32_t right,
                                                  int32_t pivotIndex, inmbEdgeOrderFix* compare);
NIMBRO_API void inmbDrawLineFix(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                INMB_Points p0, INMB_Points p1, int32_t reserved, uint8_t color);
NIMBRO_API void inmbDrawEgdeBufferFix(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                      const INMB_Edges_Fix* edges, uint32_t count, int32_t reserved,
                                      uint8_t color);
NIMBRO_API void inmbFillEgdeBufferFix(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                      INMB_Edges_Fix* edges, uint32_t count, int32_t reserved, uint8_t color);
NIMBRO_API uint32_t inmbRetrieveAllEdgesFix(uint8_t* dst, uint32_t width, uint32_t height, uint32_t stride,
                                            int32_t contour, uint32_t depth, const uint32_t* pointBuffer,
                                            const uint32_t* holeFlag, const uint32_t* numContourPoints,
                                            uint32_t* const* contourStartPoints,
                                            const nmbContourLinks* hierarchy, INMB_Edges_Fix* edges,
                                            uint8_t holeColor);

NIMBRO_END

#endif
