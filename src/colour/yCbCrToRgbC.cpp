#include "colour/yCbCrToRgb.h"
#include "core/assertion.h"

using namespace nmb::colour;

namespace {

struct Portable {
    template <class Layout, Sampling sampling>
    using Rows = nmb::Plane<uint8_t>;

    // Where two pixels share a chroma pair, a width of 1 is logged as an error, but the pixel is converted.
    template <class Layout, int Step, class Chroma, class... Row>
    static void convert(int32_t width, Chroma chroma, Row... rows)
    {
        constexpr int lines[2][3] = {{185, 275, 353}, {510, 599, 676}};
        constexpr int line = lines[std::is_same_v<Chroma, ChromaPairs>][Layout::bytes - 2];
        const auto one = [=](LumaRow row) {
            if (Step == 2 && width < 2)
                logAssertion("src/cpu/nimbroColorC", line, "length > 1");
            convertSingly<Layout, Step>(row.luma, chroma, row.dst, width);
        };
        (one(rows), ...);
    }
};

} // namespace

#define NMB_PLANAR(function, ...) NMB_PLANAR_TO_RGB(function##C, Portable, __VA_ARGS__)
#define NMB_PSEUDO_PLANAR(function, sampling, Layout, ...)                                                   \
    NMB_PSEUDO_PLANAR_TO_RGB(function##C, Portable, sampling, Layout)
#include "colour/yCbCrToRgb.def"
