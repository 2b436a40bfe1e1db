/* The kernels behind writable cells: their prototypes, and the cells with the same types. */
#ifndef NIMBRO_KERNELS_H
#define NIMBRO_KERNELS_H

#include "nimbro/channels.h"

#include <stdint.h>

NIMBRO_BEGIN
#pragma GCC visibility push(hidden)

/* A family's kernels are declared here, those of one type in one declaration. */

/* Packed RGB: a row of n pixels from one layout to another. */
typedef void nmbRgbRow(const uint8_t* src, uint8_t* dst, uint32_t n);
extern nmbRgbRow rgb565_to_rgb888C, rgb565_to_rgba8888C, rgb565_to_bgr565C, rgb565_to_bgr888C,
    rgb565_to_bgra8888C, rgb888_to_rgb565C, rgb888_to_rgba8888C, rgb888_to_bgr565C, rgb888_to_bgr888C,
    rgb888_to_bgra8888C, rgba8888_to_rgb565C, rgba8888_to_rgb888C, rgba8888_to_bgr565C, rgba8888_to_bgr888C,
    rgba8888_to_bgra8888C;

/* RGB to YCbCr: a row of luma with separate rows of Cb and Cr, with pairs of both, or alone. */
typedef void nmbRgbToPlanesRow(const uint8_t* src, uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr,
                               int32_t width);
typedef void nmbRgbToPairsRow(const uint8_t* src, uint8_t* dstY, uint8_t* dstC, int32_t width);
typedef void nmbRgbToLumaRow(const uint8_t* src, uint8_t* dstY, int32_t width);
extern nmbRgbToPlanesRow rgb5652yuvpC, rgb8882yuvpC, rgba88882yuvpC, rgb5652yyuvpC, rgb8882yyuvpC,
    rgba88882yyuvpC;
extern nmbRgbToPairsRow rgb5652yuvC, rgb8882yuvC, rgba88882yuvC, rgb5652yyuvC, rgb8882yyuvC, rgba88882yyuvC;
extern nmbRgbToLumaRow rgb5652yC, rgb8882yC, rgba88882yC;

/* Chroma rows, n as frame/kernels.def says. Only the interleaving row has its destination first. */
typedef void nmbChromaRow(const uint8_t* src, uint8_t* dst, uint32_t n);
typedef void nmbChromaRows(const uint8_t* near, const uint8_t* far, uint8_t* dst, uint32_t n);
typedef void nmbChromaPairsRow(const uint8_t* src, uint8_t* dstCb, uint8_t* dstCr, uint32_t n);
extern nmbChromaRow downsample_horizontalC, downsample_horizontal_iC, chroma_up_hori_planarC, chroma_up_horiC;
extern nmbChromaRows downsample_and_interleave_horizontalC, upsample_and_interleave_horizontalC,
    chroma_up_vertC, chroma_up_2d_planarC, chroma_up_2dC;
extern nmbChromaPairsRow downsample_and_deinterleave_horizontalC, upsample_and_deinterleave_horizontalC;
extern void inmb_yuv_deinterleave_cbcrC(const uint8_t* src, uint32_t n, uint8_t* dst0, uint8_t* dst1);
extern void inmb_yuv_interleave_chromaC(uint8_t* dst, uint32_t n, const uint8_t* src0, const uint8_t* src1);

/* Channel extraction: whole images of one plane, or with a plane of chroma pairs. */
typedef void nmbExtractPacked(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              nmbChannelType srcChannel, uint8_t* dst, uint32_t dstStride);
typedef void nmbExtractPseudoPlanar(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                    nmbChannelType srcChannel, uint8_t* dst, uint32_t dstStride);
extern nmbExtractPacked inmbChannelExtractFromRGB_C, inmbChannelExtractFromRGBA_C,
    inmbChannelExtractFromUYVY_C, inmbChannelExtractFromYUYV_C;
extern nmbExtractPseudoPlanar inmbChannelExtractFromNV12_C, inmbChannelExtractFromNV21_C;

/* Three planes: there is no cell, because rows are copied whole. */
typedef void nmbExtractPlanar(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight, uint32_t src1Stride,
                              const uint8_t* src2, uint32_t src2Stride, const uint8_t* src3,
                              uint32_t src3Stride, nmbChannelType srcChannel, uint8_t* dst,
                              uint32_t dstStride);
extern nmbExtractPlanar inmbChannelExtractFromIYUV, inmbChannelExtractFromYUV4;

/* Lab: n pixels, the sRGB curve, the cube roots, and between them work areas of 32, 24 and 48 values that a
 * kernel may use. A vector kernel takes a multiple of 8 pixels. */
extern void rgb2labC(const uint8_t* src, uint8_t* dst, uint32_t n, const uint16_t* curve, uint16_t* lookup,
                     uint16_t* index, uint16_t* knots, const uint16_t* cubeRoots);

#pragma GCC visibility pop

#define NMB_KERNEL(kernel, portable, vector, arguments)                                                      \
    NIMBRO_API extern __typeof__(portable) vector, *kernel##_;
#include "frame/kernels.def"

NIMBRO_END

#ifdef __cplusplus
namespace nmb {

// The kernel that a cell holds now. The operation mode may change while calls run: read it once for each row.
template <class Kernel>
inline Kernel* current(Kernel* const& cell)
{
    return __atomic_load_n(&cell, __ATOMIC_RELAXED);
}

} // namespace nmb
#endif

#endif
