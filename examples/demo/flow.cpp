#include "nimbro.h"
#include "panel.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr uint32_t width = Picture::width, height = Picture::height, levels = 2;

Bytes grey(const Picture& picture)
{
    Bytes luma(width * height);
    for (uint32_t i = 0; i < width * height; ++i)
        luma[i] = uint8_t((picture.rgb[3 * i] + 2 * picture.rgb[3 * i + 1] + picture.rgb[3 * i + 2]) / 4);
    return luma;
}

// The image after the camera has come nearer and turned a little.
Bytes stepNearer(const Bytes& image)
{
    Bytes nearer(width * height);
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x) {
            const float fromX = 250 + (x - 250.f) / 1.05f - 0.02f * (y - 140.f);
            const float fromY = 140 + (y - 140.f) / 1.05f + 0.02f * (x - 250.f);
            const uint32_t column = uint32_t(std::clamp(fromX, 0.f, width - 2.f));
            const uint32_t row = uint32_t(std::clamp(fromY, 0.f, height - 2.f));
            const float right = fromX - column, lower = fromY - row;
            const uint8_t* at = &image[row * width + column];
            const float top = at[0] + right * (at[1] - at[0]);
            const float bottom = at[width] + right * (at[width + 1] - at[width]);
            nearer[y * width + x] = uint8_t(std::clamp(top + lower * (bottom - top), 0.f, 255.f));
        }
    return nearer;
}

struct Pyramid {
    nmbPyramidLevel_v2 level[levels] = {};

    explicit Pyramid(const Bytes& image)
    {
        nmbPyramidAllocate_v2(level, width, height, width, 1, levels, 0);
        nmbPyramidCreateu8_v2(image.data(), width, height, width, levels, level);
    }
    ~Pyramid() { nmbPyramidDelete_v2(level, levels, 1); }
    Pyramid(const Pyramid&) = delete;
    Pyramid& operator=(const Pyramid&) = delete;
};

std::vector<int32_t> follow(const Bytes& from, const Pyramid& fromLevels, const Bytes& to,
                            const Pyramid& toLevels, const std::vector<float>& points,
                            std::vector<float>& found)
{
    std::vector<int32_t> status(points.size() / 2);
    found.resize(points.size());
    nmbTrackLKOpticalFlowu8_v2(from.data(), to.data(), width, height, width, fromLevels.level, toLevels.level,
                               points.data(), found.data(), status.data(), int32_t(status.size()), 15, 15, 20,
                               levels);
    return status;
}

// Draws a line between two places of a point. It grows thicker towards the second.
void drawFlow(Picture& picture, const float* from, const float* to)
{
    constexpr uint8_t yellow[] = {255, 235, 60};
    for (float share = 0; share <= 1; share += 0.02f)
        for (float y = 0; y <= 2 * share; ++y)
            for (float x = 0; x <= 2 * share; ++x) {
                const float atX = from[0] + share * (to[0] - from[0]) + x,
                            atY = from[1] + share * (to[1] - from[1]) + y;
                if (atX >= 0 && atX < width && atY >= 0 && atY < height)
                    std::copy_n(yellow, 3, picture.at(uint32_t(atX), uint32_t(atY)));
            }
}

} // namespace

void flow(Picture& picture)
{
    const Bytes before = grey(picture), after = stepNearer(before);
    std::vector<float> points;
    for (uint32_t y = 12; y < height - 12; y += 12)
        for (uint32_t x = 12; x < width - 12; x += 12) {
            float mean, variance;
            nmbImageIntensityStats(before.data(), width, x - 6, y - 6, 13, 13, &mean, &variance);
            if (variance > 200) // in plain areas no motion can be seen
                points.insert(points.end(), {float(x), float(y)});
        }
    std::vector<float> found, back;
    const Pyramid first(before), second(after);
    const std::vector<int32_t> there = follow(before, first, after, second, points, found);
    const std::vector<int32_t> andBack = follow(after, second, before, first, found, back);

    for (uint8_t& channel : picture.rgb)
        channel = uint8_t(channel / 2);
    for (size_t i = 0; i < there.size(); ++i)
        if (there[i] == 1 && andBack[i] == 1 &&
            std::hypot(back[2 * i] - points[2 * i], back[2 * i + 1] - points[2 * i + 1]) < 0.5f)
            drawFlow(picture, &points[2 * i], &found[2 * i]);
}
