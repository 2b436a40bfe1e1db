#include "shapes/floodFill.h"
#include "shapes/functions.h"

using namespace nmb::shapes::flood;

namespace {

struct NoSkip {
    template <class Row>
    uint32_t operator()(const Row&, uint32_t x, uint32_t) const
    {
        return x;
    }
};

} // namespace

void nmbFloodfillSimpleu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride, uint32_t seedX, uint32_t seedY, uint8_t newValue,
                           nmbConnectedComponent* component, uint8_t connectivity, void* lineBuffer)
{
    fillSimple<NoSkip>(src, srcWidth, srcHeight, srcStride, dst, dstStride, seedX, seedY, newValue, component,
                       connectivity, lineBuffer);
}

nmbResult nmbFloodfillMergedu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint8_t* dst, uint32_t dstStride, uint32_t seedX, uint32_t seedY,
                                uint8_t newValue, nmbConnectedComponent* component, uint8_t connectivity)
{
    return fillMerged<NoSkip>(src, srcWidth, srcHeight, srcStride, dst, dstStride, seedX, seedY, newValue,
                              component, connectivity);
}
