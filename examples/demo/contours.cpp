#include "nimbro.h"
#include "panel.h"

#include <algorithm>

void contours(Picture& picture)
{
    constexpr uint32_t width = Picture::width, height = Picture::height, pixels = width * height;
    Bytes grey(pixels), bright(pixels);
    nmbColorRGB888ToGrayu8(picture.rgb.data(), width, height, 0, grey.data(), 0);
    std::transform(grey.begin(), grey.end(), bright.begin(), [](uint8_t light) { return light > 205; });

    constexpr uint32_t most = 1000, room = 4 * pixels;
    std::vector<uint32_t> numPoints(most), holes(most), points(room);
    std::vector<uint32_t*> starts(most);
    std::vector<nmbContourLinks> links(most);
    uint32_t numContours;
    nmbContourHandle* const handle = nmbFindContoursAllocate(width);
    nmbFindContoursTreeu8(bright.data(), width, height, 0, most, &numContours, holes.data(), numPoints.data(),
                          starts.data(), points.data(), room, links.data(), handle);
    nmbFindContoursDelete(handle);

    for (uint8_t& channel : picture.rgb)
        channel /= 2;
    nmbDrawContourInterleavedu8(picture.rgb.data(), width, height, 0, numContours, nullptr, numPoints.data(),
                                starts.data(), room, points.data(), links.data(), 0, true, 255, 220, 60, 0, 0,
                                0);
}
