#include "resampling/functions.h"

using namespace nmb::resampling;

// ---- Packed images

#define PACKED(portable)                                                                                     \
    Choice<portable> choice;                                                                                 \
    choice.gpuNeeds(multiples(16, src, dst, proj) &&                                                         \
                    multiples(8, srcwidth, srcheight, dstwidth, dstheight));                                 \
    choice.dspNeeds(srcwidth* srcheight > smallImage && multiples(8, srcwidth, dstwidth, src, dst));         \
    NMB_CHECK(choice, src && dst && proj && srcwidth && srcheight && dstwidth && dstheight);                 \
    choice.call(src, srcwidth, srcheight, dst, dstwidth, dstheight, proj)

void nmbWarpPerspectiveu8(const uint8_t* src, uint32_t srcwidth, uint32_t srcheight, uint8_t* dst,
                          uint32_t dstwidth, uint32_t dstheight, const float* proj)
{
    PACKED(nmbWarpPerspectiveu8C);
}

void nmb3ChannelWarpPerspectiveu8(const uint8_t* src, uint32_t srcwidth, uint32_t srcheight, uint8_t* dst,
                                  uint32_t dstwidth, uint32_t dstheight, const float* proj)
{
    PACKED(nmb3ChannelWarpPerspectiveu8C);
}

// ---- With strides

void nmbWarpPerspectiveu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                             const float* proj)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, dstWidth);
    Choice<nmbWarpPerspectiveu8_v2C> choice;
    choice.gpuNeeds(multiples(16, src, dst, proj) && multiples(8, srcStride, dstStride) &&
                    srcStride >= srcWidth && dstStride >= dstWidth);
    choice.dspNeeds(srcStride * srcHeight > smallImage &&
                    multiples(8, srcWidth, dstWidth, srcStride, dstStride, src, dst));
    NMB_CHECK(choice, src && dst && proj && srcWidth && srcHeight && dstWidth && dstHeight &&
              (srcStride >= srcWidth) && (dstStride >= dstWidth));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride, proj);
}

void nmb3ChannelWarpPerspectiveu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                     uint32_t dstStride, const float* proj)
{
    defaultStride(srcStride, srcWidth * 3);
    defaultStride(dstStride, dstWidth * 3);
    Choice<nmb3ChannelWarpPerspectiveu8_v2C> choice;
    choice.gpuNeeds(multiples(16, src, dst, proj) &&
                    multiples(8, srcWidth, srcHeight, dstWidth, dstHeight, srcStride, dstStride) &&
                    srcStride >= srcWidth * 3 && dstStride >= dstWidth * 3);
    choice.dspNeeds(srcStride * srcHeight > smallImage &&
                    multiples(8, srcWidth, dstWidth, srcStride, dstStride, src, dst));
    choice.row(uint64_t(srcWidth) * 3);
    choice.row(uint64_t(dstWidth) * 3);
    NMB_CHECK(choice, src && dst && proj && srcWidth && srcHeight && dstWidth && dstHeight &&
              (srcStride >= srcWidth*3) && (dstStride >= dstWidth*3));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride, proj);
}

nmbResult nmbWarpPerspectiveu8_v3(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                  uint32_t dstStride, const float* proj, nmbInterpolationType interpolation)
{
    Choice<nmbWarpPerspectiveu8_v3C> choice;
    if (!choice.accepts(proj && srcHeight && dstHeight && isImage(src, srcWidth, srcStride) &&
                        isImage(dst, dstWidth, dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride, proj,
                             interpolation);
}
