#include "colour/colours.h"
#include "colour/yCbCrToRgb.h"
#include "core/rows.h"
#include "lanes/blocks.h"
#include "lanes/lanes.h"
#include "lanes/pixels.h"

using namespace nmb::colour;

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
        // Keeps the constants in 8 bits. Compilers would widen them, which takes more registers, and subtract
        // them from the sums.
        uint8x8_t offsets[] = {vdup_n_u8(redOffset), vdup_n_u8(greenOffset), vdup_n_u8(blueOffset)};
        computeFirst(offsets[0], offsets[1]);
        computeFirst(offsets[2]);
        uint16x8_t r = vsubl_u8(cr, offsets[0]), g = vsubl_u8(offsets[1], cr), b = vsubl_u8(cb, offsets[2]);
        computeFirst(r, g);
        computeFirst(b);
        red = vreinterpretq_s16_u16(vsraq_n_u16(r, redPart, 8));
        green = vsraq_n_s16(vreinterpretq_s16_u16(g), vreinterpretq_s16_u16(greenPart), 8);
        blue = vreinterpretq_s16_u16(vrsraq_n_u16(b, bluePart, 8));
    }

    Colours colours(uint8x8_t luma) const
    {
        const auto plus = [=](int16x8_t term) {
            return vqmovun_s16(vreinterpretq_s16_u16(vaddw_u8(vreinterpretq_u16_s16(term), luma)));
        };
        return {plus(red), plus(green), plus(blue)};
    }
};

// Cb and Cr of the pairs from number k on: 16 if each pixel has a pair of its own, 8 if two pixels share one.
template <int Step>
auto loadChroma(ChromaPlanes chroma, size_t k)
{
    if constexpr (Step == 1)
        return uint8x16x2_t{{vld1q_u8(chroma.cb + k), vld1q_u8(chroma.cr + k)}};
    else
        return uint8x8x2_t{{vld1_u8(chroma.cb + k), vld1_u8(chroma.cr + k)}};
}
template <int Step>
auto loadChroma(ChromaPairs chroma, size_t k)
{
    if constexpr (Step == 1)
        return vld2q_u8(chroma.pairs + 2 * k);
    else
        return vld2_u8(chroma.pairs + 2 * k);
}

// Prefetches "Pairs" pairs that will be read later.
template <size_t Pairs>
void prefetchChroma(ChromaPlanes chroma, size_t k)
{
    prefetchAhead<Pairs>(chroma.cb + k), prefetchAhead<Pairs>(chroma.cr + k);
}
template <size_t Pairs>
void prefetchChroma(ChromaPairs chroma, size_t k)
{
    prefetchAhead<2 * Pairs>(chroma.pairs + 2 * k);
}

// Converts the 16 pixels of a row from column x on, each with a chroma pair of its own (4:4:4).
template <class Layout>
void convertBlock(LumaRow row, size_t x, const TermLanes& first, const TermLanes& last)
{
    const uint8x16_t luma = vld1q_u8(row.luma + x);
    const Colours low = first.colours(vget_low_u8(luma)), high = last.colours(vget_high_u8(luma));
    storePlanes<Layout>(row.dst + x * Layout::bytes,
                        {vcombine_u8(low.red, high.red), vcombine_u8(low.green, high.green),
                         vcombine_u8(low.blue, high.blue), vdupq_n_u8(255)});
}

// The same where every two pixels share a chroma pair (4:2:2 and 4:2:0).
template <class Layout>
void convertBlock(LumaRow row, size_t x, const TermLanes& terms)
{
    const uint8x8x2_t luma = vld2_u8(row.luma + x);
    storeInTurn<Layout>(row.dst + x * Layout::bytes, terms.colours(luma.val[0]), terms.colours(luma.val[1]));
}

struct InVectors {
    // Finds the rows of a destination. For RGB565 an odd stride is rounded down to whole words. In 4:2:0 this
    // only moves the second row of two that share chroma: the next two start at the exact stride again.
    template <class Layout, Sampling sampling>
    struct Rows {
        uint8_t* data;
        uint32_t stride;

        uint8_t* row(size_t y) const
        {
            const size_t omitted =
                Layout::bytes == 2 && stride % 2 ? (sampling == Sampling::s420 ? y % 2 : y) : 0;
            return data + y * stride - omitted;
        }
    };

    // Inlined, so that constants are loaded and registers saved once for an image: with 64 columns a call for
    // each row would take a tenth of the time.
    template <class Layout, int Step, class Chroma, class... Row>
    [[gnu::always_inline]] static void convert(int32_t width, Chroma chroma, Row... rows)
    {
        if (width < 16)
            return (convertSingly<Layout, Step>(rows.luma, chroma, rows.dst, width), ...);
        const int32_t whole = width - width % Step;
        coverBlocks<16>(0, whole, [=](size_t x) {
            if (x % 64 == 0) {
                prefetchChroma<64 / Step>(chroma, x / Step);
                (prefetchAhead<64>(rows.luma + x), ...);
            }
            const auto samples = loadChroma<Step>(chroma, x / Step);
            const auto cb = samples.val[0], cr = samples.val[1];
            if constexpr (Step == 1) {
                const TermLanes first(vget_low_u8(cb), vget_low_u8(cr)),
                    last(vget_high_u8(cb), vget_high_u8(cr));
                (convertBlock<Layout>(rows, x, first, last), ...);
            } else {
                const TermLanes terms(cb, cr);
                (convertBlock<Layout>(rows, x, terms), ...);
            }
        });
        if (whole == width)
            return;
        // The last pixel of an odd width has a chroma pair of its own.
        const ChromaTerms terms(chroma[whole / Step]);
        (Layout::store(rows.dst + whole * Layout::bytes, rgbOf(rows.luma[whole], terms)), ...);
    }
};

} // namespace

#define PLANAR_ROW(kernel, Layout, step)                                                                     \
    void kernel(const uint8_t* luma, const uint8_t* cb, const uint8_t* cr, uint8_t* dst, int32_t width)      \
    {                                                                                                        \
        InVectors::convert<Layout, step>(width, ChromaPlanes{cb, cr}, LumaRow{luma, dst});                   \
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
        InVectors::convert<Layout, step>(width, ChromaPairs{pairs}, LumaRow{luma, dst});                     \
    }
PAIRED_ROW(nmbccbgr7, RGB565, 1)
PAIRED_ROW(nmbccbgr8, RGB888, 1)
PAIRED_ROW(nmbccbgr9, RGBA8888, 1)
PAIRED_ROW(nmbccbgr10, RGB565, 2)
PAIRED_ROW(nmbccbgr11, RGB888, 2)
PAIRED_ROW(nmbccbgr12, RGBA8888, 2)

#define NMB_PLANAR(function, ...) NMB_PLANAR_TO_RGB(function##V, InVectors, __VA_ARGS__)
#define NMB_PSEUDO_PLANAR(function, sampling, Layout, ...)                                                   \
    NMB_PSEUDO_PLANAR_TO_RGB(function##V, InVectors, sampling, Layout)
#include "colour/yCbCrToRgb.def"
