#include "colour/colours.h"
#include "colour/functions.h"
#include "colour/rgbToYCbCr.h"
#include "lanes/blocks.h"
#include "lanes/lanes.h"
#include "lanes/moveRow.h"

using namespace nmb::colour;

namespace {

template <class Layout>
Colours loadEight(const uint8_t* from)
{
    static_assert(Layout::blueFirst);
    const auto colours = [](auto bytes) -> Colours { return {bytes.val[2], bytes.val[1], bytes.val[0]}; };
    if constexpr (Layout::bytes == 3)
        return colours(vld3_u8(from));
    else
        return colours(vld4_u8(from));
}

// Luma and chroma of 16 pixels, of which every Step share the chroma of their first one.
template <class Layout, int Step>
class PlanarPixels {
public:
    explicit PlanarPixels(const uint8_t* from)
    {
        Colours all[2], evens;
        if constexpr (Step == 1 && Layout::bytes > 2) {
            all[0] = loadEight<Layout>(from);
            all[1] = loadEight<Layout>(from + 8 * Layout::bytes);
        } else {
            const Planes planes = loadPlanes<Layout>(from);
            all[0] = {vget_low_u8(planes.red), vget_low_u8(planes.green), vget_low_u8(planes.blue)};
            all[1] = {vget_high_u8(planes.red), vget_high_u8(planes.green), vget_high_u8(planes.blue)};
            evens = {even(planes.red), even(planes.green), even(planes.blue)};
        }
        const Colours* const first = Step == 1 ? all : &evens; // the pixels that give their chroma
        // Each loop adds one product to every sum: an in-order processor would wait between two additions to
        // the same sum.
        for (int i = 0; i < 2; ++i)
            luma_[i] = vmull_u8(all[i].green, vdup_n_u8(lumaWeights.green));
        for (int i = 0; i < groups; ++i) {
            cb_[i] = vshll_n_u8(first[i].blue, 7);
            cr_[i] = vshll_n_u8(first[i].red, 7);
        }
        for (int i = 0; i < 2; ++i)
            luma_[i] = vmlal_u8(luma_[i], all[i].red, vdup_n_u8(lumaWeights.red));
        for (int i = 0; i < groups; ++i) {
            cb_[i] = vmlsl_u8(cb_[i], first[i].green, vdup_n_u8(-cbByteWeights.green));
            cr_[i] = vmlsl_u8(cr_[i], first[i].green, vdup_n_u8(-crByteWeights.green));
        }
        // Else compilers would turn a - b * c - d * e into a - (b * c + d * e), which takes an instruction
        // more.
        for (int i = 0; i < groups; ++i)
            computeFirst(cb_[i], cr_[i]);
        if (Step == 2)
            computeFirst(luma_);
        for (int i = 0; i < 2; ++i)
            luma_[i] = vmlal_u8(luma_[i], all[i].blue, vdup_n_u8(lumaWeights.blue));
        for (int i = 0; i < groups; ++i) {
            cb_[i] = vmlsl_u8(cb_[i], first[i].red, vdup_n_u8(-cbByteWeights.red));
            cr_[i] = vmlsl_u8(cr_[i], first[i].blue, vdup_n_u8(-crByteWeights.blue));
        }
    }

    uint8x16_t luma() const { return vcombine_u8(vrshrn_n_u16(luma_[0], 8), vrshrn_n_u16(luma_[1], 8)); }
    auto cb() const { return chroma(cb_); }
    auto cr() const { return chroma(cr_); }

private:
    static constexpr int groups = 2 / Step; // of 8 chroma pairs

    uint16x8_t luma_[2], cb_[groups], cr_[groups];

    static uint8x8_t even(uint8x16_t lanes)
    {
        uint8x8_t even = vmovn_u16(vreinterpretq_u16_u8(lanes));
        computeFirst(even); // before it is widened again: else compilers would mask the wide lanes
        return even;
    }

    // sum / 256, to which chroma() adds 128. The only value beyond a byte, 256, saturates as in the portable
    // variant.
    static uint8x8_t rounded(uint16x8_t sum)
    {
        return vreinterpret_u8_s8(vqrshrn_n_s16(vreinterpretq_s16_u16(sum), 8));
    }
    static uint8x8_t chroma(const uint16x8_t (&sums)[1]) { return veor_u8(rounded(sums[0]), vdup_n_u8(128)); }
    static uint8x16_t chroma(const uint16x8_t (&sums)[2])
    {
        uint8x16_t both = vcombine_u8(rounded(sums[0]), rounded(sums[1]));
        computeFirst(both);
        return veorq_u8(both, vdupq_n_u8(128));
    }
};

#ifdef __ARM_NEON
template <class Layout, int Step>
using Pixels = PlanarPixels<Layout, Step>;
#else
// Luma and chroma of 16 pixels, like PlanarPixels, but for SSE and without splitting pixels into planes.
// _mm_maddubs_epi16 multiplies unsigned by signed bytes and adds the products in pairs. So each pixel becomes
// blue, green, red, green, and green's weight is divided between its two places, so that no pair exceeds 16
// bits.
template <class Layout, int Step>
class PackedPixels {
public:
    explicit PackedPixels(const uint8_t* from)
    {
        constexpr bool threes = Layout::bytes == 3;
        for (int i = 0; i < 4; ++i) {
            // With 3 bytes to a pixel, the last 4 pixels are loaded with the 4 bytes before them, to read
            // nothing past the 16 pixels.
            const int skipped = threes && i == 3 ? 4 : 0;
            const __m128i bytes =
                _mm_loadu_si128(reinterpret_cast<const __m128i*>(from + 4 * i * Layout::bytes - skipped));
            const __m128i order = threes ? _mm_setr_epi8(0, 1, 2, 1, 3, 4, 5, 4, 6, 7, 8, 7, 9, 10, 11, 10)
                                         : _mm_setr_epi8(0, 1, 2, 1, 4, 5, 6, 5, 8, 9, 10, 9, 12, 13, 14, 13);
            quads_[i] = _mm_shuffle_epi8(bytes, _mm_add_epi8(order, _mm_set1_epi8(skipped)));
        }
    }

    uint8x16_t luma() const
    {
        const auto part = [](__m128i a, __m128i b) {
            const __m128i sum = weighted<lumaWeights, 128 - lumaWeights.red>(a, b);
            return _mm_srli_epi16(_mm_add_epi16(sum, _mm_set1_epi16(128)), 8);
        };
        return (uint8x16_t)_mm_packus_epi16(part(quads_[0], quads_[1]), part(quads_[2], quads_[3]));
    }
    auto cb() const { return chroma<minusCb, 0>(); }
    auto cr() const { return chroma<minusCr, minusCr.green>(); }

private:
    static_assert(Layout::blueFirst);
    // The weights of Cb and Cr, negated: 128 doesn't fit a signed byte, but -128 does.
    static constexpr Weights minusCb = {-cbByteWeights.red, -cbByteWeights.green, -cbByteWeights.blue};
    static constexpr Weights minusCr = {-crByteWeights.red, -crByteWeights.green, -crByteWeights.blue};

    __m128i quads_[4];

    template <Weights w, int greenWithRed>
    static __m128i weighted(__m128i a, __m128i b)
    {
        const __m128i weights = _mm_set1_epi32((w.blue & 255) | (w.green - greenWithRed) << 8 |
                                               (w.red & 255) << 16 | greenWithRed << 24);
        return _mm_hadd_epi16(_mm_maddubs_epi16(a, weights), _mm_maddubs_epi16(b, weights));
    }

    template <Weights w, int greenWithRed>
    static uint8x16_t chroma(__m128i a, __m128i b, __m128i c, __m128i d)
    {
        const auto part = [](__m128i a, __m128i b) {
            return _mm_srai_epi16(_mm_subs_epi16(_mm_set1_epi16(128), weighted<w, greenWithRed>(a, b)), 8);
        };
        return (uint8x16_t)_mm_xor_si128(_mm_packs_epi16(part(a, b), part(c, d)), _mm_set1_epi8(-128));
    }

    template <Weights w, int greenWithRed>
    auto chroma() const
    {
        if constexpr (Step == 1) {
            return chroma<w, greenWithRed>(quads_[0], quads_[1], quads_[2], quads_[3]);
        } else {
            const auto even = [](__m128i a, __m128i b) {
                return _mm_castps_si128(_mm_shuffle_ps(_mm_castsi128_ps(a), _mm_castsi128_ps(b), 0x88));
            };
            const __m128i low = even(quads_[0], quads_[1]), high = even(quads_[2], quads_[3]);
            return vget_low_u8(chroma<w, greenWithRed>(low, high, low, high));
        }
    }
};

template <class Layout, int Step>
using Pixels = std::conditional_t<Layout::bytes == 2, PlanarPixels<Layout, Step>, PackedPixels<Layout, Step>>;
#endif

template <class Samples>
void storeChroma(Samples cbs, Samples crs, uint8_t* cb, uint8_t* cr)
{
    store<sizeof cbs>(cb, cbs), store<sizeof crs>(cr, crs);
}
void storeChroma(uint8x16_t cbs, uint8x16_t crs, uint8_t* pairs)
{
    const uint8x16x2_t both = {{cbs, crs}};
    vst2q_u8(pairs, both);
}
void storeChroma(uint8x8_t cbs, uint8x8_t crs, uint8_t* pairs)
{
    const uint8x8x2_t both = {{cbs, crs}};
    vst2_u8(pairs, both);
}

// Converts a row to luma and, unless "chroma" is empty, to chroma: to a row of Cb and one of Cr, or to one of
// pairs. Each is passed as the result of writes() (lanes/blocks.h): a pointer whose type says how many bytes
// there are for how many pixels. Every Step pixels share the chroma of their first one. Returns false, with
// nothing written, for rows so short that the portable kernel is quicker.
template <class Layout, int Step, class... Chroma>
bool convertRow(const uint8_t* src, uint8_t* dstY, int32_t width, Chroma... chroma)
{
    if (width % Step) // left unwritten, as by the portable kernels
        return true;
    if (width < 16)
        return false;
    if constexpr (sizeof...(chroma) == 0) {
        const auto load = [](const uint8_t* from) { return Pixels<Layout, 1>(from).luma(); };
        const auto store = [](uint8x16_t luma, uint8_t* to) { vst1q_u8(to, luma); };
        moveRow(blocks(load, reads<Layout::bytes>(src)), blocks(store, writes<1>(dstY)), width);
    } else {
        const auto block = [](const uint8_t* from, uint8_t* luma, auto*... chroma) {
            const Pixels<Layout, Step> pixels(from);
            vst1q_u8(luma, pixels.luma());
            storeChroma(pixels.cb(), pixels.cr(), chroma...);
        };
        inBlocks<16>(width, block, reads<Layout::bytes>(src), writes<1>(dstY), chroma...);
    }
    return true;
}

} // namespace

// These functions take the first component of RGB pixels for blue, as the public header warns: hence the BGR
// layouts.
#define LUMA_ROW(kernel, Layout)                                                                             \
    void kernel##V(const uint8_t* src, uint8_t* dstY, int32_t width)                                         \
    {                                                                                                        \
        if (!convertRow<Layout, 1>(src, dstY, width))                                                        \
            kernel##C(src, dstY, width);                                                                     \
    }
LUMA_ROW(rgb5652y, BGR565)
LUMA_ROW(rgb8882y, BGR888)
LUMA_ROW(rgba88882y, BGRA8888)

#define PLANAR_ROW(kernel, Layout, step)                                                                     \
    void kernel##V(const uint8_t* src, uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr, int32_t width)         \
    {                                                                                                        \
        if (!convertRow<Layout, step>(src, dstY, width, writes<1, step>(dstCb), writes<1, step>(dstCr)))     \
            kernel##C(src, dstY, dstCb, dstCr, width);                                                       \
    }
PLANAR_ROW(rgb5652yuvp, BGR565, 1)
PLANAR_ROW(rgb8882yuvp, BGR888, 1)
PLANAR_ROW(rgba88882yuvp, BGRA8888, 1)
PLANAR_ROW(rgb5652yyuvp, BGR565, 2)
PLANAR_ROW(rgb8882yyuvp, BGR888, 2)
PLANAR_ROW(rgba88882yyuvp, BGRA8888, 2)

#define PAIRED_ROW(kernel, Layout, step)                                                                     \
    void kernel##V(const uint8_t* src, uint8_t* dstY, uint8_t* dstC, int32_t width)                          \
    {                                                                                                        \
        if (!convertRow<Layout, step>(src, dstY, width, writes<2, step>(dstC)))                              \
            kernel##C(src, dstY, dstC, width);                                                               \
    }
PAIRED_ROW(rgb5652yuv, BGR565, 1)
PAIRED_ROW(rgb8882yuv, BGR888, 1)
PAIRED_ROW(rgba88882yuv, BGRA8888, 1)
PAIRED_ROW(rgb5652yyuv, BGR565, 2)
PAIRED_ROW(rgb8882yyuv, BGR888, 2)
PAIRED_ROW(rgba88882yyuv, BGRA8888, 2)
