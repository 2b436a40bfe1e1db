// Halving and doubling an image with the binomial kernel 1 4 6 4 1 along each axis. Both variants filter down
// the columns first, then along the rows.
#pragma once

#include "core/rows.h"

#include <algorithm>
#include <array>

namespace nmb::resampling {

// ---- Halving: destination pixel i is centred on source pixel 2 * i. Taps outside the image are left out,
// and the sum is divided by the weight of the remaining ones.

// The sum of the taps that lie inside the image, for row or column i of a destination that has n of them
constexpr uint32_t weightWithin(size_t i, size_t n)
{
    return n == 1 ? 10 : i == 0 ? 11 : i == n - 1 ? 15 : 16;
}

// Adds up pixels of five source rows with the weights 1 4 6 4 1; blend() does it for five columns. Float
// results depend on the order of the additions, which differs between the two functions. Both variants keep
// to it.
template <class Sum>
constexpr Sum blendDown(std::type_identity_t<Sum> a, std::type_identity_t<Sum> b, std::type_identity_t<Sum> c,
                        std::type_identity_t<Sum> d, std::type_identity_t<Sum> e)
{
    return static_cast<Sum>(((a + 4 * b) + 6 * c) + (4 * d + e));
}
// Adds up the sums of five neighbouring columns with the weights 1 4 6 4 1.
template <class Sum>
constexpr Sum blend(std::type_identity_t<Sum> a, std::type_identity_t<Sum> b, std::type_identity_t<Sum> c,
                    std::type_identity_t<Sum> d, std::type_identity_t<Sum> e)
{
    return static_cast<Sum>(((a + 4 * b) + (6 * c + 4 * d)) + e);
}

// Divides a weighted sum of bytes by the sum of the weights and rounds halves up. sum * reciprocal fits 32
// bits, and the quotient is exact.
class ByWeight {
public:
    constexpr ByWeight(uint32_t weight, uint8_t)
        : half_(weight / 2), reciprocal_(((1 << 24) + weight - 1) / weight)
    {
    }

    uint8_t operator()(uint16_t sum) const { return static_cast<uint8_t>((sum + half_) * reciprocal_ >> 24); }

private:
    uint32_t half_, reciprocal_;
};

class ByFloatWeight {
public:
    constexpr ByFloatWeight(uint32_t weight, float) : factor_(factorOf(weight)) {}

    float operator()(float sum) const { return static_cast<float>(sum * factor_); }

private:
    // Returns 1 / weight, rounded to a float and then to eight digits, but 0.01 for 100. Results depend on
    // these digits, so they aren't calculated.
    static constexpr double factorOf(uint32_t weight)
    {
        switch (weight) {
        case 100:
            return 0.01;
        case 110:
            return 0.0090909088;
        case 121:
            return 0.0082644625;
        case 150:
            return 0.0066666668;
        case 160:
            return 0.0062500001;
        case 165:
            return 0.0060606059;
        case 176:
            return 0.0056818184;
        case 225:
            return 0.0044444446;
        case 240:
            return 0.0041666669;
        default:
            return 0.00390625;
        }
    }

    double factor_;
};

constexpr ByWeight divider(uint32_t weight, uint8_t kind)
{
    return {weight, kind};
}
constexpr ByFloatWeight divider(uint32_t weight, float kind)
{
    return {weight, kind};
}

// The five source rows from which one row of the result is calculated
template <class T>
struct HalvedRow {
    using Sum = std::conditional_t<std::is_same_v<T, float>, float, uint16_t>;

    std::array<const T*, 5> rows; // null for rows outside the image
    size_t width;                 // of the result's row
    uint32_t weight;

    HalvedRow(Plane<const T> src, uint32_t srcWidth, uint32_t srcHeight, size_t y)
        : width(srcWidth / 2), weight(weightWithin(y, srcHeight / 2))
    {
        for (size_t i = 0; i < 5; ++i) {
            const size_t at = 2 * y + i - 2; // wraps to a huge number above the image
            rows[i] = at < srcHeight ? src.row(at) : nullptr;
        }
    }

    bool isInner() const { return weight == 16; }

    void write(T* dst) const
    {
        for (size_t first = 0; first < width; first += part)
            writePart(dst, first, std::min(part, width - first));
    }

    // The first pixel of the result's row. All five source rows must exist.
    T innerFirst() const
    {
        constexpr auto divide = divider(16 * 11, T());
        return divide(blend<Sum>(0, 0, innerSum(0), innerSum(1), innerSum(2)));
    }
    // The last pixel of the result's row. All five source rows must exist.
    T innerLast() const
    {
        constexpr auto divide = divider(16 * 15, T());
        const size_t column = 2 * width - 4;
        return divide(blend<Sum>(innerSum(column), innerSum(column + 1), innerSum(column + 2),
                                 innerSum(column + 3), 0));
    }

private:
    static constexpr size_t part = 256;
    static constexpr T outside[2 * part + 3] = {};

    Sum innerSum(size_t column) const
    {
        return blendDown<Sum>(rows[0][column], rows[1][column], rows[2][column], rows[3][column],
                              rows[4][column]);
    }

    void writePart(T* dst, size_t first, size_t n) const
    {
        // Each column's weighted sum over the five rows: sums[i] belongs to source column 2 * first - 2 + i.
        Sum sums[2 * part + 3] = {};
        const size_t skipped = first ? 0 : 2, column = 2 * first + skipped - 2;
        const size_t columns = std::min(2 * n + 3 - skipped, 2 * width - column);
        const T* from[5];
        for (size_t i = 0; i < 5; ++i)
            from[i] = rows[i] ? rows[i] + column : outside;
        for (size_t i = 0; i < columns; ++i)
            sums[skipped + i] = blendDown<Sum>(from[0][i], from[1][i], from[2][i], from[3][i], from[4][i]);

        // Even and odd columns are stored apart, so that the compiler can vectorise the loop in "fill".
        Sum even[part + 2], odd[part + 1];
        for (size_t x = 0; x <= n; ++x) {
            even[x] = sums[2 * x];
            odd[x] = sums[2 * x + 1];
        }
        even[n + 1] = sums[2 * n + 2];

        const auto fill = [&](size_t begin, size_t end, uint32_t columnWeight) {
            const auto divide = divider(weight * columnWeight, T());
            for (size_t x = begin; x < end; ++x)
                dst[first + x] = divide(blend<Sum>(even[x], odd[x], even[x + 1], odd[x + 1], even[x + 2]));
        };
        const bool begins = !first, ends = first + n == width && n > begins;
        if (begins)
            fill(0, 1, weightWithin(0, width));
        fill(begins, n - ends, 16);
        if (ends)
            fill(n - 1, n, weightWithin(width - 1, width));
    }
};

// ---- Doubling: even pixels lie on source pixels, odd ones halfway between two. The row or column before the
// first one is a copy of the second one, the one after the last is a copy of the last.

inline size_t before(size_t i, size_t n)
{
    return i ? i - 1 : n > 1;
}

inline size_t after(size_t i, size_t n)
{
    return std::min(i + 1, n - 1);
}

// A source row and its neighbours, which give two rows of the result
struct DoubledRow {
    const uint8_t *above, *middle, *below;
    size_t width;

    DoubledRow(Plane<const uint8_t> src, uint32_t srcWidth, uint32_t srcHeight, size_t y)
        : above(src.row(before(y, srcHeight))), middle(src.row(y)), below(src.row(after(y, srcHeight))),
          width(srcWidth)
    {
    }

    // Writes two pixels for each source column begin <= x < end to both rows of the result. All these columns
    // must have a left and a right neighbour.
    void write(uint8_t* even, uint8_t* odd, size_t begin, size_t end) const
    {
        for (size_t x = begin; x < end; ++x)
            write(even, odd, x, x - 1, x + 1);
    }

    // Writes the pixels for the first and the last source column, which lack a neighbour, to both rows.
    void writeEnds(uint8_t* even, uint8_t* odd) const
    {
        write(even, odd, 0, before(0, width), after(0, width));
        write(even, odd, width - 1, before(width - 1, width), width - 1);
    }

private:
    uint32_t onRow(size_t x) const { return above[x] + 6 * middle[x] + below[x]; }
    uint32_t belowRow(size_t x) const { return middle[x] + below[x]; }

    void write(uint8_t* even, uint8_t* odd, size_t x, size_t left, size_t right) const
    {
        const uint32_t on = onRow(x), onRight = onRow(right), between = belowRow(x),
                       betweenRight = belowRow(right);
        even[2 * x] = static_cast<uint8_t>((onRow(left) + 6 * on + onRight + 32) >> 6);
        even[2 * x + 1] = static_cast<uint8_t>((on + onRight + 8) >> 4);
        odd[2 * x] = static_cast<uint8_t>((belowRow(left) + 6 * between + betweenRight + 8) >> 4);
        odd[2 * x + 1] = static_cast<uint8_t>((between + betweenRight + 2) >> 2);
    }
};

} // namespace nmb::resampling
