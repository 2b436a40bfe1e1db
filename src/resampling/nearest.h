// Source positions for nmbScaleDownNNu8
#pragma once

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>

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

// The step from one pixel of the result to the next along one axis: src / dst, calculated with a rounded
// 1 / dst
struct NearestStep {
    uint32_t src, dst;
    bool isValid; // true for a precision of 12 to 31 bits
    double size;
    double drift; // the rounding error, added up over all pixels of the result, in source pixels

    // 1 / dst is rounded to "precision" fractional bits, and one more for each trailing zero of dst.
    NearestStep(uint32_t src, uint32_t dst, int32_t precision)
        : src(src), dst(dst), isValid(precision >= 12 && precision <= 31)
    {
        // 2^(52 - fractional bits). From there to twice that number, doubles have just these fractional bits,
        // so adding it rounds. Doubles are used because many ARMv7 processors have no instruction to divide
        // integers.
        const double large =
            std::bit_cast<double>(uint64_t(1023 + 52 - precision - trailingZeros(dst)) << 52);
        size = src * (1.0 / dst + large - large);
        drift = dst * size - src;
    }

    bool isLarge() const { return (src | dst) >> 16; }

    // True if nmbScaleDownNNu8 returns 1 for these sizes: they fit 16 bits, but the step would need a
    // precision outside 12 to 31 bits. For larger sizes the step isn't used: their positions are exact.
    bool isRefused() const { return !isValid && !isLarge(); }
};

// The steps along both axes
struct NearestMap {
    NearestStep columns, rows;

    NearestMap(uint32_t srcWidth, uint32_t srcHeight, uint32_t dstWidth, uint32_t dstHeight)
        : NearestMap(srcWidth, srcHeight, dstWidth, dstHeight, bits(srcWidth, dstWidth),
                     bits(srcHeight, dstHeight))
    {
    }

private:
    // The bits that i * src needs at most for a pixel i of the result, if src is first divided by its largest
    // power of two. What is left of 32 bits is the precision. Returns 0 for sizes of more than 16 bits,
    // because a precision of 32 isn't valid.
    static int32_t bits(uint32_t src, uint32_t dst)
    {
        return (src | dst) >> 16 ? 0 : usedBits(src) + usedBits(dst) - trailingZeros(src);
    }

    // If either axis needs 17 bits or more, both get a higher precision, by half the bits of their dst.
    static int32_t precision(int32_t bits, int32_t mostBits, uint32_t dst)
    {
        return 32 - bits + (mostBits >= 17 ? usedBits(dst) / 2 : 0);
    }

    NearestMap(uint32_t srcWidth, uint32_t srcHeight, uint32_t dstWidth, uint32_t dstHeight, int32_t across,
               int32_t down)
        : columns(srcWidth, dstWidth, precision(across, std::max(across, down), dstWidth)),
          rows(srcHeight, dstHeight, precision(down, std::max(across, down), dstHeight))
    {
    }
};

// Source positions along one axis: i * src / dst, rounded down, for pixel i of the result. They are multiples
// of the rounded step. So they can be some pixels too low or too high, and even where src is a small multiple
// of dst, one pixel too low. Results must keep these errors.
class NearestSteps {
public:
    // The step mustn't be refused.
    explicit NearestSteps(const NearestStep& step) : src_(step.src), dst_(step.dst)
    {
        if (step.isValid) {
            step_ = static_cast<uint64_t>(step.size * (1ull << fraction));
            // The rounded step is kept, unless it moves the last position by more than 4 pixels.
            if (std::abs(step.drift) < 4 ||
                std::abs(int32_t((dst_ - 1) * src_ / dst_) - int32_t((dst_ - 1) * step_ >> fraction)) <= 4)
                return;
        }
        // Rounded up, so that no position is too low. The error is too small to make one too high.
        step_ = hasStep(src_, dst_) ? (uint64_t(src_) << fraction) / dst_ + 1 : 0;
    }

    uint32_t operator()(uint32_t i) const
    {
        return step_ ? std::min(src_ - 1, static_cast<uint32_t>(i * step_ >> fraction))
                     : static_cast<uint32_t>(uint64_t(i) * src_ / dst_);
    }

    // Whether the source position of pixel i is min(src - 1, i * step() >> fraction).
    static bool hasStep(uint32_t src, uint32_t dst) { return src <= 0xFFFF && dst <= 1 << 24; }
    uint64_t step() const { return step_; }
    static constexpr int fraction = 48;

private:
    uint32_t src_, dst_;
    uint64_t step_;
};

} // namespace nmb::resampling
