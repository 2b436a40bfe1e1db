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

// Calculates the gradients of all pixels but the outermost ones. For each row y, rows(y) must return a
// function store(columns, dx, dy), which writes the gradients of a block of columns. Column 0 of "columns" is
// column 1 of the image.
template <GradientWeights weights, class Rows>
void differentiate(const uint8_t* source, uint32_t width, uint32_t height, uint32_t srcStride, Rows rows)
{
    const Plane src(source, srcStride);
    if (width < 3)
        return;
    for (size_t y = 1; y + 1 < height; ++y)
        inColumns<16>(width - 2, [=, above = src.row(y - 1), beside = src.row(y), below = src.row(y + 1),
                                  store = rows(y)](auto columns) {
            columns.fetchAhead(below);
            // Along both diagonals: their sum is part of dx, their difference part of dy.
            int16x8x2_t falling = {}, rising = {};
            if constexpr (weights.outer) {
                falling = addDifference<weights.outer>(falling, columns.load(below + 2), columns.load(above));
                rising = addDifference<weights.outer>(rising, columns.load(above + 2), columns.load(below));
            }
            store(columns,
                  addDifference<weights.middle>(falling + rising, columns.load(beside + 2),
                                                columns.load(beside)),
                  addDifference<weights.middle>(falling - rising, columns.load(below + 1),
                                                columns.load(above + 1)));
        });
}

} // namespace nmb::edges
