// sRGB to CIE Lab in fixed point: the constants, which the portable and the vector variant share.
#pragma once

#include "colour/weights.h"

#include <cstdint>

namespace nmb::colour {

// Linear light has 14 fraction bits. Values up to lastDark lie on the straight part of the sRGB curve:
//     light = v / (255 * 12.92)
// darkSlope is this slope with 26 fraction bits.
constexpr int lastDark = 10, darkSlope = 20369;

// Linear light to XYZ for D65, weights with 15 fraction bits.
constexpr Weights xOfLight = {13515, 11717, 5913};
constexpr Weights yOfLight = {6969, 23434, 2365};
constexpr Weights zOfLight = {634, 3906, 31140};

// 2 / 0.95047 and 2 / 1.08883, with 13 fraction bits: X and Z are divided by those of white, and doubled
// because f(t) takes one fraction bit more than they have. Y of white is 1, so Y is only doubled.
constexpr int xScale = 17238, zScale = 15047;

// f(t) in the formulas below, from 15 fraction bits to 14: the cube root of t, but near black the line
//     f(t) = 7.787 t + 16 / 116
// The two curves meet at t = 290, but the line already ends at 145, where f drops from 0.172 to 0.164. Moving
// its end would change results.
constexpr int lastStraight = 145, straightSlope = 31896, straightStart = 2260;

// L = 116 f(Y) - 16, a = 500 (f(X) - f(Y)), b = 200 (f(Y) - f(Z))
constexpr int lFactor = 116, lOffset = 16, aFactor = 500, bFactor = 200;

} // namespace nmb::colour
