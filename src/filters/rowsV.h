// Filters with small windows, a row at a time from left to right: rows are read and written in order, so that
// neither memory nor the stride of an image matters much. Even and odd columns lie in vectors of their own,
// because the windows of two neighbouring pixels share most columns. vld2 and vst2 separate and join them at
// no cost.
#pragma once

#include "lanes/lanes.h"
#include "lanes/prefetch.h"

#include <algorithm>
#include <array>
#include <utility>

namespace nmb::filters {

// What belongs to the even columns of a block, and to the odd ones.
template <class V>
struct EvenOdd {
    V even, odd;
};

inline EvenOdd<uint8x8_t> loadEvenOdd(const uint8_t* from)
{
    const uint8x8x2_t pixels = vld2_u8(from);
    return {pixels.val[0], pixels.val[1]};
}
inline EvenOdd<int16x4_t> loadEvenOdd(const int16_t* from)
{
    const int16x4x2_t pixels = vld2_s16(from);
    return {pixels.val[0], pixels.val[1]};
}
inline EvenOdd<int32x4_t> loadEvenOdd(const int32_t* from)
{
    const int32x4x2_t pixels = vld2q_s32(from);
    return {pixels.val[0], pixels.val[1]};
}

inline void storeEvenOdd(uint8_t* to, EvenOdd<uint8x8_t> pixels)
{
    const uint8x8x2_t both = {{pixels.even, pixels.odd}};
    vst2_u8(to, both);
}
inline void storeEvenOdd(int16_t* to, EvenOdd<int16x4_t> pixels)
{
    const int16x4x2_t both = {{pixels.even, pixels.odd}};
    vst2_s16(to, both);
}
inline void storeEvenOdd(int32_t* to, EvenOdd<int32x4_t> pixels)
{
    const int32x4x2_t both = {{pixels.even, pixels.odd}};
    vst2q_s32(to, both);
}

// The last lane of "before", followed by "here" without its last one.
template <class V>
V shifted(V before, V here)
{
    return [=]<size_t... i>(std::index_sequence<i...>)
    {
        return __builtin_shufflevector(before, here, (i + sizeof...(i) - 1)...);
    }
    (std::make_index_sequence<sizeof(V) / sizeof(here[0])>());
}

// Weighted sums along a row, with binomial weights such as 1 4 6 4 1 for order 4. Each call of next() takes
// the next block of columns and returns the sums of the windows that end with each of them.
template <size_t order, class V>
class BinomialRow {
public:
    EvenOdd<V> next(EvenOdd<V> here)
    {
        for (V& last : last_) {
            const V before = shifted(last, here.odd);
            last = here.odd;
            here = {here.even + before, here.even + here.odd};
        }
        return here;
    }

    // Takes two blocks. An in-order processor goes on with one while it waits for sums of the other.
    std::array<EvenOdd<V>, 2> next(EvenOdd<V> first, EvenOdd<V> second)
    {
        V all[] = {first.even, first.odd, second.even, second.odd};
        computeFirst(all);
#pragma clang loop unroll(full)
        for (V& last : last_) {
            const V before = shifted(last, all[1]), between = shifted(all[1], all[3]);
            last = all[3];
            all[1] += all[0];
            all[0] += before;
            all[3] += all[2];
            all[2] += between;
        }
        return {EvenOdd<V>{all[0], all[1]}, {all[2], all[3]}};
    }

private:
    V last_[order] = {};
};

// The columns of T in a block
template <class T>
constexpr size_t blockSize = sizeof(T) == 1 ? 16 : 8;

// Filters a row of n pixels, at least a block. "rows" are the source rows under the windows, and "below" is
// the one that will be needed next.
//
//     down(pixels...)        adds up columns, from their pixels in each of the rows
//     sums.next(columns)     takes sums of a block of columns, returns those of the windows that end there
//     store(x, windows)      stores the pixels for a block of windows; the first one ends with column x
//     storeFirst(windows)    does the same for the first block, of which some windows begin before the row
//     storeLast(x, windows)  does the same for the last windows, up to the one that ends with column end - 1
//
// Pixels outside the row count as zeros.
template <class T, size_t count, class Down, class Sums, class Store, class StoreFirst, class StoreLast>
__attribute__((always_inline)) inline void alongRow(const std::array<const T*, count>& rows, const T* below,
                                                    size_t n, size_t end, Down down, Sums sums, Store store,
                                                    StoreFirst storeFirst, StoreLast storeLast)
{
    constexpr size_t size = blockSize<T>;
    const auto columns = [=](auto load) {
        return [=]<size_t... i>(std::index_sequence<i...>)
        {
            const std::array pixels = {load(i)...};
            return EvenOdd<decltype(down(pixels[i].even...))>{down(pixels[i].even...),
                                                              down(pixels[i].odd...)};
        }
        (std::make_index_sequence<count>());
    };
    std::array from = rows;
    const auto next = [&] {
        return columns([&](size_t i) {
            const auto pixels = loadEvenOdd(from[i]);
            movePointer(from[i], size);
            return pixels;
        });
    };
    storeFirst(sums.next(next()));
    size_t x = size;
    if constexpr (sizeof(T) < 4)
        for (; x + 2 * size <= n; x += 2 * size) {
            prefetchLine<0>(below);
            movePointer(below, 2 * size);
            const auto first = next(), second = next();
            const auto windows = sums.next(first, second);
            store(x, windows[0]);
            store(x + size, windows[1]);
        }
    for (; x + size <= n; x += size) {
        prefetchLine<0>(below);
        movePointer(below, size);
        store(x, sums.next(next()));
    }
    for (; x < end; x += size) {
        decltype(next()) last = {};
        if (x < n) {
            T few[2 * size] = {};
            last = columns([&](size_t i) {
                memcpy(few, rows[i] + n - size, size * sizeof(T));
                return loadEvenOdd(few + size - (n - x));
            });
        }
        storeLast(x, sums.next(last));
    }
}

} // namespace nmb::filters
