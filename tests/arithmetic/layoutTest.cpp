/*
 * Checks functions that rearrange pixels: transposing, flipping, copying and cutting a rotated
 * patch out of a region. Most inputs are consecutively numbered images, so a misplaced pixel shows
 * up as a wrong value, and the expected results come from undoing the operation or from moving
 * pixels one by one. Other tests pin down how bad strides, directions and pointers are handled,
 * including where the two variants differ. The last test compares the sine and cosine table with
 * the maths library.
 */
#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

using Layout = BothVariants;
IN_BOTH_VARIANTS(Layout);

// Counts up from 1 and wraps for narrow types: as uint8_t, element 255 is 0 and the values repeat
// after 256.
template <class T>
std::vector<T> numbered(size_t elements)
{
    std::vector<T> image(elements);
    std::iota(image.begin(), image.end(), T(1));
    return image;
}

// T has to be given explicitly, since it cannot be deduced from the function passed in.
template <class T, class Function>
void transposeTwice(Function transpose, int channels = 1)
{
    for (const uint32_t width : {1, 5, 16, 37, 131})
        for (const uint32_t height : {1, 7, 16, 35}) {
            const auto image = numbered<T>(width * height * channels);
            std::vector<T> turned(image.size()), back(image.size());
            transpose(image.data(), width, height, 0, turned.data(), 0);
            // A plain copy would survive the round trip, so one corner is checked too. For 5 x 7
            // pixels with one channel, turned[6], the end of the first row, must equal image[30],
            // the start of the last row.
            EXPECT_EQ(turned[(height - 1) * channels], image[(height - 1) * width * channels]);
            // The turned image is height pixels wide and width pixels high, hence the swapped
            // arguments.
            transpose(turned.data(), height, width, 0, back.data(), 0);
            EXPECT_EQ(back, image) << width << " x " << height;
        }
}

TEST_P(Layout, TransposingTwiceChangesNothing)
{
    transposeTwice<uint8_t>(nmbTransposeu8);
    transposeTwice<uint16_t>(nmbTransposeu16);
    transposeTwice<float>(nmbTransposef32);
    transposeTwice<uint8_t>(nmbTransposeRGB888u8, 3);
}

// Compares flipped copies, and images flipped in place, with pixels that are moved one by one.
template <class T, class Function>
void flipAllWays(Function flip, uint32_t channels = 1)
{
    for (const uint32_t width : {1, 2, 3, 17, 40, 101})
        for (const uint32_t height : {1, 2, 5})
            for (const int direction : {1, 2, 3}) {
                const auto image = numbered<T>(width * height * channels);
                std::vector<T> expected(image.size()), copy(image.size()), inPlace = image;
                for (uint32_t i = 0; i < image.size(); ++i) {
                    const uint32_t x = i / channels % width, y = i / channels / width;
                    // Bit 0 of the direction mirrors columns and bit 1 mirrors rows, so 3 does
                    // both. In a 3 x 2 image with one channel, direction 3 fills element 0 from x
                    // = 2, y = 1, which is image[5].
                    const uint32_t fromX = direction & 1 ? width - 1 - x : x,
                                   fromY = direction & 2 ? height - 1 - y : y;
                    // Adding i % channels keeps the channel order within a pixel; only whole
                    // pixels move.
                    expected[i] = image[(fromY * width + fromX) * channels + i % channels];
                }
                flip(image.data(), width, height, 0, copy.data(), 0, direction);
                EXPECT_EQ(copy, expected) << width << " x " << height << ", direction " << direction;
                flip(inPlace.data(), width, height, 0, inPlace.data(), 0, direction);
                EXPECT_EQ(inPlace, expected) << width << " x " << height << ", direction " << direction;
            }
}

TEST_P(Layout, FlipsMirrorPixels)
{
    flipAllWays<uint8_t>(nmbFlipu8);
    flipAllWays<uint16_t>(nmbFlipu16);
    flipAllWays<uint8_t>(nmbFlipRGB888u8, 3);
}

TEST_P(Layout, FlipsInPlaceNeedEqualStrides)
{
    CapturedLog log("E nimbro_lib_log: Error: ");
    const auto image = numbered<uint16_t>(100);
    auto same = image;
    uint8_t* bytes = reinterpret_cast<uint8_t*>(same.data());
    nmbFlipu8(bytes, 4, 4, 16, bytes, 24, 1);
    nmbFlipu16(same.data(), 4, 4, 16, same.data(), 17, 2);
    // Direction 0 alone is accepted by this function, as the next test shows, so the error here
    // comes from the strides.
    EXPECT_EQ(nmbFlipRGB888u8(bytes, 4, 4, 16, bytes, 24, 0), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(same, image);
    const std::vector<std::string> texts = {
        "nmbFlipu8 - Try to do in place but srcStride != dstStride\n",
        "nmbFlipu16 - Try to do in place but srcStride != dstStride\n",
        "nmbFlipRGB888u8 - Try to do in place but srcStride != dstStride\n"};
    EXPECT_EQ(log.take(), texts);
}

TEST_P(Layout, AnUnknownDirectionIsRejectedOrIgnored)
{
    CapturedLog log("E nimbro_lib_log: Assertion failed @");
    const auto image = numbered<uint8_t>(3 * 20 * 2);
    std::vector<uint8_t> flipped(image.size());
    nmbFlipu8(image.data(), 20, 2, 0, flipped.data(), 0, 4);
    EXPECT_EQ(log.take(), std::vector<std::string>{
                              "nmbFlipu8: src && dst && srcWidth && srcHeight && (srcStride >= srcWidth) && "
                              "(dstStride >= srcWidth) && dir >= 1 && dir <= 3\n"});
    EXPECT_EQ(nmbFlipRGB888u8(image.data(), 20, 2, 0, flipped.data(), 0, 0), NIMBRO_RESULT_OK);
    // With direction 0 the RGB flip reports success in both variants, but the vector one leaves
    // the destination zeroed while the other copies the image.
    EXPECT_EQ(flipped, vector ? std::vector<uint8_t>(image.size()) : image);
    const uint16_t word = 1;
    uint16_t same = 7;
    nmbFlipu16(&word, 1, 1, 0, &same, 0, 0);
    EXPECT_EQ(same, 7);
    // Taking the log above emptied it, so this counts what the RGB and 16-bit calls added
    // together.
    EXPECT_EQ(log.take().size(), 1u);
}

TEST_P(Layout, CopiesNeedBothPointers)
{
    const char from[] = "nimbro";
    char to[sizeof from] = "";
    EXPECT_EQ(nmbCopy(to, nullptr, 1), -1);
    EXPECT_EQ(nmbCopy(nullptr, from, 1), -1);
    // The size includes the terminating zero, which the string comparison relies on.
    EXPECT_EQ(nmbCopy(to, from, sizeof from), 0);
    EXPECT_STREQ(to, from);
}

TEST_P(Layout, QuarterTurnsOfAPatchKeepItsPixels)
{
    const auto region = numbered<uint8_t>(25 * 25);
    // A full turn is 1024 steps. 1023 and -2u, which is 1022 modulo 1024, must match orientation
    // 0, so values just below a full turn round up to it. Spelling out the first array lets the
    // type of the others be deduced.
    for (const auto& [orientation, cosine, sine] : {std::array{0u, 1u, 0u},
                                                    {1, 1, 0},
                                                    {256, 0, 1},
                                                    {512, -1u, 0},
                                                    {768, 0, -1u},
                                                    {1023, 1, 0},
                                                    {-2u, 1, 0}}) {
        uint8_t patch[17 * 17];
        nmbCopyRotated17x17u8(region.data(), patch, orientation);
        for (uint32_t i = 0; i < sizeof patch; ++i) {
            // Offsets from the patch centre may be negative; unsigned wraparound cancels out in
            // the sums below. For orientation 256 and i = 0, u = v = -8 gives x = 20, y = 4. A
            // turned corner lies about 11.3 pixels out, within the 12 around the region's centre.
            const uint32_t u = i % 17 - 8, v = i / 17 - 8;
            const uint32_t x = 12 + u * cosine - v * sine, y = 12 + u * sine + v * cosine;
            EXPECT_EQ(patch[i], region[y * 25 + x]) << orientation << ": " << i;
        }
    }
}

TEST_P(Layout, OtherTurnsBlendFourPixels)
{
    std::vector<uint8_t> region(25 * 25), patch(17 * 17);
    // The product term modulo 7 makes the surface uneven, so the result depends on which
    // neighbours are blended. The largest possible value, 120 + 72 + 6 = 198, fits a byte.
    for (int i = 0; i < 25 * 25; ++i)
        region[i] = 5 * (i % 25) + 3 * (i / 25) + i % 25 * (i / 25) % 7;
    nmbCopyRotated17x17u8(region.data(), patch.data(), 100);
    // Only the top row is compared. Its first pixel falls near column 10.07, row 0.85, where
    // blending 50, 55, 56 and 62 gives about 55.5, against 55 in the list.
    patch.resize(17);
    EXPECT_EQ(patch, (std::vector<uint8_t>{55, 61, 66, 73, 78, 82, 91, 96, 101, 108, 111, 117, 126, 130, 134,
                                           142, 150}));
}

TEST(LayoutTables, PhasorsAreTruncated)
{
    for (int k = 0; k < 256; ++k) {
        // The conversion to int cuts towards zero: k = 96 gives -11585.2 and thus -11585, where
        // rounding down would give -11586. The 256 entries cover one full turn.
        EXPECT_EQ(phasorLUT[k][0], int(16384 * std::cos(k * M_PI / 128))) << k;
        EXPECT_EQ(phasorLUT[k][1], int(16384 * std::sin(k * M_PI / 128))) << k;
    }
}

} // namespace
