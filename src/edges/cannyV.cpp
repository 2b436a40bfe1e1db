#include "edges/canny.h"

#include "edges/canny3x3.h"
#include "edges/functions.h"
#include "lanes/blocks.h"
#include "lanes/pointwise.h"

using namespace nmb::edges;

namespace {

// The directions of gradients, as masks. A gradient that is neither flat nor steep is diagonal.
template <class V>
struct Directions {
    V isFlat, isSteep, isRising;

    // Returns in each lane the argument that is named after the direction of this lane's gradient.
    V choose(V flat, V steep, V rising, V falling) const
    {
        const auto either = [](V mask, V a, V b) {
            return (V)vbslq_u8((uint8x16_t)mask, (uint8x16_t)a, (uint8x16_t)b);
        };
        return either(isFlat, flat, either(isSteep, steep, either(isRising, rising, falling)));
    }
};

// ---- Edges from differences of neighbours in the smoothed image

struct SmoothedSteps {
    static constexpr auto* threshold = nmbFilterThresholdu8V;

    static void gradients(size_t n, const uint8_t* smoothed, size_t width, int16_t* gx, int16_t* gy)
    {
        const auto subtract = inVectors<16, 1, 0>([](uint8x16_t here, uint8x16_t neighbours) {
            return uint16x8x2_t{{vsubl_u8(vget_low_u8(here), vget_low_u8(neighbours)),
                                 vsubl_u8(vget_high_u8(here), vget_high_u8(neighbours))}};
        });
        subtract(n, gx, smoothed, smoothed - 1);
        subtract(n, gy, smoothed, smoothed - width);
    }

    static uint32_t strengths(size_t n, const uint8_t* smoothed, size_t width, uint16_t* strengths)
    {
        uint16x8_t strongest = vdupq_n_u16(0);
        const auto measure = [&](uint8x16_t here, uint8x16_t left, uint8x16_t over) {
            const uint8x16_t x = vabdq_u8(here, left), y = vabdq_u8(here, over);
            const auto squared = [](uint8x8_t x, uint8x8_t y) { return vmlal_u8(vmull_u8(x, x), y, y); };
            const uint16x8_t low = squared(vget_low_u8(x), vget_low_u8(y)),
                             high = squared(vget_high_u8(x), vget_high_u8(y));
            strongest = vmaxq_u16(strongest, vmaxq_u16(low, high));
            return uint16x8x2_t{{low, high}};
        };
        inVectors<16, 1, 1>(measure)(n, strengths, smoothed, smoothed - 1, smoothed - width);
        uint16x4_t most = vmax_u16(vget_low_u16(strongest), vget_high_u16(strongest));
        most = vpmax_u16(most, most);
        return vget_lane_u16(vpmax_u16(most, most), 0);
    }

    static void suppress(size_t n, const uint8_t* smoothed, size_t width, CannyStrengths<uint16_t> strengths,
                         uint8_t* codes, uint32_t low, uint32_t high)
    {
        const uint16x8_t least = vdupq_n_u16(uint16_t(low)), enough = vdupq_n_u16(uint16_t(high));
        const auto codesOf = [=](auto columns, const uint8_t* smoothed, CannyStrengths<uint16_t> strengths) {
            const uint8x8_t pixel = columns.load(smoothed), left = columns.load(smoothed - 1),
                            over = columns.load(smoothed - width);
            const uint8x8_t x = vabd_u8(pixel, left), y = vabd_u8(pixel, over);
            const uint8x8_t isAcross = vcgt_u8(x, vqadd_u8(y, y)), isDown = vcgt_u8(y, vqadd_u8(x, x)),
                            isRising = veor_u8(vclt_u8(pixel, left), vclt_u8(pixel, over));
            const auto wide = [](uint8x8_t mask) {
                return vreinterpretq_u16_s16(vmovl_s8(vreinterpret_s8_u8(mask)));
            };
            const Directions<uint16x8_t> directions = {wide(isAcross), wide(isDown), wide(isRising)};
            const auto [above, beside, below] = strengths;
            const uint16x8_t here = columns.load(beside),
                             before = directions.choose(columns.load(beside - 1), columns.load(above),
                                                        columns.load(above + 1), columns.load(above - 1)),
                             after = directions.choose(columns.load(beside + 1), columns.load(below),
                                                       columns.load(below - 1), columns.load(below + 1));
            const uint8x8_t isLargest = vmovn_u16(
                                vandq_u16(vcgeq_u16(here, vmaxq_u16(after, least)), vcgtq_u16(here, before))),
                            isStrong = vmovn_u16(vcgeq_u16(here, enough));
            // Assembles a CannyCode from masks: vsli keeps the lowest bits, and fills those above them from
            // the next mask.
            uint8x8_t code = vsli_n_u8(isAcross, isDown, 1);
            code = vsli_n_u8(code, isRising, 2);
            code = vsli_n_u8(code, isStrong, 3);
            code = vsli_n_u8(code, vdup_n_u8(1), 4);
            return vand_u8(code, isLargest);
        };
        // First writes 255 where a strength reaches the low threshold, else 0. Blocks of zeros are finished.
        if (!moveBlocks<8>(
                n, [=](size_t x) { return vmovn_u16(vcgeq_u16(vld1q_u16(strengths.here + x), least)); },
                [=](size_t x, uint8x8_t mask) { vst1_u8(codes + x, mask); }))
            return inColumnEnds<8>(
                n, [=](auto columns) { columns.store(codes, codesOf(columns, smoothed, strengths)); });
        eachMarkedBlock<8>(codes, n, [=](size_t x) {
            vst1_u8(codes + x, codesOf(Columns<8>{0}, smoothed + x, strengths + x));
        });
    }
};

uint32_t fractionOf(uint32_t strongest, uint32_t fraction)
{
    return fraction * fraction * strongest >> 16;
}

} // namespace

void nmbFilterCanny3x3u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstStride, int32_t low, int32_t high)
{
    nmbFilterCanny3x3u8_v3V(src, srcWidth, srcHeight, srcStride, dst, dstStride, nullptr, nullptr, 0, low,
                            high);
}

void nmbFilterCanny3x3u8_v3V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride, int16_t* gx, int16_t* gy, uint32_t gradStride,
                             int32_t low, int32_t high)
{
    detectOnSmoothed<SmoothedSteps>(nullptr, fractionOf, src, srcWidth, srcHeight, srcStride, dst, dstStride,
                                    gx, gy, gradStride, low, high);
}

// ---- Edges from Sobel derivatives

namespace {

Directions<uint16x8_t> directionsOf(int16x8_t x, int16x8_t y)
{
    // Compares down / across with the tangents of 22.5 and 67.5 degrees. The comparisons are exact although
    // the product is rounded down, and although 32767 stands for the absolute value of -32768.
    const int16x8_t across = vqabsq_s16(x);
    const uint16x8_t down = vreinterpretq_u16_s16(vabsq_s16(y)),
                     flat = vreinterpretq_u16_s16(vqdmulhq_n_s16(across, cannyTangent)),
                     twice = vreinterpretq_u16_s16(vaddq_s16(across, across));
    return {vcleq_u16(down, flat), vcgtq_u16(down, vqaddq_u16(flat, twice)),
            vcltq_s16(veorq_s16(x, y), vdupq_n_s16(0))};
}

// Returns the CannyMark of each pixel, as CannyStrengths::markOf() does, in the lowest byte of its lane.
template <class V, class Strength>
V marksOf(CannyStrengths<Strength> strengths, const Directions<V>& directions, V low, V high)
{
    const auto at = [](const Strength* from) { return load<16 / sizeof(Strength)>(from); };
    const auto [above, here, below] = strengths;
    const V strength = at(here),
            before = directions.choose(at(here - 1), at(above), at(above + 1), at(above - 1)),
            after = directions.choose(at(here + 1), at(below), at(below - 1), at(below + 1));
    // Of two equal strengths in a row or column the first one is the maximum; of two on a diagonal neither
    // is. Masks are -1: subtracting isStraight turns "greater" into "greater or equal".
    V isStraight = directions.isFlat | directions.isSteep;
    const V isLargest =
        (V)(strength > __builtin_elementwise_max(before, low)) & (V)(strength - isStraight > after);
    return isLargest & ((V)(strength > high) | Strength(weakEdge));
}

template <class V, class Strength>
uint8x8_t marksOfEight(CannyStrengths<Strength> strengths, const Directions<uint16x8_t>& directions, V low,
                       V high)
{
    if constexpr (sizeof(Strength) == 2) {
        return vmovn_u16(marksOf<uint16x8_t>(strengths, directions, low, high));
    } else {
        const auto four = [=](size_t i, auto half) {
            const auto wide = [=](uint16x8_t mask) {
                return vreinterpretq_u32_s32(vmovl_s16(half(vreinterpretq_s16_u16(mask))));
            };
            const Directions<uint32x4_t> wider = {wide(directions.isFlat), wide(directions.isSteep),
                                                  wide(directions.isRising)};
            return vmovn_u32(marksOf<uint32x4_t>(strengths + i, wider, low, high));
        };
        return vmovn_u16(vcombine_u16(four(0, [](int16x8_t v) { return vget_low_s16(v); }),
                                      four(4, [](int16x8_t v) { return vget_high_s16(v); })));
    }
}

// Whether each of eight strengths is above the low threshold.
uint8x8_t areAbove(const uint16_t* strengths, uint16x8_t low)
{
    return vmovn_u16(vcgtq_u16(vld1q_u16(strengths), low));
}
uint8x8_t areAbove(const uint32_t* strengths, uint32x4_t low)
{
    return vmovn_u16(vcombine_u16(vmovn_u32(vcgtq_u32(vld1q_u32(strengths), low)),
                                  vmovn_u32(vcgtq_u32(vld1q_u32(strengths + 4), low))));
}

struct DerivativeSteps {
    static constexpr auto* threshold = nmbFilterThresholdu8V;

    static nmbResult derive(const DerivedImage& image, int32_t kernelSize, size_t top, size_t bottom)
    {
        deriveRowsV(image, size_t(kernelSize), top, bottom);
        return NIMBRO_RESULT_OK;
    }

    template <class Strength>
    static void strengths(size_t n, Strength* to, const int16_t* gx, const int16_t* gy, bool squared)
    {
        const auto write = [=](auto strengthsOf) {
            // Absolute values are read as unsigned numbers, since that of -32768 is 32768.
            inVectors<8, 1, 0>([=](int16x8_t x, int16x8_t y) {
                return strengthsOf(vreinterpretq_u16_s16(vabsq_s16(x)), vreinterpretq_u16_s16(vabsq_s16(y)));
            })(n, to, gx, gy);
        };
        const auto inHalves = [=](auto strengthsOf) {
            write([=](uint16x8_t x, uint16x8_t y) {
                return uint32x4x2_t{{strengthsOf(vget_low_u16(x), vget_low_u16(y)),
                                     strengthsOf(vget_high_u16(x), vget_high_u16(y))}};
            });
        };
        if constexpr (sizeof(Strength) == 2)
            write([](uint16x8_t x, uint16x8_t y) { return vaddq_u16(x, y); });
        else if (squared)
            inHalves([](uint16x4_t x, uint16x4_t y) { return vmlal_u16(vmull_u16(x, x), y, y); });
        else
            inHalves([](uint16x4_t x, uint16x4_t y) { return vaddl_u16(x, y); });
    }

    template <class Strength>
    static void mark(size_t n, uint8_t* marks, CannyStrengths<Strength> strengths, const int16_t* gx,
                     const int16_t* gy, CannyThresholds thresholds)
    {
        using V = Vector<Strength, 16 / sizeof(Strength)>;
        const V low = Strength(thresholds.low) - V{}, high = Strength(thresholds.high) - V{};
        // First writes 255 where a strength is above the low threshold, else 0. Blocks of zeros are finished.
        moveBlocks<8>(
            n, [=](size_t x) { return areAbove(strengths.here + x, low); },
            [=](size_t x, uint8x8_t mask) { vst1_u8(marks + x, mask); });
        eachMarkedBlock<8>(marks, n, [=](size_t x) {
            const auto directions = directionsOf(vld1q_s16(gx + x), vld1q_s16(gy + x));
            vst1_u8(marks + x, marksOfEight(strengths + x, directions, low, high));
        });
    }
};

} // namespace

nmbResult nmbFilterCannyu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            int32_t kernelSize, int32_t low, int32_t high, uint32_t normType, uint8_t* dst,
                            uint32_t dstStride, int16_t* gx, int16_t* gy, uint32_t gradStride)
{
    if (srcWidth < 16)
        return nmbFilterCannyu8C(src, srcWidth, srcHeight, srcStride, kernelSize, low, high, normType, dst,
                                 dstStride, gx, gy, gradStride);
    return detectOnDerivatives<DerivativeSteps>(src, srcWidth, srcHeight, srcStride, kernelSize, low, high,
                                                normType, dst, dstStride, gx, gy, gradStride);
}
