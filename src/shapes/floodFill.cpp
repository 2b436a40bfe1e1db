#include "shapes/functions.h"

using namespace nmb::shapes;

void nmbFloodfillSimpleu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstStride, uint32_t seedX, uint32_t seedY, uint8_t newValue,
                          nmbConnectedComponent* component, uint8_t connectivity, void* lineBuffer)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbFloodfillSimpleu8C> choice;
    choice.dspNeeds(srcWidth * srcHeight > smallImage && multiples(8, srcStride, dstStride, src, dst));
    choice.gpuNeeds(multiples(16, src, dst, lineBuffer, dstStride) && multiples(8, srcStride) &&
                    srcStride >= srcWidth && dstStride >= srcWidth);
    // With a stride below the width, rows of dst would overlap. NMB_CHECK can't test this: the log quotes its
    // condition, and logged texts don't change. Reporting a row that is too wide makes it refuse the call.
    if (dstStride < srcWidth)
        choice.row(UINT64_MAX);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >= srcWidth) && dstStride &&
              lineBuffer);
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride, seedX, seedY, newValue, component,
                connectivity, lineBuffer);
}

nmbResult nmbFloodfillMergedu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               uint8_t* dst, uint32_t dstStride, uint32_t seedX, uint32_t seedY,
                               uint8_t newValue, nmbConnectedComponent* component, uint8_t connectivity)
{
    Choice<nmbFloodfillMergedu8C> choice;
    if (!choice.accepts(srcHeight && isImage(src, srcWidth, srcStride) && isImage(dst, srcWidth, dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, dst, dstStride, seedX, seedY, newValue,
                             component, connectivity);
}
