// The alignment of images that the GPU needs for cosine and wavelet transforms.
#pragma once

#include "transforms/functions.h"

namespace nmb::transforms {

template <class From, class To>
bool fitsGpu(const From* src, uint32_t srcWidth, uint32_t srcStride, const To* dst, uint32_t dstStride)
{
    return multiples(16, src, dst) && (!srcWidth || multiples(8, srcStride)) && multiples(8, dstStride);
}

} // namespace nmb::transforms
