#include "colour/yCbCrToRgb.h"
#include "core/rows.h"
#include "lanes/blocks.h"
#include "lanes/pixels.h"

using namespace nmb::colour;
using enum nmb::colour::Sampling;

namespace {

// What 8 chroma pairs add to the luma of their pixels. The weights of Cr in red (359) and of Cb in blue (454)
// exceed a byte, and the sum for green 16 bits. So three weights are changed by 256, and the sample itself is
// added or subtracted instead:
//
//     red   = cr + (103 * cr >> 8) - 179
//     green = 136 - cr + ((73 * cr - 88 * cb) >> 8)
//     blue  = cb + ((198 * cb + 128) >> 8) - 227
//
// The constants contain the centre of chroma, 128, and the rounding.
struct TermLanes {
    static constexpr int redOffset = 179, greenOffset = 136, blueOffset = 227;
    static_assert(redCr * 128 - 128 == redOffset * 256 && blueCb * 128 == blueOffset * 256 &&
                  (greenCb + greenCr) * -128 + 128 == greenOffset * 256);

    int16x8_t red, green, blue;

    TermLanes(uint8x8_t cb, uint8x8_t cr)
    {
        const uint16x8_t redPart = vmull_u8(cr, vdup_n_u8(redCr - 256));
        const uint16x8_t greenPart =
            vmlsl_u8(vmull_u8(cr, vdup_n_u8(greenCr + 256)), cb, vdup_n_u8(-greenCb));
        const uint16x8_t bluePart = vmull_u8(cb, vdup_n_u8(blueCb - 256));
        red = vreinterpretq_s16_u16(vsraq_n_u16(vsubl_u8(cr, vdup_n_u8(redOffset)), redPart, 8));
        green = vsraq_n_s16(vreinterpretq_s16_u16(vsubl_u8(vdup_n_u8(greenOffset), cr)),
                            vreinterpretq_s16_u16(greenPart), 8);
        blue = vreinterpretq_s16_u16(vrsraq_n_u16(vsubl_u8(cb, vdup_n_u8(blueOffset)), bluePart, 8));
    }
};

uint8x8_t component(uint8x8_t luma, int16x8_t term)
{
    return vqmovun_s16(vreinterpretq_s16_u16(vaddw_u8(vreinterpretq_u16_s16(term), luma)));
}

// Converts 16 pixels, each with a chroma pair of its own (4:4:4).
template <class Layout>
void convertBlock(const uint8_t* from, uint8_t* to, uint8x16_t cb, uint8x16_t cr)
{
    const uint8x16_t luma = vld1q_u8(from);
    const TermLanes first(vget_low_u8(cb), vget_low_u8(cr)), last(vget_high_u8(cb), vget_high_u8(cr));
    const auto plane = [=](int16x8_t low, int16x8_t high) {
        return vcombine_u8(component(vget_low_u8(luma), low), component(vget_high_u8(luma), high));
    };
    storePlanes<Layout>(to, {plane(first.red, last.red), plane(first.green, last.green),
                             plane(first.blue, last.blue), vdupq_n_u8(255)});
}

// Converts 16 pixels, of which every two share a chroma pair (4:2:2 and 4:2:0).
template <class Layout>
void convertBlock(const uint8_t* from, uint8_t* to, const TermLanes& terms)
{
    const uint8x8x2_t luma = vld2_u8(from);
    const auto plane = [=](int16x8_t term) {
        const uint8x8x2_t pairs = vzip_u8(component(luma.val[0], term), component(luma.val[1], term));
        return vcombine_u8(pairs.val[0], pairs.val[1]);
    };
    storePlanes<Layout>(to, {plane(terms.red), plane(terms.green), plane(terms.blue), vdupq_n_u8(255)});
}

TermLanes termsOf(const uint8_t* cb, const uint8_t* cr)
{
    return TermLanes(vld1_u8(cb), vld1_u8(cr));
}
TermLanes termsOf(const uint8_t* pairs)
{
    const uint8x8x2_t samples = vld2_u8(pairs);
    return TermLanes(samples.val[0], samples.val[1]);
}

template <class Layout, int Step>
void convertBlocks(const uint8_t* luma, ChromaPlanes chroma, uint8_t* dst, size_t n)
{
    const auto block = [](const uint8_t* from, const uint8_t* cb, const uint8_t* cr, uint8_t* to) {
        if constexpr (Step == 1)
            convertBlock<Layout>(from, to, vld1q_u8(cb), vld1q_u8(cr));
        else
            convertBlock<Layout>(from, to, termsOf(cb, cr));
    };
    inBlocks<16>(n, block, reads<1>(luma), reads<1, Step>(chroma.cb), reads<1, Step>(chroma.cr),
                 writes<Layout::bytes>(dst));
}

template <class Layout, int Step>
void convertBlocks(const uint8_t* luma, ChromaPairs chroma, uint8_t* dst, size_t n)
{
    const auto block = [](const uint8_t* from, const uint8_t* pairs, uint8_t* to) {
        if constexpr (Step == 1) {
            const uint8x16x2_t samples = vld2q_u8(pairs);
            convertBlock<Layout>(from, to, samples.val[0], samples.val[1]);
        } else {
            convertBlock<Layout>(from, to, termsOf(pairs));
        }
    };
    inBlocks<16>(n, block, reads<1>(luma), reads<2, Step>(chroma.pairs), writes<Layout::bytes>(dst));
}

template <class Layout, int Step, class Chroma>
void convertRow(const uint8_t* luma, Chroma chroma, uint8_t* dst, int32_t width)
{
    if (width < 16)
        return convertSingly<Layout, Step>(luma, chroma, dst, width);
    // The last pixel of an odd width has a chroma pair of its own.
    const int32_t whole = width - width % Step;
    convertBlocks<Layout, Step>(luma, chroma, dst, whole);
    if (whole < width)
        Layout::store(dst + whole * Layout::bytes, rgbOf(luma[whole], ChromaTerms(chroma[whole / Step])));
}

// Converts rows of a 4:2:0 image: a single one with "row", which is one of the functions below, or with
// both() the two rows that share a chroma row. What chroma adds to them is then calculated only once.
template <class Layout, auto& row>
struct Rows420 {
    template <class... Arguments>
    void operator()(Arguments... arguments) const
    {
        row(arguments...);
    }

    template <class... Chroma>
    void both(uint8_t* dst0, uint8_t* dst1, int32_t width, const uint8_t* luma0, const uint8_t* luma1,
              Chroma... chroma) const
    {
        if (width < 16) {
            row(luma0, chroma..., dst0, width);
            row(luma1, chroma..., dst1, width);
            return;
        }
        const auto block = [](const uint8_t* luma0, const uint8_t* luma1, uint8_t* dst0, uint8_t* dst1,
                              auto... chroma) {
            const TermLanes terms = termsOf(chroma...);
            convertBlock<Layout>(luma0, dst0, terms);
            convertBlock<Layout>(luma1, dst1, terms);
        };
        const int32_t even = width - width % 2;
        inBlocks<16>(even, block, reads<1>(luma0), reads<1>(luma1), writes<Layout::bytes>(dst0),
                     writes<Layout::bytes>(dst1), reads<2 / sizeof...(chroma), 2>(chroma)...);
        if (even == width)
            return;
        using Samples = std::conditional_t<sizeof...(chroma) == 2, ChromaPlanes, ChromaPairs>;
        const ChromaTerms terms(Samples{chroma...}[even / 2]);
        Layout::store(dst0 + even * Layout::bytes, rgbOf(luma0[even], terms));
        Layout::store(dst1 + even * Layout::bytes, rgbOf(luma1[even], terms));
    }
};

// Finds the rows of a destination. For RGB565 an odd stride is rounded down to whole words. In 4:2:0 this
// only moves the second row of two that share chroma: the next two start at the exact stride again.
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
    void kernel(const uint8_t* luma, const uint8_t* cb, const uint8_t* cr, uint8_t* dst, int32_t width)      \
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
    void kernel(const uint8_t* luma, const uint8_t* pairs, uint8_t* dst, int32_t width)                      \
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
NMB_PLANAR_TO_RGB(nmbColorYCbCr420PlanarToRGB565u8V, (Rows420<RGB565, nmbccbgr4>()), RGB565, s420)
NMB_PLANAR_TO_RGB(nmbColorYCbCr420PlanarToRGB888u8V, (Rows420<RGB888, nmbccbgr5>()), RGB888, s420)
NMB_PLANAR_TO_RGB(nmbColorYCbCr420PlanarToRGBA8888u8V, (Rows420<RGBA8888, nmbccbgr6>()), RGBA8888, s420)

NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr444PseudoPlanarToRGB565u8V, nmbccbgr7, RGB565, s444)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr444PseudoPlanarToRGB888u8V, nmbccbgr8, RGB888, s444)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr444PseudoPlanarToRGBA8888u8V, nmbccbgr9, RGBA8888, s444)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr422PseudoPlanarToRGB565u8V, nmbccbgr10, RGB565, s422)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr422PseudoPlanarToRGB888u8V, nmbccbgr11, RGB888, s422)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr422PseudoPlanarToRGBA8888u8V, nmbccbgr12, RGBA8888, s422)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr420PseudoPlanarToRGB565u8V, (Rows420<RGB565, nmbccbgr10>()), RGB565,
                         s420)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr420PseudoPlanarToRGB888u8V, (Rows420<RGB888, nmbccbgr11>()), RGB888,
                         s420)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr420PseudoPlanarToRGBA8888u8V, (Rows420<RGBA8888, nmbccbgr12>()),
                         RGBA8888, s420)
