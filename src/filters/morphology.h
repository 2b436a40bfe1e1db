// Dilation and erosion with windows of any size, for both variants. The type Extreme says which: Largest or
// Smallest.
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

// Filters an image. extremes(n, to, from...) sets n pixels to the extremes of the pixels in several rows. The
// frame are the pixels whose window reaches outside the image. Unless frameCounts, windows that lie inside
// the image leave out the pixels in the frame's columns.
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
    // Sets n pixels to the extremes of n windows along a line. Overwrites "line" and "spare".
    void slide(size_t n, uint8_t* to, uint8_t* line, uint8_t* spare, size_t window) const
    {
        if (window < 2)
            memcpy(to, line, n);
        // The extremes of windows of one length give those of windows up to four times as long.
        for (size_t known = 1, next; known < window; known = next) {
            next = std::min(4 * known, window);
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

    // The rows are taken in groups as long as a window. A window that begins within a group covers the rest
    // of the group and the beginning of the next one. The extremes of each rest are made first, from the last
    // row up, and kept in dst.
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
                    extremes_(n, longer, y == group + 1 ? next : beginning, next);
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

    // Sets the frame's upper or lower rows, from y on: all pixels of a column are alike, and so are those of
    // a corner.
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

    // Sets the frame's left or right columns, from x on, between the corners: all pixels of a row are alike.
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
