#include "colour/functions.h"

using namespace nmb::colour;

void nmbColorRGBA8888ToLABu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride)
{
    Choice<nmbColorRGBA8888ToLABu8C> choice;
    choice.remoteNeeds(multiples(16, src, dst) && multiples(8, srcWidth, srcStride, dstStride));
    choice.row(uint64_t(srcWidth) * 4);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && ( srcStride == 0 || srcStride >= srcWidth*4 ) &&
                      ( dstStride == 0 || dstStride >= srcWidth*4 ));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}
