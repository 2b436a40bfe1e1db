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
void extract(Extraction extraction, int line)
{
    if (const char* condition = extraction.failedCondition<format>())
        return logAssertion("src/cpu/nimbroChannelC", line, condition);
    extraction.run<Portable, format>();
}

} // namespace

NMB_EXTRACT_PACKED(inmbChannelExtractFromRGB_C, NIMBRO_FORMAT_RGB, 140)
NMB_EXTRACT_PACKED(inmbChannelExtractFromRGBA_C, NIMBRO_FORMAT_RGBA, 174)
NMB_EXTRACT_PSEUDO_PLANAR(inmbChannelExtractFromNV12_C, NIMBRO_FORMAT_NV12, 213)
NMB_EXTRACT_PSEUDO_PLANAR(inmbChannelExtractFromNV21_C, NIMBRO_FORMAT_NV21, 268)
NMB_EXTRACT_PACKED(inmbChannelExtractFromUYVY_C, NIMBRO_FORMAT_UYVY, 319)
NMB_EXTRACT_PACKED(inmbChannelExtractFromYUYV_C, NIMBRO_FORMAT_YUYV, 379)

// Formats of three planes have no vector variant, which would gain nothing: each channel is a plane of its
// own, and its rows are copied as they are.
#define EXTRACT_PLANAR(function, format)                                                                     \
    static void function(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight, uint32_t src1Stride,    \
                         const uint8_t* src2, uint32_t src2Stride, const uint8_t* src3, uint32_t src3Stride, \
                         nmbChannelType srcChannel, uint8_t* dst, uint32_t dstStride)                        \
    {                                                                                                        \
        extract<format>({.src1 = src1,                                                                       \
                         .srcWidth = srcWidth,                                                               \
                         .srcHeight = srcHeight,                                                             \
                         .src1Stride = src1Stride,                                                           \
                         .src2 = src2,                                                                       \
                         .src2Stride = src2Stride,                                                           \
                         .src3 = src3,                                                                       \
                         .src3Stride = src3Stride,                                                           \
                         .srcChannel = srcChannel,                                                           \
                         .dst = dst,                                                                         \
                         .dstStride = dstStride},                                                            \
                        __LINE__);                                                                           \
    }
EXTRACT_PLANAR(inmbChannelExtractFromIYUV, NIMBRO_FORMAT_IYUV)
EXTRACT_PLANAR(inmbChannelExtractFromYUV4, NIMBRO_FORMAT_YUV4)

nmbResult nmbChannelExtractu8C(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                               uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                               const uint8_t* src3, uint32_t src3Stride, nmbChannelType srcChannel,
                               nmbImageFormat srcFormat, uint8_t* dst, uint32_t dstStride)
{
    const auto packed = [=](nmbExtractPacked* kernel) {
        kernel(src1, srcWidth, srcHeight, src1Stride, srcChannel, dst, dstStride);
    };
    const auto pseudoPlanar = [=](nmbExtractPseudoPlanar* kernel) {
        kernel(src1, srcWidth, srcHeight, src1Stride, src2, src2Stride, srcChannel, dst, dstStride);
    };
    const auto planar = [=](auto* kernel) {
        kernel(src1, srcWidth, srcHeight, src1Stride, src2, src2Stride, src3, src3Stride, srcChannel, dst,
               dstStride);
    };
    Extraction extraction = {.src1 = src1,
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
    // The kernels return nothing: they only log arguments that they reject. For the status, the condition is
    // checked again.
    const char* failed;
    switch (srcFormat) {
    case NIMBRO_FORMAT_RGB:
        packed(current(inmbChannelExtractFromRGB_));
        failed = extraction.failedCondition<NIMBRO_FORMAT_RGB>();
        break;
    case NIMBRO_FORMAT_RGBA:
        packed(current(inmbChannelExtractFromRGBA_));
        failed = extraction.failedCondition<NIMBRO_FORMAT_RGBA>();
        break;
    case NIMBRO_FORMAT_NV12:
        pseudoPlanar(current(inmbChannelExtractFromNV12_));
        failed = extraction.failedCondition<NIMBRO_FORMAT_NV12>();
        break;
    case NIMBRO_FORMAT_NV21:
        pseudoPlanar(current(inmbChannelExtractFromNV21_));
        failed = extraction.failedCondition<NIMBRO_FORMAT_NV21>();
        break;
    case NIMBRO_FORMAT_UYVY:
        packed(current(inmbChannelExtractFromUYVY_));
        failed = extraction.failedCondition<NIMBRO_FORMAT_UYVY>();
        break;
    case NIMBRO_FORMAT_YUYV:
        packed(current(inmbChannelExtractFromYUYV_));
        failed = extraction.failedCondition<NIMBRO_FORMAT_YUYV>();
        break;
    case NIMBRO_FORMAT_IYUV:
        planar(inmbChannelExtractFromIYUV);
        failed = extraction.failedCondition<NIMBRO_FORMAT_IYUV>();
        break;
    case NIMBRO_FORMAT_YUV4:
        planar(inmbChannelExtractFromYUV4);
        failed = extraction.failedCondition<NIMBRO_FORMAT_YUV4>();
        break;
    default:
        return NIMBRO_RESULT_BAD_ARGUMENT;
    }
    return failed ? NIMBRO_RESULT_BAD_ARGUMENT : NIMBRO_RESULT_OK;
}
