/*
 * Receives the calls for the background model and passes each to a variant picked by a Choice. The
 * functions that take images settle the strides first, since both the conditions for an
 * accelerator and the argument checks read them. After that they state those conditions, check the
 * arguments and make the call with the same arguments.
 */
#include "motion/functions.h"

using namespace nmb::motion;

namespace {

// Lets an accelerator serve a call only if the addresses of the frame and the mask are aligned, and their
// width and strides as well. "mask" may be null.
void limit(Variant& choice, const void* src, uint32_t width, uint32_t stride, const void* mask,
           uint32_t maskStride)
{
    // A pixel of the frame has 3 bytes, one of the mask has 1: a width of 640 needs strides of at
    // least 1920 and 640. The mask's stride counts even if there is no mask.
    choice.remoteNeeds(multiples(16, src, mask) && multiples(8, width, stride, maskStride) &&
                       stride >= 3 * width && maskStride >= width);
}

} // namespace

nmbBGCodeWord** nmbCreateBGCodeBookModel(uint32_t srcWidth, uint32_t srcHeight, nmbBGCodeBookModel** cbmodel)
{
    if (!cbmodel)
        return nullptr;
    Choice<nmbCreateBGCodeBookModelC> choice;
    choice.remoteNeeds(multiples(8, srcWidth));
    // A null cbmodel has already returned above, and the sizes aren't checked here.
    choice.accepts(true);
    return choice.call(srcWidth, srcHeight, cbmodel);
}

void nmbReleaseBGCodeBookModel(nmbBGCodeBookModel** cbmodel)
{
    const Choice<nmbReleaseBGCodeBookModelC> choice;
    // A null *cbmodel passes this check, and the C variant then does nothing.
    NMB_CHECK(choice, cbmodel);
    choice.call(cbmodel);
}

void nmbConfigBGCodeBookModel(nmbBGCodeBookModel* cbmodel, const uint8_t* learnBounds,
                              const uint8_t* matchBelow, const uint8_t* matchAbove)
{
    const Choice<nmbConfigBGCodeBookModelC> choice;
    // The three arrays aren't checked. Each must have 3 bytes, one per channel.
    NMB_CHECK(choice, cbmodel);
    choice.call(cbmodel, learnBounds, matchBelow, matchAbove);
}

void nmbBGCodeBookUpdateu8(nmbBGCodeBookModel* cbmodel, const uint8_t* src, uint32_t srcWidth,
                           uint32_t srcHeight, uint32_t srcStride, const uint8_t* fgMask,
                           uint32_t fgMaskStride, nmbBGCodeWord** cbMap, uint32_t* updateCount)
{
    defaultStride(srcStride, 3 * srcWidth);
    defaultStride(fgMaskStride, srcWidth);
    Choice<nmbBGCodeBookUpdateu8C> choice;
    limit(choice, src, srcWidth, srcStride, fgMask, fgMaskStride);
    // Widened before the multiplication, so that the length of a row can't wrap at 32 bits.
    choice.row(3 * uint64_t(srcWidth));
    // fgMask and updateCount are left out because the C variant takes null for both.
    NMB_CHECK(choice, cbmodel && src && cbMap && srcStride >= srcWidth*3);
    choice.call(cbmodel, src, srcWidth, srcHeight, srcStride, fgMask, fgMaskStride, cbMap, updateCount);
}

void nmbBGCodeBookDiffu8(const nmbBGCodeBookModel* cbmodel, const uint8_t* src, uint32_t srcWidth,
                         uint32_t srcHeight, uint32_t srcStride, uint8_t* fgMask, uint32_t fgMaskStride,
                         nmbBGCodeWord* const* cbMap, uint32_t* numFgPixels)
{
    defaultStride(srcStride, 3 * srcWidth);
    defaultStride(fgMaskStride, srcWidth);
    Choice<nmbBGCodeBookDiffu8C> choice;
    limit(choice, src, srcWidth, srcStride, fgMask, fgMaskStride);
    choice.row(3 * uint64_t(srcWidth));
    // Here the mask is the output and so is required, while numFgPixels may be null.
    NMB_CHECK(choice, cbmodel && src && fgMask && cbMap && srcStride >= srcWidth*3);
    choice.call(cbmodel, src, srcWidth, srcHeight, srcStride, fgMask, fgMaskStride, cbMap, numFgPixels);
}

void nmbBGCodeBookClearStaleu8(nmbBGCodeBookModel* cbmodel, int32_t staleThreshold, const uint8_t* fgMask,
                               uint32_t width, uint32_t height, uint32_t fgMaskStride, nmbBGCodeWord** cbMap)
{
    defaultStride(fgMaskStride, width);
    Choice<nmbBGCodeBookClearStaleu8C> choice;
    // There is no frame in this call, so limit() doesn't apply and only the mask's layout counts.
    choice.remoteNeeds(multiples(16, fgMask) && multiples(8, width, fgMaskStride) && fgMaskStride >= width);
    NMB_CHECK(choice, cbmodel && fgMask && cbMap);
    choice.call(cbmodel, staleThreshold, fgMask, width, height, fgMaskStride, cbMap);
}
