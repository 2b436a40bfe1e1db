#include "arithmetic/bitwise.h"
#include "lanes/pointwise.h"

using namespace nmb::arithmetic;

namespace {

// Widens four bytes of a mask to lanes of ones, or of zeros where the byte is 0.
int32x4_t widened(Vector<uint8_t, 4> mask)
{
    const uint8x8_t bytes = vreinterpret_u8_u32(vdup_n_u32(uint32_t(mask)));
    const uint32x4_t words = vmovl_u16(vget_low_u16(vmovl_u8(bytes)));
    return vreinterpretq_s32_u32(vtstq_u32(words, words));
}

constexpr auto eitherWord = inVectors<4>(
    [](int32x4_t a, int32x4_t b, auto... mask) { return (vorrq_s32(a, b) & ... & widened(mask)); });
constexpr auto eitherByte = inVectors<16>(
    [](uint8x16_t a, uint8x16_t b, auto... mask) { return (vorrq_u8(a, b) & ... & vtstq_u8(mask, mask)); });

} // namespace

NMB_OR(nmbBitwiseOrs32V, int32_t, eitherWord)
NMB_OR(nmbBitwiseOru8V, uint8_t, eitherByte)

nmbResult nmbBitwiseAndu8V(NMB_SOURCES(uint8_t, uint8_t), NMB_RESULT(uint8_t))
{
    return apply(inVectors<16>(std::bit_and<>()), NMB_TWO_IMAGES);
}

nmbResult nmbBitwiseXoru8V(NMB_SOURCES(uint8_t, uint8_t), NMB_RESULT(uint8_t))
{
    return apply(inVectors<16>(std::bit_xor<>()), NMB_TWO_IMAGES);
}

nmbResult nmbBitwiseNotu8V(NMB_SOURCE(uint8_t), NMB_RESULT(uint8_t))
{
    return apply(inVectors<16>(std::bit_not<>()), NMB_ONE_IMAGE);
}
