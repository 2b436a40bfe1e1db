#include "colour/chroma.h"

#include "colour/functions.h"
#include "core/rows.h"
#include "nimbro/unprefixed.h"

#include <cstring>

using namespace nmb::colour;

// ---- Kernels for single rows

void inmb_yuv_deinterleave_cbcrC(const uint8_t* src, uint32_t n, uint8_t* dst0, uint8_t* dst1)
{
    for (size_t i = 0; i < n; ++i) {
        dst0[i] = src[2 * i];
        dst1[i] = src[2 * i + 1];
    }
}

void inmb_yuv_interleave_chromaC(uint8_t* dst, uint32_t n, const uint8_t* src0, const uint8_t* src1)
{
    for (size_t i = 0; i < n; ++i) {
        dst[2 * i] = src0[i];
        dst[2 * i + 1] = src1[i];
    }
}

void downsample_horizontalC(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    for (size_t i = 0; i < n; i += 2)
        dst[i / 2] = src[i];
}

void downsample_horizontal_iC(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    for (size_t i = 0; i < n; i += 2) {
        dst[i] = src[2 * i];
        dst[i + 1] = src[2 * i + 1];
    }
}

void downsample_and_interleave_horizontalC(const uint8_t* srcCb, const uint8_t* srcCr, uint8_t* dst,
                                           uint32_t n)
{
    for (size_t i = 0; i < n; i += 2) {
        dst[i] = srcCb[i];
        dst[i + 1] = srcCr[i];
    }
}

void upsample_and_interleave_horizontalC(const uint8_t* srcCb, const uint8_t* srcCr, uint8_t* dst, uint32_t n)
{
    for (size_t i = 0; i < n; ++i) {
        dst[4 * i] = dst[4 * i + 2] = srcCb[i];
        dst[4 * i + 1] = dst[4 * i + 3] = srcCr[i];
    }
}

void downsample_and_deinterleave_horizontalC(const uint8_t* src, uint8_t* dstCb, uint8_t* dstCr, uint32_t n)
{
    for (size_t i = 0; i < n; i += 2) {
        dstCb[i / 2] = src[2 * i];
        dstCr[i / 2] = src[2 * i + 1];
    }
}

void upsample_and_deinterleave_horizontalC(const uint8_t* src, uint8_t* dstCb, uint8_t* dstCr, uint32_t n)
{
    for (size_t i = 0; i < n; ++i) {
        dstCb[2 * i] = dstCb[2 * i + 1] = src[2 * i];
        dstCr[2 * i] = dstCr[2 * i + 1] = src[2 * i + 1];
    }
}

void chroma_up_hori_planarC(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    upsampleRow<1>(OneRow{src}, dst, 2 * size_t(n));
}

void chroma_up_2d_planarC(const uint8_t* near, const uint8_t* far, uint8_t* dst, uint32_t n)
{
    upsampleRow<1>(TwoRows{near, far}, dst, 2 * size_t(n));
}

void chroma_up_vertC(const uint8_t* near, const uint8_t* far, uint8_t* dst, uint32_t n)
{
    for (size_t i = 0; i < 2 * size_t(n); ++i)
        dst[i] = blend(near[i], far[i]);
}

void chroma_up_horiC(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    upsampleRow<2>(OneRow{src}, dst, n);
}

void chroma_up_2dC(const uint8_t* near, const uint8_t* far, uint8_t* dst, uint32_t n)
{
    upsampleRow<2>(TwoRows{near, far}, dst, n);
}

void yuva_to_yyuvC(const uint8_t* src, uint8_t* dstY, uint8_t* dstC, uint32_t n)
{
    for (size_t i = 0; i + 1 < n; i += 2) {
        dstY[i] = src[4 * i];
        dstY[i + 1] = src[4 * i + 4];
        dstC[i] = src[4 * i + 1];
        dstC[i + 1] = src[4 * i + 2];
    }
}

void yuva_to_yC(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    for (size_t i = 0; i < n; ++i)
        dst[i] = src[4 * i];
}

// ---- Functions for whole planes

void nmbColorCbCrSwapu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                         uint8_t* dst, uint32_t dstStride)
{
    eachPixelRow(srcWidth, srcHeight, swapPairs, Groups{src, srcStride, 2}, Groups{dst, dstStride, 2});
}

void nmbDeinterleaveu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                        uint8_t* dst0, uint32_t dst0Stride, uint8_t* dst1, uint32_t dst1Stride)
{
    defaultStride(srcStride, 2 * srcWidth);
    defaultStride(dst0Stride, srcWidth);
    defaultStride(dst1Stride, srcWidth);
    const auto split = [](const uint8_t* from, uint8_t* to0, uint8_t* to1, uint32_t n) {
        current(inmb_yuv_deinterleave_cbcr_)(from, n, to0, to1);
    };
    eachPixelRow(srcWidth, srcHeight, split, Groups{src, srcStride, 2}, Groups{dst0, dst0Stride, 1},
                 Groups{dst1, dst1Stride, 1});
}

void nmbInterleaveu8C(const uint8_t* src0, const uint8_t* src1, uint32_t imageWidth, uint32_t imageHeight,
                      uint32_t src0Stride, uint32_t src1Stride, uint8_t* dst, uint32_t dstStride)
{
    const auto join = [](const uint8_t* from0, const uint8_t* from1, uint8_t* to, uint32_t n) {
        current(inmb_yuv_interleave_chroma_)(to, n, from0, from1);
    };
    eachPixelRow(imageWidth, imageHeight, join, Groups{src0, src0Stride, 1}, Groups{src1, src1Stride, 1},
                 Groups{dst, dstStride, 2});
}

void nmbUpsampleHorizontalu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              uint8_t* dst, uint32_t dstStride)
{
    for (size_t y = 0; y < srcHeight; ++y, src += srcStride, dst += dstStride)
        current(chroma_up_hori_planar_)(src, dst, srcWidth);
}

void nmbUpsampleHorizontalInterleavedu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    for (size_t y = 0; y < srcHeight; ++y, src += srcStride, dst += dstStride)
        current(chroma_up_hori_)(src, dst, 2 * srcWidth);
}

// Doubles the number of rows. edge(src, dst) writes the first and the last row, which have a source row on
// one side only. between(near, far, dst) writes each of the other rows from the two source rows around it,
// the nearer one first.
template <class Edge, class Between>
static void upsampleRows(Plane<const uint8_t> src, uint32_t height, Plane<uint8_t> dst, Edge&& edge,
                         Between&& between)
{
    if (!height)
        return;
    edge(src.row(0), dst.row(0));
    for (size_t y = 1; y < height; ++y) {
        between(src.row(y - 1), src.row(y), dst.row(2 * y - 1));
        between(src.row(y), src.row(y - 1), dst.row(2 * y));
    }
    edge(src.row(height - 1), dst.row(2 * size_t(height) - 1));
}

void nmbUpsampleVerticalu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            uint8_t* dst, uint32_t dstStride)
{
    upsampleRows(
        Plane{src, srcStride}, srcHeight, Plane{dst, dstStride},
        [=](const uint8_t* row, uint8_t* to) { memcpy(to, row, srcWidth); },
        [=](const uint8_t* near, const uint8_t* far, uint8_t* to) {
            current(chroma_up_vert_)(near, far, to, srcWidth / 2);
            if (srcWidth % 2)
                to[srcWidth - 1] = blend(near[srcWidth - 1], far[srcWidth - 1]);
        });
}

void nmbUpsampleVerticalInterleavedu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    nmbUpsampleVerticalu8C(src, 2 * srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbUpsample2Du8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                      uint8_t* dst, uint32_t dstStride)
{
    upsampleRows(
        Plane{src, srcStride}, srcHeight, Plane{dst, dstStride},
        [=](const uint8_t* row, uint8_t* to) { current(chroma_up_hori_planar_)(row, to, srcWidth); },
        [=](const uint8_t* near, const uint8_t* far, uint8_t* to) {
            current(chroma_up_2d_planar_)(near, far, to, srcWidth);
        });
}

void nmbUpsample2DInterleavedu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    upsampleRows(
        Plane{src, srcStride}, srcHeight, Plane{dst, dstStride},
        [=](const uint8_t* row, uint8_t* to) { current(chroma_up_hori_)(row, to, 2 * srcWidth); },
        [=](const uint8_t* near, const uint8_t* far, uint8_t* to) {
            current(chroma_up_2d_)(near, far, to, 2 * srcWidth);
        });
}
