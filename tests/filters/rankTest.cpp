// Filters that choose or compare pixels: medians, morphology and thresholds.
#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"
#include "tests/images.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <vector>

namespace {

using Ranks = BothVariants;
IN_BOTH_VARIANTS(Ranks);

constexpr nmbResult ok = NIMBRO_RESULT_OK, bad = NIMBRO_RESULT_BAD_ARGUMENT;
using Bytes = Image<uint8_t>;

Bytes inverted(Bytes image)
{
    for (uint8_t& pixel : image.pixels)
        pixel = uint8_t(255 - pixel);
    return image;
}

// A median is above a level exactly when more than half of the pixels in its window are.
TEST_P(Ranks, MediansSplitTheirWindowsInHalves)
{
    const Bytes src = noise<uint8_t>(43, 9);
    const Image<int16_t> wide(43, 9, [&](int x, int y) { return 200 * src.at(x, y) - 30000; });
    Bytes dst(43, 9, uint8_t(7));
    nmbFilterMedian3x3u8(src.data(), 43, 9, dst.data());
    for (const auto& [m, n] :
         {std::pair(3u, 3u), {3, 5}, {5, 3}, {3, 7}, {7, 3}, {5, 5}, {5, 7}, {7, 5}, {9, 3}}) {
        Image<int16_t> medians(43, 9);
        ASSERT_EQ(nmbFilterMedianMxNs16(wide.data(), 43, 9, 86, m, n, medians.data(), 86), ok);
        for (uint32_t y = 0; y < 9; ++y)
            for (uint32_t x = 0; x < 43; ++x) {
                const bool inside = x >= m / 2 && x + m / 2 < 43 && y >= n / 2 && y + n / 2 < 9;
                if (!inside) {
                    ASSERT_EQ(medians.at(x, y), wide.at(x, y));
                    continue;
                }
                uint32_t above = 0, below = 0;
                for (uint32_t i = 0; i < m * n; ++i) {
                    const int16_t pixel = wide.at(x + i % m - m / 2, y + i / m - n / 2);
                    above += pixel > medians.at(x, y);
                    below += pixel < medians.at(x, y);
                }
                ASSERT_LE(std::max(above, below), m * n / 2) << x << ", " << y;
                if (m == 3 && n == 3) {
                    ASSERT_EQ(200 * dst.at(x, y) - 30000, medians.at(x, y));
                }
            }

        // Filtering only the first columns gives the same medians there.
        for (const uint32_t columns : {4, 5, 10}) {
            Image<int16_t> narrow(43, 9);
            ASSERT_EQ(nmbFilterMedianMxNs16(wide.data(), columns, 9, 86, m, n, narrow.data(), 86), ok);
            for (uint32_t y = 0; y < 9; ++y)
                for (uint32_t x = 0; x < 43; ++x) {
                    const int16_t inside = x + m / 2 < columns ? medians.at(x, y) : wide.at(x, y);
                    ASSERT_EQ(narrow.at(x, y), x < columns ? inside : 0);
                }
        }
    }
    for (uint32_t x = 0; x < 43; ++x)
        ASSERT_EQ(dst.at(x, 0) + dst.at(x, 8), 14);

    // With a window larger than the image all pixels are copied.
    Image<int16_t> copy(43, 9);
    EXPECT_EQ(nmbFilterMedianMxNs16(wide.data(), 43, 9, 86, 3, 11, copy.data(), 86), ok);
    EXPECT_EQ(copy, wide);
    EXPECT_EQ(nmbFilterMedianMxNs16(wide.data(), 43, 9, 0, 3, 3, copy.data(), 86), bad);
    EXPECT_EQ(nmbFilterMedianMxNs16(wide.data(), 43, 9, 86, 3, 3, copy.data(), 0), bad);
    EXPECT_EQ(nmbFilterMedianMxNs16(wide.data(), 43, 9, 86, 4, 3, copy.data(), 86), bad);
}

// The zero-one principle: a filter that only compares and exchanges values is right for all windows if it is
// right for those that hold only the lowest and the highest value. The vector variant first sorts the rows
// and columns of a window, after which the highest values form a staircase. The test tries every staircase.
TEST_P(Ranks, MediansAreRightForAllWindows)
{
    constexpr int16_t lowest = INT16_MIN, highest = INT16_MAX;
    for (const uint32_t m : {3u, 5u, 7u})
        for (const uint32_t n : {3u, 5u, 7u}) {
            std::vector<bool> isDown(m + n); // the staircase's steps: to the right or down
            std::fill_n(isDown.rbegin(), n, true);
            do {
                Image<int16_t> window(m, n, lowest), medians(m, n);
                uint32_t x = 0, y = 0, count = 0;
                for (const bool down : isDown)
                    if (down) {
                        std::fill_n(window.data() + m * y++, x, highest);
                        count += x;
                    } else {
                        ++x;
                    }
                ASSERT_EQ(nmbFilterMedianMxNs16(window.data(), m, n, 2 * m, m, n, medians.data(), 2 * m), ok);
                ASSERT_EQ(medians.at(m / 2, n / 2), count > m * n / 2 ? highest : lowest)
                    << count << " of " << m << " x " << n;
            } while (std::next_permutation(isDown.begin(), isDown.end()));
        }
}

TEST_P(Ranks, SmallWindowsEndWhereTheImageDoes)
{
    for (uint32_t width = 1; width < 40; width += width < 5 ? 1 : 7)
        for (uint32_t height = 1; height < 8; ++height) {
            const Bytes src = noise<uint8_t>(width, height);
            Bytes largest(width, height), smallest(width, height);
            nmbFilterDilate3x3u8_v2(src.data(), width, height, 0, largest.data(), 0);
            nmbFilterErode3x3u8(inverted(src).data(), width, height, smallest.data());
            ASSERT_EQ(inverted(smallest), largest);
            for (uint32_t y = 0; y < height; ++y)
                for (uint32_t x = 0; x < width; ++x) {
                    uint8_t expected = 0;
                    for (uint32_t v = y - (y > 0); v <= std::min(y + 1, height - 1); ++v)
                        for (uint32_t u = x - (x > 0); u <= std::min(x + 1, width - 1); ++u)
                            expected = std::max(expected, src.at(u, v));
                    ASSERT_EQ(largest.at(x, y), expected)
                        << x << ", " << y << " of " << width << " x " << height;
                }
        }
}

uint8_t largestOf(const Bytes& src, uint32_t left, uint32_t right, uint32_t top, uint32_t bottom)
{
    uint8_t largest = 0;
    for (uint32_t y = top; y < bottom; ++y)
        for (uint32_t x = left; x < right; ++x)
            largest = std::max(largest, src.at(x, y));
    return largest;
}

TEST_P(Ranks, LargeWindowsHaveAFrameOfBlocks)
{
    for (const uint32_t size : {0u, 1u, 3u, 4u, 5u, 9u, 14u, 17u, 33u})
        for (const auto& [width, height] : {std::pair(61u, 40u), {17, 34}, {32, 32}, {20, 17}}) {
            const uint32_t k = size / 2, right = width - k, bottom = height - k;
            const Bytes src = noise<uint8_t>(width, height);
            Bytes dst(width, height), eroded(width, height);
            ASSERT_EQ(nmbFilterDilateNxNu8(src.data(), width, height, 0, size, dst.data(), 0), ok);
            ASSERT_EQ(nmbFilterErodeNxNu8(inverted(src).data(), width, height, 0, size, eroded.data(), 0),
                      ok);
            ASSERT_EQ(inverted(eroded), dst);
            if (width < 2 * k || height < 2 * k)
                continue; // the border strips, k pixels wide, overlap: "expected" doesn't hold there
            for (uint32_t y = 0; y < height; ++y)
                for (uint32_t x = 0; x < width; ++x) {
                    const bool inColumns = x >= k && x < right, inRows = y >= k && y < bottom;
                    const uint32_t u = x < k ? 0 : right, v = y < k ? 0 : bottom;
                    const uint32_t least = vector ? k : 0, end = vector ? right : width;
                    const uint8_t expected = inColumns && inRows
                                                 ? largestOf(src, std::max(x - k, least),
                                                             std::min(x + k + 1, end), y - k, y + k + 1)
                                             : inColumns ? largestOf(src, x - k, x - k + size, v, v + k)
                                             : inRows    ? largestOf(src, u, u + k, y - k, y - k + size)
                                                         : largestOf(src, u, u + k, v, v + k);
                    ASSERT_EQ(dst.at(x, y), expected)
                        << x << ", " << y << " of " << width << " x " << height << " with " << size;
                }
        }

    const Bytes src(9, 6, uint8_t(5)), untouched(9, 6, uint8_t(7));
    Bytes dst = untouched;
    EXPECT_EQ(nmbFilterDilateNxNu8(src.data(), 9, 6, 0, 14, dst.data(), 0), bad);
    EXPECT_EQ(nmbFilterErodeNxNu8(src.data(), 9, 6, 0, UINT32_MAX, dst.data(), 0), bad);
    auto* const take = nmbGetScratchBufferAligned_;
    nmbGetScratchBufferAligned_ = [](unsigned, unsigned) -> void* { return nullptr; };
    EXPECT_EQ(nmbFilterDilateNxNu8(src.data(), 9, 6, 0, 1, dst.data(), 0), NIMBRO_RESULT_NO_MEMORY);
    nmbGetScratchBufferAligned_ = take;
    EXPECT_EQ(dst, untouched);
    EXPECT_EQ(nmbFilterDilateNxNu8(src.data(), 9, 6, 0, 12, dst.data(), 0), ok);
    EXPECT_EQ(dst, src);
}

nmbResult decline(const uint8_t*, uint32_t, uint32_t, uint32_t, uint32_t, uint8_t*, uint32_t)
{
    return NIMBRO_RESULT_DECLINED;
}

TEST(Windows, GoToTheVectorVariantWhereAnAcceleratorDeclines)
{
    nmbSetOperationMode(nmbModePortable);
    constexpr uint32_t dilate = 407, erode = 408; // ids of the functions
    const std::pair<uint32_t, decltype(&nmbFilterDilateNxNu8)> functions[] = {{dilate, nmbFilterDilateNxNu8},
                                                                              {erode, nmbFilterErodeNxNu8}};
    const Bytes src = noise<uint8_t>(9, 6);
    for (const auto& [id, function] : functions) {
        Bytes dst(9, 6);
        nmbFunction& entry = nmbFuncTable[4 * id + NIMBRO_IMPL_DSP];
        const nmbFunction saved = std::exchange(entry, reinterpret_cast<nmbFunction>(decline));
        nmbImplTable[id] = NIMBRO_IMPL_DSP;
        EXPECT_EQ(function(src.data(), 9, 6, 0, 1, dst.data(), 0), ok);
        EXPECT_EQ(dst, src);
        nmbImplTable[id] = 0;
        entry = saved;
    }
}

TEST_P(Ranks, ThresholdsMarkEveryLevel)
{
    const Bytes src(256, 1, [](int x, int) { return x; });
    Bytes dst(256, 1);
    const auto marked = [&](uint32_t first, uint32_t end) {
        return std::equal(dst.pixels.begin(), dst.pixels.end(), src.pixels.begin(),
                          [=](int d, uint32_t s) { return d == (s >= first && s < end ? 255 : 0); });
    };
    for (const uint32_t level : {0u, 1u, 100u, 255u, 1000u}) {
        nmbFilterThresholdu8_v2(src.data(), 256, 1, 0, dst.data(), 0, level);
        EXPECT_TRUE(marked(std::min(level, 255u), 256)) << level;
    }
    const uint32_t ranges[][4] = {
        {100, 100, 100, 101}, {200, 100, 0, 0}, {0, 256, 0, 256}, {256, 600, 0, 0}, {7, 300, 7, 256}};
    for (const auto& [low, high, first, end] : ranges) {
        EXPECT_EQ(nmbFilterThresholdRangeu8(src.data(), 256, 1, 0, dst.data(), 0, low, high), ok);
        EXPECT_TRUE(marked(first, end)) << low << " to " << high;
    }
    EXPECT_EQ(nmbFilterThresholdRangeu8(src.data(), 256, 1, 0, nullptr, 0, 1, 2), bad);

    CapturedLog log;
    nmbFilterThresholdu8(src.data(), 256, 1, dst.data(), 1u << 31);
    EXPECT_EQ(log.take(),
              std::vector<std::string>{"E nimbro_lib_log: Assertion failed @nmbFilterThresholdu8: src && "
                                       "dst && (signed)threshold >= 0\n"});
}

TEST_P(Ranks, TheBestLevelSeparatesTwoGroups)
{
    // One fifth of the pixels is bright; the grey levels of dark and bright pixels vary a little. When all
    // pixels are brighter by 20, the result is the same.
    const Bytes src(50, 11, [](int x, int y) { return (x < 40 ? 30 : 150) + (x * 7 + y * 3) % 20; });
    const Bytes brighter(50, 11, [&](int x, int y) { return src.at(x, y) + 20; });
    const Bytes expected(50, 11, [](int x, int) { return x < 40 ? 0 : 255; });
    Bytes dst(50, 11);
    nmbFilterThresholdOtsuu8(src.data(), 50, 11, 0, dst.data(), 0, 0);
    EXPECT_EQ(dst, expected);
    nmbFilterThresholdOtsuu8(brighter.data(), 50, 11, 0, dst.data(), 0, 7);
    EXPECT_EQ(dst, expected);
    nmbFilterThresholdOtsuu8(src.data(), 50, 11, 0, dst.data(), 0, 1);
    EXPECT_EQ(dst, inverted(expected));

    // For an image with a single value the threshold found is 0, so that all pixels are brighter.
    const Bytes flat(50, 11, uint8_t(1));
    nmbFilterThresholdOtsuu8(flat.data(), 50, 11, 0, dst.data(), 0, 0);
    EXPECT_EQ(dst, Bytes(50, 11, uint8_t(255)));
}

} // namespace
