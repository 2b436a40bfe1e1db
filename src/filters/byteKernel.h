// Correlates bytes with a kernel of taps that fit bytes but for their sign, in 16-bit lanes, which takes
// fewer instructions than in 32-bit lanes. If a sum may not fit 16 bits with a sign, products are summed in
// groups, in unsigned lanes, and the sums of the groups are added or subtracted in 32 bits.
#pragma once

#include "filters/weighV.h"

#include <cstdlib>

namespace nmb::filters {

class ByteKernel {
public:
    // taps(i)[j] is the tap in row i and column j of the kernel. "stride" is the size of a row of the image
    // in bytes, "columns" the number of results in a row.
    template <class Taps>
    ByteKernel(size_t height, size_t width, Taps taps, size_t stride, size_t columns)
    {
        constexpr uint32_t mostWithSign = INT16_MAX / 255;
        const bool isSuitable = columns >= leastColumns && height * width <= mostTaps;
        uint32_t total = 0;
        for (size_t i = 0; i < height; ++i) {
            auto tap = taps(i);
            for (size_t j = 0; j < width; ++j, ++tap) {
                const auto weight = uint32_t(std::abs(*tap));
                total += weight;
                if (weight > UINT8_MAX || (!isSuitable && total > mostWithSign))
                    return;
            }
        }
        fitsSign_ = total <= mostWithSign;
        isReady_ = isSuitable;
        if (!isReady_)
            return;
        Tap* end = taps_;
        const auto list = [&](int sign, Group* group) {
            *group = {end, end};
            uint32_t sum = 0;
            for (size_t i = 0; i < height; ++i) {
                auto tap = taps(i);
                for (size_t j = 0; j < width; ++j, ++tap) {
                    if (sign * *tap <= 0)
                        continue;
                    const auto weight = uint8_t(sign * *tap);
                    sum += weight;
                    if (sum > UINT16_MAX / 255) {
                        *++group = {end, end};
                        sum = weight;
                    }
                    *end++ = {i * stride + j, weight};
                    group->end = end;
                }
            }
            return group + 1;
        };
        negative_ = list(1, groups_);
        end_ = list(-1, negative_);
    }
    ByteKernel(const ByteKernel&) = delete;

    // True if weigh() may be called. It takes rows of 24 results or more, and up to 121 taps from -255 to
    // 255.
    explicit operator bool() const { return isReady_; }

    // True if a sum of products fits 16 bits with a sign, whatever the pixels are. Also true for some kernels
    // that weigh() doesn't take.
    bool fitsSign() const { return fitsSign_; }

    // Writes n results, where n is the constructor's "columns". "from" is the upper left pixel of the first
    // window. finish(sums) turns the sums of products of neighbouring windows, ShortSums or LongSums, into
    // their results.
    template <class D, class Finish>
    void weigh(size_t n, D* to, const uint8_t* from, Finish finish) const
    {
        size_t x = 0;
        for (; n >= 32 && x + 16 < n; x += 32) {
            const size_t at = std::min(x, n - 32);
            weighBlock<2>(to + at, from + at, finish);
        }
        for (; x < n; x += 16) {
            const size_t at = std::min(x, n - 16);
            weighBlock<1>(to + at, from + at, finish);
        }
    }

private:
    struct Tap {
        size_t offset;  // in the image, in bytes from the window's upper left pixel
        uint8_t weight; // the tap's absolute value
    };
    // Taps of the same sign. Their weights add up to 257 at most, so that sums of products fit 16 bits.
    struct Group {
        const Tap *begin, *end;
    };
    static constexpr size_t mostTaps = 121, leastColumns = 24;

    // Weighs 16 * count neighbouring windows with the taps of a Group. For eight of them at a time, step(sum,
    // pixels, weight) returns sum + pixels * weight, or for negative taps sum - pixels * weight. "from" is
    // the upper left pixel of the first window.
    template <size_t count, class Step>
    static void add(Group group, const uint8_t* from, uint16x8x2_t (&sums)[count], Step step)
    {
        for (const Tap* tap = group.begin; tap != group.end; ++tap) {
            const uint8x8_t weight = vdup_n_u8(tap->weight);
            const uint8_t* const pixels = from + tap->offset;
            for (size_t i = 0; i < count; ++i) {
                const uint8x16_t sixteen = vld1q_u8(pixels + 16 * i);
                sums[i].val[0] = step(sums[i].val[0], vget_low_u8(sixteen), weight);
                sums[i].val[1] = step(sums[i].val[1], vget_high_u8(sixteen), weight);
            }
        }
    }

    template <size_t count, class D, class Finish>
    void weighBlock(D* to, const uint8_t* from, Finish finish) const
    {
        const auto plus = [](uint16x8_t sum, uint8x8_t a, uint8x8_t b) { return vmlal_u8(sum, a, b); };
        const auto minus = [](uint16x8_t sum, uint8x8_t a, uint8x8_t b) { return vmlsl_u8(sum, a, b); };
        uint16x8x2_t positive[count] = {};
        add(groups_[0], from, positive, plus);
        if (fitsSign_) {
            add(*negative_, from, positive, minus);
            for (size_t i = 0; i < count; ++i)
                store<16>(to + 16 * i, finish(ShortSums{vreinterpretq_s16_u16(positive[i].val[0]),
                                                        vreinterpretq_s16_u16(positive[i].val[1])}));
            return;
        }
        uint16x8x2_t negative[count] = {};
        add(*negative_, from, negative, plus);
        uint32x4x2_t sums[2 * count];
#pragma clang loop unroll(full)
        for (size_t i = 0; i < 2 * count; ++i) {
            const uint16x8_t a = positive[i / 2].val[i % 2], b = negative[i / 2].val[i % 2];
            sums[i] = {
                {vsubl_u16(vget_low_u16(a), vget_low_u16(b)), vsubl_u16(vget_high_u16(a), vget_high_u16(b))}};
        }
        const auto addGroups = [&](const Group* group, const Group* end, auto step) {
            for (; group != end; ++group) {
                uint16x8x2_t some[count] = {};
                add(*group, from, some, plus);
                for (size_t i = 0; i < 2 * count; ++i) {
                    const uint16x8_t eight = some[i / 2].val[i % 2];
                    sums[i] = {{step(sums[i].val[0], vget_low_u16(eight)),
                                step(sums[i].val[1], vget_high_u16(eight))}};
                }
            }
        };
        addGroups(groups_ + 1, negative_, [](uint32x4_t a, uint16x4_t b) { return vaddw_u16(a, b); });
        addGroups(negative_ + 1, end_, [](uint32x4_t a, uint16x4_t b) { return vsubw_u16(a, b); });
        for (size_t i = 0; i < 2 * count; ++i)
            store<8>(to + 8 * i, finish(LongSums{vreinterpretq_s32_u32(sums[i].val[0]),
                                                 vreinterpretq_s32_u32(sums[i].val[1])}));
    }

    Tap taps_[mostTaps];
    Group groups_[mostTaps + 2];
    // First the groups of positive taps, from negative_ on those of negative ones. There is at least one of
    // each, which may be empty.
    Group *negative_ = groups_, *end_ = groups_;
    bool isReady_ = false, fitsSign_ = false;
};

} // namespace nmb::filters
