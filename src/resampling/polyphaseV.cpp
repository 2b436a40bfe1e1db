#include "lanes/blocks.h"
#include "lanes/lanes.h"
#include "resampling/functions.h"
#include "resampling/lookUps.h"
#include "resampling/polyphase.h"

#include <array>

using namespace nmb::resampling;

namespace {

int16x8_t widen(uint8x8_t bytes)
{
    return vreinterpretq_s16_u16(vmovl_u8(bytes));
}

// Calculates eight pixels, each the sum of several source pixels times their taps.
struct TapSums {
    int32x4_t low, high;

    TapSums(int16x8_t pixels, int16x8_t taps)
        : low(vmull_s16(vget_low_s16(pixels), vget_low_s16(taps))),
          high(vmull_s16(vget_high_s16(pixels), vget_high_s16(taps)))
    {
    }

    void add(int16x8_t pixels, int16x8_t taps)
    {
        low = vmlal_s16(low, vget_low_s16(pixels), vget_low_s16(taps));
        high = vmlal_s16(high, vget_high_s16(pixels), vget_high_s16(taps));
    }

    uint8x8_t bytes() const
    {
        return vqmovun_s16(vcombine_s16(vqrshrn_n_s32(low, 9), vqrshrn_n_s32(high, 9)));
    }
};

// The taps for eight neighbouring columns of the result: tap[i] has tap i of each column.
struct WindowTaps {
    int16_t tap[4][8];
};

template <size_t Channels>
class Filter {
public:
    Filter(TapSteps steps, uint32_t srcWidth, uint32_t dstWidth)
        : steps_(steps), dstWidth_(dstWidth),
          memory_({bytesOfLines<Channels>(srcWidth), LookUps::count(dstWidth_), LookUps::count(dstWidth_),
                   dstWidth_},
                  unalignedScratch)
    {
        if (!memory_)
            return;
        taps_ = std::get<1>(memory_.parts());
        uint32_t* const columns = std::get<3>(memory_.parts());
        for (uint32_t x = 0; x < dstWidth_; ++x)
            columns[x] = static_cast<uint32_t>(steps_(x).first) + lineBegin;
        lookUps_ = LookUps(std::get<2>(memory_.parts()), dstWidth_, srcWidth + lineMargin, 3, columns);
        for (uint32_t i = 0; lookUps_ && i < LookUps::count(dstWidth_); ++i)
            for (uint32_t lane = 0; lane < 8; ++lane) {
                const PhaseTaps& phase = steps_(LookUps::first(dstWidth_, i) + lane).taps;
                for (size_t tap = 0; tap < 4; ++tap)
                    taps_[i].tap[tap][lane] = phase.tap[tap];
            }
    }

    uint8_t* lines() const { return memory_ ? std::get<0>(memory_.parts()) : nullptr; }

    void down(const uint8_t* const (&rows)[4], const PhaseTaps& phase, uint8_t* const (&lines)[Channels],
              size_t n) const
    {
        int16x8_t tap[4];
        for (size_t i = 0; i < 4; ++i)
            tap[i] = vdupq_n_s16(phase.tap[i]);
        const auto eight = [&](size_t at) {
            TapSums sums(widen(load<8>(rows[0] + at)), tap[0]);
#pragma clang loop unroll(full)
            for (size_t i = 1; i < 4; ++i)
                sums.add(widen(load<8>(rows[i] + at)), tap[i]);
            return sums.bytes();
        };
        const auto step = [&](size_t x) {
            if constexpr (Channels == 1) {
                vst1_u8(lines[0] + x, eight(x));
            } else {
                const uint8x8x2_t channels = vuzp_u8(eight(2 * x), eight(2 * x + 8));
                vst1_u8(lines[0] + x, channels.val[0]);
                vst1_u8(lines[1] + x, channels.val[1]);
            }
        };
        if (!coverBlocks<8>(0, n, step))
            for (size_t i = 0; i < n * Channels; ++i)
                lines[i % Channels][i / Channels] =
                    applyTaps(phase, rows[0][i], rows[1][i], rows[2][i], rows[3][i]);
    }

    void across(const uint8_t* const (&lines)[Channels], uint8_t* to) const
    {
        const WindowTaps* const windowTaps = taps_;
        const auto read = [=](uint32_t i, uint32_t, uint8x8_t places, const auto&... stretches) {
            const WindowTaps& window = windowTaps[i];
            const auto eight = [&](const auto& stretch) {
                TapSums sums(widen(stretch.pick(places)), vld1q_s16(window.tap[0]));
#pragma clang loop unroll(full)
                for (uint8_t tap = 1; tap < 4; ++tap)
                    sums.add(widen(stretch.pick(vadd_u8(places, vdup_n_u8(tap)))),
                             vld1q_s16(window.tap[tap]));
                return sums.bytes();
            };
            return std::array{eight(stretches)...};
        };
        const auto write = [=](uint32_t x, const std::array<uint8x8_t, Channels>& channels) {
            if constexpr (Channels == 1)
                vst1_u8(to + x, channels[0]);
            else
                vst2_u8(to + 2 * x, (uint8x8x2_t{{channels[0], channels[1]}}));
        };
        if (lookUps_) {
            if constexpr (Channels == 1)
                lookUps_.each(read, write, lines[0] - lineBegin);
            else
                lookUps_.each(read, write, lines[0] - lineBegin, lines[1] - lineBegin);
            return;
        }
        for (uint32_t i = 0; i < dstWidth_ * Channels; ++i) {
            const TapPosition position = steps_(i / Channels);
            const uint8_t* at = lines[i % Channels] + position.first;
            to[i] = applyTaps(position.taps, at[0], at[1], at[2], at[3]);
        }
    }

private:
    TapSteps steps_;
    uint32_t dstWidth_;
    ScratchParts<uint8_t, WindowTaps, LookUp, uint32_t> memory_;
    WindowTaps* taps_ = nullptr;
    LookUps lookUps_;
};

} // namespace

void nmbScaleUpPolyu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                       uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    enlarge<1, Filter<1>>(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
}

void nmbScaleUpPolyInterleaveu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                 uint32_t dstStride)
{
    enlarge<2, Filter<2>>(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
}
