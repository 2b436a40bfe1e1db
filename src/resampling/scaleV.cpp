#include "lanes/lanes.h"
#include "resampling/copyPixels.h"
#include "resampling/eightFloats.h"
#include "resampling/functions.h"
#include "resampling/interpolateV.h"
#include "resampling/scale.h"
#include "resampling/whole.h"

using namespace nmb::resampling;

namespace {

// Eight elements of a line (interpolate.h)
struct FloatNumbers : EightFloats {
    using Weight = float;
    using Line = float;
    static constexpr bool holdsAll = false;
    struct Weights;

    using EightFloats::EightFloats;

    FloatNumbers(uint8x8_t near, uint8x8_t far, const float* nearWeights, const float* farWeights)
        : EightFloats(EightFloats(nearWeights) * EightFloats(near) +
                      EightFloats(farWeights) * EightFloats(far))
    {
    }

    // Returns a function that interpolates eight pixels between two lines.
    static auto mix(float nearWeight, float farWeight)
    {
        return [=](EightFloats near, EightFloats far) {
            return (near * nearWeight + far * farWeight).rounded();
        };
    }
};

// The weights of eight columns, if they are multiples of 2^-16 that add up to 1. Interpolation with them is
// exact, in floating point as well as in integers, which take less time. Beyond the first 128 source pixels
// all positions are such multiples: a float has no more fractional bits there.
struct FloatNumbers::Weights {
    uint16_t farWeights[8]; // Q16

    // Returns false if the weights aren't multiples of 2^-16 that add up to 1. "places" are the near pixels'
    // indices into a Stretch (lookUps.h), or null if there is none.
    bool set(const float* near, const float* far, uint8_t* places)
    {
        if (!places)
            return false;
        uint32x4_t weights[2], isExact[2], isWhole[2];
        for (size_t half = 0; half < 2; ++half) {
            const float32x4_t weight = vld1q_f32(far + 4 * half);
            // The conversion turns negative weights (see rounded) into 0, so the comparison below fails for
            // them.
            weights[half] = vcvtq_n_u32_f32(weight, 16);
            isExact[half] =
                vandq_u32(vceqq_f32(vcvtq_n_f32_u32(weights[half], 16), weight),
                          vceqq_f32(vsubq_f32(vdupq_n_f32(1), weight), vld1q_f32(near + 4 * half)));
            isWhole[half] = vceqq_u32(weights[half], vdupq_n_u32(1 << 16));
        }
        if (isAny(vmvnq_u32(vandq_u32(isExact[0], isExact[1]))))
            return false;
        vst1q_u16(farWeights, vcombine_u16(vmovn_u32(weights[0]), vmovn_u32(weights[1])));
        // A far weight of 1 doesn't fit 16 bits. It becomes 0, and the far pixel takes the near one's place.
        const uint8x8_t whole = vmovn_u16(vcombine_u16(vmovn_u32(isWhole[0]), vmovn_u32(isWhole[1])));
        vst1_u8(places, vsub_u8(vld1_u8(places), whole));
        return true;
    }

    FloatNumbers operator()(uint8x8_t near, uint8x8_t far) const
    {
        const uint16x8_t a = vmovl_u8(near), b = vmovl_u8(far), farWeight = vld1q_u16(farWeights),
                         nearWeight = vmvnq_u16(farWeight); // too small by 2^-16: four() adds the rest
        const auto four = [](uint16x4_t a, uint16x4_t b, uint16x4_t nearWeight, uint16x4_t farWeight) {
            const uint32x4_t sum = vmlal_u16(vmull_u16(b, farWeight), a, nearWeight);
            return vcvtq_n_f32_s32(vreinterpretq_s32_u32(vaddw_u16(sum, a)), 16);
        };
        return {
            four(vget_low_u16(a), vget_low_u16(b), vget_low_u16(nearWeight), vget_low_u16(farWeight)),
            four(vget_high_u16(a), vget_high_u16(b), vget_high_u16(nearWeight), vget_high_u16(farWeight))};
    }
};

// The source positions of the next eight pixels' centres
EightFloats nextEight(CentreWalk& walk)
{
    float positions[8];
    for (float& each : positions)
        each = walk.position();
    return EightFloats(positions);
}

// Sets to[i] to the source column, or row, in which the centre of column, or row, i of the result lies.
void setNearest(uint32_t src, uint32_t dst, uint16_t* to)
{
    const uint16x8_t last = vdupq_n_u16(static_cast<uint16_t>(src - 1));
    CentreWalk walk(src, dst);
    for (uint32_t i = 0; i < dst; i += 8) {
        const EightFloats centres = nextEight(walk);
        // Saturates: in sources of more than 65,000 pixels, rounding errors can take the last positions past
        // 65535.
        const uint16x8_t pixels =
            vcombine_u16(vqmovun_s32(toWords(centres.low)), vqmovun_s32(toWords(centres.high)));
        vst1q_u16(to + i, vminq_u16(pixels, last));
    }
}

// Sets to[i] to the source column, or row, that column, or row, i of the result repeats.
void setRepeated(uint32_t src, uint32_t dst, uint16_t* to)
{
    for (uint32_t pixel = 0; pixel < src; ++pixel)
        for (uint32_t i = dst / src; i; --i)
            *to++ = static_cast<uint16_t>(pixel);
}

struct VectorLoops {
    using Lines = VectorLines<FloatNumbers>;
    static constexpr auto bilinearByTwo = nmb::resampling::bilinearByTwo;
    static constexpr auto averageAreas = averageAreasInVectors;

    // Does the same as the portable setCentres(), eight pixels at a time.
    static void setCentres(const Axis<float>& axis)
    {
        if (axis.last >= 1 << 22) // a float can't hold all positions
            return resampling::setCentres(axis);
        const float32x4_t last = vdupq_n_f32(static_cast<float>(axis.last));
        // As in Axis::set: the last source pixel is stored as the right neighbour of the one before it.
        const int32x4_t lastNear = vdupq_n_s32(static_cast<int32_t>(axis.last - axis.next));
        CentreWalk walk(axis.last + 1, axis.size);
        for (size_t i = 0; i < axis.size; i += 8) {
            const EightFloats centres = nextEight(walk);
            for (size_t half = 0; half < 2; ++half) {
                const float32x4_t centre = half ? centres.high : centres.low,
                                  position = vminq_f32(
                                      vmaxq_f32(vsubq_f32(centre, vdupq_n_f32(0.5f)), vdupq_n_f32(0)), last);
                const int32x4_t pixel = vminq_s32(toWords(position), lastNear);
                const float32x4_t far = vsubq_f32(position, vcvtq_f32_s32(pixel));
                vst1q_u32(axis.at + i + 4 * half, vreinterpretq_u32_s32(pixel));
                vst1q_f32(axis.near + i + 4 * half, vsubq_f32(vdupq_n_f32(1), far));
                vst1q_f32(axis.far + i + 4 * half, far);
            }
        }
    }

    static void nearest(const Scaling& image)
    {
        if (!nearestByTwo(image) && !copy<setNearest>(image))
            scaleNearest(image);
    }

    static void whole(const Scaling& image)
    {
        const bool reduces = image.srcWidth >= image.dstWidth && image.srcHeight >= image.dstHeight,
                   enlarges = image.srcWidth <= image.dstWidth && image.srcHeight <= image.dstHeight;
        const bool isDone = (reduces && averageBlocks(image, Rounding::nearest)) ||
                            (enlarges && (repeatTwice(image) || copy<setRepeated>(image)));
        if (!isDone)
            scaleWhole(image);
    }

private:
    // Scales by copying single pixels. Returns false, with nothing written, for a source whose columns or
    // rows don't fit 16 bits, and if there is no memory.
    template <void (*set)(uint32_t src, uint32_t dst, uint16_t* to)>
    static bool copy(const Scaling& image)
    {
        return (image.srcWidth | image.srcHeight) <= UINT16_MAX &&
               copyPixels(
                   image, [&](uint16_t* columns) { set(image.srcWidth, image.dstWidth, columns); },
                   [&](uint16_t* rows) { set(image.srcHeight, image.dstHeight, rows); });
    }
};

} // namespace

nmbResult nmbScaleu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                      uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                      nmbInterpolationType interpolation)
{
    const bool reduces = srcWidth > dstWidth || srcHeight > dstHeight;
    if (dstWidth < 8 && !(reduces && interpolation == NIMBRO_INTERP_AREA)) // too narrow for vectors
        return nmbScaleu8C(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride,
                           interpolation);
    return scale<VectorLoops>({{src, srcStride}, srcWidth, srcHeight, {dst, dstStride}, dstWidth, dstHeight},
                              interpolation);
}
