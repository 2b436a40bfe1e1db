// nmbScaleu8: scaling to any size, in single precision. Positions are added up from pixel to pixel, and
// results depend on the rounding.
#pragma once

#include "core/convert.h"
#include "nimbro/resampling.h"
#include "resampling/areas.h"
#include "resampling/interpolate.h"
#include "resampling/scaling.h"

#include <algorithm>

namespace nmb::resampling {

// ---- Nearest: takes the source pixel under the centre of each pixel of the result.

class CentreWalk {
public:
    CentreWalk(uint32_t src, uint32_t dst)
        : last_(src - 1), step_(static_cast<float>(src) / static_cast<float>(dst)), position_(0.5f * step_)
    {
    }

    // Returns the source position of a pixel's centre and steps on to the next pixel.
    float position()
    {
        const float here = position_;
        position_ += step_;
        return here;
    }
    uint32_t pixel() { return std::min(toInteger<uint32_t>(position()), last_); }

private:
    uint32_t last_;
    float step_, position_;
};

inline void scaleNearest(const Scaling image)
{
    CentreWalk rows(image.srcHeight, image.dstHeight);
    for (size_t y = 0; y < image.dstHeight; ++y) {
        const uint8_t* const from = image.src.row(rows.pixel());
        uint8_t* const to = image.dst.row(y);
        CentreWalk columns(image.srcWidth, image.dstWidth);
        for (size_t x = 0; x < image.dstWidth; ++x)
            to[x] = from[columns.pixel()];
    }
}

// ---- Bilinear: interpolates between the source pixels whose centres surround that of a pixel of the result.

inline void setCentres(Axis<float> axis)
{
    const uint32_t src = axis.last + 1;
    CentreWalk walk(src, axis.size);
    for (uint32_t i = 0; i < axis.size; ++i) {
        const float position = walk.position();
        if (position < 0.5f) {
            axis.set(i, 0, 1, 0);
        } else if (position >= static_cast<float>(src) - 0.5f) {
            axis.set(i, src - 1, 1, 0);
        } else {
            const uint32_t pixel = toInteger<uint32_t>(position - 0.5f);
            const float part = position - static_cast<float>(pixel) - 0.5f;
            axis.set(i, pixel, 1 - part, part);
        }
    }
}

// ---- Area, for whole ratios along both axes: blocks of pixels are averaged, or pixels are repeated. For
// others see areas.h.

// The mean of n pixels from their sum, with halves rounded up
class RoundedMean {
public:
    explicit RoundedMean(size_t n) : part_(1 / static_cast<float>(n)) {}

    uint8_t operator()(auto sum) const { return toInteger<uint8_t>(static_cast<float>(sum) * part_ + 0.5f); }

private:
    float part_;
};

// Gives each pixel the mean of a block of across x down source pixels. Along an enlarged axis blocks are 1
// pixel long, and means are repeated. The type Sum must hold the sum of a block.
template <class Sum>
void averageOrRepeat(const Scaling image, size_t across, size_t down)
{
    const auto [src, srcWidth, srcHeight, dst, dstWidth, dstHeight] = image;
    const size_t repeatX = std::max(dstWidth / srcWidth, 1u), repeatY = std::max(dstHeight / srcHeight, 1u);
    const RoundedMean mean(across * down);
    for (size_t y = 0; y < dstHeight; ++y) {
        uint8_t* to = dst.row(y);
        if (y % repeatY) {
            std::copy_n(dst.row(y - 1), dstWidth, to);
            continue;
        }
        const size_t top = y / repeatY * down;
        if (across * down == 1 && repeatX == 1) {
            std::copy_n(src.row(top), dstWidth, to);
            continue;
        }
        for (size_t x = 0; x < dstWidth / repeatX; ++x) {
            Sum sum = 0;
            for (size_t i = 0; i < down; ++i) {
                const uint8_t* const from = src.row(top + i) + x * across;
                // Left to itself, clang would read 4 bytes at a time.
#pragma clang loop vectorize_width(16)
                for (size_t j = 0; j < across; ++j)
                    sum += from[j];
            }
            std::fill_n(to + x * repeatX, repeatX, mean(sum));
        }
    }
}

inline void scaleWhole(const Scaling image)
{
    const size_t across = std::max(image.srcWidth / image.dstWidth, 1u),
                 down = std::max(image.srcHeight / image.dstHeight, 1u);
    if (across * down <= UINT32_MAX / 255) // 32 bits are enough, and faster
        averageOrRepeat<uint32_t>(image, across, down);
    else
        averageOrRepeat<uint64_t>(image, across, down);
}

// ---- The choice. Loops is a class with the loops of one variant:
//
//     nearest(image), whole(image)   do the same as scaleNearest() and scaleWhole()
//     averageAreas(image)            does the same as averageAreas<SpanColumns>() (areas.h)
//     Lines, setCentres(axis)        interpolate (interpolate.h)
//     bilinearByTwo(image)           does the same for some exact ratios, or returns false

template <class Loops>
nmbResult scaleArea(const Scaling image)
{
    // Halves are tested first, without a division: many ARMv7 processors have no instruction for it.
    const auto isWhole = [](uint32_t a, uint32_t b) {
        return a == uint64_t(b) * 2 || a % b == 0 || b % a == 0;
    };
    if (isWhole(image.srcWidth, image.dstWidth) && isWhole(image.srcHeight, image.dstHeight)) {
        Loops::whole(image);
        return NIMBRO_RESULT_OK;
    }
    if (image.srcWidth > image.dstWidth || image.srcHeight > image.dstHeight)
        return Loops::averageAreas(image) ? NIMBRO_RESULT_OK : NIMBRO_RESULT_NO_MEMORY;
    const Interpolation<typename Loops::Lines> enlarged(image);
    if (!enlarged)
        return NIMBRO_RESULT_NO_MEMORY;
    setCoverage(enlarged.columns, Coverage(image.srcWidth, image.dstWidth, false));
    setCoverage(enlarged.rows, Coverage(image.srcHeight, image.dstHeight, true));
    enlarged.run();
    return NIMBRO_RESULT_OK;
}

template <class Loops>
nmbResult interpolateCentres(const Scaling image)
{
    const Interpolation<typename Loops::Lines> scaled(image);
    if (!scaled)
        return NIMBRO_RESULT_NO_MEMORY;
    if (!Loops::bilinearByTwo(image)) {
        Loops::setCentres(scaled.columns);
        Loops::setCentres(scaled.rows);
        scaled.run();
    }
    return NIMBRO_RESULT_OK;
}

template <class Loops>
nmbResult scale(const Scaling image, nmbInterpolationType interpolation)
{
    switch (interpolation) {
    case NIMBRO_INTERP_NEAREST:
        Loops::nearest(image);
        return NIMBRO_RESULT_OK;
    case NIMBRO_INTERP_BILINEAR:
        return image.reducesBy(2) ? scaleArea<Loops>(image) : interpolateCentres<Loops>(image);
    case NIMBRO_INTERP_AREA:
        return scaleArea<Loops>(image);
    default:
        return NIMBRO_RESULT_BAD_ARGUMENT;
    }
}

} // namespace nmb::resampling
