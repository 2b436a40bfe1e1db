// Dilation and erosion with windows of any size: what the portable and the vector variant share. Templates
// have the parameter Extreme: Largest for a dilation, Smallest for an erosion.
#pragma once

#include "core/rows.h"
#include "core/scratch.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace nmb::filters {

struct Largest {
    static constexpr uint8_t neutral = 0;

    uint8_t operator()(uint8_t a, uint8_t b) const { return std::max(a, b); }
};

struct Smallest {
    static constexpr uint8_t neutral = 255;

    uint8_t operator()(uint8_t a, uint8_t b) const { return std::min(a, b); }
};

// The largest or the smallest of several pixels, or of several vectors lane by lane.
template <class Extreme>
constexpr auto extremeOf = [](auto first, auto... others) {
    ((first = Extreme()(first, others)), ...);
    return first;
};

// Filters an image with windows of "size" columns and rows. extremes(n, to, from...) compares
// several rows "from" of n pixels: it sets each to[x] to the largest (or smallest) from[x].
//
// The frame consists of the pixels whose window reaches outside the image. frameCounts is false if the
// windows of all other pixels shall ignore pixels in the frame's left and right columns, as they do in the
// vector variant.
template <class Extreme, class Extremes>
class Windows {
public:
    Windows(Extremes extremes, uint32_t width, uint32_t height, Plane<const uint8_t> src, uint32_t size,
            Plane<uint8_t> dst, bool frameCounts)
        : extremes_(extremes), width_(width), height_(height), size_(size), reach_(size / 2), src_(src),
          dst_(dst), frameCounts_(frameCounts)
    {
    }

    nmbResult run()
    {
        if (reach_ > width_ || reach_ > height_)
            return NIMBRO_RESULT_BAD_ARGUMENT;
        const size_t length = std::max(width_, height_);
        const Scratch<uint8_t> lines(Size(length) * 4);
        if (!lines)
            return NIMBRO_RESULT_NO_MEMORY;
        for (size_t i = 0; i < 4; ++i)
            lines_[i] = lines + i * length;
        if (2 * reach_ < width_ && 2 * reach_ < height_)
            fillInterior();
        if (reach_) {
            fillRows(0);
            fillRows(height_ - reach_);
            fillColumns(0);
            fillColumns(width_ - reach_);
        }
        return NIMBRO_RESULT_OK;
    }

private:
    // Sets to[x] to the extreme of line[x] to line[x + window - 1], for n pixels. Overwrites "line", and
    // "spare", which is as long.
    void slide(size_t n, uint8_t* to, uint8_t* line, uint8_t* spare, size_t window) const
    {
        if (window < 2)
            memcpy(to, line, n);
        // line[x] is the extreme of "known" pixels, from x on. Up to four of these give the extreme of up to
        // four times as many pixels; for small windows three are enough.
        const size_t most = window <= 9 ? 3 : 4;
        for (size_t known = 1, next; known < window; known = next) {
            next = std::min(most * known, window);
            const size_t last = next - known, count = n + window - next;
            uint8_t* const out = next == window ? to : spare;
            if (last <= known)
                extremes_(count, out, line, line + last);
            else if (last <= 2 * known)
                extremes_(count, out, line, line + known, line + last);
            else
                extremes_(count, out, line, line + known, line + 2 * known, line + last);
            std::swap(line, spare);
        }
    }

    // Sets all pixels but the frame. Down the columns, three comparisons for each row are enough, however
    // high the window is. Rows are taken in groups as high as a window, so that a window which begins in a
    // group covers the rest of that group and the beginning of the next one:
    //
    //  1. The extremes of a group's rests are calculated first, from its last row up, and kept in dst.
    //  2. With each further window, the beginning grows by one row.
    //  3. The extreme of a window is that of its rest and its beginning.
    void fillInterior()
    {
        const size_t window = 2 * reach_ + 1, rows = height_ - 2 * reach_, columns = width_ - 2 * reach_;
        const size_t from = frameCounts_ ? 0 : reach_, n = frameCounts_ ? width_ : columns;
        uint8_t *const line = lines_[0], *const spare = lines_[1];
        uint8_t *beginning = lines_[2], *longer = lines_[3];
        const auto source = [&](size_t y) { return src_.row(y) + from; };
        const auto rest = [&](size_t y) { return dst_.row(y + reach_) + from; };
        for (size_t group = 0; group < rows; group += window) {
            const size_t end = std::min(group + window, rows);
            const uint8_t* below = source(group + window - 1);
            for (size_t y = group + window; y-- > group;) {
                uint8_t* const to = y < end ? rest(y) : longer;
                extremes_(n, to, source(y), below);
                below = to;
            }
            for (size_t y = group; y < end; ++y) {
                if (y == group) {
                    memcpy(line + from, rest(y), n);
                } else {
                    const uint8_t* const next = source(y + window - 1);
                    extremes_(n, longer, next, y == group + 1 ? next : beginning);
                    std::swap(beginning, longer);
                    extremes_(n, line + from, rest(y), beginning);
                }
                if (!frameCounts_) {
                    memset(line, Extreme::neutral, reach_);
                    memset(line + width_ - reach_, Extreme::neutral, reach_);
                }
                slide(columns, rest(y) + reach_ - from, line, spare, window);
            }
        }
    }

    // Sets the upper or the lower rows of the frame, reach_ rows from row y on. They are copies of one row:
    // each of its pixels is the extreme of these reach_ source rows in the "size" columns around it. In each
    // corner, all pixels get the extreme of the corner's source pixels.
    void fillRows(size_t y)
    {
        uint8_t *line = lines_[0], *spare = lines_[1], *values = lines_[2];
        memcpy(line, src_.row(y), width_);
        for (size_t i = 1; i < reach_; ++i) {
            extremes_(width_, spare, src_.row(y + i), line);
            std::swap(line, spare);
        }
        const uint8_t left = acrossFrame(line), right = acrossFrame(line + width_ - reach_);
        if (2 * reach_ < width_)
            slide(width_ - 2 * reach_, values + reach_, line, spare, size_);
        memset(values, left, reach_);
        memset(values + width_ - reach_, right, reach_);
        for (size_t i = 0; i < reach_; ++i)
            memcpy(dst_.row(y + i), values, width_);
    }

    // Sets the left or the right columns of the frame, reach_ columns from column x on, without the corners.
    // They are copies of one column: each of its pixels is the extreme of these reach_ source columns in the
    // "size" rows around it.
    void fillColumns(size_t x)
    {
        if (2 * reach_ >= height_)
            return;
        uint8_t *const line = lines_[0], *const spare = lines_[1], *const values = lines_[2];
        for (size_t y = 0; y < height_; ++y)
            line[y] = acrossFrame(src_.row(y) + x);
        slide(height_ - 2 * reach_, values, line, spare, size_);
        for (size_t y = reach_; y < height_ - reach_; ++y)
            memset(dst_.row(y) + x, values[y - reach_], reach_);
    }

    uint8_t acrossFrame(const uint8_t* pixels) const
    {
        uint8_t extreme = Extreme::neutral;
        for (size_t i = 0; i < reach_; ++i)
            extreme = Extreme()(extreme, pixels[i]);
        return extreme;
    }

    const Extremes extremes_;
    const size_t width_, height_, size_, reach_;
    const Plane<const uint8_t> src_;
    const Plane<uint8_t> dst_;
    const bool frameCounts_;
    uint8_t* lines_[4] = {};
};

} // namespace nmb::filters

// Defines a dilation or erosion, or a variant of it. The file that uses this macro must have a template
// inWindows().
#define NMB_WINDOWS(name, argument)                                                                          \
    nmbResult name(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,            \
                   uint32_t knlSize, uint8_t* dst, uint32_t dstStride)                                       \
    {                                                                                                        \
        return inWindows<argument>(srcWidth, srcHeight, {src, srcStride}, knlSize, {dst, dstStride});        \
    }
