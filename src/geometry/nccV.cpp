/*
 * Provides the NEON dot products for the correlation search, and the 8x8 searches with the logging
 * that belongs to this variant. Dot products are computed for eight neighbouring windows at once;
 * if coverBlocks declines the count, the portable function computes them all.
 */
#include "geometry/ncc8x8.h"

#include "core/assertion.h"
#include "geometry/functions.h"
#include "lanes/blocks.h"
#include "lanes/neon.h"

using namespace nmb;

namespace {

void logNothing(int32_t, int32_t) {}

// Unlike in the portable variant, the score isn't looked at.
void logTooLarge(int32_t result, int32_t)
{
    if (result == Search8x8::tooLarge)
        logAssertion("src/lanex/nimbroNCCPatchV", 468, "sumW <= ((2*5+1)+8)");
}

} // namespace

NMB_SEARCH_8X8(nmbNCCPatchOnCircle8x8u8V, inCircle, logNothing)
NMB_SEARCH_8X8(nmbNCCPatchOnSquare8x8u8V, inSquare, logTooLarge)

// Every pixel of the patch meets those of eight windows, or four, side by side.
void dotProductNV(const uint8_t* patch, uint32_t patchWidth, uint32_t patchHeight, const uint8_t* src,
                  uint32_t srcStride, uint32_t x, uint32_t y, uint32_t count, uint32_t* out)
{
    const uint8_t* const first = src + size_t(y - patchHeight / 2) * srcStride + (x - patchWidth / 2);
    const auto eight = [=](size_t k) {
        uint32x4_t low = vdupq_n_u32(0), high = low;
        const uint8_t* pixel = patch;
        for (size_t r = 0; r < patchHeight; ++r)
            for (size_t c = 0; c < patchWidth; ++c) {
                // Lane j belongs to window k + j, so one load at column c gives the pixel that
                // each of the eight windows has there. A product is at most 65025 and fits in 16
                // bits, but a sum of two might not, hence the widening additions. pixel advances
                // row by row, so the loops must keep this order.
                const uint16x8_t products =
                    vmull_u8(vld1_u8(first + r * srcStride + k + c), vld1_dup_u8(pixel++));
                low = vaddw_u16(low, vget_low_u16(products));
                high = vaddw_u16(high, vget_high_u16(products));
            }
        vst1q_u32(out + k, low);
        vst1q_u32(out + k + 4, high);
    };
    if (!coverBlocks<8>(0, count, eight))
        dotProductNC(patch, patchWidth, patchHeight, src, srcStride, x, y, count, out);
}
