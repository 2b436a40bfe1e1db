/*
 * Checks and dispatches the calls that compute image gradients, either as interleaved pairs or as
 * two planes, without touching a pixel itself. A call settles its strides, tells a Choice which
 * sizes and alignments the accelerated versions need and how long a row is, checks the arguments
 * and then calls through the Choice. The strides come first because the later conditions read
 * them. Templates share these steps among functions whose needs agree, and the others spell them
 * out. The least stride for pairs leaves out two pixels of the width, while that for planes covers
 * the full width.
 */
#include "edges/functions.h"

#include <type_traits>

using namespace nmb::edges;

namespace {

// The image sizes that the DSP takes.
bool isForDsp(uint32_t width, uint32_t height)
{
    // The comparison is strict, so an image of exactly smallImage pixels is not taken. Heights 4
    // and 6 pass, 2 and 5 do not, and the width counts only through the product.
    return width * height > smallImage && height >= 4 && multiples(2, height);
}

// Row size in bytes. width - 2 wraps for width 1, as it does in the condition that is logged.
template <class T>
uint32_t rowOfPairs(uint32_t width)
{
    // Width 10 gives 8 pairs, which are 32 bytes of int16_t or 64 bytes of float. Width 2 gives 0,
    // and width 1 with int16_t wraps to 4294967292.
    return (width - 2) * 2 * uint32_t(sizeof(T));
}

// Serves the functions without a gradStride parameter. The caller can't state a stride, so the
// rows are written rowOfPairs<T> bytes apart and no check of that stride is needed.
template <auto& portable, class T>
void toPackedPairs(Choice<portable> choice, const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                   uint32_t srcStride, T* gradients)
{
    defaultStride(srcStride, srcWidth);
    // The output stride isn't tested because it follows from the width. For a width of 8k it is
    // 32k - 8 bytes with int16_t and 64k - 16 with float, both multiples of 8.
    choice.gpuNeeds(multiples(16, src, gradients) && multiples(8, srcWidth));
    choice.dspNeeds(isForDsp(srcWidth, srcHeight) && multiples(4, srcStride, src) && multiples(8, gradients));
    // This counts a pair for each pixel of the width, so it is two pairs longer than the stride
    // passed below: 2560 against 2552 bytes for 640 pixels of int16_t. The cast comes first so
    // that the product is formed in 64 bits.
    choice.row(uint64_t(srcWidth) * 2 * sizeof(T));
    NMB_CHECK(choice, src && srcWidth && srcHeight && (srcStride >= srcWidth) && gradients);
    choice.call(src, srcWidth, srcHeight, srcStride, gradients, rowOfPairs<T>(srcWidth));
}

// These texts are what callForPairs logs when it rejects the arguments. They repeat its test with
// the concrete type in place of T, so a change to that test has to be made here as well.
constexpr char pairsOfShorts[] = "src && srcWidth && srcHeight && (srcStride >= srcWidth) && gradients && "
                                 "(gradStride >= ((srcWidth-2)*2*sizeof(int16_t)))";
constexpr char pairsOfFloats[] = "src && srcWidth && srcHeight && (srcStride >= srcWidth) && gradients && "
                                 "(gradStride >= ((srcWidth-2)*2*sizeof(float)))";

// Last steps for pairs with a stride, shared by toPairs and the Scharr function. The caller must
// have settled both strides and set the conditions for the accelerated versions, since nothing
// here does so. The test is written with rowOfPairs<T>, so its text comes in as a parameter.
template <auto& portable, class T>
void callForPairs(Choice<portable> choice, const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                  uint32_t srcStride, T* gradients, uint32_t gradStride, const char* condition)
{
    choice.row(uint64_t(srcWidth) * 2 * sizeof(T));
    // For width 1 the least stride wraps to a value near 2^32, so an ordinary gradStride is
    // rejected. For width 2 it is 0, and any gradStride passes this part.
    if (!choice.accepts(src && srcWidth && srcHeight && srcStride >= srcWidth && gradients &&
                        gradStride >= rowOfPairs<T>(srcWidth)))
        return choice.logRejected(condition);
    choice.call(src, srcWidth, srcHeight, srcStride, gradients, gradStride);
}

// Does the same as toPackedPairs for callers that may state a gradStride. The Choice comes by
// value and may already hold a condition that the caller has set, as in
// nmbImageGradientSobelInterleavedf32_v2.
template <auto& portable, class T>
void toPairs(Choice<portable> choice, const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
             uint32_t srcStride, T* gradients, uint32_t gradStride)
{
    defaultStride(srcStride, srcWidth);
    // The default leaves no padding: 638 pairs, or 2552 bytes of int16_t, for a width of 640.
    defaultStride(gradStride, rowOfPairs<T>(srcWidth));
    // The stride lengths are tested here as well as in callForPairs, because this condition is
    // evaluated before the arguments have been checked.
    choice.gpuNeeds(multiples(16, src, gradients) && multiples(8, srcStride, gradStride) &&
                    srcStride >= srcWidth && gradStride >= rowOfPairs<T>(srcWidth));
    choice.dspNeeds(isForDsp(srcWidth, srcHeight) && multiples(4, srcStride, src) &&
                    multiples(8, gradStride, gradients));
    // T is known at compile time, but the text has to name its size, so it is picked to match.
    callForPairs(choice, src, srcWidth, srcHeight, srcStride, gradients, gradStride,
                 std::is_same_v<T, float> ? pairsOfFloats : pairsOfShorts);
}

// Last steps for two planes without padding. The caller settles srcStride and sets the GPU and DSP
// needs first, as these differ between the functions. The Choice is taken by reference, so it is
// the caller's own object that is completed and called. Plane rows keep the full width: 640 pixels
// take 640 bytes of int8_t, 1280 of int16_t or 2560 of float.
template <auto& portable, class S, class T>
void toPackedPlanes(Choice<portable>& choice, const S* src, uint32_t srcWidth, uint32_t srcHeight,
                    uint32_t srcStride, T* dx, T* dy)
{
    choice.row(uint64_t(srcWidth) * sizeof(T));
    NMB_CHECK(choice, src && srcWidth && srcHeight && (srcStride >= srcWidth) && dx && dy);
    choice.call(src, srcWidth, srcHeight, srcStride, dx, dy, uint32_t(srcWidth * sizeof(T)));
}

} // namespace

// Define functions that write pairs: in packed rows, or with a stride.
#define TO_PACKED_PAIRS(function, T)                                                                         \
    void function(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,             \
                  T* gradients)                                                                              \
    {                                                                                                        \
        toPackedPairs(Choice<function##C>(), src, srcWidth, srcHeight, srcStride, gradients);                \
    }
// The portable function is a separate parameter because a _v2 function shares the one of its
// packed counterpart, while the _v3 function has its own.
#define TO_PAIRS(function, portable, T)                                                                      \
    void function(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,             \
                  T* gradients, uint32_t gradStride)                                                         \
    {                                                                                                        \
        toPairs(Choice<portable>(), src, srcWidth, srcHeight, srcStride, gradients, gradStride);             \
    }

// ---- Plain gradients

TO_PACKED_PAIRS(nmbImageGradientInterleaveds16, int16_t)
TO_PACKED_PAIRS(nmbImageGradientInterleavedf32, float)
TO_PAIRS(nmbImageGradientInterleaveds16_v2, nmbImageGradientInterleaveds16C, int16_t)
TO_PAIRS(nmbImageGradientInterleavedf32_v2, nmbImageGradientInterleavedf32C, float)

void nmbImageGradientPlanars16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               int16_t* dx, int16_t* dy)
{
    defaultStride(srcStride, srcWidth);
    Choice<nmbImageGradientPlanars16C> choice;
    // A width that is a multiple of 8 makes the packed plane stride a multiple of 16 bytes, which
    // is what nmbImageGradientPlanars16_v2 asks of dxyStride.
    choice.gpuNeeds(multiples(16, src, dx, dy) && multiples(8, srcWidth));
    choice.dspNeeds(isForDsp(srcWidth, srcHeight) && multiples(4, srcStride, src) && multiples(8, dx, dy));
    toPackedPlanes(choice, src, srcWidth, srcHeight, srcStride, dx, dy);
}

void nmbImageGradientPlanars16_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dxyStride, srcWidth * sizeof(int16_t));
    Choice<nmbImageGradientPlanars16C> choice;
    choice.gpuNeeds(multiples(16, src, dx, dy) && multiples(8, srcStride) && multiples(16, dxyStride) &&
                    srcStride >= srcWidth && dxyStride >= srcWidth * sizeof(int16_t));
    // Written out instead of using isForDsp because the bound differs: here an image of exactly
    // smallImage pixels also passes. The height rule is the same.
    choice.dspAlwaysNeeds(srcWidth * srcHeight >= smallImage && srcHeight >= 4 && multiples(2, srcHeight) &&
                          multiples(4, srcStride, src) && multiples(8, dxyStride, dx, dy));
    choice.row(uint64_t(srcWidth) * sizeof(int16_t));
    NMB_CHECK(choice, src && srcWidth && srcHeight && (srcStride >= srcWidth) && dx && dy &&
              (dxyStride >= (srcWidth*sizeof(int16_t))));
    choice.call(src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride);
}

void nmbImageGradientPlanarf32(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               float* dx, float* dy)
{
    defaultStride(srcStride, srcWidth);
    Choice<nmbImageGradientPlanarf32C> choice;
    // With a width of 8k the packed plane stride is 32k bytes, so it meets the multiple of 32 that
    // the _v2 function tests.
    choice.gpuNeeds(multiples(16, src, dx, dy) && multiples(8, srcWidth));
    choice.dspNeeds(isForDsp(srcWidth, srcHeight) && multiples(4, srcStride, src) && multiples(8, dx, dy));
    toPackedPlanes(choice, src, srcWidth, srcHeight, srcStride, dx, dy);
}

void nmbImageGradientPlanarf32_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, float* dx, float* dy, uint32_t dxyStride)
{
    defaultStride(srcStride, srcWidth);
    // Unlike in the other functions, this default follows the source stride and not the width, so
    // source padding carries over: width 100 with srcStride 104 gives 416 bytes, not 400. It
    // therefore has to come after srcStride is settled.
    defaultStride(dxyStride, 4 * srcStride);
    Choice<nmbImageGradientPlanarf32C> choice;
    choice.gpuNeeds(multiples(16, src, dx, dy) && multiples(8, srcStride) && multiples(32, dxyStride) &&
                    srcStride >= srcWidth && dxyStride >= srcWidth * sizeof(float));
    choice.dspNeeds(isForDsp(srcWidth, srcHeight) && multiples(4, srcStride, src) &&
                    multiples(8, dxyStride, dx, dy));
    choice.row(uint64_t(srcWidth) * sizeof(float));
    NMB_CHECK(choice, src && srcWidth && srcHeight && (srcStride >= srcWidth) && dx && dy &&
              (dxyStride >= (srcWidth*sizeof(float))));
    choice.call(src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride);
}

// ---- Scharr gradient

void nmbImageGradientScharrInterleaveds16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, int16_t* gradients, uint32_t gradStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(gradStride, rowOfPairs<int16_t>(srcWidth));
    Choice<nmbImageGradientScharrInterleaveds16C> choice;
    // One condition covers the accelerated versions here, which is why toPairs isn't used. A row
    // without padding meets the multiple of 16 only if srcWidth - 2 is a multiple of 4: width 642
    // gives 2560 bytes and passes, while 640 gives 2552 and doesn't.
    choice.remoteNeeds(multiples(16, src, gradients, gradStride) && multiples(8, srcStride) &&
                       srcStride >= srcWidth && gradStride >= rowOfPairs<int16_t>(srcWidth));
    callForPairs(choice, src, srcWidth, srcHeight, srcStride, gradients, gradStride,
                 "src && srcWidth && srcHeight && (srcStride >= srcWidth)&& gradients && "
                 "(gradStride >= ((srcWidth-2)*2*sizeof(int16_t)))");
}

// ---- Sobel gradients

TO_PACKED_PAIRS(nmbImageGradientSobelInterleaveds16, int16_t)
TO_PACKED_PAIRS(nmbImageGradientSobelInterleavedf32, float)
TO_PAIRS(nmbImageGradientSobelInterleaveds16_v2, nmbImageGradientSobelInterleaveds16C, int16_t)
TO_PAIRS(nmbImageGradientSobelInterleaveds16_v3, nmbImageGradientSobelInterleaveds16_v3C, int16_t)

void nmbImageGradientSobelInterleavedf32_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, float* gradients, uint32_t gradStride)
{
    Choice<nmbImageGradientSobelInterleavedf32C> choice;
    // toPairs tests only the strides and pointers for the GPU, so the width has to be tested here,
    // before the Choice is copied into it.
    choice.gpuNeeds(multiples(8, srcWidth));
    toPairs(choice, src, srcWidth, srcHeight, srcStride, gradients, gradStride);
}

void nmbImageGradientSobelPlanars8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, int8_t* dx, int8_t* dy)
{
    defaultStride(srcStride, srcWidth);
    Choice<nmbImageGradientSobelPlanars8C> choice;
    choice.gpuNeeds(multiples(16, src, dx, dy) && multiples(8, srcStride));
    choice.dspNeeds(isForDsp(srcWidth, srcHeight) && multiples(4, srcStride, src) && multiples(8, dx, dy));
    toPackedPlanes(choice, src, srcWidth, srcHeight, srcStride, dx, dy);
}

void nmbImageGradientSobelPlanars8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, int8_t* dx, int8_t* dy, uint32_t dxyStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dxyStride, srcWidth);
    Choice<nmbImageGradientSobelPlanars8C> choice;
    // Eight elements of int8_t are 8 bytes, so both strides share one test. The corresponding
    // tests for 16-bit and float planes ask for 16 and 32 bytes, again eight elements.
    choice.gpuNeeds(multiples(16, src, dx, dy) && multiples(8, srcStride, dxyStride) &&
                    srcStride >= srcWidth && dxyStride >= srcWidth);
    choice.dspNeeds(isForDsp(srcWidth, srcHeight) && multiples(4, srcStride, src) &&
                    multiples(8, dxyStride, dx, dy));
    choice.row(uint64_t(srcWidth) * sizeof(int8_t));
    NMB_CHECK(choice, src && srcWidth && srcHeight && (srcStride >= srcWidth) && dx && dy &&
              (dxyStride >= srcWidth));
    choice.call(src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride);
}

void nmbImageGradientSobelPlanars16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t srcStride, int16_t* dx, int16_t* dy)
{
    defaultStride(srcStride, srcWidth);
    Choice<nmbImageGradientSobelPlanars16C> choice;
    choice.gpuNeeds(multiples(16, src, dx, dy) && multiples(8, srcStride));
    choice.dspNeeds(isForDsp(srcWidth, srcHeight) && multiples(4, srcStride, src) && multiples(8, dx, dy));
    toPackedPlanes(choice, src, srcWidth, srcHeight, srcStride, dx, dy);
}

void nmbImageGradientSobelPlanars16_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dxyStride, srcWidth * sizeof(int16_t));
    Choice<nmbImageGradientSobelPlanars16C> choice;
    // The width is tested besides the strides, so a padded image whose width is not a multiple of
    // 8 fails this even if its strides fit.
    choice.gpuNeeds(multiples(16, src, dx, dy) && multiples(8, srcWidth, srcStride) &&
                    multiples(16, dxyStride) && srcStride >= srcWidth &&
                    dxyStride >= srcWidth * sizeof(int16_t));
    choice.dspNeeds(isForDsp(srcWidth, srcHeight) && multiples(4, srcStride, src) &&
                    multiples(8, dxyStride, dx, dy));
    choice.row(uint64_t(srcWidth) * sizeof(int16_t));
    NMB_CHECK(choice, src && srcWidth && srcHeight && (srcStride >= srcWidth) && dx && dy &&
              (dxyStride >= (srcWidth*sizeof(int16_t))));
    choice.call(src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride);
}

void nmbImageGradientSobelPlanars16_v3(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dxyStride, srcWidth * sizeof(int16_t));
    Choice<nmbImageGradientSobelPlanars16_v3C> choice;
    // dxyStride needs only a multiple of 8 bytes, where the _v2 function needs 16. For width 640 a
    // stride of 1288 passes here but not there.
    choice.gpuNeeds(multiples(16, src, dx, dy) && multiples(8, srcWidth, srcStride, dxyStride) &&
                    srcStride >= srcWidth && dxyStride >= srcWidth * sizeof(int16_t));
    // The size is taken from the stride, so padding counts towards it, and isForDsp's height rule
    // doesn't apply. In return the width must be a multiple of 4, and src and srcStride multiples
    // of 8 instead of 4.
    choice.dspNeeds(srcStride * srcHeight > smallImage && multiples(4, srcWidth) &&
                    multiples(8, srcStride, dxyStride, src, dx, dy));
    choice.row(uint64_t(srcWidth) * sizeof(int16_t));
    NMB_CHECK(choice, src && srcWidth && srcHeight && (srcStride >= srcWidth) && dx && dy &&
              (dxyStride >= (srcWidth*sizeof(int16_t))));
    choice.call(src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride);
}

void nmbImageGradientSobelPlanarf32(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t srcStride, float* dx, float* dy)
{
    defaultStride(srcStride, srcWidth);
    Choice<nmbImageGradientSobelPlanarf32C> choice;
    choice.gpuNeeds(multiples(16, src, dx, dy) && multiples(8, srcStride));
    // Odd heights are accepted from 3 on, unlike in isForDsp, but the width must be a multiple of
    // 4.
    choice.dspNeeds(srcStride * srcHeight > smallImage && srcHeight >= 3 && multiples(4, srcWidth, src) &&
                    multiples(8, srcStride, dx, dy));
    toPackedPlanes(choice, src, srcWidth, srcHeight, srcStride, dx, dy);
}

void nmbImageGradientSobelPlanarf32_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, float* dx, float* dy, uint32_t dxyStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dxyStride, srcWidth * sizeof(float));
    Choice<nmbImageGradientSobelPlanarf32C> choice;
    choice.gpuNeeds(multiples(16, src, dx, dy) && multiples(8, srcStride) && multiples(32, dxyStride) &&
                    srcStride >= srcWidth && dxyStride >= srcWidth * sizeof(float));
    // A srcStride that is a multiple of 4 is enough here, while the packed function asks for 8.
    choice.dspNeeds(srcStride * srcHeight > smallImage && srcHeight >= 3 &&
                    multiples(4, srcWidth, srcStride, src) && multiples(8, dxyStride, dx, dy));
    choice.row(uint64_t(srcWidth) * sizeof(float));
    NMB_CHECK(choice, src && srcWidth && srcHeight && (srcStride >= srcWidth) && dx && dy &&
              (dxyStride >= (srcWidth*sizeof(float))));
    choice.call(src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride);
}

// srcStride counts floats in this function, whereas nmbImageGradientSobelPlanarf32f32_v2 takes
// bytes. The checks compare it with srcWidth in floats.
void nmbImageGradientSobelPlanarf32f32(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, float* dx, float* dy)
{
    defaultStride(srcStride, srcWidth);
    const uint32_t dxyStride = uint32_t(srcWidth * sizeof(float));
    Choice<nmbImageGradientSobelPlanarf32f32C> choice;
    choice.gpuNeeds(multiples(16, src, dx, dy) && multiples(8, srcWidth));
    choice.dspNeeds(srcStride * srcHeight > smallImage && srcHeight >= 3 &&
                    multiples(4, srcWidth, srcStride, src) && multiples(8, dx, dy));
    // The source elements are as wide as the output ones, so a padded source row is the longer of
    // the two: stride 704 with width 640 gives 2816 bytes against 2560.
    choice.row(uint64_t(srcStride) * sizeof(float));
    NMB_CHECK(choice, src && srcWidth && srcHeight && srcStride >= srcWidth && dx && dy);
    // The portable function is shared with the _v2 function, which passes bytes, so the stride is
    // converted only here, after the checks: 640 floats become 2560.
    choice.call(src, srcWidth, srcHeight, uint32_t(srcStride * sizeof(float)), dx, dy, dxyStride);
}

void nmbImageGradientSobelPlanarf32f32_v2(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, float* dx, float* dy, uint32_t dxyStride)
{
    // Source and planes both hold floats, so one byte count serves as the default and the least
    // length for both strides.
    const uint32_t packed = uint32_t(srcWidth * sizeof(float));
    defaultStride(srcStride, packed);
    defaultStride(dxyStride, packed);
    Choice<nmbImageGradientSobelPlanarf32f32C> choice;
    choice.gpuNeeds(multiples(16, src, dx, dy) && multiples(32, srcStride, dxyStride) &&
                    srcStride >= packed && dxyStride >= packed);
    choice.dspNeeds(srcStride * srcHeight > smallImage && srcHeight >= 3 &&
                    multiples(4, srcWidth, srcStride, src) && multiples(8, dxyStride, dx, dy));
    choice.row(uint64_t(srcWidth) * sizeof(float));
    NMB_CHECK(choice, src && srcWidth && srcHeight && (srcStride >= (srcWidth*sizeof(float))) && dx && dy &&
              (dxyStride >= (srcWidth*sizeof(float))));
    choice.call(src, srcWidth, srcHeight, srcStride, dx, dy, dxyStride);
}
