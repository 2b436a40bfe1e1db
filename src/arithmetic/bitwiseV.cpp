#include "arithmetic/bitwise.h"
#include "lanes/pointwise.h"

using namespace nmb::arithmetic;

namespace {

// vtst_u8() makes bytes of ones, or of zeros where the mask is 0. As signed numbers, -1 and 0, they keep
// their meaning when they are widened to words.
constexpr auto eitherWord = inVectors<8>([](auto a, auto b, auto... mask) {
    return ((a | b) & ... & __builtin_convertvector((int8x8_t)vtst_u8(mask, mask), decltype(a)));
});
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
