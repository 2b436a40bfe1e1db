/*
 * Lays out and fills a pyramid of smaller copies of a frame, then maps boxes of the frame into it.
 * myrScaleSpaceInit() works out sizes and strides only; the plane pointers must be set before
 * myrScaleSpaceBuild() writes the pixels. Both derive a scale of a later octave from the one three
 * places before it.
 */
#include "engine/tracker/image.h"

#include "engine/tracker/numbers.h"
#include "lanes/blocks.h"
#include "nimbro.h"

#include <cmath>

using nmb::toInteger;

namespace {

constexpr uint32_t roundUp(uint32_t value, uint32_t multiple)
{
    return (value + multiple - 1) / multiple * multiple;
}

// side / factor, rounded to a multiple of 4, so that each further octave halves it exactly.
uint32_t reducedSide(uint32_t side, float factor)
{
    constexpr uint32_t multiple = 1 << (ImagePyramidGaussian::octaves - 1);
    const uint32_t wanted = toInteger<uint32_t>(float(side) / factor + 0.5f);
    const uint32_t rounded = roundUp(wanted, multiple);
    // Steps back to the lower multiple when that is nearer, while a tie goes up: 381 becomes 384
    // and then 380, but 302 stays at 304.
    return rounded - wanted > multiple / 2 ? rounded - multiple : rounded;
}

} // namespace

ImagePyramidGaussian myrScaleSpaceInit(zunSize2D frame, uint32_t planes)
{
    ImagePyramidGaussian result;
    const float step = float(std::exp2(1.0 / ImagePyramidGaussian::perOctave));
    float factor = 1;
    for (uint32_t i = 0; i < ImagePyramidGaussian::count; ++i, factor *= step) {
        myrImage image{.planes = planes};
        if (i < ImagePyramidGaussian::perOctave) {
            image.width = reducedSide(frame.width, factor);
            image.height = reducedSide(frame.height, factor);
        } else {
            const myrImage& finer = result.scales[i - ImagePyramidGaussian::perOctave].image;
            image.width = finer.width / 2;
            image.height = finer.height / 2;
        }
        image.stride = roundUp(image.width, 8);
        // The sides are rounded separately, so sx and sy can differ: 640 x 480 at index 1 becomes
        // 508 x 380, with factors of about 1.260 and 1.263.
        result.scales[i] = {image, float(frame.width) / float(image.width),
                            float(frame.height) / float(image.height)};
    }
    return result;
}

void myrScaleSpaceBuild(const ImagePyramidGaussian& scales, const myrImage& frame)
{
    for (uint32_t plane = 0; plane < frame.planes; ++plane) {
        // Copies the plane in one go, padding included, so the frame must have the stride and
        // height of scale 0.
        nmb::copyRow(scales[0].image.plane[plane], frame.plane[plane], size_t(frame.stride) * frame.height);
        for (uint32_t i = 1; i < ImagePyramidGaussian::count; ++i) {
            const bool halves = i >= ImagePyramidGaussian::perOctave;
            // The source has a lower index than the target, so the rising order finds it already
            // filled.
            const myrImage& from = scales[halves ? i - ImagePyramidGaussian::perOctave : i - 1].image;
            const myrImage& to = scales[i].image;
            if (halves)
                nmbScaleDownBy2Gaussian5x5u8_v2(from.plane[plane], from.width, from.height, from.stride,
                                                to.plane[plane], to.stride);
            else
                nmbScaleDownMNu8(from.plane[plane], from.width, from.height, from.stride, to.plane[plane],
                                 to.width, to.height, to.stride);
        }
    }
}

uint32_t myrScaleSpaceClosest(const ImagePyramidGaussian& scales, float factor)
{
    const auto distance = [&](uint32_t i) {
        // For a 640 x 480 frame, a factor of 2.5 is 0.92 away from index 2, which truncates to 0,
        // so index 2 wins over the nearer index 4.
        return std::trunc(std::fabs(scales[i].sx - factor)) + std::trunc(std::fabs(scales[i].sy - factor));
    };
    uint32_t best = 0;
    for (uint32_t i = 1; i < ImagePyramidGaussian::count; ++i)
        if (distance(i) < distance(best))
            best = i;
    return best;
}

myrScaledBox myrScaleSpaceMap(const ImagePyramidGaussian& scales, const myrRect& box, uint32_t modelWidth)
{
    // The width alone picks the scale; the height just follows, divided by sy.
    const uint32_t i = myrScaleSpaceClosest(scales, float(box.w) / float(modelWidth));
    const auto& scale = scales[i];
    return {i,
            {myrRound<uint32_t>(float(box.x) / scale.sx), myrRound<uint32_t>(float(box.y) / scale.sy),
             toInteger<uint32_t>(float(box.w) / scale.sx), toInteger<uint32_t>(float(box.h) / scale.sy)}};
}
