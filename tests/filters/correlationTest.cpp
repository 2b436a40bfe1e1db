#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"
#include "tests/images.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <vector>

namespace {

using Correlation = BothVariants;
IN_BOTH_VARIANTS(Correlation);

constexpr nmbResult ok = NIMBRO_RESULT_OK, bad = NIMBRO_RESULT_BAD_ARGUMENT;

TEST_P(Correlation, WholeKernelsAgreeWithSeparableOnes)
{
    // Each kernel is the product of a row and a column. The vector variant adds up a kernel's products in one
    // of four ways, which depends on the taps; in images below 24 columns always in 32 bits.
    const std::vector<int16_t> kernels[][2] = {
        {{1, -2, 3, 5, 7}, {2, 0, -1}},       // in 16 signed bits
        {{1, 4, 6, 4, 1}, {-1, -4, 6, 4, 1}}, // in 16 unsigned bits, positive and negative taps apart
        {{11, 25, 7}, {4, -9, 5, 2, 1}},      // in 16 unsigned bits, in several groups of taps
        {{100, -130, 90}, {3, 7, -8}}};       // in 32 bits, as some taps don't fit a byte
    for (const auto& [row, column] : kernels)
        for (const uint32_t width : {2u, 7u, 15u, 40u}) {
            const Image<uint8_t> src = noise<uint8_t>(width, 9);
            const uint32_t m = uint32_t(row.size()), n = uint32_t(column.size());
            std::vector<int16_t> kernel;
            for (int16_t c : column)
                for (int16_t r : row)
                    kernel.push_back(int16_t(c * r));
            Image<int16_t> separable(width, 9), whole(width, 9);
            Image<uint8_t> bytes(width, 9);
            nmbFilterConvSepMxNs16(src.data(), width, 9, 0, row.data(), m, 0, column.data(), n, 0,
                                   separable.data(), 0, NIMBRO_BORDER_CLAMP, 0, 0);
            ASSERT_EQ(nmbFilterConvolveMxNu8s16(kernel.data(), m, n, 0, src.data(), width, 9, 0, whole.data(),
                                                0, NIMBRO_BORDER_CLAMP, 0),
                      ok);
            ASSERT_EQ(whole, separable) << width << " columns, " << m << " taps";
            ASSERT_EQ(nmbFilterConvolveMxNu8(kernel.data(), m, n, 0, src.data(), width, 9, 0, bytes.data(), 0,
                                             NIMBRO_BORDER_CLAMP, 0),
                      ok);
            for (size_t i = 0; i < bytes.pixels.size(); ++i)
                ASSERT_EQ(bytes.pixels[i], std::clamp<int>(whole.pixels[i], 0, 255));
        }
}

TEST_P(Correlation, IsTheTurnedConvolutionWhereTheWindowLiesInside)
{
    const Image<uint8_t> src = noise<uint8_t>(29, 13);
    for (const uint32_t n : {1u, 4u, 5u})
        for (const int size : {3, 127}) {
            const Image<int8_t> kernel = noise<int8_t>(n, n, -size, size);
            const std::vector<int16_t> turned(kernel.pixels.rbegin(), kernel.pixels.rend());
            const std::vector<float> real(kernel.pixels.begin(), kernel.pixels.end());
            Image<int16_t> all(29, 13), inside(29, 13, int16_t(-7));
            Image<float> floats(29, 13, -7.0f);
            Image<uint8_t> bytes(29, 13, uint8_t(9));
            nmbFilterConvolveMxNu8s16(turned.data(), n, n, 3, src.data(), 29, 13, 0, all.data(), 0, 0, 0);
            ASSERT_EQ(nmbFilterCorrNxNu8s16(kernel.data(), n, 3, src.data(), 29, 13, 0, inside.data(), 0),
                      ok);
            ASSERT_EQ(nmbFilterCorrNxNu8(kernel.data(), n, 3, src.data(), 29, 13, 0, bytes.data(), 0), ok);
            ASSERT_EQ(nmbFilterCorrNxNu8f32(real.data(), n, src.data(), 29, 13, 0, floats.data(), 0), ok);
            const uint32_t reach = n / 2;
            for (uint32_t y = 0; y < 13; ++y)
                for (uint32_t x = 0; x < 29; ++x) {
                    const bool isInside = x >= reach && y >= reach && x + reach < 29 && y + reach < 13;
                    const int value = all.at(x, y);
                    ASSERT_EQ(inside.at(x, y), isInside ? value : -7) << x << ", " << y << " with " << n;
                    ASSERT_EQ(bytes.at(x, y), isInside ? std::clamp(value, 0, 255) : 9);
                    ASSERT_EQ(isInside ? (int(floats.at(x, y)) + 4) >> 3 : floats.at(x, y),
                              isInside ? value : -7);
                }
        }
}

TEST_P(Correlation, RoundsHalvesUpAndSaturates)
{
    const Image<uint8_t> src(8, 6, uint8_t(3));
    const auto scaled = [&](int16_t tap, int32_t shift) {
        Image<int16_t> dst(8, 6);
        Image<uint8_t> bytes(8, 6);
        nmbFilterConvolveMxNu8s16(&tap, 1, 1, shift, src.data(), 8, 6, 0, dst.data(), 0, 0, 0);
        nmbFilterConvolveMxNu8(&tap, 1, 1, shift, src.data(), 8, 6, 0, bytes.data(), 0, 0, 0);
        EXPECT_EQ(bytes.at(7, 5), std::clamp<int>(dst.at(7, 5), 0, 255));
        return dst.at(7, 5);
    };
    EXPECT_EQ(scaled(1, 1), 2);
    EXPECT_EQ(scaled(-1, 1), -1);
    EXPECT_EQ(scaled(1, 40), 0);
    EXPECT_EQ(scaled(3333, -2), 32767);
    EXPECT_EQ(scaled(-3333, -2), -32768);

    // Sums of products with a single tap of 256 or 257 fit 16 bits, but the tap itself doesn't fit a byte.
    for (const int16_t tap : {255, 256, 257, -256}) {
        const Image<uint8_t> grey(40, 1, uint8_t(3));
        Image<int16_t> products(40, 1);
        EXPECT_EQ(nmbFilterConvolveMxNu8s16(&tap, 1, 1, 0, grey.data(), 40, 1, 0, products.data(), 0, 0, 0),
                  ok);
        EXPECT_EQ(products.at(20, 0), 3 * tap);
    }

    // 129 * 255 and 258 * 255 are the smallest sums of white pixels that need more than 16 bits, with a sign
    // and without one.
    const int16_t pairs[][2] = {{65, 64}, {129, 129}};
    const Image<uint8_t> white(40, 1, uint8_t(255));
    for (const auto& pair : pairs) {
        Image<int16_t> bright(40, 1);
        EXPECT_EQ(nmbFilterConvolveMxNu8s16(pair, 2, 1, 4, white.data(), 40, 1, 0, bright.data(), 0,
                                            NIMBRO_BORDER_CLAMP, 0),
                  ok);
        EXPECT_EQ(bright.at(20, 0), ((pair[0] + pair[1]) * 255 + 8) / 16);
    }

    // The border value is multiplied by its taps like pixels: 7 + 10 + 7.
    const int16_t row[] = {1, 1, 1};
    const uint8_t ten = 10;
    uint8_t sum = 0;
    EXPECT_EQ(nmbFilterConvolveMxNu8(row, 3, 1, 0, &ten, 1, 1, 0, &sum, 0, NIMBRO_BORDER_FILL, 7), ok);
    EXPECT_EQ(sum, 24);

    // nmbFilterCorr3x3s8 divides by 16 and rounds down. A middle tap of 16 copies the image; nine taps of 1
    // turn pixels of 15 into 9 * 15 / 16.
    const int8_t middle[9] = {0, 0, 0, 0, 16, 0, 0, 0, 0}, ones[9] = {1, 1, 1, 1, 1, 1, 1, 1, 1};
    const Image<uint8_t> picture = noise<uint8_t>(21, 5), flat(21, 5, uint8_t(15));
    Image<uint8_t> copy = picture, mean(21, 5, uint8_t(9));
    copy.at(4, 3) = 0;
    nmbFilterCorr3x3s8(middle, picture.data(), 21, 5, copy.data());
    EXPECT_EQ(copy, picture);
    nmbFilterCorr3x3s8_v2(ones, flat.data(), 21, 5, 0, mean.data(), 0);
    EXPECT_EQ(mean.at(1, 1), 9 * 15 / 16);
    EXPECT_EQ(mean.at(20, 1), 9);
}

TEST_P(Correlation, OfFractionsRoundsTwiceAndDropsTapsOutside)
{
    // Each of the two passes multiplies by 1/2 and rounds up: 3, 2, 1.
    const int16_t half = 16384;
    const Image<int16_t> three(9, 2, int16_t(3));
    Image<int16_t> tmp(9, 2), dst(9, 2);
    nmbFilterCorrSepNxNs16(&half, 1, three.data(), 9, 2, 0, tmp.data(), dst.data(), 0);
    EXPECT_EQ(tmp, Image<int16_t>(9, 2, int16_t(2)));
    EXPECT_EQ(dst, Image<int16_t>(9, 2, int16_t(1)));

    // The taps add up to 1, so a ramp stays as it is. In a corner half of them lie outside the image in each
    // direction, which leaves a quarter.
    const int16_t taps[] = {4096, 4096, 4096, 4096, 0, 4096, 4096, 4096, 4096};
    const Image<int16_t> ramp(30, 20, [](int x, int y) { return x + 2 * y + 3; }),
        flat(30, 20, int16_t(-400));
    Image<int16_t> between(30, 20), result(30, 20);
    nmbFilterCorrSep9x9s16(taps, ramp.data(), 30, 20, between.data(), result.data());
    for (uint32_t y = 4; y < 16; ++y)
        for (uint32_t x = 4; x < 26; ++x)
            ASSERT_EQ(result.at(x, y), ramp.at(x, y));
    nmbFilterCorrSep9x9s16_v2(taps, flat.data(), 30, 20, 0, between.data(), result.data(), 0);
    EXPECT_EQ(result.at(0, 0), -100);
    EXPECT_EQ(result.at(29, 10), -200);

    // Zeros at both ends of a kernel change nothing. Kernels may be larger than the image.
    std::vector<int16_t> wide(17);
    for (int i = 0; i < 11; ++i)
        wide[i + 3] = int16_t(1000 * i - 3000);
    const Image<int16_t> small = noise<int16_t>(9, 5, -30000, 30000);
    Image<int16_t> first(9, 5), second(9, 5);
    nmbFilterCorrSep17x17s16(wide.data(), small.data(), 9, 5, between.data(), first.data());
    nmbFilterCorrSep11x11s16(&wide[3], small.data(), 9, 5, between.data(), second.data());
    EXPECT_EQ(first, second);
    const int16_t atOneEnd[] = {0, half, half}, none[9] = {};
    const Image<int16_t> four(8, 1, int16_t(4));
    Image<int16_t> sums(8, 1);
    nmbFilterCorrSepNxNs16(atOneEnd, 3, four.data(), 8, 1, 0, between.data(), sums.data(), 0);
    EXPECT_EQ(sums.pixels, (std::vector<int16_t>{2, 2, 2, 2, 2, 2, 2, 1}));
    nmbFilterCorrSep9x9s16(none, four.data(), 8, 1, between.data(), sums.data());
    EXPECT_EQ(sums, Image<int16_t>(8, 1));

    // Wide images are filtered in parts of 256 columns and 16 rows, also in place.
    Image<int16_t> broad = noise<int16_t>(900, 41, -30000, 30000), line(900, 41), cut(60, 41),
                   cutLine(60, 41), expected(60, 41);
    for (uint32_t y = 0; y < 41; ++y)
        std::copy_n(&broad.at(230, y), 60, &cut.at(0, y));
    nmbFilterCorrSep17x17s16(wide.data(), cut.data(), 60, 41, cutLine.data(), expected.data());
    nmbFilterCorrSep17x17s16(wide.data(), broad.data(), 900, 41, line.data(), broad.data());
    for (uint32_t y = 0; y < 41; ++y)
        for (uint32_t x = 8; x < 52; ++x)
            ASSERT_EQ(broad.at(230 + x, y), expected.at(x, y)) << x << ", " << y;

    // tmp has the stride of the source, not that of the result.
    const Image<int16_t> tall(8, 3, [](int x, int y) { return 10 * y + x; });
    std::vector<int16_t> left(24), apart(60);
    const int16_t whole = 32767;
    nmbFilterCorrSepNxNs16(&whole, 1, tall.data(), 8, 3, 16, left.data(), apart.data(), 40);
    EXPECT_EQ(left, tall.pixels);
    EXPECT_EQ(apart[47], 27);

    CapturedLog log("E nimbro_lib_log: ");
    nmbFilterCorrSep13x13s16_v2(taps, ramp.data(), 7, 3, 0, between.data(), result.data(), 0);
    nmbFilterCorrSep13x13s16(taps, ramp.data(), 8, 3, nullptr, result.data());
    EXPECT_EQ(log.take(),
              (std::vector<std::string>{
                  "Error at nmbFilterCorrSep13x13s16_v2\n",
                  "Assertion failed @nmbFilterCorrSep13x13s16: knl && src && tmp && dst && w && h\n"}));
}

TEST_P(Correlation, OfBytesSharesItsScaleBetweenThePasses)
{
    const int8_t row[] = {64, 64}, column[] = {127}, tent[] = {32, 64, 32};
    const Image<uint8_t> src(3, 1, [](int x, int) { return 10 * (x + 1); });
    Image<uint8_t> dst(3, 1);
    EXPECT_EQ(nmbFilterCorrSepMxNu8(row, 2, column, 1, 7, src.data(), 3, 1, 0, dst.data(), 0), ok);
    EXPECT_EQ(dst.pixels, (std::vector<uint8_t>{5, 15, 25}));
    // A window of an even number of rows reaches one row further up than down.
    const int8_t one[] = {64};
    const Image<uint8_t> upright(1, 2, [](int, int y) { return 10 * (y + 1); });
    Image<uint8_t> sums(1, 2);
    EXPECT_EQ(nmbFilterCorrSepMxNu8(one, 1, row, 2, 6, upright.data(), 1, 2, 0, sums.data(), 0), ok);
    EXPECT_EQ(sums.pixels, (std::vector<uint8_t>{10, 30}));
    const Image<uint8_t> ramp(40, 30, [](int x, int y) { return x + 2 * y + 3; });
    Image<uint8_t> same(40, 30);
    EXPECT_EQ(nmbFilterCorrSepMxNu8(tent, 3, tent, 3, 7, ramp.data(), 40, 30, 0, same.data(), 0), ok);
    for (uint32_t y = 1; y < 29; ++y)
        for (uint32_t x = 1; x < 39; ++x)
            ASSERT_EQ(same.at(x, y), ramp.at(x, y));
    EXPECT_EQ(nmbFilterCorrSepMxNu8(tent, 33, tent, 3, 7, ramp.data(), 40, 30, 0, same.data(), 0), bad);

    // 129 * 255 is the smallest sum of white pixels that needs more than 16 bits with a sign.
    const int8_t pair[] = {65, 64}, full = 127;
    const Image<uint8_t> white(40, 1, uint8_t(255));
    Image<uint8_t> bright(40, 1);
    EXPECT_EQ(nmbFilterCorrSepMxNu8(pair, 2, &full, 1, 7, white.data(), 40, 1, 0, bright.data(), 0), ok);
    EXPECT_EQ(bright.at(20, 0), 255);
}

TEST_P(Correlation, ValidConvolutionMultipliesPolynomials)
{
    // Convolving two rows multiplies the polynomials with these coefficients: (1 + x)^6 (1 + x)^5 = (1 +
    // x)^11.
    const std::vector<int16_t> five = {1, 5, 10, 10, 5, 1};
    std::vector<int16_t> six = {0, 0, 0, 0, 0, 1, 6, 15, 20, 15, 6, 1, 0, 0, 0, 0, 0};
    std::vector<int32_t> eleven(12);
    nmbConvValids16(six.data(), 17, 1, 0, five.data(), 6, 1, 0, eleven.data(), 0);
    EXPECT_EQ(eleven, (std::vector<int32_t>{1, 11, 55, 165, 330, 462, 462, 330, 165, 55, 11, 1}));

    // Images of the same size give a single result, for which the kernel is turned by 180 degrees. Sums wrap.
    const int16_t image[] = {1, 2, 3, 4, 5, 6}, kernel[] = {1, 10, 100, 1000, 10000, 0};
    int32_t one = 0;
    nmbConvValids16(image, 3, 2, 0, kernel, 3, 2, 0, &one, 0);
    EXPECT_EQ(one, 2 * 10000 + 3 * 1000 + 4 * 100 + 5 * 10 + 6);
    const std::vector<int16_t> low(36, INT16_MIN);
    std::vector<int32_t> sums(9);
    nmbConvValids16(low.data(), 12, 3, 0, low.data(), 4, 3, 0, sums.data(), 0);
    EXPECT_EQ(sums, std::vector<int32_t>(9, 0));

    CapturedLog log;
    nmbConvValids16(image, 3, 2, 0, kernel, 4, 1, 0, &one, 0);
    EXPECT_EQ(
        log.take(),
        (std::vector<std::string>{
            "E nimbro_lib_log: Assertion failed @nmbConvValids16: src1 && src1Width && src1Height && "
            "(src1Stride >= src1Width * sizeof (int16_t)) && src2 && src2Width && src2Height && (src2Stride "
            ">= src2Width * sizeof (int16_t)) && (src1Width >= src2Width) && (src1Height >= src2Height) && "
            "dst && (dstStride >= (src1Width -src2Width+1)*sizeof (int32_t))\n"}));
}

TEST_P(Correlation, RefusesWhatItCannotDo)
{
    const Image<uint8_t> src(5, 9, uint8_t(1));
    const int8_t bytes[25] = {};
    const int16_t shorts[9] = {};
    Image<uint8_t> dst(5, 9, uint8_t(7));
    EXPECT_EQ(nmbFilterCorrNxNu8(bytes, 5, 0, src.data(), 5, 9, 0, dst.data(), 0), bad);
    EXPECT_EQ(nmbFilterCorrNxNu8(bytes, 3, 0, src.data(), 5, 3, 0, dst.data(), 0), bad);
    EXPECT_EQ(nmbFilterCorrNxNu8(nullptr, 3, 0, src.data(), 5, 9, 0, dst.data(), 0), bad);
    EXPECT_EQ(nmbFilterConvolveMxNu8(nullptr, 3, 3, 0, src.data(), 5, 9, 0, dst.data(), 0, 0, 0), bad);
    auto* const take = nmbGetScratchBufferAligned_;
    nmbGetScratchBufferAligned_ = [](unsigned, unsigned) -> void* { return nullptr; };
    EXPECT_EQ(nmbFilterConvolveMxNu8(shorts, 3, 3, 0, src.data(), 5, 9, 0, dst.data(), 0, 0, 0),
              NIMBRO_RESULT_NO_MEMORY);
    EXPECT_EQ(nmbFilterCorrSepMxNu8(bytes, 3, bytes, 3, 7, src.data(), 5, 9, 0, dst.data(), 0),
              NIMBRO_RESULT_NO_MEMORY);
    nmbGetScratchBufferAligned_ = take;
    EXPECT_EQ(dst, Image<uint8_t>(5, 9, uint8_t(7)));
}

} // namespace
