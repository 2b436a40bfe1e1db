#include "matching/binaryPatterns.h"

#include "lanes/blocks.h"
#include "lanes/lanes.h"
#include "matching/functions.h"

using namespace nmb::matching;

namespace {

// Sets a bit in the codes of a row, as setPatterns() asks. The weights, which are below 2^24 here, are split
// into their upper 8 and lower 16 bits. The sum of the upper products fits in 16 bits; only the lower ones
// need 32.
template <int Taps>
void setBit(const uint8_t* center, uint32_t stride, size_t width, const Sample& sample, uint8_t bit,
            uint8_t* codes)
{
    const uint8_t* taps[4];
    locateTaps(center, stride, sample, taps);
    uint8x8_t high[Taps];
    uint16_t low[Taps];
    for (int t = 0; t < Taps; ++t) {
        high[t] = vdup_n_u8(static_cast<uint8_t>(sample.taps[t].weight >> 16));
        low[t] = static_cast<uint16_t>(sample.taps[t].weight);
    }
    // Interpolates the samples of eight pixels. pixels(t) returns the pixels under tap t.
    const auto interpolate = [=](auto pixels) {
        uint16x8_t sum = vdupq_n_u16(0);
        uint32x4_t first = vdupq_n_u32(Sample::roundingLoss), second = first;
#pragma clang loop unroll(full)
        for (int t = 0; t < Taps; ++t) {
            const uint8x8_t bytes = pixels(t);
            const uint16x8_t wide = vmovl_u8(bytes);
            sum = vmlal_u8(sum, bytes, high[t]);
            first = vmlal_n_u16(first, vget_low_u16(wide), low[t]);
            second = vmlal_n_u16(second, vget_high_u16(wide), low[t]);
        }
        sum = vaddq_u16(sum, vcombine_u16(vshrn_n_u32(first, 16), vshrn_n_u32(second, 16)));
        return vshrn_n_u16(sum, 8);
    };
    coverBlocks<16>(0, width, [=](size_t x) {
        prefetchAhead<16>(taps[Taps - 1] + x); // for the first sample, this is a row that wasn't read yet
        uint8x16_t pixels[Taps];
#pragma clang loop unroll(full)
        for (int t = 0; t < Taps; ++t)
            pixels[t] = vld1q_u8(taps[t] + x);
        const uint8x16_t samples = vcombine_u8(interpolate([&](int t) { return vget_low_u8(pixels[t]); }),
                                               interpolate([&](int t) { return vget_high_u8(pixels[t]); }));
        const uint8x16_t bits = vandq_u8(vcgeq_u8(samples, vld1q_u8(center + x)), vdupq_n_u8(bit));
        vst1q_u8(codes + x, vorrq_u8(vld1q_u8(codes + x), bits));
    });
}

// As setBit(), for a sample that lies exactly on a pixel and needs no interpolation.
void setBitFromPixel(const uint8_t* center, uint32_t stride, size_t width, const Sample& sample, uint8_t bit,
                     uint8_t* codes)
{
    const uint8_t* taps[4];
    locateTaps(center, stride, sample, taps);
    coverBlocks<16>(0, width, [=](size_t x) {
        const uint8x16_t isBright = vcgeq_u8(vld1q_u8(taps[0] + x), vld1q_u8(center + x));
        vst1q_u8(codes + x, vorrq_u8(vld1q_u8(codes + x), vandq_u8(isBright, vdupq_n_u8(bit))));
    });
}

} // namespace

nmbResult nmbGLBPu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                     uint32_t radius, uint32_t neighbors, uint8_t* dst, uint32_t dstStride)
{
    if (srcWidth < 16 + 2 * uint64_t(radius))
        return nmbGLBPu8C(src, srcWidth, srcHeight, srcStride, radius, neighbors, dst, dstStride);
    const auto setAnyBit = [](const uint8_t* center, uint32_t stride, size_t width, const Sample& sample,
                              uint8_t bit, uint8_t* codes) {
        const bool isPixel = sample.count == 1 && sample.taps[0].weight == 1 << 24;
        const auto set = isPixel             ? setBitFromPixel
                         : sample.count == 1 ? setBit<1>
                         : sample.count == 2 ? setBit<2>
                         : sample.count == 3 ? setBit<3>
                                             : setBit<4>;
        set(center, stride, width, sample, bit, codes);
    };
    setPatterns({src, srcStride}, srcWidth, srcHeight, radius, neighbors, {dst, dstStride}, setAnyBit);
    return NIMBRO_RESULT_OK;
}
