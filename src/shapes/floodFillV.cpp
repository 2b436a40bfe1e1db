#include "shapes/functions.h"

using namespace nmb::shapes;

// Longer vectors gain nothing: the time goes into memory and into the ends of the runs.

void nmbFloodfillSimpleu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride, uint32_t seedX, uint32_t seedY, uint8_t newValue,
                           nmbConnectedComponent* component, uint8_t connectivity, void* lineBuffer)
{
    nmbFloodfillSimpleu8C(src, srcWidth, srcHeight, srcStride, dst, dstStride, seedX, seedY, newValue,
                          component, connectivity, lineBuffer);
}

nmbResult nmbFloodfillMergedu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint8_t* dst, uint32_t dstStride, uint32_t seedX, uint32_t seedY,
                                uint8_t newValue, nmbConnectedComponent* component, uint8_t connectivity)
{
    return nmbFloodfillMergedu8C(src, srcWidth, srcHeight, srcStride, dst, dstStride, seedX, seedY, newValue,
                                 component, connectivity);
}
