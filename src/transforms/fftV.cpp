#include "transforms/fft.h"

#include "lanes/blocks.h"
#include "lanes/lanes.h"
#include "lanes/lookup.h"

#include <array>

using namespace nmb::transforms;

namespace {

// Clears the lower half of each lane, which leaves factor * 2^16. As vqrdmulh divides products by 2^31, it
// then returns a * factor / 2^15.
int32x4_t upperHalves(uint32x4_t factors)
{
    return vreinterpretq_s32_u32(vandq_u32(factors, vdupq_n_u32(0xffff0000)));
}

template <bool saturating>
struct Four {
    using Number = int32x4_t;
    static constexpr size_t lanes = 4;

    static Number add(Number a, Number b) { return saturating ? vqaddq_s32(a, b) : vaddq_s32(a, b); }
    static Number subtract(Number a, Number b) { return saturating ? vqsubq_s32(a, b) : vsubq_s32(a, b); }
    static Number negate(Number a) { return saturating ? vqnegq_s32(a) : vnegq_s32(a); }

    // Desktops have no instructions for saturating sums of 32 bits: each takes many. Most butterflies need no
    // saturation, as their inputs are below 2^28 and their results at most 4 * sqrt(2) times as large.
    using Wrapping = Four<false>;
    template <class... Values>
    static bool needsNoSaturation([[maybe_unused]] Values... values)
    {
#ifndef __ARM_NEON
        if constexpr (saturating) {
            const auto shifted = [](Number a) { return a + (1 << 28); };
            const Number any = (... | (shifted(values.re) | shifted(values.im)));
            return _mm_testz_si128((__m128i)any, _mm_set1_epi32(~0u << 29));
        }
#endif
        return false;
    }

    using Factor = Complex<int32x4_t>;
    static Factor factor(uint32x4_t words)
    {
        return {upperHalves(vshlq_n_u32(words, 16)), upperHalves(words)};
    }
    // A factor that all lanes share: both of its parts fit in one 64-bit register.
    static int32x2_t sameFactor(uint32_t word)
    {
        const int32x2_t left = {16, 0};
        return vreinterpret_s32_u32(vand_u32(vshl_u32(vdup_n_u32(word), left), vdup_n_u32(0xffff0000)));
    }
    static std::array<int32x2_t, 3> factors(const uint32_t* words)
    {
        return {sameFactor(words[0]), sameFactor(words[1]), sameFactor(words[2])};
    }
    static Complex<Number> multiply(Complex<Number> z, int32x2_t by)
    {
#ifdef __ARM_NEON
        // Keeps the compiler from broadcasting both parts into registers of their own before the loop.
        asm("" : "+w"(by));
#endif
        return {add(vqrdmulhq_lane_s32(z.re, by, 0), vqrdmulhq_lane_s32(negate(z.im), by, 1)),
                add(vqrdmulhq_lane_s32(z.im, by, 0), vqrdmulhq_lane_s32(z.re, by, 1))};
    }
    static Complex<Number> multiply(Complex<Number> z, Factor by)
    {
        return {add(vqrdmulhq_s32(z.re, by.re), vqrdmulhq_s32(negate(z.im), by.im)),
                add(vqrdmulhq_s32(z.im, by.re), vqrdmulhq_s32(z.re, by.im))};
    }

    static Number multiply(Number a, int16_t factor)
    {
        return vqrdmulhq_n_s32(a, factor * 65536);
    }

    static Complex<Number> load(const int32_t* from)
    {
        const int32x4x2_t both = vld2q_s32(from);
        return {both.val[0], both.val[1]};
    }
    static void store(int32_t* to, Complex<Number> value)
    {
        const int32x4x2_t both = {value.re, value.im};
        vst2q_s32(to, both);
    }
    // Between passes, four real parts lie before the four imaginary ones.
    static Complex<Number> loadParts(const int32_t* from)
    {
        return {vld1q_s32(from), vld1q_s32(from + 4)};
    }
    static void storeParts(int32_t* to, Complex<Number> value)
    {
        vst1q_s32(to, value.re);
        vst1q_s32(to + 4, value.im);
    }

    static Complex<Number> loadPixels(const uint8_t* from, int scale)
    {
        const uint32x4_t pairs = vreinterpretq_u32_u16(vmovl_u8(nmb::load<8>(from)));
        const auto scaled = [=](uint32x4_t upper) {
            return vreinterpretq_s32_u32(vshlq_u32(upper, vdupq_n_s32(scale - 16)));
        };
        return {scaled(vshlq_n_u32(pairs, 16)), scaled(vandq_u32(pairs, vdupq_n_u32(0xffff0000)))};
    }
    static Complex<Number> loadSpectrum(const float* from, int scale)
    {
        const float32x4x2_t values = vld2q_f32(from);
        const auto fixed = [=](float32x4_t values) {
            return vqshlq_s32(vcvtq_s32_f32(values), vdupq_n_s32(scale));
        };
        return {fixed(values.val[1]), fixed(values.val[0])};
    }
    static void storeSpectrum(float* to, Complex<Number> value, int scale)
    {
        const auto real = [=](Number part) { return vcvtq_f32_s32(vshlq_s32(part, vdupq_n_s32(-scale))); };
        const float32x4x2_t both = {real(value.re), real(value.im)};
        vst2q_f32(to, both);
    }
    static void storePixels(uint8_t* to, Complex<Number> value)
    {
        const int16x4_t upper = vqshrn_n_s32(value.im, 16);
        const uint8x8_t pixels = vqrshrun_n_s16(vcombine_s16(upper, upper), 7);
        const uint32_t four = vget_lane_u32(vreinterpret_u32_u8(pixels), 0);
        memcpy(to, &four, 4);
    }
};

int32x4_t reversed(int32x4_t v)
{
    const int32x4_t pairs = vrev64q_s32(v);
    return vcombine_s32(vget_high_s32(pairs), vget_low_s32(pairs));
}

// Returns (a + b) / 2 or (a - b) / 2 with halves rounded to even. down is the same quotient, rounded down.
int32x4_t half(int32x4_t a, int32x4_t b, int32x4_t down)
{
    return vaddq_s32(down, vandq_s32(vandq_s32(veorq_s32(a, b), down), vdupq_n_s32(1)));
}

// Calculates values k to k + 3 of the transform of n pixels, and values n / 2 - k - 3 to n / 2 - k, from the
// transform of n / 2 complex values in "row". Also stores their conjugates, which are the values from n / 2 +
// k on and those up to n - k.
void splitPairs(int32_t* row, uint32_t n, size_t k)
{
    using N = Four<false>;
    const auto store = [=](size_t at, ComplexOf<N> values) { N::store(row + 2 * at, values); };
    const auto storeConjugates = [=](size_t at, ComplexOf<N> values) {
        N::store(row + 2 * at, {reversed(values.re), vnegq_s32(reversed(values.im))});
    };
    const ComplexOf<N> a = N::load(row + 2 * k), backward = N::load(row + n - 2 * (k + 3));
    const int32x4_t re = reversed(backward.re), im = vnegq_s32(reversed(backward.im));
    const ComplexOf<N> even = {half(a.re, re, vhaddq_s32(a.re, re)), half(a.im, im, vhaddq_s32(a.im, im))},
                       odd = {half(a.re, re, vhsubq_s32(a.re, re)), half(a.im, im, vhsubq_s32(a.im, im))};
    const uint32_t step = longestFft / n;
    const ComplexOf<N> turned =
        N::multiply(odd, N::factor(fourLanes([&](size_t lane) { return Wtwiddles2[(k + lane) * step]; })));
    const ComplexOf<N> lower = subtract<N>(even, turned), upper = add<N>(even, turned);
    store(k, lower);
    storeConjugates(n / 2 - k - 3, upper);
    store(n / 2 + k, upper);
    storeConjugates(n - k - 3, lower);
}

// The vector variant for fft.h, for images at least four columns wide. It needn't saturate for pixels, whose
// sums can't overflow. Sums of the numbers in a caller's spectrum can.
template <bool saturating>
class VectorFft {
public:
    using Columns = Four<saturating>;

    VectorFft(uint32_t n, int32_t* factors) : n_(n), factors_(factors)
    {
        eachQuarter([&](size_t i, size_t group) {
            for (size_t lane = 0; lane < 4; ++lane)
                for (size_t factor = 0; factor < 3; ++factor) {
                    const uint32_t word = Wtwiddles[3 * (group + distance(lane)) + factor];
                    factors[6 * i + 8 * factor + lane] = static_cast<int32_t>(word << 16);
                    factors[6 * i + 8 * factor + 4 + lane] = static_cast<int32_t>(word & 0xffff0000);
                }
        });
    }

    template <class From, class Read>
    void fft(const From* from, Read read, int32_t* buffer, int32_t* to) const
    {
        using N = Columns;
        const Series<const From> blocks = {from, 8 * sizeof(From)};
        if (n_ < 16) // too few for the first pass
            return fftSingle(n_, from, read, buffer, to);
        eachQuarter([&](size_t i, size_t group) {
            const Series<const From> e = blocks.every(n_ / 16, i / 4);
            const ComplexOf<N> e0 = read(N(), e[0]), e1 = read(N(), e[2]), e2 = read(N(), e[1]),
                               e3 = read(N(), e[3]);
            if (N::needsNoSaturation(e0, e1, e2, e3))
                turnBlock<typename N::Wrapping>(e0, e1, e2, e3, i, buffer + 8 * group);
            else
                turnBlock<N>(e0, e1, e2, e3, i, buffer + 8 * group);
        });
        constexpr size_t size = 8 * sizeof(int32_t);
        finishFft<N>({buffer, size}, n_ / 4, 1, Series<int32_t>{to, size}, N::store);
    }

    static void split(int32_t* row, uint32_t n)
    {
        splitEnds(row, n);
        if (n >= 16) {
            for (size_t k = 1; k < n / 4; k += 4)
                splitPairs(row, n, k);
            return;
        }
        for (size_t k = 1; k <= n / 4; ++k)
            splitPair(row, n, k);
        for (size_t k = 1; k < n / 2; ++k)
            mirrorValue(row, n, k);
    }

private:
    // The first pass's butterfly for the values i to i + 3 of each quarter of a row. "to" is where the
    // results of the first lane belong.
    template <class N>
    void turnBlock(ComplexOf<N> e0, ComplexOf<N> e1, ComplexOf<N> e2, ComplexOf<N> e3, size_t i,
                   int32_t* to) const
    {
        const Quarters<N> q(e0, e1, e2, e3);
        // Keeps the compiler from loading factors earlier: registers would run out.
        asm volatile("" : : : "memory");
        const auto turned = [&](ComplexOf<N> values, size_t factor) {
            const int32_t* const from = factors_ + 6 * i + 8 * factor;
            return N::multiply(values, {vld1q_s32(from), vld1q_s32(from + 4)});
        };
        // Writes the results "at" and "at" + 1 of each lane's group.
        const auto store = [&](size_t at, ComplexOf<N> left, ComplexOf<N> right) {
            for (const auto& [pairs, to] : {std::pair(vtrnq_s32(left.re, right.re), to + at),
                                            {vtrnq_s32(left.im, right.im), to + at + 4}}) {
                vst1_s32(to, vget_low_s32(pairs.val[0]));
                vst1_s32(to + 8 * distance(1), vget_low_s32(pairs.val[1]));
                vst1_s32(to + 8 * distance(2), vget_high_s32(pairs.val[0]));
                vst1_s32(to + 8 * distance(3), vget_high_s32(pairs.val[1]));
            }
        };
        store(0, q.sum, turned(q.first, 1));
        const ComplexOf<N> second = turned(q.second, 0);
        store(2, second, turned(q.third, 2));
    }

    // In the first pass, lanes hold four neighbouring values of a row. Their results belong to groups that
    // lie far apart, because groups are in bit-reversed order, and each group has its own factors. Calls
    // work(i, group of the first lane) for every fourth i of the first quarter.
    template <class Work>
    void eachQuarter(Work work) const
    {
        for (size_t i = 0, group = 0; i + 4 <= n_ / 4; i += 4, group = nextReversed(group, n_ / 16))
            work(i, group);
    }
    // The distance of a lane's group from that of the first lane, in groups
    size_t distance(size_t lane) const { return n_ / 16 * (lane % 2 * 2 + lane / 2); }

    const uint32_t n_;
    const int32_t* const factors_;
};

} // namespace

nmbResult nmbFFTu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, float* dst,
                    uint32_t dstStride)
{
    if (srcWidth < 4)
        return nmbFFTu8C(src, srcWidth, srcHeight, srcStride, dst, dstStride);
    return transformPixels<VectorFft<false>>(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

nmbResult nmbIFFTf32V(const float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                      uint8_t* dst, uint32_t dstStride)
{
    if (srcWidth / 2 < 4)
        return nmbIFFTf32C(src, srcWidth, srcHeight, srcStride, dst, dstStride);
    return transformSpectrum<VectorFft<true>>(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}
