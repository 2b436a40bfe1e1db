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
    // s0 + s1 + s2 + s3 may need more than 16 bits, so products are added instead.
    const int32x4_t ends = vmull_lane_s16(vadd_s16(s0, s3), c.even, 0),
                    middle = vmull_lane_s16(vadd_s16(s1, s2), c.even, 0);
    const int16x4_t outer = vsub_s16(s0, s3), inner = vsub_s16(s1, s2);
    int32x4_t f1 = vmull_lane_s16(d0, c.odd, 0), f3 = vmull_lane_s16(d0, c.odd, 1),
              f5 = vmull_lane_s16(d0, c.odd, 2), f7 = vmull_lane_s16(d0, c.odd, 3);
    const auto inTurns = [&] {
#ifdef __ARM_NEON
        // Keeps the compiler from calculating one sum after the other: each product would then wait for the
        // sum that it is added to.
        asm("" : "+w"(f1), "+w"(f3), "+w"(f5), "+w"(f7));
#endif
    };
    inTurns();
    f1 = vmlal_lane_s16(f1, d1, c.odd, 1);
    f3 = vmlsl_lane_s16(f3, d1, c.odd, 3);
    f5 = vmlsl_lane_s16(f5, d1, c.odd, 0);
    f7 = vmlsl_lane_s16(f7, d1, c.odd, 2);
    inTurns();
    f1 = vmlal_lane_s16(f1, d2, c.odd, 2);
    f3 = vmlsl_lane_s16(f3, d2, c.odd, 0);
    f5 = vmlal_lane_s16(f5, d2, c.odd, 3);
    f7 = vmlal_lane_s16(f7, d2, c.odd, 1);
    inTurns();
    f1 = vmlal_lane_s16(f1, d3, c.odd, 3);
    f3 = vmlsl_lane_s16(f3, d3, c.odd, 2);
    f5 = vmlal_lane_s16(f5, d3, c.odd, 1);
    f7 = vmlsl_lane_s16(f7, d3, c.odd, 0);
    const int32x4_t f2 = vmlal_lane_s16(vmull_lane_s16(outer, c.even, 1), inner, c.even, 2),
                    f6 = vmlsl_lane_s16(vmull_lane_s16(outer, c.even, 2), inner, c.even, 1);
    return {vshrn_n_s32(vaddq_s32(ends, middle), Shift),
            vshrn_n_s32(f1, Shift),
            vshrn_n_s32(f2, Shift),
            vshrn_n_s32(f3, Shift),
            vshrn_n_s32(vsubq_s32(ends, middle), Shift),
            vshrn_n_s32(f5, Shift),
            vshrn_n_s32(f6, Shift),
            vshrn_n_s32(f7, Shift)};
}

template <int Shift>
std::array<int16x8_t, 8> transform(Cosines c, const int16x8_t (&s)[4], const int16x8_t (&d)[4])
{
    const auto half = [&](auto part) {
        return transform<Shift>(c, part(s[0]), part(s[1]), part(s[2]), part(s[3]), part(d[0]), part(d[1]),
                                part(d[2]), part(d[3]));
    };
    const auto low = half([](int16x8_t v) { return vget_low_s16(v); });
    const auto high = half([](int16x8_t v) { return vget_high_s16(v); });
    std::array<int16x8_t, 8> out;
    for (size_t i = 0; i < 8; ++i)
        out[i] = vcombine_s16(low[i], high[i]);
    return out;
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
    std::array<int16x8_t, 8> block = transposed(transform<12>(c, sums, differences));
    for (int i = 0; i < 4; ++i) {
        sums[i] = vaddq_s16(block[i], block[7 - i]);
        differences[i] = vsubq_s16(block[i], block[7 - i]);
    }
    block = transform<16>(c, sums, differences);

    const Plane to(dst, dstStride);
    for (size_t v = 0; v < 8; ++v)
        vst1q_s16(to.row(v), vshrq_n_s16(block[v], 2));
    dst[0] = static_cast<int16_t>(dst[0] - 8 * 128);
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
