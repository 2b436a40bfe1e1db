#include "filters/morphology.h"

#include "filters/functions.h"
#include "lanes/pointwise.h"
#include "lanes/prefetch.h"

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
    const std::array beyond = {outside, outside};
    for (size_t done = 0; done < height; done += 2) {
        const size_t y = std::min<size_t>(done, height - 2);
        const uint8_t *first = src.row(y), *second = src.below(first), *above = y ? first - srcStride : first,
                      *below = y + 2 < height ? src.below(second) : second;
        uint8_t *to = dst.row(y), *toSecond = dst.below(to);
        // Returns the extremes down 16 columns, for both rows.
        const auto down = [&](ptrdiff_t x) {
            const uint8x16_t both = extreme(vld1q_u8(first + x), vld1q_u8(second + x));
            return std::array{extreme(vld1q_u8(above + x), both), extreme(both, vld1q_u8(below + x))};
        };
        const auto next = [&] {
            const auto pixels = down(0);
            for (const uint8_t** row : {&above, &first, &second, &below})
                movePointer(*row, 16);
            return pixels;
        };
        const auto write = [&](auto left, auto here, auto right) {
            vst1q_u8(to, extreme(left[0], here[0], right[0]));
            vst1q_u8(toSecond, extreme(left[1], here[1], right[1]));
            movePointer(to, 16);
            movePointer(toSecond, 16);
        };
        // Move pixels by one column; "from" has those that follow.
        const auto toRight = [](auto from, auto pixels) {
            return std::array{vextq_u8(from[0], pixels[0], 15), vextq_u8(from[1], pixels[1], 15)};
        };
        const auto toLeft = [](auto pixels, auto from) {
            return std::array{vextq_u8(pixels[0], from[0], 1), vextq_u8(pixels[1], from[1], 1)};
        };
        auto here = next(), left = toRight(beyond, here);
        const auto finish = [&](auto following) {
            write(left, here, toLeft(here, following));
            left = toRight(here, following);
            here = following;
        };
        ptrdiff_t rest = width - 16; // columns to the right of "here"
        for (; rest >= 32; rest -= 32) {
            prefetchAhead<32>(second);
            prefetchAhead<32>(below);
            const auto middle = next(), last = next();
            finish(middle);
            finish(last);
        }
        if (rest >= 16) {
            finish(next());
            rest -= 16;
        }
        if (rest) {
            write(left, here, down(-15));
            left = down(rest - 17);
            here = down(rest - 16);
            to += rest - 16;
            toSecond += rest - 16;
        }
        write(left, here, toLeft(here, beyond));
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
