#include "filters/gaussian.h"

#include "filters/functions.h"
#include "lanes/columns.h"

using namespace nmb;

namespace {

// Sums of a vector's pixels, in lanes of twice their width.
template <class V>
struct Halves {
    V low, high;

    friend Halves operator+(Halves a, Halves b) { return {a.low + b.low, a.high + b.high}; }
};

// Applies the window's column to the sums that it is given row by row. Each level adds what it got last,
// which doubles the window's weight.
template <size_t Levels, class Sums>
class Column {
public:
    Sums add(Sums next)
    {
        for (Sums& last : last_) {
            const Sums sum = last + next;
            last = next;
            next = sum;
        }
        return next;
    }

private:
    Sums last_[Levels] = {};
};

// across(load) gives the sums of a row's pixels, where load(j) loads those under the window's column j;
// narrowed() divides by the weight of the window.
template <size_t Taps, size_t Size, class T, class Across, class Narrow>
void smooth(const T* source, uint32_t width, uint32_t height, uint32_t srcStride, T* result,
            uint32_t dstStride, int32_t blurBorder, Across across, Narrow narrowed)
{
    constexpr size_t reach = Taps / 2;
    const Plane src(source, srcStride);
    const Plane dst(result, dstStride);
    if (width > 2 * reach && height > 2 * reach)
        inTiles<Size, 8 * (Taps - 1)>(
            width - 2 * reach, 0, height - 2 * reach, [&](auto columns, size_t y, size_t end) {
                const auto sums = [&](size_t y) {
                    return across([&, row = src.row(y)](size_t j) { return columns.load(row + j); });
                };
                Column<Taps - 1, decltype(sums(y))> column;
                for (size_t i = 0; i < Taps - 1; ++i)
                    column.add(sums(y + i));
#pragma clang loop unroll_count(2)
                for (; y < end; ++y)
                    columns.store(dst.row(y + reach) + reach, narrowed(column.add(sums(y + 2 * reach))));
            });
    if (blurBorder == 1)
        smoothMargins<Taps>(width, height, src, dst);
}

} // namespace

void nmbFilterGaussian3x3u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride, int32_t blurBorder)
{
    const auto half = [](uint8x8_t a, uint8x8_t b, uint8x8_t c) {
        return vmlal_u8(vaddl_u8(a, c), b, vdup_n_u8(2));
    };
    const auto across = [=](auto load) {
        const uint8x16_t a = load(0), b = load(1), c = load(2);
        return Halves<uint16x8_t>{half(vget_low_u8(a), vget_low_u8(b), vget_low_u8(c)),
                                  half(vget_high_u8(a), vget_high_u8(b), vget_high_u8(c))};
    };
    const auto narrowed = [](Halves<uint16x8_t> sums) {
        return vcombine_u8(vshrn_n_u16(sums.low, 4), vshrn_n_u16(sums.high, 4));
    };
    if (srcWidth > 1)
        smooth<3, 16>(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder, across, narrowed);
}

void nmbFilterGaussian5x5u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride, int32_t blurBorder)
{
    const auto half = [](uint8x8_t a, uint8x8_t b, uint8x8_t c, uint8x8_t d, uint8x8_t e) {
        const uint16x8_t sum = vmlal_u8(vaddl_u8(a, e), c, vdup_n_u8(6));
        return vmlal_u8(vmlal_u8(sum, b, vdup_n_u8(4)), d, vdup_n_u8(4));
    };
    const auto across = [=](auto load) {
        const uint8x16_t a = load(0), b = load(1), c = load(2), d = load(3), e = load(4);
        return Halves<uint16x8_t>{
            half(vget_low_u8(a), vget_low_u8(b), vget_low_u8(c), vget_low_u8(d), vget_low_u8(e)),
            half(vget_high_u8(a), vget_high_u8(b), vget_high_u8(c), vget_high_u8(d), vget_high_u8(e))};
    };
    const auto narrowed = [](Halves<uint16x8_t> sums) {
        return vcombine_u8(vshrn_n_u16(sums.low, 8), vshrn_n_u16(sums.high, 8));
    };
    smooth<5, 16>(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder, across, narrowed);
}

void nmbFilterGaussian5x5s16V(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              int16_t* dst, uint32_t dstStride, int32_t blurBorder)
{
    const auto half = [](int16x4_t a, int16x4_t b, int16x4_t c, int16x4_t d, int16x4_t e) {
        const int32x4_t outer = vmlal_n_s16(vaddl_s16(a, e), c, 6);
        return vaddq_s32(outer, vshlq_n_s32(vaddl_s16(b, d), 2));
    };
    const auto across = [=](auto load) {
        const int16x8_t a = load(0), b = load(1), c = load(2), d = load(3), e = load(4);
        return Halves<int32x4_t>{
            half(vget_low_s16(a), vget_low_s16(b), vget_low_s16(c), vget_low_s16(d), vget_low_s16(e)),
            half(vget_high_s16(a), vget_high_s16(b), vget_high_s16(c), vget_high_s16(d), vget_high_s16(e))};
    };
    const auto narrowed = [](Halves<int32x4_t> sums) {
        return vcombine_s16(vshrn_n_s32(sums.low, 8), vshrn_n_s32(sums.high, 8));
    };
    smooth<5, 8>(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder, across, narrowed);
}

void nmbFilterGaussian5x5s32V(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              int32_t* dst, uint32_t dstStride, int32_t blurBorder)
{
    // Sums wrap, so they are unsigned.
    const auto across = [](auto load) {
        const auto in = [&](size_t j) { return vreinterpretq_u32_s32(load(j)); };
        const uint32x4_t b = in(1), c = in(2), d = in(3);
        const uint32x4_t outer = vaddq_u32(vaddq_u32(in(0), in(4)), vshlq_n_u32(c, 1));
        return vaddq_u32(outer, vshlq_n_u32(vaddq_u32(vaddq_u32(b, d), c), 2));
    };
    const auto narrowed = [](uint32x4_t sums) { return vshrq_n_s32(vreinterpretq_s32_u32(sums), 8); };
    smooth<5, 4>(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder, across, narrowed);
}

void nmbFilterGaussian11x11u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               uint8_t* dst, uint32_t dstStride, int32_t blurBorder)
{
    // The weights in two parts, of which each sum fits 16 bits: small + 4 * large.
    const auto across = [](auto load) {
        const auto pair = [&](size_t j) { return vaddl_u8(load(j), load(10 - j)); };
        const uint16x8_t b = pair(1), c = pair(2), e = pair(4);
        const uint16x8_t small = vaddq_u16(vaddq_u16(pair(0), c), vshlq_n_u16(vaddq_u16(b, e), 1));
        uint16x8_t large = vmlaq_n_u16(vshlq_n_u16(b, 1), c, 11);
        large = vmlaq_n_u16(vmlaq_n_u16(large, pair(3), 30), e, 52);
        large = vmlal_u8(large, load(5), vdup_n_u8(63));
        return Halves<uint32x4_t>{vaddw_u16(vshll_n_u16(vget_low_u16(large), 2), vget_low_u16(small)),
                                  vaddw_u16(vshll_n_u16(vget_high_u16(large), 2), vget_high_u16(small))};
    };
    const auto narrowed = [](Halves<uint32x4_t> sums) {
        return vshrn_n_u16(vcombine_u16(vshrn_n_u32(sums.low, 12), vshrn_n_u32(sums.high, 12)), 8);
    };
    smooth<11, 8>(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder, across, narrowed);
}
