/*
 * Portable thresholding: pixels that pass a test become 255 and the others 0. The fixed and range
 * functions apply their test to each pixel through eachPlace(). Otsu's function first derives a
 * threshold from the histogram, then leaves the marking to one of the fixed functions.
 */
#include "core/histogram.h"
#include "core/pointwise.h"
#include "filters/functions.h"

using namespace nmb::filters;

void nmbFilterThresholdu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride, uint32_t threshold)
{
    // A threshold above 255 acts as 255, so pixels of 255 are still set: without the limit, 300
    // would be cut to 44.
    const auto least = static_cast<uint8_t>(std::min(threshold, 255u));
    eachPlace(singly([=](uint8_t pixel) { return pixel >= least ? 255 : 0; }), srcWidth, srcHeight,
              Plane(dst, dstStride), Plane(src, srcStride));
}

void filterThresholdInvu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride, uint32_t threshold)
{
    // The end itself is excluded, so for the same threshold this is the exact inverse of
    // nmbFilterThresholdu8C().
    const auto end = static_cast<uint8_t>(std::min(threshold, 255u));
    eachPlace(singly([=](uint8_t pixel) { return pixel < end ? 255 : 0; }), srcWidth, srcHeight,
              Plane(dst, dstStride), Plane(src, srcStride));
}

nmbResult nmbFilterThresholdRangeu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                     uint32_t lowThreshold, uint32_t highThreshold)
{
    // The pixel is compared as a 32-bit number, so the limits needn't fit a byte: a low one of 256
    // matches nothing, a high one of 300 excludes nothing.
    const auto between = [=](uint8_t pixel) {
        return pixel >= lowThreshold && pixel <= highThreshold ? 255 : 0;
    };
    eachPlace(singly(between), srcWidth, srcHeight, Plane(dst, dstStride), Plane(src, srcStride));
    return NIMBRO_RESULT_OK;
}

// Otsu's method: returns the grey level that divides the pixels, into those up to it and those above it, so
// that the variance between the two groups is largest.
static uint32_t computeOtsuThreshold(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride)
{
    Histogram histogram;
    histogram.add({src, srcStride}, srcWidth, srcHeight);
    const double scale = 1.0 / static_cast<int32_t>(srcWidth * srcHeight);
    uint32_t counts[256];
    uint64_t sum = 0;
    for (uint32_t i = 0; i < 256; ++i) {
        counts[i] = histogram[i];
        sum += uint64_t(i) * counts[i];
    }
    const double mean = scale * double(sum), least = 0x1p-23;
    double lowerPart = 0, lowerMean = 0, largest = 0;
    uint32_t level = 0;
    for (uint32_t i = 0; i < 256; ++i) {
        const double part = counts[i] * scale;
        // Turns the mean back into a weighted sum. This must use the old lowerPart, before this
        // level's pixels are added to it.
        lowerMean *= lowerPart;
        lowerPart += part;
        const double upperPart = 1 - lowerPart;
        // One group is empty, or nearly so, and the divisions below would fail. In an image of a
        // single grey level this holds at each step, so the result stays 0.
        if (lowerPart < least || upperPart < least)
            continue;
        lowerMean = (lowerMean + i * part) / lowerPart;
        const double upperMean = (mean - lowerPart * lowerMean) / upperPart;
        const double apart = lowerMean - upperMean, variance = lowerPart * upperPart * (apart * apart);
        // Of equally good levels the lowest wins. For one pixel of 10 and one of 200, levels 10 to
        // 199 all give 0.5 * 0.5 * 190^2 = 9025, and 10 is returned.
        if (variance > largest) {
            largest = variance;
            level = i;
        }
    }
    return level;
}

void nmbFilterThresholdOtsuu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               uint8_t* dst, uint32_t dstStride, int32_t thresholdType)
{
    // The level itself belongs to the lower group, while the threshold is the first value of the
    // upper one: level 10 becomes threshold 11.
    const uint32_t threshold = computeOtsuThreshold(src, srcWidth, srcHeight, srcStride) + 1;
    nmbThreshold* const mark = thresholdType == 1 ? current(filterThresholdInvu8_) : nmbFilterThresholdu8_v2;
    mark(src, srcWidth, srcHeight, srcStride, dst, dstStride, threshold);
}
