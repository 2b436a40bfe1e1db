#include "arithmetic/elementwise.h"
#include "lanes/lookup.h"
#include "lanes/pointwise.h"

using namespace nmb::arithmetic;

nmbResult nmbTableLookupu8V(NMB_SOURCE(uint8_t), const uint8_t* lut, NMB_RESULT(uint8_t))
{
    return apply([=](size_t n, uint8_t* to, const uint8_t* from) { lookUp(lut, n, to, from); },
                 NMB_ONE_IMAGE);
}

nmbResult nmbConvertDepthu8s16V(NMB_SOURCE(uint8_t), uint32_t shift, NMB_RESULT(int16_t))
{
    // Multiplies by 2^shift. The factor must fit a byte, so for a shift of 8 the product with 2^7 is added to
    // itself. Only then can results exceed INT16_MAX, to which the addition saturates.
    const uint8x8_t factor = vdup_n_u8(static_cast<uint8_t>(1 << std::min(shift, 7u)));
    const auto scaled = [=](uint8x8_t levels) { return vreinterpretq_s16_u16(vmull_u8(levels, factor)); };
    if (shift < 8)
        return apply(inVectors<8>(scaled), NMB_ONE_IMAGE);
    const auto doubled = [=](uint8x8_t levels) { return vqaddq_s16(scaled(levels), scaled(levels)); };
    return apply(inVectors<8>(doubled), NMB_ONE_IMAGE);
}

nmbResult nmbConvertDepths16u8V(NMB_SOURCE(int16_t), uint32_t shift, nmbDepthPolicy policy,
                                NMB_RESULT(uint8_t))
{
    const auto shifted = [=](int16x8_t levels) {
        return vshlq_s16(levels, vdupq_n_s16(static_cast<int16_t>(-int32_t(shift))));
    };
    switch (policy) {
    case NIMBRO_DEPTH_WRAP:
        return apply(inSixteens([=](int16x8_t levels) { return vmovn_u16(shifted(levels)); }), NMB_ONE_IMAGE);
    case NIMBRO_DEPTH_SATURATE:
        return apply(inSixteens([=](int16x8_t levels) { return vqmovun_s16(shifted(levels)); }),
                     NMB_ONE_IMAGE);
    }
    return NIMBRO_RESULT_BAD_ARGUMENT;
}
