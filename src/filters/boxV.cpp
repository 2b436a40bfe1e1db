#include "filters/box.h"

#include "filters/functions.h"
#include "filters/rowsV.h"
#include "lanes/lanes.h"

#include <array>

using namespace nmb::filters;

namespace {

// Returns the means of eight windows of size x size pixels from their sums: sum * scale / 65536, rounded.
template <uint32_t size>
uint8x8_t scaled(uint16x8_t unsignedSums)
{
    const int16x8_t sums = vreinterpretq_s16_u16(unsignedSums);
    constexpr int16_t scale = boxScale<size>;
    // vqrdmulh and vqdmulh return twice the product, divided by 65536. So an even scale is halved first.
    // With an odd one the result is twice the mean, and is halved and rounded afterwards.
    if constexpr (scale % 2 == 0)
        return vmovn_u16(vreinterpretq_u16_s16(vqrdmulhq_n_s16(sums, scale / 2)));
    else
        return vrshrn_n_u16(vreinterpretq_u16_s16(vqdmulhq_n_s16(sums, scale)), 1);
}

// Filters a panel of an image: up to "most" columns, from top to bottom. The sums down the columns are kept
// from row to row: those of even columns, and those of pairs, which begin with an even column. The windows of
// an even column and the odd one next to it share most pairs.
template <uint32_t size>
class BoxPanel {
public:
    static constexpr size_t most = 1024;

    // Filters the columns from "first" to before "end".
    BoxPanel(Plane<const uint8_t> src, size_t width, size_t height, Plane<uint8_t> dst, size_t first,
             size_t end)
    {
        static constexpr uint8_t outside[most + 2 * margin] = {};
        const size_t begin = first - std::min(first, margin), n = std::min(end + reach, width) - begin;
        const auto change = [=, this](size_t added, size_t removed) {
            const auto row = [=](size_t y) { return y < height ? src.row(y) + begin : outside; };
            changeSums((begin + margin - first) / 2, n, row(added), row(removed), src.stride);
        };
        for (size_t y = 0; y < reach; ++y)
            change(y, height);
        for (size_t y = 0; y < height; ++y) {
            change(y + reach, y - reach - 1);
            storeMeans(end - first, dst.row(y) + first);
        }
    }

private:
    // The sums begin with column first - margin, which is even.
    static constexpr size_t reach = size / 2, margin = reach + reach % 2, block = 16;

    struct Sums {
        uint16x8_t even, pairs;
    };

    // Adds a row of n pixels to the sums from pair "at" on, and subtracts another row. "stride" is that of
    // the first one.
    void changeSums(size_t at, size_t n, const uint8_t* added, const uint8_t* removed, size_t stride)
    {
        uint16_t *even = even_ + at, *pairs = pairs_ + at;
        const auto changed = [&](size_t i, uint8x8x2_t more, uint8x8x2_t less) {
            const uint16x8_t change = vsubl_u8(more.val[0], less.val[0]);
            return Sums{
                vaddq_u16(vld1q_u16(even + i / 2), change),
                vaddq_u16(vaddq_u16(vld1q_u16(pairs + i / 2), change), vsubl_u8(more.val[1], less.val[1]))};
        };
        const auto next = [&](size_t i) { return changed(i, vld2_u8(added + i), vld2_u8(removed + i)); };
        const auto keep = [&](size_t i, Sums sums) {
            vst1q_u16(even + i / 2, sums.even);
            vst1q_u16(pairs + i / 2, sums.pairs);
        };
        size_t i = 0;
        for (; i + 2 * block <= n; i += 2 * block) {
            prefetchLine<0>(added + stride + i);
            const Sums first = next(i), second = next(i + block);
            keep(i, first);
            keep(i + block, second);
        }
        for (; i < n; i += block) {
            const auto few = [=](const uint8_t* from) {
                const uint8x16_t pixels = loadFew(from + i, std::min(n - i, block));
                return vuzp_u8(vget_low_u8(pixels), vget_high_u8(pixels));
            };
            keep(i, changed(i, few(added), few(removed)));
        }
    }

    // Writes a row of n means.
    void storeMeans(size_t n, uint8_t* to) const
    {
        const auto means = [this](size_t i) {
            const auto load = [i](const uint16_t* sums, size_t further) {
                return vld1q_u16(sums + i / 2 + further);
            };
            const uint16x8_t first = load(pairs_, 0), left = load(even_, 0), right = load(even_, margin);
            uint16x8_t both = load(pairs_, 1);
            for (size_t j = 2; j < margin; ++j)
                both = vaddq_u16(both, load(pairs_, j));
            // The window of an even column begins with an odd column if the reach is odd.
            const uint16x8_t withFirst = vaddq_u16(both, first);
            const uint16x8_t even = reach % 2 ? vsubq_u16(withFirst, left) : vaddq_u16(withFirst, right);
            const uint16x8_t odd = reach % 2 ? vaddq_u16(both, right)
                                             : vsubq_u16(vaddq_u16(withFirst, load(pairs_, reach)), left);
            return uint8x8x2_t{{scaled<size>(even), scaled<size>(odd)}};
        };
        size_t i = 0;
        for (; i + 2 * block <= n; i += 2 * block) {
            const uint8x8x2_t first = means(i), second = means(i + block);
            vst2_u8(to + i, first);
            vst2_u8(to + i + block, second);
        }
        for (; i < n; i += block) {
            uint8_t last[block];
            vst2_u8(last, means(i));
            copyFew(to + i, last, std::min(n - i, block));
        }
    }

    uint16_t even_[most / 2 + block] = {}, pairs_[most / 2 + block] = {};
};

template <uint32_t size>
void filterBox(const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride, uint8_t* dst,
               uint32_t dstStride)
{
    for (size_t x = 0; x < width; x += BoxPanel<size>::most)
        BoxPanel<size>(Plane(src, srcStride), width, height, Plane(dst, dstStride), x,
                       std::min<size_t>(x + BoxPanel<size>::most, width));
}

// Windows of 3 x 3 pixels are added up for each row anew, which takes less time than keeping sums. With
// alongRow(), which stores each block a column further left, it would take 1.08 times as long, and 1.24 times
// for 64 x 64 pixels.
void filterBox3x3(const uint8_t* source, uint32_t width, uint32_t height, uint32_t srcStride, uint8_t* result,
                  uint32_t dstStride)
{
    if (width < 16 || height < 2)
        return nmbBoxFilter3x3u8C(source, width, height, srcStride, result, dstStride);
    const Plane src(source, srcStride);
    const Plane dst(result, dstStride);
    using Sums = EvenOdd<uint16x8_t>; // down columns
    // The columns to the right of the odd ones; shifted() returns those to the left of the even ones.
    const auto after = [](uint16x8_t even, uint16x8_t right) { return vextq_u16(even, right, 1); };
    for (size_t y = 0; y < height; ++y) {
        const bool isInside = y && y + 1 < height;
        const std::array rows = {src.row(y), src.row(y ? y - 1 : 1), src.row(isInside ? y + 1 : y)};
        const uint8x8_t third = vdup_n_u8(isInside); // windows at the upper and lower edge have only two rows
        const auto sumsAt = [=](const std::array<const uint8_t*, 3>& rows, size_t x) {
            const auto a = loadEvenOdd(rows[0] + x), b = loadEvenOdd(rows[1] + x),
                       c = loadEvenOdd(rows[2] + x);
            return Sums{vmlal_u8(vaddl_u8(a.even, b.even), c.even, third),
                        vmlal_u8(vaddl_u8(a.odd, b.odd), c.odd, third)};
        };
        const auto write = [to = dst.row(y)](size_t x, uint16x8_t left, Sums here, uint16x8_t right) {
            const uint16x8_t pair = vaddq_u16(here.even, here.odd);
            storeEvenOdd(to + x, {scaled<3>(vaddq_u16(left, pair)), scaled<3>(vaddq_u16(pair, right))});
        };
        auto from = rows;
        const auto next = [&] {
            const Sums sums = sumsAt(from, 0);
            for (const uint8_t*& row : from)
                movePointer(row, 16);
            return sums;
        };
        const uint8_t* below = src.row(y + 2); // will be needed for the next row
        const uint16x8_t outside = vdupq_n_u16(0);
        Sums here = next();
        uint16x8_t left = shifted(outside, here.odd);
        size_t x = 0;
        for (; x + 48 <= width; x += 32) {
            prefetchLine<0>(below);
            movePointer(below, 32);
            const Sums middle = next(), last = next();
            write(x, left, here, after(here.even, middle.even));
            write(x + 16, shifted(here.odd, middle.odd), middle, after(middle.even, last.even));
            left = shifted(middle.odd, last.odd);
            here = last;
        }
        prefetchLine<0>(below);
        while (x + 16 < width) {
            write(x, left, here, sumsAt(rows, x + 1).odd);
            x = std::min<size_t>(x + 16, width - 16); // may overlap these pixels
            left = sumsAt(rows, x - 1).even;
            here = sumsAt(rows, x);
        }
        write(x, left, here, after(here.even, outside));
    }
}

} // namespace

NMB_IMAGE_FILTER(nmbBoxFilter3x3u8V, filterBox3x3)
NMB_IMAGE_FILTER(nmbBoxFilter5x5u8V, filterBox<5>)
NMB_IMAGE_FILTER(nmbBoxFilter11x11u8V, filterBox<11>)

// ---- Floats

namespace {

struct FloatBoxSteps {
    // Adds up neighbours in four rows at once, with a lane for each row. Along a single row every sum would
    // have to wait for the one before it.
    static void across(size_t n, float* const* to, const float* const* from, size_t reach)
    {
        const auto column = [=](size_t x) {
            return float32x4_t{from[0][x], from[1][x], from[2][x], from[3][x]};
        };
        float32x4_t sums = vdupq_n_f32(0);
        const auto store = [&](size_t x) {
            for (int i = 0; i < 4; ++i)
                to[i][x] = sums[i];
        };
        for (size_t x = 0; x < n && x <= reach; ++x)
            sums = vaddq_f32(sums, column(x));
        store(0);
        size_t x = 1;
        for (; x <= reach && x + reach < n; ++x) {
            sums = vaddq_f32(sums, column(x + reach));
            store(x);
        }
        // Windows of 1 and 3 pixels are added up afresh, so that a large pixel doesn't take the digits of the
        // small ones after it.
        if (reach < 2) {
            for (; x + reach + 4 <= n; x += 4)
                for (int i = 0; i < 4; ++i) {
                    const float* const window = from[i] + x - reach;
                    float32x4_t sum = vld1q_f32(window);
                    for (size_t j = 1; j <= 2 * reach; ++j)
                        sum = vaddq_f32(sum, vld1q_f32(window + j));
                    vst1q_f32(to[i] + x, sum);
                }
            sums = {to[0][x - 1], to[1][x - 1], to[2][x - 1], to[3][x - 1]};
        }
        // The four sums are kept in halves, for two rows each. So two rows at a time are transposed, which
        // takes fewer instructions than all four.
        float32x2_t pairs[2] = {vget_low_f32(sums), vget_high_f32(sums)};
        for (; x + reach + 4 <= n; x += 4) {
            if (x % 8 < 4)
                for (int i = 0; i < 4; ++i)
                    prefetchAhead<32>(from[i] + x + reach);
            const auto change = [=](int i) {
                return vsubq_f32(vld1q_f32(from[i] + x + reach), vld1q_f32(from[i] + x - reach - 1));
            };
            const float32x4x2_t changes[2] = {vtrnq_f32(change(0), change(1)),
                                              vtrnq_f32(change(2), change(3))};
            float32x2_t columns[4][2];
            for (int column = 0; column < 4; ++column) {
                for (int i = 0; i < 2; ++i) {
                    const float32x4_t both = changes[i].val[column % 2];
                    pairs[i] = vadd_f32(pairs[i], column < 2 ? vget_low_f32(both) : vget_high_f32(both));
                }
                computeFirst(pairs[0], pairs[1]);
                columns[column][0] = pairs[0];
                columns[column][1] = pairs[1];
            }
            for (int i = 0; i < 2; ++i) {
                const float32x4x2_t rows = vtrnq_f32(vcombine_f32(columns[0][i], columns[2][i]),
                                                     vcombine_f32(columns[1][i], columns[3][i]));
                vst1q_f32(to[2 * i] + x, rows.val[0]);
                vst1q_f32(to[2 * i + 1] + x, rows.val[1]);
            }
        }
        sums = vcombine_f32(pairs[0], pairs[1]);
        for (; x < n; ++x) {
            if (x + reach < n)
                sums = vaddq_f32(sums, vsubq_f32(column(x + reach), column(x - reach - 1)));
            else if (x > reach)
                sums = vsubq_f32(sums, column(x - reach - 1));
            store(x);
        }
    }

    static void down(size_t n, float* to, float* sums, const float* added, const float* removed, float scale)
    {
        const auto load = [](const float* row, size_t x) {
            if (x % 8 == 0)
                prefetchAhead<32>(row + x);
            return vld1q_f32(row + x);
        };
        moveBlocks<4, 2>(
            n,
            [=](size_t x) {
                return vaddq_f32(vld1q_f32(sums + x), vsubq_f32(load(added, x), load(removed, x)));
            },
            [=](size_t x, float32x4_t sum) {
                vst1q_f32(sums + x, sum);
                vst1q_f32(to + x, vmulq_n_f32(sum, scale));
            });
    }
};

} // namespace

void nmbBoxFilterNxNf32V(const float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                         uint32_t N, float* dst, uint32_t dstStride)
{
    filterBox<FloatBoxSteps>(src, srcWidth, srcHeight, srcStride, N, dst, dstStride);
}
