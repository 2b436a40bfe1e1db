// Source positions for nmbScaleDownNNu8
#pragma once

#include "resampling/exported.h"

#include <algorithm>
#include <bit>

namespace nmb::resampling {

// For n up to 0xFFFF: the index of the highest set bit plus 1, or 0 for n = 0
inline int32_t usedBits(uint32_t n)
{
    return std::bit_width(n);
}
// For n up to 0xFFFF: the number of trailing zero bits, or 15 for n = 0
inline int32_t trailingZeros(uint32_t n)
{
    return std::countr_zero(n | 1 << 15);
}

// The step from one pixel of the result to the next, src / dst, as (src >> srcZeros) * inverse: a fixed-point
// number. How many fractional bits it has depends on the sizes, and it is rounded. Sizes must fit 16 bits.
struct NearestStep {
    int32_t srcZeros, dstZeros; // trailing zeros of src and dst
    int32_t split, precision;
    uint32_t odd;     // dst without its factors of 2
    uint32_t inverse; // 2^precision / odd, rounded to the nearest integer. Undefined unless fits().

    // The bits that i * src needs at most for a pixel i of the result, if src is first divided by its largest
    // power of two. What is left of 32 bits becomes the fraction of the step. If an axis needs 17 bits or
    // more, i is split on both axes: its upper and its lower bits are multiplied by the step separately.
    static int32_t bits(uint32_t src, uint32_t dst)
    {
        return usedBits(src) + usedBits(dst) - trailingZeros(src);
    }
    static constexpr int32_t mostBits = 16;

    NearestStep(uint32_t src, uint32_t dst, bool isSplit)
        : srcZeros(trailingZeros(src)), dstZeros(trailingZeros(dst)),
          split(isSplit ? (usedBits(dst) + 1) / 2 : 0),
          precision(32 - bits(src, dst) + (isSplit ? usedBits(dst) / 2 : 0)), odd(dst >> dstZeros),
          // A double's quotient of 32-bit integers is exact once truncated. Many ARMv7 processors have no
          // instruction to divide integers.
          inverse(static_cast<uint32_t>(static_cast<double>((1u << (precision & 31)) + odd / 2) / odd))
    {
    }

    // False if the step would have too few or too many fractional bits.
    bool fits() const { return precision >= 12 && precision <= 31; }

    // The rounding error of "inverse", times odd
    int32_t error() const { return static_cast<int32_t>(inverse * odd - (1u << (precision & 31))); }
};

// Source positions along one axis: i * src / dst, calculated with a NearestStep. So positions can be some
// pixels too low or too high, and even where src is a small multiple of dst, one pixel too low. Results must
// keep these errors.
class NearestSteps {
public:
    static int32_t bits(uint32_t src, uint32_t dst)
    {
        return isExact(src, dst) ? 0 : NearestStep::bits(src, dst);
    }

    NearestSteps(uint32_t src, uint32_t dst, bool isSplit) : src_(src), dst_(dst), exact_(isExact(src, dst))
    {
        if (exact_)
            return;
        const NearestStep step(src, dst, isSplit);
        fits_ = step.fits();
        if (!fits_)
            return;
        split_ = step.split;
        step_ = (src >> step.srcZeros) * step.inverse;
        shift_ = static_cast<uint32_t>(step.dstZeros - step.srcZeros - step.split + step.precision) & 255;
        // The step's rounding error grows along the row. Where it moves the last position by more than 4
        // source pixels, each position is calculated by a division instead.
        const int64_t ahead = int64_t((dst - 1) * src) - int64_t(position(dst - 1)) * dst;
        exact_ = ahead >= 5 * int64_t(dst) || ahead < -4 * int64_t(dst);
    }

    // False for sizes whose step has too few or too many fractional bits. Then nothing is scaled.
    bool fits() const { return fits_; }

    uint32_t operator()(uint32_t i) const
    {
        if (exact_)
            return static_cast<uint32_t>(uint64_t(i) * src_ / dst_);
        return std::min(src_ - 1, position(i));
    }

    // Whether (*this)(i) is the smaller one of the last source pixel and the low 16 bits of i * step() >>
    // shift().
    bool isEven() const { return !exact_ && !split_; }
    uint32_t step() const { return step_; }
    uint32_t shift() const { return shift_; }

private:
    // The source pixel for pixel i of the result, calculated with the rounded step. It can lie behind the
    // source's last pixel.
    uint32_t position(uint32_t i) const
    {
        const uint32_t low = (1u << split_) - 1;
        const uint32_t fixed =
            split_ ? (i >> split_ & 255) * step_ + ((i & low & 255) * step_ >> split_) : i * step_;
        return shift_ < 32 ? fixed >> shift_ & 0xFFFF : 0;
    }

    static bool isExact(uint32_t src, uint32_t dst) { return src > 0xFFFF || dst > 0xFFFF; }

    uint32_t src_, dst_, step_ = 0, shift_ = 0;
    int32_t split_ = 0;
    bool exact_, fits_ = true;
};

struct NearestMap {
    NearestSteps columns, rows;

    NearestMap(uint32_t srcWidth, uint32_t srcHeight, uint32_t dstWidth, uint32_t dstHeight)
        : NearestMap(srcWidth, srcHeight, dstWidth, dstHeight,
                     std::max(NearestSteps::bits(srcWidth, dstWidth),
                              NearestSteps::bits(srcHeight, dstHeight)) > NearestStep::mostBits)
    {
    }

private:
    NearestMap(uint32_t srcWidth, uint32_t srcHeight, uint32_t dstWidth, uint32_t dstHeight, bool isSplit)
        : columns(srcWidth, dstWidth, isSplit), rows(srcHeight, dstHeight, isSplit)
    {
    }
};

} // namespace nmb::resampling
