#include "resampling/functions.h"
#include "resampling/polyphase.h"

using namespace nmb::resampling;

namespace {

template <size_t Channels>
struct Filter {
    Filter(TapSteps steps, uint32_t srcWidth, uint32_t dstWidth)
        : steps_(steps), dstWidth_(dstWidth), memory_(bytesOfLines<Channels>(srcWidth), unalignedScratch)
    {
    }

    uint8_t* lines() const { return memory_; }

    void down(const uint8_t* const (&rows)[4], const PhaseTaps& taps, uint8_t* const (&lines)[Channels],
              size_t n) const
    {
        for (size_t x = 0; x < n; ++x)
            for (size_t c = 0; c < Channels; ++c) {
                const size_t at = x * Channels + c;
                lines[c][x] = applyTaps(taps, rows[0][at], rows[1][at], rows[2][at], rows[3][at]);
            }
    }

    void across(const uint8_t* const (&lines)[Channels], uint8_t* to) const
    {
        for (uint32_t x = 0; x < dstWidth_; ++x) {
            const TapPosition position = steps_(x);
            for (const uint8_t* line : lines) {
                const uint8_t* at = line + position.first;
                *to++ = applyTaps(position.taps, at[0], at[1], at[2], at[3]);
            }
        }
    }

private:
    TapSteps steps_;
    uint32_t dstWidth_;
    Scratch<uint8_t> memory_;
};

} // namespace

void nmbScaleUpPolyu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                       uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    enlarge<1, Filter<1>>(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
}

void nmbScaleUpPolyInterleaveu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                 uint32_t dstStride)
{
    enlarge<2, Filter<2>>(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
}
