#include "arithmetic/polar.h"

#include "arithmetic/images.h"
#include "core/rows.h"
#include "lanes/blocks.h"
#include "lanes/inverseV.h"
#include "lanes/lanes.h"
#include "lanes/neon.h"

using namespace nmb::arithmetic;

namespace {

template <size_t Size>
using Pixels = std::integral_constant<size_t, Size>;

// For each row, calls block(Pixels<16>(), x, y, dst) for 16 pixels at a time, block(Pixels<8>(), x, y, dst)
// if eight more remain, and single(x, y) for each of the last width % 8 pixels. As single() rounds
// differently, rows without gaps aren't joined to one long row: results would depend on the strides.
template <class T, class Block, class Single>
void eachPixel(uint32_t width, uint32_t height, Plane<const int16_t> src1, Plane<const int16_t> src2,
               Plane<T> dst, Block block, Single single)
{
    for (size_t row = 0; row < height; ++row) {
        const int16_t *const x = src1.row(row), *const y = src2.row(row);
        T* const d = dst.row(row);
        size_t i = 0;
        for (; i + 16 <= width; i += 16) {
            prefetchAhead<32>(x + i), prefetchAhead<32>(y + i);
            block(Pixels<16>(), x + i, y + i, d + i);
        }
        if (width & 8) {
            block(Pixels<8>(), x + i, y + i, d + i);
            i += 8;
        }
#pragma clang loop vectorize(disable) unroll(disable)
        for (; i < width; ++i)
            d[i] = single(x[i], y[i]);
    }
}

// Sets each vectors[i] to operation(i). Keeps the compiler from calculating the final result of one vector
// before it begins the next: an in-order processor would wait for each intermediate result.
template <size_t count, class Operation>
inline void each(float32x4_t (&vectors)[count], Operation operation)
{
    for (size_t i = 0; i < count; ++i)
        vectors[i] = operation(i);
    computeFirst(vectors);
}

int16x4_t half(int16x8_t eight, size_t last)
{
    return last ? vget_high_s16(eight) : vget_low_s16(eight);
}

// Sets "to" to sqrt(x * x + y * y) of Size pixels, rounded down, but often 1 too small where the root is a
// whole number or just above one. It is the sum of squares times its inverse root, which two steps of
// Newton's method refine from an estimate.
template <size_t Size>
void setMagnitudes(const int16_t* xs, const int16_t* ys, int16_t* to)
{
    constexpr size_t count = Size / 4;
    float32x4_t squares[count], roots[count], steps[count];
    each(squares, [=](size_t i) {
        const int16x4_t x = half(vld1q_s16(xs + i / 2 * 8), i % 2),
                        y = half(vld1q_s16(ys + i / 2 * 8), i % 2);
        return vcvtq_f32_u32(vreinterpretq_u32_s32(vmlal_s16(vmull_s16(x, x), y, y)));
    });
    each(roots, [&](size_t i) {
        return vreinterpretq_f32_s32(
            vsubq_s32(vdupq_n_s32(0x5F3759DF), vshrq_n_s32(vreinterpretq_s32_f32(squares[i]), 1)));
    });
    for (int refined = 0; refined < 2; ++refined) {
        each(steps, [&](size_t i) { return vmulq_f32(roots[i], roots[i]); });
        each(steps, [&](size_t i) { return vrsqrtsq_f32(squares[i], steps[i]); });
        each(roots, [&](size_t i) { return vmulq_f32(roots[i], steps[i]); });
    }
    each(roots, [&](size_t i) { return vmulq_f32(squares[i], roots[i]); });
    const auto whole = [&](size_t i) { return vqmovn_s32(vreinterpretq_s32_u32(vcvtq_u32_f32(roots[i]))); };
    for (size_t i = 0; i < count; i += 2)
        vst1q_s16(to + 4 * i, vcombine_s16(whole(i), whole(i + 1)));
}

// Sets "to" to the angles of Size pixels in 1/256 turns. Those just below a full turn are rounded to 256,
// which becomes 0 when it is stored as a byte. The formula is that of nmbAtan2, but the division is a product
// with the estimated inverse.
template <size_t Size>
void setPhases(const int16_t* xs, const int16_t* ys, uint8_t* to)
{
    constexpr size_t count = Size / 4;
    // Products of integers are exact, and rounded once when they are converted, like those of floats.
    const auto products = [](const int16_t* a, const int16_t* b, size_t i) {
        return vmull_s16(half(vld1q_s16(a + i / 2 * 8), i % 2), half(vld1q_s16(b + i / 2 * 8), i % 2));
    };
    float32x4_t numerator[count], denominator[count], part[count], inverse[count], step[count];
    each(part, [=](size_t i) { return vcvtq_f32_s32(vabsq_s32(products(xs, ys, i))); });
    each(part, [&](size_t i) { return vmulq_n_f32(part[i], 0.5962269902229309f); });
    each(numerator, [=](size_t i) { return vcvtq_f32_s32(products(ys, ys, i)); });
    each(denominator, [=](size_t i) { return vcvtq_f32_s32(products(xs, xs, i)); });
    each(numerator, [&](size_t i) { return vaddq_f32(part[i], numerator[i]); });
    each(denominator, [&](size_t i) { return vaddq_f32(part[i], denominator[i]); });
    each(denominator, [&](size_t i) { return vaddq_f32(denominator[i], numerator[i]); });
    each(inverse, [&](size_t i) { return inverseEstimate(denominator[i]); });
    for (int refined = 0; refined < 2; ++refined) {
        each(step, [&](size_t i) { return inverseStep(denominator[i], inverse[i]); });
        each(inverse, [&](size_t i) { return vmulq_f32(inverse[i], step[i]); });
    }
    auto& angle = inverse;
    each(angle, [&](size_t i) { return vmulq_f32(inverse[i], numerator[i]); });
    each(angle, [&](size_t i) {
        // The quotient takes the sign of x * y, and is added to 2 quadrants where x < 0, else to 4 where
        // y < 0. The lower 16 bits of the floats 2 and 4 are 0, so only the upper ones are selected.
        const int16x8_t x16 = vld1q_s16(xs + i / 2 * 8), y16 = vld1q_s16(ys + i / 2 * 8);
        const auto upperHalf = [=](int16x8_t eight) {
            return vshlq_n_u32(vreinterpretq_u32_s32(vmovl_s16(half(eight, i % 2))), 16);
        };
        const int16x8_t two = vdupq_n_s16(0x4000), four = vdupq_n_s16(0x4080);
        const int16x8_t quadrants = vbslq_s16(vreinterpretq_u16_s16(vshrq_n_s16(x16, 15)), two,
                                              vandq_s16(vshrq_n_s16(y16, 15), four));
        const float32x4_t ratio = vbslq_f32(vdupq_n_u32(0x80000000),
                                            vreinterpretq_f32_u32(upperHalf(veorq_s16(x16, y16))), angle[i]);
        return vaddq_f32(vreinterpretq_f32_u32(upperHalf(quadrants)), ratio);
    });
    // A quadrant is 64 units of the result. Adding half a unit rounds to the nearest.
    each(angle, [&](size_t i) { return vaddq_f32(angle[i], vdupq_n_f32(0.5f / 64)); });
    const auto whole = [&](size_t i) { return vmovn_u32(vcvtq_n_u32_f32(angle[i], 6)); };
    for (size_t i = 0; i < count; i += 2)
        vst1_u8(to + 4 * i, vmovn_u16(vcombine_u16(whole(i), whole(i + 1))));
}

} // namespace

nmbResult nmbMagnitudes16V(NMB_SOURCES(int16_t, int16_t), NMB_RESULT(int16_t))
{
    eachPixel(
        width, height, {src1, src1Stride}, {src2, src2Stride}, Plane{dst, dstStride},
        []<size_t Size>(Pixels<Size>, auto... at) { setMagnitudes<Size>(at...); }, magnitudeOf);
    return NIMBRO_RESULT_OK;
}

nmbResult nmbPhases16V(NMB_SOURCES(int16_t, int16_t), NMB_RESULT(uint8_t))
{
    eachPixel(
        width, height, {src1, src1Stride}, {src2, src2Stride}, Plane{dst, dstStride},
        []<size_t Size>(Pixels<Size>, auto... at) { setPhases<Size>(at...); }, phaseOf);
    return NIMBRO_RESULT_OK;
}
