/*
 * Public entry to the separable convolution from bytes to 16-bit results: it checks the images and
 * the kernel lengths, then hands the arguments on unchanged to the variant that Choice selects.
 */
#include "filters/functions.h"

using namespace nmb::filters;

nmbResult nmbFilterConvSepMxNs16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, const int16_t* rowKernel, uint32_t rowKernelLength,
                                 nmbSepKernelType rowSymmetry, const int16_t* colKernel,
                                 uint32_t colKernelLength, nmbSepKernelType colSymmetry, int16_t* dst,
                                 uint32_t dstStride, nmbBorderType borderType, int32_t borderValue,
                                 nmbFilterRegion mode)
{
    Choice<nmbFilterConvSepMxNs16C> choice;
    choice.remoteNeeds(multiples(16, src));
    // An odd length gives a kernel a middle tap with length / 2 taps on either side. The test
    // refuses length 0 too. Null kernels aren't caught here: convolveSeparable() tests for them.
    if (!choice.accepts(isImage(src, srcWidth, srcStride) && srcHeight && isImage(dst, srcWidth, dstStride) &&
                        rowKernelLength % 2 && colKernelLength % 2))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    // call(), not callStatus(): if an accelerator returns NIMBRO_RESULT_DECLINED, this function returns it
    // too. callStatus() would run the vector variant instead.
    return choice.call(src, srcWidth, srcHeight, srcStride, rowKernel, rowKernelLength, rowSymmetry,
                       colKernel, colKernelLength, colSymmetry, dst, dstStride, borderType, borderValue,
                       mode);
}
