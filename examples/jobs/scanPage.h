// Turns the photograph of a page into a scan: upright, and black on white.
//
//     nmbSetOperationMode(nmbModeCpuOnly); // once: the fastest code for this processor
//     std::vector<uint8_t> page(pageWidth * pageHeight);
//     if (scanPage(photo, width, height, page.data(), pageWidth, pageHeight))
//         print(page);
#pragma once

#include <nimbro.h>

#include <algorithm>
#include <cmath>
#include <vector>

// Photograph and page are grey levels in packed rows. The page must lie on a plain, darker ground, cover the
// photograph's centre and show all four borders. Returns false when they aren't found.
inline bool scanPage(const uint8_t* photo, uint32_t width, uint32_t height, uint8_t* page, uint32_t pageWidth,
                     uint32_t pageHeight)
{
    // The borders are sought in a reduced photo, which is fast, and where text is too small for long lines.
    const float scale = std::max(1.f, float(std::max(width, height)) / 640);
    const uint32_t w = uint32_t(float(width) / scale), h = uint32_t(float(height) / scale);
    std::vector<uint8_t> reduced(w * h), edges(w * h), nearEdges(w * h);
    std::vector<int16_t> gx(w * h), gy(w * h);
    nmbScaleu8(photo, width, height, 0, reduced.data(), w, h, 0, NIMBRO_INTERP_AREA);
    nmbFilterCannyu8(reduced.data(), w, h, 0, 3, 40, 80, 0, edges.data(), 0, gx.data(), gy.data(), 0);

    // The page is brighter than the ground, so edges that get brighter outwards aren't its borders.
    const float centreX = float(w) / 2, centreY = float(h) / 2;
    for (uint32_t i = 0; i < w * h; ++i)
        if (gx[i] * (float(i % w) - centreX) + gy[i] * (float(i / w) - centreY) > 0)
            edges[i] = 0;
    std::vector<nmbLineSegment> lines(2000); // more than a picture of this size can have
    uint32_t count = 0;
    nmbHoughLineu8(edges.data(), w, h, 0, 0.5f, uint32_t(lines.size()), &count, lines.data());
    lines.resize(count);

    struct Line {
        float place; // where the line crosses the photo's middle row or column, in pixels from the centre
        float lean;  // how much the line is tilted: dx / dy of an upright one, dy / dx of a level one
    };
    std::vector<Line> sides[4]; // the long lines above the centre, to its right, below and to its left
    for (const nmbLineSegment& line : lines) {
        const float dx = line.x2 - line.x1, dy = line.y2 - line.y1;
        const float x = line.x1 - centreX, y = line.y1 - centreY;
        if (std::hypot(dx, dy) < std::min(centreX, centreY) / 2)
            continue;
        if (std::abs(dy) > std::abs(dx))
            sides[x - y * dx / dy < 0 ? 3 : 1].push_back({x - y * dx / dy, dx / dy});
        else
            sides[y - x * dy / dx < 0 ? 0 : 2].push_back({y - x * dy / dx, dy / dx});
    }
    for (std::vector<Line>& side : sides)
        std::sort(side.begin(), side.end(),
                  [](const Line& a, const Line& b) { return std::abs(a.place) < std::abs(b.place); });

    // Begins with the outermost lines. As long as a side of their quadrilateral has gaps, which a border of
    // the page hasn't, the line with the most gaps is replaced by the next one.
    nmbFilterDilateNxNu8(edges.data(), w, h, 0, 5, nearEdges.data(), 0);
    float corners[8]; // clockwise from the upper left one
    for (int gaps = 100, worst = 0; gaps > 30;) {
        for (int i = 0; i < 4; ++i) {
            const std::vector<Line>&levels = sides[i / 2 * 2], &uprights = sides[i % 3 ? 1 : 3];
            if (levels.empty() || uprights.empty())
                return false;
            const auto [row, fall] = levels.back();
            const auto [column, lean] = uprights.back();
            const float y = (row + fall * column) / (1 - fall * lean);
            corners[2 * i] = centreX + column + lean * y;
            corners[2 * i + 1] = centreY + y;
        }
        gaps = 0;
        for (int i = 0; i < 4; ++i) {
            const float *from = corners + 2 * i, *to = corners + 2 * ((i + 1) % 4);
            int missing = 0; // in percent
            for (int k = 0; k < 100; ++k) {
                const float x = from[0] + (to[0] - from[0]) * float(k) / 100;
                const float y = from[1] + (to[1] - from[1]) * float(k) / 100;
                missing += !(x >= 0 && y >= 0 && x < float(w) && y < float(h) &&
                             nearEdges[uint32_t(y) * w + uint32_t(x)]);
            }
            if (missing > gaps)
                gaps = missing, worst = i;
        }
        if (gaps > 30)
            sides[worst].pop_back();
    }

    // A warp takes the transform from its result to its source: here from the page to the photograph.
    for (int i = 0; i < 8; i += 2) {
        corners[i] = (corners[i] + 0.5f) * float(width) / float(w) - 0.5f;
        corners[i + 1] = (corners[i + 1] + 0.5f) * float(height) / float(h) - 0.5f;
    }
    const float lastX = float(pageWidth - 1), lastY = float(pageHeight - 1);
    const float upright[] = {0, 0, lastX, 0, lastX, lastY, 0, lastY};
    float toPhoto[9];
    nmbGetPerspectiveTransformf32(upright, corners, toPhoto);
    std::vector<uint8_t> flat(std::size_t(pageWidth) * pageHeight), light(flat.size());
    nmbWarpPerspectiveu8_v2(photo, width, height, 0, flat.data(), pageWidth, pageHeight, 0, toPhoto);

    // Each pixel is compared with the mean of its surroundings, so that shadows don't matter. These are wider
    // than the strokes of a heading, which would come out hollow otherwise.
    uint8_t coarse[16 * 16];
    nmbScaleu8(flat.data(), pageWidth, pageHeight, 0, coarse, 16, 16, 0, NIMBRO_INTERP_AREA);
    nmbScaleu8(coarse, 16, 16, 0, light.data(), pageWidth, pageHeight, 0, NIMBRO_INTERP_BILINEAR);
    for (std::size_t i = 0; i < flat.size(); ++i)
        page[i] = flat[i] * 100 < light[i] * 85 ? 0 : 255;
    return true;
}
