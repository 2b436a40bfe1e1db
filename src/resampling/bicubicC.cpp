#include "resampling/bicubic.h"
#include "resampling/functions.h"

using namespace nmb::resampling;

void nmb3ChannelTransformAffineClippedBCu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, const float* affineMatrix, uint8_t* dst,
                                            uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                                            uint32_t* dstBorder)
{
    const Source from = {{src, srcStride}, srcWidth, srcHeight};
    warpBicubic(
        from, affineMatrix, {dst, dstStride}, dstWidth, dstHeight, dstBorder,
        [&](int64_t x, int64_t y, uint8_t* to) {
            CubicSum(from, {x, srcWidth, 2}, {y, srcHeight, 2}).writeFirst(to);
        },
        [&](uint8_t* to, const ClippedSpan& span) {
            for (size_t x = span.begin; x < span.end; ++x)
                sampleBicubic(from, span.xAt(x), span.yAt(x), to + 3 * x);
        });
}
