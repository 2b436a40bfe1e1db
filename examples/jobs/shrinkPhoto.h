// Halves the width and height of a colour photograph.
//
//     nmbSetOperationMode(nmbModeCpuOnly); // once: the fastest code for this processor
//     std::vector<uint8_t> half(3 * (width / 2) * (height / 2));
//     shrinkPhoto(rgb, width, height, half.data());
#pragma once

#include <nimbro.h>

#include <vector>

// Photograph and result have packed rows of red, green and blue. The photograph has at least 2 x 2 pixels.
inline void shrinkPhoto(const uint8_t* rgb, uint32_t width, uint32_t height, uint8_t* half)
{
    // Most functions take one channel. So the photograph is taken apart, and put together at the end.
    std::vector<uint8_t> channel(std::size_t(width) * height), halves[3];
    for (uint32_t c = 0; c < 3; ++c) {
        nmbChannelExtractu8(rgb, width, height, 0, nullptr, 0, nullptr, 0, NIMBRO_CHANNEL_0 + c,
                            NIMBRO_FORMAT_RGB, channel.data(), width);
        halves[c].resize(std::size_t(width / 2) * (height / 2));
        nmbScaleu8(channel.data(), width, height, 0, halves[c].data(), width / 2, height / 2, 0,
                   NIMBRO_INTERP_AREA); // the mean of 2 x 2 pixels, or a little more if a side is odd
    }
    nmbChannelCombine3Planesu8(halves[0].data(), width / 2, height / 2, 0, halves[1].data(), 0,
                               halves[2].data(), 0, half, 0);
}
