#include "colour/conditions.h"

using namespace nmb::colour;

// clang-format off
// The smallest stride of a chroma plane, by the sampling. It becomes part of the text that NMB_CHECK logs, so the
// wording must stay.
#define LEAST_444 (srcWidth*sizeof(uint8_t))
#define LEAST_422 ((srcWidth+1)/2*sizeof(uint8_t))
#define LEAST_420 ((srcWidth+1)/2*sizeof(uint8_t))
#define LEAST_PAIRS_444 (srcWidth*2*sizeof(uint8_t))
#define LEAST_PAIRS_422 (srcWidth*sizeof(uint8_t))
#define LEAST_PAIRS_420 (srcWidth*sizeof(uint8_t))

#define NMB_PLANAR(function, sampling, Layout)                                                               \
    void function(const uint8_t* srcY, const uint8_t* srcCb, const uint8_t* srcCr, uint32_t srcWidth,        \
                  uint32_t srcHeight, uint32_t srcYStride, uint32_t srcCbStride, uint32_t srcCrStride,       \
                  uint8_t* dst, uint32_t dstStride)                                                          \
    {                                                                                                        \
        Choice<function##C> choice;                                                                          \
        choice.remoteNeeds(multiples(16, srcY, srcCb, srcCr, dst) &&                                         \
                           multiples(8, srcWidth, srcYStride, srcCbStride, srcCrStride, dstStride));         \
        choice.row(uint64_t(srcWidth) * BYTES_##Layout);                                                     \
        CHECK(choice, srcY && srcCb && srcCr && dst && srcWidth && srcHeight &&                              \
              ( srcYStride == 0 || srcYStride >= (srcWidth*sizeof(uint8_t)) ) &&                             \
              ( srcCbStride == 0 || srcCbStride >= LEAST_##sampling ) &&                                     \
              ( srcCrStride == 0 || srcCrStride >= LEAST_##sampling ) &&                                     \
              ( dstStride == 0 || dstStride >= (srcWidth*BYTES_##Layout*sizeof(uint8_t))));                  \
        choice.call(srcY, srcCb, srcCr, srcWidth, srcHeight, srcYStride, srcCbStride,                        \
                    srcCrStride, dst, dstStride);                                                            \
    }
#define NMB_PSEUDO_PLANAR(function, sampling, Layout, ...)                                                   \
    void function(const uint8_t* srcY, const uint8_t* srcC, uint32_t srcWidth, uint32_t srcHeight,           \
                  uint32_t srcYStride, uint32_t srcCStride, uint8_t* dst, uint32_t dstStride)                \
    {                                                                                                        \
        Choice<function##C> choice;                                                                          \
        choice.remoteNeeds(multiples(16, srcY, srcC, dst) &&                                                 \
                           multiples(8, srcWidth, srcYStride, srcCStride, dstStride));                       \
        choice.row(uint64_t(srcWidth) * BYTES_##Layout);                                                     \
        CHECK(choice, srcY && srcC && dst && srcWidth && srcHeight &&                                        \
              ( srcYStride == 0 || srcYStride >= (srcWidth*sizeof(uint8_t)) ) &&                             \
              ( srcCStride == 0 || srcCStride >= LEAST_PAIRS_##sampling ) &&                                 \
              ( dstStride == 0 || dstStride >= (srcWidth*BYTES_##Layout*sizeof(uint8_t))) __VA_ARGS__);      \
        choice.call(srcY, srcC, srcWidth, srcHeight, srcYStride, srcCStride, dst, dstStride);                \
    }
// clang-format on
#include "colour/yCbCrToRgb.def"
