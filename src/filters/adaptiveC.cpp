#include "core/pointwise.h"
#include "filters/functions.h"
#include "filters/offers.h"

#include <algorithm>

using namespace nmb::filters;

void adaptiveThresholdC(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                        uint8_t maxValue, uint32_t thresholdType, int32_t value, uint8_t* dst,
                        uint32_t dstStride)
{
    const bool inverse = thresholdType & 1;
    const int offset = std::clamp(value, -255, 255);
    const auto mark = [=](uint8_t pixel, uint8_t smoothed) {
        return (pixel > smoothed - offset) != inverse ? maxValue : 0;
    };
    eachPlace(singly(mark), srcWidth, srcHeight, Plane(dst, dstStride), Plane(src, srcStride),
              Plane<const uint8_t>(dst, dstStride));
}

namespace {

// Sets all pixels of dst to one value where that is the result for any image: for an unknown thresholdType,
// or for a "value" beyond all differences between two bytes. Otherwise it writes nothing and returns false.
bool adaptiveThresholdFillConstant(uint8_t* dst, uint32_t srcWidth, uint32_t srcHeight, uint32_t dstStride,
                                   uint8_t maxValue, uint32_t thresholdType, int32_t value)
{
    const bool isUnknown = thresholdType > 1, all = value > 255, none = value < (thresholdType ? -254 : -255);
    if (!isUnknown && !all && !none)
        return false;
    const uint8_t result = !isUnknown && all == (thresholdType == 0) ? maxValue : 0;
    // For an unknown type, the public header promises zeros also in the padding behind each row but the last.
    for (size_t y = 0; y < srcHeight; ++y)
        std::fill_n(dst + y * dstStride, isUnknown && y + 1 < srcHeight ? dstStride : srcWidth, result);
    return true;
}

// smooth() must write the smoothed image to dst. There the binary image then replaces it.
template <class Smooth>
void threshold(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
               uint8_t maxValue, uint32_t thresholdType, int32_t value, uint8_t* dst, uint32_t dstStride,
               Smooth smooth)
{
    if (adaptiveThresholdFillConstant(dst, srcWidth, srcHeight, dstStride, maxValue, thresholdType, value))
        return;
    smooth();
    current(adaptiveThreshold_)(src, srcWidth, srcHeight, srcStride, maxValue, thresholdType, value, dst,
                                dstStride);
}

} // namespace

void nmbAdaptiveThresholdGaussian3x3u8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t maxValue, uint32_t thresholdType,
                                        int32_t value, uint8_t* dst, uint32_t dstStride)
{
    threshold(src, srcWidth, srcHeight, srcStride, maxValue, thresholdType, value, dst, dstStride,
              [=] { smooth3x3(src, srcWidth, srcHeight, srcStride, dst, dstStride, 1); });
}

void nmbAdaptiveThresholdGaussian5x5u8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t maxValue, uint32_t thresholdType,
                                        int32_t value, uint8_t* dst, uint32_t dstStride)
{
    threshold(src, srcWidth, srcHeight, srcStride, maxValue, thresholdType, value, dst, dstStride,
              [=] { nmbFilterGaussian5x5u8_v2(src, srcWidth, srcHeight, srcStride, dst, dstStride, 1); });
}

void nmbAdaptiveThresholdGaussian11x11u8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, uint8_t maxValue, uint32_t thresholdType,
                                          int32_t value, uint8_t* dst, uint32_t dstStride)
{
    threshold(src, srcWidth, srcHeight, srcStride, maxValue, thresholdType, value, dst, dstStride,
              [=] { nmbFilterGaussian11x11u8_v2(src, srcWidth, srcHeight, srcStride, dst, dstStride, 1); });
}

void nmbAdaptiveThresholdMean3x3u8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t srcStride, uint8_t maxValue, uint32_t thresholdType,
                                    int32_t value, uint8_t* dst, uint32_t dstStride)
{
    threshold(src, srcWidth, srcHeight, srcStride, maxValue, thresholdType, value, dst, dstStride,
              [=] { nmbBoxFilter3x3u8(src, srcWidth, srcHeight, srcStride, dst, dstStride); });
}

void nmbAdaptiveThresholdMean5x5u8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t srcStride, uint8_t maxValue, uint32_t thresholdType,
                                    int32_t value, uint8_t* dst, uint32_t dstStride)
{
    threshold(src, srcWidth, srcHeight, srcStride, maxValue, thresholdType, value, dst, dstStride,
              [=] { nmbBoxFilter5x5u8(src, srcWidth, srcHeight, srcStride, dst, dstStride); });
}

void nmbAdaptiveThresholdMean11x11u8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, uint8_t maxValue, uint32_t thresholdType,
                                      int32_t value, uint8_t* dst, uint32_t dstStride)
{
    threshold(src, srcWidth, srcHeight, srcStride, maxValue, thresholdType, value, dst, dstStride,
              [=] { nmbBoxFilter11x11u8(src, srcWidth, srcHeight, srcStride, dst, dstStride); });
}
