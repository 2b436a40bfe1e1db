#include "core/assertion.h"
#include "lanes/blocks.h"
#include "resampling/bilinear.h"
#include "resampling/functions.h"
#include "resampling/windows.h"

using namespace nmb;

namespace {

struct Method {
    using Weight = uint16_t;
    using Line = uint32_t;

    Method(const Q11Axis& columns, uint32_t srcWidth)
        : windows(columns.size, srcWidth, 1, [&](uint32_t x) { return columns.at[x]; })
    {
    }

    void along(const Q11Axis& columns, const uint8_t* row, uint32_t* line) const
    {
        const auto eight = [&](size_t x, uint8x8_t near, uint8x8_t far) {
            const uint16x8_t a = vmovl_u8(near), b = vmovl_u8(far);
            const uint16x8_t nearWeight = vld1q_u16(columns.near + x), farWeight = vld1q_u16(columns.far + x);
            const uint32x4_t low = vmlal_u16(vmull_u16(vget_low_u16(a), vget_low_u16(nearWeight)),
                                             vget_low_u16(b), vget_low_u16(farWeight));
            const uint32x4_t high = vmlal_u16(vmull_u16(vget_high_u16(a), vget_high_u16(nearWeight)),
                                              vget_high_u16(b), vget_high_u16(farWeight));
            vst1q_u32(line + x, low);
            vst1q_u32(line + x + 4, high);
        };
        eachBetween(windows, columns, row, eight, [&](size_t x) {
            const uint8_t* at = row + columns.at[x];
            line[x] = at[0] * columns.near[x] + at[columns.next] * columns.far[x];
        });
    }

    void between(const uint32_t* near, const uint32_t* far, uint32_t nearWeight, uint32_t farWeight,
                 uint8_t* to, size_t n) const
    {
        const auto four = [=](size_t x) {
            const uint32x4_t sum = vmulq_n_u32(vld1q_u32(near + x), nearWeight);
            return vshrn_n_u32(
                vmlaq_n_u32(vaddq_u32(sum, vdupq_n_u32(1 << 21)), vld1q_u32(far + x), farWeight), 16);
        };
        // The lines have room for whole blocks.
        const auto eight = [=](size_t x) { return vshrn_n_u16(vcombine_u16(four(x), four(x + 4)), 6); };
        if (!coverBlocks<8>(0, n, [=](size_t x) { vst1_u8(to + x, eight(x)); })) {
            uint8_t few[8];
            vst1_u8(few, eight(0));
            std::copy_n(few, n, to);
        }
    }

private:
    Windows windows;
};

} // namespace

void nmbScaleDownBLu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                       uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    if (!scaleBilinear<Method>(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride))
        logAssertion("src/lanex/nimbroScaleV", 4155, "buffer");
}
