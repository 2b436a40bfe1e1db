#include "filters/morphology.h"

#include "core/pointwise.h"
#include "filters/functions.h"

using namespace nmb::filters;

namespace {

// Filters with windows of 3 x 3 pixels. Beyond the border the outermost pixels are repeated, which gives the
// extremes of the pixels inside.
template <class Extreme>
void inSmallWindows(const uint8_t* source, uint32_t width, uint32_t height, uint32_t srcStride,
                    uint8_t* result, uint32_t dstStride)
{
    const Plane src(source, srcStride);
    const Plane dst(result, dstStride);
    constexpr size_t part = 256;
    constexpr auto extreme = extremeOf<Extreme>;
    for (size_t y = 0; y < height; ++y) {
        const uint8_t* const above = src.row(y - (y > 0));
        const uint8_t* const here = src.row(y);
        const uint8_t* const below = src.row(y + (y + 1 < height));
        for (size_t from = 0; from < width; from += part) {
            const size_t n = std::min<size_t>(part, width - from);
            const size_t before = from > 0, after = from + n < width;
            uint8_t columns[part + 2];
            for (size_t x = 1 - before; x < n + 1 + after; ++x)
                columns[x] = extreme(above[from + x - 1], here[from + x - 1], below[from + x - 1]);
            if (!before)
                columns[0] = columns[1];
            if (!after)
                columns[n + 1] = columns[n];
            uint8_t* const to = dst.row(y) + from;
            for (size_t x = 0; x < n; ++x)
                to[x] = extreme(columns[x], columns[x + 1], columns[x + 2]);
        }
    }
}

template <class Extreme>
nmbResult inWindows(uint32_t width, uint32_t height, Plane<const uint8_t> src, uint32_t size,
                    Plane<uint8_t> dst)
{
    const auto extremes = singly(extremeOf<Extreme>);
    return Windows<Extreme, decltype(extremes)>(extremes, width, height, src, size, dst, true).run();
}

} // namespace

NMB_IMAGE_FILTER(nmbFilterDilate3x3u8C, inSmallWindows<Largest>)
NMB_IMAGE_FILTER(nmbFilterErode3x3u8C, inSmallWindows<Smallest>)
NMB_WINDOWS(nmbFilterDilateNxNu8C, Largest)
NMB_WINDOWS(nmbFilterErodeNxNu8C, Smallest)
