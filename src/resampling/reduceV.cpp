#include "core/size.h"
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

// ---- Whole ratios

class FlooredMeans {
public:
    explicit FlooredMeans(uint32_t n)
        : reciprocal24_(((1 << 24) + n - 1) / n), reciprocal32_(uint32_t(((uint64_t(1) << 32) + n - 1) / n)),
          shifts_(isPowerOfTwo(n)), shift_(vdupq_n_s16(static_cast<int16_t>(-__builtin_ctz(n))))
    {
    }

    uint8x8_t operator()(uint16x8_t sums) const
    {
        if (shifts_)
            return vmovn_u16(vshlq_u16(sums, shift_));
        return vshrn_n_u16(vcombine_u16(quotient(vget_low_u16(sums)), quotient(vget_high_u16(sums))), 8);
    }

    uint8x8_t operator()(uint32x4_t low, uint32x4_t high) const
    {
        const auto four = [this](uint32x4_t sums) {
            const auto two = [this](uint32x2_t half) {
                return vshrn_n_u64(vmull_n_u32(half, reciprocal32_), 32);
            };
            return vmovn_u32(vcombine_u32(two(vget_low_u32(sums)), two(vget_high_u32(sums))));
        };
        return vmovn_u16(vcombine_u16(four(low), four(high)));
    }

private:
    // In blocks of up to 255 pixels, sum * reciprocal24_ fits 32 bits and gives the exact quotient.
    uint16x4_t quotient(uint16x4_t sums) const
    {
        return vshrn_n_u32(vmulq_n_u32(vmovl_u16(sums), reciprocal24_), 16);
    }

    uint32_t reciprocal24_, reciprocal32_; // 2^24 / n and 2^32 / n, rounded up
    bool shifts_;
    int16x8_t shift_;
};

} // namespace

int32_t nmbScaleDownBy2u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride)
{
    if (srcWidth % 2 || srcHeight % 2)
        return 1;
    if (!halve<false>({src, srcStride}, {dst, dstStride}, srcWidth / 2, srcHeight / 2))
        reduceSquares<2>({src, srcStride}, srcWidth, srcHeight, {dst, dstStride});
    return 0;
}

int32_t nmbScaleDownBy4u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride)
{
    if (srcWidth % 4 || srcHeight % 4)
        return 1;
    if (!averageBlocks<4, FlooredMeans>({src, srcStride}, std::integral_constant<uint32_t, 4>(),
                                        {dst, dstStride}, srcWidth / 4, srcHeight / 4))
        reduceSquares<4>({src, srcStride}, srcWidth, srcHeight, {dst, dstStride});
    return 0;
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
    const Scaling image{{src, srcStride}, srcWidth, srcHeight, {dst, dstStride}, dstWidth, dstHeight};
    if (image.reducesBy(2))
        nmbScaleDownBy2u8V(src, srcWidth, srcHeight, srcStride, dst, dstStride);
    else if (!averageBlocks<FlooredMeans>(image))
        nmbScaleDownu8C(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
}
