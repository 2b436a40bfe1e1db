#include "core/rows.h"
#include "resampling/functions.h"
#include "resampling/nearest.h"
#include "resampling/windows.h"

#include <cstdio>

using namespace nmb;

int32_t nmbScaleDownNNu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    const NearestMap map(srcWidth, srcHeight, dstWidth, dstHeight);
    const bool isCopy = srcWidth == dstWidth && srcHeight == dstHeight;
    const Scratch<uint32_t> columns(dstWidth);
    // Narrow results do without the table.
    if (isCopy || !map.columns.fits() || !map.rows.fits() || (!columns && dstWidth <= 160))
        return nmbScaleDownNNu8C(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
    if (!columns) {
        puts("Error - no enough memory");
        return 1;
    }
    for (uint32_t x = 0; x < dstWidth; ++x)
        columns[x] = map.columns(x);

    pickPixels({src, srcStride ? srcStride : srcWidth}, srcWidth, columns,
               {dst, dstStride ? dstStride : dstWidth}, dstWidth, dstHeight, map.rows);
    return 0;
}
