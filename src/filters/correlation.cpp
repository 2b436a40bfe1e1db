#include "filters/functions.h"

using namespace nmb::filters;

void nmbFilterCorr3x3s8(const int8_t* kernel, const uint8_t* src, uint32_t w, uint32_t h, uint8_t* dst)
{
    Choice<nmbFilterCorr3x3s8C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(2, w, h));
    choice.dspNeeds(multiples(4, src, w) && w >= 4 && w * h > smallImage);
    NMB_CHECK(choice, kernel && src && dst && w && h);
    choice.call(kernel, src, w, h, w, dst, w);
}

void nmbFilterCorr3x3s8_v2(const int8_t* kernel, const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                           uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbFilterCorr3x3s8C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, srcStride, dstStride) && srcStride >= srcWidth &&
                    dstStride >= srcWidth);
    choice.dspNeeds(multiples(4, src, srcStride) && multiples(2, srcWidth) && srcWidth >= 4 &&
                    srcWidth * srcHeight > smallImage);
    NMB_CHECK(choice, kernel && src && dst && srcWidth && srcHeight && (srcStride >= srcWidth) &&
                          (dstStride >= srcWidth));
    choice.call(kernel, src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

// Checks the arguments of a correlation with N x N taps, and calls the variant that was chosen. "options" is
// the shift, which nmbFilterCorrNxNu8f32 doesn't have.
template <auto& portable, class Tap, class D, class... Options>
static nmbResult correlate(Choice<portable> choice, const Tap* kernel, uint32_t N, const uint8_t* src,
                           uint32_t width, uint32_t height, uint32_t srcStride, D* dst, uint32_t dstStride,
                           Options... options)
{
    if (!choice.accepts(kernel && N && width > N && height > N && isImage(src, width, srcStride) &&
                        isImage(dst, width, dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(kernel, N, options..., src, width, height, srcStride, dst, dstStride);
}

nmbResult nmbFilterCorrNxNu8(const int8_t* kernel, uint32_t N, int32_t shift, const uint8_t* src,
                             uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
                             uint32_t dstStride)
{
    return correlate(Choice<nmbFilterCorrNxNu8C>(), kernel, N, src, srcWidth, srcHeight, srcStride, dst,
                     dstStride, shift);
}

nmbResult nmbFilterCorrNxNu8s16(const int8_t* kernel, uint32_t N, int32_t shift, const uint8_t* src,
                                uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, int16_t* dst,
                                uint32_t dstStride)
{
    return correlate(Choice<nmbFilterCorrNxNu8s16C>(), kernel, N, src, srcWidth, srcHeight, srcStride, dst,
                     dstStride, shift);
}

nmbResult nmbFilterCorrNxNu8f32(const float* kernel, uint32_t N, const uint8_t* src, uint32_t srcWidth,
                                uint32_t srcHeight, uint32_t srcStride, float* dst, uint32_t dstStride)
{
    return correlate(Choice<nmbFilterCorrNxNu8f32C>(), kernel, N, src, srcWidth, srcHeight, srcStride, dst,
                     dstStride);
}

template <auto& portable, class D>
static nmbResult convolve(Choice<portable> choice, const int16_t* kernel, uint32_t kernelWidth,
                          uint32_t kernelHeight, int32_t shift, const uint8_t* src, uint32_t width,
                          uint32_t height, uint32_t srcStride, D* dst, uint32_t dstStride,
                          nmbBorderType borderType, uint8_t borderValue)
{
    if (!choice.accepts(kernel && kernelWidth && kernelHeight && height && isImage(src, width, srcStride) &&
                        isImage(dst, width, dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(kernel, kernelWidth, kernelHeight, shift, src, width, height, srcStride, dst,
                             dstStride, borderType, borderValue);
}

nmbResult nmbFilterConvolveMxNu8(const int16_t* kernel, uint32_t kernelWidth, uint32_t kernelHeight,
                                 int32_t shift, const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                 nmbBorderType borderType, uint8_t borderValue)
{
    return convolve(Choice<nmbFilterConvolveMxNu8C>(), kernel, kernelWidth, kernelHeight, shift, src,
                    srcWidth, srcHeight, srcStride, dst, dstStride, borderType, borderValue);
}

nmbResult nmbFilterConvolveMxNu8s16(const int16_t* kernel, uint32_t kernelWidth, uint32_t kernelHeight,
                                    int32_t shift, const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t srcStride, int16_t* dst, uint32_t dstStride,
                                    nmbBorderType borderType, uint8_t borderValue)
{
    return convolve(Choice<nmbFilterConvolveMxNu8s16C>(), kernel, kernelWidth, kernelHeight, shift, src,
                    srcWidth, srcHeight, srcStride, dst, dstStride, borderType, borderValue);
}

void nmbConvValids16(const int16_t* src1, uint32_t src1Width, uint32_t src1Height, uint32_t src1Stride,
                     const int16_t* src2, uint32_t src2Width, uint32_t src2Height, uint32_t src2Stride,
                     int32_t* dst, uint32_t dstStride)
{
    defaultStride(src1Stride, src1Width * sizeof(int16_t));
    defaultStride(src2Stride, src2Width * sizeof(int16_t));
    defaultStride(dstStride, (src1Width - src2Width + 1) * sizeof(int32_t));
    Choice<nmbConvValids16C> choice;
    choice.dspNeeds(2 * src1Width * src1Height > smallImage || 2 * src2Width * src2Height > smallImage);
    choice.row(uint64_t(src1Width) * sizeof(int16_t));
    choice.row((uint64_t(src1Width) - src2Width + 1) * sizeof(int32_t));
    NMB_CHECK(choice, src1 && src1Width && src1Height && (src1Stride >= src1Width * sizeof (int16_t)) &&
                          src2 && src2Width && src2Height && (src2Stride >= src2Width * sizeof (int16_t)) &&
                          (src1Width >= src2Width) && (src1Height >= src2Height) && dst &&
                          (dstStride >= (src1Width -src2Width+1)*sizeof (int32_t)));
    choice.call(src1, src1Width, src1Height, src1Stride, src2, src2Width, src2Height, src2Stride, dst,
                dstStride);
}
