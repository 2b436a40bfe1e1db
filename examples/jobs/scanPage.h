// Turns the photograph of a page into a scan: upright, and black on white.
//
//     nmbSetOperationMode(nmbModeCpuOnly); // once: the fastest code for this processor
//     std::vector<uint8_t> page(pageWidth * pageHeight);
//     if (scanPage(photo, width, height, page.data(), pageWidth, pageHeight))
//         print(page);
#pragma once

#include <nimbro.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <vector>

// The mean of each pixel's surroundings: the photo is reduced to 8 x 8 pixels and enlarged again.
inline std::vector<uint8_t> surroundings(const std::vector<uint8_t>& photo, uint32_t width, uint32_t height)
{
    uint8_t means[8 * 8] = {};
    std::vector<uint8_t> enlarged(photo.size());
    nmbScaleu8(photo.data(), width, height, 0, means, 8, 8, 0, NIMBRO_INTERP_AREA);
    nmbScaleu8(means, 8, 8, 0, enlarged.data(), width, height, 0, NIMBRO_INTERP_BILINEAR);
    return enlarged;
}

// Finds straight lines in the photo that may be borders of the page, or parts of them.
inline std::vector<nmbLineSegment> findBorderLines(const std::vector<uint8_t>& photo, uint32_t width,
                                                   uint32_t height)
{
    std::vector<uint8_t> edges(photo.size()), lightest(photo.size());
    std::vector<int16_t> gx(photo.size()), gy(photo.size());
    nmbFilterCannyu8(photo.data(), width, height, 0, 3, 50, 100, 0, edges.data(), 0, gx.data(), gy.data(), 0);

    // At the page's borders the photo gets darker outwards. Half of the edges in text, and the outer edge of
    // the page's shadow, get brighter: they are removed. So are edges in the ground near the page, where even
    // the lighter side is darker than the surroundings.
    const std::vector<uint8_t> around = surroundings(photo, width, height);
    nmbFilterDilateNxNu8(photo.data(), width, height, 0, 5, lightest.data(), 0);
    const float centreX = float(width) / 2, centreY = float(height) / 2;
    for (uint32_t i = 0; i < width * height; ++i)
        if (edges[i] && (lightest[i] < around[i] ||
                         gx[i] * (float(i % width) - centreX) + gy[i] * (float(i / width) - centreY) > 0))
            edges[i] = 0;
    std::vector<nmbLineSegment> lines(1200); // three for each tile of 32 x 32 pixels: no photo has more
    uint32_t count = 0;
    nmbHoughLineu8(edges.data(), width, height, 0, 0.5f, uint32_t(lines.size()), &count, lines.data());
    lines.resize(count);
    return lines;
}

// A line across the whole photo: a section of it may be a border of the page. Rows and columns are counted
// from the photo's centre.
struct PageBorder {
    bool upright; // tilted by less than 45 degrees; all other lines are level ones
    float place; // the column where an upright line crosses row 0; the row where a level one crosses column 0
    float lean;  // dx / dy of an upright line, dy / dx of a level one
    float gap;   // rating of a pixel that can't lie on a border: less than 0
    std::vector<float> sums = {0}; // sums[i]: rating of an upright line's first i rows, a level one's columns
    float best = 0;                // rating of the best section

    PageBorder(const nmbLineSegment& line, const std::vector<uint8_t>& photo, uint32_t width, uint32_t height,
               float gapRating)
        : gap(gapRating)
    {
        const float dx = line.x2 - line.x1, dy = line.y2 - line.y1;
        const float x1 = line.x1 - float(width) / 2, y1 = line.y1 - float(height) / 2;
        upright = std::abs(dy) > std::abs(dx);
        lean = upright ? dx / dy : dy / dx;
        place = upright ? x1 - y1 * lean : y1 - x1 * lean;

        // Inside a border the photo is lighter than outside. Boards and tiles have such lines, too, but are
        // darker than the page: a pixel's rating is the grey level inside.
        const uint32_t length = upright ? height : width, breadth = upright ? width : height;
        const int fourPixels = upright ? 4 : 4 * int(width), outwards = place < 0 ? -fourPixels : fourPixels;
        float lowest = 0;
        for (uint32_t i = 0; i < length; ++i) {
            const float across = place + lean * (float(i) - float(length) / 2) + float(breadth) / 2 + 0.5f;
            float rating = gap;
            if (across >= 4 && across < float(breadth) - 4) {
                const uint32_t x = upright ? uint32_t(across) : i, y = upright ? i : uint32_t(across);
                const uint8_t* pixel = &photo[y * width + x];
                if (pixel[-outwards] >= pixel[outwards] + 10)
                    rating = pixel[-outwards];
            }
            sums.push_back(sums.back() + rating);
            lowest = std::min(lowest, sums.back());
            best = std::max(best, sums.back() - lowest);
        }
    }

    // Rates the section between two rows of an upright line, or two columns of a level one. A border of the
    // page has more than 0, even if a fifth of it is hidden. What lies outside the photo is a gap.
    float rate(float from, float to) const
    {
        if (!(from < to)) // also when one is NaN, because the lines don't meet
            return gap;
        const float end = float(sums.size() - 1);
        const float first = std::clamp(from + end / 2, 0.f, end), last = std::clamp(to + end / 2, 0.f, end);
        return sums[uint32_t(last)] - sums[uint32_t(first)] + gap * (to - from - (last - first));
    }
};

// Finds the lines that may be the page's upper, right, lower and left border: the best eight for each.
inline std::array<std::vector<PageBorder>, 4> findBorders(const std::vector<uint8_t>& photo, uint32_t width,
                                                          uint32_t height)
{
    const float gap = -4 * float(std::accumulate(photo.begin(), photo.end(), 0u)) / float(photo.size());
    std::array<std::vector<PageBorder>, 4> sides;
    for (const nmbLineSegment& line : findBorderLines(photo, width, height))
        if (std::hypot(line.x2 - line.x1, line.y2 - line.y1) >= float(std::min(width, height)) / 8) {
            PageBorder border(line, photo, width, height, gap);
            const std::size_t side = border.upright ? (border.place < 0 ? 3 : 1) : (border.place < 0 ? 0 : 2);
            sides[side].push_back(std::move(border));
        }
    for (std::vector<PageBorder>& side : sides) {
        std::sort(side.begin(), side.end(),
                  [](const PageBorder& a, const PageBorder& b) { return a.best > b.best; });
        if (side.size() > 8)
            side.erase(side.begin() + 8, side.end());
    }
    return sides;
}

// Finds the corners of the page in the photograph: x and y of the upper left one, then clockwise. The
// arguments and what the photograph must show are the same as for scanPage() below.
inline bool findPage(const uint8_t* photo, uint32_t width, uint32_t height, float corners[8])
{
    // The borders are sought in a reduced photo. That is fast, and text is too small there to form long
    // lines.
    const float scale = std::max(1.f, float(std::max(width, height)) / 640);
    const uint32_t w = std::max(1u, uint32_t(float(width) / scale));
    const uint32_t h = std::max(1u, uint32_t(float(height) / scale));
    std::vector<uint8_t> reduced(w * h);
    nmbScaleu8(photo, width, height, 0, reduced.data(), w, h, 0, NIMBRO_INTERP_AREA);
    const std::array<std::vector<PageBorder>, 4> sides = findBorders(reduced, w, h);

    // The page lies between the four lines whose sections from corner to corner have the highest sum.
    const auto meet = [](const PageBorder& level, const PageBorder& upright, float* corner) {
        corner[1] = (level.place + level.lean * upright.place) / (1 - level.lean * upright.lean);
        corner[0] = upright.place + upright.lean * corner[1];
    };
    float best = 0, c[8];
    for (const PageBorder& above : sides[0])
        for (const PageBorder& right : sides[1])
            for (const PageBorder& below : sides[2])
                for (const PageBorder& left : sides[3]) {
                    meet(above, left, c), meet(above, right, c + 2);
                    meet(below, right, c + 4), meet(below, left, c + 6);
                    const float ratings[] = {above.rate(c[0], c[2]), right.rate(c[3], c[5]),
                                             below.rate(c[6], c[4]), left.rate(c[1], c[7])};
                    const float sum = ratings[0] + ratings[1] + ratings[2] + ratings[3];
                    if (sum > best && *std::min_element(ratings, ratings + 4) > 0) {
                        best = sum;
                        std::copy_n(c, 8, corners);
                    }
                }
    for (int i = 0; i < 8 && best > 0; i += 2) {
        corners[i] = (corners[i] + float(w) / 2 + 0.5f) * float(width) / float(w) - 0.5f;
        corners[i + 1] = (corners[i + 1] + float(h) / 2 + 0.5f) * float(height) / float(h) - 0.5f;
    }
    return best > 0;
}

// Photograph and page are grey levels in packed rows. The page must lie on a darker ground, cover the
// photograph's centre and show all four borders. Dark print or a photograph that reaches one of them is taken
// for the ground and cut off. The page is scanned as it lies there: if it lies on its side, give it more
// width than height. Returns false when the borders aren't found.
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
    std::vector<uint8_t> flat(std::size_t(pageWidth) * pageHeight), smooth(flat.size());
    nmbWarpPerspectiveu8_v2(photo, width, height, 0, flat.data(), pageWidth, pageHeight, 0, toPhoto);
    nmbFilterGaussian3x3u8_v2(flat.data(), pageWidth, pageHeight, 0, smooth.data(), 0, 1); // less noise

    // Ink is darker than the mean of its surroundings, in shadows, too. For fine text these are 11 x 11
    // pixels. The thick strokes of a heading would fill them and come out hollow, so they are also compared
    // with the mean of a larger part of the page.
    nmbAdaptiveThresholdMean11x11u8(smooth.data(), pageWidth, pageHeight, 0, 255, 0, 9, page, 0);
    const std::vector<uint8_t> light = surroundings(smooth, pageWidth, pageHeight);
    for (std::size_t i = 0; i < smooth.size(); ++i)
        if (float(smooth[i]) < 0.7f * float(light[i]))
            page[i] = 0;
    return true;
}
