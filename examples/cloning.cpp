#include "panel.h"
#include "taru.h"

#include <algorithm>
#include <cmath>

namespace {

// A balloon in the sky of a bright day, wherever it is wanted.
struct Balloon {
    int x, y;

    static constexpr float patch = 58;

    bool surrounds(int atX, int atY) const { return std::hypot(atX - x, atY - y) < patch; }
    void colour(int atX, int atY, uint8_t* rgb) const
    {
        const float dx = float(atX - x), dy = float(atY - y + 8);
        const float light = std::clamp(1 - 0.006f * (dx + dy), 0.7f, 1.1f);
        const auto set = [&](float red, float green, float blue) {
            rgb[0] = uint8_t(red);
            rgb[1] = uint8_t(green);
            rgb[2] = uint8_t(blue);
        };
        if (std::hypot(dx, dy) < 32) {
            const bool isRed = int(std::floor(std::asin(dx / std::sqrt(1025 - dy * dy)) * 3)) % 2;
            isRed ? set(225 * light, 70 * light, 50 * light) : set(230 * light, 215 * light, 180 * light);
        } else if (std::abs(dx) < 7 && dy > 41 && dy < 50)
            set(120, 80, 40);
        else if (dy > 0 && dy < 42 && std::abs(std::abs(dx) - (27 - 0.5f * dy)) < 0.8f)
            set(90, 70, 60);
        else
            set(120 + 0.5f * dy, 175 + 0.3f * dy, 235);
    }
};

struct FourChannels : TARU::_Image {
    Bytes pixels = Bytes(4 * Picture::width * Picture::height);

    FourChannels()
        : TARU::_Image{.dimension = {.width = Picture::width, .height = Picture::height},
                       .format = TARU::TARU_COLOR_FOUR_CHANNELS,
                       .channels = 4}
    {
        data = pixels.data();
    }
    uint8_t* at(int x, int y) { return data + 4 * (size_t(y) * Picture::width + size_t(x)); }
};

const AddPanel cloning("a balloon from a brighter day, pasted and cloned", [](Picture& picture) {
    const Balloon pasted{75, 62}, cloned{540, 105};
    FourChannels object, mask, target;
    for (int y = 0; y < int(Picture::height); ++y)
        for (int x = 0; x < int(Picture::width); ++x) {
            uint8_t* const pixel = picture.at(uint32_t(x), uint32_t(y));
            if (pasted.surrounds(x, y))
                pasted.colour(x, y, pixel);
            if (cloned.surrounds(x, y)) {
                cloned.colour(x, y, object.at(x, y));
                mask.at(x, y)[1] = 255;
            }
            std::copy_n(pixel, 3, target.at(x, y));
        }

    TARU::Context* const context = TARU::Context::newInstance(TARU::TARU_MODE_DEFAULT);
    TARU::ImageCloning* const cloning = TARU::ImageCloning::newInstance(context, nullptr, nullptr);
    cloning->Init(&object, &mask, 1);
    cloning->Run(&target);
    TARU::ImageCloning::deleteInstance(cloning);
    TARU::Context::deleteInstance(context);

    for (size_t i = 0; i < picture.rgb.size(); ++i)
        picture.rgb[i] = target.pixels[i / 3 * 4 + i % 3];
});

} // namespace
