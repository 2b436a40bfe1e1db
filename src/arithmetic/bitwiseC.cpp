#include "arithmetic/bitwise.h"

using namespace nmb;

namespace {

constexpr auto either = singly([](int a, int b, auto... mask) { return ((a | b) & ... & -(mask != 0)); });

} // namespace

NMB_OR(nmbBitwiseOrs32C, int32_t, either)
NMB_OR(nmbBitwiseOru8C, uint8_t, either)
NMB_AND_XOR(nmbBitwiseAndu8C, singly(std::bit_and<int>()))
NMB_AND_XOR(nmbBitwiseXoru8C, singly(std::bit_xor<int>()))
NMB_NOT(nmbBitwiseNotu8C, singly(std::bit_not<int>()))
