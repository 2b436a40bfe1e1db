#include "half.h"

void removeObject(Picture& picture)
{
    constexpr uint32_t left = 228;
    const Balloon balloon{414, 148, 24};
    balloon.draw(picture);
    Half image, mask;
    image.copyFrom(picture, left);
    image.copyTo(picture, 0);
    for (uint32_t y = 0; y < Half::height; ++y)
        for (uint32_t x = 0; x < Half::width; ++x)
            if (balloon.at(left + x, y) != Balloon::Outside)
                mask.at(x, y)[1] = 255;

    TARU::Context* const context = TARU::Context::newInstance(TARU::TARU_MODE_CPU);
    TARU::ImageRemoval* const removal = TARU::ImageRemoval::newInstance(context, nullptr, nullptr);
    removal->Run(&image, &mask, nullptr, 0);
    TARU::ImageRemoval::deleteInstance(removal);
    TARU::Context::deleteInstance(context);
    image.copyTo(picture, Half::width);
    divide(picture);
}
