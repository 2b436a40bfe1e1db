#include "lanes/blocks.h"
#include "lanes/columns.h"
#include "lanes/transpose.h"
#include "transforms/wavelets.h"

using namespace nmb::transforms;

namespace {

using Pair = std::array<int16x8_t, 2>;

// Two results from the neighbours at -2 to 3, in each lane

template <bool inverse>
Pair step(Haar, auto at)
{
    constexpr int16_t halfRoot = 23170; // of 2^15
    const int16x8_t a = at(0), b = at(1);
    return {vqrdmulhq_n_s16(vaddq_s16(a, b), halfRoot), vqrdmulhq_n_s16(vsubq_s16(a, b), halfRoot)};
}

// The filters' gains of a root of 2 and of a half are part of the weights.
int16x8_t shortFilter(int16x8_t before, int16x8_t middle, int16x8_t behind)
{
    const auto half = [](int16x4_t a, int16x4_t b, int16x4_t c) {
        const int32x4_t sum = vmlsl_n_s16(vmull_n_s16(b, 23170), a, 11585);
        return vqrshrn_n_s32(vmlsl_n_s16(sum, c, 11585), 15);
    };
    return vcombine_s16(half(vget_low_s16(before), vget_low_s16(middle), vget_low_s16(behind)),
                        half(vget_high_s16(before), vget_high_s16(middle), vget_high_s16(behind)));
}

int16x8_t longFilter(int16x8_t a, int16x8_t b, int16x8_t c, int16x8_t d, int16x8_t e)
{
    const auto half = [](int16x4_t a, int16x4_t b, int16x4_t c, int16x4_t d, int16x4_t e) {
        const int32x4_t inner = vmlal_n_s16(vmlal_n_s16(vmull_n_s16(c, 17378), b, 5793), d, 5793);
        return vqrshrn_n_s32(vmlsl_n_s16(vmlsl_n_s16(inner, a, 2896), e, 2896), 14);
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

int16x8_t loadEight(const int16_t* from)
{
    return vld1q_s16(from);
}
uint8x8_t loadEight(const uint8_t* from)
{
    return vld1_u8(from);
}

struct Vectors {
    // Lines of few samples are one step, whose surplus lies behind them.
    template <class Wavelet, bool inverse, class To>
    static void along(const int16_t* line, To* out, size_t n)
    {
        const size_t low = n - n / 2;
        const auto block = [=](size_t k) {
            const int16_t* const from = line + 2 * k;
            const int16x8x2_t around[] = {vld2q_s16(from - 2), vld2q_s16(from), vld2q_s16(from + 2)};
            const Pair pair = step<inverse>(Wavelet(), [&](int i) { return around[(i + 2) / 2].val[i & 1]; });
            if constexpr (inverse) {
                storePairs(out + 2 * k, pair);
            } else {
                vst1q_s16(out + k, pair[0]);
                vst1q_s16(out + low + k, pair[1]);
            }
        };
        if (!coverBlocks<8>(0, low, block))
            block(0);
    }

    template <class Wavelet>
    static void across(const int16_t* const* rows, int16_t* low, int16_t* high, size_t width)
    {
        inColumns<8>(width, [=](auto columns) {
            const Pair pair = step<false>(Wavelet(), [=](int i) { return columns.load(rows[i]); });
            columns.store(low, pair[0]);
            columns.store(high, pair[1]);
        });
    }

    // The rows go on behind the image up to a whole block.
    template <class To>
    static void turn(const To* rows, size_t pitch, size_t width, Plane<To> dst, size_t column, size_t count)
    {
        for (size_t x = 0; x < width; x += 8, rows += 8) {
            decltype(loadEight(rows)) block[8];
            const To* from = rows;
#pragma clang loop unroll(full)
            for (size_t i = 0; i < 8; ++i, from += pitch) {
                asm("" : "+r"(from)); // else there are eight pointers, more than the registers hold
                block[i] = loadEight(from);
            }
            transpose(block);
            To* to = dst.row(x) + column;
            if (count == 8 && x + 8 <= width) {
#pragma clang loop unroll(full)
                for (size_t i = 0; i < 8; ++i, to = dst.below(to))
                    store<8>(to, block[i]);
                continue;
            }
            To few[8][8]; // not the block itself, which then stays in registers
#pragma clang loop unroll(full)
            for (size_t i = 0; i < 8; ++i)
                store<8>(few[i], block[i]);
            for (size_t i = 0; i < std::min(width - x, size_t(8)); ++i, to = dst.below(to))
                copyFew(reinterpret_cast<uint8_t*>(to), reinterpret_cast<const uint8_t*>(few[i]),
                        count * sizeof(To));
        }
    }
};

} // namespace

void interleaves16V(const int16_t* a, const int16_t* b, uint32_t count, int16_t* out)
{
    const bool whole = moveBlocks<8, 2>(
        count,
        [=](size_t i) {
            return int16x8x2_t{vld1q_s16(a + i), vld1q_s16(b + i)};
        },
        [=](size_t i, const int16x8x2_t& both) { vst2q_s16(out + 2 * i, both); });
    if (!whole)
        interleaves16C(a, b, count, out);
}

#define TRANSFORM(transform, Wavelet, turned)                                                                \
    transform<Vectors, Wavelet>(src, srcWidth, srcHeight, srcStride, dst, dstStride, turned)

void nmbDWTHaaru8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                   int16_t* dst, uint32_t dstStride)
{
    TRANSFORM(transformByWavelet, Haar, false);
}

void nmbDWTHaarTransposeu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            int16_t* dst, uint32_t dstStride)
{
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
