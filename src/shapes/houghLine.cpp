/*
 * Checks the arguments of the line detector and hands them to an implementation, chosen with
 * regard to image size, address and stride.
 */
#include "shapes/functions.h"

using namespace nmb::shapes;

void nmbHoughLineu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                    float threshold, uint32_t maxLines, uint32_t* pNumLines, nmbLineSegment* pLines)
{
    // Comes first, since the lines below test srcStride.
    defaultStride(srcStride, srcWidth);
    Choice<nmbHoughLineu8C> choice;
    choice.dspNeeds(srcWidth * srcHeight > smallImage);
    choice.gpuNeeds(multiples(16, src) && multiples(8, srcStride));
    NMB_CHECK(choice, src && pNumLines && pLines && srcStride >= srcWidth);
    choice.call(src, srcWidth, srcHeight, srcStride, threshold, maxLines, pNumLines, pLines);
}
