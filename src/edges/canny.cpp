#include "edges/functions.h"

using namespace nmb::edges;

namespace {

bool areFractions(int32_t low, int32_t high)
{
    return low >= 0 && low <= high && high <= 255;
}

} // namespace

// ---- Edges from differences of neighbours in the smoothed image

void nmbFilterCanny3x3u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst, int32_t low,
                         int32_t high)
{
    if (!areFractions(low, high))
        return logRefused();
    Choice<nmbFilterCanny3x3u8C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, width));
    choice.dspNeeds(height >= 5 && width * height > smallImage && multiples(8, width, src, dst));
    NMB_CHECK(choice, src && width && height && dst && (low <= high) && width > 2 && height > 2);
    choice.call(src, width, height, width, dst, width, low, high);
}

void nmbFilterCanny3x3u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            uint8_t* dst, uint32_t dstStride, int32_t low, int32_t high)
{
    if (!areFractions(low, high))
        return logRefused();
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbFilterCanny3x3u8C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, srcStride) && srcStride >= srcWidth);
    choice.dspNeeds(srcHeight >= 5 && srcStride * srcHeight > smallImage &&
                    multiples(8, srcStride, dstStride, src, dst));
    NMB_CHECK(choice, src && srcWidth && srcHeight && (srcStride >= srcWidth) && dst &&
              (dstStride >= srcWidth) && (low <= high) && srcWidth > 2 && srcHeight > 2);
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride, low, high);
}

void nmbFilterCanny3x3u8_v3(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            uint8_t* dst, uint32_t dstStride, int16_t* gx, int16_t* gy, uint32_t gradStride,
                            int32_t low, int32_t high)
{
    if (!areFractions(low, high))
        return logRefused();
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    defaultStride(gradStride, 2 * srcWidth);
    Choice<nmbFilterCanny3x3u8_v3C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, srcStride) && srcStride >= srcWidth);
    choice.dspNeeds(srcHeight >= 5 && srcStride * srcHeight > smallImage &&
                    multiples(8, srcStride, dstStride, src, gx, gy));
    choice.row(uint64_t(srcWidth) * 2);
    NMB_CHECK(choice, src && srcWidth && srcHeight && (srcStride >= srcWidth) && dst &&
              (dstStride >= srcWidth) && (gradStride >= 2*srcWidth) && low <= high && srcWidth > 2 &&
              srcHeight > 2);
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride, gx, gy, gradStride, low, high);
}

// ---- Edges from Sobel derivatives

nmbResult nmbFilterCannyu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           int32_t kernelSize, int32_t low, int32_t high, uint32_t normType, uint8_t* dst,
                           uint32_t dstStride, int16_t* gx, int16_t* gy, uint32_t gradStride)
{
    Choice<nmbFilterCannyu8C> choice;
    if (!choice.accepts(isImage(src, srcWidth, srcStride) && isImage(dst, srcWidth, dstStride) &&
                        isImage(gx, srcWidth, gradStride) && gy && kernelSize && low <= high &&
                        srcWidth >= 3 && srcHeight >= 3 && normType <= 1))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, kernelSize, low, high, normType, dst,
                             dstStride, gx, gy, gradStride);
}
