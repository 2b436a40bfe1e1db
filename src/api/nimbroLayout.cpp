/*
 * Transposes, flips and copies images, by checking the arguments and passing them to an
 * accelerator or a portable function. The transposes and flips that return nothing set default
 * strides, get their accelerator rules from layoutChoice, check and call. layoutChoice takes the
 * strides by value, so the defaults have to be in place before it. The RGB888 forms return an
 * nmbResult through NMB_STATUS, and the two copies set up a Choice of their own.
 */
#include "frame/dispatch.h"

using namespace nmb;

namespace {

// The accelerators' rules for transposes and flips; "measure" is what must pass the smallest image.
Choice layoutChoice(uint32_t id, uint32_t measure, const void* src, uint32_t srcStride, const void* dst,
                    uint32_t dstStride)
{
    Choice choice(id);
    choice.dspNeeds(measure > smallImage && multiples(8, src, dst, srcStride, dstStride));
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, srcStride, dstStride));
    return choice;
}

} // namespace

void nmbTransposeu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                    uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    // A result row is as long as the source is high: for 640 by 480 pixels srcStride defaults to
    // 640 and dstStride to 480.
    defaultStride(dstStride, srcHeight);
    const Choice choice = layoutChoice(385, srcStride * srcHeight, src, srcStride, dst, dstStride);
    NMB_CHECK(choice,
              src && dst && srcWidth && srcHeight && (srcStride >= srcWidth) && (dstStride >= srcHeight));
    choice.call(nmbTransposeu8C, src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbTransposeu16(const uint16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                     uint16_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, 2 * srcWidth);
    defaultStride(dstStride, 2 * srcHeight);
    // The strides are in bytes, so 640 by 480 packed elements give 1280 and 960, and the measure
    // is 1280 * 480 = 614400. Padding at the end of source rows counts too, since srcStride stands
    // in the measure.
    const Choice choice = layoutChoice(384, srcStride * srcHeight, src, srcStride, dst, dstStride);
    // clang-format off
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >= srcWidth*2) && (dstStride >= srcHeight*2));
    // clang-format on
    choice.call(nmbTransposeu16C, src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbTransposef32(const float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, float* dst,
                     uint32_t dstStride)
{
    defaultStride(srcStride, 4 * srcWidth);
    defaultStride(dstStride, 4 * srcHeight);
    const Choice choice = layoutChoice(383, srcStride * srcHeight, src, srcStride, dst, dstStride);
    // clang-format off
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >= srcWidth*4) && (dstStride >= srcHeight*4));
    // clang-format on
    choice.call(nmbTransposef32C, src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

nmbResult nmbTransposeRGB888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               uint8_t* dst, uint32_t dstStride)
{
    // srcHeight is the width of the result, so the second isImage covers it. nmbFlipRGB888u8 gives
    // srcWidth to both and tests srcHeight apart.
    NMB_STATUS(430, (isImage<3>(src, srcWidth, srcStride) && isImage<3>(dst, srcHeight, dstStride)),
               nmbTransposeRGB888u8C, src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbFlipu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
               uint32_t dstStride, int32_t dir)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    // The factor 2 makes this the source and the result together, 614400 bytes for 640 by 480. In
    // nmbFlipu16 the same expression is the size of one image, its elements being two bytes.
    const Choice choice = layoutChoice(229, 2 * srcWidth * srcHeight, src, srcStride, dst, dstStride);
    // dir has to be 1, 2 or 3; being signed, it needs the lower bound to keep out negative values
    // as well as 0.
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >= srcWidth) &&
                          (dstStride >= srcWidth) && dir >= 1 && dir <= 3);
    choice.call(nmbFlipu8C, src, srcWidth, srcHeight, srcStride, dst, dstStride, dir);
}

void nmbFlipu16(const uint16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint16_t* dst,
                uint32_t dstStride, int32_t dir)
{
    defaultStride(srcStride, 2 * srcWidth);
    defaultStride(dstStride, 2 * srcWidth);
    const Choice choice = layoutChoice(228, 2 * srcWidth * srcHeight, src, srcStride, dst, dstStride);
    // clang-format off
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >= srcWidth*2) && (dstStride >= srcWidth*2) && dir >= 1 && dir <= 3);
    // clang-format on
    choice.call(nmbFlipu16C, src, srcWidth, srcHeight, srcStride, dst, dstStride, dir);
}

nmbResult nmbFlipRGB888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstStride, int32_t dir)
{
    NMB_STATUS(413,
               (srcHeight && isImage<3>(src, srcWidth, srcStride) && isImage<3>(dst, srcWidth, dstStride)),
               nmbFlipRGB888u8C, src, srcWidth, srcHeight, srcStride, dst, dstStride, dir);
}

int nmbCopy(void* dst, const void* src, uint32_t size)
{
    // InternalId sets this 2 apart from the plain numbers that the other functions give to Choice.
    // size is not tested, so a size of 0 goes on to the call.
    const Choice choice(InternalId{2});
    NMB_CHECK_VALUE(choice, -1, dst && src);
    return choice.call(nmbCopyC, dst, src, size);
}

void nmbCopyRotated17x17u8(const uint8_t* region, uint8_t* patch, uint32_t orientation)
{
    Choice choice(147);
    // The DSP is ruled out whatever the pointers are, and orientation is passed on as it comes.
    choice.dspNeeds(false);
    NMB_CHECK(choice, region && patch);
    choice.call(nmbCopyRotated17x17u8C, region, patch, orientation);
}
