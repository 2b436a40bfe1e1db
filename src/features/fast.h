// The FAST corner detector. It compares a pixel with 16 neighbours on a circle of radius 3: in a corner,
// enough successive ones are all brighter, or all darker, by more than a threshold, the "barrier".
#pragma once

#include "core/rows.h"
#include "features/corners.h"
#include "features/functions.h"

NIMBRO_BEGIN

/* Writes the FAST-9 scores of listed corners. A stride of 0 means packed rows. */
NIMBRO_API void score_9(const uint8_t* src, uint32_t width, uint32_t height, uint32_t barrier,
                        const uint32_t* numcorners, const uint32_t* xy, uint32_t* scores, uint32_t stride);

/* Non-maximum suppression: copies the corners whose score is higher than those of all corners among their
 * eight neighbours. rowStart is working memory, with an entry for each row down to the lowest corner. A list
 * that isn't ordered by rows, and in each row by columns, is copied as a whole. */
NIMBRO_API void nms_processing(const uint32_t* xyIn, const uint32_t* scoresIn, uint32_t* rowStart,
                               uint32_t nCornersIn, uint32_t* xyOut, uint32_t* scoresOut,
                               uint32_t* nCornersOut);

NIMBRO_END

namespace nmb::features {

// The offset from a pixel to neighbour i of 16 on the circle, counter-clockwise from the lowest one.
constexpr ptrdiff_t offsetOf(int i, size_t stride)
{
    constexpr int8_t columns[16] = {0, 1, 2, 3, 3, 3, 2, 1, 0, -1, -2, -3, -3, -3, -2, -1};
    return ptrdiff_t(size_t(columns[(i + 4) % 16]) * stride + size_t(columns[i % 16]));
}

struct Ring {
    uint32_t stride;
    int32_t offsets[16];

    explicit Ring(uint32_t stride) : stride(stride)
    {
        for (int i = 0; i < 16; ++i)
            offsets[i] = int32_t(offsetOf(i, stride));
    }
};

// Whether at least Run successive bits are set in a circle of 16 bits.
template <int Run>
bool hasRun(uint32_t ring)
{
    static_assert(Run == 9 || Run == 10);
    uint32_t runs = ring | ring << 16;
    runs &= runs >> 1;
    runs &= runs >> 2;
    runs &= runs >> 4;
    return runs & runs >> (Run - 8);
}

// Returns the barrier as a signed number. No two pixels differ by more than 255, so all higher barriers act
// as 255.
inline int32_t clampBarrier(uint32_t barrier)
{
    return static_cast<int32_t>(std::min(barrier, 255u));
}

// Whether Run successive neighbours are all brighter, or all darker, than the pixel by more than the barrier.
template <int Run>
bool isCorner(const uint8_t* pixel, const Ring& ring, int32_t barrier)
{
    const int32_t high = *pixel + barrier, low = *pixel - barrier;
    uint32_t brighter = 0, darker = 0;
    for (int i = 0; i < 16; ++i) {
        const int32_t neighbour = pixel[ring.offsets[i]];
        brighter |= uint32_t(neighbour > high) << i;
        darker |= uint32_t(neighbour < low) << i;
    }
    return hasRun<Run>(brighter) || hasRun<Run>(darker);
}

// Searches a row pixel by pixel. As a run covers more than half of the circle, it contains at least one end
// of every diameter: most pixels are rejected after looking at one or two diameters.
template <int Run>
struct PixelwiseSearch {
    template <class Add>
    void operator()(const uint8_t* row, InnerRange columns, const Ring& ring, int32_t barrier,
                    Add&& add) const
    {
        for (uint32_t x = columns.begin; x < columns.end; ++x) {
            const uint8_t* const pixel = row + x;
            const int32_t high = *pixel + barrier, low = *pixel - barrier;
            const auto mayHaveRun = [&](int i, bool& brighter, bool& darker) {
                const int32_t a = pixel[ring.offsets[i]], b = pixel[ring.offsets[i + 8]];
                brighter &= std::max(a, b) > high;
                darker &= std::min(a, b) < low;
                return brighter | darker;
            };
            bool brighter = true, darker = true;
            if (mayHaveRun(0, brighter, darker) && mayHaveRun(4, brighter, darker) &&
                mayHaveRun(2, brighter, darker) && mayHaveRun(6, brighter, darker) &&
                isCorner<Run>(pixel, ring, barrier) && !add(x))
                return;
        }
    }
};

// Searches the image row by row. search(row, columns, ring, barrier, add) searches the range "columns" of one
// row: it calls add(x) for every corner from left to right, until add returns false.
template <class Search>
void findFast(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride, uint32_t barrier,
              uint32_t border, Corners corners, const BitMask& mask, Search search)
{
    const uint32_t distance = std::max(border, 3u);
    const InnerRange columns(width, distance), rows(height, distance);
    if (columns.empty() || rows.empty() || !mask.fits())
        return;
    const Ring ring(stride);
    for (uint32_t y = rows.begin; y < rows.end && !corners.full(); ++y)
        search(src + size_t(y) * stride, columns, ring, clampBarrier(barrier), [&](uint32_t x) {
            if (!mask.excludes(x, y))
                corners.add(x, y);
            return !corners.full();
        });
}

} // namespace nmb::features

// Defines the detectors of a variant, C (portable) or V (vector), for corners with "run" successive
// neighbours. maskOf(bitMask, maskWidth, maskHeight, width, height) makes the BitMask.
#define NMB_FAST(run, variant, Search, maskOf)                                                               \
    void nmbCornerFast##run##u8##variant(const uint8_t* src, uint32_t width, uint32_t height,                \
                                         uint32_t stride, uint32_t barrier, uint32_t border, uint32_t* xy,   \
                                         uint32_t nCornersMax, uint32_t* numcorners)                         \
    {                                                                                                        \
        findFast(src, width, height, stride, barrier, border, {xy, nCornersMax, numcorners}, {},             \
                 Search<run>());                                                                             \
    }                                                                                                        \
    void nmbCornerFast##run##InMasku8##variant(                                                              \
        const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride, uint32_t barrier,              \
        uint32_t border, uint32_t* xy, uint32_t nCornersMax, uint32_t* numcorners, const uint8_t* bitMask,   \
        uint32_t maskWidth, uint32_t maskHeight)                                                             \
    {                                                                                                        \
        findFast(src, width, height, stride, barrier, border, {xy, nCornersMax, numcorners},                 \
                 maskOf(bitMask, maskWidth, maskHeight, width, height), Search<run>());                      \
    }
