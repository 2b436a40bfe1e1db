#include "lanes/blocks.h"
#include "resampling/areas.h"
#include "resampling/columnSums.h"
#include "resampling/eightFloats.h"
#include "resampling/lookUps.h"

#include <algorithm>

namespace nmb::resampling {

namespace {

// Eight neighbouring spans: their weights, and the indices of their first and last pixels in the
// Stretch (lookUps.h) that starts at source column "begin". "inner" are the indices of the pixels after the
// first ones, or 255, for which pick() gives 0, if those are the last ones.
struct SpanWindow {
    float firstWeights[8], lastWeights[8];
    uint32_t begin;
    uint8_t first[8], inner[8], last[8];
};

// Averages the source pixels that each pixel of the result covers, as SpanColumns does, but eight spans at a
// time. Their pixels are picked out of a Stretch (lookUps.h); where eight spans are too wide for it,
// SpanColumns reads them.
class SpanWindows {
public:
    using Table = SpanWindow;
    static uint32_t tables(uint32_t width) { return LookUps::count(width); }

    SpanWindows(const Span* spans, uint32_t n, uint32_t srcWidth, SpanWindow* windows)
        : columns_(spans, n, srcWidth, nullptr), n_(n), windows_(windows)
    {
        for (const uint32_t length : {16, 32})
            if (place(length, srcWidth)) {
                length_ = length;
                break;
            }
    }

    template <class Sum>
    void read(Plane<const uint8_t> src, size_t srcWidth, size_t row, size_t rows, Sum* sums,
              const SpannedRow& to) const
    {
        if (!length_ || rows > mostRows / static_cast<size_t>(mostInner_)) {
            if (rows > 1 && rows <= mostRows && sumRows(src, srcWidth, row, rows, sums))
                return columns_.read<Sum>(sums, to);
            return columns_.read(src, srcWidth, row, rows, sums, to);
        }
        const uint8_t* const from = src.row(row);
        if (length_ == 16)
            lookUp<16>(from, src.stride, rows, to);
        else
            lookUp<32>(from, src.stride, rows, to);
    }

    // If only one axis is reduced, the weights of the other one are applied last. This rounds differently
    // from the portable variant.
    void average(const SpannedRows& rows, uint8_t* to) const
    {
        if (!rows.reducesRows)
            averageAcross(rows, to);
        else if (!rows.reducesColumns)
            averageDown(rows, to);
        else if (rows.hasMiddle())
            averageBoth<true>(rows, to);
        else
            averageBoth<false>(rows, to);
    }

private:
    // Writes the sum of the source rows row to row + rows - 1 to "sums". Returns false, with nothing written,
    // for rows that are too short and for sums of 64 bits.
    template <class Sum>
    static bool sumRows(Plane<const uint8_t> src, size_t srcWidth, size_t row, size_t rows, Sum* sums)
    {
        if constexpr (sizeof(Sum) != sizeof(uint32_t))
            return false;
        else
            return coverBlocks<16>(0, srcWidth, [=](size_t x) {
                const uint16x8x2_t columnSums = sumColumns(src.row(row) + x, src.stride, rows);
                for (const size_t half : {0, 1}) {
                    uint32_t* const to = sums + x + 8 * half;
                    vst1q_u32(to, vmovl_u16(vget_low_u16(columnSums.val[half])));
                    vst1q_u32(to + 4, vmovl_u16(vget_high_u16(columnSums.val[half])));
                }
            });
    }

    uint32_t first(uint32_t i) const { return n_ < 8 ? 0 : LookUps::first(n_, i); }

    // Sets all windows, and returns false if a Stretch of this length is too short for one of them.
    bool place(uint32_t length, uint32_t srcWidth)
    {
        bool fits = n_ >= 8 && srcWidth >= length;
        uint8x8_t longest = vdup_n_u8(0);
        for (uint32_t i = 0; i < LookUps::count(n_); ++i) {
            const Span* const spans = columns_.spans + first(i);
            SpanWindow& window = windows_[i];
            const uint32_t begin = fits ? std::min(spans[0].first, srcWidth - length) : 0;
            fits = fits && spans[7].last - begin < length;
            uint16x4_t firsts[2], lasts[2];
            for (size_t half = 0; half < 2; ++half) {
                const uint32x4x4_t four = vld4q_u32(reinterpret_cast<const uint32_t*>(spans + 4 * half));
                firsts[half] = vmovn_u32(vsubq_u32(four.val[0], vdupq_n_u32(begin)));
                lasts[half] = vmovn_u32(vsubq_u32(four.val[1], vdupq_n_u32(begin)));
                vst1q_f32(window.firstWeights + 4 * half, vreinterpretq_f32_u32(four.val[2]));
                vst1q_f32(window.lastWeights + 4 * half, vreinterpretq_f32_u32(four.val[3]));
            }
            const uint8x8_t first = vmovn_u16(vcombine_u16(firsts[0], firsts[1])),
                            last = vmovn_u16(vcombine_u16(lasts[0], lasts[1]));
            window.begin = begin;
            vst1_u8(window.first, first);
            vst1_u8(window.inner, next(first, last));
            vst1_u8(window.last, last);
            longest = vmax_u8(longest, vsub_u8(last, first));
        }
        uint8_t lengths[8];
        vst1_u8(lengths, longest);
        mostInner_ = std::max(*std::max_element(lengths, lengths + 8) - 1, 1);
        return fits;
    }

    // The indices after "place", or 255 where these have reached the last pixels of their spans
    static uint8x8_t next(uint8x8_t place, uint8x8_t last)
    {
        const uint8x8_t next = vqadd_u8(place, vdup_n_u8(1));
        return vorr_u8(next, vcge_u8(next, last));
    }

    template <size_t Length>
    void lookUp(const uint8_t* from, size_t stride, size_t rows, const SpannedRow& to) const
    {
        const int32_t mostInner = mostInner_;
        each([=](uint32_t x, const SpanWindow& window) {
            const uint8x8_t first = vld1_u8(window.first), inner = vld1_u8(window.inner),
                            last = vld1_u8(window.last);
            const uint8_t* at = from + window.begin;
            uint16x8_t firstSum = vdupq_n_u16(0), innerSum = firstSum, lastSum = firstSum;
            for (size_t row = 0; row < rows; ++row, at += stride) {
                const Stretch<Length> stretch(at);
                firstSum = vaddw_u8(firstSum, stretch.pick(first));
                lastSum = vaddw_u8(lastSum, stretch.pick(last));
                uint8x8_t place = inner;
                innerSum = vaddw_u8(innerSum, stretch.pick(place));
                for (int32_t i = 1; i < mostInner; ++i) {
                    place = next(place, last);
                    innerSum = vaddw_u8(innerSum, stretch.pick(place));
                }
            }
            EightFloats(firstSum).store(to.first + x);
            EightFloats(innerSum).store(to.inner() + x);
            EightFloats(lastSum).store(to.last() + x);
        });
    }

    // averageAcross(), averageDown() and averageBoth() take "rows" by value: the compiler would read a
    // reference again after each byte that is stored.
    void averageAcross(const SpannedRows rows, uint8_t* to) const
    {
        const auto across = [=](const SpannedRow& row, size_t x, const SpanWindow& window) {
            return EightFloats(window.firstWeights) * EightFloats(row.first + x) +
                   EightFloats(row.inner() + x) * rows.innerColumn +
                   EightFloats(window.lastWeights) * EightFloats(row.last() + x);
        };
        if (rows.row.first == rows.row.last)
            write(to, [=](size_t x, const SpanWindow& window) { return across(rows.top, x, window); });
        else
            write(to, [=](size_t x, const SpanWindow& window) {
                return across(rows.top, x, window) * rows.row.firstWeight +
                       across(rows.bottom, x, window) * rows.row.lastWeight;
            });
    }

    void averageDown(const SpannedRows rows, uint8_t* to) const
    {
        const bool hasMiddle = rows.hasMiddle();
        const auto down = [=](size_t at) {
            EightFloats sum = EightFloats(rows.top.first + at) * rows.row.firstWeight;
            if (hasMiddle)
                sum = sum + EightFloats(rows.middle.first + at) * rows.innerRow;
            return sum + EightFloats(rows.bottom.first + at) * rows.row.lastWeight;
        };
        const size_t last = 2 * rows.top.length;
        write(to, [=](size_t x, const SpanWindow& window) {
            return EightFloats(window.firstWeights) * down(x) +
                   EightFloats(window.lastWeights) * down(last + x);
        });
    }

    template <bool hasMiddle>
    void averageBoth(const SpannedRows rows, uint8_t* to) const
    {
        const float inner = rows.innerColumn, top = rows.row.firstWeight, bottom = rows.row.lastWeight;
        write(to, [=](size_t x, const SpanWindow& window) {
            const EightFloats first(window.firstWeights), last(window.lastWeights);
            EightFloats sum = first * top * EightFloats(rows.top.first + x) +
                              EightFloats(rows.top.inner() + x) * top * inner;
            sum = sum + last * top * EightFloats(rows.top.last() + x);
            if constexpr (hasMiddle) {
                const EightFloats sides =
                    first * EightFloats(rows.middle.first + x) + last * EightFloats(rows.middle.last() + x);
                sum = sum + (EightFloats(rows.middle.inner() + x) * (rows.innerRow * inner) +
                             sides * rows.innerRow);
            }
            sum = sum + first * bottom * EightFloats(rows.bottom.first + x);
            sum = sum + EightFloats(rows.bottom.inner() + x) * bottom * inner;
            return sum + last * bottom * EightFloats(rows.bottom.last() + x);
        });
    }

    // Calls eight(x, window) for all windows, where x is the first of a window's eight columns, and stores
    // the eight results of each, rounded.
    template <class Function>
    void write(uint8_t* to, Function eight) const
    {
        if (n_ >= 8)
            return each(
                [=](uint32_t x, const SpanWindow& window) { vst1_u8(to + x, eight(x, window).rounded()); });
        uint8_t few[8];
        vst1_u8(few, eight(0, windows_[0]).rounded());
        copyFew(to, few, n_);
    }

    template <class Function>
    void each(Function function) const
    {
        const uint32_t last = n_ - 8;
        const SpanWindow* window = windows_;
        for (uint32_t x = 0; x < last; x += 8)
            function(x, *window++);
        function(last, *window);
    }

    const SpanColumns columns_;
    const uint32_t n_;
    SpanWindow* const windows_;
    uint32_t length_ = 0;   // length of a Stretch, 16 or 32; 0 if SpanColumns reads the rows instead
    int32_t mostInner_ = 1; // the most pixels between the first and the last of a span, at least 1
};

} // namespace

bool averageAreasInVectors(const Scaling image)
{
    return averageAreas<SpanWindows>(image);
}

} // namespace nmb::resampling
