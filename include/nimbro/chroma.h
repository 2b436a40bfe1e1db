/* Layouts of YCbCr images without colour arithmetic, and chroma planes by themselves.
 *
 * Chroma sample k of a 4:2:2 or 4:2:0 row belongs to the columns 2k and 2k + 1, and chroma row k of a 4:2:0
 * plane to the rows 2k and 2k + 1. Pseudo-planar images have one chroma plane of (Cb, Cr) pairs. A stride of
 * 0 means packed rows. An image that isn't accepted is logged and nothing is written. */
#ifndef NIMBRO_CHROMA_H
#define NIMBRO_CHROMA_H

#include "nimbro/export.h"

#include <stdint.h>

NIMBRO_BEGIN

/* ---- Whole images ---- */

/* From one layout to another. Reducing keeps the even samples and rows. Enlarging repeats rows; it
 * interpolates between columns, but repeats them where planes of pairs become planes of samples or the other
 * way round.
 *
 * dstY may be srcY: then luma stays untouched, whatever its strides.
 *
 * Odd sizes are converted whole. A row of pairs in 4:2:2 and 4:2:0 has srcWidth bytes, so of an odd width the
 * last column has no Cr of its own: it isn't written, and reading takes that of the pair before it. The
 * packed stride of a Cb or Cr plane is (srcWidth + 1) / 2 in 4:2:2 and 4:2:0. */
NIMBRO_API void nmbColorYCbCr420PlanarToYCbCr422Planaru8(
    const uint8_t* srcY, const uint8_t* srcCb, const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
    uint32_t srcYStride, uint32_t srcCbStride, uint32_t srcCrStride, uint8_t* dstY, uint8_t* dstCb,
    uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride, uint32_t dstCrStride);
NIMBRO_API void nmbColorYCbCr420PlanarToYCbCr444Planaru8(
    const uint8_t* srcY, const uint8_t* srcCb, const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
    uint32_t srcYStride, uint32_t srcCbStride, uint32_t srcCrStride, uint8_t* dstY, uint8_t* dstCb,
    uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride, uint32_t dstCrStride);
NIMBRO_API void nmbColorYCbCr422PlanarToYCbCr420Planaru8(
    const uint8_t* srcY, const uint8_t* srcCb, const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
    uint32_t srcYStride, uint32_t srcCbStride, uint32_t srcCrStride, uint8_t* dstY, uint8_t* dstCb,
    uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride, uint32_t dstCrStride);
NIMBRO_API void nmbColorYCbCr422PlanarToYCbCr444Planaru8(
    const uint8_t* srcY, const uint8_t* srcCb, const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
    uint32_t srcYStride, uint32_t srcCbStride, uint32_t srcCrStride, uint8_t* dstY, uint8_t* dstCb,
    uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride, uint32_t dstCrStride);
NIMBRO_API void nmbColorYCbCr444PlanarToYCbCr420Planaru8(
    const uint8_t* srcY, const uint8_t* srcCb, const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
    uint32_t srcYStride, uint32_t srcCbStride, uint32_t srcCrStride, uint8_t* dstY, uint8_t* dstCb,
    uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride, uint32_t dstCrStride);
NIMBRO_API void nmbColorYCbCr444PlanarToYCbCr422Planaru8(
    const uint8_t* srcY, const uint8_t* srcCb, const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
    uint32_t srcYStride, uint32_t srcCbStride, uint32_t srcCrStride, uint8_t* dstY, uint8_t* dstCb,
    uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride, uint32_t dstCrStride);

NIMBRO_API void nmbColorYCbCr420PlanarToYCbCr420PseudoPlanaru8(const uint8_t* srcY, const uint8_t* srcCb,
                                                               const uint8_t* srcCr, uint32_t srcWidth,
                                                               uint32_t srcHeight, uint32_t srcYStride,
                                                               uint32_t srcCbStride, uint32_t srcCrStride,
                                                               uint8_t* dstY, uint8_t* dstC,
                                                               uint32_t dstYStride, uint32_t dstCStride);
NIMBRO_API void nmbColorYCbCr420PlanarToYCbCr422PseudoPlanaru8(const uint8_t* srcY, const uint8_t* srcCb,
                                                               const uint8_t* srcCr, uint32_t srcWidth,
                                                               uint32_t srcHeight, uint32_t srcYStride,
                                                               uint32_t srcCbStride, uint32_t srcCrStride,
                                                               uint8_t* dstY, uint8_t* dstC,
                                                               uint32_t dstYStride, uint32_t dstCStride);
NIMBRO_API void nmbColorYCbCr420PlanarToYCbCr444PseudoPlanaru8(const uint8_t* srcY, const uint8_t* srcCb,
                                                               const uint8_t* srcCr, uint32_t srcWidth,
                                                               uint32_t srcHeight, uint32_t srcYStride,
                                                               uint32_t srcCbStride, uint32_t srcCrStride,
                                                               uint8_t* dstY, uint8_t* dstC,
                                                               uint32_t dstYStride, uint32_t dstCStride);
NIMBRO_API void nmbColorYCbCr422PlanarToYCbCr420PseudoPlanaru8(const uint8_t* srcY, const uint8_t* srcCb,
                                                               const uint8_t* srcCr, uint32_t srcWidth,
                                                               uint32_t srcHeight, uint32_t srcYStride,
                                                               uint32_t srcCbStride, uint32_t srcCrStride,
                                                               uint8_t* dstY, uint8_t* dstC,
                                                               uint32_t dstYStride, uint32_t dstCStride);
NIMBRO_API void nmbColorYCbCr422PlanarToYCbCr422PseudoPlanaru8(const uint8_t* srcY, const uint8_t* srcCb,
                                                               const uint8_t* srcCr, uint32_t srcWidth,
                                                               uint32_t srcHeight, uint32_t srcYStride,
                                                               uint32_t srcCbStride, uint32_t srcCrStride,
                                                               uint8_t* dstY, uint8_t* dstC,
                                                               uint32_t dstYStride, uint32_t dstCStride);
NIMBRO_API void nmbColorYCbCr422PlanarToYCbCr444PseudoPlanaru8(const uint8_t* srcY, const uint8_t* srcCb,
                                                               const uint8_t* srcCr, uint32_t srcWidth,
                                                               uint32_t srcHeight, uint32_t srcYStride,
                                                               uint32_t srcCbStride, uint32_t srcCrStride,
                                                               uint8_t* dstY, uint8_t* dstC,
                                                               uint32_t dstYStride, uint32_t dstCStride);
NIMBRO_API void nmbColorYCbCr444PlanarToYCbCr420PseudoPlanaru8(const uint8_t* srcY, const uint8_t* srcCb,
                                                               const uint8_t* srcCr, uint32_t srcWidth,
                                                               uint32_t srcHeight, uint32_t srcYStride,
                                                               uint32_t srcCbStride, uint32_t srcCrStride,
                                                               uint8_t* dstY, uint8_t* dstC,
                                                               uint32_t dstYStride, uint32_t dstCStride);
NIMBRO_API void nmbColorYCbCr444PlanarToYCbCr422PseudoPlanaru8(const uint8_t* srcY, const uint8_t* srcCb,
                                                               const uint8_t* srcCr, uint32_t srcWidth,
                                                               uint32_t srcHeight, uint32_t srcYStride,
                                                               uint32_t srcCbStride, uint32_t srcCrStride,
                                                               uint8_t* dstY, uint8_t* dstC,
                                                               uint32_t dstYStride, uint32_t dstCStride);
NIMBRO_API void nmbColorYCbCr444PlanarToYCbCr444PseudoPlanaru8(const uint8_t* srcY, const uint8_t* srcCb,
                                                               const uint8_t* srcCr, uint32_t srcWidth,
                                                               uint32_t srcHeight, uint32_t srcYStride,
                                                               uint32_t srcCbStride, uint32_t srcCrStride,
                                                               uint8_t* dstY, uint8_t* dstC,
                                                               uint32_t dstYStride, uint32_t dstCStride);

NIMBRO_API void nmbColorYCbCr420PseudoPlanarToYCbCr422PseudoPlanaru8(
    const uint8_t* srcY, const uint8_t* srcC, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcYStride,
    uint32_t srcCStride, uint8_t* dstY, uint8_t* dstC, uint32_t dstYStride, uint32_t dstCStride);
NIMBRO_API void nmbColorYCbCr420PseudoPlanarToYCbCr444PseudoPlanaru8(
    const uint8_t* srcY, const uint8_t* srcC, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcYStride,
    uint32_t srcCStride, uint8_t* dstY, uint8_t* dstC, uint32_t dstYStride, uint32_t dstCStride);
NIMBRO_API void nmbColorYCbCr422PseudoPlanarToYCbCr420PseudoPlanaru8(
    const uint8_t* srcY, const uint8_t* srcC, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcYStride,
    uint32_t srcCStride, uint8_t* dstY, uint8_t* dstC, uint32_t dstYStride, uint32_t dstCStride);
NIMBRO_API void nmbColorYCbCr422PseudoPlanarToYCbCr444PseudoPlanaru8(
    const uint8_t* srcY, const uint8_t* srcC, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcYStride,
    uint32_t srcCStride, uint8_t* dstY, uint8_t* dstC, uint32_t dstYStride, uint32_t dstCStride);
NIMBRO_API void nmbColorYCbCr444PseudoPlanarToYCbCr420PseudoPlanaru8(
    const uint8_t* srcY, const uint8_t* srcC, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcYStride,
    uint32_t srcCStride, uint8_t* dstY, uint8_t* dstC, uint32_t dstYStride, uint32_t dstCStride);
NIMBRO_API void nmbColorYCbCr444PseudoPlanarToYCbCr422PseudoPlanaru8(
    const uint8_t* srcY, const uint8_t* srcC, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcYStride,
    uint32_t srcCStride, uint8_t* dstY, uint8_t* dstC, uint32_t dstYStride, uint32_t dstCStride);

/* From 4:2:2 and 4:2:0 without enlarging, a single column has no whole pair to split: its chroma stays
 * unwritten. */
NIMBRO_API void nmbColorYCbCr420PseudoPlanarToYCbCr420Planaru8(const uint8_t* srcY, const uint8_t* srcC,
                                                               uint32_t srcWidth, uint32_t srcHeight,
                                                               uint32_t srcYStride, uint32_t srcCStride,
                                                               uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr,
                                                               uint32_t dstYStride, uint32_t dstCbStride,
                                                               uint32_t dstCrStride);
NIMBRO_API void nmbColorYCbCr420PseudoPlanarToYCbCr422Planaru8(const uint8_t* srcY, const uint8_t* srcC,
                                                               uint32_t srcWidth, uint32_t srcHeight,
                                                               uint32_t srcYStride, uint32_t srcCStride,
                                                               uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr,
                                                               uint32_t dstYStride, uint32_t dstCbStride,
                                                               uint32_t dstCrStride);
NIMBRO_API void nmbColorYCbCr420PseudoPlanarToYCbCr444Planaru8(const uint8_t* srcY, const uint8_t* srcC,
                                                               uint32_t srcWidth, uint32_t srcHeight,
                                                               uint32_t srcYStride, uint32_t srcCStride,
                                                               uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr,
                                                               uint32_t dstYStride, uint32_t dstCbStride,
                                                               uint32_t dstCrStride);
NIMBRO_API void nmbColorYCbCr422PseudoPlanarToYCbCr420Planaru8(const uint8_t* srcY, const uint8_t* srcC,
                                                               uint32_t srcWidth, uint32_t srcHeight,
                                                               uint32_t srcYStride, uint32_t srcCStride,
                                                               uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr,
                                                               uint32_t dstYStride, uint32_t dstCbStride,
                                                               uint32_t dstCrStride);
NIMBRO_API void nmbColorYCbCr422PseudoPlanarToYCbCr422Planaru8(const uint8_t* srcY, const uint8_t* srcC,
                                                               uint32_t srcWidth, uint32_t srcHeight,
                                                               uint32_t srcYStride, uint32_t srcCStride,
                                                               uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr,
                                                               uint32_t dstYStride, uint32_t dstCbStride,
                                                               uint32_t dstCrStride);
NIMBRO_API void nmbColorYCbCr422PseudoPlanarToYCbCr444Planaru8(const uint8_t* srcY, const uint8_t* srcC,
                                                               uint32_t srcWidth, uint32_t srcHeight,
                                                               uint32_t srcYStride, uint32_t srcCStride,
                                                               uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr,
                                                               uint32_t dstYStride, uint32_t dstCbStride,
                                                               uint32_t dstCrStride);
NIMBRO_API void nmbColorYCbCr444PseudoPlanarToYCbCr420Planaru8(const uint8_t* srcY, const uint8_t* srcC,
                                                               uint32_t srcWidth, uint32_t srcHeight,
                                                               uint32_t srcYStride, uint32_t srcCStride,
                                                               uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr,
                                                               uint32_t dstYStride, uint32_t dstCbStride,
                                                               uint32_t dstCrStride);
NIMBRO_API void nmbColorYCbCr444PseudoPlanarToYCbCr422Planaru8(const uint8_t* srcY, const uint8_t* srcC,
                                                               uint32_t srcWidth, uint32_t srcHeight,
                                                               uint32_t srcYStride, uint32_t srcCStride,
                                                               uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr,
                                                               uint32_t dstYStride, uint32_t dstCbStride,
                                                               uint32_t dstCrStride);
NIMBRO_API void nmbColorYCbCr444PseudoPlanarToYCbCr444Planaru8(const uint8_t* srcY, const uint8_t* srcC,
                                                               uint32_t srcWidth, uint32_t srcHeight,
                                                               uint32_t srcYStride, uint32_t srcCStride,
                                                               uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr,
                                                               uint32_t dstYStride, uint32_t dstCbStride,
                                                               uint32_t dstCrStride);

/* ---- Chroma planes ---- */

/* (Cb, Cr) becomes (Cr, Cb); srcWidth counts pairs. */
NIMBRO_API void nmbColorCbCrSwapu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* Twice the rows, twice the columns, or both. New samples weigh the nearer source 3 : 1; those at the edges
 * repeat it. In the interleaved forms srcWidth counts pairs. */
NIMBRO_API void nmbUpsampleVerticalu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
NIMBRO_API void nmbUpsampleHorizontalu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
NIMBRO_API void nmbUpsample2Du8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint8_t* dst, uint32_t dstStride);
NIMBRO_API void nmbUpsampleVerticalInterleavedu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
NIMBRO_API void nmbUpsampleHorizontalInterleavedu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                   uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
NIMBRO_API void nmbUpsample2DInterleavedu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* One plane of pairs to or from two planes. */
NIMBRO_API void nmbDeinterleaveu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, uint8_t* dst0, uint32_t dst0Stride, uint8_t* dst1,
                                  uint32_t dst1Stride);
NIMBRO_API void nmbInterleaveu8(const uint8_t* src0, const uint8_t* src1, uint32_t imageWidth,
                                uint32_t imageHeight, uint32_t src0Stride, uint32_t src1Stride, uint8_t* dst,
                                uint32_t dstStride);

/* A row of n pixels of four bytes, of which the first three are Y, Cb and Cr: to 4:2:2 with pairs (n is even,
 * the chroma of the even pixels stays), and to luma alone. */
NIMBRO_API void yuva_to_yyuvC(const uint8_t* src, uint8_t* dstY, uint8_t* dstC, uint32_t n);
NIMBRO_API void yuva_to_yC(const uint8_t* src, uint8_t* dst, uint32_t n);

NIMBRO_END

#endif
