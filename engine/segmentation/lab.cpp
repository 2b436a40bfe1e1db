#include "engine/graph/strips.h"
#include "engine/segmentation/slic.h"

#include <cmath>

namespace TARU {
namespace {

// All values are fixed point: 32768 stands for 1.
struct LabTables {
    uint16_t linear[256]; // the intensity of each sRGB level
    struct {
        uint16_t value, rise; // the rise is that to the next value, for interpolation
    } cubeRoot[1025];         // of 0, 32, 64 ... 32768

    LabTables()
    {
        for (uint32_t v = 0; v < 256; ++v)
            linear[v] = uint16_t(v <= 10 ? v * 0x9F23 >> 12
                                         : std::lround(std::pow((v / 255.0 + 0.055) / 1.055, 2.4) * 32768));
        const auto root = [](uint32_t i) {
            return std::lround(std::cbrt(std::min(i, 1024u) / 1024.0) * 32768);
        };
        for (uint32_t i = 0; i < 1025; ++i)
            cubeRoot[i] = {uint16_t(root(i)), uint16_t(root(i + 1) - root(i))};
    }

    // The function f of CIE Lab: the cube root, but linear near black.
    int32_t f(uint32_t t) const
    {
        if (t <= 290)
            return int32_t((t * 0xF930 >> 13) + 4520);
        const auto [value, rise] = cubeRoot[t / 32];
        return int32_t(value + (rise * (t % 32) >> 5));
    }
};

void slicRgbaToLab(const uint8_t* pixel, const LabTables& tables, float& outL, float& outA, float& outB)
{
    const uint32_t b = tables.linear[pixel[0]], g = tables.linear[pixel[1]], r = tables.linear[pixel[2]];
    const int32_t x = tables.f((r * 0xDE30 >> 17) + (g * 0xC09F >> 17) + (b * 0xC266 >> 18));
    const int32_t y = tables.f((r * 0xD9C7 >> 18) + (g * 0xB714 >> 16) + (b * 0x93D0 >> 19));
    const int32_t z = tables.f((r * 0x9179 >> 21) + (g * 0xE035 >> 19) + (b * 0xDF71 >> 16));
    constexpr float unit = 1.0f / 32768;
    outL = float(y * 116) * unit - 16;
    outA = float((x - y) * 500) * unit;
    outB = float((y - z) * 200) * unit;
}

} // namespace

void slicConvertToLab(const uint8_t* image, float* l, float* a, float* b, const SlicState& state)
{
    static const LabTables tables;
    const uint32_t count = slicNodeCount();
    zun::graph::Strips strips("SLIC color node ", count, [&](uint32_t strip, zun::graph::HardwareType) {
        const auto [first, end] = zun::graph::evenShare(uint32_t(state.height), count, strip);
        for (uint32_t y = first; y < end && !state.isCancelled(); ++y) {
            const uint8_t* const row = image + size_t(y) * state.stride;
            const size_t to = size_t(y) * state.width;
            for (int32_t x = 0; x < state.width; ++x)
                slicRgbaToLab(row + 4 * size_t(x), tables, l[to + x], a[to + x], b[to + x]);
        }
    });
    strips.run();
}

void __taruX01(const uint8_t* image, float* l, float* a, float* b, const SlicState* state)
{
    slicConvertToLab(image, l, a, b, *state);
}

} // namespace TARU
