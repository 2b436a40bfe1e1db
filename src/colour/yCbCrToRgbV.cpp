#include "colour/yCbCrToRgb.h"
#include "core/rows.h"
#include "lanes/blocks.h"
#include "lanes/pixels.h"

using namespace nmb;
using enum nmb::Sampling;

namespace {

struct ChromaLanes {
    uint8x8_t cb, cr;
};

ChromaLanes load(ChromaPlanes chroma, size_t k)
{
    return {vld1_u8(chroma.cb + k), vld1_u8(chroma.cr + k)};
}

ChromaLanes load(ChromaPairs chroma, size_t k)
{
    const uint8x8x2_t pairs = vld2_u8(chroma.pairs + 2 * k);
    return {pairs.val[0], pairs.val[1]};
}

int16x8_t centred(uint8x8_t samples)
{
    return vreinterpretq_s16_u16(vsubl_u8(samples, vdup_n_u8(128)));
}

// What 8 chroma samples add to the luma of their pixels. The portable weights exceed what 16 bits hold, so
// each is split into whole units and a fraction of 256: 359 = 256 + 103, 183 = 256 - 73, 454 = 512 - 58.
struct TermLanes {
    int16x8_t red, green, blue;

    explicit TermLanes(ChromaLanes chroma)
    {
        const int16x8_t u = centred(chroma.cb), v = centred(chroma.cr), half = vdupq_n_s16(128);
        red = vsraq_n_s16(v, vmlaq_n_s16(half, v, 103), 8);
        green = vsubq_s16(vshrq_n_s16(vmlaq_n_s16(vmlaq_n_s16(half, u, -88), v, 73), 8), v);
        blue = vsraq_n_s16(vaddq_s16(u, u), vmlaq_n_s16(half, u, -58), 8);
    }
    TermLanes(int16x8_t r, int16x8_t g, int16x8_t b) : red(r), green(g), blue(b) {}
};

// 16 pixels with the terms of the first and the last 8.
template <class Layout>
void store(uint8_t* to, uint8x16_t luma, const TermLanes& first, const TermLanes& last)
{
    const auto component = [=](int16x8_t low, int16x8_t high) {
        const uint16x8_t lows = vaddw_u8(vreinterpretq_u16_s16(low), vget_low_u8(luma));
        const uint16x8_t highs = vaddw_u8(vreinterpretq_u16_s16(high), vget_high_u8(luma));
        return vcombine_u8(vqmovun_s16(vreinterpretq_s16_u16(lows)),
                           vqmovun_s16(vreinterpretq_s16_u16(highs)));
    };
    storePlanes<Layout>(to, {component(first.red, last.red), component(first.green, last.green),
                             component(first.blue, last.blue), vdupq_n_u8(255)});
}

template <class Layout, int Step, class Chroma>
void convertRow(const uint8_t* luma, Chroma chroma, uint8_t* dst, int32_t width)
{
    if (width < 1)
        return;
    const auto block = [=](size_t i) {
        uint8_t* to = dst + i * Layout::bytes;
        const TermLanes terms(load(chroma, i / Step));
        if constexpr (Step == 1) {
            store<Layout>(to, vld1q_u8(luma + i), terms, TermLanes(load(chroma, i + 8)));
        } else {
            const int16x8x2_t red = vzipq_s16(terms.red, terms.red),
                              green = vzipq_s16(terms.green, terms.green),
                              blue = vzipq_s16(terms.blue, terms.blue);
            store<Layout>(to, vld1q_u8(luma + i), {red.val[0], green.val[0], blue.val[0]},
                          {red.val[1], green.val[1], blue.val[1]});
        }
    };
    eachBlock<16>(width, block, [=](size_t i) {
        Layout::store(dst + i * Layout::bytes, rgbOf(luma[i], ChromaTerms(chroma[i / Step])));
    });
}

// The rows of a destination. With 565 pixels each starts at a whole word: of an odd stride, a byte is left
// out before every row, in 4:2:0 only before the second of a pair.
template <class Layout, Sampling sampling>
struct Rows {
    uint8_t* data;
    uint32_t stride;

    uint8_t* row(size_t y) const
    {
        const size_t omitted = Layout::bytes == 2 && stride % 2 ? (sampling == s420 ? y % 2 : y) : 0;
        return data + y * stride - omitted;
    }
};

} // namespace

#define PLANAR_ROW(kernel, Layout, step)                                                                     \
    extern "C" NIMBRO_API void kernel(const uint8_t* luma, const uint8_t* cb, const uint8_t* cr,             \
                                      uint8_t* dst, int32_t width)                                           \
    {                                                                                                        \
        convertRow<Layout, step>(luma, ChromaPlanes{cb, cr}, dst, width);                                    \
    }
PLANAR_ROW(nmbccbgr1, RGB565, 1)
PLANAR_ROW(nmbccbgr2, RGB888, 1)
PLANAR_ROW(nmbccbgr3, RGBA8888, 1)
PLANAR_ROW(nmbccbgr4, RGB565, 2)
PLANAR_ROW(nmbccbgr5, RGB888, 2)
PLANAR_ROW(nmbccbgr6, RGBA8888, 2)

#define PAIRED_ROW(kernel, Layout, step)                                                                     \
    extern "C" NIMBRO_API void kernel(const uint8_t* luma, const uint8_t* pairs, uint8_t* dst,               \
                                      int32_t width)                                                         \
    {                                                                                                        \
        convertRow<Layout, step>(luma, ChromaPairs{pairs}, dst, width);                                      \
    }
PAIRED_ROW(nmbccbgr7, RGB565, 1)
PAIRED_ROW(nmbccbgr8, RGB888, 1)
PAIRED_ROW(nmbccbgr9, RGBA8888, 1)
PAIRED_ROW(nmbccbgr10, RGB565, 2)
PAIRED_ROW(nmbccbgr11, RGB888, 2)
PAIRED_ROW(nmbccbgr12, RGBA8888, 2)

NMB_PLANAR_TO_RGB(nmbColorYCbCr444PlanarToRGB565u8V, nmbccbgr1, RGB565, s444)
NMB_PLANAR_TO_RGB(nmbColorYCbCr444PlanarToRGB888u8V, nmbccbgr2, RGB888, s444)
NMB_PLANAR_TO_RGB(nmbColorYCbCr444PlanarToRGBA8888u8V, nmbccbgr3, RGBA8888, s444)
NMB_PLANAR_TO_RGB(nmbColorYCbCr422PlanarToRGB565u8V, nmbccbgr4, RGB565, s422)
NMB_PLANAR_TO_RGB(nmbColorYCbCr422PlanarToRGB888u8V, nmbccbgr5, RGB888, s422)
NMB_PLANAR_TO_RGB(nmbColorYCbCr422PlanarToRGBA8888u8V, nmbccbgr6, RGBA8888, s422)
NMB_PLANAR_TO_RGB(nmbColorYCbCr420PlanarToRGB565u8V, nmbccbgr4, RGB565, s420)
NMB_PLANAR_TO_RGB(nmbColorYCbCr420PlanarToRGB888u8V, nmbccbgr5, RGB888, s420)
NMB_PLANAR_TO_RGB(nmbColorYCbCr420PlanarToRGBA8888u8V, nmbccbgr6, RGBA8888, s420)

NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr444PseudoPlanarToRGB565u8V, nmbccbgr7, RGB565, s444)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr444PseudoPlanarToRGB888u8V, nmbccbgr8, RGB888, s444)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr444PseudoPlanarToRGBA8888u8V, nmbccbgr9, RGBA8888, s444)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr422PseudoPlanarToRGB565u8V, nmbccbgr10, RGB565, s422)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr422PseudoPlanarToRGB888u8V, nmbccbgr11, RGB888, s422)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr422PseudoPlanarToRGBA8888u8V, nmbccbgr12, RGBA8888, s422)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr420PseudoPlanarToRGB565u8V, nmbccbgr10, RGB565, s420)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr420PseudoPlanarToRGB888u8V, nmbccbgr11, RGB888, s420)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr420PseudoPlanarToRGBA8888u8V, nmbccbgr12, RGBA8888, s420)
