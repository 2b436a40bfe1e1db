#include "nimbro.h"
#include "panel.h"

#include <algorithm>

namespace {

using Filter = void (*)(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);

void smoothed(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)
{
    nmbFilterGaussian11x11u8(src, width, height, dst, 1);
}

void marked(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)
{
    nmbFilterThresholdOtsuu8(src, width, height, 0, dst, 0, 0);
}

void grown(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)
{
    nmbFilterDilateNxNu8(src, width, height, 0, 7, dst, 0);
}

void shrunk(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)
{
    nmbFilterErodeNxNu8(src, width, height, 0, 7, dst, 0);
}

} // namespace

// Shows the same part of the scene with five filters. For the median filter, specks are added to the image,
// and only the lower half is filtered to show the difference.
void filters(Picture& picture)
{
    constexpr uint32_t width = Picture::width / 5, height = Picture::height, left = 85;
    const Filter views[] = {smoothed, grown, shrunk, nmbFilterMedian3x3u8, marked};
    Bytes grey(width * height);
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x) {
            const uint8_t* const pixel = picture.at(left + x, y);
            grey[y * width + x] = uint8_t((pixel[0] + 2 * pixel[1] + pixel[2]) / 4);
        }
    for (uint32_t view = 0; view < 5; ++view) {
        Bytes src = grey;
        if (views[view] == nmbFilterMedian3x3u8)
            for (uint32_t i = 0; i < src.size(); i += 31 + i * 7 % 53)
                src[i] = i % 2 ? 255 : 0;
        Bytes dst = src;
        views[view](src.data(), width, height, dst.data());
        if (views[view] == nmbFilterMedian3x3u8)
            std::copy_n(src.begin(), src.size() / 2, dst.begin());
        for (uint32_t i = 0; i < dst.size(); ++i)
            std::fill_n(picture.at(view * width + i % width, i / width), 3, dst[i]);
    }
}
