#include "half.h"

void clone(Picture& picture)
{
    constexpr uint32_t left = 240;
    const Balloon balloon{322, 56, 34};
    Picture otherDay;
    balloon.drawWithDay(otherDay);
    Half object, mask, target;
    object.copyFrom(otherDay, left);
    target.copyFrom(picture, left);
    for (uint32_t y = 0; y < Half::height; ++y)
        for (uint32_t x = 0; x < Half::width; ++x)
            if (balloon.at(left + x, y) != Balloon::Outside)
                mask.at(x, y)[1] = 255;

    TARU::Context* const context = TARU::Context::newInstance(TARU::TARU_MODE_CPU);
    TARU::ImageCloning* const cloning = TARU::ImageCloning::newInstance(context, nullptr, nullptr);
    cloning->Init(&object, &mask, 1);
    cloning->Run(&target);
    TARU::ImageCloning::deleteInstance(cloning);
    TARU::Context::deleteInstance(context);

    balloon.drawWithDay(picture);
    Half pasted;
    pasted.copyFrom(picture, left);
    pasted.copyTo(picture, 0);
    target.copyTo(picture, Half::width);
    divide(picture);
}
