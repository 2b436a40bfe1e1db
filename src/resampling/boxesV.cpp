#include "core/rows.h"
#include "lanes/blocks.h"
#include "lanes/neon.h"
#include "resampling/boxes.h"
#include "resampling/exported.h"
#include "resampling/functions.h"
#include "resampling/whole.h"
#include "resampling/windows.h"

#include <algorithm>
#include <bit>

using namespace nmb::resampling;

namespace {

// Writes the sums of n columns over "rows" rows.
void sumRows(const uint8_t* from, size_t stride, uint32_t rows, uint16_t* sums, size_t n)
{
    const auto sixteen = [=](size_t x) {
        const uint16x8x2_t columns = sumColumns(from + x, stride, rows);
        vst1q_u16(sums + x, columns.val[0]);
        vst1q_u16(sums + x + 8, columns.val[1]);
    };
    if (!coverBlocks<16>(0, n, sixteen))
        for (size_t x = 0; x < n; ++x) {
            uint32_t sum = 0;
            // Most boxes have few rows: a vectorised loop would take longer.
#pragma clang loop vectorize(disable) unroll(disable)
            for (size_t row = 0; row < rows; ++row)
                sum += from[row * stride + x];
            sums[x] = static_cast<uint16_t>(sum);
        }
}

// Divides the sums of eight boxes by the number of their pixels. All have the same number of rows, and some
// have one column more than the others.
class BoxDivisor {
public:
    static constexpr uint32_t mostPixels = 64; // Quotients are exact up to this size.

    BoxDivisor(uint32_t columns, uint32_t rows)
    {
        const uint32_t pixels = columns * rows;
        const int shift = std::bit_width(pixels - 1);
        const auto reciprocal = [=](uint32_t pixels) { // with 15 + shift fractional bits, rounded up
            return vdupq_n_u16(static_cast<uint16_t>(((mn_div_table[pixels] - 1) >> (17 - shift)) + 1));
        };
        narrow_ = reciprocal(pixels);
        wide_ = reciprocal(pixels + rows);
        shift_ = vdupq_n_s16(static_cast<int16_t>(-shift));
    }

    uint8x8_t operator()(uint16x8_t sums, uint8x8_t isWide) const
    {
        const uint16x8_t mask = vreinterpretq_u16_s16(vmovl_s8(vreinterpret_s8_u8(isWide)));
        const uint16x8_t by = vbslq_u16(mask, wide_, narrow_), twice = vaddq_u16(sums, sums);
        const uint16x4_t low = vshrn_n_u32(vmull_u16(vget_low_u16(twice), vget_low_u16(by)), 16),
                         high = vshrn_n_u32(vmull_u16(vget_high_u16(twice), vget_high_u16(by)), 16);
        return vmovn_u16(vshlq_u16(vcombine_u16(low, high), shift_));
    }

private:
    uint16x8_t narrow_, wide_;
    int16x8_t shift_;
};

// Calculates the means of eight neighbouring boxes at a time, whose pixels are picked out of a Stretch
// (windows.h). There is room for results of up to 4096 columns.
class EightBoxes {
public:
    EightBoxes(const uint8_t* counts, uint32_t srcWidth, uint32_t srcHeight, uint32_t width, uint32_t height)
        : srcWidth_(srcWidth), width_(width)
    {
        if (width < 5 || width > 8 * mostWindows)
            return;
        columns_ = std::max((srcWidth - 1) / width, 1u);
        const uint32_t length = lengthFor(columns_), mostRows = BoxDivisor::mostPixels / (columns_ + 1);
        if (columns_ > 3 || srcHeight > uint64_t(height) * mostRows)
            return;
        uint8_t few[8];
        if (width < 8) {
            std::fill(std::copy_n(counts, width, few), few + 8, static_cast<uint8_t>(columns_));
            counts = few;
        }
        uint32_t x = 0, column = 0;
        uint8x8_t most = vdup_n_u8(0);
        const uint32_t count = Windows::count(width);
        for (uint32_t i = 0; i < count; ++i) {
            BoxWindow& window = windows_[i];
            for (window.x = width < 8 ? 0 : Windows::first(width, i); x < window.x; ++x)
                column += counts[x];
            window.begin = std::min(column, std::max(srcWidth, length) - length);
            const uint8x8_t zero = vdup_n_u8(0), widths = vld1_u8(counts + x),
                            isWide = vsub_u8(widths, vdup_n_u8(static_cast<uint8_t>(columns_)));
            // Sums of all widths up to each box
            uint8x8_t ends = vadd_u8(widths, vext_u8(zero, widths, 7));
            ends = vadd_u8(ends, vext_u8(zero, ends, 6));
            ends = vadd_u8(ends, vext_u8(zero, ends, 4));
            ends = vadd_u8(ends, vdup_n_u8(static_cast<uint8_t>(column - window.begin)));
            vst1_u8(window.first, vsub_u8(ends, widths));
            vst1_u8(window.isWide, vsub_u8(zero, isWide));
            // Becomes too large also for boxes that aren't as wide as expected.
            most = vmax_u8(most, vmax_u8(ends, vcgt_u8(isWide, vdup_n_u8(1))));
        }
        uint8_t each[8];
        vst1_u8(each, most);
        if (*std::max_element(each, each + 8) > length)
            return;
        count_ = count;
    }

    // False if the boxes are too large, or too many.
    explicit operator bool() const { return count_; }

    // Writes the means of the boxes of a row of the result, which are made of "rows" source rows.
    void average(const uint8_t* from, size_t stride, uint32_t rows, uint8_t* to) const
    {
        if (srcWidth_ >= lengthFor(columns_))
            return averageRows(from, stride, rows, to);
        // Rows shorter than a Stretch are copied to where there is room behind them, and fewer than eight
        // means from there.
        constexpr size_t room = 32;
        uint8_t padded[BoxDivisor::mostPixels / 2 * room], few[8];
        for (size_t row = 0; row < rows; ++row)
            copyFew(padded + row * room, from + row * stride, srcWidth_);
        averageRows(padded, room, rows, width_ < 8 ? few : to);
        if (width_ < 8)
            copyFew(to, few, width_);
    }

private:
    static constexpr uint32_t mostWindows = 512;

    // The first pixels of eight boxes, and a mask of those that have one column more than the others
    struct BoxWindow {
        uint32_t x, begin; // the first columns in the result and in the source
        uint8_t first[8], isWide[8];
    };

    // The length of a Stretch for eight boxes
    static constexpr uint32_t lengthFor(uint32_t columns) { return columns == 1 ? 16 : 32; }

    void averageRows(const uint8_t* from, size_t stride, uint32_t rows, uint8_t* to) const
    {
        if (columns_ == 1)
            average<1>(from, stride, rows, to);
        else if (columns_ == 2)
            average<2>(from, stride, rows, to);
        else
            average<3>(from, stride, rows, to);
    }

    template <uint32_t Columns>
    void average(const uint8_t* from, size_t stride, uint32_t rows, uint8_t* to) const
    {
        const BoxDivisor divisor(Columns, rows);
        struct Boxes {
            const uint8_t* from;
            uint32_t x;
            uint8x8_t first, isWide;
            uint16x8_t sums;

            Boxes(const uint8_t* from, const BoxWindow& window)
                : from(from + window.begin), x(window.x), first(vld1_u8(window.first)),
                  isWide(vld1_u8(window.isWide)), sums(vdupq_n_u16(0))
            {
            }
            void addRow(size_t stride)
            {
                const Stretch<lengthFor(Columns)> stretch(from);
                uint8x8_t place = first;
                for (uint32_t i = 0; i < Columns; ++i) {
                    sums = vaddw_u8(sums, stretch.pick(place));
                    place = vadd_u8(place, vdup_n_u8(1));
                }
                // For the index 255 pick() gives 0.
                sums = vaddw_u8(sums, stretch.pick(vorn_u8(place, isWide)));
                from += stride;
            }
            void writeMeans(const BoxDivisor& divisor, uint8_t* to) const
            {
                vst1_u8(to + x, divisor(sums, isWide));
            }
        };
        const auto write = [=](auto... boxes) {
            for (uint32_t row = 0; row < rows; ++row)
                (boxes.addRow(stride), ...);
            (boxes.writeMeans(divisor, to), ...);
        };
        // Two windows at once hide the latency of the look-ups. If their number is odd, the first is done
        // alone: the last may overlap the one before it, and is read before that is written. So an image can
        // be reduced in place.
        const BoxWindow *window = windows_, *const end = window + count_;
        if (count_ % 2)
            write(Boxes(from, *window++));
        for (; window < end; window += 2)
            write(Boxes(from, window[0]), Boxes(from, window[1]));
    }

    const uint32_t srcWidth_, width_;
    uint32_t columns_ = 0; // Each box has this many, or one more.
    uint32_t count_ = 0;   // of the windows
    BoxWindow windows_[mostWindows];
};

} // namespace

void ScaleDownMNu8CoreV(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                        uint16_t* columnSums, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                        uint32_t dstStride, const uint8_t* columnCounts, uint8_t)
{
    const EightBoxes boxes(columnCounts, srcWidth, srcHeight, dstWidth, dstHeight);
    const auto eachRow = [=](auto&& average) {
        eachRowOfBoxes({src, srcStride}, srcHeight, {dst, dstStride}, dstHeight, average);
    };
    if (boxes)
        eachRow([&](const uint8_t* from, uint32_t rows, uint8_t* to) {
            boxes.average(from, srcStride, rows, to);
        });
    else
        eachRow([=](const uint8_t* from, uint32_t rows, uint8_t* to) {
            sumRows(from, srcStride, rows, columnSums, srcWidth);
            divideBoxes(columnSums, columnCounts, rows, to, dstWidth);
        });
}
