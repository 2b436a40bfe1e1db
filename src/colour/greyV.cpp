#include "colour/grey.h"

#include "lanes/blocks.h"
#include "lanes/moveRow.h"
#include "lanes/neon.h"

using namespace nmb::colour;

namespace {

// GreySums converts 16 pixels, yCrCbBlock() converts yCrCbSize pixels. Both are defined twice, for NEON and
// for SSE.
#ifdef __ARM_NEON
// The weighted sum of red, green and blue, rounded down to 8 fraction bits. The weights have Shift fraction
// bits: too many for sums of 16 bits. So the upper and the lower bits of each weight are multiplied apart,
// and the lower sum is shifted to its place in the upper one.
template <int Shift, Weights w>
uint16x8_t luma(uint8x8_t red, uint8x8_t green, uint8x8_t blue)
{
    constexpr int bits = Shift - 8, low = (1 << bits) - 1;
    static_assert((w.red >> bits) + (w.green >> bits) + (w.blue >> bits) < 256 &&
                  (w.red & low) + (w.green & low) + (w.blue & low) <= 257);
    uint16x8_t upper = vmull_u8(red, vdup_n_u8(w.red >> bits)), lower = vmull_u8(red, vdup_n_u8(w.red & low));
    upper = vmlal_u8(upper, green, vdup_n_u8(w.green >> bits)),
    lower = vmlal_u8(lower, green, vdup_n_u8(w.green & low));
    upper = vmlal_u8(upper, blue, vdup_n_u8(w.blue >> bits)),
    lower = vmlal_u8(lower, blue, vdup_n_u8(w.blue & low));
    return vsraq_n_u16(upper, lower, bits);
}

// Cr, where "main" is red and "other" blue, or Cb, where they are exchanged:
//
//     128 + (16384 * main - weight * other + (weight - 16384) * green) / 32768, rounded
//
// As the three weights add up to 0, green can be subtracted from the other two colours instead:
//
//     128 + (main - green + 1 - (other - green) * weight / 16384) / 2
//
// Rounding down after each of these divisions gives the same result. Before 128 is added, by inverting the
// sign bit, the result is saturated to a signed byte.
template <int weight>
uint8x8_t chroma(uint8x8_t main, uint8x8_t green, uint8x8_t other)
{
    const int16x8_t first = vreinterpretq_s16_u16(vsubl_u8(main, green));
    const int16x8_t second = vreinterpretq_s16_u16(vsubl_u8(other, green));
    const int16x8_t rest = vqdmulhq_n_s16(second, -2 * weight);
    return veor_u8(vreinterpret_u8_s8(vqrshrn_n_s16(vaddq_s16(first, rest), 1)), vdup_n_u8(128));
}

// Grey of 16 pixels, with 8 fraction bits until rounded() drops them.
struct GreySums {
    uint16x8_t first, last;

    explicit GreySums(const uint8_t* from)
    {
        first = sums(from);
        last = sums(from + 8 * sizeof(Triple));
    }
    uint8x16_t rounded() const { return vcombine_u8(vrshrn_n_u16(first, 8), vrshrn_n_u16(last, 8)); }

private:
    static uint16x8_t sums(const uint8_t* from)
    {
        const uint8x8x3_t pixels = vld3_u8(from);
        return luma<16, greyWeights>(pixels.val[0], pixels.val[1], pixels.val[2]);
    }
};

// More than 8 pixels at once would need more registers than there are.
constexpr size_t yCrCbSize = 8;

uint8x8x3_t yCrCbBlock(const uint8_t* from)
{
    const uint8x8x3_t rgb = vld3_u8(from);
    const uint8x8_t red = rgb.val[0], green = rgb.val[1], blue = rgb.val[2];
    return {{vrshrn_n_u16((luma<15, yWeights>(red, green, blue)), 8),
             chroma<-crWeights.blue>(red, green, blue), chroma<-cbWeights.red>(blue, green, red)}};
}
#else
// For 16 pixels, centre + (weighted sum of red, green and blue) / 2^Shift, rounded. _mm_madd_epi16 adds
// products in pairs: red and green, blue and green, each with half of green's weight.
template <int Shift, Weights w, int centre = 0>
uint8x16_t weighted(const uint8_t* from)
{
    const auto four = [=](int at, int first) {
        const __m128i bytes = _mm_loadu_si128(reinterpret_cast<const __m128i*>(from + at));
        const __m128i red = _mm_setr_epi8(0, -1, 1, -1, 3, -1, 4, -1, 6, -1, 7, -1, 9, -1, 10, -1);
        const __m128i blue = _mm_setr_epi8(2, -1, 1, -1, 5, -1, 4, -1, 8, -1, 7, -1, 11, -1, 10, -1);
        const __m128i start = _mm_set1_epi16(static_cast<int16_t>(first));
        const auto products = [=](__m128i order, int weight, int green) {
            return _mm_madd_epi16(_mm_shuffle_epi8(bytes, _mm_add_epi8(order, start)),
                                  _mm_set1_epi32(green * 65536 + (weight & 0xFFFF)));
        };
        const __m128i sum =
            _mm_add_epi32(products(red, w.red, w.green / 2), products(blue, w.blue, w.green - w.green / 2));
        const __m128i rounding = _mm_set1_epi32((centre << Shift) + (1 << (Shift - 1)));
        return _mm_srai_epi32(_mm_add_epi32(sum, rounding), Shift);
    };
    // The last 4 pixels are loaded with the 4 bytes before them, to read nothing past the 16 pixels.
    return (uint8x16_t)_mm_packus_epi16(_mm_packs_epi32(four(0, 0), four(12, 0)),
                                        _mm_packs_epi32(four(24, 0), four(32, 4)));
}

struct GreySums {
    uint8x16_t grey;

    explicit GreySums(const uint8_t* from) : grey(weighted<16, greyWeights>(from)) {}
    uint8x16_t rounded() const { return grey; }
};

constexpr size_t yCrCbSize = 16;

uint8x16x3_t yCrCbBlock(const uint8_t* from)
{
    return {{weighted<15, yWeights>(from), weighted<15, crWeights, 128>(from),
             weighted<15, cbWeights, 128>(from)}};
}
#endif

// Converts a row: convert(from) returns Size pixels, and single(pixel) one.
template <size_t Size, auto single, class Convert>
void convertBlocks(const Triple* src, Triple* dst, uint32_t n, Convert convert)
{
    if (n < Size)
        return convertSingly<single>(src, dst, n);
    const auto store = [](const auto& pixels, uint8_t* to) {
        if constexpr (Size == 8)
            vst3_u8(to, pixels);
        else
            vst3q_u8(to, pixels);
    };
    // The last block may overlap the one before it. So it is converted first, as src and dst may be the same.
    const auto last = convert(src[n - Size].channels);
    if (const uint32_t others = (n - 1) / Size * Size)
        inBlocks<Size>(
            others, [=](const uint8_t* from, uint8_t* to) { store(convert(from), to); },
            reads<3>(src->channels), writes<3>(dst->channels));
    store(last, dst[n - Size].channels);
}

void greyRow(const Triple* src, uint8_t* dst, uint32_t n)
{
    const auto load = [](const uint8_t* from) { return GreySums(from); };
    const auto store = [](const GreySums& sums, uint8_t* to) { vst1q_u8(to, sums.rounded()); };
    if (!moveRow(blocks(load, reads<3>(src->channels)), blocks(store, writes<1>(dst)), n))
        convertSingly<greyOf>(src, dst, n);
}

void yCrCbRow(const Triple* src, Triple* dst, uint32_t n)
{
    convertBlocks<yCrCbSize, yCrCbOf>(src, dst, n, [](const uint8_t* from) { return yCrCbBlock(from); });
}

// Returns 65536 / x - 1 for 8 values x, from the table OneByxLUT. Subtracting 1 makes them fit 16 bits,
// except for x = 0, whose result is only multiplied by 0. The indices are shifted out of two words, which is
// faster than loading eight bytes.
uint16x8_t reciprocals(uint8x8_t of)
{
    uint32_t bytes[2];
    vst1_u8(reinterpret_cast<uint8_t*>(bytes), of);
    const auto scale = [&](int i) {
        return static_cast<uint16_t>(OneByxLUT[bytes[i / 4] >> 8 * (i % 4) & 255]);
    };
    uint16x8_t scales = vdupq_n_u16(scale(0));
    for (int i = 1; i < 8; ++i)
        scales[i] = scale(i);
    return vsubq_u16(scales, vdupq_n_u16(1));
}

// saturation() and hue() multiply by reciprocals() + 1: they calculate (scale + 1) * x as scale * x + x.
uint8x8_t saturation(uint8x8_t value, uint8x8_t range)
{
    const uint16x8_t scale = reciprocals(value), share = vmull_u8(range, vdup_n_u8(255));
    const auto part = [](uint16x4_t scale, uint16x4_t share) {
        return vrshrn_n_u32(vaddw_u16(vmull_u16(scale, share), share), 16);
    };
    return vmovn_u16(vcombine_u16(part(vget_low_u16(scale), vget_low_u16(share)),
                                  part(vget_high_u16(scale), vget_high_u16(share))));
}

uint8x8_t hue(uint8x8_t r, uint8x8_t g, uint8x8_t b, uint8x8_t value, uint8x8_t range)
{
    const uint8x8_t isRed = vceq_u8(r, value), isGreen = vceq_u8(g, value);
    const uint8x8_t from = vbsl_u8(isRed, g, vbsl_u8(isGreen, b, r)),
                    less = vbsl_u8(isRed, b, vbsl_u8(isGreen, r, g)),
                    sixths = vbsl_u8(isRed, vand_u8(vclt_u8(g, b), vdup_n_u8(6)),
                                     vbsl_u8(isGreen, vdup_n_u8(2), vdup_n_u8(4)));
    const uint16x8_t scale = reciprocals(range), start = vmovl_u8(sixths), plus = vmovl_u8(from),
                     minus = vmovl_u8(less);
    const auto part = [](uint16x4_t scale, uint16x4_t start, uint16x4_t plus, uint16x4_t minus) {
        uint32x4_t sum = vmlal_u16(vshll_n_u16(start, 16), scale, plus);
        sum = vsubw_u16(vaddw_u16(vmlsl_u16(sum, scale, minus), plus), minus);
        return vrshrn_n_u32(vshrq_n_u32(vmulq_n_u32(sum, 85), 1), 16);
    };
    return vmovn_u16(vcombine_u16(
        part(vget_low_u16(scale), vget_low_u16(start), vget_low_u16(plus), vget_low_u16(minus)),
        part(vget_high_u16(scale), vget_high_u16(start), vget_high_u16(plus), vget_high_u16(minus))));
}

void rgb8882hsvV(const Triple* src, Triple* dst, uint32_t n)
{
    convertBlocks<8, hsvOf>(src, dst, n, [](const uint8_t* src) -> uint8x8x3_t {
        const uint8x8x3_t from = vld3_u8(src);
        const uint8x8_t r = from.val[0], g = from.val[1], b = from.val[2];
        const uint8x8_t value = vmax_u8(r, vmax_u8(g, b)), range = vsub_u8(value, vmin_u8(r, vmin_u8(g, b)));
        return {{hue(r, g, b, value, range), saturation(value, range), value}};
    });
}

} // namespace

void nmbColorRGB888ToGrayu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride)
{
    convertRows(greyRow, src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbColorRGB888toYCrCbu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              uint8_t* dst, uint32_t dstStride)
{
    convertRows(yCrCbRow, src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

nmbResult nmbColorRGB888ToHSV888u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    convertRows(rgb8882hsvV, src, srcWidth, srcHeight, srcStride, dst, dstStride);
    return NIMBRO_RESULT_OK;
}
