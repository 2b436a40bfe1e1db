// Turns the photograph of a page into a scan: upright, and black on white.
//
//     std::vector<uint8_t> page(pageWidth * pageHeight);
//     if (scanPage(photo, width, height, page.data(), pageWidth, pageHeight))
//         print(page);
#pragma once

#include <nimbro.h>

#include <algorithm>
#include <cmath>
#include <vector>

// Photograph and page are grey levels in packed rows. The page must cover the photograph's centre and show
// all four borders, and nothing beside it may have long straight edges. Returns false when a border isn't
// found.
inline bool scanPage(const uint8_t* photo, uint32_t width, uint32_t height, uint8_t* page, uint32_t pageWidth,
                     uint32_t pageHeight)
{
    nmbSetOperationMode(nmbModeCpuOnly); // the fastest code for this processor

    const std::size_t pixels = std::size_t(width) * height;
    std::vector<uint8_t> edges(pixels);
    std::vector<int16_t> gx(pixels), gy(pixels); // the filter writes gradients, too, which aren't needed here
    nmbFilterCannyu8(photo, width, height, 0, 3, 60, 150, 0, edges.data(), 0, gx.data(), gy.data(), 0);
    std::vector<nmbLineSegment> lines(400);
    uint32_t count = 0;
    nmbHoughLineu8(edges.data(), width, height, 0, 0.5f, uint32_t(lines.size()), &count, lines.data());
    lines.resize(count);

    // The page's borders are the outermost long lines.
    struct Border {
        float place; // where the border crosses the photo's middle row or column, in pixels from the centre
        float lean;  // how much the border is tilted: dx / dy of an upright one, dy / dx of a level one
    } left{}, right{}, above{}, below{};
    for (const nmbLineSegment& line : lines) {
        const float dx = line.x2 - line.x1, dy = line.y2 - line.y1;
        const float x = line.x1 - float(width) / 2, y = line.y1 - float(height) / 2;
        if (std::hypot(dx, dy) < float(std::min(width, height)) / 3)
            continue;
        const bool upright = std::abs(dy) > std::abs(dx);
        const Border border = upright ? Border{x - y * dx / dy, dx / dy} : Border{y - x * dy / dx, dy / dx};
        Border& side = upright ? (border.place < 0 ? left : right) : (border.place < 0 ? above : below);
        if (std::abs(border.place) > std::abs(side.place))
            side = border;
    }
    if (!left.place || !right.place || !above.place || !below.place)
        return false;

    // A warp takes the transform from its result to its source: here from the page to the photograph.
    std::vector<float> corners;
    for (const auto& [upright, level] :
         {std::pair{left, above}, {right, above}, {right, below}, {left, below}}) {
        const float y = (level.place + level.lean * upright.place) / (1 - level.lean * upright.lean);
        corners.push_back(upright.place + upright.lean * y + float(width) / 2);
        corners.push_back(y + float(height) / 2);
    }
    const float lastX = float(pageWidth - 1), lastY = float(pageHeight - 1);
    const float upright[] = {0, 0, lastX, 0, lastX, lastY, 0, lastY};
    float toPhoto[9];
    nmbGetPerspectiveTransformf32(upright, corners.data(), toPhoto);
    std::vector<uint8_t> flat(std::size_t(pageWidth) * pageHeight);
    nmbWarpPerspectiveu8_v2(photo, width, height, 0, flat.data(), pageWidth, pageHeight, 0, toPhoto);

    // Each pixel is compared with the mean of its surroundings, so that shadows don't matter.
    nmbAdaptiveThresholdMean11x11u8(flat.data(), pageWidth, pageHeight, 0, 255, 0, 10, page, 0);
    return true;
}
