#include "colour/blocks.h"

#include "colour/colours.h"
#include "colour/functions.h"
#include "lanes/blocks.h"
#include "lanes/pixels.h"

using namespace nmb::colour;

namespace {

// ---- YCbCr 4:2:0 in one buffer

// The terms that 8 (Cb, Cr) pairs add to the luma of their pixels, for red, green and blue. Luma plus term
// saturates to signed 16 bits, which changes no result: a sum beyond this range also lies beyond 0..255 after
// the shift.
template <YuvFormula f>
class VideoTerms {
    static_assert(f.greenCb % (1 << f.chromaShift) == 0, "green rounds down once");

public:
    VideoTerms(uint8x8_t cb, uint8x8_t cr)
    {
        const int16x8_t u = centred(cb), v = centred(cr);
        const int16x8_t base = vdupq_n_s16((f.offset >> f.chromaShift) + excess);
        red_ = vaddq_s16(base, part<f.redCr>(v));
        green_ = vaddq_s16(vaddq_s16(base, part<f.greenCb>(u)), part<f.greenCr>(v));
        // Blue's term exceeds 16 bits, so it is added to luma in two steps. The first is 256 * cb.
        firstBlue_ = u;
        otherBlue_ = vaddq_s16(base, part<f.blueCb - (256 << f.chromaShift)>(u));
    }

    // 8 pixels, each with a pair of its own
    Colours colours(uint8x8_t y) const
    {
        const int16x8_t scaled = luma(y);
        return {sum(scaled, red_), sum(scaled, green_), sum(vqaddq_s16(scaled, firstBlue_), otherBlue_)};
    }

private:
    int16x8_t red_, green_, firstBlue_, otherBlue_;

    // By how much the largest luma term exceeds signed 16 bits. It is subtracted from all luma terms, and
    // added to the chroma terms instead.
    static constexpr int excess = f.luma * (255 - f.black) - 32767;

    static int16x8_t luma(uint8x8_t y)
    {
        const uint16x8_t scaled = vmull_u8(vqsub_u8(y, vdup_n_u8(f.black)), vdup_n_u8(f.luma));
        return vreinterpretq_s16_u16(vsubq_u16(scaled, vdupq_n_u16(excess)));
    }

    static uint8x8_t sum(int16x8_t luma, int16x8_t term)
    {
        return vqshrun_n_s16(vqaddq_s16(luma, term), f.shift);
    }

    // Chroma from -128 to 127, times 256
    static int16x8_t centred(uint8x8_t samples)
    {
        return vreinterpretq_s16_u16(vshll_n_u8(veor_u8(samples, vdup_n_u8(f.centre)), 8));
    }

    // weight * chroma >> chromaShift, for the result of centred()
    template <int weight>
    static int16x8_t part(int16x8_t chroma)
    {
        return vqdmulhq_n_s16(chroma, weight * 128 >> f.chromaShift);
    }
};

// Converts the pixels of a strip that lie in pairs. The number of rows is known when this is compiled, so
// that one row can be calculated while an in-order processor waits for results of the other. Returns false,
// without a change, for short rows.
template <class Format, size_t Rows>
bool convertPairs(const typename Format::Strip& strip)
{
    constexpr bool rotated = Format::rotated;
    const auto inOrder = [](uint8x8_t samples) { return rotated ? vrev64_u8(samples) : samples; };
    return coverBlocks<16>(0, strip.width & ~1u, [=](size_t x) {
        if (x % 64 == 0) {
            prefetchAhead<64>(strip.pairs + x);
            for (size_t y = 0; y < Rows; ++y)
                prefetchAhead<64>(strip.luma + y * strip.lumaStride + x);
        }
        const uint8x8x2_t pairs = vld2_u8(strip.pairs + x);
        const VideoTerms<Format::formula> terms(inOrder(pairs.val[Format::crFirst]),
                                                inOrder(pairs.val[!Format::crFirst]));
#pragma clang loop unroll(full)
        for (size_t y = 0; y < Rows; ++y) {
            const uint8x8x2_t luma = vld2_u8(strip.luma + y * strip.lumaStride + x);
            storeInTurn<typename Format::Layout>(strip.to(x, 16, y),
                                                 terms.colours(inOrder(luma.val[rotated])),
                                                 terms.colours(inOrder(luma.val[!rotated])));
        }
    });
}

template <class Format>
void convertStrip(const typename Format::Strip& strip)
{
    // Prefetches the start of the next strip's lower row. That of its upper row is prefetched at the end of
    // this strip, which lies directly before it in memory.
    prefetchAhead<192, 0>(strip.luma + 3 * strip.lumaStride);
    const bool done = strip.rows == 2 ? convertPairs<Format, 2>(strip) : convertPairs<Format, 1>(strip);
    for (size_t x = done ? strip.width & ~1u : 0; x < strip.width; x += 2)
        strip.convertPair(x);
}

// ---- JPEG units (MCUs): blocks of 8 x 8 samples, first those of luma, then Cb and Cr

struct JpegTerms {
    int16x8_t red, green, blue;

    JpegTerms(uint8x8_t cb, uint8x8_t cr) : JpegTerms(centred(cb), centred(cr)) {}

    Colours colours(uint8x8_t y) const
    {
        const int16x8_t luma = vreinterpretq_s16_u16(vmovl_u8(y));
        return {vqmovun_s16(vaddq_s16(luma, red)), vqmovun_s16(vaddq_s16(luma, green)),
                vqmovun_s16(vaddq_s16(luma, blue))};
    }

private:
    static constexpr YuvFormula f = jpegToRgb;

    JpegTerms(int16x8_t cb, int16x8_t cr)
        : red(vqrdmulhq_n_s16(cr, f.redCr)), blue(vqrdmulhq_n_s16(cb, f.blueCb))
    {
        const auto half = [](int16x4_t cb, int16x4_t cr) {
            return vrshrn_n_s32(vmlal_n_s16(vmull_n_s16(cb, f.greenCb), cr, f.greenCr), f.chromaShift);
        };
        green = vcombine_s16(half(vget_low_s16(cb), vget_low_s16(cr)),
                             half(vget_high_s16(cb), vget_high_s16(cr)));
    }

    static int16x8_t centred(uint8x8_t samples)
    {
        return vsubq_s16(vreinterpretq_s16_u16(vshll_n_u8(samples, 1)), vdupq_n_s16(f.centre));
    }
};

// Converts a part of a unit, two rows at a time: rows y and y + 1 of a block lie one after the other in
// memory, so that one load reads both.
template <class Unit>
[[gnu::always_inline]] inline void convertPart(const uint8_t* unit, uint32_t y, uint8_t* dst,
                                               size_t dstStride)
{
    const auto convert = [](const JpegTerms& terms, uint8x8_t left, uint8x8_t right, uint8_t* to) {
        if constexpr (Unit::H == 1) {
            const Colours pixels = terms.colours(left);
            const uint8x8x3_t bytes = {{pixels.red, pixels.green, pixels.blue}};
            vst3_u8(to, bytes);
        } else {
            const uint8x8x2_t split = vuzp_u8(left, right);
            storeInTurn<RGB888>(to, terms.colours(split.val[0]), terms.colours(split.val[1]));
        }
    };
    const uint8_t *luma = unit + Unit::luma(y), *chroma = unit + y / Unit::V * Unit::side;
    // Prefetches the same part of the unit after the next one.
    prefetchLine<2 * Unit::size>(luma), prefetchLine<2 * Unit::size + (Unit::H - 1) * Unit::block>(luma);
    prefetchLine<2 * Unit::size + Unit::cb>(chroma), prefetchLine<2 * Unit::size + Unit::cr>(chroma);
#pragma clang loop unroll(full)
    for (uint32_t i = 0; i < Unit::partRows; i += 2, luma += 2 * Unit::side, dst += 2 * dstStride) {
        const uint8x16_t left = vld1q_u8(luma), right = vld1q_u8(luma + (Unit::H - 1) * Unit::block);
        const auto terms = [=](uint32_t row) {
            const uint8_t* const from = chroma + row / Unit::V * Unit::side;
            return JpegTerms(vld1_u8(from + Unit::cb), vld1_u8(from + Unit::cr));
        };
        const JpegTerms upper = terms(i), lower = Unit::V == 2 ? upper : terms(i + 1);
        convert(lower, vget_high_u8(left), vget_high_u8(right), dst + dstStride);
        convert(upper, vget_low_u8(left), vget_low_u8(right), dst);
    }
}

// Converts a part that lies only partly in the image. Not inlined, unlike convertPart() for whole ones, so
// that the loop over these keeps its addresses in registers.
template <class Unit>
[[gnu::noinline]] void convertEdge(const uint8_t* unit, uint32_t y, uint32_t columns, uint32_t rows,
                                   uint8_t* dst, size_t dstStride)
{
    constexpr size_t stride = Unit::columns * RGB888::bytes;
    uint8_t whole[Unit::partRows * stride];
    convertPart<Unit>(unit, y, whole, stride);
    for (uint32_t i = 0; i < rows; ++i)
        copyFew(dst + i * dstStride, whole + i * stride, columns * RGB888::bytes);
}

template <class Unit>
void convertUnit(const uint8_t* unit, uint32_t y, uint32_t columns, uint32_t rows, uint8_t* dst,
                 size_t dstStride)
{
    if (columns == Unit::columns && rows == Unit::partRows)
        convertPart<Unit>(unit, y, dst, dstStride);
    else
        convertEdge<Unit>(unit, y, columns, rows, dst, dstStride);
}

} // namespace

NMB_YCRCB_TO_RGBA(nmbColorYCrCb420PseudoPlanarToRGB8888u8V)
NMB_YUV_TO_RGB565(nmbColorYUV420toRGB565u8V, YuvToRgb565)
NMB_YUV_TO_RGB565(nmbColorYUV420toRGB565u8Rotate180V, YuvToRgb565Rotated)
NMB_JPEG_TO_RGB(nmbColorYCrCbH1V1toRGB888u8V, 1, 1)
NMB_JPEG_TO_RGB(nmbColorYCrCbH1V2toRGB888u8V, 1, 2)
NMB_JPEG_TO_RGB(nmbColorYCrCbH2V1toRGB888u8V, 2, 1)
NMB_JPEG_TO_RGB(nmbColorYCrCbH2V2toRGB888u8V, 2, 2)

// Converts a row of RGB888 to RGB565 and mirrors it. srcBlock points to the last 8 pixels of the source row.
void nmbccbgr14(const uint8_t* srcBlock, uint8_t* dst, uint32_t count)
{
    const uint8_t* const end = srcBlock + 8 * RGB888::bytes;
    const auto reversed = [](uint8x16_t bytes) {
        const uint8x16_t halves = vrev64q_u8(bytes);
        return vcombine_u8(vget_high_u8(halves), vget_low_u8(halves));
    };
    const auto load = [=](size_t i) {
        const uint8_t* const from = end - (i + 16) * RGB888::bytes;
        prefetchLine<-208>(from), prefetchLine<-176>(from);
        const uint8x16x2_t words = packWords(loadPlanes<RGB888>(from));
        return uint8x16x2_t{{reversed(words.val[0]), reversed(words.val[1])}};
    };
    if (!moveBlocks<16, 2>(count, load, [=](size_t i, const uint8x16x2_t& words) {
            vst2q_u8(dst + i * RGB565::bytes, words);
        }))
        for (size_t i = 0; i < count; ++i)
            RGB565::store(dst + i * RGB565::bytes, RGB888::load(end - (i + 1) * RGB888::bytes));
}

void nmbColorRGB888ToRGB565Rotate180u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    if (srcWidth < 16)
        return nmbColorRGB888ToRGB565Rotate180u8C(src, srcWidth, srcHeight, srcStride, dst, dstStride);
    defaultStride(srcStride, srcWidth * 3);
    defaultStride(dstStride, srcWidth * 2);
    for (size_t y = 0; y < srcHeight; ++y)
        nmbccbgr14(src + (srcHeight - 1 - y) * srcStride + size_t(srcWidth) * 3 - 24, dst + y * dstStride,
                   srcWidth);
}
