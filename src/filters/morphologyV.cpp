#include "filters/morphology.h"

#include "filters/functions.h"
#include "lanes/fetch.h"
#include "lanes/pointwise.h"

#include <array>

using namespace nmb::filters;

namespace {

struct LargestLanes : Largest {
    using Largest::operator();
    uint8x16_t operator()(uint8x16_t a, uint8x16_t b) const { return vmaxq_u8(a, b); }
};

struct SmallestLanes : Smallest {
    using Smallest::operator();
    uint8x16_t operator()(uint8x16_t a, uint8x16_t b) const { return vminq_u8(a, b); }
};

// Filters an image with windows of 3 x 3 pixels, two rows at a time, as their windows share two rows. Beyond
// the border the outermost pixels are repeated, which doesn't change the extreme of a window.
template <class Extreme>
void inSmallWindows(const uint8_t* source, uint32_t width, uint32_t height, uint32_t srcStride,
                    uint8_t* result, uint32_t dstStride)
{
    const Plane src(source, srcStride);
    const Plane dst(result, dstStride);
    if (width < 16 || height < 2)
        return (Extreme::neutral ? nmbFilterErode3x3u8C : nmbFilterDilate3x3u8C)(
            source, width, height, srcStride, result, dstStride);
    constexpr auto extreme = extremeOf<Extreme>;
    const uint8x16_t outside = vdupq_n_u8(Extreme::neutral);
    for (size_t done = 0; done < height; done += 2) {
        const size_t y = std::min<size_t>(done, height - 2);
        const uint8_t *const first = src.row(y), *const second = src.row(y + 1),
                             *const above = y ? src.row(y - 1) : first,
                             *const below = y + 2 < height ? src.row(y + 2) : second;
        uint8_t* const to[] = {dst.row(y), dst.row(y + 1)};
        // Returns the extremes down the columns from x on, for both rows.
        const auto down = [=](size_t x) {
            const uint8x16_t both = extreme(vld1q_u8(first + x), vld1q_u8(second + x));
            return std::array{extreme(vld1q_u8(above + x), both), extreme(both, vld1q_u8(below + x))};
        };
        const auto write = [=](size_t x, auto left, auto here, auto right) {
            for (size_t i = 0; i < 2; ++i)
                vst1q_u8(to[i] + x, extreme(left[i], here[i], right[i]));
        };
        // Move pixels by one column; "from" has those that follow.
        const auto toRight = [](auto from, auto pixels) {
            return std::array{vextq_u8(from[0], pixels[0], 15), vextq_u8(from[1], pixels[1], 15)};
        };
        const auto toLeft = [](auto pixels, auto from) {
            return std::array{vextq_u8(pixels[0], from[0], 1), vextq_u8(pixels[1], from[1], 1)};
        };
        const std::array beyond = {outside, outside};
        auto here = down(0), left = toRight(beyond, here);
        size_t x = 0;
        for (; x + 48 <= width; x += 32) {
            fetchAhead<32>(second + x);
            fetchAhead<32>(below + x);
            const auto next = down(x + 16), last = down(x + 32);
            write(x, left, here, toLeft(here, next));
            write(x + 16, toRight(here, next), next, toLeft(next, last));
            left = toRight(next, last);
            here = last;
        }
        while (x + 16 < width) {
            write(x, left, here, down(x + 1));
            x = std::min<size_t>(x + 16, width - 16);
            left = down(x - 1);
            here = down(x);
        }
        write(x, left, here, toLeft(here, beyond));
    }
}

template <class Extreme>
nmbResult inWindows(uint32_t width, uint32_t height, Plane<const uint8_t> src, uint32_t size,
                    Plane<uint8_t> dst)
{
    const auto extremes = inVectors<16, 1, 1>(extremeOf<Extreme>);
    return Windows<Extreme, decltype(extremes)>(extremes, width, height, src, size, dst, false).run();
}

} // namespace

NMB_IMAGE_FILTER(nmbFilterDilate3x3u8V, inSmallWindows<LargestLanes>)
NMB_IMAGE_FILTER(nmbFilterErode3x3u8V, inSmallWindows<SmallestLanes>)
NMB_WINDOWS(nmbFilterDilateNxNu8V, LargestLanes)
NMB_WINDOWS(nmbFilterErodeNxNu8V, SmallestLanes)
