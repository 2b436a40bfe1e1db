#include "resampling/functions.h"
#include "resampling/remap.h"

using namespace nmb::resampling;

namespace {

template <size_t Channels, class Sample>
void remap(const Source& src, Plane<uint8_t> dst, uint32_t width, uint32_t height, const Maps& maps,
           Sample&& sample)
{
    for (size_t y = 0; y < height; ++y)
        for (size_t x = 0; x < width; ++x)
            sample(src, maps.x.row(y)[x], maps.y.row(y)[x], dst.row(y) + Channels * x);
}

} // namespace

void nmbRemapRGBA8888NNu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                           const float* mapX, const float* mapY, uint32_t mapStride)
{
    remap<4>({{src, srcStride}, srcWidth, srcHeight}, {dst, dstStride}, dstWidth, dstHeight,
             {{mapX, mapStride}, {mapY, mapStride}}, copyNearest<4>);
}

void nmbRemapRGBA8888BLu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                           const float* mapX, const float* mapY, uint32_t mapStride)
{
    remap<4>({{src, srcStride}, srcWidth, srcHeight}, {dst, dstStride}, dstWidth, dstHeight,
             {{mapX, mapStride}, {mapY, mapStride}}, mixNeighbours<4>);
}

nmbResult nmbRemapu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                      uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                      const float* mapX, const float* mapY, uint32_t mapStride,
                      nmbInterpolationType interpolation)
{
    if (interpolation > NIMBRO_INTERP_BILINEAR)
        return interpolation == NIMBRO_INTERP_AREA ? NIMBRO_RESULT_UNSUPPORTED : NIMBRO_RESULT_BAD_ARGUMENT;
    remap<1>({{src, srcStride}, srcWidth, srcHeight}, {dst, dstStride}, dstWidth, dstHeight,
             {{mapX, mapStride}, {mapY, mapStride}},
             interpolation == NIMBRO_INTERP_NEAREST ? copyNearest<1> : mixNeighbours<1>);
    return NIMBRO_RESULT_OK;
}
