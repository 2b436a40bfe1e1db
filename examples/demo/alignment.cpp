#include "../jobs/matchCorners.h"
#include "panel.h"

namespace {

constexpr uint32_t width = Picture::width, height = Picture::height;

// Warps a picture. The homography maps each pixel of the result to its place in the picture.
Picture warped(const float* h, const Picture& picture)
{
    Picture result;
    nmb3ChannelWarpPerspectiveu8_v2(picture.rgb.data(), width, height, 0, result.rgb.data(), width, height, 0,
                                    h);
    return result;
}

Corners cornersOf(const Picture& picture)
{
    Bytes grey(width * height);
    nmbColorRGB888ToGrayu8(picture.rgb.data(), width, height, 0, grey.data(), 0);
    return {grey.data(), width, height, 1000};
}

} // namespace

void alignment(Picture& picture)
{
    const float otherPlace[] = {0.88f, -0.08f, 26, 0.06f, 0.87f, 2, -1e-4f, 1.5e-4f, 1};
    const Picture town = picture, later = warped(otherPlace, scene(0.5f));

    float toLater[9];
    const uint32_t agree = fitMatches(matchCorners(cornersOf(town), cornersOf(later)), 1.4f, toLater);
    if (agree < 12)
        return;
    Picture aligned = warped(toLater, later);
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < Picture::half; ++x) {
            const uint8_t* const pixel = aligned.at(x, y);
            const bool isSeen =
                pixel[0] + pixel[1] + pixel[2] > 0; // beyond the other view, the warp leaves black
            const Picture& shown = isSeen && (x / 40 + y / 45) % 2 ? aligned : town;
            std::copy_n(&shown.rgb[3 * (y * width + x)], 3, picture.at(Picture::half + x, y));
            std::copy_n(&later.rgb[3 * (y * width + x)], 3, picture.at(x, y));
        }
    divide(picture);
}
