#include "core/scratch.h"
#include "statistics/functions.h"
#include "statistics/integral.h"
#include "statistics/offers.h"

#include <algorithm>

using namespace nmb::statistics;

namespace {

// Makes a function "addRows" for rowByRow() from one that returns the value of column x.
constexpr auto addValues(auto value)
{
    return [=]<class Sum>(size_t rows, size_t n, Plane<const uint8_t> pixels, const Sum* above,
                          Plane<Sum> sums) {
        for (size_t y = 0; y < rows; ++y) {
            addRow(
                n, [=, row = pixels.row(y)](size_t x) { return value(row, x); }, above, sums.row(y));
            above = sums.row(y);
        }
    };
}

constexpr auto addPixels = addValues([](const uint8_t* from, size_t x) { return uint32_t(from[x]); });
constexpr auto addSquares = addValues([](const uint8_t* from, size_t x) { return square(from[x]); });
constexpr auto addFirsts = addValues([](const uint8_t* from, size_t x) { return uint32_t(from[2 * x]); });
constexpr auto addSeconds =
    addValues([](const uint8_t* from, size_t x) { return uint32_t(from[2 * x + 1]); });

} // namespace

NMB_INTEGRATE(C)

namespace {

// Writes a row of the table. The sum for pixel x, sums[x + 1], consists of the sum for its upper left
// neighbour, the pixel itself, and two diagonals that run up and to the right: one from the pixel above it,
// the other from that pixel's right neighbour. Without __restrict the compiler wouldn't vectorise the loop.
void addTiltedRow(size_t width, const uint8_t* __restrict from, const uint32_t* __restrict above,
                  uint32_t* __restrict diagonals, uint32_t* __restrict sums)
{
#pragma clang loop vectorize_width(16)
    for (size_t x = 0; x < width; ++x) {
        const uint32_t up = diagonals[x], besideUp = diagonals[x + 1];
        sums[x + 1] = above[x] + from[x] + up + besideUp;
        diagonals[x] = besideUp + from[x];
    }
}

} // namespace

void nmbTiltedIntegralu8s32C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             int32_t* dst, uint32_t dstStride)
{
    // For each pixel of the previous row, the sum of the diagonal that runs from it up and to the right. The
    // element after the last pixel's stays 0.
    const Scratch<uint32_t> diagonals(Size(srcWidth) + 1, unalignedScratch);
    if (!diagonals) {
        logPrint(logError, libraryTag, "%s - scratch buffer allocation failed", "nmbTiltedIntegralu8s32C");
        return;
    }
    std::fill_n(static_cast<uint32_t*>(diagonals), srcWidth + 1, 0);
    const Plane image{src, srcStride};
    const Plane table{reinterpret_cast<uint32_t*>(dst), dstStride};
    std::fill_n(table.row(0), size_t(srcWidth) + 1, 0);
    for (size_t y = 0; y < srcHeight; ++y) {
        const uint32_t* const above = table.row(y);
        uint32_t* const sums = table.row(y + 1);
        sums[0] = above[1];
        addTiltedRow(srcWidth, image.row(y), above, diagonals, sums);
    }
}

// ---- Lines

void nmbIntegrateImageLineu8C(const uint8_t* imageIn, uint32_t numPxls, uint32_t* intgrl,
                              uint32_t* intgrlSqrd)
{
    uint32_t sum = 0, ofSquares = 0;
    for (size_t i = 0; i < numPxls; ++i) {
        sum += imageIn[i];
        ofSquares += square(imageIn[i]);
    }
    *intgrl = sum;
    *intgrlSqrd = ofSquares;
}

void nmbIntegrateImageLine64u8C(const uint8_t* imageIn, uint16_t* intgrl, uint32_t* intgrlSqrd)
{
    uint32_t sum;
    nmbIntegrateImageLineu8C(imageIn, 64, &sum, intgrlSqrd);
    *intgrl = static_cast<uint16_t>(sum);
}
