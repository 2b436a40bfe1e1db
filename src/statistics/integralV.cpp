#include "lanes/lanes.h"
#include "statistics/functions.h"
#include "statistics/integral.h"
#include "statistics/offers.h"

#include <algorithm>
#include <array>

using namespace nmb::statistics;

namespace {

// Running sums: the sum of the lanes 0 to i for each i, those for even i in val[0] and for odd i in val[1].
// Neighbouring values are first added in pairs: only half as many sums remain. The running sums of the pairs
// are the results for odd lanes. Subtracting the odd lane's value gives that for the even lane before it.

uint16x8x2_t runningSums(uint8x16_t values)
{
    uint16x8_t sums = vpaddlq_u8(values);
    sums = vaddq_u16(sums, vreinterpretq_u16_u64(vshlq_n_u64(vreinterpretq_u64_u16(sums), 16)));
    sums = vaddq_u16(sums, vreinterpretq_u16_u64(vshlq_n_u64(vreinterpretq_u64_u16(sums), 32)));
    const uint16x4_t low = vget_low_u16(sums);
    sums = vcombine_u16(low, vadd_u16(vget_high_u16(sums), vdup_lane_u16(low, 3)));
    return {{vsubq_u16(sums, vshrq_n_u16(vreinterpretq_u16_u8(values), 8)), sums}};
}

uint32x4x2_t runningSums(uint16x8_t values)
{
    uint32x4_t sums = vpaddlq_u16(values);
    sums = vaddq_u32(sums, vreinterpretq_u32_u64(vshlq_n_u64(vreinterpretq_u64_u32(sums), 32)));
    const uint32x2_t low = vget_low_u32(sums);
    sums = vcombine_u32(low, vadd_u32(vget_high_u32(sums), vdup_lane_u32(low, 1)));
    return {{vsubq_u32(sums, vshrq_n_u32(vreinterpretq_u32_u16(values), 16)), sums}};
}

// Return the sums of a row from its first column on: running sums plus "left", the sum of all columns before
// them. A vector for even columns is followed by one for the odd columns beside them.

std::array<uint32x4_t, 4> sumsOfRow(uint32x4_t left, uint16x8x2_t sums)
{
    return {vaddw_u16(left, vget_low_u16(sums.val[0])), vaddw_u16(left, vget_low_u16(sums.val[1])),
            vaddw_u16(left, vget_high_u16(sums.val[0])), vaddw_u16(left, vget_high_u16(sums.val[1]))};
}
std::array<uint32x4_t, 2> sumsOfRow(uint32x4_t left, uint32x4x2_t sums)
{
    return {vaddq_u32(left, sums.val[0]), vaddq_u32(left, sums.val[1])};
}

// Neighbouring sums in a row of the table: those of 32 bits in the order of sumsOfRow(), those of 64 bits in
// the order of their columns.

template <class Sum, size_t columns>
using TableSums =
    std::array<std::conditional_t<sizeof(Sum) == 4, uint32x4_t, uint64x2_t>, columns * sizeof(Sum) / 16>;

template <size_t size>
void loadSums(std::array<uint32x4_t, size>& sums, const uint32_t* from)
{
    for (size_t i = 0; i < size; i += 2) {
        const uint32x4x2_t two = vld2q_u32(from + 4 * i);
        sums[i] = two.val[0], sums[i + 1] = two.val[1];
    }
}
template <size_t size>
void addAndStore(std::array<uint32x4_t, size>& sums, std::array<uint32x4_t, size> row, uint32_t* to)
{
    for (size_t i = 0; i < size; i += 2) {
        const uint32x4x2_t two = {{sums[i] += row[i], sums[i + 1] += row[i + 1]}};
        vst2q_u32(to + 4 * i, two);
    }
}
void loadSums(std::array<uint64x2_t, 4>& sums, const uint64_t* from)
{
    for (size_t i = 0; i < 4; ++i)
        sums[i] = vld1q_u64(from + 2 * i);
}
void addAndStore(std::array<uint64x2_t, 4>& sums, std::array<uint32x4_t, 2> row, uint64_t* to)
{
    const uint32x4x2_t pairs = vtrnq_u32(row[0], row[1]);
    for (size_t i = 0; i < 4; ++i) {
        const uint32x4_t four = pairs.val[i % 2];
        sums[i] = vaddw_u32(sums[i], i < 2 ? vget_low_u32(four) : vget_high_u32(four));
        vst1q_u64(to + 2 * i, sums[i]);
    }
}

// Makes a function "addRows" for rowByRow() from two forms of the values: values(block, pixels) returns
// "block" values in a vector, single(pixels, x) that of column x. Blocks have "widest" values, the last one
// may have 8. The first n % 8 columns are added one by one. A pixel has "bytes" bytes.
template <size_t widest, size_t bytes = 1>
constexpr auto addValues(auto values, auto single)
{
    return [=]<class Sum, size_t rows>(std::integral_constant<size_t, rows>, size_t n,
                                       Plane<const uint8_t> pixels, const Sum* above, Plane<Sum> sums) {
        // With 64-bit sums, rows of more than 65536 columns are added one by one, too: the sum of their
        // squares may exceed the 32 bits of "left".
        size_t x = sizeof(Sum) == 8 && n > 65536 ? n : n % 8;
        uint32x4_t left[rows];
        for (size_t y = 0; y < rows; ++y)
            left[y] = vdupq_n_u32(uint32_t(addRow(
                x, [=](size_t x) { return single(pixels.row(y), x); }, y ? sums.row(y - 1) : above,
                sums.row(y))));
        const auto add = [&](auto block) {
            decltype(runningSums(values(block, pixels.data))) running[rows];
            // Unrolled, as compilers would otherwise keep the arrays in memory.
#pragma clang loop unroll(full)
            for (size_t y = 0; y < rows; ++y) {
                prefetchAhead<block * bytes>(pixels.row(y) + x * bytes);
                running[y] = runningSums(values(block, pixels.row(y) + x * bytes));
            }
            TableSums<Sum, block> table;
            loadSums(table, above + x);
#pragma clang loop unroll(full)
            for (size_t y = 0; y < rows; ++y) {
                const auto row = sumsOfRow(left[y], running[y]);
                left[y] = vdupq_lane_u32(vget_high_u32(row.back()), 1);
                addAndStore(table, row, sums.row(y) + x);
            }
            x += block;
        };
        while (x + widest <= n)
            add(std::integral_constant<size_t, widest>());
        if (widest > 8 && x < n)
            add(std::integral_constant<size_t, 8>());
    };
}

// Adds up every byte of a row or, for one component of interleaved chroma, the first or second of each pair.
template <size_t bytes, size_t first>
constexpr auto addBytes = addValues<16, bytes>(
    [](auto block, const uint8_t* from) {
        if constexpr (block == 16 && bytes == 1)
            return vld1q_u8(from);
        else if constexpr (block == 16)
            return vld2q_u8(from).val[first];
        else if constexpr (bytes == 1)
            return vmovl_u8(load<8>(from));
        else
            return vmovl_u8(vld2_u8(from).val[first]);
    },
    [](const uint8_t* from, size_t x) { return uint32_t(from[bytes * x + first]); });

constexpr auto addPixels = addBytes<1, 0>;
constexpr auto addFirsts = addBytes<2, 0>;
constexpr auto addSeconds = addBytes<2, 1>;
constexpr auto addSquares = addValues<8>(
    [](auto, const uint8_t* from) {
        const uint8x8_t pixels = load<8>(from);
        return vmull_u8(pixels, pixels);
    },
    [](const uint8_t* from, size_t x) { return square(from[x]); });

} // namespace

NMB_INTEGRATE(V)

#define INTEGRATE_PACKED_PATCH(size)                                                                         \
    void nmbIntegratePackedPatch##size##x##size##u8V(const uint8_t* src, uint32_t srcWidth,                  \
                                                     uint32_t srcHeight, uint32_t patchX, uint32_t patchY,   \
                                                     uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut)     \
    {                                                                                                        \
        nmbIntegratePatch##size##x##size##u8V(src, srcWidth, srcHeight, srcWidth, patchX, patchY,            \
                                              intgrlImgOut, intgrlSqrdImgOut);                               \
    }

INTEGRATE_PACKED_PATCH(12)
INTEGRATE_PACKED_PATCH(18)

// ---- Lines

namespace {

// The sums of pixels and of their squares, spread over lanes. Their totals wrap in 32 bits.
struct LineSums {
    uint32x4_t pixels = vdupq_n_u32(0), low = pixels, high = pixels;

    void add(uint8x16_t more)
    {
        pixels = vpadalq_u16(pixels, vpaddlq_u8(more));
        addSquares(more);
    }

    void addFour(const uint8_t* from)
    {
        const uint8x16_t a = vld1q_u8(from), b = vld1q_u8(from + 16), c = vld1q_u8(from + 32),
                         d = vld1q_u8(from + 48);
        pixels = vpadalq_u16(pixels, vpadalq_u8(vpadalq_u8(vpadalq_u8(vpaddlq_u8(a), b), c), d));
        addSquares(a);
        addSquares(b);
        addSquares(c);
        addSquares(d);
    }

    uint32_t ofSquares() const { return total(vaddq_u32(low, high)); }

private:
    void addSquares(uint8x16_t more)
    {
        const uint8x8_t first = vget_low_u8(more), second = vget_high_u8(more);
        low = vpadalq_u16(low, vmull_u8(first, first));
        high = vpadalq_u16(high, vmull_u8(second, second));
    }
};

} // namespace

void nmbIntegrateImageLineu8V(const uint8_t* imageIn, uint32_t numPxls, uint32_t* intgrl,
                              uint32_t* intgrlSqrd)
{
    if (numPxls < 16)
        return nmbIntegrateImageLineu8C(imageIn, numPxls, intgrl, intgrlSqrd);
    LineSums sums;
    size_t i = 0;
    for (; i + 64 <= numPxls; i += 64)
        sums.addFour(imageIn + i);
    for (; i + 16 <= numPxls; i += 16)
        sums.add(vld1q_u8(imageIn + i));
    sums.add(loadFew(imageIn + i, numPxls - i));
    *intgrl = total(sums.pixels);
    *intgrlSqrd = sums.ofSquares();
}

void nmbIntegrateImageLine64u8V(const uint8_t* imageIn, uint16_t* intgrl, uint32_t* intgrlSqrd)
{
    LineSums sums;
    sums.addFour(imageIn);
    *intgrl = static_cast<uint16_t>(total(sums.pixels));
    *intgrlSqrd = sums.ofSquares();
}
