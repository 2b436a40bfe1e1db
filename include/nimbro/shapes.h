/* Contours, lines and circles, regions, polygons. */
#ifndef NIMBRO_SHAPES_H
#define NIMBRO_SHAPES_H

#include "nimbro/core.h"

NIMBRO_BEGIN

/* ======== Contours, lines, circles, regions and polygons ======== */

/* Points are x before y. Strides of 0 mean packed rows unless a function says otherwise. */

/* ---- Contours ---- */

/* Which contours a contour touches; -1 for none. */
typedef struct nmbContourLinks {
    int32_t next, previous; /* on the same level */
    int32_t firstChild, parent;
} nmbContourLinks;

/* Steps to the eight neighbours, twice around, for images of one stride. */
typedef struct nmbContourHandle {
    int32_t offsets[16];
} nmbContourHandle;

/* The finders want a handle; null when there is no memory. */
NIMBRO_API nmbContourHandle* nmbFindContoursAllocate(uint32_t srcStride);
NIMBRO_API void nmbFindContoursDelete(nmbContourHandle* contourHandle);

/* Follow the borders of the non-zero regions, whose pixels touch at sides or corners. The image is changed:
 * it is made binary, its outermost pixels are cleared, and the borders are marked.
 *
 * Contour c has numContourPoints[c] points, from contourStartPoints[c], and they lie one after another in
 * pointBuffer, which has room for pointBufferSize values, two for each point and one to spare. The arrays
 * have room for maxNumContours. A search that runs out of room ends there: the contours counted are whole. */

/* Only outer borders that lie in no hole. */
NIMBRO_API void nmbFindContoursExternalu8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, uint32_t maxNumContours, uint32_t* numContours,
                                          uint32_t* numContourPoints, uint32_t** contourStartPoints,
                                          uint32_t* pointBuffer, uint32_t pointBufferSize,
                                          nmbContourLinks* hierarchy, const nmbContourHandle* contourHandle);
/* All borders, without links. */
NIMBRO_API void nmbFindContoursListu8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                      uint32_t maxNumContours, uint32_t* numContours,
                                      uint32_t* numContourPoints, uint32_t** contourStartPoints,
                                      uint32_t* pointBuffer, uint32_t pointBufferSize,
                                      const nmbContourHandle* contourHandle);
/* Outer borders on the first level and the borders of their holes below them, for which holeFlag is 1.
 * maxNumContours must be 127 or more. */
NIMBRO_API void nmbFindContoursCcompu8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint32_t maxNumContours, uint32_t* numContours,
                                       uint32_t* holeFlag, uint32_t* numContourPoints,
                                       uint32_t** contourStartPoints, uint32_t* pointBuffer,
                                       uint32_t pointBufferSize, nmbContourLinks* hierarchy,
                                       const nmbContourHandle* contourHandle);
/* The same, with the regions in holes below these. */
NIMBRO_API void nmbFindContoursTreeu8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                      uint32_t maxNumContours, uint32_t* numContours, uint32_t* holeFlag,
                                      uint32_t* numContourPoints, uint32_t** contourStartPoints,
                                      uint32_t* pointBuffer, uint32_t pointBufferSize,
                                      nmbContourLinks* hierarchy, const nmbContourHandle* contourHandle);

/* Draw the contours that a finder has returned, as lines (outline not 0) or filled, into an image of one
 * channel, of three interleaved ones, or of three planes that follow each other. A fill leaves out the last
 * pixel of many rows: draw the lines too where all of a region counts. With holeFlag holes are first filled
 * with a colour of their own. A contour whose start is null is left out with all that lies in it; one that
 * reaches out of the image isn't drawn. pointBufferSize is the finder's. */
NIMBRO_API void nmbDrawContouru8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                 uint32_t nContours, const uint32_t* holeFlag,
                                 const uint32_t* numContourPoints, uint32_t* const* contourStartPoints,
                                 uint32_t pointBufferSize, const uint32_t* pointBuffer,
                                 const nmbContourLinks* hierarchy, uint32_t reserved, uint32_t outline,
                                 uint8_t color, uint8_t holeColor);
NIMBRO_API void nmbDrawContourInterleavedu8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, uint32_t nContours, const uint32_t* holeFlag,
                                            const uint32_t* numContourPoints,
                                            uint32_t* const* contourStartPoints, uint32_t pointBufferSize,
                                            const uint32_t* pointBuffer, const nmbContourLinks* hierarchy,
                                            uint32_t reserved, uint32_t outline, uint8_t color0,
                                            uint8_t color1, uint8_t color2, uint8_t holeColor0,
                                            uint8_t holeColor1, uint8_t holeColor2);
NIMBRO_API void nmbDrawContourPlanaru8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint32_t nContours, const uint32_t* holeFlag,
                                       const uint32_t* numContourPoints, uint32_t* const* contourStartPoints,
                                       uint32_t pointBufferSize, const uint32_t* pointBuffer,
                                       const nmbContourLinks* hierarchy, uint32_t reserved, uint32_t outline,
                                       uint8_t color0, uint8_t color1, uint8_t color2, uint8_t holeColor0,
                                       uint8_t holeColor1, uint8_t holeColor2);

/* Turns a binary image into a mask of 0 and 255: its first 126 regions with at least minContourPoints border
 * points, without holes. All of srcStride x srcHeight bytes are written; the stride must be given. */
NIMBRO_API void nmbSegmentFGMasku8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                   uint32_t reserved, uint32_t minContourPoints);

/* ---- Lines and circles ---- */

typedef struct nmbLineSegment {
    float x1, y1, x2, y2;
} nmbLineSegment;

/* Finds up to maxLines straight lines in an edge image, whose edge pixels are those that aren't 0. Their ends
 * lie on a grid of 32 x 32 pixels. The larger the threshold, the more pixels a line needs: in a field of the
 * grid more than 8 + 8 * threshold. Images have up to 32767 rows and columns. */
NIMBRO_API void nmbHoughLineu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               float threshold, uint32_t maxLines, uint32_t* pNumLines,
                               nmbLineSegment* pLines);

typedef struct nmbCircle {
    int32_t x, y, radius;
} nmbCircle;

/* Finds up to maxCircle circles by their edges, those with the most votes first. Centres are rounded down,
 * and lie at least minDist apart; more than accThreshold edge pixels vote for each, and as many lie on the
 * circle. A maxRadius of 0 allows any. data is memory to work in: 16 bytes for each pixel, aligned to 4.
 *
 * cannyThreshold is the upper one of nmbFilterCanny3x3u8, relative to the strongest edge in the image: begin
 * with 20, and raise it where noise gives false circles. The lower one is half of it. Circles drawn by a
 * computer, without soft edges, are found some pixels off or missed. */
NIMBRO_API void nmbHoughCircleu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, nmbCircle* circles, uint32_t* numCircle,
                                 uint32_t maxCircle, uint32_t minDist, uint32_t cannyThreshold,
                                 uint32_t accThreshold, uint32_t minRadius, uint32_t maxRadius, void* data);

/* ---- Regions ---- */

typedef struct nmbConnectedComponent {
    uint32_t pixelCount;
    uint32_t meanValue;
    uint32_t rectLeft, rectTop, rectWidth, rectHeight;
} nmbConnectedComponent;

/* Marks the pixels of the seed's value that are connected to it, at sides and corners with a connectivity of
 * 8, else at sides. A seed outside the image fills nothing. */

/* Clears dst (dstStride x srcHeight bytes) and marks them there. lineBuffer has 48 bytes for each pixel of
 * the image's longer side. */
NIMBRO_API void nmbFloodfillSimpleu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, uint8_t* dst, uint32_t dstStride, uint32_t seedX,
                                     uint32_t seedY, uint8_t newValue, nmbConnectedComponent* component,
                                     uint8_t connectivity, void* lineBuffer);
/* Marks them in a copy of the image. Without a component it returns NIMBRO_RESULT_FAIL although it fills. */
NIMBRO_API nmbResult nmbFloodfillMergedu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                          uint32_t seedX, uint32_t seedY, uint8_t newValue,
                                          nmbConnectedComponent* component, uint8_t connectivity);

/* Splits an image of 1 or 3 interleaved channels into regions and numbers them from 1. Neighbours belong
 * together when they differ by less than the threshold, which for 3 channels bounds the squared distance.
 * Then regions of fewer than minRegionSize pixels, and those of a similar mean, join their nearest neighbour.
 * workBuffer has dstStride * srcHeight + 11 * srcWidth * srcHeight bytes for 1 channel and 13 instead of 11
 * for 3. Images have up to 65536 columns and 32768 rows. */
NIMBRO_API nmbResult nmbImageSegmentationRegionGrow(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                    uint32_t srcStride, uint32_t nChannel, int32_t threshold,
                                                    uint32_t minRegionSize, uint32_t* dst, uint32_t dstStride,
                                                    void* workBuffer);

/* Grows regions from each seed and its eight neighbours and numbers them from 1; pixels that none reaches are
 * 0. A pixel joins when it differs from the seed (fixedRange not 0) or from the pixel beside it by less than
 * the threshold, for 3 channels as a squared distance modulo 2^32. Seeds outside the image are left out. */
NIMBRO_API nmbResult nmbImageSegmentationSeedRegionGrows16(const int16_t* src, uint32_t srcWidth,
                                                           uint32_t srcHeight, uint32_t srcStride,
                                                           uint32_t nChannel, uint32_t threshold,
                                                           const uint32_t* seeds, uint32_t numSeeds,
                                                           uint32_t fixedRange, uint32_t* dst,
                                                           uint32_t dstStride);

/* ---- Polygons ---- */

/* The smallest upright rectangle around points. Its size is a difference of coordinates: 0 for one point. */
NIMBRO_API void nmbBoundingRectangle(const uint32_t* xy, uint32_t numPoints, uint32_t* rectTopLeftX,
                                     uint32_t* rectTopLeftY, uint32_t* rectWidth, uint32_t* rectHeight);

/* Draws a line with a colour of nChannel bytes. It may reach out of the image. */
NIMBRO_API void nmbPolyLine(int32_t x0, int32_t y0, int32_t x1, int32_t y1, uint32_t nChannel,
                            const uint8_t* color, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                            uint32_t dstStride);
/* Fills a convex polygon of nPts corners, likewise. */
NIMBRO_API void nmbFillConvexPolyu8(uint32_t nPts, const int32_t* polygon, uint32_t nChannel,
                                    const uint8_t* color, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                    uint32_t dstStride);

/* Whether a point lies inside (1), on (0) or outside (-1) a polygon, and, unless distance is null, how far
 * from its border, negative outside. nPtsContour counts coordinates: two for each corner. Coordinates lie
 * below 2^31. */
NIMBRO_API void nmbPointPolygonTest(uint32_t nPtsContour, const uint32_t* polygonContour, uint32_t px,
                                    uint32_t py, float* distance, int16_t* resultFlag);

/* The convex hull of a polygon that doesn't cross itself; the last corner repeats the first. Counts are of
 * coordinates. convexHull has room for nPtsContour + 2, tmpBuff for 2 * nPtsContour + 1. Nothing is written
 * when all points lie on a line. */
NIMBRO_API void nmbFindConvexHull(const uint32_t* polygonContour, uint32_t nPtsContour, uint32_t* convexHull,
                                  uint32_t* nPtsHull, uint32_t* tmpBuff);

NIMBRO_END

#endif
