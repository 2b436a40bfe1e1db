#include "arithmetic/absDiff.h"
#include "lanes/pointwise.h"

#include <cmath>

using namespace nmb::arithmetic;

namespace {

constexpr auto differencesOfBytes = inVectors<16>([](uint8x16_t a, uint8x16_t b) { return vabdq_u8(a, b); });

// inVectors<4, 2> calculates elements in vectors, and only the last of an odd number singly. If |a - b|
// exceeds 2^31 - 1, that one differs from what a vector would give: it is the low 32 bits of -|a - b|, not of
// |a - b|.
struct WordDifference {
    int32x4_t operator()(int32x4_t a, int32x4_t b) const { return vabdq_s32(a, b); }
    int32_t operator()(int32_t a, int32_t b) const { return wrappingDifference(a, b); }
};
constexpr auto differencesOfWords = inVectors<4, 2>(WordDifference());

struct FloatDifference {
    float32x4_t operator()(float32x4_t a, float32x4_t b) const { return vabdq_f32(a, b); }
    float operator()(float a, float b) const { return std::fabs(a - b); }
};
constexpr auto differencesOfFloats = inVectors<4, 2>(FloatDifference());

} // namespace

NMB_ABSOLUTE_DIFFERENCES(uint8_t, differencesOfBytes, nmbAbsDiffu8V, nmbAbsDiffVu8V, nmbAbsDiffVc3u8V,
                         nmbAbsDiffVc4u8V)
NMB_ABSOLUTE_DIFFERENCES(int32_t, differencesOfWords, nmbAbsDiffs32V, nmbAbsDiffVs32V, nmbAbsDiffVc3s32V,
                         nmbAbsDiffVc4s32V)
NMB_ABSOLUTE_DIFFERENCES(float, differencesOfFloats, nmbAbsDifff32V, nmbAbsDiffVf32V, nmbAbsDiffVc3f32V,
                         nmbAbsDiffVc4f32V)
