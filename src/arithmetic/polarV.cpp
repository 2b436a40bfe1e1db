#include "arithmetic/polar.h"

#include "arithmetic/functions.h"
#include "core/rows.h"
#include "lanes/blocks.h"
#include "lanes/inverseV.h"
#include "lanes/neon.h"

using namespace nmb::arithmetic;

namespace {

template <size_t Size>
using Pixels = std::integral_constant<size_t, Size>;

// Calls block(Pixels<Size>(), x, y, dst) for Size pixels at a time, 8 or 16, then for eight if so many
// remain, and single(x, y) for the last width % 8 pixels of each row. The two round differently. So rows
// without gaps aren't joined to one long row, which would make results depend on the strides.
template <size_t Size, class T, class Block, class Single>
void eachPixel(uint32_t width, uint32_t height, Plane<const int16_t> src1, Plane<const int16_t> src2,
               Plane<T> dst, Block block, Single single)
{
    for (size_t row = 0; row < height; ++row) {
        const int16_t *const x = src1.row(row), *const y = src2.row(row);
        T* const d = dst.row(row);
        size_t i = 0;
        for (; i + Size <= width; i += Size)
            block(Pixels<Size>(), x + i, y + i, d + i);
        if (Size == 16 && width & 8) {
            block(Pixels<8>(), x + i, y + i, d + i);
            i += 8;
        }
#pragma clang loop vectorize(disable) unroll(disable)
        for (; i < width; ++i)
            d[i] = single(x[i], y[i]);
    }
}

// Sets "to" to sqrt(x * x + y * y) of Size pixels, rounded down, but often 1 too small where the root is a
// whole number or just above one. It is the sum of squares times its inverse root, which two steps of
// Newton's method refine from an estimate.
template <size_t Size>
void setMagnitudes(const int16_t* xs, const int16_t* ys, int16_t* to)
{
    constexpr size_t count = Size / 4;
    float32x4_t squares[count], roots[count], steps[count];
    // Calculates all vectors of an array, and keeps the compiler from finishing one of them before it begins
    // the next: a processor needn't wait for a result before it starts the next operation.
    const auto each = [](float32x4_t(&vectors)[count], auto operation) {
        for (size_t i = 0; i < count; ++i)
            vectors[i] = operation(i);
#ifdef __ARM_NEON
        if constexpr (count == 4)
            asm("" : "+w"(vectors[0]), "+w"(vectors[1]), "+w"(vectors[2]), "+w"(vectors[3]));
#endif
    };
    each(squares, [=](size_t i) {
        const int16x8_t x = vld1q_s16(xs + i / 2 * 8), y = vld1q_s16(ys + i / 2 * 8);
        const auto squareOf = [](int16x4_t x, int16x4_t y) {
            return vcvtq_f32_u32(vreinterpretq_u32_s32(vmlal_s16(vmull_s16(x, x), y, y)));
        };
        return i % 2 ? squareOf(vget_high_s16(x), vget_high_s16(y))
                     : squareOf(vget_low_s16(x), vget_low_s16(y));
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

// Eight numbers in two vectors. each() applies an operation to both, so that operations on one vector
// alternate with those on the other: a processor needn't wait for a result before it starts the next
// operation.
struct Eight {
    float32x4_t low, high;

    template <class Operation, class... Numbers>
    static Eight each(Operation operation, const Numbers&... numbers)
    {
        Eight result = {operation(numbers.low...), operation(numbers.high...)};
#ifdef __ARM_NEON
        // Makes the compiler alternate between the vectors. It would otherwise finish all operations on one
        // before those on the other.
        asm("" : "+w"(result.low), "+w"(result.high));
#endif
        return result;
    }
};

// The angles of eight pixels in 1/256 turns. Those just below a full turn are rounded to 256, which becomes 0
// when it is stored as a byte. The formula is that of nmbAtan2, but the division is a product with the
// estimated inverse.
uint16x8_t phases(int16x8_t x16, int16x8_t y16)
{
    using V = float32x4_t;
    const auto toFloat = [](int16x8_t v) {
        return Eight{vcvtq_f32_s32(vmovl_s16(vget_low_s16(v))), vcvtq_f32_s32(vmovl_s16(vget_high_s16(v)))};
    };
    const Eight x = toFloat(x16), y = toFloat(y16);
    const Eight product = Eight::each([](V x, V y) { return vabsq_f32(vmulq_f32(x, y)); }, x, y);
    const Eight part = Eight::each([](V p) { return vmulq_n_f32(p, 0.5962269902229309f); }, product);
    const Eight numerator = Eight::each([](V part, V y) { return vmlaq_f32(part, y, y); }, part, y);
    const Eight other = Eight::each([](V part, V x) { return vmlaq_f32(part, x, x); }, part, x);
    const Eight denominator = Eight::each([](V a, V b) { return vaddq_f32(a, b); }, other, numerator);
    Eight inverse = Eight::each([](V d) { return inverseEstimate(d); }, denominator);
    for (int i = 0; i < 2; ++i) {
        const Eight step = Eight::each([](V d, V i) { return inverseStep(d, i); }, denominator, inverse);
        inverse = Eight::each([](V i, V s) { return i * s; }, inverse, step);
    }
    const Eight quotient = Eight::each([](V i, V n) { return vmulq_f32(i, n); }, inverse, numerator);
    const Eight turned = Eight::each(
        [](V x, V y, V quotient) {
            const uint32x4_t signs = veorq_u32(vreinterpretq_u32_f32(x), vreinterpretq_u32_f32(y));
            const V ratio = vbslq_f32(vdupq_n_u32(0x80000000), vreinterpretq_f32_u32(signs), quotient);
            const V zero = vdupq_n_f32(0);
            const V quadrant = vbslq_f32(vcltq_f32(x, zero), vdupq_n_f32(2),
                                         vbslq_f32(vcltq_f32(y, zero), vdupq_n_f32(4), zero));
            return vaddq_f32(quadrant, ratio);
        },
        x, y, quotient);
    const Eight angle = Eight::each([](V t) { return vmulq_n_f32(t, 64); }, turned);
    const Eight rounded = Eight::each([](V a) { return vaddq_f32(a, vdupq_n_f32(0.5f)); }, angle);
    return vcombine_u16(vmovn_u32(vcvtq_u32_f32(rounded.low)), vmovn_u32(vcvtq_u32_f32(rounded.high)));
}

} // namespace

nmbResult nmbMagnitudes16V(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                           const int16_t* src2, uint32_t src2Stride, int16_t* dst, uint32_t dstStride)
{
    eachPixel<16>(
        width, height, {src1, src1Stride}, {src2, src2Stride}, Plane{dst, dstStride},
        []<size_t Size>(Pixels<Size>, const int16_t* x, const int16_t* y, int16_t* d) {
            setMagnitudes<Size>(x, y, d);
        },
        magnitudeOf);
    return NIMBRO_RESULT_OK;
}

nmbResult nmbPhases16V(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                       const int16_t* src2, uint32_t src2Stride, uint8_t* dst, uint32_t dstStride)
{
    eachPixel<8>(
        width, height, {src1, src1Stride}, {src2, src2Stride}, Plane{dst, dstStride},
        [](Pixels<8>, const int16_t* x, const int16_t* y, uint8_t* d) {
            vst1_u8(d, vmovn_u16(phases(vld1q_s16(x), vld1q_s16(y))));
        },
        phaseOf);
    return NIMBRO_RESULT_OK;
}
