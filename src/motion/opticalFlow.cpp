/*
 * Entry points of the optical flow, for single points in image pyramids and for blocks of 16 x 16
 * pixels. Each one tells a Choice which sizes, strides and alignments the DSP and the GPU need,
 * has the arguments checked and calls the kernel that has been chosen. The point trackers share
 * the conditions in limit, while the block search states its own and answers rejected arguments
 * with -1.
 */
#include "motion/functions.h"

using namespace nmb::motion;

// ---- Points

namespace {

// Sets the conditions that the point trackers have in common. Callers with packed pyramids pass
// true for dspTakesStride, as they have no stride to check. The v2 function passes whether its
// stride is a multiple of 8.
void limit(Variant& choice, uint32_t pixels, bool dspTakesStride, const uint8_t* src1, const uint8_t* src2,
           const float* featureXY, const float* featureXY_out, const int32_t* featureStatus,
           int32_t windowWidth, int32_t windowHeight)
{
    // The DSP is limited to square windows of 7 x 7 or 9 x 9 pixels, and an image of exactly
    // smallImage pixels is still too small for it.
    choice.dspNeeds(pixels > smallImage && dspTakesStride && multiples(8, src1, src2) &&
                    (windowWidth == 9 || windowWidth == 7) && windowHeight == windowWidth);
    // The GPU needs the arrays of points aligned as well, not just the images, but has no
    // condition on the window here.
    choice.gpuNeeds(multiples(16, src1, src2, featureXY, featureXY_out, featureStatus));
}

} // namespace

// clang-format off
#define TRACK_IN_PACKED_PYRAMIDS(function)                                                                   \
    void function(const uint8_t* src1, const uint8_t* src2, int32_t srcWidth, int32_t srcHeight,             \
                  const nmbPyramidLevel* src1Pyr, const nmbPyramidLevel* src2Pyr,                            \
                  const nmbPyramidLevel* reservedPyr1, const nmbPyramidLevel* reservedPyr2,                  \
                  const float* featureXY, float* featureXY_out, int32_t* featureStatus, int32_t featureLen,  \
                  int32_t windowWidth, int32_t windowHeight, int32_t maxIterations, int32_t nPyramidLevels,  \
                  float reservedF1, float reservedF2, float reservedF3, int32_t reservedI)                   \
    {                                                                                                        \
        Choice<function##C> choice;                                                                          \
        limit(choice, uint32_t(srcWidth) * uint32_t(srcHeight), true, src1, src2, featureXY, featureXY_out,  \
              featureStatus, windowWidth, windowHeight);                                                     \
        NMB_CHECK(choice, src1 && src2 && src1Pyr && src2Pyr && featureXY && featureXY_out &&                \
                  featureStatus && (windowWidth & 0x1) && (windowHeight & 0x1));                             \
        choice.call(src1, src2, srcWidth, srcHeight, src1Pyr, src2Pyr, reservedPyr1, reservedPyr2,           \
                    featureXY, featureXY_out, featureStatus, featureLen, windowWidth, windowHeight,          \
                    maxIterations, nPyramidLevels, reservedF1, reservedF2, reservedF3, reservedI);           \
    }
// clang-format on

TRACK_IN_PACKED_PYRAMIDS(nmbTrackLKOpticalFlowu8)
TRACK_IN_PACKED_PYRAMIDS(nmbTrackLKOpticalFlowf32)

void nmbTrackLKOpticalFlowu8_v2(const uint8_t* src1, const uint8_t* src2, int32_t srcWidth, int32_t srcHeight,
                                int32_t srcStride, const nmbPyramidLevel_v2* src1Pyr,
                                const nmbPyramidLevel_v2* src2Pyr, const float* featureXY,
                                float* featureXY_out, int32_t* featureStatus, int32_t featureLen,
                                int32_t windowWidth, int32_t windowHeight, int32_t maxIterations,
                                int32_t nPyramidLevels)
{
    Choice<nmbTrackLKOpticalFlowu8_v2C> choice;
    // The sides are converted before they are multiplied, because an overflow of the signed
    // product would be undefined.
    limit(choice, uint32_t(srcWidth) * uint32_t(srcHeight), multiples(8, srcStride), src1, src2, featureXY,
          featureXY_out, featureStatus, windowWidth, windowHeight);
    // Both sides of the window must be odd, so that it has a pixel at its centre: 9 & 1 is 1, but
    // 8 & 1 is 0.
    NMB_CHECK(choice, src1 && src2 && src1Pyr && src2Pyr && featureXY && featureXY_out && featureStatus &&
              (windowWidth & 0x1) && (windowHeight & 0x1));
    choice.call(src1, src2, srcWidth, srcHeight, srcStride, src1Pyr, src2Pyr, featureXY, featureXY_out,
                featureStatus, featureLen, windowWidth, windowHeight, maxIterations, nPyramidLevels);
}

// ---- Blocks

int32_t nmbTrackBMOpticalFlow16x16u8(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth,
                                     uint32_t srcHeight, uint32_t srcStride, uint32_t roiLeft,
                                     uint32_t roiTop, uint32_t roiRight, uint32_t roiBottom,
                                     uint32_t gridStep, uint32_t searchWidth, uint32_t searchHeight,
                                     uint32_t searchStep, uint32_t reservedI, uint32_t* numVectors,
                                     uint32_t* blockX, uint32_t* blockY, uint32_t* matchX, uint32_t* matchY)
{
    // The length in pixels, along one axis, of all the grid cells that the pixels from <= x < to touch. A
    // cell is gridStep pixels long.
    const auto extent = [=](uint32_t from, uint32_t to) {
        // Rounds "to" up and "from" down to whole cells. With a gridStep of 16, the pixels from 20
        // to 49 touch the cells 1 to 3: 50 / 16 + 1 - 20 / 16 = 3, which gives 48 pixels. A
        // gridStep of 0 gives 0 instead of a division by zero.
        return gridStep ? (to / gridStep + (to % gridStep != 0) - from / gridStep) * gridStep : 0;
    };
    Choice<nmbTrackBMOpticalFlow16x16u8C> choice;
    // One of the two is enough for the DSP: a large image, or a large area of grid cells in the
    // region of interest.
    choice.dspNeeds(srcWidth * srcHeight > smallImage ||
                    extent(roiLeft, roiRight) * extent(roiTop, roiBottom) > smallImage);
    choice.gpuNeeds(multiples(16, src1, src2) && numVectors && blockX && blockY && matchX && matchY);
    // All outputs are required, the count as well as the four arrays of coordinates. On a
    // rejection, nothing is written to them here.
    if (!choice.accepts(src1 && src2 && numVectors && blockX && blockY && matchX && matchY))
        return -1;
    // The kernel's own result goes back to the caller unchanged.
    return choice.call(src1, src2, srcWidth, srcHeight, srcStride, roiLeft, roiTop, roiRight, roiBottom,
                       gridStep, searchWidth, searchHeight, searchStep, reservedI, numVectors, blockX, blockY,
                       matchX, matchY);
}
