#include "arithmetic/functions.h"
#include "core/rows.h"
#include "lanes/lookup.h"
#include "lanes/pointwise.h"

using namespace nmb::arithmetic;

nmbResult nmbTableLookupu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            const uint8_t* lut, uint8_t* dst, uint32_t dstStride)
{
    const auto row = [=](const uint8_t* from, uint8_t* to, uint32_t n) { lookUp(lut, n, to, from); };
    eachPixelRow(srcWidth, srcHeight, row, Groups{src, srcStride, 1}, Groups{dst, dstStride, 1});
    return NIMBRO_RESULT_OK;
}

nmbResult nmbConvertDepthu8s16V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint32_t shift, int16_t* dst, uint32_t dstStride)
{
    // Multiplies by 2^shift. The factor must fit a byte, so for a shift of 8 the product with 2^7 is added to
    // itself. Only then can results exceed INT16_MAX, to which the addition saturates.
    const uint8x8_t factor = vdup_n_u8(static_cast<uint8_t>(1 << std::min(shift, 7u)));
    const auto scaled = [=](uint8x8_t levels) { return vreinterpretq_s16_u16(vmull_u8(levels, factor)); };
    const auto convert = [=](auto operation) {
        eachPlace(inVectors<8>(operation), srcWidth, srcHeight, Plane(dst, dstStride), Plane(src, srcStride));
        return NIMBRO_RESULT_OK;
    };
    if (shift < 8)
        return convert(scaled);
    return convert([=](uint8x8_t levels) { return vqaddq_s16(scaled(levels), scaled(levels)); });
}

nmbResult nmbConvertDepths16u8V(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint32_t shift, nmbDepthPolicy policy, uint8_t* dst, uint32_t dstStride)
{
    const int16x8_t right = vdupq_n_s16(static_cast<int16_t>(-int32_t(shift)));
    const auto convert = [=](auto operation) {
        eachPlace(ToBytes(operation), srcWidth, srcHeight, Plane(dst, dstStride), Plane(src, srcStride));
        return NIMBRO_RESULT_OK;
    };
    switch (policy) {
    case NIMBRO_DEPTH_WRAP:
        return convert(
            [=](int16x8_t levels) { return vmovn_u16(vreinterpretq_u16_s16(vshlq_s16(levels, right))); });
    case NIMBRO_DEPTH_SATURATE:
        return convert([=](int16x8_t levels) { return vqmovun_s16(vshlq_s16(levels, right)); });
    }
    return NIMBRO_RESULT_BAD_ARGUMENT;
}
