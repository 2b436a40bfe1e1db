// Sobel derivatives as separable convolutions: what the portable and the vector variant share.
#pragma once

#include "core/rows.h"
#include "filters/offers.h"

#include <iterator>

namespace nmb::edges {

struct SobelKernels3 {
    static constexpr int16_t difference[] = {1, 0, -1}, smooth[] = {1, 2, 1};
};
struct SobelKernels5 {
    static constexpr int16_t difference[] = {1, 2, 0, -2, -1}, smooth[] = {1, 4, 6, 4, 1};
};
struct SobelKernels7 {
    static constexpr int16_t difference[] = {1, 4, 5, 0, -5, -4, -1}, smooth[] = {1, 6, 15, 20, 15, 6, 1};
};

// Calculates the derivatives dx and dy by convolution; either is left out if its pointer is null. "convolve"
// is the portable or the vector variant of nmbFilterConvSepMxNs16.
template <auto& convolve, class Kernels>
nmbResult deriveBoth(const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride, int16_t* dx,
                     int16_t* dy, uint32_t dxyStride, nmbBorderType borderType, uint8_t borderValue,
                     nmbFilterRegion region)
{
    constexpr uint32_t taps = std::size(Kernels::smooth);
    nmbResult result = NIMBRO_RESULT_OK;
    if (dx)
        result = convolve(src, width, height, srcStride, Kernels::difference, taps,
                          NIMBRO_KERNEL_ANTISYMMETRIC_X, Kernels::smooth, taps, NIMBRO_KERNEL_SYMMETRIC_Y, dx,
                          dxyStride, borderType, borderValue, region);
    if (dy && result == NIMBRO_RESULT_OK)
        result = convolve(src, width, height, srcStride, Kernels::smooth, taps, NIMBRO_KERNEL_SYMMETRIC_X,
                          Kernels::difference, taps, NIMBRO_KERNEL_ANTISYMMETRIC_Y, dy, dxyStride, borderType,
                          borderValue, region);
    return result;
}

// An image, and where its derivatives go. dx or dy may be null. Both planes have the same stride.
struct DerivedImage {
    uint32_t width, height;
    Plane<const uint8_t> src;
    Plane<int16_t> dx, dy;
};

// The vector variant for windows of "taps" pixels (3, 5 or 7) and NIMBRO_BORDER_CLAMP, for the rows from
// "top" to before "bottom". The image must have 16 columns.
void deriveRowsV(const DerivedImage& image, size_t taps, size_t top, size_t bottom);

} // namespace nmb::edges

// Defines a function with the arguments of nmbFilterSobel3x3u8s16, which returns what "derive" returns for
// them.
#define NMB_SOBEL(function, derive)                                                                          \
    nmbResult function(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,        \
                       int16_t* dx, int16_t* dy, uint32_t dxyStride, nmbBorderType borderType,               \
                       uint8_t borderValue)                                                                  \
    {                                                                                                        \
        return derive(src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride, borderType, borderValue);      \
    }
