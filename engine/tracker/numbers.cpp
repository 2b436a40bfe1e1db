#include "engine/tracker/numbers.h"

#include <algorithm>
#include <mutex>
#include <utility>

namespace {

std::mutex generatorMutex; // every object learns on a thread of its own
int32_t generator = 1;

// The minimal standard generator, s * 16807 mod 2^31 - 1.
int32_t advance()
{
    return generator = int32_t(int64_t(generator) * 16807 % 0x7FFFFFFF);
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
    return dot(a, b, count);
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
