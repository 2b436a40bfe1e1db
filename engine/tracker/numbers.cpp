/*
 * Supplies the tracker's random numbers, medians and dot products. The random functions share one
 * generator state behind a mutex, while the medians and dot products work only on their arguments.
 */
#include "engine/tracker/numbers.h"

#include "lanes/lanes.h"

#include <algorithm>
#include <mutex>
#include <utility>

namespace {

std::mutex generatorMutex; // every object learns on a thread of its own
int32_t generator = 1;

// The minimal standard generator, s * 16807 mod 2^31 - 1. As 2^31 leaves the remainder 1, the product's upper
// bits are added to the lower ones, which is many times as fast as a division.
int32_t advance()
{
    // Callers hold `generatorMutex`. From state 16807 the product is 282475249, below 2^31, so it
    // is the next state. The product after that has 2210 in its upper bits, which are added to the
    // lower 1622647863 and give 1622650073.
    constexpr uint32_t modulus = 0x7FFFFFFF;
    const uint64_t product = uint64_t(generator) * 16807;
    const uint32_t sum = uint32_t(product & modulus) + uint32_t(product >> 31);
    return generator = int32_t(sum < modulus ? sum : sum - modulus);
}

template <class T>
T selectMedian(T* values, uint32_t count)
{
    T* const middle = values + (count - 1) / 2;
    std::nth_element(values, middle, values + count);
    return *middle;
}

template <class A>
int32_t dot(const A* a, const int16_t* b, uint32_t count)
{
    // The sum is unsigned because it may overflow, which is defined only for unsigned integers. A
    // single product fits an int: its magnitude is at most 2^30.
    uint32_t sum = 0;
    for (uint32_t i = 0; i < count; ++i)
        sum += uint32_t(a[i] * b[i]);
    return int32_t(sum);
}

} // namespace

int32_t myrRandom(int32_t seed)
{
    std::lock_guard lock(generatorMutex);
    if (seed < 1)
        return advance();
    generator = seed;
    return 0;
}

void myrShuffle(uint32_t* values, uint32_t count)
{
    // Calls `advance` rather than `myrRandom`, which would lock the same mutex again. Holding it
    // throughout keeps other threads from drawing numbers in between.
    std::lock_guard lock(generatorMutex);
    for (uint32_t i = 0; count > 1 && i < count; ++i)
        std::swap(values[i], values[uint32_t(advance()) % count]);
}

float myrSelectMedianFloat(float* values, uint32_t count)
{
    return selectMedian(values, count);
}

uint32_t myrSelectMedianU32(uint32_t* values, uint32_t count)
{
    return selectMedian(values, count);
}

int32_t myrDot8x16(const int8_t* a, const int16_t* b, uint32_t count)
{
    const uint32_t whole = count - count % 8;
    int32x4_t low = vdupq_n_s32(0), high = low;
    for (uint32_t i = 0; i < whole; i += 8) {
        const int16x8_t wide = vmovl_s8(nmb::load<8>(a + i)), factors = vld1q_s16(b + i);
        low = vmlal_s16(low, vget_low_s16(wide), vget_low_s16(factors));
        high = vmlal_s16(high, vget_high_s16(wide), vget_high_s16(factors));
    }
    // The last 0 to 7 elements, which don't fill a vector.
    const uint32_t rest = uint32_t(dot(a + whole, b + whole, count - whole));
    return int32_t(uint32_t(nmb::total(vaddq_s32(low, high))) + rest);
}

int32_t myrDot16x16(const int16_t* a, const int16_t* b, uint32_t count)
{
    return dot(a, b, count);
}

int64_t myrDot16x16To64(const int16_t* a, const int16_t* b, uint32_t count)
{
    int64_t sum = 0;
    for (uint32_t i = 0; i < count; ++i)
        sum += a[i] * b[i];
    return sum;
}
