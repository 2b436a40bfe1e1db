#include "colour/channel.h"

#include "colour/functions.h"

using namespace nmb::colour;

// ---- Interleaves channels

nmbResult nmbChannelCombine2Planesu8C(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                      uint8_t* dst, uint32_t dstStride)
{
    nmbInterleaveu8(src1, src2, srcWidth, srcHeight, src1Stride, src2Stride, dst, dstStride);
    return NIMBRO_RESULT_OK;
}

static constexpr auto combineThree = [](const uint8_t* a, const uint8_t* b, const uint8_t* c, uint8_t* to,
                                        uint32_t n) { combineRows(to, n, a, b, c); };
static constexpr auto combineFour = [](const uint8_t* a, const uint8_t* b, const uint8_t* c, const uint8_t* d,
                                       uint8_t* to, uint32_t n) { combineRows(to, n, a, b, c, d); };
NMB_COMBINE_3(nmbChannelCombine3Planesu8C, combineThree)
NMB_COMBINE_4(nmbChannelCombine4Planesu8C, combineFour)

// ---- Copies a channel out of an image

namespace {

struct Portable {
    template <size_t step, size_t offset>
    static void row(const uint8_t* from, uint8_t* to, uint32_t n)
    {
        extractRow<step, offset>(from, to, n);
    }
};

template <nmbImageFormat format>
nmbResult extract(Extraction extraction, int line)
{
    if (const char* condition = extraction.failedCondition<format>()) {
        logAssertion("src/cpu/nimbroChannelC", line, condition);
        return NIMBRO_RESULT_BAD_ARGUMENT;
    }
    extraction.run<Portable, format>();
    return NIMBRO_RESULT_OK;
}

template <nmbImageFormat format>
nmbResult statusOf(Extraction extraction)
{
    return extraction.failedCondition<format>() ? NIMBRO_RESULT_BAD_ARGUMENT : NIMBRO_RESULT_OK;
}

// Calls a kernel and returns the status. A kernel returns nothing and only logs arguments that it rejects, so
// its condition is checked here too. Checking it after the call would require saving the arguments across it.
template <nmbImageFormat format>
nmbResult extractBy(nmbExtractPacked* kernel, const Extraction& e)
{
    const nmbResult status = statusOf<format>(e);
    kernel(e.src1, e.srcWidth, e.srcHeight, e.src1Stride, e.srcChannel, e.dst, e.dstStride);
    return status;
}
template <nmbImageFormat format>
nmbResult extractBy(nmbExtractPseudoPlanar* kernel, const Extraction& e)
{
    const nmbResult status = statusOf<format>(e);
    kernel(e.src1, e.srcWidth, e.srcHeight, e.src1Stride, e.src2, e.src2Stride, e.srcChannel, e.dst,
           e.dstStride);
    return status;
}

} // namespace

NMB_EXTRACT_PACKED(inmbChannelExtractFromRGB_C, NIMBRO_FORMAT_RGB, 140)
NMB_EXTRACT_PACKED(inmbChannelExtractFromRGBA_C, NIMBRO_FORMAT_RGBA, 174)
NMB_EXTRACT_PSEUDO_PLANAR(inmbChannelExtractFromNV12_C, NIMBRO_FORMAT_NV12, 213)
NMB_EXTRACT_PSEUDO_PLANAR(inmbChannelExtractFromNV21_C, NIMBRO_FORMAT_NV21, 268)
NMB_EXTRACT_PACKED(inmbChannelExtractFromUYVY_C, NIMBRO_FORMAT_UYVY, 319)
NMB_EXTRACT_PACKED(inmbChannelExtractFromYUYV_C, NIMBRO_FORMAT_YUYV, 379)

nmbResult nmbChannelExtractu8C(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                               uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                               const uint8_t* src3, uint32_t src3Stride, nmbChannelType srcChannel,
                               nmbImageFormat srcFormat, uint8_t* dst, uint32_t dstStride)
{
    const Extraction extraction = {.src1 = src1,
                                   .srcWidth = srcWidth,
                                   .srcHeight = srcHeight,
                                   .src1Stride = src1Stride,
                                   .src2 = src2,
                                   .src2Stride = src2Stride,
                                   .src3 = src3,
                                   .src3Stride = src3Stride,
                                   .srcChannel = srcChannel,
                                   .dst = dst,
                                   .dstStride = dstStride};
    switch (srcFormat) {
    case NIMBRO_FORMAT_RGB:
        return extractBy<NIMBRO_FORMAT_RGB>(current(inmbChannelExtractFromRGB_), extraction);
    case NIMBRO_FORMAT_RGBA:
        return extractBy<NIMBRO_FORMAT_RGBA>(current(inmbChannelExtractFromRGBA_), extraction);
    case NIMBRO_FORMAT_NV12:
        return extractBy<NIMBRO_FORMAT_NV12>(current(inmbChannelExtractFromNV12_), extraction);
    case NIMBRO_FORMAT_NV21:
        return extractBy<NIMBRO_FORMAT_NV21>(current(inmbChannelExtractFromNV21_), extraction);
    case NIMBRO_FORMAT_UYVY:
        return extractBy<NIMBRO_FORMAT_UYVY>(current(inmbChannelExtractFromUYVY_), extraction);
    case NIMBRO_FORMAT_YUYV:
        return extractBy<NIMBRO_FORMAT_YUYV>(current(inmbChannelExtractFromYUYV_), extraction);
    // Formats of three planes have no kernels: each channel is a plane of its own, and is copied as it is.
    case NIMBRO_FORMAT_IYUV:
        return extract<NIMBRO_FORMAT_IYUV>(extraction, __LINE__);
    case NIMBRO_FORMAT_YUV4:
        return extract<NIMBRO_FORMAT_YUV4>(extraction, __LINE__);
    default:
        return NIMBRO_RESULT_BAD_ARGUMENT;
    }
}
