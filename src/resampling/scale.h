// Scaling to any size with a choice of interpolation, in single precision. Positions are reached by repeated
// addition, and their rounding is part of the result.
#pragma once

#include "core/convert.h"
#include "resampling/interpolate.h"

namespace nmb {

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

inline void setCentres(Axis<float>& axis, uint32_t src)
{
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
struct Coverage {
    const Scratch<Span> spans;
    const uint32_t size;
    const float inner;

    // Rows leave out a last pixel that they only touch.
    Coverage(uint32_t src, uint32_t dst, bool areRows)
        : spans(dst), size(dst), inner(std::min(1.0f, static_cast<float>(dst) / static_cast<float>(src)))
    {
        const float scale = static_cast<float>(dst) / static_cast<float>(src),
                    ratio = static_cast<float>(src) / static_cast<float>(dst);
        float position = 0;
        for (uint32_t i = 0; spans && i < dst; ++i) {
            Span& span = spans[i];
            span.first = toInteger<uint32_t>(position);
            span.firstWeight = scale * (1 - (position - static_cast<float>(span.first)));
            position += ratio;
            span.last = toInteger<uint32_t>(position);
            span.lastWeight = scale * (position - static_cast<float>(span.last));
            if (areRows && span.lastWeight == 0) {
                --span.last;
                span.lastWeight = scale;
            }
            span.first = std::min(span.first, src - 1);
            span.last = std::min(span.last, src - 1);
            // What the walk's rounding has lost by the end would darken it.
            if (i == dst - 1)
                span.lastWeight =
                    1 - (span.firstWeight + inner * static_cast<float>(int32_t(span.last - span.first) - 1));
            if (span.first == span.last)
                span.firstWeight = span.lastWeight = 0.5f;
        }
    }

    // For a direction that isn't reduced: each pixel touches two of the source at most.
    void setAxis(Axis<float>& axis) const
    {
        for (uint32_t i = 0; i < size; ++i) {
            const Span& span = spans[i];
            if (span.first == span.last)
                axis.set(i, span.first, 1, 0);
            else
                axis.set(i, span.first, span.firstWeight, span.lastWeight);
        }
    }
};

// A row of the source as its spans need it: their first pixels, the sums of those between, their last ones
class SpannedRow {
public:
    explicit SpannedRow(size_t width) : width_(width), values_(3 * width) {}

    explicit operator bool() const { return bool(values_); }
    const float* first() const { return values_; }
    const float* inner() const { return values_ + width_; }
    const float* last() const { return values_ + 2 * width_; }

    template <class T>
    void read(const T* from, const Span* spans)
    {
        for (size_t x = 0; x < width_; ++x) {
            const Span span = spans[x];
            uint32_t sum = 0;
            for (size_t i = span.first + 1; i < span.last; ++i)
                sum += from[i];
            values_[x] = static_cast<float>(from[span.first]);
            values_[x + width_] = static_cast<float>(sum);
            values_[x + 2 * width_] = static_cast<float>(from[span.last]);
        }
    }

private:
    size_t width_;
    Scratch<float> values_;
};

// What a row of the result is made of: the first and the last source row that it touches, and the sum of
// those between, if there are any.
struct SpannedRows {
    const SpannedRow &top, &middle, &bottom;
    bool hasMiddle;
    float topWeight, middleWeight, bottomWeight;
    const Coverage& columns;

    uint8_t at(size_t x) const
    {
        const float first = columns.spans[x].firstWeight, last = columns.spans[x].lastWeight;
        const float inner = columns.inner;
        float sum = topWeight * first * top.first()[x] + inner * (topWeight * top.inner()[x]) +
                    topWeight * last * top.last()[x];
        if (hasMiddle)
            sum += middleWeight * inner * middle.inner()[x] +
                   middleWeight * (first * middle.first()[x] + last * middle.last()[x]);
        sum += bottomWeight * first * bottom.first()[x];
        sum += inner * (bottomWeight * bottom.inner()[x]);
        sum += bottomWeight * last * bottom.last()[x];
        return static_cast<uint8_t>(toInteger<uint32_t>(sum + 0.5f));
    }
};

// write(rows, to, n) makes a row of the result. False without memory.
template <class Write>
bool averageSpans(Plane<const uint8_t> src, uint32_t srcWidth, const Coverage& columns, const Coverage& rows,
                  Plane<uint8_t> dst, Write&& write)
{
    SpannedRow top(columns.size), middle(columns.size), bottom(columns.size);
    const Scratch<uint32_t> sums(srcWidth);
    if (!top || !middle || !bottom || !sums)
        return false;
    for (size_t y = 0; y < rows.size; ++y) {
        const Span span = rows.spans[y];
        if (y && span.first == rows.spans[y - 1].first && span.last == rows.spans[y - 1].last &&
            span.firstWeight == rows.spans[y - 1].firstWeight) {
            std::copy_n(dst.row(y - 1), columns.size, dst.row(y));
            continue;
        }
        top.read(src.row(span.first), columns.spans);
        bottom.read(src.row(span.last), columns.spans);
        const bool hasMiddle = span.last > span.first + 1;
        if (hasMiddle) {
            std::copy_n(src.row(span.first + 1), srcWidth, static_cast<uint32_t*>(sums));
            for (size_t row = span.first + 2; row < span.last; ++row) {
                const uint8_t* from = src.row(row);
                for (size_t x = 0; x < srcWidth; ++x)
                    sums[x] += from[x];
            }
            middle.read(static_cast<const uint32_t*>(sums), columns.spans);
        }
        write(SpannedRows{top, middle, bottom, hasMiddle, span.firstWeight, rows.inner, span.lastWeight,
                          columns},
              dst.row(y), columns.size);
    }
    return true;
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
    const Coverage columns(srcWidth, dstWidth, false), rows(srcHeight, dstHeight, true);
    if (!columns.spans || !rows.spans)
        return NIMBRO_RESULT_NO_MEMORY;
    bool done;
    if (srcWidth <= dstWidth && srcHeight <= dstHeight) {
        Axis<float> across(srcWidth, dstWidth), down(srcHeight, dstHeight);
        if (!across || !down)
            return NIMBRO_RESULT_NO_MEMORY;
        columns.setAxis(across);
        rows.setAxis(down);
        done = interpolate(Method(across, srcWidth), from, across, down, to);
    } else {
        done = averageSpans(from, srcWidth, columns, rows, to, Method::average);
    }
    return done ? NIMBRO_RESULT_OK : NIMBRO_RESULT_NO_MEMORY;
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
            Axis<float> columns(srcWidth, dstWidth), rows(srcHeight, dstHeight);
            if (!columns || !rows)
                return NIMBRO_RESULT_NO_MEMORY;
            setCentres(columns, srcWidth);
            setCentres(rows, srcHeight);
            return interpolate(Method(columns, srcWidth), {src, srcStride}, columns, rows, {dst, dstStride})
                       ? NIMBRO_RESULT_OK
                       : NIMBRO_RESULT_NO_MEMORY;
        }
        [[fallthrough]];
    case NIMBRO_INTERP_AREA:
        return scaleArea<Method>(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
    default:
        return NIMBRO_RESULT_BAD_ARGUMENT;
    }
}

} // namespace nmb
