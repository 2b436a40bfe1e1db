/*
 * Portable loops over the regions, which differ in how they find a region's points: one walks
 * through xy, the other looks up where they begin.
 */
#include "features/mserBoxes.h"

using namespace nmb::features;

void MSER_boundBoxC(const uint16_t* xy, uint32_t numContours, const uint32_t* numPointsInContour,
                    uint16_t* recArray)
{
    NMB_ASSERT(mserSource, 2922, , xy && recArray && numPointsInContour)
    for (size_t i = 0; i < numContours; ++i) {
        setRectangle(xy, numPointsInContour[i], recArray + 4 * i);
        // A point takes two values, so 3 points move xy on by 6. The product is formed in size_t,
        // as it may exceed 32 bits.
        xy += size_t(2) * numPointsInContour[i];
    }
}

uint32_t MSER_boundBox_v3C(uint32_t numContours, const uint32_t* numPointsInContour,
                           const uint32_t* staPointsInPath, const uint16_t* pathArray, uint16_t* recArray)
{
    NMB_ASSERT(mserSource, 2077, 0, staPointsInPath && pathArray && recArray && numPointsInContour)
    for (size_t i = 0; i < numContours; ++i)
        setRectangle(pathArray + staPointsInPath[i], numPointsInContour[i], recArray + 4 * i);
    return numContours;
}
