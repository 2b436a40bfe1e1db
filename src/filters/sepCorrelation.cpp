#include "filters/functions.h"
#include "nimbro/unprefixed.h"

using namespace nmb::filters;

namespace {

constexpr uint32_t leastWidth = 8;

uint32_t packed(uint32_t w)
{
    return w * sizeof(int16_t);
}

} // namespace

const uint32_t Shifts_Tbl[] = {0, 0, 1, 2, 2, 3, 3, 3, 3, 4, 4, 4, 4, 4, 4, 4, 4,
                               5, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5};

// Defines the public functions for a kernel of N taps: for packed rows, and with strides.
#define FIXED(N, forPacked, withStrides)                                                                     \
    void forPacked(const int16_t* knl, const int16_t* src, uint32_t w, uint32_t h, int16_t* tmp,             \
                   int16_t* dst)                                                                             \
    {                                                                                                        \
        if (w < leastWidth)                                                                                  \
            return logRefused();                                                                             \
        Choice<forPacked##C> choice;                                                                         \
        choice.gpuNeeds(multiples(16, knl, src, tmp, dst) && multiples(8, w));                               \
        choice.dspNeeds(w >= N && h >= N && multiples(4, w) && 2 * w * h > smallImage);                      \
        choice.row(uint64_t(w) * sizeof(int16_t));                                                           \
        NMB_CHECK(choice, knl && src && tmp && dst && w && h);                                               \
        choice.call(knl, src, w, h, packed(w), tmp, dst, packed(w));                                         \
    }                                                                                                        \
    void withStrides(const int16_t* kernel, const int16_t* srcImg, uint32_t w, uint32_t h,                   \
                     uint32_t srcStride, int16_t* tmpImg, int16_t* dstImg, uint32_t dstStride)               \
    {                                                                                                        \
        defaultStride(srcStride, packed(w));                                                                 \
        defaultStride(dstStride, packed(w));                                                                 \
        if (w < leastWidth)                                                                                  \
            return logRefused();                                                                             \
        Choice<forPacked##C> choice;                                                                         \
        choice.gpuNeeds(multiples(16, kernel, srcImg, tmpImg, dstImg) && multiples(8, srcStride));           \
        choice.dspNeeds(w >= N && h >= N && multiples(8, srcStride) && 2 * w * h > smallImage);              \
        choice.row(uint64_t(w) * sizeof(int16_t));                                                           \
        NMB_CHECK(choice, kernel && srcImg && tmpImg && dstImg && w && h &&                                  \
                              (srcStride >= w*sizeof(int16_t)) && (dstStride >= w*sizeof(int16_t)));         \
        choice.call(kernel, srcImg, w, h, srcStride, tmpImg, dstImg, dstStride);                             \
    }

// clang-format off
FIXED(9, nmbFilterCorrSep9x9s16, nmbFilterCorrSep9x9s16_v2)
FIXED(11, nmbFilterCorrSep11x11s16, nmbFilterCorrSep11x11s16_v2)
FIXED(13, nmbFilterCorrSep13x13s16, nmbFilterCorrSep13x13s16_v2)
FIXED(15, nmbFilterCorrSep15x15s16, nmbFilterCorrSep15x15s16_v2)
FIXED(17, nmbFilterCorrSep17x17s16, nmbFilterCorrSep17x17s16_v2)
// clang-format on

void nmbFilterCorrSepNxNs16(const int16_t* kernel, int32_t knlSize, const int16_t* srcImg, uint32_t w,
                            uint32_t h, uint32_t srcStride, int16_t* tmpImg, int16_t* dstImg,
                            uint32_t dstStride)
{
    defaultStride(srcStride, packed(w));
    defaultStride(dstStride, packed(w));
    if (w < leastWidth)
        return logRefused();
    Choice<nmbFilterCorrSepNxNs16C> choice;
    choice.gpuNeeds(multiples(16, kernel, srcImg, dstImg, tmpImg));
    choice.dspNeeds(knlSize <= int32_t(w) && knlSize <= int32_t(h) && multiples(8, srcStride) &&
                    knlSize >= 7 && knlSize % 2 && 2 * w * h > smallImage);
    choice.row(uint64_t(w) * sizeof(int16_t));
    NMB_CHECK(choice, kernel && knlSize && srcImg && tmpImg && dstImg && w && h &&
                          (srcStride >= w*sizeof(int16_t)) && (dstStride >= w*sizeof(int16_t)));
    choice.call(kernel, knlSize, srcImg, w, h, srcStride, tmpImg, dstImg, dstStride);
}

nmbResult nmbFilterCorrSepMxNu8(const int8_t* rowKernel, uint32_t rowKernelLength, const int8_t* colKernel,
                                uint32_t colKernelLength, int32_t kernelShift, const uint8_t* src,
                                uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
                                uint32_t dstStride)
{
    Choice<nmbFilterCorrSepMxNu8C> choice;
    if (!choice.accepts(isImage(src, srcWidth, srcStride) && srcHeight && isImage(dst, srcWidth, dstStride) &&
                        rowKernel && rowKernelLength && rowKernelLength <= 32 && colKernel &&
                        colKernelLength))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(rowKernel, rowKernelLength, colKernel, colKernelLength, kernelShift, src,
                             srcWidth, srcHeight, srcStride, dst, dstStride);
}
