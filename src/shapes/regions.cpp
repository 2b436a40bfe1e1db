/*
 * Entry points of two segmentations, one of a whole image and one that grows regions from seeds.
 * Each describes its call to a Choice, which has to accept the arguments before it passes them on
 * to an implementation. Bad arguments return an error before that call.
 */
#include "shapes/functions.h"

using namespace nmb::shapes;

nmbResult nmbImageSegmentationRegionGrow(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, uint32_t nChannel, int32_t threshold,
                                         uint32_t minRegionSize, uint32_t* dst, uint32_t dstStride,
                                         void* workBuffer)
{
    // The strides are settled first, because the conditions for each processor and the argument
    // check read them.
    defaultStride(srcStride, nChannel * srcWidth);
    defaultStride(dstStride, 4 * srcWidth);
    Choice<nmbImageSegmentationRegionGrowC> choice;
    choice.gpuNeeds(multiples(8, srcStride, dstStride));
    if (choice.is(NIMBRO_IMPL_DSP)) {
        choice.dspNeeds(srcStride * srcHeight > smallImage && srcStride % 24 == 0 &&
                        multiples(8, srcWidth, src) && multiples(16, dst, workBuffer));
        choice.vectorNeeds(false); // images that the DSP doesn't take go to the portable variant
    }
    // A label takes 4 bytes, so this is a packed output row; the product is formed in 64 bits and
    // can't wrap.
    choice.row(uint64_t(srcWidth) * 4);
    if (!choice.accepts(src && dst && workBuffer && srcWidth && srcHeight &&
                        (nChannel == 1 || nChannel == 3) && srcStride >= nChannel * srcWidth &&
                        dstStride >= 4 * srcWidth))
        return NIMBRO_RESULT_FAIL;
    // The call can still fail: the portable variant rejects a width or height above 65536, as it
    // stores waiting positions in 16 bits.
    return choice.call(src, srcWidth, srcHeight, srcStride, nChannel, threshold, minRegionSize, dst,
                       dstStride, workBuffer);
}

nmbResult nmbImageSegmentationSeedRegionGrows16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                uint32_t srcStride, uint32_t nChannel, uint32_t threshold,
                                                const uint32_t* seeds, uint32_t numSeeds, uint32_t fixedRange,
                                                uint32_t* dst, uint32_t dstStride)
{
    Choice<nmbImageSegmentationSeedRegionGrows16C> choice;
    const bool isSource =
        nChannel == 3 ? isImage<3>(src, srcWidth, srcStride) : isImage(src, srcWidth, srcStride);
    // A count of two channels passes isSource in its one-channel form, so nChannel needs its own
    // test. Zero seeds are allowed, but the pointer must still be set; the portable variant then
    // leaves all labels 0.
    if (!choice.accepts(srcHeight && (nChannel == 1 || nChannel == 3) && isSource && seeds &&
                        isImage(dst, srcWidth, dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, nChannel, threshold, seeds, numSeeds,
                             fixedRange, dst, dstStride);
}
