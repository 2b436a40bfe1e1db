// Columns that are picked out of a row, in vectors.
#pragma once

#include "core/rows.h"
#include "lanes/neon.h"

#include <algorithm>

namespace nmb::resampling {

// Eight columns in ascending order, as the vector unit looks them up among sixteen.
struct Window {
    uint32_t begin;
    uint8_t columns[8];

    // A column that lies "ahead" of those named. Behind the sixteen it is 0.
    uint8x8_t pick(const uint8_t* row, uint8_t ahead = 0) const { return pick(load(row), ahead); }

    uint8x8x2_t load(const uint8_t* row) const
    {
        const uint8x16_t bytes = vld1q_u8(row + begin);
        return {{vget_low_u8(bytes), vget_high_u8(bytes)}};
    }

    uint8x8_t pick(const uint8x8x2_t& bytes, uint8_t ahead = 0) const
    {
        return vtbl2_u8(bytes, vadd_u8(vld1_u8(columns), vdup_n_u8(ahead)));
    }
};

// The windows for a whole row of n columns, each of which column(i) names. The last one ends with the row,
// and so may overlap the one before it.
class Windows {
public:
    Windows() = default;

    // How many they are
    static constexpr uint32_t count(uint32_t n) { return n / 8 + (n % 8 > 0); }

    // In the caller's memory, and with "ahead" as far as pick() will look beyond a column.
    template <class Column>
    Windows(Window* memory, uint32_t n, uint32_t srcWidth, uint32_t ahead, Column&& column)
        : n_(n), windows_(memory), fits_(n >= 8 && srcWidth >= 16)
    {
        for (uint32_t i = 0; fits_ && i < count(n); ++i) {
            const uint32_t x = first(i), begin = std::min(column(x), srcWidth - 16);
            fits_ = std::min(column(x + 7) + ahead, srcWidth - 1) - begin < 16;
            windows_[i].begin = begin;
            for (uint32_t lane = 0; fits_ && lane < 8; ++lane)
                windows_[i].columns[lane] = static_cast<uint8_t>(column(x + lane) - begin);
        }
    }

    // Not for rows of fewer than 16 pixels, nor for results of fewer than 8, nor where the columns lie too
    // far apart.
    explicit operator bool() const { return fits_; }

    // step(x, window for the columns from x on)
    template <class Step>
    void each(Step&& step) const
    {
        for (uint32_t i = 0; i < count(n_); ++i)
            step(first(i), windows_[i]);
    }

private:
    uint32_t first(uint32_t i) const { return std::min(8 * i, n_ - 8); }

    uint32_t n_ = 0;
    Window* windows_ = nullptr;
    bool fits_ = false;
};

// An image of single pixels: that at (x, y) comes from columns[x] in row(y).
template <class Row>
void pickPixels(Plane<const uint8_t> src, uint32_t srcWidth, const uint32_t* columns, Window* memory,
                Plane<uint8_t> dst, uint32_t dstWidth, uint32_t dstHeight, Row&& row)
{
    const Windows windows(memory, dstWidth, srcWidth, 0, [=](uint32_t x) { return columns[x]; });
    for (uint32_t y = 0; y < dstHeight; ++y) {
        const uint8_t* from = src.row(row(y));
        uint8_t* to = dst.row(y);
        if (windows)
            windows.each([=](uint32_t x, const Window& window) { vst1_u8(to + x, window.pick(from)); });
        else
            for (uint32_t x = 0; x < dstWidth; ++x)
                to[x] = from[columns[x]];
    }
}

} // namespace nmb::resampling
