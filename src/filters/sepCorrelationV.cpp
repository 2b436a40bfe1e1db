#include "filters/sepCorrelation.h"

#include "filters/weighV.h"

#include <cstdlib>

using namespace nmb::filters;

namespace {

struct Passes {
    template <class... Arguments>
    static void line(Arguments... arguments)
    {
        weighLineV(arguments...);
    }

    template <class Rows, class Taps>
    static void fractions(size_t n, int16_t* to, Rows rows, size_t height, size_t width, Taps taps)
    {
        const auto finish = [](const LongSums& sums) {
            return vcombine_s16(vrshrn_n_s32(sums.low, 15), vrshrn_n_s32(sums.high, 15));
        };
        weighV<LongSums>(n, to, rows, height, width, taps, finish);
    }

    template <class Use>
    static void across(const int16_t* taps, size_t count, int32_t shift, Use use)
    {
        int total = 0;
        for (size_t i = 0; i < count; ++i)
            total += std::abs(taps[i]);
        const auto one = [](const uint8_t* pixels) { return [=](size_t) { return pixels; }; };
        const auto packed = packedTaps(taps, count);
        const ScaledTo<int16_t> finish(shift);
        // Sums that fit 16 bits, whatever the pixels are, take fewer instructions.
        if (total <= INT16_MAX / UINT8_MAX)
            use([=](size_t n, int16_t* to, const uint8_t* pixels) {
                weighV<ShortSums>(n, to, one(pixels), 1, count, packed, finish);
            });
        else
            use([=](size_t n, int16_t* to, const uint8_t* pixels) {
                if (n < LongSumsTwice::size)
                    weighV<LongSums>(n, to, one(pixels), 1, count, packed, finish);
                else
                    weighV<LongSumsTwice>(n, to, one(pixels), 1, count, packed, inHalves(finish));
            });
    }

    template <class Rows>
    static void down(size_t n, uint8_t* to, Rows rows, size_t count, const int16_t* taps, int32_t shift)
    {
        weighV<LongSums, true>(n, to, rows, count, 1, packedTaps(taps, 1), ScaledTo<uint8_t>(shift));
    }
};

} // namespace

NMB_SEPARABLE_CORRELATIONS(V)
