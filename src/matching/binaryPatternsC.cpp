/*
 * Computes local binary patterns pixel by pixel, and holds the tables from which Sample derives
 * its taps. setPatterns() clears the codes and walks over rows and points, and the lambda handed
 * to it sets one bit in a row of codes. In a flat area each sample counts as equal to its centre,
 * so 8 neighbors give the code 255.
 */
#include "matching/binaryPatterns.h"

#include "matching/functions.h"

using namespace nmb::matching;

// Entry n - 1 is n * (n - 1) / 2, so the 4 points of a circle begin at 6.
const int32_t IND_T[8] = {0, 1, 3, 6, 10, 15, 21, 28};

// clang-format off
const int16_t SINTQ[36] = {0,
                           0, 0,
                           0, 28377, -28378,
                           0, 32767, 0, -32768,
                           0, 31163, 19260, -19261, -31164,
                           0, 28377, 28377, 0, -28378, -28378,
                           0, 25618, 31945, 14217, -14218, -31946, -25619,
                           0, 23170, 32767, 23170, 0, -23170, -32768, -23170};

// An int16_t can't hold 32768, so 1 becomes 32767. With radius 1, sample 0 thus lies just short of
// a pixel and gets two taps, with the weights 512 and 16776704.
const int16_t COSTQ[36] = {32767,
                           32767, -32768,
                           32767, -16384, -16384,
                           32767, 0, -32768, 0,
                           32767, 10126, -26510, -26510, 10126,
                           32767, 16383, -16384, -32768, -16384, 16383,
                           32767, 20430, -7292, -29523, -29523, -7292, 20430,
                           32767, 23170, 0, -23170, -32768, -23170, 0, 23170};
// clang-format on

nmbResult nmbGLBPu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                     uint32_t radius, uint32_t neighbors, uint8_t* dst, uint32_t dstStride)
{
    const auto setBit = [](const uint8_t* center, uint32_t stride, size_t width, const Sample& sample,
                           uint8_t bit, uint8_t* codes) {
        const uint8_t* taps[4];
        locateTaps(center, stride, sample, taps);
        for (size_t x = 0; x < width; ++x) {
            const auto part = [&](int t) { return sample.taps[t].weight * taps[t][x]; };
            // The weights add up to at most 2^24, so even pixels of 255 keep the sum below 2^32.
            // Unused taps have the weight 0 and lie on the centre.
            const uint32_t sum = part(0) + part(1) + part(2) + part(3) + Sample::roundingLoss;
            codes[x] |= sum >= uint32_t(center[x]) << 24 ? bit : 0;
        }
    };
    setPatterns({src, srcStride}, srcWidth, srcHeight, radius, neighbors, {dst, dstStride}, setBit);
    return NIMBRO_RESULT_OK;
}
