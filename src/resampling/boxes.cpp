#include "resampling/functions.h"

using namespace nmb::resampling;

// clang-format off
void nmbScaleDownMNu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                      uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    Choice<nmbScaleDownMNu8C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, srcStride, dstStride));
    choice.dspNeeds(srcWidth * srcHeight > smallImage && multiples(8, src, dst, srcStride, dstStride));
    // NMB_CHECK's condition multiplies dstWidth and dstHeight by 20, in 32 bits. choice.row() makes it refuse
    // sizes for which these products would wrap.
    choice.row(uint64_t(dstWidth) * 20);
    choice.row(uint64_t(dstHeight) * 20);
    if (dstWidth > srcWidth || dstHeight > srcHeight)
        src = nullptr; // makes NMB_CHECK refuse enlargements, which its condition doesn't mention
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && dstWidth && dstHeight && (srcStride==0 ||
              srcStride >=srcWidth) && (dstStride == 0 || dstStride >= dstWidth) &&
              dstWidth * 20 > srcWidth && dstHeight * 20 > srcHeight);
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
}

void nmbScaleDownMNInterleaveu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    Choice<nmbScaleDownMNInterleaveu8C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, srcStride, dstStride));
    choice.dspNeeds(srcWidth * srcHeight > smallImage && multiples(8, src, dst, srcStride, dstStride) &&
                    dstWidth * 20 >= srcWidth && dstHeight * 20 >= srcHeight);
    choice.row(uint64_t(srcWidth) * 2);
    choice.row(uint64_t(dstWidth) * 2);
    if (dstWidth > srcWidth || dstHeight > srcHeight || srcWidth > uint64_t(dstWidth) * 16 ||
        srcHeight > uint64_t(dstHeight) * 16)
        src = nullptr;
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && dstWidth && dstHeight && (srcStride==0 ||
              srcStride >=srcWidth*2) && (dstStride == 0 || dstStride >= dstWidth*2));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
}
// clang-format on
