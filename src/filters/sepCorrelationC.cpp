#include "filters/sepCorrelation.h"

using namespace nmb::filters;

namespace {

struct Passes {
    template <class... Arguments>
    static void line(Arguments... arguments)
    {
        weighLine(arguments...);
    }

    template <class Rows, class Taps>
    static void fractions(size_t n, int16_t* to, Rows rows, size_t height, size_t width, Taps taps)
    {
        weigh<uint32_t>(n, to, rows, height, width, taps, fromFraction);
    }

    template <class Use>
    static void across(const int16_t* taps, size_t count, int32_t shift, Use use)
    {
        use([=](size_t n, int16_t* to, const uint8_t* pixels) {
            weigh<uint32_t>(
                n, to, [=](size_t) { return pixels; }, 1, count, packedTaps(taps, count),
                scaledTo<int16_t>(shift));
        });
    }
    template <class Rows>
    static void down(size_t n, uint8_t* to, Rows rows, size_t count, const int8_t* taps, int32_t shift)
    {
        weigh<uint32_t>(n, to, rows, count, 1, packedTaps(taps, 1), scaledTo<uint8_t>(shift));
    }
};

} // namespace

NMB_CORRELATE_FRACTIONS(nmbFilterCorrSep9x9s16C, 9)
NMB_CORRELATE_FRACTIONS(nmbFilterCorrSep11x11s16C, 11)
NMB_CORRELATE_FRACTIONS(nmbFilterCorrSep13x13s16C, 13)
NMB_CORRELATE_FRACTIONS(nmbFilterCorrSep15x15s16C, 15)
NMB_CORRELATE_FRACTIONS(nmbFilterCorrSep17x17s16C, 17)

void nmbFilterCorrSepNxNs16C(const int16_t* kernel, int32_t knlSize, const int16_t* srcImg, uint32_t w,
                             uint32_t h, uint32_t srcStride, int16_t* tmpImg, int16_t* dstImg,
                             uint32_t dstStride)
{
    correlateFractions<Passes>(kernel, knlSize, srcImg, w, h, srcStride, tmpImg, dstImg, dstStride);
}

nmbResult nmbFilterCorrSepMxNu8C(const int8_t* rowKernel, uint32_t rowKernelLength, const int8_t* colKernel,
                                 uint32_t colKernelLength, int32_t kernelShift, const uint8_t* src,
                                 uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
                                 uint32_t dstStride)
{
    return correlateBytes<Passes>(rowKernel, rowKernelLength, colKernel, colKernelLength, kernelShift, src,
                                  srcWidth, srcHeight, srcStride, dst, dstStride);
}
