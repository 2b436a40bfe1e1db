/*
 * Checks averages, searches for the smallest and largest pixel, bit counts, Hamming distances and
 * sums of absolute differences. The inputs are built so that the right answer is known beforehand:
 * extremes are planted at chosen places, code words differ in a known number of bits, and patches
 * are cut from the image that is searched. The parameterised tests use "vector" where the variants
 * report different places. The two log tests run once, without a variant, and compare complete
 * texts.
 */
#include "arithmetic/functions.h"
#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <random>

namespace {

using Statistics = BothVariants;
IN_BOTH_VARIANTS(Statistics);

TEST_P(Statistics, AveragesAreExact)
{
    const auto average = [](const auto& image, uint32_t width, uint32_t height) {
        // No average tested here is -1, so a result that was never written would show.
        float mean = -1;
        // The element's size selects the function, so anything but bytes must be int32_t.
        if constexpr (sizeof image[0] == 1)
            nmbAverageu8(image.data(), width, height, 0, &mean);
        else
            nmbAverages32(image.data(), width, height, 0, &mean);
        return mean;
    };
    EXPECT_EQ(average(std::array<uint8_t, 2>{1, 2}, 2, 1), 1.5f);
    EXPECT_EQ(average(std::array<int32_t, 2>{-1, -2}, 1, 2), -1.5f);
    // The sum of 1.4e10 doesn't fit 32 bits, though the average does, and 2e9 is exact as a float.
    EXPECT_EQ(average(std::vector<int32_t>(7, 2000000000), 7, 1), 2e9f);
    // Without rows there is nothing to average, and the result is NaN instead of being left as it
    // was.
    EXPECT_TRUE(std::isnan(average(std::vector<uint8_t>(1), 5, 0)));
    EXPECT_TRUE(std::isnan(average(std::vector<int32_t>(1), 5, 0)));
    // The sum passes 32 bits.
    EXPECT_EQ(average(std::vector<uint8_t>(4096 * 4352, 255), 4096, 4352), 255);
}

template <class T>
struct Found {
    T low, high;
    uint32_t lowX, lowY, highX, highY;

    bool operator==(const Found&) const = default;
    friend std::ostream& operator<<(std::ostream& out, const Found& f)
    {
        // The unary plus turns bytes into int; otherwise they would be printed as characters.
        return out << +f.low << " at " << f.lowX << ", " << f.lowY << "; " << +f.high << " at " << f.highX
                   << ", " << f.highY;
    }
};

// The height follows from the image's size, which must be a multiple of the width.
template <class T, class Function>
Found<T> find(Function function, const std::vector<T>& image, uint32_t width)
{
    Found<T> f;
    EXPECT_EQ(function(image.data(), width, uint32_t(image.size() / width), 0, &f.low, &f.high, &f.lowX,
                       &f.lowY, &f.highX, &f.highY),
              NIMBRO_RESULT_OK);
    return f;
}

template <class T, class Function>
void findPlanted(Function function)
{
    constexpr T low = std::numeric_limits<T>::lowest(), high = std::numeric_limits<T>::max();
    constexpr uint32_t height = 400;
    for (const uint32_t width : {1, 3, 16, 37})
        for (const uint32_t place :
             {0u, 1u, width * 3 - 1, width * 32, width * 255, width * 299 + width / 2, width * height - 1}) {
            std::vector<T> image(width * height, T(7));
            // width * 400 - 1 is odd, so "other" can't coincide with "place" and overwrite the
            // low.
            const uint32_t other = width * height - 1 - place;
            image[place] = low;
            image[other] = high;
            const Found<T> expected = {low, high, place % width, place / width, other % width, other / width};
            EXPECT_EQ(find(function, image, width), expected) << "width " << width;
        }
    // No pixel is below the type's maximum, so a search that waits for a smaller one would find no
    // minimum. Both extremes must be at the first pixel.
    EXPECT_EQ(find(function, std::vector<T>(40, high), 20), (Found<T>{high, high, 0, 0, 0, 0}));
}

TEST_P(Statistics, ExtremesAreFoundWhereTheyAre)
{
    findPlanted<uint8_t>(nmbMinMaxLocu8);
    findPlanted<uint16_t>(nmbMinMaxLocu16);
    findPlanted<int16_t>(nmbMinMaxLocs16);
    findPlanted<uint32_t>(nmbMinMaxLocu32);
    findPlanted<int32_t>(nmbMinMaxLocs32);
    findPlanted<float>(nmbMinMaxLocf32);
}

TEST_P(Statistics, TheFirstOfEqualExtremesIsReported)
{
    EXPECT_EQ(find(nmbMinMaxLocu8, std::vector<uint8_t>{5, 1, 9, 1, 9, 5}, 3),
              (Found<uint8_t>{1, 9, 1, 0, 2, 0}));

    // The vector form looks through the last columns at the end.
    std::vector<uint8_t> image(17 * 6, 7);
    // The first 1 is in column 16 of row 0, the second in column 3 of row 5. The vector form
    // finishes the first 16 columns in all rows before it sees column 16, so it reports the
    // second.
    image[16] = image[17 * 5 + 3] = 1;
    EXPECT_EQ(find(nmbMinMaxLocu8, image, 17),
              (vector ? Found<uint8_t>{1, 7, 3, 5, 0, 0} : Found<uint8_t>{1, 7, 16, 0, 0, 0}));
}

TEST_P(Statistics, ANanCountsOnlyAsTheFirstElement)
{
    const float nan = NAN;
    // Comparisons with NaN are false, so a NaN never replaces the extreme found so far, and the
    // search goes on to the 1 behind it.
    EXPECT_EQ(find(nmbMinMaxLocf32, std::vector<float>{5, 5, 5, 5, nan, 1}, 6),
              (Found<float>{1, 5, 5, 0, 0, 0}));
    EXPECT_EQ(find(nmbMinMaxLocf32, std::vector<float>{5, nan, 4, 9, 6, nan}, 6),
              (Found<float>{4, 9, 2, 0, 3, 0}));
    // For the same reason nothing replaces a NaN that is the starting value: it stays both
    // extremes, at 0, 0. It needs separate checks, since NaN isn't equal to itself.
    const Found<float> first = find(nmbMinMaxLocf32, std::vector<float>{nan, 5, 5, 5, 2, 9}, 6);
    EXPECT_TRUE(std::isnan(first.low) && std::isnan(first.high));
    EXPECT_EQ(first.lowX + first.lowY + first.highX + first.highY, 0u);
}

TEST_P(Statistics, SubnormalExtremesAreFoundBesideZeros)
{
    // -2^-130 is subnormal. If it were flushed to 0, it would tie with the 0 at column 1 of row 0,
    // which comes first.
    EXPECT_EQ(find(nmbMinMaxLocf32, std::vector<float>{5, 0, 5, 5, -0x1p-130f, 5, 5, 5}, 4),
              (Found<float>{-0x1p-130f, 5, 0, 1, 0, 0}));
}

TEST_P(Statistics, ByteImagesAreSearchedUpToAWidthOf4096)
{
    const std::vector<uint8_t> image(4097);
    uint8_t low, high = 1;
    uint32_t at;
    // All four places may share one variable, as only the returned code and "high" matter. The
    // refused call must leave "high" alone.
    EXPECT_EQ(nmbMinMaxLocu8(image.data(), 4097, 1, 0, &low, &high, &at, &at, &at, &at),
              NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(high, 1);
    EXPECT_EQ(nmbMinMaxLocu8(image.data(), 4096, 1, 0, &low, &high, &at, &at, &at, &at), NIMBRO_RESULT_OK);
}

// A code whose words differ from each other in exactly half their bits.
std::vector<std::array<uint8_t, 64>> hadamardCode(size_t bits)
{
    std::vector<std::array<uint8_t, 64>> code(bits);
    for (size_t word = 0; word < bits; ++word)
        for (size_t bit = 0; bit < bits; ++bit)
            code[word][bit / 8] |= __builtin_parityll(word & bit) << bit % 8;
    return code;
}

TEST_P(Statistics, CodeWordsDifferInHalfTheirBits)
{
    using Four = std::array<uint32_t, 4>;
    Four four;
    const auto small = hadamardCode(256), large = hadamardCode(512);
    // Starting at 1 keeps "b" different from word 0, so its own bit count is half the bits as
    // well.
    for (size_t i = 1; i < 256; ++i) {
        const uint8_t *a = small[i - 1].data(), *b = small[i].data(), *zero = small[0].data();
        EXPECT_EQ(nmbBitCount32x1u8(b), 128u);
        EXPECT_EQ(nmbHammingDistance32x1u8(a, b), 128u);
        EXPECT_EQ(nmbHammingDistance32x1u8a4(b, a), 128u);
        nmbBitCount32x4u8(b, zero, b, zero, four.data());
        EXPECT_EQ(four, (Four{128, 0, 128, 0}));
        // The first vector is compared with each of the next four. Only the second of these is "b"
        // itself, so the place of the 0 shows that the results are in order.
        nmbHammingDistance32x4u8a4(b, a, b, a, a, four.data());
        EXPECT_EQ(four, (Four{128, 0, 128, 128}));
    }
    for (size_t i = 1; i < 512; ++i) {
        const uint8_t *a = large[i - 1].data(), *b = large[i].data(), *zero = large[0].data();
        EXPECT_EQ(nmbBitCount64x1u8(b), 256u);
        EXPECT_EQ(nmbHammingDistance64x1u8(a, b), 256u);
        EXPECT_EQ(nmbHammingDistance64x1u8a4(b, a), 256u);
        nmbBitCount64x4u8(zero, b, zero, b, four.data());
        EXPECT_EQ(four, (Four{0, 256, 0, 256}));
        nmbHammingDistance64x4u8(b, b, a, a, a, four.data());
        EXPECT_EQ(four, (Four{0, 256, 256, 256}));
        nmbHammingDistance64x4u8a4(b, a, a, a, b, four.data());
        EXPECT_EQ(four, (Four{256, 256, 256, 0}));
    }
}

TEST_P(Statistics, CountsOfLongStringsDoNotOverflow)
{
    const std::vector<uint32_t> ones(5000, UINT32_MAX), zeros(5000);
    const auto *a = reinterpret_cast<const uint8_t*>(ones.data()),
               *b = reinterpret_cast<const uint8_t*>(zeros.data());
    // The length counts bytes in the u8 functions and 32-bit words in the u32 one. 5000 words have
    // 160000 bits, more than 16 bits can count.
    for (const uint32_t length : {0u, 1u, 255u, 256u, 1279u, 5000u}) {
        EXPECT_EQ(nmbBitCountu8(a, length), 8 * length);
        EXPECT_EQ(nmbBitCountu32(ones.data(), length), 32 * length);
        EXPECT_EQ(nmbHammingDistanceu8(a, b, length), 8 * length);
    }
    EXPECT_EQ(nmbBitCountu8(nullptr, 1), 0u);
}

TEST_P(Statistics, APatchMatchesOnlyWhereItWasCut)
{
    // The fixed seed gives the same image in every run.
    std::minstd_rand random(1);
    constexpr uint32_t width = 45, height = 30, margin = 0xABCD;
    std::vector<uint8_t> image(width * height);
    std::generate(image.begin(), image.end(), [&] { return uint8_t(random() >> 8); });

    // Cuts the patch at x, y and expects a difference of 0 there and nowhere else. Results are
    // stored at the window's corner plus size / 2; the map's border, where no window fits, must
    // keep the margin value.
    const auto check = [&](uint32_t size, uint32_t x, uint32_t y, auto differences) {
        std::vector<uint16_t> map(width * height, margin);
        differences(&image[y * width + x], map.data());
        for (uint32_t i = 0; i < map.size(); ++i) {
            // These are unsigned, so columns and rows before the first window wrap to huge numbers
            // and one comparison excludes both borders. For size 8 and width 45, columns 4 to 41
            // of the map hold results.
            const uint32_t left = i % width - size / 2, top = i / width - size / 2;
            if (left > width - size || top > height - size)
                EXPECT_EQ(map[i], margin) << i;
            else
                EXPECT_EQ(map[i] == 0, left == x && top == y) << left << ", " << top;
        }
    };
    check(8, 21, 13, [&](const uint8_t* patch, uint16_t* map) {
        nmbSumOfAbsoluteDiffs8x8u8_v2(patch, width, image.data(), width, height, 0, map, 0);
    });
    // 37, 22 is the last window, ending at the lower right corner. This function takes no stride
    // for the patch, so its rows are first packed together.
    check(8, 37, 22, [&](const uint8_t* patch, uint16_t* map) {
        uint8_t packed[64];
        for (int i = 0; i < 64; ++i)
            packed[i] = patch[i / 8 * width + i % 8];
        nmbSumOfAbsoluteDiffs8x8u8(packed, image.data(), width, height, 0, map);
    });
    check(16, 0, 14, [&](const uint8_t* patch, uint16_t* map) {
        nmbSumOfAbsoluteDiffs16x16u8(patch, width, image.data(), width, height, 0, map, 0);
    });

    uint16_t untouched = margin;
    // An image seven pixels wide has no room for a window of eight, so nothing is written.
    nmbSumOfAbsoluteDiffs8x8u8(image.data(), image.data(), 7, 9, 0, &untouched);
    EXPECT_EQ(untouched, margin);
}

TEST_P(Statistics, BlocksDifferByAtMostAllTheirPixels)
{
    const std::vector<uint8_t> black(256), white(256, 255);
    // 64 * 255 = 16320 and 256 * 255 = 65280, which just fits 16 bits.
    EXPECT_EQ(nmbSumOfAbsoluteDiff8x8u8(black.data(), 8, white.data(), 8), 16320u);
    EXPECT_EQ(nmbSumOfAbsoluteDiff16x16u8(white.data(), 16, black.data(), 0), 65280u);
    // A stride shorter than the block's row gives 0, whereas the stride of 0 above is accepted.
    EXPECT_EQ(nmbSumOfAbsoluteDiff8x8u8(black.data(), 7, white.data(), 8), 0u);
    EXPECT_EQ(nmbSumOfAbsoluteDiff16x16u8(black.data(), 15, white.data(), 16), 0u);
}

// Log readers know the texts, blank by blank.
TEST(StatisticsLog, NamesTheConditionThatFailed)
{
    CapturedLog log("E nimbro_lib_log: Assertion failed @");
    nmbAverageu8(nullptr, 1, 1, 0, nullptr);
    nmbAverages32(nullptr, 1, 1, 0, nullptr);
    nmbSumOfAbsoluteDiffs8x8u8(nullptr, nullptr, 1, 1, 0, nullptr);
    nmbSumOfAbsoluteDiffs8x8u8_v2(nullptr, 0, nullptr, 1, 1, 0, nullptr, 0);
    nmbSumOfAbsoluteDiffs16x16u8(nullptr, 0, nullptr, 1, 1, 0, nullptr, 0);
    nmbHammingDistance64x4u8(nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
    const std::vector<std::string> texts = {
        "nmbAverageu8: src && avgValue && ( srcStride >= srcWidth )\n",
        "nmbAverages32: src && avgValue && ( srcStride >= srcWidth * sizeof(uint32_t) )\n",
        "nmbSumOfAbsoluteDiffs8x8u8: patch && src && dst && width && height\n",
        "nmbSumOfAbsoluteDiffs8x8u8_v2: patch && src && dst && (patchStride >= 8) && srcWidth && srcHeight "
        "&& (srcStride >= srcWidth) && (dstStride >= srcWidth*2)\n",
        "nmbSumOfAbsoluteDiffs16x16u8: patch && src && dst && (patchStride >= 16) && srcWidth && srcHeight "
        "&& (srcStride >= srcWidth) && (dstStride >= srcWidth*2)\n",
        "nmbHammingDistance64x4u8: A && B && C && D && E && distances\n"};
    EXPECT_EQ(log.take(), texts);
}

TEST(StatisticsLog, PortableSearchesCheckTheirArgumentsThemselves)
{
    CapturedLog log("E nimbro_lib_log: src/cpu/nimbroArithmC@");
    const uint16_t image = 1;
    // Calls the portable function directly. The stride of 2 bytes suits one uint16_t, so it is the
    // null pointers that fail.
    nmbMinMaxLocu16C(&image, 1, 1, 2, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
    EXPECT_EQ(log.take(),
              std::vector<std::string>{
                  "989: src && srcWidth && srcHeight && minVal && maxVal && minLocX && minLocY && "
                  "maxLocX && maxLocY && srcStride >= srcWidth Assertion failed\n"});
}

} // namespace
