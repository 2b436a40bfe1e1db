#include "core/rows.h"
#include "lanes/blocks.h"
#include "lanes/neon.h"
#include "resampling/boxes.h"
#include "resampling/columnSums.h"
#include "resampling/exported.h"
#include "resampling/functions.h"
#include "resampling/lookUps.h"

#include <algorithm>
#include <bit>

using namespace nmb::resampling;

namespace {

// The first pixels of eight neighbouring boxes of a row, as indices into the Stretch (lookUps.h) that starts
// at source column "begin", and a mask of the boxes that have one column more than the others
struct BoxWindow {
    uint32_t x, begin; // the first columns in the result and in the source
    uint8_t first[8], isWide[8];
};

// The length of a Stretch for eight boxes that have this many columns, or one more
constexpr uint32_t lengthFor(uint32_t columns)
{
    return columns == 1 ? 16 : 32;
}

// Adds the pixels that one row has in each of eight boxes to their sums.
template <uint32_t Columns>
uint16x8_t addRow(uint16x8_t sums, const Stretch<lengthFor(Columns)>& row, uint8x8_t first, uint8x8_t isWide)
{
    uint8x8_t place = first;
    for (uint32_t i = 0; i < Columns; ++i) {
        sums = vaddw_u8(sums, row.pick(place));
        place = vadd_u8(place, vdup_n_u8(1));
    }
    // Boxes that aren't wide get the index 255, for which pick() returns 0.
    return vaddw_u8(sums, row.pick(vorn_u8(place, isWide)));
}

uint16x8_t widenMask(uint8x8_t mask)
{
    return vreinterpretq_u16_s16(vmovl_s8(vreinterpret_s8_u8(mask)));
}

// Eight neighbouring boxes, with Columns or Columns + 1 columns each
template <uint32_t Columns>
class ByteBoxes {
public:
    static constexpr uint32_t channels = 1;
    // Quotients are exact for boxes of up to 64 pixels.
    static constexpr uint32_t mostRows(uint32_t columns) { return 64 / (columns + 1); }

    // Divides by the number of pixels in a box with this many rows.
    class Divisor {
    public:
        explicit Divisor(uint32_t rows)
        {
            const uint32_t pixels = Columns * rows;
            const int shift = std::bit_width(pixels - 1);
            const auto reciprocal = [=](uint32_t pixels) { // 2^(15 + shift) / pixels, rounded up
                return vdupq_n_u16(static_cast<uint16_t>(((mn_div_table[pixels] - 1) >> (17 - shift)) + 1));
            };
            narrow_ = reciprocal(pixels);
            wide_ = reciprocal(pixels + rows);
            shift_ = vdupq_n_s16(static_cast<int16_t>(-shift));
        }

        uint8x8_t operator()(uint16x8_t sums, uint8x8_t isWide) const
        {
            const uint16x8_t by = vbslq_u16(widenMask(isWide), wide_, narrow_), twice = vaddq_u16(sums, sums);
            const uint16x4_t low = vshrn_n_u32(vmull_u16(vget_low_u16(twice), vget_low_u16(by)), 16),
                             high = vshrn_n_u32(vmull_u16(vget_high_u16(twice), vget_high_u16(by)), 16);
            return vmovn_u16(vshlq_u16(vcombine_u16(low, high), shift_));
        }

    private:
        uint16x8_t narrow_, wide_;
        int16x8_t shift_;
    };

    ByteBoxes(const uint8_t* row, const BoxWindow& window)
        : from_(row + window.begin), x_(window.x), first_(vld1_u8(window.first)),
          isWide_(vld1_u8(window.isWide)), sums_(vdupq_n_u16(0))
    {
    }

    void add(size_t stride)
    {
        prefetchAhead<lengthFor(Columns)>(from_);
        sums_ = addRow<Columns>(sums_, Stretch<lengthFor(Columns)>(from_), first_, isWide_);
        from_ += stride;
    }

    void write(const Divisor& divisor, uint8_t* to) const { vst1_u8(to + x_, divisor(sums_, isWide_)); }

private:
    const uint8_t* from_;
    uint32_t x_;
    uint8x8_t first_, isWide_;
    uint16x8_t sums_;
};

// Means of n values, up to four, with the results of the portable roundedUp(): it calculates (sum * part +
// 1023) / 1024, where part is round(1024 / n). For these n, (sum + 1) * part / 1024 or (sum + 3) * part /
// 1024 gives the same.
struct MeansRoundedUp {
    int16x8_t added, part; // "part" is in Q15.

    explicit MeansRoundedUp(uint32_t n) : added(vdupq_n_s16(n < 3 ? 1 : 3))
    {
        // 32767 stands for 1, which doesn't fit Q15.
        constexpr int16_t parts[] = {0, 32767, 32 * 512, 32 * 341, 32 * 256};
        part = vdupq_n_s16(parts[n]);
    }
    MeansRoundedUp(uint16x8_t mask, const MeansRoundedUp& a, const MeansRoundedUp& b)
        : added(vbslq_s16(mask, a.added, b.added)), part(vbslq_s16(mask, a.part, b.part))
    {
    }

    uint8x8_t operator()(uint16x8_t sums) const
    {
        return vqmovun_s16(vqdmulhq_s16(vaddq_s16(vreinterpretq_s16_u16(sums), added), part));
    }
};

// Eight neighbouring boxes of Cb, Cr pairs. Their means are rounded in each row, then again over the rows.
template <uint32_t Columns>
class PairBoxes {
public:
    static constexpr uint32_t channels = 2;
    static constexpr uint32_t mostRows(uint32_t) { return 4; } // the most that MeansRoundedUp can average
    using Divisor = MeansRoundedUp;                            // divides by the number of rows

    PairBoxes(const uint8_t* row, const BoxWindow& window)
        : from_(row + 2 * size_t(window.begin)), x_(window.x), first_(vld1_u8(window.first)),
          isWide_(vld1_u8(window.isWide)),
          means_(widenMask(isWide_), MeansRoundedUp(Columns + 1), MeansRoundedUp(Columns)),
          cb_(vdupq_n_u16(0)), cr_(cb_)
    {
    }

    void add(size_t stride)
    {
        const auto addMeans = [this](uint16x8_t& sums, const Stretch<lengthFor(Columns)>& row) {
            if constexpr (Columns == 1) // averages two columns, or a single one with itself
                sums = vaddw_u8(sums, vrhadd_u8(row.pick(first_), row.pick(vsub_u8(first_, isWide_))));
            else
                sums = vaddw_u8(sums, means_(addRow<Columns>(vdupq_n_u16(0), row, first_, isWide_)));
        };
        prefetchAhead<2 * lengthFor(Columns)>(from_);
        const uint8x16x2_t low = vld2q_u8(from_);
        if constexpr (Columns == 1) {
            addMeans(cb_, low.val[0]);
            addMeans(cr_, low.val[1]);
        } else {
            const uint8x16x2_t high = vld2q_u8(from_ + 32);
            addMeans(cb_, {low.val[0], high.val[0]});
            addMeans(cr_, {low.val[1], high.val[1]});
        }
        from_ += stride;
    }

    void write(const Divisor& divisor, uint8_t* to) const
    {
        const uint8x8x2_t pairs = {{divisor(cb_), divisor(cr_)}};
        vst2_u8(to + 2 * size_t(x_), pairs);
    }

private:
    const uint8_t* from_;
    uint32_t x_;
    uint8x8_t first_, isWide_;
    MeansRoundedUp means_; // average the pixels of one row in each box
    uint16x8_t cb_, cr_;
};

// Calculates the means of boxes, eight neighbouring ones at a time: Boxes is ByteBoxes or PairBoxes.
template <template <uint32_t> class Boxes>
class EightBoxes {
public:
    // False if there are too few or too many boxes, or if they are too large
    static bool serves(const Scaling& image)
    {
        if (image.dstWidth < 8 || image.dstWidth > 8 * mostWindows)
            return false;
        const uint32_t columns = columnsOf(image);
        return columns <= 3 && image.srcWidth >= lengthFor(columns) &&
               image.srcHeight <= uint64_t(image.dstHeight) * Boxes<1>::mostRows(columns);
    }

    // For sizes that serves() accepts. counts[x] is the number of columns in box x.
    EightBoxes(const Scaling& image, const uint8_t* counts)
        : image_(image), columns_(columnsOf(image)), count_(LookUps::count(image.dstWidth))
    {
        const uint32_t length = lengthFor(columns_);
        uint32_t x = 0, column = 0;
        uint8x8_t most = vdup_n_u8(0);
        for (uint32_t i = 0; i < count_; ++i) {
            BoxWindow& window = windows_[i];
            for (window.x = LookUps::first(image.dstWidth, i); x < window.x; ++x)
                column += counts[x];
            window.begin = std::min(column, image.srcWidth - length);
            const uint8x8_t zero = vdup_n_u8(0), widths = vld1_u8(counts + x),
                            isWide = vsub_u8(widths, vdup_n_u8(static_cast<uint8_t>(columns_)));
            // Adds up the widths: each box ends where the next one begins, as an index into the Stretch.
            uint8x8_t ends = vadd_u8(widths, vext_u8(zero, widths, 7));
            ends = vadd_u8(ends, vext_u8(zero, ends, 6));
            ends = vadd_u8(ends, vext_u8(zero, ends, 4));
            ends = vadd_u8(ends, vdup_n_u8(static_cast<uint8_t>(column - window.begin)));
            vst1_u8(window.first, vsub_u8(ends, widths));
            vst1_u8(window.isWide, vsub_u8(zero, isWide));
            // The comparison gives 255, which never fits, for boxes that have neither columns_ nor one column
            // more.
            most = vmax_u8(most, vmax_u8(ends, vcgt_u8(isWide, vdup_n_u8(1))));
        }
        uint8_t each[8];
        vst1_u8(each, most);
        fits_ = *std::max_element(each, each + 8) <= length;
    }

    // False if "counts" differ by more than one: other libraries may call ScaleDownMNu8Core with any.
    explicit operator bool() const { return fits_; }

    void reduce() const
    {
        if (columns_ == 1)
            reduceBy<1>();
        else if (columns_ == 2)
            reduceBy<2>();
        else
            reduceBy<3>();
    }

private:
    static constexpr uint32_t mostWindows = 512;

    // Each box has this many columns, or one more.
    static uint32_t columnsOf(const Scaling& image)
    {
        return std::max((image.srcWidth - 1) / image.dstWidth, 1u);
    }

    template <uint32_t Columns>
    void reduceBy() const
    {
        eachRowOfBoxes(image_, [this](const uint8_t* from, uint32_t rows, uint8_t* to) {
            average<Boxes<Columns>>(from, image_.src.stride, rows, to);
        });
    }

    // Writes the means of the boxes of a row of the result, which are made of "rows" source rows.
    template <class Eight>
    void average(const uint8_t* from, size_t stride, uint32_t rows, uint8_t* to) const
    {
        const typename Eight::Divisor divisor(rows);
        const auto write = [=](auto... boxes) {
            for (uint32_t row = 0; row < rows; ++row)
                (boxes.add(stride), ...);
            (boxes.write(divisor, to), ...);
        };
        // Two windows at once hide the latency of the look-ups. If their number is odd, the first one is done
        // alone, not the last: the last may overlap the one before it, so both must be read before either is
        // written when an image is reduced in place.
        const BoxWindow *window = windows_, *const end = window + count_;
        if (count_ % 2)
            write(Eight(from, *window++));
        for (; window < end; window += 2)
            write(Eight(from, window[0]), Eight(from, window[1]));
    }

    const Scaling image_;
    const uint32_t columns_, count_; // count_ is the number of windows.
    bool fits_;
    BoxWindow windows_[mostWindows];
};

} // namespace

void ScaleDownMNu8CoreV(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                        uint16_t* columnSums, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                        uint32_t dstStride, const uint8_t* columnCounts, uint8_t lastCount)
{
    if (srcWidth < 16)
        return ScaleDownMNu8CoreC(src, srcWidth, srcHeight, srcStride, columnSums, dst, dstWidth, dstHeight,
                                  dstStride, columnCounts, lastCount);
    const Scaling image{{src, srcStride}, srcWidth, srcHeight, {dst, dstStride}, dstWidth, dstHeight};
    if (EightBoxes<ByteBoxes>::serves(image))
        if (const EightBoxes<ByteBoxes> boxes(image, columnCounts); boxes)
            return boxes.reduce();
    eachRowOfBoxes(image, [=](const uint8_t* row, uint32_t rows, uint8_t* to) {
        storeColumnSums(row, srcStride, rows, columnSums, srcWidth);
        divideBoxes(columnSums, columnCounts, rows, to, dstWidth);
    });
}

bool nmb::resampling::reduceBoxesOfPairs(const Scaling& image, const uint8_t* counts)
{
    const bool isServed = EightBoxes<PairBoxes>::serves(image);
    if (isServed)
        EightBoxes<PairBoxes>(image, counts).reduce();
    return isServed;
}
