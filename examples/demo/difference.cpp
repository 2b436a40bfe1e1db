#include "nimbro.h"
#include "panel.h"

#include <algorithm>

void difference(Picture& picture)
{
    constexpr uint32_t width = Picture::width, height = Picture::height;
    Picture next = picture, changes;
    Balloon{118, 62, 30}.draw(picture);
    Balloon{126, 58, 30}.draw(next);
    Bytes before(width * height), after(width * height);
    nmbColorRGB888ToGrayu8(picture.rgb.data(), width, height, 0, before.data(), 0);
    nmbColorRGB888ToGrayu8(next.rgb.data(), width, height, 0, after.data(), 0);
    nmbAbsDiffu8(before.data(), after.data(), width, height, 0, after.data(), 0);

    // Shows the differences brightly over the darkened frame.
    const uint8_t* const moved = after.data();
    nmbChannelCombine3Planesu8(moved, width, height, 0, moved, 0, moved, 0, changes.rgb.data(), 0);
    nmbAddWeightedu8(picture.rgb.data(), 3 * width, height, 0, changes.rgb.data(), 0, 0.25f, 3,
                     changes.rgb.data(), 0);
    for (uint32_t y = 0; y < height; ++y)
        std::copy_n(changes.at(0, y), 3 * Picture::half, picture.at(Picture::half, y));
    divide(picture);
}
