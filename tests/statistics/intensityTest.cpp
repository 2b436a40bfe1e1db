/*
 * Checks statistics of pixel values: mean and variance, histograms, equalisation, histograms per
 * cell, and image moments. Most expected numbers come from small images that can be worked out by
 * hand; one larger pattern pins down the rounding of variance and moments, which both variants
 * must share. The log test also covers the argument checks of motion history and optical flow. The
 * moments tests form a suite of their own, which calls the library through momentsOf().
 */
#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"
#include "tests/images.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

namespace {

using Bytes = std::vector<uint8_t>;

using Intensities = BothVariants;
IN_BOTH_VARIANTS(Intensities);

TEST_P(Intensities, HaveAMeanAndASampleVariance)
{
    float mean, variance;
    const Bytes ends = {0, 255};
    nmbImageIntensityStats(ends.data(), 2, 0, 0, 2, 1, &mean, &variance);
    EXPECT_EQ(mean, 127.5f);
    // The variance divides by n - 1: 2 * 127.5^2 / 1 = 32512.5.
    EXPECT_EQ(variance, 32512.5f);

    // Pixels outside the rectangle don't count.
    Bytes image(50 * 20, 255);
    // Row y of the rectangle is filled with the value y, from 3 to 16, and everything around it
    // stays 255.
    for (int y = 3; y < 17; ++y)
        std::fill_n(&image[y * 50 + 7], 37, uint8_t(y));
    nmbImageIntensityStats(image.data(), 50, 7, 3, 37, 14, &mean, &variance);
    EXPECT_EQ(mean, 9.5f);
    // 14 consecutive values have the variance (14^2 - 1) / 12 = 16.25. The factor 518 / 517 turns
    // it into a sample variance over 37 * 14 pixels.
    EXPECT_NEAR(variance, 16.25 * 518 / 517, 1e-4);

    // Rounding errors: the variance is a small difference of large numbers. It must be the same in both
    // variants, and for equal pixels not negative.
    const Image<uint8_t> pattern(300, 200, [](int x, int y) { return (7 * x + 13 * y) % 251; });
    nmbImageIntensityStats(pattern.data(), 300, 0, 0, 300, 200, &mean, &variance);
    EXPECT_EQ(mean, 124.933365f);
    EXPECT_EQ(variance, 5247.12305f);
    for (int grey = 0; grey < 256; ++grey) {
        // The temporary image lives until the end of the statement, so its pointer stays valid
        // during the call.
        nmbImageIntensityStats(Bytes(4900, uint8_t(grey)).data(), 70, 0, 0, 70, 70, &mean, &variance);
        EXPECT_GE(variance, 0) << grey;
    }

    // The sum of squares exceeds 32 bits within one row.
    const Bytes white(300000, 255);
    nmbImageIntensityStats(white.data(), 300000, 0, 0, 300000, 1, &mean, &variance);
    EXPECT_EQ(mean, 255);
    EXPECT_EQ(variance, 0);
}

TEST_P(Intensities, AreCounted)
{
    Bytes image(40 * 30);
    // The values wrap from 255 to 0, so the pixel (x, y) is (40 * y + x) % 256.
    std::iota(image.begin(), image.end(), uint8_t(0));
    // The bins start at 9 to show that counts are set and not added to what is there.
    std::vector<uint32_t> bins(256, 9), expected(256);
    for (int y = 2; y < 12; ++y)
        for (int x = 3; x < 26; ++x)
            ++expected[image[y * 40 + x]];
    nmbImageIntensityHistogram(image.data(), 40, 3, 2, 23, 10, bins.data());
    EXPECT_EQ(bins, expected);
    // An empty rectangle is no error: all bins become 0.
    nmbImageIntensityHistogram(image.data(), 40, 3, 2, 0, 10, bins.data());
    EXPECT_EQ(bins, std::vector<uint32_t>(256));
}

TEST_P(Intensities, AreSpreadOverTheWholeRange)
{
    Bytes image = {0, 0, 255, 255};
    // Source and destination are the same buffer. Each value becomes the share of pixels not above
    // it, times 255: for 0 that is 2 / 4, so 127.5, rounded to 128.
    nmbImageHistogramEqualizeu8(image.data(), 2, 2, 0, image.data(), 0);
    EXPECT_EQ(image, (Bytes{128, 128, 255, 255}));
    const Bytes grey(30, 7);
    Bytes result(40, 1);
    // Source rows are 6 bytes apart, result rows 8. The three bytes behind each result row must
    // keep their 1.
    nmbImageHistogramEqualizeu8(grey.data(), 5, 4, 6, result.data(), 8);
    for (int i = 0; i < 32; ++i)
        EXPECT_EQ(result[i], i % 8 < 5 ? 255 : 1);
}

TEST_P(Intensities, AreCountedByCell)
{
    const Bytes image = {1, 2, 3, 3, 9, 1, 1, 200, 3, 9};
    // Two cells of 100 bins, and one element more that has to keep its 7.
    std::vector<float> shares(2 * 100 + 1, 7);
    // Cells are 5 / 2 = 2 pixels wide, so the last column belongs to none. The first cell holds 1
    // 2 1 1: three quarters in bin 1, one quarter in bin 2.
    nmbImageSpatialHistogramu8(image.data(), 5, 2, 0, 100, 2, 1, shares.data());
    EXPECT_EQ(shares[1], 0.75f);
    EXPECT_EQ(shares[2], 0.25f);
    // Bin 3 of the second cell, 100 + 3. Its pixels are 3 3 200 3; the 200 has no bin, but counts
    // in the total, so this cell adds up to 0.75 only.
    EXPECT_EQ(shares[103], 0.75f);
    EXPECT_EQ(std::accumulate(shares.begin(), shares.end(), 0.f), 1 + 0.75f + 7);
    // Six cells across 5 pixels are 0 pixels wide, and their shares become 0 / 0.
    nmbImageSpatialHistogramu8(image.data(), 5, 2, 0, 1, 6, 1, shares.data());
    EXPECT_TRUE(std::isnan(shares[5]));
}

TEST(IntensityLog, NamesTheConditionThatFailed)
{
    CapturedLog log("E nimbro_lib_log: ");
    float mean = 7;
    const uint8_t pixel = 1;
    // One pixel has no sample variance, as n - 1 is 0; this call logs another text than the null
    // image in the next one.
    nmbImageIntensityStats(&pixel, 1, 0, 0, 1, 1, &mean, &mean);
    nmbImageIntensityStats(nullptr, 2, 0, 0, 2, 1, &mean, &mean);
    nmbImageIntensityHistogram(nullptr, 1, 0, 0, 1, 1, nullptr);
    nmbImageHistogramEqualizeu8(nullptr, 1, 1, 0, nullptr, 0);
    nmbImageSpatialHistogramu8(nullptr, 1, 1, 0, 1, 1, 1, nullptr);
    nmbUpdateMotionHistoryu8s32(nullptr, 1, 1, 0, nullptr, 0, 0, 0);
    nmbImageMomentsu8(nullptr, 1, 1, 0, nullptr, 0);
    nmbImageMomentss32(nullptr, 1, 1, 0, nullptr, 0);
    nmbImageMomentsf32(nullptr, 1, 1, 0, nullptr, 0);
    nmbTrackLKOpticalFlowu8_v2(&pixel, &pixel, 1, 1, 1, nullptr, nullptr, nullptr, nullptr, nullptr, 1, 4, 5,
                               1, 1);
    const std::vector<std::string> texts = {
        "Error at nmbImageIntensityStats\n",
        "Assertion failed @nmbImageIntensityStats: src && mean && variance && srcWidth && recHeight && "
        "recWidth\n",
        "Assertion failed @nmbImageIntensityHistogram: src && histogram && srcWidth\n",
        "Assertion failed @nmbImageHistogramEqualizeu8: src && dst && srcWidth && srcHeight && "
        "(srcStride>=srcWidth) && (dstStride>=srcWidth)\n",
        "Assertion failed @nmbImageSpatialHistogramu8: src && histogram && srcWidth && "
        "(srcStride>=srcWidth)\n",
        "Assertion failed @nmbUpdateMotionHistoryu8s32: src && dst && (srcStride >= srcWidth) && (dstStride "
        ">= srcWidth * sizeof(int32_t))\n",
        "Assertion failed @nmbImageMomentsu8: src && moments && srcStride >= srcWidth\n",
        "Assertion failed @nmbImageMomentss32: src && moments && srcStride >= srcWidth * sizeof(int32_t)\n",
        "Assertion failed @nmbImageMomentsf32: src && moments && srcStride >= srcWidth * sizeof(float32_t)\n",
        "Assertion failed @nmbTrackLKOpticalFlowu8_v2: src1 && src2 && src1Pyr && src2Pyr && featureXY && "
        "featureXY_out && featureStatus && (windowWidth & 0x1) && (windowHeight & 0x1)\n"};
    EXPECT_EQ(log.take(), texts);
    // Both refused calls were given this variable for mean and variance, and neither wrote to it.
    EXPECT_EQ(mean, 7);
}

// ---- Moments

using Moments = BothVariants;
// A second alias of the same fixture, which gives the tests below a suite name of their own.
IN_BOTH_VARIANTS(Moments);

// Chooses the library function by the pixel type; any type other than uint8_t and int32_t is
// passed on as float.
template <class T>
nmbMoments momentsOf(const std::vector<T>& image, uint32_t width, int32_t isBinary = 0)
{
    nmbMoments moments;
    const uint32_t height = uint32_t(image.size() / width);
    if constexpr (std::is_same_v<T, uint8_t>)
        nmbImageMomentsu8(image.data(), width, height, 0, &moments, isBinary);
    else if constexpr (std::is_same_v<T, int32_t>)
        nmbImageMomentss32(image.data(), width, height, 0, &moments, isBinary);
    else
        nmbImageMomentsf32(image.data(), width, height, 0, &moments, isBinary);
    return moments;
}

// With a single pixel every raw moment is value * x^p * y^q, and the centre lies on the pixel, so
// the central moments vanish.
template <class T>
void checkOnePixel(double value)
{
    constexpr uint32_t width = 70, x = 41, y = 37;
    std::vector<T> image(width * 40);
    image[y * width + x] = T(value);
    const nmbMoments m = momentsOf(image, width);
    const auto expected = [&](int p, int q) { return value * std::pow(x, p) * std::pow(y, q); };
    // The tolerance is relative, because the moments range from the pixel's value to tens of
    // thousands of times that.
    const auto check = [&](float moment, int p, int q) {
        EXPECT_NEAR(moment, expected(p, q), 1e-6 * std::abs(expected(p, q))) << p << q;
    };
    check(m.m00, 0, 0);
    check(m.m10, 1, 0);
    check(m.m01, 0, 1);
    check(m.m20, 2, 0);
    check(m.m11, 1, 1);
    check(m.m02, 0, 2);
    check(m.m30, 3, 0);
    check(m.m21, 2, 1);
    check(m.m12, 1, 2);
    check(m.m03, 0, 3);
    // Central moments are differences of large numbers, so what may remain of them is measured
    // against the raw moment.
    EXPECT_NEAR(m.mu20, 0, 1e-6 * std::abs(m.m20));
    EXPECT_NEAR(m.mu12, 0, 1e-6 * std::abs(m.m12));
    // The root is taken of the absolute value, which matters for the negative pixel of the int32_t
    // case.
    EXPECT_NEAR(m.invSqrtM00, 1 / std::sqrt(std::abs(value)), 1e-6);
}

TEST_P(Moments, OfOnePixelAreItsPowers)
{
    checkOnePixel<uint8_t>(200);
    checkOnePixel<int32_t>(-5);
    checkOnePixel<float>(2.5);
}

TEST_P(Moments, AreAddedUpTileByTileInSinglePrecision)
{
    const Image<uint8_t> image(300, 200, [](int x, int y) { return (7 * x + 13 * y) % 251; });
    const nmbMoments m = momentsOf(image.pixels, 300);
    // Compared exactly: a different order of additions would round differently. The first number
    // is the pixel sum, 60000 times the mean that the intensity test expects for this pattern.
    EXPECT_EQ((std::array{m.m00, m.m10, m.m01, m.m20, m.m11, m.m02, m.m30, m.m21, m.m12, m.m03}),
              (std::array{7496002.f, 1120578304.f, 745804544.f, 223670812672.f, 111492816896.f, 99161350144.f,
                          50226446467072.f, 22253630652416.f, 14823659143168.f, 14832488153088.f}));
    EXPECT_EQ(m.invSqrtM00, 0.00036524574f);
}

TEST_P(Moments, AroundTheCentreDoNotDependOnThePlace)
{
    const auto blobAt = [](uint32_t left, uint32_t top) {
        Bytes image(1000 * 80);
        // The blob is lopsided, so its third moments aren't zero by symmetry. Its largest value is
        // 95 + 33 + 52 = 180, which fits into a byte.
        for (uint32_t y = 0; y < 12; ++y)
            for (uint32_t x = 0; x < 20; ++x)
                image[(top + y) * 1000 + left + x] = uint8_t(5 * x + 3 * y + x * y / 4);
        return momentsOf(image, 1000);
    };
    // Both places keep the 20 x 12 blob inside the 1000 x 80 image, the second one close to the
    // far corner, where the raw moments are much larger.
    const nmbMoments there = blobAt(1, 2), across = blobAt(975, 67);
    for (const auto moment : {&nmbMoments::mu20, &nmbMoments::mu11, &nmbMoments::mu02, &nmbMoments::mu30,
                              &nmbMoments::mu21, &nmbMoments::mu12, &nmbMoments::mu03})
        EXPECT_NEAR(across.*moment, there.*moment, 1e-3 * std::abs(there.*moment));
}

TEST_P(Moments, OfAMaskCountItsPixels)
{
    // With isBinary set, a pixel of 255 counts as 1.
    EXPECT_EQ(momentsOf(Bytes(33 * 33, 255), 33, 1).m00, 33 * 33);
    // The columns 0 to 32 have the mean 16, times 33 * 33 pixels.
    EXPECT_FLOAT_EQ(momentsOf(Bytes(33 * 33, 255), 33, 1).m10, 33 * 33 * 16);
    const nmbMoments little = momentsOf(std::vector<float>(5, 0.1f), 5);
    // The pixels add up to only about 0.5, and the inverse root is reported as 0 instead of about
    // 1.41.
    EXPECT_EQ(little.invSqrtM00, 0);
    // No centre is subtracted in this case: mu20 stays at 0.1 * (0 + 1 + 4 + 9 + 16) = 3, where
    // the centre x = 2 would give 1.
    EXPECT_EQ(little.mu20, little.m20);
}

} // namespace
