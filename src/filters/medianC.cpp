#include "filters/median.h"

#include "core/scratch.h"
#include "filters/functions.h"
#include "lanes/blocks.h"

#include <algorithm>
#include <cstring>

using namespace nmb::filters;

namespace {

struct Order {
    template <class T>
    static T lower(T a, T b)
    {
        return std::min(a, b);
    }
    template <class T>
    static T higher(T a, T b)
    {
        return std::max(a, b);
    }
};

} // namespace

void nmbFilterMedian3x3u8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride)
{
    const Plane source(src, srcStride);
    const Plane result(dst, dstStride);
    constexpr size_t part = 256;
    for (size_t y = 0; y + 2 < srcHeight; ++y)
        for (size_t from = 0; from + 2 < srcWidth; from += part) {
            const size_t n = std::min(part, srcWidth - 2 - from);
            const uint8_t *const a = source.row(y) + from, *const b = source.row(y + 1) + from,
                                 *const c = source.row(y + 2) + from;
            uint8_t low[part + 2], middle[part + 2], high[part + 2];
            for (size_t x = 0; x < n + 2; ++x) {
                const Sorted<uint8_t> column = sorted<Order>(a[x], b[x], c[x]);
                low[x] = column.low;
                middle[x] = column.middle;
                high[x] = column.high;
            }
            const auto column = [&](size_t x) { return Sorted<uint8_t>{low[x], middle[x], high[x]}; };
            uint8_t* const to = result.row(y + 1) + from + 1;
            for (size_t x = 0; x < n; ++x)
                to[x] = medianOf<Order>(column(x), column(x + 1), column(x + 2));
        }
}

nmbResult nmbFilterMedianMxNs16C(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, uint32_t M, uint32_t N, int16_t* dst, uint32_t dstStride)
{
    const Size count = Size(M) * N;
    const Scratch<int16_t> window(count);
    if (!window)
        return NIMBRO_RESULT_NO_MEMORY;
    const Plane source(src, srcStride);
    const Plane result(dst, dstStride);
    const size_t beside = M / 2, above = N / 2;
    int16_t *const middle = window + count.value() / 2, *const end = window + count.value();
    for (size_t y = 0; y < srcHeight; ++y) {
        if (y < above || y + above >= srcHeight || srcWidth <= 2 * beside) {
            memcpy(result.row(y), source.row(y), srcWidth * sizeof(int16_t));
            continue;
        }
        copyFew(result.row(y), source.row(y), beside);
        copyFew(result.row(y) + srcWidth - beside, source.row(y) + srcWidth - beside, beside);
    }
    if (srcHeight <= 2 * above || srcWidth <= 2 * beside ||
        filterMedian(source, srcWidth, srcHeight, M, N, result))
        return NIMBRO_RESULT_OK;
    for (size_t y = above; y + above < srcHeight; ++y)
        for (size_t x = beside; x + beside < srcWidth; ++x) {
            for (size_t i = 0; i < N; ++i)
                std::copy_n(source.row(y + i - above) + x - beside, M, window + i * M);
            std::nth_element(+window, middle, end);
            result.row(y)[x] = *middle;
        }
    return NIMBRO_RESULT_OK;
}
