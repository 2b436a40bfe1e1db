// Goes through images in blocks of 8 x 8, for the portable and the vector variant of the cosine transforms.
#pragma once

#include "core/rows.h"
#include "lanes/prefetch.h"
#include "transforms/exported.h"
#include "transforms/functions.h"

namespace nmb::transforms {

// Bytes in a row of coefficients, which holds whole blocks
inline uint64_t coefficientBytes(uint32_t width)
{
    return (uint64_t(width) + 7) / 8 * 8 * sizeof(int16_t);
}

template <class From, class To, class Block>
void eachDctBlock(Block block, const From* src, uint32_t width, uint32_t height, uint32_t srcStride, To* dst,
                  uint32_t dstStride)
{
    const Plane from(src, srcStride);
    const Plane to(dst, dstStride);
    for (size_t y = 0; y < height; y += 8)
        for (size_t x = 0; x < width; x += 8) {
            // Prefetches the line of the cache after the next one, in each row.
            if (x * sizeof(From) % 32 == 0) {
                const From* row = from.row(y) + x;
                for (int i = 0; i < 8; ++i, row = from.below(row))
                    prefetchLine<64>(row);
            }
            block(from.row(y) + x, to.row(y) + x, srcStride, dstStride);
        }
}

// block(src, dst, srcStride, dstStride) must transform 8 x 8 pixels. If width or height isn't a multiple of
// 8, the last blocks are still read and written whole: src and dst must have room for them.
template <class Block>
void forwardDct(Block block, const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride,
                int16_t* dst, uint32_t dstStride)
{
    const uint64_t packed = coefficientBytes(width);
    defaultStride(srcStride, width);
    defaultStride(dstStride, static_cast<uint32_t>(packed));
    if (dstStride >= packed)
        eachDctBlock(block, src, width, height, srcStride, dst, dstStride);
}

template <class Block>
void inverseDct(Block block, const int16_t* src, uint32_t width, uint32_t height, uint32_t srcStride,
                uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, width * 2);
    defaultStride(dstStride, width);
    if (multiples(8, width, height))
        eachDctBlock(block, src, width, height, srcStride, dst, dstStride);
}

} // namespace nmb::transforms
