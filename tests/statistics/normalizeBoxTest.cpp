#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"

#include <algorithm>
#include <cmath>
#include <random>

namespace {

using LocalBox = BothVariants;
IN_BOTH_VARIANTS(LocalBox);

constexpr uint32_t width = 37, height = 23;

std::vector<float> noise()
{
    std::minstd_rand random(1);
    std::vector<float> image(width * height);
    std::generate(image.begin(), image.end(), [&] { return float(random() % 256); });
    return image;
}

// The pixel minus the mean of its box, and divided by the standard deviation there if "divide" is set.
double expectedAt(const std::vector<float>& image, int x, int y, int boxWidth, int boxHeight, bool divide)
{
    double sum = 0, squares = 0, count = 0;
    for (int j = std::max(y - boxHeight / 2, 0); j < std::min<int>(y + boxHeight - boxHeight / 2, height);
         ++j)
        for (int i = std::max(x - boxWidth / 2, 0); i < std::min<int>(x + boxWidth - boxWidth / 2, width);
             ++i) {
            const double pixel = image[j * width + i];
            sum += pixel;
            squares += pixel * pixel;
            ++count;
        }
    const double mean = sum / count;
    const double deviation = std::sqrt((squares - sum * mean) / (count - 1));
    return (image[y * width + x] - mean) / (divide ? deviation : 1);
}

TEST_P(LocalBox, TellsTheDistanceFromTheMeanAround)
{
    const std::vector<float> image = noise();
    const std::vector<uint8_t> bytes(image.begin(), image.end());
    std::vector<float> real(image.size());
    std::vector<int8_t> rounded(image.size());
    for (const auto& [boxWidth, boxHeight] : {std::pair{3, 3}, {4, 7}, {30, 5}, {200, 2}, {9, 4000}})
        for (const uint32_t divide : {0, 2}) {
            ASSERT_EQ(nmbNormalizeLocalBoxf32(image.data(), width, height, 0, boxWidth, boxHeight, divide,
                                              real.data(), 0),
                      NIMBRO_RESULT_OK);
            ASSERT_EQ(nmbNormalizeLocalBoxu8(bytes.data(), width, height, 0, boxWidth, boxHeight, divide,
                                             rounded.data(), 0),
                      NIMBRO_RESULT_OK);
            for (uint32_t i = 0; i < image.size(); ++i) {
                const double expected = expectedAt(image, i % width, i / width, boxWidth, boxHeight, divide);
                EXPECT_NEAR(real[i], expected, 0.01) << i << " with " << boxWidth << " x " << boxHeight;
                EXPECT_NEAR(rounded[i], std::clamp(expected, -128., 127.), 0.51) << i;
            }
        }
}

TEST_P(LocalBox, DoesNotDependOnWhatLiesOutsideTheBox)
{
    const std::vector<float> image = noise();
    std::vector<float> besideBright = image, expected(image.size()), real(image.size());
    std::fill_n(besideBright.begin(), 10 * width, 1e6f);
    for (const uint32_t divide : {0, 1}) {
        nmbNormalizeLocalBoxf32(image.data(), width, height, 0, 3, 3, divide, expected.data(), 0);
        nmbNormalizeLocalBoxf32(besideBright.data(), width, height, 0, 3, 3, divide, real.data(), 0);
        for (uint32_t i = 11 * width; i < image.size(); ++i)
            EXPECT_EQ(real[i], expected[i]) << i;
    }
}

TEST_P(LocalBox, EqualPixelsHaveNoDeviation)
{
    for (int grey = 0; grey < 256; ++grey) {
        const std::vector<uint8_t> bytes(20 * 9, uint8_t(grey));
        const std::vector<float> image(20 * 9, float(grey) / 3);
        std::vector<int8_t> rounded(bytes.size(), 7);
        std::vector<float> real(bytes.size(), 7);
        nmbNormalizeLocalBoxu8(bytes.data(), 20, 9, 0, 7, 7, 1, rounded.data(), 0);
        nmbNormalizeLocalBoxf32(image.data(), 20, 9, 0, 1, 1, 1, real.data(), 0);
        EXPECT_EQ(rounded, std::vector<int8_t>(bytes.size())) << grey;
        EXPECT_EQ(real, std::vector<float>(bytes.size())) << grey;
    }
}

// While calls are logged, the portable variant must call nmbIntegrateImageu8u64, which the log then shows.
// Otherwise it calculates the sums itself.
TEST_P(LocalBox, IsTheSameWhenTraced)
{
    const std::vector<float> image = noise();
    const std::vector<uint8_t> bytes(image.begin(), image.end());
    std::vector<int8_t> expected(bytes.size()), result = expected;
    const auto normalize = [&](std::vector<int8_t>& to) {
        nmbNormalizeLocalBoxu8(bytes.data(), width, height, 0, 5, 4, 1, to.data(), 0);
    };
    normalize(expected);
    CapturedLog log("D nimbro_lib_log: nmb");
    libLogPrint = 1;
    normalize(result);
    libLogPrint = 0;
    EXPECT_EQ(result, expected);
    std::vector<std::string> lines = {"NormalizeLocalBoxu8_C"};
    if (!vector)
        lines.push_back("IntegrateImageu8u64_C");
    EXPECT_EQ(log.take(), lines);
}

TEST_P(LocalBox, BoxesOfAnySizeAreTaken)
{
    std::vector<uint8_t> bytes(300 * 300, 250); // the sum of their squares needs more than 32 bits
    bytes[0] = 0;
    std::vector<int8_t> result(bytes.size(), 7), expected(bytes.size());
    expected[0] = -128;
    EXPECT_EQ(nmbNormalizeLocalBoxu8(bytes.data(), 300, 300, 0, UINT32_MAX, UINT32_MAX, 1, result.data(), 0),
              NIMBRO_RESULT_OK);
    EXPECT_EQ(result, expected);
}

TEST_P(LocalBox, BadArgumentsAndLackOfMemoryAreReported)
{
    const uint8_t pixels[] = {1, 2, 3};
    int8_t result[] = {7, 7, 7};
    EXPECT_EQ(nmbNormalizeLocalBoxu8(pixels, 3, 1, 0, 0, 1, 0, result, 0), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(nmbNormalizeLocalBoxu8(pixels, 3, 1, 2, 1, 1, 0, result, 0), NIMBRO_RESULT_BAD_ARGUMENT);
    const auto get = nmbGetScratchBufferAligned_;
    nmbGetScratchBufferAligned_ = [](unsigned, unsigned) -> void* { return nullptr; };
    EXPECT_EQ(nmbNormalizeLocalBoxu8(pixels, 3, 1, 0, 1, 1, 0, result, 0), NIMBRO_RESULT_NO_MEMORY);
    nmbGetScratchBufferAligned_ = get;
    EXPECT_EQ(result[0], 7);
}

} // namespace
