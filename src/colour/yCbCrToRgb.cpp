#include "colour/functions.h"

using namespace nmb::colour;

// Defines the public function for planar images. "chroma" is the smallest stride of a chroma plane, "bytes"
// the size of a destination pixel. Both become part of the text that NMB_CHECK logs, so their wording must
// stay.
// clang-format off
#define PLANAR(function, chroma, bytes)                                                                      \
    void function(const uint8_t* srcY, const uint8_t* srcCb, const uint8_t* srcCr, uint32_t srcWidth,        \
                  uint32_t srcHeight, uint32_t srcYStride, uint32_t srcCbStride, uint32_t srcCrStride,       \
                  uint8_t* dst, uint32_t dstStride)                                                          \
    {                                                                                                        \
        Choice<function##C> choice;                                                                          \
        choice.remoteNeeds(multiples(16, srcY, srcCb, srcCr, dst) &&                                         \
                           multiples(8, srcWidth, srcYStride, srcCbStride, srcCrStride, dstStride));         \
        choice.row(uint64_t(srcWidth) * bytes);                                                              \
        NMB_CHECK(choice, srcY && srcCb && srcCr && dst && srcWidth && srcHeight &&                          \
                  ( srcYStride == 0 || srcYStride >= (srcWidth*sizeof(uint8_t)) ) &&                         \
                  ( srcCbStride == 0 || srcCbStride >= chroma ) &&                                           \
                  ( srcCrStride == 0 || srcCrStride >= chroma ) &&                                           \
                  ( dstStride == 0 || dstStride >= (srcWidth*bytes*sizeof(uint8_t))));                       \
        choice.call(srcY, srcCb, srcCr, srcWidth, srcHeight, srcYStride, srcCbStride,                        \
                    srcCrStride, dst, dstStride);                                                            \
    }

PLANAR(nmbColorYCbCr444PlanarToRGB565u8, (srcWidth*sizeof(uint8_t)), 2)
PLANAR(nmbColorYCbCr444PlanarToRGB888u8, (srcWidth*sizeof(uint8_t)), 3)
PLANAR(nmbColorYCbCr444PlanarToRGBA8888u8, (srcWidth*sizeof(uint8_t)), 4)
PLANAR(nmbColorYCbCr422PlanarToRGB565u8, ((srcWidth+1)/2*sizeof(uint8_t)), 2)
PLANAR(nmbColorYCbCr422PlanarToRGB888u8, ((srcWidth+1)/2*sizeof(uint8_t)), 3)
PLANAR(nmbColorYCbCr422PlanarToRGBA8888u8, ((srcWidth+1)/2*sizeof(uint8_t)), 4)
PLANAR(nmbColorYCbCr420PlanarToRGB565u8, ((srcWidth+1)/2*sizeof(uint8_t)), 2)
PLANAR(nmbColorYCbCr420PlanarToRGB888u8, ((srcWidth+1)/2*sizeof(uint8_t)), 3)
PLANAR(nmbColorYCbCr420PlanarToRGBA8888u8, ((srcWidth+1)/2*sizeof(uint8_t)), 4)

// Defines the public function for images with a plane of chroma pairs. "chroma" and "bytes" are the smallest
// stride of that plane and the size of a destination pixel; anything behind them is appended to the condition
// that NMB_CHECK checks and logs.
#define PSEUDO_PLANAR(function, chroma, bytes, ...)                                                          \
    void function(const uint8_t* srcY, const uint8_t* srcC, uint32_t srcWidth, uint32_t srcHeight,           \
                  uint32_t srcYStride, uint32_t srcCStride, uint8_t* dst, uint32_t dstStride)                \
    {                                                                                                        \
        Choice<function##C> choice;                                                                          \
        choice.remoteNeeds(multiples(16, srcY, srcC, dst) &&                                                 \
                           multiples(8, srcWidth, srcYStride, srcCStride, dstStride));                       \
        choice.row(uint64_t(srcWidth) * bytes);                                                              \
        NMB_CHECK(choice, srcY && srcC && dst && srcWidth && srcHeight &&                                    \
                  ( srcYStride == 0 || srcYStride >= (srcWidth*sizeof(uint8_t)) ) &&                         \
                  ( srcCStride == 0 || srcCStride >= chroma ) &&                                             \
                  ( dstStride == 0 || dstStride >= (srcWidth*bytes*sizeof(uint8_t))) __VA_ARGS__);           \
        choice.call(srcY, srcC, srcWidth, srcHeight, srcYStride, srcCStride, dst, dstStride);                \
    }

PSEUDO_PLANAR(nmbColorYCbCr444PseudoPlanarToRGB565u8, (srcWidth*2*sizeof(uint8_t)), 2)
PSEUDO_PLANAR(nmbColorYCbCr444PseudoPlanarToRGB888u8, (srcWidth*2*sizeof(uint8_t)), 3)
PSEUDO_PLANAR(nmbColorYCbCr444PseudoPlanarToRGBA8888u8, (srcWidth*2*sizeof(uint8_t)), 4)
PSEUDO_PLANAR(nmbColorYCbCr422PseudoPlanarToRGB565u8, (srcWidth*sizeof(uint8_t)), 2)
PSEUDO_PLANAR(nmbColorYCbCr422PseudoPlanarToRGB888u8, (srcWidth*sizeof(uint8_t)), 3, && srcWidth > 1)
PSEUDO_PLANAR(nmbColorYCbCr422PseudoPlanarToRGBA8888u8, (srcWidth*sizeof(uint8_t)), 4)
PSEUDO_PLANAR(nmbColorYCbCr420PseudoPlanarToRGB565u8, (srcWidth*sizeof(uint8_t)), 2)
PSEUDO_PLANAR(nmbColorYCbCr420PseudoPlanarToRGB888u8, (srcWidth*sizeof(uint8_t)), 3)
PSEUDO_PLANAR(nmbColorYCbCr420PseudoPlanarToRGBA8888u8, (srcWidth*sizeof(uint8_t)), 4)
// clang-format on
