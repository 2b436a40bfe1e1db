/*
 * Subtracts from each pixel the mean of the box around it and, if asked, divides by the box's
 * standard deviation. For 8-bit images the sums of the boxes come either from running sums that
 * move down the image or from differences of integral images; the same lambda turns both into
 * pixels. Float images go through normalizeBox() one element at a time.
 */
#include "core/pointwise.h"
#include "statistics/functions.h"
#include "statistics/normalizeBox.h"

#include <algorithm>
#include <cmath>

using namespace nmb::statistics;

namespace {

// Clamps before the conversion, which is undefined for floats that int8_t can't hold: 200 becomes
// 127. A NaN would pass through the clamp, so callers must keep it out.
int8_t saturated(float value)
{
    return static_cast<int8_t>(std::clamp(value, -128.f, 127.f));
}

} // namespace

nmbResult nmbNormalizeLocalBoxu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, uint32_t boxWidth, uint32_t boxHeight,
                                  uint32_t divideByDeviation, int8_t* dst, uint32_t dstStride)
{
    const Plane image{src, srcStride};
    const Plane result{dst, dstStride};
    const auto normalize = [=](size_t y, auto box) {
        const uint8_t* const from = image.row(y);
        int8_t* const to = result.row(y);
        // Local copies: the compiler would read captured values again after each write to the result.
        const size_t width = srcWidth;
        const bool divides = divideByDeviation;
        for (size_t x = 0; x < width; ++x) {
            const uint32_t sum = box.sums[x], pixel = from[x], count = box.columns[x] * box.rows;
            // The two shares replace a division by the box's size. In a corner, a box of 3 x 3 is
            // cut to 2 x 2: a sum of 40 gives 0.5 * (0.5 * 40) = 10.
            const float mean = box.shares[x] * (box.rowShare * static_cast<float>(sum));
            if (!divides) {
                // Rounds halves upward: pixel 10 and mean 12.5 give floor(-2) = -2.
                to[x] = saturated(std::floor(static_cast<float>(pixel + 0.5 - double(mean))));
                continue;
            }
            const uint64_t ofSquares = box.squares[x];
            // All pixels of the box are equal to this one: there is no deviation to divide by.
            if (sum == count * pixel && ofSquares == uint64_t(sum) * pixel) {
                // The test uses whole numbers, so no rounding blurs it. A box of a single pixel
                // ends here too, which keeps count - 1 above 0 below.
                to[x] = 0;
                continue;
            }
            // With n pixels, (n - 1) / sqrt((n - 1) * d) equals 1 / sqrt(d / (n - 1)), so one
            // inverse root replaces root and division. Pixels 10 and 20 have mean 15 and spread 1
            // * (500 - 450) = 50: 20 becomes 5 / 7.07 = 0.71, rounded to 1.
            const float freedom = static_cast<float>(count - 1);
            const float spread = freedom * (static_cast<float>(ofSquares) - static_cast<float>(sum) * mean);
            const float scaled = freedom * nmbIsqrt(spread) * (static_cast<float>(pixel) - mean);
            // Only a NaN differs from itself; it becomes 0 instead of reaching saturated().
            to[x] = scaled == scaled ? saturated(std::floor(0.5f + scaled)) : 0;
        }
    };
    if (!isObserved<nmbIntegrateImageu8u64C>()) {
        const Boxes<uint8_t, uint32_t, uint64_t> boxes(srcWidth, srcHeight, boxWidth, boxHeight);
        if (!boxes)
            return NIMBRO_RESULT_NO_MEMORY;
        boxes.eachRow(
            image,
            [=](const uint8_t* in, const uint8_t* out, uint32_t* sums, uint64_t* squares) {
                // Without division nobody reads the squares, so null skips them.
                moveSumsSingly(srcWidth, in, out, sums, divideByDeviation ? squares : nullptr);
            },
            normalize);
        return NIMBRO_RESULT_OK;
    }

    // The sums over the rows of a box are differences of two rows of the integral images. A row of zeros
    // stands above the images, for boxes that begin at the first row.
    const Boxes<uint8_t, uint32_t, uint64_t, uint32_t, uint64_t> boxes(
        srcWidth, srcHeight, boxWidth, boxHeight, Size(srcWidth) * (Size(srcHeight) + 1));
    if (!boxes)
        return NIMBRO_RESULT_NO_MEMORY;
    const Plane sums{boxes.more<0>(), 4 * srcWidth};
    const Plane squares{boxes.more<1>(), 8 * srcWidth};
    std::fill_n(sums.data, srcWidth, 0);
    std::fill_n(squares.data, srcWidth, 0);
    // Writing from row 1 on makes row k the sums over the first k image rows: for top 0 and bottom
    // 2, row 2 minus row 0 covers image rows 0 and 1.
    nmbIntegrateImageu8u64(src, srcWidth, srcHeight, srcStride, sums.row(1), squares.row(1), sums.stride,
                           squares.stride);
    const auto sumUp = [=](size_t top, size_t bottom, uint32_t* to, uint64_t* squaresTo) {
        const auto subtract = singly([](auto lower, auto upper) { return lower - upper; });
        subtract(srcWidth, to, sums.row(bottom), sums.row(top));
        if (divideByDeviation)
            subtract(srcWidth, squaresTo, squares.row(bottom), squares.row(top));
    };
    boxes.eachRow(sumUp, normalize);
    return NIMBRO_RESULT_OK;
}

nmbResult nmbNormalizeLocalBoxf32C(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, uint32_t boxWidth, uint32_t boxHeight,
                                   uint32_t divideByDeviation, float* dst, uint32_t dstStride)
{
    return normalizeBox([](auto operation) { return singly(operation); },
                        [](uint32_t count) { return static_cast<float>(count); }, nmbIsqrt, {src, srcStride},
                        srcWidth, srcHeight, boxWidth, boxHeight, divideByDeviation, {dst, dstStride});
}
