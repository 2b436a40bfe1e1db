// Interleaves channels, and copies a single channel out of an image: what the portable and the vector variant
// share.
#pragma once

#include "colour/functions.h"
#include "core/assertion.h"
#include "core/rows.h"
#include "lanes/blocks.h"

#include <cstddef>

namespace nmb::colour {

// Interleaves n samples of each channel.
template <class... Rows>
inline void combineRows(uint8_t* to, size_t n, Rows... channels)
{
    for (size_t i = 0; i < n; ++i)
        ((*to++ = channels[i]), ...);
}

// Copies byte "offset" of each of n groups of "step" bytes.
template <size_t step, size_t offset>
inline void extractRow(const uint8_t* from, uint8_t* to, size_t n)
{
    for (size_t i = 0; i < n; ++i)
        to[i] = from[step * i + offset];
}

// Where a channel lies: in plane 0 to 2 (src1 to src3), with its first sample at byte "offset" and the next
// ones "step" bytes apart. A subsampled channel has half the image's columns (halfWidth) or rows
// (halfHeight).
struct ChannelPlace {
    uint8_t plane, step, offset;
    bool halfWidth = false, halfHeight = false;
};
// Where the channels of each image format lie: places[format][channel], in the order R G B A or Y Cb Cr.
constexpr ChannelPlace places[][4] = {
    {{0, 3, 0}, {0, 3, 1}, {0, 3, 2}},                         // RGB
    {{0, 4, 0}, {0, 4, 1}, {0, 4, 2}, {0, 4, 3}},              // RGBA
    {{0, 1, 0}, {1, 2, 0, true, true}, {1, 2, 1, true, true}}, // NV12
    {{0, 1, 0}, {1, 2, 1, true, true}, {1, 2, 0, true, true}}, // NV21
    {{0, 2, 1}, {0, 4, 0, true}, {0, 4, 2, true}},             // UYVY
    {{0, 2, 0}, {0, 4, 1, true}, {0, 4, 3, true}},             // YUYV
    {{0, 1, 0}, {1, 1, 0, true, true}, {2, 1, 0, true, true}}, // IYUV
    {{0, 1, 0}, {1, 1, 0}, {2, 1, 0}},                         // YUV4
};

// The arguments of nmbChannelExtractu8 but for srcFormat, which the functions take as template parameter.
struct Extraction {
    const uint8_t* src1;
    uint32_t srcWidth, srcHeight, src1Stride;
    const uint8_t* src2 = nullptr;
    uint32_t src2Stride = 0;
    const uint8_t* src3 = nullptr;
    uint32_t src3Stride = 0;
    nmbChannelType srcChannel;
    uint8_t* dst;
    uint32_t dstStride;

    // Returns null if the arguments are valid, else the text of the condition that they fail, for the log.
    // The text is the one for the format "wording": the vector variant logs the text for UYVY also for YUYV,
    // where only a blank differs. Source strides of 0 are first replaced by those of packed rows.
    template <nmbImageFormat format, nmbImageFormat wording = format>
    const char* failedCondition()
    {
        const uint32_t chroma = places[format][1].halfWidth ? srcWidth / 2 : srcWidth;
        defaultStride(src1Stride, places[format][0].step * srcWidth);
        defaultStride(src2Stride, chroma);
        defaultStride(src3Stride, chroma);
        const uint32_t srcStride = src1Stride;
        // clang-format off
#define NMB_UNMET(...) NMB_UNMET_(__VA_ARGS__)
#define NMB_UNMET_(...) (__VA_ARGS__) ? nullptr : #__VA_ARGS__
#define NMB_YUV_CHANNEL (((srcChannel >= NIMBRO_CHANNEL_0) && (srcChannel <= NIMBRO_CHANNEL_2)) ||           \
                         ((srcChannel >= NIMBRO_CHANNEL_Y) && (srcChannel <= NIMBRO_CHANNEL_V)))
        switch (wording) {
        case NIMBRO_FORMAT_RGB:
            return NMB_UNMET((srcStride >= srcWidth*3) && (dstStride >= srcWidth) &&
                             (((srcChannel >= NIMBRO_CHANNEL_0)&&(srcChannel <= NIMBRO_CHANNEL_2)) ||
                              ((srcChannel >= NIMBRO_CHANNEL_R)&&(srcChannel <= NIMBRO_CHANNEL_B))));
        case NIMBRO_FORMAT_RGBA:
            return NMB_UNMET((srcStride >= srcWidth*4) && (dstStride >= srcWidth) &&
                             (srcChannel >= NIMBRO_CHANNEL_0) && (srcChannel <= NIMBRO_CHANNEL_A));
        case NIMBRO_FORMAT_NV12:
        case NIMBRO_FORMAT_NV21:
            return NMB_UNMET(src2 && (src2Stride*2 >= srcWidth ) && (src1Stride >= srcWidth ) &&
                             !(srcHeight & 0x1) && !(srcWidth & 0x1) && NMB_YUV_CHANNEL);
        case NIMBRO_FORMAT_UYVY:
            return NMB_UNMET(( srcStride >= srcWidth*2) && !(srcWidth & 0x1) && NMB_YUV_CHANNEL);
        case NIMBRO_FORMAT_YUYV:
            return NMB_UNMET((srcStride >= srcWidth*2) && !(srcWidth & 0x1) && NMB_YUV_CHANNEL);
        case NIMBRO_FORMAT_IYUV:
            return NMB_UNMET(src2 && (src1Stride>=srcWidth) && (src2Stride*2>=srcWidth) && src3 &&
                             (src3Stride*2>=srcWidth) && !(srcHeight & 0x1) && !(srcWidth & 0x1) &&
                             NMB_YUV_CHANNEL);
        default:
            return NMB_UNMET(src2 && (src1Stride>=srcWidth) && (src2Stride>=srcWidth) && src3 &&
                             (src3Stride>=srcWidth) && !(srcHeight & 0x1) && !(srcWidth & 0x1) &&
                             NMB_YUV_CHANNEL);
        }
#undef NMB_YUV_CHANNEL
#undef NMB_UNMET_
#undef NMB_UNMET
        // clang-format on
    }

    // Copies the channel. Variant::row<step, offset>(src, dst, n) copies n samples of a row in which other
    // channels lie between them: byte "offset" of each "step" bytes.
    template <class Variant, nmbImageFormat format>
    void run() const
    {
        // Only the first channel can differ from the others in its size and in the distance of its samples.
        constexpr ChannelPlace first = places[format][0], second = places[format][1],
                               third = places[format][2];
        static constexpr Row* rows[] = {rowOf<Variant, first>(), rowOf<Variant, second>(),
                                        rowOf<Variant, third>(), rowOf<Variant, places[format][3]>()};
        constexpr uint32_t named = format <= NIMBRO_FORMAT_RGBA ? NIMBRO_CHANNEL_R : NIMBRO_CHANNEL_Y;
        const uint32_t channel = srcChannel < NIMBRO_CHANNEL_R ? srcChannel : srcChannel - named;
        const uint32_t width = channel && second.halfWidth ? srcWidth / 2 : srcWidth;
        const uint32_t height = channel && second.halfHeight ? srcHeight / 2 : srcHeight;
        const uint32_t step = channel ? second.step : first.step, toStride = dstStride ? dstStride : width;
        const uint8_t* from = src1;
        uint32_t fromStride = src1Stride;
        if (channel && second.plane == 1)
            from = src2, fromStride = second.step == 2 ? pairsStride() : src2Stride;
        if (channel == 2 && third.plane == 2)
            from = src3, fromStride = src3Stride;
        eachPixelRow(width, height, rows[channel], Groups{from, fromStride, step}, Groups{dst, toStride, 1});
    }

private:
    using Row = void(const uint8_t*, uint8_t*, uint32_t);

    // The function that copies this channel's rows.
    template <class Variant, ChannelPlace place>
    static constexpr Row* rowOf()
    {
        if constexpr (place.step > 1)
            return Variant::template row<place.step, place.offset>;
        else
            return [](const uint8_t* from, uint8_t* to, uint32_t n) { copyRow(to, from, n); };
    }

    // The stride of the plane of chroma pairs in NV12 and NV21, whose rows have srcWidth bytes. For packed
    // rows, failedCondition() sets src2Stride to srcWidth / 2, and callers may do so too: the missing half is
    // added.
    uint32_t pairsStride() const
    {
        return src2Stride < srcWidth ? src2Stride + srcWidth / 2 : src2Stride;
    }
};

} // namespace nmb::colour

// Define a variant's function that interleaves 3 planes, or 4. row(source rows..., destination row, n)
// interleaves n pixels.
#define NMB_COMBINE_3(function, row)                                                                         \
    nmbResult function(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight, uint32_t src1Stride,      \
                       const uint8_t* src2, uint32_t src2Stride, const uint8_t* src3, uint32_t src3Stride,   \
                       uint8_t* dst, uint32_t dstStride)                                                     \
    {                                                                                                        \
        eachPixelRow(srcWidth, srcHeight, row, Groups{src1, src1Stride, 1}, Groups{src2, src2Stride, 1},     \
                     Groups{src3, src3Stride, 1}, Groups{dst, dstStride, 3});                                \
        return NIMBRO_RESULT_OK;                                                                             \
    }
#define NMB_COMBINE_4(function, row)                                                                         \
    nmbResult function(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight, uint32_t src1Stride,      \
                       const uint8_t* src2, uint32_t src2Stride, const uint8_t* src3, uint32_t src3Stride,   \
                       const uint8_t* src4, uint32_t src4Stride, uint8_t* dst, uint32_t dstStride)           \
    {                                                                                                        \
        eachPixelRow(srcWidth, srcHeight, row, Groups{src1, src1Stride, 1}, Groups{src2, src2Stride, 1},     \
                     Groups{src3, src3Stride, 1}, Groups{src4, src4Stride, 1}, Groups{dst, dstStride, 4});   \
        return NIMBRO_RESULT_OK;                                                                             \
    }

// Define a variant's kernels that copy a channel out of an image. They pass their arguments to the variant's
// own extract<format>(extraction, line). "line" is the line number that is logged with rejected arguments.
#define NMB_EXTRACT_PACKED(function, format, line)                                                           \
    void function(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,             \
                  nmbChannelType srcChannel, uint8_t* dst, uint32_t dstStride)                               \
    {                                                                                                        \
        extract<format>({.src1 = src,                                                                        \
                         .srcWidth = srcWidth,                                                               \
                         .srcHeight = srcHeight,                                                             \
                         .src1Stride = srcStride,                                                            \
                         .srcChannel = srcChannel,                                                           \
                         .dst = dst,                                                                         \
                         .dstStride = dstStride},                                                            \
                        line);                                                                               \
    }
#define NMB_EXTRACT_PSEUDO_PLANAR(function, format, line)                                                    \
    void function(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight, uint32_t src1Stride,           \
                  const uint8_t* src2, uint32_t src2Stride, nmbChannelType srcChannel, uint8_t* dst,         \
                  uint32_t dstStride)                                                                        \
    {                                                                                                        \
        extract<format>({.src1 = src1,                                                                       \
                         .srcWidth = srcWidth,                                                               \
                         .srcHeight = srcHeight,                                                             \
                         .src1Stride = src1Stride,                                                           \
                         .src2 = src2,                                                                       \
                         .src2Stride = src2Stride,                                                           \
                         .srcChannel = srcChannel,                                                           \
                         .dst = dst,                                                                         \
                         .dstStride = dstStride},                                                            \
                        line);                                                                               \
    }
