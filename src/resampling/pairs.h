// Gathers pixels from any places of an image into vectors, alone or with their neighbours.
#pragma once

#include "lanes/numbers.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>

namespace nmb::resampling {

// Reads a word from any address. The intrinsics that load a single lane would let the compiler assume an
// aligned one.
template <class Word>
Word readWord(const uint8_t* from)
{
    Word word;
    memcpy(&word, from, sizeof word);
    return word;
}

// Eight pixels, one at each offset (first), and their right neighbours (second)
struct Pairs {
    uint8x8_t first, second;

    Pairs(const uint8_t* from, const uint32_t* offsets)
    {
        uint16x8_t pairs = vdupq_n_u16(0);
        pairs = vsetq_lane_u16(readWord<uint16_t>(from + offsets[0]), pairs, 0);
        pairs = vsetq_lane_u16(readWord<uint16_t>(from + offsets[1]), pairs, 1);
        pairs = vsetq_lane_u16(readWord<uint16_t>(from + offsets[2]), pairs, 2);
        pairs = vsetq_lane_u16(readWord<uint16_t>(from + offsets[3]), pairs, 3);
        pairs = vsetq_lane_u16(readWord<uint16_t>(from + offsets[4]), pairs, 4);
        pairs = vsetq_lane_u16(readWord<uint16_t>(from + offsets[5]), pairs, 5);
        pairs = vsetq_lane_u16(readWord<uint16_t>(from + offsets[6]), pairs, 6);
        pairs = vsetq_lane_u16(readWord<uint16_t>(from + offsets[7]), pairs, 7);
        first = vmovn_u16(pairs);
        second = vshrn_n_u16(pairs, 8);
    }
};

// Loads eight pixels, one at each offset.
inline uint8x8_t gather(const uint8_t* from, const uint32_t* offsets)
{
    uint8x8_t pixels = vdup_n_u8(0);
    pixels = vld1_lane_u8(from + offsets[0], pixels, 0);
    pixels = vld1_lane_u8(from + offsets[1], pixels, 1);
    pixels = vld1_lane_u8(from + offsets[2], pixels, 2);
    pixels = vld1_lane_u8(from + offsets[3], pixels, 3);
    pixels = vld1_lane_u8(from + offsets[4], pixels, 4);
    pixels = vld1_lane_u8(from + offsets[5], pixels, 5);
    pixels = vld1_lane_u8(from + offsets[6], pixels, 6);
    return vld1_lane_u8(from + offsets[7], pixels, 7);
}

// How many pixel offsets are calculated and stored before the first of these pixels is loaded. Loading an
// offset right after the vector unit has stored it would stall the processor.
constexpr size_t pointsAhead = 64;

// Calls part(first, n) for pieces of a row, each of up to pointsAhead columns and a multiple of four. Returns
// the first of the up to three columns that are left.
template <class Part>
size_t eachPart(size_t width, Part&& part)
{
    const size_t whole = width - width % 4;
    for (size_t x = 0; x < whole; x += pointsAhead)
        part(x, std::min(pointsAhead, whole - x));
    return whole;
}

// Calls part(first, n) for pieces that cover the columns begin <= x < end, each of Least to pointsAhead
// columns. The last piece may overlap the one before it. Returns false, without a call, for fewer than Least
// columns.
template <size_t Least = 8, class Part>
bool coverParts(size_t begin, size_t end, Part&& part)
{
    if (end < begin + Least)
        return false;
    for (; begin < end; begin += pointsAhead) {
        begin = std::min(begin, end - Least);
        part(begin, std::min(pointsAhead, end - begin));
    }
    return true;
}

// Calls block(i) for blocks of eight that together cover n points, at least eight. The last one may overlap
// the one before it. Unlike coverBlocks() it has only one call of "block", so that the compiler inlines long
// ones, too.
template <class Block>
void eachEight(size_t n, Block&& block)
{
    for (size_t i = 0; i < n; i += 8)
        block(std::min(i, n - 8));
}

// Points between source pixels: for each the offset of the pixel to its upper left, and how far it lies from
// there towards the right and the lower neighbour
struct FloatPoints {
    uint32_t offsets[pointsAhead];
    float x[pointsAhead], y[pointsAhead]; // fractions, 0 to 1

    // Stores the source positions of points i to i + 3. The image must have at least 2 x 2 pixels. Positions
    // on the last column or row are stored as the one before it with a fraction of 1, so that all four
    // neighbours exist.
    void set(size_t i, float32x4_t column, float32x4_t row, uint32_t width, uint32_t height, uint32_t stride)
    {
        const auto pixel = [](float32x4_t position, uint32_t size) {
            return vminq_s32(vmaxq_s32(vcvtq_s32_f32(position), vdupq_n_s32(0)),
                             vdupq_n_s32(static_cast<int32_t>(size - 2)));
        };
        const int32x4_t left = pixel(column, width), top = pixel(row, height);
        vst1q_u32(offsets + i, vmlaq_n_u32(vreinterpretq_u32_s32(left), vreinterpretq_u32_s32(top), stride));
        vst1q_f32(x + i, vsubq_f32(column, vcvtq_f32_s32(left)));
        vst1q_f32(y + i, vsubq_f32(row, vcvtq_f32_s32(top)));
    }

    // Interpolates the source at points i to i + 7 and rounds down.
    uint8x8_t sample(size_t i, const uint8_t* src, uint32_t stride) const
    {
        const Pairs top(src, offsets + i), bottom(src + stride, offsets + i);
        const auto half = [&](size_t at, auto&& part) {
            const auto widen = [&](uint8x8_t bytes) { return part(vreinterpretq_s16_u16(vmovl_u8(bytes))); };
            const auto across = [&](const Pairs& pairs) {
                const int16x4_t first = widen(pairs.first);
                const float32x4_t step = vcvtq_f32_s32(vsubl_s16(widen(pairs.second), first));
                return vaddq_f32(vcvtq_f32_s32(vmovl_s16(first)), vmulq_f32(vld1q_f32(x + at), step));
            };
            const float32x4_t above = across(top), below = across(bottom);
            return truncated(vaddq_f32(above, vmulq_f32(vld1q_f32(y + at), vsubq_f32(below, above))));
        };
        return vmovn_u16(vcombine_u16(half(i, [](int16x8_t a) { return vget_low_s16(a); }),
                                      half(i + 4, [](int16x8_t a) { return vget_high_s16(a); })));
    }
};

} // namespace nmb::resampling
