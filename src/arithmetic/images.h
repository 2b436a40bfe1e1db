// Functions that calculate an image from one or two others.
#pragma once

#include "arithmetic/functions.h"

// The parameters of such a function: NMB_SOURCE for one image or NMB_SOURCES for two, then the function's own
// options, then NMB_RESULT.
#define NMB_SOURCE(A) const A *src, uint32_t width, uint32_t height, uint32_t srcStride
#define NMB_SOURCES(A, B)                                                                                    \
    const A *src1, uint32_t width, uint32_t height, uint32_t src1Stride, const B *src2, uint32_t src2Stride
#define NMB_RESULT(D) D *dst, uint32_t dstStride

// The bodies of public functions that return a status: oneImage(NMB_FROM_ONE(portable variant), options...),
// or twoImages(NMB_FROM_TWO(portable variant), options...). They check the arguments and call the chosen
// variant.
#define NMB_FROM_ONE(portable) Choice<portable>(), src, width, height, srcStride, dst, dstStride
#define NMB_FROM_TWO(portable)                                                                               \
    Choice<portable>(), src1, width, height, src1Stride, src2, src2Stride, dst, dstStride

// The values of a pixel's channels: parameters as in NMB_THREE(float), or arguments as in NMB_THREE().
#define NMB_ONE(T) T value
#define NMB_THREE(T) T value1, T value2, T value3
#define NMB_FOUR(T) NMB_THREE(T), T value4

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
