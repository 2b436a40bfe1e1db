/*
 * Warps single-channel images one pixel at a time, and takes over from the vector variants the
 * inputs they don't handle. Patches are written only after all four corners were found inside the
 * source. For clipped images eachClippedRow() clears each row and finds its span, and the samplers
 * here fill it.
 */
#include "resampling/affine.h"
#include "resampling/functions.h"

using namespace nmb::resampling;

int32_t nmbTransformAffineu8_v2C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, const float* center, const float* affine, uint8_t* patch,
                                 uint32_t patchWidth, uint32_t patchHeight, uint32_t patchStride)
{
    const Source from = {{src, srcStride}, srcWidth, srcHeight};
    const PatchFrame frame(from, center, affine, patchWidth, patchHeight);
    // Nothing has been written at this point, so a result of 1 leaves the patch as it was.
    if (!frame.isInside)
        return 1;
    const Plane to{patch, patchStride};
    // Positions are summed step by step, so their rounding shows in the result. PointWalk in the
    // vector variant adds four steps at once and can round differently.
    float rowX = frame.x, rowY = frame.y;
    // Sizes are compared as int32_t, as PatchFrame takes them: one above 2147483647 is negative
    // here and gives no passes.
    for (int32_t j = 0; j < int32_t(patchHeight); ++j) {
        float x = rowX, y = rowY;
        for (int32_t i = 0; i < int32_t(patchWidth); ++i) {
            to.row(j)[i] = sampleTruncated(from, x, y);
            x += affine[0];
            y += affine[2];
        }
        rowX += affine[1];
        rowY += affine[3];
    }
    return 0;
}

int32_t nmbTransformAffine8x8u8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, const int32_t* center, const int32_t* affine,
                                 uint8_t* patch, uint32_t patchStride)
{
    const Source from = {{src, srcStride}, srcWidth, srcHeight};
    const Patch8x8 points(center, affine);
    if (!points.isWithin(from))
        return 1;
    const Plane to{patch, patchStride};
    for (int j = 0; j < 8; ++j)
        for (int i = 0; i < 8; ++i) {
            // Positions are in Q16, but only the upper 8 of their 16 fractional bits are used.
            const int64_t keep = ~int64_t(0xFF);
            // A position of 0x1234AB becomes 0x123400: column 18 and 52/256 of the way to the
            // next.
            to.row(j)[i] = sampleBilinear(from, points.xAt(i, j) & keep, points.yAt(i, j) & keep);
        }
    return 0;
}

nmbResult nmbTransformAffineClippedu8_v2C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, const float* affineMatrix, uint8_t* dst,
                                          uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                                          uint32_t* dstBorder, nmbInterpolationType interpolation)
{
    // This test comes first, so a bad value leaves dst and dstBorder untouched.
    if (interpolation > NIMBRO_INTERP_AREA)
        return NIMBRO_RESULT_BAD_ARGUMENT;
    const Source from = {{src, srcStride}, srcWidth, srcHeight};
    const Plane to{dst, dstStride};
    if (interpolation == NIMBRO_INTERP_NEAREST)
        eachClippedRow<1>(from, affineMatrix, to, dstWidth, dstHeight, dstBorder, nearestReach,
                          [&](uint8_t* row, const ClippedSpan& span) { sampleNearest(from, row, span); });
    else
        eachClippedRow<1>(from, affineMatrix, to, dstWidth, dstHeight, dstBorder, bilinearReach,
                          [&](uint8_t* row, const ClippedSpan& span) {
                              // The end of a span may lie slightly outside the source.
                              // sampleBilinear() moves such points back to the edge.
                              for (size_t x = span.begin; x < span.end; ++x)
                                  row[x] = sampleBilinear(from, span.xAt(x), span.yAt(x));
                          });
    return NIMBRO_RESULT_OK;
}

void nmbTransformAffineClippedu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, const float* affineMatrix, uint8_t* dst,
                                  uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                                  uint32_t* dstBorder)
{
    // The status can be dropped, because NIMBRO_INTERP_BILINEAR passes the only test that could
    // fail.
    nmbTransformAffineClippedu8_v2C(src, srcWidth, srcHeight, srcStride, affineMatrix, dst, dstWidth,
                                    dstHeight, dstStride, dstBorder, NIMBRO_INTERP_BILINEAR);
}
