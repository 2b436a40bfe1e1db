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
    if (result == Search8x8::noMemory)
        logAssertion(source, memoryLine, "sumTbl");
    if (result == Search8x8::exceedsTables)
        logAssertion(source, sizeLine, "sumW <= ((2*5+1)+8)");
    if (score > maxScore)
        logAssertion(source, 127, "(iNCC >= -128) && (iNCC <= 128)");
}

// Integral images of any height; the public function refuses 2048 rows and more.
void integrate(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride, uint32_t* sums,
               uint32_t* squares)
{
    if (height < 2048)
        nmbIntegratePatchu8_v2(src, width, height, stride, 0, 0, width, height, sums, squares);
    else
        nmbIntegratePatchu8C(src, width, height, stride, 0, 0, width, height, sums, squares);
}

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
    const uint64_t marginX = uint64_t(halfWidth) + patchWidth / 2,
                   marginY = uint64_t(halfHeight) + patchHeight / 2;
    for (size_t i = 0; i < numSearches; ++i) {
        bestX[i] = bestY[i] = 0;
        bestNCC[i] = 0;
        if (marginX > searchCenterX[i] || searchCenterX[i] + marginX >= srcWidth ||
            marginY > searchCenterY[i] || searchCenterY[i] + marginY >= srcHeight)
            return NIMBRO_RESULT_BAD_ARGUMENT;
    }

    const uint32_t stride = 2 * halfWidth + 1 + patchWidth, rows = 2 * halfHeight + 1 + patchHeight;
    const Size entries = Size(stride) * rows;
    const ScratchParts<uint32_t, uint32_t, float, uint32_t, uint64_t> memory(
        {entries, entries, entries, stride, stride});
    if (!memory)
        return NIMBRO_RESULT_NO_MEMORY;
    uint32_t *sums, *squares, *products;
    float* numerators;
    uint64_t* wideProducts;
    std::tie(sums, squares, numerators, products, wideProducts) = memory.parts();
    const uint32_t pixels = patchWidth * patchHeight;
    // Products of up to this many pixels have a sum that fits in 32 bits. Larger patches are divided into
    // bands of rows, whose sums are added up in 64 bits.
    constexpr uint32_t maxBandPixels = UINT32_MAX / (255 * 255);
    const uint32_t bandHeight = std::clamp(maxBandPixels / patchWidth, 1u, patchHeight);

    const auto find = [&](auto means, auto* sumsOfProducts, size_t i) {
        using Search = CorrelationSearch<decltype(means)>;
        const uint8_t* const patch = patches + i * pixels;
        const uint8_t* const region =
            src + size_t(searchCenterY[i] - marginY) * srcStride + size_t(searchCenterX[i] - marginX);
        integrate(region, stride - 1, rows - 1, srcStride, sums, squares);
        typename Search::Sums patchSums = {};
        for (size_t k = 0; k < pixels; ++k) {
            patchSums.sum += patch[k];
            patchSums.squares += uint32_t(patch[k]) * patch[k];
        }
        Search search({sums, squares, stride, patchWidth, patchHeight, bandHeight}, means, patchSums,
                      static_cast<int32_t>(halfWidth), static_cast<int32_t>(halfHeight), numerators);
        if (varianceThreshold && search.patchVariance < varianceThreshold) {
            bestNCC[i] = rejectedScore;
            return NIMBRO_RESULT_BAD_ARGUMENT;
        }
        const auto writeBandDots = [&](uint32_t row, uint32_t height, int32_t dx, int32_t dy, uint32_t n,
                                       uint32_t* to) {
            const int64_t x = int64_t(marginX) + dx, top = int64_t(marginY) + dy - patchHeight / 2 + row;
            current(dotProductN_)(patch + size_t(row) * patchWidth, patchWidth, height, region, srcStride,
                                  static_cast<uint32_t>(x), static_cast<uint32_t>(top + height / 2), n, to);
        };
        const auto writeDots = [&](int32_t dx, int32_t dy, uint32_t n, auto* to) {
            if constexpr (sizeof *to == sizeof *products)
                return writeBandDots(0, patchHeight, dx, dy, n, to);
            std::fill_n(to, n, 0);
            for (uint32_t row = 0; row < patchHeight; row += bandHeight) {
                writeBandDots(row, std::min(bandHeight, patchHeight - row), dx, dy, n, products);
                for (uint32_t k = 0; k < n; ++k)
                    to[k] += products[k];
            }
        };
        const bool found =
            search.patchVariance > 0 &&
            search.run([=](int32_t) { return static_cast<int32_t>(halfWidth); }, writeDots, sumsOfProducts);
        if (search.metFlatWindow)
            logAssertion(source, 994, "denomImage > 0");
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
        const int16_t score = search.scoreAt(search.x, search.y);
        if (score > maxScore)
            logAssertion(source, 841, "(iNCC >= -128) && (iNCC <= 128)");
        bestNCC[i] = score;
        if (findSubPixel) {
            subX[i] = search.offsetX(score);
            subY[i] = search.offsetY(score);
        }
        return NIMBRO_RESULT_OK;
    };
    for (size_t i = 0; i < numSearches; ++i) {
        const nmbResult result = bandHeight == patchHeight
                                     ? find(MeansOfAnyPixels<uint32_t>{pixels}, products, i)
                                     : find(MeansOfAnyPixels<uint64_t>{pixels}, wideProducts, i);
        if (result != NIMBRO_RESULT_OK)
            return result;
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
