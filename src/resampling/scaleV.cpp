#include "core/size.h"
#include "lanes/lanes.h"
#include "lanes/numbers.h"
#include "resampling/byTwo.h"
#include "resampling/functions.h"
#include "resampling/lines.h"
#include "resampling/pick.h"
#include "resampling/ratio.h"
#include "resampling/scale.h"
#include "resampling/whole.h"

#include <algorithm>
#include <bit>

using namespace nmb::resampling;

namespace {

struct EightFloats {
    using Weight = float;
    using Line = float;
    static constexpr bool holdsAll = false;
    struct Weights;

    float32x4_t low, high;

    EightFloats(float32x4_t low, float32x4_t high) : low(low), high(high) {}
    explicit EightFloats(uint16x8_t numbers)
        : low(toFloat(vget_low_u16(numbers))), high(toFloat(vget_high_u16(numbers)))
    {
    }
    explicit EightFloats(uint8x8_t bytes) : EightFloats(vmovl_u8(bytes)) {}
    explicit EightFloats(const float* from) : EightFloats(vld1q_f32(from), vld1q_f32(from + 4)) {}

    EightFloats(uint8x8_t near, uint8x8_t far, const float* nearWeights, const float* farWeights)
        : EightFloats(EightFloats(nearWeights) * EightFloats(near) +
                      EightFloats(farWeights) * EightFloats(far))
    {
    }

    friend EightFloats operator*(EightFloats a, EightFloats b)
    {
        return {vmulq_f32(a.low, b.low), vmulq_f32(a.high, b.high)};
    }
    friend EightFloats operator*(EightFloats a, float b)
    {
        return {vmulq_n_f32(a.low, b), vmulq_n_f32(a.high, b)};
    }
    friend EightFloats operator+(EightFloats a, EightFloats b)
    {
        return {vaddq_f32(a.low, b.low), vaddq_f32(a.high, b.high)};
    }

    void store(float* to) const
    {
        vst1q_f32(to, low);
        vst1q_f32(to + 4, high);
    }

    // Returns a function that interpolates eight pixels between two lines.
    static auto mix(float nearWeight, float farWeight)
    {
        return [=](EightFloats near, EightFloats far) {
            return (near * nearWeight + far * farWeight).rounded();
        };
    }

    // Saturates. Numbers can be negative: rounding errors can give the last column of a wide image a negative
    // weight.
    uint8x8_t rounded() const
    {
        const auto half = [](float32x4_t numbers) {
            return vqmovun_s32(toWords(vaddq_f32(numbers, vdupq_n_f32(0.5f))));
        };
        return vqmovn_u16(vcombine_u16(half(low), half(high)));
    }
};

// The weights of eight columns, if they are multiples of 2^-16 that add up to 1. Interpolation with them is
// exact, in floating point as well as in integers, which take less time. Beyond the first 128 source pixels
// all positions are such multiples: a float has no more fractional bits there.
struct EightFloats::Weights {
    uint16_t farWeights[8]; // Q16

    // Returns false if the weights aren't multiples of 2^-16 that add up to 1. "places" are the near pixels'
    // indices into a Stretch (windows.h), or null if there is none.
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

    EightFloats operator()(uint8x8_t near, uint8x8_t far) const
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

// For pickPixels() (pick.h): the index of the source column, or row, in which the centre of each column, or
// row, of the result lies
class CentrePixels {
public:
    CentrePixels(uint32_t src, uint32_t dst) : walk_(src, dst), last_(static_cast<uint16_t>(src - 1)) {}

    void next(uint16_t* to, uint32_t n)
    {
        for (uint32_t i = 0; i < n; i += 8) {
            const EightFloats centres = nextEight(walk_);
            const uint16x8_t pixels = vcombine_u16(truncated(centres.low), truncated(centres.high));
            vst1q_u16(to + i, vminq_u16(pixels, vdupq_n_u16(last_)));
        }
    }

private:
    CentreWalk walk_;
    uint16_t last_;
};

// For pickPixels() (pick.h), to enlarge by a whole factor: the index of each source column, or row, repeated
class RepeatedPixels {
public:
    RepeatedPixels(uint32_t src, uint32_t dst) : times_(dst / src), left_(times_) {}

    void next(uint16_t* to, uint32_t n)
    {
        for (uint32_t i = 0; i < n; ++i, --left_) {
            if (!left_) {
                left_ = times_;
                ++pixel_;
            }
            to[i] = pixel_;
        }
    }

private:
    uint32_t times_, left_;
    uint16_t pixel_ = 0;
};

class RoundedMeans {
public:
    explicit RoundedMeans(uint32_t n)
        : part_(1 / static_cast<float>(n)), shifts_(isPowerOfTwo(n)),
          shift_(vdupq_n_s16(static_cast<int16_t>(-__builtin_ctz(n))))
    {
    }

    uint8x8_t operator()(uint16x8_t sums) const
    {
        return shifts_ ? vmovn_u16(vrshlq_u16(sums, shift_)) : (EightFloats(sums) * part_).rounded();
    }
    uint8x8_t operator()(uint32x4_t low, uint32x4_t high) const
    {
        return (EightFloats(vcvtq_f32_s32(vreinterpretq_s32_u32(low)),
                            vcvtq_f32_s32(vreinterpretq_s32_u32(high))) *
                part_)
            .rounded();
    }

private:
    float part_;
    bool shifts_;
    int16x8_t shift_;
};

// EightFloats neighbouring spans: their weights, and the indices of their first and last pixels in the
// Stretch (windows.h) that starts at source column "begin". "inner" are the indices of the pixels behind the
// first ones, or 255, for which pick() gives 0, if those are the last ones.
struct SpanWindow {
    float firstWeights[8], lastWeights[8];
    uint32_t begin;
    uint8_t first[8], inner[8], last[8];
};

// Averages the source pixels that each pixel of the result covers, as SpanColumns does, but eight spans at a
// time. Their pixels are picked out of a Stretch (windows.h); where eight spans are too wide for it,
// SpanColumns reads them.
class SpanWindows {
public:
    SpanWindows(const SpanColumns& columns, uint32_t srcWidth, SpanWindow* windows)
        : columns_(columns), n_(static_cast<uint32_t>(columns.n)), windows_(windows)
    {
        for (const uint32_t length : {16, 32})
            if (place(length, srcWidth)) {
                length_ = length;
                break;
            }
    }

    template <class Sum>
    void read(Plane<const uint8_t> src, size_t srcWidth, size_t row, size_t rows, Sum* sums,
              const SpannedRow& to) const
    {
        if (!length_ || rows > mostRows / static_cast<size_t>(mostInner_)) {
            if (rows > 1 && rows <= mostRows && sumRows(src, srcWidth, row, rows, sums))
                return columns_.read<Sum>(sums, to);
            return columns_.read(src, srcWidth, row, rows, sums, to);
        }
        const uint8_t* const from = src.row(row);
        if (length_ == 16)
            lookUp<16>(from, src.stride, rows, to);
        else
            lookUp<32>(from, src.stride, rows, to);
    }

    // If only one axis is reduced, the weights of the other one are applied last. This rounds differently
    // from the portable variant.
    void average(const SpannedRows& rows, uint8_t* to) const
    {
        if (!rows.reducesRows)
            averageAcross(rows, to);
        else if (!rows.reducesColumns)
            averageDown(rows, to);
        else if (rows.hasMiddle())
            averageBoth<true>(rows, to);
        else
            averageBoth<false>(rows, to);
    }

private:
    // Writes the sum of the source rows row to row + rows - 1 to "sums". Returns false, with nothing written,
    // for rows that are too short and for sums of 64 bits.
    template <class Sum>
    static bool sumRows(Plane<const uint8_t> src, size_t srcWidth, size_t row, size_t rows, Sum* sums)
    {
        if constexpr (sizeof(Sum) != sizeof(uint32_t))
            return false;
        else
            return coverBlocks<16>(0, srcWidth, [=](size_t x) {
                const uint16x8x2_t columnSums = sumColumns(src.row(row) + x, src.stride, rows);
                for (const size_t half : {0, 1}) {
                    uint32_t* const to = sums + x + 8 * half;
                    vst1q_u32(to, vmovl_u16(vget_low_u16(columnSums.val[half])));
                    vst1q_u32(to + 4, vmovl_u16(vget_high_u16(columnSums.val[half])));
                }
            });
    }

    uint32_t first(uint32_t i) const { return n_ < 8 ? 0 : LookUps::first(n_, i); }

    // Sets all windows, and returns false if a Stretch of this length is too short for one of them.
    bool place(uint32_t length, uint32_t srcWidth)
    {
        bool fits = n_ >= 8 && srcWidth >= length;
        uint8x8_t longest = vdup_n_u8(0);
        for (uint32_t i = 0; i < LookUps::count(n_); ++i) {
            const Span* const spans = columns_.spans + first(i);
            SpanWindow& window = windows_[i];
            const uint32_t begin = fits ? std::min(spans[0].first, srcWidth - length) : 0;
            fits = fits && spans[7].last - begin < length;
            uint16x4_t firsts[2], lasts[2];
            for (size_t half = 0; half < 2; ++half) {
                const uint32x4x4_t four = vld4q_u32(reinterpret_cast<const uint32_t*>(spans + 4 * half));
                firsts[half] = vmovn_u32(vsubq_u32(four.val[0], vdupq_n_u32(begin)));
                lasts[half] = vmovn_u32(vsubq_u32(four.val[1], vdupq_n_u32(begin)));
                vst1q_f32(window.firstWeights + 4 * half, vreinterpretq_f32_u32(four.val[2]));
                vst1q_f32(window.lastWeights + 4 * half, vreinterpretq_f32_u32(four.val[3]));
            }
            const uint8x8_t first = vmovn_u16(vcombine_u16(firsts[0], firsts[1])),
                            last = vmovn_u16(vcombine_u16(lasts[0], lasts[1]));
            window.begin = begin;
            vst1_u8(window.first, first);
            vst1_u8(window.inner, next(first, last));
            vst1_u8(window.last, last);
            longest = vmax_u8(longest, vsub_u8(last, first));
        }
        uint8_t lengths[8];
        vst1_u8(lengths, longest);
        mostInner_ = std::max(*std::max_element(lengths, lengths + 8) - 1, 1);
        return fits;
    }

    // The indices behind "place", or 255 where these have reached the last pixels of their spans
    static uint8x8_t next(uint8x8_t place, uint8x8_t last)
    {
        const uint8x8_t next = vqadd_u8(place, vdup_n_u8(1));
        return vorr_u8(next, vcge_u8(next, last));
    }

    template <size_t Length>
    void lookUp(const uint8_t* from, size_t stride, size_t rows, const SpannedRow& to) const
    {
        const int32_t mostInner = mostInner_;
        each([=](uint32_t x, const SpanWindow& window) {
            const uint8x8_t first = vld1_u8(window.first), inner = vld1_u8(window.inner),
                            last = vld1_u8(window.last);
            const uint8_t* at = from + window.begin;
            uint16x8_t firstSum = vdupq_n_u16(0), innerSum = firstSum, lastSum = firstSum;
            for (size_t row = 0; row < rows; ++row, at += stride) {
                const Stretch<Length> stretch(at);
                firstSum = vaddw_u8(firstSum, stretch.pick(first));
                lastSum = vaddw_u8(lastSum, stretch.pick(last));
                uint8x8_t place = inner;
                innerSum = vaddw_u8(innerSum, stretch.pick(place));
                for (int32_t i = 1; i < mostInner; ++i) {
                    place = next(place, last);
                    innerSum = vaddw_u8(innerSum, stretch.pick(place));
                }
            }
            EightFloats(firstSum).store(to.first + x);
            EightFloats(innerSum).store(to.inner() + x);
            EightFloats(lastSum).store(to.last() + x);
        });
    }

    // averageAcross(), averageDown() and averageBoth() take "rows" by value: the compiler would read a
    // reference again after each byte that is stored.
    void averageAcross(const SpannedRows rows, uint8_t* to) const
    {
        const auto across = [=](const SpannedRow& row, size_t x, const SpanWindow& window) {
            return EightFloats(window.firstWeights) * EightFloats(row.first + x) +
                   EightFloats(row.inner() + x) * rows.innerColumn +
                   EightFloats(window.lastWeights) * EightFloats(row.last() + x);
        };
        if (rows.row.first == rows.row.last)
            write(to, [=](size_t x, const SpanWindow& window) { return across(rows.top, x, window); });
        else
            write(to, [=](size_t x, const SpanWindow& window) {
                return across(rows.top, x, window) * rows.row.firstWeight +
                       across(rows.bottom, x, window) * rows.row.lastWeight;
            });
    }

    void averageDown(const SpannedRows rows, uint8_t* to) const
    {
        const bool hasMiddle = rows.hasMiddle();
        const auto down = [=](size_t at) {
            EightFloats sum = EightFloats(rows.top.first + at) * rows.row.firstWeight;
            if (hasMiddle)
                sum = sum + EightFloats(rows.middle.first + at) * rows.innerRow;
            return sum + EightFloats(rows.bottom.first + at) * rows.row.lastWeight;
        };
        const size_t last = 2 * rows.top.length;
        write(to, [=](size_t x, const SpanWindow& window) {
            return EightFloats(window.firstWeights) * down(x) +
                   EightFloats(window.lastWeights) * down(last + x);
        });
    }

    template <bool hasMiddle>
    void averageBoth(const SpannedRows rows, uint8_t* to) const
    {
        const float inner = rows.innerColumn, top = rows.row.firstWeight, bottom = rows.row.lastWeight;
        write(to, [=](size_t x, const SpanWindow& window) {
            const EightFloats first(window.firstWeights), last(window.lastWeights);
            EightFloats sum = first * top * EightFloats(rows.top.first + x) +
                              EightFloats(rows.top.inner() + x) * top * inner;
            sum = sum + last * top * EightFloats(rows.top.last() + x);
            if constexpr (hasMiddle) {
                const EightFloats sides =
                    first * EightFloats(rows.middle.first + x) + last * EightFloats(rows.middle.last() + x);
                sum = sum + (EightFloats(rows.middle.inner() + x) * (rows.innerRow * inner) +
                             sides * rows.innerRow);
            }
            sum = sum + first * bottom * EightFloats(rows.bottom.first + x);
            sum = sum + EightFloats(rows.bottom.inner() + x) * bottom * inner;
            return sum + last * bottom * EightFloats(rows.bottom.last() + x);
        });
    }

    // Calls eight(x, window) for all windows, where x is the first of a window's eight columns, and stores
    // the eight results of each, rounded.
    template <class Function>
    void write(uint8_t* to, Function eight) const
    {
        if (n_ >= 8)
            return each(
                [=](uint32_t x, const SpanWindow& window) { vst1_u8(to + x, eight(x, window).rounded()); });
        uint8_t few[8];
        vst1_u8(few, eight(0, windows_[0]).rounded());
        copyFew(to, few, n_);
    }

    template <class Function>
    void each(Function function) const
    {
        const uint32_t last = n_ - 8;
        const SpanWindow* window = windows_;
        for (uint32_t x = 0; x < last; x += 8)
            function(x, *window++);
        function(last, *window);
    }

    const SpanColumns columns_;
    const uint32_t n_;
    SpanWindow* const windows_;
    uint32_t length_ = 0;   // length of a Stretch, 16 or 32; 0 if SpanColumns reads the rows instead
    int32_t mostInner_ = 1; // the most pixels between the first and the last of a span, at least 1
};

struct FloatMethod : VectorLines<EightFloats> {
    using VectorLines::VectorLines;
    using Columns = SpanWindows;
    using SpanTable = SpanWindow;
    static uint32_t spanTables(uint32_t width) { return LookUps::count(width); }

    static constexpr auto byTwo = scaleBilinearByTwo;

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

    static void nearest(Plane<const uint8_t> src, uint32_t srcWidth, uint32_t srcHeight, Plane<uint8_t> dst,
                        uint32_t dstWidth, uint32_t dstHeight)
    {
        if (!scaleCentresByRatio(src, srcWidth, srcHeight, dst, dstWidth, dstHeight) &&
            !pick<CentrePixels>(src, srcWidth, srcHeight, dst, dstWidth, dstHeight))
            scaleNearest(src, srcWidth, srcHeight, dst, dstWidth, dstHeight);
    }

    static void whole(Plane<const uint8_t> src, uint32_t srcWidth, uint32_t srcHeight, Plane<uint8_t> dst,
                      uint32_t dstWidth, uint32_t dstHeight)
    {
        if (srcWidth == dstWidth && srcHeight == dstHeight) {
            for (size_t y = 0; y < dstHeight; ++y)
                copyRow(dst.row(y), src.row(y), dstWidth);
            return;
        }
        const bool reduces = srcWidth >= dstWidth && srcHeight >= dstHeight,
                   enlarges = srcWidth <= dstWidth && srcHeight <= dstHeight;
        const bool isDone =
            (reduces && (halveToMeans(src, srcWidth, srcHeight, dst, dstWidth, dstHeight) ||
                         reduceWhole<RoundedMeans>(src, srcWidth / dstWidth, srcHeight / dstHeight, dst,
                                                   dstWidth, dstHeight))) ||
            (enlarges && (scaleCentresByRatio(src, srcWidth, srcHeight, dst, dstWidth, dstHeight) ||
                          pick<RepeatedPixels>(src, srcWidth, srcHeight, dst, dstWidth, dstHeight)));
        if (!isDone)
            scaleWhole(src, srcWidth, srcHeight, dst, dstWidth, dstHeight);
    }

private:
    // Scales by copying single pixels. Returns false, with nothing written, for a source whose columns or
    // rows don't fit 16 bits, and if there is no memory.
    template <class Pixels>
    static bool pick(Plane<const uint8_t> src, uint32_t srcWidth, uint32_t srcHeight, Plane<uint8_t> dst,
                     uint32_t dstWidth, uint32_t dstHeight)
    {
        return srcWidth <= UINT16_MAX && srcHeight <= UINT16_MAX &&
               pickPixels(src, srcWidth, Pixels(srcWidth, dstWidth), Pixels(srcHeight, dstHeight), dst,
                          dstWidth, dstHeight);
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
    return scale<FloatMethod>(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride,
                              interpolation);
}
