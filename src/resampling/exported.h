// Routines that the library exports beside its documented functions. Other libraries link to them by these
// names.
#pragma once

#include "nimbro/resampling.h"

NIMBRO_BEGIN

// Means of 2 x 2 and of 4 x 4 pixels of a packed image. Return 1 when the sizes aren't multiples of 2 or 4.
NIMBRO_API int32_t nmbV1b(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);
NIMBRO_API int32_t nmbV1c(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);

// Reduces three rows of 24 * groups pixels to two rows of 16 * groups, as nmbScaleDown3To2u8 does.
NIMBRO_API void nmbV1d1_3row(const uint8_t* row0, const uint8_t* row1, const uint8_t* row2, uint8_t* dst0,
                             uint8_t* dst1, uint32_t groups);

// nmbScaleUpBy2Gaussian5x5u8 without its checks
NIMBRO_API void nmbV3t(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);

// The index of the highest set bit plus 1, or 0 for n = 0
NIMBRO_API uint8_t nmbGetNumBits(uint16_t n);
// The number of trailing zero bits, or 15 for n = 0
NIMBRO_API uint8_t nmbGetMaxNumTrail0s(uint16_t n);

// 2^32 / n, rounded up, for n from 2 on: (sum * mn_div_table[n]) >> 32 is the mean of n bytes, rounded down.
NIMBRO_API extern const uint32_t mn_div_table[401];

// What a reduction of interleaved chroma keeps from one source row to the next. rowSums has one element for
// each byte of a destination row. scalingInitMN clears it; after each finished destination row the caller
// must clear it again.
typedef struct inmb_scale_mn_ctx {
    uint32_t srcHeight, dstHeight;
    uint32_t rowCount; // source rows added to rowSums since the last finished row
    uint32_t accum;    // grows by dstHeight per source row; reaching srcHeight finishes a destination row
    uint16_t* rowSums;
} inmb_scale_mn_ctx;

typedef struct ScalingLayout {
    uint32_t padLeft, padRight, padTop, padBottom, layoutMode, bytesPerPixel;
} ScalingLayout;

typedef struct ScalingImage {
    uint8_t* data;
    uint32_t width, height, stride, rowsDone;
} ScalingImage;

// Reduces one row of Cb, Cr pairs to dstWidth pairs.
NIMBRO_API void inmb_scale_mn_hscale_2bytes(uint8_t* out, uint32_t dstWidth, const uint8_t* srcRow,
                                            uint32_t srcWidth);
// Adds a row that inmb_scale_mn_hscale_2bytes has reduced. Returns 1 when it completes a destination row,
// which is then written to dstRow.
NIMBRO_API uint32_t inmb_scale_mn_vscale_2bytes(inmb_scale_mn_ctx* ctx, uint8_t* dstRow, uint32_t dstWidth,
                                                const uint8_t* hRow);
// Prepares a reduction of interleaved chroma by the two functions above. ctx->rowSums becomes a scratch
// buffer, which the caller must release, or null when all of them are in use.
NIMBRO_API void scalingInitMN(ScalingLayout* layout, inmb_scale_mn_ctx* ctx, ScalingImage* srcImage,
                              ScalingImage* dstImage, const uint8_t* src, uint32_t srcWidth,
                              uint32_t srcHeight, uint32_t srcStride, uint8_t* dst, uint32_t dstWidth,
                              uint32_t dstHeight, uint32_t dstStride);

// Samples a patch as nmbTransformAffineu8 does, with pixel (column, row) at start + column * colStep + row *
// rowStep. Checks nothing: all positions must lie inside the source.
NIMBRO_API void nmbVHa1(const uint8_t* src, uint32_t srcStride, uint8_t* dst, uint32_t dstWidth,
                        uint32_t dstHeight, uint32_t dstStride, const float* start, const float* colStep,
                        const float* rowStep);

NIMBRO_END
