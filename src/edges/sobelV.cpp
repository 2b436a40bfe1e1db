#include "edges/sobel.h"

#include "edges/functions.h"

using namespace nmb::edges;

nmbResult nmbFilterSobel3x3u8s16V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride,
                                  nmbBorderType borderType, uint8_t borderValue)
{
    const nmbResult result = deriveBoth<nmbFilterConvSepMxNs16V, SobelKernels3>(
        src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride, borderType, borderValue, NIMBRO_REGION_FRAME);
    if (result != NIMBRO_RESULT_OK)
        return result;
    nmbImageGradientSobelPlanars16_v3V(src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride);
    return NIMBRO_RESULT_OK;
}

nmbResult nmbFilterSobel5x5u8s16V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride,
                                  nmbBorderType borderType, uint8_t borderValue)
{
    return deriveBoth<nmbFilterConvSepMxNs16V, SobelKernels5>(
        src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride, borderType, borderValue, NIMBRO_REGION_ALL);
}

nmbResult nmbFilterSobel7x7u8s16V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride,
                                  nmbBorderType borderType, uint8_t borderValue)
{
    return deriveBoth<nmbFilterConvSepMxNs16V, SobelKernels7>(
        src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride, borderType, borderValue, NIMBRO_REGION_ALL);
}
