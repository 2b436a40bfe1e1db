/*
 * Checks dot products, descriptor distances, sorting, normalisation, matrix products, magnitudes
 * and phases against results worked out by hand or derived from an identity. All tests but the one
 * of the log texts are parameterised, and "vector" selects the expected value where the two
 * variants differ, for example because they add floats in another order. The matrix tests share
 * Matrix and checkProducts, which take their types and the function to call from Bytes or Floats.
 * One test replaces a global function pointer and has to put it back for the tests after it.
 */
#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <gtest/gtest.h>
#include <numeric>
#include <vector>

namespace {

using Products = BothVariants;
IN_BOTH_VARIANTS(Products);

// The values stay within 0 to 100, so they fit int8_t as well. As 101 is prime, any 101 elements
// in a row are all different, which exposes a result taken from a neighbouring position.
template <class T>
std::vector<T> ramp(size_t n)
{
    std::vector<T> values(n);
    for (size_t i = 0; i < n; ++i)
        values[i] = static_cast<T>(i * 37 % 101);
    return values;
}

TEST_P(Products, DotProductsWrapAndKeepTheOrderOfTheSum)
{
    // Each product is 2^14, so 2^17 of them add up to 2^31, which wraps to INT32_MIN. For the
    // unsigned bytes, 66052 * 65025 = 4295031300, which is 64004 more than 2^32.
    const std::vector<int8_t> low((1 << 17) + 1, -128);
    const std::vector<uint8_t> high(66052, 255);
    EXPECT_EQ(nmbDotProducts8(low.data(), low.data(), 39), 39 * 16384);
    EXPECT_EQ(nmbDotProducts8(low.data(), low.data(), 1 << 17), INT32_MIN);
    EXPECT_EQ(nmbDotProductu8(high.data(), high.data(), 66052), 64004u);
    EXPECT_EQ(nmbDotProduct128x1s8(low.data(), low.data()), 128 * 16384);
    EXPECT_EQ(nmbDotProduct36x1u8(high.data(), high.data()), 36u * 65025);

    // 2^24 + 1 rounds to 2^24: each 1 is lost, unless two of them are added first.
    const float ones[] = {1, 1, 1, 1, 1}, parts[] = {16777216, 1, 1, 1, -16777216};
    EXPECT_EQ(nmbDotProductf32(parts, ones, 3), 16777216);
    // The exact sum is 3. One by one, all three ones vanish beside 2^24 and 0 remains; in the
    // vector variant two of them are first added to 2, which 2^24 can take up.
    EXPECT_EQ(nmbDotProductf32(parts, ones, 5), vector ? 2 : 0);
    EXPECT_EQ(nmbDotProductf32(parts, ones, 0), 0);
}

TEST_P(Products, DotProductsWithoutVectorsHaveAFixedResult)
{
    CapturedLog log;
    const uint8_t bytes[128] = {};
    // A null pointer gives -1 for signed bytes and floats but 0 for unsigned bytes, and unlike the
    // functions in the next test these log nothing.
    EXPECT_EQ(nmbDotProducts8(nullptr, nullptr, 1), -1);
    EXPECT_EQ(nmbDotProductf32(nullptr, nullptr, 1), -1);
    EXPECT_EQ(nmbDotProduct64x1u8(bytes, nullptr), 0u);
    EXPECT_TRUE(log.take().empty());
}

// Programs that read the log rely on the exact texts.
TEST(ProductChecks, LogTheirCondition)
{
    // The texts expected below start after this prefix, hence with the function's name without
    // "nmb".
    CapturedLog log("E nimbro_lib_log: Assertion failed @nmb");
    nmbDotProduct36x4u8(0, 0, 0, 0, 0, 0);
    nmbDotProductNorm36x4u8(0, 0, 0, 0, 0, 0, 0, 0);
    nmbDotProduct8x8u8(0, 0, 0, 0, 0, 0, 0, 0);
    nmbSumOfSquaredDiffs36x4s8(0, 0, 0, 0, 0, 0, 0, 0);
    nmbSumOfSquaredDiffs36xNs8(0, 0, 0, 0, 0, 0);
    nmbSumOfSquaredDiffsf32(0, 0, 0, 0, 0, 0, 0);
    nmbSort8Scoresf32(0, 0);
    // The sizes are valid here and only the pointers are null, yet the log shows the whole
    // condition, not the part that failed.
    nmbMatrixMultiplyf32(0, 1, 1, 0, 0, 1, 0, 0, 0);
    nmbMatrixMultiplys8s32(0, 1, 1, 0, 0, 1, 0, 0, 0);
    EXPECT_EQ(
        log.take(),
        (std::vector<std::string>{
            "DotProduct36x4u8: A && B && C && D && E && dotProducts\n",
            "DotProductNorm36x4u8: A && vB0 && vB1 && vB2 && vB3 && invLengthsB && dotProducts\n",
            "DotProduct8x8u8: ptch && img && dotProducts && imgW\n",
            "SumOfSquaredDiffs36x4s8: A && B && C && D && E && invLenB && distances\n",
            "SumOfSquaredDiffs36xNs8: A && B && invLenB && distances\n",
            "SumOfSquaredDiffsf32: a && bList && invLenB && distances\n",
            "Sort8Scoresf32: inScores && outScores\n",
            "MatrixMultiplyf32: src1 && src2 && dst && src1Width && src1Height && src2Width && "
            "(src1Stride >= src1Width*sizeof(float32_t)) && (src2Stride >= src2Width*sizeof(float32_t)) "
            "&& (dstStride >= src2Width*sizeof(float32_t))\n",
            "MatrixMultiplys8s32: src1 && src2 && dst && src1Width && src1Height && src2Width && "
            "(src1Stride >= src1Width) && (src2Stride >= src2Width) && (dstStride >= "
            "src2Width*sizeof(int32_t)) && src1Width <= 131072\n"}));
}

TEST_P(Products, FourVectorsGiveTheirResultsInOrder)
{
    // Only the first elements aren't 0, so the products are 2 * 1 to 2 * 4 and a swapped pair of
    // vectors would show.
    std::array<int8_t, 64> a = {2}, b[4] = {{1}, {2}, {3}, {4}};
    int32_t sums[4];
    nmbDotProduct64x4s8(a.data(), b[0].data(), b[1].data(), b[2].data(), b[3].data(), sums);
    EXPECT_EQ(std::to_array(sums), (std::array{2, 4, 6, 8}));
    float factors[] = {1, 2, 0.25f, 0};
    // "factors" is both the list of inverse lengths and the output, so each factor must be read
    // before its result is stored. The third result is 6 * 0.5 * 0.25 = 0.75.
    nmbDotProductNorm64x4s8(a.data(), 0.5f, b[0].data(), b[1].data(), b[2].data(), b[3].data(), factors,
                            factors);
    EXPECT_EQ(std::to_array(factors), (std::array{1.0f, 4.0f, 0.75f, 0.0f}));

    // Subnormal numbers aren't taken for 0.
    float large[] = {1, 0x1p20f, INFINITY, 0};
    // 2^-140 is below the smallest normal float, 2^-126. If it were flushed to 0, the first two
    // results would be 0 and the third, 0 * INFINITY, would be NaN.
    nmbDotProductNorm64x4s8(a.data(), 0x1p-140f, b[0].data(), b[1].data(), b[2].data(), b[3].data(), large,
                            large);
    EXPECT_EQ(std::to_array(large), (std::array{0x1p-139f, 0x1p-118f, INFINITY, 0.0f}));
}

TEST_P(Products, APatchWithASingleOneShiftsTheImage)
{
    constexpr uint32_t width = 40, height = 30;
    const std::vector<uint8_t> image = ramp<uint8_t>(width * height);
    // These are the patch's first element, the end of its first row, one inside (21 is row 2,
    // column 5) and the last one.
    for (uint32_t at : {0, 7, 21, 63}) {
        uint8_t patch[64] = {};
        patch[at] = 1;
        // The single one picks one pixel from each window: that of the window's upper left corner
        // x, y, moved by the one's place in the patch.
        const auto pixel = [&](uint32_t x, uint32_t y) { return image[(y + at / 8) * width + x + at % 8]; };
        // "row" gets the patch's products with the windows of 8 x 8 pixels in the image's last 8 rows, "grid"
        // those with 12 x 11 windows, of which the last one ends at the image's lower right corner.
        std::vector<uint32_t> row(width - 7), grid(132);
        // Positions are given by the pixel 4 right of and 4 below a window's upper left corner, so
        // 4, height - 4 means the window at 0, height - 8.
        nmbDotProduct8x8u8(patch, image.data(), width, height, 4, height - 4, width - 7, row.data());
        for (uint32_t x = 0; x < row.size(); ++x)
            ASSERT_EQ(row[x], pixel(x, height - 8));
        // The first window starts at width - 19, height - 18. The last is 11 columns and 10 rows
        // further, at width - 8, height - 8, and so touches both edges.
        nmbDotProduct11x12u8(patch, image.data(), width, height, width - 15, height - 14, grid.data());
        for (uint32_t i = 0; i < grid.size(); ++i)
            ASSERT_EQ(grid[i], pixel(width - 19 + i % 12, height - 18 + i / 12));
    }
}

TEST_P(Products, CrossProductsMayReplaceTheirFactors)
{
    std::vector<float> a, b, expected;
    for (int i = 0; i < 5; ++i) {
        a.insert(a.end(), {1, 2, 3});
        b.insert(b.end(), {4, 5, 7});
        // (2 * 7 - 3 * 5, 3 * 4 - 1 * 7, 1 * 5 - 2 * 4) = (-1, 5, -3).
        expected.insert(expected.end(), {-1, 5, -3});
    }
    // The output is the first factor itself, so a vector's three elements must be read before any
    // of them is overwritten.
    EXPECT_EQ(nmbCrossProduct3x1f32(a.data(), b.data(), a.data(), 5), NIMBRO_RESULT_OK);
    EXPECT_EQ(a, expected);
    CapturedLog log;
    EXPECT_EQ(nmbCrossProduct3x1f32(nullptr, b.data(), a.data(), 5), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(log.take(), std::vector<std::string>{"E nimbro_lib_log: src/cpu/nimbroDotC@725: a && b && c && "
                                                   "N > 0 Assertion failed\n"});
}

TEST_P(Products, DistancesOfDescriptors)
{
    std::array<int8_t, 36> same, opposite, none = {};
    same.fill(1);
    opposite.fill(-1);
    // The distance is 2 - 2 * the normalised dot product: about 0 for equal vectors, 4 for
    // opposite ones and 2 for the zero vector, whose product is 0.
    const int8_t* const vectors[] = {same.data(), opposite.data(), none.data(),
                                     none.data(), opposite.data(), same.data()};
    const std::vector<float> inverse(6, 1.0f / 6);
    float distances[6];
    nmbSumOfSquaredDiffs36xNs8(same.data(), inverse[0], vectors, inverse.data(), 6, distances);
    // 36 ones have the length 6. As 1 / 6 is rounded up, the squared distance of equal vectors, 2 - 2 * 36 *
    // (1 / 6)^2, is slightly below 0. The portable variant returns its absolute value.
    const float equal = vector ? -0x1p-22f : 0x1p-22f;
    EXPECT_EQ(std::to_array(distances), (std::array{equal, 4.0f, 2.0f, 2.0f, 4.0f, equal}));
    // This function takes the length as an argument, and its result for equal vectors is positive
    // in both variants.
    nmbSumOfSquaredDiffss8(same.data(), inverse[0], 36, vectors, inverse.data(), 6, distances);
    EXPECT_EQ(distances[5], 0x1p-22f);
    // With no elements the dot product is 0, which leaves the 2.
    nmbSumOfSquaredDiffss8(same.data(), inverse[0], 0, vectors, inverse.data(), 6, distances);
    EXPECT_EQ(distances[5], 2);

    // Vectors of lengths 5 and 2 with seven elements, too few for a vector register.
    const auto between = [](auto function, auto number) {
        const decltype(number) a[] = {0, 0, 0, 0, 0, 3, 4}, b[] = {0, 0, 0, 0, 0, 0, 2}, *const list[] = {b};
        const float inverseOfB = 0.5f;
        float distance;
        function(a, 0.2f, 7, list, &inverseOfB, 1, &distance);
        return distance;
    };
    EXPECT_NEAR(between(nmbSumOfSquaredDiffss8, int8_t()), 0.4, 1e-6);
    EXPECT_NEAR(between(nmbSumOfSquaredDiffsf32, 0.0f), 0.4, 1e-6);
}

// Zeros and ones are enough: a sorting network that sorts all sequences of them sorts every sequence.
TEST_P(Products, SortsEightScores)
{
    for (int bits = 0; bits < 256; ++bits) {
        float scores[8], sorted[8];
        for (int i = 0; i < 8; ++i)
            scores[i] = static_cast<float>(bits >> i & 1);
        nmbSort8Scoresf32(scores, sorted);
        ASSERT_TRUE(std::is_sorted(sorted, sorted + 8)) << bits;
        // Being in order isn't enough, as eight zeros would pass too; the number of ones must also
        // be kept.
        ASSERT_EQ(std::accumulate(sorted, sorted + 8, 0), std::popcount(unsigned(bits)));
    }
    std::array<float, 8> scores = {8, 7, 6, 5, 4, 3, 2, 1}, sorted;
    nmbSort8Scoresf32(scores.data(), sorted.data());
    EXPECT_EQ(sorted, (std::array<float, 8>{1, 2, 3, 4, 5, 6, 7, 8}));
    // The portable variant also reorders its input, here sorting each half, so a caller who still
    // needs the scores in their order must keep a copy.
    EXPECT_EQ(scores, vector ? (std::array<float, 8>{8, 7, 6, 5, 4, 3, 2, 1})
                             : (std::array<float, 8>{5, 6, 7, 8, 1, 2, 3, 4}));
}

TEST_P(Products, NormalisesVectorsUntilStopped)
{
    // Rows are 40 bytes apart but only 36 bytes of each are used, so the results lie closer
    // together than the input.
    const std::vector<int8_t> vectors(2 * 40, -3);
    const float inverse[] = {0.5f, 1};
    std::vector<float> scaled(72), expected(72, -3.0f);
    uint32_t stop = 1;
    // A stop flag that is already set ends the work before anything is written, still with the
    // result 0.
    EXPECT_EQ(nmbVecNormalize36s8f32(vectors.data(), 40, inverse, 2, 2, scaled.data(), &stop), 0);
    EXPECT_EQ(scaled, std::vector<float>(72));
    // Elements are multiplied by their vector's inverse and by 2: -3 * 0.5 * 2 = -3 in the first
    // vector, -3 * 1 * 2 = -6 in the second.
    std::fill(expected.begin() + 36, expected.end(), -6.0f);
    EXPECT_EQ(nmbVecNormalize36s8f32(vectors.data(), 40, inverse, 2, 2, scaled.data(), nullptr), 0);
    EXPECT_EQ(scaled, expected);
}

// Bundles the element type, the wider type of the sums and the function under test, so that Matrix
// and checkProducts are written once for bytes and floats.
struct Bytes {
    using Element = int8_t;
    using Sum = int32_t;
    static constexpr auto multiply = nmbMatrixMultiplys8s32;
};
struct Floats {
    using Element = float;
    using Sum = float;
    static constexpr auto multiply = nmbMatrixMultiplyf32;
};

// Stored row by row without gaps: column x of row y is elements[y * width + x]. A new matrix is
// all zeros.
template <class Kind>
struct Matrix {
    uint32_t width, height;
    std::vector<typename Kind::Element> elements;

    Matrix(uint32_t width, uint32_t height) : width(width), height(height), elements(width * height) {}

    Matrix transposed() const
    {
        Matrix result(height, width);
        // Column i % width becomes the row, and rows of the result are "height" long. In a matrix
        // 25 wide and 7 high, element 26 (column 1, row 1) moves to 1 * 7 + 1 = 8.
        for (uint32_t i = 0; i < elements.size(); ++i)
            result.elements[i % width * height + i / width] = elements[i];
        return result;
    }

    // This width must equal other.height. Nothing checks it, and the function isn't told
    // other.height, so a lower matrix would be read past its end. Strides of 0 mean rows without
    // gaps.
    std::vector<typename Kind::Sum> times(const Matrix& other) const
    {
        std::vector<typename Kind::Sum> product(other.width * height);
        Kind::multiply(elements.data(), width, height, 0, other.elements.data(), other.width, 0,
                       product.data(), 0);
        return product;
    }
};

// Needs no second implementation: a product with the identity must return the matrix, and the
// transposed product must equal the product of the transposed factors in reverse order. Sums are
// at most 25 * 100 * 100 = 250000, which floats hold exactly, so the order of adding doesn't
// matter.
template <class Kind>
void checkProducts()
{
    Matrix<Kind> a(25, 7), b(11, 25), one(25, 25);
    a.elements = ramp<typename Kind::Element>(25 * 7);
    b.elements = ramp<typename Kind::Element>(11 * 25);
    for (uint32_t i = 0; i < 25; ++i)
        one.elements[i * 26] = 1;
    const auto unchanged = a.times(one);
    EXPECT_TRUE(std::equal(unchanged.begin(), unchanged.end(), a.elements.begin(), a.elements.end()));
    const auto product = a.times(b), turned = b.transposed().times(a.transposed());
    // "product" is 11 wide and "turned" 7, so column i % 11 of row i / 11 is found at row i % 11,
    // column i / 11.
    for (uint32_t i = 0; i < product.size(); ++i)
        ASSERT_EQ(product[i], turned[i % 11 * 7 + i / 11]) << i;
}

TEST_P(Products, MatricesMultiply)
{
    checkProducts<Bytes>();
    checkProducts<Floats>();
}

// The vector variant adds products in pairs, so that the ones aren't lost beside 2^24, but adds them one by
// one in the last width % 4 columns, as the portable variant does everywhere.
TEST_P(Products, MatricesKeepTheOrderOfTheSum)
{
    const std::vector<float> parts = {16777216, 1, 1, 1, -16777216}, ones(5 * 5, 1);
    std::vector<float> sums(5);
    nmbMatrixMultiplyf32(parts.data(), 5, 1, 0, ones.data(), 5, 0, sums.data(), 0);
    EXPECT_EQ(sums, vector ? (std::vector<float>{2, 2, 2, 2, 0}) : std::vector<float>(5));
}

TEST_P(Products, MatricesMultiplyWithoutScratchMemory)
{
    const auto take = nmbGetScratchBufferAligned_;
    // Every request for scratch memory now fails, and the products must still be right.
    nmbGetScratchBufferAligned_ = [](unsigned, unsigned) -> void* { return nullptr; };
    checkProducts<Bytes>();
    // The pointer is global, so later tests would get no memory without this. A failed ASSERT only
    // leaves checkProducts, so this line is still reached.
    nmbGetScratchBufferAligned_ = take;
}

// The scratch buffer's size, the first matrix's stride times the second one's width, exceeds 32 bits.
TEST_P(Products, MatricesMultiplyWithLongStrides)
{
    constexpr uint32_t stride = 65536, rows = 4;
    const std::vector<int8_t> a(stride * rows, 3), b(2 * stride, 4);
    std::vector<int32_t> product(stride * rows);
    // 65536 * 65536 is 2^32, which would become 0 in 32 bits. Each element of the product is 3 * 4
    // + 3 * 4 = 24.
    nmbMatrixMultiplys8s32(a.data(), 2, rows, stride, b.data(), stride, 0, product.data(), 0);
    EXPECT_EQ(product, std::vector<int32_t>(stride * rows, 24));
}

TEST_P(Products, BlockDotProducts)
{
    const std::vector<uint8_t> bytes(256 * 257, 255);
    // 65536 * 65025 = 4261478400 is still below 2^32. With one row more the function returns 0
    // instead of a sum.
    EXPECT_EQ(nmbBlockDotProductu8(bytes.data(), 256, 256, 0, bytes.data(), 0), 4261478400);
    EXPECT_EQ(nmbBlockDotProductu8(bytes.data(), 256, 257, 0, bytes.data(), 0), 0u) << "too many";
    const std::vector<float> floats = ramp<float>(5 * 3);
    // Strides are in bytes: 20 are five floats, so the rows of the 3 x 3 block start at elements
    // 0, 5 and 10.
    EXPECT_EQ(nmbBlockDotProductf32(floats.data(), 3, 3, 20, floats.data(), 20),
              nmbDotProductf32(floats.data(), floats.data(), 3) +
                  nmbDotProductf32(floats.data() + 5, floats.data() + 5, 3) +
                  nmbDotProductf32(floats.data() + 10, floats.data() + 10, 3));
}

TEST_P(Products, MagnitudeAndPhaseOfACircle)
{
    constexpr uint32_t steps = 4001;
    std::vector<int16_t> x(steps), y(steps), magnitude(steps);
    std::vector<uint8_t> phase(steps);
    for (uint32_t i = 0; i < steps; ++i) {
        const double angle = 2 * M_PI * i / steps;
        x[i] = static_cast<int16_t>(std::lround(30000 * std::cos(angle)));
        y[i] = static_cast<int16_t>(std::lround(30000 * std::sin(angle)));
    }
    EXPECT_EQ(nmbMagnitudes16(x.data(), steps, 1, 0, y.data(), 0, magnitude.data(), 0), NIMBRO_RESULT_OK);
    EXPECT_EQ(nmbPhases16(x.data(), steps, 1, 0, y.data(), 0, phase.data(), 0), NIMBRO_RESULT_OK);
    for (uint32_t i = 0; i < steps; ++i) {
        // A full turn has 256 phase steps.
        const double length = std::hypot(x[i], y[i]), angle = 256.0 * i / steps;
        ASSERT_NEAR(magnitude[i], length, 1 + 5e-6 * length) << i;
        // The remainder measures the shorter way round: for i = 4000 the angle is about 255.94,
        // and a phase of 0 is only 0.06 away from it.
        ASSERT_LE(std::abs(std::remainder(phase[i] - angle, 256)), 1) << i;
    }
}

// In rows of nine pixels, the vector variant calculates eight as a block and the last one alone. Their
// magnitudes may round differently; "inBlock" is that of the eight.
TEST_P(Products, MagnitudeAndPhaseOfSinglePixels)
{
    // Magnitudes are cut off, not rounded, and may come out just below the true length: 3, 4 has
    // the length 5 and gives 4. Lengths above 32767 saturate.
    constexpr struct {
        int16_t x, y, magnitude, inBlock;
        uint8_t phase;
    } pixels[] = {{0, 0, 0, 0, 0},          {1, 0, 0, 0, 0},
                  {0, 1, 0, 0, 64},         {-1, 0, 0, 0, 128},
                  {0, -1, 0, 0, 192},       {1, -1, 1, 1, 224},
                  {3, 4, 4, 4, 38},         {0, 29, 28, 29, 64},
                  {1000, -1, 999, 999, 0},  {-32768, -32768, 32767, 32767, 160},
                  {255, 255, 360, 360, 32}, {30000, 30000, 32767, 32767, 32}};
    for (const auto& pixel : pixels) {
        // Two rows of nine equal pixels, so that i % 9 < 8 tells the block from the single pixel
        // in both rows.
        const std::vector<int16_t> x(18, pixel.x), y(18, pixel.y);
        std::vector<int16_t> magnitude(18);
        std::vector<uint8_t> phase(18);
        nmbMagnitudes16(x.data(), 9, 2, 0, y.data(), 0, magnitude.data(), 0);
        nmbPhases16(x.data(), 9, 2, 0, y.data(), 0, phase.data(), 0);
        for (int i = 0; i < 18; ++i) {
            EXPECT_EQ(magnitude[i], vector && i % 9 < 8 ? pixel.inBlock : pixel.magnitude)
                << pixel.x << ", " << pixel.y << " at " << i;
            EXPECT_EQ(phase[i], pixel.phase) << pixel.x << ", " << pixel.y << " at " << i;
        }
    }
}

} // namespace
