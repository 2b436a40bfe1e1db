/* The types of this theme's kernels, as the manifest names them. */
#ifndef NIMBRO_COLOUR_KERNELS_H
#define NIMBRO_COLOUR_KERNELS_H

#include "nimbro/colour.h"

/* Packed RGB: a row of n pixels from one layout to another. */
typedef void nmbRgbRow(const uint8_t* src, uint8_t* dst, uint32_t n);

/* RGB to YCbCr: a row of luma with separate rows of Cb and Cr, with pairs of both, or alone. */
typedef void nmbRgbToPlanesRow(const uint8_t* src, uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr,
                               int32_t width);
typedef void nmbRgbToPairsRow(const uint8_t* src, uint8_t* dstY, uint8_t* dstC, int32_t width);
typedef void nmbRgbToLumaRow(const uint8_t* src, uint8_t* dstY, int32_t width);

/* YCbCr to RGB: a row of luma with as many samples of Cb and Cr, or half as many. */
typedef void nmbPlanesToRgbRow(const uint8_t* luma, const uint8_t* cb, const uint8_t* cr, uint8_t* dst,
                               int32_t width);
typedef void nmbPairsToRgbRow(const uint8_t* luma, const uint8_t* pairs, uint8_t* dst, int32_t width);

/* Chroma rows, n as the manifest says. Only the joining row has its destination first. */
typedef void nmbChromaRow(const uint8_t* src, uint8_t* dst, uint32_t n);
typedef void nmbChromaRows(const uint8_t* near, const uint8_t* far, uint8_t* dst, uint32_t n);
typedef void nmbChromaPairsRow(const uint8_t* src, uint8_t* dstCb, uint8_t* dstCr, uint32_t n);
typedef void nmbSplitPairsRow(const uint8_t* src, uint32_t n, uint8_t* dst0, uint8_t* dst1);
typedef void nmbJoinPairsRow(uint8_t* dst, uint32_t n, const uint8_t* src0, const uint8_t* src1);

/* Channel extraction: whole images of one plane, or with a plane of chroma pairs. */
typedef void nmbExtractPacked(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              nmbChannelType srcChannel, uint8_t* dst, uint32_t dstStride);
typedef void nmbExtractPseudoPlanar(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                    nmbChannelType srcChannel, uint8_t* dst, uint32_t dstStride);

/* Lab: n pixels, the sRGB curve, the cube roots, and between them work areas of 32, 24 and 48 values that a
 * kernel may use. A vector kernel takes a multiple of 8 pixels. */
typedef void nmbLabRow(const uint8_t* src, uint8_t* dst, uint32_t n, const uint16_t* curve, uint16_t* lookup,
                       uint16_t* index, uint16_t* knots, const uint16_t* cubeRoots);

/* Vector rows that are exported without a cell: YCbCr 4:4:4 and 4:2:2 to RGB565, RGB888 and RGBA8888, from
 * planes and from pairs; RGB888 to RGB565, and the same from the row's end back, where src lies 8 pixels
 * before the end. */
NIMBRO_BEGIN
NIMBRO_API nmbPlanesToRgbRow nmbccbgr1, nmbccbgr2, nmbccbgr3, nmbccbgr4, nmbccbgr5, nmbccbgr6;
NIMBRO_API nmbPairsToRgbRow nmbccbgr7, nmbccbgr8, nmbccbgr9, nmbccbgr10, nmbccbgr11, nmbccbgr12;
NIMBRO_API nmbRgbRow nmbccbgr13, nmbccbgr14;
NIMBRO_END

#endif
