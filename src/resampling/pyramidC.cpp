#include "core/assertion.h"
#include "core/size.h"
#include "nimbro/edges.h"
#include "nimbro/resampling.h"
#include "resampling/functions.h"
#include "resampling/pyramid.h"

using namespace nmb::resampling;

namespace {

void set(nmbPyramidLevel& level, uint32_t width, uint32_t height, uint32_t)
{
    level.width = width;
    level.height = height;
}

void set(nmbPyramidLevel_v2& level, uint32_t width, uint32_t height, uint32_t stride)
{
    level.width = width;
    level.height = height;
    level.stride = stride;
}

// ---- Memory

// Allocates the levels. The first one that there is no memory for and all after it get null pointers, so that
// the caller can delete the whole pyramid.
template <class Level>
int32_t allocate(Level* pyramid, uint32_t width, uint32_t height, uint32_t baseStride, uint32_t bytesPerPixel,
                 uint32_t numLevels, bool withBase)
{
    bool fits = true;
    for (uint32_t i = 0; i < numLevels; ++i, width >>= 1, height >>= 1) {
        if (!i && !withBase)
            continue;
        const Size row = i || !baseStride ? Size(width) * bytesPerPixel : Size(baseStride);
        const Size bytes = row * height;
        pyramid[i].data = fits && bytes.fits() ? nmbMemAlign(bytes.value(), 16) : nullptr;
        if (fits)
            set(pyramid[i], width, height, row.fits() ? row.value() : 0);
        fits = pyramid[i].data;
    }
    return fits ? 0 : -1;
}

template <class Level>
void free(Level* pyramid, uint32_t numLevels, uint32_t startLevel)
{
    for (uint32_t i = startLevel; i < numLevels; ++i)
        nmbMemAlignFree(pyramid[i].data);
}

// ---- Gaussian pyramids

// Checks again what the public functions have refused already, for callers of the variants themselves. The
// log shows "line" as the source line of a missing argument, and line + 2 as that of a size that can't be
// halved often enough.
bool isPyramid(bool arguments, uint32_t width, uint32_t height, uint32_t numLevels, int line)
{
    constexpr char source[] = "src/cpu/nimbroPyramidC";
    if (!arguments) {
        logAssertion(source, line, "base && numLevels && baseHeight && baseWidth && pyramid");
        return false;
    }
    if (halves(numLevels, width) && halves(numLevels, height))
        return true;
    logAssertion(source, line + 2,
                 "( (baseWidth & ((1 << (numLevels - 1)) - 1)) == 0 ) & "
                 "( (baseHeight & ((1 << (numLevels - 1)) - 1)) == 0 )");
    return false;
}

// Fills levels 1 and up with halve(level, next level). Returns -1 at the first one without memory.
template <class T, class Level, class Halve>
int32_t create(const T* base, uint32_t width, uint32_t height, uint32_t stride, uint32_t numLevels,
               Level* pyramid, Halve&& halve)
{
    pyramid[0].data = const_cast<T*>(base);
    set(pyramid[0], width, height, stride);
    for (uint32_t i = 1; i < numLevels; ++i) {
        width >>= 1;
        height >>= 1;
        set(pyramid[i], width, height, static_cast<uint32_t>(width * sizeof(T)));
        if (!pyramid[i].data)
            return -1;
        halve(pyramid[i - 1], pyramid[i]);
    }
    return 0;
}

} // namespace

int32_t nmbPyramidAllocateC(nmbPyramidLevel* pyr, uint32_t baseWidth, uint32_t baseHeight,
                            uint32_t bytesPerPixel, uint32_t numLevels, int32_t allocateBase)
{
    return allocate(pyr, baseWidth, baseHeight, 0, bytesPerPixel, numLevels, allocateBase);
}

int32_t nmbPyramidAllocate_v2C(nmbPyramidLevel_v2* pyr, uint32_t baseWidth, uint32_t baseHeight,
                               uint32_t baseStride, uint32_t bytesPerPixel, uint32_t numLevels,
                               int32_t allocateBase)
{
    return allocate(pyr, baseWidth, baseHeight, baseStride, bytesPerPixel, numLevels, allocateBase);
}

void nmbPyramidDeleteC(nmbPyramidLevel* pyr, uint32_t numLevels, uint32_t startLevel)
{
    free(pyr, numLevels, startLevel);
}

void nmbPyramidDelete_v2C(nmbPyramidLevel_v2* pyr, uint32_t numLevels, uint32_t startLevel)
{
    free(pyr, numLevels, startLevel);
}

int32_t nmbPyramidCreateu8C(const uint8_t* base, uint32_t baseWidth, uint32_t baseHeight, uint32_t numLevels,
                            nmbPyramidLevel* pyramid)
{
    if (!isPyramid(base && numLevels && baseHeight && baseWidth && pyramid, baseWidth, baseHeight, numLevels,
                   134))
        return -1;
    return create(base, baseWidth, baseHeight, 0, numLevels, pyramid,
                  [](const nmbPyramidLevel& from, const nmbPyramidLevel& to) {
                      nmbScaleDownBy2Gaussian5x5u8(static_cast<uint8_t*>(from.data), from.width, from.height,
                                                   static_cast<uint8_t*>(to.data));
                  });
}

int32_t nmbPyramidCreateu8_v2C(const uint8_t* base, uint32_t baseWidth, uint32_t baseHeight,
                               uint32_t baseStride, uint32_t numLevels, nmbPyramidLevel_v2* pyramid)
{
    if (!isPyramid(base && numLevels && baseHeight && baseWidth && pyramid, baseWidth, baseHeight, numLevels,
                   364))
        return -1;
    return create(base, baseWidth, baseHeight, baseStride, numLevels, pyramid,
                  [](const nmbPyramidLevel_v2& from, const nmbPyramidLevel_v2& to) {
                      nmbScaleDownBy2Gaussian5x5u8_v2(static_cast<uint8_t*>(from.data), from.width,
                                                      from.height, from.stride,
                                                      static_cast<uint8_t*>(to.data), to.stride);
                  });
}

int32_t nmbPyramidCreatef32C(const float* base, uint32_t baseWidth, uint32_t baseHeight, uint32_t numLevels,
                             nmbPyramidLevel* pyramid)
{
    if (!isPyramid(base && numLevels && baseHeight && baseWidth && pyramid, baseWidth, baseHeight, numLevels,
                   101))
        return -1;
    return create(base, baseWidth, baseHeight, 0, numLevels, pyramid,
                  [](const nmbPyramidLevel& from, const nmbPyramidLevel& to) {
                      nmbScaleDownBy2Gaussian5x5f32(static_cast<float*>(from.data), from.width, from.height,
                                                    static_cast<float*>(to.data));
                  });
}

int32_t nmbPyramidCreatef32_v2C(const float* base, uint32_t baseWidth, uint32_t baseHeight,
                                uint32_t baseStride, uint32_t numLevels, nmbPyramidLevel_v2* pyramid)
{
    if (!isPyramid(base && numLevels && baseHeight && baseWidth && pyramid, baseWidth, baseHeight, numLevels,
                   326))
        return -1;
    return create(base, baseWidth, baseHeight, baseStride, numLevels, pyramid,
                  [](const nmbPyramidLevel_v2& from, const nmbPyramidLevel_v2& to) {
                      nmbScaleDownBy2Gaussian5x5f32_v2(static_cast<float*>(from.data), from.width,
                                                       from.height, from.stride, static_cast<float*>(to.data),
                                                       to.stride);
                  });
}

// ---- Gradient pyramids

int32_t nmbPyramidSobelGradientCreatei16C(const nmbPyramidLevel* imgPyr, nmbPyramidLevel* dxPyr,
                                          nmbPyramidLevel* dyPyr, uint32_t numLevels)
{
    return differentiateLevels<int16_t>(
        imgPyr, dxPyr, dyPyr, numLevels,
        [](const uint8_t* src, uint32_t width, uint32_t height, int16_t* dx, int16_t* dy) {
            nmbImageGradientSobelPlanars16(src, width, height, 0, dx, dy);
        });
}

int32_t nmbPyramidSobelGradientCreatei8C(const nmbPyramidLevel* imgPyr, nmbPyramidLevel* dxPyr,
                                         nmbPyramidLevel* dyPyr, uint32_t numLevels)
{
    return differentiateLevels<int8_t>(
        imgPyr, dxPyr, dyPyr, numLevels,
        [](const uint8_t* src, uint32_t width, uint32_t height, int8_t* dx, int8_t* dy) {
            nmbImageGradientSobelPlanars8(src, width, height, 0, dx, dy);
        });
}

int32_t nmbPyramidSobelGradientCreatef32C(const nmbPyramidLevel* imgPyr, nmbPyramidLevel* dxPyr,
                                          nmbPyramidLevel* dyPyr, uint32_t numLevels)
{
    return differentiateLevels<float>(
        imgPyr, dxPyr, dyPyr, numLevels,
        [](const uint8_t* src, uint32_t width, uint32_t height, float* dx, float* dy) {
            nmbImageGradientSobelPlanarf32(src, width, height, 0, dx, dy);
        });
}
