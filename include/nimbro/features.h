/* Corners and stable regions. */
#ifndef NIMBRO_FEATURES_H
#define NIMBRO_FEATURES_H

#include "nimbro/core.h"

NIMBRO_BEGIN

/* Corners are pairs of a column and a row, listed from top to bottom and in each row from left to right. xy
 * has room for nCornersMax pairs: a full list ends the search, and *numcorners, or *nCorners, says how many
 * there are. A refused call leaves that number as it was.
 *
 * A mask has a bit for each of its pixels, the highest one leftmost, and whole bytes in each row. No corner
 * is found where its bit is set. It has the image's size or is 2, 4 or 8 times larger or smaller in both
 * directions; with any other size nothing is found. */

/* ======== FAST ======== */

/* A pixel is a corner when 9, or 10, neighbours in a row on a circle of radius 3 are all brighter than it by
 * more than the barrier, or all darker. Nothing is found within border pixels, at least 3, of the image's
 * edges. Images that are wider than 2048 pixels are refused, except by the functions with nmsEnabled, which
 * find nothing there. */

NIMBRO_API void nmbCornerFast9u8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                                 uint32_t barrier, uint32_t border, uint32_t* xy, uint32_t nCornersMax,
                                 uint32_t* numcorners);
NIMBRO_API void nmbCornerFast9InMasku8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                                       uint32_t barrier, uint32_t border, uint32_t* xy, uint32_t nCornersMax,
                                       uint32_t* numcorners, const uint8_t* bitMask, uint32_t maskWidth,
                                       uint32_t maskHeight);
NIMBRO_API void nmbCornerFast10u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, uint32_t barrier, uint32_t border, uint32_t* xy,
                                  uint32_t nCornersMax, uint32_t* nCorners);
NIMBRO_API void nmbCornerFast10InMasku8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint32_t barrier, uint32_t border, uint32_t* xy,
                                        uint32_t nCornersMax, uint32_t* nCorners, const uint8_t* mask,
                                        uint32_t maskWidth, uint32_t maskHeight);

/* The same with each corner's score, the largest barrier at which it is still one. With nmsEnabled only those
 * remain whose score is higher than that of every corner beside them; tempBuf then has room for
 * 3 * nCornersMax + height numbers. */
NIMBRO_API void nmbCornerFast9Scoreu8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                                      uint32_t barrier, uint32_t border, uint32_t* xy, uint32_t* scores,
                                      uint32_t nCornersMax, uint32_t* numcorners);
NIMBRO_API void nmbCornerFast9InMaskScoreu8(const uint8_t* src, uint32_t width, uint32_t height,
                                            uint32_t stride, uint32_t barrier, uint32_t border, uint32_t* xy,
                                            uint32_t* scores, uint32_t nCornersMax, uint32_t* numcorners,
                                            const uint8_t* bitMask, uint32_t maskWidth, uint32_t maskHeight);
NIMBRO_API void nmbCornerFast9Scoreu8_v2(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                                         uint32_t barrier, uint32_t border, uint32_t* xy, uint32_t* scores,
                                         uint32_t nCornersMax, uint32_t* numcorners, uint32_t nmsEnabled,
                                         uint32_t* tempBuf);
NIMBRO_API void nmbCornerFast9InMaskScoreu8_v2(const uint8_t* src, uint32_t width, uint32_t height,
                                               uint32_t stride, uint32_t barrier, uint32_t border,
                                               uint32_t* xy, uint32_t* scores, uint32_t nCornersMax,
                                               uint32_t* numcorners, const uint8_t* bitMask,
                                               uint32_t maskWidth, uint32_t maskHeight, uint32_t nmsEnabled,
                                               uint32_t* tempBuf);
NIMBRO_API void nmbCornerFast10Scoreu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint32_t barrier, uint32_t border, uint32_t* xy,
                                       uint32_t* scores, uint32_t nCornersMax, uint32_t* nCorners,
                                       uint32_t nmsEnabled, uint32_t* tempBuf);
NIMBRO_API void nmbCornerFast10InMaskScoreu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                             uint32_t srcStride, uint32_t barrier, uint32_t border,
                                             uint32_t* xy, uint32_t* scores, uint32_t nCornersMax,
                                             uint32_t* nCorners, const uint8_t* mask, uint32_t maskWidth,
                                             uint32_t maskHeight, uint32_t nmsEnabled, uint32_t* tempBuf);

/* ======== Harris ======== */

/* Corners are where an image changes in two directions: the products of its gradients are smoothed over 5 x 5
 * pixels, and a pixel that scores above the threshold and above all others of its 5 x 5 is a corner. Nothing
 * is found within border pixels, at least 5, of the image's edges. */

/* Scores are the determinant of the smoothed products less a sixteenth of the square of their trace. */
NIMBRO_API void nmbCornerHarrisu8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                                  uint32_t border, uint32_t* xy, uint32_t nCornersMax, uint32_t* numcorners,
                                  int32_t threshold);
NIMBRO_API void nmbCornerHarrisInMasku8(const uint8_t* srcImg, uint32_t width, uint32_t height,
                                        uint32_t stride, uint32_t border, uint32_t* xy, uint32_t nCornersMax,
                                        uint32_t* numcorners, int32_t threshold, const uint8_t* bitMask,
                                        uint32_t maskWidth, uint32_t maskHeight);
/* The highest such score of the 5 x 5 pixels around a position, and where it is. Returns 0, and writes
 * nothing, when the position is nearer than 5 pixels to the image's edges or all scores are negative, else 1.
 */
NIMBRO_API uint32_t nmbLocalHarrisMaxu8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                                        uint32_t posX, uint32_t posY, uint32_t* maxX, uint32_t* maxY,
                                        uint32_t* maxScore);
/* Scores are the smaller eigenvalue of the smoothed products. A corner that is nearer than minDistance to one
 * found before it is left out. As a full list leaves the lower part of the image without corners, raise the
 * threshold, from 20 to some 1000, until they fit. */
NIMBRO_API nmbResult nmbGoodFeatureToTracku8(const uint8_t* src, uint32_t width, uint32_t height,
                                             uint32_t stride, float minDistance, uint32_t border,
                                             float threshold, uint32_t* xy, uint32_t nCornersMax,
                                             uint32_t* numcorners);
/* Corners between the pixels, listed from column to column, with scores in proportion to the contrast around
 * them: low thresholds such as 100 find corners in the shade too. A corner scores as high as any pixel of its
 * 5 x 5, so that even scores give several corners. "reserved" has no meaning. */
NIMBRO_API void nmbCornerHarrisAdaptiveu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, uint32_t reserved, float* xy,
                                          uint32_t nCornersMax, uint32_t* nCorners, int32_t threshold);

/* ======== Refinement ======== */

/* Moves corners to where they are between the pixels, as seen in a window of 2 * halfWindow + 1 pixels around
 * them, again and again until they lie within minShift of their first position. A corner that leaves its
 * window stays where it was, and so does one without structure in two directions. xyOut may be xyInitial. */
NIMBRO_API nmbResult nmbCornerRefineSubPixu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                             uint32_t srcStride, uint32_t halfWindowWidth,
                                             uint32_t halfWindowHeight, uint32_t maxIterations,
                                             float minShift, const uint32_t* xyInitial, uint32_t nCorners,
                                             float* xyOut);

/* ======== Stable regions ======== */

/* Regions that hardly grow while the grey level rises around them (MSER): dark ones and bright ones. A region
 * is all its pixels, its contour a list of them.
 *
 * A handle serves images of one size, 51 to 8160 pixels wide and higher than 5, in one call at a time.
 * Regions have more than minSize and fewer than maxSize pixels. Their variation is how much they grow, in
 * proportion, over delta grey levels: it has its least value there, and below maxVariation. A region must be
 * larger by more than minDiversity, in proportion, than the one within it. The NN8 functions, with handles of
 * their own, take all eight neighbours of a pixel for connected, the others four.
 *
 * The outermost pixels of an image belong to no region. Both functions return 0 when they can't make a
 * handle. It may only be used in operation modes that know it: a call with any other handle returns 0. */
typedef struct nmbMserHandle nmbMserHandle;
NIMBRO_API uint32_t nmbMserInit(uint32_t width, uint32_t height, uint32_t delta, uint32_t minSize,
                                uint32_t maxSize, float maxVariation, float minDiversity,
                                nmbMserHandle** mserHandle);
NIMBRO_API uint32_t nmbMserNN8Init(uint32_t width, uint32_t height, uint32_t delta, uint32_t minSize,
                                   uint32_t maxSize, float maxVariation, float minDiversity,
                                   nmbMserHandle** mserHandle);
NIMBRO_API void nmbMserRelease(nmbMserHandle* mserHandle);

/* Each contour has numPointsInContour points in pointsArray, a column and a row, one contour behind the
 * other. pointsArray has room for pointsArraySize points, what has an entry for each contour for maxContours.
 * Bright regions come first. Too many points leave no contours, and when there are too many contours some are
 * left out; functions with a result then return 0, else 1.
 *
 * recArray: the first and last column, the last and the first row of each contour.
 * contourVariation: 10000 times the variation.  contourPolarity: 1 for dark regions, -1 for bright ones.
 * contourNodeId, contourNodeCounter: the component of the flood that the region is of, and how many there
 * were when it was found. */
NIMBRO_API void nmbMseru8(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                          uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours, uint32_t* numContours,
                          uint32_t* numPointsInContour, uint32_t pointsArraySize, uint32_t* pointsArray);
NIMBRO_API void nmbMserExtu8(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                             uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours,
                             uint32_t* numContours, uint32_t* numPointsInContour, uint32_t* pointsArray,
                             uint32_t pointsArraySize, uint32_t* contourVariation, int32_t* contourPolarity,
                             uint32_t* contourNodeId, uint32_t* contourNodeCounter);
NIMBRO_API uint32_t nmbMseru8_v2(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                                 uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours,
                                 uint32_t* numContours, uint16_t* recArray, uint32_t* numPointsInContour,
                                 uint32_t pointsArraySize, uint16_t* pointsArray);
NIMBRO_API uint32_t nmbMserExtu8_v2(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                                    uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours,
                                    uint32_t* numContours, uint16_t* recArray, uint32_t* numPointsInContour,
                                    uint32_t pointsArraySize, uint16_t* pointsArray,
                                    uint32_t* contourVariation, int8_t* contourPolarity,
                                    uint32_t* contourNodeId, uint32_t* contourNodeCounter);
NIMBRO_API uint32_t nmbMserNN8u8(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                                 uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours,
                                 uint32_t* numContours, uint16_t* recArray, uint32_t* numPointsInContour,
                                 uint32_t pointsArraySize, uint16_t* pointsArray);
NIMBRO_API uint32_t nmbMserExtNN8u8(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                                    uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours,
                                    uint32_t* numContours, uint16_t* recArray, uint32_t* numPointsInContour,
                                    uint32_t pointsArraySize, uint16_t* pointsArray,
                                    uint32_t* contourVariation, int8_t* contourPolarity,
                                    uint32_t* contourNodeId, uint32_t* contourNodeCounter);

/* Here regions within others share their points: contour i has its own from pathArray[staPointsInPath[i]] on.
 * pathArraySize must be 4 * srcWidth * srcHeight. */
NIMBRO_API uint32_t nmbMserExtu8_v3(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                                    uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours,
                                    uint32_t* numContours, uint16_t* recArray, uint32_t* staPointsInPath,
                                    uint32_t* numPointsInContour, uint32_t pathArraySize, uint16_t* pathArray,
                                    uint32_t* contourVariation, int8_t* contourPolarity,
                                    uint32_t* contourNodeId, uint32_t* contourNodeCounter);

/* Bright regions (Minus) and dark ones (Plus) apart. Each set has room for maxContours contours and
 * pointsArraySize points. */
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
