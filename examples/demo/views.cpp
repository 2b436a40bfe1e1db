#include "nimbro.h"
#include "panel.h"

#include <algorithm>
#include <array>

namespace {

constexpr uint32_t width = Picture::width, height = Picture::height;

// Scales a picture and copies the result into another one, at (left, top).
void placeScaled(const Picture& from, Picture& to, uint32_t left, uint32_t top, uint32_t scaledWidth,
                 uint32_t scaledHeight)
{
    Bytes plane(width * height);
    std::array<Bytes, 3> scaled;
    for (size_t c = 0; c < 3; ++c) {
        for (size_t i = 0; i < plane.size(); ++i)
            plane[i] = from.rgb[3 * i + c];
        scaled[c].resize(scaledWidth * scaledHeight);
        nmbScaleu8(plane.data(), width, height, 0, scaled[c].data(), scaledWidth, scaledHeight, 0,
                   NIMBRO_INTERP_AREA);
    }
    nmbChannelCombine3Planesu8(scaled[0].data(), scaledWidth, scaledHeight, 0, scaled[1].data(), 0,
                               scaled[2].data(), 0, to.at(left, top), 3 * width);
}

} // namespace

// Shows the scene on a large tilted screen, with smaller screens beside it.
void views(Picture& picture)
{
    constexpr float tilt[] = {1.1066f, 0.040735f,    -166.4f,      -0.10449f, 0.99265f,
                              5.25f,   -0.00058484f, -4.8572e-05f, 1};
    Picture tilted, result = picture;
    nmb3ChannelWarpPerspectiveu8(picture.rgb.data(), width, height, tilted.rgb.data(), width, height, tilt);
    for (size_t i = 0; i < result.rgb.size(); i += 3)
        for (size_t c = i; c < i + 3; ++c) // where the warp leaves black, the darkened scene shows
            result.rgb[c] = tilted.rgb[i] + tilted.rgb[i + 1] + tilted.rgb[i + 2]
                                ? tilted.rgb[c]
                                : uint8_t(result.rgb[c] / 4);
    for (uint32_t small = 120, top = 28; small >= 30; top += small * 9 / 16 + 12, small /= 2)
        placeScaled(picture, result, 12, top, small, small * 9 / 16);
    picture = result;
}
