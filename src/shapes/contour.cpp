/*
 * Entry points for finding contours: they hand their arguments to a variant through a Choice,
 * which is named after the portable function. A handle comes from the allocating function, the
 * finders only read it, and the deleting function ends its life. The finders work in src itself:
 * the portable ones reduce it to zeros and ones, clear its border and leave marks along the
 * contours, so a caller who still needs the image must copy it first.
 */
#include "shapes/functions.h"

using namespace nmb::shapes;

// The portable variant returns null when there is no memory, and the finders' checks demand a
// handle. Its offsets depend on the stride: for 100 they begin with 1, -99, -100, -101.
nmbContourHandle* nmbFindContoursAllocate(uint32_t srcStride)
{
    const Choice<nmbFindContoursAllocateC> choice;
    // No stride is refused here, not even 0.
    choice.accepts(true);
    return choice.call(srcStride);
}

void nmbFindContoursDelete(nmbContourHandle* contourHandle)
{
    const Choice<nmbFindContoursDeleteC> choice;
    NMB_CHECK(choice, contourHandle);
    choice.call(contourHandle);
}

// Finds outer borders only, so the hierarchy merely chains them as siblings without parents.
void nmbFindContoursExternalu8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               uint32_t maxNumContours, uint32_t* numContours, uint32_t* numContourPoints,
                               uint32_t** contourStartPoints, uint32_t* pointBuffer, uint32_t pointBufferSize,
                               nmbContourLinks* hierarchy, const nmbContourHandle* contourHandle)
{
    // Must come first, as both the check and the call use srcStride.
    defaultStride(srcStride, srcWidth);
    Choice<nmbFindContoursExternalu8C> choice;
    choice.dspNeeds(srcWidth * srcHeight >= smallImage);
    // The portable search writes through these pointers without testing them. A maxNumContours of
    // 0 may pass: the search then stops at the first border and reports 0 contours.
    NMB_CHECK(choice, src && numContours && numContourPoints && contourStartPoints && pointBuffer &&
              hierarchy && contourHandle && srcWidth && srcHeight && (srcStride >= srcWidth));
    choice.call(src, srcWidth, srcHeight, srcStride, maxNumContours, numContours, numContourPoints,
                contourStartPoints, pointBuffer, pointBufferSize, hierarchy, contourHandle);
}

// Holes are traced too, but nothing tells them from outer borders in the results.
void nmbFindContoursListu8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint32_t maxNumContours, uint32_t* numContours, uint32_t* numContourPoints,
                           uint32_t** contourStartPoints, uint32_t* pointBuffer, uint32_t pointBufferSize,
                           const nmbContourHandle* contourHandle)
{
    defaultStride(srcStride, srcWidth);
    Choice<nmbFindContoursListu8C> choice;
    choice.dspNeeds(srcWidth * srcHeight > smallImage);
    NMB_CHECK(choice, src && numContours && numContourPoints && contourStartPoints && pointBuffer &&
              contourHandle && srcWidth && srcHeight && (srcStride >= srcWidth));
    choice.call(src, srcWidth, srcHeight, srcStride, maxNumContours, numContours, numContourPoints,
                contourStartPoints, pointBuffer, pointBufferSize, contourHandle);
}

// The portable variants also demand a maxNumContours above 126, which isn't tested here. They read
// holeFlag back to tell siblings from children.
#define FIND_NESTED_CONTOURS(function)                                                                       \
    void function(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,                   \
                  uint32_t maxNumContours, uint32_t* numContours, uint32_t* holeFlag,                        \
                  uint32_t* numContourPoints, uint32_t** contourStartPoints, uint32_t* pointBuffer,          \
                  uint32_t pointBufferSize, nmbContourLinks* hierarchy,                                      \
                  const nmbContourHandle* contourHandle)                                                     \
    {                                                                                                        \
        defaultStride(srcStride, srcWidth);                                                                  \
        Choice<function##C> choice;                                                                          \
        choice.dspNeeds(srcWidth* srcHeight > smallImage);                                                   \
        NMB_CHECK(choice, src && numContours && holeFlag && numContourPoints && contourStartPoints &&        \
                  pointBuffer && hierarchy && contourHandle && srcWidth && srcHeight &&                      \
                  (srcStride >= srcWidth));                                                                  \
        choice.call(src, srcWidth, srcHeight, srcStride, maxNumContours, numContours, holeFlag,              \
                    numContourPoints, contourStartPoints, pointBuffer, pointBufferSize, hierarchy,           \
                    contourHandle);                                                                          \
    }

// For a region inside another one's hole, the first gives its outer border no parent, the second
// makes it the hole's child.
FIND_NESTED_CONTOURS(nmbFindContoursCcompu8)
FIND_NESTED_CONTOURS(nmbFindContoursTreeu8)
