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

// Finds the corners of the page in the photograph: x and y of the upper left one, then clockwise. The
// arguments and what the photograph must show are the same as for scanPage() below.
inline bool findPage(const uint8_t* photo, uint32_t width, uint32_t height, float corners[8])
{
    // The borders are sought in a reduced photo. That is fast, and text is too small there to form long
    // lines.
    const float scale = std::max(1.f, float(std::max(width, height)) / 640);
    const uint32_t w = uint32_t(float(width) / scale), h = uint32_t(float(height) / scale);
    std::vector<uint8_t> reduced(w * h), edges(w * h), nearEdges(w * h);
    std::vector<int16_t> gx(w * h), gy(w * h);
    nmbScaleu8(photo, width, height, 0, reduced.data(), w, h, 0, NIMBRO_INTERP_AREA);
    nmbFilterCannyu8(reduced.data(), w, h, 0, 3, 40, 80, 0, edges.data(), 0, gx.data(), gy.data(), 0);

    // At the page's borders the photo gets darker outwards. Half of the edges in text, and the outer edge of
    // the page's shadow, get brighter: they are removed.
    const float centreX = float(w) / 2, centreY = float(h) / 2;
    for (uint32_t i = 0; i < w * h; ++i)
        if (gx[i] * (float(i % w) - centreX) + gy[i] * (float(i / w) - centreY) > 0)
            edges[i] = 0;
    std::vector<nmbLineSegment> lines(1200); // three for each tile of 32 x 32 pixels: no photo has more
    uint32_t count = 0;
    nmbHoughLineu8(edges.data(), w, h, 0, 0.5f, uint32_t(lines.size()), &count, lines.data());
    lines.resize(count);

    struct Line {
        float place; // where the line crosses the photo's middle row or column, in pixels from the centre
        float lean;  // how much the line is tilted: dx / dy of an upright one, dy / dx of a level one
    };
    std::vector<Line> sides[4]; // long lines above the centre, to its right, below and to its left
    for (const nmbLineSegment& line : lines) {
        const float dx = line.x2 - line.x1, dy = line.y2 - line.y1;
        const float x = line.x1 - centreX, y = line.y1 - centreY;
        if (std::hypot(dx, dy) < std::min(centreX, centreY) / 2)
            continue;
        const bool upright = std::abs(dy) > std::abs(dx);
        const Line found = upright ? Line{x - y * dx / dy, dx / dy} : Line{y - x * dy / dx, dy / dx};
        sides[upright ? (found.place < 0 ? 3 : 1) : (found.place < 0 ? 0 : 2)].push_back(found);
    }
    for (std::vector<Line>& side : sides)
        std::sort(side.begin(), side.end(),
                  [](const Line& a, const Line& b) { return std::abs(a.place) < std::abs(b.place); });

    // The outermost lines are tried first. A border of the page has edges all the way from corner to corner,
    // or nearly so. While some line has gaps of more than 30 %, the one with the most is given up for the
    // next line on its side.
    nmbFilterDilateNxNu8(edges.data(), w, h, 0, 5, nearEdges.data(), 0);
    for (int gaps = 100, worst = 0; gaps > 30;) {
        for (int i = 0; i < 4; ++i) {
            const std::vector<Line>& levels = sides[i / 2 * 2];
            const std::vector<Line>& uprights = sides[i % 3 ? 1 : 3];
            if (levels.empty() || uprights.empty())
                return false;
            const Line level = levels.back(), upright = uprights.back();
            const float y = (level.place + level.lean * upright.place) / (1 - level.lean * upright.lean);
            corners[2 * i] = centreX + upright.place + upright.lean * y;
            corners[2 * i + 1] = centreY + y;
        }
        gaps = 0;
        for (int i = 0; i < 4; ++i) {
            const float *from = corners + 2 * i, *to = corners + 2 * ((i + 1) % 4);
            int missing = 0;
            for (int percent = 0; percent < 100; ++percent) {
                const float x = from[0] + (to[0] - from[0]) * float(percent) / 100;
                const float y = from[1] + (to[1] - from[1]) * float(percent) / 100;
                const bool inside = x >= 0 && y >= 0 && x < float(w) && y < float(h);
                missing += !inside || !nearEdges[uint32_t(y) * w + uint32_t(x)];
            }
            if (missing > gaps)
                gaps = missing, worst = i;
        }
        if (gaps > 30)
            sides[worst].pop_back();
    }

    for (int i = 0; i < 8; i += 2) {
        corners[i] = (corners[i] + 0.5f) * float(width) / float(w) - 0.5f;
        corners[i + 1] = (corners[i + 1] + 0.5f) * float(height) / float(h) - 0.5f;
    }
    return true;
}

// Photograph and page are grey levels in packed rows. The page must lie on a plain ground that is darker,
// cover the photograph's centre and show all four borders. It is scanned as it lies there: if it lies on its
// side, give it more width than height. Returns false when the borders aren't found.
inline bool scanPage(const uint8_t* photo, uint32_t width, uint32_t height, uint8_t* page, uint32_t pageWidth,
                     uint32_t pageHeight)
{
    float corners[8];
    if (!findPage(photo, width, height, corners))
        return false;

    // A warp takes the transform from its result to its source: here from the page to the photograph.
    // The page's borders come to lie a pixel outside the scan, which would otherwise show some of the ground.
    const float right = float(pageWidth), below = float(pageHeight);
    const float upright[] = {-1, -1, right, -1, right, below, -1, below};
    float toPhoto[9];
    nmbGetPerspectiveTransformf32(upright, corners, toPhoto);
    std::vector<uint8_t> flat(std::size_t(pageWidth) * pageHeight), smooth(flat.size()), light(flat.size());
    nmbWarpPerspectiveu8_v2(photo, width, height, 0, flat.data(), pageWidth, pageHeight, 0, toPhoto);
    nmbFilterGaussian3x3u8_v2(flat.data(), pageWidth, pageHeight, 0, smooth.data(), 0, 1); // less noise

    // Ink is darker than the mean of its surroundings, in shadows, too. For fine text these are 11 x 11
    // pixels. The thick strokes of a heading would fill them and come out hollow, so they are also compared
    // with the mean of a larger part of the page: the page is reduced to 8 x 8 pixels and enlarged again.
    nmbAdaptiveThresholdMean11x11u8(smooth.data(), pageWidth, pageHeight, 0, 255, 0, 9, page, 0);
    uint8_t means[8 * 8];
    nmbScaleu8(smooth.data(), pageWidth, pageHeight, 0, means, 8, 8, 0, NIMBRO_INTERP_AREA);
    nmbScaleu8(means, 8, 8, 0, light.data(), pageWidth, pageHeight, 0, NIMBRO_INTERP_BILINEAR);
    for (std::size_t i = 0; i < smooth.size(); ++i)
        if (float(smooth[i]) < 0.7f * float(light[i]))
            page[i] = 0;
    return true;
}
