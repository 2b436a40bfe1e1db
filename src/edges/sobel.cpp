#include "edges/sobel.h"

#include "edges/functions.h"

using namespace nmb::edges;

// ---- Strength of edges

void nmbFilterSobel3x3u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)
{
    Choice<nmbFilterSobel3x3u8C> choice;
    choice.gpuNeeds(multiples(8, width));
    choice.dspNeeds(height >= 3 && width * height > smallImage && multiples(4, width, src, dst));
    NMB_CHECK(choice, src && width && height && dst);
    choice.call(src, width, height, width, dst, width);
}

void nmbFilterSobel3x3u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbFilterSobel3x3u8C> choice;
    choice.gpuNeeds(multiples(8, srcWidth));
    choice.dspNeeds(srcStride * srcHeight > smallImage && srcHeight >= 3 &&
                    multiples(4, srcWidth, srcStride, dstStride, src, dst));
    NMB_CHECK(choice, src && srcWidth && srcHeight && (srcStride >= srcWidth) && dst &&
              (dstStride >= srcWidth));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

// ---- Derivatives of whole images

namespace {

template <auto& portable>
nmbResult derive(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, int16_t* dx,
                 int16_t* dy, uint32_t dxyStride, nmbBorderType borderType, uint8_t borderValue,
                 const char* function = __builtin_FUNCTION())
{
    Choice<portable> choice(function);
    if (!choice.accepts(isImage(src, srcWidth, srcStride) && srcHeight &&
                        isImage(dx ? dx : dy, srcWidth, dxyStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride, borderType, borderValue);
}

} // namespace

NMB_SOBEL(nmbFilterSobel3x3u8s16, derive<nmbFilterSobel3x3u8s16C>)
NMB_SOBEL(nmbFilterSobel5x5u8s16, derive<nmbFilterSobel5x5u8s16C>)
NMB_SOBEL(nmbFilterSobel7x7u8s16, derive<nmbFilterSobel7x7u8s16C>)
