/* Corners and stable regions. */
#ifndef NIMBRO_FEATURES_H
#define NIMBRO_FEATURES_H

#include "nimbro/core.h"

NIMBRO_BEGIN

/* Corner detectors write pairs of a column and a row to xy, from top to bottom and in each row from left to
 * right. xy has room for nCornersMax pairs; when it is full the search ends. numcorners, or nCorners,
 * receives the number of corners; a refused call leaves it as it was.
 *
 * A mask has one bit for each pixel, and excludes the pixels whose bit is set. The highest bit of a byte
 * stands for its leftmost pixel, and each row begins with a new byte. The mask is as large as the image, or
 * 2, 4 or 8 times larger or smaller in both directions; with any other size no corners are found. */

/* ======== FAST ======== */

/* A pixel is a corner when at least 9 (or 10) successive ones of the 16 pixels on a circle of radius 3 around
 * it are all brighter than it by more than the barrier, or all darker. The outermost "border" rows and
 * columns, at least 3, have no corners. Images wider than 2048 pixels are refused; the functions with
 * nmsEnabled find no corners in them. */

/* Finds FAST corners: 9 successive pixels of a circle around them are all brighter, or all darker. */
NIMBRO_API void nmbCornerFast9u8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                                 uint32_t barrier, uint32_t border, uint32_t* xy, uint32_t nCornersMax,
                                 uint32_t* numcorners);
/* Finds corners as nmbCornerFast9u8 does, except where the mask excludes pixels. */
NIMBRO_API void nmbCornerFast9InMasku8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                                       uint32_t barrier, uint32_t border, uint32_t* xy, uint32_t nCornersMax,
                                       uint32_t* numcorners, const uint8_t* bitMask, uint32_t maskWidth,
                                       uint32_t maskHeight);
/* Finds FAST corners as nmbCornerFast9u8 does, but asks for 10 successive pixels. */
NIMBRO_API void nmbCornerFast10u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, uint32_t barrier, uint32_t border, uint32_t* xy,
                                  uint32_t nCornersMax, uint32_t* nCorners);
/* Finds corners as nmbCornerFast10u8 does, except where the mask excludes pixels. */
NIMBRO_API void nmbCornerFast10InMasku8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint32_t barrier, uint32_t border, uint32_t* xy,
                                        uint32_t nCornersMax, uint32_t* nCorners, const uint8_t* mask,
                                        uint32_t maskWidth, uint32_t maskHeight);

/* FAST detectors that also write each corner's score: the largest barrier at which it would still be a
 * corner. nmsEnabled turns on non-maximum suppression: a corner is dropped when one of its eight neighbours
 * is a corner with at least the same score. For this, tempBuf is working memory of 3 * nCornersMax + height
 * values; without suppression it may be null.
 *
 * nCornersMax limits the corners before any is dropped. When there are more, the lower part of the image has
 * none, although numcorners is smaller: give several times the room that you expect to need. */

/* Older form of nmbCornerFast9Scoreu8_v2: without non-maximum suppression. */
NIMBRO_API void nmbCornerFast9Scoreu8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                                      uint32_t barrier, uint32_t border, uint32_t* xy, uint32_t* scores,
                                      uint32_t nCornersMax, uint32_t* numcorners);
/* Older form of nmbCornerFast9InMaskScoreu8_v2: without non-maximum suppression. */
NIMBRO_API void nmbCornerFast9InMaskScoreu8(const uint8_t* src, uint32_t width, uint32_t height,
                                            uint32_t stride, uint32_t barrier, uint32_t border, uint32_t* xy,
                                            uint32_t* scores, uint32_t nCornersMax, uint32_t* numcorners,
                                            const uint8_t* bitMask, uint32_t maskWidth, uint32_t maskHeight);
/* Finds the corners of nmbCornerFast9u8 and their scores. */
NIMBRO_API void nmbCornerFast9Scoreu8_v2(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                                         uint32_t barrier, uint32_t border, uint32_t* xy, uint32_t* scores,
                                         uint32_t nCornersMax, uint32_t* numcorners, uint32_t nmsEnabled,
                                         uint32_t* tempBuf);
/* Finds the corners of nmbCornerFast9InMasku8 and their scores. */
NIMBRO_API void nmbCornerFast9InMaskScoreu8_v2(const uint8_t* src, uint32_t width, uint32_t height,
                                               uint32_t stride, uint32_t barrier, uint32_t border,
                                               uint32_t* xy, uint32_t* scores, uint32_t nCornersMax,
                                               uint32_t* numcorners, const uint8_t* bitMask,
                                               uint32_t maskWidth, uint32_t maskHeight, uint32_t nmsEnabled,
                                               uint32_t* tempBuf);
/* Finds the corners of nmbCornerFast10u8 and their scores. */
NIMBRO_API void nmbCornerFast10Scoreu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint32_t barrier, uint32_t border, uint32_t* xy,
                                       uint32_t* scores, uint32_t nCornersMax, uint32_t* nCorners,
                                       uint32_t nmsEnabled, uint32_t* tempBuf);
/* Finds the corners of nmbCornerFast10InMasku8 and their scores. */
NIMBRO_API void nmbCornerFast10InMaskScoreu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                             uint32_t srcStride, uint32_t barrier, uint32_t border,
                                             uint32_t* xy, uint32_t* scores, uint32_t nCornersMax,
                                             uint32_t* nCorners, const uint8_t* mask, uint32_t maskWidth,
                                             uint32_t maskHeight, uint32_t nmsEnabled, uint32_t* tempBuf);

/* ======== Harris ======== */

/* Harris corners are places where the image changes in two directions. For each pixel the products of the
 * gradients, Ix * Ix, Iy * Iy and Ix * Iy, are smoothed over 5 x 5 pixels. They form the matrix M, from which
 * the pixel's score is calculated. A corner's score is above the threshold and higher than all others in the
 * 5 x 5 pixels around it. The outermost "border" rows and columns, at least 5, have no corners. */

/* Finds Harris corners whose score, det(M) - trace(M)^2 / 16, is above the threshold. */
NIMBRO_API void nmbCornerHarrisu8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                                  uint32_t border, uint32_t* xy, uint32_t nCornersMax, uint32_t* numcorners,
                                  int32_t threshold);
/* Finds corners as nmbCornerHarrisu8 does, except where the mask excludes pixels. */
NIMBRO_API void nmbCornerHarrisInMasku8(const uint8_t* srcImg, uint32_t width, uint32_t height,
                                        uint32_t stride, uint32_t border, uint32_t* xy, uint32_t nCornersMax,
                                        uint32_t* numcorners, int32_t threshold, const uint8_t* bitMask,
                                        uint32_t maskWidth, uint32_t maskHeight);

/* Finds the highest score, calculated as for nmbCornerHarrisu8, in the 5 x 5 pixels around a position.
 * Returns 1; or 0, with nothing written, when the position lies in the outermost 5 rows or columns, or when
 * all scores are negative. */
NIMBRO_API uint32_t nmbLocalHarrisMaxu8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                                        uint32_t posX, uint32_t posY, uint32_t* maxX, uint32_t* maxY,
                                        uint32_t* maxScore);
/* Finds Harris corners whose score is the smaller eigenvalue of M. A corner that is nearer than minDistance
 * to an earlier one in the list is left out. When the list is full, the lower part of the image has no
 * corners: begin with a threshold of 20 and raise it, up to some 1000, until all corners fit. In a video,
 * begin with the threshold of the last frame, and with half of it if that gave few corners. */
NIMBRO_API nmbResult nmbGoodFeatureToTracku8(const uint8_t* src, uint32_t width, uint32_t height,
                                             uint32_t stride, float minDistance, uint32_t border,
                                             float threshold, uint32_t* xy, uint32_t nCornersMax,
                                             uint32_t* numcorners);
/* Finds corners with positions between the pixels, listed column by column. Scores are relative to the
 * contrast around them, so that a low threshold such as 100 also finds corners in the shade. No score in the
 * 5 x 5 pixels around a corner is higher; where several are equal, each is a corner. "reserved" has no
 * effect. */
NIMBRO_API void nmbCornerHarrisAdaptiveu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, uint32_t reserved, float* xy,
                                          uint32_t nCornersMax, uint32_t* nCorners, int32_t threshold);

/* ======== Refinement ======== */

/* Moves corners to their exact position between the pixels, calculated from the gradients in a window of 2 *
 * halfWindowWidth + 1 by 2 * halfWindowHeight + 1 pixels. This is repeated from each new position, up to
 * maxIterations times. It ends earlier when the corner is at most minShift away from its initial position
 * (not from the one before, as is usual). A corner that would leave its first window keeps its initial
 * position; so does one whose window is flat or has only a straight edge. xyOut may be the same memory as
 * xyInitial. */
NIMBRO_API nmbResult nmbCornerRefineSubPixu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                             uint32_t srcStride, uint32_t halfWindowWidth,
                                             uint32_t halfWindowHeight, uint32_t maxIterations,
                                             float minShift, const uint32_t* xyInitial, uint32_t nCorners,
                                             float* xyOut);

/* ======== Stable regions ======== */

/* Maximally stable extremal regions (MSER): connected pixels that are all darker, or all brighter, than those
 * around them, and that hardly grow when the grey level which separates them is changed. "Contour" stands for
 * the list of all pixels of a region. The outermost pixels of an image belong to no region.
 *
 * A handle is made for images of one size, 51 to 8160 pixels wide and at least 6 high, and can be used by one
 * call at a time. The settings:
 * - delta: the number of grey levels over which growth is measured. The variation is this growth divided by
 * the size before it. Regions are found where the variation has a minimum.
 * - maxVariation: the minimum must be lower than this.
 * - minSize, maxSize: regions have more than minSize and fewer than maxSize pixels.
 * - minDiversity: for a region around another one, (size - inner size) / size must be higher than this.
 *
 * A pixel is connected with its four neighbours; in the NN8 functions, which need handles of their own, with
 * all eight.
 *
 * nmbMserInit and nmbMserNN8Init return 1, or 0 when they can't make a handle. Later calls with a handle that
 * an accelerator's library has made in another operation mode return 0. */
typedef struct nmbMserHandle nmbMserHandle;

/* Makes a handle for regions whose pixels are connected with their four neighbours. */
NIMBRO_API uint32_t nmbMserInit(uint32_t width, uint32_t height, uint32_t delta, uint32_t minSize,
                                uint32_t maxSize, float maxVariation, float minDiversity,
                                nmbMserHandle** mserHandle);
/* Makes a handle for regions whose pixels are connected with all eight neighbours, for the NN8 functions. */
NIMBRO_API uint32_t nmbMserNN8Init(uint32_t width, uint32_t height, uint32_t delta, uint32_t minSize,
                                   uint32_t maxSize, float maxVariation, float minDiversity,
                                   nmbMserHandle** mserHandle);
/* Frees a handle of either kind. */
NIMBRO_API void nmbMserRelease(nmbMserHandle* mserHandle);

/* The results of the functions that find stable regions: the contour of a region is the list of all its
 * pixels. pointsArray holds these points, each a column and a row, one contour after the other; it has room
 * for pointsArraySize points. Bright regions come first. The other arrays have room for maxContours contours.
 * For each contour they hold:
 * - numPointsInContour: its number of points.
 * - recArray: its bounding rectangle, as first column, last column, last row, first row.
 * - contourVariation: 10000 times the region's variation at the next grey level after the minimum. It can
 * exceed maxVariation.
 * - contourPolarity: 1 for a dark region, -1 for a bright one.
 * - contourNodeId: the number of the connected component in which the region was found. A component that
 * grows from level to level can give several regions.
 * - contourNodeCounter: the number of components created before the region was found.
 *
 * When there are more than maxContours regions, some are missing. When the points don't fit, numContours is
 * 0. Functions with a result return 0 in both cases, else 1. */

/* Older form of nmbMseru8_v2: without bounding rectangles. */
NIMBRO_API void nmbMseru8(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                          uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours, uint32_t* numContours,
                          uint32_t* numPointsInContour, uint32_t pointsArraySize, uint32_t* pointsArray);
/* Older form of nmbMserExtu8_v2: without bounding rectangles. */
NIMBRO_API void nmbMserExtu8(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                             uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours,
                             uint32_t* numContours, uint32_t* numPointsInContour, uint32_t* pointsArray,
                             uint32_t pointsArraySize, uint32_t* contourVariation, int32_t* contourPolarity,
                             uint32_t* contourNodeId, uint32_t* contourNodeCounter);
/* Finds stable regions: their points and bounding rectangles. */
NIMBRO_API uint32_t nmbMseru8_v2(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                                 uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours,
                                 uint32_t* numContours, uint16_t* recArray, uint32_t* numPointsInContour,
                                 uint32_t pointsArraySize, uint16_t* pointsArray);
/* Finds stable regions: their points, bounding rectangles, variations, polarities and components. */
NIMBRO_API uint32_t nmbMserExtu8_v2(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                                    uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours,
                                    uint32_t* numContours, uint16_t* recArray, uint32_t* numPointsInContour,
                                    uint32_t pointsArraySize, uint16_t* pointsArray,
                                    uint32_t* contourVariation, int8_t* contourPolarity,
                                    uint32_t* contourNodeId, uint32_t* contourNodeCounter);
/* Finds regions as nmbMseru8_v2 does, with a handle of nmbMserNN8Init. */
NIMBRO_API uint32_t nmbMserNN8u8(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                                 uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours,
                                 uint32_t* numContours, uint16_t* recArray, uint32_t* numPointsInContour,
                                 uint32_t pointsArraySize, uint16_t* pointsArray);
/* Finds regions as nmbMserExtu8_v2 does, with a handle of nmbMserNN8Init. */
NIMBRO_API uint32_t nmbMserExtNN8u8(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                                    uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours,
                                    uint32_t* numContours, uint16_t* recArray, uint32_t* numPointsInContour,
                                    uint32_t pointsArraySize, uint16_t* pointsArray,
                                    uint32_t* contourVariation, int8_t* contourPolarity,
                                    uint32_t* contourNodeId, uint32_t* contourNodeCounter);

/* Finds the same regions as nmbMserExtu8_v2, but a region within another shares its points: the points of
 * contour i begin at pathArray[staPointsInPath[i]]. pathArraySize must be 4 * srcWidth * srcHeight. */
NIMBRO_API uint32_t nmbMserExtu8_v3(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                                    uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours,
                                    uint32_t* numContours, uint16_t* recArray, uint32_t* staPointsInPath,
                                    uint32_t* numPointsInContour, uint32_t pathArraySize, uint16_t* pathArray,
                                    uint32_t* contourVariation, int8_t* contourPolarity,
                                    uint32_t* contourNodeId, uint32_t* contourNodeCounter);

/* Finds the same regions as nmbMserExtu8_v2, with separate arrays for bright regions (Minus) and dark ones
 * (Plus). Those of each polarity have room for maxContours contours and pointsArraySize points. */
NIMBRO_API uint32_t nmbMserSplitExtu8(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                                      uint32_t srcHeight, uint32_t srcStride, uint32_t pointsArraySize,
                                      uint16_t* pointsArrayMinus, uint16_t* pointsArrayPlus,
                                      uint32_t maxContours, uint32_t* numContoursMinus,
                                      uint32_t* numPointsInContourMinus, uint16_t* recArrayMinus,
                                      uint32_t* contourVariationMinus, uint32_t* contourNodeIdMinus,
                                      uint32_t* contourNodeCounterMinus, uint32_t* numContoursPlus,
                                      uint32_t* numPointsInContourPlus, uint16_t* recArrayPlus,
                                      uint32_t* contourVariationPlus, uint32_t* contourNodeIdPlus,
                                      uint32_t* contourNodeCounterPlus);

NIMBRO_END

#endif
