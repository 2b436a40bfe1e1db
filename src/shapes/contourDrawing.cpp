/*
 * Puts the public contour drawers and the mask segmentation in front of their variants. Each
 * function builds a Choice around its portable counterpart, tests its arguments with NMB_CHECK and
 * passes them on through choice.call(); no pixel is touched here. The drawers pass the stride
 * through defaultStride() first, because the choice, the check and the call read it afterwards.
 */
#include "shapes/functions.h"

using namespace nmb::shapes;

// Chooses the variant that a contour drawer runs: the DSP's and the GPU's need aligned pointers and strides.
// Unlike other functions, the drawers use the DSP for small images, too.
template <auto& portable>
static Choice<portable> drawingChoice(const uint8_t* src, uint32_t width, uint32_t stride,
                                      const uint32_t* points, const char* function = __builtin_FUNCTION())
{
    // __builtin_FUNCTION() as a default argument is evaluated where drawingChoice() is called, so
    // "function" names the public drawer, such as nmbDrawContouru8. A further helper in between
    // would put its own name there.
    Choice<portable> choice(function);
    // A width of 100 with a stride of 104 meets the needs, but a stride of 100 doesn't, as it is
    // no multiple of 8. The interleaved drawer passes its width in pixels, too; its three bytes
    // per pixel are tested in its NMB_CHECK.
    choice.remoteNeeds(multiples(16, src, points) && stride >= width && multiples(8, stride));
    return choice;
}

void nmbDrawContouru8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                      uint32_t nContours, const uint32_t* holeFlag, const uint32_t* numContourPoints,
                      uint32_t* const* contourStartPoints, uint32_t pointBufferSize,
                      const uint32_t* pointBuffer, const nmbContourLinks* hierarchy, uint32_t reserved,
                      uint32_t outline, uint8_t color, uint8_t holeColor)
{
    defaultStride(srcStride, srcWidth);
    const auto choice = drawingChoice<nmbDrawContouru8C>(src, srcWidth, srcStride, pointBuffer);
    // holeFlag and hierarchy are missing from the condition because null has a meaning for them:
    // without holeFlag no contour counts as a hole, and without hierarchy the portable variant
    // draws nothing. pointBuffer is required although the portable variant ignores it.
    NMB_CHECK(choice, src && numContourPoints && contourStartPoints && pointBuffer && srcStride >= srcWidth);
    choice.call(src, srcWidth, srcHeight, srcStride, nContours, holeFlag, numContourPoints,
                contourStartPoints, pointBufferSize, pointBuffer, hierarchy, reserved, outline, color,
                holeColor);
}

void nmbDrawContourInterleavedu8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                 uint32_t nContours, const uint32_t* holeFlag,
                                 const uint32_t* numContourPoints, uint32_t* const* contourStartPoints,
                                 uint32_t pointBufferSize, const uint32_t* pointBuffer,
                                 const nmbContourLinks* hierarchy, uint32_t reserved, uint32_t outline,
                                 uint8_t color0, uint8_t color1, uint8_t color2, uint8_t holeColor0,
                                 uint8_t holeColor1, uint8_t holeColor2)
{
    defaultStride(srcStride, 3 * srcWidth);
    auto choice = drawingChoice<nmbDrawContourInterleavedu8C>(src, srcWidth, srcStride, pointBuffer);
    // Widened before the multiplication: for a srcWidth of 1431655766 the product is 4294967298,
    // which 32 bits would cut down to 2.
    choice.row(3 * uint64_t(srcWidth));
    NMB_CHECK(choice, src && numContourPoints && contourStartPoints && pointBuffer &&
              srcStride >= srcWidth*3);
    choice.call(src, srcWidth, srcHeight, srcStride, nContours, holeFlag, numContourPoints,
                contourStartPoints, pointBufferSize, pointBuffer, hierarchy, reserved, outline, color0,
                color1, color2, holeColor0, holeColor1, holeColor2);
}

// The stride is that of one plane. The planes follow each other at distances of srcStride *
// srcHeight bytes: with a stride of 640 and a height of 480, the second starts at byte 307200 and
// the third at 614400.
void nmbDrawContourPlanaru8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            uint32_t nContours, const uint32_t* holeFlag, const uint32_t* numContourPoints,
                            uint32_t* const* contourStartPoints, uint32_t pointBufferSize,
                            const uint32_t* pointBuffer, const nmbContourLinks* hierarchy, uint32_t reserved,
                            uint32_t outline, uint8_t color0, uint8_t color1, uint8_t color2,
                            uint8_t holeColor0, uint8_t holeColor1, uint8_t holeColor2)
{
    defaultStride(srcStride, srcWidth);
    const auto choice = drawingChoice<nmbDrawContourPlanaru8C>(src, srcWidth, srcStride, pointBuffer);
    NMB_CHECK(choice, src && numContourPoints && contourStartPoints && pointBuffer && srcStride >= srcWidth);
    choice.call(src, srcWidth, srcHeight, srcStride, nContours, holeFlag, numContourPoints,
                contourStartPoints, pointBufferSize, pointBuffer, hierarchy, reserved, outline, color0,
                color1, color2, holeColor0, holeColor1, holeColor2);
}

void nmbSegmentFGMasku8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                        uint32_t reserved, uint32_t minContourPoints)
{
    const Choice<nmbSegmentFGMasku8C> choice;
    // Without a defaultStride() in this function, the caller has to give the stride: 0 fails the
    // condition.
    NMB_CHECK(choice, src && srcWidth && srcHeight && srcStride && (srcStride >=srcWidth));
    choice.call(src, srcWidth, srcHeight, srcStride, reserved, minContourPoints);
}
