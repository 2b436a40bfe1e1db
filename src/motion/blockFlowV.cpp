/*
 * Computes the brightness sum and the zero-mean difference of 16x16 blocks with Neon, adding up in
 * 16-bit lanes that are totalled at the end.
 */
#include "lanes/lanes.h"
#include "motion/functions.h"

using namespace nmb::motion;

uint32_t calculateBlockSum16x16V(const uint8_t* block, uint32_t stride)
{
    // Each lane takes two pixels from each of 8 rows, at most 4080, so even + odd can't overflow.
    uint16x8_t even = vdupq_n_u16(0), odd = even;
    for (int y = 0; y < 16; y += 2, block += 2 * size_t(stride)) {
        even = vpadalq_u8(even, vld1q_u8(block));
        odd = vpadalq_u8(odd, vld1q_u8(block + stride));
    }
    return total(vaddq_u16(even, odd));
}

// Sums |(a - meanA) - (b - meanB)| as |(a + meanB) - (b + meanA)|, which has no negative numbers.
uint32_t calculateBlockSAD_ZeroMean16x16V(const uint8_t* a, const uint8_t* b, uint32_t stride)
{
    // The shift rounds the means down just as the C variant does, which keeps the results equal.
    const uint16x8_t meanA = vdupq_n_u16(static_cast<uint16_t>(calculateBlockSum16x16V(a, stride) >> 8));
    const uint16x8_t meanB = vdupq_n_u16(static_cast<uint16_t>(calculateBlockSum16x16V(b, stride) >> 8));
    uint16x8_t low = vdupq_n_u16(0), high = low;
    for (int y = 0; y < 16; ++y, a += stride, b += stride) {
        const uint8x16_t rowA = vld1q_u8(a), rowB = vld1q_u8(b);
        // A row adds at most 510 to a lane, so 16 rows give 8160, and low + high still fits in 16
        // bits.
        low = vabaq_u16(low, vaddw_u8(meanB, vget_low_u8(rowA)), vaddw_u8(meanA, vget_low_u8(rowB)));
        high = vabaq_u16(high, vaddw_u8(meanB, vget_high_u8(rowA)), vaddw_u8(meanA, vget_high_u8(rowB)));
    }
    return total(vaddq_u16(low, high));
}
