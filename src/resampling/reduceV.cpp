#include "lanes/blocks.h"
#include "lanes/neon.h"
#include "resampling/exported.h"
#include "resampling/functions.h"
#include "resampling/reduce.h"
#include "resampling/whole.h"

using namespace nmb::resampling;

namespace {

// ---- 3:2

// Reduces eight neighbouring blocks of 3 x 3 pixels; "block" is the index of the first.
void reduceEight(const ThreeToTwo& rows, size_t block)
{
    const uint8x8x3_t a = vld3_u8(rows.from[0] + 3 * block), b = vld3_u8(rows.from[1] + 3 * block),
                      c = vld3_u8(rows.from[2] + 3 * block);
    const uint8x8_t three = vdup_n_u8(3), nine = vdup_n_u8(9);
    const auto corner = [&](const uint8x8x3_t& row, int column) {
        uint16x8_t sum = vmlal_u8(vmovl_u8(b.val[1]), row.val[1], three);
        sum = vmlal_u8(sum, b.val[column], three);
        return vshrn_n_u16(vmlal_u8(sum, row.val[column], nine), 4);
    };
    const uint8x8x2_t top = {{corner(a, 0), corner(a, 2)}}, bottom = {{corner(c, 0), corner(c, 2)}};
    vst2_u8(rows.to[0] + 2 * block, top);
    vst2_u8(rows.to[1] + 2 * block, bottom);
}

// "rows" is a copy: through a reference, its pointers would be read again after each store.
void reduceBlocks(const ThreeToTwo rows, size_t blocks)
{
    const size_t ahead = rowsAhead(size_t(rows.from[1] - rows.from[0]), 3);
    const auto eight = [=](size_t block) {
        if (block % 32 == 0)
            for (const uint8_t* row : rows.from)
                prefetchAhead<96>(row + 3 * block + ahead);
        reduceEight(rows, block);
    };
    if (!coverBlocks<8>(0, blocks, eight))
        for (size_t block = 0; block < blocks; ++block)
            rows.single(block);
}

// ---- By 2 and by 4

// Averages blocks of Side x Side pixels. Returns 1 for sizes that aren't multiples of Side.
template <uint32_t Side>
int32_t reduceBy(const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride, uint8_t* dst,
                 uint32_t dstStride)
{
    if (width % Side || height % Side)
        return 1;
    if (width / Side < 8) // too few columns for vectors
        reduceSquares<Side>({src, srcStride}, width, height, {dst, dstStride});
    else
        averageBlocks({{src, srcStride}, width, height, {dst, dstStride}, width / Side, height / Side},
                      Rounding::down);
    return 0;
}

} // namespace

int32_t nmbScaleDownBy2u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride)
{
    return reduceBy<2>(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

int32_t nmbScaleDownBy4u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride)
{
    return reduceBy<4>(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

int32_t nmbV1b(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)
{
    return nmbScaleDownBy2u8V(src, width, height, width, dst, width / 2);
}

int32_t nmbV1c(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)
{
    return nmbScaleDownBy4u8V(src, width, height, width, dst, width / 4);
}

int32_t nmbScaleDown3To2u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            uint8_t* dst, uint32_t dstStride)
{
    if (srcWidth < 24)
        return nmbScaleDown3To2u8C(src, srcWidth, srcHeight, srcStride, dst, dstStride);
    return eachThreeRows(src, srcWidth, srcHeight, srcStride, dst, dstStride,
                         [=](const ThreeToTwo& rows) { reduceBlocks(rows, srcWidth / 3); });
}

void nmbV1d1_3row(const uint8_t* row0, const uint8_t* row1, const uint8_t* row2, uint8_t* dst0, uint8_t* dst1,
                  uint32_t groups)
{
    reduceBlocks({{row0, row1, row2}, {dst0, dst1}}, size_t(8) * groups);
}

void nmbScaleDownu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                     uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    if (dstWidth > srcWidth || !dstHeight)
        return;
    if (!averageBlocks({{src, srcStride}, srcWidth, srcHeight, {dst, dstStride}, dstWidth, dstHeight},
                       Rounding::down))
        nmbScaleDownu8C(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
}
