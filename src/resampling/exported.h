// Routines that the library offers under their own names beside its functions.
#pragma once

#include "nimbro/resampling.h"

NIMBRO_BEGIN

// The reductions by 2 and by 4 of packed images; 1 for sizes that aren't multiples.
NIMBRO_API int32_t nmbV1b(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);
NIMBRO_API int32_t nmbV1c(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);

// Three rows to two, in groups of 24 columns
NIMBRO_API void nmbV1d1_3row(const uint8_t* row0, const uint8_t* row1, const uint8_t* row2, uint8_t* dst0,
                             uint8_t* dst1, uint32_t groups);

// The Gaussian doubling of a packed image
NIMBRO_API void nmbV3t(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);

// The number of bits that n takes, and that of its trailing zeros; 15 for 0
NIMBRO_API uint8_t nmbGetNumBits(uint16_t n);
NIMBRO_API uint8_t nmbGetMaxNumTrail0s(uint16_t n);

// Entry n divides the sum of n bytes: the high word of their product is the mean, rounded down.
NIMBRO_API extern const uint32_t mn_div_table[401];

// What the reduction of interleaved chroma keeps from row to row. The caller clears the sums, one for each
// byte of a row, before the first row and after each that was finished.
typedef struct inmb_scale_mn_ctx {
    uint32_t srcHeight, dstHeight;
    uint32_t rowCount; // rows in the sums
    uint32_t accum;    // dstHeight for each row since the last that was finished, and what that one left
    uint16_t* rowSums;
} inmb_scale_mn_ctx;

typedef struct ScalingLayout {
    uint32_t padLeft, padRight, padTop, padBottom, layoutMode, bytesPerPixel;
} ScalingLayout;

typedef struct ScalingImage {
    uint8_t* data;
    uint32_t width, height, stride, rowsDone;
} ScalingImage;

// One row of pairs, reduced along itself
NIMBRO_API void inmb_scale_mn_hscale_2bytes(uint8_t* out, uint32_t dstWidth, const uint8_t* srcRow,
                                            uint32_t srcWidth);
// Adds such a row; 1 when it was the last that its destination row needed, which is then written.
NIMBRO_API uint32_t inmb_scale_mn_vscale_2bytes(inmb_scale_mn_ctx* ctx, uint8_t* dstRow, uint32_t dstWidth,
                                                const uint8_t* hRow);
// Fills the records for a reduction. The sums are a scratch buffer that the caller gives back, or null.
NIMBRO_API void scalingInitMN(ScalingLayout* layout, inmb_scale_mn_ctx* ctx, ScalingImage* srcImage,
                              ScalingImage* dstImage, const uint8_t* src, uint32_t srcWidth,
                              uint32_t srcHeight, uint32_t srcStride, uint8_t* dst, uint32_t dstWidth,
                              uint32_t dstHeight, uint32_t dstStride);

// Samples a patch at start + column * colStep + row * rowStep, as nmbTransformAffineu8 does. All points must
// lie inside the source.
NIMBRO_API void nmbVHa1(const uint8_t* src, uint32_t srcStride, uint8_t* dst, uint32_t dstWidth,
                        uint32_t dstHeight, uint32_t dstStride, const float* start, const float* colStep,
                        const float* rowStep);

NIMBRO_END
