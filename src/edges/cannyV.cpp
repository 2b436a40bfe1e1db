#include "edges/canny.h"

#include "edges/canny3x3.h"
#include "edges/functions.h"
#include "lanes/columns.h"

using namespace nmb::edges;

// ---- On the smoothed image

namespace {

struct SmoothedLines {
    static uint32_t gradients(size_t n, const uint8_t* smoothed, const uint8_t* above, CannyRow row)
    {
        uint16x8_t strongest = vdupq_n_u16(0);
        inColumns<8>(n, [&](auto columns) {
            const uint8x8_t here = columns.load(smoothed);
            const int16x8_t dx = vreinterpretq_s16_u16(vsubl_u8(here, columns.load(smoothed - 1))),
                            dy = vreinterpretq_s16_u16(vsubl_u8(here, columns.load(above)));
            const int16x8_t lengthX = vabsq_s16(dx), lengthY = vabsq_s16(dy);
            const uint16x8_t strength = vreinterpretq_u16_s16(vmlaq_s16(vmulq_s16(dx, dx), dy, dy));
            const uint16x8_t isAcross = vcgtq_s16(lengthX, vaddq_s16(lengthY, lengthY)),
                             isDown = vcgtq_s16(lengthY, vaddq_s16(lengthX, lengthX));
            // The sign of the product: 0 or 1 more than falling.
            const uint16x8_t diagonal =
                vsraq_n_u16(vdupq_n_u16(falling), vreinterpretq_u16_s16(veorq_s16(dx, dy)), 15);
            const uint16x8_t way =
                vbslq_u16(isAcross, vdupq_n_u16(across), vbslq_u16(isDown, vdupq_n_u16(down), diagonal));
            columns.store(row.codes, vmovn_u16(vandq_u16(way, vtstq_u16(strength, strength))));
            columns.store(row.strengths, strength);
            if (row.gx) {
                columns.store(row.gx, dx);
                columns.store(row.gy, dy);
            }
            strongest = vmaxq_u16(strongest, strength);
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
    detectOnSmoothed<SmoothedLines>({srcWidth,
                                     srcHeight,
                                     {src, srcStride},
                                     {dst, dstStride},
                                     {gx, gradStride},
                                     {gy, gradStride},
                                     uint32_t(low),
                                     uint32_t(high)},
                                    nullptr, fractionOf);
}

// ---- On Sobel derivatives

namespace {

struct SobelLines {
    static constexpr SobelDerivative* derivatives[] = {nmbFilterSobel3x3u8s16V, nmbFilterSobel5x5u8s16V,
                                                       nmbFilterSobel7x7u8s16V};
    static constexpr auto* threshold = nmbFilterThresholdu8V;

    static void strengths(size_t n, uint32_t* to, const int16_t* gx, const int16_t* gy, bool squared)
    {
        const auto half = [=](int16x4_t x, int16x4_t y) {
            // Negative only in its type.
            return vreinterpretq_u32_s32(squared
                                             ? vmlal_s16(vmull_s16(x, x), y, y)
                                             : vaddq_s32(vabsq_s32(vmovl_s16(x)), vabsq_s32(vmovl_s16(y))));
        };
        inColumns<8>(n, [=](auto columns) {
            const int16x8_t x = columns.load(gx), y = columns.load(gy);
            columns.store(to, uint32x4x2_t{{half(vget_low_s16(x), vget_low_s16(y)),
                                            half(vget_high_s16(x), vget_high_s16(y))}});
        });
    }

    template <class Mark>
    static void eachAbove(size_t n, const uint32_t* strengths, uint32_t low, Mark mark)
    {
        const uint32x4_t least = vdupq_n_u32(low);
        size_t x = 0;
        for (; x + 8 <= n; x += 8) {
            const uint32x4_t a = vcgtq_u32(vld1q_u32(strengths + x), least),
                             b = vcgtq_u32(vld1q_u32(strengths + x + 4), least);
            if (isAny(vorrq_u32(a, b)))
                for (size_t i = x; i < x + 8; ++i)
                    if (strengths[i] > low)
                        mark(ptrdiff_t(i));
        }
        for (; x < n; ++x)
            if (strengths[x] > low)
                mark(ptrdiff_t(x));
    }
};

} // namespace

nmbResult nmbFilterCannyu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            int32_t kernelSize, int32_t low, int32_t high, uint32_t normType, uint8_t* dst,
                            uint32_t dstStride, int16_t* gx, int16_t* gy, uint32_t gradStride)
{
    return detectOnDerivatives<SobelLines>(src, srcWidth, srcHeight, srcStride, kernelSize, low, high,
                                           normType, dst, dstStride, gx, gy, gradStride);
}
