#include "arithmetic/absDiff.h"

#include <cmath>
#include <cstdlib>

using namespace nmb::arithmetic;

namespace {

constexpr auto differencesOfBytes = singly([](int a, int b) { return std::abs(a - b); });
constexpr auto differencesOfWords = singly(wrappingDifference);
constexpr auto differencesOfFloats = singly([](float a, float b) { return std::fabs(a - b); });

} // namespace

NMB_ABSOLUTE_DIFFERENCES(uint8_t, differencesOfBytes, nmbAbsDiffu8C, nmbAbsDiffVu8C, nmbAbsDiffVc3u8C,
                         nmbAbsDiffVc4u8C)
NMB_ABSOLUTE_DIFFERENCES(int32_t, differencesOfWords, nmbAbsDiffs32C, nmbAbsDiffVs32C, nmbAbsDiffVc3s32C,
                         nmbAbsDiffVc4s32C)
NMB_ABSOLUTE_DIFFERENCES(float, differencesOfFloats, nmbAbsDifff32C, nmbAbsDiffVf32C, nmbAbsDiffVc3f32C,
                         nmbAbsDiffVc4f32C)
