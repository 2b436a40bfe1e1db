/*
 * Computes the rectangles with NEON: minima and maxima are kept lane by lane and then folded into
 * four numbers. Both exported loops check that a region has points before setRectangleInVectors
 * reads them.
 */
#include "features/mserBoxes.h"
#include "lanes/blocks.h"
#include "lanes/neon.h"

using namespace nmb::features;

namespace {

constexpr char source[] = "src/lanex/nimbroMserFxpV";

// Four points at a time: even lanes hold columns, odd lanes rows.
void setRectangleInVectors(const uint16_t* xy, size_t n, uint16_t* rectangle)
{
    // A vector holds four points, so loading one from a smaller region would read past its end.
    if (n < 4)
        return setRectangle(xy, n, rectangle);
    uint16x8_t smallest = vld1q_u16(xy), largest = smallest;
    // Points may be visited twice without harm, as a minimum or maximum doesn't change by that.
    coverBlocks<4>(0, n, [&](size_t i) {
        const uint16x8_t points = vld1q_u16(xy + 2 * i);
        smallest = vminq_u16(smallest, points);
        largest = vmaxq_u16(largest, points);
    });
    // Folding the halves keeps columns in even lanes. The points (3,9), (5,2), (4,7), (8,6) give
    // low = 3, 7, 5, 2 and high = 4, 9, 8, 6, hence the rectangle 3, 8, 9, 2.
    const uint16x4_t low = vmin_u16(vget_low_u16(smallest), vget_high_u16(smallest)),
                     high = vmax_u16(vget_low_u16(largest), vget_high_u16(largest));
    rectangle[0] = std::min(vget_lane_u16(low, 0), vget_lane_u16(low, 2));
    rectangle[1] = std::max(vget_lane_u16(high, 0), vget_lane_u16(high, 2));
    rectangle[2] = std::max(vget_lane_u16(high, 1), vget_lane_u16(high, 3));
    rectangle[3] = std::min(vget_lane_u16(low, 1), vget_lane_u16(low, 3));
}

} // namespace

void MSER_boundBoxV(const uint16_t* xy, uint32_t numContours, const uint32_t* numPointsInContour,
                    uint16_t* recArray)
{
    NMB_ASSERT(source, 2037, , xy && recArray && numPointsInContour)
    for (size_t i = 0; i < numContours; ++i) {
        const uint32_t numPoints = numPointsInContour[i];
        // setRectangle reads the first point whatever the number is, so zero has to be caught
        // before.
        NMB_ASSERT(source, 2052, , numPoints > 0)
        setRectangleInVectors(xy, numPoints, recArray + 4 * i);
        xy += size_t(2) * numPoints;
    }
}

uint32_t MSER_boundBox_v3V(uint32_t numContours, const uint32_t* numPointsInContour,
                           const uint32_t* staPointsInPath, const uint16_t* pathArray, uint16_t* recArray)
{
    NMB_ASSERT(source, 2136, 0, staPointsInPath && pathArray && recArray && numPointsInContour)
    for (size_t i = 0; i < numContours; ++i) {
        const uint32_t numPoints = numPointsInContour[i];
        NMB_ASSERT(source, 2154, 0, numPoints > 0)
        setRectangleInVectors(pathArray + staPointsInPath[i], numPoints, recArray + 4 * i);
    }
    return numContours;
}
