/* Contours, lines and circles, regions, polygons. Points are pairs of a column x and a row y. A stride of 0
 * means packed rows, unless a function says otherwise. */
#ifndef NIMBRO_SHAPES_H
#define NIMBRO_SHAPES_H

#include "nimbro/core.h"

NIMBRO_BEGIN

/* ======== Contours ======== */

/* A contour's place in the hierarchy, as indices of other contours; -1 for none. */
typedef struct nmbContourLinks {
    int32_t next, previous;     /* siblings: contours with the same parent */
    int32_t firstChild, parent; /* children lie directly inside their parent */
} nmbContourLinks;

/* A handle for the contour finders: the offsets in bytes from a pixel to its eight neighbours,
 * counter-clockwise from the right one. They are listed twice, so that a walk over all eight can begin at any
 * of them. */
typedef struct nmbContourHandle {
    int32_t offsets[16];
} nmbContourHandle;

/* Creates the handle that every contour finder takes; null when there is no memory. */
NIMBRO_API nmbContourHandle* nmbFindContoursAllocate(uint32_t srcStride);
/* Frees a handle. */
NIMBRO_API void nmbFindContoursDelete(nmbContourHandle* contourHandle);

/* The finders trace the borders of the regions of non-zero pixels; pixels that touch at a side or a corner
 * are connected. The image is changed: it becomes binary, its outermost pixels are cleared, and the pixels on
 * borders keep marks.
 *
 * Contour c has numContourPoints[c] points, x before y, from contourStartPoints[c] on. The points of all
 * contours lie in pointBuffer, one contour after the other. It has room for pointBufferSize values: the
 * search needs two for each point, and a single one more at the end. All other arrays have maxNumContours
 * entries. When an array is full the search ends; numContours then counts the complete contours. */

/* Finds only the outer borders of regions that lie in no hole of another region: one for each object (blob)
 * of a mask, to count them. The hierarchy links them as siblings. */
NIMBRO_API void nmbFindContoursExternalu8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, uint32_t maxNumContours, uint32_t* numContours,
                                          uint32_t* numContourPoints, uint32_t** contourStartPoints,
                                          uint32_t* pointBuffer, uint32_t pointBufferSize,
                                          nmbContourLinks* hierarchy, const nmbContourHandle* contourHandle);
/* Finds the outer borders of all regions and the borders of their holes, without a hierarchy. */
NIMBRO_API void nmbFindContoursListu8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                      uint32_t maxNumContours, uint32_t* numContours,
                                      uint32_t* numContourPoints, uint32_t** contourStartPoints,
                                      uint32_t* pointBuffer, uint32_t pointBufferSize,
                                      const nmbContourHandle* contourHandle);
/* Finds the outer borders of all regions and the borders of their holes, in a hierarchy of two levels: the
 * borders of holes are children of the region's outer border. holeFlag is 1 for holes, else 0. maxNumContours
 * must be at least 127. */
NIMBRO_API void nmbFindContoursCcompu8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint32_t maxNumContours, uint32_t* numContours,
                                       uint32_t* holeFlag, uint32_t* numContourPoints,
                                       uint32_t** contourStartPoints, uint32_t* pointBuffer,
                                       uint32_t pointBufferSize, nmbContourLinks* hierarchy,
                                       const nmbContourHandle* contourHandle);
/* Finds the outer borders of all regions and the borders of their holes, in a hierarchy of any number of
 * levels: the borders of holes are children of the region's outer border, and the outer borders of regions
 * that lie in a hole are children of the hole's border. holeFlag is 1 for holes, else 0. maxNumContours must
 * be at least 127. */
NIMBRO_API void nmbFindContoursTreeu8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                      uint32_t maxNumContours, uint32_t* numContours, uint32_t* holeFlag,
                                      uint32_t* numContourPoints, uint32_t** contourStartPoints,
                                      uint32_t* pointBuffer, uint32_t pointBufferSize,
                                      nmbContourLinks* hierarchy, const nmbContourHandle* contourHandle);

/* The contours that are drawn must come from a finder with a hierarchy; pointBufferSize is the size that the
 * finder was given.
 *
 * When outline isn't 0 the contours are drawn as lines, else they are filled. A fill leaves out the last
 * pixel of many rows: to cover a region completely, draw its outline too. Of parts that are one pixel wide,
 * both can leave out most: to mark every point of a contour, set the pixels that the finder lists. Unless
 * holeFlag is null, holes are filled with the hole colour first. A contour whose start pointer is null is
 * skipped with everything inside it. Contours that don't fit in the image aren't drawn. */

/* Draws contours into an image of one channel. */
NIMBRO_API void nmbDrawContouru8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                 uint32_t nContours, const uint32_t* holeFlag,
                                 const uint32_t* numContourPoints, uint32_t* const* contourStartPoints,
                                 uint32_t pointBufferSize, const uint32_t* pointBuffer,
                                 const nmbContourLinks* hierarchy, uint32_t reserved, uint32_t outline,
                                 uint8_t color, uint8_t holeColor);
/* Draws contours into an image of three interleaved channels. */
NIMBRO_API void nmbDrawContourInterleavedu8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, uint32_t nContours, const uint32_t* holeFlag,
                                            const uint32_t* numContourPoints,
                                            uint32_t* const* contourStartPoints, uint32_t pointBufferSize,
                                            const uint32_t* pointBuffer, const nmbContourLinks* hierarchy,
                                            uint32_t reserved, uint32_t outline, uint8_t color0,
                                            uint8_t color1, uint8_t color2, uint8_t holeColor0,
                                            uint8_t holeColor1, uint8_t holeColor2);
/* Draws contours into three planes, which lie one after the other. */
NIMBRO_API void nmbDrawContourPlanaru8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint32_t nContours, const uint32_t* holeFlag,
                                       const uint32_t* numContourPoints, uint32_t* const* contourStartPoints,
                                       uint32_t pointBufferSize, const uint32_t* pointBuffer,
                                       const nmbContourLinks* hierarchy, uint32_t reserved, uint32_t outline,
                                       uint8_t color0, uint8_t color1, uint8_t color2, uint8_t holeColor0,
                                       uint8_t holeColor1, uint8_t holeColor2);

/* Cleans up a foreground mask: of its first 126 regions, those with at least minContourPoints border points
 * are filled with 255, holes included; all else becomes 0. As with nmbDrawContouru8, the fill leaves out the
 * last pixel of many of a region's rows. Writes all srcStride x srcHeight bytes. A stride of 0 is refused. */
NIMBRO_API void nmbSegmentFGMasku8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                   uint32_t reserved, uint32_t minContourPoints);

/* ======== Lines and circles ======== */

typedef struct nmbLineSegment {
    float x1, y1, x2, y2;
} nmbLineSegment;

/* Finds up to maxLines straight lines in an edge image, whose edge pixels are those other than 0. Lines are
 * detected in tiles of 32 x 32 pixels and joined across them, so their ends lie on tile borders. In each tile
 * a line needs more than 8 + 8 * threshold edge pixels. In images with more than 32767 columns or rows no
 * line is found. */
NIMBRO_API void nmbHoughLineu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               float threshold, uint32_t maxLines, uint32_t* pNumLines,
                               nmbLineSegment* pLines);

typedef struct nmbCircle {
    int32_t x, y, radius;
} nmbCircle;

/* Finds up to maxCircle circles in a grey image. Every edge pixel votes for the possible centres along its
 * gradient, on both sides of it; the centres with the most votes come first. A circle needs more than
 * accThreshold votes, and more than accThreshold edge pixels at its radius. Centres are rounded down and lie
 * at least minDist apart. A maxRadius of 0 allows any radius, but takes at least ten times as long in a large
 * picture, and minutes if it has many edges: give the largest radius that you expect. data is working memory:
 * 16 bytes for each pixel, aligned to 4 bytes.
 *
 * cannyThreshold is the upper threshold of nmbFilterCanny3x3u8, in 1/256 of the strongest gradient in the
 * image; the lower one is half of it. Begin with 20, and raise it when noise gives false circles. Begin with
 * 20 for accThreshold, too: 20 to 40 is right for small circles as for large ones. Of a patterned object, an
 * inner ring is often found instead. Circles with hard edges, as a computer draws them, are found some pixels
 * off or missed. */
NIMBRO_API void nmbHoughCircleu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, nmbCircle* circles, uint32_t* numCircle,
                                 uint32_t maxCircle, uint32_t minDist, uint32_t cannyThreshold,
                                 uint32_t accThreshold, uint32_t minRadius, uint32_t maxRadius, void* data);

/* ======== Regions ======== */

/* A filled region: its size, its grey value and its bounding rectangle. */
typedef struct nmbConnectedComponent {
    uint32_t pixelCount;
    uint32_t meanValue;
    uint32_t rectLeft, rectTop, rectWidth, rectHeight;
} nmbConnectedComponent;

/* Flood fills set the seed's region to newValue: the pixels of the seed's grey value that are connected to
 * it, at sides and corners when connectivity is 8, else at sides only. A seed outside the image fills
 * nothing. */

/* Clears dst, then sets the seed's region there to newValue; all dstStride x srcHeight bytes are written.
 * lineBuffer is working memory: 48 bytes for each pixel of the image's longer side. component may be null. */
NIMBRO_API void nmbFloodfillSimpleu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, uint8_t* dst, uint32_t dstStride, uint32_t seedX,
                                     uint32_t seedY, uint8_t newValue, nmbConnectedComponent* component,
                                     uint8_t connectivity, void* lineBuffer);
/* Copies the image to dst, then sets the seed's region there to newValue. With a null component the region is
 * filled too, but the result is NIMBRO_RESULT_FAIL. */
NIMBRO_API nmbResult nmbFloodfillMergedu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                          uint32_t seedX, uint32_t seedY, uint8_t newValue,
                                          nmbConnectedComponent* component, uint8_t connectivity);

/* Splits an image of 1 or 3 interleaved channels into regions of similar pixels. dst receives each pixel's
 * region, numbered from 1. Neighbouring pixels join when they differ by less than threshold; with 3 channels
 * the difference is the squared distance of the colours. Afterwards a region merges with the neighbour of the
 * most similar mean colour when it has fewer than minRegionSize pixels or the means differ by less than
 * threshold.
 *
 * workBuffer has dstStride * srcHeight + 11 * srcWidth * srcHeight bytes for 1 channel, and 13 instead of 11
 * for 3. Images with more than 65536 columns or rows are refused. */
NIMBRO_API nmbResult nmbImageSegmentationRegionGrow(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                    uint32_t srcStride, uint32_t nChannel, int32_t threshold,
                                                    uint32_t minRegionSize, uint32_t* dst, uint32_t dstStride,
                                                    void* workBuffer);

/* Grows regions around seeds, which are pairs of x and y. Each of the 3 x 3 pixels around a seed starts a
 * region, unless it belongs to an earlier region. dst receives each pixel's region, numbered from 1, or 0 for
 * pixels that no region has reached. A pixel joins a neighbour's region when it differs by less than
 * threshold from the seed (fixedRange not 0) or from the neighbour; with 3 channels the difference is the
 * squared distance modulo 2^32. Seeds outside the image are skipped. */
NIMBRO_API nmbResult nmbImageSegmentationSeedRegionGrows16(const int16_t* src, uint32_t srcWidth,
                                                           uint32_t srcHeight, uint32_t srcStride,
                                                           uint32_t nChannel, uint32_t threshold,
                                                           const uint32_t* seeds, uint32_t numSeeds,
                                                           uint32_t fixedRange, uint32_t* dst,
                                                           uint32_t dstStride);

/* ======== Polygons ======== */

/* Finds the bounding rectangle of points, parallel to the axes. Its width is the largest x less the smallest,
 * so 0 for a single point; likewise its height. */
NIMBRO_API void nmbBoundingRectangle(const uint32_t* xy, uint32_t numPoints, uint32_t* rectTopLeftX,
                                     uint32_t* rectTopLeftY, uint32_t* rectWidth, uint32_t* rectHeight);

/* Draws a line, both ends included, in an image of nChannel interleaved channels. The line is clipped to the
 * image.
 *
 * To mark a frame of a video, draw into its planes: into luma, and into chroma at half the coordinates, as
 * examples/jobs/videoFrame.h does. This is much faster than the way to RGB and back. */
NIMBRO_API void nmbPolyLine(int32_t x0, int32_t y0, int32_t x1, int32_t y1, uint32_t nChannel,
                            const uint8_t* color, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                            uint32_t dstStride);
/* Fills a convex polygon of nPts corners and draws its outline, clipped to the image. */
NIMBRO_API void nmbFillConvexPolyu8(uint32_t nPts, const int32_t* polygon, uint32_t nChannel,
                                    const uint8_t* color, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                    uint32_t dstStride);

/* Sets resultFlag to 1 when the point lies inside the polygon, 0 on its border and -1 outside. distance,
 * which may be null, receives the distance to the border, negative outside. nPtsContour is the number of
 * coordinates, two for each corner. Coordinates must be below 2^31. */
NIMBRO_API void nmbPointPolygonTest(uint32_t nPtsContour, const uint32_t* polygonContour, uint32_t px,
                                    uint32_t py, float* distance, int16_t* resultFlag);

/* Finds the convex hull of a polygon that doesn't cross itself. The hull's last corner repeats its first.
 * nPtsContour and nPtsHull are numbers of coordinates, two for each corner. convexHull has room for
 * nPtsContour + 2 values, tmpBuff for 2 * nPtsContour + 1. When all corners lie on one line, nothing is
 * written, not even nPtsHull. */
NIMBRO_API void nmbFindConvexHull(const uint32_t* polygonContour, uint32_t nPtsContour, uint32_t* convexHull,
                                  uint32_t* nPtsHull, uint32_t* tmpBuff);

NIMBRO_END

#endif
