/*
 * Checks conversions between RGB layouts, 565 words, YCbCr planes and chroma pairs against fixed
 * bytes, the formulas of BT.601, or a second path through the library: there and back, row by row,
 * or the portable function (suffix C) beside the vector one (suffix V). A stride of 0 stands for
 * packed rows throughout. Several buffers are filled with 7 beforehand, so that bytes a conversion
 * leaves alone can be told from those it writes. Where arguments have to be refused, the captured
 * log or the returned result is compared instead of pixels.
 */
#include "colour/functions.h"
#include "tests/bothVariants.h"
#include "tests/colour/colours.h"
#include "tests/fakes.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>

namespace {

using Bytes = std::vector<uint8_t>;

// The TEST_P cases call functions without the suffix C or V and leave the choice of variant to
// this fixture. Plain TEST cases that compare the variants name both functions themselves.
class RgbVariants : public BothVariants {};
IN_BOTH_VARIANTS(RgbVariants);

TEST(Rgb, Widened565ComesBackUnchanged)
{
    // 256 x 256 pixels hold each 16-bit word once, from 0 to 65535, so no 565 colour is left out.
    // The way back only succeeds if widening keeps the bits of a component where narrowing looks
    // for them.
    std::vector<uint16_t> words(65536), again(words.size());
    std::iota(words.begin(), words.end(), 0);
    Bytes wide(3 * words.size());
    const auto bytes = [](std::vector<uint16_t>& of) { return reinterpret_cast<uint8_t*>(of.data()); };
    nmbColorRGB565ToRGB888u8(bytes(words), 256, 256, 0, wide.data(), 0);
    nmbColorRGB888ToRGB565u8(wide.data(), 256, 256, 0, bytes(again), 0);
    EXPECT_EQ(words, again);
}

// Converts one pixel per case. The bytes 0x1F, 0x00 are the word 0x001F: the first component sits
// in the low five bits and widens to 31 * 8 = 248, not 255. The other way, {8, 4, 8} becomes 1 +
// (1 << 5) + (1 << 11) = 0x0821, stored low byte first as 0x21, 0x08. BGR565 has the first
// component in the top five bits instead, hence 0xF800.
TEST(Rgb, LayoutsKeepTheirComponentsInPlace)
{
    const struct {
        decltype(nmbColorRGB888ToBGR888u8)* convert;
        Bytes from, to;
    } cases[] = {{nmbColorRGB565ToRGBA8888u8, {0x1F, 0x00}, {248, 0, 0, 255}},
                 {nmbColorRGB565ToBGRA8888u8, {0x1F, 0x00}, {0, 0, 248, 255}},
                 {nmbColorRGB565ToBGR565u8, {0x1F, 0x00}, {0x00, 0xF8}},
                 {nmbColorRGB888ToRGB565u8, {8, 4, 8}, {0x21, 0x08}},
                 {nmbColorRGB888ToBGR565u8, {255, 0, 0}, {0x00, 0xF8}},
                 {nmbColorRGB888ToBGR888u8, {1, 2, 3}, {3, 2, 1}},
                 {nmbColorRGB888ToRGBA8888u8, {1, 2, 3}, {1, 2, 3, 255}},
                 {nmbColorRGBA8888ToRGB888u8, {1, 2, 3, 4}, {1, 2, 3}},
                 {nmbColorRGBA8888ToBGRA8888u8, {1, 2, 3, 4}, {3, 2, 1, 4}}};
    for (const auto& one : cases) {
        Bytes to(one.to.size());
        one.convert(one.from.data(), 1, 1, 0, to.data(), 0);
        // The address difference is the index of the case in the table, which has no names to
        // print.
        EXPECT_EQ(to, one.to) << "case " << &one - cases;
    }
}

TEST(Rgb, FollowsBt601)
{
    const Bytes pixels = colours();
    // 0 to 255 in steps of 15 makes 18 values per component, so this is one row of 18 * 18 * 18 =
    // 5832 pixels.
    const uint32_t count = pixels.size() / 3;
    Bytes y(count), cb(count), cr(count), rgb(pixels.size());
    // The conversion to YCbCr takes a pixel's first component for blue.
    nmbColorRGB888ToYCbCr444Planaru8(pixels.data(), count, 1, 0, y.data(), cb.data(), cr.data(), 0, 0, 0);
    // The formula's value is clamped before the comparison, as a byte can't follow it outside 0 to
    // 255. A difference of 1 leaves room for fixed-point rounding.
    const auto near = [](double published, uint8_t value) {
        return std::abs(std::clamp(published, 0., 255.) - value) <= 1;
    };
    for (uint32_t i = 0; i < count; ++i) {
        const double blue = pixels[3 * i], green = pixels[3 * i + 1], red = pixels[3 * i + 2];
        // Luma has no offset here, so it spans the full 0 to 255. Pure blue, for example, gives
        // 29.07, a Cb of 128 + 225.93 / 1.772 = 255.5, clamped to 255, and a Cr of 128 - 29.07 /
        // 1.402 = 107.3.
        const double luma = 0.299 * red + 0.587 * green + 0.114 * blue;
        ASSERT_TRUE(near(luma, y[i]) && near(128 + (blue - luma) / 1.772, cb[i]) &&
                    near(128 + (red - luma) / 1.402, cr[i]))
            << red << ' ' << green << ' ' << blue;
    }

    // The conversion back to RGB writes red first: so there and back exchanges red and blue.
    nmbColorYCbCr444PlanarToRGB888u8(y.data(), cb.data(), cr.data(), count, 1, 0, 0, 0, rgb.data(), 0);
    // The tolerance is 2 rather than 1 because the rounding of Y, Cb and Cr adds to that of the
    // way back, with chroma errors scaled by up to 1.772. The index 2 - c undoes the exchange of
    // red and blue.
    for (uint32_t i = 0; i < count; ++i)
        for (int c = 0; c < 3; ++c)
            ASSERT_NEAR(rgb[3 * i + c], pixels[3 * i + 2 - c], 2) << "pixel " << i;

    // Now the same bytes are taken for Y, Cb and Cr. Most of these colours lie outside the range of RGB, and
    // are clamped.
    for (uint32_t i = 0; i < count; ++i)
        y[i] = pixels[3 * i], cb[i] = pixels[3 * i + 1], cr[i] = pixels[3 * i + 2];
    nmbColorYCbCr444PlanarToRGB888u8(y.data(), cb.data(), cr.data(), count, 1, 0, 0, 0, rgb.data(), 0);
    for (uint32_t i = 0; i < count; ++i) {
        // The bytes are promoted to int before the subtraction, so u and v run from -128 to 127. Y
        // and Cr of 255 give a red of 255 + 1.402 * 127 = 433, which has to come out as 255.
        const double u = cb[i] - 128, v = cr[i] - 128;
        ASSERT_TRUE(near(y[i] + 1.402 * v, rgb[3 * i]) &&
                    near(y[i] - 0.344136 * u - 0.714136 * v, rgb[3 * i + 1]) &&
                    near(y[i] + 1.772 * u, rgb[3 * i + 2]))
            << int(y[i]) << ' ' << u << ' ' << v;
    }
}

// The variants have to agree to the bit here, whereas the comparison with BT.601 lets each be off
// by 1. Cb is the low byte of the index and Cr the high one, so 256 x 256 pixels cover all pairs.
TEST(Rgb, BothVariantsRoundEveryChromaPairAlike)
{
    Bytes cb(65536), cr(65536), portable(3 * 65536), vector(3 * 65536);
    for (int i = 0; i < 65536; ++i)
        cb[i] = i, cr[i] = i >> 8;
    // Luma at both ends drives sums below 0 and above 255, while 128 leaves more of them
    // unclamped, where a difference in rounding shows.
    for (const uint8_t luma : {0, 128, 255}) {
        const Bytes y(65536, luma);
        nmbColorYCbCr444PlanarToRGB888u8C(y.data(), cb.data(), cr.data(), 256, 256, 0, 0, 0, portable.data(),
                                          0);
        nmbColorYCbCr444PlanarToRGB888u8V(y.data(), cb.data(), cr.data(), 256, 256, 0, 0, 0, vector.data(),
                                          0);
        EXPECT_EQ(portable, vector) << int(luma);
    }
}

// For some chroma pairs, terms exceed 16 bits in the vector variant and saturate. The results must be the
// same.
TEST(Rgb, BothVariantsConvertEveryChromaPairOfVideoAlike)
{
    constexpr uint32_t side = 512; // 256 x 256 chroma pairs
    // The luma plane of 512 * 512 bytes is followed by half as many bytes of chroma: 131072,
    // exactly the 65536 pairs written below. Each pair serves a block of 2 x 2 pixels.
    Bytes video(side * side * 3 / 2), portable(4 * side * side), vector(portable.size());
    for (uint32_t i = 0; i < 65536; ++i) {
        video[side * side + 2 * i] = i;
        video[side * side + 2 * i + 1] = i >> 8;
    }
    for (const uint8_t luma : {0, 16, 128, 235, 255}) {
        // Only the luma plane is refilled; the chroma pairs behind it stay the same for all
        // rounds.
        std::fill_n(video.begin(), side * side, luma);
        nmbColorYCrCb420PseudoPlanarToRGB8888u8C(video.data(), side, side, side, side, portable.data(),
                                                 4 * side);
        nmbColorYCrCb420PseudoPlanarToRGB8888u8V(video.data(), side, side, side, side, vector.data(),
                                                 4 * side);
        EXPECT_TRUE(portable == vector) << "RGBA, luma " << int(luma);
        // These functions take no strides. At two bytes per pixel they need only half of each
        // buffer, so the rest still holds the RGBA results and is compared again.
        nmbColorYUV420toRGB565u8C(video.data(), side, side, portable.data());
        nmbColorYUV420toRGB565u8V(video.data(), side, side, vector.data());
        EXPECT_TRUE(portable == vector) << "RGB565, luma " << int(luma);
    }
}

// Only the top left pixel of each 2 x 2 block is coloured, the others are black. A conversion that
// averaged the block would pull the chroma towards 128 and fail.
TEST_P(RgbVariants, SharedChromaIsThatOfTheFirstPixel)
{
    // 18 is no multiple of 4, 8 or 16, so a row leaves a rest after blocks of these sizes. At half
    // size in both directions the chroma planes have 9 * 2 = 18 samples each.
    constexpr uint32_t width = 18, height = 4;
    const auto check = [](auto* convert, const Bytes& pixel, uint8_t luma, uint8_t blueDifference,
                          uint8_t redDifference) {
        const size_t n = pixel.size();
        Bytes picture(n * width * height), expected(width * height), y(width * height), cb(18), cr(18);
        for (uint32_t i = 0; i < width * height; ++i)
            if (i % 2 == 0 && i / width % 2 == 0) {
                std::copy(pixel.begin(), pixel.end(), &picture[n * i]);
                expected[i] = luma;
            }
        convert(picture.data(), width, height, 0, y.data(), cb.data(), cr.data(), 0, 0, 0);
        EXPECT_EQ(y, expected);
        EXPECT_EQ(cb, Bytes(18, blueDifference));
        EXPECT_EQ(cr, Bytes(18, redDifference));
    };
    // The first component counts as blue: 255 gives 0.114 * 255 = 29. In 565 it widens to 248
    // only, so luma is 28, Cb 128 + 219.7 / 1.772 = 252 and Cr 128 - 28.3 / 1.402 = 108.
    check(nmbColorRGB888ToYCbCr420Planaru8, {255, 0, 0}, 29, 255, 107);
    check(nmbColorRGB565ToYCbCr420Planaru8, {0x1F, 0x00}, 28, 252, 108);
}

TEST(Rgb, ConvertsOddSizesWhole)
{
    const uint8_t y[] = {10, 20, 30, 40, 50, 60, 70, 80, 90};
    // Packed chroma rows are as wide as the image, 3 bytes: 90, 240, 160 for the first two rows of
    // pixels and 200, 100, 54 for the last. Reading a Cr after the 160 would yield the 200 of the
    // next row, and after the 54 it would leave the array.
    const uint8_t pairs[] = {90, 240, 160, 200, 100, 54};
    // The pair of column 2 is cut: its Cr is that of the pair before.
    const uint8_t cb[] = {90, 90, 160, 90, 90, 160, 200, 200, 54};
    const uint8_t cr[] = {240, 240, 240, 240, 240, 240, 100, 100, 100};
    Bytes expected(27), rgb(27);
    nmbColorYCbCr444PlanarToRGB888u8(y, cb, cr, 3, 3, 0, 0, 0, expected.data(), 0);
    for (auto* convert : {nmbColorYCbCr420PseudoPlanarToRGB888u8C, nmbColorYCbCr420PseudoPlanarToRGB888u8V}) {
        convert(y, pairs, 3, 3, 0, 0, rgb.data(), 0);
        EXPECT_EQ(rgb, expected);
    }

    // A single column is converted, too, although the portable functions for a row log that they need more
    // than one pixel.
    CapturedLog log;
    // A chroma row of one byte has room for a Cb but no Cr, and there is no pair before it to
    // borrow from. The expected colour therefore uses the neutral Cr of 128.
    nmbColorYCbCr444PlanarToRGB888u8(y, Bytes{90, 200}.data(), Bytes{128, 128}.data(), 1, 2, 0, 0, 0,
                                     expected.data(), 0);
    nmbColorYCbCr422PseudoPlanarToRGB888u8C(y, Bytes{90, 200}.data(), 1, 2, 0, 0, rgb.data(), 0);
    EXPECT_TRUE(std::equal(rgb.begin(), rgb.begin() + 6, expected.begin()));
    // The message appears once for each of the two rows. It contains the position of the assertion
    // in its source, so this text has to follow when that code moves.
    const std::string line = "E nimbro_lib_log: src/cpu/nimbroColorC@599: length > 1 Assertion failed\n";
    EXPECT_EQ(log.take(), (std::vector<std::string>{line, line}));
    // Unlike the portable function called directly, the general one refuses a width of 1 and logs
    // its whole condition once.
    nmbColorYCbCr422PseudoPlanarToRGB888u8(y, pairs, 1, 2, 0, 0, rgb.data(), 0);
    EXPECT_EQ(log.take(),
              std::vector<std::string>{
                  "E nimbro_lib_log: Assertion failed @nmbColorYCbCr422PseudoPlanarToRGB888u8: "
                  "srcY && srcC && dst && srcWidth && srcHeight && ( srcYStride == 0 || srcYStride "
                  ">= (srcWidth*sizeof(uint8_t)) ) && ( srcCStride == 0 || srcCStride >= "
                  "(srcWidth*sizeof(uint8_t)) ) && ( dstStride == 0 || dstStride >= "
                  "(srcWidth*3*sizeof(uint8_t))) && srcWidth > 1\n"});
}

// Chroma pairs have the same samples as planes of Cb and Cr, but for the last Cr where packed rows have no
// room for it.
TEST(Rgb, OddWidthsKeepTheirColourInPairs)
{
    const uint8_t y[] = {10, 20, 30, 40, 50, 60, 70, 80, 90};
    const uint8_t cb[] = {90, 160, 200, 54, 70, 20}, cr[] = {240, 60, 100, 130, 30, 200};
    const struct {
        decltype(nmbColorYCbCr422PlanarToYCbCr422PseudoPlanaru8)* toPairs;
        decltype(nmbColorYCbCr422PlanarToRGB888u8)* fromPlanes;
        decltype(nmbColorYCbCr422PseudoPlanarToRGB888u8)* fromPairs;
    } samplings[] = {{nmbColorYCbCr422PlanarToYCbCr422PseudoPlanaru8, nmbColorYCbCr422PlanarToRGB888u8,
                      nmbColorYCbCr422PseudoPlanarToRGB888u8},
                     {nmbColorYCbCr420PlanarToYCbCr420PseudoPlanaru8, nmbColorYCbCr420PlanarToRGB888u8,
                      nmbColorYCbCr420PseudoPlanarToRGB888u8}};
    for (const auto& sampling : samplings)
        for (uint32_t stride : {3, 4}) {
            // Room for three chroma rows at the larger stride, 3 * 4 = 12 bytes. The 4:2:0 case
            // uses only two of them.
            Bytes luma(9), pairs(12, 7), expected(27), rgb(27);
            sampling.toPairs(y, cb, cr, 3, 3, 0, 0, 0, luma.data(), pairs.data(), 0, stride);
            sampling.fromPairs(luma.data(), pairs.data(), 3, 3, 0, stride, rgb.data(), 0);
            // With a stride of 3 the second Cr of each row is lost and the first takes its place:
            // 240, 60 becomes 240, 240. With a stride of 4 it fits, and the planes are compared as
            // they are.
            const uint8_t repeated[] = {240, 240, 100, 100, 30, 30};
            sampling.fromPlanes(y, cb, stride == 4 ? cr : repeated, 3, 3, 0, 0, 0, expected.data(), 0);
            EXPECT_EQ(rgb, expected) << "stride " << stride;
        }
}

// Converting an image in one call must give the same bytes as converting it in steps of one row,
// or of two where rows share chroma. The narrow widths leave wide gaps between rows, and a stray
// write into a gap by only one of the two ways shows up as well.
TEST(Rgb, ConvertsNarrowImagesLikeTheirRows)
{
    // The widest case, 16 pixels of 4 bytes, just fills a row of 64. The odd height leaves a
    // single last row where chroma is shared by two.
    constexpr uint32_t stride = 64, height = 301;
    Bytes picture(stride * height);
    std::iota(picture.begin(), picture.end(), 0);
    const uint8_t* const from = picture.data();
    // Converts "rows" rows from "row" on. Chroma planes that are written follow the image.
    using Convert = void(uint32_t width, uint32_t row, uint32_t rows, const uint8_t* from, uint8_t* to);
    const struct {
        uint32_t rows; // rows that share chroma
        Convert* convert;
    } cases[] = {{1,
                  [](uint32_t width, uint32_t row, uint32_t rows, const uint8_t* from, uint8_t* to) {
                      const size_t at = row * stride;
                      nmbColorRGB888ToRGB565u8(from + at, width, rows, stride, to + at, stride);
                  }},
                 {1,
                  [](uint32_t width, uint32_t row, uint32_t rows, const uint8_t* from, uint8_t* to) {
                      const size_t at = row * stride, chroma = (height + row) * stride;
                      // The two planes lie side by side in the rows after the image, each with
                      // half a stride, 32 bytes, for at most 16 samples.
                      nmbColorRGBA8888ToYCbCr444Planaru8(from + at, width, rows, stride, to + at, to + chroma,
                                                         to + chroma + stride / 2, stride, stride, stride);
                  }},
                 {2,
                  [](uint32_t width, uint32_t row, uint32_t rows, const uint8_t* from, uint8_t* to) {
                      const size_t at = row * stride, chroma = (height + row / 2) * stride;
                      nmbColorRGB888ToYCbCr420PseudoPlanaru8(from + at, width, rows, stride, to + at,
                                                             to + chroma, stride, stride);
                  }},
                 {2,
                  [](uint32_t width, uint32_t row, uint32_t rows, const uint8_t* from, uint8_t* to) {
                      const size_t at = row * stride, chroma = row / 2 * stride;
                      // Chroma is read from the same picture, at offsets 20 and 40 of its rows.
                      // Its content doesn't matter as long as both ways read the same bytes.
                      nmbColorYCbCr420PlanarToRGB888u8(from + at, from + chroma + 20, from + chroma + 40,
                                                       width, rows, stride, stride, stride, to + at, stride);
                  }},
                 {2, [](uint32_t width, uint32_t row, uint32_t rows, const uint8_t* from, uint8_t* to) {
                      const size_t at = row * stride, chroma = row / 2 * stride;
                      nmbColorYCbCr420PseudoPlanarToRGB565u8(from + at, from + chroma + 20, width, rows,
                                                             stride, stride, to + at, stride);
                  }}};
    for (const auto& one : cases)
        for (uint32_t width = 2; width < 17; ++width) {
            // Twice the size of the picture, as the second half takes the chroma that some cases
            // write.
            Bytes image(2 * picture.size(), 7), inRows = image;
            one.convert(width, 0, height, from, image.data());
            for (uint32_t row = 0; row < height; row += one.rows)
                one.convert(width, row, std::min(one.rows, height - row), from, inRows.data());
            EXPECT_EQ(image, inRows) << "case " << &one - cases << ", width " << width;
        }
}

// Row kernels have signed widths: -1 stands for one above INT32_MAX.
TEST(Rgb, WidthsBelow0AreEmpty)
{
    CapturedLog log;
    const Bytes image(64, 200);
    Bytes rgb(64);
    // The pointers aim at the middle of the buffers, so that small steps to either side stay
    // inside. A luma and chroma of 200 never make black, so any pixel written would show among the
    // zeros.
    for (auto* convert : {nmbColorYCbCr420PlanarToRGB888u8C, nmbColorYCbCr420PlanarToRGB888u8V})
        convert(&image[32], &image[32], &image[32], -1, 1, 0, 0, 0, &rgb[32], 0);
    for (auto* convert : {nmbColorYCbCr420PseudoPlanarToRGB888u8C, nmbColorYCbCr420PseudoPlanarToRGB888u8V})
        convert(&image[32], &image[32], -1, 1, 0, 0, &rgb[32], 0);
    EXPECT_EQ(rgb, Bytes(64));
}

// The number of bytes in a row exceeds 32 bits. Its low 32 bits alone would pass the checks of the strides.
TEST(Rgb, RejectsRowsOfMoreThan32Bits)
{
    CapturedLog log;
    uint8_t image[64] = {};
    // Each width is chosen for its pixel size: 4 * quarter = 2^32 + 4, 2 * half = 2^32 + 2 and 3 *
    // third = 2^32 + 2. The strides of 4 and 2 passed below equal the low 32 bits of these
    // products.
    const uint32_t quarter = (1u << 30) + 1, half = (1u << 31) + 1, third = 0x55555556;
    const std::function<void()> calls[] = {
        [&] { nmbColorRGB565ToRGBA8888u8(image, quarter, 1, 0, image, 4); },
        [&] { nmbColorRGB888ToGrayu8(image, third, 1, 2, image, 0); },
        [&] { nmbColorRGB888toYCrCbu8(image, third, 1, image); },
        [&] { nmbColorRGB888ToYCbCr444Planaru8(image, third, 1, 2, image, image, image, 0, 0, 0); },
        [&] { nmbColorYCbCr422PlanarToRGBA8888u8(image, image, image, quarter, 1, 0, 0, 0, image, 4); },
        [&] { nmbColorYCbCr444PseudoPlanarToRGB565u8(image, image, half, 1, 0, 2, image, 2); },
        [&] {
            // Here -1 is the width 2^32 - 1. Adding 1 to round its half up wraps to 0 in 32 bits.
            nmbColorYCbCr422PlanarToYCbCr420Planaru8(image, image, image, -1, 1, 0, 1, 1, image, image, image,
                                                     0, 1, 1);
        },
        [&] { nmbColorRGBA8888ToLABu8(image, quarter, 1, 4, image, 4); },
        [&] { nmbColorYUV420toRGB8888u8(image, quarter, 1, image); },
        [&] { nmbColorYCrCbH2V2toRGB888u8(image, third, 1, image); },
        [&] { nmbColorCbCrSwapu8(image, half, 1, 2, image, 2); },
        [&] { nmbUpsample2Du8(image, half, 1, 0, image, 2); },
        [&] { nmbInterleaveu8(image, image, half, 1, 0, 0, image, 2); }};
    for (const auto& call : calls) {
        call();
        EXPECT_EQ(log.take().size(), 1u) << "call " << &call - calls;
    }
    // These functions are checked by the result they return instead of the log.
    EXPECT_EQ(nmbColorRGB888ToHSV888u8(image, third, 1, 2, image, 2), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(nmbChannelCombine4Planesu8(image, quarter, 1, 0, image, 0, image, 0, image, 0, image, 4),
              NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(nmbChannelExtractu8(image, quarter, 1, 4, nullptr, 0, nullptr, 0, 0, NIMBRO_FORMAT_RGBA, image,
                                  quarter),
              NIMBRO_RESULT_BAD_ARGUMENT);
}

// The result 'K' is expected only if address, width and stride all suit; each later call spoils
// one of them and has to end in 'C'.
TEST(Rgb, AcceleratorsNeedAlignedImages)
{
    alignas(16) uint8_t image[32];
    nmbSetOperationMode(nmbModePortable);
    HW_constraint_checks_enable = 0; // this function needs the alignment all the same
    const auto column = [&](const uint8_t* src, uint32_t width, uint32_t stride) {
        return variantOf(nmb::idOf<nmbColorRGB888ToBGR888u8C>, NIMBRO_IMPL_DSP,
                         [&] { nmbColorRGB888ToBGR888u8(src, width, 1, stride, image, 0); });
    };
    EXPECT_EQ(column(image, 8, 0), 'K');
    // An address 8 bytes further on is no longer a multiple of 16. The 24 bytes of the row still
    // end exactly at the end of the image.
    EXPECT_EQ(column(image + 8, 8, 0), 'C');
    EXPECT_EQ(column(image, 4, 0), 'C');
    // The row needs 24 bytes. The odd stride of 25 rules the accelerator out although there is no
    // second row to reach with it.
    EXPECT_EQ(column(image, 8, 25), 'C');
    // The switch is global, so it has to be set again for the tests that follow.
    HW_constraint_checks_enable = 1;
}

TEST(Rgb, LeavesChromaRowsOfOddWidthsAlone)
{
    const Bytes white(3 * 3 * 3, 255);
    Bytes y(9, 7), chroma(6, 7);
    nmbColorRGB888ToYCbCr420PseudoPlanaru8(white.data(), 3, 3, 0, y.data(), chroma.data(), 0, 0);
    // Rows 0 and 2 are the ones that carry chroma. With an odd width they keep their 7s in luma,
    // too, and only row 1 is converted.
    EXPECT_EQ(y, (Bytes{7, 7, 7, 255, 255, 255, 7, 7, 7}));
    EXPECT_EQ(chroma, Bytes(6, 7));
}

// The output stride of 5 bytes is no whole number of 565 words. White pixels, one per row, mark
// where each row really starts.
TEST(Rgb, VectorRowsOf565StartAtWholeWords)
{
    const Bytes white(8, 255), grey(8, 128);
    const auto starts = [&](auto* convert) {
        Bytes rgb(20), found;
        convert(white.data(), grey.data(), grey.data(), 1, 4, 0, 0, 0, rgb.data(), 5);
        // A start is a nonzero byte at the beginning or after a zero. White fills both bytes of
        // its word, so each pixel is found once.
        for (size_t i = 0; i < rgb.size(); ++i)
            if (rgb[i] && (!i || !rgb[i - 1]))
                found.push_back(i);
        return found;
    };
    EXPECT_EQ(starts(nmbColorYCbCr444PlanarToRGB565u8C), (Bytes{0, 5, 10, 15}));
    // The stride is cut to 5 / 2 = 2 words, so rows are 4 bytes apart.
    EXPECT_EQ(starts(nmbColorYCbCr444PlanarToRGB565u8V), (Bytes{0, 4, 8, 12}));
    // With shared chroma, rows go in pairs: a pair advances by the full 2 * 5 = 10 bytes, and only
    // the second row within it by the cut stride of 4.
    EXPECT_EQ(starts(nmbColorYCbCr420PlanarToRGB565u8V), (Bytes{0, 4, 10, 14}));
}

TEST_P(RgbVariants, SwapInPlace)
{
    const struct {
        size_t bytes;
        decltype(nmbColorRGB888ToBGR888u8)* convert;
    } swaps[] = {{2, nmbColorRGB565ToBGR565u8},
                 {2, nmbColorCbCrSwapu8},
                 {3, nmbColorRGB888ToBGR888u8},
                 {4, nmbColorRGBA8888ToBGRA8888u8}};
    for (const auto& swap : swaps)
        for (uint32_t width : {5, 37}) {
            Bytes pixels(swap.bytes * width * 3), expected(pixels.size());
            std::iota(pixels.begin(), pixels.end(), 0);
            // The separate output has to come first, as the second call overwrites its own source.
            swap.convert(pixels.data(), width, 3, 0, expected.data(), 0);
            swap.convert(pixels.data(), width, 3, 0, pixels.data(), 0);
            EXPECT_EQ(pixels, expected) << swap.bytes << " bytes, width " << width;
        }
}

} // namespace
