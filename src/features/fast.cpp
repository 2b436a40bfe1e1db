#include "features/functions.h"

using namespace nmb::features;

namespace {

constexpr uint32_t maxWidth = 2048;

bool isLarge(uint32_t width, uint32_t height)
{
    return width * height > smallImage;
}

// Whether the GPU's variant can take a call of a function with nmsEnabled: it needs aligned pointers and
// strides.
template <class... Pointers>
bool suitsGpu(uint32_t width, uint32_t stride, uint32_t nmsEnabled, const uint32_t* tempBuf,
              Pointers... pointers)
{
    return (pointers && ...) && multiples(16, pointers...) && stride >= width && multiples(8, stride) &&
           (!nmsEnabled || (tempBuf && multiples(16, tempBuf)));
}

} // namespace

void nmbCornerFast9u8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride, uint32_t barrier,
                      uint32_t border, uint32_t* xy, uint32_t nCornersMax, uint32_t* numcorners)
{
    if (width > maxWidth)
        return logRefused();
    defaultStride(stride, width);
    Choice<nmbCornerFast9u8C> choice;
    choice.gpuNeeds(multiples(16, src, xy));
    choice.dspNeeds(isLarge(width, height) && multiples(8, src, stride));
    NMB_CHECK(choice, src && xy && numcorners && (stride >= width));
    choice.call(src, width, height, stride, barrier, border, xy, nCornersMax, numcorners);
}

void nmbCornerFast9InMasku8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                            uint32_t barrier, uint32_t border, uint32_t* xy, uint32_t nCornersMax,
                            uint32_t* numcorners, const uint8_t* bitMask, uint32_t maskWidth,
                            uint32_t maskHeight)
{
    if (width > maxWidth)
        return logRefused();
    defaultStride(stride, width);
    Choice<nmbCornerFast9InMasku8C> choice;
    choice.gpuNeeds(multiples(16, src, xy));
    choice.dspNeeds(isLarge(width, height) && multiples(8, src, stride, width));
    NMB_CHECK(choice, src && xy && numcorners && bitMask && (stride >= width));
    choice.call(src, width, height, stride, barrier, border, xy, nCornersMax, numcorners, bitMask, maskWidth,
                maskHeight);
}

void nmbCornerFast10u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                       uint32_t barrier, uint32_t border, uint32_t* xy, uint32_t nCornersMax,
                       uint32_t* nCorners)
{
    if (srcWidth > maxWidth)
        return logRefused();
    defaultStride(srcStride, srcWidth);
    Choice<nmbCornerFast10u8C> choice;
    choice.gpuNeeds(multiples(16, src, xy));
    choice.dspNeeds(isLarge(srcWidth, srcHeight) && multiples(8, src, srcStride, srcWidth));
    NMB_CHECK(choice, src && xy && nCorners && (srcStride >= srcWidth));
    choice.call(src, srcWidth, srcHeight, srcStride, barrier, border, xy, nCornersMax, nCorners);
}

void nmbCornerFast10InMasku8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint32_t barrier, uint32_t border, uint32_t* xy, uint32_t nCornersMax,
                             uint32_t* nCorners, const uint8_t* mask, uint32_t maskWidth, uint32_t maskHeight)
{
    if (srcWidth > maxWidth)
        return logRefused();
    defaultStride(srcStride, srcWidth);
    Choice<nmbCornerFast10InMasku8C> choice;
    choice.gpuNeeds(multiples(16, src, xy));
    choice.dspNeeds(isLarge(srcWidth, srcHeight) && multiples(8, src, srcStride, srcWidth));
    NMB_CHECK(choice, src && xy && nCorners && mask && (srcStride >= srcWidth));
    choice.call(src, srcWidth, srcHeight, srcStride, barrier, border, xy, nCornersMax, nCorners, mask,
                maskWidth, maskHeight);
}

void nmbCornerFast9Scoreu8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                           uint32_t barrier, uint32_t border, uint32_t* xy, uint32_t* scores,
                           uint32_t nCornersMax, uint32_t* numcorners)
{
    if (width > maxWidth)
        return logRefused();
    defaultStride(stride, width);
    Choice<nmbCornerFast9Scoreu8C> choice;
    choice.gpuNeeds(multiples(16, src, xy, scores));
    choice.dspNeeds(isLarge(width, height) && multiples(8, src, stride, width));
    NMB_CHECK(choice, src && xy && scores && numcorners && (stride >= width));
    choice.call(src, width, height, stride, barrier, border, xy, scores, nCornersMax, numcorners);
}

void nmbCornerFast9InMaskScoreu8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                                 uint32_t barrier, uint32_t border, uint32_t* xy, uint32_t* scores,
                                 uint32_t nCornersMax, uint32_t* numcorners, const uint8_t* bitMask,
                                 uint32_t maskWidth, uint32_t maskHeight)
{
    if (width > maxWidth)
        return logRefused();
    defaultStride(stride, width);
    Choice<nmbCornerFast9InMaskScoreu8C> choice;
    choice.gpuNeeds(multiples(16, src, xy, scores));
    choice.dspNeeds(isLarge(width, height) && multiples(8, src, stride, width));
    NMB_CHECK(choice, src && xy && scores && numcorners && bitMask && (stride >= width));
    choice.call(src, width, height, stride, barrier, border, xy, scores, nCornersMax, numcorners, bitMask,
                maskWidth, maskHeight);
}

void nmbCornerFast9Scoreu8_v2(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                              uint32_t barrier, uint32_t border, uint32_t* xy, uint32_t* scores,
                              uint32_t nCornersMax, uint32_t* numcorners, uint32_t nmsEnabled,
                              uint32_t* tempBuf)
{
    defaultStride(stride, width);
    Choice<nmbCornerFast9Scoreu8_v2C> choice;
    choice.gpuNeeds(suitsGpu(width, stride, nmsEnabled, tempBuf, src, xy, scores));
    choice.dspNeeds(isLarge(width, height) && multiples(8, src, stride, width));
    NMB_CHECK(choice, src && xy && scores && numcorners && (stride >= width));
    choice.call(src, width, height, stride, barrier, border, xy, scores, nCornersMax, numcorners, nmsEnabled,
                tempBuf);
}

void nmbCornerFast9InMaskScoreu8_v2(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                                    uint32_t barrier, uint32_t border, uint32_t* xy, uint32_t* scores,
                                    uint32_t nCornersMax, uint32_t* numcorners, const uint8_t* bitMask,
                                    uint32_t maskWidth, uint32_t maskHeight, uint32_t nmsEnabled,
                                    uint32_t* tempBuf)
{
    defaultStride(stride, width);
    Choice<nmbCornerFast9InMaskScoreu8_v2C> choice;
    choice.gpuNeeds(suitsGpu(width, stride, nmsEnabled, tempBuf, src, xy, scores, bitMask));
    choice.dspNeeds(isLarge(width, height) && multiples(8, src, stride, width));
    NMB_CHECK(choice, src && xy && scores && numcorners && bitMask && (stride >= width));
    choice.call(src, width, height, stride, barrier, border, xy, scores, nCornersMax, numcorners, bitMask,
                maskWidth, maskHeight, nmsEnabled, tempBuf);
}

void nmbCornerFast10Scoreu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            uint32_t barrier, uint32_t border, uint32_t* xy, uint32_t* scores,
                            uint32_t nCornersMax, uint32_t* nCorners, uint32_t nmsEnabled, uint32_t* tempBuf)
{
    defaultStride(srcStride, srcWidth);
    Choice<nmbCornerFast10Scoreu8C> choice;
    choice.gpuNeeds(suitsGpu(srcWidth, srcStride, nmsEnabled, tempBuf, src, xy, scores));
    choice.dspNeeds(isLarge(srcWidth, srcHeight) && multiples(8, src, srcStride, srcWidth));
    NMB_CHECK(choice, src && xy && scores && nCorners && (srcStride >= srcWidth));
    choice.call(src, srcWidth, srcHeight, srcStride, barrier, border, xy, scores, nCornersMax, nCorners,
                nmsEnabled, tempBuf);
}

void nmbCornerFast10InMaskScoreu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, uint32_t barrier, uint32_t border, uint32_t* xy,
                                  uint32_t* scores, uint32_t nCornersMax, uint32_t* nCorners,
                                  const uint8_t* mask, uint32_t maskWidth, uint32_t maskHeight,
                                  uint32_t nmsEnabled, uint32_t* tempBuf)
{
    defaultStride(srcStride, srcWidth);
    Choice<nmbCornerFast10InMaskScoreu8C> choice;
    choice.gpuNeeds(suitsGpu(srcWidth, srcStride, nmsEnabled, tempBuf, src, xy, scores, mask));
    choice.dspNeeds(isLarge(srcWidth, srcHeight) && multiples(8, src, srcStride, srcWidth));
    NMB_CHECK(choice, src && xy && scores && nCorners && mask && (srcStride >= srcWidth));
    choice.call(src, srcWidth, srcHeight, srcStride, barrier, border, xy, scores, nCornersMax, nCorners, mask,
                maskWidth, maskHeight, nmsEnabled, tempBuf);
}
