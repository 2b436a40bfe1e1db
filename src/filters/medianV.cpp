#include "filters/median.h"

#include "core/rows.h"
#include "filters/functions.h"
#include "lanes/columns.h"

using namespace nmb::filters;

namespace {

struct Order {
    static uint8x16_t lower(uint8x16_t a, uint8x16_t b) { return vminq_u8(a, b); }
    static uint8x16_t higher(uint8x16_t a, uint8x16_t b) { return vmaxq_u8(a, b); }
};

} // namespace

void nmbFilterMedian3x3u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride)
{
    if (srcWidth < 3 || srcHeight < 3)
        return;
    const Plane source(src, srcStride);
    const Plane result(dst, dstStride);
    inTiles<16>(srcWidth - 2, 1, srcHeight - 1, [=](auto columns, size_t y, size_t end) {
        const auto across = [&](size_t y) {
            const uint8_t* const row = source.row(y);
            return sorted<Order, uint8x16_t>(columns.load(row), columns.load(row + 1), columns.load(row + 2));
        };
        Sorted<uint8x16_t> above = across(y - 1), here = across(y);
#pragma clang loop unroll_count(3)
        for (; y < end; ++y) {
            const Sorted<uint8x16_t> below = across(y + 1);
            columns.store(result.row(y) + 1, medianOf<Order>(above, here, below));
            above = here;
            here = below;
        }
    });
}
