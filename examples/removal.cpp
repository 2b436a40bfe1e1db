#include "panel.h"
#include "taru.h"

#include <algorithm>
#include <cmath>

namespace {

// The part of the scene that is shown: before on the left, after on the right.
constexpr uint32_t left = 320, width = Picture::width / 2, height = Picture::height;

struct FourChannels : TARU::_Image {
    Bytes pixels = Bytes(4 * width * height);

    FourChannels() : TARU::_Image{nullptr, {width, height, 0, {}, {}}, TARU::TARU_COLOR_FOUR_CHANNELS, 4}
    {
        data = pixels.data();
    }
    uint8_t* at(uint32_t x, uint32_t y) { return &pixels[4 * (y * width + x)]; }
};

void show(FourChannels& image, Picture& picture, uint32_t from)
{
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x)
            std::copy_n(image.at(x, y), 3, picture.at(from + x, y));
}

const AddPanel removal("a balloon removed from above the sea", [](Picture& picture) {
    constexpr float radius = 26;
    FourChannels image, mask;
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x) {
            std::copy_n(picture.at(left + x, y), 3, image.at(x, y));
            const float fromCentre = std::hypot(float(x) - 230, float(y) - 205);
            if (fromCentre < radius)
                image.at(x, y)[x / 8 % 2] /= 3;
            if (fromCentre < radius + 3)
                mask.at(x, y)[1] = 255;
        }

    show(image, picture, 0);
    TARU::Context* const context = TARU::Context::newInstance(TARU::TARU_MODE_DEFAULT);
    TARU::ImageRemoval* const remover = TARU::ImageRemoval::newInstance(context, nullptr, nullptr);
    remover->Run(&image, &mask, nullptr, 0);
    TARU::ImageRemoval::deleteInstance(remover);
    TARU::Context::deleteInstance(context);
    show(image, picture, width);
});

} // namespace
