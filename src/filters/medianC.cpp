#include "filters/median.h"

#include "core/rows.h"
#include "core/scratch.h"
#include "filters/functions.h"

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

// Sets n pixels to the medians of their windows. A window has Count values: rows[i][x] is value i of the
// window for pixel x.
//
// Of Count / 2 + 2 values the smallest and the largest can't be the median of all. So one of them is dropped
// and the other replaced by the next value, again and again until three values are left. These steps are
// unrolled, so that compilers can calculate several pixels at a time.
template <size_t Count>
void mediansOf(size_t n, const int16_t* const* rows, int16_t* to)
{
    constexpr size_t part = 64, most = Count / 2 + 2;
    const auto sort = [](int16_t& a, int16_t& b) {
        const int16_t low = std::min(a, b), high = std::max(a, b);
        a = low;
        b = high;
    };
    for (size_t from = 0; from < n; from += part) {
        const size_t count = std::min(part, n - from);
        int16_t medians[part];
        for (size_t x = 0; x < count; ++x) {
            int16_t kept[most];
#pragma clang loop unroll(full)
            for (size_t i = 0; i < most; ++i)
                kept[i] = rows[i][from + x];
#pragma clang loop unroll(full)
            for (size_t size = most; size > 2; --size) {
#pragma clang loop unroll(full)
                for (size_t i = 0; i < size / 2; ++i)
                    sort(kept[i], kept[size - 1 - i]);
#pragma clang loop unroll(full)
                for (size_t i = 1; i < (size + 1) / 2; ++i)
                    sort(kept[0], kept[i]);
#pragma clang loop unroll(full)
                for (size_t i = size / 2; i < size - 1; ++i)
                    sort(kept[i], kept[size - 1]);
                if (size > 3)
                    kept[0] = rows[2 * most - size][from + x];
            }
            medians[x] = kept[1];
        }
        std::copy_n(medians, count, to + from);
    }
}

constexpr size_t mostPixels = 35;

// Returns mediansOf<count>, or null if it isn't built for windows of so many pixels.
auto mediansOf(uint64_t count)
{
    switch (count) {
    case 9:
        return mediansOf<9>;
    case 15:
        return mediansOf<15>;
    case 21:
        return mediansOf<21>;
    case 25:
        return mediansOf<25>;
    case 35:
        return mediansOf<35>;
    }
    return decltype(&mediansOf<9>)(nullptr);
}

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
    const auto medians = mediansOf(uint64_t(M) * N);
    for (size_t y = 0; y < srcHeight; ++y) {
        int16_t* const to = result.row(y);
        memcpy(to, source.row(y), srcWidth * sizeof(int16_t));
        if (y < above || y + above >= srcHeight || srcWidth <= 2 * beside)
            continue;
        if (medians) {
            const int16_t* rows[mostPixels];
            for (size_t i = 0; i < count.value(); ++i)
                rows[i] = source.row(y + i / M - above) + i % M;
            medians(srcWidth - 2 * beside, rows, to + beside);
            continue;
        }
        for (size_t x = beside; x + beside < srcWidth; ++x) {
            for (size_t i = 0; i < N; ++i)
                std::copy_n(source.row(y + i - above) + x - beside, M, window + i * M);
            std::nth_element(+window, middle, end);
            to[x] = *middle;
        }
    }
    return NIMBRO_RESULT_OK;
}
