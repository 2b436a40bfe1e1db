#include "features/fast.h"
#include "features/marks.h"
#include "lanes/blocks.h"
#include "lanes/lanes.h"

using namespace nmb::features;

namespace {

constexpr auto lower = [](auto a, auto b) { return __builtin_elementwise_min(a, b); };
constexpr auto upper = [](auto a, auto b) { return __builtin_elementwise_max(a, b); };

// Flags of pixels that may be corners, because of brighter or of darker neighbours.
constexpr uint8_t amongBrighter = 0x0f, amongDarker = 0xf0;

// 16 successive pixels and their neighbours on the circle.
struct Circles {
    const uint8_t* pixels;
    size_t stride;

    uint8x16_t centre() const { return vld1q_u8(pixels); }
    uint8x16_t neighbour(int i) const { return vld1q_u8(pixels + offsetOf(i, stride)); }
};

// Hides the address and the stride from compilers. These would calculate the offsets of all neighbours once,
// and load them from memory for each block, which is slower.
Circles hidden(Circles circles)
{
    asm("" : "+r"(circles.pixels), "+r"(circles.stride));
    return circles;
}

// Quick test: returns the flags of pixels that may be corners, 0 for others. A corner's run of neighbours
// covers more than half of the circle, so it contains at least one end of every diameter. "diameters" are the
// numbers of the neighbours at which the diameters to look at begin.
template <int... diameters>
uint8x16_t mayBeCorners(const Circles& circles, uint8x16_t barrier)
{
    uint8x16_t brighter = vdupq_n_u8(255), darker = vdupq_n_u8(0);
    const auto look = [&](int i) {
        const uint8x16_t a = circles.neighbour(i), b = circles.neighbour(i + 8);
        brighter = lower(brighter, upper(a, b));
        darker = upper(darker, lower(a, b));
    };
    (look(diameters), ...);
    const uint8x16_t centre = circles.centre();
    return vsliq_n_u8(vcgtq_u8(brighter, vqaddq_u8(centre, barrier)),
                      vcltq_u8(darker, vqsubq_u8(centre, barrier)), 4);
}

// The value of the best run, where a run is only as good as its worst neighbour. With min as "worse" and max
// as "better" this is the largest value that all neighbours of some run reach; the other way round it is the
// smallest value that no neighbour of some run exceeds. The runs that begin at the neighbours 2 * i and
// 2 * i + 1 differ only in one neighbour: the first has 2 * i, the second 2 * i + Run. The better of these
// two neighbours gives the better run, so only one run is calculated for both.
template <int Run, class Worse, class Better>
uint8x16_t bestRun(const Circles& circles, Worse worse, Better better)
{
    uint8x16_t two[8], four[8], best;
    for (int i = 0; i < 8; ++i)
        two[i] = worse(circles.neighbour(2 * i + 1), circles.neighbour(2 * i + 2));
    for (int i = 0; i < 8; ++i)
        four[i] = worse(two[i], two[(i + 1) % 8]);
    // The neighbours are loaded once more, as there are too few registers to keep them.
    Circles again = hidden(circles);
    for (int i = 0; i < 8; ++i) {
        uint8x16_t inner = worse(four[i], four[(i + 2) % 8]);
        if (Run == 10)
            inner = worse(inner, again.neighbour(2 * i + 9));
        const uint8x16_t run = worse(inner, better(again.neighbour(2 * i), again.neighbour(2 * i + Run)));
        best = i ? better(best, run) : run;
    }
    return best;
}

template <int Run>
struct VectorSearch {
    template <class Add>
    void operator()(const uint8_t* row, InnerRange columns, const Ring& ring, int32_t barrier,
                    Add&& add) const
    {
        if (columns.end - columns.begin < 16)
            return PixelwiseSearch<Run>()(row, columns, ring, barrier, add);
        const auto markPart = [=, &ring](uint32_t begin, uint32_t n, uint8_t* marks) {
            const uint8_t* const pixels = row + begin;
            if (n >= 16)
                mark(pixels, n, ring.stride, vdupq_n_u8(uint8_t(barrier)), marks);
            else
                for (uint32_t i = 0; i < n; ++i)
                    marks[i] = isCorner<Run>(pixels + i, ring, barrier) ? 255 : 0;
        };
        eachMarkedColumn(columns.begin, columns.end, markPart, add);
    }

    // Marks the corners among n pixels: all blocks get the quick test, and those that pass it the full one.
    [[gnu::noinline]] static void mark(const uint8_t* pixels, uint32_t n, size_t stride, uint8x16_t barrier,
                                       uint8_t* marks)
    {
        moveBlocks<16, 2>(
            n,
            [=](size_t i) {
                return mayBeCorners<0, 4>(Circles{pixels + i, stride}, barrier);
            },
            [=](size_t i, uint8x16_t flags) { vst1q_u8(marks + i, flags); });
        uint16_t marked[columnsPerPart / 16 + 1];
        size_t count = 0;
        coverBlocks<16>(0, n, [&](size_t i) {
            if (!nmb::eitherOf<16>(marks + i))
                return;
            const Circles circles = hidden(Circles{pixels + i, stride});
            vst1q_u8(marks + i,
                     vandq_u8(vld1q_u8(marks + i), mayBeCorners<1, 2, 3, 5, 6, 7>(circles, barrier)));
            marked[count++] = static_cast<uint16_t>(i);
        });
        for (size_t k = 0; k < count; ++k) {
            const size_t i = marked[k];
            const nmb::Marks any = nmb::eitherOf<16>(marks + i);
            if (!any)
                continue;
            const Circles circles = hidden(Circles{pixels + i, stride});
            uint8x16_t areCorners = vdupq_n_u8(0);
            if (any & nmb::inEach(amongBrighter))
                areCorners =
                    vcgtq_u8(bestRun<Run>(circles, lower, upper), vqaddq_u8(circles.centre(), barrier));
            if (any & nmb::inEach(amongDarker))
                areCorners = vorrq_u8(areCorners, vcltq_u8(bestRun<Run>(circles, upper, lower),
                                                           vqsubq_u8(circles.centre(), barrier)));
            vst1q_u8(marks + i, areCorners);
        }
    }
};

// Unlike the portable variant, this one also accepts masks with a byte for each pixel.
BitMask maskOf(const uint8_t* bits, uint32_t maskWidth, uint32_t maskHeight, uint32_t width, uint32_t height)
{
    BitMask mask(bits, maskWidth, maskHeight, width, height);
    mask.allowWide(maskWidth, maskHeight, width, height);
    return mask;
}

// Lane k of the result is lane k + By, modulo 8.
template <int By>
uint8x8_t rotated(uint8x8_t ring)
{
    return vext_u8(ring, ring, By);
}

// The FAST score of one pixel. Works as bestRun(), but with all runs of the pixel in one vector. Lane k of
// "even" holds neighbour 2 * k, lane k of "odd" neighbour 2 * k + 1, and lane k of the results stands for the
// two runs that begin at these.
template <int Run>
uint32_t score(const uint8_t* centre, const int32_t* ringOffsets)
{
    uint8_t ring[16];
    for (int i = 0; i < 16; ++i)
        ring[i] = centre[ringOffsets[i]];
    const uint8x8x2_t halves = vld2_u8(ring);
    const uint8x8_t even = halves.val[0], odd = halves.val[1];

    const auto inner = [&](auto choose) {
        const uint8x8_t two = choose(odd, rotated<1>(even)), four = choose(two, rotated<1>(two)),
                        eight = choose(four, rotated<2>(four));
        return Run == 9 ? eight : choose(eight, rotated<4>(odd));
    };
    const auto min = [](uint8x8_t a, uint8x8_t b) { return vmin_u8(a, b); };
    const auto max = [](uint8x8_t a, uint8x8_t b) { return vmax_u8(a, b); };
    const uint8x8_t last = Run == 9 ? rotated<4>(odd) : rotated<5>(even);
    uint8x8_t above = min(inner(min), max(even, last)), below = max(inner(max), min(even, last));
    for (int i = 0; i < 3; ++i) {
        above = vpmax_u8(above, above);
        below = vpmin_u8(below, below);
    }
    return uint32_t(std::max(vget_lane_u8(above, 0) - *centre, *centre - vget_lane_u8(below, 0)) - 1);
}

} // namespace

uint32_t fast9_corner_scoreV(const uint8_t* centre, const int32_t* ringOffsets, uint32_t)
{
    return score<9>(centre, ringOffsets);
}

uint32_t fast10_corner_scoreV(const uint8_t* centre, const int32_t* ringOffsets, uint32_t)
{
    return score<10>(centre, ringOffsets);
}

NMB_FAST(9, V, VectorSearch, maskOf)
NMB_FAST(10, V, VectorSearch, maskOf)
