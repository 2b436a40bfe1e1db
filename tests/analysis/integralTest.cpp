/*
 * Checks sums over rectangles, patches, lines and tilted triangles of byte images, and the
 * foreground mask that is computed from such sums. Expected values come from closed formulas for
 * white images, from loops over the pixels, or from the plain integral function once it serves as
 * reference for the patch and chroma variants. Output buffers are mostly filled with a value that
 * the right answer lacks, so an entry that was not written shows up. The foreground fixture keeps
 * two frames, integrates both and then compares them, as the comparison takes only the integrals.
 * The last test pins the log texts of rejected calls.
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

// The size is also the seed, so two images of the same size are equal and a failure can be
// repeated. Images of different sizes start from different seeds.
Bytes noise(size_t size)
{
    std::minstd_rand random(size);
    Bytes image(size);
    std::generate(image.begin(), image.end(), [&] { return uint8_t(random() >> 8); });
    return image;
}

TEST_P(Integrals, HoldTheSumsAboveAndToTheLeft)
{
    // A width of 33 leaves one column over after 32, which code that takes 8, 16 or 32 pixels at
    // once must handle apart.
    constexpr uint32_t width = 33, height = 9;
    const Bytes white(width * height, 255);
    // The two functions have different layouts. The first writes an additional row and column of
    // zeros at the top and left, hence width + 1 by height + 1 entries. The initial ones prove
    // that these zeros are really written.
    Sums sums((width + 1) * (height + 1), 1), ofPixels(width * height);
    std::vector<uint64_t> ofSquares(width * height);
    nmbIntegrateImageu8(white.data(), width, height, sums.data());
    nmbIntegrateImageu8u64(white.data(), width, height, 0, ofPixels.data(), ofSquares.data(), 0, 0);
    for (uint32_t y = 0; y <= height; ++y)
        for (uint32_t x = 0; x <= width; ++x) {
            // Entry (x, y) covers the x columns and y rows before it. The last one is 255 * 33 * 9
            // = 75735, which no longer fits 16 bits.
            ASSERT_EQ(sums[y * (width + 1) + x], 255 * x * y);
            if (x && y) {
                // Without the border of zeros an entry includes its own pixel, so the same sum is
                // found one row and one column earlier.
                ASSERT_EQ(ofPixels[(y - 1) * width + x - 1], 255 * x * y);
                ASSERT_EQ(ofSquares[(y - 1) * width + x - 1], 65025 * x * y);
            }
        }
}

// 65025 x 70000 needs more than 32 bits.
TEST_P(Integrals, SquaresOfTallImagesDoNotWrap)
{
    // The sum of the pixels, 255 * 17 * 70000 = 303450000, still fits its 32 bits. Only the
    // squares need the wider type.
    constexpr uint32_t width = 17, height = 70000;
    const Bytes white(width * height, 255);
    Sums sums(width * height);
    std::vector<uint64_t> squares(width * height);
    nmbIntegrateImageu8u64(white.data(), width, height, 0, sums.data(), squares.data(), 0, 0);
    // The suffix makes the whole product 64 bits wide. With a plain 65025 the expected value would
    // itself wrap in uint32_t.
    EXPECT_EQ(squares.back(), 65025ull * width * height);
}

TEST_P(Integrals, APatchIsIntegratedAsAnImageOfItsOwn)
{
    // Rows are 64 bytes apart but 60 pixels wide. The four bytes in between hold noise, so a
    // function that confuses stride and width gets wrong sums.
    constexpr uint32_t width = 60, height = 40, stride = 64;
    const Bytes image = noise(stride * height);
    for (const uint32_t size : {1u, 5u, 12u, 18u, 35u}) {
        // The patch ends exactly at the right and bottom edges of the image. Its table has size +
        // 1 entries per row because of the zeros at the top and left.
        const uint32_t x = width - size, y = height - size, row = size + 1;
        Bytes crop, squares;
        for (uint32_t i = 0; i < size * size; ++i)
            crop.push_back(image[(y + i / size) * stride + x + i % size]);
        // The reference table comes from a tightly packed copy of the patch. Both results start as
        // ones, so missing zeros in the first row or column are noticed.
        Sums expected(row * row), sums(row * row, 1), ofSquares(row * row, 1);
        nmbIntegrateImageu8(crop.data(), size, size, expected.data());
        // Run after each variant. It also refills both results with ones, so that the next variant
        // cannot pass on what the previous one left behind.
        const auto check = [&] {
            EXPECT_EQ(sums, expected) << size;
            // The last entry covers the whole patch and must be the sum of its squared pixels. For
            // the largest patch that is at most 35 * 35 * 65025 = 79655625, so 32 bits are enough.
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
        if (size == 12 || size == 18) {
            // These two variants take no patch size, as it is part of their name, but they must
            // fill the same tables as the general function.
            const auto fixed = size == 12 ? nmbIntegratePatch12x12u8_v2 : nmbIntegratePatch18x18u8_v2;
            fixed(image.data(), width, height, stride, x, y, sums.data(), ofSquares.data());
            check();
        }
    }
}

TEST_P(Integrals, LinesAreAddedUp)
{
    const Bytes white(300, 255);
    for (const uint32_t n : {0u, 1u, 15u, 16u, 63u, 300u}) {
        // The initial 7 shows that the results are overwritten and not added to. A line of 0
        // pixels must also store 0 in both.
        uint32_t sum = 7, ofSquares = 7;
        nmbIntegrateImageLineu8(white.data(), n, &sum, &ofSquares);
        EXPECT_EQ(sum, 255 * n);
        EXPECT_EQ(ofSquares, 65025 * n);
    }
    // The sum of 64 pixels has only 16 bits: 64 * 255 = 16320 fits. The squares, 64 * 65025 =
    // 4161600, need 32.
    uint16_t sum;
    uint32_t ofSquares;
    nmbIntegrateImageLine64u8(white.data(), &sum, &ofSquares);
    EXPECT_EQ(sum, 16320);
    EXPECT_EQ(ofSquares, 64 * 65025u);
}

TEST_P(Integrals, ChromaIsTakenApart)
{
    for (const uint32_t width : {2u, 7u, 16u, 35u}) {
        // Odd sizes are rounded down for the chroma: 7 x 7 pixels have 3 x 3 pairs. The last byte
        // of each chroma row and the last luma row then have no counterpart.
        const uint32_t height = 7, w = width / 2, h = height / 2;
        const Bytes luma = noise(width * height), chroma = noise(width * h);
        Sums y((width + 1) * (height + 1)), cb((w + 1) * (h + 1)), cr = cb, expectedY = y, expected = cb;
        // The source strides of 0 stand for packed rows, while the strides of the tables are given
        // in bytes, hence the factor 4.
        nmbIntegrateImageYCbCr420PseudoPlanaru8(luma.data(), chroma.data(), width, height, 0, 0, y.data(),
                                                cb.data(), cr.data(), 4 * (width + 1), 4 * (w + 1),
                                                4 * (w + 1));
        nmbIntegrateImageu8(luma.data(), width, height, expectedY.data());
        EXPECT_EQ(y, expectedY);
        // Builds the plane of one component from every second byte. Component 0, the even bytes,
        // must end up in cb and component 1 in cr.
        for (const uint32_t component : {0, 1}) {
            Bytes plane;
            for (uint32_t i = 0; i < w * h; ++i)
                plane.push_back(chroma[i / w * width + i % w * 2 + component]);
            nmbIntegrateImageu8(plane.data(), w, h, expected.data());
            EXPECT_EQ(component ? cr : cb, expected) << width;
        }
    }
}

TEST(TiltedIntegral, HoldsTriangles)
{
    // The sizes include a single column and a single row, where the triangles are cut off by the
    // edges almost at once.
    for (const auto& [width, height] : {std::pair{1, 5}, {2, 4}, {7, 1}, {7, 6}, {20, 30}}) {
        const Bytes image = noise(width * height);
        // The initial -1 cannot be a sum of pixels, so the row of zeros at the top has to be
        // written too.
        std::vector<int32_t> table((width + 1) * (height + 1), -1);
        nmbTiltedIntegralu8s32(image.data(), width, height, 0, table.data(), 0);
        for (int y = 0; y <= height; ++y)
            for (int x = 0; x <= width; ++x) {
                // The triangle has its tip at pixel (x - 1, y - 1) and grows by one pixel on both
                // sides with each row upward. Entry (3, 2) is pixel 2 of row 1 plus pixels 1 to 3
                // of row 0. In column 0 the tip lies left of the image, but the rows above still
                // contribute.
                int sum = 0;
                for (int j = 0; j < y; ++j)
                    for (int i = 0; i < width; ++i)
                        if (abs(x - 1 - i) <= y - 1 - j)
                            sum += image[j * width + i];
                ASSERT_EQ(table[y * (width + 1) + x], sum) << x << ", " << y << " of " << width;
            }
    }
}

// ---- The foreground test

class Foreground : public testing::Test {
protected:
    explicit Foreground(uint32_t width = 320, uint32_t height = 160) : width(width), height(height) {}

    // Starts as an even grey. Width and height must stay the first members, because the sizes of
    // the buffers are computed from them. The integrals are empty until integrate() is called.
    struct Frame {
        uint32_t width, height;
        Bytes luma = Bytes(width * height, 100), chroma = Bytes(width * height / 2, 128);
        Sums y = {}, cb = {}, cr = {};

        void integrate()
        {
            // The strides passed below are 0, so the library sets the length of the rows. The
            // buffers have room for up to 8 entries more than the image is wide.
            y.resize((width + 8) * (height + 1));
            cb.resize((width / 2 + 8) * (height / 2 + 1));
            cr = cb;
            nmbIntegrateImageYCbCr420PseudoPlanaru8(luma.data(), chroma.data(), width, height, 0, 0, y.data(),
                                                    cb.data(), cr.data(), 0, 0, 0);
        }
    };

    // Integrates both frames again on each call, so tests may change pixels up to this point. The
    // mask returned has rows of columns + 3 bytes. The three additional bytes must keep their 7,
    // which shows that no row is written beyond its end.
    Bytes compare(uint32_t columns, uint32_t rows, float threshold)
    {
        background.integrate();
        frame.integrate();
        Bytes mask((columns + 3) * rows, 7);
        nmbFindForegroundIntegrateImageYCbCr420u32(
            background.y.data(), background.cb.data(), background.cr.data(), frame.y.data(), frame.cb.data(),
            frame.cr.data(), width, height, 0, 0, 0, mask.data(), columns, rows, columns + 3, threshold);
        for (uint32_t y = 0; y < rows; ++y)
            for (uint32_t x = 0; x < 3; ++x)
                EXPECT_EQ(mask[(columns + 3) * y + columns + x], 7);
        return mask;
    }

    // Declared before the frames, which are initialized from them. The second frame is a copy of
    // the first, so a test only has to paint what differs.
    const uint32_t width, height;
    Frame background{width, height}, frame = background;
};

TEST_F(Foreground, IsWhatTheBackgroundLacks)
{
    // Each mask cell stands for 8 x 8 pixels, and the painted blocks begin and end at multiples of
    // 8. No cell is covered in part, so looking at its first pixel is enough.
    constexpr uint32_t columns = 40, rows = 20;
    // A bright block, larger than what could hide between cells; and one that only differs in colour.
    const auto isIn = [](uint32_t x, uint32_t y, uint32_t left) {
        return x >= left && x < left + 64 && y >= 48 && y < 112;
    };
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x) {
            if (isIn(x, y, 64))
                frame.luma[y * width + x] = 200;
            // Cb and Cr alternate, and setting the lowest bit of x selects Cr. Its change of 20
            // exceeds the threshold of 10, while luma and Cb remain equal.
            if (isIn(x, y, 192))
                frame.chroma[y / 2 * width + (x | 1)] = 148; // Cr alone
        }
    const Bytes mask = compare(columns, rows, 10);
    for (uint32_t y = 0; y < rows; ++y)
        for (uint32_t x = 0; x < columns; ++x)
            EXPECT_EQ(mask[y * (columns + 3) + x],
                      isIn(8 * x, 8 * y, 64) || isIn(8 * x, 8 * y, 192) ? 255 : 0)
                << x << ", " << y;
}

struct SmallForeground : Foreground {
    SmallForeground() : Foreground(160, 128) {}
};

TEST_F(SmallForeground, IsLookedForAlongOneWay)
{
    // One brightness per 8 x 8 block, between 20 and 219. The frame shows the pattern one block
    // higher: its block (0, 0) has 111, which the background has at (0, 1).
    const auto brightness = [](uint32_t x, uint32_t y) {
        return uint8_t((37 * (x / 8) + 91 * (y / 8)) % 200 + 20);
    };
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x) {
            background.luma[y * width + x] = brightness(x, y);
            frame.luma[y * width + x] = brightness(x, y + 8);
        }
    const Bytes mask = compare(20, 16, 5);
    std::vector<std::pair<uint32_t, uint32_t>> found;
    // Rows of the mask have 20 + 3 bytes, so the index is divided by 23. The cells are collected
    // row by row, the order of the list below.
    for (uint32_t i = 0; i < mask.size(); ++i)
        if (mask[i] == 255)
            found.push_back({i % 23, i / 23});
    EXPECT_EQ(found, (std::vector<std::pair<uint32_t, uint32_t>>{{13, 2},
                                                                 {12, 3},
                                                                 {13, 3},
                                                                 {16, 3},
                                                                 {17, 3},
                                                                 {9, 8},
                                                                 {16, 8},
                                                                 {17, 8},
                                                                 {8, 9},
                                                                 {9, 9},
                                                                 {17, 9},
                                                                 {6, 12},
                                                                 {7, 12},
                                                                 {2, 13},
                                                                 {3, 13},
                                                                 {7, 13}}));
}

TEST_F(Foreground, NothingMatchesWithoutTolerance)
{
    // The two frames are equal here, yet with a threshold of 0 the inner cells are marked. The
    // margin of two cells on each side leaves (40 - 4) * (20 - 4).
    const Bytes mask = compare(40, 20, 0);
    EXPECT_EQ(std::count(mask.begin(), mask.end(), 255), 36 * 16); // all but the two outermost blocks
}

TEST_F(Foreground, MasksOfAnySizeAreFilledWithinTheirBounds)
{
    compare(190, 90, 0); // which leaves more columns and rows than the mask has
    // With more columns than pixels a cell is narrower than one pixel, and nothing may be marked,
    // even with a threshold of 0.
    const Bytes larger = compare(width + 1, height, 0);
    EXPECT_EQ(std::count(larger.begin(), larger.end(), 255), 0);
}

TEST(IntegralLog, NamesTheConditionThatFailed)
{
    CapturedLog log("E nimbro_lib_log: ");
    // Four zeros, enough for the table of a single pixel. They are compared at the end to prove
    // that none of the rejected calls wrote a result.
    Sums out(4);
    const uint8_t pixel = 1;
    nmbIntegrateImageu8(nullptr, 1, 1, out.data());
    nmbIntegrateImageu8_v2(&pixel, 1, 1, 0, out.data(), 4);
    nmbIntegrateImageu8u64(nullptr, 1, 1, 0, nullptr, nullptr, 0, 0);
    nmbTiltedIntegralu8s32(nullptr, 1, 1, 0, nullptr, 0);
    nmbIntegratePatchu8(&pixel, 1, 2048, 0, 0, 1, 1, out.data(), out.data());
    // A stride of 1 is too short for a width of 2. The pointers are valid, so the stride alone
    // makes this call fail.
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
    EXPECT_EQ(out, Sums(4));

    // A patch of one pixel has two sums per row, 8 bytes, so a stride of 4 is refused. This
    // variant reports it by its result.
    EXPECT_EQ(nmbIntegratePatchu8_v3(&pixel, 1, 1, 0, 0, 0, 1, 1, out.data(), 4, out.data(), 0),
              NIMBRO_RESULT_BAD_ARGUMENT);
}

} // namespace
