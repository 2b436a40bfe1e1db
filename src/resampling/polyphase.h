// Enlargement with a polyphase filter: four taps along each axis, for 32 phases between two pixels
#pragma once

#include "core/rows.h"
#include "core/scratch.h"

#include <algorithm>

namespace nmb::resampling {

// ---- The filter: cubic convolution with a = -1/2. Taps are in units of 1/512.

struct PhaseTaps {
    int16_t tap[4];
};

struct PhaseTable {
    PhaseTaps phase[32];

    constexpr PhaseTable() : phase()
    {
        for (int t = 0; t <= 16; ++t) {
            const int first = (-t * t * t + 64 * t * t - 1024 * t) / 128;
            const int third = (-3 * t * t * t + 128 * t * t + 1024 * t) / 128;
            const int fourth = (t * t * t - 32 * t * t) / 128;
            const int taps[] = {first, 512 - first - third - fourth, third, fourth};
            for (int i = 0; i < 4; ++i) {
                phase[t].tap[i] = static_cast<int16_t>(taps[i]);
                if (t && t < 16)
                    phase[32 - t].tap[3 - i] = static_cast<int16_t>(taps[i]);
            }
        }
    }
};
inline constexpr PhaseTable phases;

inline uint8_t applyTaps(const PhaseTaps& taps, int a, int b, int c, int d)
{
    const int sum = a * taps.tap[0] + b * taps.tap[1] + c * taps.tap[2] + d * taps.tap[3];
    return static_cast<uint8_t>(std::clamp((sum + 256) >> 9, 0, 255));
}

// Where to filter for a source position: the first of four source pixels, and their taps. Positions have 17
// fractional bits; 1 << 17 is the centre of the first pixel.
struct TapPosition {
    int32_t first; // source pixel of the first tap
    const PhaseTaps& taps;

    explicit TapPosition(int32_t position)
        : first((position < 0 ? (position >> 17) + 1 : (position + 2048) >> 17) - 2),
          taps(phases.phase[((position >> 11 & 63) + 1) / 2 % 32])
    {
    }
};

struct TapSteps {
    int32_t start, step;

    TapSteps(uint32_t src, uint32_t dst)
        : start(static_cast<int32_t>(((src << 17) / dst + (1 << 17)) >> 1)),
          step(static_cast<int32_t>((src << 17) / dst))
    {
    }

    TapPosition operator()(uint32_t i) const { return TapPosition(start + static_cast<int32_t>(i) * step); }
};

// ---- The image. It is filtered down the columns first, to one line for each channel. Filter is a class with
// the loops of one variant. It has
//
//     lines()                           memory for the lines, or null if there is none
//     down(four rows, taps, lines, n)   filters down n columns
//     across(lines, to)                 filters along the lines to a row of the result
//
// The first and the last pixel of a line are repeated beyond its ends, lineBegin times each. A line takes
// lineMargin bytes more than its row has columns, so that vectors can be loaded from the shortest one, too.
constexpr uint32_t lineBegin = 2, lineMargin = 20;

template <size_t Channels>
constexpr Size bytesOfLines(uint32_t width)
{
    return Channels * (Size(width) + lineMargin);
}

template <size_t Channels, class Filter>
void enlarge(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
             uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    const Plane from{src, srcStride ? srcStride : uint32_t(Channels * srcWidth)};
    const Plane to{dst, dstStride ? dstStride : uint32_t(Channels * dstWidth)};
    const Filter filter(TapSteps(srcWidth, dstWidth), srcWidth, dstWidth);
    if (!filter.lines())
        return;
    uint8_t* lines[Channels];
    for (size_t c = 0; c < Channels; ++c)
        lines[c] = filter.lines() + c * (srcWidth + lineMargin) + lineBegin;

    TapSteps steps(srcHeight, dstHeight);
    // Interleaved chroma is sampled higher up in the source than a single channel: by 1/2 row if the heights
    // are equal, by up to 3/4 row when enlarged. Results must keep this shift.
    if (Channels == 2)
        steps.start = (steps.step + steps.start - 0x20800) >> 1;
    for (uint32_t y = 0; y < dstHeight; ++y) {
        const TapPosition position = steps(y);
        const uint8_t* rows[4];
        for (int32_t i = 0; i < 4; ++i)
            rows[i] =
                from.row(static_cast<size_t>(std::clamp(position.first + i, 0, int32_t(srcHeight) - 1)));
        filter.down(rows, position.taps, lines, srcWidth);
        for (uint8_t* line : lines) {
            std::fill_n(line - lineBegin, lineBegin, line[0]);
            std::fill_n(line + srcWidth, lineBegin, line[srcWidth - 1]);
        }
        filter.across(lines, to.row(y));
    }
}

} // namespace nmb::resampling
