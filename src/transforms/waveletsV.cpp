#include "lanes/blocks.h"
#include "lanes/columns.h"
#include "transforms/wavelets.h"

using namespace nmb::transforms;

namespace {

using Pair = std::array<int16x8_t, 2>;

// Haar's low and high frequency, from the sum and the difference of two elements
Pair scaled(int16x8_t sum, int16x8_t difference)
{
    constexpr int16_t halfRoot = 23170; // sqrt(1 / 2) * 2^15
    return {vqrdmulhq_n_s16(sum, halfRoot), vqrdmulhq_n_s16(difference, halfRoot)};
}

Pair pairOf(int16x8_t a, int16x8_t b)
{
    return scaled(vaddq_s16(a, b), vsubq_s16(a, b));
}

// step<inverse>(wavelet, at) turns, in each lane, the neighbouring samples at(0) and at(1) into a low and a
// high frequency or, for the inverse transform, the low frequency at(0) and the high one at(1) into two
// neighbouring samples. LeGall's filters also read the elements around these, from at(-2) to at(3).

template <bool inverse>
Pair step(Haar, auto at)
{
    return pairOf(at(0), at(1));
}

// LeGall's filters: (-1 2 -1) / 2, divided by sqrt(2), and (-1 2 6 2 -1) / 8, multiplied by sqrt(2)
int16x8_t shortFilter(int16x8_t before, int16x8_t middle, int16x8_t after)
{
    const auto half = [](int16x4_t a, int16x4_t b, int16x4_t c) {
        const int32x4_t sum = vmlal_n_s16(vmull_n_s16(b, 23170), a, -11585);
        return vqrshrn_n_s32(vmlal_n_s16(sum, c, -11585), 15);
    };
    return vcombine_s16(half(vget_low_s16(before), vget_low_s16(middle), vget_low_s16(after)),
                        half(vget_high_s16(before), vget_high_s16(middle), vget_high_s16(after)));
}

int16x8_t longFilter(int16x8_t a, int16x8_t b, int16x8_t c, int16x8_t d, int16x8_t e)
{
    const auto half = [](int16x4_t a, int16x4_t b, int16x4_t c, int16x4_t d, int16x4_t e) {
        const int32x4_t inner = vmlal_n_s16(vmlal_n_s16(vmull_n_s16(c, 17378), b, 5793), d, 5793);
        return vqrshrn_n_s32(vmlal_n_s16(vmlal_n_s16(inner, a, -2896), e, -2896), 14);
    };
    return vcombine_s16(
        half(vget_low_s16(a), vget_low_s16(b), vget_low_s16(c), vget_low_s16(d), vget_low_s16(e)),
        half(vget_high_s16(a), vget_high_s16(b), vget_high_s16(c), vget_high_s16(d), vget_high_s16(e)));
}

template <bool inverse>
Pair step(LeGall, auto at)
{
    if constexpr (inverse)
        return {shortFilter(at(-1), at(0), at(1)), longFilter(at(-1), at(0), at(1), at(2), at(3))};
    else
        return {longFilter(at(-2), at(-1), at(0), at(1), at(2)), shortFilter(at(0), at(1), at(2))};
}

void storePairs(int16_t* to, const Pair& pair)
{
    const int16x8x2_t samples = {{pair[0], pair[1]}};
    vst2q_s16(to, samples);
}
void storePairs(uint8_t* to, const Pair& pair)
{
    const uint8x8x2_t samples = {{vqmovun_s16(pair[0]), vqmovun_s16(pair[1])}};
    vst2_u8(to, samples);
}

int16x8_t as(int16_t, int16x8_t values)
{
    return values;
}
uint8x8_t as(uint8_t, int16x8_t values)
{
    return vqmovun_s16(values);
}

// The last step of Haar's transform for eight squares of 2 x 2 elements. Their rows have been transformed
// already: "upper" and "lower" have two results for each square.
struct Squares {
    Pair first, second;

    Squares(Pair upper, Pair lower)
    {
        const Pair left = pairOf(upper[0], lower[0]), right = pairOf(upper[1], lower[1]);
        first = {left[0], right[0]};
        second = {left[1], right[1]};
    }
};

// Haar's transform of eight pairs in a row, from pair k on. In an image, pair k consists of the pixels 2 k
// and 2 k + 1. In a row of frequencies it consists of the low frequency row[k] and the high one row[low + k],
// where "low" is the number of low frequencies.
Pair pairsAt(const uint8_t* row, size_t, size_t k)
{
    const uint8x8x2_t samples = vld2_u8(row + 2 * k);
    return scaled(vreinterpretq_s16_u16(vaddl_u8(samples.val[0], samples.val[1])),
                  vreinterpretq_s16_u16(vsubl_u8(samples.val[0], samples.val[1])));
}
Pair pairsAt(const int16_t* row, size_t low, size_t k)
{
    return pairOf(vld1q_s16(row + k), vld1q_s16(row + low + k));
}

// Prefetches what pairsAt() will soon read. For every second block: a line of the cache has 32 bytes.
void prefetchPairs(const uint8_t* row, size_t, size_t k)
{
    prefetchAhead<32>(row + 2 * k);
}
void prefetchPairs(const int16_t* row, size_t low, size_t k)
{
    // Low frequencies a row ahead, high ones 96 elements ahead: at its end, that is the start of the next
    // row.
    prefetchAhead<32>(row + 2 * low + k);
    prefetchAhead<32>(row + low + k);
}

void storePairsAt(uint8_t* row, size_t, size_t k, uint8x8_t a, uint8x8_t b)
{
    const uint8x8x2_t samples = {{a, b}};
    vst2_u8(row + 2 * k, samples);
}
void storePairsAt(int16_t* row, size_t low, size_t k, int16x8_t a, int16x8_t b)
{
    vst1q_s16(row + k, a);
    vst1q_s16(row + low + k, b);
}

struct VectorWavelets {
    template <bool inverse, class From, class To>
    static void squares(const From* upper, const From* lower, To* first, To* second, size_t n)
    {
        const size_t pairs = n / 2, low = n - pairs;
        const auto block = [=](size_t k) {
            if (k % 16 == 0) {
                prefetchPairs(upper, low, k);
                prefetchPairs(lower, low, k);
            }
            const Squares squares(pairsAt(upper, low, k), pairsAt(lower, low, k));
            decltype(as(To(), {})) rows[] = {as(To(), squares.first[0]), as(To(), squares.first[1]),
                                             as(To(), squares.second[0]), as(To(), squares.second[1])};
            if constexpr (inverse)
                computeFirst(rows);
            storePairsAt(first, low, k, rows[0], rows[1]);
            storePairsAt(second, low, k, rows[2], rows[3]);
        };
        if (!coverBlocks<8>(0, pairs, block) && inverse) {
            // Fewer than 8 pairs are copied into rows that have 8. The portable variant can't take them: its
            // sums don't wrap.
            From above[16] = {}, below[16] = {};
            for (const auto& [from, to] : {std::pair(upper, above), {lower, below}}) {
                std::copy_n(from, pairs, to);
                std::copy_n(from + low, pairs, to + 8);
            }
            To rows[2][16];
            squares<inverse>(above, below, rows[0], rows[1], 16);
            std::copy_n(rows[0], 2 * pairs, first);
            std::copy_n(rows[1], 2 * pairs, second);
        }
        if (n % 2) {
            const auto alone = [=](const From* row) {
                const int16x8_t value = vdupq_n_s16(row[inverse ? low - 1 : n - 1]);
                return pairOf(value, inverse ? vdupq_n_s16(0) : value);
            };
            const Squares squares(alone(upper), alone(lower));
            const size_t last = inverse ? n - 1 : low - 1;
            first[last] = as(To(), squares.first[0])[0];
            second[last] = as(To(), squares.second[0])[0];
        }
    }

    // Fewer than 8 pairs are transformed as a whole block, whose stores write past the ends of both bands. As
    // the high band may directly follow the low one, it is stored last.
    static void along(const int16_t* line, int16_t* low, int16_t* high, size_t pairs)
    {
        const auto transformed = [=](size_t k) {
            const int16_t* const from = line + 2 * k;
            prefetchAhead<32>(from);
            const int16x8x2_t around[] = {vld2q_s16(from - 2), vld2q_s16(from), vld2q_s16(from + 2)};
            return step<false>(LeGall(), [&](int i) { return around[(i + 2) / 2].val[i & 1]; });
        };
        const auto block = [=](size_t k) {
            const Pair pair = transformed(k);
            vst1q_s16(high + k, pair[1]);
            vst1q_s16(low + k, pair[0]);
        };
        if (!coverBlocks<8>(0, pairs, block)) {
            const Pair pair = transformed(0);
            vst1q_s16(low, pair[0]);
            vst1q_s16(high, pair[1]);
        }
    }

    template <class Wavelet, class To>
    static void back(const int16_t* low, const int16_t* high, To* out, size_t n)
    {
        const auto block = [=](size_t k) {
            prefetchAhead<16>(high + (high - low) + k); // as in prefetchPairs()
            prefetchAhead<16>(high + k);
            storePairs(out + 2 * k, step<true>(Wavelet(), [=](int i) {
                           return vld1q_s16((i & 1 ? high : low) + k + (i >> 1));
                       }));
        };
        if (!coverBlocks<8>(0, n - n / 2, block))
            block(0);
    }

    template <bool inverse>
    static void across(const int16_t* const* rows, int16_t* first, int16_t* second, size_t width)
    {
        inColumns<8>(width, [=](auto columns) {
            const Pair pair = step<inverse>(LeGall(), [=](int i) { return columns.load(rows[i]); });
            // The result of the shorter filter is ready first, so it is stored first.
            constexpr bool early = !inverse;
            columns.store(early ? second : first, pair[early]);
            columns.store(early ? first : second, pair[!early]);
        });
    }

    static constexpr auto transposeBytes = nmbTransposeu8V;
    static constexpr auto transposeWords = nmbTransposeu16V;
};

} // namespace

void interleaves16V(const int16_t* a, const int16_t* b, uint32_t count, int16_t* out)
{
    interleaves16C(a, b, count, out);
}

#define TRANSFORM(transform, Wavelet, turned)                                                                \
    transform<VectorWavelets, Wavelet>(src, srcWidth, srcHeight, srcStride, dst, dstStride, turned)

void nmbDWTHaaru8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                   int16_t* dst, uint32_t dstStride)
{
    if (srcWidth < 16)
        return nmbDWTHaaru8C(src, srcWidth, srcHeight, srcStride, dst, dstStride);
    TRANSFORM(transformByWavelet, Haar, false);
}

void nmbDWTHaarTransposeu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            int16_t* dst, uint32_t dstStride)
{
    if (srcWidth < 16)
        return nmbDWTHaarTransposeu8C(src, srcWidth, srcHeight, srcStride, dst, dstStride);
    TRANSFORM(transformByWavelet, Haar, true);
}

void nmbDWT53Tabs16V(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                     int16_t* dst, uint32_t dstStride)
{
    TRANSFORM(transformByWavelet, LeGall, false);
}

void nmbDWT53TabTransposes16V(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              int16_t* dst, uint32_t dstStride)
{
    TRANSFORM(transformByWavelet, LeGall, true);
}

void nmbIDWTHaars16V(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                     uint8_t* dst, uint32_t dstStride)
{
    TRANSFORM(rebuildFromWavelet, Haar, false);
}

void nmbIDWTHaarTransposes16V(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              uint8_t* dst, uint32_t dstStride)
{
    TRANSFORM(rebuildFromWavelet, Haar, true);
}

void nmbIDWT53Tabs16V(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                      int16_t* dst, uint32_t dstStride)
{
    TRANSFORM(rebuildFromWavelet, LeGall, false);
}

void nmbIDWT53TabTransposes16V(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               int16_t* dst, uint32_t dstStride)
{
    TRANSFORM(rebuildFromWavelet, LeGall, true);
}
