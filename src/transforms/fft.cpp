#include "transforms/fft.h"

using namespace nmb::transforms;

namespace {

bool canTransform(uint32_t width, uint32_t height)
{
    return isPowerOfTwo(width) && isPowerOfTwo(height) && height <= longestFft;
}

} // namespace

nmbResult nmbFFTu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, float* dst,
                   uint32_t dstStride)
{
    Choice<nmbFFTu8C> choice;
    if (!choice.accepts(canTransform(srcWidth, srcHeight) && srcWidth <= longestFft &&
                        isImage(src, srcWidth, srcStride) && isImage<2>(dst, srcWidth, dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

nmbResult nmbIFFTf32(const float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                     uint8_t* dst, uint32_t dstStride)
{
    defaultStride(dstStride, srcWidth / 2);
    Choice<nmbIFFTf32C> choice;
    if (!choice.accepts(canTransform(srcWidth, srcHeight) && srcWidth / 2 <= longestFft &&
                        isImage(src, srcWidth, srcStride) && dst && dstStride >= srcWidth / 2))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}
