#include "transforms/dct.h"
#include "transforms/accelerators.h"

#include <algorithm>

using namespace nmb::transforms;

namespace {

// Transforms the incomplete blocks at the right and the lower edge, padded with the image's last pixels.
void transformEdges(const Choice<nmbDCTu8C>& choice, Plane<const uint8_t> src, uint32_t width,
                    uint32_t height, Plane<int16_t> dst)
{
    for (uint32_t top = 0; top < height; top += 8)
        for (uint32_t left = height - top < 8 ? 0 : width & ~7u; left < width; left += 8) {
            alignas(16) uint8_t samples[64];
            for (uint32_t i = 0; i < 64; ++i)
                samples[i] = src.row(std::min(top + i / 8, height - 1))[std::min(left + i % 8, width - 1)];
            alignas(16) int16_t coefficients[64];
            choice.call(samples, 8, 8, 8, coefficients, 16);
            for (uint32_t y = 0; y < std::min(height - top, 8u); ++y)
                std::copy_n(coefficients + y * 8, 8, dst.row(top + y) + left);
        }
}

} // namespace

// clang-format off
void nmbDCTu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, int16_t* dst,
              uint32_t dstStride)
{
    Choice<nmbDCTu8C> choice;
    choice.gpuNeeds(fitsGpu(src, srcWidth, srcStride, dst, dstStride));
    choice.dspNeeds(srcWidth * srcHeight >= smallImage && multiples(8, src, srcStride, srcWidth, srcHeight));
    choice.row(coefficientBytes(srcWidth));
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride == 0 ||
              (srcStride >= srcWidth * sizeof(uint8_t))) && (dstStride == 0 ||
              (dstStride >= srcWidth * sizeof(int16_t))));
    if (multiples(8, srcWidth, srcHeight))
        return choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);

    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, static_cast<uint32_t>(coefficientBytes(srcWidth)));
    if (dstStride < coefficientBytes(srcWidth))
        return;
    if (srcWidth >= 8 && srcHeight >= 8)
        choice.call(src, srcWidth & ~7u, srcHeight & ~7u, srcStride, dst, dstStride);
    transformEdges(choice, Plane(src, srcStride), srcWidth, srcHeight, Plane(dst, dstStride));
}

void nmbIDCTs16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
                uint32_t dstStride)
{
    Choice<nmbIDCTs16C> choice;
    choice.gpuNeeds(fitsGpu(src, srcWidth, srcStride, dst, dstStride));
    choice.dspNeeds(srcWidth * srcHeight > smallImage && multiples(4, src, srcStride));
    choice.row(uint64_t(srcWidth) * 2);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride == 0 ||
              (srcStride >= srcWidth * sizeof(int16_t))) && (dstStride == 0 ||
              (dstStride >= srcWidth * sizeof(uint8_t))));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}
// clang-format on
