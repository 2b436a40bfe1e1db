// The bodies of public functions that return a status, for one source image or two: they check the arguments
// and call the chosen variant. A function's own options are their last arguments; the variants take them
// before dst.
#pragma once

#include "arithmetic/functions.h"

namespace nmb::arithmetic {

template <auto& portable, class S, class D, class... Options>
nmbResult oneImage(Choice<portable> choice, const S* src, uint32_t width, uint32_t height, uint32_t srcStride,
                   D* dst, uint32_t dstStride, Options... options)
{
    if (!choice.accepts(height && isImage(src, width, srcStride) && isImage(dst, width, dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, width, height, srcStride, options..., dst, dstStride);
}

template <auto& portable, class A, class B, class D, class... Options>
nmbResult twoImages(Choice<portable> choice, const A* src1, uint32_t width, uint32_t height,
                    uint32_t src1Stride, const B* src2, uint32_t src2Stride, D* dst, uint32_t dstStride,
                    Options... options)
{
    if (!choice.accepts(height && isImage(src1, width, src1Stride) && isImage(src2, width, src2Stride) &&
                        isImage(dst, width, dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src1, width, height, src1Stride, src2, src2Stride, options..., dst, dstStride);
}

} // namespace nmb::arithmetic
