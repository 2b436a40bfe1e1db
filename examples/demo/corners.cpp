#include "nimbro.h"
#include "panel.h"

namespace {

constexpr uint32_t width = Picture::width, height = Picture::height;

void drawDot(Picture& picture, uint32_t x, uint32_t y)
{
    for (uint32_t i = 0; i < 9; ++i) {
        uint8_t* const pixel = picture.at(x - 1 + i % 3, y - 1 + i / 3);
        pixel[0] = 255, pixel[1] = 235, pixel[2] = 60;
    }
}

} // namespace

void corners(Picture& picture)
{
    Bytes grey(width * height);
    nmbColorRGB888ToGrayu8(picture.rgb.data(), width, height, 0, grey.data(), 0);
    constexpr uint32_t most = 2000;
    std::vector<uint32_t> xy(2 * most);
    uint32_t count = most;
    // The search goes from top to bottom and stops when the list is full. It is repeated for stronger corners
    // then, so that the lower part of the picture has some, too.
    for (float threshold = 100; count == most && threshold < 1e6f; threshold *= 1.4f)
        nmbGoodFeatureToTracku8(grey.data(), width, height, 0, 4, 5, threshold, xy.data(), most, &count);
    for (uint8_t& channel : picture.rgb)
        channel = uint8_t(channel / 2);
    for (uint32_t i = 0; i < count; ++i)
        drawDot(picture, xy[2 * i], xy[2 * i + 1]);
}
