/*
 * Finds how 16x16 blocks of one 8-bit image have moved in a second one. The tracking function
 * walks a grid over a region and uses the two block kernels at the end to drop blocks not worth a
 * search. For the others a Search starts at the block's own place, tries a window around it and
 * remembers the best place with the smallest and largest difference. Only clear matches at a new
 * place reach the four output arrays, which share one index.
 */
#include "motion/functions.h"
#include "nimbro/arithmetic.h"
#include "nimbro/motion.h"

#include <algorithm>
#include <cstdlib>

using namespace nmb::motion;

namespace {

constexpr uint32_t blockSize = 16;

// Searches the second image for the place (x, y) where a block of the first one fits best. "best" and "worst"
// are the smallest and the largest sum of absolute differences met on the way.
struct Search {
    const uint8_t *block, *image;
    uint32_t stride;
    uint32_t x, y;
    uint32_t best, worst = 0;

    uint32_t differenceAt(uint32_t atX, uint32_t atY) const
    {
        return nmbSumOfAbsoluteDiff16x16u8(block, stride, image + size_t(atY) * stride + atX, stride);
    }

    // All bounds are inclusive. Only a strictly smaller difference moves the best place, so among
    // equal ones the first wins, and a block that fits nowhere better stays where it started. The
    // counters have 64 bits so that adding a large step can't wrap and keep the loop running.
    void tryFrom(uint64_t left, uint64_t top, uint64_t right, uint64_t bottom, uint64_t step)
    {
        for (uint64_t atY = top; atY <= bottom; atY += step)
            for (uint64_t atX = left; atX <= right; atX += step) {
                const uint32_t difference = differenceAt(uint32_t(atX), uint32_t(atY));
                worst = std::max(worst, difference);
                if (difference < best) {
                    best = difference;
                    x = uint32_t(atX);
                    y = uint32_t(atY);
                }
            }
    }
};

uint64_t before(uint32_t position, uint32_t distance)
{
    // Stops at 0 instead of wrapping: before(5, 8) is 0, before(20, 8) is 12.
    return position - std::min(position, distance);
}

} // namespace

int32_t nmbTrackBMOpticalFlow16x16u8C(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth,
                                      uint32_t srcHeight, uint32_t srcStride, uint32_t roiLeft,
                                      uint32_t roiTop, uint32_t roiRight, uint32_t roiBottom,
                                      uint32_t gridStep, uint32_t searchWidth, uint32_t searchHeight,
                                      uint32_t searchStep, uint32_t, uint32_t* numVectors, uint32_t* blockX,
                                      uint32_t* blockY, uint32_t* matchX, uint32_t* matchY)
{
    // Bad sizes give 2 before any output is written. The first two tests also keep lastX and lastY
    // below from wrapping.
    if (srcWidth < blockSize || srcHeight < blockSize || srcStride < srcWidth || roiRight > srcWidth ||
        roiBottom > srcHeight || roiRight - roiLeft < blockSize || roiBottom - roiTop < blockSize ||
        !gridStep || !searchStep)
        return 2;
    const uint64_t lastX = srcWidth - blockSize, lastY = srcHeight - blockSize;
    // Rounds up to a multiple of gridStep, but not past the last place where a block fits: with
    // gridStep 16, 100 becomes 112.
    const auto gridEnd = [=](uint64_t to, uint64_t last) {
        return std::min((to + gridStep - 1) / gridStep * gridStep, last);
    };
    const uint64_t right = gridEnd(roiRight, lastX), bottom = gridEnd(roiBottom, lastY);
    uint32_t found = 0;
    // Starts are rounded down, so the grid always lies on multiples of gridStep: with a step of
    // 16, roiLeft 20 starts at 16.
    for (uint64_t gridY = roiTop - roiTop % gridStep; gridY <= bottom; gridY += gridStep)
        for (uint64_t gridX = roiLeft - roiLeft % gridStep; gridX <= right; gridX += gridStep) {
            const uint32_t x = uint32_t(gridX), y = uint32_t(gridY);
            const size_t offset = size_t(y) * srcStride + x;
            // Searching takes long, so blocks are skipped that are dark, or that have hardly changed except
            // in brightness.
            const uint32_t sum = current(calculateBlockSum16x16_)(src1 + offset, srcStride);
            // For 256 pixels, 5120 is a mean of 20. The second limit grows with brightness: a sum
            // of 25600 (mean 100) gives 1280 + 2048 = 3328, or 13 per pixel.
            if (sum < 5120 || current(calculateBlockSAD_ZeroMean16x16_)(src1 + offset, src2 + offset,
                                                                        srcStride) < 1280 + 8 * sum / 100)
                continue;
            Search search = {src1 + offset, src2, srcStride, x, y, 0};
            // The block's own place is measured separately because the search may step over it:
            // with searchWidth 8 and searchStep 3 it tries x - 2 and x + 1, but not x.
            search.best = search.differenceAt(x, y);
            search.tryFrom(before(x, searchWidth), before(y, searchHeight),
                           std::min(gridX + searchWidth, lastX), std::min(gridY + searchHeight, lastY),
                           searchStep);
            // A coarse step leaves gaps, so the direct neighbours of the best place are tried as
            // well. The bounds are fixed before the call, so the window doesn't move while
            // search.x changes.
            if (searchStep > 1)
                search.tryFrom(before(search.x, 1), before(search.y, 1),
                               std::min<uint64_t>(search.x + 1, lastX),
                               std::min<uint64_t>(search.y + 1, lastY), 1);
            // Rejects even areas, where each place fits about equally well. With a sum of 6000, a
            // best of 2900 passes the second test (5800 < 6000), but worst must then be at least
            // 5802.
            if ((search.x != x || search.y != y) && 2 * search.best < sum && search.best < search.worst / 2) {
                // Each array needs room for as many entries as the grid has places.
                blockX[found] = x;
                blockY[found] = y;
                matchX[found] = search.x;
                matchY[found] = search.y;
                ++found;
            }
        }
    *numVectors = found;
    return 0;
}

// The result is at most 256 * 255 = 65280.
uint32_t calculateBlockSum16x16C(const uint8_t* block, uint32_t stride)
{
    uint32_t sum = 0;
    for (uint32_t y = 0; y < blockSize; ++y, block += stride)
        for (uint32_t x = 0; x < blockSize; ++x)
            sum += block[x];
    return sum;
}

// Shifts a by the difference of the means, so that a mere change in brightness costs nothing: if a
// is 100 and b is 130 throughout, brighter is 30 and the sum 0. The means are rounded down to
// whole levels.
uint32_t calculateBlockSAD_ZeroMean16x16C(const uint8_t* a, const uint8_t* b, uint32_t stride)
{
    const auto mean = [=](const uint8_t* block) {
        return static_cast<int32_t>(current(calculateBlockSum16x16_)(block, stride) >> 8);
    };
    const int32_t brighter = mean(b) - mean(a);
    uint32_t sum = 0;
    for (uint32_t y = 0; y < blockSize; ++y, a += stride, b += stride)
        for (uint32_t x = 0; x < blockSize; ++x)
            sum += static_cast<uint32_t>(std::abs(a[x] + brighter - b[x]));
    return sum;
}
