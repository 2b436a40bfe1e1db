#include "half.h"

#include <algorithm>

namespace {

constexpr uint8_t beside = 1, object = 2; // values in strokes and masks

struct Plane : TARU::_Image {
    Bytes pixels = Bytes(Half::width * Half::height);

    Plane() : TARU::_Image{.dimension = {.width = Half::width, .height = Half::height}, .channels = 1}
    {
        data = pixels.data();
    }
    Plane(const Plane&) = delete;

    void stroke(uint8_t kind, uint32_t left, uint32_t top, uint32_t width, uint32_t height)
    {
        for (uint32_t y = top; y < top + height; ++y)
            std::fill_n(&pixels[y * Half::width + left], width, kind);
    }
};

} // namespace

void cutOut(Picture& picture)
{
    Balloon{138, 72, 43}.draw(picture);
    Half image;
    Plane strokes, mask;
    image.copyFrom(picture, 18);
    for (uint32_t i = 0; i < image.pixels.size(); i += 4)
        std::swap(image.pixels[i], image.pixels[i + 2]); // the class takes blue first
    strokes.stroke(object, 82, 80, 72, 4);
    strokes.stroke(object, 82, 62, 78, 4);
    strokes.stroke(object, 118, 42, 4, 102);
    strokes.stroke(beside, 24, 24, 4, 180);
    strokes.stroke(beside, 200, 24, 4, 180);
    strokes.stroke(beside, 24, 204, 180, 4);
    strokes.stroke(beside, 24, 160, 66, 4);
    strokes.stroke(beside, 150, 160, 54, 4);

    TARU::Context* const context = TARU::Context::newInstance(TARU::TARU_MODE_CPU);
    TARU::ObjectSegmentation* const segmentation =
        TARU::ObjectSegmentation::newInstance(context, nullptr, nullptr);
    segmentation->init(&image);
    segmentation->Run_Sync(&strokes, &mask);
    TARU::ObjectSegmentation::deleteInstance(segmentation);
    TARU::Context::deleteInstance(context);

    constexpr uint8_t colours[][3] = {{}, {240, 50, 50}, {60, 255, 90}}, paper[] = {246, 246, 242};
    image.copyFrom(picture, 18);
    for (uint32_t i = 0; i < mask.pixels.size(); ++i) {
        const uint32_t x = i % Half::width, y = i / Half::width;
        const uint8_t* const pixel = image.at(x, y);
        std::copy_n(strokes.pixels[i] ? colours[strokes.pixels[i]] : pixel, 3, picture.at(x, y));
        std::copy_n(mask.pixels[i] == object ? pixel : paper, 3, picture.at(Half::width + x, y));
    }
    divide(picture);
}
