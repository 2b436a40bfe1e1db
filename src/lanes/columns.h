// Filters an image in strips: as many neighbouring columns as fill a vector, from top to bottom. What is
// calculated for a row then stays in registers for the filter windows of the next rows.
#pragma once

#include "lanes/lanes.h"
#include "lanes/prefetch.h"

#include <algorithm>
#include <array>

namespace nmb {

// Prefetches the part of a row that strips further right will read. "strip" points to the first of this
// strip's Size columns.
template <size_t Size, class T>
inline void prefetchNext(const T* strip)
{
    // Reaches 8 bytes past the next strip, as filter windows also read the columns beside it.
    prefetchLine<2 * Size * sizeof(T) + 8>(strip);
}

// A strip of Size neighbouring columns. load(row) reads its elements in a row, load(row + i) those i columns
// further right.
template <size_t Size>
struct Columns {
    size_t first;

    template <class T>
    Vector<T, Size> load(const T* row) const
    {
        return nmb::load<Size>(row + first);
    }
    template <class T, class V>
    void store(T* row, const V& vector) const
    {
        nmb::store<Size>(row + first, vector);
    }
    template <class T>
    void prefetchNext(const T* row) const
    {
        nmb::prefetchNext<Size>(row + first);
    }
    // Prefetches further along the row, for loops that finish a row before they begin the next one.
    template <class T>
    void prefetchAhead(const T* row) const
    {
        nmb::prefetchAhead<Size * sizeof(T)>(row + first);
    }
};

// Stores a strip's part of a row. Also prefetches the part that the next strip will overwrite: a processor
// can merge stores to only a few lines of the cache at once, and must read the other lines from memory first.
// For 32-bit elements, which fill lines sooner, the prefetch costs more than it gains.
template <class Columns, class T, class V>
inline void storeInTile(Columns columns, T* row, const V& vector)
{
    if constexpr (sizeof(T) < 4 && requires { columns.first; })
        prefetchLine<sizeof vector>(row + columns.first);
    columns.store(row, vector);
}

// A strip of all columns, for images that have only n < Size of them. n lies between Part and 2 * Part: the
// lower half of a vector begins with the first Part columns, the upper half with the last Part, and these may
// overlap.
template <size_t Size, size_t Part>
struct ColumnEnds {
    size_t n;

    void prefetchNext(const void*) const {}
    void prefetchAhead(const void*) const {}

    template <class T>
    Vector<T, Size> load(const T* row) const
    {
        // Each half is loaded as a vector of its own: into the halves of a single one, clang 19 for 64-bit
        // ARM loads from wrong addresses.
        Vector<T, Size / 2> first{}, last{};
        memcpy(&first, row, Part * sizeof(T));
        memcpy(&last, row + n - Part, Part * sizeof(T));
        Vector<T, Size> vector;
        memcpy(&vector, &first, sizeof first);
        memcpy(reinterpret_cast<T*>(&vector) + Size / 2, &last, sizeof last);
        return vector;
    }
    template <class T, class V>
    void store(T* row, const V& vector) const
    {
        static_assert(sizeof(V) == Size * sizeof(T));
        memcpy(row, &vector, Part * sizeof(T));
        memcpy(row + n - Part, reinterpret_cast<const T*>(&vector) + Size / 2, Part * sizeof(T));
    }
};

// For images of n columns, fewer than Size: calls work(strip) once. The strip covers all columns, and has
// load() and store() as Columns has.
template <size_t Size, size_t Part = Size / 2, class Work>
void inColumnEnds(size_t n, Work&& work)
{
    if (n >= Part)
        work(ColumnEnds<Size, Part>{n});
    else if constexpr (Part > 1)
        inColumnEnds<Size, Part / 2>(n, work);
}

// Calls work(strip) for strips of Size columns that together cover n columns. The last strip may overlap the
// one before it. Where n is less than Size, there is one strip for all columns.
template <size_t Size, class Work>
void inColumns(size_t n, Work&& work)
{
    if (n < Size)
        return inColumnEnds<Size>(n, work);
    for (size_t x = 0; x + Size < n; x += Size)
        work(Columns<Size>{x});
    work(Columns<Size>{n - Size});
}

// Splits the rows from "begin" up to, but without, "end" into tiles of at most "height" rows, and calls
// work(from, to) for each. Used with strips: what one strip loads of a tile is still in the cache for the
// next strip.
template <class Work>
void inTiles(size_t height, size_t begin, size_t end, Work&& work)
{
    for (size_t to; begin < end; begin = to) {
        to = std::min(begin + height, end);
        work(begin, to);
    }
}

// Divides an image of n columns into strips, and its rows from "begin" up to, but without, "end" into tiles.
// Calls work(strip, from, to) for all strips of each tile; "from" and "to" are its rows.
template <size_t Size, class Work>
void inTiles(size_t n, size_t height, size_t begin, size_t end, Work&& work)
{
    inTiles(height, begin, end, [&](size_t from, size_t to) {
        inColumns<Size>(n, [&](auto columns) { work(columns, from, to); });
    });
}

// Each call of next() takes one more row, and returns the weighted sum of the last order + 1 rows. The
// weights are binomial, such as 1 4 6 4 1 for order 4: they arise from adding neighbouring rows "order"
// times.
template <size_t order, class Row>
class BinomialSum {
public:
    Row next(Row row)
    {
        for (size_t i = 0; i < order; ++i)
            row = add(i, row);
        return row;
    }

    // One of the "order" additions of next(), for callers that do other work between them: add(0, row), then
    // add(1, its result), and so on.
    Row add(size_t i, Row row)
    {
        const Row sum = last_[i] + row;
        last_[i] = row;
        return sum;
    }

    // Takes two rows, and returns both sums. An in-order processor, which would wait for each addition before
    // the next one, adds for one row while it waits for the other.
    std::array<Row, 2> next(Row first, Row second)
    {
        for (Row& last : last_) {
            const Row sum = last + first;
            last = second;
            second = first + second;
            first = sum;
        }
        return {first, second};
    }

private:
    std::array<Row, order> last_ = {};
};

} // namespace nmb
