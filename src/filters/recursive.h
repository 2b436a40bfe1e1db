// The recursive bilateral filter, for both variants: each pixel takes over part of the one before it, first
// along the rows and then along the columns, once in either direction. Steps has each variant's code for rows
// of n pixels:
//
//     acrossFour(n, from, to, work, links)   smooths four rows; those of "to" are packed, "work" is as large
//     follow(n, to, row, links, before)      mixes a row with the smoothed one before it, by their links
//     mean(n, to, a, b)                      writes the rounded means of two rows
#pragma once

#include "core/rows.h"
#include "core/scratch.h"
#include "filters/bilateral.h"
#include "lanes/blocks.h"

#include <algorithm>
#include <cstring>

namespace nmb::filters {

// How much a pixel takes over from its neighbour, from 0 to 1, by the difference between the two.
class Links {
public:
    Links(float size, float sigmaColor, float sigmaSpace)
    {
        const float along = fastExp(-1.4142f / (size * sigmaSpace) * 1.442695f);
        const float scale = 1.0f / (sigmaColor * 255.0f);
        for (int i = 0; i < 256; ++i)
            links_[255 - i] = links_[255 + i] = along * fastExp(i ? scale * float(-i) * 1.442695f : 0);
    }

    float operator()(uint8_t a, uint8_t b) const { return links_[255 + a - b]; }

private:
    float links_[511];
};

// Smooths several rows at once, as each pixel waits for the one before it. The rows of the result are packed.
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
    const Scratch<float> smoothed(Size(width) * height); // smoothed along the rows
    if (!smoothed)
        return NIMBRO_RESULT_NO_MEMORY;
    const Scratch<float> forward(Size(width) * height); // and then down the columns, from top to bottom
    if (!forward)
        return NIMBRO_RESULT_NO_MEMORY;
    const Scratch<float> state(Size(width) * 2); // the row below, smoothed upwards; and links
    if (!state)
        return NIMBRO_RESULT_NO_MEMORY;

    const Links across(float(width), sigmaColor, sigmaSpace), down(float(height), sigmaColor, sigmaSpace);
    const size_t n = width;
    float* const links = state + n;
    const auto link = [&](const uint8_t* a, const uint8_t* b) {
        // Looks up several links before it stores the first, as each one takes the processor a while.
        moveBlocks<1>(
            n, [&](size_t x) { return down(a[x], b[x]); }, [=](size_t x, float link) { links[x] = link; });
    };
    for (size_t top = 0, end; top < height; top = end) {
        constexpr size_t most = 4;
        const uint8_t* from[most];
        for (size_t i = 0; i < most; ++i)
            from[i] = src.row(std::min<size_t>(top + i, height - 1));
        float* const to = smoothed + top * n;
        end = top + most <= height ? top + most : top + 1;
        if (end == top + most)
            Steps::acrossFour(n, from, to, forward + top * n, across);
        else
            smoothAcross<1>(n, from, to, across);
        for (size_t y = top; y < end; ++y) {
            float* const row = forward + y * n;
            if (y == 0) {
                std::copy_n(+smoothed, n, row);
                continue;
            }
            link(src.row(y), src.row(y - 1));
            Steps::follow(n, row, smoothed + y * n, links, row - n);
        }
    }

    // On the way up the last row comes first: with links of 1 it stays as it is. dst may overlap src, whose
    // rows the links still need, so the pixels are kept in "smoothed" until the end.
    const auto pixelsOf = [&](size_t y) { return reinterpret_cast<uint8_t*>(smoothed + y * n); };
    std::copy_n(smoothed + (height - 1) * n, n, +state);
    std::fill_n(links, n, 1.0f);
    for (size_t y = height; y-- > 0;) {
        Steps::follow(n, +state, smoothed + y * n, links, +state);
        if (y > 0)
            link(src.row(y - 1), src.row(y));
        Steps::mean(n, pixelsOf(y), forward + y * n, state);
    }
    for (size_t y = 0; y < height; ++y)
        memcpy(dst.row(y), pixelsOf(y), n);
    return NIMBRO_RESULT_OK;
}

} // namespace nmb::filters
