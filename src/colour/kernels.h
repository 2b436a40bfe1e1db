/* Function types of the kernels in functions.def: routines that portable functions call through exported
 * pointers, so that the operation mode can replace them. Each kernel's row there also says how long its
 * buffers are. */
#ifndef NIMBRO_COLOUR_KERNELS_H
#define NIMBRO_COLOUR_KERNELS_H

#include "nimbro/colour.h"

/* Converts a row of n packed RGB pixels to another layout. */
typedef void nmbRgbRow(const uint8_t* src, uint8_t* dst, uint32_t n);

/* RGB to YCbCr: a row to luma with a row of Cb and one of Cr, to luma with a row of (Cb, Cr) pairs, or to
 * luma alone. */
typedef void nmbRgbToPlanesRow(const uint8_t* src, uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr,
                               int32_t width);
typedef void nmbRgbToPairsRow(const uint8_t* src, uint8_t* dstY, uint8_t* dstC, int32_t width);
typedef void nmbRgbToLumaRow(const uint8_t* src, uint8_t* dstY, int32_t width);

/* YCbCr to RGB: a row of luma with its chroma, a sample for each pixel (4:4:4) or for every two (4:2:2). */
typedef void nmbPlanesToRgbRow(const uint8_t* luma, const uint8_t* cb, const uint8_t* cr, uint8_t* dst,
                               int32_t width);
typedef void nmbPairsToRgbRow(const uint8_t* luma, const uint8_t* pairs, uint8_t* dst, int32_t width);

/* Kernels for rows of chroma. nmbChromaRow makes a row from one row, nmbChromaRows from two: neighbours in a
 * plane, or a row of Cb and one of Cr. nmbChromaPairsRow resamples (Cb, Cr) pairs and splits them into two
 * rows. nmbSplitPairsRow and nmbJoinPairsRow only split and join pairs. */
typedef void nmbChromaRow(const uint8_t* src, uint8_t* dst, uint32_t n);
typedef void nmbChromaRows(const uint8_t* near, const uint8_t* far, uint8_t* dst, uint32_t n);
typedef void nmbChromaPairsRow(const uint8_t* src, uint8_t* dstCb, uint8_t* dstCr, uint32_t n);
typedef void nmbSplitPairsRow(const uint8_t* src, uint32_t n, uint8_t* dst0, uint8_t* dst1);
typedef void nmbJoinPairsRow(uint8_t* dst, uint32_t n, const uint8_t* src0, const uint8_t* src1);

/* Extract a channel from an image of packed pixels, or of a luma plane and a plane of chroma pairs. */
typedef void nmbExtractPacked(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              nmbChannelType srcChannel, uint8_t* dst, uint32_t dstStride);
typedef void nmbExtractPseudoPlanar(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                    nmbChannelType srcChannel, uint8_t* dst, uint32_t dstStride);

/* Converts n pixels to Lab. curve is POW2DOT4TABLE2, from sRGB to linear light; cubeRoots is POW1O3TABLE.
 * lookup, index and knots have room for 32, 24 and 48 intermediate results; a kernel needn't use them. A
 * vector kernel takes multiples of 8 pixels. */
typedef void nmbLabRow(const uint8_t* src, uint8_t* dst, uint32_t n, const uint16_t* curve, uint16_t* lookup,
                       uint16_t* index, uint16_t* knots, const uint16_t* cubeRoots);

/* Vector kernels that are exported, but have no row in functions.def. nmbccbgr1 to 6 convert a row of planar
 * YCbCr: 4:4:4 to RGB565, RGB888 and RGBA8888, then 4:2:2 to the same three. 7 to 12 are their counterparts
 * for chroma in pairs. 13 converts RGB888 to RGB565. 14 also mirrors the row: its src points to the last 8
 * pixels. */
NIMBRO_BEGIN
NIMBRO_API nmbPlanesToRgbRow nmbccbgr1, nmbccbgr2, nmbccbgr3, nmbccbgr4, nmbccbgr5, nmbccbgr6;
NIMBRO_API nmbPairsToRgbRow nmbccbgr7, nmbccbgr8, nmbccbgr9, nmbccbgr10, nmbccbgr11, nmbccbgr12;
NIMBRO_API nmbRgbRow nmbccbgr13, nmbccbgr14;
NIMBRO_END

#endif
