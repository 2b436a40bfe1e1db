#include "core/rows.h"
#include "core/scratch.h"
#include "core/table256.h"
#include "resampling/boxes.h"
#include "resampling/exported.h"
#include "resampling/functions.h"

#include <algorithm>
#include <cstring>

using namespace nmb::resampling;

// 2^32 / n, rounded up. 2^32 / 1 doesn't fit, so callers leave out the division by 1.
#define RECIPROCAL(n) uint32_t((n) < 2 ? 0xFFFFFFFF : ((uint64_t(1) << 32) + (n)-1) / ((n) < 1 ? 1 : (n)))
const uint32_t mn_div_table[401] = {NMB_TABLE_256(RECIPROCAL), NMB_TABLE_64(RECIPROCAL, 256),
                                    NMB_TABLE_64(RECIPROCAL, 320), NMB_TABLE_16(RECIPROCAL, 384),
                                    RECIPROCAL(400)};

void nmbScaleDownMNu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                       uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    const ScratchParts<uint16_t, uint8_t> memory({srcWidth, dstWidth}, unalignedScratch);
    if (!memory)
        return;
    const auto [columnSums, columnCounts] = memory.parts();
    setLengths({srcWidth, dstWidth}, columnCounts, dstWidth);
    current(ScaleDownMNu8Core_)(src, srcWidth, srcHeight, srcStride ? srcStride : srcWidth, columnSums, dst,
                                dstWidth, dstHeight, dstStride ? dstStride : dstWidth, columnCounts, 0);
}

void ScaleDownMNu8CoreC(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                        uint16_t* columnSums, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                        uint32_t dstStride, const uint8_t* columnCounts, uint8_t)
{
    const auto average = [=](const uint8_t* from, uint32_t rows, uint8_t* to) {
        std::copy_n(from, srcWidth, columnSums);
        for (uint32_t row = 1; row < rows; ++row) {
            from += srcStride;
            for (size_t x = 0; x < srcWidth; ++x)
                columnSums[x] = static_cast<uint16_t>(columnSums[x] + from[x]);
        }
        divideBoxes(columnSums, columnCounts, rows, to, dstWidth);
    };
    eachRowOfBoxes({{src, srcStride}, srcWidth, srcHeight, {dst, dstStride}, dstWidth, dstHeight}, average);
}

// ---- Interleaved chroma

namespace {

// round(1024 / n)
constexpr uint16_t mn_div1024_table[17] = {1024, 1024, 512, 341, 256, 205, 171, 146, 128,
                                           114,  102,  93,  85,  79,  73,  68,  64};

// The mean of n values, rounded up, but up to 1 off because the reciprocal is rounded, too: six values of 10
// give 11. Without the limit, 255 would become 256.
uint8_t roundedUp(uint32_t sum, uint32_t n)
{
    return static_cast<uint8_t>(std::min(255u, (sum * mn_div1024_table[n] + 1023) >> 10));
}

// Divides a row of Cb, Cr pairs into n boxes, whose widths next() returns, and writes their means.
template <class Next>
void reducePairs(const uint8_t* from, uint8_t* to, uint32_t n, Next&& next)
{
    for (uint32_t x = 0; x < n; ++x, to += 2) {
        const uint32_t width = next();
        uint32_t cb = from[0], cr = from[1];
        from += 2;
        for (uint32_t i = 1; i < width; ++i, from += 2) {
            cb += from[0];
            cr += from[1];
        }
        to[0] = roundedUp(cb, width);
        to[1] = roundedUp(cr, width);
    }
}

void addRow(uint16_t* sums, const uint8_t* row, size_t n)
{
    for (size_t i = 0; i < n; ++i)
        sums[i] = static_cast<uint16_t>(sums[i] + row[i]);
}

void divideRows(const uint16_t* sums, uint32_t rows, uint8_t* to, size_t n)
{
    for (size_t i = 0; i < n; ++i)
        to[i] = roundedUp(sums[i], rows);
}

} // namespace

void inmb_scale_mn_hscale_2bytes(uint8_t* out, uint32_t dstWidth, const uint8_t* srcRow, uint32_t srcWidth)
{
    if (!out || !srcRow)
        return;
    Runs runs(srcWidth, dstWidth);
    reducePairs(srcRow, out, std::min(srcWidth, dstWidth), [&] { return runs.next(); });
}

uint32_t inmb_scale_mn_vscale_2bytes(inmb_scale_mn_ctx* ctx, uint8_t* dstRow, uint32_t dstWidth,
                                     const uint8_t* hRow)
{
    const size_t bytes = 2 * size_t(dstWidth);
    addRow(ctx->rowSums, hRow, bytes);
    ++ctx->rowCount;
    ctx->accum += ctx->dstHeight;
    if (ctx->accum < ctx->srcHeight)
        return 0;
    divideRows(ctx->rowSums, ctx->rowCount, dstRow, bytes);
    ctx->rowCount = 0;
    ctx->accum -= ctx->srcHeight;
    return 1;
}

void scalingInitMN(ScalingLayout* layout, inmb_scale_mn_ctx* ctx, ScalingImage* srcImage,
                   ScalingImage* dstImage, const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                   uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                   uint32_t dstStride)
{
    layout->layoutMode = 2;
    *srcImage = {const_cast<uint8_t*>(src), srcWidth, srcHeight, srcStride, srcImage->rowsDone};
    *dstImage = {dst, dstWidth, dstHeight, dstStride, dstImage->rowsDone};
    const Size bytes = Size(dstStride) * 2;
    void* sums = bytes.fits() ? nmbGetScratchBufferUnaligned_(bytes.value()) : nullptr;
    if (sums)
        memset(sums, 0, bytes.value());
    *ctx = {srcHeight, dstHeight, 0, 0, static_cast<uint16_t*>(sums)};
}

void nmbScaleDownMNInterleaveu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                 uint32_t dstStride)
{
    const Plane from{src, srcStride ? srcStride : 2 * srcWidth};
    const Plane to{dst, dstStride ? dstStride : 2 * dstWidth};
    const size_t bytes = 2 * size_t(dstWidth);
    const ScratchParts<uint16_t, uint8_t, uint8_t> memory({bytes, bytes, dstWidth}, unalignedScratch);
    if (!memory)
        return;
    const auto [sums, reduced, widths] = memory.parts();
    setLengths({srcWidth, dstWidth}, widths, dstWidth);
    if (reduceBoxesOfPairs({from, srcWidth, srcHeight, to, dstWidth, dstHeight}, widths))
        return;
    const auto reduce = [=, widths = widths](const uint8_t* row, uint8_t* pairs) {
        const uint8_t* next = widths;
        reducePairs(row, pairs, dstWidth, [&] { return *next++; });
    };
    Runs runs(srcHeight, dstHeight);
    size_t row = 0;
    for (size_t y = 0; y < dstHeight; ++y) {
        const uint32_t rows = runs.next();
        uint8_t* const result = to.row(y);
        reduce(from.row(row++), result);
        if (rows == 1)
            continue;
        std::copy_n(result, bytes, sums);
        for (uint32_t i = 1; i < rows; ++i) {
            reduce(from.row(row++), reduced);
            addRow(sums, reduced, bytes);
        }
        divideRows(sums, rows, result, bytes);
    }
}
