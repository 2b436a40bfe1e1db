#include "features/fast.h"
#include "lanes/lanes.h"

using namespace nmb::features;

namespace {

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

// Pixels that may be corners, because of brighter or of darker neighbours.
struct Candidates {
    uint8x16_t amongBrighter, amongDarker;
};

// Whether there are any in block a, and in block b.
uint32x2_t areAny(const Candidates& a, const Candidates& b)
{
    const auto merged = [](const Candidates& block) {
        const uint8x16_t either = vorrq_u8(block.amongBrighter, block.amongDarker);
        return vorr_u8(vget_low_u8(either), vget_high_u8(either));
    };
    return vreinterpret_u32_u8(vpmax_u8(merged(a), merged(b)));
}

// A corner's run of neighbours covers more than half of the circle, so it contains at least one end of every
// diameter. This looks at those that begin at the neighbours 0, Step, 2 * Step, ...
template <int Step>
Candidates candidates(const Circles& circles, uint8x16_t barrier)
{
    uint8x16_t brighter, darker;
#pragma clang loop unroll(full)
    for (int i = 0; i < 8; i += Step) {
        const uint8x16_t a = circles.neighbour(i), b = circles.neighbour(i + 8), higher = vmaxq_u8(a, b),
                         lower = vminq_u8(a, b);
        brighter = i ? vminq_u8(brighter, higher) : higher;
        darker = i ? vmaxq_u8(darker, lower) : lower;
    }
    const uint8x16_t centre = circles.centre();
    return {vcgtq_u8(brighter, vqaddq_u8(centre, barrier)), vcltq_u8(darker, vqsubq_u8(centre, barrier))};
}

// Rotates the bits of each byte to the right.
template <int By>
uint8x16_t rotated(uint8x16_t bits)
{
    return vsliq_n_u8(vshrq_n_u8(bits, By), bits, 8 - By);
}

// Whether Run successive neighbours are set. Bit i of "even" stands for neighbour 2 * i, bit i of "odd" for
// neighbour 2 * i + 1. The runs that begin at these two differ only in one neighbour at each end, so one test
// finds both.
template <int Run>
uint8x16_t haveRun(uint8x16_t even, uint8x16_t odd)
{
    const uint8x16_t two = vandq_u8(odd, rotated<1>(even)), four = vandq_u8(two, rotated<1>(two)),
                     eight = vandq_u8(four, rotated<2>(four)), ninth = rotated<4>(odd);
    if (Run == 9)
        return vtstq_u8(eight, vorrq_u8(even, ninth));
    return vtstq_u8(vandq_u8(eight, ninth), vorrq_u8(even, rotated<5>(even)));
}

// The full test, for pixels that the quick one found with all diameters: bit i of the result is set if pixel
// i is a corner. Where neighbours may be darker, all pixels are inverted, so that one test does for both. No
// corner was found among brighter and among darker neighbours: its run contains both ends of some diameter.
template <int Run>
uint32x2_t areCorners(const Circles& circles, uint8x16_t barrier, uint8x16_t inverted)
{
    const uint8x16_t limit = vqaddq_u8(veorq_u8(circles.centre(), inverted), barrier);
    // For each pixel a bit for each of its neighbours from 2 * i on: those with even numbers, and the others.
    uint8x16_t even[8], odd[8];
    const auto compare = [&](int i) {
        even[i] = vcgtq_u8(veorq_u8(circles.neighbour(2 * i), inverted), limit);
        odd[i] = vcgtq_u8(veorq_u8(circles.neighbour(2 * i + 1), inverted), limit);
        nmb::computeFirst(even[i], odd[i]);
    };
    compare(7);
    compare(6);
#pragma clang loop unroll(full)
    for (int i = 6; i >= 0; --i) {
        if (i)
            compare(i - 1);
        even[i] = vsliq_n_u8(even[i], even[i + 1], 1);
        odd[i] = vsliq_n_u8(odd[i], odd[i + 1], 1);
        nmb::computeFirst(even[i], odd[i]);
    }
    static constexpr uint8_t bitOf[16] = {1, 2, 4, 8, 16, 32, 64, 128, 1, 2, 4, 8, 16, 32, 64, 128};
    const uint8x16_t set = vandq_u8(haveRun<Run>(even[0], odd[0]), vld1q_u8(bitOf));
    const uint8x8_t pairs = vpadd_u8(vget_low_u8(set), vget_high_u8(set)), fours = vpadd_u8(pairs, pairs);
    return vreinterpret_u32_u64(vshr_n_u64(vreinterpret_u64_u8(vpadd_u8(fours, fours)), 48));
}

template <int Run>
struct VectorSearch {
    template <class Add>
    void operator()(const uint8_t* row, InnerRange columns, const Ring& ring, int32_t barrier,
                    Add&& add) const
    {
        if (columns.end - columns.begin < 16)
            return PixelwiseSearch<Run>()(row, columns, ring, barrier, add);
        for (; columns.begin < columns.end; columns.begin += 16 * maxBlocks)
            if (!searchPart(row, columns, ring.stride, vdupq_n_u8(uint8_t(barrier)), add))
                return;
    }

private:
    static constexpr uint32_t maxBlocks = 64;

    // Searches up to maxBlocks blocks of 16 pixels. Results of the tests go through memory, as moving them to
    // core registers takes long. Returns false if "add" did so.
    template <class Add>
    static bool searchPart(const uint8_t* row, InnerRange columns, size_t stride, uint8x16_t barrier,
                           Add&& add)
    {
        // The last block may overlap the one before it.
        const auto columnOf = [=](uint32_t block) {
            return std::min(columns.begin + 16 * block, columns.end - 16);
        };
        const auto circlesOf = [=](uint32_t block) { return Circles{row + columnOf(block), stride}; };
        const uint32_t blocks = std::min(maxBlocks, (columns.end - columns.begin + 15) / 16);
        // For each block whether it may have corners, and in the end which of its pixels are corners.
        uint32_t corners[maxBlocks];
        for (uint32_t i = 0; i < blocks; i += 2) {
            nmb::prefetchAhead<32>(row + 3 * stride + columnOf(i));
            vst1_u32(corners + i,
                     areAny(candidates<4>(circlesOf(i), barrier), candidates<4>(circlesOf(i + 1), barrier)));
        }
        uint8x16_t inverted[maxBlocks];
        uint32_t tested[maxBlocks], n = 0;
        for (uint32_t i = 0; i < blocks; ++i)
            if (corners[i]) {
                const Candidates found = candidates<1>(hidden(circlesOf(i)), barrier);
                vst1_lane_u32(corners + i, areAny(found, found), 0);
                inverted[n] = found.amongDarker;
                tested[n++] = i;
            }
        for (uint32_t k = 0; k < n; ++k)
            if (const uint32_t i = tested[k]; corners[i])
                vst1_lane_u32(corners + i, areCorners<Run>(hidden(circlesOf(i)), barrier, inverted[k]), 0);
        for (uint32_t k = 0; k < n; ++k) {
            const uint32_t i = tested[k], x = columnOf(i), visited = columns.begin + 16 * i - x;
            for (uint32_t bits = corners[i] >> visited << visited; bits; bits &= bits - 1)
                if (!add(x + uint32_t(__builtin_ctz(bits))))
                    return false;
        }
        return true;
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

// The FAST score of one pixel: the largest difference that all neighbours of some run reach. Works as
// haveRun(), but with all runs of the pixel in one vector. Lane k of "even" holds neighbour 2 * k, lane k of
// "odd" neighbour 2 * k + 1, and lane k of the results stands for the two runs that begin at these.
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
