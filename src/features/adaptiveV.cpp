#include "features/adaptive.h"
#include "features/marks.h"
#include "lanes/blocks.h"
#include "lanes/columns.h"
#include "lanes/inverseV.h"

using namespace nmb::features;

namespace {

// Returns the upper 32 bits of each 64-bit product.
uint32x4_t multiplyHigh(uint32x4_t a, uint32_t b)
{
    const uint32x2_t factor = vdup_n_u32(b);
    return vcombine_u32(vshrn_n_u64(vmull_u32(vget_low_u32(a), factor), 32),
                        vshrn_n_u64(vmull_u32(vget_high_u32(a), factor), 32));
}

// Integer division, rounded towards zero, for divisors from 1 to 2^16. The reciprocal is exact to about 23
// bits, so the remainder of the first estimate is divided again. After that the quotient is off by one at
// most, which the last remainder shows: it is corrected.
int32x4_t divide(int32x4_t a, int32x4_t divisor)
{
    const float32x4_t reciprocal = estimatedInverse<2>(vcvtq_f32_s32(divisor));
    const auto estimate = [=](int32x4_t n) { return vcvtq_s32_f32(vcvtq_f32_s32(n) * reciprocal); };
    const int32x4_t magnitude = vabsq_s32(a);
    int32x4_t quotient = estimate(magnitude), remainder = magnitude - quotient * divisor;
    const int32x4_t more = estimate(remainder);
    quotient += more;
    remainder -= more * divisor;
    quotient += (int32x4_t)(remainder < 0); // "true" is -1
    quotient -= (int32x4_t)(remainder >= divisor);
    const int32x4_t sign = vshrq_n_s32(a, 31);
    return (quotient ^ sign) - sign;
}

struct VectorKernels {
    // Both filters are symmetrical, the derivative with opposite signs, so that the outer and the inner pair
    // of rows need one product each.
    static void filterColumns(const uint8_t* const (&rows)[5], uint32_t width, int32_t* smooth,
                              int32_t* slope)
    {
        inColumns<8>(width, [&](auto columns) {
            const auto row = [&](int i) { return (uint8x8_t)columns.load(rows[i]); };
            const uint16x8_t outer = vaddl_u8(row(0), row(4)), inner = vaddl_u8(row(1), row(3)),
                             centre = vmovl_u8(row(2));
            const int16x8_t outerSlope = vreinterpretq_s16_u16(vsubl_u8(row(0), row(4))),
                            innerSlope = vreinterpretq_s16_u16(vsubl_u8(row(1), row(3)));
            const auto smoothed = [](uint16x4_t a, uint16x4_t b, uint16x4_t c) {
                const uint32x4_t sum = vmlal_u16(vmull_u16(a, vdup_n_u16(39)), b, vdup_n_u16(255));
                return vreinterpretq_s32_u32(vmlal_u16(sum, c, vdup_n_u16(437)));
            };
            const auto sloping = [](int16x4_t a, int16x4_t b) {
                return vmlal_s16(vmull_s16(a, vdup_n_s16(112)), b, vdup_n_s16(283));
            };
            const auto put = [&](int32_t* to, int32x4_t low, int32x4_t high) {
                columns.store(to, __builtin_shufflevector(low, high, 0, 1, 2, 3, 4, 5, 6, 7));
            };
            put(smooth, smoothed(vget_low_u16(outer), vget_low_u16(inner), vget_low_u16(centre)),
                smoothed(vget_high_u16(outer), vget_high_u16(inner), vget_high_u16(centre)));
            put(slope, sloping(vget_low_s16(outerSlope), vget_low_s16(innerSlope)),
                sloping(vget_high_s16(outerSlope), vget_high_s16(innerSlope)));
        });
    }

    static void filterRows(const int32_t* smooth, const int32_t* slope, uint32_t n, const Products& products)
    {
        struct Gradients {
            int16x4_t x, y;
        };
        const auto gradients = [=](size_t x) -> Gradients {
            const auto at = [=](const int32_t* row, int i) { return vld1q_s32(row + x + i); };
            const int32x4_t right =
                (at(smooth, -2) - at(smooth, 2)) * 112 + (at(smooth, -1) - at(smooth, 1)) * 283;
            const int32x4_t down = (at(slope, -2) + at(slope, 2)) * 39 +
                                   (at(slope, -1) + at(slope, 1)) * 255 + at(slope, 0) * 437;
            return {vrshrn_n_s32(right, 13), vrshrn_n_s32(down, 13)};
        };
        moveBlocks<4, 2>(n, gradients, [&](size_t x, const Gradients& g) {
            vst1_s16(products[0] + x, vrshrn_n_s32(vmull_s16(g.x, g.x), 14));
            vst1_s16(products[1] + x, vrshrn_n_s32(vmull_s16(g.y, g.y), 14));
            vst1_s16(products[2] + x, vrshrn_n_s32(vmull_s16(g.x, g.y), 14));
        });
    }

    static void setScores(const Products& narrow, const Products& wide, uint32_t n, int32_t* scores)
    {
        const auto squareOfSum = [](int16x4_t a, int16x4_t b) {
            const int16x4_t sum = vadd_s16(a, b);
            return vreinterpretq_u32_s32(vmull_s16(sum, sum));
        };
        const auto score = [&](size_t x) {
            if (x % 16 == 0)
                for (const int16_t* from : {narrow[0], narrow[1], narrow[2], wide[0], wide[1]})
                    prefetchAhead<32>(from + x);
            const int16x4_t xx = vld1_s16(narrow[0] + x), yy = vld1_s16(narrow[1] + x),
                            xy = vld1_s16(narrow[2] + x);
            const uint32x4_t twentyFifth = vshrq_n_u32(multiplyHigh(squareOfSum(xx, yy), 0x51EB851F), 3);
            // The square / 40000, as a product with 2^47 / 40000
            const uint32x4_t strength = vshrq_n_u32(
                multiplyHigh(squareOfSum(vld1_s16(wide[0] + x), vld1_s16(wide[1] + x)), 0xD1B71759), 15);
            return divide(vmlsl_s16(vmull_s16(xx, yy), xy, xy) - vreinterpretq_s32_u32(twentyFifth),
                          vmaxq_s32(vreinterpretq_s32_u32(strength), vdupq_n_s32(1)));
        };
        moveBlocks<4, 2>(n, score, [=](size_t x, int32x4_t block) { vst1q_s32(scores + x, block); });
    }

    template <class Found>
    static void eachPeak(const int32_t* scores, uint32_t width, int32_t threshold, InnerRange columns,
                         Found found)
    {
        // Marks scores above the threshold and not below their four neighbours.
        const float32x4_t limit = vdupq_n_f32(static_cast<float>(threshold));
        const auto isCandidate = [=](size_t x) {
            const int32_t* const at = scores + x;
            const int32x4_t score = vld1q_s32(at);
            const int32x4_t beside = vmaxq_s32(vmaxq_s32(vld1q_s32(at - 1), vld1q_s32(at + 1)),
                                               vmaxq_s32(vld1q_s32(at - width), vld1q_s32(at + width)));
            return vmovn_u32(vandq_u32(vcgeq_s32(score, beside), vcgtq_f32(vcvtq_f32_s32(score), limit)));
        };
        const auto mark = [=](uint32_t begin, uint32_t n, uint8_t* marks) {
            if (!coverBlocks<8>(0, n, [=](size_t i) {
                    const size_t x = begin + i;
                    vst1_u8(marks + i, vmovn_u16(vcombine_u16(isCandidate(x), isCandidate(x + 4))));
                }))
                memset(marks, 255, n);
        };
        eachMarkedColumn(columns.begin, columns.end, mark, [=](uint32_t x) {
            if (isAdaptivePeak(scores + x, width, threshold))
                found(x);
            return true;
        });
    }
};

} // namespace

void nmbCornerHarrisAdaptiveu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint32_t, float* xy, uint32_t nCornersMax, uint32_t* nCorners,
                                int32_t threshold)
{
    *nCorners = findAdaptive<VectorKernels>(src, srcWidth, srcHeight, srcStride, xy, nCornersMax, threshold);
}
