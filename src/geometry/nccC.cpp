/*
 * Finds the position where a patch correlates best with an image, by normalised cross-correlation.
 * The 8x8 searches come from a macro and get their logging from here. The general search handles
 * several patches of any size: it checks all centres, then builds integral images of each region,
 * from which CorrelationSearch gets the sums of any window, and supplies the dot products through
 * a callback. The first failure ends the whole call; results of earlier searches stay.
 */
#include "geometry/ncc8x8.h"

#include "core/assertion.h"
#include "core/scratch.h"
#include "geometry/functions.h"
#include "nimbro/analysis.h"

using namespace nmb;

namespace {

constexpr char source[] = "src/cpu/nimbroNCCPatchC";
constexpr int32_t largestScore = 128;

// The line is a template parameter so that the two searches can share this function and still log
// their own numbers.
template <int line>
void logOddities(int32_t result, int32_t score)
{
    if (result == Search8x8::tooLarge)
        logAssertion(source, line, "sumW <= ((2*5+1)+8)");
    if (score > largestScore)
        logAssertion(source, 127, "(iNCC >= -128) && (iNCC <= 128)");
}

} // namespace

NMB_SEARCH_8X8(nmbNCCPatchOnCircle8x8u8C, inCircle, logOddities<208>)
NMB_SEARCH_8X8(nmbNCCPatchOnSquare8x8u8C, inSquare, logOddities<429>)

nmbResult nmbNCCPatchesOnRectu8C(const uint8_t* patches, uint32_t patchWidth, uint32_t patchHeight,
                                 const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, const uint32_t* searchCenterX,
                                 const uint32_t* searchCenterY, uint32_t searchWidth, uint32_t searchHeight,
                                 int32_t varianceThreshold, uint32_t* bestX, uint32_t* bestY,
                                 int32_t* bestNCC, uint32_t findSubPixel, float* subX, float* subY,
                                 uint32_t numSearches)
{
    const uint32_t halfWidth = searchWidth / 2, halfHeight = searchHeight / 2;
    // The margin reaches from the centre to the edge of the outermost window. For a patch 8 wide
    // and a search width of 5 it is 2 + 4 = 6. The sums have 64 bits so that large sizes can't
    // wrap around and pass the check below.
    const uint64_t marginX = uint64_t(halfWidth) + patchWidth / 2,
                   marginY = uint64_t(halfHeight) + patchHeight / 2;
    // All centres are checked before the first search, so a bad one costs no work. Results are
    // cleared on the way, and searches that aren't reached after a later failure keep these zeros.
    for (size_t i = 0; i < numSearches; ++i) {
        bestX[i] = bestY[i] = 0;
        bestNCC[i] = 0;
        if (marginX > searchCenterX[i] || searchCenterX[i] + marginX >= srcWidth ||
            marginY > searchCenterY[i] || searchCenterY[i] + marginY >= srcHeight)
            return NIMBRO_RESULT_BAD_ARGUMENT;
    }

    // The tables' entries, the last of them for numerators and a row of dot products.
    const uint32_t stride = 2 * halfWidth + 1 + patchWidth, rows = 2 * halfHeight + 1 + patchHeight;
    const Size entries = Size(stride) * rows;
    const Scratch<uint32_t> memory(entries * 3 + stride);
    if (!memory)
        return NIMBRO_RESULT_NO_MEMORY;
    uint32_t *const sums = memory, *const squares = sums + entries.value(),
                    *const numerators = squares + entries.value(),
                    *const products = numerators + entries.value();
    const MeanOfAny mean = {patchWidth * patchHeight};
    for (size_t i = 0; i < numSearches; ++i) {
        const uint8_t* const patch = patches + i * mean.pixels;
        const uint8_t* const region =
            src + size_t(searchCenterY[i] - marginY) * srcStride + size_t(searchCenterX[i] - marginX);
        // An integral image has one row and one column more than its pixels. In the example above,
        // the region is 12 pixels wide and stride is 13.
        nmbIntegratePatchu8_v3(region, stride - 1, rows - 1, srcStride, 0, 0, stride - 1, rows - 1, sums, 0,
                               squares, 0);
        WindowSums patchSums = {};
        for (size_t k = 0; k < mean.pixels; ++k) {
            patchSums.sum += patch[k];
            // The sum of squares fits in 32 bits for up to 66051 pixels, as each adds at most 255
            // * 255 = 65025.
            patchSums.squares += uint32_t(patch[k]) * patch[k];
        }
        CorrelationSearch search(Integrals{sums, squares, stride, patchWidth, patchHeight}, mean, patchSums,
                                 static_cast<int32_t>(halfWidth), static_cast<int32_t>(halfHeight),
                                 reinterpret_cast<int32_t*>(numerators));
        // A threshold of 0 turns off this test and the one for the window found. A patch below the
        // threshold counts as a bad argument, a window at or below it as a failed search.
        if (varianceThreshold && search.patchVariance < varianceThreshold) {
            bestNCC[i] = rejectedScore;
            return NIMBRO_RESULT_BAD_ARGUMENT;
        }
        // dx and dy are relative to the search centre, which lies at (marginX, marginY) in the
        // region. With a margin of 6 and a patch 8 wide, dx = -2 gives x = 4, and the dot
        // product's first window starts at 4 - 4 = 0, the region's first column.
        const auto dots = [=](int32_t dx, int32_t dy, uint32_t n, uint32_t* to) {
            current(dotProductN_)(patch, patchWidth, patchHeight, region, srcStride,
                                  static_cast<uint32_t>(int64_t(marginX) + dx),
                                  static_cast<uint32_t>(int64_t(marginY) + dy), n, to);
        };
        // A patch of equal pixels has no variance to divide by, so the search isn't run and the
        // call fails. The callback gives every row the same half width, which makes the area a
        // rectangle.
        const bool found =
            search.patchVariance > 0 &&
            search.run([=](int32_t) { return static_cast<int32_t>(halfWidth); }, dots, products);
        if (search.metFlat)
            logAssertion(source, 994, "denomImage > 0");
        // This comes before the test of found, so a failed search can still report a position,
        // with a score of 0. A negative offset works by wrapping around: 10 + uint32_t(-3) is 7.
        if (search.hasPosition) {
            bestX[i] = searchCenterX[i] + static_cast<uint32_t>(search.x);
            bestY[i] = searchCenterY[i] + static_cast<uint32_t>(search.y);
        }
        if (!found)
            return NIMBRO_RESULT_FAIL;
        if (varianceThreshold && search.varianceAt(search.x, search.y) <= varianceThreshold) {
            bestNCC[i] = rejectedScore;
            return NIMBRO_RESULT_FAIL;
        }
        // A score out of range is logged but stored all the same.
        const int16_t score = search.scoreAt(search.x, search.y);
        if (score > largestScore)
            logAssertion(source, 841, "(iNCC >= -128) && (iNCC <= 128)");
        bestNCC[i] = score;
        if (findSubPixel) {
            subX[i] = search.offsetX(score);
            subY[i] = search.offsetY(score);
        }
    }
    return NIMBRO_RESULT_OK;
}

// x and y are the centre of the first window, and window k lies k pixels further right. The caller
// must make sure that all count windows are inside the image.
void dotProductNC(const uint8_t* patch, uint32_t patchWidth, uint32_t patchHeight, const uint8_t* src,
                  uint32_t srcStride, uint32_t x, uint32_t y, uint32_t count, uint32_t* out)
{
    const uint8_t* const first = src + size_t(y - patchHeight / 2) * srcStride + (x - patchWidth / 2);
    for (size_t k = 0; k < count; ++k) {
        uint32_t sum = 0;
        for (size_t r = 0; r < patchHeight; ++r)
            for (size_t c = 0; c < patchWidth; ++c)
                sum += uint32_t(patch[r * patchWidth + c]) * first[r * srcStride + k + c];
        out[k] = sum;
    }
}
