#include "filters/functions.h"

#include "core/rows.h"
#include "nimbro/unprefixed.h"

#include <cstring>

using namespace nmb::filters;

void PadImageu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
                uint32_t kernelWidth, uint32_t kernelHeight, nmbBorderType borderType, uint8_t borderValue)
{
    const size_t beside = kernelWidth / 2, above = kernelHeight / 2, width = srcWidth + 2 * beside;
    const bool clamp = borderType == NIMBRO_BORDER_CLAMP;
    const uint8_t outside = borderType == NIMBRO_BORDER_FILL ? borderValue : 0;
    const Plane source(src, srcStride);
    uint8_t* const first = dst + above * width;
    uint8_t* const end = first + srcHeight * width;
    for (size_t y = 0; y < srcHeight; ++y) {
        const uint8_t* const from = source.row(y);
        uint8_t* const to = first + y * width;
        memset(to, clamp ? from[0] : outside, beside);
        memcpy(to + beside, from, srcWidth);
        memset(to + beside + srcWidth, clamp ? from[srcWidth - 1] : outside, beside);
    }
    if (clamp && srcHeight) {
        for (size_t i = 0; i < above; ++i) {
            memcpy(dst + i * width, first, width);
            memcpy(end + i * width, end - width, width);
        }
    } else {
        memset(dst, outside, above * width);
        memset(end, outside, above * width);
    }
}
