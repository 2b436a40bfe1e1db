#include "colour/functions.h"
#include "colour/lab.h"
#include "lanes/lookup.h"

#include <cstddef>
#include <cstring>

using namespace nmb::colour;

namespace {

// value * by / 32768, rounded.
int16x8_t scaled(int16x8_t value, int16_t by)
{
    return vqrdmulhq_n_s16(value, by);
}

// The linear light of component c (0 is blue, 2 is red) of 8 pixels. "values" holds the same component as a
// vector. Loads take longest here: so the bytes that index the table are shifted out of whole pixels, not
// loaded one by one.
template <int c>
int16x8_t linearLight(const uint32_t (&pixels)[8], uint8x8_t values, const uint16_t* curve)
{
    const auto light = [&](int i) { return curve[pixels[i] >> 8 * c & 255]; };
    uint16x8_t bright = vdupq_n_u16(light(0));
    for (int i = 1; i < 8; ++i)
        bright[i] = light(i);
    const int16x8_t wide = vreinterpretq_s16_u16(vmovl_u8(values));
    return vbslq_s16(vcgtq_s16(wide, vdupq_n_s16(lastDark)), vreinterpretq_s16_u16(bright),
                     scaled(vshlq_n_s16(wide, 3), darkSlope));
}

struct Light {
    int16x8_t red, green, blue;

    int16x8_t weighted(Weights w) const
    {
        const auto half = [=](int16x4_t red, int16x4_t green, int16x4_t blue) {
            return vrshrn_n_s32(
                vmlal_n_s16(vmlal_n_s16(vmull_n_s16(red, w.red), green, w.green), blue, w.blue), 15);
        };
        return vcombine_s16(half(vget_low_s16(red), vget_low_s16(green), vget_low_s16(blue)),
                            half(vget_high_s16(red), vget_high_s16(green), vget_high_s16(blue)));
    }
};

int16x8_t cubeRoot(int16x8_t value, const uint16_t* table)
{
    const uint16x8_t t = vreinterpretq_u16_s16(value); // white exceeds signed 16 bits a little
    uint32_t indexPairs[4];
    vst1q_u32(indexPairs, vreinterpretq_u32_u16(vshrq_n_u16(t, 7)));
    // The table's neighbouring values below and above t, as one word for each pixel.
    const auto knots = [&](int first) {
        return vreinterpretq_u16_u32(fourLanes([&](int i) {
            uint32_t pair;
            const uint32_t both = indexPairs[(first + i) / 2];
            memcpy(&pair, table + (i % 2 ? both >> 16 : both & 0xFFFF), sizeof pair);
            return pair;
        }));
    };
    const uint16x8x2_t sides = vuzpq_u16(knots(0), knots(4));
    const int16x8_t below = vreinterpretq_s16_u16(sides.val[0]), above = vreinterpretq_s16_u16(sides.val[1]);
    const int16x8_t rest = vreinterpretq_s16_u16(vshlq_n_u16(vandq_u16(t, vdupq_n_u16(127)), 8));
    const int16x8_t root = vaddq_s16(below, vqrdmulhq_s16(vsubq_s16(above, below), rest));
    const int16x8_t straight =
        vaddq_s16(scaled(vshlq_n_s16(value, 2), straightSlope), vdupq_n_s16(straightStart));
    return vbslq_s16(vcgtq_u16(t, vdupq_n_u16(lastStraight)), root, straight);
}

uint8x8_t bytes(int16x8_t value)
{
    return vreinterpret_u8_s8(vmovn_s16(value));
}

} // namespace

void rgb2labV(const uint8_t* src, uint8_t* dst, uint32_t n, const uint16_t* curve, uint16_t*, uint16_t*,
              uint16_t*, const uint16_t* cubeRoots)
{
    for (; n >= 8; n -= 8, src += 32, dst += 32) {
        const uint8x8x4_t from = vld4_u8(src);
        uint32_t pixels[8];
        memcpy(pixels, src, sizeof pixels);
        const Light light = {linearLight<2>(pixels, from.val[2], curve),
                             linearLight<1>(pixels, from.val[1], curve),
                             linearLight<0>(pixels, from.val[0], curve)};
        const int16x8_t x = light.weighted(xOfLight), y = light.weighted(yOfLight),
                        z = light.weighted(zOfLight);
        // X and Z are multiplied by factors of about 2, but scaled() takes only factors below 1: so
        // value * factor is calculated as 2 * value + value * (factor - 2). The factors have 13 fraction bits
        // (16384 is 2), scaled() needs 15: hence the 4.
        const int16x8_t fx = cubeRoot(vaddq_s16(vaddq_s16(x, x), scaled(x, 4 * (xScale - 16384))), cubeRoots),
                        fy = cubeRoot(vaddq_s16(y, y), cubeRoots),
                        fz = cubeRoot(vaddq_s16(vaddq_s16(z, z), scaled(z, 4 * (zScale - 16384))), cubeRoots);
        const uint8x8x4_t to = {{bytes(vsubq_s16(scaled(fy, 2 * lFactor), vdupq_n_s16(lOffset))),
                                 bytes(scaled(vsubq_s16(fx, fy), 2 * aFactor)),
                                 bytes(scaled(vsubq_s16(fy, fz), 2 * bFactor)), vdup_n_u8(0)}};
        vst4_u8(dst, to);
    }
}
