/*
 * Portable variant of the separable convolution: it supplies the sums down the columns and along
 * the row that convolveSeparable() asks for, both calculated by weigh().
 */
#include "filters/separable.h"

#include "filters/weigh.h"

using namespace nmb::filters;

namespace {

struct SeparableSums {
    template <class T, class Rows>
    static void down(size_t n, T* to, Rows rows, const int16_t* taps, size_t count)
    {
        // Unsigned sums may wrap and still convert to the right T: in 16 bits, tap -1 times pixel
        // 5 gives 65531, which is -5.
        weigh<std::make_unsigned_t<T>>(n, to, rows, count, 1, packedTaps(taps, 1),
                                       [](auto sum) { return sum; });
    }

    template <class T>
    static void across(size_t n, int16_t* to, const T* line, const int16_t* taps, size_t count, bool fits)
    {
        const auto one = [=](size_t) { return line; };
        if (fits)
            weigh<uint16_t>(n, to, one, 1, count, packedTaps(taps, count), [](uint16_t sum) { return sum; });
        else
            weigh<uint32_t>(n, to, one, 1, count, packedTaps(taps, count), [](uint32_t sum) {
                return std::clamp<int32_t>(static_cast<int32_t>(sum), INT16_MIN, INT16_MAX);
            });
    }
};

} // namespace

NMB_CONVOLVE_SEPARABLE(nmbFilterConvSepMxNs16C, true)
