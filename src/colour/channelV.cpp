#include "colour/channel.h"
#include "colour/functions.h"
#include "lanes/blocks.h"
#include "lanes/moveRow.h"
#include "lanes/neon.h"

using namespace nmb::colour;

// ---- Interleaves channels

static constexpr auto combineThree = [](const uint8_t* a, const uint8_t* b, const uint8_t* c, uint8_t* to,
                                        uint32_t n) {
    const auto load = [](const uint8_t* a, const uint8_t* b, const uint8_t* c) -> uint8x16x3_t {
        return {{vld1q_u8(a), vld1q_u8(b), vld1q_u8(c)}};
    };
    const auto store = [](const uint8x16x3_t& pixels, uint8_t* to) { vst3q_u8(to, pixels); };
    if (!moveRow(blocks(load, reads<1>(a), reads<1>(b), reads<1>(c)), blocks(store, writes<3>(to)), n))
        combineRows(to, n, a, b, c);
};
static constexpr auto combineFour = [](const uint8_t* a, const uint8_t* b, const uint8_t* c, const uint8_t* d,
                                       uint8_t* to, uint32_t n) {
    const auto load = [](const uint8_t* a, const uint8_t* b, const uint8_t* c,
                         const uint8_t* d) -> uint8x16x4_t {
        return {{vld1q_u8(a), vld1q_u8(b), vld1q_u8(c), vld1q_u8(d)}};
    };
    const auto store = [](const uint8x16x4_t& pixels, uint8_t* to) { vst4q_u8(to, pixels); };
    if (!moveRow(blocks(load, reads<1>(a), reads<1>(b), reads<1>(c), reads<1>(d)),
                 blocks(store, writes<4>(to)), n))
        combineRows(to, n, a, b, c, d);
};
NMB_COMBINE_3(nmbChannelCombine3Planesu8V, combineThree)
NMB_COMBINE_4(nmbChannelCombine4Planesu8V, combineFour)

// ---- Copies a channel out of an image

namespace {

struct Vector {
    template <size_t step, size_t offset>
    static void row(const uint8_t* from, uint8_t* to, uint32_t n)
    {
        const auto load = [](const uint8_t* pixels) {
            if constexpr (step == 2)
                return vld2q_u8(pixels).val[offset];
            else if constexpr (step == 3)
                return vld3q_u8(pixels).val[offset];
            else
                return vld4q_u8(pixels).val[offset];
        };
        const auto store = [](uint8x16_t channel, uint8_t* to) { vst1q_u8(to, channel); };
        if (!moveRow(blocks(load, reads<step>(from)), blocks(store, writes<1>(to)), n))
            extractRow<step, offset>(from, to, n);
    }
};

template <nmbImageFormat format>
void extract(Extraction extraction, int line)
{
    // The conditions for UYVY and YUYV differ only in a blank of the text that is logged when they fail. This
    // variant logs UYVY's text for both formats.
    constexpr nmbImageFormat wording = format == NIMBRO_FORMAT_YUYV ? NIMBRO_FORMAT_UYVY : format;
    if (const char* condition = extraction.failedCondition<format, wording>())
        return logAssertion("src/lanex/nimbroChannelV", line, condition);
    extraction.run<Vector, format>();
}

} // namespace

NMB_EXTRACT_PACKED(inmbChannelExtractFromRGBV, NIMBRO_FORMAT_RGB, 177)
NMB_EXTRACT_PACKED(inmbChannelExtractFromRGBAV, NIMBRO_FORMAT_RGBA, 225)
NMB_EXTRACT_PSEUDO_PLANAR(inmbChannelExtractFromNV12V, NIMBRO_FORMAT_NV12, 277)
NMB_EXTRACT_PSEUDO_PLANAR(inmbChannelExtractFromNV21V, NIMBRO_FORMAT_NV21, 345)
NMB_EXTRACT_PACKED(inmbChannelExtractFromUYVYV, NIMBRO_FORMAT_UYVY, 409)
NMB_EXTRACT_PACKED(inmbChannelExtractFromYUYVV, NIMBRO_FORMAT_YUYV, 499)
