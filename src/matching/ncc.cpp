/*
 * Public entry points of the patch searches by normalised cross-correlation. They do no image
 * processing themselves: each checks its arguments, lets a Choice object pick the implementation
 * and passes the arguments on unchanged. The four 8x8 functions share one template, which also
 * states what the GPU and DSP variants require of the data. The search over rectangles handles a
 * batch of patches, states no such requirements and reports bad arguments with its own status
 * code.
 */
#include "matching/functions.h"

using namespace nmb::matching;

namespace {

// Calls the variant of a search. The public functions with and without a varianceThreshold (_v2 and the older
// one) both end here.
template <auto& portable, uint32_t maxSize>
int32_t search(const char* function, const uint8_t* patch, const uint8_t* src, uint32_t srcWidth,
               uint32_t srcHeight, uint32_t searchCenterX, uint32_t searchCenterY, uint32_t size,
               int32_t varianceThreshold, uint16_t* bestX, uint16_t* bestY, int32_t* bestNCC,
               uint32_t findSubPixel, float* subX, float* subY)
{
    // The sub-pixel outputs may be null as long as findSubPixel is 0; the other three are needed
    // in every case.
    const bool hasOutputs = bestX && bestY && bestNCC && (!findSubPixel || (subX && subY));
    // The name is passed in by the public function, because __func__ would give "search" here for
    // all four.
    Choice<portable> choice(function);
    // These conditions restrict only the GPU variant. A circle search with a size of 6 exceeds its
    // maxSize of 5 but is still a valid call, since the general check below sets no upper limit.
    choice.gpuNeeds(multiples(16, src) && multiples(8, srcWidth) && patch && src && size <= maxSize &&
                    hasOutputs);
    // The requirements have to be stated before accepts() is called, so that they are known when
    // the variant is chosen.
    choice.dspNeeds(srcWidth * srcHeight > smallImage && multiples(8, patch));
    // Covers null pointers and empty dimensions only. The centre isn't compared with the image
    // here, and neither is the extent of the search.
    if (!choice.accepts(patch && src && hasOutputs && srcWidth && srcHeight && size))
        return -1;
    return choice.call(patch, src, srcWidth, srcHeight, searchCenterX, searchCenterY, size, varianceThreshold,
                       bestX, bestY, bestNCC, findSubPixel, subX, subY);
}

// The portable function is a template argument, so each shape has its own Choice type, shared by
// its older and its _v2 function. The number is the largest size for the GPU variant.
constexpr auto searchCircle = search<nmbNCCPatchOnCircle8x8u8C, 5>;
constexpr auto searchSquare = search<nmbNCCPatchOnSquare8x8u8C, 11>;

} // namespace

int32_t nmbNCCPatchOnCircle8x8u8(const uint8_t* patch, const uint8_t* src, uint32_t srcWidth,
                                 uint32_t srcHeight, uint32_t searchCenterX, uint32_t searchCenterY,
                                 uint32_t searchRadius, uint16_t* bestX, uint16_t* bestY, int32_t* bestNCC,
                                 uint32_t findSubPixel, float* subX, float* subY)
{
    // The 0 stands for the missing varianceThreshold; in findMatch() a threshold of 0 turns off
    // the rejection of patches and windows with low contrast.
    return searchCircle(__func__, patch, src, srcWidth, srcHeight, searchCenterX, searchCenterY, searchRadius,
                        0, bestX, bestY, bestNCC, findSubPixel, subX, subY);
}

int32_t nmbNCCPatchOnCircle8x8u8_v2(const uint8_t* patch, const uint8_t* src, uint32_t srcWidth,
                                    uint32_t srcHeight, uint32_t searchCenterX, uint32_t searchCenterY,
                                    uint32_t searchRadius, int32_t varianceThreshold, uint16_t* bestX,
                                    uint16_t* bestY, int32_t* bestNCC, uint32_t findSubPixel, float* subX,
                                    float* subY)
{
    return searchCircle(__func__, patch, src, srcWidth, srcHeight, searchCenterX, searchCenterY, searchRadius,
                        varianceThreshold, bestX, bestY, bestNCC, findSubPixel, subX, subY);
}

int32_t nmbNCCPatchOnSquare8x8u8(const uint8_t* patch, const uint8_t* src, uint32_t srcWidth,
                                 uint32_t srcHeight, uint32_t searchCenterX, uint32_t searchCenterY,
                                 uint32_t searchSize, uint16_t* bestX, uint16_t* bestY, int32_t* bestNCC,
                                 uint32_t findSubPixel, float* subX, float* subY)
{
    return searchSquare(__func__, patch, src, srcWidth, srcHeight, searchCenterX, searchCenterY, searchSize,
                        0, bestX, bestY, bestNCC, findSubPixel, subX, subY);
}

int32_t nmbNCCPatchOnSquare8x8u8_v2(const uint8_t* patch, const uint8_t* src, uint32_t srcWidth,
                                    uint32_t srcHeight, uint32_t searchCenterX, uint32_t searchCenterY,
                                    uint32_t searchSize, int32_t varianceThreshold, uint16_t* bestX,
                                    uint16_t* bestY, int32_t* bestNCC, uint32_t findSubPixel, float* subX,
                                    float* subY)
{
    // Differs from the older function only in the threshold and in the name it hands over.
    return searchSquare(__func__, patch, src, srcWidth, srcHeight, searchCenterX, searchCenterY, searchSize,
                        varianceThreshold, bestX, bestY, bestNCC, findSubPixel, subX, subY);
}

nmbResult nmbNCCPatchesOnRectu8(const uint8_t* patches, uint32_t patchWidth, uint32_t patchHeight,
                                const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                const uint32_t* searchCenterX, const uint32_t* searchCenterY,
                                uint32_t searchWidth, uint32_t searchHeight, int32_t varianceThreshold,
                                uint32_t* bestX, uint32_t* bestY, int32_t* bestNCC, uint32_t findSubPixel,
                                float* subX, float* subY, uint32_t numSearches)
{
    Choice<nmbNCCPatchesOnRectu8C> choice;
    // The height is tested separately because isImage() receives only the width and the stride. A
    // batch with numSearches = 0 counts as a bad argument, not as a success with nothing to do.
    if (!choice.accepts(isImage(src, srcWidth, srcStride) && srcHeight && patches && patchWidth &&
                        patchHeight && numSearches && searchCenterX && searchCenterY && searchWidth &&
                        searchHeight))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    // callStatus() is used in place of call() because this function returns an nmbResult, where
    // the 8x8 searches return a plain integer.
    return choice.callStatus(patches, patchWidth, patchHeight, src, srcWidth, srcHeight, srcStride,
                             searchCenterX, searchCenterY, searchWidth, searchHeight, varianceThreshold,
                             bestX, bestY, bestNCC, findSubPixel, subX, subY, numSearches);
}
