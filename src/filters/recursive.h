// The recursive bilateral filter, for the portable and the vector variant: each pixel takes over part of the
// one before it, first along the rows and then along the columns, in both directions. Steps is a class with
// the variant's code for rows of n pixels:
//
//     acrossFour(n, from, to, links, work, pixels)   smooths the rows from[0] to from[3] in both directions;
//                                                    "to" gets them as packed rows of floats. "work" and
//                                                    "pixels" are buffers for four rows.
//     follow(n, to, row, links, before)              smooths a row down or up the columns: mixes it with
//                                                    "before", the smoothed row next to it, which has the
//                                                    share links[x]
//     mean(n, to, a, b)                              writes the means of two rows as bytes, rounded
#pragma once

#include "core/rows.h"
#include "core/scratch.h"
#include "filters/bilateral.h"
#include "lanes/blocks.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace nmb::filters {

// Element i is the link, from 0 to 1, of neighbours whose grey levels differ by i. Links multiplies it by a
// factor for their distance.
inline std::array<float, 256> linksByDifference(float sigmaColor)
{
    std::array<float, 256> links;
    const float scale = 1.0f / (sigmaColor * 255.0f);
    for (int i = 0; i < 256; ++i)
        links[size_t(i)] = fastExp(i ? scale * float(-i) * 1.442695f : 0);
    return links;
}

// links(a, b) is the share, from 0 to 1, that a pixel of grey level a takes over from a neighbour of grey
// level b. The larger their difference, the smaller the share.
class Links {
public:
    Links(const std::array<float, 256>& byDifference, float size, float sigmaSpace)
    {
        const float along = fastExp(-1.4142f / (size * sigmaSpace) * 1.442695f);
        for (size_t i = 0; i < 256; ++i)
            links_[255 - i] = links_[255 + i] = along * byDifference[i];
    }

    float operator()(uint8_t a, uint8_t b) const { return links_[255 + a - b]; }

    // Sets to[i] to the share that pixel a[i] takes over from b[i].
    void between(size_t n, const uint8_t* a, const uint8_t* b, float* to) const
    {
        constexpr size_t part = 64;
        uint8_t differences[part];
        for (size_t from = 0; from < n; from += part) {
            const size_t count = std::min(part, n - from);
            for (size_t i = 0; i < count; ++i)
                differences[i] =
                    uint8_t(std::max(a[from + i], b[from + i]) - std::min(a[from + i], b[from + i]));
            lookUpFloats(count, links_ + 255, differences, to + from);
        }
    }

private:
    float links_[511];
};

// Smooths a few rows along their pixels, in both directions. They are smoothed together, since in a single
// row each pixel has to wait for the one before it. The rows of the result are packed.
template <int rows>
void smoothAcross(size_t n, const uint8_t* const* from, float* to, const Links& links)
{
    float state[rows];
    for (size_t i = 0; i < rows; ++i)
        to[i * n] = state[i] = from[i][0];
    for (size_t x = 1; x < n; ++x)
        for (size_t i = 0; i < rows; ++i) {
            const float link = links(from[i][x], from[i][x - 1]);
            to[i * n + x] = state[i] = state[i] * link + float(from[i][x]) * (1 - link);
        }
    for (size_t i = 0; i < rows; ++i) {
        state[i] = from[i][n - 1];
        to[i * n + n - 1] = (to[i * n + n - 1] + state[i]) * 0.5f;
    }
    for (size_t x = n - 1; x-- > 0;)
        for (size_t i = 0; i < rows; ++i) {
            const float link = links(from[i][x], from[i][x + 1]);
            state[i] = state[i] * link + float(from[i][x]) * (1 - link);
            to[i * n + x] = (to[i * n + x] + state[i]) * 0.5f;
        }
}

template <class Steps>
nmbResult smoothRecursively(const uint8_t* source, uint32_t width, uint32_t height, uint32_t srcStride,
                            uint8_t* result, uint32_t dstStride, float sigmaColor, float sigmaSpace)
{
    const Plane src(source, srcStride);
    const Plane dst(result, dstStride);
    const Scratch<float> smoothed(Size(width) * height); // the image, smoothed along its rows
    if (!smoothed)
        return NIMBRO_RESULT_NO_MEMORY;
    const Scratch<float> forward(Size(width) * height); // the image, smoothed along rows and then down
    if (!forward)
        return NIMBRO_RESULT_NO_MEMORY;
    // Two rows: the smoothed row below, and for each pixel of a row its link to the one above or below
    const Scratch<float> state(Size(width) * 2);
    if (!state)
        return NIMBRO_RESULT_NO_MEMORY;

    const auto byDifference = linksByDifference(sigmaColor);
    const Links across(byDifference, float(width), sigmaSpace), down(byDifference, float(height), sigmaSpace);
    const size_t n = width;
    float* const links = state + n;
    for (size_t top = 0, end; top < height; top = end) {
        constexpr size_t most = 4;
        const uint8_t* from[most];
        for (size_t i = 0; i < most; ++i)
            from[i] = src.row(std::min<size_t>(top + i, height - 1));
        float* const to = smoothed + top * n;
        end = top + most <= height ? top + most : top + 1;
        if (end == top + most)
            Steps::acrossFour(n, from, to, across, forward + top * n, reinterpret_cast<uint8_t*>(+state));
        else
            smoothAcross<1>(n, from, to, across);
        for (size_t y = top; y < end; ++y) {
            float* const row = forward + y * n;
            if (y == 0) {
                std::copy_n(+smoothed, n, row);
                continue;
            }
            down.between(n, src.row(y), src.row(y - 1), links);
            Steps::follow(n, row, smoothed + y * n, links, row - n);
        }
    }

    // Smooths from bottom to top. "state" is the smoothed row below. For the last row, which has none, it is
    // a copy of that row, and links of 1 take it over unchanged. dst may overlap src, whose pixels the links
    // still need, so results wait in "smoothed" until the end.
    const auto pixelsOf = [&](size_t y) { return reinterpret_cast<uint8_t*>(smoothed + y * n); };
    std::copy_n(smoothed + (height - 1) * n, n, +state);
    std::fill_n(links, n, 1.0f);
    for (size_t y = height; y-- > 0;) {
        // The loops prefetch only what follows in memory, while here the row above comes next.
        const size_t next = (y ? y - 1 : 0) * n;
        prefetchAhead<192, 0>(smoothed + next);
        prefetchAhead<192, 0>(forward + next);
        Steps::follow(n, +state, smoothed + y * n, links, +state);
        if (y > 0)
            down.between(n, src.row(y - 1), src.row(y), links);
        Steps::mean(n, pixelsOf(y), forward + y * n, state);
    }
    for (size_t y = 0; y < height; ++y)
        copyRow(dst.row(y), pixelsOf(y), n);
    return NIMBRO_RESULT_OK;
}

} // namespace nmb::filters
