#include "resampling/functions.h"
#include "resampling/gaussian.h"

using namespace nmb::resampling;

namespace {

template <class T>
void halve(Plane<const T> src, uint32_t width, uint32_t height, Plane<T> dst)
{
    for (size_t y = 0; y < height / 2; ++y)
        HalvedRow<T>(src, width, height, y).write(dst.row(y));
}

} // namespace

void nmbScaleDownBy2Gaussian5x5u8C(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)
{
    halve<uint8_t>({src, width}, width, height, {dst, width / 2});
}

void nmbScaleDownBy2Gaussian5x5u8_v2C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    halve<uint8_t>({src, srcStride}, srcWidth, srcHeight, {dst, dstStride});
}

void nmbScaleDownBy2Gaussian5x5f32C(const float* src, uint32_t width, uint32_t height, float* dst)
{
    halve<float>({src, 4 * width}, width, height, {dst, 2 * width});
}

void nmbScaleDownBy2Gaussian5x5f32_v2C(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, float* dst, uint32_t dstStride)
{
    halve<float>({src, srcStride}, srcWidth, srcHeight, {dst, dstStride});
}

void nmbScaleUpBy2Gaussian5x5u8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    const Plane to{dst, dstStride};
    for (size_t y = 0; y < srcHeight; ++y) {
        const DoubledRow row({src, srcStride}, srcWidth, srcHeight, y);
        row.write(to.row(2 * y), to.row(2 * y + 1), 1, srcWidth - 1);
        row.writeEnds(to.row(2 * y), to.row(2 * y + 1));
    }
}
