// Correlates bytes with a kernel of small taps, in 16-bit lanes, which takes half as many instructions as in
// 32-bit lanes. If a sum may not fit 16 bits with a sign, positive and negative products are summed apart, in
// unsigned lanes, and subtracted in 32 bits.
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
        uint32_t positive = 0, negative = 0;
        for (size_t i = 0; i < height; ++i) {
            auto tap = taps(i);
            for (size_t j = 0; j < width; ++j, ++tap) {
                const auto weight = uint32_t(std::abs(*tap));
                (*tap > 0 ? positive : negative) += weight;
                if (weight > UINT8_MAX || std::max(positive, negative) > UINT16_MAX / 255)
                    return;
            }
        }
        fitsSign_ = positive + negative <= INT16_MAX / 255;
        isReady_ = columns >= leastColumns && height * width <= mostTaps;
        if (!isReady_)
            return;
        const auto list = [&](int sign) {
            for (size_t i = 0; i < height; ++i) {
                auto tap = taps(i);
                for (size_t j = 0; j < width; ++j, ++tap)
                    if (sign * *tap > 0)
                        *end_++ = {i * stride + j, uint8_t(sign * *tap)};
            }
        };
        list(1);
        negative_ = end_;
        list(-1);
    }
    ByteKernel(const ByteKernel&) = delete;

    // True if weigh() may be called. It takes rows of 24 results or more, and up to 121 taps from -255 to
    // 255. The positive taps may add up to 257 at most, and the negative ones to -257.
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
        for (; x + 32 <= n; x += 32)
            weighBlock<2>(to + x, from + x, finish);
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
    static constexpr size_t mostTaps = 121, leastColumns = 24;

    // Weighs 16 * count neighbouring windows with the taps from "tap" to before "end". For eight of them at a
    // time, step(sum, pixels, weight) returns sum + pixels * weight, or for negative taps sum - pixels *
    // weight. "from" is the upper left pixel of the first window.
    template <size_t count, class Step>
    static void add(const Tap* tap, const Tap* end, const uint8_t* from, uint16x8x2_t (&sums)[count],
                    Step step)
    {
        for (; tap != end; ++tap) {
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
        uint16x8x2_t sums[count] = {};
        add(taps_, negative_, from, sums, plus);
        if (fitsSign_) {
            add(negative_, end_, from, sums, minus);
            for (size_t i = 0; i < count; ++i)
                store<16>(to + 16 * i, finish(ShortSums{vreinterpretq_s16_u16(sums[i].val[0]),
                                                        vreinterpretq_s16_u16(sums[i].val[1])}));
            return;
        }
        uint16x8x2_t negative[count] = {};
        add(negative_, end_, from, negative, plus);
        const auto difference = [](uint16x4_t a, uint16x4_t b) {
            return vreinterpretq_s32_u32(vsubl_u16(a, b));
        };
        for (size_t i = 0; i < 2 * count; ++i) {
            const uint16x8_t a = sums[i / 2].val[i % 2], b = negative[i / 2].val[i % 2];
            store<8>(to + 8 * i, finish(LongSums{difference(vget_low_u16(a), vget_low_u16(b)),
                                                 difference(vget_high_u16(a), vget_high_u16(b))}));
        }
    }

    Tap taps_[mostTaps];
    Tap *negative_ = taps_, *end_ = taps_; // first the positive taps, from negative_ on the negative ones
    bool isReady_ = false, fitsSign_ = false;
};

} // namespace nmb::filters
