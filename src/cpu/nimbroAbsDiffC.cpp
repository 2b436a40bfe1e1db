/*
 * Defines absolute differences for uint8_t, int32_t and float elements: one scalar lambda per type
 * goes through singly() into NMB_ABSOLUTE_DIFFERENCES, together with the four function names for
 * that type.
 */
#include "cpu/nimbroAbsDiff.h"

#include <cmath>
#include <cstdlib>

using namespace nmb;

namespace {

// Bytes are widened to int, so 3 - 250 gives -247 and then 247, which fits a byte again.
constexpr auto bytes = singly([](int a, int b) { return std::abs(a - b); });
// The difference wraps, and so does its magnitude.
constexpr auto words = singly([](uint32_t a, uint32_t b) { return int32_t(a - b) < 0 ? b - a : a - b; });
constexpr auto floats = singly([](float a, float b) { return std::fabs(a - b); });

} // namespace

NMB_ABSOLUTE_DIFFERENCES(uint8_t, bytes, nmbAbsDiffu8C, nmbAbsDiffVu8C, nmbAbsDiffVc3u8C, nmbAbsDiffVc4u8C)
NMB_ABSOLUTE_DIFFERENCES(int32_t, words, nmbAbsDiffs32C, nmbAbsDiffVs32C, nmbAbsDiffVc3s32C,
                         nmbAbsDiffVc4s32C)
NMB_ABSOLUTE_DIFFERENCES(float, floats, nmbAbsDifff32C, nmbAbsDiffVf32C, nmbAbsDiffVc3f32C, nmbAbsDiffVc4f32C)
