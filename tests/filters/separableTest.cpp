/*
 * Checks the separable convolution from 8-bit pixels to 16-bit results against a slow reference,
 * and the function that pads an image. The tests go through convolve, which fills in the long
 * argument list, while expected recomputes a single pixel in 64 bits from the same taps and
 * Border. The Separable tests run once per variant and read vector where the two may differ.
 * Destinations are filled with -7 where a test must see which pixels were left alone. One test
 * replaces a global allocation hook and another takes nearly all shared scratch buffers, so both
 * give back what they took before they end.
 */
#include "nimbro.h"
#include "nimbro/unprefixed.h"
#include "tests/bothVariants.h"
#include "tests/images.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <vector>

namespace {

using Taps = std::vector<int16_t>;

using Separable = BothVariants;
IN_BOTH_VARIANTS(Separable);

// The reference below reads value for NIMBRO_BORDER_FILL alone, so the other types can leave it at
// 0.
struct Border {
    nmbBorderType type;
    int value = 0;
};

nmbResult convolve(const Image<uint8_t>& src, const Taps& row, const Taps& column, Image<int16_t>& dst,
                   Border border, nmbFilterRegion region = NIMBRO_REGION_ALL, nmbSepKernelType rowHint = 0,
                   nmbSepKernelType columnHint = 0)
{
    return nmbFilterConvSepMxNs16(src.data(), src.width, src.height, 0, row.data(), uint32_t(row.size()),
                                  rowHint, column.data(), uint32_t(column.size()), columnHint, dst.data(), 0,
                                  border.type, border.value, region);
}

// x must lie inside the image, which expected ensures by clamping it first. Only y may lie
// outside: such rows consist of the border value for NIMBRO_BORDER_FILL and repeat the nearest row
// for the other types.
int at(const Image<uint8_t>& src, int x, int y, Border border)
{
    const int inside = std::clamp(y, 0, int(src.height) - 1);
    return y != inside && border.type == NIMBRO_BORDER_FILL ? border.value : src.at(x, inside);
}

// Calculates one pixel by the definition of the convolution.
int expected(const Image<uint8_t>& src, const Taps& row, const Taps& column, Border border, int x, int y)
{
    const int nx = int(row.size()), ny = int(column.size()), last = int(src.width) - 1;
    int64_t all = 0;
    for (int j = 0; j < nx; ++j) {
        // The kernel is applied flipped: with 3 taps, j = 0 reads the pixel at x + 1 and j = 2 the
        // one at x - 1.
        const int u = x + nx / 2 - j, inside = std::clamp(u, 0, last);
        int64_t sum = 0;
        for (int i = 0; i < ny; ++i)
            sum += column[i] * at(src, inside, y + ny / 2 - i, border);
        // Left and right of the image the border value stands for a finished column sum and isn't
        // multiplied by the column taps. With {1, 2, 1} both ways and 300 around a black pixel
        // this gives 300 + 2 * 600 + 300 = 1800, while padding the image first would give 3600.
        all += row[j] * (u != inside && border.type == NIMBRO_BORDER_FILL ? border.value : sum);
    }
    return int(std::clamp<int64_t>(all, INT16_MIN, INT16_MAX));
}

TEST_P(Separable, FollowsItsDefinitionInEveryRegion)
{
    // Kernels whose sums fit 16 bits in both passes, only in the first, or in neither. Sums with {100, 0,
    // 100} exceed 16 bits only because of the border value. The last kernel is larger than most of the
    // images.
    const std::pair<Taps, Taps> kernels[] = {
        {{1, -2, 3, 5, 7}, {2, 0, -1}},
        {{1, 6, 15, 20, 15, 6, 1}, {1, 4, 5, 0, -5, -4, -1}},
        {{300, -2, 31}, {1, 127, 1}},
        {{3}, {2}},
        {{1}, {-200}},
        {{100, 0, 100}, {0}},
        {{1, 2, 3, 4, 5, 6, 7, 8, 9, 8, 7}, {5, 4, 3, 2, 1, 0, -1, -2, -3}}};
    for (const auto& [row, column] : kernels)
        for (const Border border :
             {Border{NIMBRO_BORDER_SKIP}, {NIMBRO_BORDER_FILL, 200}, {NIMBRO_BORDER_CLAMP}})
            for (const auto& [width, height] :
                 {std::pair(1u, 1u), {2, 1}, {3, 7}, {8, 2}, {9, 12}, {20, 5}, {37, 11}})
                for (nmbFilterRegion region = 0; region < 4; ++region) {
                    const Image<uint8_t> src = noise<uint8_t>(width, height);
                    Image<int16_t> dst(width, height, int16_t(-7));
                    ASSERT_EQ(convolve(src, row, column, dst, border, region), NIMBRO_RESULT_OK);
                    // All kernels above have odd sizes, so a window reaches equally far to both
                    // sides.
                    const uint32_t rx = row.size() / 2, ry = column.size() / 2;
                    for (uint32_t y = 0; y < height; ++y)
                        for (uint32_t x = 0; x < width; ++x) {
                            // Adding rx to x, rather than subtracting it from the unsigned width,
                            // keeps this right for images narrower than the kernel, where the
                            // difference would wrap around.
                            const bool inside = x >= rx && x + rx < width && y >= ry && y + ry < height;
                            // Region 3 is accepted but writes nothing. With NIMBRO_BORDER_SKIP,
                            // pixels whose window reaches outside the image keep their -7 in every
                            // region.
                            const bool written =
                                region < 3 && (inside ? region != NIMBRO_REGION_FRAME
                                                      : region != NIMBRO_REGION_INTERIOR && border.type);
                            ASSERT_EQ(dst.at(x, y),
                                      written ? expected(src, row, column, border, int(x), int(y)) : -7)
                                << x << ", " << y << " of " << width << " x " << height << ", region "
                                << region << ", border " << border.type << ", " << row.size() << " taps";
                        }
                }
}

// If all sums fit 16 bits, only the low 16 bits of the border value count, else all 32.
TEST_P(Separable, TakesBorderValuesThatArentPixels)
{
    // In the fourth case the border value enters through the column taps and counts as 20, giving
    // 200 * 20. In the fifth it enters through the row taps in full: -65556, which is clamped to
    // -32768.
    struct {
        Taps row, column;
        int value, expected;
    } const cases[] = {
        {{1, 2, 1}, {1, 2, 1}, 300, 2 * 600 + 600},      {{1, 2, 1}, {1, 2, 1}, -3, 2 * -6 - 6},
        {{1, 2, 1}, {1, 2, 1}, 65536 + 20, 2 * 40 + 40}, {{0, 200, 0}, {0, 0, 1}, 65536 + 20, 200 * 20},
        {{0, 129, -1}, {1}, 65536 + 20, -32768},         {{1}, {0, 0, 200}, 65536 + 20, 32767}};
    const Image<uint8_t> black(1, 1);
    for (const auto& [row, column, value, expected] : cases) {
        Image<int16_t> dst(1, 1);
        EXPECT_EQ(convolve(black, row, column, dst, {NIMBRO_BORDER_FILL, value}), NIMBRO_RESULT_OK);
        EXPECT_EQ(dst.at(0, 0), expected) << value << " with " << row.size() << " x " << column.size();
    }
}

// All threads share 32 scratch buffers, so one convolution must not need several.
TEST_P(Separable, GetsAlongWithTheLastScratchBuffer)
{
    nmbMemInit();
    std::vector<void*> held(31);
    for (void*& buffer : held)
        buffer = nmbGetScratchBufferUnaligned_(1);
    const Image<uint8_t> src(9, 5, uint8_t(1));
    Image<int16_t> dst(9, 5);
    EXPECT_EQ(convolve(src, {1, 1, 1}, {1, 1, 1}, dst, {NIMBRO_BORDER_FILL, 1}), NIMBRO_RESULT_OK);
    for (void* buffer : held)
        nmbReleaseScratchBuffer_(buffer);
    nmbMemDeInit();
}

TEST_P(Separable, TakesHintsAtTheirWord)
{
    const Image<uint8_t> src = noise<uint8_t>(23, 9);
    const Border clamp{NIMBRO_BORDER_CLAMP};
    Image<int16_t> plain(23, 9), hinted(23, 9);
    const Taps smooth = {1, 4, 6, 4, 1}, derive = {1, 2, 0, -2, -1};
    convolve(src, derive, smooth, plain, clamp);
    // Row hint 2 and column hint 4 stand for antisymmetric taps, row hint 1 and column hint 3 for
    // symmetric ones. True hints must not change a single pixel.
    EXPECT_EQ(convolve(src, derive, smooth, hinted, clamp, 0, 2, 3), NIMBRO_RESULT_OK);
    EXPECT_EQ(hinted, plain);
    convolve(src, smooth, derive, plain, clamp);
    EXPECT_EQ(convolve(src, smooth, derive, hinted, clamp, 0, 1, 4), NIMBRO_RESULT_OK);
    EXPECT_EQ(hinted, plain);

    // Pixels whose window reaches outside the image are calculated with the taps as given. For all others the
    // kernel is taken to be antisymmetric, as the caller says: the vector variant mirrors its last half, the
    // portable one its first half.
    convolve(src, vector ? Taps{1, 0, -1} : Taps{7, 0, -7}, {1}, plain, clamp);
    // The hint is wrong on purpose. Away from the edges the middle tap 5 counts as 0, and either 7
    // or -1 is replaced by the negative of its counterpart.
    convolve(src, {7, 5, -1}, {1}, hinted, clamp, 0, 2, 0);
    EXPECT_EQ(hinted.at(5, 5), plain.at(5, 5));
    EXPECT_EQ(hinted.at(0, 5), expected(src, {7, 5, -1}, {1}, clamp, 0, 5));
}

TEST_P(Separable, ReportsWhatItCannotDo)
{
    const Image<uint8_t> src(9, 5, uint8_t(1));
    const Image<int16_t> untouched(9, 5, int16_t(-7));
    const Taps one = {1, 1, 1};
    Image<int16_t> dst = untouched;
    const nmbResult bad = NIMBRO_RESULT_BAD_ARGUMENT;
    EXPECT_EQ(convolve(src, one, one, dst, {3}), bad);
    EXPECT_EQ(convolve(src, one, one, dst, {2}, 0, 0, 5), bad);
    // 2 is a valid hint for rows but not for columns.
    EXPECT_EQ(convolve(src, one, one, dst, {2}, 0, 0, 2), bad);
    EXPECT_EQ(convolve(src, one, {1, 1}, dst, {2}), bad);
    EXPECT_EQ(
        nmbFilterConvSepMxNs16(src.data(), 9, 5, 0, nullptr, 3, 0, one.data(), 3, 0, dst.data(), 0, 2, 0, 0),
        bad);
    auto* const take = nmbGetScratchBufferAligned_;
    // The allocation hook is global, so it must be restored before the next convolution.
    // EXPECT_EQ, unlike ASSERT_EQ, doesn't leave the test on failure, so the restoring line is
    // still reached.
    nmbGetScratchBufferAligned_ = [](unsigned, unsigned) -> void* { return nullptr; };
    EXPECT_EQ(convolve(src, one, one, dst, {2}), NIMBRO_RESULT_NO_MEMORY);
    nmbGetScratchBufferAligned_ = take;
    EXPECT_EQ(dst, untouched);

    // A symmetry type that isn't one for row kernels is noticed only after the left columns, whose windows
    // reach outside the image, have been written.
    EXPECT_EQ(convolve(src, one, one, dst, {2}, 0, 3), bad);
    EXPECT_EQ(dst.at(0, 2), 9);
    EXPECT_EQ(dst.at(1, 2), -7);
    EXPECT_EQ(dst.at(8, 2), -7);
    // Arguments that the chosen region doesn't need aren't checked: the interior ignores border
    // type 7, and the frame ignores both hints of 9. Together the two calls set every pixel to 3 *
    // 3 * 1 = 9.
    EXPECT_EQ(convolve(src, one, one, dst, {7}, NIMBRO_REGION_INTERIOR), NIMBRO_RESULT_OK);
    EXPECT_EQ(convolve(src, one, one, dst, {2}, NIMBRO_REGION_FRAME, 9, 9), NIMBRO_RESULT_OK);
    EXPECT_EQ(dst, Image<int16_t>(9, 5, int16_t(9)));
}

TEST(Padding, SurroundsTheImageByItsBorderType)
{
    const Image<uint8_t> src(3, 2, [](int x, int y) { return 1 + x + 3 * y; });
    const auto padded = [&](uint32_t kernelWidth, nmbBorderType type) {
        Image<uint8_t> dst(5, 4);
        PadImageu8(src.data(), 3, 2, 3, dst.data(), kernelWidth, 3, type, 7);
        return dst.pixels;
    };
    using Bytes = std::vector<uint8_t>;
    EXPECT_EQ(padded(3, 2), (Bytes{1, 1, 2, 3, 3, 1, 1, 2, 3, 3, 4, 4, 5, 6, 6, 4, 4, 5, 6, 6}));
    // A kernel width of 2 pads by one pixel on each side, just like 3, since half of either rounds
    // down to 1.
    EXPECT_EQ(padded(2, 1), (Bytes{7, 7, 7, 7, 7, 7, 1, 2, 3, 7, 7, 4, 5, 6, 7, 7, 7, 7, 7, 7}));
    EXPECT_EQ(padded(3, 5), (Bytes{0, 0, 0, 0, 0, 0, 1, 2, 3, 0, 0, 4, 5, 6, 0, 0, 0, 0, 0, 0}));
}

} // namespace
