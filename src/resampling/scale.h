// Scaling to any size with a choice of interpolation, in single precision. Positions are reached by repeated
// addition, and their rounding is part of the result.
#pragma once

#include "core/convert.h"
#include "nimbro/resampling.h"
#include "resampling/interpolate.h"

#include <cmath>
#include <utility>

namespace nmb::resampling {

// ---- Nearest: the pixel under the centre of each of the result

class CentreWalk {
public:
    CentreWalk(uint32_t src, uint32_t dst)
        : last_(src - 1), step_(static_cast<float>(src) / static_cast<float>(dst)), position_(0.5f * step_)
    {
    }

    // Of the next pixel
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

// ---- Area: the mean of what a pixel of the result covers

// The first and the last source pixel that one of the result touches, with their weights. Those between have
// the same everywhere.
struct Span {
    uint32_t first, last;
    float firstWeight, lastWeight;
};

// One direction
class Coverage {
public:
    const float inner; // the weight of whole pixels

    // Rows leave out a last pixel that they only touch.
    Coverage(uint32_t src, uint32_t dst, bool areRows)
        : inner(std::min(1.0f, static_cast<float>(dst) / static_cast<float>(src))), src_(src), dst_(dst),
          areRows_(areRows)
    {
    }

    // Calls set(i, span) for each pixel of the result.
    template <class Set>
    void each(Set&& set) const
    {
        const float scale = static_cast<float>(dst_) / static_cast<float>(src_),
                    ratio = static_cast<float>(src_) / static_cast<float>(dst_);
        float position = 0;
        for (uint32_t i = 0; i < dst_; ++i) {
            Span span;
            span.first = toInteger<uint32_t>(position);
            span.firstWeight = scale * (1 - (position - static_cast<float>(span.first)));
            position += ratio;
            span.last = toInteger<uint32_t>(position);
            span.lastWeight = scale * (position - static_cast<float>(span.last));
            if (areRows_ && span.lastWeight == 0) {
                --span.last;
                span.lastWeight = scale;
            }
            if (i == dst_ - 1 && span.last >= src_)
                span.lastWeight = inner;
            span.first = std::min(span.first, src_ - 1);
            span.last = std::min(span.last, src_ - 1);
            // In large images the walk's rounding adds up to a part of the last pixel, which would darken it.
            const float lost = 1 - (span.firstWeight + span.lastWeight +
                                    inner * static_cast<float>(int32_t(span.last - span.first) - 1));
            if (i == dst_ - 1 && std::abs(lost) > 1.0f / 1024)
                span.lastWeight += lost;
            if (span.first == span.last)
                span.firstWeight = span.lastWeight = 0.5f;
            set(i, span);
        }
    }

private:
    uint32_t src_, dst_;
    bool areRows_;
};

// For a direction that isn't reduced: each pixel touches two of the source at most.
inline void setCoverage(Axis<float> axis, const Coverage& coverage)
{
    coverage.each([&](uint32_t i, const Span& span) {
        if (span.first == span.last)
            axis.set(i, span.first, 1, 0);
        else
            axis.set(i, span.first, span.firstWeight, span.lastWeight);
    });
}

// A row of the source as the spans of a row need it: their first pixels, the sums of those between, their
// last ones
struct SpannedRow {
    float *first, *inner, *last;

    template <class Sum, class T>
    void read(const T* from, const Span* spans, size_t n) const
    {
        for (size_t x = 0; x < n; ++x) {
            // All are read before the first is written, which compilers can't know to be elsewhere.
            const Span span = spans[x];
            const T before = from[span.first], behind = from[span.last];
            Sum sum = 0;
            for (size_t i = span.first + 1; i < span.last; ++i)
                sum += from[i];
            first[x] = static_cast<float>(before);
            inner[x] = static_cast<float>(sum);
            last[x] = static_cast<float>(behind);
        }
    }
};

// What a row of the result is made of: the first and the last source row that it touches, and the sum of
// those between, if there are any. All have room for whole blocks.
struct SpannedRows {
    SpannedRow top, middle, bottom;
    const Span* columns;
    float innerColumn, innerRow; // the weights of whole pixels
    bool reducesColumns, reducesRows;
    Span row;

    bool hasMiddle() const { return row.last > row.first + 1; }

    uint8_t at(size_t x) const
    {
        const float first = columns[x].firstWeight, last = columns[x].lastWeight;
        float sum = row.firstWeight * first * top.first[x] + innerColumn * (row.firstWeight * top.inner[x]) +
                    row.firstWeight * last * top.last[x];
        if (hasMiddle())
            sum += innerRow * innerColumn * middle.inner[x] +
                   innerRow * (first * middle.first[x] + last * middle.last[x]);
        sum += row.lastWeight * first * bottom.first[x];
        sum += innerColumn * (row.lastWeight * bottom.inner[x]);
        sum += row.lastWeight * last * bottom.last[x];
        return static_cast<uint8_t>(toInteger<uint32_t>(sum + 0.5f));
    }
};

// Method::average(rows, to, n) makes a row of the result. A Sum holds all that a pixel covers.
template <class Method, class Sum>
nmbResult averageSpans(Plane<const uint8_t> src, uint32_t srcWidth, uint32_t srcHeight, Plane<uint8_t> dst,
                       uint32_t dstWidth, uint32_t dstHeight)
{
    const size_t length = (size_t(dstWidth) + 7) / 8 * 8;
    const ScratchParts<Span, Span, float, Sum> memory({length, dstHeight, Size(9) * length, srcWidth});
    if (!memory)
        return NIMBRO_RESULT_NO_MEMORY;
    Span *const columns = std::get<0>(memory.parts()), *const rows = std::get<1>(memory.parts());
    float* const values = std::get<2>(memory.parts());
    Sum* const sums = std::get<3>(memory.parts());
    const Coverage across(srcWidth, dstWidth, false), down(srcHeight, dstHeight, true);
    across.each([=](uint32_t i, const Span& span) { columns[i] = span; });
    down.each([=](uint32_t i, const Span& span) { rows[i] = span; });
    const auto row = [=](size_t i) {
        return SpannedRow{values + 3 * i * length, values + (3 * i + 1) * length,
                          values + (3 * i + 2) * length};
    };
    SpannedRows spanned = {.top = row(0),
                           .middle = row(1),
                           .bottom = row(2),
                           .columns = columns,
                           .innerColumn = across.inner,
                           .innerRow = down.inner,
                           .reducesColumns = srcWidth > dstWidth,
                           .reducesRows = srcHeight > dstHeight,
                           .row = {}};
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
            spanned.top.read<Sum>(src.row(span.first), columns, dstWidth);
        spanned.bottom.read<Sum>(src.row(span.last), columns, dstWidth);
        if (span.last == span.first + 2) {
            spanned.middle.read<Sum>(src.row(span.first + 1), columns, dstWidth);
        } else if (spanned.hasMiddle()) {
            std::copy_n(src.row(span.first + 1), srcWidth, sums);
            for (size_t i = span.first + 2; i < span.last; ++i) {
                const uint8_t* from = src.row(i);
                for (size_t x = 0; x < srcWidth; ++x)
                    sums[x] += from[x];
            }
            spanned.middle.read<Sum>(sums, columns, dstWidth);
        }
        Method::average(spanned, dst.row(y), dstWidth);
    }
    return NIMBRO_RESULT_OK;
}

// ---- Whole ratios: blocks are averaged, pixels repeated.

// The mean of n pixels, rounded half up.
class RoundedMean {
public:
    explicit RoundedMean(size_t n) : part_(1 / static_cast<float>(n)) {}

    uint8_t operator()(uint64_t sum) const
    {
        return static_cast<uint8_t>(toInteger<uint32_t>(static_cast<float>(sum) * part_ + 0.5f));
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

// ---- The choice. A Method has its own nearest() and whole(), and the rows of the others.

template <class Method>
nmbResult scaleArea(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                    uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    const Plane from{src, srcStride};
    const Plane to{dst, dstStride};
    const auto isWhole = [](uint32_t a, uint32_t b) { return a % b == 0 || b % a == 0; };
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
    const uint64_t pixels = (srcWidth / dstWidth + 2ull) * (srcHeight / dstHeight + 2ull); // of a span
    const auto average =
        pixels <= UINT32_MAX / 255 ? averageSpans<Method, uint32_t> : averageSpans<Method, uint64_t>;
    return average(from, srcWidth, srcHeight, to, dstWidth, dstHeight);
}

template <class Method>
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
            setCentres(image.columns);
            setCentres(image.rows);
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
