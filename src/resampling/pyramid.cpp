#include "resampling/pyramid.h"
#include "resampling/functions.h"

using namespace nmb::resampling;

// ---- Memory

int32_t nmbPyramidAllocate(nmbPyramidLevel* pyr, uint32_t baseWidth, uint32_t baseHeight,
                           uint32_t bytesPerPixel, uint32_t numLevels, int32_t allocateBase)
{
    Choice<nmbPyramidAllocateC> choice;
    if (!choice.accepts(pyr && numLevels))
        return -1;
    return choice.call(pyr, baseWidth, baseHeight, bytesPerPixel, numLevels, allocateBase);
}

int32_t nmbPyramidAllocate_v2(nmbPyramidLevel_v2* pyr, uint32_t baseWidth, uint32_t baseHeight,
                              uint32_t baseStride, uint32_t bytesPerPixel, uint32_t numLevels,
                              int32_t allocateBase)
{
    Choice<nmbPyramidAllocate_v2C> choice;
    if (!choice.accepts(pyr && numLevels))
        return -1;
    return choice.call(pyr, baseWidth, baseHeight, baseStride, bytesPerPixel, numLevels, allocateBase);
}

void nmbPyramidDelete(nmbPyramidLevel* pyr, uint32_t numLevels, uint32_t startLevel)
{
    Choice<nmbPyramidDeleteC> choice;
    NMB_CHECK(choice, pyr && ((signed)startLevel >= 0) && (startLevel <= numLevels));
    choice.call(pyr, numLevels, startLevel);
}

void nmbPyramidDelete_v2(nmbPyramidLevel_v2* pyr, uint32_t numLevels, uint32_t startLevel)
{
    Choice<nmbPyramidDelete_v2C> choice;
    NMB_CHECK(choice, pyr && ((signed)startLevel >= 0) && (startLevel <= numLevels));
    choice.call(pyr, numLevels, startLevel);
}

// ---- Gaussian pyramids

int32_t nmbPyramidCreateu8(const uint8_t* base, uint32_t baseWidth, uint32_t baseHeight, uint32_t numLevels,
                           nmbPyramidLevel* pyramid)
{
    const bool divides = halves(numLevels, baseWidth) && halves(numLevels, baseHeight);
    Choice<nmbPyramidCreateu8C> choice;
    choice.gpuNeeds(divides);
    choice.dspNeeds(multiples(4, base, baseWidth) && baseHeight >= 5 && baseWidth * baseHeight > smallImage);
    if (!choice.accepts(base && pyramid && numLevels && baseHeight && baseWidth && divides))
        return -1;
    return choice.call(base, baseWidth, baseHeight, numLevels, pyramid);
}

int32_t nmbPyramidCreateu8_v2(const uint8_t* base, uint32_t baseWidth, uint32_t baseHeight,
                              uint32_t baseStride, uint32_t numLevels, nmbPyramidLevel_v2* pyramid)
{
    defaultStride(baseStride, baseWidth);
    const bool heightDivides = halves(numLevels, baseHeight);
    Choice<nmbPyramidCreateu8_v2C> choice;
    choice.gpuNeeds(halves(numLevels, baseStride) && heightDivides);
    choice.dspNeeds(multiples(4, base, baseWidth, baseStride) && baseHeight >= 5 &&
                    baseWidth * baseHeight > smallImage);
    if (!choice.accepts(base && pyramid && numLevels && baseHeight && baseWidth && heightDivides &&
                        halves(numLevels, baseWidth) && baseStride >= baseWidth))
        return -1;
    return choice.call(base, baseWidth, baseHeight, baseStride, numLevels, pyramid);
}

int32_t nmbPyramidCreatef32(const float* base, uint32_t baseWidth, uint32_t baseHeight, uint32_t numLevels,
                            nmbPyramidLevel* pyramid)
{
    const bool divides = halves(numLevels, baseWidth) && halves(numLevels, baseHeight);
    Choice<nmbPyramidCreatef32C> choice;
    choice.gpuNeeds(multiples(16, base) && divides);
    choice.dspNeeds(4 * baseWidth * baseHeight > smallImage);
    if (!choice.accepts(base && pyramid && numLevels && baseHeight && baseWidth && divides))
        return -1;
    return choice.call(base, baseWidth, baseHeight, numLevels, pyramid);
}

int32_t nmbPyramidCreatef32_v2(const float* base, uint32_t baseWidth, uint32_t baseHeight,
                               uint32_t baseStride, uint32_t numLevels, nmbPyramidLevel_v2* pyramid)
{
    defaultStride(baseStride, 4 * baseWidth);
    const bool heightDivides = halves(numLevels, baseHeight);
    Choice<nmbPyramidCreatef32_v2C> choice;
    choice.gpuNeeds(multiples(16, base) && halves(numLevels, baseStride) && heightDivides);
    choice.dspNeeds(4 * baseWidth * baseHeight > smallImage);
    if (!choice.accepts(base && pyramid && numLevels && baseHeight && baseWidth && heightDivides &&
                        halves(numLevels, baseWidth) && baseStride >= uint64_t(baseWidth) * 4))
        return -1;
    return choice.call(base, baseWidth, baseHeight, baseStride, numLevels, pyramid);
}

// ---- Gradient pyramids

namespace {

template <auto& portable>
int32_t differentiate(Choice<portable> choice, const nmbPyramidLevel* imgPyr, nmbPyramidLevel* dxPyr,
                      nmbPyramidLevel* dyPyr, uint32_t numLevels)
{
    choice.dspNeeds(!imgPyr || imgPyr->width * imgPyr->height > smallImage);
    if (!choice.accepts(imgPyr && dxPyr && dyPyr))
        return -1;
    return choice.call(imgPyr, dxPyr, dyPyr, numLevels);
}

} // namespace

int32_t nmbPyramidSobelGradientCreatei16(const nmbPyramidLevel* imgPyr, nmbPyramidLevel* dxPyr,
                                         nmbPyramidLevel* dyPyr, uint32_t numLevels)
{
    return differentiate(Choice<nmbPyramidSobelGradientCreatei16C>(), imgPyr, dxPyr, dyPyr, numLevels);
}

int32_t nmbPyramidSobelGradientCreatei8(const nmbPyramidLevel* imgPyr, nmbPyramidLevel* dxPyr,
                                        nmbPyramidLevel* dyPyr, uint32_t numLevels)
{
    return differentiate(Choice<nmbPyramidSobelGradientCreatei8C>(), imgPyr, dxPyr, dyPyr, numLevels);
}

int32_t nmbPyramidSobelGradientCreatef32(const nmbPyramidLevel* imgPyr, nmbPyramidLevel* dxPyr,
                                         nmbPyramidLevel* dyPyr, uint32_t numLevels)
{
    return differentiate(Choice<nmbPyramidSobelGradientCreatef32C>(), imgPyr, dxPyr, dyPyr, numLevels);
}
