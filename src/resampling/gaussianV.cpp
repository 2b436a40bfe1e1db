#include "lanes/blocks.h"
#include "lanes/neon.h"
#include "resampling/exported.h"
#include "resampling/functions.h"
#include "resampling/gaussian.h"

using namespace nmb::resampling;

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

float32x4_t blendDown(float32x4_t a, float32x4_t b, float32x4_t c, float32x4_t d, float32x4_t e)
{
    const float32x4_t upper = vaddq_f32(vaddq_f32(a, vmulq_n_f32(b, 4)), vmulq_n_f32(c, 6));
    return vaddq_f32(upper, vaddq_f32(vmulq_n_f32(d, 4), e));
}

template <int n>
uint16x8_t lanesFrom(uint16x8_t a, uint16x8_t b)
{
    return vextq_u16(a, b, n);
}

template <int n>
float32x4_t lanesFrom(float32x4_t a, float32x4_t b)
{
    return vextq_f32(a, b, n);
}

// The weighted sums of neighbouring source columns over the rows of the kernel. Even and odd columns have
// vectors of their own.
template <class Sum>
struct ColumnSums {
    Sum even, odd;
};

// InnerBytes and InnerFloats each filter one row of the result, "step" pixels at a time:
// columns(first) returns the weighted sums of 2 * step source columns from "first" on, and store() divides
// sums over the whole kernel by its weight and writes them as pixels. "rows" are the kernel's source rows.
struct InnerBytes {
    static constexpr size_t step = 8;

    std::array<const uint8_t*, 5> rows;

    ColumnSums<uint16x8_t> columns(size_t first) const
    {
        uint8x8x2_t pixels[5];
        for (size_t i = 0; i < 5; ++i)
            pixels[i] = vld2_u8(rows[i] + first);
        prefetchAhead<2 * step>(rows[4] + first);
        prefetchAhead<2 * step>(rows[4] + (rows[4] - rows[3]) + first);
        const auto sum = [&](int i) {
            const uint16x8_t outer = vaddl_u8(pixels[0].val[i], pixels[4].val[i]),
                             inner = vaddl_u8(pixels[1].val[i], pixels[3].val[i]);
            return vmlal_u8(vaddq_u16(outer, vshlq_n_u16(inner, 2)), pixels[2].val[i], vdup_n_u8(6));
        };
        return {sum(0), sum(1)};
    }

    void store(uint8_t* to, uint16x8_t sums) const { vst1_u8(to, vrshrn_n_u16(sums, 8)); }
};

struct InnerFloats {
    static constexpr size_t step = 4;

    std::array<const float*, 5> rows;

    ColumnSums<float32x4_t> columns(size_t first) const
    {
        float32x4x2_t pixels[5];
        for (size_t i = 0; i < 5; ++i)
            pixels[i] = vld2q_f32(rows[i] + first);
        prefetchAhead<8 * step>(rows[4] + first);
        prefetchAhead<8 * step>(rows[4] + (rows[4] - rows[3]) + first);
        const auto sum = [&](int i) {
            return blendDown(pixels[0].val[i], pixels[1].val[i], pixels[2].val[i], pixels[3].val[i],
                             pixels[4].val[i]);
        };
        return {sum(0), sum(1)};
    }

    void store(float* to, float32x4_t sums) const { vst1q_f32(to, vmulq_n_f32(sums, 0.00390625f)); }
};

// Writes pixels 1 to width - 2 of a row of the result, whose five source columns all exist. There must be at
// least Rows::step of these pixels.
template <class Rows, class T>
void halveBetweenEnds(const Rows& rows, T* dst, size_t width)
{
    constexpr size_t step = Rows::step;
    const size_t last = width - 1;
    Rows ahead = rows;
    const auto next = [&] {
        for (auto& row : ahead.rows)
            movePointer(row, 2 * step);
        return ahead.columns(0);
    };
    size_t x = 1;
    const auto fits = [=](size_t x) { return x + step < last && 2 * x + 4 * step - 2 <= 2 * width; };
    if (fits(x)) {
        auto left = rows.columns(0), right = next();
        const auto put = [&] {
            rows.store(dst + x,
                       blend(left.even, left.odd, lanesFrom<1>(left.even, right.even),
                             lanesFrom<1>(left.odd, right.odd), lanesFrom<2>(left.even, right.even)));
            x += step;
        };
        // The next columns are summed up while an in-order processor waits for these.
        while (fits(x + step)) {
            const auto further = next();
            put();
            left = right;
            right = further;
        }
        put();
    }
    // At most 2 * step pixels are left. The last block of "step" pixels may overlap the one before it and
    // can't continue with its column sums, so each block calculates its own.
    const auto alone = [&](size_t at) {
        const auto a = rows.columns(2 * at - 2), b = rows.columns(2 * at), c = rows.columns(2 * at + 2);
        rows.store(dst + at, blend(a.even, a.odd, b.even, b.odd, c.even));
    };
    if (x + step < last)
        alone(x);
    alone(last - step);
}

template <class Inner, class T>
void halveRow(const HalvedRow<T>& row, T* dst)
{
    if (row.width < Inner::step + 2 || !row.isInner())
        return row.write(dst);
    dst[0] = row.innerFirst();
    halveBetweenEnds(Inner{row.rows}, dst, row.width);
    dst[row.width - 1] = row.innerLast();
}

template <class Inner, class T>
void halve(Plane<const T> src, uint32_t width, uint32_t height, Plane<T> dst)
{
    for (size_t y = 0; y < height / 2; ++y)
        halveRow<Inner>(HalvedRow<T>(src, width, height, y), dst.row(y));
}

// ---- Doubling

// The weighted sums of eight source columns over the rows of the kernel: "on" for the row of the result that
// lies on a source row, "between" for the one below it, halfway to the next source row
struct DoubledSums {
    uint16x8_t on, between;

    DoubledSums(const DoubledRow& row, size_t column)
    {
        const uint8x8_t above = vld1_u8(row.above + column), middle = vld1_u8(row.middle + column),
                        below = vld1_u8(row.below + column);
        on = vmlal_u8(vaddl_u8(above, below), middle, vdup_n_u8(6));
        between = vaddl_u8(middle, below);
    }
    DoubledSums(uint16x8_t on, uint16x8_t between) : on(on), between(between) {}

    template <int n>
    static DoubledSums from(const DoubledSums& a, const DoubledSums& b)
    {
        return {vextq_u16(a.on, b.on, n), vextq_u16(a.between, b.between, n)};
    }
};

void storeDoubled(uint8_t* even, uint8_t* odd, const DoubledSums& left, const DoubledSums& middle,
                  const DoubledSums& right)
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

// Writes two rows of the result, "even" and "odd", for all source columns but the first and the last. There
// must be at least eight others.
void doubleRow(const DoubledRow& row, uint8_t* even, uint8_t* odd)
{
    size_t x = 1;
    if (row.width >= 16) {
        DoubledSums left(row, 0), right(row, 8);
        const auto put = [&] {
            storeDoubled(even + 2 * x, odd + 2 * x, left, DoubledSums::from<1>(left, right),
                         DoubledSums::from<2>(left, right));
            x += 8;
        };
        while (x + 23 <= row.width) {
            const DoubledSums further(row, x + 15);
            put();
            left = right;
            right = further;
        }
        put();
    }
    const auto alone = [&](size_t at) {
        storeDoubled(even + 2 * at, odd + 2 * at, DoubledSums(row, at - 1), DoubledSums(row, at),
                     DoubledSums(row, at + 1));
    };
    if (x + 9 < row.width)
        alone(x);
    alone(row.width - 9);
}

} // namespace

void nmbScaleDownBy2Gaussian5x5u8V(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)
{
    nmbScaleDownBy2Gaussian5x5u8_v2V(src, width, height, width, dst, width / 2);
}

void nmbScaleDownBy2Gaussian5x5u8_v2V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    if (srcWidth < 2 * InnerBytes::step + 4)
        return nmbScaleDownBy2Gaussian5x5u8_v2C(src, srcWidth, srcHeight, srcStride, dst, dstStride);
    halve<InnerBytes, uint8_t>({src, srcStride}, srcWidth, srcHeight, {dst, dstStride});
}

void nmbScaleDownBy2Gaussian5x5f32V(const float* src, uint32_t width, uint32_t height, float* dst)
{
    halve<InnerFloats, float>({src, 4 * width}, width, height, {dst, 2 * width});
}

void nmbScaleDownBy2Gaussian5x5f32_v2V(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, float* dst, uint32_t dstStride)
{
    halve<InnerFloats, float>({src, srcStride}, srcWidth, srcHeight, {dst, dstStride});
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
