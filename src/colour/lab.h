// sRGB to CIE Lab in fixed point: the steps and constants of both variants.
#pragma once

#include "colour/weights.h"

#include <cstdint>

namespace nmb::colour {

// Light with 14 fraction bits. Dark values lie on the straight part of the sRGB curve, v / (255 * 12.92),
// here with 12 further bits.
constexpr int lastDark = 10, darkSlope = 20369;

// Light to XYZ for D65, with 15 fraction bits.
constexpr Weights xOfLight = {13515, 11717, 5913};
constexpr Weights yOfLight = {6969, 23434, 2365};
constexpr Weights zOfLight = {634, 3906, 31140};

// 2 / 0.95047 and 2 / 1.08883: X and Z relative to white, with 13 fraction bits. Y is 2.
constexpr int xScale = 17238, zScale = 15047;

// The function behind L, a and b, from 15 fraction bits to 14: a cube root, with the straight part
// 7.787 t + 16 / 116 near black. The two meet at 290, but the switch lies at 145: there the result falls by a
// hundredth.
constexpr int lastStraight = 145, straightSlope = 31896, straightStart = 2260;

// L = 116 f(Y) - 16, a = 500 (f(X) - f(Y)), b = 200 (f(Y) - f(Z))
constexpr int lFactor = 116, lOffset = 16, aFactor = 500, bFactor = 200;

} // namespace nmb::colour
