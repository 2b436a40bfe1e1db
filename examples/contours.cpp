#include "nimbro.h"
#include "panel.h"

#include <algorithm>

namespace {

constexpr uint32_t width = Picture::width, height = Picture::height, pixels = width * height;

const AddPanel contours("contours of what shines, and straight lines", [](Picture& picture) {
    Bytes grey(pixels), next(pixels), bright(pixels), edges(pixels);
    nmbColorRGB888ToGrayu8(picture.rgb.data(), width, height, 0, grey.data(), 0);
    std::transform(grey.begin(), grey.end(), bright.begin(), [](uint8_t light) { return light > 208; });

    // Edges are where a pixel differs from the one below and to the right.
    std::copy(grey.begin() + width + 1, grey.end(), next.begin());
    nmbAbsDiffu8(grey.data(), next.data(), width - 1, height - 1, width, edges.data(), width);
    for (uint8_t& edge : edges)
        edge = edge > 25;
    nmbLineSegment lines[200];
    uint32_t numLines;
    nmbHoughLineu8(edges.data(), width, height, 0, 1, 200, &numLines, lines);

    constexpr uint32_t most = 1000, room = 4 * pixels;
    std::vector<uint32_t> numPoints(most), holes(most), points(room);
    std::vector<uint32_t*> starts(most);
    std::vector<nmbContourLinks> links(most);
    uint32_t numContours;
    nmbContourHandle* const handle = nmbFindContoursAllocate(width);
    nmbFindContoursTreeu8(bright.data(), width, height, 0, most, &numContours, holes.data(), numPoints.data(),
                          starts.data(), points.data(), room, links.data(), handle);
    nmbFindContoursDelete(handle);

    for (uint8_t& value : picture.rgb)
        value /= 2;
    for (const nmbLineSegment* line = lines; line < lines + numLines; ++line) {
        const uint8_t blue[] = {90, 170, 255};
        nmbPolyLine(int32_t(line->x1), int32_t(line->y1), int32_t(line->x2), int32_t(line->y2), 3, blue,
                    picture.rgb.data(), width, height, 3 * width);
    }
    nmbDrawContourInterleavedu8(picture.rgb.data(), width, height, 0, numContours, nullptr, numPoints.data(),
                                starts.data(), room, points.data(), links.data(), 0, true, 255, 220, 60, 0, 0,
                                0);
});

} // namespace
