// Source positions for nmbScaleDownNNu8
#pragma once

#include "resampling/exported.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace nmb::resampling {

// Source positions along one axis: i * src / dst in fixed point. The number of fractional bits depends on the
// sizes, and the step is rounded. So positions can be some pixels too low or too high, and even where src is
// a small multiple of dst, one pixel too low. Results must keep these errors.
class NearestSteps {
public:
    // The bits that i * src needs at most for a pixel i of the result, if src is first divided by its largest
    // power of two. What is left of 32 bits becomes the fraction of the step. If an axis needs 17 bits or
    // more, i is split on both axes: its upper and its lower bits are multiplied by the step separately.
    static int32_t bits(uint32_t src, uint32_t dst)
    {
        return isExact(src, dst)
                   ? 0
                   : nmbGetNumBits(low(src)) + nmbGetNumBits(low(dst)) - nmbGetMaxNumTrail0s(low(src));
    }

    NearestSteps(uint32_t src, uint32_t dst, bool isSplit) : src_(src), dst_(dst), exact_(isExact(src, dst))
    {
        if (exact_)
            return;
        const int32_t dstBits = nmbGetNumBits(low(dst)), srcZeros = nmbGetMaxNumTrail0s(low(src)),
                      dstZeros = nmbGetMaxNumTrail0s(low(dst));
        split_ = isSplit ? (dstBits + 1) / 2 : 0;
        precision_ = 32 - bits(src, dst) + (isSplit ? dstBits / 2 : 0);
        if (!fits())
            return;
        const uint32_t odd = dst >> dstZeros;
        step_ = (src >> srcZeros) * (((1u << precision_) + (odd >> 1)) / odd);
        shift_ = static_cast<uint32_t>(dstZeros - srcZeros - split_ + precision_) & 255;
        // The step's rounding error grows along the row. Where it moves the last position by more than 4
        // source pixels, each position is calculated by a division instead.
        const uint32_t last = (dst - 1) * src / dst;
        exact_ = std::abs(static_cast<int32_t>(last - position(dst - 1))) > 4;
    }

    // False for sizes whose step would have too few or too many fractional bits. Then nothing is scaled.
    bool fits() const { return exact_ || (precision_ >= 12 && precision_ <= 31); }

    uint32_t operator()(uint32_t i) const
    {
        if (exact_)
            return static_cast<uint32_t>(uint64_t(i) * src_ / dst_);
        return std::min(src_ - 1, position(i));
    }

    // The step's rounding error, added up over all pixels of the result, in source pixels
    double drift() const
    {
        return exact_ ? 0 : std::ldexp(double(dst_) * step_, -static_cast<int>(shift_ + split_)) - src_;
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
    static uint16_t low(uint32_t size) { return static_cast<uint16_t>(size); }

    uint32_t src_, dst_, step_ = 0, shift_ = 0;
    int32_t split_ = 0, precision_ = 0;
    bool exact_;
};

struct NearestMap {
    NearestSteps columns, rows;

    NearestMap(uint32_t srcWidth, uint32_t srcHeight, uint32_t dstWidth, uint32_t dstHeight)
        : NearestMap(srcWidth, srcHeight, dstWidth, dstHeight,
                     std::max(NearestSteps::bits(srcWidth, dstWidth),
                              NearestSteps::bits(srcHeight, dstHeight)) >= 17)
    {
    }

private:
    NearestMap(uint32_t srcWidth, uint32_t srcHeight, uint32_t dstWidth, uint32_t dstHeight, bool isSplit)
        : columns(srcWidth, dstWidth, isSplit), rows(srcHeight, dstHeight, isSplit)
    {
    }
};

} // namespace nmb::resampling
