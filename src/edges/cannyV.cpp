#include "edges/canny.h"

#include "edges/canny3x3.h"
#include "edges/functions.h"
#include "lanes/blocks.h"
#include "lanes/columns.h"

using namespace nmb::edges;

// ---- Edges from differences of neighbours in the smoothed image

namespace {

struct SmoothedSteps {
    static uint32_t gradients(size_t n, const uint8_t* smoothed, const uint8_t* above, CannyRow row)
    {
        uint16x8_t strongest = vdupq_n_u16(0);
        inColumns<16>(n, [&](auto columns) {
            const uint8x16_t here = columns.load(smoothed), beside = columns.load(smoothed - 1),
                             over = columns.load(above);
            const uint8x16_t x = vabdq_u8(here, beside), y = vabdq_u8(here, over);
            const uint8x16_t isAcross = vcgtq_u8(x, vqaddq_u8(y, y)), isDown = vcgtq_u8(y, vqaddq_u8(x, x)),
                             hasOppositeSigns = veorq_u8(vcltq_u8(here, beside), vcltq_u8(here, over));
            // hasOppositeSigns is -1 or 0: subtracting it turns "falling" into the next code, "rising".
            const uint8x16_t diagonal = vsubq_u8(vdupq_n_u8(falling), hasOppositeSigns);
            const uint8x16_t way =
                vbslq_u8(isAcross, vdupq_n_u8(across), vbslq_u8(isDown, vdupq_n_u8(down), diagonal));
            const uint8x16_t either = vorrq_u8(x, y);
            columns.store(row.codes, vandq_u8(way, vtstq_u8(either, either)));
            const auto squared = [](uint8x8_t x, uint8x8_t y) { return vmlal_u8(vmull_u8(x, x), y, y); };
            const uint16x8x2_t strengths = {
                {squared(vget_low_u8(x), vget_low_u8(y)), squared(vget_high_u8(x), vget_high_u8(y))}};
            columns.store(row.strengths, strengths);
            strongest = vmaxq_u16(strongest, vmaxq_u16(strengths.val[0], strengths.val[1]));
            if (row.gx) {
                const auto difference = [](uint8x16_t a, uint8x16_t b) {
                    return uint16x8x2_t{{vsubl_u8(vget_low_u8(a), vget_low_u8(b)),
                                         vsubl_u8(vget_high_u8(a), vget_high_u8(b))}};
                };
                columns.store(row.gx, difference(here, beside));
                columns.store(row.gy, difference(here, over));
            }
        });
        uint16x4_t most = vmax_u16(vget_low_u16(strongest), vget_high_u16(strongest));
        most = vpmax_u16(most, most);
        return vget_lane_u16(vpmax_u16(most, most), 0);
    }

    static void suppress(size_t n, CannyRow row, size_t width, uint32_t low, uint32_t high)
    {
        const uint16x8_t least = vdupq_n_u16(uint16_t(low)), enough = vdupq_n_u16(uint16_t(high));
        const auto mark = [=](auto columns) {
            const uint16_t* const at = row.strengths;
            const uint16x8_t here = columns.load(at), isWeak = vcgeq_u16(here, least);
            if (!isAny(vreinterpretq_u32_u16(isWeak)))
                return;
            const uint8x8_t codes = columns.load(row.codes);
            const uint16x8_t way = vmovl_u8(vand_u8(codes, vdup_n_u8(direction)));
            const uint16x8_t isAcross = vceqq_u16(way, vdupq_n_u16(across)),
                             isDown = vceqq_u16(way, vdupq_n_u16(down)),
                             isFalling = vceqq_u16(way, vdupq_n_u16(falling));
            const auto along = [&](ptrdiff_t side) {
                const ptrdiff_t below = side * ptrdiff_t(width);
                return vbslq_u16(isAcross, columns.load(at + side),
                                 vbslq_u16(isDown, columns.load(at + below),
                                           vbslq_u16(isFalling, columns.load(at + below + side),
                                                     columns.load(at + below - side))));
            };
            const uint16x8_t isLargest = vandq_u16(vcgeq_u16(here, along(1)), vcgtq_u16(here, along(-1)));
            const uint16x8_t isStrong = vcgeq_u16(here, enough);
            const uint16x8_t marks = vandq_u16(
                vandq_u16(isLargest, vtstq_u16(way, way)),
                vorrq_u16(vandq_u16(isWeak, vdupq_n_u16(weak)), vandq_u16(isStrong, vdupq_n_u16(strong))));
            columns.store(row.codes, vorr_u8(codes, vmovn_u16(marks)));
        };
        inColumns<8>(n, mark);
    }
};

uint32_t fractionOf(uint32_t strongest, uint32_t fraction)
{
    return fraction * fraction * strongest >> 16;
}

} // namespace

void nmbFilterCanny3x3u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstStride, int32_t low, int32_t high)
{
    nmbFilterCanny3x3u8_v3V(src, srcWidth, srcHeight, srcStride, dst, dstStride, nullptr, nullptr, 0, low,
                            high);
}

void nmbFilterCanny3x3u8_v3V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride, int16_t* gx, int16_t* gy, uint32_t gradStride,
                             int32_t low, int32_t high)
{
    detectOnSmoothed<SmoothedSteps>({srcWidth,
                                     srcHeight,
                                     {src, srcStride},
                                     {dst, dstStride},
                                     {gx, gradStride},
                                     {gy, gradStride},
                                     uint32_t(low),
                                     uint32_t(high)},
                                    nullptr, fractionOf);
}

// ---- Edges from Sobel derivatives

namespace {

// The directions of four gradients, as masks. A gradient that is neither flat nor steep is diagonal.
struct Directions {
    uint32x4_t isFlat, isSteep, isRising;

    Directions(uint16x4_t across, uint16x4_t down, int16x4_t hasOppositeSigns)
    {
        // Compares down / across with the tangents of 22.5 and 67.5 degrees: both sides times across * 32768.
        const uint32x4_t height = vshll_n_u16(down, 15), flat = vmull_n_u16(across, cannyTangent),
                         steep = vaddq_u32(flat, vshlq_n_u32(vmovl_u16(across), 16));
        isFlat = vcltq_u32(height, flat);
        isSteep = vcgtq_u32(height, steep);
        isRising = vreinterpretq_u32_s32(vmovl_s16(hasOppositeSigns));
    }

    // Loads four strengths, one for each lane: from the pointer that belongs to the direction of the lane's
    // gradient.
    uint32x4_t load(const uint32_t* flat, const uint32_t* steep, const uint32_t* rising,
                    const uint32_t* falling) const
    {
        const uint32x4_t diagonal = vbslq_u32(isRising, vld1q_u32(rising), vld1q_u32(falling));
        return vbslq_u32(isFlat, vld1q_u32(flat), vbslq_u32(isSteep, vld1q_u32(steep), diagonal));
    }
};

// Does what CannyStrengths::markOf() does, for four pixels.
uint16x4_t marksOf(CannyStrengths strengths, size_t x, const Directions& directions,
                   CannyThresholds thresholds)
{
    const uint32_t *const above = strengths.above + x, *const here = strengths.here + x,
                          *const below = strengths.below + x;
    const uint32x4_t strength = vld1q_u32(here),
                     before = directions.load(here - 1, above, above + 1, above - 1),
                     behind = directions.load(here + 1, below, below - 1, below + 1);
    // Of two equal strengths in a row or column the first one is the maximum; of two on a diagonal neither
    // is.
    const uint32x4_t isStraight = vorrq_u32(directions.isFlat, directions.isSteep);
    const uint32x4_t isBeyondBehind =
        vorrq_u32(vcgtq_u32(strength, behind), vandq_u32(vceqq_u32(strength, behind), isStraight));
    const uint32x4_t isWeak = vandq_u32(vandq_u32(vcgtq_u32(strength, before), isBeyondBehind),
                                        vcgtq_u32(strength, vdupq_n_u32(thresholds.low)));
    const uint32x4_t isEdge = vcgtq_u32(strength, vdupq_n_u32(thresholds.high));
    return vmovn_u32(vandq_u32(isWeak, vorrq_u32(isEdge, vdupq_n_u32(weakEdge))));
}

struct DerivativeSteps {
    static constexpr SobelDerivative* derivatives[] = {nmbFilterSobel3x3u8s16V, nmbFilterSobel5x5u8s16V,
                                                       nmbFilterSobel7x7u8s16V};
    static constexpr auto* threshold = nmbFilterThresholdu8V;

    static void strengths(size_t n, uint32_t* to, const int16_t* gx, const int16_t* gy, bool squared)
    {
        const auto write = [=](auto halfOf) {
            inColumns<8>(n, [=](auto columns) {
                // Absolute values are read as unsigned numbers, since that of -32768 is 32768.
                const uint16x8_t x = vreinterpretq_u16_s16(vabsq_s16(columns.load(gx))),
                                 y = vreinterpretq_u16_s16(vabsq_s16(columns.load(gy)));
                columns.store(to, uint32x4x2_t{{halfOf(vget_low_u16(x), vget_low_u16(y)),
                                                halfOf(vget_high_u16(x), vget_high_u16(y))}});
            });
        };
        if (squared)
            write([](uint16x4_t x, uint16x4_t y) { return vmlal_u16(vmull_u16(x, x), y, y); });
        else
            write([](uint16x4_t x, uint16x4_t y) { return vaddl_u16(x, y); });
    }

    static void mark(size_t n, uint8_t* marks, CannyStrengths strengths, const int16_t* gx, const int16_t* gy,
                     CannyThresholds thresholds)
    {
        const uint32x4_t low = vdupq_n_u32(thresholds.low);
        const auto markEight = [=](size_t i) {
            const uint32_t* const here = strengths.here + i;
            if (!isAny(vorrq_u32(vcgtq_u32(vld1q_u32(here), low), vcgtq_u32(vld1q_u32(here + 4), low))))
                return;
            const int16x8_t x = vld1q_s16(gx + i), y = vld1q_s16(gy + i);
            const uint16x8_t across = vreinterpretq_u16_s16(vabsq_s16(x)),
                             down = vreinterpretq_u16_s16(vabsq_s16(y));
            const int16x8_t hasOppositeSigns = vshrq_n_s16(veorq_s16(x, y), 15);
            const Directions left(vget_low_u16(across), vget_low_u16(down), vget_low_s16(hasOppositeSigns)),
                right(vget_high_u16(across), vget_high_u16(down), vget_high_s16(hasOppositeSigns));
            vst1_u8(marks + i, vmovn_u16(vcombine_u16(marksOf(strengths, i, left, thresholds),
                                                      marksOf(strengths, i + 4, right, thresholds))));
        };
        if (coverBlocks<8>(0, n, markEight))
            return;
        for (size_t x = 0; x < n; ++x)
            marks[x] = strengths.markOf(ptrdiff_t(x), gx[x], gy[x], thresholds);
    }
};

} // namespace

nmbResult nmbFilterCannyu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            int32_t kernelSize, int32_t low, int32_t high, uint32_t normType, uint8_t* dst,
                            uint32_t dstStride, int16_t* gx, int16_t* gy, uint32_t gradStride)
{
    return detectOnDerivatives<DerivativeSteps>(src, srcWidth, srcHeight, srcStride, kernelSize, low, high,
                                                normType, dst, dstStride, gx, gy, gradStride);
}
