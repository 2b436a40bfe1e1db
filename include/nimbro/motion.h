/* Motion in video: optical flow, windows that follow an object, background models, alignment of frames.
 *
 * Strides are in bytes, and 0 means packed rows unless a function says otherwise. Functions that return
 * nothing log arguments that they reject. */
#ifndef NIMBRO_MOTION_H
#define NIMBRO_MOTION_H

#include "nimbro/core.h"

NIMBRO_BEGIN

/* ======== Optical flow ======== */

/* ---- Points ---- */

/* Follows points from the frame src1 to the frame src2 by the method of Lucas and Kanade. featureXY has
 * featureLen points, x before y; featureXY_out gets their places in src2 and must be another array.
 *
 * Levels 1 to nPyramidLevels - 1 come from both frames' pyramids, which nmbPyramidCreateu8_v2 makes; level 0
 * is src1 and src2. Sizes and strides of both frames are those in src1Pyr.
 *
 * featureStatus becomes 1 for a point that was found; -2 where the image has too little structure to follow;
 * -4 outside the image, or without memory. A place in featureXY_out is only valid where the status is 1.
 *
 * windowWidth and windowHeight are odd and at least 5. With smaller windows no point is followed, and every
 * status stays as it was.
 *
 * Each level doubles what a window covers. For a whole frame take 4 levels. For a small object take 2, or a
 * background that moves past it takes its points along. The time grows with the window's area and the number
 * of levels, and hardly with maxIterations. */
NIMBRO_API void nmbTrackLKOpticalFlowu8_v2(const uint8_t* src1, const uint8_t* src2, int32_t srcWidth,
                                           int32_t srcHeight, int32_t srcStride,
                                           const nmbPyramidLevel_v2* src1Pyr,
                                           const nmbPyramidLevel_v2* src2Pyr, const float* featureXY,
                                           float* featureXY_out, int32_t* featureStatus, int32_t featureLen,
                                           int32_t windowWidth, int32_t windowHeight, int32_t maxIterations,
                                           int32_t nPyramidLevels);
/* Older form of nmbTrackLKOpticalFlowu8_v2: frames and pyramids have packed rows. Arguments called reserved
 * aren't read. */
NIMBRO_API void nmbTrackLKOpticalFlowu8(const uint8_t* src1, const uint8_t* src2, int32_t srcWidth,
                                        int32_t srcHeight, const nmbPyramidLevel* src1Pyr,
                                        const nmbPyramidLevel* src2Pyr, const nmbPyramidLevel* reservedPyr1,
                                        const nmbPyramidLevel* reservedPyr2, const float* featureXY,
                                        float* featureXY_out, int32_t* featureStatus, int32_t featureLen,
                                        int32_t windowWidth, int32_t windowHeight, int32_t maxIterations,
                                        int32_t nPyramidLevels, float reservedF1, float reservedF2,
                                        float reservedF3, int32_t reservedI);
/* Another name of nmbTrackLKOpticalFlowu8: the frames have 8 bits here, too. */
NIMBRO_API void nmbTrackLKOpticalFlowf32(const uint8_t* src1, const uint8_t* src2, int32_t srcWidth,
                                         int32_t srcHeight, const nmbPyramidLevel* src1Pyr,
                                         const nmbPyramidLevel* src2Pyr, const nmbPyramidLevel* reservedPyr1,
                                         const nmbPyramidLevel* reservedPyr2, const float* featureXY,
                                         float* featureXY_out, int32_t* featureStatus, int32_t featureLen,
                                         int32_t windowWidth, int32_t windowHeight, int32_t maxIterations,
                                         int32_t nPyramidLevels, float reservedF1, float reservedF2,
                                         float reservedF3, int32_t reservedI);

/* ---- Blocks ---- */

/* Finds where blocks of 16 x 16 pixels of src1 have gone in src2. Blocks begin on a grid of gridStep pixels
 * that covers the region roi. Each is compared with every searchStep-th place up to searchWidth columns and
 * searchHeight rows away, then with the neighbours of the best one.
 *
 * numVectors gets the number of blocks that have moved and that fit much better at the new place than
 * elsewhere; blockX and blockY get their old places, matchX and matchY the new ones. Each array needs room
 * for ((roiRight - roiLeft) / gridStep + 3) * ((roiBottom - roiTop) / gridStep + 3) numbers.
 *
 * srcStride is at least srcWidth: 0 doesn't mean packed rows here. Returns 0; 2 for sizes that can't be
 * searched; -1 for null pointers. */
NIMBRO_API int32_t nmbTrackBMOpticalFlow16x16u8(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth,
                                                uint32_t srcHeight, uint32_t srcStride, uint32_t roiLeft,
                                                uint32_t roiTop, uint32_t roiRight, uint32_t roiBottom,
                                                uint32_t gridStep, uint32_t searchWidth,
                                                uint32_t searchHeight, uint32_t searchStep,
                                                uint32_t reservedI, uint32_t* numVectors, uint32_t* blockX,
                                                uint32_t* blockY, uint32_t* matchX, uint32_t* matchY);

/* ---- When each pixel last moved ---- */

/* Updates dst, which has the time at which each pixel last moved. Where src isn't 0 the time becomes
 * timestamp; elsewhere, times more than duration before timestamp become 0. */
NIMBRO_API void nmbUpdateMotionHistoryu8s32(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, int32_t* dst, uint32_t dstStride,
                                            int32_t timestamp, int32_t duration);

/* ======== Windows that follow an object ======== */

/* In this section, src has a weight for each pixel: how likely it belongs to the object. */

typedef struct nmbRect {
    int32_t x, y, width, height;
} nmbRect;

typedef struct nmbOrientedBox {
    int32_t centerX, centerY;
    int32_t width, height; /* height is the length of the longer axis */
    int32_t angle;         /* degrees by which the longer axis is turned clockwise from upright, 0 to 179 */
} nmbOrientedBox;

/* Mean shift clips the window to the image and moves it to the centre of the weights in it, again and again
 * until a move is shorter than epsilon pixels or maxIterations is reached. A window of odd size may move to
 * and fro without end with an epsilon of 1, but comes to rest with 2. The result is the number of moves of
 * epsilon pixels or more, and 0 for bad arguments, too. */

/* Moves a window to the object near it. */
NIMBRO_API uint32_t nmbMeanShiftu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, nmbRect* window, uint32_t maxIterations,
                                   float epsilon);
/* Moves a window to the object near it. */
NIMBRO_API uint32_t nmbMeanShifts32(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t srcStride, nmbRect* window, uint32_t maxIterations,
                                    float epsilon);
/* Moves a window to the object near it. */
NIMBRO_API uint32_t nmbMeanShiftf32(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t srcStride, nmbRect* window, uint32_t maxIterations,
                                    float epsilon);

/* These functions move the window as nmbMeanShiftu8 does, before they fit it to the object. They return the
 * number of moves; -1 when there is nothing in the window, which has then grown by up to 10 pixels on each
 * side, so that the next search sees more; 0 for bad arguments. */

/* Moves a window to the object near it, and fits the window and an oriented box to the object. */
NIMBRO_API int32_t nmbConAdaTracku8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t srcStride, nmbRect* window, uint32_t maxIterations,
                                    float epsilon, nmbOrientedBox* box);
/* Moves a window to the object near it, and fits the window and an oriented box to the object. */
NIMBRO_API int32_t nmbConAdaTracks32(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, nmbRect* window, uint32_t maxIterations,
                                     float epsilon, nmbOrientedBox* box);
/* Moves a window to the object near it, and fits the window and an oriented box to the object. */
NIMBRO_API int32_t nmbConAdaTrackf32(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, nmbRect* window, uint32_t maxIterations,
                                     float epsilon, nmbOrientedBox* box);

/* ======== Background ======== */

/* ---- By the colours that each pixel has had ---- */

/* A model of a video's background, seen by a camera that stands still: for each pixel a list of the colours
 * that it has had, as ranges of three bytes. Frames have three bytes for each pixel, in any colour space.
 * Make a model, update it with frames of the background, then compare other frames with it. One thread uses a
 * model at a time.
 *
 * Of a frame larger than the model, only the upper left part counts. */
typedef struct nmbBGCodeBookModel nmbBGCodeBookModel;
typedef struct nmbBGCodeWord nmbBGCodeWord;

/* Makes an empty model. Returns its lists, which the other functions take as cbMap; null on failure. */
NIMBRO_API nmbBGCodeWord** nmbCreateBGCodeBookModel(uint32_t srcWidth, uint32_t srcHeight,
                                                    nmbBGCodeBookModel** cbmodel);
/* Frees a model with its lists, and sets the pointer to null. */
NIMBRO_API void nmbReleaseBGCodeBookModel(nmbBGCodeBookModel** cbmodel);
/* Sets the model's tolerances, three of each kind: one for each byte of a colour. A pixel is background when
 * each byte lies at most matchBelow below and matchAbove above a range that was seen. While the model learns,
 * a colour within about learnBounds of a range widens this range; one farther away begins a new range.
 *
 * A new model has 10, 10, 10 for learnBounds, 3, 1, 1 for matchBelow and 10, 1, 1 for matchAbove. The latter
 * two are too narrow for a real camera's noise: begin with 20, 10, 10 for both. */
NIMBRO_API void nmbConfigBGCodeBookModel(nmbBGCodeBookModel* cbmodel, const uint8_t* learnBounds,
                                         const uint8_t* matchBelow, const uint8_t* matchAbove);
/* Learns the colours of a frame: those of the pixels where fgMask isn't 0, or of all when fgMask is null.
 * updateCount, if it isn't null, gets the number of updates so far.
 *
 * People who pass while the model learns count as background afterwards: learn only the pixels that are
 * empty, as examples/jobs/watchScene.h does. To go on learning, give the inverse of what nmbBGCodeBookDiffu8
 * wrote (nmbBitwiseNotu8) as fgMask. */
NIMBRO_API void nmbBGCodeBookUpdateu8(nmbBGCodeBookModel* cbmodel, const uint8_t* src, uint32_t srcWidth,
                                      uint32_t srcHeight, uint32_t srcStride, const uint8_t* fgMask,
                                      uint32_t fgMaskStride, nmbBGCodeWord** cbMap, uint32_t* updateCount);
/* Compares a frame with the model. fgMask becomes 255 where a pixel is foreground, else 0; numFgPixels, if it
 * isn't null, gets their number. */
NIMBRO_API void nmbBGCodeBookDiffu8(const nmbBGCodeBookModel* cbmodel, const uint8_t* src, uint32_t srcWidth,
                                    uint32_t srcHeight, uint32_t srcStride, uint8_t* fgMask,
                                    uint32_t fgMaskStride, nmbBGCodeWord* const* cbMap,
                                    uint32_t* numFgPixels);
/* Forgets colours that weren't seen for more than staleThreshold updates in a row, for the pixels where
 * fgMask isn't 0. fgMask must not be null: fill it with 1 to clean the whole model. Call this function after
 * learning: shorter lists also make comparisons faster. A threshold that is too low leaves pixels without any
 * colour, which then always count as foreground. */
NIMBRO_API void nmbBGCodeBookClearStaleu8(nmbBGCodeBookModel* cbmodel, int32_t staleThreshold,
                                          const uint8_t* fgMask, uint32_t width, uint32_t height,
                                          uint32_t fgMaskStride, nmbBGCodeWord** cbMap);

/* ---- By integral images ---- */

/* Compares a frame with its background by integral images of their three colour planes, as
 * nmbIntegrateImageYCbCr420PseudoPlanaru8 makes them. srcYStride, srcCbStride and srcCrStride are the strides
 * of these integral images: give the same numbers as there, 0 included.
 *
 * outputMask has a pixel for each block of srcWidth / outputWidth x srcHeight / outputHeight pixels: 255
 * where the frame's block isn't found in the background, neither at its place nor up to 16 columns and 4 rows
 * away, else 0. Blocks match when their average levels differ by less than threshold in each plane. The two
 * outermost blocks on each side are always 0. */
NIMBRO_API void nmbFindForegroundIntegrateImageYCbCr420u32(
    const uint32_t* bgIntegralY, const uint32_t* bgIntegralCb, const uint32_t* bgIntegralCr,
    const uint32_t* fgIntegralY, const uint32_t* fgIntegralCb, const uint32_t* fgIntegralCr,
    uint32_t srcWidth, uint32_t srcHeight, uint32_t srcYStride, uint32_t srcCbStride, uint32_t srcCrStride,
    uint8_t* outputMask, uint32_t outputWidth, uint32_t outputHeight, uint32_t outputMaskStride,
    float threshold);

/* ======== Alignment ======== */

/* Calculates the sums for a Gauss-Newton step that aligns warpedImage with targetImage by two shifts and a
 * rotation around the image's centre.
 *
 * For a pixel at (u, v) from the centre, e is warped - target, and the Jacobian is J = (gx, gy, u gy - v gx)
 * with gx = warped(x + 1, y) - warped(x - 1, y) + targetDX(x, y) and gy = warped(x, y + 1) - warped(x, y - 1)
 * + targetDY(x, y). So if targetDX and targetDY are differences of two neighbours as well, gx and gy are four
 * times the gradient. sumJTJ gets the sum of J^T J (3 x 3 numbers, 0 below the diagonal), sumJTE that of J^T
 * e (3 numbers), sumError that of |e|, and numPixels the number of pixels used. The sums are scaled as if
 * grey levels went from 0 to 1 instead of 255.
 *
 * warpedBorder has two numbers for each row of warpedImage: its first valid column and the one after its
 * last. Only pixels whose four neighbours are valid are used. targetDX and targetDY have rows of stride
 * elements, not bytes. Nothing is written when width or height is odd. */
NIMBRO_API void nmbJacobianSE2f32(const uint8_t* warpedImage, const uint16_t* warpedBorder,
                                  const uint8_t* targetImage, const int16_t* targetDX,
                                  const int16_t* targetDY, uint32_t width, uint32_t height, uint32_t stride,
                                  float* sumJTJ, float* sumJTE, float* sumError, uint32_t* numPixels);

NIMBRO_END

#endif
