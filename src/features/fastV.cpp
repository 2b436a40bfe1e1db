#include "features/fast.h"
#include "features/marks.h"
#include "lanes/lanes.h"

using namespace nmb::features;

namespace {

template <class V>
V lower(V a, V b)
{
    if constexpr (sizeof(V) == 16)
        return vminq_u8(a, b);
    else
        return vmin_u8(a, b);
}

template <class V>
V upper(V a, V b)
{
    if constexpr (sizeof(V) == 16)
        return vmaxq_u8(a, b);
    else
        return vmax_u8(a, b);
}

// 255 where "high" is brighter than the centre by more than the barrier, or "low" is darker, else 0.
inline uint8x16_t beyond(uint8x16_t centre, uint8x16_t barrier, uint8x16_t high, uint8x16_t low)
{
    return vorrq_u8(vcgtq_u8(high, vqaddq_u8(centre, barrier)), vcltq_u8(low, vqsubq_u8(centre, barrier)));
}

inline uint8x8_t beyond(uint8x8_t centre, uint8x8_t barrier, uint8x8_t high, uint8x8_t low)
{
    return vorr_u8(vcgt_u8(high, vqadd_u8(centre, barrier)), vclt_u8(low, vqsub_u8(centre, barrier)));
}

// Quick test: 0 where a pixel can't be a corner, else 255. As a run covers more than half of the circle, it
// contains at least one end of every diameter. "diameters" names those to look at by their first neighbour.
template <size_t Size, int... diameters>
Vector<uint8_t, Size> mayBeCorners(const uint8_t* pixels, const Ring& ring, Vector<uint8_t, Size> barrier)
{
    using V = Vector<uint8_t, Size>;
    V brighter = 255 - V{}, darker = {};
    const auto look = [&](int i) {
        const V a = load<Size>(pixels + ring.offsets[i]), b = load<Size>(pixels + ring.offsets[i + 8]);
        brighter = lower(brighter, upper(a, b));
        darker = upper(darker, lower(a, b));
    };
    (look(diameters), ...);
    return beyond(load<Size>(pixels), barrier, brighter, darker);
}

// The value of the best run, where a run is only as good as its worst neighbour. With min as "worse" and max
// as "better" this is the largest value that all neighbours of some run reach; the other way round it is the
// smallest value that no neighbour of some run exceeds. The runs that begin at the neighbours 2 * i and
// 2 * i + 1 differ only in one neighbour: the first has 2 * i, the second 2 * i + Run. The better of these
// two neighbours gives the better run, so only one run is calculated for both.
template <int Run, size_t Size, class Worse, class Better>
Vector<uint8_t, Size> bestRun(const uint8_t* pixels, const Ring& ring, Worse worse, Better better)
{
    using V = Vector<uint8_t, Size>;
    const auto neighbour = [&](int i) { return load<Size>(pixels + ring.offsets[i % 16]); };
    V two[8], four[8], best;
    for (int i = 0; i < 8; ++i)
        two[i] = worse(neighbour(2 * i + 1), neighbour(2 * i + 2));
    for (int i = 0; i < 8; ++i)
        four[i] = worse(two[i], two[(i + 1) % 8]);
    for (int i = 0; i < 8; ++i) {
        V inner = worse(four[i], four[(i + 2) % 8]);
        if (Run == 10)
            inner = worse(inner, neighbour(2 * i + 9));
        const V run = worse(inner, better(neighbour(2 * i), neighbour(2 * i + Run)));
        best = i ? better(best, run) : run;
    }
    return best;
}

// The full test of Size pixels: 255 for corners, else 0.
template <int Run, size_t Size>
Vector<uint8_t, Size> areCorners(const uint8_t* pixels, const Ring& ring, Vector<uint8_t, Size> barrier)
{
    using V = Vector<uint8_t, Size>;
    const auto low = [](V a, V b) { return lower(a, b); };
    const auto high = [](V a, V b) { return upper(a, b); };
    return beyond(load<Size>(pixels), barrier, bestRun<Run, Size>(pixels, ring, low, high),
                  bestRun<Run, Size>(pixels, ring, high, low));
}

template <int Run>
struct VectorSearch {
    template <class Add>
    void operator()(const uint8_t* row, InnerRange columns, const Ring& ring, int32_t barrier,
                    Add&& add) const
    {
        if (columns.end - columns.begin < 8)
            return PixelwiseSearch<Run>()(row, columns, ring, barrier, add);
        const auto markPart = [=, &ring](uint32_t begin, uint32_t n, uint8_t* marks) {
            const uint8_t* const pixels = row + begin;
            if (n >= 16)
                mark<16>(pixels, n, ring, vdupq_n_u8(uint8_t(barrier)), marks);
            else if (n >= 8)
                mark<8>(pixels, n, ring, vdup_n_u8(uint8_t(barrier)), marks);
            else
                for (uint32_t i = 0; i < n; ++i)
                    marks[i] = isCorner<Run>(pixels + i, ring, barrier) ? 255 : 0;
        };
        eachMarked(columns.begin, columns.end, markPart, add);
    }

    // Marks the corners among n pixels: all blocks get the quick test, and those that pass it the full one.
    template <size_t Size>
    static void mark(const uint8_t* pixels, uint32_t n, const Ring& ring, Vector<uint8_t, Size> barrier,
                     uint8_t* marks)
    {
        coverBlocks<Size>(0, n, [&](size_t i) {
            store<Size>(marks + i, mayBeCorners<Size, 0, 4>(pixels + i, ring, barrier));
        });
        const auto isMarked = [=](size_t i) {
            uint64_t halves[Size / 8];
            memcpy(halves, marks + i, Size);
            return (halves[0] | halves[Size / 8 - 1]) != 0;
        };
        uint16_t marked[columnsPerPart / Size + 1];
        size_t count = 0;
        coverBlocks<Size>(0, n, [&](size_t i) {
            if (!isMarked(i))
                return;
            store<Size>(marks + i, load<Size>(marks + i) &
                                       mayBeCorners<Size, 1, 2, 3, 5, 6, 7>(pixels + i, ring, barrier));
            marked[count++] = static_cast<uint16_t>(i);
        });
        for (size_t k = 0; k < count; ++k)
            if (const size_t i = marked[k]; isMarked(i))
                store<Size>(marks + i, areCorners<Run, Size>(pixels + i, ring, barrier));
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

void nmbCornerFast9u8V(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride, uint32_t barrier,
                       uint32_t border, uint32_t* xy, uint32_t nCornersMax, uint32_t* numcorners)
{
    findFast(src, width, height, stride, barrier, border, {xy, nCornersMax, numcorners}, {},
             VectorSearch<9>());
}

void nmbCornerFast9InMasku8V(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                             uint32_t barrier, uint32_t border, uint32_t* xy, uint32_t nCornersMax,
                             uint32_t* numcorners, const uint8_t* bitMask, uint32_t maskWidth,
                             uint32_t maskHeight)
{
    findFast(src, width, height, stride, barrier, border, {xy, nCornersMax, numcorners},
             maskOf(bitMask, maskWidth, maskHeight, width, height), VectorSearch<9>());
}

void nmbCornerFast10u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                        uint32_t barrier, uint32_t border, uint32_t* xy, uint32_t nCornersMax,
                        uint32_t* nCorners)
{
    findFast(src, srcWidth, srcHeight, srcStride, barrier, border, {xy, nCornersMax, nCorners}, {},
             VectorSearch<10>());
}

void nmbCornerFast10InMasku8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              uint32_t barrier, uint32_t border, uint32_t* xy, uint32_t nCornersMax,
                              uint32_t* nCorners, const uint8_t* mask, uint32_t maskWidth,
                              uint32_t maskHeight)
{
    findFast(src, srcWidth, srcHeight, srcStride, barrier, border, {xy, nCornersMax, nCorners},
             maskOf(mask, maskWidth, maskHeight, srcWidth, srcHeight), VectorSearch<10>());
}
