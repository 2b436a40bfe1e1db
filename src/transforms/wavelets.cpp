/*
 * Public entry points of the wavelet transforms. Each one passes its portable routine, a GPU rule,
 * a DSP rule and its argument check to TRANSFORM, which builds a Choice, checks the arguments and
 * makes the call through it. The macro uses the parameters by name, so every function here must
 * keep the same names. Rules are evaluated before the arguments are checked and therefore mustn't
 * dereference src or dst. For the DSP, the image must also have more than smallImage pixels,
 * whatever the function's own rule says.
 */
#include "transforms/accelerators.h"

using namespace nmb::transforms;

// clang-format off
#define TRANSFORM(portable, gpuRule, dspRule, ...)                                                           \
    Choice<portable> choice;                                                                                 \
    choice.gpuNeeds(gpuRule);                                                                                \
    choice.dspNeeds(srcWidth * srcHeight > smallImage && (dspRule));                                         \
    choice.row(uint64_t(srcWidth) * 2);                                                                      \
    choice.row(uint64_t(srcHeight) * 2);                                                                     \
    NMB_CHECK(choice, __VA_ARGS__);                                                                          \
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride)
// Expands inside the calling function and picks up its parameters. The height isn't part of this
// rule.
#define GPU_RULE fitsGpu(src, srcWidth, srcStride, dst, dstStride)

// ---- Forward

void nmbDWTHaaru8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, int16_t* dst,
                  uint32_t dstStride)
{
    // A stride of 0 is accepted for any width; otherwise it counts bytes and must cover a row. For
    // 640 pixels, srcStride must be at least 640 but dstStride 1280, because coefficients take two
    // bytes.
    TRANSFORM(nmbDWTHaaru8C, GPU_RULE, multiples(4, src, srcHeight),
              src && dst && srcWidth && srcHeight && (srcStride == 0 ||
              (srcStride >= srcWidth * sizeof(uint8_t)))&& (dstStride == 0 ||
              (dstStride >= srcWidth * sizeof(int16_t))));
}

void nmbDWTHaarTransposeu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           int16_t* dst, uint32_t dstStride)
{
    // Rows of the result are as long as the source is high, so dstStride is checked against
    // srcHeight: an image of 640 x 480 needs at least 960 bytes. With "true" as the DSP rule, only
    // the size of the image matters there.
    TRANSFORM(nmbDWTHaarTransposeu8C, GPU_RULE, true,
              src && dst && srcWidth && srcHeight && (srcStride == 0 ||
              (srcStride >= srcWidth * sizeof(uint8_t)))&& (dstStride == 0 ||
              (dstStride >= srcHeight* sizeof(int16_t))));
}

// Shares its portable routine and argument check with nmbDWTHaarTransposeu8. Only the GPU rule
// differs: it looks at the two pointers and leaves out width and strides.
void nmbDWTHarrTransposeu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           int16_t* dst, uint32_t dstStride)
{
    TRANSFORM(nmbDWTHaarTransposeu8C, multiples(16, src, dst), true,
              src && dst && srcWidth && srcHeight && (srcStride == 0 ||
              (srcStride >= srcWidth * sizeof(uint8_t)))&& (dstStride == 0 ||
              (dstStride >= srcHeight* sizeof(int16_t))));
}

void nmbDWT53Tabs16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                    int16_t* dst, uint32_t dstStride)
{
    // Source and result both have 16-bit values here, so both strides have the same lower limit,
    // twice the width.
    TRANSFORM(nmbDWT53Tabs16C, GPU_RULE, true,
              src && dst && srcWidth && srcHeight && (srcStride == 0 ||
              (srcStride >= srcWidth * sizeof(int16_t))) && (dstStride == 0 ||
              (dstStride >= srcWidth * sizeof(int16_t))));
}

void nmbDWT53TabTransposes16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             int16_t* dst, uint32_t dstStride)
{
    // Unlike nmbDWT53Tabs16, this refuses images of a single row, through the last condition of
    // the check.
    TRANSFORM(nmbDWT53TabTransposes16C, GPU_RULE, true,
              src && dst && srcWidth && srcHeight && (srcStride == 0 ||
              (srcStride >= srcWidth * sizeof(int16_t))) && (dstStride == 0 ||
              (dstStride >= srcHeight* sizeof(int16_t))) && srcHeight > 1);
}

// ---- Inverse

void nmbIDWTHaars16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                    uint8_t* dst, uint32_t dstStride)
{
    // The sizes are the reverse of the forward transform's: coefficients of two bytes come in and
    // pixels of one byte go out, so a width of 640 needs a srcStride of at least 1280 and a
    // dstStride of 640.
    TRANSFORM(nmbIDWTHaars16C, GPU_RULE, multiples(8, src, srcWidth, srcStride),
              src && dst && srcWidth && srcHeight && (srcStride == 0 ||
              (srcStride >= srcWidth * sizeof(int16_t))) && (dstStride == 0 ||
              (dstStride >= srcWidth * sizeof(uint8_t))));
}

void nmbIDWTHaarTransposes16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride)
{
    // A row of the result has srcHeight pixels of one byte, hence the limit for dstStride.
    TRANSFORM(nmbIDWTHaarTransposes16C, GPU_RULE, true,
              src && dst && srcWidth && srcHeight && (srcStride == 0 ||
              (srcStride >= srcWidth * sizeof(int16_t))) && (dstStride == 0 ||
              (dstStride >= srcHeight * sizeof(uint8_t))));
}

// Differs from nmbIDWTHaarTransposes16 only in the GPU rule, as the forward pair does. A change to
// the argument check of one belongs in the other too.
void nmbIDWTHarrTransposes16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride)
{
    TRANSFORM(nmbIDWTHaarTransposes16C, multiples(16, src, dst), true,
              src && dst && srcWidth && srcHeight && (srcStride == 0 ||
              (srcStride >= srcWidth * sizeof(int16_t))) && (dstStride == 0 ||
              (dstStride >= srcHeight * sizeof(uint8_t))));
}

void nmbIDWT53Tabs16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                     int16_t* dst, uint32_t dstStride)
{
    // The height has a weaker condition than the other values, hence two calls: a height of 12
    // meets the DSP rule, a width of 12 doesn't.
    TRANSFORM(nmbIDWT53Tabs16C, GPU_RULE, multiples(4, srcHeight) && multiples(8, src, srcWidth, srcStride),
              src && dst && srcWidth && srcHeight && (srcStride == 0 ||
              (srcStride >= srcWidth * sizeof(int16_t))) && (dstStride == 0 ||
              (dstStride >= srcWidth * sizeof(int16_t))));
}

void nmbIDWT53TabTransposes16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              int16_t* dst, uint32_t dstStride)
{
    // As in the forward direction, the transposing variant needs at least two rows, while
    // nmbIDWT53Tabs16 takes one.
    TRANSFORM(nmbIDWT53TabTransposes16C, GPU_RULE, true,
              src && dst && srcWidth && srcHeight && (srcStride == 0 ||
              (srcStride >= srcWidth * sizeof(int16_t))) && (dstStride == 0 ||
              (dstStride >= srcHeight* sizeof(int16_t))) && srcHeight > 1);
}
// clang-format on
