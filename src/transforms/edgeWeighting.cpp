#include "transforms/functions.h"

using namespace nmb::transforms;

// clang-format off
void nmbEdgeWeightings16(int16_t* edgeMap, uint32_t edgeMapWidth, uint32_t edgeMapHeight,
                         uint32_t edgeMapStride, uint32_t baseWeight, int32_t edgeCap, uint32_t sideLimit,
                         uint32_t diagonalLimit, uint32_t edgeGain)
{
    Choice<nmbEdgeWeightings16C> choice;
    choice.remoteNeeds(multiples(16, edgeMap) && multiples(8, edgeMapStride));
    choice.row(uint64_t(edgeMapWidth) * 2);
    NMB_CHECK(choice, edgeMap && edgeMapWidth && edgeMapHeight && (edgeMapStride == 0 ||
              edgeMapStride >= edgeMapWidth*2));
    choice.call(edgeMap, edgeMapWidth, edgeMapHeight, edgeMapStride, baseWeight, edgeCap, sideLimit,
                diagonalLimit, edgeGain);
}
// clang-format on
