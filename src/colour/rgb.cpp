#include "colour/conditions.h"

#include <algorithm>

using namespace nmb::colour;

// clang-format off
#define NMB_LAYOUT(function, kernel, Source, Destination)                                                    \
    void function(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,             \
                  uint8_t* dst, uint32_t dstStride)                                                          \
    {                                                                                                        \
        Choice<function##C> choice;                                                                          \
        choice.remoteNeeds(multiples(16, src, dst) && multiples(8, srcWidth, srcStride, dstStride));         \
        choice.row(uint64_t(srcWidth) * std::max(BYTES_##Source, BYTES_##Destination));                      \
        CHECK(choice, src && dst && srcWidth && srcHeight &&                                                 \
              ( srcStride == 0 || srcStride >= (srcWidth*BYTES_##Source) ) &&                                \
              ( dstStride == 0 || dstStride >= (srcWidth*BYTES_##Destination)));                             \
        choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);                                    \
    }
// clang-format on
#include "colour/rgb.def"
