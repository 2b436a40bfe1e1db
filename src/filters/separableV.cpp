/*
 * Vector variant of the separable convolution: it supplies convolveSeparable() with sums down the
 * columns and along the row, and picks the type that weighV() adds up in by the bits that the sums
 * need.
 */
#include "filters/separable.h"

#include "filters/weighV.h"

using namespace nmb::filters;

namespace {

// Adds up the products for 4 neighbouring results along a row of column sums that have 32 bits.
struct WideSums {
    static constexpr size_t size = 4, groups = 4;
    int32x4_t all = {};

    // Only the low 32 bits are kept, so sums wrap as in the portable variant.
    void add(int32x4_t sums, int16_t tap) { all = vmlaq_n_s32(all, sums, tap); }
};

struct SeparableSums {
    // All sums fit 16 bits, whatever the pixels are, so no tap is beyond 128.
    template <class Rows>
    static void down(size_t n, int16_t* to, Rows rows, const int16_t* taps, size_t count)
    {
        weighV<ShortSums>(n, to, rows, count, 1, packedTaps(taps, 1), [](const ShortSums& sums) {
            return int16x8x2_t{{sums.low, sums.high}};
        });
    }
    template <class Rows>
    static void down(size_t n, int32_t* to, Rows rows, const int16_t* taps, size_t count)
    {
        weighV<LongSums>(n, to, rows, count, 1, packedTaps(taps, 1), asTheyAre);
    }

    static void across(size_t n, int16_t* to, const int16_t* line, const int16_t* taps, size_t count,
                       bool fits)
    {
        const auto one = [=](size_t) { return line; };
        if (fits)
            weighV<SumsOfShorts>(n, to, one, 1, count, packedTaps(taps, count),
                                 [](const SumsOfShorts& sums) { return sums.all; });
        else
            weighV<LongSums>(n, to, one, 1, count, packedTaps(taps, count), saturated);
    }
    // The flag is ignored: with column sums of 32 bits it is true only if all row taps are 0, and
    // saturation doesn't change such sums.
    static void across(size_t n, int16_t* to, const int32_t* line, const int16_t* taps, size_t count, bool)
    {
        weighV<WideSums>(
            n, to, [=](size_t) { return line; }, 1, count, packedTaps(taps, count),
            [](const WideSums& sums) { return vqmovn_s32(sums.all); });
    }
};

} // namespace

// With false, the last half of a symmetric kernel counts. If taps 1 2 3 are passed as symmetric,
// the interior is filtered with 3 2 3 here, but with 1 2 1 in the portable variant.
NMB_CONVOLVE_SEPARABLE(nmbFilterConvSepMxNs16V, false)
