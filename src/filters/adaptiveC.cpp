#include "core/pointwise.h"
#include "core/scratch.h"
#include "filters/functions.h"
#include "filters/offers.h"

#include <algorithm>
#include <cstring>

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
    // For an unknown type, the public header promises zeros also in the padding after each row but the last.
    for (size_t y = 0; y < srcHeight; ++y)
        std::fill_n(dst + y * dstStride, isUnknown && y + 1 < srcHeight ? dstStride : srcWidth, result);
    return true;
}

// smooth(src, height, dst, dstStride) must smooth an image, or some of its rows, with the function whose
// portable variant is "portable". Its windows reach up to "reach" pixels far.
template <auto& portable, size_t reach, class Smooth>
void threshold(const uint8_t* source, uint32_t width, uint32_t height, uint32_t srcStride, uint8_t maxValue,
               uint32_t thresholdType, int32_t value, uint8_t* result, uint32_t dstStride, Smooth smooth)
{
    if (adaptiveThresholdFillConstant(result, width, height, dstStride, maxValue, thresholdType, value))
        return;
    const Plane src(source, srcStride);
    const Plane dst(result, dstStride);
    // Replaces smoothed pixels by those of the binary image.
    nmbAdaptiveThreshold* const mark = current(adaptiveThreshold_);
    const auto markRows = [=](size_t y, size_t n, uint8_t* smoothed, uint32_t stride) {
        mark(src.row(y), width, uint32_t(n), srcStride, maxValue, thresholdType, value, smoothed, stride);
    };

    // High images are filtered in bands, whose smoothed rows are still in the cache when they are compared.
    // For windows of 11 x 11 pixels, smoothing the rows around each band would take longer than that gains.
    constexpr size_t band = 64;
    const bool isOwn = mark == adaptiveThresholdC || mark == adaptiveThresholdV;
    if (reach < 5 && height >= 2 * band && dstStride >= width && isOwn && !isObserved<portable>())
        if (const Scratch<uint8_t> smoothed(Size(width) * (2 * band + 2 * reach)); smoothed) {
            for (size_t y = 0, end; y < height; y = end) {
                end = height - y < 2 * band ? height : y + band;
                const size_t first = y - std::min(y, reach), last = std::min<size_t>(end + reach, height);
                smooth(src.row(first), uint32_t(last - first), smoothed, width);
                uint8_t* const rows = smoothed + (y - first) * width;
                markRows(y, end - y, rows, width);
                for (size_t i = y; i < end; ++i)
                    memcpy(dst.row(i), rows + (i - y) * width, width);
            }
            return;
        }
    smooth(source, height, result, dstStride);
    markRows(0, height, result, dstStride);
}

} // namespace

// Defines the portable variant of an adaptive threshold. It compares pixels with those that smooth(src,
// width, height, srcStride, dst, dstStride, ...) returns; the last arguments are smooth's others.
#define ADAPTIVE(name, reach, portable, smooth, ...)                                                         \
    void name(const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride, uint8_t maxValue,     \
              uint32_t thresholdType, int32_t value, uint8_t* dst, uint32_t dstStride)                       \
    {                                                                                                        \
        threshold<portable, reach>(                                                                          \
            src, width, height, srcStride, maxValue, thresholdType, value, dst, dstStride,                   \
            [=](const uint8_t* from, uint32_t n, uint8_t* to, uint32_t stride) {                             \
                smooth(from, width, n, srcStride, to, stride __VA_OPT__(, ) __VA_ARGS__);                    \
            });                                                                                              \
    }

ADAPTIVE(nmbAdaptiveThresholdGaussian3x3u8C, 1, nmbFilterGaussian3x3u8C, smooth3x3, 1)
ADAPTIVE(nmbAdaptiveThresholdGaussian5x5u8C, 2, nmbFilterGaussian5x5u8C, nmbFilterGaussian5x5u8_v2, 1)
ADAPTIVE(nmbAdaptiveThresholdGaussian11x11u8C, 5, nmbFilterGaussian11x11u8C, nmbFilterGaussian11x11u8_v2, 1)
ADAPTIVE(nmbAdaptiveThresholdMean3x3u8C, 1, nmbBoxFilter3x3u8C, nmbBoxFilter3x3u8)
ADAPTIVE(nmbAdaptiveThresholdMean5x5u8C, 2, nmbBoxFilter5x5u8C, nmbBoxFilter5x5u8)
ADAPTIVE(nmbAdaptiveThresholdMean11x11u8C, 5, nmbBoxFilter11x11u8C, nmbBoxFilter11x11u8)
