/*
 * Entry points of the MSER search: each builds a Choice around its portable function, checks the
 * arguments and passes them on, so no flooding is done here. The searches with a plain interface
 * and those built on findRegions take the same steps in the same order: stride, condition for the
 * DSP, origin of the handle, null pointers, call. A null pointer makes the Init functions and
 * those on findRegions return 0, while the void functions leave the check to NMB_CHECK. A handle
 * goes from an Init function through any number of searches to nmbMserRelease.
 */
#include "features/mser.h"

#include <type_traits>

using namespace nmb::features;

namespace {

// Another library can't use handles that were made here: calls with such a handle never go to a remote
// library.
void keepOurs(Variant& choice, const nmbMserHandle* handle)
{
    // The order of the test spares the lookup of the handle when the choice isn't remote anyway. A
    // handle that isn't ours leaves the choice as it was.
    if (choice.isRemote() && isOurs(handle))
        choice.remoteNeeds(false);
}

} // namespace

uint32_t nmbMserInit(uint32_t width, uint32_t height, uint32_t delta, uint32_t minSize, uint32_t maxSize,
                     float maxVariation, float minDiversity, nmbMserHandle** mserHandle)
{
    // The choice can be const, unlike in the functions below that take a handle: there is no
    // handle yet whose origin could restrict it.
    const Choice<nmbMserInitFxpC> choice;
    // Just the output pointer is checked here. Sizes, delta and limits go on unchanged to the
    // chosen implementation.
    if (!choice.accepts(mserHandle))
        return 0;
    return choice.call(width, height, delta, minSize, maxSize, maxVariation, minDiversity, mserHandle);
}

uint32_t nmbMserNN8Init(uint32_t width, uint32_t height, uint32_t delta, uint32_t minSize, uint32_t maxSize,
                        float maxVariation, float minDiversity, nmbMserHandle** mserHandle)
{
    // The path is that of nmbMserInit with the same parameters; the portable function is the one
    // difference.
    const Choice<nmbMserNN8InitC> choice;
    if (!choice.accepts(mserHandle))
        return 0;
    return choice.call(width, height, delta, minSize, maxSize, maxVariation, minDiversity, mserHandle);
}

void nmbMserRelease(nmbMserHandle* mserHandle)
{
    Choice<nmbMserReleaseFxpC> choice;
    // This has to precede the call, because isOurs() no longer holds for a handle once it is
    // released. It also precedes the null check, so a null handle can reach isOurs().
    keepOurs(choice, mserHandle);
    NMB_CHECK(choice, mserHandle);
    choice.call(mserHandle);
}

void nmbMseru8(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth, uint32_t srcHeight,
               uint32_t srcStride, uint32_t maxContours, uint32_t* numContours, uint32_t* numPointsInContour,
               uint32_t pointsArraySize, uint32_t* pointsArray)
{
    // This comes first because it may change srcStride, which both the test for multiples of 8 and
    // the call use.
    defaultStride(srcStride, srcWidth);
    Choice<nmbMseru8FxpSTC> choice;
    // The output arrays count as well as the image. The width isn't in the list, so a width of 641
    // is no obstacle, whereas a stride of 644 is, being 80 * 8 + 4.
    choice.dspNeeds(multiples(8, srcPtr, srcStride, numContours, numPointsInContour, pointsArray));
    keepOurs(choice, mserHandle);
    NMB_CHECK(choice, mserHandle && srcPtr && numContours && numPointsInContour && pointsArray);
    choice.call(mserHandle, srcPtr, srcWidth, srcHeight, srcStride, maxContours, numContours,
                numPointsInContour, pointsArraySize, pointsArray);
}

void nmbMserExtu8(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth, uint32_t srcHeight,
                  uint32_t srcStride, uint32_t maxContours, uint32_t* numContours,
                  uint32_t* numPointsInContour, uint32_t* pointsArray, uint32_t pointsArraySize,
                  uint32_t* contourVariation, int32_t* contourPolarity, uint32_t* contourNodeId,
                  uint32_t* contourNodeCounter)
{
    defaultStride(srcStride, srcWidth);
    Choice<nmbMserExtu8FxpSTC> choice;
    choice.dspNeeds(multiples(8, srcPtr, srcStride, numContours, numPointsInContour, pointsArray,
                              contourVariation, contourPolarity, contourNodeId, contourNodeCounter));
    keepOurs(choice, mserHandle);
    // The outputs for variation, polarity and nodes are required like the others. A caller without
    // use for them has nmbMseru8.
    NMB_CHECK(choice, mserHandle && srcPtr && numContours && numPointsInContour && pointsArray &&
              contourVariation && contourPolarity && contourNodeId && contourNodeCounter);
    // Here pointsArray comes before pointsArraySize, the reverse of their order in nmbMseru8.
    choice.call(mserHandle, srcPtr, srcWidth, srcHeight, srcStride, maxContours, numContours,
                numPointsInContour, pointsArray, pointsArraySize, contourVariation, contourPolarity,
                contourNodeId, contourNodeCounter);
}

// The common part of the functions that return 0 for a null pointer. "arguments" are those after srcStride.
template <auto& portable, class... T>
static uint32_t findRegions(Choice<portable> choice, nmbMserHandle* mserHandle, const uint8_t* srcPtr,
                            uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, T... arguments)
{
    defaultStride(srcStride, srcWidth);
    // Of the further arguments, only pointers have to be multiples of 8: for a number the first
    // half of the term is already true. So maxContours = 100 passes, though 100 isn't a multiple
    // of 8, but a recArray whose address ends in 4 doesn't.
    choice.dspNeeds(multiples(8, srcPtr, srcStride) &&
                    ((!std::is_pointer_v<T> || multiples(8, arguments)) && ...));
    // The choice is a copy, so what is ruled out here holds for this one call.
    keepOurs(choice, mserHandle);
    // The same pattern tells a null pointer from a number that is 0: maxContours = 0 doesn't end
    // the search here, a null recArray does.
    if (!choice.accepts(mserHandle && srcPtr && ((!std::is_pointer_v<T> || arguments) && ...)))
        return 0;
    // The arguments keep the order in which the caller listed them, which therefore has to be that
    // of the portable function. Neighbours of equal type can be swapped without an error from the
    // compiler.
    return choice.call(mserHandle, srcPtr, srcWidth, srcHeight, srcStride, arguments...);
}

uint32_t nmbMseru8_v2(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth, uint32_t srcHeight,
                      uint32_t srcStride, uint32_t maxContours, uint32_t* numContours, uint16_t* recArray,
                      uint32_t* numPointsInContour, uint32_t pointsArraySize, uint16_t* pointsArray)
{
    // Points are uint16_t here but uint32_t in nmbMseru8, so the two functions can't share a
    // pointsArray.
    return findRegions(Choice<nmbMseru8_v2STC>(), mserHandle, srcPtr, srcWidth, srcHeight, srcStride,
                       maxContours, numContours, recArray, numPointsInContour, pointsArraySize, pointsArray);
}

uint32_t nmbMserExtu8_v2(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                         uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours, uint32_t* numContours,
                         uint16_t* recArray, uint32_t* numPointsInContour, uint32_t pointsArraySize,
                         uint16_t* pointsArray, uint32_t* contourVariation, int8_t* contourPolarity,
                         uint32_t* contourNodeId, uint32_t* contourNodeCounter)
{
    // The polarity is an int8_t for each region, against an int32_t in nmbMserExtu8.
    return findRegions(Choice<nmbMserExtu8_v2STC>(), mserHandle, srcPtr, srcWidth, srcHeight, srcStride,
                       maxContours, numContours, recArray, numPointsInContour, pointsArraySize, pointsArray,
                       contourVariation, contourPolarity, contourNodeId, contourNodeCounter);
}

uint32_t nmbMserExtu8_v3(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                         uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours, uint32_t* numContours,
                         uint16_t* recArray, uint32_t* staPointsInPath, uint32_t* numPointsInContour,
                         uint32_t pathArraySize, uint16_t* pathArray, uint32_t* contourVariation,
                         int8_t* contourPolarity, uint32_t* contourNodeId, uint32_t* contourNodeCounter)
{
    // staPointsInPath stands before numPointsInContour, and both are uint32_t pointers, so a swap
    // would compile.
    return findRegions(Choice<nmbMserExtu8_v3STC>(), mserHandle, srcPtr, srcWidth, srcHeight, srcStride,
                       maxContours, numContours, recArray, staPointsInPath, numPointsInContour, pathArraySize,
                       pathArray, contourVariation, contourPolarity, contourNodeId, contourNodeCounter);
}

uint32_t nmbMserNN8u8(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth, uint32_t srcHeight,
                      uint32_t srcStride, uint32_t maxContours, uint32_t* numContours, uint16_t* recArray,
                      uint32_t* numPointsInContour, uint32_t pointsArraySize, uint16_t* pointsArray)
{
    // The arguments are those of nmbMseru8_v2 in the same order; just the portable function
    // differs.
    return findRegions(Choice<nmbMserNN8u8STC>(), mserHandle, srcPtr, srcWidth, srcHeight, srcStride,
                       maxContours, numContours, recArray, numPointsInContour, pointsArraySize, pointsArray);
}

uint32_t nmbMserExtNN8u8(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                         uint32_t srcHeight, uint32_t srcStride, uint32_t maxContours, uint32_t* numContours,
                         uint16_t* recArray, uint32_t* numPointsInContour, uint32_t pointsArraySize,
                         uint16_t* pointsArray, uint32_t* contourVariation, int8_t* contourPolarity,
                         uint32_t* contourNodeId, uint32_t* contourNodeCounter)
{
    return findRegions(Choice<nmbMserExtNN8u8STC>(), mserHandle, srcPtr, srcWidth, srcHeight, srcStride,
                       maxContours, numContours, recArray, numPointsInContour, pointsArraySize, pointsArray,
                       contourVariation, contourPolarity, contourNodeId, contourNodeCounter);
}

uint32_t nmbMserSplitExtu8(nmbMserHandle* mserHandle, const uint8_t* srcPtr, uint32_t srcWidth,
                           uint32_t srcHeight, uint32_t srcStride, uint32_t pointsArraySize,
                           uint16_t* pointsArrayMinus, uint16_t* pointsArrayPlus, uint32_t maxContours,
                           uint32_t* numContoursMinus, uint32_t* numPointsInContourMinus,
                           uint16_t* recArrayMinus, uint32_t* contourVariationMinus,
                           uint32_t* contourNodeIdMinus, uint32_t* contourNodeCounterMinus,
                           uint32_t* numContoursPlus, uint32_t* numPointsInContourPlus,
                           uint16_t* recArrayPlus, uint32_t* contourVariationPlus,
                           uint32_t* contourNodeIdPlus, uint32_t* contourNodeCounterPlus)
{
    // The points arrays come before maxContours here, unlike in the other searches. There is one
    // pointsArraySize and one maxContours for both polarities, and no polarity array, since bright
    // (minus) and dark (plus) regions have separate outputs. The two groups have equal types, so
    // their order matters.
    return findRegions(Choice<nmbMserSplitExtu8STC>(), mserHandle, srcPtr, srcWidth, srcHeight, srcStride,
                       pointsArraySize, pointsArrayMinus, pointsArrayPlus, maxContours, numContoursMinus,
                       numPointsInContourMinus, recArrayMinus, contourVariationMinus, contourNodeIdMinus,
                       contourNodeCounterMinus, numContoursPlus, numPointsInContourPlus, recArrayPlus,
                       contourVariationPlus, contourNodeIdPlus, contourNodeCounterPlus);
}
