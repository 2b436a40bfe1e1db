// Affine warps of two kinds: patches, whose corners must all lie inside the source, and whole images, whose
// pixels are 0 where their source position lies outside.
#pragma once

#include "resampling/source.h"

#include <algorithm>
#include <cstring>

namespace nmb::resampling {

// ---- Patches

// The source positions of a patch's pixels: (x, y) is that of the first one, and isInside is true if all four
// corners lie in the source. Results depend on how each step is rounded, so the order of operations is fixed.
class PatchFrame {
public:
    float x, y;

    PatchFrame(const Source& src, const float* center, const float* affine, uint32_t patchWidth,
               uint32_t patchHeight)
        : right_(static_cast<float>(src.width - 1)), bottom_(static_cast<float>(src.height - 1))
    {
        const float w = static_cast<float>(int32_t(patchWidth)) * 0.5f,
                    h = static_cast<float>(int32_t(patchHeight)) * 0.5f;
        const float *a = affine, *c = affine + 2;
        x = center[0] - (w * a[0] + h * a[1]);
        y = center[1] - (w * c[0] + h * c[1]);
        isInside =
            contains(x, y) &&
            contains(center[0] + ((w - 1) * a[0] - h * a[1]), center[1] + ((w - 1) * c[0] - h * c[1])) &&
            contains(center[0] - (w * a[0] - (h - 1) * a[1]), center[1] - (w * c[0] - (h - 1) * c[1])) &&
            contains(center[0] + ((w - 1) * a[0] + (h - 1) * a[1]),
                     center[1] + ((w - 1) * c[0] + (h - 1) * c[1]));
    }

    bool isInside;

private:
    bool contains(float x, float y) const { return x >= 0 && x <= right_ && y >= 0 && y <= bottom_; }

    float right_, bottom_;
};

inline uint8_t sampleTruncated(const Source& src, float x, float y)
{
    const Between column(x, src.width), row(y, src.height);
    const uint8_t* top = src.pixels.row(row.pixel) + column.pixel;
    const uint8_t* bottom = src.pixels.row(row.pixel + (src.height > 1)) + column.pixel;
    return mixTruncated(top, bottom, src.width > 1, column.part, row.part);
}

// ---- The 8 x 8 patch, in integers

struct Patch8x8 {
    int64_t x, y; // source position of the patch's first pixel, in Q16 like the affine matrix
    const int32_t* affine;

    Patch8x8(const int32_t* center, const int32_t* affine)
        : x(center[0] - 4 * (int64_t(affine[0]) + affine[1])),
          y(center[1] - 4 * (int64_t(affine[2]) + affine[3])), affine(affine)
    {
    }

    int64_t xAt(int i, int j) const { return x + int64_t(i) * affine[0] + int64_t(j) * affine[1]; }
    int64_t yAt(int i, int j) const { return y + int64_t(i) * affine[2] + int64_t(j) * affine[3]; }

    bool isWithin(const Source& src) const
    {
        const int64_t right = int64_t(src.width - 1) << 16, bottom = int64_t(src.height - 1) << 16;
        for (const int j : {0, 7})
            for (const int i : {0, 7})
                if (xAt(i, j) < 0 || xAt(i, j) > right || yAt(i, j) < 0 || yAt(i, j) > bottom)
                    return false;
        return true;
    }
};

// ---- Clipped images

// The columns begin <= x < end
struct ColumnRange {
    int64_t begin, end;

    ColumnRange operator&(ColumnRange other) const
    {
        return {std::max(begin, other.begin), std::min(end, other.end)};
    }
};

// The columns x < n for which low <= start + x * step <= high
inline ColumnRange columnsWithin(int64_t start, int64_t step, int64_t n, int64_t low, int64_t high)
{
    if (!step)
        return start >= low && start <= high ? ColumnRange{0, n} : ColumnRange{0, 0};
    if (step < 0)
        return columnsWithin(-start, -step, n, -high, -low);
    const auto roundedUp = [=](int64_t distance) { return distance <= 0 ? 0 : (distance + step - 1) / step; };
    return {std::min(n, roundedUp(low - start)), std::min(n, roundedUp(high + 1 - start))};
}

// How far outside the source a point may lie and still be sampled, in Q16: "before" the first column or row,
// "after" the last one. eachClippedRow() uses "after" to find the first column of a span, and afterAtEnd
// to find its end: bicubic warps end a span before the source's last column or row, but can begin there.
struct Reach {
    int32_t before, after, afterAtEnd;
};

// The columns of a row of the result that lie inside the source, and the Q16 source position of each
struct ClippedSpan {
    uint32_t begin, end;
    int64_t x, y; // source position of column 0
    int64_t xStep, yStep;

    int64_t xAt(size_t column) const { return x + int64_t(column) * xStep; }
    int64_t yAt(size_t column) const { return y + int64_t(column) * yStep; }

    // Calls run(begin, end) for the columns whose source position lies within 0 <= x <= right and 0 <= y <=
    // bottom, in Q16, and single(column) for each column of the span before and after these.
    template <class Run, class Single>
    void split(int64_t right, int64_t bottom, Run&& run, Single&& single) const
    {
        const auto isInner = [=, this](size_t column) {
            return xAt(column) >= 0 && xAt(column) <= right && yAt(column) >= 0 && yAt(column) <= bottom;
        };
        size_t from = begin, to = end;
        for (; from < to && !isInner(from); ++from)
            single(from);
        for (; from < to && !isInner(to - 1); --to)
            single(to - 1);
        run(from, to);
    }
};

// For each row of the result: clears it, finds the columns that lie inside the source, writes the first of
// them and the one after the last to "border", and calls sample(row, span) to fill them. The end of a span
// is calculated from the position of the row's last column, which is rounded once instead of once for each
// step. So the span's last points can lie a little outside the source.
template <size_t Channels, class Sample>
void eachClippedRow(const Source& src, const float* matrix, Plane<uint8_t> dst, uint32_t dstWidth,
                    uint32_t dstHeight, uint32_t* border, Reach reach, Sample&& sample)
{
    const auto fixed = [](float x) { return toInteger<int32_t>(x * 65536); };
    const int64_t right = (int64_t(src.width) - 1) * 65536, bottom = (int64_t(src.height) - 1) * 65536;
    const int64_t last = dstWidth ? dstWidth - 1 : 0, xStep = fixed(matrix[0]), yStep = fixed(matrix[3]);
    const auto shiftAtEnd = [=](float step, int64_t fixedStep) {
        return toInteger<int64_t>(static_cast<float>(last) * step * 65536) - last * fixedStep;
    };
    const int64_t xShift = shiftAtEnd(matrix[0], xStep), yShift = shiftAtEnd(matrix[3], yStep);
    int64_t x = fixed(matrix[2]), y = fixed(matrix[5]);
    for (size_t row = 0; row < dstHeight; ++row, x += fixed(matrix[1]), y += fixed(matrix[4])) {
        uint8_t* to = dst.row(row);
        std::fill_n(to, Channels * dstWidth, uint8_t(0));
        const auto within = [&](int64_t startX, int64_t startY, int32_t after) {
            return columnsWithin(startX, xStep, dstWidth, -reach.before, right + after) &
                   columnsWithin(startY, yStep, dstWidth, -reach.before, bottom + after);
        };
        const ColumnRange inside = within(x, y, reach.after);
        uint32_t* span = border + 2 * row;
        if (inside.begin >= inside.end) {
            span[0] = span[1] = dstWidth;
            continue;
        }
        const ColumnRange fromEnd = within(x + xShift, y + yShift, reach.afterAtEnd);
        span[0] = static_cast<uint32_t>(inside.begin);
        span[1] = std::max(fromEnd.begin < fromEnd.end ? static_cast<uint32_t>(fromEnd.end) : 0, span[0] + 1);
        sample(to, ClippedSpan{span[0], span[1], x, y, xStep, yStep});
    }
}

// ---- Sampling one channel of a clipped image

// Returns the source pixel nearest to (x, y), a position in Q16 that may lie up to half a pixel outside.
inline uint8_t sampleNearest(const Source& src, int64_t x, int64_t y)
{
    const auto nearest = [](int64_t position, uint32_t size) {
        return static_cast<size_t>(std::clamp<int64_t>((position + 0x8000) >> 16, 0, size - 1));
    };
    return src.pixels.row(nearest(y, src.height))[nearest(x, src.width)];
}

inline int32_t mixFixed(int32_t a, int32_t b, uint32_t part)
{
    return a + (int32_t(part) * (b - a) >> 16);
}

inline uint8_t sampleBilinear(const Source& src, int64_t x, int64_t y)
{
    x = std::clamp<int64_t>(x, 0, int64_t(src.width - 1) << 16);
    y = std::clamp<int64_t>(y, 0, int64_t(src.height - 1) << 16);
    const uint32_t xPart = x & 0xFFFF, yPart = y & 0xFFFF;
    const uint8_t* top = src.pixels.row(static_cast<size_t>(y >> 16)) + (x >> 16);
    // Where yPart or xPart is 0 the next row or column has no weight, and may lie outside the source.
    const uint8_t* bottom = yPart ? top + src.pixels.stride : top;
    const size_t next = xPart ? 1 : 0;
    return static_cast<uint8_t>(
        mixFixed(mixFixed(top[0], top[next], xPart), mixFixed(bottom[0], bottom[next], xPart), yPart));
}

constexpr Reach nearestReach = {0x8000, 0x7FFF, 0x7FFF}, bilinearReach = {0, 0, 0};

// Fills a span by nearest neighbours. Both variants use this loop: it only loads and stores single pixels,
// which vectors can't do faster.
inline void sampleNearest(const Source& src, uint8_t* to, ClippedSpan span)
{
    const int64_t limit = int64_t(1) << 32; // positions in "run" have 32 bits
    const auto single = [&](size_t column) {
        to[column] = sampleNearest(src, span.xAt(column), span.yAt(column));
    };
    ClippedSpan shifted = span;
    shifted.x += 0x8000;
    shifted.y += 0x8000;
    const auto run = [&](size_t first, size_t end) {
        uint32_t x = static_cast<uint32_t>(shifted.xAt(first)), y = static_cast<uint32_t>(shifted.yAt(first));
        const uint32_t xStep = static_cast<uint32_t>(span.xStep), yStep = static_cast<uint32_t>(span.yStep);
        const Plane pixels = src.pixels; // a copy: a reference would be read again after each store
        const auto next = [&]() -> uint32_t {
            const uint8_t* const pixel = pixels.row(y >> 16) + (x >> 16);
            x += xStep;
            y += yStep;
            asm("" : "+r"(x), "+r"(y)); // else compilers would keep more multiples of the steps than fit
            return *pixel;
        };
        uint8_t *at = to + first, *const last = to + end;
        for (; last - at >= 4; at += 4) {
            const uint32_t a = next(), b = next(), c = next(), d = next();
            at[0] = uint8_t(a), at[1] = uint8_t(b), at[2] = uint8_t(c), at[3] = uint8_t(d);
        }
        while (at < last)
            *at++ = static_cast<uint8_t>(next());
    };
    shifted.split(std::min(int64_t(src.width) << 16, limit) - 1,
                  std::min(int64_t(src.height) << 16, limit) - 1, run, single);
}

} // namespace nmb::resampling
