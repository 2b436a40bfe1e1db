#include "features/functions.h"

using namespace nmb::features;

namespace {

bool suitsDsp(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride)
{
    return multiples(4, src, stride) && multiples(8, width) && width * height > smallImage;
}

} // namespace

void nmbCornerHarrisu8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride, uint32_t border,
                       uint32_t* xy, uint32_t nCornersMax, uint32_t* numcorners, int32_t threshold)
{
    defaultStride(stride, width);
    Choice<nmbCornerHarrisu8C> choice;
    choice.gpuNeeds(multiples(16, src, xy) && multiples(8, stride));
    choice.dspNeeds(suitsDsp(src, width, height, stride));
    NMB_CHECK(choice, src && xy && numcorners && width && height && (stride >= width) && width > 4 &&
              height > 4);
    choice.call(src, width, height, stride, border, xy, nCornersMax, numcorners, threshold);
}

void nmbCornerHarrisInMasku8(const uint8_t* srcImg, uint32_t width, uint32_t height, uint32_t stride,
                             uint32_t border, uint32_t* xy, uint32_t nCornersMax, uint32_t* numcorners,
                             int32_t threshold, const uint8_t* bitMask, uint32_t maskWidth,
                             uint32_t maskHeight)
{
    defaultStride(stride, width);
    Choice<nmbCornerHarrisInMasku8C> choice;
    choice.gpuNeeds(multiples(16, srcImg, xy) && multiples(8, width));
    choice.dspNeeds(suitsDsp(srcImg, width, height, stride));
    NMB_CHECK(choice, srcImg && xy && numcorners && bitMask && width && height && (stride >= width) &&
              maskHeight && maskWidth);
    choice.call(srcImg, width, height, stride, border, xy, nCornersMax, numcorners, threshold, bitMask,
                maskWidth, maskHeight);
}

void nmbCornerHarrisAdaptiveu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               uint32_t reserved, float* xy, uint32_t nCornersMax, uint32_t* nCorners,
                               int32_t threshold)
{
    defaultStride(srcStride, srcWidth);
    Choice<nmbCornerHarrisAdaptiveu8C> choice;
    choice.gpuNeeds(multiples(16, src, xy) && multiples(8, srcStride));
    choice.dspNeeds(srcWidth * srcHeight > smallImage);
    NMB_CHECK(choice, src && xy && nCorners && srcWidth && srcHeight && srcStride >= srcWidth &&
              srcWidth > 4 && srcHeight > 4);
    choice.call(src, srcWidth, srcHeight, srcStride, reserved, xy, nCornersMax, nCorners, threshold);
}

uint32_t nmbLocalHarrisMaxu8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                             uint32_t posX, uint32_t posY, uint32_t* maxX, uint32_t* maxY, uint32_t* maxScore)
{
    defaultStride(stride, width);
    Choice<nmbLocalHarrisMaxu8C> choice;
    choice.gpuNeeds(multiples(16, src) && multiples(8, width));
    choice.dspNeeds(false);
    if (!choice.accepts(src && width && height && stride >= width && maxX && maxY && maxScore))
        return 0;
    return choice.call(src, width, height, stride, posX, posY, maxX, maxY, maxScore);
}

nmbResult nmbGoodFeatureToTracku8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                                  float minDistance, uint32_t border, float threshold, uint32_t* xy,
                                  uint32_t nCornersMax, uint32_t* numcorners)
{
    Choice<nmbGoodFeatureToTracku8C> choice;
    if (!choice.accepts(isImage(src, width, stride) && width >= 5 && height >= 5 && xy && nCornersMax &&
                        numcorners))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, width, height, stride, minDistance, border, threshold, xy, nCornersMax,
                             numcorners);
}
