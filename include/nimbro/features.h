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
 * found before it is left out. */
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

NIMBRO_END

#endif
