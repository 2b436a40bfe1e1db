#include "colour/functions.h"

#include <algorithm>

using namespace nmb::colour;

// Defines the public function for a conversion between packed layouts. "srcBytes" and "dstBytes" are the
// sizes of a source and of a destination pixel.
// clang-format off
#define LAYOUT(function, srcBytes, dstBytes)                                                                 \
    void function(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,             \
                  uint8_t* dst, uint32_t dstStride)                                                          \
    {                                                                                                        \
        Choice<function##C> choice;                                                                          \
        choice.remoteNeeds(multiples(16, src, dst) && multiples(8, srcWidth, srcStride, dstStride));         \
        choice.row(uint64_t(srcWidth) * std::max(srcBytes, dstBytes));                                       \
        NMB_CHECK(choice, src && dst && srcWidth && srcHeight &&                                             \
                  ( srcStride == 0 || srcStride >= (srcWidth*srcBytes) ) &&                                  \
                  ( dstStride == 0 || dstStride >= (srcWidth*dstBytes)));                                    \
        choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);                                    \
    }
// clang-format on

LAYOUT(nmbColorRGB565ToBGR565u8, 2, 2)
LAYOUT(nmbColorRGB565ToBGR888u8, 2, 3)
LAYOUT(nmbColorRGB565ToBGRA8888u8, 2, 4)
LAYOUT(nmbColorRGB565ToRGB888u8, 2, 3)
LAYOUT(nmbColorRGB565ToRGBA8888u8, 2, 4)
LAYOUT(nmbColorRGB888ToBGR565u8, 3, 2)
LAYOUT(nmbColorRGB888ToBGR888u8, 3, 3)
LAYOUT(nmbColorRGB888ToBGRA8888u8, 3, 4)
LAYOUT(nmbColorRGB888ToRGB565u8, 3, 2)
LAYOUT(nmbColorRGB888ToRGBA8888u8, 3, 4)
LAYOUT(nmbColorRGBA8888ToBGR565u8, 4, 2)
LAYOUT(nmbColorRGBA8888ToBGR888u8, 4, 3)
LAYOUT(nmbColorRGBA8888ToBGRA8888u8, 4, 4)
LAYOUT(nmbColorRGBA8888ToRGB565u8, 4, 2)
LAYOUT(nmbColorRGBA8888ToRGB888u8, 4, 3)
