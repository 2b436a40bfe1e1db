// Images in vectors that go down the rows, so that what a row gives serves all windows that hold it.
#pragma once

#include "lanes/lanes.h"

#include <algorithm>
#include <array>

namespace nmb {

// A vector's columns in any row: load() and store() take the row at the first column that is worked on,
// load() also at one beside it.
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
};

// The same for n columns, fewer than a vector has: their first and their last Part ones.
template <size_t Size, size_t Part>
struct ColumnEnds {
    size_t n;

    template <class T>
    Vector<T, Size> load(const T* row) const
    {
        return loadEnds<Size, Part>(row, n);
    }
    template <class T, class V>
    void store(T* row, const V& vector) const
    {
        if constexpr (sizeof vector <= 16) {
            storeEnds<Size, Part>(row, vector, n);
        } else { // two vectors, one for each end
            memcpy(row, &vector, Part * sizeof(T));
            memcpy(row + n - Part, reinterpret_cast<const T*>(&vector) + Size / 2, Part * sizeof(T));
        }
    }
};

template <size_t Size>
struct SingleColumn {
    template <class T>
    Vector<T, Size> load(const T* row) const
    {
        return loadSingle<Size>(row);
    }
    template <class T, class V>
    void store(T* row, const V& vector) const
    {
        storeSingle(row, vector);
    }
};

template <size_t Size, size_t Part = Size / 2, class Work>
void inColumnEnds(size_t n, Work&& work)
{
    if constexpr (Part == 1) {
        if (n)
            work(SingleColumn<Size>());
    } else if (n >= Part) {
        work(ColumnEnds<Size, Part>{n});
    } else {
        inColumnEnds<Size, Part / 2>(n, work);
    }
}

// Calls work(columns) for vectors that together cover n columns; the last one may overlap the one before it.
template <size_t Size, class Work>
void inColumns(size_t n, Work&& work)
{
    if (n < Size)
        return inColumnEnds<Size>(n, work);
    for (size_t x = 0; x + Size < n; x += Size)
        work(Columns<Size>{x});
    work(Columns<Size>{n - Size});
}

// Calls work(from, to) for tiles of at most Height rows that together cover those from begin to end. A tile
// has so few rows that the pixels of a block of columns, and those around it, stay in the cache.
template <size_t Height = 24, class Work>
void inTiles(size_t begin, size_t end, Work&& work)
{
    for (size_t to; begin < end; begin = to) {
        to = std::min(begin + Height, end);
        work(begin, to);
    }
}

// The same for n columns in vectors: work(columns, from, to).
template <size_t Size, size_t Height = 24, class Work>
void inTiles(size_t n, size_t begin, size_t end, Work&& work)
{
    inTiles<Height>(begin, end, [&](size_t from, size_t to) {
        inColumns<Size>(n, [&](auto columns) { work(columns, from, to); });
    });
}

// Sums of order + 1 rows that follow each other, with binomial weights such as 1 4 6 4 1. next() takes one
// more row and returns the sum of those that end with it. Each step adds neighbouring rows.
template <size_t order, class Row>
class BinomialSum {
public:
    Row next(Row row)
    {
        for (Row& last : last_) {
            const Row sum = last + row;
            last = row;
            row = sum;
        }
        return row;
    }

private:
    std::array<Row, order> last_ = {};
};

} // namespace nmb
