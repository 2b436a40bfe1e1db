#include "edges/sobel.h"

#include "edges/functions.h"
#include "edges/gradient.h"

using namespace nmb::edges;

namespace {

template <class Kernels>
nmbResult derive(const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride, int16_t* dx,
                 int16_t* dy, uint32_t dxyStride, nmbBorderType borderType, uint8_t borderValue)
{
    constexpr bool isSmall = std::size(Kernels::smooth) == 3;
    const nmbResult result = deriveBoth<nmbFilterConvSepMxNs16C, Kernels>(
        src, width, height, srcStride, dx, dy, dxyStride, borderType, borderValue,
        isSmall ? NIMBRO_REGION_FRAME : NIMBRO_REGION_ALL);
    return isSmall && result == NIMBRO_RESULT_OK
               ? sobelPlanars16Core(src, width, height, srcStride, dx, dy, dxyStride)
               : result;
}

} // namespace

NMB_SOBEL(nmbFilterSobel3x3u8s16C, derive<SobelKernels3>)
NMB_SOBEL(nmbFilterSobel5x5u8s16C, derive<SobelKernels5>)
NMB_SOBEL(nmbFilterSobel7x7u8s16C, derive<SobelKernels7>)
