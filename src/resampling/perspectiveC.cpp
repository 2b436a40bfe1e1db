#include "resampling/functions.h"
#include "resampling/perspective.h"

using namespace nmb::resampling;

namespace {

template <size_t Channels, class Sample>
void warp(const Source& src, const float* matrix, Plane<uint8_t> dst, uint32_t width, uint32_t height,
          Sample&& sample)
{
    warpPerspective(matrix, dst, height, [&](Homogeneous point, uint8_t* to) {
        for (size_t x = 0; x < width; ++x, point += columnOf(matrix, 0))
            sample(src, point, to + Channels * x);
    });
}

} // namespace

nmbResult nmbWarpPerspectiveu8_v3C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                   uint32_t dstStride, const float* proj, nmbInterpolationType interpolation)
{
    if (interpolation > NIMBRO_INTERP_AREA)
        return NIMBRO_RESULT_BAD_ARGUMENT;
    const Source from = {{src, srcStride}, srcWidth, srcHeight};
    if (interpolation == NIMBRO_INTERP_NEAREST)
        warp<1>(from, proj, {dst, dstStride}, dstWidth, dstHeight,
                [](const Source& source, const Homogeneous& point, uint8_t* to) {
                    sampleNearest(source, point, to);
                });
    else
        warp<1>(from, proj, {dst, dstStride}, dstWidth, dstHeight, sampleBilinear<1>);
    return NIMBRO_RESULT_OK;
}

void nmbWarpPerspectiveu8_v2C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                              const float* proj)
{
    nmbWarpPerspectiveu8_v3C(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride, proj,
                             NIMBRO_INTERP_BILINEAR);
}

void nmbWarpPerspectiveu8C(const uint8_t* src, uint32_t srcwidth, uint32_t srcheight, uint8_t* dst,
                           uint32_t dstwidth, uint32_t dstheight, const float* proj)
{
    nmbWarpPerspectiveu8_v2C(src, srcwidth, srcheight, srcwidth, dst, dstwidth, dstheight, dstwidth, proj);
}

void nmb3ChannelWarpPerspectiveu8_v2C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                      uint32_t dstStride, const float* proj)
{
    warp<3>({{src, srcStride}, srcWidth, srcHeight}, proj, {dst, dstStride}, dstWidth, dstHeight,
            sampleBilinear<3>);
}

void nmb3ChannelWarpPerspectiveu8C(const uint8_t* src, uint32_t srcwidth, uint32_t srcheight, uint8_t* dst,
                                   uint32_t dstwidth, uint32_t dstheight, const float* proj)
{
    nmb3ChannelWarpPerspectiveu8_v2C(src, srcwidth, srcheight, 3 * srcwidth, dst, dstwidth, dstheight,
                                     3 * dstwidth, proj);
}
