#include "filters/sepCorrelation.h"

using namespace nmb::filters;

namespace {

struct Passes {
    template <class... Arguments>
    static void line(Arguments... arguments)
    {
        weighLine(arguments...);
    }

    template <class Rows, class Taps>
    static void fractions(size_t n, int16_t* to, Rows rows, size_t height, size_t width, Taps taps)
    {
        weigh<uint32_t>(n, to, rows, height, width, taps, fromFraction);
    }

    template <class Use>
    static void across(const int16_t* taps, size_t count, int32_t shift, Use use)
    {
        use([=](size_t n, int16_t* to, const uint8_t* pixels) {
            weigh<uint32_t>(
                n, to, [=](size_t) { return pixels; }, 1, count, packedTaps(taps, count),
                scaledTo<int16_t>(shift));
        });
    }
    template <class Rows>
    static void down(size_t n, uint8_t* to, Rows rows, size_t count, const int16_t* taps, int32_t shift)
    {
        weigh<uint32_t>(n, to, rows, count, 1, packedTaps(taps, 1), scaledTo<uint8_t>(shift));
    }
};

} // namespace

NMB_SEPARABLE_CORRELATIONS(C)
