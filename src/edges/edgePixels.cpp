/*
 * Checks the arguments of the edge pixel search and passes them on unchanged through a Choice,
 * which has been told what the GPU and DSP versions need.
 */
#include "edges/functions.h"

using namespace nmb::edges;

// clang-format off
void nmbImageDetectEdgePixelsu8(const int16_t* gxgy, const uint32_t* mag, uint32_t gradStride, uint32_t roiX,
                                uint32_t roiY, uint32_t roiWidth, uint32_t roiHeight, uint32_t gridSpacing,
                                float magThreshold, uint32_t maxEdgePixels, uint32_t* nEdgePixels,
                                uint32_t* coordEdgePixels)
{
    Choice<nmbImageDetectEdgePixelsu8C> choice;
    choice.gpuNeeds(multiples(8, gradStride));
    // Four bytes are one int16_t pair or one magnitude, and eight are one coordinate pair.
    choice.dspNeeds(roiWidth * roiHeight > smallImage && multiples(8, gradStride, coordEdgePixels) &&
                    multiples(4, gxgy, mag));
    NMB_CHECK(choice, gxgy && mag && nEdgePixels && coordEdgePixels);
    choice.call(gxgy, mag, gradStride, roiX, roiY, roiWidth, roiHeight, gridSpacing, magThreshold,
                maxEdgePixels, nEdgePixels, coordEdgePixels);
}
// clang-format on
