#include "core/rows.h"
#include "resampling/exported.h"
#include "resampling/functions.h"
#include "resampling/nearest.h"

#include <algorithm>

using namespace nmb::resampling;

uint8_t nmbGetNumBits(uint16_t n)
{
    return static_cast<uint8_t>(usedBits(n));
}

uint8_t nmbGetMaxNumTrail0s(uint16_t n)
{
    return static_cast<uint8_t>(trailingZeros(n));
}

int32_t nmbScaleDownNNu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    const Plane from{src, srcStride ? srcStride : srcWidth};
    const Plane to{dst, dstStride ? dstStride : dstWidth};
    if (srcWidth == dstWidth && srcHeight == dstHeight) {
        for (size_t y = 0; y < srcHeight; ++y)
            std::copy_n(from.row(y), srcWidth, to.row(y));
        return 0;
    }
    const NearestMap map(srcWidth, srcHeight, dstWidth, dstHeight);
    if (map.columns.isRefused() || map.rows.isRefused())
        return 1;
    const NearestSteps columns(map.columns), rows(map.rows);
    for (uint32_t y = 0; y < dstHeight; ++y) {
        const uint8_t* row = from.row(rows(y));
        for (uint32_t x = 0; x < dstWidth; ++x)
            to.row(y)[x] = row[columns(x)];
    }
    return 0;
}
