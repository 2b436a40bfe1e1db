/*
 * Finds where a patch correlates best with an image, in portable code. The two searches for 8 x 8
 * patches follow Search8x8 and supply just its working memory and arithmetic. The third takes
 * patches of any size and many searches per call: it checks all regions, allocates one set of
 * tables, then runs the searches in turn on these same tables. Large patches are multiplied in
 * bands of rows, whose 32-bit products are added up in 64 bits.
 */
#include "matching/ncc8x8.h"

#include "core/assertion.h"
#include "core/scratch.h"
#include "matching/functions.h"
#include "nimbro/matching.h"

#include <algorithm>

using namespace nmb::matching;

namespace {

constexpr char source[] = "src/cpu/nimbroNCCPatchC";
constexpr int32_t maxScore = 128;

// Working memory for one search, held as long as this object lives. Search8x8 tests it with
// operator bool before it uses the tables.
struct ScratchTables {
    explicit operator bool() const { return bool(memory_); }
    Search8x8::Tables& operator*() const { return *memory_; }

private:
    const Scratch<Search8x8::Tables> memory_{1, unalignedScratch};
};

struct CircleTools {
    using Memory = ScratchTables;
    static void integrate(const uint8_t* rows, uint32_t width, uint32_t x, uint32_t side, uint32_t* sums,
                          uint32_t* squares)
    {
        // The search passes a pointer to its first row, so the square starts at row 0 of an image
        // of "side" rows. The second width is the stride, as rows follow each other without gaps.
        nmbIntegratePatchu8C(rows, width, side, width, x, 0, side, side, sums, squares);
    }
    static constexpr auto integratePatch = nmbIntegrateImageLine64u8C;
    static constexpr auto dotProducts = nmbDotProduct8x8u8C;
};

struct SquareTools : PublicTools {
    using Memory = ScratchTables;
};

// Logs searches for which there was no working memory or too little, and scores above 128, that of a perfect
// match. The template's arguments are the source lines that the log names.
template <int memoryLine, int sizeLine>
void logResult(int32_t result, int32_t score)
{
    if (result == noMemory)
        logAssertion(source, memoryLine, "sumTbl");
    if (result == exceedsTables)
        logAssertion(source, sizeLine, "sumW <= ((2*5+1)+8)");
    if (score > maxScore)
        logAssertion(source, 127, "(iNCC >= -128) && (iNCC <= 128)");
}

// What the searches for patches of any size have in common: sizes, and working memory.
struct RectSearch {
    uint32_t srcStride, patchWidth, patchHeight, halfWidth, halfHeight, bandHeight;
    uint32_t *sums, *squares, *products;
    float* numerators;

    // Searches a region for a patch. "dots" is working memory for a row of dot products.
    template <class Sum>
    SearchResult find(const uint8_t* patch, const uint8_t* region, uint32_t centerX, uint32_t centerY,
                      int32_t varianceThreshold, const MatchOutputs<uint32_t>& to, Sum* dots) const
    {
        // The region covers 2 * half + 1 windows in each direction: with a half of 5 and a patch
        // of 8 pixels, 11 windows need 18 pixels. The integral images have one more column, hence
        // the width + 1 below.
        const uint32_t width = 2 * halfWidth + patchWidth, height = 2 * halfHeight + patchHeight;
        // The public function refuses 2048 rows and more.
        const auto integrate = height < 2048 ? nmbIntegratePatchu8_v2 : nmbIntegratePatchu8C;
        integrate(region, width, height, srcStride, 0, 0, width, height, sums, squares);
        const uint32_t pixels = patchWidth * patchHeight;
        WindowSums<Sum> patchSums = {};
        for (size_t k = 0; k < pixels; ++k) {
            patchSums.sum += patch[k];
            patchSums.squares += uint32_t(patch[k]) * patch[k];
        }
        const int32_t halfX = static_cast<int32_t>(halfWidth), halfY = static_cast<int32_t>(halfHeight);
        CorrelationSearch search({sums, squares, width + 1, patchWidth, patchHeight, bandHeight},
                                 MeansOfAnyPixels<Sum>{pixels}, patchSums, halfX, halfY, numerators);
        const auto writeDots = [&](int32_t dx, int32_t dy, uint32_t n, Sum* row) {
            // Offsets count from the centre of the search, windows from the corner of the region:
            // dx = -halfX is window 0.
            multiply(patch, region, uint32_t(dx + halfX), uint32_t(dy + halfY), n, row);
        };
        const SearchResult result = findMatch(search, centerX, centerY, varianceThreshold, to, [&] {
            // A patch without variance is not searched: run() is skipped.
            return search.patchVariance > 0 && search.run([=](int32_t) { return halfX; }, writeDots, dots);
        });
        if (search.metFlatWindow)
            logAssertion(source, 994, "denomImage > 0");
        if (*to.score > maxScore)
            logAssertion(source, 841, "(iNCC >= -128) && (iNCC <= 128)");
        return result;
    }

private:
    // Writes the dot products of a patch with n windows of a region, of which the first begins at (x, y).
    template <class Sum>
    void multiply(const uint8_t* patch, const uint8_t* region, uint32_t x, uint32_t y, uint32_t n,
                  Sum* dots) const
    {
        const auto multiplyBand = [&](uint32_t row, uint32_t height, uint32_t* to) {
            // The function takes pixel (width / 2, height / 2) of the first window, not its
            // corner, and subtracts these halves again. The height must be that of the band, which
            // is the whole patch to the function.
            current(dotProductN_)(patch + size_t(row) * patchWidth, patchWidth, height, region, srcStride,
                                  x + patchWidth / 2, y + row + height / 2, n, to);
        };
        // With 32-bit sums one band covers the patch, and dots is the same array as products. The
        // loop below would then add the products to themselves and double them.
        if constexpr (std::is_same_v<Sum, uint32_t>)
            return multiplyBand(0, patchHeight, dots);
        std::fill_n(dots, n, 0);
        for (uint32_t row = 0; row < patchHeight; row += bandHeight) {
            multiplyBand(row, std::min(bandHeight, patchHeight - row), products);
            for (uint32_t k = 0; k < n; ++k)
                dots[k] += products[k];
        }
    }
};

} // namespace

NMB_SEARCH_8X8(nmbNCCPatchOnCircle8x8u8C, inCircle<CircleTools>, (logResult<195, 208>))
NMB_SEARCH_8X8(nmbNCCPatchOnSquare8x8u8C, inSquare<SquareTools>, (logResult<417, 429>))

nmbResult nmbNCCPatchesOnRectu8C(const uint8_t* patches, uint32_t patchWidth, uint32_t patchHeight,
                                 const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, const uint32_t* searchCenterX,
                                 const uint32_t* searchCenterY, uint32_t searchWidth, uint32_t searchHeight,
                                 int32_t varianceThreshold, uint32_t* bestX, uint32_t* bestY,
                                 int32_t* bestNCC, uint32_t findSubPixel, float* subX, float* subY,
                                 uint32_t numSearches)
{
    const uint32_t halfWidth = searchWidth / 2, halfHeight = searchHeight / 2;
    // The sums are in 64 bits so that they can't wrap around. With a half of 5 and a patch of 8
    // the margin is 9: a centre at 9 needs 19 columns, although its region ends at column 17.
    const uint64_t marginX = uint64_t(halfWidth) + patchWidth / 2,
                   marginY = uint64_t(halfHeight) + patchHeight / 2;
    // All centres are checked before the first search. At a bad one, the outputs up to and
    // including its own are 0 and later ones are untouched.
    for (size_t i = 0; i < numSearches; ++i) {
        bestX[i] = bestY[i] = 0;
        bestNCC[i] = 0;
        if (marginX > searchCenterX[i] || searchCenterX[i] + marginX >= srcWidth ||
            marginY > searchCenterY[i] || searchCenterY[i] + marginY >= srcHeight)
            return NIMBRO_RESULT_BAD_ARGUMENT;
    }

    // One column and one row more than the region has, for the integral images. A row of products
    // needs less, 2 * halfWidth + 1 entries.
    const uint32_t stride = 2 * halfWidth + 1 + patchWidth, rows = 2 * halfHeight + 1 + patchHeight;
    const Size entries = Size(stride) * rows;
    const ScratchParts<uint32_t, uint32_t, float, uint32_t, uint64_t> memory(
        {entries, entries, entries, stride, stride});
    if (!memory)
        return NIMBRO_RESULT_NO_MEMORY;
    const auto [sums, squares, numerators, products, wideProducts] = memory.parts();
    // Products of up to this many pixels have a sum that fits in 32 bits. Larger patches are divided into
    // bands of rows, whose sums are added up in 64 bits.
    constexpr uint32_t maxBandPixels = UINT32_MAX / (255 * 255);
    // The limit is 66051 pixels, so a patch of 300 x 300 has bands of 220 rows and is multiplied
    // as 220 and 80 rows. Neither size may be 0 here: the width is a divisor, and the clamp's
    // upper limit must not be below 1.
    const uint32_t bandHeight = std::clamp(maxBandPixels / patchWidth, 1u, patchHeight);
    const RectSearch search = {srcStride,  patchWidth, patchHeight, halfWidth, halfHeight,
                               bandHeight, sums,       squares,     products,  numerators};
    for (size_t i = 0; i < numSearches; ++i) {
        const uint32_t x = searchCenterX[i], y = searchCenterY[i];
        const auto find = [&, i = i](auto* dots) {
            return search.find(patches + i * patchWidth * patchHeight,
                               src + size_t(y - marginY) * srcStride + size_t(x - marginX), x, y,
                               varianceThreshold,
                               {bestX + i, bestY + i, bestNCC + i, findSubPixel ? subX + i : nullptr,
                                findSubPixel ? subY + i : nullptr},
                               dots);
        };
        // The type of the array selects 32-bit or 64-bit sums throughout find().
        const SearchResult result = bandHeight == patchHeight ? find(products) : find(wideProducts);
        // The first search without a match ends the call. Earlier results stay, and the outputs of
        // later searches keep the zeros from the loop above.
        if (result != found)
            return result == flatPatch ? NIMBRO_RESULT_BAD_ARGUMENT : NIMBRO_RESULT_FAIL;
    }
    return NIMBRO_RESULT_OK;
}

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
