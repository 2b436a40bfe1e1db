#include "nimbro.h"
#include "panel.h"

#include <algorithm>
#include <array>

namespace {

// Scales each channel of the picture and puts the result at a corner of "to".
void placeScaled(const Picture& from, Picture& to, uint32_t left, uint32_t top, uint32_t width,
                 uint32_t height)
{
    std::array<Bytes, 3> planes;
    for (size_t c = 0; c < 3; ++c) {
        Bytes plane(Picture::width * Picture::height);
        for (size_t i = 0; i < plane.size(); ++i)
            plane[i] = from.rgb[3 * i + c];
        planes[c].resize(width * height);
        nmbScaleu8(plane.data(), Picture::width, Picture::height, 0, planes[c].data(), width, height, 0,
                   NIMBRO_INTERP_AREA);
    }
    nmbChannelCombine3Planesu8(planes[0].data(), width, height, 0, planes[1].data(), 0, planes[2].data(), 0,
                               to.at(left, top), 3 * Picture::width);
}

// A tilted screen, with smaller ones beside it.
const AddPanel scaled("it in perspective and in small", [](Picture& picture) {
    constexpr float tilt[] = {1.1066f, 0.040735f,    -221.9f,      -0.10449f, 0.99265f,
                              7.0008f, -0.00043863f, -3.6429e-05f, 1};
    Picture result;
    nmb3ChannelWarpPerspectiveu8(picture.rgb.data(), Picture::width, Picture::height, result.rgb.data(),
                                 Picture::width, Picture::height, tilt);
    for (uint32_t width = 160, top = 24; width >= 40; top += width * 9 / 16 + 12, width /= 2)
        placeScaled(picture, result, 14, top, width, width * 9 / 16);
    picture = result;
});

} // namespace
