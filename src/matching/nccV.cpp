/*
 * Runs the same searches as the portable variant with NEON arithmetic, and multiplies patches of
 * any size with many windows at once. The 8 x 8 searches keep their tables inside a local object,
 * so they can't run out of memory. Both take their course from Search8x8 and differ in how they
 * build the integral images and what they log.
 */
#include "matching/ncc8x8.h"

#include "core/assertion.h"
#include "lanes/blocks.h"
#include "lanes/neon.h"
#include "matching/functions.h"

using namespace nmb::matching;

namespace {

// The tables are a member and start uninitialized; the search fills them before it reads them.
struct LocalTables {
    explicit operator bool() const { return true; }
    Search8x8::Tables& operator*() { return tables_; }

private:
    Search8x8::Tables tables_;
};

struct SquareTools : PublicTools {
    using Memory = LocalTables;
    static constexpr auto dotProducts = nmbDotProduct8x8u8V;
};

struct CircleTools : SquareTools {
    static void integrate(const uint8_t* rows, uint32_t width, uint32_t x, uint32_t side, uint32_t* sums,
                          uint32_t* squares)
    {
        // The sides 12 and 18 belong to the radii 2 and 5: twice the sum of the radius and 4, half
        // the patch. Other radii take the general function.
        if (side == 12)
            nmbIntegratePackedPatch12x12u8V(rows, width, side, x, 0, sums, squares);
        else if (side == 18)
            nmbIntegratePackedPatch18x18u8V(rows, width, side, x, 0, sums, squares);
        else
            PublicTools::integrate(rows, width, x, side, sums, squares);
    }
    static constexpr auto integratePatch = nmbIntegrateImageLine64u8V;
};

void logNothing(int32_t, int32_t) {}

void logExceededTables(int32_t result, int32_t)
{
    if (result == exceedsTables)
        logAssertion("src/lanex/nimbroNCCPatchV", 468, "sumW <= ((2*5+1)+8)");
}

} // namespace

NMB_SEARCH_8X8(nmbNCCPatchOnCircle8x8u8V, inCircle<CircleTools>, logNothing)
NMB_SEARCH_8X8(nmbNCCPatchOnSquare8x8u8V, inSquare<SquareTools>, logExceededTables)

// Multiplies each pixel of the patch with those of 16 or 8 neighbouring windows at once.
void dotProductNV(const uint8_t* patch, uint32_t patchWidth, uint32_t patchHeight, const uint8_t* src,
                  uint32_t srcStride, uint32_t x, uint32_t y, uint32_t count, uint32_t* out)
{
    const uint8_t* const first = src + size_t(y - patchHeight / 2) * srcStride + (x - patchWidth / 2);
    // A product is at most 255 * 255 = 65025 and fits in 16 bits, but a sum of two may not, so
    // each one is widened to 32 bits as it is added.
    const auto add = [](uint32x4_t(&sums)[2], uint8x8_t pixels, uint8x8_t factor) {
        const uint16x8_t products = vmull_u8(pixels, factor);
        sums[0] = vaddw_u16(sums[0], vget_low_u16(products));
        sums[1] = vaddw_u16(sums[1], vget_high_u16(products));
    };
    const auto store = [=](size_t k, const uint32x4_t(&sums)[2]) {
        vst1q_u32(out + k, sums[0]);
        vst1q_u32(out + k + 4, sums[1]);
    };
    size_t k = 0;
    for (; k + 16 <= count; k += 16) {
        // Lane j of low belongs to window k + j, lane j of high to window k + 8 + j.
        uint32x4_t low[2] = {vdupq_n_u32(0), vdupq_n_u32(0)}, high[2] = {low[0], low[0]};
        const uint8_t* pixel = patch;
        for (size_t r = 0; r < patchHeight; ++r)
#pragma clang loop unroll_count(2)
            for (size_t c = 0; c < patchWidth; ++c) {
                const uint8x16_t pixels = vld1q_u8(first + r * srcStride + k + c);
                const uint8x8_t factor = vld1_dup_u8(pixel++);
                add(low, vget_low_u8(pixels), factor);
                add(high, vget_high_u8(pixels), factor);
            }
        store(k, low);
        store(k + 8, high);
    }
    const auto eight = [=](size_t k) {
        uint32x4_t sums[2] = {vdupq_n_u32(0), vdupq_n_u32(0)};
        const uint8_t* pixel = patch;
        for (size_t r = 0; r < patchHeight; ++r)
#pragma clang loop unroll_count(4)
            for (size_t c = 0; c < patchWidth; ++c)
                add(sums, vld1_u8(first + r * srcStride + k + c), vld1_dup_u8(pixel++));
        store(k, sums);
    };
    // The rest is done in blocks of eight that may overlap windows already done. With 21 windows,
    // k is 16 and the start is 13, so windows 13 to 15 are simply written again with the same
    // sums. Fewer than eight windows can't fill a block.
    if (count < 8)
        dotProductNC(patch, patchWidth, patchHeight, src, srcStride, x, y, count, out);
    else if (k < count)
        coverBlocks<8>(std::min<size_t>(k, count - 8), count, eight);
}
