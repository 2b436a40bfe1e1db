// Declares the variants of the functions in filters/functions.def, and their ids.
#pragma once

#include "filters/kernels.h"

#define NMB_ROWS "filters/functions.def"
#include "core/declarations.def"

namespace nmb::filters {
using namespace nmb; // so that "using namespace nmb::filters" is enough
} // namespace nmb::filters

// Defines the function "name", which filters an image of bytes: it calls "filter" with its arguments.
#define NMB_IMAGE_FILTER(name, filter)                                                                       \
    void name(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,   \
              uint32_t dstStride)                                                                            \
    {                                                                                                        \
        filter(src, srcWidth, srcHeight, srcStride, dst, dstStride);                                         \
    }
