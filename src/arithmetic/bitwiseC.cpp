/*
 * Combines images by OR, AND, XOR and NOT, one element at a time.
 */
#include "arithmetic/bitwise.h"

using namespace nmb::arithmetic;

namespace {

// A mask of 5 becomes -1, all ones, and keeps a | b; a mask of 0 clears the result. Without a
// mask, the fold is just a | b.
constexpr auto either = singly([](int a, int b, auto... mask) { return ((a | b) & ... & -(mask != 0)); });

} // namespace

NMB_OR(nmbBitwiseOrs32C, int32_t, either)
NMB_OR(nmbBitwiseOru8C, uint8_t, either)

nmbResult nmbBitwiseAndu8C(NMB_SOURCES(uint8_t, uint8_t), NMB_RESULT(uint8_t))
{
    return apply(singly(std::bit_and<int>()), NMB_TWO_IMAGES);
}

nmbResult nmbBitwiseXoru8C(NMB_SOURCES(uint8_t, uint8_t), NMB_RESULT(uint8_t))
{
    return apply(singly(std::bit_xor<int>()), NMB_TWO_IMAGES);
}

nmbResult nmbBitwiseNotu8C(NMB_SOURCE(uint8_t), NMB_RESULT(uint8_t))
{
    return apply(singly(std::bit_not<int>()), NMB_ONE_IMAGE);
}
