// Corners by the pixels on a circle around them.
#pragma once

#include "core/rows.h"
#include "features/corners.h"
#include "features/functions.h"

NIMBRO_BEGIN

/* Scores corners; a stride of 0 is that of packed rows. */
NIMBRO_API void score_9(const uint8_t* src, uint32_t width, uint32_t height, uint32_t barrier,
                        const uint32_t* numcorners, const uint32_t* xy, uint32_t* scores, uint32_t stride);

/* Leaves out the corners beside which another one has at least their score. rowStart has room for the rows
 * up to the lowest corner. */
NIMBRO_API void nms_processing(const uint32_t* xyIn, const uint32_t* scoresIn, uint32_t* rowStart,
                               uint32_t nCornersIn, uint32_t* xyOut, uint32_t* scoresOut,
                               uint32_t* nCornersOut);

NIMBRO_END

namespace nmb::features {

// The neighbours' places, in their order on the circle.
struct Ring {
    int32_t offsets[16];

    explicit Ring(uint32_t stride)
    {
        constexpr int8_t columns[16] = {0, 1, 2, 3, 3, 3, 2, 1, 0, -1, -2, -3, -3, -3, -2, -1};
        for (int i = 0; i < 16; ++i)
            offsets[i] = int32_t(uint32_t(columns[(i + 4) % 16]) * stride + uint32_t(columns[i]));
    }
};

// Whether Run bits in a row are set, of 16 in a circle.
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

// Barriers from 255 on are all alike: no pixel gets over them.
inline int32_t effective(uint32_t barrier)
{
    return static_cast<int32_t>(std::min(barrier, 255u));
}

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

// What lies opposite each other on the circle: every run of more than half of it holds one of them.
template <int Run>
struct SingleSearch {
    template <class Add>
    void operator()(const uint8_t* row, Inner columns, const Ring& ring, int32_t barrier, Add&& add) const
    {
        for (uint32_t x = columns.begin; x < columns.end; ++x) {
            const uint8_t* const pixel = row + x;
            const int32_t high = *pixel + barrier, low = *pixel - barrier;
            const auto ends = [&](int i, bool& brighter, bool& darker) {
                const int32_t a = pixel[ring.offsets[i]], b = pixel[ring.offsets[i + 8]];
                brighter &= std::max(a, b) > high;
                darker &= std::min(a, b) < low;
                return brighter | darker;
            };
            bool brighter = true, darker = true;
            if (ends(0, brighter, darker) && ends(4, brighter, darker) && ends(2, brighter, darker) &&
                ends(6, brighter, darker) && isCorner<Run>(pixel, ring, barrier) && !add(x))
                return;
        }
    }
};

// Calls search(row, columns, ring, barrier, add) for each row; it calls add(x) for the corners in order,
// until that returns false.
template <class Search>
void findFast(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride, uint32_t barrier,
              uint32_t border, Corners corners, const BitMask& mask, Search search)
{
    const uint32_t distance = std::max(border, 3u);
    const Inner columns(width, distance), rows(height, distance);
    if (columns.empty() || rows.empty() || !mask.fits())
        return;
    const Ring ring(stride);
    for (uint32_t y = rows.begin; y < rows.end && !corners.full(); ++y)
        search(src + size_t(y) * stride, columns, ring, effective(barrier), [&](uint32_t x) {
            if (!mask.excludes(x, y))
                corners.add(x, y);
            return !corners.full();
        });
}

} // namespace nmb::features
