#include "nimbro.h"
#include "panel.h"

#include <algorithm>

void cameraFrame(Picture& picture)
{
    constexpr uint32_t width = Picture::width, height = Picture::height;
    Bytes luma(width * height), chroma(width * height / 2), bgr(picture.rgb.size());
    nmbColorRGB888ToBGR888u8(picture.rgb.data(), width, height, 0, bgr.data(), 0);
    nmbColorRGB888ToYCbCr420PseudoPlanaru8(bgr.data(), width, height, 0, luma.data(), chroma.data(), 0, 0);
    nmbColorYCbCr420PseudoPlanarToRGB888u8(luma.data(), chroma.data(), width, height, 0, 0,
                                           picture.rgb.data(), 0);
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < Picture::half; ++x)
            std::fill_n(picture.at(x, y), 3, luma[y * width + x]);
    divide(picture);
}
