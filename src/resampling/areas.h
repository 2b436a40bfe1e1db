// Area scaling: each pixel of the result is the mean of the part of the source that it covers. Positions are
// added up from pixel to pixel in single precision, and results depend on the rounding.
#pragma once

#include "core/convert.h"
#include "core/scratch.h"
#include "resampling/interpolate.h"
#include "resampling/scaling.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace nmb::resampling {

// The source pixels that one pixel of the result covers along one axis. The first and the last are covered in
// part, so they have weights of their own; for those between see Coverage::inner.
struct Span {
    uint32_t first, last;
    float firstWeight, lastWeight;

    // If a span has a single pixel, gives half the weight to each of first and last.
    void halveSingle()
    {
        if (first == last)
            firstWeight = lastWeight = 0.5f;
    }
};

// The spans of all pixels of the result along one axis
class Coverage {
public:
    const float inner; // weight of a pixel that is covered as a whole
    const uint32_t src, dst;
    const bool areRows;

    // areRows: where a span ends exactly between two pixels, its last pixel is the one before that border.
    // For columns it is the one after it, with weight 0. Results depend on it.
    Coverage(uint32_t src, uint32_t dst, bool areRows)
        : inner(std::min(1.0f, static_cast<float>(dst) / static_cast<float>(src))), src(src), dst(dst),
          areRows(areRows)
    {
    }

    // Calls set(i, span) for each pixel of the result.
    template <class Set>
    void each(Set&& set) const
    {
        const float scale = static_cast<float>(dst) / static_cast<float>(src),
                    ratio = static_cast<float>(src) / static_cast<float>(dst);
        float position = 0, part = 0; // start of the next span, and its fraction
        uint32_t pixel = 0;
        for (uint32_t i = 0; i < dst; ++i) {
            Span span;
            span.first = std::min(pixel, src - 1);
            span.firstWeight = scale * (1 - part);
            position += ratio;
            pixel = toInteger<uint32_t>(position);
            part = position - static_cast<float>(pixel);
            span.last = pixel;
            span.lastWeight = scale * part;
            if (areRows && span.lastWeight == 0) {
                --span.last;
                span.lastWeight = scale;
            }
            if (i == dst - 1 || span.last >= src) [[unlikely]]
                end(span);
            span.halveSingle();
            set(i, span);
        }
    }

    // Ends a span with the source's last pixel and makes sure that its weights add up to 1, within 1/1024.
    // Called for the last span, and in large images also for the one before it, which rounding errors of
    // "position" can let end past the last pixel.
    [[gnu::noinline]] void end(Span& span) const
    {
        if (span.last >= src) {
            span.last = src - 1;
            span.lastWeight = inner;
        }
        // Rounding errors also add up in the weights of a long span. The last pixel gets the difference to 1;
        // without it, the result could be visibly too dark.
        const float lost = 1 - (span.firstWeight + span.lastWeight +
                                inner * static_cast<float>(int32_t(span.last - span.first) - 1));
        if (std::abs(lost) > 1.0f / 1024)
            span.lastWeight += lost;
    }
};

// Turns spans into pairs of source pixels with weights, to interpolate between them. Only for an axis that
// isn't reduced: there a span has at most two pixels.
inline void setCoverage(Axis<float> axis, const Coverage& coverage)
{
    coverage.each([&](uint32_t i, const Span& span) {
        if (span.first == span.last)
            axis.set(i, span.first, 1, 0);
        else
            axis.set(i, span.first, span.firstWeight, span.lastWeight);
    });
}

// What the pixels of a row of the result take from one source row, or from the sum of several: the first
// pixel of each span, the sum of its inner pixels, and its last pixel. These are three arrays, "length"
// elements apart.
struct SpannedRow {
    float* first;
    size_t length;

    float* inner() const { return first + length; }
    float* last() const { return first + 2 * length; }
};

// The source rows that a row of the result covers: the first, the sum of those between, if there are any, and
// the last.
struct SpannedRows {
    SpannedRow top, middle, bottom;
    Span row;
    float innerColumn, innerRow; // weights of columns and rows that are covered as a whole
    bool reducesColumns, reducesRows;

    bool hasMiddle() const { return row.last > row.first + 1; }
};

// Reads and averages the source pixels that each of n neighbouring pixels of the result covers: pixel x
// covers the columns spans[x].
struct SpanColumns {
    // Other classes that do the same can have tables: see averageAreas().
    using Table = uint8_t;
    static uint32_t tables(uint32_t) { return 0; }

    const Span* spans;
    size_t n;

    SpanColumns(const Span* spans, size_t n, uint32_t, Table*) : spans(spans), n(n) {}

    // Takes a source row, or the sum of several, apart into spans, as SpannedRow describes.
    template <class Sum, class T>
    void read(const T* from, const SpannedRow& to) const
    {
        for (size_t x = 0; x < n; ++x) {
            // Reads everything before the first store: the compiler can't know that the arrays don't overlap.
            const Span span = spans[x];
            const T first = from[span.first], last = from[span.last];
            Sum sum = 0;
            // Most spans are short: a vectorised loop would take longer.
#pragma clang loop vectorize(disable)
            for (size_t i = span.first + 1; i < span.last; ++i)
                sum += from[i];
            to.first[x] = static_cast<float>(first);
            to.inner()[x] = static_cast<float>(sum);
            to.last()[x] = static_cast<float>(last);
        }
    }

    // Adds up "rows" source rows from "row" on, and takes the sum apart into spans. "sums" has room for a
    // source row.
    template <class Sum>
    void read(Plane<const uint8_t> src, size_t srcWidth, size_t row, size_t rows, Sum* sums,
              const SpannedRow& to) const
    {
        if (rows == 1)
            return read<Sum>(src.row(row), to);
        std::copy_n(src.row(row), srcWidth, sums);
        for (size_t i = 1; i < rows; ++i) {
            const uint8_t* from = src.row(row + i);
            for (size_t x = 0; x < srcWidth; ++x)
                sums[x] += from[x];
        }
        read<Sum>(sums, to);
    }

    // Writes a row of the result. Takes "rows" by value: the compiler would read a reference again after each
    // byte that is stored.
    void average(const SpannedRows rows, uint8_t* to) const
    {
        const float innerRow = rows.innerRow, innerColumn = rows.innerColumn;
        for (size_t x = 0; x < n; ++x) {
            const float first = spans[x].firstWeight, last = spans[x].lastWeight;
            float sum = rows.row.firstWeight * first * rows.top.first[x] +
                        innerColumn * (rows.row.firstWeight * rows.top.inner()[x]) +
                        rows.row.firstWeight * last * rows.top.last()[x];
            if (rows.hasMiddle())
                sum += innerRow * innerColumn * rows.middle.inner()[x] +
                       innerRow * (first * rows.middle.first[x] + last * rows.middle.last()[x]);
            sum += rows.row.lastWeight * first * rows.bottom.first[x];
            sum += innerColumn * (rows.row.lastWeight * rows.bottom.inner()[x]);
            sum += rows.row.lastWeight * last * rows.bottom.last()[x];
            to[x] = toInteger<uint8_t>(sum + 0.5f);
        }
    }
};

// Scales an image of which at least one axis is reduced: each pixel of the result is the mean of the source
// area that it covers. Columns is SpanColumns or does the same: it is constructed from the spans of a row,
// their number, the width of the source, and memory for tables(width of the result) elements. The type Sum
// must hold the sum of all pixels in such an area. Returns false if there is no memory.
template <class Columns, class Sum>
bool averageAreas(const Scaling image)
{
    // The vector variant reads and writes whole blocks of eight.
    const size_t length = (size_t(image.dstWidth) + 7) / 8 * 8;
    const ScratchParts<Span, Span, float, Sum, typename Columns::Table> memory(
        {length, image.dstHeight, Size(9) * length, image.srcWidth, Columns::tables(image.dstWidth)});
    if (!memory)
        return false;
    const auto [spans, rows, values, sums, tables] = memory.parts();
    const Coverage across(image.srcWidth, image.dstWidth, false),
        down(image.srcHeight, image.dstHeight, true);
    std::fill(spans + image.dstWidth, spans + length, Span{});
    across.each([to = spans](uint32_t i, const Span& span) { to[i] = span; });
    down.each([to = rows](uint32_t i, const Span& span) { to[i] = span; });
    const Columns columns(spans, image.dstWidth, image.srcWidth, tables);
    // The source rows that were read last; a span of a single row is its own top and bottom.
    struct {
        SpannedRow values;
        uint32_t row = UINT32_MAX;
    } top = {{values, length}}, bottom = {{values + 3 * length, length}};
    const SpannedRow middle = {values + 6 * length, length};
    const auto read = [&, sums = sums](uint32_t row, uint32_t n, const SpannedRow& to) {
        columns.read(image.src, image.srcWidth, row, n, sums, to);
    };
    for (size_t y = 0; y < image.dstHeight; ++y) {
        const Span span = rows[y];
        uint8_t* const to = image.dst.row(y);
        if (y && span.first == rows[y - 1].first && span.last == rows[y - 1].last &&
            span.firstWeight == rows[y - 1].firstWeight) {
            std::copy_n(image.dst.row(y - 1), image.dstWidth, to);
            continue;
        }
        if (bottom.row == span.first)
            std::swap(top, bottom);
        if (top.row != span.first)
            read(top.row = span.first, 1, top.values);
        if (span.last != span.first)
            read(bottom.row = span.last, 1, bottom.values);
        const SpannedRows spanned = {.top = top.values,
                                     .middle = middle,
                                     .bottom = span.last == span.first ? top.values : bottom.values,
                                     .row = span,
                                     .innerColumn = across.inner,
                                     .innerRow = down.inner,
                                     .reducesColumns = image.srcWidth > image.dstWidth,
                                     .reducesRows = image.srcHeight > image.dstHeight};
        if (spanned.hasMiddle())
            read(span.first + 1, span.last - span.first - 1, middle);
        columns.average(spanned, to);
    }
    return true;
}

template <class Columns>
bool averageAreas(const Scaling image)
{
    // An upper limit of the source pixels that a pixel of the result touches
    const uint64_t pixels =
        (image.srcWidth / image.dstWidth + 2ull) * (image.srcHeight / image.dstHeight + 2ull);
    return pixels <= UINT32_MAX / 255 ? averageAreas<Columns, uint32_t>(image)
                                      : averageAreas<Columns, uint64_t>(image);
}

// The same as averageAreas<SpanColumns>, in vectors
bool averageAreasInVectors(Scaling image);

} // namespace nmb::resampling
