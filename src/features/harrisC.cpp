#include "features/harris.h"

using namespace nmb::features;

namespace {

struct PortableKernels {
    static constexpr uint32_t rowsAtOnce = 1;

    template <class Scoring, class Rows>
    static void addRows(const Scoring& scoring, const uint8_t* src, uint32_t width, uint32_t stride,
                        uint32_t y, uint32_t n, const Rows& rows)
    {
        for (const uint32_t end = y + n; y < end; ++y, src += stride) {
            setProducts(src, width, stride, rows);
            // These are the scores of row y - 2. As that is negative for the first rows, the number of
            // buffers is added, which leads to the same buffer.
            setScores(scoring, width, rows, rows.scoresOf(y + rows.count - 2));
        }
    }

    // Writes the products xx, yy and xy of the gradients in an image row to one buffered row each.
    template <class Rows>
    static void setProducts(const uint8_t* row, uint32_t width, uint32_t stride, const Rows& rows)
    {
        const uint8_t *const above = row - stride, *const below = row + stride;
        for (uint32_t x = 1; x < width - 1; ++x) {
            const int right = (row[x + 1] - row[x - 1]) >> 1, down = (below[x] - above[x]) >> 1;
            rows.productRow(0)[x] = int16_t(right * right);
            rows.productRow(1)[x] = int16_t(down * down);
            rows.productRow(2)[x] = int16_t(right * down);
        }
    }

    // Smooths with the weights 1 4 6 4 1 in both directions. Vertically they result from four passes that add
    // each value to that of the row above; sums[i] keeps the row's value before pass i.
    static int32_t smooth(const int16_t* products, int32_t* sums)
    {
        int32_t value = products[-2] + products[2] + 4 * (products[-1] + products[1]) + 6 * products[0];
        for (int i = 0; i < 4; ++i) {
            const int32_t sum = value + sums[i];
            sums[i] = value;
            value = sum;
        }
        return value >> 8;
    }

    template <class Scoring, class Rows>
    static void setScores(const Scoring& scoring, uint32_t width, const Rows& rows,
                          typename Scoring::Type* scores)
    {
        for (uint32_t x = 3; x < width - 3; ++x) {
            const auto smoothed = [&](uint32_t i) {
                return smooth(rows.productRow(i) + x, rows.sums + size_t(12) * x + 4 * i);
            };
            const int32_t xx = smoothed(0), yy = smoothed(1), xy = smoothed(2);
            scores[x] = scoring(xx, yy, xy);
        }
    }

    template <class Score, class Found>
    static void eachCandidate(Score threshold, const Score* row, const Score*, const Score*,
                              InnerRange columns, Found found)
    {
        for (uint32_t x = columns.begin; x < columns.end; ++x)
            if (row[x] > threshold && !found(x))
                return;
    }
};

} // namespace

NMB_HARRIS(C, PortableKernels)
