#include "lanes/neon.h"
#include "resampling/exported.h"
#include "resampling/functions.h"
#include "resampling/gaussian.h"

using namespace nmb;

namespace {

// ---- Halving

uint16x8_t blend(uint16x8_t a, uint16x8_t b, uint16x8_t c, uint16x8_t d, uint16x8_t e)
{
    return vmlaq_n_u16(vaddq_u16(vaddq_u16(a, e), vshlq_n_u16(vaddq_u16(b, d), 2)), c, 6);
}

float32x4_t blend(float32x4_t a, float32x4_t b, float32x4_t c, float32x4_t d, float32x4_t e)
{
    const float32x4_t outer = vaddq_f32(a, vmulq_n_f32(b, 4));
    return vaddq_f32(vaddq_f32(outer, vaddq_f32(vmulq_n_f32(c, 6), vmulq_n_f32(d, 4))), e);
}

// The sums of neighbouring columns, even and odd ones apart: as many of each as the step makes pixels.
template <class T>
struct Columns;

template <>
struct Columns<uint8_t> {
    static constexpr size_t step = 8;
    uint16x8_t even, odd;

    Columns(const uint8_t* const (&rows)[5], size_t column)
    {
        const uint8x8x2_t a = vld2_u8(rows[0] + column), b = vld2_u8(rows[1] + column),
                          c = vld2_u8(rows[2] + column), d = vld2_u8(rows[3] + column),
                          e = vld2_u8(rows[4] + column);
        const uint8x8_t six = vdup_n_u8(6);
        const auto sum = [&](int i) {
            const uint16x8_t outer = vaddl_u8(a.val[i], e.val[i]), inner = vaddl_u8(b.val[i], d.val[i]);
            return vmlal_u8(vaddq_u16(outer, vshlq_n_u16(inner, 2)), c.val[i], six);
        };
        even = sum(0);
        odd = sum(1);
    }

    template <int n>
    static uint16x8_t from(uint16x8_t a, uint16x8_t b)
    {
        return vextq_u16(a, b, n);
    }

    static void store(uint8_t* to, uint16x8_t sums) { vst1_u8(to, vrshrn_n_u16(sums, 8)); }
};

template <>
struct Columns<float> {
    static constexpr size_t step = 4;
    float32x4_t even, odd;

    Columns(const float* const (&rows)[5], size_t column)
    {
        const float32x4x2_t a = vld2q_f32(rows[0] + column), b = vld2q_f32(rows[1] + column),
                            c = vld2q_f32(rows[2] + column), d = vld2q_f32(rows[3] + column),
                            e = vld2q_f32(rows[4] + column);
        even = blend(a.val[0], b.val[0], c.val[0], d.val[0], e.val[0]);
        odd = blend(a.val[1], b.val[1], c.val[1], d.val[1], e.val[1]);
    }

    template <int n>
    static float32x4_t from(float32x4_t a, float32x4_t b)
    {
        return vextq_f32(a, b, n);
    }

    static void store(float* to, float32x4_t sums) { vst1q_f32(to, vmulq_n_f32(sums, 0.00390625f)); }
};

// A row with all its taps inside the image; it has at least a step of pixels between its ends.
template <class T>
void halveInnerRow(const HalvedRow<T>& row, T* dst)
{
    using C = Columns<T>;
    constexpr size_t step = C::step;
    const size_t last = row.width - 1; // the first and the last pixel lack taps
    dst[0] = row.at(0);
    C left(row.rows, 0);
    size_t x = 1;
    for (; x + step < last && 2 * x + 4 * step - 2 <= 2 * row.width; x += step) {
        const C right(row.rows, 2 * (x + step - 1));
        C::store(dst + x,
                 blend(left.even, left.odd, C::template from<1>(left.even, right.even),
                       C::template from<1>(left.odd, right.odd), C::template from<2>(left.even, right.even)));
        left = right;
    }
    // What remains is less than two steps, whose columns are added up anew.
    const auto alone = [&](size_t at) {
        const C a(row.rows, 2 * at - 2), b(row.rows, 2 * at), c(row.rows, 2 * at + 2);
        C::store(dst + at, blend(a.even, a.odd, b.even, b.odd, c.even));
    };
    if (x + step < last)
        alone(x);
    alone(last - step);
    dst[last] = row.at(last);
}

template <class T>
void halve(Plane<const T> src, uint32_t width, uint32_t height, Plane<T> dst)
{
    const bool isWide = width / 2 >= Columns<T>::step + 2;
    for (size_t y = 0; y < height / 2; ++y) {
        const HalvedRow<T> row(src, width, height, y);
        if (isWide && row.isInner())
            halveInnerRow(row, dst.row(y));
        else
            row.write(dst.row(y));
    }
}

// ---- Doubling

// The sums of eight columns for both rows of the result
struct Sums {
    uint16x8_t on, between;

    Sums(const DoubledRow& row, size_t column)
    {
        const uint8x8_t above = vld1_u8(row.above + column), middle = vld1_u8(row.middle + column),
                        below = vld1_u8(row.below + column);
        on = vmlal_u8(vaddl_u8(above, below), middle, vdup_n_u8(6));
        between = vaddl_u8(middle, below);
    }
    Sums(uint16x8_t on, uint16x8_t between) : on(on), between(between) {}

    template <int n>
    static Sums from(const Sums& a, const Sums& b)
    {
        return {vextq_u16(a.on, b.on, n), vextq_u16(a.between, b.between, n)};
    }
};

void storeDoubled(uint8_t* even, uint8_t* odd, const Sums& left, const Sums& middle, const Sums& right)
{
    const auto atColumn = [](uint16x8_t a, uint16x8_t b, uint16x8_t c) {
        return vmlaq_n_u16(vaddq_u16(a, c), b, 6);
    };
    const uint8x8x2_t on = {{vrshrn_n_u16(atColumn(left.on, middle.on, right.on), 6),
                             vrshrn_n_u16(vaddq_u16(middle.on, right.on), 4)}};
    const uint8x8x2_t between = {{vrshrn_n_u16(atColumn(left.between, middle.between, right.between), 4),
                                  vrshrn_n_u16(vaddq_u16(middle.between, right.between), 2)}};
    vst2_u8(even, on);
    vst2_u8(odd, between);
}

// At least eight columns between the first and the last
void doubleRow(const DoubledRow& row, uint8_t* even, uint8_t* odd)
{
    Sums left(row, 0);
    size_t x = 1;
    for (; x + 15 <= row.width; x += 8) {
        const Sums right(row, x + 7);
        storeDoubled(even + 2 * x, odd + 2 * x, left, Sums::from<1>(left, right), Sums::from<2>(left, right));
        left = right;
    }
    const auto alone = [&](size_t at) {
        storeDoubled(even + 2 * at, odd + 2 * at, Sums(row, at - 1), Sums(row, at), Sums(row, at + 1));
    };
    if (x + 9 < row.width)
        alone(x);
    alone(row.width - 9);
}

} // namespace

void nmbScaleDownBy2Gaussian5x5u8V(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)
{
    halve<uint8_t>({src, width}, width, height, {dst, width / 2});
}

void nmbScaleDownBy2Gaussian5x5u8_v2V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    halve<uint8_t>({src, srcStride}, srcWidth, srcHeight, {dst, dstStride});
}

void nmbScaleDownBy2Gaussian5x5f32V(const float* src, uint32_t width, uint32_t height, float* dst)
{
    halve<float>({src, 4 * width}, width, height, {dst, 2 * width});
}

void nmbScaleDownBy2Gaussian5x5f32_v2V(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, float* dst, uint32_t dstStride)
{
    halve<float>({src, srcStride}, srcWidth, srcHeight, {dst, dstStride});
}

void nmbScaleUpBy2Gaussian5x5u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    const Plane to{dst, dstStride};
    for (size_t y = 0; y < srcHeight; ++y) {
        const DoubledRow row({src, srcStride}, srcWidth, srcHeight, y);
        uint8_t *even = to.row(2 * y), *odd = to.row(2 * y + 1);
        if (srcWidth >= 10)
            doubleRow(row, even, odd);
        else
            row.write(even, odd, 1, srcWidth - 1);
        row.writeEnds(even, odd);
    }
}

void nmbV3t(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)
{
    nmbScaleUpBy2Gaussian5x5u8V(src, width, height, width, dst, 2 * width);
}
