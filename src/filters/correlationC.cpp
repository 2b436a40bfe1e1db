#include "filters/correlation.h"

#include <algorithm>

using namespace nmb::filters;

namespace {

// Returns the function sums() that correlation.h describes. finish(sum) turns a sum of products into a
// result.
template <class Sum, class Taps, class Finish>
auto sumsOf(size_t height, size_t width, Taps taps, Finish finish)
{
    return [=](size_t n, auto* to, auto rows) { weigh<Sum>(n, to, rows, height, width, taps, finish); };
}

template <class D>
nmbResult correlateScaled(const int8_t* kernel, uint32_t length, int32_t shift, const uint8_t* src,
                          uint32_t width, uint32_t height, uint32_t srcStride, D* dst, uint32_t dstStride)
{
    return correlateInside(sumsOf<uint32_t>(length, length, packedTaps(kernel, length), scaledTo<D>(shift)),
                           length, src, width, height, srcStride, dst, dstStride);
}

template <class D>
nmbResult convolveScaled(const int16_t* kernel, uint32_t kernelWidth, uint32_t kernelHeight, int32_t shift,
                         const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride, D* dst,
                         uint32_t dstStride, nmbBorderType borderType, uint8_t borderValue)
{
    const auto taps = turnedTaps(kernel, kernelWidth, kernelHeight, kernelWidth);
    return convolvePadded(sumsOf<uint32_t>(kernelHeight, kernelWidth, taps, scaledTo<D>(shift)), kernelWidth,
                          kernelHeight, src, width, height, srcStride, dst, dstStride, borderType,
                          borderValue);
}

} // namespace

void nmbFilterCorr3x3s8C(const int8_t* kernel, const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                         uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    const auto finish = [](uint32_t sum) { return std::clamp(int32_t(sum) >> 4, 0, 255); };
    correlateInside(sumsOf<uint32_t>(3, 3, packedTaps(kernel, 3), finish), 3, src, srcWidth, srcHeight,
                    srcStride, dst, dstStride);
}

nmbResult nmbFilterCorrNxNu8f32C(const float* kernel, uint32_t N, const uint8_t* src, uint32_t srcWidth,
                                 uint32_t srcHeight, uint32_t srcStride, float* dst, uint32_t dstStride)
{
    return correlateInside(sumsOf<float>(N, N, packedTaps(kernel, N), [](float sum) { return sum; }), N, src,
                           srcWidth, srcHeight, srcStride, dst, dstStride);
}

NMB_SCALED_CORRELATIONS(C)

void nmbConvValids16C(const int16_t* src1, uint32_t src1Width, uint32_t src1Height, uint32_t src1Stride,
                      const int16_t* src2, uint32_t src2Width, uint32_t src2Height, uint32_t src2Stride,
                      int32_t* dst, uint32_t dstStride)
{
    convolveValid(
        {src1, src1Width, src1Height, src1Stride, src2, src2Width, src2Height, src2Stride, dst, dstStride},
        [=](size_t n, int32_t* to, auto rows, auto taps) {
            weigh<uint32_t>(n, to, rows, src2Height, src2Width, taps, [](uint32_t sum) { return sum; });
        });
}
