#include "colour/chroma.h"
#include "colour/functions.h"
#include "lanes/blocks.h"
#include "lanes/neon.h"

using namespace nmb;

// ---- rows

void inmb_yuv_deinterleave_cbcrV(const uint8_t* src, uint32_t n, uint8_t* dst0, uint8_t* dst1)
{
    eachBlock<16>(
        n,
        [=](size_t i) {
            const uint8x16x2_t planes = vld2q_u8(src + 2 * i);
            vst1q_u8(dst0 + i, planes.val[0]);
            vst1q_u8(dst1 + i, planes.val[1]);
        },
        [=](size_t i) {
            dst0[i] = src[2 * i];
            dst1[i] = src[2 * i + 1];
        });
}

void inmb_yuv_interleave_chromaV(uint8_t* dst, uint32_t n, const uint8_t* src0, const uint8_t* src1)
{
    eachBlock<16>(
        n,
        [=](size_t i) {
            const uint8x16x2_t pairs = {{vld1q_u8(src0 + i), vld1q_u8(src1 + i)}};
            vst2q_u8(dst + 2 * i, pairs);
        },
        [=](size_t i) {
            dst[2 * i] = src0[i];
            dst[2 * i + 1] = src1[i];
        });
}

// Keeps every second of n. A block reads those between too, and behind the last of an odd n there is none.
template <size_t Size, class Block, class Single>
static void eachSecond(uint32_t n, Block&& block, Single&& single)
{
    eachBlock<Size>(n / 2, block, single);
    if (n % 2)
        single(n / 2);
}

void downsample_horizontalV(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    eachSecond<8>(
        n, [=](size_t i) { vst1_u8(dst + i, vmovn_u16(vreinterpretq_u16_u8(vld1q_u8(src + 2 * i)))); },
        [=](size_t i) { dst[i] = src[2 * i]; });
}

void downsample_horizontal_iV(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    const auto evenPairs = [](const uint8_t* from) {
        return vreinterpret_u8_u16(vmovn_u32(vreinterpretq_u32_u8(vld1q_u8(from))));
    };
    eachSecond<8>(
        n,
        [=](size_t i) {
            vst1q_u8(dst + 2 * i, vcombine_u8(evenPairs(src + 4 * i), evenPairs(src + 4 * i + 16)));
        },
        [=](size_t i) {
            dst[2 * i] = src[4 * i];
            dst[2 * i + 1] = src[4 * i + 1];
        });
}

void downsample_and_interleave_horizontalV(const uint8_t* srcCb, const uint8_t* srcCr, uint8_t* dst,
                                           uint32_t n)
{
    eachSecond<8>(
        n,
        [=](size_t i) {
            const uint16x8_t cb = vreinterpretq_u16_u8(vld1q_u8(srcCb + 2 * i));
            const uint16x8_t cr = vreinterpretq_u16_u8(vld1q_u8(srcCr + 2 * i));
            vst1q_u8(dst + 2 * i, vreinterpretq_u8_u16(vsliq_n_u16(cb, cr, 8)));
        },
        [=](size_t i) {
            dst[2 * i] = srcCb[2 * i];
            dst[2 * i + 1] = srcCr[2 * i];
        });
}

void upsample_and_interleave_horizontalV(const uint8_t* srcCb, const uint8_t* srcCr, uint8_t* dst, uint32_t n)
{
    eachBlock<16>(
        n,
        [=](size_t i) {
            const uint8x16x2_t pairs = vzipq_u8(vld1q_u8(srcCb + i), vld1q_u8(srcCr + i));
            for (int half = 0; half < 2; ++half) {
                const uint16x8_t once = vreinterpretq_u16_u8(pairs.val[half]);
                const uint16x8x2_t twice = vzipq_u16(once, once);
                vst1q_u8(dst + 4 * i + 32 * half, vreinterpretq_u8_u16(twice.val[0]));
                vst1q_u8(dst + 4 * i + 32 * half + 16, vreinterpretq_u8_u16(twice.val[1]));
            }
        },
        [=](size_t i) {
            dst[4 * i] = dst[4 * i + 2] = srcCb[i];
            dst[4 * i + 1] = dst[4 * i + 3] = srcCr[i];
        });
}

void downsample_and_deinterleave_horizontalV(const uint8_t* src, uint8_t* dstCb, uint8_t* dstCr, uint32_t n)
{
    eachSecond<16>(
        n,
        [=](size_t i) {
            const uint8x16x4_t pairs = vld4q_u8(src + 4 * i);
            vst1q_u8(dstCb + i, pairs.val[0]);
            vst1q_u8(dstCr + i, pairs.val[1]);
        },
        [=](size_t i) {
            dstCb[i] = src[4 * i];
            dstCr[i] = src[4 * i + 1];
        });
}

void upsample_and_deinterleave_horizontalV(const uint8_t* src, uint8_t* dstCb, uint8_t* dstCr, uint32_t n)
{
    eachBlock<16>(
        n,
        [=](size_t i) {
            // Stores to neighbouring places follow each other.
            const uint8x16_t low = vld1q_u8(src + 2 * i), high = vld1q_u8(src + 2 * i + 16);
            const uint8x16x2_t first = vtrnq_u8(low, low), second = vtrnq_u8(high, high);
            vst1q_u8(dstCb + 2 * i, first.val[0]);
            vst1q_u8(dstCb + 2 * i + 16, second.val[0]);
            vst1q_u8(dstCr + 2 * i, first.val[1]);
            vst1q_u8(dstCr + 2 * i + 16, second.val[1]);
        },
        [=](size_t i) {
            dstCb[2 * i] = dstCb[2 * i + 1] = src[2 * i];
            dstCr[2 * i] = dstCr[2 * i + 1] = src[2 * i + 1];
        });
}

// (3 near + far + 2) >> 2 without leaving 8 bits: both halvings lose nothing that the sum would have kept.
static uint8x16_t blend(uint8x16_t near, uint8x16_t far)
{
    return vrhaddq_u8(near, vhaddq_u8(near, far));
}

// The two samples between each of 16 neighbours `next` apart.
static uint8x16x2_t between(OneRow from, size_t at, size_t next)
{
    const uint8x16_t left = vld1q_u8(from.row + at), right = vld1q_u8(from.row + at + next);
    return {{blend(left, right), blend(right, left)}};
}

static uint8x16x2_t between(TwoRows from, size_t at, size_t next)
{
    struct Sums {
        uint16x8_t low, high;
    };
    const auto sums = [=](size_t i) -> Sums {
        const uint8x16_t near = vld1q_u8(from.near + i), far = vld1q_u8(from.far + i);
        const uint8x8_t three = vdup_n_u8(3);
        return {vmlal_u8(vmovl_u8(vget_low_u8(far)), vget_low_u8(near), three),
                vmlal_u8(vmovl_u8(vget_high_u8(far)), vget_high_u8(near), three)};
    };
    const Sums left = sums(at), right = sums(at + next);
    // (3 x + y + 8) >> 4 as (x + (x + y) / 2 + 4) >> 3.
    const uint16x8_t low = vaddq_u16(left.low, right.low), high = vaddq_u16(left.high, right.high);
    const auto weighed = [=](Sums x) {
        return vcombine_u8(vrshrn_n_u16(vsraq_n_u16(x.low, low, 1), 3),
                           vrshrn_n_u16(vsraq_n_u16(x.high, high, 1), 3));
    };
    return {{weighed(left), weighed(right)}};
}

template <size_t Components, class Samples>
static void upsampleBlocks(Samples from, uint8_t* dst, size_t count)
{
    constexpr size_t perBlock = 16 / Components;
    size_t i = 0;
    for (const size_t inner = count ? (count - 1) / 2 : 0; i + perBlock <= inner; i += perBlock) {
        const uint8x16x2_t samples = between(from, i * Components, Components);
        uint8_t* const to = dst + (2 * i + 1) * Components;
        if constexpr (Components == 1) {
            vst2q_u8(to, samples);
        } else {
            const uint16x8x2_t pairs =
                vzipq_u16(vreinterpretq_u16_u8(samples.val[0]), vreinterpretq_u16_u8(samples.val[1]));
            vst1q_u8(to, vreinterpretq_u8_u16(pairs.val[0]));
            vst1q_u8(to + 16, vreinterpretq_u8_u16(pairs.val[1]));
        }
    }
    upsampleRow<Components>(from, dst, count, i);
}

void chroma_up_hori_planarV(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    upsampleBlocks<1>(OneRow{src}, dst, 2 * size_t(n));
}

void chroma_up_2d_planarV(const uint8_t* near, const uint8_t* far, uint8_t* dst, uint32_t n)
{
    upsampleBlocks<1>(TwoRows{near, far}, dst, 2 * size_t(n));
}

void chroma_up_vertV(const uint8_t* near, const uint8_t* far, uint8_t* dst, uint32_t n)
{
    eachBlock<16>(
        2 * size_t(n), [=](size_t i) { vst1q_u8(dst + i, blend(vld1q_u8(near + i), vld1q_u8(far + i))); },
        [=](size_t i) { dst[i] = nmb::blend(near[i], far[i]); });
}

void chroma_up_horiV(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    upsampleBlocks<2>(OneRow{src}, dst, n);
}

void chroma_up_2dV(const uint8_t* near, const uint8_t* far, uint8_t* dst, uint32_t n)
{
    upsampleBlocks<2>(TwoRows{near, far}, dst, n);
}

// ---- planes

void nmbColorCbCrSwapu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                         uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, 2 * srcWidth);
    defaultStride(dstStride, 2 * srcWidth);
    for (size_t y = 0; y < srcHeight; ++y, src += srcStride, dst += dstStride)
        eachBlock<8>(
            srcWidth, [=](size_t i) { vst1q_u8(dst + 2 * i, vrev16q_u8(vld1q_u8(src + 2 * i))); },
            [=](size_t i) {
                const uint8_t cb = src[2 * i];
                dst[2 * i] = src[2 * i + 1];
                dst[2 * i + 1] = cb;
            });
}
