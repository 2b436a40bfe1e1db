#include "transforms/fft.h"

#include "lanes/blocks.h"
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
};

template <class N>
void fftRow(const int32_t* src, uint32_t n, int32_t* dst)
{
    if (n < 16)
        return fft32x16(src, n, dst);

    // Lanes hold four neighbouring values. In bit-reversed order their results belong to groups that lie far
    // apart, and each group has its own factors.
    const size_t quarter = n / 2; // in words
    for (size_t i = 0, group = 0; i < n / 4; i += 4, group = nextReversed(group, n / 16)) {
        const size_t groups[] = {group, group + n / 8, group + n / 16, group + n / 8 + n / 16};
        const auto factor = [&](size_t of) {
            return N::factor(fourLanes([&](size_t lane) { return Wtwiddles[3 * groups[lane] + of]; }));
        };
        const int32_t* const from = src + 2 * i;
        const Quarters<N> q(N::load(from), N::load(from + 2 * quarter), N::load(from + quarter),
                            N::load(from + 3 * quarter));
        const auto put = [&](size_t at, ComplexOf<N> values) {
            // Each half of a vector gets both parts of a value.
            const int32x4x2_t pairs = vtrnq_s32(values.re, values.im);
            vst1_s32(dst + 8 * groups[0] + 2 * at, vget_low_s32(pairs.val[0]));
            vst1_s32(dst + 8 * groups[1] + 2 * at, vget_low_s32(pairs.val[1]));
            vst1_s32(dst + 8 * groups[2] + 2 * at, vget_high_s32(pairs.val[0]));
            vst1_s32(dst + 8 * groups[3] + 2 * at, vget_high_s32(pairs.val[1]));
        };
        put(0, q.sum);
        put(1, N::multiply(q.first, factor(1)));
        put(2, N::multiply(q.second, factor(0)));
        put(3, N::multiply(q.third, factor(2)));
    }
    finishFft<N>(dst, n, 2, 4);
}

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
// transform of n / 2 complex values in buffer. k + 3 must be below n / 4.
void splitPairs(int32_t* buffer, uint32_t n, size_t k)
{
    using N = Four<false>;
    int32_t *const upward = buffer + 2 * k, *const downward = buffer + n - 2 * (k + 3);
    const ComplexOf<N> a = N::load(upward), backward = N::load(downward);
    const int32x4_t re = reversed(backward.re), im = vnegq_s32(reversed(backward.im));
    const ComplexOf<N> even = {half(a.re, re, vhaddq_s32(a.re, re)), half(a.im, im, vhaddq_s32(a.im, im))},
                       odd = {half(a.re, re, vhsubq_s32(a.re, re)), half(a.im, im, vhsubq_s32(a.im, im))};
    const uint32_t step = longestFft / n;
    const ComplexOf<N> turned =
        N::multiply(odd, N::factor(fourLanes([&](size_t lane) { return Wtwiddles2[(k + lane) * step]; })));
    N::store(upward, subtract<N>(even, turned));
    const ComplexOf<N> other = add<N>(even, turned);
    N::store(downward, {reversed(other.re), vnegq_s32(reversed(other.im))});
}

// The vector variant for fft.h, for images at least four columns wide. It needn't saturate for pixels, whose
// sums can't overflow. Sums of the numbers in a caller's spectrum can.
template <bool saturating>
struct VectorFft {
    using N = Four<saturating>;

    static void fft(const int32_t* src, uint32_t n, int32_t* dst) { fftRow<N>(src, n, dst); }

    static void split(int32_t* buffer, uint32_t n)
    {
        splitEnds(buffer, n);
        size_t k = 1;
        for (; k + 4 <= n / 4; k += 4)
            splitPairs(buffer, n, k);
        for (; k <= n / 4; ++k)
            splitPair(buffer, n, k);
        const auto mirror = [=](size_t i) {
            const ComplexOf<N> values = N::load(buffer + 2 * i);
            N::store(buffer + 2 * (n - i - 3), {reversed(values.re), vnegq_s32(reversed(values.im))});
        };
        if (!coverBlocks<4>(1, n / 2, mirror))
            for (k = 1; k < n / 2; ++k)
                mirrorValue(buffer, n, k);
    }

    using Columns = N;

    static void toFloats(const int32_t* from, size_t n, int scale, Plane<float> to)
    {
        const int32x4_t right = vdupq_n_s32(-std::max(scale, 0));
        const float factor = scale < 0 ? float(1 << -scale) : 1;
        const auto floats = [=](const int32_t* from) {
            return vmulq_n_f32(vcvtq_f32_s32(vshlq_s32(vld1q_s32(from), right)), factor);
        };
        moveBlocks<1, 2>(
            n,
            [=](size_t y) {
                return float32x4x2_t{floats(from + 8 * y), floats(from + 8 * y + 4)};
            },
            [=](size_t y, const float32x4x2_t& values) {
                vst1q_f32(to.row(y), values.val[0]);
                vst1q_f32(to.row(y) + 4, values.val[1]);
            });
    }

    static void fromFloats(const float* from, size_t n, int scale, int32_t* to)
    {
        const int32x4_t left = vdupq_n_s32(std::max(scale, 0));
        const float factor = scale < 0 ? 1 / float(1 << -scale) : 1;
        const auto fixed = [=](float32x4_t values) {
            return vqshlq_s32(vcvtq_s32_f32(vmulq_n_f32(values, factor)), left);
        };
        moveBlocks<4, 2>(
            n,
            [=](size_t i) {
                const float32x4x2_t values = vld2q_f32(from + 2 * i);
                return ComplexOf<N>{fixed(values.val[1]), fixed(values.val[0])};
            },
            [=](size_t i, ComplexOf<N> values) { N::store(to + 2 * i, values); });
    }

    static void toPixels(const int32_t* from, size_t n, Plane<uint8_t> to)
    {
        moveBlocks<1>(
            n,
            [=](size_t y) {
                const int16x4_t upper = vqshrn_n_s32(vld2q_s32(from + 8 * y).val[1], 16);
                return vreinterpret_u32_u8(vqrshrun_n_s16(vcombine_s16(upper, upper), 7));
            },
            [=](size_t y, uint32x2_t pixels) {
                const uint32_t four = vget_lane_u32(pixels, 0);
                memcpy(to.row(y), &four, 4);
            });
    }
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
