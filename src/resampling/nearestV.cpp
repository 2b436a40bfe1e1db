#include "core/rows.h"
#include "core/scratch.h"
#include "resampling/functions.h"
#include "resampling/nearest.h"
#include "resampling/windows.h"

#include <cstdio>

using namespace nmb::resampling;

int32_t nmbScaleDownNNu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    const NearestMap map(srcWidth, srcHeight, dstWidth, dstHeight);
    if ((srcWidth == dstWidth && srcHeight == dstHeight) || !map.columns.fits() || !map.rows.fits())
        return nmbScaleDownNNu8C(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
    const auto pick = [=](uint32_t* columns, Window* windows) {
        // Stores can't change a local copy, so the compiler can vectorise the loop.
        const NearestSteps steps = map.columns;
        for (uint32_t x = 0; x < dstWidth; ++x)
            columns[x] = steps(x);
        pickPixels({src, srcStride ? srcStride : srcWidth}, srcWidth, columns, windows,
                   {dst, dstStride ? dstStride : dstWidth}, dstWidth, dstHeight, map.rows);
    };
    constexpr uint32_t narrow = 160; // up to this width, the tables lie on the stack
    if (dstWidth <= narrow) {
        uint32_t columns[narrow];
        Window windows[Windows::count(narrow)];
        pick(columns, windows);
        return 0;
    }
    const ScratchParts<uint32_t, Window> memory({dstWidth, Windows::count(dstWidth)}, unalignedScratch);
    if (!memory) {
        puts("Error - no enough memory");
        return 1;
    }
    const auto [columns, windows] = memory.parts();
    pick(columns, windows);
    return 0;
}
