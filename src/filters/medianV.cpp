#include "filters/median.h"

#include "filters/functions.h"
#include "lanes/blocks.h"
#include "lanes/columns.h"

#include <algorithm>
#include <array>
#include <utility>

using namespace nmb::filters;

namespace {

struct Order {
    static uint8x16_t lower(uint8x16_t a, uint8x16_t b) { return vminq_u8(a, b); }
    static uint8x16_t higher(uint8x16_t a, uint8x16_t b) { return vmaxq_u8(a, b); }
    static int16x8_t lower(int16x8_t a, int16x8_t b) { return vminq_s16(a, b); }
    static int16x8_t higher(int16x8_t a, int16x8_t b) { return vmaxq_s16(a, b); }
};

// The height of tiles. A strip reads and writes a few bytes of each row. If a small number of rows adds up to
// nearly 8 KB, their lines share a place in the L1 cache, which only keeps four of them.
size_t heightOfTiles(size_t srcStride, size_t dstStride)
{
    size_t apart = 1; // the number of rows from one line to the next at the same place
    const auto isNear = [&](size_t stride) { return (apart * stride + 64) % 8192 < 128; };
    while (apart < 13 && !isNear(srcStride) && !isNear(dstStride))
        ++apart;
    return apart > 1 ? 2 * apart - 2 : 24; // with every row at the same place, no height helps
}

// Filters an image with windows of 3 x 3 pixels, in vectors of type V.
template <class V, class T>
void filterMedian3x3(Plane<const T> source, uint32_t width, uint32_t height, Plane<T> result)
{
    if (width < 3 || height < 3)
        return;
    const size_t rows = heightOfTiles(source.stride, result.stride);
    inTiles<sizeof(V) / sizeof(T)>(width - 2, rows, 1, height - 1, [=](auto columns, size_t y, size_t end) {
        const auto across = [&](size_t y) {
            const T* const row = source.row(y);
            columns.prefetchNext(row);
            return sorted<Order, V>(columns.load(row), columns.load(row + 1), columns.load(row + 2));
        };
        Sorted<V> above = across(y - 1), here = across(y);
        const auto store = [&](size_t y, V median) { storeInTile(columns, result.row(y) + 1, median); };
        // Two windows at once share two rows, and a processor can go on with one while it waits for the
        // other.
        for (; y + 1 < end; y += 2) {
            const Sorted<V> below = across(y + 1);
            const Sorted<V> both = {Order::higher(here.low, below.low), here.middle,
                                    Order::lower(here.high, below.high)};
            const V lower = Order::lower(here.middle, below.middle),
                    higher = Order::higher(here.middle, below.middle);
            const auto median = [=](const Sorted<V>& third) {
                return medianOf<Order>(Order::higher(both.low, third.low),
                                       Order::higher(lower, Order::lower(higher, third.middle)),
                                       Order::lower(both.high, third.high));
            };
            store(y, median(above));
            const Sorted<V> last = across(y + 2);
            store(y + 1, median(last));
            above = below;
            here = last;
        }
        if (y < end)
            store(y, medianOf<Order>(above, here, across(y + 1)));
    });
}

} // namespace

void nmbFilterMedian3x3u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride)
{
    filterMedian3x3<uint8x16_t, uint8_t>({src, srcStride}, srcWidth, srcHeight, {dst, dstStride});
}

// ---- Windows of M x N pixels

namespace {

// A network that sorts n values in place (Batcher's odd-even merge sort): each comparison i swaps the values
// low[i] and high[i] if they are in the wrong order.
template <size_t n>
struct Comparisons {
    size_t count = 0, low[n * n] = {}, high[n * n] = {};

    constexpr Comparisons()
    {
        for (size_t part = 1; part < n; part *= 2)
            for (size_t apart = part; apart; apart /= 2)
                for (size_t i = apart % part; i + apart < n; ++i)
                    if ((i - apart % part) / apart % 2 == 0 && i / (2 * part) == (i + apart) / (2 * part)) {
                        low[count] = i;
                        high[count++] = i + apart;
                    }
    }
};

// Sorts vectors lane by lane, in ascending order. Compilers leave out the operations for results that the
// caller doesn't use.
template <size_t n>
std::array<int16x8_t, n> sorted(std::array<int16x8_t, n> values)
{
    static constexpr Comparisons<n> comparisons;
    const auto sort = [](int16x8_t& low, int16x8_t& high) {
        const int16x8_t lower = Order::lower(low, high);
        high = Order::higher(low, high);
        low = lower;
    };
    [&]<size_t... i>(std::index_sequence<i...>)
    {
        (sort(values[comparisons.low[i]], values[comparisons.high[i]]), ...);
    }
    (std::make_index_sequence<comparisons.count>());
    return values;
}

template <class... V>
int16x8_t lowest(V... values)
{
    return sorted(std::array{values...}).front();
}
template <class... V>
int16x8_t highest(V... values)
{
    return sorted(std::array{values...}).back();
}
template <class... V>
int16x8_t middle(V... values)
{
    return sorted(std::array{values...})[sizeof...(values) / 2];
}

// Returns the median of a window whose rows were sorted first, and then its columns, which leaves the rows
// sorted. at(i, j) is the window's value i along its longer side and j along the shorter one. Most values
// can't be the median: too many others are above them, or below. The rest lies on a few diagonals, and of
// each diagonal only the highest, middle or lowest values can be the median. The median of 5 x 5 values is
// the middle one of three values: the highest of those marked h, the middle one of m, and the lowest of l.
//
//     . . . h m
//     . . h m l
//     . h m l .
//     h m l . .
//     m l . . .
template <size_t longer, size_t shorter, class At>
int16x8_t medianOf(At at)
{
    if constexpr (longer == 5 && shorter == 3) {
        return middle(highest(at(0, 2), at(1, 1)), middle(at(1, 2), at(2, 1), at(3, 0)),
                      lowest(at(3, 1), at(4, 0)));
    } else if constexpr (longer == 7 && shorter == 3) {
        return middle(highest(at(0, 2), at(2, 1), at(4, 0)), middle(at(1, 2), at(3, 1), at(5, 0)),
                      lowest(at(2, 2), at(4, 1), at(6, 0)));
    } else if constexpr (longer == 5 && shorter == 5) {
        return middle(highest(at(0, 3), at(1, 2), at(2, 1), at(3, 0)),
                      middle(at(0, 4), at(1, 3), at(2, 2), at(3, 1), at(4, 0)),
                      lowest(at(1, 4), at(2, 3), at(3, 2), at(4, 1)));
    } else {
        static_assert(longer == 7 && shorter == 5);
        const auto low = sorted(std::array{at(0, 4), at(1, 3), at(2, 2), at(3, 1), at(4, 0)}),
                   centre = sorted(std::array{at(1, 4), at(2, 3), at(3, 2), at(4, 1), at(5, 0)}),
                   high = sorted(std::array{at(2, 4), at(3, 3), at(4, 2), at(5, 1), at(6, 0)});
        return middle(highest(at(0, 3), at(1, 2)), low[2], low[3], low[4], centre[1], centre[2], centre[3],
                      high[0], high[1], high[2], lowest(at(5, 2), at(6, 1)));
    }
}

// Filters an image with windows of M x N pixels.
template <size_t M, size_t N>
void filterWindows(Plane<const int16_t> source, uint32_t width, uint32_t height, Plane<int16_t> result)
{
    constexpr size_t size = 8;
    const size_t columns = width - (M - 1);

    // The window's N rows, each sorted: ranks[j] holds the value of rank j of every row. A new row replaces
    // the uppermost one, as the order of the rows doesn't matter to the median.
    std::array<int16x8_t, N> ranks[M];
    const auto sortRow = [&](size_t x, size_t y) {
        const int16_t* const from = source.row(y) + x;
        prefetchNext<size>(from);
        std::array<int16x8_t, M> row;
        for (size_t j = 0; j < M; ++j)
            row[j] = vld1q_s16(from + j);
        row = sorted(row);
        int16x8_t* to = &ranks[0][y % N];
        for (size_t j = 0; j < M; ++j, movePointer(to, N))
            *to = row[j];
    };
    const auto median = [&] {
        std::array<int16x8_t, N> window[M];
        const auto* next = ranks;
        movePointer(next, 0);
        for (size_t j = 0; j < M; ++j) {
            window[j] = sorted(*next++);
            // Counting itself, at least (i + 1) * (j + 1) values are no higher than window[j][i], and (N - i)
            // * (M - j) no lower. If either number exceeds "most", the value can't be the median, and
            // compilers leave it out.
            constexpr size_t most = M * N / 2 + 1;
            for (size_t i = 0; i < N; ++i)
                if ((i + 1) * (j + 1) <= most && (N - i) * (M - j) <= most)
                    computeBefore(next, window[j][i]);
        }
        return medianOf<std::max(M, N), std::min(M, N)>(
            [&](size_t i, size_t j) { return M > N ? window[i][j] : window[j][i]; });
    };

    inTiles(24, 0, height - (N - 1), [&](size_t begin, size_t end) {
        for (size_t done = 0; done < columns; done += size) {
            const size_t x = std::min(done, columns - size);
            for (size_t y = begin; y < begin + N - 1; ++y)
                sortRow(x, y);
            for (size_t y = begin; y < end; ++y) {
                sortRow(x, y + N - 1);
                storeInTile(Columns<size>{x}, result.row(y + N / 2) + M / 2, median());
            }
        }
    });
}

} // namespace

bool nmb::filters::filterMedian(Plane<const int16_t> source, uint32_t width, uint32_t height, uint32_t M,
                                uint32_t N, Plane<int16_t> result)
{
    const auto is = [=](uint32_t m, uint32_t n) { return M == m && N == n; };
    const auto filter = is(3, 3)   ? filterMedian3x3<int16x8_t, int16_t>
                        : is(3, 5) ? filterWindows<3, 5>
                        : is(5, 3) ? filterWindows<5, 3>
                        : is(3, 7) ? filterWindows<3, 7>
                        : is(7, 3) ? filterWindows<7, 3>
                        : is(5, 5) ? filterWindows<5, 5>
                        : is(5, 7) ? filterWindows<5, 7>
                        : is(7, 5) ? filterWindows<7, 5>
                                   : nullptr;
    if (!filter || (M * N > 9 && width < M + 7))
        return false;
    filter(source, width, height, result);
    return true;
}
