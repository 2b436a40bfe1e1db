#include "edges/sobel.h"

#include "core/rows.h"
#include "edges/functions.h"
#include "edges/gradientV.h"
#include "lanes/columns.h"

#include <algorithm>

using namespace nmb::edges;

namespace {

// Images are filtered in tiles, whose sums stay in the first cache. The results are written row by row, so
// that lines of the cache are complete when they go to memory.
constexpr size_t tileHeight = 16, tileWidth = 192, pitch = tileWidth + 32;

// For each pixel of a tile the sums down its window, smoothed and as the difference between below and above.
// Along the rows, both are smoothed with the weights 1 2 1.
struct ColumnSums {
    uint16_t smoothed[tileHeight * pitch];
    int16_t difference[tileHeight * pitch];
};

// Calculates the sums for eight columns, from column x of the tile on. "from" points to the upper left pixel
// of the first window.
template <size_t taps>
void addColumns(const uint8_t* from, size_t stride, size_t height, ColumnSums& sums, size_t x)
{
    const auto next = [&] {
        fetchNext<8>(from);
        const uint8x8_t left = vld1_u8(from), middle = vld1_u8(from + 1), right = vld1_u8(from + 2);
        from += stride;
        return vmlal_u8(vaddl_u8(left, right), middle, vdup_n_u8(2));
    };
    BinomialSum<taps - 3, uint16x8_t> smooth;
    BinomialSum<2, uint16x8_t> smoother;
    std::array<uint16x8_t, 2> above = {};
    // Two rows at a time: an in-order processor calculates one of them while it waits for the other.
    const auto addTwoRows = [&](auto write) {
        const uint16x8_t first = next(), second = next();
        const auto here = smooth.next(first, second), smoothed = smoother.next(here[0], here[1]);
        for (size_t i = 0; i < 2; ++i)
            write(smoothed[i], vreinterpretq_s16_u16(vsubq_u16(here[i], above[i])));
        above = here;
    };
    for (size_t y = 0; y < taps - 1; y += 2) // until the first window is complete
        addTwoRows([](auto, auto) {});
    for (size_t y = 0; y < height; y += 2)
        addTwoRows([&](uint16x8_t smoothed, int16x8_t difference) {
            vst1q_u16(sums.smoothed + x, smoothed);
            vst1q_s16(sums.difference + x, difference);
            x += pitch;
        });
}

// Calculates eight dx from the smoothed sums of the window's columns, and eight dy from their differences.
// The arguments return the sums i columns further right.
template <size_t taps, class Smoothed, class Difference>
int16x8x2_t derivativesOf(Smoothed s, Difference d)
{
    if constexpr (taps == 5)
        return {{vreinterpretq_s16_u16(vsubq_u16(s(2), s(0))),
                 vaddq_s16(vaddq_s16(d(0), d(2)), vshlq_n_s16(d(1), 1))}};
    // Derivatives for windows of 7 x 7 pixels can exceed 16 bits: they are saturated.
    const auto across = [=](auto half) {
        const auto difference = [=](uint16x8_t right, uint16x8_t left) {
            return vreinterpretq_s32_u32(vsubl_u16(half(right), half(left)));
        };
        return vqmovn_s32(vaddq_s32(difference(s(4), s(0)), vshlq_n_s32(difference(s(3), s(1)), 1)));
    };
    const int16x8_t outer = vaddq_s16(d(0), d(4)), inner = vaddq_s16(d(1), d(3));
    const auto down = [=](auto half) {
        const int32x4_t sum = vaddw_s16(vshll_n_s16(half(inner), 2), half(outer));
        return vqmovn_s32(vmlal_n_s16(sum, half(d(2)), 6));
    };
    return {{vcombine_s16(across([](uint16x8_t v) { return vget_low_u16(v); }),
                          across([](uint16x8_t v) { return vget_high_u16(v); })),
             vcombine_s16(down([](int16x8_t v) { return vget_low_s16(v); }),
                          down([](int16x8_t v) { return vget_high_s16(v); }))}};
}

// Calculates the derivatives of a tile. "pixels" points to the upper left pixel of its first window.
template <size_t taps>
void deriveTile(const uint8_t* pixels, uint32_t stride, uint32_t width, uint32_t height, Plane<int16_t> dx,
                Plane<int16_t> dy)
{
    const auto row = [=](size_t y) {
        return [toDx = dx.row(y), toDy = dy.row(y)](auto columns, auto x, auto y) {
            columns.store(toDx, x);
            columns.store(toDy, y);
        };
    };
    if constexpr (taps == 3)
        return differentiate<sobel>(pixels, width + 2, height + 2, stride,
                                    [=](size_t y) { return row(y - 1); });
    ColumnSums sums;
    for (size_t x = 0; x < width + taps - 3; x += 8)
        addColumns<taps>(pixels + x, stride, height, sums, x);
    for (size_t y = 0; y < height; ++y)
        inColumns<8>(width, [smoothed = sums.smoothed + y * pitch, difference = sums.difference + y * pitch,
                             store = row(y)](auto columns) {
            const int16x8x2_t both =
                derivativesOf<taps>([=](size_t i) { return columns.load(smoothed + i); },
                                    [=](size_t i) { return columns.load(difference + i); });
            store(columns, both.val[0], both.val[1]);
        });
}

// Copies n pixels of a row from column "first" on, which may lie outside the image. There the outermost pixel
// is repeated.
void copyClamped(uint8_t* to, const uint8_t* row, size_t width, ptrdiff_t first, size_t n)
{
    const size_t before = size_t(std::max<ptrdiff_t>(-first, 0)), begin = size_t(first + ptrdiff_t(before)),
                 inside = std::min(n - before, width - begin);
    std::fill_n(to, before, row[0]);
    copyRow(to + before, row + begin, inside);
    std::fill_n(to + before + inside, n - before - inside, row[width - 1]);
}

// Calculates the derivatives in the rows from "top" to before "bottom", but for "margin" columns on each
// side. Where a window reaches outside the image, the outermost pixels are repeated.
template <size_t taps>
void deriveRows(const DerivedImage& image, size_t margin, size_t top, size_t bottom)
{
    constexpr size_t reach = taps / 2;
    const auto [width, height, src, dx, dy] = image;
    uint8_t pixels[(tileHeight + taps) * pitch];
    int16_t unwanted[tileWidth];
    for (; top < bottom; top += tileHeight) {
        const size_t rows = std::min(tileHeight, bottom - top);
        for (size_t left = margin; left + margin < width; left += tileWidth) {
            const size_t columns = std::min(tileWidth, width - margin - left);
            const auto tile = [&](Plane<int16_t> plane) {
                return plane.data ? Plane(plane.row(top) + left, plane.stride) : Plane(unwanted, 0);
            };
            const uint8_t* from = pixels;
            uint32_t stride = pitch;
            // The steps above fill whole vectors, for which they read up to a row and 16 columns more.
            if (top >= reach && left >= reach && top + rows + reach < height &&
                left + columns + 16 <= width) {
                from = src.row(top - reach) + left - reach;
                stride = src.stride;
            } else {
                for (size_t y = 0; y < rows + taps; ++y)
                    copyClamped(pixels + y * pitch,
                                src.row(std::min<size_t>(std::max(top + y, reach) - reach, height - 1)),
                                width, ptrdiff_t(left) - ptrdiff_t(reach), columns + 16);
            }
            deriveTile<taps>(from, stride, uint32_t(columns), uint32_t(rows), tile(dx), tile(dy));
        }
    }
}

template <class Kernels>
nmbResult derive(const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride, int16_t* dx,
                 int16_t* dy, uint32_t dxyStride, nmbBorderType borderType, uint8_t borderValue)
{
    constexpr uint32_t taps = std::size(Kernels::smooth), reach = taps / 2;
    const DerivedImage image = {width, height, {src, srcStride}, {dx, dxyStride}, {dy, dxyStride}};
    if (borderType == NIMBRO_BORDER_CLAMP) {
        deriveRows<taps>(image, 0, 0, height);
        return NIMBRO_RESULT_OK;
    }
    const nmbResult result = deriveBoth<nmbFilterConvSepMxNs16V, Kernels>(
        src, width, height, srcStride, dx, dy, dxyStride, borderType, borderValue, NIMBRO_REGION_FRAME);
    if (result != NIMBRO_RESULT_OK)
        return result;
    if constexpr (taps == 3)
        nmbImageGradientSobelPlanars16_v3V(src, width, height, srcStride, dx, dy, dxyStride);
    else
        deriveRows<taps>(image, reach, reach, std::max(height, reach) - reach);
    return result;
}

} // namespace

template <size_t taps>
void nmb::edges::deriveRowsV(const DerivedImage& image, size_t top, size_t bottom)
{
    deriveRows<taps>(image, 0, top, bottom);
}
template void nmb::edges::deriveRowsV<3>(const DerivedImage&, size_t, size_t);
template void nmb::edges::deriveRowsV<5>(const DerivedImage&, size_t, size_t);
template void nmb::edges::deriveRowsV<7>(const DerivedImage&, size_t, size_t);

nmbResult nmbFilterSobel3x3u8s16V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride,
                                  nmbBorderType borderType, uint8_t borderValue)
{
    return derive<SobelKernels3>(src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride, borderType,
                                 borderValue);
}

nmbResult nmbFilterSobel5x5u8s16V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride,
                                  nmbBorderType borderType, uint8_t borderValue)
{
    return derive<SobelKernels5>(src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride, borderType,
                                 borderValue);
}

nmbResult nmbFilterSobel7x7u8s16V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride,
                                  nmbBorderType borderType, uint8_t borderValue)
{
    return derive<SobelKernels7>(src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride, borderType,
                                 borderValue);
}
