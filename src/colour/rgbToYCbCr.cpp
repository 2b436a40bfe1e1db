#include "colour/functions.h"

using namespace nmb::colour;

// The condition for the source's stride: FULL in 4:4:4, HALF in 4:2:2 and 4:2:0. They are equal but for a
// blank, which must stay: the log shows conditions exactly as they are written here.
// clang-format off
#define FULL(bytes) ( srcStride == 0 || srcStride >= (srcWidth*bytes) )
#define HALF(bytes) ( srcStride == 0 || srcStride >= (srcWidth*bytes))

// Defines the public function that writes a plane of Cb and one of Cr. "bytes" is the size of a source pixel,
// "source" the condition of its stride, "chroma" the smallest stride of a chroma plane.
#define PLANAR(function, bytes, source, chroma)                                                              \
    void function(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,             \
                  uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr, uint32_t dstYStride,                        \
                  uint32_t dstCbStride, uint32_t dstCrStride)                                                \
    {                                                                                                        \
        Choice<function##C> choice;                                                                          \
        choice.remoteNeeds(multiples(16, src, dstY, dstCb, dstCr) &&                                         \
                           multiples(8, srcWidth, srcStride, dstYStride, dstCbStride, dstCrStride));         \
        choice.row(uint64_t(srcWidth) * bytes);                                                              \
        NMB_CHECK(choice, src && dstY && dstCb && dstCr && srcWidth && srcHeight && source &&                \
                  ( dstYStride == 0 || dstYStride >= srcWidth ) &&                                           \
                  ( dstCbStride == 0 || dstCbStride >= chroma ) &&                                           \
                  ( dstCrStride == 0 || dstCrStride >= chroma ));                                            \
        choice.call(src, srcWidth, srcHeight, srcStride, dstY, dstCb, dstCr, dstYStride,                     \
                    dstCbStride, dstCrStride);                                                               \
    }

PLANAR(nmbColorRGB565ToYCbCr444Planaru8, 2, FULL(2), srcWidth)
PLANAR(nmbColorRGB565ToYCbCr422Planaru8, 2, HALF(2), ((srcWidth+1)/2))
PLANAR(nmbColorRGB565ToYCbCr420Planaru8, 2, HALF(2), ((srcWidth+1)/2))
PLANAR(nmbColorRGB888ToYCbCr444Planaru8, 3, FULL(3), srcWidth)
PLANAR(nmbColorRGB888ToYCbCr422Planaru8, 3, HALF(3), ((srcWidth+1)/2))
PLANAR(nmbColorRGB888ToYCbCr420Planaru8, 3, HALF(3), ((srcWidth+1)/2))
PLANAR(nmbColorRGBA8888ToYCbCr444Planaru8, 4, FULL(4), srcWidth)
PLANAR(nmbColorRGBA8888ToYCbCr422Planaru8, 4, HALF(4), ((srcWidth+1)/2))
PLANAR(nmbColorRGBA8888ToYCbCr420Planaru8, 4, HALF(4), ((srcWidth+1)/2))

#define PSEUDO_PLANAR(function, bytes, source, chroma)                                                       \
    void function(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,             \
                  uint8_t* dstY, uint8_t* dstC, uint32_t dstYStride, uint32_t dstCStride)                    \
    {                                                                                                        \
        Choice<function##C> choice;                                                                          \
        choice.remoteNeeds(multiples(16, src, dstY, dstC) &&                                                 \
                           multiples(8, srcWidth, srcStride, dstYStride, dstCStride));                       \
        choice.row(uint64_t(srcWidth) * bytes);                                                              \
        NMB_CHECK(choice, src && dstY && dstC && srcWidth && srcHeight && source &&                          \
                  ( dstYStride == 0 || dstYStride >= srcWidth ) &&                                           \
                  ( dstCStride == 0 || dstCStride >= chroma ));                                              \
        choice.call(src, srcWidth, srcHeight, srcStride, dstY, dstC, dstYStride, dstCStride);                \
    }

PSEUDO_PLANAR(nmbColorRGB565ToYCbCr444PseudoPlanaru8, 2, FULL(2), (srcWidth*2))
PSEUDO_PLANAR(nmbColorRGB565ToYCbCr422PseudoPlanaru8, 2, HALF(2), srcWidth)
PSEUDO_PLANAR(nmbColorRGB565ToYCbCr420PseudoPlanaru8, 2, HALF(2), srcWidth)
PSEUDO_PLANAR(nmbColorRGB888ToYCbCr444PseudoPlanaru8, 3, FULL(3), (srcWidth*2))
PSEUDO_PLANAR(nmbColorRGB888ToYCbCr422PseudoPlanaru8, 3, HALF(3), srcWidth)
PSEUDO_PLANAR(nmbColorRGB888ToYCbCr420PseudoPlanaru8, 3, HALF(3), srcWidth)
PSEUDO_PLANAR(nmbColorRGBA8888ToYCbCr444PseudoPlanaru8, 4, FULL(4), (srcWidth*2))
PSEUDO_PLANAR(nmbColorRGBA8888ToYCbCr422PseudoPlanaru8, 4, HALF(4), srcWidth)
PSEUDO_PLANAR(nmbColorRGBA8888ToYCbCr420PseudoPlanaru8, 4, HALF(4), srcWidth)
// clang-format on
