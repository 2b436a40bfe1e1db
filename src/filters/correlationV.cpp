#include "filters/correlation.h"

#include "filters/weighV.h"

#include <cstdlib>

using namespace nmb::filters;

namespace {

// Floats are added in the order of the taps, as everywhere, and not fused with the products.
struct FloatSums {
    static constexpr size_t size = 8, groups = 2;
    float32x4_t low = {}, high = {};

    void add(uint8x8_t pixels, float tap)
    {
        const uint16x8_t wide = vmovl_u8(pixels);
        low = vaddq_f32(low, vmulq_n_f32(vcvtq_f32_u32(vmovl_u16(vget_low_u16(wide))), tap));
        high = vaddq_f32(high, vmulq_n_f32(vcvtq_f32_u32(vmovl_u16(vget_high_u16(wide))), tap));
    }
};

// The sums of a whole kernel, for the walks. Products of bytes with small taps don't leave 16 bits.
template <class Tap, class Taps, class Finish>
auto sumsOf(const Tap* kernel, size_t height, size_t width, Taps taps, Finish finish)
{
    size_t size = 0;
    for (size_t i = 0; i < height * width && size <= INT16_MAX / 255; ++i)
        size += size_t(std::abs(kernel[i]));
    return [=, areSmall = size <= INT16_MAX / 255](size_t n, auto* to, auto rows) {
        if (areSmall)
            weighV<ShortSums>(n, to, rows, height, width, taps, finish);
        else
            weighV<LongSums>(n, to, rows, height, width, taps, finish);
    };
}

// Sixteenths of sums, rounded down and saturated.
struct Sixteenth {
    uint8x16_t operator()(const ShortSums& sums) const
    {
        return vcombine_u8(vqshrun_n_s16(sums.low, 4), vqshrun_n_s16(sums.high, 4));
    }
    uint8x8_t operator()(const LongSums& sums) const
    {
        return vqmovun_s16(vcombine_s16(vqshrn_n_s32(sums.low, 4), vqshrn_n_s32(sums.high, 4)));
    }
};

} // namespace

void nmbFilterCorr3x3s8V(const int8_t* kernel, const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                         uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    correlateInside(sumsOf(kernel, 3, 3, packedTaps(kernel, 3), Sixteenth()), 3, src, srcWidth, srcHeight,
                    srcStride, dst, dstStride);
}

nmbResult nmbFilterCorrNxNu8V(const int8_t* kernel, uint32_t N, int32_t shift, const uint8_t* src,
                              uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
                              uint32_t dstStride)
{
    return correlateInside(sumsOf(kernel, N, N, packedTaps(kernel, N), ScaledTo<uint8_t>(shift)), N, src,
                           srcWidth, srcHeight, srcStride, dst, dstStride);
}

nmbResult nmbFilterCorrNxNu8s16V(const int8_t* kernel, uint32_t N, int32_t shift, const uint8_t* src,
                                 uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, int16_t* dst,
                                 uint32_t dstStride)
{
    return correlateInside(sumsOf(kernel, N, N, packedTaps(kernel, N), ScaledTo<int16_t>(shift)), N, src,
                           srcWidth, srcHeight, srcStride, dst, dstStride);
}

nmbResult nmbFilterCorrNxNu8f32V(const float* kernel, uint32_t N, const uint8_t* src, uint32_t srcWidth,
                                 uint32_t srcHeight, uint32_t srcStride, float* dst, uint32_t dstStride)
{
    const auto sums = [=](size_t n, float* to, auto rows) {
        weighV<FloatSums>(n, to, rows, N, N, packedTaps(kernel, N), [](const FloatSums& sums) {
            return float32x4x2_t{{sums.low, sums.high}};
        });
    };
    return correlateInside(sums, N, src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

nmbResult nmbFilterConvolveMxNu8V(const int16_t* kernel, uint32_t kernelWidth, uint32_t kernelHeight,
                                  int32_t shift, const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                  nmbBorderType borderType, uint8_t borderValue)
{
    const auto taps = turnedTaps(kernel, kernelWidth, kernelHeight, kernelWidth);
    return convolvePadded(sumsOf(kernel, kernelHeight, kernelWidth, taps, ScaledTo<uint8_t>(shift)),
                          kernelWidth, kernelHeight, src, srcWidth, srcHeight, srcStride, dst, dstStride,
                          borderType, borderValue);
}

nmbResult nmbFilterConvolveMxNu8s16V(const int16_t* kernel, uint32_t kernelWidth, uint32_t kernelHeight,
                                     int32_t shift, const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, int16_t* dst, uint32_t dstStride,
                                     nmbBorderType borderType, uint8_t borderValue)
{
    const auto taps = turnedTaps(kernel, kernelWidth, kernelHeight, kernelWidth);
    return convolvePadded(sumsOf(kernel, kernelHeight, kernelWidth, taps, ScaledTo<int16_t>(shift)),
                          kernelWidth, kernelHeight, src, srcWidth, srcHeight, srcStride, dst, dstStride,
                          borderType, borderValue);
}

void nmbConvValids16V(const int16_t* src1, uint32_t src1Width, uint32_t src1Height, uint32_t src1Stride,
                      const int16_t* src2, uint32_t src2Width, uint32_t src2Height, uint32_t src2Stride,
                      int32_t* dst, uint32_t dstStride)
{
    convolveValid(
        {src1, src1Width, src1Height, src1Stride, src2, src2Width, src2Height, src2Stride, dst, dstStride},
        [=](size_t n, int32_t* to, auto rows, auto taps) {
            weighV<LongSums>(n, to, rows, src2Height, src2Width, taps, asTheyAre);
        });
}
