#include "lanes/lanes.h"
#include "lanes/transpose.h"
#include "transforms/dct.h"

#include <array>

using namespace nmb::transforms;

namespace {

// ---- Forward. Cosines are scaled by 2^14. Results are rounded down twice: after the transform of the rows,
// and after that of the columns.

// cos(k * pi / 16) for k = 1, 3, 5, 7 and for k = 4, 2, 6
struct Cosines {
    int16x4_t odd, even;
};

Cosines cosines()
{
    static constexpr int16_t odd[] = {16069, 13623, 9102, 3196}, even[] = {11585, 15137, 6270, 0};
    Cosines all = {vld1_s16(odd), vld1_s16(even)};
#ifdef __ARM_NEON
    // Hides the values from the compiler, which would broadcast each into a register of its own.
    asm("" : "+w"(all.odd), "+w"(all.even));
#endif
    return all;
}

// Transforms four lines of eight samples, one in each lane. s0 to s3 are the sums of samples 0 and 7, 1 and
// 6, 2 and 5, 3 and 4; d0 to d3 their differences. Results are divided by 2^Shift.
template <int Shift>
std::array<int16x4_t, 8> transform(Cosines c, int16x4_t s0, int16x4_t s1, int16x4_t s2, int16x4_t s3,
                                   int16x4_t d0, int16x4_t d1, int16x4_t d2, int16x4_t d3)
{
    // s0 + s1 + s2 + s3 may need more than 16 bits, so "ends" and "middle" are added only after they have
    // been multiplied.
    const int16x4_t ends = vadd_s16(s0, s3), middle = vadd_s16(s1, s2), outer = vsub_s16(s0, s3),
                    inner = vsub_s16(s1, s2);
    // computeFirst() keeps the compiler from calculating one sum after the other: each product would then
    // wait for the sum that it is added to.
    int32x4_t even[] = {vmull_lane_s16(ends, c.even, 0), vmull_lane_s16(outer, c.even, 1),
                        vmull_lane_s16(ends, c.even, 0), vmull_lane_s16(outer, c.even, 2)};
    computeFirst(even);
    even[0] = vmlal_lane_s16(even[0], middle, c.even, 0);
    even[1] = vmlal_lane_s16(even[1], inner, c.even, 2);
    even[2] = vmlsl_lane_s16(even[2], middle, c.even, 0);
    even[3] = vmlsl_lane_s16(even[3], inner, c.even, 1);
    computeFirst(even);
    int32x4_t odd[] = {vmull_lane_s16(d0, c.odd, 0), vmull_lane_s16(d0, c.odd, 1),
                       vmull_lane_s16(d0, c.odd, 2), vmull_lane_s16(d0, c.odd, 3)};
    computeFirst(odd);
    odd[0] = vmlal_lane_s16(odd[0], d1, c.odd, 1);
    odd[1] = vmlsl_lane_s16(odd[1], d1, c.odd, 3);
    odd[2] = vmlsl_lane_s16(odd[2], d1, c.odd, 0);
    odd[3] = vmlsl_lane_s16(odd[3], d1, c.odd, 2);
    computeFirst(odd);
    odd[0] = vmlal_lane_s16(odd[0], d2, c.odd, 2);
    odd[1] = vmlsl_lane_s16(odd[1], d2, c.odd, 0);
    odd[2] = vmlal_lane_s16(odd[2], d2, c.odd, 3);
    odd[3] = vmlal_lane_s16(odd[3], d2, c.odd, 1);
    computeFirst(odd);
    odd[0] = vmlal_lane_s16(odd[0], d3, c.odd, 3);
    odd[1] = vmlsl_lane_s16(odd[1], d3, c.odd, 2);
    odd[2] = vmlal_lane_s16(odd[2], d3, c.odd, 1);
    odd[3] = vmlsl_lane_s16(odd[3], d3, c.odd, 0);
    computeFirst(odd);
    std::array<int16x4_t, 8> frequencies;
    for (size_t i = 0; i < 4; ++i) {
        frequencies[2 * i] = vshrn_n_s32(even[i], Shift);
        frequencies[2 * i + 1] = vshrn_n_s32(odd[i], Shift);
    }
    return frequencies;
}

// Transforms the first or the last four of eight lines.
template <int Shift, bool last>
std::array<int16x4_t, 8> transformHalf(Cosines c, const int16x8_t (&s)[4], const int16x8_t (&d)[4])
{
    const auto half = [](int16x8_t v) { return last ? vget_high_s16(v) : vget_low_s16(v); };
    return transform<Shift>(c, half(s[0]), half(s[1]), half(s[2]), half(s[3]), half(d[0]), half(d[1]),
                            half(d[2]), half(d[3]));
}

// ---- Inverse, in 16 bits that saturate. Tangents are scaled by 2^15.

constexpr int16_t halfRoot = 23170, tangent1 = 6518, tangent2 = 13573, tangent3 = 21895;

// inverse() expects coefficients that have been multiplied by f(v) * f(u), where f(0) = 1, f(k) = sqrt(2) *
// cos(k * pi / 16) for k = 1 to 4, and f(k) = f(8 - k) for k = 5 to 7. weights[v][u] is f(v) * f(u) * 2^14.
constexpr int16_t weights[4][8] = {{16384, 22725, 21407, 19266, 16384, 19266, 21407, 22725},
                                   {22725, 31521, 29692, 26722, 22725, 26722, 29692, 31521},
                                   {21407, 29692, 27969, 25172, 21407, 25172, 27969, 29692},
                                   {19266, 26722, 25172, 22654, 19266, 22654, 25172, 26722}};

void inverse(std::array<int16x8_t, 8>& x)
{
    const int16x8_t p = vqaddq_s16(x[1], vqrdmulhq_n_s16(x[7], tangent1)),
                    q = vqsubq_s16(vqrdmulhq_n_s16(x[1], tangent1), x[7]),
                    r = vqaddq_s16(x[3], vqrdmulhq_n_s16(x[5], tangent3));
    // Multiplies by -tangent3 and adds. Multiplying by tangent3 and subtracting would round exact halves the
    // other way.
    const int16x8_t s = vqaddq_s16(x[5], vqrdmulhq_n_s16(x[3], -tangent3));
    const int16x8_t o0 = vqaddq_s16(p, r), o3 = vqsubq_s16(p, r), o1 = vqaddq_s16(q, s),
                    o2 = vqsubq_s16(q, s);
    const int16x8_t g1 = vqrdmulhq_n_s16(vqsubq_s16(o3, o2), halfRoot),
                    g2 = vqrdmulhq_n_s16(vqaddq_s16(o3, o2), halfRoot);
    const int16x8_t e0 = vqaddq_s16(x[0], x[4]), e1 = vqsubq_s16(x[0], x[4]),
                    e2 = vqaddq_s16(x[2], vqrdmulhq_n_s16(x[6], tangent2)),
                    e3 = vqsubq_s16(vqrdmulhq_n_s16(x[2], tangent2), x[6]);
    const int16x8_t f0 = vqaddq_s16(e0, e2), f3 = vqsubq_s16(e0, e2), f1 = vqaddq_s16(e1, e3),
                    f2 = vqsubq_s16(e1, e3);
    x[0] = vqaddq_s16(f0, o0);
    x[7] = vqsubq_s16(f0, o0);
    x[1] = vqaddq_s16(f1, g2);
    x[6] = vqsubq_s16(f1, g2);
    x[2] = vqaddq_s16(f2, g1);
    x[5] = vqsubq_s16(f2, g1);
    x[3] = vqaddq_s16(f3, o1);
    x[4] = vqsubq_s16(f3, o1);
}

} // namespace

void jpege_engine_sw_fdct_u8V(const uint8_t* src, int16_t* dst, uint32_t srcStride, uint32_t dstStride)
{
    std::array<uint8x8_t, 8> samples;
    for (size_t y = 0; y < 8; ++y)
        samples[y] = vld1_u8(src + y * srcStride);
    samples = transposed(samples);

    int16x8_t sums[4], differences[4];
    for (int i = 0; i < 4; ++i) {
        sums[i] = vreinterpretq_s16_u16(vaddl_u8(samples[i], samples[7 - i]));
        differences[i] = vreinterpretq_s16_u16(vsubl_u8(samples[i], samples[7 - i]));
    }
    const Cosines c = cosines();
    const auto upper = transposed(transformHalf<12, false>(c, sums, differences)),
               lower = transposed(transformHalf<12, true>(c, sums, differences));
    for (int i = 0; i < 4; ++i) {
        sums[i] = vaddq_s16(upper[i], lower[3 - i]);
        differences[i] = vsubq_s16(upper[i], lower[3 - i]);
    }
    const Plane to(dst, dstStride);
    const auto left = transformHalf<16, false>(c, sums, differences),
               right = transformHalf<16, true>(c, sums, differences);
    const int16x8_t level = {8 * 128}; // samples count from 128, which only the mean shows
    for (size_t v = 0; v < 8; ++v) {
        const int16x8_t row = vshrq_n_s16(vcombine_s16(left[v], right[v]), 2);
        vst1q_s16(to.row(v), v ? row : vsubq_s16(row, level));
    }
}

void jpegd_engine_sw_idct_8x8_s16V(const int16_t* src, uint8_t* dst, uint32_t srcStride, uint32_t dstStride)
{
    const Plane from(src, srcStride);
    std::array<int16x8_t, 8> block;
    for (size_t v = 0; v < 8; ++v)
        block[v] = vqrdmulhq_s16(vqshlq_n_s16(vld1q_s16(from.row(v)), 4),
                                 vld1q_s16(weights[v < 4 ? v : (8 - v) % 4]));
    block = transposed(block);
    inverse(block);
    block = transposed(block);
    // Adds 128 levels and, for rounding, half a level, in units of 1/64. Every second column gets one unit
    // less, so that exact halves are rounded up and down in turns.
    block[0] = vqaddq_s16(block[0], vreinterpretq_s16_s32(vdupq_n_s32(8224 << 16 | 8223)));
    inverse(block);
    for (size_t y = 0; y < 8; ++y)
        vst1_u8(dst + y * dstStride, vqshrun_n_s16(block[y], 6));
}

void nmbDCTu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, int16_t* dst,
               uint32_t dstStride)
{
    forwardDct(jpege_engine_sw_fdct_u8V, src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbIDCTs16V(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
                 uint32_t dstStride)
{
    inverseDct(jpegd_engine_sw_idct_8x8_s16V, src, srcWidth, srcHeight, srcStride, dst, dstStride);
}
