#include "colour/functions.h"

using namespace nmb::colour;

void nmbColorRGB888ToGrayu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            uint8_t* dst, uint32_t dstStride)
{
    Choice<nmbColorRGB888ToGrayu8C> choice;
    choice.gpuNeeds(multiples(4, srcWidth));
    choice.dspNeeds(srcStride * srcHeight > smallImage &&
                    multiples(4, src, dst, srcWidth, srcStride, dstStride));
    choice.row(uint64_t(srcWidth) * 3);
    NMB_CHECK(choice, src && srcWidth && srcHeight && (srcStride ==0 || srcStride >= srcWidth*3) && dst &&
                      (dstStride ==0 || dstStride >= srcWidth));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbColorRGB888toYCrCbu8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)
{
    Choice<nmbColorRGB888toYCrCbu8C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, width));
    choice.dspNeeds(width * height > smallImage && multiples(8, src, dst, width));
    choice.row(uint64_t(width) * 3);
    NMB_CHECK(choice, src && dst && width && height);
    choice.call(src, width, height, width * 3, dst, width * 3);
}

void nmbColorRGB888toYCrCbu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth * 3);
    defaultStride(dstStride, srcWidth * 3);
    Choice<nmbColorRGB888toYCrCbu8C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, srcWidth) && srcStride >= srcWidth * 3 &&
                    dstStride >= srcWidth * 3);
    choice.dspNeeds(srcStride * srcHeight > smallImage &&
                    multiples(8, src, dst, srcWidth, srcStride, dstStride));
    choice.row(uint64_t(srcWidth) * 3);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >= srcWidth * 3) &&
                          (dstStride >= srcWidth * 3));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

nmbResult nmbColorRGB888ToHSV888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    Choice<nmbColorRGB888ToHSV888u8C> choice;
    if (!choice.accepts(srcHeight && isImage<3>(src, srcWidth, srcStride) &&
                        isImage<3>(dst, srcWidth, dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}
