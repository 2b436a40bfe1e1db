/* Colour conversion and channels.
 *
 * Chroma pairs of an image with an odd width, in 4:2:2 and 4:2:0: the last column has a pair of its own, so a
 * row of pairs takes (width + 1) bytes, if the stride is larger than the width. With a stride of just the
 * width, as packed rows have it, each row lacks the last pair's second byte. Functions that read such rows
 * use the second byte of the pair before. */
#ifndef NIMBRO_COLOUR_H
#define NIMBRO_COLOUR_H

#include "nimbro/core.h"

NIMBRO_BEGIN

/* ======== Packed RGB, and RGB to and from YCbCr ======== */

/* RGB565 is a little-endian word with red in its low 5 bits and blue in its high 5; BGR565 has them
 * exchanged. The names of layouts with 3 and 4 bytes spell the order of these bytes in memory. A stride of
 * 0 means packed rows. A call with arguments that aren't accepted is logged and writes nothing. */

/* ---- Packed RGB ---- */

/* Conversions between packed layouts. To 565 the low bits are dropped, and from 565 they are 0. Alpha is kept
 * where both layouts have it, else it is 255. Where pixels keep their size, dst may be src, with the same
 * stride. */

/* Exchanges red and blue. */
NIMBRO_API void nmbColorRGB565ToBGR565u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Widens pixels to the bytes B, G, R. */
NIMBRO_API void nmbColorRGB565ToBGR888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Widens pixels to the bytes B, G, R, 255. */
NIMBRO_API void nmbColorRGB565ToBGRA8888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Widens pixels to the bytes R, G, B. */
NIMBRO_API void nmbColorRGB565ToRGB888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Widens pixels to the bytes R, G, B, 255. */
NIMBRO_API void nmbColorRGB565ToRGBA8888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Packs pixels into 16 bits, with blue in the low 5. */
NIMBRO_API void nmbColorRGB888ToBGR565u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Exchanges red and blue. */
NIMBRO_API void nmbColorRGB888ToBGR888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Exchanges red and blue, and adds an alpha of 255. */
NIMBRO_API void nmbColorRGB888ToBGRA8888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Packs pixels into 16 bits, with red in the low 5. */
NIMBRO_API void nmbColorRGB888ToRGB565u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Adds an alpha of 255. */
NIMBRO_API void nmbColorRGB888ToRGBA8888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Packs pixels into 16 bits, with blue in the low 5. Drops alpha. */
NIMBRO_API void nmbColorRGBA8888ToBGR565u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Exchanges red and blue, and drops alpha. */
NIMBRO_API void nmbColorRGBA8888ToBGR888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Exchanges red and blue, and keeps alpha. */
NIMBRO_API void nmbColorRGBA8888ToBGRA8888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                             uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Packs pixels into 16 bits, with red in the low 5. Drops alpha. */
NIMBRO_API void nmbColorRGBA8888ToRGB565u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Drops alpha. */
NIMBRO_API void nmbColorRGBA8888ToRGB888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* ---- RGB to YCbCr ---- */

/* Full-range BT.601. These functions take a pixel's first component for BLUE, whatever the layout's name
 * says. Exchange red and blue before if red comes first: by nmbColorRGB888ToBGR888u8,
 * nmbColorRGB565ToBGR565u8 or nmbColorRGBA8888ToBGRA8888u8.
 *
 * Chroma isn't averaged: pixels that share a sample get the chroma of the left one, in 4:2:0 of the upper
 * left one. In 4:2:2 and 4:2:0 the width must be even. With an odd width nothing is written, except the luma
 * of every second row in 4:2:0. */

/* To full-range YCbCr 4:4:4 in three planes. Takes the low 5 bits for BLUE. */
NIMBRO_API void nmbColorRGB565ToYCbCr444Planaru8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcStride, uint8_t* dstY, uint8_t* dstCb,
                                                 uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride,
                                                 uint32_t dstCrStride);
/* To full-range YCbCr 4:2:2 in three planes. Takes the low 5 bits for BLUE. */
NIMBRO_API void nmbColorRGB565ToYCbCr422Planaru8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcStride, uint8_t* dstY, uint8_t* dstCb,
                                                 uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride,
                                                 uint32_t dstCrStride);
/* To full-range YCbCr 4:2:0 in three planes. Takes the low 5 bits for BLUE. */
NIMBRO_API void nmbColorRGB565ToYCbCr420Planaru8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcStride, uint8_t* dstY, uint8_t* dstCb,
                                                 uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride,
                                                 uint32_t dstCrStride);
/* To full-range YCbCr 4:4:4 in three planes. Takes the first byte for BLUE. */
NIMBRO_API void nmbColorRGB888ToYCbCr444Planaru8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcStride, uint8_t* dstY, uint8_t* dstCb,
                                                 uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride,
                                                 uint32_t dstCrStride);
/* To full-range YCbCr 4:2:2 in three planes. Takes the first byte for BLUE. */
NIMBRO_API void nmbColorRGB888ToYCbCr422Planaru8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcStride, uint8_t* dstY, uint8_t* dstCb,
                                                 uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride,
                                                 uint32_t dstCrStride);
/* To full-range YCbCr 4:2:0 in three planes. Takes the first byte for BLUE. */
NIMBRO_API void nmbColorRGB888ToYCbCr420Planaru8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcStride, uint8_t* dstY, uint8_t* dstCb,
                                                 uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride,
                                                 uint32_t dstCrStride);
/* To full-range YCbCr 4:4:4 in three planes. Takes the first byte for BLUE. */
NIMBRO_API void nmbColorRGBA8888ToYCbCr444Planaru8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                   uint32_t srcStride, uint8_t* dstY, uint8_t* dstCb,
                                                   uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride,
                                                   uint32_t dstCrStride);
/* To full-range YCbCr 4:2:2 in three planes. Takes the first byte for BLUE. */
NIMBRO_API void nmbColorRGBA8888ToYCbCr422Planaru8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                   uint32_t srcStride, uint8_t* dstY, uint8_t* dstCb,
                                                   uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride,
                                                   uint32_t dstCrStride);
/* To full-range YCbCr 4:2:0 in three planes. Takes the first byte for BLUE. */
NIMBRO_API void nmbColorRGBA8888ToYCbCr420Planaru8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                   uint32_t srcStride, uint8_t* dstY, uint8_t* dstCb,
                                                   uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride,
                                                   uint32_t dstCrStride);

/* Like the functions above, but with one plane of chroma pairs, Cb first. */

/* To full-range YCbCr 4:4:4 with a plane of chroma pairs. Takes the low 5 bits for BLUE. */
NIMBRO_API void nmbColorRGB565ToYCbCr444PseudoPlanaru8(const uint8_t* src, uint32_t srcWidth,
                                                       uint32_t srcHeight, uint32_t srcStride, uint8_t* dstY,
                                                       uint8_t* dstC, uint32_t dstYStride,
                                                       uint32_t dstCStride);
/* To full-range YCbCr 4:2:2 with a plane of chroma pairs. Takes the low 5 bits for BLUE. */
NIMBRO_API void nmbColorRGB565ToYCbCr422PseudoPlanaru8(const uint8_t* src, uint32_t srcWidth,
                                                       uint32_t srcHeight, uint32_t srcStride, uint8_t* dstY,
                                                       uint8_t* dstC, uint32_t dstYStride,
                                                       uint32_t dstCStride);
/* To full-range YCbCr 4:2:0 with a plane of chroma pairs. Takes the low 5 bits for BLUE. */
NIMBRO_API void nmbColorRGB565ToYCbCr420PseudoPlanaru8(const uint8_t* src, uint32_t srcWidth,
                                                       uint32_t srcHeight, uint32_t srcStride, uint8_t* dstY,
                                                       uint8_t* dstC, uint32_t dstYStride,
                                                       uint32_t dstCStride);
/* To full-range YCbCr 4:4:4 with a plane of chroma pairs. Takes the first byte for BLUE. */
NIMBRO_API void nmbColorRGB888ToYCbCr444PseudoPlanaru8(const uint8_t* src, uint32_t srcWidth,
                                                       uint32_t srcHeight, uint32_t srcStride, uint8_t* dstY,
                                                       uint8_t* dstC, uint32_t dstYStride,
                                                       uint32_t dstCStride);
/* To full-range YCbCr 4:2:2 with a plane of chroma pairs. Takes the first byte for BLUE. */
NIMBRO_API void nmbColorRGB888ToYCbCr422PseudoPlanaru8(const uint8_t* src, uint32_t srcWidth,
                                                       uint32_t srcHeight, uint32_t srcStride, uint8_t* dstY,
                                                       uint8_t* dstC, uint32_t dstYStride,
                                                       uint32_t dstCStride);
/* To full-range YCbCr 4:2:0 with a plane of chroma pairs. Takes the first byte for BLUE. */
NIMBRO_API void nmbColorRGB888ToYCbCr420PseudoPlanaru8(const uint8_t* src, uint32_t srcWidth,
                                                       uint32_t srcHeight, uint32_t srcStride, uint8_t* dstY,
                                                       uint8_t* dstC, uint32_t dstYStride,
                                                       uint32_t dstCStride);
/* To full-range YCbCr 4:4:4 with a plane of chroma pairs. Takes the first byte for BLUE. */
NIMBRO_API void nmbColorRGBA8888ToYCbCr444PseudoPlanaru8(const uint8_t* src, uint32_t srcWidth,
                                                         uint32_t srcHeight, uint32_t srcStride,
                                                         uint8_t* dstY, uint8_t* dstC, uint32_t dstYStride,
                                                         uint32_t dstCStride);
/* To full-range YCbCr 4:2:2 with a plane of chroma pairs. Takes the first byte for BLUE. */
NIMBRO_API void nmbColorRGBA8888ToYCbCr422PseudoPlanaru8(const uint8_t* src, uint32_t srcWidth,
                                                         uint32_t srcHeight, uint32_t srcStride,
                                                         uint8_t* dstY, uint8_t* dstC, uint32_t dstYStride,
                                                         uint32_t dstCStride);
/* To full-range YCbCr 4:2:0 with a plane of chroma pairs. Takes the first byte for BLUE. */
NIMBRO_API void nmbColorRGBA8888ToYCbCr420PseudoPlanaru8(const uint8_t* src, uint32_t srcWidth,
                                                         uint32_t srcHeight, uint32_t srcStride,
                                                         uint8_t* dstY, uint8_t* dstC, uint32_t dstYStride,
                                                         uint32_t dstCStride);

/* ---- YCbCr to RGB ---- */

/* Full-range BT.601, as cameras give it, to pixels with red first. Pixels that share a chroma sample all get
 * its value: chroma isn't interpolated. Widths and heights may be odd.
 *
 * There and back exchanges red and blue, because the functions from RGB to YCbCr take the first component for
 * blue. To get the same picture back, exchange them by nmbColorRGB888ToBGR888u8 before you convert it to
 * YCbCr.
 *
 * Decoded video has less contrast, with luma from 16 to 235 (video range), and would come out pale. For it
 * take nmbColorYCrCb420PseudoPlanarToRGB8888u8. */

/* From full-range YCbCr 4:4:4 in three planes to 16 bits, with red in the low 5. */
NIMBRO_API void nmbColorYCbCr444PlanarToRGB565u8(const uint8_t* srcY, const uint8_t* srcCb,
                                                 const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcYStride, uint32_t srcCbStride,
                                                 uint32_t srcCrStride, uint8_t* dst, uint32_t dstStride);
/* From full-range YCbCr 4:4:4 in three planes to the bytes R, G, B. */
NIMBRO_API void nmbColorYCbCr444PlanarToRGB888u8(const uint8_t* srcY, const uint8_t* srcCb,
                                                 const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcYStride, uint32_t srcCbStride,
                                                 uint32_t srcCrStride, uint8_t* dst, uint32_t dstStride);
/* From full-range YCbCr 4:4:4 in three planes to the bytes R, G, B, 255. */
NIMBRO_API void nmbColorYCbCr444PlanarToRGBA8888u8(const uint8_t* srcY, const uint8_t* srcCb,
                                                   const uint8_t* srcCr, uint32_t srcWidth,
                                                   uint32_t srcHeight, uint32_t srcYStride,
                                                   uint32_t srcCbStride, uint32_t srcCrStride, uint8_t* dst,
                                                   uint32_t dstStride);
/* From full-range YCbCr 4:2:2 in three planes to 16 bits, with red in the low 5. */
NIMBRO_API void nmbColorYCbCr422PlanarToRGB565u8(const uint8_t* srcY, const uint8_t* srcCb,
                                                 const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcYStride, uint32_t srcCbStride,
                                                 uint32_t srcCrStride, uint8_t* dst, uint32_t dstStride);
/* From full-range YCbCr 4:2:2 in three planes to the bytes R, G, B. */
NIMBRO_API void nmbColorYCbCr422PlanarToRGB888u8(const uint8_t* srcY, const uint8_t* srcCb,
                                                 const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcYStride, uint32_t srcCbStride,
                                                 uint32_t srcCrStride, uint8_t* dst, uint32_t dstStride);
/* From full-range YCbCr 4:2:2 in three planes to the bytes R, G, B, 255. */
NIMBRO_API void nmbColorYCbCr422PlanarToRGBA8888u8(const uint8_t* srcY, const uint8_t* srcCb,
                                                   const uint8_t* srcCr, uint32_t srcWidth,
                                                   uint32_t srcHeight, uint32_t srcYStride,
                                                   uint32_t srcCbStride, uint32_t srcCrStride, uint8_t* dst,
                                                   uint32_t dstStride);
/* From full-range YCbCr 4:2:0 in three planes, as cameras give it, to 16 bits, with red in the low 5. Decoded
 * video comes out pale: take nmbColorYCrCb420PseudoPlanarToRGB8888u8. */
NIMBRO_API void nmbColorYCbCr420PlanarToRGB565u8(const uint8_t* srcY, const uint8_t* srcCb,
                                                 const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcYStride, uint32_t srcCbStride,
                                                 uint32_t srcCrStride, uint8_t* dst, uint32_t dstStride);
/* From full-range YCbCr 4:2:0 in three planes, as cameras give it, to the bytes R, G, B. Decoded video comes
 * out pale: take nmbColorYCrCb420PseudoPlanarToRGB8888u8. */
NIMBRO_API void nmbColorYCbCr420PlanarToRGB888u8(const uint8_t* srcY, const uint8_t* srcCb,
                                                 const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcYStride, uint32_t srcCbStride,
                                                 uint32_t srcCrStride, uint8_t* dst, uint32_t dstStride);
/* From full-range YCbCr 4:2:0 in three planes, as cameras give it, to the bytes R, G, B, 255. Decoded video
 * comes out pale: take nmbColorYCrCb420PseudoPlanarToRGB8888u8. */
NIMBRO_API void nmbColorYCbCr420PlanarToRGBA8888u8(const uint8_t* srcY, const uint8_t* srcCb,
                                                   const uint8_t* srcCr, uint32_t srcWidth,
                                                   uint32_t srcHeight, uint32_t srcYStride,
                                                   uint32_t srcCbStride, uint32_t srcCrStride, uint8_t* dst,
                                                   uint32_t dstStride);

/* Like the functions above, but from one plane of chroma pairs, Cb first. Only
 * nmbColorYCbCr422PseudoPlanarToRGB888u8 rejects a width of 1. */

/* From full-range YCbCr 4:4:4 with a plane of chroma pairs to 16 bits, with red in the low 5. */
NIMBRO_API void nmbColorYCbCr444PseudoPlanarToRGB565u8(const uint8_t* srcY, const uint8_t* srcC,
                                                       uint32_t srcWidth, uint32_t srcHeight,
                                                       uint32_t srcYStride, uint32_t srcCStride, uint8_t* dst,
                                                       uint32_t dstStride);
/* From full-range YCbCr 4:4:4 with a plane of chroma pairs to the bytes R, G, B. */
NIMBRO_API void nmbColorYCbCr444PseudoPlanarToRGB888u8(const uint8_t* srcY, const uint8_t* srcC,
                                                       uint32_t srcWidth, uint32_t srcHeight,
                                                       uint32_t srcYStride, uint32_t srcCStride, uint8_t* dst,
                                                       uint32_t dstStride);
/* From full-range YCbCr 4:4:4 with a plane of chroma pairs to the bytes R, G, B, 255. */
NIMBRO_API void nmbColorYCbCr444PseudoPlanarToRGBA8888u8(const uint8_t* srcY, const uint8_t* srcC,
                                                         uint32_t srcWidth, uint32_t srcHeight,
                                                         uint32_t srcYStride, uint32_t srcCStride,
                                                         uint8_t* dst, uint32_t dstStride);
/* From full-range YCbCr 4:2:2 with a plane of chroma pairs to 16 bits, with red in the low 5. */
NIMBRO_API void nmbColorYCbCr422PseudoPlanarToRGB565u8(const uint8_t* srcY, const uint8_t* srcC,
                                                       uint32_t srcWidth, uint32_t srcHeight,
                                                       uint32_t srcYStride, uint32_t srcCStride, uint8_t* dst,
                                                       uint32_t dstStride);
/* From full-range YCbCr 4:2:2 with a plane of chroma pairs to the bytes R, G, B. */
NIMBRO_API void nmbColorYCbCr422PseudoPlanarToRGB888u8(const uint8_t* srcY, const uint8_t* srcC,
                                                       uint32_t srcWidth, uint32_t srcHeight,
                                                       uint32_t srcYStride, uint32_t srcCStride, uint8_t* dst,
                                                       uint32_t dstStride);
/* From full-range YCbCr 4:2:2 with a plane of chroma pairs to the bytes R, G, B, 255. */
NIMBRO_API void nmbColorYCbCr422PseudoPlanarToRGBA8888u8(const uint8_t* srcY, const uint8_t* srcC,
                                                         uint32_t srcWidth, uint32_t srcHeight,
                                                         uint32_t srcYStride, uint32_t srcCStride,
                                                         uint8_t* dst, uint32_t dstStride);
/* From full-range YCbCr 4:2:0 with a plane of chroma pairs, as cameras give it, to 16 bits, with red in the
 * low 5. Decoded video comes out pale: take nmbColorYCrCb420PseudoPlanarToRGB8888u8. */
NIMBRO_API void nmbColorYCbCr420PseudoPlanarToRGB565u8(const uint8_t* srcY, const uint8_t* srcC,
                                                       uint32_t srcWidth, uint32_t srcHeight,
                                                       uint32_t srcYStride, uint32_t srcCStride, uint8_t* dst,
                                                       uint32_t dstStride);
/* From full-range YCbCr 4:2:0 with a plane of chroma pairs, as cameras give it, to the bytes R, G, B. Decoded
 * video comes out pale: take nmbColorYCrCb420PseudoPlanarToRGB8888u8. */
NIMBRO_API void nmbColorYCbCr420PseudoPlanarToRGB888u8(const uint8_t* srcY, const uint8_t* srcC,
                                                       uint32_t srcWidth, uint32_t srcHeight,
                                                       uint32_t srcYStride, uint32_t srcCStride, uint8_t* dst,
                                                       uint32_t dstStride);
/* From full-range YCbCr 4:2:0 with a plane of chroma pairs, as cameras give it, to the bytes R, G, B, 255.
 * Decoded video comes out pale: take nmbColorYCrCb420PseudoPlanarToRGB8888u8. */
NIMBRO_API void nmbColorYCbCr420PseudoPlanarToRGBA8888u8(const uint8_t* srcY, const uint8_t* srcC,
                                                         uint32_t srcWidth, uint32_t srcHeight,
                                                         uint32_t srcYStride, uint32_t srcCStride,
                                                         uint8_t* dst, uint32_t dstStride);

/* ======== Grey, YCrCb, HSV and Lab ======== */

/* A stride of 0 means packed rows. dst may be src, with the same stride. A call with arguments that aren't
 * accepted is logged and writes nothing. */

/* Converts RGB to grey: the luma of BT.601. */
NIMBRO_API void nmbColorRGB888ToGrayu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* Older form of nmbColorRGB888toYCrCbu8_v2: packed rows only. */
NIMBRO_API void nmbColorRGB888toYCrCbu8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);
/* Converts RGB888 to full-range BT.601: the bytes Y, Cr, Cb. */
NIMBRO_API void nmbColorRGB888toYCrCbu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* RGB888 to hue, saturation and value, each 0 to 255: red has hue 0, green 85, blue 170. Arguments that
 * aren't accepted give NIMBRO_RESULT_BAD_ARGUMENT, without a log line. */
NIMBRO_API nmbResult nmbColorRGB888ToHSV888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                              uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* sRGB to CIE Lab for D65, as the bytes L (0 to 100), a and b (signed) and 0. Unlike the name says, the
 * source has BLUE first: B, G, R and a byte that is ignored. */
NIMBRO_API void nmbColorRGBA8888ToLABu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* ======== Packed YCbCr and JPEG units to RGB, and rotated images ======== */

/* Pixels that share a chroma sample all get its value: chroma isn't interpolated. Widths and heights may be
 * odd. A call with arguments that aren't accepted is logged and writes nothing. RGB565 has red in its low 5
 * bits. */

/* Older form of nmbColorYCrCb420PseudoPlanarToRGB8888u8: packed rows only. */
NIMBRO_API void nmbColorYUV420toRGB8888u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);
/* From YCbCr 4:2:0 in video range (luma from 16 to 235), as decoded video has it, to the bytes R, G, B, 255.
 * The plane of chroma pairs, Cr FIRST, directly follows the luma. A stride of 0 means packed rows;
 * dstStride is rounded down to a multiple of 4.
 *
 * Most decoders give Cb first, and separate planes: examples/jobs/videoFrame.h converts their frames. */
NIMBRO_API void nmbColorYCrCb420PseudoPlanarToRGB8888u8(const uint8_t* src, uint32_t srcWidth,
                                                        uint32_t srcHeight, uint32_t srcYStride,
                                                        uint32_t srcCStride, uint8_t* dst,
                                                        uint32_t dstStride);

/* Rows are packed. The plane of chroma pairs, Cb first, directly follows the luma. */

/* From YCbCr 4:2:0 in video range to 16 bits, with red in the low 5. */
NIMBRO_API void nmbColorYUV420toRGB565u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);
/* From YCbCr 4:2:0 in video range to 16 bits, with red in the low 5, rotated by 180 degrees. */
NIMBRO_API void nmbColorYUV420toRGB565u8Rotate180(const uint8_t* src, uint32_t width, uint32_t height,
                                                  uint8_t* dst);

/* The units (MCUs) of a JPEG image, row by row from left to right, to packed RGB888. A unit is one to four
 * blocks of luma, then one of Cb and one of Cr, each 8 rows of 8 bytes. H and V say how many luma blocks it
 * has side by side and one above the other. Units at the right and lower edge are whole in the source,
 * whatever the size. Chroma is centred on 127.5, which no sample has. So grey pixels, whose chroma is 128,
 * get red and blue 1 too high and green 1 too low. */

/* To RGB from JPEG units with one block of luma: chroma isn't subsampled. */
NIMBRO_API void nmbColorYCrCbH1V1toRGB888u8(const uint8_t* src, uint32_t width, uint32_t height,
                                            uint8_t* dst);
/* To RGB from JPEG units with two blocks of luma side by side. */
NIMBRO_API void nmbColorYCrCbH2V1toRGB888u8(const uint8_t* src, uint32_t width, uint32_t height,
                                            uint8_t* dst);
/* To RGB from JPEG units with two blocks of luma, one above the other. */
NIMBRO_API void nmbColorYCrCbH1V2toRGB888u8(const uint8_t* src, uint32_t width, uint32_t height,
                                            uint8_t* dst);
/* To RGB from JPEG units with four blocks of luma. */
NIMBRO_API void nmbColorYCrCbH2V2toRGB888u8(const uint8_t* src, uint32_t width, uint32_t height,
                                            uint8_t* dst);

/* RGB888 to RGB565, rotated by 180 degrees. A stride of 0 means packed rows. */
NIMBRO_API void nmbColorRGB888ToRGB565Rotate180u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                  uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* ======== YCbCr layouts and chroma ======== */

/* Chroma sample k of a 4:2:2 or 4:2:0 row belongs to the columns 2k and 2k + 1, and chroma row k of a
 * 4:2:0 plane to the rows 2k and 2k + 1. Pseudo-planar images have one chroma plane of (Cb, Cr) pairs. A
 * stride of 0 means packed rows. A call with arguments that aren't accepted is logged and writes nothing. */

/* ---- Whole images ---- */

/* Conversions between layouts, without colour arithmetic. Where chroma is reduced, its even rows and columns
 * are kept.
 *
 * dstY may be srcY: then luma stays untouched, whatever its strides are.
 *
 * Widths and heights may be odd. The packed stride of a Cb or Cr plane is (srcWidth + 1) / 2 in 4:2:2 and
 * 4:2:0. */

/* Repeats each chroma row. */
NIMBRO_API void nmbColorYCbCr420PlanarToYCbCr422Planaru8(
    const uint8_t* srcY, const uint8_t* srcCb, const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
    uint32_t srcYStride, uint32_t srcCbStride, uint32_t srcCrStride, uint8_t* dstY, uint8_t* dstCb,
    uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride, uint32_t dstCrStride);
/* Repeats each chroma row and interpolates between chroma columns. */
NIMBRO_API void nmbColorYCbCr420PlanarToYCbCr444Planaru8(
    const uint8_t* srcY, const uint8_t* srcCb, const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
    uint32_t srcYStride, uint32_t srcCbStride, uint32_t srcCrStride, uint8_t* dstY, uint8_t* dstCb,
    uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride, uint32_t dstCrStride);
/* Keeps every second chroma row. */
NIMBRO_API void nmbColorYCbCr422PlanarToYCbCr420Planaru8(
    const uint8_t* srcY, const uint8_t* srcCb, const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
    uint32_t srcYStride, uint32_t srcCbStride, uint32_t srcCrStride, uint8_t* dstY, uint8_t* dstCb,
    uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride, uint32_t dstCrStride);
/* Interpolates between chroma columns. */
NIMBRO_API void nmbColorYCbCr422PlanarToYCbCr444Planaru8(
    const uint8_t* srcY, const uint8_t* srcCb, const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
    uint32_t srcYStride, uint32_t srcCbStride, uint32_t srcCrStride, uint8_t* dstY, uint8_t* dstCb,
    uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride, uint32_t dstCrStride);
/* Keeps every second chroma row and column. */
NIMBRO_API void nmbColorYCbCr444PlanarToYCbCr420Planaru8(
    const uint8_t* srcY, const uint8_t* srcCb, const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
    uint32_t srcYStride, uint32_t srcCbStride, uint32_t srcCrStride, uint8_t* dstY, uint8_t* dstCb,
    uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride, uint32_t dstCrStride);
/* Keeps every second chroma column. */
NIMBRO_API void nmbColorYCbCr444PlanarToYCbCr422Planaru8(
    const uint8_t* srcY, const uint8_t* srcCb, const uint8_t* srcCr, uint32_t srcWidth, uint32_t srcHeight,
    uint32_t srcYStride, uint32_t srcCbStride, uint32_t srcCrStride, uint8_t* dstY, uint8_t* dstCb,
    uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride, uint32_t dstCrStride);

/* Joins the chroma planes to pairs. */
NIMBRO_API void nmbColorYCbCr420PlanarToYCbCr420PseudoPlanaru8(const uint8_t* srcY, const uint8_t* srcCb,
                                                               const uint8_t* srcCr, uint32_t srcWidth,
                                                               uint32_t srcHeight, uint32_t srcYStride,
                                                               uint32_t srcCbStride, uint32_t srcCrStride,
                                                               uint8_t* dstY, uint8_t* dstC,
                                                               uint32_t dstYStride, uint32_t dstCStride);
/* Joins the chroma planes to pairs and repeats each chroma row. */
NIMBRO_API void nmbColorYCbCr420PlanarToYCbCr422PseudoPlanaru8(const uint8_t* srcY, const uint8_t* srcCb,
                                                               const uint8_t* srcCr, uint32_t srcWidth,
                                                               uint32_t srcHeight, uint32_t srcYStride,
                                                               uint32_t srcCbStride, uint32_t srcCrStride,
                                                               uint8_t* dstY, uint8_t* dstC,
                                                               uint32_t dstYStride, uint32_t dstCStride);
/* Joins the chroma planes to pairs and repeats each chroma row and column. */
NIMBRO_API void nmbColorYCbCr420PlanarToYCbCr444PseudoPlanaru8(const uint8_t* srcY, const uint8_t* srcCb,
                                                               const uint8_t* srcCr, uint32_t srcWidth,
                                                               uint32_t srcHeight, uint32_t srcYStride,
                                                               uint32_t srcCbStride, uint32_t srcCrStride,
                                                               uint8_t* dstY, uint8_t* dstC,
                                                               uint32_t dstYStride, uint32_t dstCStride);
/* Joins the chroma planes to pairs and keeps every second chroma row. */
NIMBRO_API void nmbColorYCbCr422PlanarToYCbCr420PseudoPlanaru8(const uint8_t* srcY, const uint8_t* srcCb,
                                                               const uint8_t* srcCr, uint32_t srcWidth,
                                                               uint32_t srcHeight, uint32_t srcYStride,
                                                               uint32_t srcCbStride, uint32_t srcCrStride,
                                                               uint8_t* dstY, uint8_t* dstC,
                                                               uint32_t dstYStride, uint32_t dstCStride);
/* Joins the chroma planes to pairs. */
NIMBRO_API void nmbColorYCbCr422PlanarToYCbCr422PseudoPlanaru8(const uint8_t* srcY, const uint8_t* srcCb,
                                                               const uint8_t* srcCr, uint32_t srcWidth,
                                                               uint32_t srcHeight, uint32_t srcYStride,
                                                               uint32_t srcCbStride, uint32_t srcCrStride,
                                                               uint8_t* dstY, uint8_t* dstC,
                                                               uint32_t dstYStride, uint32_t dstCStride);
/* Joins the chroma planes to pairs and repeats each chroma column. */
NIMBRO_API void nmbColorYCbCr422PlanarToYCbCr444PseudoPlanaru8(const uint8_t* srcY, const uint8_t* srcCb,
                                                               const uint8_t* srcCr, uint32_t srcWidth,
                                                               uint32_t srcHeight, uint32_t srcYStride,
                                                               uint32_t srcCbStride, uint32_t srcCrStride,
                                                               uint8_t* dstY, uint8_t* dstC,
                                                               uint32_t dstYStride, uint32_t dstCStride);
/* Joins the chroma planes to pairs and keeps every second chroma row and column. */
NIMBRO_API void nmbColorYCbCr444PlanarToYCbCr420PseudoPlanaru8(const uint8_t* srcY, const uint8_t* srcCb,
                                                               const uint8_t* srcCr, uint32_t srcWidth,
                                                               uint32_t srcHeight, uint32_t srcYStride,
                                                               uint32_t srcCbStride, uint32_t srcCrStride,
                                                               uint8_t* dstY, uint8_t* dstC,
                                                               uint32_t dstYStride, uint32_t dstCStride);
/* Joins the chroma planes to pairs and keeps every second chroma column. */
NIMBRO_API void nmbColorYCbCr444PlanarToYCbCr422PseudoPlanaru8(const uint8_t* srcY, const uint8_t* srcCb,
                                                               const uint8_t* srcCr, uint32_t srcWidth,
                                                               uint32_t srcHeight, uint32_t srcYStride,
                                                               uint32_t srcCbStride, uint32_t srcCrStride,
                                                               uint8_t* dstY, uint8_t* dstC,
                                                               uint32_t dstYStride, uint32_t dstCStride);
/* Joins the chroma planes to pairs. */
NIMBRO_API void nmbColorYCbCr444PlanarToYCbCr444PseudoPlanaru8(const uint8_t* srcY, const uint8_t* srcCb,
                                                               const uint8_t* srcCr, uint32_t srcWidth,
                                                               uint32_t srcHeight, uint32_t srcYStride,
                                                               uint32_t srcCbStride, uint32_t srcCrStride,
                                                               uint8_t* dstY, uint8_t* dstC,
                                                               uint32_t dstYStride, uint32_t dstCStride);

/* Repeats each chroma row. */
NIMBRO_API void nmbColorYCbCr420PseudoPlanarToYCbCr422PseudoPlanaru8(
    const uint8_t* srcY, const uint8_t* srcC, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcYStride,
    uint32_t srcCStride, uint8_t* dstY, uint8_t* dstC, uint32_t dstYStride, uint32_t dstCStride);
/* Repeats each chroma row and interpolates between chroma columns. */
NIMBRO_API void nmbColorYCbCr420PseudoPlanarToYCbCr444PseudoPlanaru8(
    const uint8_t* srcY, const uint8_t* srcC, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcYStride,
    uint32_t srcCStride, uint8_t* dstY, uint8_t* dstC, uint32_t dstYStride, uint32_t dstCStride);
/* Keeps every second chroma row. */
NIMBRO_API void nmbColorYCbCr422PseudoPlanarToYCbCr420PseudoPlanaru8(
    const uint8_t* srcY, const uint8_t* srcC, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcYStride,
    uint32_t srcCStride, uint8_t* dstY, uint8_t* dstC, uint32_t dstYStride, uint32_t dstCStride);
/* Interpolates between chroma columns. */
NIMBRO_API void nmbColorYCbCr422PseudoPlanarToYCbCr444PseudoPlanaru8(
    const uint8_t* srcY, const uint8_t* srcC, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcYStride,
    uint32_t srcCStride, uint8_t* dstY, uint8_t* dstC, uint32_t dstYStride, uint32_t dstCStride);
/* Keeps every second chroma row and column. */
NIMBRO_API void nmbColorYCbCr444PseudoPlanarToYCbCr420PseudoPlanaru8(
    const uint8_t* srcY, const uint8_t* srcC, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcYStride,
    uint32_t srcCStride, uint8_t* dstY, uint8_t* dstC, uint32_t dstYStride, uint32_t dstCStride);
/* Keeps every second chroma column. */
NIMBRO_API void nmbColorYCbCr444PseudoPlanarToYCbCr422PseudoPlanaru8(
    const uint8_t* srcY, const uint8_t* srcC, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcYStride,
    uint32_t srcCStride, uint8_t* dstY, uint8_t* dstC, uint32_t dstYStride, uint32_t dstCStride);

/* An image of a single column in packed rows has only the first byte of each chroma pair in 4:2:2 and 4:2:0.
 * Converted to planes of 4:2:2 or 4:2:0, its chroma stays unwritten. */

/* Splits the chroma pairs into planes. */
NIMBRO_API void nmbColorYCbCr420PseudoPlanarToYCbCr420Planaru8(const uint8_t* srcY, const uint8_t* srcC,
                                                               uint32_t srcWidth, uint32_t srcHeight,
                                                               uint32_t srcYStride, uint32_t srcCStride,
                                                               uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr,
                                                               uint32_t dstYStride, uint32_t dstCbStride,
                                                               uint32_t dstCrStride);
/* Splits the chroma pairs into planes and repeats each chroma row. */
NIMBRO_API void nmbColorYCbCr420PseudoPlanarToYCbCr422Planaru8(const uint8_t* srcY, const uint8_t* srcC,
                                                               uint32_t srcWidth, uint32_t srcHeight,
                                                               uint32_t srcYStride, uint32_t srcCStride,
                                                               uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr,
                                                               uint32_t dstYStride, uint32_t dstCbStride,
                                                               uint32_t dstCrStride);
/* Splits the chroma pairs into planes and repeats each chroma row and column. */
NIMBRO_API void nmbColorYCbCr420PseudoPlanarToYCbCr444Planaru8(const uint8_t* srcY, const uint8_t* srcC,
                                                               uint32_t srcWidth, uint32_t srcHeight,
                                                               uint32_t srcYStride, uint32_t srcCStride,
                                                               uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr,
                                                               uint32_t dstYStride, uint32_t dstCbStride,
                                                               uint32_t dstCrStride);
/* Splits the chroma pairs into planes and keeps every second chroma row. */
NIMBRO_API void nmbColorYCbCr422PseudoPlanarToYCbCr420Planaru8(const uint8_t* srcY, const uint8_t* srcC,
                                                               uint32_t srcWidth, uint32_t srcHeight,
                                                               uint32_t srcYStride, uint32_t srcCStride,
                                                               uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr,
                                                               uint32_t dstYStride, uint32_t dstCbStride,
                                                               uint32_t dstCrStride);
/* Splits the chroma pairs into planes. */
NIMBRO_API void nmbColorYCbCr422PseudoPlanarToYCbCr422Planaru8(const uint8_t* srcY, const uint8_t* srcC,
                                                               uint32_t srcWidth, uint32_t srcHeight,
                                                               uint32_t srcYStride, uint32_t srcCStride,
                                                               uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr,
                                                               uint32_t dstYStride, uint32_t dstCbStride,
                                                               uint32_t dstCrStride);
/* Splits the chroma pairs into planes and repeats each chroma column. */
NIMBRO_API void nmbColorYCbCr422PseudoPlanarToYCbCr444Planaru8(const uint8_t* srcY, const uint8_t* srcC,
                                                               uint32_t srcWidth, uint32_t srcHeight,
                                                               uint32_t srcYStride, uint32_t srcCStride,
                                                               uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr,
                                                               uint32_t dstYStride, uint32_t dstCbStride,
                                                               uint32_t dstCrStride);
/* Splits the chroma pairs into planes and keeps every second chroma row and column. */
NIMBRO_API void nmbColorYCbCr444PseudoPlanarToYCbCr420Planaru8(const uint8_t* srcY, const uint8_t* srcC,
                                                               uint32_t srcWidth, uint32_t srcHeight,
                                                               uint32_t srcYStride, uint32_t srcCStride,
                                                               uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr,
                                                               uint32_t dstYStride, uint32_t dstCbStride,
                                                               uint32_t dstCrStride);
/* Splits the chroma pairs into planes and keeps every second chroma column. */
NIMBRO_API void nmbColorYCbCr444PseudoPlanarToYCbCr422Planaru8(const uint8_t* srcY, const uint8_t* srcC,
                                                               uint32_t srcWidth, uint32_t srcHeight,
                                                               uint32_t srcYStride, uint32_t srcCStride,
                                                               uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr,
                                                               uint32_t dstYStride, uint32_t dstCbStride,
                                                               uint32_t dstCrStride);
/* Splits the chroma pairs into planes. */
NIMBRO_API void nmbColorYCbCr444PseudoPlanarToYCbCr444Planaru8(const uint8_t* srcY, const uint8_t* srcC,
                                                               uint32_t srcWidth, uint32_t srcHeight,
                                                               uint32_t srcYStride, uint32_t srcCStride,
                                                               uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr,
                                                               uint32_t dstYStride, uint32_t dstCbStride,
                                                               uint32_t dstCrStride);

/* ---- Chroma planes ---- */

/* Exchanges Cb and Cr in a plane of chroma pairs. srcWidth counts pairs. dst may be src, with the same
 * stride. */
NIMBRO_API void nmbColorCbCrSwapu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* When chroma is upsampled, a new sample is 3/4 of the nearest source sample and 1/4 of the next one; at the
 * edges it repeats the nearest. In the interleaved forms srcWidth counts pairs. */

/* Doubles the rows of a chroma plane. */
NIMBRO_API void nmbUpsampleVerticalu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Doubles the columns of a chroma plane. */
NIMBRO_API void nmbUpsampleHorizontalu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Doubles the rows and columns of a chroma plane. */
NIMBRO_API void nmbUpsample2Du8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint8_t* dst, uint32_t dstStride);
/* Doubles the rows of a plane of chroma pairs. */
NIMBRO_API void nmbUpsampleVerticalInterleavedu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Doubles the columns of a plane of chroma pairs. */
NIMBRO_API void nmbUpsampleHorizontalInterleavedu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                   uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Doubles the rows and columns of a plane of chroma pairs. */
NIMBRO_API void nmbUpsample2DInterleavedu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* Splits a plane of pairs into two planes. srcWidth counts pairs. */
NIMBRO_API void nmbDeinterleaveu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, uint8_t* dst0, uint32_t dst0Stride, uint8_t* dst1,
                                  uint32_t dst1Stride);
/* Joins two planes to one of pairs, src0 first. */
NIMBRO_API void nmbInterleaveu8(const uint8_t* src0, const uint8_t* src1, uint32_t imageWidth,
                                uint32_t imageHeight, uint32_t src0Stride, uint32_t src1Stride, uint8_t* dst,
                                uint32_t dstStride);

/* ======== Channels ======== */

/* A channel by its position in the image format, or by its name where the format has one. */
typedef uint32_t nmbChannelType;
enum {
    NIMBRO_CHANNEL_0 = 0,
    NIMBRO_CHANNEL_1 = 1,
    NIMBRO_CHANNEL_2 = 2,
    NIMBRO_CHANNEL_3 = 3,
    NIMBRO_CHANNEL_R = 4,
    NIMBRO_CHANNEL_G = 5,
    NIMBRO_CHANNEL_B = 6,
    NIMBRO_CHANNEL_A = 7,
    NIMBRO_CHANNEL_Y = 8,
    NIMBRO_CHANNEL_U = 9,
    NIMBRO_CHANNEL_V = 10
};

typedef uint32_t nmbImageFormat;
enum {
    NIMBRO_FORMAT_RGB = 0,
    NIMBRO_FORMAT_RGBA = 1,
    NIMBRO_FORMAT_NV12 = 2, /* 4:2:0: src1 Y, src2 pairs of U, V */
    NIMBRO_FORMAT_NV21 = 3, /* 4:2:0: src1 Y, src2 pairs of V, U */
    NIMBRO_FORMAT_UYVY = 4, /* 4:2:2 in one plane */
    NIMBRO_FORMAT_YUYV = 5, /* 4:2:2 in one plane */
    NIMBRO_FORMAT_IYUV = 6, /* 4:2:0: src1 Y, src2 U, src3 V */
    NIMBRO_FORMAT_YUV4 = 7  /* 4:4:4: src1 Y, src2 U, src3 V */
};

/* When planes are joined, pixel x of dst holds sample x of each source in turn. Strides of 0 mean packed
 * rows. */

/* Joins two planes to an image of two interleaved channels. */
NIMBRO_API nmbResult nmbChannelCombine2Planesu8(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                                                uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                                uint8_t* dst, uint32_t dstStride);
/* Joins three planes to an image of three interleaved channels, such as RGB. */
NIMBRO_API nmbResult nmbChannelCombine3Planesu8(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                                                uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                                const uint8_t* src3, uint32_t src3Stride, uint8_t* dst,
                                                uint32_t dstStride);
/* Joins four planes to an image of four interleaved channels, such as RGBA. */
NIMBRO_API nmbResult nmbChannelCombine4Planesu8(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                                                uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                                const uint8_t* src3, uint32_t src3Stride, const uint8_t* src4,
                                                uint32_t src4Stride, uint8_t* dst, uint32_t dstStride);

/* Copies one channel to a plane. To take apart an RGB picture, in which c is 0, 1 or 2:
 *
 *     nmbChannelExtractu8(rgb, width, height, 0, NULL, 0, NULL, 0, NIMBRO_CHANNEL_0 + c, NIMBRO_FORMAT_RGB,
 *                         channel, width);
 *
 * The plane has the channel's own size: chroma has half the columns in NV12, NV21, UYVY, YUYV and IYUV, and
 * half the rows in NV12, NV21 and IYUV. src2 and src3 are ignored in formats with fewer planes.
 *
 * Strides of 0 mean packed rows, except dstStride with RGB and RGBA, where it must be given. For NV12 and
 * NV21, a src2Stride below srcWidth is increased by srcWidth / 2: for packed rows, srcWidth / 2 is valid,
 * too. All YUV formats need an even width, all but UYVY and YUYV an even height. */
NIMBRO_API nmbResult nmbChannelExtractu8(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                         const uint8_t* src3, uint32_t src3Stride, nmbChannelType srcChannel,
                                         nmbImageFormat srcFormat, uint8_t* dst, uint32_t dstStride);

NIMBRO_END

#endif
