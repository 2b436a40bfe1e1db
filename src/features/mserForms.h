// The forms of the region detector, for a file that says in which variant: NMB_MSER makes its names, and
// onThreads tells whether it may start threads.
#include "features/mserRun.h"

using namespace nmb;

// Writes the points as 32-bit x, y pairs, the minus regions before the plus ones. pointsArraySize
// counts points, not array elements: 1000 points take 2000 values. As nothing is returned, a
// caller can go only by numContours. It is 0 when the points don't fit, and isn't written at all
// when the handle is refused.
void NMB_MSER(nmbMseru8FxpST)(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                              uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours,
                              uint32_t* numContours, uint32_t* numPointsInContour, uint32_t pointsArraySize,
                              uint32_t* pointsArray)
{
    // The rectangles stay unset because writeSlices() computes them from points read as 16-bit
    // values, and these have 32 bits.
    findRegions(MserForm::first, onThreads, mserHandle, {srcPtr, srcWidth, srcHeight, srcStride}, maxContours,
                {.numContours = numContours,
                 .numPointsInContour = numPointsInContour,
                 .pointsArraySize = pointsArraySize,
                 .points = pointsArray});
}

// contourVariation switches all details on or off. When it is null, none are written; otherwise
// contourNodeId and contourNodeCounter must be valid too, while contourPolarity may be null. Here
// pointsArray comes before pointsArraySize, the reverse of the order in the other forms.
void NMB_MSER(nmbMserExtu8FxpST)(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                                 uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours,
                                 uint32_t* numContours, uint32_t* numPointsInContour, uint32_t* pointsArray,
                                 uint32_t pointsArraySize, uint32_t* contourVariation,
                                 int32_t* contourPolarity, uint32_t* contourNodeId,
                                 uint32_t* contourNodeCounter)
{
    // Points and polarity lose their element type in the outputs. The form alone tells
    // findRegions() what to write, so it has to match the 32-bit arrays of this signature.
    findRegions(MserForm::first, onThreads, mserHandle, {srcPtr, srcWidth, srcHeight, srcStride}, maxContours,
                {.numContours = numContours,
                 .numPointsInContour = numPointsInContour,
                 .pointsArraySize = pointsArraySize,
                 .points = pointsArray,
                 .variation = contourVariation,
                 .polarity = contourPolarity,
                 .nodeId = contourNodeId,
                 .nodeCounter = contourNodeCounter});
}

// Returns 1 only when all that was found has been written. maxContours limits both polarities
// together: with 100 allowed, 80 minus and 40 plus regions are cut to 60 and 40. The result is
// then 0, but the remaining regions are still written if their points fit, so numContours matters
// even after a 0.
uint32_t NMB_MSER(nmbMseru8_v2ST)(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                                  uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours,
                                  uint32_t* numContours, uint16_t* recArray, uint32_t* numPointsInContour,
                                  uint32_t pointsArraySize, uint16_t* pointsArray)
{
    // recArray may be null, which skips the bounding boxes. Otherwise each contour takes four
    // values, so those of contour 3 start at recArray[12].
    return findRegions(MserForm::second, onThreads, mserHandle, {srcPtr, srcWidth, srcHeight, srcStride},
                       maxContours,
                       {.numContours = numContours,
                        .numPointsInContour = numPointsInContour,
                        .pointsArraySize = pointsArraySize,
                        .points = pointsArray,
                        .rectangles = recArray});
}

// Node numbers are unique across both polarities, as the plus ones are raised by the minus flood's
// nodeCounter. If that is 50, node 3 of the plus regions is written as 53.
uint32_t NMB_MSER(nmbMserExtu8_v2ST)(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                                     uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours,
                                     uint32_t* numContours, uint16_t* recArray, uint32_t* numPointsInContour,
                                     uint32_t pointsArraySize, uint16_t* pointsArray,
                                     uint32_t* contourVariation, int8_t* contourPolarity,
                                     uint32_t* contourNodeId, uint32_t* contourNodeCounter)
{
    // The polarity is written as -1 for minus and 1 for plus. Its int8_t elements belong to this
    // form; those used with MserForm::first are int32_t.
    return findRegions(MserForm::second, onThreads, mserHandle, {srcPtr, srcWidth, srcHeight, srcStride},
                       maxContours,
                       {.numContours = numContours,
                        .numPointsInContour = numPointsInContour,
                        .pointsArraySize = pointsArraySize,
                        .points = pointsArray,
                        .rectangles = recArray,
                        .variation = contourVariation,
                        .polarity = contourPolarity,
                        .nodeId = contourNodeId,
                        .nodeCounter = contourNodeCounter});
}

// Writes each pixel at most once per polarity, so a region inside another one shares a piece of
// the outer region's path. staPointsInPath holds indices of 16-bit values, while
// numPointsInContour counts points: a region with start 600 and 5 points takes the values 600 to
// 609. Handles with isNN8 set are refused.
uint32_t NMB_MSER(nmbMserExtu8_v3ST)(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                                     uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours,
                                     uint32_t* numContours, uint16_t* recArray, uint32_t* staPointsInPath,
                                     uint32_t* numPointsInContour, uint32_t pathArraySize,
                                     uint16_t* pathArray, uint32_t* contourVariation, int8_t* contourPolarity,
                                     uint32_t* contourNodeId, uint32_t* contourNodeCounter)
{
    // pathArraySize must be exactly srcWidth * srcHeight * 4: two values per pixel for each of the
    // two polarities. Any other size returns 0 before numContours is written. For 640 x 480 it is
    // 1228800, and the path of the plus regions starts in the middle, at 614400.
    return findPaths(onThreads, mserHandle, {srcPtr, srcWidth, srcHeight, srcStride}, maxContours,
                     {.numContours = numContours,
                      .numPointsInContour = numPointsInContour,
                      .rectangles = recArray,
                      .variation = contourVariation,
                      .polarity = contourPolarity,
                      .nodeId = contourNodeId,
                      .nodeCounter = contourNodeCounter},
                     {staPointsInPath, pathArraySize, pathArray});
}

// Needs a handle from nmbMserNN8InitC. The size of the mask's records is fixed when the handle is
// created, so one handle can't serve both kinds of forms; findRegions() returns 0 for the wrong
// kind.
uint32_t NMB_MSER(nmbMserNN8u8ST)(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                                  uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours,
                                  uint32_t* numContours, uint16_t* recArray, uint32_t* numPointsInContour,
                                  uint32_t pointsArraySize, uint16_t* pointsArray)
{
    // The sizes are written before their sum is compared with pointsArraySize. When the points
    // don't fit, numPointsInContour has therefore changed already, but pointsArray hasn't and
    // numContours is 0.
    return findRegions(MserForm::secondNN8, onThreads, mserHandle, {srcPtr, srcWidth, srcHeight, srcStride},
                       maxContours,
                       {.numContours = numContours,
                        .numPointsInContour = numPointsInContour,
                        .pointsArraySize = pointsArraySize,
                        .points = pointsArray,
                        .rectangles = recArray});
}

// Entry i of each detail array belongs to the same contour as entry i of numPointsInContour.
uint32_t NMB_MSER(nmbMserExtNN8u8ST)(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                                     uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours,
                                     uint32_t* numContours, uint16_t* recArray, uint32_t* numPointsInContour,
                                     uint32_t pointsArraySize, uint16_t* pointsArray,
                                     uint32_t* contourVariation, int8_t* contourPolarity,
                                     uint32_t* contourNodeId, uint32_t* contourNodeCounter)
{
    // A contourVariation that isn't null also makes the detection allocate temporary memory for
    // the details. If that fails, the call returns 0 and numContours is 0.
    return findRegions(MserForm::secondNN8, onThreads, mserHandle, {srcPtr, srcWidth, srcHeight, srcStride},
                       maxContours,
                       {.numContours = numContours,
                        .numPointsInContour = numPointsInContour,
                        .pointsArraySize = pointsArraySize,
                        .points = pointsArray,
                        .rectangles = recArray,
                        .variation = contourVariation,
                        .polarity = contourPolarity,
                        .nodeId = contourNodeId,
                        .nodeCounter = contourNodeCounter});
}

// The polarities go to separate arrays, so there is no polarity array: the array an entry is in
// tells it. The one pointsArraySize is handed on for both sides, so pointsArrayMinus and
// pointsArrayPlus must each have room for that many points.
uint32_t NMB_MSER(nmbMserSplitExtu8ST)(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                                       uint32_t srcHeight, uint32_t srcStride, uint32_t pointsArraySize,
                                       uint16_t* pointsArrayMinus, uint16_t* pointsArrayPlus,
                                       uint32_t maxContours, uint32_t* numContoursMinus,
                                       uint32_t* numPointsInContourMinus, uint16_t* recArrayMinus,
                                       uint32_t* contourVariationMinus, uint32_t* contourNodeIdMinus,
                                       uint32_t* contourNodeCounterMinus, uint32_t* numContoursPlus,
                                       uint32_t* numPointsInContourPlus, uint16_t* recArrayPlus,
                                       uint32_t* contourVariationPlus, uint32_t* contourNodeIdPlus,
                                       uint32_t* contourNodeCounterPlus)
{
    // The minus outputs come first. Both lists name the same fields, so exchanging them would
    // still compile and would swap the caller's results.
    return findBySide(onThreads, mserHandle, {srcPtr, srcWidth, srcHeight, srcStride}, maxContours,
                      {.numContours = numContoursMinus,
                       .numPointsInContour = numPointsInContourMinus,
                       .pointsArraySize = pointsArraySize,
                       .points = pointsArrayMinus,
                       .rectangles = recArrayMinus,
                       .variation = contourVariationMinus,
                       .nodeId = contourNodeIdMinus,
                       .nodeCounter = contourNodeCounterMinus},
                      {.numContours = numContoursPlus,
                       .numPointsInContour = numPointsInContourPlus,
                       .pointsArraySize = pointsArraySize,
                       .points = pointsArrayPlus,
                       .rectangles = recArrayPlus,
                       .variation = contourVariationPlus,
                       .nodeId = contourNodeIdPlus,
                       .nodeCounter = contourNodeCounterPlus});
}
