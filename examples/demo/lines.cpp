#include "nimbro.h"
#include "panel.h"

void lines(Picture& picture)
{
    constexpr uint32_t width = Picture::width, height = Picture::height, most = 200;
    Bytes grey(width * height), edges(width * height);
    nmbColorRGB888ToGrayu8(picture.rgb.data(), width, height, 0, grey.data(), 0);
    nmbFilterCanny3x3u8(grey.data(), width, height, edges.data(), 20, 60);
    nmbLineSegment found[most];
    uint32_t count;
    nmbHoughLineu8(edges.data(), width, height, 0, 1.5f, most, &count, found);

    for (uint8_t& channel : picture.rgb)
        channel /= 2;
    constexpr uint8_t blue[] = {110, 190, 255};
    for (const nmbLineSegment* line = found; line < found + count; ++line)
        nmbPolyLine(int32_t(line->x1), int32_t(line->y1), int32_t(line->x2), int32_t(line->y2), 3, blue,
                    picture.rgb.data(), width, height, 3 * width);
}
