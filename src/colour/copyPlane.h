// Copies planes.
#pragma once

#include "core/rows.h"
#include "lanes/blocks.h"

namespace nmb::colour {

// Copies a plane row by row from top to bottom. So every second row can be dropped in place: with dst = src,
// and srcStride twice as large as dstStride.
inline void copyPlane(const uint8_t* src, size_t srcStride, uint8_t* dst, size_t dstStride, uint32_t width,
                      uint32_t height)
{
    joinRows(width, height, srcStride == width && dstStride == width);
    for (; height; --height, src += srcStride, dst += dstStride)
        copyRow(dst, src, width);
}

} // namespace nmb::colour
