// Gradients of windows of 3 x 3 pixels in vectors
#pragma once

#include "edges/gradient.h"
#include "lanes/columns.h"

namespace nmb::edges {

inline int16x8x2_t operator+(int16x8x2_t a, int16x8x2_t b)
{
    return {{vaddq_s16(a.val[0], b.val[0]), vaddq_s16(a.val[1], b.val[1])}};
}

inline int16x8x2_t operator-(int16x8x2_t a, int16x8x2_t b)
{
    return {{vsubq_s16(a.val[0], b.val[0]), vsubq_s16(a.val[1], b.val[1])}};
}

// Returns sum + weight * (a - b).
template <int weight>
int16x8x2_t addDifference(int16x8x2_t sum, uint8x16_t a, uint8x16_t b)
{
    const auto half = [](int16x8_t sum, uint8x8_t a, uint8x8_t b) {
        const uint8x8_t times = vdup_n_u8(weight);
        const uint16x8_t from = vreinterpretq_u16_s16(sum);
        return vreinterpretq_s16_u16(weight == 1 ? vaddq_u16(from, vsubl_u8(a, b))
                                                 : vmlsl_u8(vmlal_u8(from, a, times), b, times));
    };
    return {{half(sum.val[0], vget_low_u8(a), vget_low_u8(b)),
             half(sum.val[1], vget_high_u8(a), vget_high_u8(b))}};
}

// In narrower images the portable variants are faster.
constexpr uint32_t leastWidth = 10;

// The size of tiles that are derived in strips, so that they stay in the cache with their gradients: in the
// first one on ARM.
#ifdef __ARM_NEON
constexpr size_t tilePixels = 4096;
#else
constexpr size_t tilePixels = 49152;
#endif

// The rows of an image from "top" to before "bottom", for which gradients are calculated. Beyond the image,
// at() returns its outermost rows.
struct GradientRows {
    Plane<const uint8_t> src;
    size_t width, height, top, bottom;

    const uint8_t* at(ptrdiff_t y) const
    {
        return src.row(size_t(std::clamp<ptrdiff_t>(y, 0, ptrdiff_t(height) - 1)));
    }
};

// All rows but the outermost ones
inline GradientRows innerRows(const uint8_t* src, uint32_t stride, uint32_t width, uint32_t height)
{
    return {{src, stride}, width, height, 1, std::max(height, 1u) - 1};
}

// Writes undivided Sobel gradients but for the first and the last column. dx or dy may be null.
void deriveSobel(const GradientRows& image, Plane<int16_t> dx, Plane<int16_t> dy);

// Calculates the Sobel gradients of a strip of columns, from top to bottom: what a source row adds to the
// next two results stays in registers.
template <class Rows>
void deriveStrip(Columns<16> columns, GradientRows image, Rows rows)
{
    const uint8_t* row = image.at(ptrdiff_t(image.top) - 1);
    BinomialSum<2, int16x8_t> low, high;
    int16x8x2_t dx;
    // Takes row y of the pixels. Sets dx to the derivatives in the row above it, and returns the sums from
    // which dy is calculated. Above the image y wraps to the largest number.
    const auto takeRow = [&, last = image.height - 1](size_t y) {
        const uint8x16_t left = columns.load(row), here = columns.load(row + 1),
                         right = columns.load(row + 2);
        row += y < last ? image.src.stride : 0;
        const int16x8x2_t across = addDifference<1>({}, right, left);
        dx = {{low.next(across.val[0]), high.next(across.val[1])}};
        uint16x8_t smoothed[] = {vaddl_u8(vget_low_u8(left), vget_low_u8(right)),
                                 vaddl_u8(vget_high_u8(left), vget_high_u8(right))};
        computeFirst(smoothed);
        smoothed[0] = vmlal_u8(smoothed[0], vget_low_u8(here), vdup_n_u8(2));
        smoothed[1] = vmlal_u8(smoothed[1], vget_high_u8(here), vdup_n_u8(2));
        computeFirst(smoothed);
        return int16x8x2_t{{vreinterpretq_s16_u16(smoothed[0]), vreinterpretq_s16_u16(smoothed[1])}};
    };
    int16x8x2_t above = takeRow(image.top - 1), middle = takeRow(image.top);
#pragma clang loop unroll_count(2)
    for (size_t y = image.top; y < image.bottom; ++y) {
        const int16x8x2_t below = takeRow(y + 1);
        int16x8x2_t dy = below - above;
        // An in-order processor would wait if one result were stored before the next is calculated.
        computeFirst(dx.val);
        computeFirst(dy.val);
        rows(y)(columns, dx, dy);
        above = middle;
        middle = below;
    }
}

// Calculates the gradients of all columns but the outermost ones. For each row y, rows(y) must return a
// function store(columns, dx, dy), which writes the gradients of a block of columns. Column 0 of "columns" is
// column 1 of the image.
template <GradientWeights weights, class Rows>
void differentiate(GradientRows image, Rows storeRow)
{
    const size_t n = image.width - 2, rows = tilePixels / n;
    if (weights.outer == 1 && n >= 16 && rows >= 24)
        return inTiles(rows, image.top, image.bottom, [=](size_t from, size_t to) {
            coverBlocks<16>(0, n, [=](size_t x) {
                deriveStrip({x}, {image.src, image.width, image.height, from, to}, storeRow);
            });
        });
    const uint8_t *nextAbove = image.at(ptrdiff_t(image.top) - 1), *next = image.at(ptrdiff_t(image.top));
    for (size_t y = image.top; y < image.bottom; ++y) {
        const uint8_t *above = nextAbove, *beside = next, *below = image.at(ptrdiff_t(y) + 1);
        nextAbove = beside, next = below;
        const auto derive = [&](auto columns) {
            // Along both diagonals: their sum is part of dx, their difference part of dy.
            int16x8x2_t falling = {}, rising = {};
            if constexpr (weights.outer) {
                falling = addDifference<weights.outer>(falling, columns.load(below + 2), columns.load(above));
                rising = addDifference<weights.outer>(rising, columns.load(above + 2), columns.load(below));
            }
            return std::pair{addDifference<weights.middle>(falling + rising, columns.load(beside + 2),
                                                           columns.load(beside)),
                             addDifference<weights.middle>(falling - rising, columns.load(below + 1),
                                                           columns.load(above + 1))};
        };
        const auto store = storeRow(y);
        if (n < 16) {
            const ColumnEnds<16, 8> all = {n};
            const auto [dx, dy] = derive(all);
            store(all, dx, dy);
            continue;
        }
        size_t x = 0;
        auto gradients = derive(Columns<16>{0});
        // Stores gradients only before the next ones are calculated, so that an in-order processor needn't
        // wait for them.
        const auto advance = [&](size_t step) {
            for (const uint8_t** row : {&above, &beside, &below})
                movePointer(*row, ptrdiff_t(step));
            store(Columns<16>{x}, gradients.first, gradients.second);
            x += step;
            prefetchAhead<16>(below);
            gradients = derive(Columns<16>{0});
        };
        while (x + 32 <= n)
            advance(16);
        if (x + 16 < n)
            advance(n - 16 - x);
        store(Columns<16>{x}, gradients.first, gradients.second);
    }
}

} // namespace nmb::edges
