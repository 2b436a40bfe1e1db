/*
 * Passes calls for bounding rectangles, polygon fills, point tests and convex hulls on to a
 * variant of each routine. Each function sets up a Choice with the portable routine, states what
 * the dsp or remote variant needs, checks the arguments, and only then makes the call.
 */
#include "shapes/functions.h"

using namespace nmb::shapes;

void nmbBoundingRectangle(const uint32_t* xy, uint32_t numPoints, uint32_t* rectTopLeftX,
                          uint32_t* rectTopLeftY, uint32_t* rectWidth, uint32_t* rectHeight)
{
    Choice<nmbBoundingRectangleC> choice;
    // Both conditions must hold: 999 points don't meet them, however well xy is aligned.
    choice.dspNeeds(multiples(8, xy) && numPoints >= 1000);
    NMB_CHECK(choice, xy && rectTopLeftX && rectTopLeftY && rectWidth && rectHeight);
    choice.call(xy, numPoints, rectTopLeftX, rectTopLeftY, rectWidth, rectHeight);
}

void nmbFillConvexPolyu8(uint32_t nPts, const int32_t* polygon, uint32_t nChannel, const uint8_t* color,
                         uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    // Has to come first, because the conditions and the check below use dstStride. With 100 pixels
    // of 3 channels, the check demands at least 300 bytes.
    defaultStride(dstStride, dstWidth * nChannel);
    Choice<nmbFillConvexPolyu8C> choice;
    choice.remoteNeeds(polygon && color && dst && multiples(16, polygon, dst) &&
                       multiples(8, dstWidth, dstStride));
    choice.row(uint64_t(dstWidth) * nChannel);
    NMB_CHECK(choice, polygon && color && dst && dstWidth && dstHeight && dstStride >= dstWidth * nChannel);
    choice.call(nPts, polygon, nChannel, color, dst, dstWidth, dstHeight, dstStride);
}

void nmbPointPolygonTest(uint32_t nPtsContour, const uint32_t* polygonContour, uint32_t px, uint32_t py,
                         float* distance, int16_t* resultFlag)
{
    Choice<nmbPointPolygonTestC> choice;
    choice.remoteNeeds(polygonContour && multiples(16, polygonContour) && nPtsContour >= 2);
    NMB_CHECK(choice, polygonContour && resultFlag);
    choice.call(nPtsContour, polygonContour, px, py, distance, resultFlag);
}

void nmbFindConvexHull(const uint32_t* polygonContour, uint32_t nPtsContour, uint32_t* convexHull,
                       uint32_t* nPtsHull, uint32_t* tmpBuff)
{
    Choice<nmbFindConvexHullC> choice;
    // An empty contour passes the check below, but doesn't meet the needs of the remote variant.
    choice.remoteNeeds(polygonContour && convexHull && tmpBuff &&
                       multiples(16, polygonContour, convexHull, tmpBuff) && nPtsContour);
    NMB_CHECK(choice, polygonContour && convexHull && nPtsHull && tmpBuff);
    choice.call(polygonContour, nPtsContour, convexHull, nPtsHull, tmpBuff);
}
