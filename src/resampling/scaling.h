// Begin here: which way an image is scaled. Look for the function, then for the sizes.
//
//     function                   its files   sizes                      way
//     nmbScaleu8, nearest        scale*      x 1/2, x 1/4, x 2          whole.h
//                                            others                     copyPixels.h: copies single pixels
//     nmbScaleu8, bilinear       scale*      x 1/2, x 1/4, x 2          whole.h
//                                            others                     interpolate.h: mixes 2 x 2 pixels
//     nmbScaleu8, area           scale*      smaller by whole factors   whole.h: means of blocks
//                                            x 2                        whole.h
//                                            larger by whole factors    copyPixels.h
//                                            others, no axis reduced    interpolate.h
//                                            others                     areas.h: means, with parts of pixels
//     nmbScaleDownNNu8           nearest*    all                        copyPixels.h
//     nmbScaleDownBLu8           bilinear*   as nmbScaleu8, bilinear, but with weights in integers
//     nmbScaleDownMN...u8        boxes*      all                        boxes.h: means of whole pixels
//     nmbScaleDownu8, By2, By4   reduce*     all                        whole.h: means of blocks
//     nmbScaleDown3To2u8         reduce*     x 2/3                      reduce.h
//     nmbScaleUpPoly...u8        polyphase*  all                        polyphase.h: mixes 4 x 4 pixels
//     ...Gaussian5x5...          gaussian*   x 1/2, x 2                 gaussian.h
//
// The sizes hold for both axes. A factor of 1 is a whole one, too.
//
// So there is one way for each kind of result, and whole.h for sizes at which all pixels are made alike.
// copyPixels.h, interpolate.h, areas.h, boxes.h and polyphase.h take neighbouring pixels of the result out of
// 16 or 32 source pixels by table look-ups (lookUps.h). Where these lie further apart, they are read one by
// one.
//
// This is the vector code. In place of copyPixels.h and whole.h, portable code has plain loops: in scale.h,
// nearestC.cpp, reduce.h and reduceC.cpp. They also do what these two don't serve:
//
//     most results of fewer than eight columns
//     means of blocks of more than 4095 pixels, 128 columns or some 256 rows
//     by area, one axis smaller and the other larger, both by whole factors
//     copies of single pixels out of more than 65535 columns or rows
#pragma once

#include "core/rows.h"

#include <cstdint>

namespace nmb::resampling {

// An image, and another one that it is scaled to. Functions with loops take it by value: the compiler would
// read a reference again after each byte that is stored.
struct Scaling {
    Plane<const uint8_t> src;
    uint32_t srcWidth, srcHeight;
    Plane<uint8_t> dst;
    uint32_t dstWidth, dstHeight;

    // Whether both axes are reduced, or enlarged, exactly "times" times.
    bool reducesBy(uint32_t times) const
    {
        return srcWidth == uint64_t(dstWidth) * times && srcHeight == uint64_t(dstHeight) * times;
    }
    bool enlargesBy(uint32_t times) const
    {
        return dstWidth == uint64_t(srcWidth) * times && dstHeight == uint64_t(srcHeight) * times;
    }
};

} // namespace nmb::resampling
