#include "shapes/functions.h"

using namespace nmb::shapes;

void nmbHoughCircleu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                      nmbCircle* circles, uint32_t* numCircle, uint32_t maxCircle, uint32_t minDist,
                      uint32_t cannyThreshold, uint32_t accThreshold, uint32_t minRadius, uint32_t maxRadius,
                      void* data)
{
    defaultStride(srcStride, srcWidth);
    Choice<nmbHoughCircleu8C> choice;
    choice.gpuNeeds(multiples(16, src, data) && multiples(8, srcWidth, srcStride) && srcStride >= srcWidth);
    choice.dspNeeds(srcWidth * srcHeight >= smallImage && multiples(8, src, srcStride) &&
                    multiples(4, srcWidth));
    NMB_CHECK(choice, src && circles && numCircle && data && srcStride >= srcWidth);
    choice.call(src, srcWidth, srcHeight, srcStride, circles, numCircle, maxCircle, minDist, cannyThreshold,
                accThreshold, minRadius, maxRadius, data);
}
