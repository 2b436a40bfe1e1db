#include "core/rows.h"
#include "lanes/lanes.h"
#include "statistics/functions.h"
#include "statistics/statistics.h"

#include <algorithm>
#include <bit>

using namespace nmb::statistics;

void nmbAverageu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                   float* avgValue)
{
    uint64x2_t sums = vdupq_n_u64(0);
    const auto add = [&](const uint8_t* row, uint32_t n) {
        size_t i = 0;
        while (i + 64 <= n) {
            // A lane of 16 bits holds the sum of 128 pairs of bytes.
            const size_t end = i + std::min<size_t>((n - i) / 64, 128) * 64;
            uint16x8_t a = vdupq_n_u16(0), b = a, c = a, d = a;
            for (; i < end; i += 64) {
                prefetchAhead<64>(row + i);
                a = vpadalq_u8(a, vld1q_u8(row + i));
                b = vpadalq_u8(b, vld1q_u8(row + i + 16));
                c = vpadalq_u8(c, vld1q_u8(row + i + 32));
                d = vpadalq_u8(d, vld1q_u8(row + i + 48));
            }
            const uint32x4_t first = vpadalq_u16(vpaddlq_u16(a), b), second = vpadalq_u16(vpaddlq_u16(c), d);
            sums = vpadalq_u32(sums, vaddq_u32(first, second));
        }
        if (n % 64 == 0)
            return;
        uint16x8_t rest = vpaddlq_u8(loadFew(row + n - n % 16, n % 16));
        for (; i + 16 <= n; i += 16)
            rest = vpadalq_u8(rest, vld1q_u8(row + i));
        sums = vpadalq_u32(sums, vpaddlq_u16(rest));
    };
    eachPixelRow(srcWidth, srcHeight, add, Groups{src, srcStride, 1});
    *avgValue = static_cast<float>(total(sums)) / static_cast<float>(uint64_t(srcWidth) * srcHeight);
}

void nmbAverages32V(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                    float* avgValue)
{
    int64x2_t sums = vdupq_n_s64(0), further[3] = {sums, sums, sums};
    const auto add = [&](const uint8_t* bytes, uint32_t n) {
        const int32_t* row = reinterpret_cast<const int32_t*>(bytes);
        size_t i = 0;
        for (; i + 16 <= n; i += 16) {
            prefetchAhead<64>(row + i);
            sums = vpadalq_s32(sums, vld1q_s32(row + i));
            for (size_t more = 0; more < 3; ++more)
                further[more] = vpadalq_s32(further[more], vld1q_s32(row + i + 4 * more + 4));
        }
        for (; i + 4 <= n; i += 4)
            sums = vpadalq_s32(sums, vld1q_s32(row + i));
        const uint8x16_t rest = loadFew(reinterpret_cast<const uint8_t*>(row + i), 4 * (n - i));
        sums = vpadalq_s32(sums, vreinterpretq_s32_u8(rest));
    };
    eachPixelRow(srcWidth, srcHeight, add,
                 Groups{reinterpret_cast<const uint8_t*>(src), Plane{src, srcStride}.stride, 4});
    for (const int64x2_t more : further)
        sums = vaddq_s64(sums, more);
    // Divides by the width and then by the height, and so rounds twice. The portable variant divides once, by
    // the number of pixels.
    *avgValue =
        static_cast<float>(total(sums)) / static_cast<float>(srcWidth) / static_cast<float>(srcHeight);
}

namespace {

constexpr auto least = [](auto a, auto b) { return a < b ? a : b; };
constexpr auto greatest = [](auto a, auto b) { return a > b ? a : b; };

// Returns the least or the greatest of all lanes: "better" is one of the functions above.
template <class V, class Better>
auto bestLane(V lanes, Better better)
{
    // The first lane takes the better value of both halves, quarters and so on.
    lanes = better(lanes, (V)__builtin_shufflevector((uint64x2_t)lanes, (uint64x2_t)lanes, 1, 0));
    for (size_t bits = 32; bits >= 8 * sizeof(lanes[0]); bits /= 2)
        lanes = better(lanes, (V)((uint64x2_t)lanes >> bits));
    return lanes[0];
}

// The lowest and the highest value that add() has been given in each lane.
template <class T>
struct Range {
    Vector<T, 16 / sizeof(T)> lows, highs;

    explicit Range(decltype(lows) first) : lows(first), highs(first) {}

    void add(decltype(lows) values)
    {
        lows = least(values, lows);
        highs = greatest(values, highs);
    }
    T low() const { return bestLane(lows, least); }
    T high() const { return bestLane(highs, greatest); }
};

// Floats are compared by their bits, which takes fewer cycles, and is exact for subnormal numbers, which NEON
// takes for 0. As signed integers, positive floats have the right order, and negative ones are below them in
// reverse. As unsigned integers, negative floats are above the positive ones, and the lowest float is the
// greatest number.
template <>
struct Range<float> {
    int32x4_t leastSigned, greatestSigned;
    uint32x4_t greatestUnsigned;

    explicit Range(float32x4_t first)
        : leastSigned(vreinterpretq_s32_f32(first)), greatestSigned(leastSigned),
          greatestUnsigned(vreinterpretq_u32_f32(first))
    {
    }

    void add(float32x4_t values)
    {
        leastSigned = least(leastSigned, vreinterpretq_s32_f32(values));
        greatestSigned = greatest(greatestSigned, vreinterpretq_s32_f32(values));
        greatestUnsigned = greatest(greatestUnsigned, vreinterpretq_u32_f32(values));
    }
    // low() or high() returns NaN if any value was NaN.
    float low() const
    {
        const uint32_t lowest = bestLane(greatestUnsigned, greatest);
        return std::bit_cast<float>(lowest >> 31 ? int32_t(lowest) : bestLane(leastSigned, least));
    }
    float high() const
    {
        const int32_t highest = bestLane(greatestSigned, greatest);
        return std::bit_cast<float>(highest >= 0 ? highest : bestLane(leastSigned, least));
    }
};

// Finds the extremes of the first "width" columns, a multiple of a vector's lanes. The vectors only find the
// values: their places are looked up afterwards, in the band of rows where each value first occurred.
template <class T>
Extremes<T> findExtremes(Plane<const T> image, size_t width, uint32_t height)
{
    constexpr size_t lanes = 16 / sizeof(T);
    Extremes<T> found(*image.data);
    const size_t vectors = width / lanes, band = std::clamp<size_t>(240 / vectors, 1, 8);
    const auto first = *image.data - Vector<T, lanes>{};
    bool hasNaN = false;
    for (size_t top = 0; top < height; top += band) {
        // Returns false if there are NaNs, which may hide extremes.
        const auto search = [&](auto read) {
            Range<T> range(first);
            for (size_t y = top; y < std::min<size_t>(top + band, height); ++y) {
                const T* from = image.row(y);
                size_t i = 0;
                for (; i + 4 <= vectors; i += 4, from += 4 * lanes) {
                    prefetchAhead<64>(from);
                    for (size_t part = 0; part < 4; ++part)
                        range.add(read(from + part * lanes));
                }
                for (; i < vectors; ++i, from += lanes)
                    range.add(read(from));
            }
            const T low = range.low(), high = range.high();
            if (low < found.low.value)
                found.low = {low, 0, uint32_t(top)};
            if (high > found.high.value)
                found.high = {high, 0, uint32_t(top)};
            return low == low && high == high;
        };
        hasNaN = hasNaN || !search(load<lanes, T>);
        if (hasNaN)
            search([&](const T* from) {
                const auto values = load<lanes>(from);
                return values == values ? values : first;
            });
    }
    const auto locate = [&](Extreme<T>& extreme) {
        for (uint32_t y = extreme.y; y < height; ++y) {
            const T* const row = image.row(y);
            for (size_t x = 0, next; x < width; x = next) {
                next = std::min(x + 8 * lanes, width);
                decltype(first == first) equal{};
                for (size_t i = x; i < next; i += lanes)
                    equal |= load<lanes>(row + i) == extreme.value;
                // NEON takes subnormal numbers for 0, so these columns may not hold the value although some
                // lanes seem equal.
                for (x = isAny((uint32x4_t)equal) ? x : next; x < next; ++x)
                    if (row[x] == extreme.value) {
                        extreme = {row[x], uint32_t(x), y}; // row[x] can be -0 where the vectors found 0
                        return;
                    }
            }
        }
    };
    if (found.low.value < *image.data)
        locate(found.low);
    if (found.high.value > *image.data)
        locate(found.high);
    return found;
}

} // namespace

#define MIN_MAX_LOC(function, T)                                                                             \
    nmbResult function##V(NMB_MIN_MAX_LOC(T))                                                                \
    {                                                                                                        \
        if (srcWidth < 16 / sizeof(T))                                                                       \
            return function##C(src, srcWidth, srcHeight, srcStride, minVal, maxVal, minLocX, minLocY,        \
                               maxLocX, maxLocY);                                                            \
        /* Of equal values, one in the last columns is only reported when no whole vector has it. */         \
        const Plane image{src, srcStride};                                                                   \
        const uint32_t whole = srcWidth - srcWidth % (16 / sizeof(T));                                       \
        auto found = findExtremes(image, whole, srcHeight);                                                  \
        found.scan(image, whole, srcWidth, srcHeight);                                                       \
        found.store(minVal, maxVal, minLocX, minLocY, maxLocX, maxLocY);                                     \
        return NIMBRO_RESULT_OK;                                                                             \
    }

MIN_MAX_LOC(nmbMinMaxLocu8, uint8_t)
MIN_MAX_LOC(nmbMinMaxLocu16, uint16_t)
MIN_MAX_LOC(nmbMinMaxLocs16, int16_t)
MIN_MAX_LOC(nmbMinMaxLocu32, uint32_t)
MIN_MAX_LOC(nmbMinMaxLocs32, int32_t)
MIN_MAX_LOC(nmbMinMaxLocf32, float)
