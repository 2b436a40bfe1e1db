#include "colour/functions.h"
#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/colour/colours.h"
#include "tests/fakes.h"

#include <algorithm>
#include <cmath>

namespace {

using Bytes = std::vector<uint8_t>;

class ColorSpaces : public BothVariants {};
IN_BOTH_VARIANTS(ColorSpaces);

TEST_P(ColorSpaces, LumaAndChromaFollowBt601)
{
    const Bytes rgb = colours();
    const uint32_t count = rgb.size() / 3;
    Bytes grey(count), yCrCb(rgb.size());
    nmbColorRGB888ToGrayu8(rgb.data(), count, 1, 0, grey.data(), 0);
    nmbColorRGB888toYCrCbu8(rgb.data(), count, 1, yCrCb.data());
    for (uint32_t i = 0; i < count; ++i) {
        const double r = rgb[3 * i], g = rgb[3 * i + 1], b = rgb[3 * i + 2];
        const double luma = 0.299 * r + 0.587 * g + 0.114 * b;
        ASSERT_NEAR(grey[i], luma, 0.51);
        ASSERT_NEAR(yCrCb[3 * i], luma, 0.51);
        ASSERT_NEAR(yCrCb[3 * i + 1], 128 + (r - luma) / 1.402, 1);
        ASSERT_NEAR(yCrCb[3 * i + 2], 128 + (b - luma) / 1.772, 1);
    }
}

// These pixels are compared exactly: a tolerance would hide how results are rounded, and which hue a pixel
// gets whose largest component occurs twice.
TEST_P(ColorSpaces, SinglePixelsAreExact)
{
    using Convert = void(const uint8_t*, uint32_t, uint32_t, uint32_t, uint8_t*, uint32_t);
    const auto hsv = [](auto... arguments) { nmbColorRGB888ToHSV888u8(arguments...); };
    const auto planes = [](const uint8_t* p, uint32_t width, uint32_t, uint32_t, uint8_t* to, uint32_t) {
        Bytes of[3];
        for (uint32_t i = 0; i < 3 * width; ++i)
            of[i % 3].push_back(p[i]);
        nmbColorYCbCr444PlanarToRGBA8888u8(of[0].data(), of[1].data(), of[2].data(), width, 1, 0, 0, 0, to,
                                           0);
    };
    const struct {
        Convert* convert;
        Bytes from, to;
    } cases[] = {{nmbColorRGB888ToGrayu8, {255, 0, 0}, {76}},
                 {nmbColorRGB888toYCrCbu8_v2, {255, 0, 0}, {76, 255, 85}},
                 {hsv, {128, 64, 64}, {0, 128, 128}},
                 {hsv, {0, 255, 255}, {127, 255, 255}},
                 {nmbColorRGBA8888ToLABu8, {15, 15, 15, 9}, {3, 0, 0, 0}},
                 {nmbColorRGBA8888ToLABu8, {5, 20, 30, 9}, {7, 3, 9, 0}}, // on the curves' straight parts
                 {nmbColorRGBA8888ToLABu8, {0, 0, 255, 9}, {53, 80, 67, 0}},
                 {nmbColorRGBA8888ToLABu8, {255, 0, 0, 9}, {32, 79, 148, 0}},
                 {planes, {100, 128, 200}, {201, 49, 100, 255}}};
    for (const auto& one : cases) {
        constexpr int count = 17; // a vector block of 16 pixels, and one more
        Bytes from, expected, to(count * one.to.size());
        for (int i = 0; i < count; ++i) {
            from.insert(from.end(), one.from.begin(), one.from.end());
            expected.insert(expected.end(), one.to.begin(), one.to.end());
        }
        one.convert(from.data(), count, 1, 0, to.data(), 0);
        EXPECT_EQ(to, expected) << "case " << &one - cases;
    }
}

TEST_P(ColorSpaces, HueRunsOnceRoundTheCircle)
{
    const Bytes rgb = colours();
    const uint32_t count = rgb.size() / 3;
    Bytes hsv(rgb.size());
    ASSERT_EQ(nmbColorRGB888ToHSV888u8(rgb.data(), count, 1, 0, hsv.data(), 0), NIMBRO_RESULT_OK);
    for (uint32_t i = 0; i < count; ++i) {
        const double r = rgb[3 * i], g = rgb[3 * i + 1], b = rgb[3 * i + 2];
        const double value = std::max({r, g, b}), range = value - std::min({r, g, b});
        const double angle = std::atan2(std::sqrt(3) * (g - b), 2 * r - g - b);
        ASSERT_EQ(hsv[3 * i + 2], value);
        ASSERT_NEAR(hsv[3 * i + 1], value ? 255 * range / value : 0, 1);
        // Hue is measured on a hexagon, up to 1.2 degrees off the angle on the circle.
        ASSERT_NEAR(std::remainder(hsv[3 * i] - (range ? angle / (2 * M_PI) * 255 : 0), 255), 0, 1.4)
            << r << ' ' << g << ' ' << b;
    }
}

TEST_P(ColorSpaces, PixelsMayBeConvertedInPlace)
{
    const Bytes image = colours();
    const auto expectSame = [&](auto convert, uint32_t bytes, uint32_t dstBytes) {
        for (uint32_t width = 1; width < 40; ++width) {
            Bytes apart(width * dstBytes), inPlace(image.end() - width * bytes, image.end());
            const Bytes src = inPlace;
            convert(src.data(), width, 1, 0, apart.data(), 0);
            convert(inPlace.data(), width, 1, 0, inPlace.data(), 0);
            inPlace.resize(apart.size());
            ASSERT_EQ(inPlace, apart) << width << " pixels of " << bytes << " bytes";
        }
    };
    expectSame(nmbColorRGB888ToGrayu8, 3, 1);
    expectSame(nmbColorRGB888toYCrCbu8_v2, 3, 3);
    expectSame(nmbColorRGB888ToHSV888u8, 3, 3);
    expectSame(nmbColorRGBA8888ToLABu8, 4, 4);
}

TEST_P(ColorSpaces, LabHasThePublishedValues)
{
    const struct {
        uint8_t bgra[4];
        double l, a, b;
    } published[] = {{{0, 0, 0, 9}, 0, 0, 0},
                     {{255, 255, 255, 9}, 100, 0, 0},
                     {{0, 0, 255, 9}, 53.24, 80.09, 67.20},
                     {{0, 255, 0, 9}, 87.73, -86.18, 83.18},
                     {{255, 0, 0, 9}, 32.30, 79.19, -107.86},
                     {{0, 255, 255, 9}, 97.14, -21.55, 94.48},
                     {{255, 255, 0, 9}, 91.11, -48.09, -14.13},
                     {{255, 0, 255, 9}, 60.32, 98.23, -60.82},
                     {{128, 128, 128, 9}, 53.59, 0, 0}};
    constexpr int count = std::size(published), stride = 4 * count + 3;
    Bytes src(2 * stride), lab(2 * stride, 77);
    for (int i = 0; i < count; ++i)
        for (int row = 0; row < 2; ++row)
            std::copy_n(published[i].bgra, 4, &src[row * stride + 4 * i]);
    nmbColorRGBA8888ToLABu8(src.data(), count, 2, stride, lab.data(), stride);
    for (int row = 0; row < 2; ++row)
        for (int i = 0; i < count; ++i) {
            const uint8_t* pixel = &lab[row * stride + 4 * i];
            EXPECT_NEAR(pixel[0], published[i].l, 1) << i;
            EXPECT_NEAR(int8_t(pixel[1]), published[i].a, 1) << i;
            EXPECT_NEAR(int8_t(pixel[2]), published[i].b, 1) << i;
            EXPECT_EQ(pixel[3], 0);
        }
    EXPECT_EQ(lab[4 * count], 77);
}

TEST_P(ColorSpaces, LightnessRisesWithGrey)
{
    Bytes ramp(4 * 256), lab(ramp.size());
    for (size_t i = 0; i < ramp.size(); ++i)
        ramp[i] = i / 4;
    nmbColorRGBA8888ToLABu8(ramp.data(), 256, 1, 0, lab.data(), 0);
    int falls = 0;
    for (size_t i = 4; i < lab.size(); i += 4)
        falls += std::max(lab[i - 4] - lab[i], 0);
    EXPECT_LE(falls, 1) << "where the curve's straight part ends";
}

// JPEG units (MCUs: h x v blocks of luma, one of Cb, one of Cr) give the same colours as planes with the same
// samples, but for rounding.
TEST_P(ColorSpaces, JpegUnitsConvertLikePlanes)
{
    constexpr uint32_t width = 37, height = 27;
    const struct {
        uint32_t h, v;
        decltype(nmbColorYCrCbH1V1toRGB888u8)* convert;
    } cases[] = {{1, 1, nmbColorYCrCbH1V1toRGB888u8},
                 {2, 1, nmbColorYCrCbH2V1toRGB888u8},
                 {1, 2, nmbColorYCrCbH1V2toRGB888u8},
                 {2, 2, nmbColorYCrCbH2V2toRGB888u8}};
    for (const auto& one : cases) {
        const uint32_t unitWidth = 8 * one.h, unitHeight = 8 * one.v, chroma = 64 * one.h * one.v;
        const uint32_t across = (width + unitWidth - 1) / unitWidth,
                       down = (height + unitHeight - 1) / unitHeight;
        Bytes units(across * down * (chroma + 128));
        for (size_t i = 0; i < units.size(); ++i)
            units[i] = i * 2654435761u >> 24;
        Bytes y, cb, cr;
        for (uint32_t row = 0; row < height; ++row)
            for (uint32_t column = 0; column < width; ++column) {
                const uint8_t* unit =
                    &units[(row / unitHeight * across + column / unitWidth) * (chroma + 128)];
                const uint32_t r = row % unitHeight, c = column % unitWidth;
                y.push_back(unit[64 * (r / 8 * one.h + c / 8) + r % 8 * 8 + c % 8]);
                cb.push_back(unit[chroma + r / one.v * 8 + c / one.h]);
                cr.push_back(unit[chroma + 64 + r / one.v * 8 + c / one.h]);
            }
        Bytes expected(3 * y.size()), rgb(expected.size());
        nmbColorYCbCr444PlanarToRGB888u8(y.data(), cb.data(), cr.data(), width, height, 0, 0, 0,
                                         expected.data(), 0);
        const std::pair<uint8_t, Bytes> greys[] = {{128, {101, 99, 101}}, {127, {99, 101, 99}}};
        for (const auto& [sample, expectedPixel] : greys) {
            Bytes unit(chroma + 128, sample), pixels(3 * chroma);
            std::fill_n(unit.begin(), chroma, 100);
            one.convert(unit.data(), unitWidth, unitHeight, pixels.data());
            for (size_t i = 0; i < pixels.size(); ++i)
                ASSERT_EQ(pixels[i], expectedPixel[i % 3]) << 'H' << one.h << 'V' << one.v << " byte " << i;
        }
        one.convert(units.data(), -1, height, rgb.data());
        one.convert(units.data(), width, -1, rgb.data());
        EXPECT_EQ(rgb, Bytes(rgb.size())) << "sizes are signed";
        one.convert(units.data(), width, height, rgb.data());
        for (size_t i = 0; i < rgb.size(); ++i)
            ASSERT_NEAR(rgb[i], expected[i], 2) << 'H' << one.h << 'V' << one.v << " byte " << i;
    }
}

// Two rows of luma from 0 to 255 in steps of 15, in front of chroma pairs that are all the same.
Bytes yuvRows(uint8_t first, uint8_t second)
{
    Bytes yuv(3 * 18);
    for (int i = 0; i < 36; ++i)
        yuv[i] = i % 18 * 15;
    for (int i = 36; i < 54; ++i)
        yuv[i] = i % 2 ? second : first;
    return yuv;
}

TEST_P(ColorSpaces, Packed420FollowsBt601InVideoRange)
{
    Bytes rgba(4 * 36), packed(2 * 36);
    for (int cb = 0; cb < 256; cb += 15)
        for (int cr = 0; cr < 256; cr += 15) {
            nmbColorYUV420toRGB8888u8(yuvRows(cr, cb).data(), 18, 2, rgba.data());
            nmbColorYUV420toRGB565u8(yuvRows(cb, cr).data(), 18, 2, packed.data());
            for (int i = 0; i < 36; ++i) {
                const int word = packed[2 * i] | packed[2 * i + 1] << 8, y = i % 18 * 15;
                const int narrow[] = {word << 3 & 0xF8, word >> 3 & 0xFC, word >> 8 & 0xF8};
                const double u = cb - 128, v = cr - 128;
                const double chroma[] = {1.596 * v, -0.391 * u - 0.813 * v, 2.018 * u};
                for (int c = 0; c < 3; ++c) {
                    const auto published = [&](double luma) {
                        return std::clamp(1.164 * luma + chroma[c], 0., 255.);
                    };
                    ASSERT_NEAR(rgba[4 * i + c], published(std::max(y - 16, 0)), 2);
                    ASSERT_NEAR(narrow[c], published(y - 16), 9); // RGB565 has lost the low bits
                }
                ASSERT_EQ(rgba[4 * i + 3], 255);
            }
        }
}

TEST_P(ColorSpaces, Packed420IsTruncatedAndHasItsOwnChromaRows)
{
    const Bytes bright = {235, 235, 235, 235, 128, 128}, dim = {50, 50, 50, 50, 128, 128};
    Bytes rgba(16), words(8), padded(20);
    nmbColorYUV420toRGB8888u8(bright.data(), 2, 2, rgba.data());
    nmbColorYUV420toRGB565u8(dim.data(), 2, 2, words.data());
    EXPECT_EQ(rgba, (Bytes{254, 254, 254, 255, 254, 254, 254, 255, 254, 254, 254, 255, 254, 254, 254, 255}));
    EXPECT_EQ(words, (Bytes{0x24, 0x21, 0x24, 0x21, 0x24, 0x21, 0x24, 0x21}));
    // A stride of 10 counts as 8: rows start at whole words.
    nmbColorYCrCb420PseudoPlanarToRGB8888u8(bright.data(), 2, 2, 2, 2, padded.data(), 10);
    EXPECT_EQ(Bytes(&padded[8], &padded[16]), (Bytes{254, 254, 254, 255, 254, 254, 254, 255}));

    Bytes picture(20 * 4 + 24 * 2, 128), image(4 * 18 * 4);
    std::fill_n(picture.begin(), 20 * 4, 16);
    for (int i = 0; i < 18; i += 2)
        picture[20 * 4 + 24 + i] = 240;
    nmbColorYCrCb420PseudoPlanarToRGB8888u8(picture.data(), 18, 4, 20, 24, image.data(), 0);
    for (int i = 0; i < 18 * 4; ++i)
        EXPECT_EQ(Bytes(&image[4 * i], &image[4 * i] + 4),
                  i < 18 * 2 ? (Bytes{0, 0, 0, 255}) : (Bytes{178, 0, 0, 255}))
            << i;
}

// In packed rows the last chroma pair of an odd width lacks its second byte. That of the pair before is used.
TEST_P(ColorSpaces, Packed420ConvertsOddSizesWhole)
{
    const Bytes odd = {90, 100, 110, 120, 130, 140, 150, 160, 170, 80, 90, 100, 110, 120, 130};
    const Bytes even = {90, 100, 110, 0, 120, 130, 140, 0,  150, 160, 170, 0,
                        0,  0,   0,   0, 80,  90,  100, 90, 110, 120, 130, 120};
    Bytes narrow(4 * 12), wide(4 * 16);
    nmbColorYUV420toRGB8888u8(odd.data(), 3, 3, narrow.data());
    nmbColorYUV420toRGB8888u8(even.data(), 4, 4, wide.data());
    for (int row = 0; row < 3; ++row)
        EXPECT_TRUE(std::equal(&narrow[12 * row], &narrow[12 * row] + 12, &wide[16 * row])) << row;

    Bytes whole = even;
    whole[19] = 200;
    nmbColorYCrCb420PseudoPlanarToRGB8888u8(whole.data(), 3, 4, 4, 4, narrow.data(), 0);
    nmbColorYUV420toRGB8888u8(whole.data(), 4, 4, wide.data());
    for (int row = 0; row < 4; ++row)
        EXPECT_TRUE(std::equal(&narrow[12 * row], &narrow[12 * row] + 12, &wide[16 * row])) << row;
}

TEST_P(ColorSpaces, RotatedImagesAreTheUprightOnesBackwards)
{
    constexpr uint32_t width = 35, height = 5;
    Bytes src(3 * width * height);
    for (size_t i = 0; i < src.size(); ++i)
        src[i] = i * 2654435761u >> 24;
    std::vector<uint16_t> upright(width * height), rotated(width * height);
    const auto bytes = [](std::vector<uint16_t>& of) { return reinterpret_cast<uint8_t*>(of.data()); };

    nmbColorRGB888ToRGB565u8(src.data(), width, height, 0, bytes(upright), 0);
    nmbColorRGB888ToRGB565Rotate180u8(src.data(), width, height, 0, bytes(rotated), 0);
    EXPECT_TRUE(std::equal(upright.rbegin(), upright.rend(), rotated.begin()));

    nmbColorYUV420toRGB565u8(src.data(), width, height, bytes(upright));
    nmbColorYUV420toRGB565u8Rotate180(src.data(), width, height, bytes(rotated));
    EXPECT_TRUE(std::equal(upright.rbegin(), upright.rend(), rotated.begin()));
}

TEST(ColorSpaceTables, FollowTheirFormulas)
{
    for (int i = 1; i < 256; ++i)
        EXPECT_EQ(OneByxLUT[i], std::lround(65536. / i));
    for (int i = 0; i < 255; ++i)
        EXPECT_EQ(POW2DOT4TABLE2[i], int(16384 * std::pow((i / 255. + 0.055) / 1.055, 2.4))) << i;
    for (int i = 0; i < 257; ++i)
        EXPECT_EQ(POW1O3TABLE[i], std::lround(16384 * std::cbrt(i / 256.))) << i;
    EXPECT_EQ(OneByxLUT[0], 0u);
    EXPECT_EQ(POW2DOT4TABLE2[255], 16384);
    EXPECT_EQ(POW1O3TABLE[257], 16384);
}

TEST(ColorSpaceCalls, AdmitAcceleratorsByTheirOwnRules)
{
    static Bytes memory(1 << 20);
    uint8_t* const src = &memory[-reinterpret_cast<uintptr_t>(memory.data()) % 32];
    uint8_t* const dst = src + (1 << 19);
    nmbSetOperationMode(nmbModePortable);
    constexpr uint32_t dsp = NIMBRO_IMPL_DSP, gpu = NIMBRO_IMPL_GPU;
    constexpr uint32_t greyId = nmb::idOf<nmbColorRGB888ToGrayu8C>,
                       yCrCbId = nmb::idOf<nmbColorRGB888toYCrCbu8C>,
                       rgbaId = nmb::idOf<nmbColorYCrCb420PseudoPlanarToRGB8888u8C>,
                       h1v1Id = nmb::idOf<nmbColorYCrCbH1V1toRGB888u8C>,
                       h2v1Id = nmb::idOf<nmbColorYCrCbH2V1toRGB888u8C>,
                       rgb565Id = nmb::idOf<nmbColorYUV420toRGB565u8C>;

    const auto grey = [=](const uint8_t* from, uint32_t stride) {
        return [=] { nmbColorRGB888ToGrayu8(from, 176, 145, stride, dst, 0); };
    };
    EXPECT_EQ(variantOf(greyId, gpu, grey(src + 1, 0)), 'G') << "alignment doesn't matter";
    EXPECT_EQ(variantOf(greyId, dsp, grey(src, 528)), 'K');
    EXPECT_EQ(variantOf(greyId, dsp, grey(src, 0)), 'C')
        << "the size is calculated from the stride as passed, 0";

    EXPECT_EQ(variantOf(yCrCbId, dsp, [=] { nmbColorRGB888toYCrCbu8(src, 176, 144, dst); }), 'C');
    EXPECT_EQ(variantOf(yCrCbId, dsp, [=] { nmbColorRGB888toYCrCbu8_v2(src, 176, 144, 0, dst, 0); }), 'K');

    const auto packed = [=](uint32_t width) {
        return [=] { nmbColorYUV420toRGB8888u8(src, width, 200, dst); };
    };
    EXPECT_EQ(variantOf(rgbaId, dsp, packed(176)), 'K');
    EXPECT_EQ(variantOf(rgbaId, dsp, packed(180)), 'C');
    HW_constraint_checks_enable = 0;
    EXPECT_EQ(variantOf(rgbaId, dsp, packed(8)), 'K');
    EXPECT_EQ(variantOf(rgbaId, dsp, packed(180)), 'C') << "its width is no multiple of 8";
    HW_constraint_checks_enable = 1;
    const auto strides = [=](uint32_t chroma, uint32_t to) {
        return [=] { nmbColorYCrCb420PseudoPlanarToRGB8888u8(src, 8, 2, 0, chroma, dst, to); };
    };
    EXPECT_EQ(variantOf(rgbaId, dsp, strides(0, 0)), 'K') << "of any size";
    EXPECT_EQ(variantOf(rgbaId, dsp, strides(0, 40)), 'C');
    EXPECT_EQ(variantOf(rgbaId, gpu, strides(0, 0)), 'G');
    EXPECT_EQ(variantOf(rgbaId, gpu, strides(16, 0)), 'C');

    const auto units = [=](uint32_t offset) {
        return [=] { nmbColorYCrCbH1V1toRGB888u8(src + offset, 180, 144, dst); };
    };
    EXPECT_EQ(variantOf(h1v1Id, dsp, units(8)), 'K');
    EXPECT_EQ(variantOf(h1v1Id, dsp, units(4)), 'C');
    EXPECT_EQ(variantOf(h2v1Id, dsp, [=] { nmbColorYCrCbH2V1toRGB888u8(src + 4, 180, 144, dst); }), 'K');
    EXPECT_EQ(variantOf(h1v1Id, gpu, units(0)), 'C');
    EXPECT_EQ(variantOf(rgb565Id, gpu, [=] { nmbColorYUV420toRGB565u8(src, 180, 2, dst); }), 'G');
}

TEST(ColorSpaceCalls, NameTheConditionThatFailed)
{
    CapturedLog log("E nimbro_lib_log: Assertion failed @nmbColor");
    Bytes image(64);
    uint8_t* const to = image.data();
    nmbColorRGB888ToGrayu8(to, 2, 1, 5, to, 0);
    nmbColorRGB888toYCrCbu8_v2(to, 2, 1, 5, to, 0);
    nmbColorRGBA8888ToLABu8(to, 2, 1, 7, to, 0);
    nmbColorYCrCb420PseudoPlanarToRGB8888u8(nullptr, 2, 1, 0, 0, to, 0);
    nmbColorYCrCbH1V2toRGB888u8(nullptr, 2, 1, to);
    nmbColorYCrCbH2V1toRGB888u8(nullptr, 2, 1, to);
    nmbColorYCrCbH2V2toRGB888u8(nullptr, 2, 1, to);
    nmbColorRGB888ToRGB565Rotate180u8(to, 2, 1, 0, to, 3);
    EXPECT_EQ(nmbColorRGB888ToHSV888u8(to, 2, 1, 5, to, 0), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(
        log.take(),
        (std::vector<std::string>{
            "RGB888ToGrayu8: src && srcWidth && srcHeight && (srcStride ==0 || srcStride >= srcWidth*3) && "
            "dst && (dstStride ==0 || dstStride >= srcWidth)\n",
            "RGB888toYCrCbu8_v2: src && dst && srcWidth && srcHeight && (srcStride >= srcWidth * 3) && "
            "(dstStride >= srcWidth * 3)\n",
            "RGBA8888ToLABu8: src && dst && srcWidth && srcHeight && ( srcStride == 0 || srcStride >= "
            "srcWidth*4 ) && ( dstStride == 0 || dstStride >= srcWidth*4 )\n",
            "YCrCb420PseudoPlanarToRGB8888u8: src && dst && srcWidth && srcHeight && srcYStride && "
            "srcCStride && dstStride\n",
            "YCrCbH1V2toRGB888u8: ysrc && dst && width && height\n",
            "YCrCbH2V1toRGB888u8: src && dst && width && height\n",
            "YCrCbH2V2toRGB888u8: y_src && dst && width && height\n",
            "RGB888ToRGB565Rotate180u8: src && dst && srcWidth && srcHeight && ( srcStride == 0 || "
            "srcStride >= (srcWidth*3*sizeof(uint8_t)) ) && ( dstStride == 0 || dstStride >= "
            "(srcWidth*2*sizeof(uint8_t)))\n"}));
    EXPECT_EQ(nmbColorRGB888ToHSV888u8(to, 2, 0, 0, to, 0), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(image, Bytes(64));
}

} // namespace
