#include "edges/sobel.h"

#include "core/rows.h"
#include "edges/functions.h"
#include "edges/gradientV.h"
#include "lanes/columns.h"

#include <algorithm>

using namespace nmb::edges;

namespace {

// Images are filtered in tiles, whose sums stay in the L1 cache. The results are written row by row, so
// that lines of the cache are complete when they go to memory.
constexpr size_t tileHeight = 32, tileWidth = 96, pitch = tileWidth + 32, tileSize = tileHeight * pitch;

// For eight neighbouring columns and each row of a tile, writes two sums over the rows of a window: the
// smoothed one and, "tileSize" elements further, the difference between below and above. The pixels are first
// smoothed along their rows with the weights 1 2 1. "from" points to the upper left pixel of the first
// window.
template <size_t taps>
void addColumns(const uint8_t* from, size_t stride, size_t height, int16_t* to)
{
    const auto next = [&] {
        prefetchNext<8>(from);
        const uint8x8_t left = vld1_u8(from), middle = vld1_u8(from + 1), right = vld1_u8(from + 2);
        movePointer(from, ptrdiff_t(stride));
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
            write(vreinterpretq_s16_u16(smoothed[i]), vreinterpretq_s16_u16(vsubq_u16(here[i], above[i])));
        above = here;
    };
    for (size_t y = 0; y < taps - 1; y += 2) // until the first window is complete
        addTwoRows([](auto, auto) {});
#pragma clang loop unroll_count(2)
    for (size_t y = 0; y < height; y += 2)
        addTwoRows([&](int16x8_t smoothed, int16x8_t difference) {
            vst1q_s16(to, smoothed);
            vst1q_s16(to + tileSize, difference);
            movePointer(to, pitch);
        });
}

// Calculates eight dx from the smoothed sums of the windows' columns, and eight dy from their differences.
template <size_t taps>
int16x8x2_t derivativesOf(const int16_t* sums)
{
    const auto s = [=](size_t i) { return vreinterpretq_u16_s16(vld1q_s16(sums + i)); };
    const auto d = [=](size_t i) { return vld1q_s16(sums + tileSize + i); };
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

// Calculates the derivatives of a tile. "pixels" begins with the upper left pixel of its first window.
template <size_t taps>
void deriveTile(Plane<const uint8_t> pixels, size_t width, size_t height, Plane<int16_t> dx,
                Plane<int16_t> dy)
{
    int16_t sums[2 * tileSize];
    coverBlocks<8>(0, width + taps - 3,
                   [&](size_t x) { addColumns<taps>(pixels.data + x, pixels.stride, height, sums + x); });
    for (size_t y = 0; y < height; ++y) {
        const auto derive = [row = sums + y * pitch](size_t x) { return derivativesOf<taps>(row + x); };
        const auto store = [toDx = dx.row(y), toDy = dy.row(y)](size_t x, int16x8x2_t both) {
            vst1q_s16(toDx + x, both.val[0]);
            vst1q_s16(toDy + x, both.val[1]);
        };
        coverColumns(
            width, [=](size_t x) { store(x, derive(x)); },
            [=](size_t x) {
                const int16x8x2_t first = derive(x), second = derive(x + 8);
                store(x, first);
                store(x + 8, second);
            });
    }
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
        // Sums are calculated for two rows at a time.
        const size_t rows = std::min(tileHeight, bottom - top), evenRows = rows + rows % 2;
        for (size_t next = margin; next + margin < width; next += tileWidth) {
            // The last tile has eight columns or more, for which it may overlap the one before it.
            const size_t left = std::min(next, width - margin - 8),
                         columns = std::min(tileWidth, width - margin - left);
            const auto tile = [&](Plane<int16_t> plane) {
                return plane.data ? Plane(plane.row(top) + left, plane.stride) : Plane(unwanted, 0);
            };
            Plane<const uint8_t> from(pixels, pitch);
            if (top >= reach && left >= reach && top + evenRows + reach <= height &&
                left + columns + reach <= width) {
                from = {src.row(top - reach) + left - reach, src.stride};
            } else {
                const size_t before = left ? 0 : reach, begin = left + before - reach,
                             n = std::min(columns + 2 * reach - before, width - begin);
                for (size_t y = 0; y < evenRows + 2 * reach; ++y) {
                    const uint8_t* const row =
                        src.row(std::min<size_t>(std::max(top + y, reach) - reach, height - 1));
                    uint8_t* const to = pixels + y * pitch;
                    memset(to, row[0], reach);
                    copyRow(to + before, row + begin, n);
                    memset(to + before + n, row[width - 1], reach);
                }
            }
            deriveTile<taps>(from, columns, rows, tile(dx), tile(dy));
        }
    }
}

// Calculates the derivatives for windows of 3 x 3 pixels in the first and the last column. Outside the image
// these are repeated.
void deriveEnds(const GradientRows& image, Plane<int16_t> dx, Plane<int16_t> dy)
{
    // Returns the differences between the neighbours of both pixels in a row, then their smoothed sums.
    const auto sumsOf = [=](ptrdiff_t y) {
        const uint8_t *const first = image.at(y), *const last = first + image.width - 1;
        return std::array{first[1] - first[0], last[0] - last[-1], first[1] + 3 * first[0],
                          last[-1] + 3 * last[0]};
    };
    auto above = sumsOf(ptrdiff_t(image.top) - 1), beside = sumsOf(ptrdiff_t(image.top));
    for (size_t y = image.top; y < image.bottom; ++y) {
        const auto below = sumsOf(ptrdiff_t(y) + 1);
        for (const size_t i : {0, 1}) {
            const size_t x = i * (image.width - 1);
            if (dx.data)
                dx.row(y)[x] = int16_t(above[i] + 2 * beside[i] + below[i]);
            if (dy.data)
                dy.row(y)[x] = int16_t(below[i + 2] - above[i + 2]);
        }
        above = beside;
        beside = below;
    }
}

template <>
void deriveRows<3>(const DerivedImage& image, size_t margin, size_t top, size_t bottom)
{
    // As many rows at a time as stay in the L1 cache for the outermost columns.
    inTiles(tilePixels / image.width + 1, top, bottom, [&](size_t from, size_t to) {
        const GradientRows rows = {image.src, image.width, image.height, from, to};
        deriveSobel(rows, image.dx, image.dy);
        if (!margin)
            deriveEnds(rows, image.dx, image.dy);
    });
}

template <class Kernels, auto& portable>
nmbResult derive(const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride, int16_t* dx,
                 int16_t* dy, uint32_t dxyStride, nmbBorderType borderType, uint8_t borderValue)
{
    if (width < (std::size(Kernels::smooth) == 3 ? leastWidth : 16))
        return portable(src, width, height, srcStride, dx, dy, dxyStride, borderType, borderValue);
    constexpr uint32_t taps = std::size(Kernels::smooth), reach = taps / 2;
    const DerivedImage image = {width, height, {src, srcStride}, {dx, dxyStride}, {dy, dxyStride}};
    if (borderType == NIMBRO_BORDER_CLAMP) {
        deriveRows<taps>(image, 0, 0, height);
        return NIMBRO_RESULT_OK;
    }
    const nmbResult result = deriveBoth<nmbFilterConvSepMxNs16V, Kernels>(
        src, width, height, srcStride, dx, dy, dxyStride, borderType, borderValue, NIMBRO_REGION_FRAME);
    if (result == NIMBRO_RESULT_OK)
        deriveRows<taps>(image, reach, reach, std::max(height, reach) - reach);
    return result;
}

} // namespace

void nmb::edges::deriveRowsV(const DerivedImage& image, size_t taps, size_t top, size_t bottom)
{
    constexpr auto three = deriveRows<3>, five = deriveRows<5>, seven = deriveRows<7>;
    (taps == 3 ? three : taps == 5 ? five : seven)(image, 0, top, bottom);
}

NMB_SOBEL(nmbFilterSobel3x3u8s16V, (derive<SobelKernels3, nmbFilterSobel3x3u8s16C>))
NMB_SOBEL(nmbFilterSobel5x5u8s16V, (derive<SobelKernels5, nmbFilterSobel5x5u8s16C>))
NMB_SOBEL(nmbFilterSobel7x7u8s16V, (derive<SobelKernels7, nmbFilterSobel7x7u8s16C>))
