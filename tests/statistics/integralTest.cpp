/*
 * Checks the tables of sums from which the sum over a rectangle or triangle can be looked up, for
 * whole images, patches, single lines and chroma planes. nmbIntegrateImageu8 is first compared
 * with a formula on a white image and then serves as the reference for the patch and chroma tests.
 * Output tables mostly start with values that would be wrong as results, so that an entry left
 * unwritten is noticed.
 */
#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"

#include <algorithm>
#include <numeric>
#include <random>

namespace {

using Bytes = std::vector<uint8_t>;
using Sums = std::vector<uint32_t>;

using Integrals = BothVariants;
IN_BOTH_VARIANTS(Integrals);

// Seeded with the size, so equal sizes give equal bytes in every run.
Bytes noise(size_t size)
{
    std::minstd_rand random(size);
    Bytes image(size);
    std::generate(image.begin(), image.end(), [&] { return uint8_t(random() >> 8); });
    return image;
}

TEST_P(Integrals, HoldTheSumsAboveAndToTheLeft)
{
    constexpr uint32_t width = 33, height = 9;
    const Bytes white(width * height, 255);
    // The two functions lay out their tables differently: sums has an extra row and column of
    // zeros at the top and left, ofPixels and ofSquares have one entry per pixel.
    Sums sums((width + 1) * (height + 1), 1), ofPixels(width * height);
    std::vector<uint64_t> ofSquares(width * height);
    nmbIntegrateImageu8(white.data(), width, height, sums.data());
    nmbIntegrateImageu8u64(white.data(), width, height, 0, ofPixels.data(), ofSquares.data(), 0, 0);
    for (uint32_t y = 0; y <= height; ++y)
        for (uint32_t x = 0; x <= width; ++x) {
            // In a white image the sum over x columns and y rows is 255 * x * y, which also gives
            // the zeros of the first row and column.
            ASSERT_EQ(sums[y * (width + 1) + x], 255 * x * y);
            if (x && y) {
                // Without the border, the same rectangle ends at the entry (x - 1, y - 1).
                ASSERT_EQ(ofPixels[(y - 1) * width + x - 1], 255 * x * y);
                ASSERT_EQ(ofSquares[(y - 1) * width + x - 1], 65025 * x * y);
            }
        }
}

// Already the squares of one row or column, 70000 * 255^2, exceed 32 bits.
TEST_P(Integrals, SquaresOfLongImagesDoNotWrap)
{
    // One image is long in its columns, the other in its rows, so that either direction of adding
    // has to carry more than 32 bits.
    for (const auto& [width, height] : {std::pair(17u, 70000u), std::pair(70000u, 3u)}) {
        const Bytes white(width * height, 255);
        Sums sums(width * height);
        std::vector<uint64_t> squares(width * height);
        nmbIntegrateImageu8u64(white.data(), width, height, 0, sums.data(), squares.data(), 0, 0);
        // The last entry is the total; the ull suffix keeps the expected product itself from
        // wrapping.
        EXPECT_EQ(squares.back(), 65025ull * width * height);
    }
}

TEST_P(Integrals, APatchIsIntegratedAsAnImageOfItsOwn)
{
    constexpr uint32_t width = 60, height = 40, stride = 64;
    const Bytes image = noise(stride * height);
    for (const uint32_t size : {1u, 5u, 12u, 18u, 35u}) {
        // The patch sits in the bottom right corner of the image, where reading further right
        // would reach the 4 padding bytes of the row. A table row has one entry more than the
        // patch.
        const uint32_t x = width - size, y = height - size, row = size + 1;
        Bytes crop, squares;
        for (uint32_t i = 0; i < size * size; ++i)
            crop.push_back(image[(y + i / size) * stride + x + i % size]);
        Sums expected(row * row), sums(row * row, 1), ofSquares(row * row, 1);
        // The patch, copied out into an image without gaps, gives the expected table.
        nmbIntegrateImageu8(crop.data(), size, size, expected.data());
        // Compares both tables and then fills them with 1 again, so the next function can't pass
        // on the results of the previous one.
        const auto check = [&] {
            EXPECT_EQ(sums, expected) << size;
            // Of the squares only the total and the first row, which must be zero, are checked.
            // The total fits: 35 * 35 * 65025 is below 2^32.
            EXPECT_EQ(ofSquares.back(), std::inner_product(crop.begin(), crop.end(), crop.begin(), 0u));
            EXPECT_EQ(std::accumulate(&ofSquares[0], &ofSquares[row], 0u), 0u);
            sums.assign(row * row, 1);
            ofSquares.assign(row * row, 1);
        };
        nmbIntegratePatchu8_v2(image.data(), width, height, stride, x, y, size, size, sums.data(),
                               ofSquares.data());
        check();
        EXPECT_EQ(nmbIntegratePatchu8_v3(image.data(), width, height, stride, x, y, size, size, sums.data(),
                                         0, ofSquares.data(), 0),
                  NIMBRO_RESULT_OK);
        check();
        // Only these two sizes have functions of their own.
        if (size == 12 || size == 18) {
            const auto fixed = size == 12 ? nmbIntegratePatch12x12u8_v2 : nmbIntegratePatch18x18u8_v2;
            fixed(image.data(), width, height, stride, x, y, sums.data(), ofSquares.data());
            check();
        }
    }
}

TEST_P(Integrals, LinesAreAddedUp)
{
    const Bytes white(300, 255);
    // Lengths of nothing, one pixel, just below and at 16, and longer ones with and without a
    // remainder.
    for (const uint32_t n : {0u, 1u, 15u, 16u, 63u, 300u}) {
        // The 7 must be overwritten, also for n = 0: the results are set, not added to.
        uint32_t sum = 7, ofSquares = 7;
        nmbIntegrateImageLineu8(white.data(), n, &sum, &ofSquares);
        EXPECT_EQ(sum, 255 * n);
        EXPECT_EQ(ofSquares, 65025 * n);
    }
    // 64 * 255 = 16320 fits into 16 bits, so this function returns its sum in a narrower type.
    uint16_t sum;
    uint32_t ofSquares;
    nmbIntegrateImageLine64u8(white.data(), &sum, &ofSquares);
    EXPECT_EQ(sum, 16320);
    EXPECT_EQ(ofSquares, 64 * 65025u);
}

TEST_P(Integrals, ChromaIsTakenApart)
{
    for (const uint32_t width : {2u, 7u, 16u, 35u}) {
        // For odd sizes the halves round down: width 7 gives 3 pairs per chroma row, and the
        // seventh byte belongs to none.
        const uint32_t height = 7, w = width / 2, h = height / 2;
        const Bytes luma = noise(width * height), chroma = noise(width * h);
        Sums y((width + 1) * (height + 1)), cb((w + 1) * (h + 1)), cr = cb, expectedY = y, expected = cb;
        // The strides of the tables are in bytes and include the extra column.
        nmbIntegrateImageYCbCr420PseudoPlanaru8(luma.data(), chroma.data(), width, height, 0, 0, y.data(),
                                                cb.data(), cr.data(), 4 * (width + 1), 4 * (w + 1),
                                                4 * (w + 1));
        nmbIntegrateImageu8(luma.data(), width, height, expectedY.data());
        EXPECT_EQ(y, expectedY);
        for (const uint32_t component : {0, 1}) {
            Bytes plane;
            // Picks every second byte of a row. With width 7 and w = 3, i = 4 is row 1, column 1,
            // hence byte 7 + 2 + component.
            for (uint32_t i = 0; i < w * h; ++i)
                plane.push_back(chroma[i / w * width + i % w * 2 + component]);
            nmbIntegrateImageu8(plane.data(), w, h, expected.data());
            EXPECT_EQ(component ? cr : cb, expected) << width;
        }
    }
}

// The entry (x, y) sums a triangle standing on its tip at pixel (x - 1, y - 1) and growing by one
// pixel to each side with every row upwards. For (2, 2) that is pixel 1 of row 1 and pixels 0 to 2
// of row 0. The slow loops add it up directly.
TEST(TiltedIntegral, HoldsTriangles)
{
    for (const auto& [width, height] : {std::pair{1, 5}, {2, 4}, {7, 1}, {7, 6}, {20, 30}}) {
        const Bytes image = noise(width * height);
        // No sum of pixels is negative, so a remaining -1 is an entry that wasn't written.
        std::vector<int32_t> table((width + 1) * (height + 1), -1);
        nmbTiltedIntegralu8s32(image.data(), width, height, 0, table.data(), 0);
        for (int y = 0; y <= height; ++y)
            for (int x = 0; x <= width; ++x) {
                int sum = 0;
                for (int j = 0; j < y; ++j)
                    for (int i = 0; i < width; ++i)
                        if (abs(x - 1 - i) <= y - 1 - j)
                            sum += image[j * width + i];
                ASSERT_EQ(table[y * (width + 1) + x], sum) << x << ", " << y << " of " << width;
            }
    }
}

TEST(IntegralLog, NamesTheConditionThatFailed)
{
    // The prefix is shorter than in other log tests, because one of the messages doesn't begin
    // with "Assertion failed".
    CapturedLog log("E nimbro_lib_log: ");
    Sums out(4);
    const uint8_t pixel = 1;
    nmbIntegrateImageu8(nullptr, 1, 1, out.data());
    // Only the last argument is wrong: a table row for one pixel has two entries and needs 8
    // bytes, not 4.
    nmbIntegrateImageu8_v2(&pixel, 1, 1, 0, out.data(), 4);
    nmbIntegrateImageu8u64(nullptr, 1, 1, 0, nullptr, nullptr, 0, 0);
    nmbTiltedIntegralu8s32(nullptr, 1, 1, 0, nullptr, 0);
    nmbIntegratePatchu8(&pixel, 1, 2048, 0, 0, 1, 1, out.data(), out.data());
    nmbIntegratePatchu8_v2(&pixel, 2, 1, 1, 0, 0, 1, 1, out.data(), out.data());
    nmbIntegrateImageLineu8(nullptr, 1, out.data(), out.data());
    const std::vector<std::string> texts = {
        "Assertion failed @nmbIntegrateImageu8: src && dst && width && height\n",
        "Assertion failed @nmbIntegrateImageu8_v2: src && dst && srcWidth && srcHeight && (srcStride >= "
        "srcWidth) && (dstStride >= (srcWidth+1)*sizeof(uint32_t))\n",
        "Assertion failed @nmbIntegrateImageu8u64: src && dstIntgrl && dstIntgrlSqrd && srcWidth && "
        "srcHeight "
        "&& (srcStride >= srcWidth) && (dstIntgrlStride>=srcWidth*sizeof(uint32_t)) && "
        "(dstIntgrlSqrdStride>=srcWidth*sizeof(uint64_t))\n",
        "Assertion failed @nmbTiltedIntegralu8s32: src && srcWidth && srcHeight && dst && srcStride >= "
        "srcWidth && dstStride >= (srcWidth+1)*sizeof(int32_t)\n",
        "Error at nmbIntegratePatchu8\n",
        "Assertion failed @nmbIntegratePatchu8_v2: src && intgrlImgOut && intgrlSqrdImgOut && srcWidth && "
        "srcHeight && (srcStride >= srcWidth)\n",
        "Assertion failed @nmbIntegrateImageLineu8: imageIn && intgrl && intgrlSqrd\n"};
    EXPECT_EQ(log.take(), texts);
    // The refused calls didn't write to the table they were given.
    EXPECT_EQ(out, Sums(4));

    // This function also reports the short stride of 4 through its result.
    EXPECT_EQ(nmbIntegratePatchu8_v3(&pixel, 1, 1, 0, 0, 0, 1, 1, out.data(), 4, out.data(), 0),
              NIMBRO_RESULT_BAD_ARGUMENT);
}

} // namespace
