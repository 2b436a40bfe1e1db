#include "arithmetic/functions.h"
#include "arithmetic/statistics.h"
#include "lanes/blocks.h"
#include "lanes/lanes.h"

#include <algorithm>

using namespace nmb;

void nmbAverageu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                   float* avgValue)
{
    uint64x2_t sums = vdupq_n_u64(0);
    uint64_t rest = 0;
    const auto add = [&](const uint8_t* row, uint32_t n) {
        eachBlock<64>(
            n,
            [&](size_t i) {
                uint16x8_t sum = vpaddlq_u8(vld1q_u8(row + i));
                for (size_t more = 16; more < 64; more += 16)
                    sum = vpadalq_u8(sum, vld1q_u8(row + i + more));
                sums = vpadalq_u32(sums, vpaddlq_u16(sum));
            },
            [&](size_t i) { rest += row[i]; });
    };
    eachRow(srcWidth, srcHeight, add, Plane{src, srcStride});
    rest += total(sums);
    *avgValue = static_cast<float>(rest) / static_cast<float>(uint64_t(srcWidth) * srcHeight);
}

void nmbAverages32V(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                    float* avgValue)
{
    int64x2_t sums = vdupq_n_s64(0);
    int64_t rest = 0;
    const auto add = [&](const int32_t* row, uint32_t n) {
        eachBlock<4>(
            n,
            [&](size_t i) {
                const int32x4_t elements = vld1q_s32(row + i);
                sums = vaddw_s32(vaddw_s32(sums, vget_low_s32(elements)), vget_high_s32(elements));
            },
            [&](size_t i) { rest += row[i]; });
    };
    eachRow(srcWidth, srcHeight, add, Plane{src, srcStride});
    rest += total(sums);
    // Rounded after each division, unlike the portable form.
    *avgValue = static_cast<float>(rest) / static_cast<float>(srcWidth) / static_cast<float>(srcHeight);
}

namespace {

// Searches columns that are whole vectors. The vectors hold values only; the place is looked up afterwards in
// the band of rows where the value came first.
template <class T>
void findExtremes(Plane<const T> image, uint32_t width, uint32_t height, Extremes<T>& found)
{
    constexpr size_t lanes = 16 / sizeof(T);
    Vector<T, lanes> low, high;
    for (size_t i = 0; i < lanes; ++i)
        low[i] = high[i] = image.data[0];
    const size_t band = std::max<size_t>(1, 512 * lanes / width);
    for (size_t top = 0; top < height; top += band) {
        for (size_t y = top; y < std::min<size_t>(top + band, height); ++y) {
            const T* row = image.row(y);
#pragma clang loop unroll_count(4)
            for (size_t x = 0; x < width; x += lanes) {
                const auto elements = load<lanes>(row + x);
                low = elements < low ? elements : low;
                high = elements > high ? elements : high;
            }
        }
        for (size_t i = 0; i < lanes; ++i) {
            if (low[i] < found.low.value)
                found.low = {low[i], 0, uint32_t(top)};
            if (high[i] > found.high.value)
                found.high = {high[i], 0, uint32_t(top)};
        }
    }
    const auto locate = [&](Extreme<T>& extreme) {
        for (uint32_t y = extreme.y; y < height; ++y)
            for (uint32_t x = 0; x < width; ++x)
                if (image.row(y)[x] == extreme.value) {
                    extreme = {image.row(y)[x], x, y}; // zeros may differ in sign
                    return;
                }
    };
    if (found.low.value < image.data[0])
        locate(found.low);
    if (found.high.value > image.data[0])
        locate(found.high);
}

} // namespace

#define MIN_MAX_LOC(function, T)                                                                             \
    nmbResult function(NMB_MIN_MAX_LOC(T))                                                                   \
    {                                                                                                        \
        const Plane image{src, srcStride};                                                                   \
        const uint32_t whole = srcWidth - srcWidth % (16 / sizeof(T));                                       \
        Extremes<T> found(*src);                                                                             \
        if (whole)                                                                                           \
            findExtremes(image, whole, srcHeight, found);                                                    \
        found.scan(image, whole, srcWidth, srcHeight);                                                       \
        found.store(minVal, maxVal, minLocX, minLocY, maxLocX, maxLocY);                                     \
        return NIMBRO_RESULT_OK;                                                                             \
    }

MIN_MAX_LOC(nmbMinMaxLocu8V, uint8_t)
MIN_MAX_LOC(nmbMinMaxLocu16V, uint16_t)
MIN_MAX_LOC(nmbMinMaxLocs16V, int16_t)
MIN_MAX_LOC(nmbMinMaxLocu32V, uint32_t)
MIN_MAX_LOC(nmbMinMaxLocs32V, int32_t)
MIN_MAX_LOC(nmbMinMaxLocf32V, float)
