#include "cpu/nimbroAbsDiff.h"
#include "lanex/pointwise.h"

#include <cmath>

using namespace nmb;

namespace {

constexpr auto bytes = inVectors<16>([](uint8x16_t a, uint8x16_t b) { return vabdq_u8(a, b); });

// Unlike a single element, a lane takes the magnitude of the exact difference and only then drops its top
// bit.
struct WordDifference {
    int32x4_t operator()(int32x4_t a, int32x4_t b) const { return vabdq_s32(a, b); }
    int32_t operator()(int32_t a, int32_t b) const { return wordDifference(a, b); }
};
constexpr auto words = inVectors<4, 2>(WordDifference());

struct FloatDifference {
    float32x4_t operator()(float32x4_t a, float32x4_t b) const { return vabdq_f32(a, b); }
    float operator()(float a, float b) const { return std::fabs(a - b); }
};
constexpr auto floats = inVectors<4, 2>(FloatDifference());

} // namespace

NMB_ABSOLUTE_DIFFERENCES(uint8_t, bytes, nmbV6k, nmbV6n, nmbV6t, nmbV6q)
NMB_ABSOLUTE_DIFFERENCES(int32_t, words, nmbV6l, nmbV6o, nmbV6u, nmbV6r)
NMB_ABSOLUTE_DIFFERENCES(float, floats, nmbV6m, nmbV6p, nmbV6v, nmbV6s)
