// Draws frames of a textured square that moves over a textured background, with interleaved chroma after the
// luma.
#pragma once

#include "taru.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

class MovingObject {
public:
    MovingObject(uint32_t width, uint32_t height)
        : width(width), height(height), pixels(width * height * 3 / 2)
    {
        image = {pixels.data(), {width, height, width, {}, {}}, TARU::TARU_COLOR_LUMA_CHROMA, 1};
    }

    // Draws a frame. The object is a square, whose side is height / 6 * scale pixels. It's left out if
    // "visible" is false.
    void draw(float centreX, float centreY, float scale = 1, float angle = 0, bool visible = true)
    {
        const float side = float(height) / 6 * scale;
        truth = {int32_t(centreX - side / 2), int32_t(centreY - side / 2), int32_t(side), int32_t(side)};
        const float c = std::cos(angle) / side, s = std::sin(angle) / side;
        for (uint32_t y = 0; y < height; ++y)
            for (uint32_t x = 0; x < width; ++x) {
                const float dx = float(x) - centreX, dy = float(y) - centreY;
                const float u = c * dx + s * dy, v = c * dy - s * dx;
                const bool inside = visible && std::fabs(u) < 0.5f && std::fabs(v) < 0.5f;
                const float ground = float(height) / 4;
                pixels[y * width + x] =
                    inside ? texture(u * 5 + 40, v * 5 + 40, 255)
                           : uint8_t(64 + texture(float(x) / ground * 5, float(y) / ground * 5, 127));
                if (!(x & 1) && !(y & 1)) {
                    uint8_t* const chroma = &pixels[(height + y / 2) * width + x];
                    chroma[0] = inside ? 90 : 128;
                    chroma[1] = inside ? 180 : 128;
                }
            }
    }

    // Intersection over union of the object's true box and a result, from 0 to 1.
    float overlap(const TARU::ObjectTrackerResult& found) const
    {
        const auto common = [](int32_t a, int32_t aSize, uint32_t b, uint32_t bSize) {
            return float(std::max(0, std::min(a + aSize, int32_t(b + bSize)) - std::max(a, int32_t(b))));
        };
        const float both = common(truth.x, truth.width, found.x, found.width) *
                           common(truth.y, truth.height, found.y, found.height);
        return both / (float(truth.width * truth.height) + float(found.width * found.height) - both);
    }

    const uint32_t width, height;
    std::vector<uint8_t> pixels;
    TARU::_Image image;
    TARU::_Rect truth{}; // the object's box in the last frame, as if it weren't rotated

private:
    // Value noise: pseudo-random values at integer coordinates, interpolated smoothly.
    static uint8_t texture(float x, float y, float range)
    {
        const auto at = [](int32_t i, int32_t j) {
            uint32_t n = uint32_t(i) * 374761393u + uint32_t(j) * 668265263u;
            n = (n ^ n >> 13) * 1274126177u;
            return float((n ^ n >> 16) & 255) / 255;
        };
        const float i = std::floor(x), j = std::floor(y);
        const auto ease = [](float t) { return t * t * (3 - 2 * t); };
        const float u = ease(x - i), v = ease(y - j);
        const int32_t left = int32_t(i), top = int32_t(j);
        const float upper = at(left, top) * (1 - u) + at(left + 1, top) * u;
        const float lower = at(left, top + 1) * (1 - u) + at(left + 1, top + 1) * u;
        return uint8_t((upper * (1 - v) + lower * v) * range);
    }
};
