/*
 * Fills in the strides, checks the arguments and calls nmbAbsDiffu8C through a Choice. The strides
 * have to come first, because both the DSP's conditions and the check read them.
 */
#include "frame/dispatch.h"

using namespace nmb;

void nmbAbsDiffu8(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth, uint32_t srcHeight,
                  uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice choice(5);
    choice.dspNeeds(srcWidth * srcHeight > smallImage && multiples(8, src1, src2, dst, srcStride, dstStride) &&
                    srcWidth >= 32);
    NMB_CHECK(choice, src1 && src2 && dst && srcWidth && srcHeight && (srcStride >= srcWidth) && dstStride);
    choice.call(nmbAbsDiffu8C, src1, src2, srcWidth, srcHeight, srcStride, dst, dstStride);
}
