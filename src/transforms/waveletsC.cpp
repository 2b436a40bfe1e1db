#include "transforms/wavelets.h"

#include "core/assertion.h"

#include <algorithm>

using namespace nmb::transforms;

namespace {

template <int shift>
int32_t rounded(int32_t value)
{
    return (value + (1 << (shift - 1))) >> shift;
}

using Pair = std::array<int32_t, 2>;

// step<inverse>(wavelet, at) turns the neighbouring samples at(0) and at(1) into a low and a high frequency
// or, for the inverse transform, the low frequency at(0) and the high one at(1) into two neighbouring
// samples. LeGall's filters also read the elements around these, from at(-2) to at(3).

template <bool inverse>
Pair step(Haar, auto at)
{
    constexpr int32_t halfRoot = 23170; // sqrt(1 / 2) * 2^15
    return {rounded<15>((at(0) + at(1)) * halfRoot), rounded<15>((at(0) - at(1)) * halfRoot)};
}

// LeGall's filters: (-1 2 -1) / 2, divided by sqrt(2), and (-1 2 6 2 -1) / 8, multiplied by sqrt(2)
int32_t shortFilter(auto at, int middle)
{
    return rounded<15>(23170 * at(middle) - 11585 * (at(middle - 1) + at(middle + 1)));
}

int32_t longFilter(auto at, int middle)
{
    return rounded<14>(17378 * at(middle) + 5793 * (at(middle - 1) + at(middle + 1)) -
                       2896 * (at(middle - 2) + at(middle + 2)));
}

template <bool inverse>
Pair step(LeGall, auto at)
{
    if constexpr (inverse)
        return {shortFilter(at, 0), longFilter(at, 1)};
    else
        return {longFilter(at, 0), shortFilter(at, 1)};
}

// Results of 16 bits wrap, those of 8 bits saturate.
void set(int16_t& to, int32_t value)
{
    to = static_cast<int16_t>(value);
}
void set(uint8_t& to, int32_t value)
{
    to = static_cast<uint8_t>(std::clamp(value, 0, 255));
}

Pair pairOf(int32_t a, int32_t b)
{
    const Pair pair = step<false>(Haar(), [=](int i) { return i ? b : a; });
    return {static_cast<int16_t>(pair[0]), static_cast<int16_t>(pair[1])};
}

struct PortableWavelets {
    template <bool inverse, class From, class To>
    static void squares(const From* upper, const From* lower, To* __restrict first, To* __restrict second,
                        size_t n)
    {
        const size_t pairs = n / 2, low = n - pairs;
        const auto down = [=](size_t to, int32_t a, int32_t b) {
            const Pair pair = step<inverse>(Haar(), [=](int i) { return i ? b : a; });
            set(first[to], pair[0]);
            set(second[to], pair[1]);
        };
        for (size_t k = 0; k < pairs; ++k) {
            const size_t a = inverse ? k : 2 * k, b = inverse ? low + k : 2 * k + 1;
            const Pair above = pairOf(upper[a], upper[b]), below = pairOf(lower[a], lower[b]);
            down(inverse ? 2 * k : k, above[0], below[0]);
            down(inverse ? 2 * k + 1 : low + k, above[1], below[1]);
        }
        if (n % 2) {
            const size_t last = inverse ? low - 1 : n - 1;
            const auto alone = [=](int32_t value) { return pairOf(value, inverse ? 0 : value)[0]; };
            down(inverse ? n - 1 : low - 1, alone(upper[last]), alone(lower[last]));
        }
    }

    static void along(const int16_t* line, int16_t* low, int16_t* high, size_t pairs)
    {
        for (size_t k = 0; k < pairs; ++k) {
            const Pair pair =
                step<false>(LeGall(), [=](ptrdiff_t i) { return int32_t(line[ptrdiff_t(2 * k) + i]); });
            set(low[k], pair[0]);
            // In a row of odd length, the last k writes one element past the row, where there is room.
            set(high[k], pair[1]);
        }
    }

    template <class Wavelet, class To>
    static void back(const int16_t* low, const int16_t* high, To* out, size_t n)
    {
        for (size_t k = 0; k < n - n / 2; ++k) {
            const Pair pair = step<true>(
                Wavelet(), [=](int i) { return int32_t((i & 1 ? high : low)[ptrdiff_t(k) + (i >> 1)]); });
            set(out[2 * k], pair[0]);
            set(out[2 * k + 1], pair[1]);
        }
    }

    template <bool inverse>
    static void across(const int16_t* const* rows, int16_t* first, int16_t* second, size_t width)
    {
        for (size_t x = 0; x < width; ++x) {
            const Pair pair = step<inverse>(LeGall(), [=](int i) { return int32_t(rows[i][x]); });
            set(first[x], pair[0]);
            set(second[x], pair[1]);
        }
    }

    static constexpr auto transposeBytes = nmbTransposeu8C;
    static constexpr auto transposeWords = nmbTransposeu16C;
};

} // namespace

void interleaves16C(const int16_t* a, const int16_t* b, uint32_t count, int16_t* out)
{
    for (size_t i = 0; i < count; ++i) {
        out[2 * i] = a[i];
        out[2 * i + 1] = b[i];
    }
}

// Logs missing memory with a fixed line and name, which stay the same when this file changes.
#define TRANSFORM(transform, Wavelet, turned, line, buffer)                                                  \
    if (!transform<PortableWavelets, Wavelet>(src, srcWidth, srcHeight, srcStride, dst, dstStride, turned))  \
    logAssertion("src/cpu/nimbroIppTransformC", line, buffer)

void nmbDWTHaaru8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                   int16_t* dst, uint32_t dstStride)
{
    TRANSFORM(transformByWavelet, Haar, false, 2591, "pIntermediateBuf");
}

void nmbDWTHaarTransposeu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            int16_t* dst, uint32_t dstStride)
{
    TRANSFORM(transformByWavelet, Haar, true, 2105, "pLineBuf");
}

void nmbDWT53Tabs16C(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                     int16_t* dst, uint32_t dstStride)
{
    TRANSFORM(transformByWavelet, LeGall, false, 2728, "pLineBuf");
}

void nmbDWT53TabTransposes16C(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              int16_t* dst, uint32_t dstStride)
{
    TRANSFORM(transformByWavelet, LeGall, true, 2215, "pLineBuf");
}

void nmbIDWTHaars16C(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                     uint8_t* dst, uint32_t dstStride)
{
    TRANSFORM(rebuildFromWavelet, Haar, false, 3041, "pLineBuf");
}

void nmbIDWTHaarTransposes16C(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              uint8_t* dst, uint32_t dstStride)
{
    TRANSFORM(rebuildFromWavelet, Haar, true, 2449, "pLineBuf");
}

void nmbIDWT53Tabs16C(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                      int16_t* dst, uint32_t dstStride)
{
    TRANSFORM(rebuildFromWavelet, LeGall, false, 2880, "pLineBuf");
}

void nmbIDWT53TabTransposes16C(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               int16_t* dst, uint32_t dstStride)
{
    TRANSFORM(rebuildFromWavelet, LeGall, true, 2327, "pLineBuf");
}
