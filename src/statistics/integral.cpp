#include "statistics/integral.h"
#include "statistics/functions.h"

using namespace nmb::statistics;

namespace {

// The most pixels whose sum always fits 32 bits.
constexpr uint64_t mostPixels = UINT32_MAX / 255;

} // namespace

void nmbIntegrateImageu8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t* dst)
{
    Choice<nmbIntegrateImageu8_v2C> choice;
    choice.dspNeeds(width * height > smallImage && multiples(4, dst));
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, width) && uint64_t(width) * height < mostPixels);
    choice.row(4 * (uint64_t(width) + 1));
    NMB_CHECK(choice, src && dst && width && height);
    choice.call(src, width, height, width, dst, packedSums(width));
}

void nmbIntegrateImageu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            uint32_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, packedSums(srcWidth));
    Choice<nmbIntegrateImageu8_v2C> choice;
    choice.dspNeeds(srcStride * srcHeight > smallImage && multiples(8, srcStride, dstStride, dst));
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, srcStride, dstStride) && srcStride >= srcWidth &&
                    dstStride >= packedSums(srcWidth) && uint64_t(srcWidth) * srcHeight < mostPixels);
    choice.row(4 * (uint64_t(srcWidth) + 1));
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >= srcWidth) &&
              (dstStride >= (srcWidth+1)*sizeof(uint32_t)));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbIntegrateImageu8u64(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            uint32_t* dstIntgrl, uint64_t* dstIntgrlSqrd, uint32_t dstIntgrlStride,
                            uint32_t dstIntgrlSqrdStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstIntgrlStride, 4 * srcWidth);
    defaultStride(dstIntgrlSqrdStride, 8 * srcWidth);
    Choice<nmbIntegrateImageu8u64C> choice;
    choice.dspNeeds(srcWidth * srcHeight > smallImage);
    choice.gpuNeeds(multiples(16, src) && multiples(8, srcStride, dstIntgrlStride, dstIntgrlSqrdStride) &&
                    srcStride >= srcWidth && dstIntgrlStride >= 4 * srcWidth &&
                    dstIntgrlSqrdStride >= 8 * srcWidth);
    choice.row(8 * uint64_t(srcWidth));
    NMB_CHECK(choice, src && dstIntgrl && dstIntgrlSqrd && srcWidth && srcHeight &&
              (srcStride >= srcWidth) && (dstIntgrlStride>=srcWidth*sizeof(uint32_t)) &&
              (dstIntgrlSqrdStride>=srcWidth*sizeof(uint64_t)));
    choice.call(src, srcWidth, srcHeight, srcStride, dstIntgrl, dstIntgrlSqrd, dstIntgrlStride,
                dstIntgrlSqrdStride);
}

void nmbTiltedIntegralu8s32(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            int32_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, packedSums(srcWidth));
    Choice<nmbTiltedIntegralu8s32C> choice;
    choice.dspNeeds(srcWidth * srcHeight > smallImage);
    choice.row(4 * (uint64_t(srcWidth) + 1));
    NMB_CHECK(choice, src && srcWidth && srcHeight && dst && srcStride >= srcWidth &&
              dstStride >= (srcWidth+1)*sizeof(int32_t));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbIntegrateImageYCbCr420PseudoPlanaru8(const uint8_t* srcY, const uint8_t* srcC, uint32_t srcWidth,
                                             uint32_t srcHeight, uint32_t srcYStride, uint32_t srcCStride,
                                             uint32_t* integralY, uint32_t* integralCb, uint32_t* integralCr,
                                             uint32_t integralYStride, uint32_t integralCbStride,
                                             uint32_t integralCrStride)
{
    defaultStride(srcYStride, srcWidth);
    defaultStride(srcCStride, srcWidth);
    defaultStride(integralYStride, 4 * srcWidth + 32);
    defaultStride(integralCbStride, 4 * (srcWidth / 2) + 32);
    defaultStride(integralCrStride, 4 * (srcWidth / 2) + 32);
    Choice<nmbIntegrateImageYCbCr420PseudoPlanaru8C> choice;
    choice.dspNeeds((srcWidth + 1) * (srcHeight + 1) > smallImage && multiples(8, srcWidth) &&
                    srcWidth >= 8 && multiples(4, srcYStride, srcCStride, srcY, srcC) &&
                    multiples(8, integralYStride, integralCbStride, integralCrStride, integralY, integralCb,
                              integralCr) &&
                    srcHeight >= 2);
    choice.gpuNeeds(
        multiples(16, srcY, integralY, integralCb, integralCr, srcWidth, srcYStride, srcCStride) &&
        multiples(8, integralYStride, integralCbStride, integralCrStride) && srcYStride >= srcWidth &&
        srcCStride >= srcWidth / 2 && integralYStride >= 4 * srcWidth && integralCbStride >= srcWidth / 16 &&
        integralCrStride >= srcWidth / 16);
    choice.row(4 * (uint64_t(srcWidth) + 1));
    NMB_CHECK(choice, srcY && srcC && integralY && integralCb && integralCr && srcWidth && srcHeight &&
              (srcYStride >= srcWidth) && (srcCStride >= srcWidth) &&
              (integralYStride >= srcWidth*sizeof(uint32_t)) &&
              (integralCbStride >= (srcWidth/2)*sizeof(uint32_t)) &&
              (integralCrStride >= (srcWidth/2)*sizeof(uint32_t)));
    choice.call(srcY, srcC, srcWidth, srcHeight, srcYStride, srcCStride, integralY, integralCb, integralCr,
                integralYStride, integralCbStride, integralCrStride);
}

// ---- Patches

void nmbIntegratePatchu8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t patchX,
                         uint32_t patchY, uint32_t patchW, uint32_t patchH, uint32_t* intgrlImgOut,
                         uint32_t* intgrlSqrdImgOut)
{
    if (height >= 2048)
        return logRefused();
    Choice<nmbIntegratePatchu8C> choice;
    choice.dspNeeds(width * height > smallImage && multiples(8, intgrlImgOut, intgrlSqrdImgOut));
    choice.gpuNeeds(multiples(16, src) && multiples(8, width));
    NMB_CHECK(choice, src && intgrlImgOut && intgrlSqrdImgOut && width && height);
    choice.call(src, width, height, width, patchX, patchY, patchW, patchH, intgrlImgOut, intgrlSqrdImgOut);
}

void nmbIntegratePatchu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            uint32_t patchX, uint32_t patchY, uint32_t patchW, uint32_t patchH,
                            uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut)
{
    if (srcHeight >= 2048)
        return logRefused();
    defaultStride(srcStride, srcWidth);
    Choice<nmbIntegratePatchu8C> choice;
    choice.dspNeeds(srcStride * srcHeight > smallImage &&
                    multiples(8, srcStride, intgrlImgOut, intgrlSqrdImgOut));
    choice.gpuNeeds(multiples(16, src) && multiples(8, srcStride) && srcStride >= srcWidth);
    NMB_CHECK(choice, src && intgrlImgOut && intgrlSqrdImgOut && srcWidth && srcHeight &&
              (srcStride >= srcWidth));
    choice.call(src, srcWidth, srcHeight, srcStride, patchX, patchY, patchW, patchH, intgrlImgOut,
                intgrlSqrdImgOut);
}

nmbResult nmbIntegratePatchu8_v3(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, uint32_t patchX, uint32_t patchY, uint32_t patchW,
                                 uint32_t patchH, uint32_t* intgrlImgOut, uint32_t intgrlStride,
                                 uint32_t* intgrlSqrdImgOut, uint32_t intgrlSqrdStride)
{
    const uint64_t row = 4 * (uint64_t(patchW) + 1);
    defaultStride(intgrlStride, static_cast<uint32_t>(row));
    defaultStride(intgrlSqrdStride, static_cast<uint32_t>(row));
    Choice<nmbIntegratePatchu8_v3C> choice;
    if (!choice.accepts(intgrlImgOut && intgrlSqrdImgOut && srcHeight && isImage(src, srcWidth, srcStride) &&
                        intgrlStride >= row && intgrlSqrdStride >= row))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, patchX, patchY, patchW, patchH,
                             intgrlImgOut, intgrlStride, intgrlSqrdImgOut, intgrlSqrdStride);
}

void nmbIntegratePatch12x12u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t patchX,
                              uint32_t patchY, uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut)
{
    Choice<nmbIntegratePatch12x12u8C> choice;
    choice.dspNeeds(srcWidth * srcHeight > smallImage);
    choice.gpuNeeds(multiples(16, src) && multiples(8, srcWidth));
    NMB_CHECK(choice, src && intgrlImgOut && intgrlSqrdImgOut && srcWidth && srcHeight);
    choice.call(src, srcWidth, srcHeight, srcWidth, patchX, patchY, intgrlImgOut, intgrlSqrdImgOut);
}

void nmbIntegratePatch12x12u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, uint32_t patchX, uint32_t patchY, uint32_t* intgrlImgOut,
                                 uint32_t* intgrlSqrdImgOut)
{
    defaultStride(srcStride, srcWidth);
    Choice<nmbIntegratePatch12x12u8C> choice;
    choice.dspNeeds(srcWidth * srcHeight > smallImage);
    choice.gpuNeeds(multiples(16, src) && multiples(8, srcWidth, srcStride) && srcStride >= srcWidth);
    NMB_CHECK(choice, src && intgrlImgOut && intgrlSqrdImgOut && srcWidth && srcHeight &&
              (srcStride >= srcWidth));
    choice.call(src, srcWidth, srcHeight, srcStride, patchX, patchY, intgrlImgOut, intgrlSqrdImgOut);
}

void nmbIntegratePatch18x18u8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t patchX,
                              uint32_t patchY, uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut)
{
    Choice<nmbIntegratePatch18x18u8C> choice;
    choice.dspNeeds(width * height > smallImage);
    choice.gpuNeeds(multiples(16, src) && multiples(8, width));
    NMB_CHECK(choice, src && intgrlImgOut && intgrlSqrdImgOut && width && height);
    choice.call(src, width, height, width, patchX, patchY, intgrlImgOut, intgrlSqrdImgOut);
}

void nmbIntegratePatch18x18u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, uint32_t patchX, uint32_t patchY, uint32_t* intgrlImgOut,
                                 uint32_t* intgrlSqrdImgOut)
{
    defaultStride(srcStride, srcWidth);
    Choice<nmbIntegratePatch18x18u8C> choice;
    choice.dspAlwaysNeeds(srcWidth * srcHeight >= smallImage);
    choice.gpuNeeds(multiples(16, src) && multiples(8, srcWidth, srcStride) && srcStride >= srcWidth);
    NMB_CHECK(choice, src && intgrlImgOut && intgrlSqrdImgOut && srcWidth && srcHeight &&
              (srcStride >= srcWidth));
    choice.call(src, srcWidth, srcHeight, srcStride, patchX, patchY, intgrlImgOut, intgrlSqrdImgOut);
}

// ---- Lines

void nmbIntegrateImageLineu8(const uint8_t* imageIn, uint32_t numPxls, uint32_t* intgrl, uint32_t* intgrlSqrd)
{
    Choice<nmbIntegrateImageLineu8C> choice;
    choice.dspNeeds(numPxls > smallImage && multiples(4, imageIn));
    choice.gpuNeeds(multiples(16, imageIn));
    NMB_CHECK(choice, imageIn && intgrl && intgrlSqrd);
    choice.call(imageIn, numPxls, intgrl, intgrlSqrd);
}

void nmbIntegrateImageLine64u8(const uint8_t* imageIn, uint16_t* intgrl, uint32_t* intgrlSqrd)
{
    Choice<nmbIntegrateImageLine64u8C> choice;
    choice.dspNeeds(false);
    choice.gpuNeeds(multiples(16, imageIn));
    NMB_CHECK(choice, imageIn && intgrl && intgrlSqrd);
    choice.call(imageIn, intgrl, intgrlSqrd);
}
