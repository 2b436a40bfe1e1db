/* What moves: optical flow, background models, windows that follow an object, alignment. */
#ifndef NIMBRO_MOTION_H
#define NIMBRO_MOTION_H

#include "nimbro/core.h"

NIMBRO_BEGIN

/* ======== Optical flow ======== */

/* ---- Points ---- */

/* Follows points from src1 to src2 through the levels of both images' pyramids, of which level 0 is src1 and
 * src2; src1Pyr tells the sizes and strides for both. Points are x before y. The window around a point has an
 * odd width and height of 5 or more. featureXY_out is another array than featureXY.
 *
 * featureStatus: 1 found, -2 nothing there to hold on to, -4 outside the image, or no memory. featureXY_out
 * counts only where it is 1. Smaller windows are declined: every status stays as it was. */
NIMBRO_API void nmbTrackLKOpticalFlowu8_v2(const uint8_t* src1, const uint8_t* src2, int32_t srcWidth,
                                           int32_t srcHeight, int32_t srcStride,
                                           const nmbPyramidLevel_v2* src1Pyr,
                                           const nmbPyramidLevel_v2* src2Pyr, const float* featureXY,
                                           float* featureXY_out, int32_t* featureStatus, int32_t featureLen,
                                           int32_t windowWidth, int32_t windowHeight, int32_t maxIterations,
                                           int32_t nPyramidLevels);
/* The same on packed rows; what is called reserved isn't read. */
NIMBRO_API void nmbTrackLKOpticalFlowu8(const uint8_t* src1, const uint8_t* src2, int32_t srcWidth,
                                        int32_t srcHeight, const nmbPyramidLevel* src1Pyr,
                                        const nmbPyramidLevel* src2Pyr, const nmbPyramidLevel* reservedPyr1,
                                        const nmbPyramidLevel* reservedPyr2, const float* featureXY,
                                        float* featureXY_out, int32_t* featureStatus, int32_t featureLen,
                                        int32_t windowWidth, int32_t windowHeight, int32_t maxIterations,
                                        int32_t nPyramidLevels, float reservedF1, float reservedF2,
                                        float reservedF3, int32_t reservedI);
NIMBRO_API void nmbTrackLKOpticalFlowf32(const uint8_t* src1, const uint8_t* src2, int32_t srcWidth,
                                         int32_t srcHeight, const nmbPyramidLevel* src1Pyr,
                                         const nmbPyramidLevel* src2Pyr, const nmbPyramidLevel* reservedPyr1,
                                         const nmbPyramidLevel* reservedPyr2, const float* featureXY,
                                         float* featureXY_out, int32_t* featureStatus, int32_t featureLen,
                                         int32_t windowWidth, int32_t windowHeight, int32_t maxIterations,
                                         int32_t nPyramidLevels, float reservedF1, float reservedF2,
                                         float reservedF3, int32_t reservedI);

/* ---- Blocks ---- */

/* Looks for blocks of 16 x 16 pixels of src1 in src2: those on a grid of gridStep pixels over a region, each
 * up to searchWidth and searchHeight pixels around its place, first at every searchStep-th place. Found ones
 * are those that have moved and fit much better there than elsewhere. The four arrays have room for every
 * block of the grid. Returns 0, 2 for sizes that can't be searched, -1 for null pointers. */
NIMBRO_API int32_t nmbTrackBMOpticalFlow16x16u8(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth,
                                                uint32_t srcHeight, uint32_t srcStride, uint32_t roiLeft,
                                                uint32_t roiTop, uint32_t roiRight, uint32_t roiBottom,
                                                uint32_t gridStep, uint32_t searchWidth,
                                                uint32_t searchHeight, uint32_t searchStep,
                                                uint32_t reservedI, uint32_t* numVectors, uint32_t* blockX,
                                                uint32_t* blockY, uint32_t* matchX, uint32_t* matchY);

/* ---- History ---- */

/* dst holds when each pixel last moved. Where src isn't 0 it becomes timestamp; elsewhere a time of more than
 * duration before timestamp becomes 0. */
NIMBRO_API void nmbUpdateMotionHistoryu8s32(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, int32_t* dst, uint32_t dstStride,
                                            int32_t timestamp, int32_t duration);

/* ======== Windows that follow mass ======== */

typedef struct nmbRect {
    int32_t x, y, width, height;
} nmbRect;

typedef struct nmbOrientedBox {
    int32_t centerX, centerY;
    int32_t width, height; /* across and along the longer axis */
    int32_t angle;         /* of the longer axis, 0 to 179 degrees */
} nmbOrientedBox;

/* Moves a window to the centre of what lies in it, again and again until a step is shorter than epsilon: with
 * 1 a window of odd size may never rest, with 2 it does. It is cut to the image first. Returns how many steps
 * were longer; 0 for bad arguments too. */
NIMBRO_API uint32_t nmbMeanShiftu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, nmbRect* window, uint32_t maxIterations,
                                   float epsilon);
NIMBRO_API uint32_t nmbMeanShifts32(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t srcStride, nmbRect* window, uint32_t maxIterations,
                                    float epsilon);
NIMBRO_API uint32_t nmbMeanShiftf32(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t srcStride, nmbRect* window, uint32_t maxIterations,
                                    float epsilon);
/* Then fits the window, and an oriented box, to what it has found. Returns -1 when there is nothing; the
 * window is then larger by up to 10 pixels on each side, so that the next search sees more. */
NIMBRO_API int32_t nmbConAdaTracku8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t srcStride, nmbRect* window, uint32_t maxIterations,
                                    float epsilon, nmbOrientedBox* box);
NIMBRO_API int32_t nmbConAdaTracks32(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, nmbRect* window, uint32_t maxIterations,
                                     float epsilon, nmbOrientedBox* box);
NIMBRO_API int32_t nmbConAdaTrackf32(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, nmbRect* window, uint32_t maxIterations,
                                     float epsilon, nmbOrientedBox* box);

/* ======== Background ======== */

/* ---- By the colours that each pixel has had ---- */

/* A model of a video's background: for each pixel a list of the colours that it has had, three bytes each. It
 * learns from frames by updates, tells the foreground of others, and forgets. One thread uses it at a time.
 *
 * Creation returns the lists, which the other functions want back, or null. A frame that is larger than the
 * model is cut to its size. */
typedef struct nmbBGCodeBookModel nmbBGCodeBookModel;
typedef struct nmbBGCodeWord nmbBGCodeWord;

NIMBRO_API nmbBGCodeWord** nmbCreateBGCodeBookModel(uint32_t srcWidth, uint32_t srcHeight,
                                                    nmbBGCodeBookModel** cbmodel);
NIMBRO_API void nmbReleaseBGCodeBookModel(nmbBGCodeBookModel** cbmodel);
/* Three margins each: how far a learnt colour may reach around one that was seen, and how far below and above
 * what it has seen another still belongs to the background. */
NIMBRO_API void nmbConfigBGCodeBookModel(nmbBGCodeBookModel* cbmodel, const uint8_t* learnBounds,
                                         const uint8_t* matchBelow, const uint8_t* matchAbove);
/* Learns the pixels where fgMask isn't 0; without a mask all. */
NIMBRO_API void nmbBGCodeBookUpdateu8(nmbBGCodeBookModel* cbmodel, const uint8_t* src, uint32_t srcWidth,
                                      uint32_t srcHeight, uint32_t srcStride, const uint8_t* fgMask,
                                      uint32_t fgMaskStride, nmbBGCodeWord** cbMap, uint32_t* updateCount);
/* Sets fgMask to 255 where a pixel is foreground, else to 0. */
NIMBRO_API void nmbBGCodeBookDiffu8(const nmbBGCodeBookModel* cbmodel, const uint8_t* src, uint32_t srcWidth,
                                    uint32_t srcHeight, uint32_t srcStride, uint8_t* fgMask,
                                    uint32_t fgMaskStride, nmbBGCodeWord* const* cbMap,
                                    uint32_t* numFgPixels);
/* Forgets, where fgMask isn't 0, the colours that weren't seen for more than staleThreshold updates. After
 * learning, this also makes comparisons faster. */
NIMBRO_API void nmbBGCodeBookClearStaleu8(nmbBGCodeBookModel* cbmodel, int32_t staleThreshold,
                                          const uint8_t* fgMask, uint32_t width, uint32_t height,
                                          uint32_t fgMaskStride, nmbBGCodeWord** cbMap);

/* ---- By integral images ---- */

/* Compares the colour integrals of a frame with those of its background. mask gets 255 for blocks of
 * srcWidth / outputWidth x srcHeight / outputHeight pixels that are found nowhere near their place in the
 * background, and 0 for the others. Sums may differ by threshold for each pixel, chroma by a quarter of it.
 */
NIMBRO_API void nmbFindForegroundIntegrateImageYCbCr420u32(
    const uint32_t* bgIntegralY, const uint32_t* bgIntegralCb, const uint32_t* bgIntegralCr,
    const uint32_t* fgIntegralY, const uint32_t* fgIntegralCb, const uint32_t* fgIntegralCr,
    uint32_t srcWidth, uint32_t srcHeight, uint32_t srcYStride, uint32_t srcCbStride, uint32_t srcCrStride,
    uint8_t* outputMask, uint32_t outputWidth, uint32_t outputHeight, uint32_t outputMaskStride,
    float threshold);

/* ======== Alignment ======== */

/* For a step that aligns a warped image with a target by two shifts and a turn around the centre: the sums of
 * products of the derivatives (3 x 3 numbers, 0 below the diagonal), of the 3 derivatives with the error, and
 * of the error itself, for levels from 0 to 1. warpedBorder has two numbers for each row, the first valid
 * column and the one behind the last; pixels beside them aren't used. The target's gradients have as many
 * elements in a row as the images have bytes. Nothing is written for odd sizes. */
NIMBRO_API void nmbJacobianSE2f32(const uint8_t* warpedImage, const uint16_t* warpedBorder,
                                  const uint8_t* targetImage, const int16_t* targetDX,
                                  const int16_t* targetDY, uint32_t width, uint32_t height, uint32_t stride,
                                  float* sumJTJ, float* sumJTE, float* sumError, uint32_t* numPixels);

NIMBRO_END

#endif
