#include "resampling/pyramid.h"

#include "edges/offers.h"
#include "resampling/functions.h"

using namespace nmb::resampling;

namespace {

// Calculates the gradients of all levels, but leaves those of a level without an image as they are.
template <auto& gradient, class T>
int32_t differentiate(const nmbPyramidLevel* imgPyr, nmbPyramidLevel* dxPyr, nmbPyramidLevel* dyPyr,
                      uint32_t numLevels)
{
    return differentiateLevels<T>(imgPyr, dxPyr, dyPyr, numLevels,
                                  [](const uint8_t* src, uint32_t width, uint32_t height, T* dx, T* dy) {
                                      if (src)
                                          gradient(src, width, height, width, dx, dy,
                                                   uint32_t(width * sizeof(T)));
                                  });
}

} // namespace

int32_t nmbPyramidSobelGradientCreatei16V(const nmbPyramidLevel* imgPyr, nmbPyramidLevel* dxPyr,
                                          nmbPyramidLevel* dyPyr, uint32_t numLevels)
{
    return differentiate<nmbImageGradientSobelPlanars16V, int16_t>(imgPyr, dxPyr, dyPyr, numLevels);
}

int32_t nmbPyramidSobelGradientCreatei8V(const nmbPyramidLevel* imgPyr, nmbPyramidLevel* dxPyr,
                                         nmbPyramidLevel* dyPyr, uint32_t numLevels)
{
    return differentiate<nmbImageGradientSobelPlanars8V, int8_t>(imgPyr, dxPyr, dyPyr, numLevels);
}

int32_t nmbPyramidSobelGradientCreatef32V(const nmbPyramidLevel* imgPyr, nmbPyramidLevel* dxPyr,
                                          nmbPyramidLevel* dyPyr, uint32_t numLevels)
{
    return differentiate<nmbImageGradientSobelPlanarf32V, float>(imgPyr, dxPyr, dyPyr, numLevels);
}
