/*
 * Checks image averages and the search for the smallest and largest pixel with their positions,
 * for several pixel types. The searches go through find(), which packs values and positions into
 * one comparable result, and findPlanted() runs the same set of places for each type. Further
 * tests fix which position is reported among equal pixels, how NaN and subnormal floats are
 * treated, and what is logged for bad arguments.
 */
#include "nimbro.h"
#include "statistics/functions.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"

#include <array>
#include <cmath>
#include <limits>
#include <random>

namespace {

using Averages = BothVariants;
IN_BOTH_VARIANTS(Averages);

TEST_P(Averages, AveragesAreExact)
{
    // Picks the library function by the size of a pixel: one byte means uint8_t, otherwise
    // int32_t. The stride 0 stands for rows without gaps.
    const auto average = [](const auto& image, uint32_t width, uint32_t height) {
        // If the call wrote nothing, the result would stay -1, which no expectation below asks
        // for.
        float mean = -1;
        if constexpr (sizeof image[0] == 1)
            nmbAverageu8(image.data(), width, height, 0, &mean);
        else
            nmbAverages32(image.data(), width, height, 0, &mean);
        return mean;
    };
    EXPECT_EQ(average(std::array<uint8_t, 2>{1, 2}, 2, 1), 1.5f);
    EXPECT_EQ(average(std::array<int32_t, 2>{-1, -2}, 1, 2), -1.5f);
    // The sum is 14000000000, far beyond 32 bits, while the mean itself is exact as a float.
    EXPECT_EQ(average(std::vector<int32_t>(7, 2000000000), 7, 1), 2e9f);
    // An image of height 0 has no pixels, and its mean is NaN, not 0.
    EXPECT_TRUE(std::isnan(average(std::vector<uint8_t>(1), 5, 0)));
    EXPECT_TRUE(std::isnan(average(std::vector<int32_t>(1), 5, 0)));
    // The sum exceeds 32 bits.
    EXPECT_EQ(average(std::vector<uint8_t>(4096 * 4352, 255), 4096, 4352), 255);
}

template <class T>
struct Found {
    T low, high;
    uint32_t lowX, lowY, highX, highY;

    bool operator==(const Found&) const = default;
    // Lets a failed comparison print its values. The unary plus turns uint8_t into int, which
    // would otherwise be printed as a character.
    friend std::ostream& operator<<(std::ostream& out, const Found& f)
    {
        return out << +f.low << " at " << f.lowX << ", " << f.lowY << "; " << +f.high << " at " << f.highX
                   << ", " << f.highY;
    }
};

// The image size must be a multiple of width, as the height is derived from it.
template <class T, class Function>
Found<T> find(Function function, const std::vector<T>& image, uint32_t width)
{
    // Not initialised, so the contents mean something only if the call succeeded.
    Found<T> f;
    EXPECT_EQ(function(image.data(), width, uint32_t(image.size() / width), 0, &f.low, &f.high, &f.lowX,
                       &f.lowY, &f.highX, &f.highY),
              NIMBRO_RESULT_OK);
    return f;
}

template <class T, class Function>
void findPlanted(Function function)
{
    // lowest() and not min(), which for float is the smallest positive normal number.
    constexpr T low = std::numeric_limits<T>::lowest(), high = std::numeric_limits<T>::max();
    constexpr uint32_t height = 400;
    // Widths below 16, of exactly 16, and of two times 16 plus a remainder of 5.
    for (const uint32_t width : {1, 3, 16, 37})
        for (const uint32_t place :
             {0u, 1u, width * 3 - 1, width * 32, width * 255, width * 299 + width / 2, width * height - 1}) {
            std::vector<T> image(width * height, T(7));
            // The maximum goes to the mirrored place. The two never meet: the height is even, so
            // width * height - 1 is odd and can't be twice the same index.
            const uint32_t other = width * height - 1 - place;
            image[place] = low;
            image[other] = high;
            const Found<T> expected = {low, high, place % width, place / width, other % width, other / width};
            EXPECT_EQ(find(function, image, width), expected) << "width " << width;
        }
    // If all pixels are equal, the first one is both extremes.
    EXPECT_EQ(find(function, std::vector<T>(40, high), 20), (Found<T>{high, high, 0, 0, 0, 0}));
}

TEST_P(Averages, ExtremesAreFoundWhereTheyAre)
{
    findPlanted<uint8_t>(nmbMinMaxLocu8);
    findPlanted<uint16_t>(nmbMinMaxLocu16);
    findPlanted<int16_t>(nmbMinMaxLocs16);
    findPlanted<uint32_t>(nmbMinMaxLocu32);
    findPlanted<int32_t>(nmbMinMaxLocs32);
    findPlanted<float>(nmbMinMaxLocf32);
}

TEST_P(Averages, TheFirstOfEqualExtremesIsReported)
{
    // The rows are 5 1 9 and 1 9 5; the 1 and the 9 of the first row win over those of the second.
    EXPECT_EQ(find(nmbMinMaxLocu8, std::vector<uint8_t>{5, 1, 9, 1, 9, 5}, 3),
              (Found<uint8_t>{1, 9, 1, 0, 2, 0}));

    // The vector variant searches the last width % 16 columns after all others.
    std::vector<uint8_t> image(17 * 6, 7);
    // These are the pixels (16, 0) and (3, 5). 17 % 16 leaves one column, so the vector variant
    // meets (3, 5) first although it comes later in memory.
    image[16] = image[17 * 5 + 3] = 1;
    EXPECT_EQ(find(nmbMinMaxLocu8, image, 17),
              (vector ? Found<uint8_t>{1, 7, 3, 5, 0, 0} : Found<uint8_t>{1, 7, 16, 0, 0, 0}));
}

TEST_P(Averages, ANanCountsOnlyAsTheFirstElement)
{
    const float nan = NAN;
    EXPECT_EQ(find(nmbMinMaxLocf32, std::vector<float>{5, 5, 5, 5, nan, 1}, 6),
              (Found<float>{1, 5, 5, 0, 0, 0}));
    EXPECT_EQ(find(nmbMinMaxLocf32, std::vector<float>{5, nan, 4, 9, 6, nan}, 6),
              (Found<float>{4, 9, 2, 0, 3, 0}));
    EXPECT_EQ(find(nmbMinMaxLocf32, std::vector<float>{-5, -nan, -4, -9}, 4),
              (Found<float>{-9, -4, 3, 0, 2, 0}));
    // Comparisons with NaN are false, so a NaN taken as the starting value is never replaced, not
    // even by the 2 and the 9 behind it.
    const Found<float> first = find(nmbMinMaxLocf32, std::vector<float>{nan, 5, 5, 5, 2, 9}, 6);
    // NaN isn't equal to itself, so this result can't be compared as a whole like the others.
    EXPECT_TRUE(std::isnan(first.low) && std::isnan(first.high));
    EXPECT_EQ(first.lowX + first.lowY + first.highX + first.highY, 0u);
}

TEST_P(Averages, SubnormalExtremesAreFoundBesideZeros)
{
    // -2^-130 lies below the normal range of float. If it were flushed to zero, it would equal the
    // 0 at (1, 0), and that place would be reported instead of (1, 1).
    EXPECT_EQ(find(nmbMinMaxLocf32, std::vector<float>{5, 0, 5, 5, 5, -0x1p-130f, 5, 5}, 4),
              (Found<float>{-0x1p-130f, 5, 1, 1, 0, 0}));
}

TEST_P(Averages, ByteImagesAreSearchedUpToAWidthOf4096)
{
    const std::vector<uint8_t> image(4097);
    uint8_t low, high = 1;
    // The positions don't matter here, so all four share one variable.
    uint32_t at;
    EXPECT_EQ(nmbMinMaxLocu8(image.data(), 4097, 1, 0, &low, &high, &at, &at, &at, &at),
              NIMBRO_RESULT_BAD_ARGUMENT);
    // The image is all zeros, so a search would have set this to 0; the 1 shows that the refused
    // call left it alone.
    EXPECT_EQ(high, 1);
    EXPECT_EQ(nmbMinMaxLocu8(image.data(), 4096, 1, 0, &low, &high, &at, &at, &at, &at), NIMBRO_RESULT_OK);
}

// Programs that read the log rely on the exact texts.
TEST(AveragesLog, NamesTheConditionThatFailed)
{
    CapturedLog log("E nimbro_lib_log: Assertion failed @");
    nmbAverageu8(nullptr, 1, 1, 0, nullptr);
    nmbAverages32(nullptr, 1, 1, 0, nullptr);
    const std::vector<std::string> texts = {
        "nmbAverageu8: src && avgValue && ( srcStride >= srcWidth )\n",
        "nmbAverages32: src && avgValue && ( srcStride >= srcWidth * sizeof(uint32_t) )\n"};
    EXPECT_EQ(log.take(), texts);
}

TEST(AveragesLog, PortableSearchesCheckTheirArgumentsThemselves)
{
    // This message has a prefix of its own, and the number behind the @ remains part of the
    // compared text.
    CapturedLog log("E nimbro_lib_log: src/cpu/nimbroArithmC@");
    const uint16_t image = 1;
    nmbMinMaxLocu16C(&image, 1, 1, 2, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
    EXPECT_EQ(log.take(),
              std::vector<std::string>{
                  "989: src && srcWidth && srcHeight && minVal && maxVal && minLocX && minLocY && "
                  "maxLocX && maxLocY && srcStride >= srcWidth Assertion failed\n"});
}

} // namespace
