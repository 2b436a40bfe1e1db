/* Image analysis, motion, contours and segmentation. */
#ifndef NIMBRO_ANALYSIS_H
#define NIMBRO_ANALYSIS_H

#include "nimbro/core.h"

NIMBRO_BEGIN

/* ======== Integral images ======== */

/* Tables of sums, from which four entries give the sum of any rectangle. Most are bordered: (w + 1) x (h + 1)
 * entries, of which (x, y) is the sum of the pixels left of column x and above row y, so that the first row
 * and column are 0 and columns x0 to x1 - 1 of rows y0 to y1 - 1 have the sum
 * I(x1, y1) - I(x0, y1) - I(x1, y0) + I(x0, y0). Sums wrap in 32 bits; a rectangle whose own sum fits is
 * right all the same. */

/* ---- Whole images ---- */

/* Bordered. */
NIMBRO_API void nmbIntegrateImageu8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t* dst);
NIMBRO_API void nmbIntegrateImageu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint32_t* dst, uint32_t dstStride);
/* The sums of the pixels and of their squares, without a border: entry (x, y) of w x h includes column x and
 * row y. */
NIMBRO_API void nmbIntegrateImageu8u64(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint32_t* dstIntgrl, uint64_t* dstIntgrlSqrd,
                                       uint32_t dstIntgrlStride, uint32_t dstIntgrlSqrdStride);
/* Bordered, of a luma plane and of both components of its interleaved chroma, of half the size rounded down.
 * Integral strides of 0 are 32 bytes more than the entries of a plane. */
NIMBRO_API void nmbIntegrateImageYCbCr420PseudoPlanaru8(const uint8_t* srcY, const uint8_t* srcC,
                                                        uint32_t srcWidth, uint32_t srcHeight,
                                                        uint32_t srcYStride, uint32_t srcCStride,
                                                        uint32_t* integralY, uint32_t* integralCb,
                                                        uint32_t* integralCr, uint32_t integralYStride,
                                                        uint32_t integralCbStride, uint32_t integralCrStride);
/* (w + 1) x (h + 1) entries, of which (x, y) is the sum of pixel (x - 1, y - 1) and of the triangle above it
 * that widens by a column on each side from row to row. */
NIMBRO_API void nmbTiltedIntegralu8s32(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, int32_t* dst, uint32_t dstStride);

/* ---- Patches and lines ---- */

/* Bordered, of the pixels of a patch and of their squares. The patch must lie within the image and have
 * pixels: nothing checks it. The first two write packed rows and take images of fewer than 2048 rows. */
NIMBRO_API void nmbIntegratePatchu8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t patchX,
                                    uint32_t patchY, uint32_t patchW, uint32_t patchH, uint32_t* intgrlImgOut,
                                    uint32_t* intgrlSqrdImgOut);
NIMBRO_API void nmbIntegratePatchu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint32_t patchX, uint32_t patchY, uint32_t patchW,
                                       uint32_t patchH, uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut);
NIMBRO_API nmbResult nmbIntegratePatchu8_v3(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, uint32_t patchX, uint32_t patchY,
                                            uint32_t patchW, uint32_t patchH, uint32_t* intgrlImgOut,
                                            uint32_t intgrlStride, uint32_t* intgrlSqrdImgOut,
                                            uint32_t intgrlSqrdStride);
/* The same for patches of 12 x 12 and 18 x 18 pixels, as packed tables of 13 x 13 and 19 x 19 entries. */
NIMBRO_API void nmbIntegratePatch12x12u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t patchX, uint32_t patchY, uint32_t* intgrlImgOut,
                                         uint32_t* intgrlSqrdImgOut);
NIMBRO_API void nmbIntegratePatch12x12u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, uint32_t patchX, uint32_t patchY,
                                            uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut);
NIMBRO_API void nmbIntegratePatch18x18u8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t patchX,
                                         uint32_t patchY, uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut);
NIMBRO_API void nmbIntegratePatch18x18u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, uint32_t patchX, uint32_t patchY,
                                            uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut);

/* The sums of consecutive pixels and of their squares, which wrap; those of 64 pixels always fit. */
NIMBRO_API void nmbIntegrateImageLineu8(const uint8_t* imageIn, uint32_t numPxls, uint32_t* intgrl,
                                        uint32_t* intgrlSqrd);
NIMBRO_API void nmbIntegrateImageLine64u8(const uint8_t* imageIn, uint16_t* intgrl, uint32_t* intgrlSqrd);

/* ---- Foreground ---- */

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

/* ======== Motion ======== */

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

/* ======== Intensities ======== */

/* The mean and the sample variance of a rectangle of at least two pixels in an image with packed rows. */
NIMBRO_API void nmbImageIntensityStats(const uint8_t* src, uint32_t srcWidth, uint32_t recLeft,
                                       uint32_t recTop, uint32_t recWidth, uint32_t recHeight, float* mean,
                                       float* variance);
/* How often each of the 256 intensities occurs in a rectangle of such an image. */
NIMBRO_API void nmbImageIntensityHistogram(const uint8_t* src, uint32_t srcWidth, uint32_t recLeft,
                                           uint32_t recTop, uint32_t recWidth, uint32_t recHeight,
                                           uint32_t* histogram);
/* Gives each intensity the share of pixels that are no brighter, of 255. dst may be src. */
NIMBRO_API void nmbImageHistogramEqualizeu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* The shares of the intensities below binCount in each cell of a grid, row by row. Pixels that are left over
 * on the right and at the bottom belong to no cell; cells without pixels have no shares: NaN. */
NIMBRO_API void nmbImageSpatialHistogramu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint32_t binCount, uint32_t gridCols,
                                           uint32_t gridRows, float* histogram);

/* Subtracts from each pixel the mean of the box of pixels around it and, unless divideByDeviation is 0,
 * divides by their deviation; where all are equal the result is 0, for f32 up to rounding. Boxes end at the
 * image's sides. s8 saturates. */
NIMBRO_API nmbResult nmbNormalizeLocalBoxu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, uint32_t boxWidth, uint32_t boxHeight,
                                            uint32_t divideByDeviation, int8_t* dst, uint32_t dstStride);
NIMBRO_API nmbResult nmbNormalizeLocalBoxf32(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                             uint32_t srcStride, uint32_t boxWidth, uint32_t boxHeight,
                                             uint32_t divideByDeviation, float* dst, uint32_t dstStride);

/* ======== Moments ======== */

/* mPQ is the sum of all pixels, each times x^P times y^Q, muPQ the same around the centre of mass, and
 * invSqrtM00 is 1 / sqrt(|m00|). Below a mass of 1 the centre is taken to be at (0, 0) and the last is 0. */
typedef struct nmbMoments {
    float m00, m10, m01, m20, m11, m02, m30, m21, m12, m03;
    float mu20, mu11, mu02, mu30, mu21, mu12, mu03;
    float invSqrtM00;
} nmbMoments;

/* With isBinary pixels count as parts of 255. */
NIMBRO_API void nmbImageMomentsu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, nmbMoments* moments, int32_t isBinary);
NIMBRO_API void nmbImageMomentss32(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, nmbMoments* moments, int32_t isBinary);
NIMBRO_API void nmbImageMomentsf32(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, nmbMoments* moments, int32_t isBinary);

/* Exchange two numbers, or two with separate exponents; the latter returns the one that is now in expA. */
NIMBRO_API void nmbSwap_int(uint32_t* a, uint32_t* b);
NIMBRO_API uint16_t nmbSwap_fixed(uint32_t* mantA, uint16_t* expA, uint32_t* mantB, uint16_t* expB);

/* ---- Windows that follow mass ---- */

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

/* ---- Sequences ---- */

/* A list that grows in blocks of scratch memory. A storage holds one sequence, or what nmbAllocateMemBlock
 * carves from it. The records belong to the caller, the blocks to the storage until it is released. Failures
 * are logged. */
typedef struct nmbMemBlock {
    struct nmbMemBlock *prev, *next;
} nmbMemBlock;

typedef struct nmbMemStorage {
    nmbMemBlock *firstBlock, *currentBlock;
    uint32_t blockSize;
    uint32_t free_space; /* at the end of the current block */
} nmbMemStorage;

typedef struct nmbSeq {
    int32_t total;
    uint32_t elemSize;
    uint8_t *blockEnd, *writePtr;
    uint32_t elemsPerBlock;
    uint32_t headerSize;
    nmbMemStorage* storage;
} nmbSeq;

typedef struct nmbSeqReader {
    uint8_t *current, *blockEnd;
    nmbMemBlock* block;
    nmbSeq* seq;
} nmbSeqReader;

NIMBRO_API void nmbInitMemStorage(nmbMemStorage* storage);
NIMBRO_API void nmbDeInitMemStorage(nmbMemStorage* storage);
NIMBRO_API void* nmbAllocateMemBlock(nmbMemStorage* storage, int32_t size);
NIMBRO_API void nmbInitSeq(nmbSeq* seq, uint32_t elemSize, nmbMemStorage* storage);
NIMBRO_API void nmbClearSeq(nmbSeq* seq);
NIMBRO_API void nmbSeqPush(nmbSeq* seq, const void* elem);
NIMBRO_API void* nmbGetSeqElem(nmbSeq* seq, int32_t index);
/* Fills an empty sequence. */
NIMBRO_API void nmbSeqPushMulti(nmbSeq* seq, const void* elems, int32_t count);
/* Copies the first elements; they stay in the sequence. */
NIMBRO_API void nmbSeqPopMulti(nmbSeq* seq, void* dst, int32_t count);
/* A reader stands on the first element and goes on by elemSize bytes. It doesn't know where the elements end:
 * count them. */
NIMBRO_API void nmbStartReadSeq(nmbSeq* seq, nmbSeqReader* reader);
NIMBRO_API void nmbNextSeqElem(nmbSeqReader* reader, uint32_t step);

/* ======== Background ======== */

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

NIMBRO_END

#endif
