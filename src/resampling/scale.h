// nmbScaleu8: scaling to any size, in single precision. Positions are added up from pixel to pixel, and
// results depend on the rounding.
#pragma once

#include "core/convert.h"
#include "nimbro/resampling.h"
#include "resampling/interpolate.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace nmb::resampling {

// ---- Nearest: takes the source pixel under the centre of each pixel of the result.

class CentreWalk {
public:
    CentreWalk(uint32_t src, uint32_t dst)
        : last_(src - 1), step_(static_cast<float>(src) / static_cast<float>(dst)), position_(0.5f * step_)
    {
    }

    // Returns the source position of a pixel's centre and steps on to the next pixel.
    float position()
    {
        const float here = position_;
        position_ += step_;
        return here;
    }
    uint32_t pixel() { return std::min(toInteger<uint32_t>(position()), last_); }

private:
    uint32_t last_;
    float step_, position_;
};

inline void scaleNearest(Plane<const uint8_t> src, uint32_t srcWidth, uint32_t srcHeight, Plane<uint8_t> dst,
                         uint32_t dstWidth, uint32_t dstHeight)
{
    CentreWalk rows(srcHeight, dstHeight);
    for (size_t y = 0; y < dstHeight; ++y) {
        const uint8_t* row = src.row(rows.pixel());
        CentreWalk columns(srcWidth, dstWidth);
        for (size_t x = 0; x < dstWidth; ++x)
            dst.row(y)[x] = row[columns.pixel()];
    }
}

// ---- Bilinear

inline void setCentres(Axis<float> axis)
{
    const uint32_t src = axis.last + 1;
    CentreWalk walk(src, axis.size);
    for (uint32_t i = 0; i < axis.size; ++i) {
        const float position = walk.position();
        if (position < 0.5f) {
            axis.set(i, 0, 1, 0);
        } else if (position >= static_cast<float>(src) - 0.5f) {
            axis.set(i, src - 1, 1, 0);
        } else {
            const uint32_t pixel = toInteger<uint32_t>(position - 0.5f);
            const float part = position - static_cast<float>(pixel) - 0.5f;
            axis.set(i, pixel, 1 - part, part);
        }
    }
}

// ---- Area: the mean of the part of the source that a pixel of the result covers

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
    // For columns it is the one behind it, with weight 0. Results depend on it.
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
    // "position" can let end behind the source.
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
    const Span* spans;
    size_t n;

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

// T::Columns does what SpanColumns does. It is constructed from that, the width of the source, and memory for
// spanTables(width of the result) elements.
template <class T>
concept SpanMethod = requires(const typename T::Columns columns, Plane<const uint8_t> src, uint32_t* sums,
                              const SpannedRow row, const SpannedRows rows, uint8_t* to)
{
    requires std::constructible_from<typename T::Columns, SpanColumns, uint32_t, typename T::SpanTable*>;
    Size(T::spanTables(uint32_t()));
    columns.read(src, size_t(), size_t(), size_t(), sums, row);
    columns.average(rows, to);
};

// Scales an image of which at least one axis is reduced: each pixel of the result is the mean of the source
// area that it covers. The type Sum must hold the sum of all pixels in such an area.
template <SpanMethod Method, class Sum>
nmbResult averageSpans(Plane<const uint8_t> src, uint32_t srcWidth, uint32_t srcHeight, Plane<uint8_t> dst,
                       uint32_t dstWidth, uint32_t dstHeight)
{
    // The vector variant reads and writes whole blocks of eight.
    const size_t length = (size_t(dstWidth) + 7) / 8 * 8;
    const ScratchParts<Span, Span, float, Sum, typename Method::SpanTable> memory(
        {length, dstHeight, Size(9) * length, srcWidth, Method::spanTables(dstWidth)});
    if (!memory)
        return NIMBRO_RESULT_NO_MEMORY;
    Span *const spans = std::get<0>(memory.parts()), *const rows = std::get<1>(memory.parts());
    float* const values = std::get<2>(memory.parts());
    Sum* const sums = std::get<3>(memory.parts());
    const Coverage across(srcWidth, dstWidth, false), down(srcHeight, dstHeight, true);
    std::fill(spans + dstWidth, spans + length, Span{});
    across.each([=](uint32_t i, const Span& span) { spans[i] = span; });
    down.each([=](uint32_t i, const Span& span) { rows[i] = span; });
    const typename Method::Columns columns({spans, dstWidth}, srcWidth, std::get<4>(memory.parts()));
    const auto read = [&](size_t row, size_t n, const SpannedRow& to) {
        columns.read(src, srcWidth, row, n, sums, to);
    };
    SpannedRows spanned = {.top = {values, length},
                           .middle = {values + 3 * length, length},
                           .bottom = {values + 6 * length, length},
                           .row = {},
                           .innerColumn = across.inner,
                           .innerRow = down.inner,
                           .reducesColumns = srcWidth > dstWidth,
                           .reducesRows = srcHeight > dstHeight};
    for (size_t y = 0; y < dstHeight; ++y) {
        const Span span = spanned.row = rows[y];
        if (y && span.first == rows[y - 1].first && span.last == rows[y - 1].last &&
            span.firstWeight == rows[y - 1].firstWeight) {
            std::copy_n(dst.row(y - 1), dstWidth, dst.row(y));
            continue;
        }
        if (y && span.first == rows[y - 1].last)
            std::swap(spanned.top, spanned.bottom);
        else
            read(span.first, 1, spanned.top);
        read(span.last, 1, spanned.bottom);
        if (spanned.hasMiddle())
            read(span.first + 1, span.last - span.first - 1, spanned.middle);
        columns.average(spanned, dst.row(y));
    }
    return NIMBRO_RESULT_OK;
}

// ---- Whole ratios along both axes: blocks of pixels are averaged, or pixels are repeated.

// The mean of n pixels from their sum, with halves rounded up
class RoundedMean {
public:
    explicit RoundedMean(size_t n) : part_(1 / static_cast<float>(n)) {}

    uint8_t operator()(uint64_t sum) const
    {
        return toInteger<uint8_t>(static_cast<float>(sum) * part_ + 0.5f);
    }

private:
    float part_;
};

inline void scaleWhole(Plane<const uint8_t> src, uint32_t srcWidth, uint32_t srcHeight, Plane<uint8_t> dst,
                       uint32_t dstWidth, uint32_t dstHeight)
{
    const size_t across = std::max(srcWidth / dstWidth, 1u), down = std::max(srcHeight / dstHeight, 1u);
    const size_t repeatX = std::max(dstWidth / srcWidth, 1u), repeatY = std::max(dstHeight / srcHeight, 1u);
    const RoundedMean mean(across * down);
    for (size_t y = 0; y < dstHeight; ++y) {
        uint8_t* to = dst.row(y);
        if (y % repeatY) {
            std::copy_n(dst.row(y - 1), dstWidth, to);
            continue;
        }
        const size_t top = y / repeatY * down;
        if (across * down == 1 && repeatX == 1) {
            std::copy_n(src.row(top), dstWidth, to);
            continue;
        }
        for (size_t x = 0; x < dstWidth / repeatX; ++x) {
            uint64_t sum = 0;
            for (size_t i = 0; i < down; ++i)
                for (size_t j = 0; j < across; ++j)
                    sum += src.row(top + i)[x * across + j];
            std::fill_n(to + x * repeatX, repeatX, mean(sum));
        }
    }
}

// ---- The choice between nearest, bilinear and area scaling

// setCentres(), nearest() and whole() are the functions setCentres, scaleNearest and scaleWhole, or others
// that do the same. There may also be a byTwo(), as in bilinear.h.
template <class T>
concept ScaleMethod = LineMethod<T> && SpanMethod<T> &&
    requires(Axis<float> axis, Plane<const uint8_t> src, uint32_t size, Plane<uint8_t> dst)
{
    T::setCentres(axis);
    T::nearest(src, size, size, dst, size, size);
    T::whole(src, size, size, dst, size, size);
};

template <ScaleMethod Method>
nmbResult scaleArea(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                    uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    const Plane from{src, srcStride};
    const Plane to{dst, dstStride};
    // Halves are tested first, without a division: many ARMv7 processors have no instruction for it.
    const auto isWhole = [](uint32_t a, uint32_t b) {
        return a == uint64_t(b) * 2 || a % b == 0 || b % a == 0;
    };
    if (isWhole(srcWidth, dstWidth) && isWhole(srcHeight, dstHeight)) {
        Method::whole(from, srcWidth, srcHeight, to, dstWidth, dstHeight);
        return NIMBRO_RESULT_OK;
    }
    if (srcWidth <= dstWidth && srcHeight <= dstHeight) {
        const Interpolation<Method> image(srcWidth, srcHeight, dstWidth, dstHeight);
        if (!image)
            return NIMBRO_RESULT_NO_MEMORY;
        setCoverage(image.columns, Coverage(srcWidth, dstWidth, false));
        setCoverage(image.rows, Coverage(srcHeight, dstHeight, true));
        image.run(from, to);
        return NIMBRO_RESULT_OK;
    }
    // An upper limit of the source pixels that a pixel of the result touches
    const uint64_t pixels = (srcWidth / dstWidth + 2ull) * (srcHeight / dstHeight + 2ull);
    const auto average =
        pixels <= UINT32_MAX / 255 ? averageSpans<Method, uint32_t> : averageSpans<Method, uint64_t>;
    return average(from, srcWidth, srcHeight, to, dstWidth, dstHeight);
}

template <ScaleMethod Method>
nmbResult scale(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
                uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride, nmbInterpolationType interpolation)
{
    const bool isHalf = srcWidth == uint64_t(dstWidth) * 2 && srcHeight == uint64_t(dstHeight) * 2;
    switch (interpolation) {
    case NIMBRO_INTERP_NEAREST:
        Method::nearest({src, srcStride}, srcWidth, srcHeight, {dst, dstStride}, dstWidth, dstHeight);
        return NIMBRO_RESULT_OK;
    case NIMBRO_INTERP_BILINEAR:
        if (!isHalf) {
            const Interpolation<Method> image(srcWidth, srcHeight, dstWidth, dstHeight);
            if (!image)
                return NIMBRO_RESULT_NO_MEMORY;
            if constexpr (requires { Method::byTwo; })
                if (Method::byTwo({src, srcStride}, srcWidth, srcHeight, {dst, dstStride}, dstWidth,
                                  dstHeight))
                    return NIMBRO_RESULT_OK;
            Method::setCentres(image.columns);
            Method::setCentres(image.rows);
            image.run({src, srcStride}, {dst, dstStride});
            return NIMBRO_RESULT_OK;
        }
        [[fallthrough]];
    case NIMBRO_INTERP_AREA:
        return scaleArea<Method>(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
    default:
        return NIMBRO_RESULT_BAD_ARGUMENT;
    }
}

} // namespace nmb::resampling
