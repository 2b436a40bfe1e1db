/*
 * Checks the arguments of the affine warps and passes them to an implementation picked by a
 * Choice. Each function first tells its Choice what the accelerators need, then has the arguments
 * tested, and calls last. The patch functions return -1 for refused arguments and otherwise the
 * implementation's result, which in the portable code is 1 if a corner of the patch lies outside
 * the source. Patch functions with and without strides share an implementation.
 */
#include "resampling/functions.h"

using namespace nmb::resampling;

// ---- Patches

int32_t nmbTransformAffineu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, const float* center,
                             const float* affine, uint8_t* patch, uint32_t patchWidth, uint32_t patchHeight)
{
    Choice<nmbTransformAffineu8_v2C> choice;
    // The center is two floats and the matrix four, so each must be aligned to its own size, 8 and
    // 16 bytes.
    choice.gpuNeeds(multiples(8, center) && multiples(16, affine));
    choice.dspNeeds(srcWidth * srcHeight > smallImage && multiples(4, srcWidth) &&
                    multiples(8, src, center, affine));
    if (!choice.accepts(src && patch && center && affine && srcWidth && srcHeight && patchWidth &&
                        patchHeight))
        return -1;
    // The widths are passed as strides too: rows of source and patch follow each other without
    // gaps.
    return choice.call(src, srcWidth, srcHeight, srcWidth, center, affine, patch, patchWidth, patchHeight,
                       patchWidth);
}

int32_t nmbTransformAffineu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                const float* center, const float* affine, uint8_t* patch, uint32_t patchWidth,
                                uint32_t patchHeight, uint32_t patchStride)
{
    // The defaults come first, because "fits" and the calls below read the strides they may have
    // changed.
    defaultStride(srcStride, srcWidth);
    defaultStride(patchStride, patchWidth);
    const bool fits = srcStride >= srcWidth && patchStride >= patchWidth;
    Choice<nmbTransformAffineu8_v2C> choice;
    choice.remoteNeeds(multiples(8, center) && multiples(16, affine) && fits);
    if (!choice.accepts(src && patch && center && affine && srcWidth && srcHeight && patchWidth &&
                        patchHeight && fits))
        return -1;
    return choice.call(src, srcWidth, srcHeight, srcStride, center, affine, patch, patchWidth, patchHeight,
                       patchStride);
}

// The center and the matrix are in Q16, so 65536 is one pixel. With the matrix 65536, 0, 0, 65536
// and a center at column 10, the patch begins 4 pixels before it and covers columns 6 to 13.
int32_t nmbTransformAffine8x8u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                const int32_t* center, const int32_t* affine, uint8_t* patch)
{
    Choice<nmbTransformAffine8x8u8C> choice;
    choice.gpuNeeds(multiples(8, center) && multiples(16, affine));
    choice.dspNeeds(srcWidth * srcHeight > smallImage && multiples(4, srcWidth) &&
                    multiples(8, src, center, affine));
    if (!choice.accepts(src && center && affine && patch && srcWidth && srcHeight))
        return -1;
    // The patch is 64 bytes without gaps, hence the stride of 8.
    return choice.call(src, srcWidth, srcHeight, srcWidth, center, affine, patch, 8);
}

int32_t nmbTransformAffine8x8u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, const int32_t* center, const int32_t* affine,
                                   uint8_t* patch, uint32_t patchStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(patchStride, 8);
    const bool fits = srcStride >= srcWidth && patchStride >= 8;
    Choice<nmbTransformAffine8x8u8C> choice;
    choice.gpuNeeds(multiples(8, center) && multiples(16, affine) && fits);
    // The stride is tested along with the address: only if both are multiples of 8 does every row
    // begin at one.
    choice.dspNeeds(srcStride * srcHeight > smallImage && multiples(4, srcWidth) &&
                    multiples(8, srcStride, src, center, affine));
    if (!choice.accepts(src && center && affine && patch && srcWidth && srcHeight && fits))
        return -1;
    return choice.call(src, srcWidth, srcHeight, srcStride, center, affine, patch, patchStride);
}

// ---- Whole images

void nmbTransformAffineClippedu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, const float* affineMatrix, uint8_t* dst,
                                 uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                                 uint32_t* dstBorder)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, dstWidth);
    Choice<nmbTransformAffineClippedu8C> choice;
    choice.gpuNeeds(multiples(16, src, dst, affineMatrix, dstBorder) && multiples(8, srcStride, dstStride) &&
                    srcStride >= srcWidth && dstStride >= dstWidth);
    choice.dspNeeds(srcWidth * srcHeight > smallImage);
    // This function returns no status, so the test goes through NMB_CHECK. Sizes of 0 aren't
    // refused here, unlike in the _v2 function.
    NMB_CHECK(choice, src && affineMatrix && dst && dstBorder && srcStride >= srcWidth &&
              dstStride >= dstWidth);
    choice.call(src, srcWidth, srcHeight, srcStride, affineMatrix, dst, dstWidth, dstHeight, dstStride,
                dstBorder);
}

nmbResult nmbTransformAffineClippedu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, const float* affineMatrix, uint8_t* dst,
                                         uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                                         uint32_t* dstBorder, nmbInterpolationType interpolation)
{
    // Strides are used as given here, without the defaults that the function above fills in.
    Choice<nmbTransformAffineClippedu8_v2C> choice;
    choice.dspNeeds(srcWidth * srcHeight > smallImage);
    // isImage() is given a width and a stride but no height, so the heights are tested separately.
    if (!choice.accepts(affineMatrix && dstBorder && srcHeight && dstHeight &&
                        isImage(src, srcWidth, srcStride) && isImage(dst, dstWidth, dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    // The interpolation isn't tested above: the portable and the vector variant themselves refuse
    // values beyond NIMBRO_INTERP_AREA, and callStatus() is what brings a result back.
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, affineMatrix, dst, dstWidth, dstHeight,
                             dstStride, dstBorder, interpolation);
}

void nmb3ChannelTransformAffineClippedBCu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, const float* affineMatrix, uint8_t* dst,
                                           uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                                           uint32_t* dstBorder)
{
    // Strides count bytes and widths count pixels of 3 bytes, so 640 pixels need a stride of at
    // least 1920.
    defaultStride(srcStride, srcWidth * 3);
    defaultStride(dstStride, dstWidth * 3);
    Choice<nmb3ChannelTransformAffineClippedBCu8C> choice;
    choice.gpuNeeds(multiples(16, src, dst, affineMatrix, dstBorder) && multiples(8, srcStride, dstStride) &&
                    srcStride <= srcWidth * 3 && dstStride <= dstWidth * 3);
    choice.dspNeeds(dstHeight >= 20 && srcWidth * srcHeight > smallImage);
    // The length of a row is calculated in 64 bits: 1431655766 pixels are 4294967298 bytes, which
    // 32 bits would turn into 2.
    choice.row(uint64_t(srcWidth) * 3);
    choice.row(uint64_t(dstWidth) * 3);
    NMB_CHECK(choice, src && affineMatrix && dst && dstBorder && srcWidth && srcHeight && dstWidth &&
              dstHeight && srcStride >= srcWidth*3 && dstStride >= dstWidth*3);
    choice.call(src, srcWidth, srcHeight, srcStride, affineMatrix, dst, dstWidth, dstHeight, dstStride,
                dstBorder);
}
