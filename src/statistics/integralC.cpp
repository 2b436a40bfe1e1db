#include "core/scratch.h"
#include "statistics/functions.h"
#include "statistics/integral.h"
#include "statistics/offers.h"

#include <algorithm>

using namespace nmb::statistics;

namespace {

// Arguments "values" for integrate(): it adds up a row's pixels, their squares, or one component of
// interleaved chroma.
auto pixels(const uint8_t* from)
{
    return [=](size_t x) { return uint32_t(from[x]); };
}

auto squares(const uint8_t* from)
{
    return [=](size_t x) { return square(from[x]); };
}

auto everySecond(const uint8_t* from)
{
    return [=](size_t x) { return uint32_t(from[2 * x]); };
}

// Fills a table whose first row and column are 0.
template <class Values>
void integrateBordered(Plane<const uint8_t> src, uint32_t width, uint32_t height, Plane<uint32_t> table,
                       Values values)
{
    integrate(src, width, height, insideBorder(table, width, height), values);
}

void integratePatch(Plane<const uint8_t> src, uint32_t x, uint32_t y, uint32_t width, uint32_t height,
                    Plane<uint32_t> sums, Plane<uint32_t> ofSquares)
{
    const Plane patch{src.row(y) + x, src.stride};
    integrateBordered(patch, width, height, sums, pixels);
    integrateBordered(patch, width, height, ofSquares, squares);
}

} // namespace

void nmbIntegrateImageu8_v2C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint32_t* dst, uint32_t dstStride)
{
    integrateBordered({src, srcStride}, srcWidth, srcHeight, {dst, dstStride}, pixels);
}

void nmbIntegrateImageu8u64C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint32_t* dstIntgrl, uint64_t* dstIntgrlSqrd, uint32_t dstIntgrlStride,
                             uint32_t dstIntgrlSqrdStride)
{
    integrate({src, srcStride}, srcWidth, srcHeight, Plane{dstIntgrl, dstIntgrlStride}, pixels);
    integrate({src, srcStride}, srcWidth, srcHeight, Plane{dstIntgrlSqrd, dstIntgrlSqrdStride}, squares);
}

void nmbIntegrateImageYCbCr420PseudoPlanaru8C(const uint8_t* srcY, const uint8_t* srcC, uint32_t srcWidth,
                                              uint32_t srcHeight, uint32_t srcYStride, uint32_t srcCStride,
                                              uint32_t* integralY, uint32_t* integralCb, uint32_t* integralCr,
                                              uint32_t integralYStride, uint32_t integralCbStride,
                                              uint32_t integralCrStride)
{
    integrateBordered({srcY, srcYStride}, srcWidth, srcHeight, {integralY, integralYStride}, pixels);
    const uint32_t width = srcWidth / 2, height = srcHeight / 2;
    integrateBordered({srcC, srcCStride}, width, height, {integralCb, integralCbStride}, everySecond);
    integrateBordered({srcC + 1, srcCStride}, width, height, {integralCr, integralCrStride}, everySecond);
}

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
    // element behind them stays 0.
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

// ---- Patches

NMB_INTEGRATE_PATCHES(C)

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
