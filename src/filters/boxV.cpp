#include "filters/box.h"

#include "filters/functions.h"
#include "lanes/blocks.h"
#include "lanes/columns.h"

using namespace nmb::filters;

namespace {

// Sums of pixels, one for each of sixteen neighbouring columns.
struct Sums {
    uint16x8_t low, high;

    friend Sums operator+(Sums a, Sums b) { return {vaddq_u16(a.low, b.low), vaddq_u16(a.high, b.high)}; }
    friend Sums operator-(Sums a, Sums b) { return {vsubq_u16(a.low, b.low), vsubq_u16(a.high, b.high)}; }
};

// Returns sixteen sums: sum i is that of the "size" pixels from pixel i on.
template <uint32_t size>
Sums across(const uint8_t* pixels)
{
    nmb::fetchNext<16>(pixels);
    const uint8x16_t first = vld1q_u8(pixels), second = vld1q_u8(pixels + 1);
    Sums sums = {vaddl_u8(vget_low_u8(first), vget_low_u8(second)),
                 vaddl_u8(vget_high_u8(first), vget_high_u8(second))};
    if constexpr (size == 11) {
        // Adds up 8 + 2 + 1 pixels. The sums of 8 come from sums of 4, and those from sums of 2, shifted into
        // place: fewer instructions than adding 11 pixels one by one.
        const uint16x8_t next = vaddl_u8(vld1_u8(pixels + 16), vld1_u8(pixels + 17));
        const uint16x8_t low = vaddq_u16(sums.low, vextq_u16(sums.low, sums.high, 2)),
                         high = vaddq_u16(sums.high, vextq_u16(sums.high, next, 2));
        const uint16x4_t a = vget_low_u16(low), b = vget_high_u16(low), c = vget_low_u16(high),
                         d = vget_high_u16(high),
                         e = vadd_u16(vget_low_u16(next),
                                      vext_u16(vget_low_u16(next), vget_high_u16(next), 2));
        sums.low = vaddq_u16(vcombine_u16(vadd_u16(a, b), vadd_u16(b, c)), sums.high);
        sums.high = vaddq_u16(vcombine_u16(vadd_u16(c, d), vadd_u16(d, e)), next);
    }
    if constexpr (size == 5) {
        const uint8x16_t third = vld1q_u8(pixels + 2), fourth = vld1q_u8(pixels + 3);
        Sums next = {vaddl_u8(vget_low_u8(third), vget_low_u8(fourth)),
                     vaddl_u8(vget_high_u8(third), vget_high_u8(fourth))};
        sums = sums + next;
    }
    const uint8x16_t last = vld1q_u8(pixels + size - 1);
    return {vaddw_u8(sums.low, vget_low_u8(last)), vaddw_u8(sums.high, vget_high_u8(last))};
}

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

// An image is filtered in tiles of this height, each in strips of sixteen columns.
constexpr size_t tileHeight = 32;

// Adds up rows: next() takes one more and returns the sum of the last "size" rows. Rows before the first
// count as 0. Sums of two neighbouring rows are kept in registers, since each is used several times.
template <uint32_t size>
class RowSum {
public:
    explicit RowSum(Sums* /*room*/) {}

    Sums next(Sums row)
    {
        Sums sum = row, pair = last_ + row;
        for (size_t i = 0; i < size - 2; i += 2)
            sum = sum + pairs_[i];
        for (Sums& earlier : pairs_)
            std::swap(earlier, pair);
        last_ = row;
        return sum;
    }

private:
    Sums last_ = {}, pairs_[size - 2] = {}; // pairs_[0] is the latest one
};

// Eleven rows are too many for the registers and lie in "room", which needs space for eleven more rows than
// next() is called for. next() adds the new row to the sum and subtracts the oldest one.
template <>
class RowSum<11> {
public:
    explicit RowSum(Sums* room) : oldest_(room) { std::fill_n(room, 11, Sums{}); }

    Sums next(Sums row)
    {
        sum_ = sum_ + (row - *oldest_);
        oldest_[11] = row;
        movePointer(oldest_, 1);
        return sum_;
    }

private:
    Sums sum_ = {}, *oldest_;
};

// Makes n rows of results for a strip. "row" points to the first pixel of the uppermost row that lies in the
// image and in the first window. That window ends "ahead" rows further down. "height" rows lie in the image
// from "row" on; those below count as 0.
template <uint32_t size, class Store>
void filterStrip(size_t n, const uint8_t* row, size_t stride, size_t height, size_t ahead, Store store)
{
    Sums room[tileHeight + 2 * size];
    RowSum<size> sum(room);
    size_t y = 0;
    for (; y < std::min(ahead, height); ++y, movePointer(row, stride))
        sum.next(across<size>(row));
    for (; y < ahead; ++y)
        sum.next({});
    const auto finish = [&](Sums sums) {
        store(vcombine_u8(scaled<size>(sums.low), scaled<size>(sums.high)));
    };
    const size_t inside = std::min(n, height - std::min(ahead, height));
    if (inside) {
        // Each row is summed up before the result above it is finished: an in-order processor then needn't
        // wait for either.
        Sums next = across<size>(row);
#pragma clang loop unroll_count(2)
        for (size_t i = 1; i < inside; ++i) {
            const Sums current = next;
            movePointer(row, stride);
            next = across<size>(row);
            finish(sum.next(current));
        }
        finish(sum.next(next));
    }
    for (size_t i = inside; i < n; ++i)
        finish(sum.next({}));
}

template <uint32_t size>
void filterBox(const uint8_t* source, uint32_t width, uint32_t height, uint32_t srcStride, uint8_t* result,
               uint32_t dstStride)
{
    constexpr size_t reach = size / 2, block = 16, pitch = 2 * block + 2 * reach;
    const Plane src(source, srcStride);
    const Plane dst(result, dstStride);
    const size_t n = std::min<size_t>(width, block), copied = std::min<size_t>(width, 2 * block);
    const size_t most = size == 3 ? tileRows(srcStride, dstStride) : tileHeight;
    inTiles(most, 0, height, [=](size_t begin, size_t end) {
        const size_t top = begin - std::min(begin, reach), rows = std::min<size_t>(end + reach, height) - top;
        // Windows that reach beyond the image's sides read this copy of its first or its last columns, which
        // has zeros beside them.
        uint8_t copy[(tileHeight + 2 * reach) * pitch];
        size_t firstCopied = width; // nothing copied yet
        for (size_t done = 0; done < width; done += block) {
            const size_t x = std::min(done, width - n);
            uint8_t* to = dst.row(begin) + x;
            const auto filter = [=](const uint8_t* pixels, size_t stride, auto store) {
                filterStrip<size>(end - begin, pixels, stride, rows, begin + reach - top, store);
            };
            if (x >= reach && x + n + reach <= width) {
                filter(src.row(top) + x - reach, srcStride, [&](uint8x16_t means) {
                    storeInTile(Columns<block>{0}, to, means);
                    movePointer(to, dstStride);
                });
                continue;
            }
            const size_t first = x ? width - copied : 0;
            if (firstCopied != first) {
                firstCopied = first;
                std::fill_n(copy, rows * pitch, 0);
                const uint8_t* from = src.row(top) + first;
                for (size_t i = 0; i < rows; ++i, from += srcStride)
                    copyFew(copy + i * pitch + reach, from, copied);
            }
            filter(copy + (x - first), pitch, [&](uint8x16_t means) {
                copyFew(to, reinterpret_cast<const uint8_t*>(&means), n);
                movePointer(to, dstStride);
            });
        }
    });
}

} // namespace

NMB_IMAGE_FILTER(nmbBoxFilter3x3u8V, filterBox<3>)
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
        // The four sums are kept in halves, for two rows each. So two rows at a time are transposed, which
        // takes fewer instructions than all four.
        float32x2_t pairs[2] = {vget_low_f32(sums), vget_high_f32(sums)};
        for (; x + reach + 4 <= n; x += 4) {
            if (x % 8 < 4)
                for (int i = 0; i < 4; ++i)
                    fetchAhead<32>(from[i] + x + reach);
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
                fetchAhead<32>(row + x);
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
