// Approximations that portable and vector code share, so that both give the same values. Another order of the
// operations would round differently.
#include "nimbro/core.h"
#include "nimbro/unprefixed.h"

#include <atomic>
#include <bit>

namespace {

constexpr uint32_t signBit = 0x80000000;
// For x >= 0, atan(x) is about (x^2 + a) / (x^2 + 2 a + 1) quarter turns, with a = arcFactor * x.
constexpr float arcFactor = std::bit_cast<float>(0x3F18A255); // 0.596227

uint32_t signOf(float x)
{
    return std::bit_cast<uint32_t>(x) & signBit;
}

float withSign(float x, uint32_t sign)
{
    return std::bit_cast<float>(std::bit_cast<uint32_t>(x) | sign);
}

} // namespace

float nmbIsqrt(float x)
{
    const float half = x * 0.5f;
    float y = std::bit_cast<float>(0x5F3759DF - uint32_t(std::bit_cast<int32_t>(x) >> 1));
    y = y * (1.5f - y * (half * y));
    return y * (1.5f - y * (half * y));
}

float nmbAtan(float x)
{
    const float a = x > 0 ? arcFactor * x : -(arcFactor * x);
    const float n = x * x + a;
    return withSign(n / ((1 + a) + n), signOf(x));
}

float nmbAtan2(float y, float x)
{
    if (x == 0 && y == 0)
        return 0;
    const uint32_t signX = signOf(x), signY = signOf(y);
    const float quadrant = signX ? 2.0f : signY ? 4.0f : 0.0f;
    const float product = (x * arcFactor) * y;
    const float a = y * x > 0 ? product : -product;
    const float n = y * y + a;
    return quadrant + withSign(n / ((x * x + a) + n), signX ^ signY);
}

// The generator minstd_rand0 of <random>, with one state for all threads.
int randValue(int n)
{
    static std::atomic<int> seed;
    if (n > 0) {
        seed.store(n, std::memory_order_relaxed);
        return 0;
    }
    const int last = seed.load(std::memory_order_relaxed);
    const int high = last / 127773, low = last % 127773;
    const int next = 16807 * low - 2836 * high;
    const int value = next > 0 ? next : next + 2147483647;
    seed.store(value, std::memory_order_relaxed);
    return value;
}
