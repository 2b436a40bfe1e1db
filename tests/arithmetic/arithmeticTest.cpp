/*
 * Checks the elementwise functions of the library: sums, differences, products, bitwise
 * operations, masks and fills. Most tests run on the portable and the vector variant, and where
 * the two differ, both results are pinned. Exhaustive identities over all pairs of bytes come
 * first, followed by single values at the limits of the types, fed through a helper that fills a
 * short row with them. The later tests cover rejected arguments, the exact log texts, and which
 * calls are passed on to an accelerator, for which entries of the global function table are
 * replaced for a moment.
 */
#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"

#include <bit>
#include <cmath>
#include <functional>
#include <gtest/gtest.h>
#include <vector>

namespace {

// The two valid policies. A few tests pass other numbers on purpose, to see where a policy is
// examined at all.
constexpr nmbOverflowPolicy wrap = NIMBRO_OVERFLOW_WRAP, saturate = NIMBRO_OVERFLOW_SATURATE;

#ifdef __arm__
// The vector unit of 32-bit ARM replaces subnormal numbers by zero, while single floats keep them.
// See SingleFloatsKeepSubnormalNumbers.
constexpr bool lanesFlushSubnormals = true;
#else
constexpr bool lanesFlushSubnormals = false;
#endif

using Arithmetic = BothVariants;
IN_BOTH_VARIANTS(Arithmetic);

TEST_P(Arithmetic, HoldsItsIdentitiesForAllPairsOfBytes)
{
    constexpr uint32_t n = 65536;
    using Bytes = std::vector<uint8_t>;
    using Words = std::vector<uint16_t>;
    Bytes a(n), b(n);
    // Seen as an image of 256 x 256 pixels, a holds the row and b the column, so each pair of
    // bytes occurs exactly once.
    for (uint32_t i = 0; i < n; ++i) {
        a[i] = i >> 8;
        b[i] = i;
    }
    Bytes apart(n), above(n), below(n), either(n), both(n), one(n), notA(n), back(n), blended(n);
    Words sum(n), product(n), squares(n);
    std::vector<int16_t> difference(n);
    std::vector<float> real(n);
    std::vector<int8_t> halved(n);
    const uint8_t *x = a.data(), *y = b.data();
    nmbAbsDiffu8(x, y, 256, 256, 0, apart.data(), 0);
    nmbImageDiffu8(x, y, 256, 256, above.data());
    // The operands are swapped, so this is what b has more than a, and 0 where it has less.
    nmbSubtractu8(y, 256, 256, 0, x, 0, saturate, below.data(), 0);
    nmbBitwiseOru8(x, y, 256, 256, 256, either.data(), 256, nullptr, 0);
    nmbBitwiseAndu8(x, 256, 256, 0, y, 0, both.data(), 0);
    nmbBitwiseXoru8(x, 256, 256, 0, y, 0, one.data(), 0);
    nmbBitwiseNotu8(x, 256, 256, 0, notA.data(), 0);
    nmbAddu8u16(x, 256, 256, 0, y, 0, sum.data(), 0);
    nmbElementMultiplyu8u16(x, 256, 256, 0, y, 0, product.data(), 0);
    // Reads the products of the line before as its second source, so the two calls must stay in
    // this order.
    nmbAddSquaredu8u16(x, 256, 256, 0, product.data(), 0, 0, squares.data(), 0);
    nmbSubtractu8s16(x, 256, 256, 0, y, 0, difference.data(), 0);
    nmbImageDiffu8f32(x, y, 256, 256, 0, real.data(), 0);
    nmbImageDiffu8s8(x, y, 256, 256, 0, halved.data(), 0);
    // The difference wraps, and adding b again must undo that: 10 - 20 becomes 246, and 246 + 20
    // is 10 again. The second call works in place.
    nmbSubtractu8(x, 256, 256, 0, y, 0, wrap, back.data(), 0);
    nmbAddu8(back.data(), 256, 256, 0, y, 0, wrap, back.data(), 0);
    nmbAddWeightedu8(x, 256, 256, 0, y, 0, 0.25f, 0.75f, blended.data(), 0);
    for (uint32_t i = 0; i < n; ++i) {
        const int p = a[i], q = b[i];
        // One of the two saturated differences is 0, so their sum is the distance. For 10 and 20
        // that is 0 + 10.
        ASSERT_EQ(apart[i], above[i] + below[i]) << p << ", " << q;
        // Exclusive or is a sum without carries, and the common bits are the carries, which count
        // twice.
        ASSERT_EQ(sum[i], one[i] + 2 * both[i]) << p << ", " << q;
        ASSERT_EQ(either[i], one[i] + both[i]) << p << ", " << q;
        ASSERT_EQ(notA[i], 255 - p);
        ASSERT_EQ(back[i], p);
        // This is p * p + p * q with an upper limit of 65535. For 255 and 255 the true value would
        // be 130050.
        ASSERT_EQ(squares[i], std::min(p * (p + q), 65535)) << p << ", " << q;
        ASSERT_EQ(difference[i], above[i] - below[i]) << p << ", " << q;
        ASSERT_EQ(real[i], difference[i]) << p << ", " << q;
        // Both operands are halved before the subtraction, so that the result fits 8 bits. This is
        // not half the difference: 2 and 1 give 1 - 0 = 1.
        ASSERT_EQ(halved[i], p / 2 - q / 2) << p << ", " << q;
        // Quarters are rounded to the nearest number, halves upward: p = 2 and q = 0 give 0.5 and
        // thus 1.
        ASSERT_EQ(blended[i], (p + 3 * q + 2) / 4) << p << ", " << q;
    }
}

// The function's result for the elements a and b. It must be the same at every place of a row.
template <class A, class B, class D, class Function, class... Options>
D resultOf(Function function, A a, B b, Options... options)
{
    // 17 elements are one more than a vector of 16 bytes holds, so both the vector part and the
    // rest of a row are reached.
    const std::vector<A> src1(17, a);
    const std::vector<B> src2(17, b);
    std::vector<D> dst(17);
    // The options go between the second source and the destination. Functions with another order
    // of parameters need an adapter, as in WorksWithoutAPolicy.
    EXPECT_EQ(function(src1.data(), 17, 1, 0, src2.data(), 0, options..., dst.data(), 0), NIMBRO_RESULT_OK);
    EXPECT_EQ(dst, std::vector<D>(17, dst[0]));
    return dst[0];
}

TEST_P(Arithmetic, WrapsOrSaturates)
{
    const auto bytes = [](auto function, uint8_t a, uint8_t b, auto... options) {
        return resultOf<uint8_t, uint8_t, uint8_t>(function, a, b, options...);
    };
    const auto shorts = [](auto function, int16_t a, int16_t b, auto... options) {
        return resultOf<int16_t, int16_t, int16_t>(function, a, b, options...);
    };
    const auto mixed = [](uint8_t a, uint8_t b, int shift, nmbOverflowPolicy policy) {
        return resultOf<uint8_t, uint8_t, int16_t>(nmbElementMultiplyu8s16, a, b, shift, policy);
    };
    // 300 - 256 = 44. In the same way 10 - 20 becomes 246, and 30000 + 10000 becomes 40000 - 65536
    // = -25536.
    EXPECT_EQ(bytes(nmbAddu8, 200, 100, wrap), 44);
    EXPECT_EQ(bytes(nmbAddu8, 200, 100, saturate), 255);
    EXPECT_EQ(bytes(nmbSubtractu8, 10, 20, wrap), 246);
    EXPECT_EQ(shorts(nmbAdds16_v2, 30000, 10000, wrap), -25536);
    EXPECT_EQ(shorts(nmbAdds16_v2, 30000, 10000, saturate), 32767);
    EXPECT_EQ(shorts(nmbSubtracts16, -30000, 10000, wrap), 25536);
    EXPECT_EQ(shorts(nmbSubtracts16, -30000, 10000, saturate), -32768);
    EXPECT_EQ((resultOf<uint16_t, uint8_t, uint16_t>(nmbAddu16u8u16, 65535, 100, wrap)), 99);
    EXPECT_EQ((resultOf<uint16_t, uint8_t, uint16_t>(nmbAddu16u8u16, 65535, 100, saturate)), 65535);

    // The results of 200 * 200 = 40000 and of -32768 * -32768 = 2^30 for several shifts. Positive
    // shifts divide with rounding: 40000 / 2^16 is 0.61 and gives 1, with 17 it is 0.31 and gives
    // 0. Negative shifts multiply: 80000 wraps to 128. For shorts a shift of -1 gives 2^31, which
    // is already negative in 32 bits and therefore saturates to -32768.
    struct {
        int shift, wrapped, saturated;
    } const ofBytes[] = {{0, 64, 255}, {8, 156, 156}, {16, 1, 1}, {17, 0, 0}, {-1, 128, 255}, {40, 0, 0}},
            ofShorts[] = {{0, 0, 32767}, {15, -32768, 32767}, {16, 16384, 16384}, {-1, 0, -32768},
                          {-2, 0, 0},    {31, 1, 1},          {100, 0, 0},        {-100, 0, 0}};
    // Both policies must agree wherever the shifted product fits the type, as with a shift of 8,
    // where 156.25 becomes 156.
    for (const auto& [shift, wrapped, saturated] : ofBytes) {
        EXPECT_EQ(bytes(nmbElementMultiplyu8, 200, 200, shift, wrap), wrapped) << shift;
        EXPECT_EQ(bytes(nmbElementMultiplyu8, 200, 200, shift, saturate), saturated) << shift;
    }
    for (const auto& [shift, wrapped, saturated] : ofShorts) {
        EXPECT_EQ(shorts(nmbElementMultiplys16, -32768, -32768, shift, wrap), wrapped) << shift;
        EXPECT_EQ(shorts(nmbElementMultiplys16, -32768, -32768, shift, saturate), saturated) << shift;
    }
    EXPECT_EQ(shorts(nmbElementMultiplys16, -3, 1, 1, wrap), -1) << "halves are rounded upward";
    // 255 * 255 = 65025 does not fit a signed short and wraps to 65025 - 65536.
    EXPECT_EQ(mixed(255, 255, 0, wrap), -511);
    EXPECT_EQ(mixed(255, 255, 0, saturate), 32767);
    // 32512.5 is rounded upward and always fits, so even the unknown policy 7 is accepted. Without
    // a shift the same policy is refused, see RejectedCallsLeaveTheResultAlone.
    EXPECT_EQ(mixed(255, 255, 1, 7), 32513) << "a quotient needs no policy";

    // A product shifted left by 30 saturates in the vector variant. In the portable one it wraps in 32 bits
    // first.
    EXPECT_EQ(bytes(nmbElementMultiplyu8, 16, 16, -30, saturate), vector ? 255 : 0);
}

TEST_P(Arithmetic, WorksWithoutAPolicy)
{
    // Gives functions that return nothing the signature that resultOf() expects.
    const auto silent = [](auto function) {
        // The comma discards the missing result and returns success instead, which is what
        // resultOf() compares with.
        return [=](auto... arguments) { return function(arguments...), NIMBRO_RESULT_OK; };
    };
    // This function takes both sources first and a single stride for them, so the arguments are
    // put in order here. The second source stride is dropped.
    const auto difference = [](auto* a, uint32_t w, uint32_t h, uint32_t stride, auto* b, uint32_t, auto* d,
                               uint32_t to) {
        return nmbImageDiffs16(a, b, w, h, stride, d, to), NIMBRO_RESULT_OK;
    };
    // Passes the first element of the second source as the scalar. That is enough, because
    // resultOf() fills the source with one value.
    const auto byScalar = [](auto function) {
        return [=](auto* a, uint32_t w, uint32_t h, uint32_t stride, auto* b, uint32_t, auto* d,
                   uint32_t to) { return function(a, w, h, stride, *b, d, to); };
    };
    const auto shorts = [](auto function, int16_t a, int16_t b) {
        return resultOf<int16_t, int16_t, int16_t>(function, a, b);
    };
    const auto floats = [](auto function) { return resultOf<float, float, float>(function, 3.0f, 5.0f); };
    // Without a parameter for the policy, shorts saturate: 40000, -40000 and 60000 all end at a
    // limit of the type.
    EXPECT_EQ(shorts(silent(nmbAdds16), 30000, 10000), 32767);
    EXPECT_EQ(shorts(byScalar(nmbAddScalars16), -30000, -10000), -32768);
    EXPECT_EQ(shorts(difference, 30000, -30000), 32767);
    EXPECT_EQ(floats(silent(nmbAddf32)), 8);
    EXPECT_EQ(floats(silent(nmbElementMultiplyf32)), 15);
    EXPECT_EQ(floats(byScalar(nmbMultiplyScalarf32)), 15);
}

TEST_P(Arithmetic, ScalesSquaresAndWeighs)
{
    const auto scaled = [](int16_t a, int16_t scalar, int shift) {
        // Eleven shorts are a vector of eight and three more, and all of them must get the same
        // result.
        const std::vector<int16_t> src(11, a);
        std::vector<int16_t> dst(11);
        nmbMultiplyScalars16(src.data(), 11, 1, 0, scalar, shift, dst.data(), 0);
        EXPECT_EQ(dst, std::vector<int16_t>(11, dst[0]));
        return dst[0];
    };
    // 3000 / 16 = 187.5 is rounded upward to 188, and -187.5, also upward, to -187.
    EXPECT_EQ(scaled(1000, 3, 4), 188);
    EXPECT_EQ(scaled(-1000, 3, 4), -187);
    EXPECT_EQ(scaled(1000, 3, -4), 32767);
    EXPECT_EQ(scaled(-32768, -32768, 31), 1);
    // The product is 2^31 after the shift. The vector variant saturates it, while in the portable
    // one it becomes negative in 32 bits. When two arrays are multiplied, both variants give
    // -32768 instead, see the table above.
    EXPECT_EQ(scaled(-32768, -32768, -1), vector ? 32767 : -32768);

    const auto squared = [](uint8_t a, uint16_t b, int shift) {
        return resultOf<uint8_t, uint16_t, uint16_t>(nmbAddSquaredu8u16, a, b, shift);
    };
    // 65025 / 1024 = 63.5 and a little more, hence 64. With a shift of 17 it is just below one
    // half and vanishes.
    EXPECT_EQ(squared(255, 0, 10), 64);
    EXPECT_EQ(squared(255, 0, 17), 0);
    EXPECT_EQ(squared(255, 1, -16), 65535);
    // The sum saturates as well: 10000 + 60000 is above 65535.
    EXPECT_EQ(squared(100, 60000, 0), 65535);

    const auto weighted = [](uint8_t a, uint8_t b, float alpha, float beta) {
        return resultOf<uint8_t, uint8_t, uint8_t>(nmbAddWeightedu8, a, b, alpha, beta);
    };
    // Weights are kept in steps of 1/256. 0.3 becomes 77 steps, and 255 * 77 / 256 = 76.7 is
    // rounded to 77.
    EXPECT_EQ(weighted(255, 0, 0.3f, 0), 77);
    EXPECT_EQ(weighted(200, 10, 1.5f, -0.25f), 255);
    // The weight is half a step and becomes a whole one. 128 * 1 / 256 is then 0.5, which is
    // rounded to 1.
    EXPECT_EQ(weighted(128, 0, 0x1p-9f, 0), 1) << "half a step is rounded away from zero";
    EXPECT_EQ(weighted(255, 255, 100, 100), 255);
    // 128 is 32768 steps, which wraps to -32768 in 16 bits. The sum is negative and ends at 0.
    EXPECT_EQ(weighted(255, 0, 128, 0), 0) << "weights wrap";
    // -1.75 steps become -2, so the sum is 32768 - 510 = 32258, or 126 after the division. With -1
    // step it would be 127.
    EXPECT_EQ(weighted(128, 255, 1, -0x1.cp-8f), 126) << "as is a negative weight";
    // NaN counts as a weight of 0, so only the second operand remains.
    EXPECT_EQ(weighted(255, 9, NAN, 1), 9);
    // Infinity becomes the largest 32-bit number, of which the low 16 bits are kept. The sum is
    // -255 + 9 * 256 = 2049, and 2049 / 256 gives 8.
    EXPECT_EQ(weighted(255, 9, INFINITY, 1), 8) << "the low bits of the largest number are -1";
}

TEST_P(Arithmetic, WordDifferencesBeyondTheirRangeDependOnThePlace)
{
    // The first and the last pair are equal, yet the vector variant treats them differently: its
    // first elements get the true distance 2^32 - 1, read as -1, while the last one wraps before
    // the sign is removed and gives 1. In the middle the distance 2^31 does not fit and is
    // INT32_MIN everywhere.
    const int32_t a[] = {INT32_MAX, INT32_MAX, INT32_MAX}, b[] = {INT32_MIN, -1, INT32_MIN};
    int32_t d[3];
    nmbAbsDiffs32(a, b, 3, 1, 0, d, 0);
    EXPECT_EQ(d[0], vector ? -1 : 1);
    EXPECT_EQ(d[1], INT32_MIN);
    EXPECT_EQ(d[2], 1);
}

TEST_P(Arithmetic, SingleFloatsKeepSubnormalNumbers)
{
    // 2^-130 is below the smallest normal float, 2^-126. Combining it with zero must give the
    // number back, unless the vector unit flushes it.
    const std::vector<float> tiny(21, 0x1p-130f), zero(21);
    // The first "lanes" elements are those computed by the vector unit, and the others go through
    // single floats. Only the former may become zero, and only in the vector variant on 32-bit
    // ARM.
    const auto expectLanes = [&](size_t lanes, size_t elements, const std::vector<float>& result) {
        for (size_t i = 0; i < elements; ++i)
            EXPECT_EQ(result[i], vector && lanesFlushSubnormals && i < lanes ? 0 : tiny[0])
                << i << " of " << elements;
    };
    for (uint32_t n : {1, 3, 21}) {
        std::vector<float> result(n);
        nmbImageDifff32(tiny.data(), zero.data(), n, 1, 0, result.data(), 0);
        // The differences leave just the last element to single floats, whatever the length of the
        // row.
        expectLanes(n - 1, n, result);
        nmbAbsDifff32(zero.data(), tiny.data(), n, 1, 0, result.data(), 0);
        expectLanes(n - 1, n, result);
        nmbAddScalarf32(tiny.data(), n, 1, 0, 0, result.data(), 0);
        // Adding a scalar uses vectors for whole groups of eight only: 16 of the 21 elements, and
        // none of 1 or 3.
        expectLanes(n / 8 * 8, n, result);
    }
    float unknown[5] = {NAN, NAN, NAN, NAN, NAN};
    // Source, value and result are all unknown. The absolute value must not turn NaN into a
    // number, in the vector part or in the rest of the row.
    nmbAbsDiffVf32(unknown, 1, 5, 1, 0, unknown, 0);
    for (float value : unknown)
        EXPECT_TRUE(std::isnan(value));
}

TEST_P(Arithmetic, WorksInPlaceAtAnyWidth)
{
    // Covers each length of the remainder for vectors of up to 32 elements. The values stay at or
    // below 97 + 3, so nothing wraps.
    for (uint32_t width = 1; width < 50; ++width) {
        std::vector<uint8_t> bytes(2 * width), same(width * 2, 3);
        std::vector<int16_t> shorts(2 * width);
        for (uint32_t i = 0; i < 2 * width; ++i)
            bytes[i] = shorts[i] = i;
        // Here the second source is also the destination, while the next call overwrites its only
        // source.
        nmbAddu8(same.data(), width, 2, 0, bytes.data(), 0, wrap, bytes.data(), 0);
        nmbAddScalars16(shorts.data(), width, 2, 0, 3, shorts.data(), 0);
        for (uint32_t i = 0; i < 2 * width; ++i)
            ASSERT_TRUE(bytes[i] == i + 3 && shorts[i] == int(i) + 3) << i << " of " << width;
    }
}

TEST_P(Arithmetic, ChannelsHaveTheirOwnValuesAndRowsWholeElements)
{
    // Rows start at whole elements: a stride of 42 bytes acts as 40.
    std::vector<int32_t> image(25, 7), result(25, -1);
    // With 42 bytes taken literally, the second row would start in the middle of a number. As it
    // acts as 40, the two rows of ten fill the first 20 elements without a gap, and the last five
    // keep their -1.
    nmbAbsDiffVs32(image.data(), 9, 10, 2, 42, result.data(), 42);
    for (size_t i = 0; i < result.size(); ++i)
        EXPECT_EQ(result[i], i < 20 ? 2 : -1) << i;

    // The values for the channels are repeated in a buffer of 192 elements. These rows are longer.
    constexpr uint32_t width = 301;
    const std::vector<uint8_t> bytes(4 * width, 10);
    std::vector<uint8_t> three(3 * width), four(4 * width);
    // The rows have 903 and 1204 elements, so the repeated values are used several times over.
    // Each pixel must still meet the value of its own channel, giving |10 - 20| = 10 in the
    // second.
    nmbAbsDiffVc3u8(bytes.data(), 10, 20, 5, width, 1, 0, three.data(), 0);
    nmbAbsDiffVc4u8(bytes.data(), 10, 20, 30, 40, width, 1, 0, four.data(), 0);
    for (uint32_t x = 0; x < width; ++x) {
        EXPECT_EQ(std::vector(&three[3 * x], &three[3 * x] + 3), (std::vector<uint8_t>{0, 10, 5})) << x;
        EXPECT_EQ(std::vector(&four[4 * x], &four[4 * x] + 4), (std::vector<uint8_t>{0, 10, 20, 30})) << x;
    }
}

TEST_P(Arithmetic, MasksChooseWhateverTheirValue)
{
    // Any bit may be set in a chosen element, not only all or the lowest. The width of 11 leaves
    // elements over after a vector of eight.
    const uint8_t mask[] = {0, 1, 128, 0, 255, 0, 0, 64, 2, 0, 0};
    constexpr uint32_t width = sizeof mask;
    const std::vector<int32_t> a(2 * width, 5), b(2 * width, 0x70000002);
    std::vector<int32_t> either(2 * width, -1);
    std::vector<uint8_t> pixels(2 * 3 * width + 2, 9);
    // With a stride of 0 the mask's first row applies to every row.
    nmbBitwiseOrs32(a.data(), b.data(), width, 2, 4 * width, either.data(), 4 * width, mask, 0);
    // Rows are one byte longer than their pixels, and that byte must not be touched.
    nmbSetElementsc3u8(pixels.data(), width, 2, 3 * width + 1, 1, 2, 3, mask, 0);
    std::vector<uint8_t> packed(2 * width, 9);
    nmbSetElementsu8(packed.data(), width, 2, 0, 1, mask, 0);
    for (uint32_t i = 0; i < 2 * width; ++i) {
        const bool chosen = mask[i % width];
        EXPECT_EQ(either[i], chosen ? 0x70000007 : 0) << i;
        EXPECT_EQ(packed[i], chosen ? 1 : 9) << i;
        const uint8_t* pixel = &pixels[i / width * (3 * width + 1) + i % width * 3];
        EXPECT_EQ(std::vector(pixel, pixel + 3),
                  chosen ? (std::vector<uint8_t>{1, 2, 3}) : std::vector<uint8_t>(3, 9))
            << i;
    }
    EXPECT_EQ(pixels[3 * width], 9) << "between the rows";

    // The mask has rows of two elements and a stride of 3. The 9 lies between the rows and must
    // not choose anything. The chosen elements are then on the diagonal, where 5 | 2 = 7.
    const std::vector<uint8_t> five(4, 5), two(4, 2), rows = {1, 0, 9, 0, 1};
    std::vector<uint8_t> all(4), ones(4, 9);
    nmbBitwiseOru8(five.data(), two.data(), 2, 2, 2, all.data(), 2, rows.data(), 3);
    nmbSetElementsu8(ones.data(), 2, 2, 0, 1, rows.data(), 3);
    EXPECT_EQ(all, (std::vector<uint8_t>{7, 0, 0, 7}));
    EXPECT_EQ(ones, (std::vector<uint8_t>{1, 9, 9, 1}));
}

TEST_P(Arithmetic, FillsKeepEveryBitAndTheGaps)
{
    // Negative zero and a NaN with additional bits. Both would be damaged by a fill that computes
    // with the value instead of copying it.
    constexpr float odd[] = {-0.0f, std::bit_cast<float>(0x7fc12345)};
    for (const float value : odd) {
        std::vector<float> image(2 * 71, 1);
        // The stride is in bytes: 71 floats, of which 23 pixels use 69. The last two must keep
        // their 1.
        nmbSetElementsc3f32(image.data(), 23, 2, 71 * 4, value, 2, 3, nullptr, 0);
        for (size_t y = 0; y < 2; ++y) {
            const float* row = &image[71 * y];
            for (size_t x = 0; x < 23; ++x) {
                // Compared as bits, because -0.0 equals 0.0 and NaN does not even equal itself.
                EXPECT_EQ(std::bit_cast<uint32_t>(row[3 * x]), std::bit_cast<uint32_t>(value));
                EXPECT_TRUE(row[3 * x + 1] == 2 && row[3 * x + 2] == 3) << x;
            }
            EXPECT_TRUE(row[69] == 1 && row[70] == 1);
        }
    }
    std::vector<int32_t> words(4 * 9);
    nmbSetElementsc4s32(words.data(), 9, 1, 0, 1, 2, 3, 4, nullptr, 0);
    for (size_t i = 0; i < words.size(); ++i)
        EXPECT_EQ(words[i], int(i % 4 + 1)) << i;
    // Short, exact and uneven widths around vectors of 4, 8 and 16 bytes, plus a long row. One
    // byte after each row is a gap that keeps its 1.
    for (const uint32_t width : {1, 2, 3, 4, 7, 8, 15, 16, 17, 63, 999}) {
        std::vector<uint8_t> bytes(2 * width + 2, 1), expected(2 * width + 2, 7);
        nmbSetElementsu8(bytes.data(), width, 2, width + 1, 7, nullptr, 0);
        expected[width] = expected.back() = 1;
        EXPECT_EQ(bytes, expected) << width;
    }
}

TEST_P(Arithmetic, RejectedCallsLeaveTheResultAlone)
{
    uint8_t image[64] = {}, result = 1;
    int16_t wide = 1;
    // 2 is not a policy. In the next call 7 is refused as well, since without a shift the product
    // may exceed the type and a policy is needed.
    EXPECT_EQ(nmbAddu8(image, 1, 1, 0, image, 0, 2, &result, 0), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(nmbElementMultiplyu8s16(image, 1, 1, 0, image, 0, 0, 7, &wide, 0), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(nmbAddu8(image, 0, 1, 0, image, 0, wrap, &result, 0), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(nmbAddu8(image, 1, 0, 0, image, 0, wrap, &result, 0), NIMBRO_RESULT_BAD_ARGUMENT);
    // Two shorts take 4 bytes, so a destination stride of 3 is too short.
    EXPECT_EQ(nmbSubtractu8s16(image, 2, 1, 0, image, 0, &wide, 3), NIMBRO_RESULT_BAD_ARGUMENT);
    // The size of a row in bytes exceeds 32 bits.
    EXPECT_EQ(nmbAddScalars16(&wide, 0x80000001, 1, 0, 1, &wide, 0), NIMBRO_RESULT_BAD_ARGUMENT);
    // Source and destination are the same memory but have different strides, so rows would be
    // overwritten before they are read. Equal strides are accepted, as two lines below, where only
    // the other source has its own stride.
    EXPECT_EQ(nmbBitwiseNotu8(image, 4, 2, 4, image, 8), NIMBRO_RESULT_BAD_ARGUMENT) << "in place";
    EXPECT_EQ(nmbBitwiseAndu8(image, 4, 2, 4, image + 32, 9, image, 8), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(nmbBitwiseAndu8(image, 4, 2, 4, image + 32, 9, image, 4), NIMBRO_RESULT_OK);
    EXPECT_EQ(nmbAddScalars16(&wide, 1, 0, 0, 1, &wide, 0), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_TRUE(result == 1 && wide == 1);

    // Takes up the messages of the two calls below, whose texts are not of interest here.
    CapturedLog log;
    const float ones[8] = {1, 1, 1, 1, 1, 1, 1, 1};
    float turned[8] = {};
    nmbTransposef32(ones, 4, 2, 0, turned, 4); // rows of "turned" have 8 bytes
    EXPECT_EQ(turned[0], 0);
    // The rows of the first source take 16 bytes, so the stride of 8 is refused. The result is
    // then 0, while eight products of ones would add up to 8.
    EXPECT_EQ(nmbBlockDotProductf32(ones, 4, 2, 8, ones, 16), 0);
}

// Here the size of a row exceeds 32 bits, and its low 32 bits are equal to the stride. Conditions that
// compare the two in 32 bits would accept it.
TEST(ArithmeticChecks, RefuseRowsThatAreTooLongForAStride)
{
    CapturedLog log("E nimbro_lib_log: Assertion failed @");
    alignas(4) uint8_t image[64] = {};
    const auto floats = reinterpret_cast<float*>(image);
    const auto words = reinterpret_cast<int32_t*>(image);
    const auto shorts = reinterpret_cast<int16_t*>(image);
    const auto naturals = reinterpret_cast<uint16_t*>(image);
    // Twice the first and four times the second are 0x100000002 and 0x100000004. Their low 32 bits
    // are 2 and 4, the strides used below. With three words per pixel it is 0x30000000c, hence the
    // stride of 12.
    constexpr uint32_t half = 0x80000001, quarter = 0x40000001;
    // The names are compared with the log. None of these calls may get past its checks, as the
    // buffer has only 64 bytes.
    const std::pair<const char*, std::function<void()>> calls[] = {
        {"nmbAddf32", [&] { nmbAddf32(floats, quarter, 1, 4, floats, 4, floats, 4); }},
        {"nmbAdds16", [&] { nmbAdds16(shorts, half, 1, 2, shorts, 2, shorts, 2); }},
        {"nmbAddu8u16", [&] { nmbAddu8u16(image, half, 1, half, image, half, naturals, 2); }},
        {"nmbAbsDifff32", [&] { nmbAbsDifff32(floats, floats, quarter, 1, 4, floats, 4); }},
        {"nmbAbsDiffs32", [&] { nmbAbsDiffs32(words, words, quarter, 1, 4, words, 4); }},
        {"nmbAbsDiffVc3s32", [&] { nmbAbsDiffVc3s32(words, 1, 2, 3, quarter, 1, 12, words, 12); }},
        {"nmbAbsDiffVc4u8", [&] { nmbAbsDiffVc4u8(image, 1, 2, 3, 4, quarter, 1, 4, image, 4); }},
        {"nmbImageDifff32", [&] { nmbImageDifff32(floats, floats, quarter, 1, 4, floats, 4); }},
        {"nmbSetElementsc4u8", [&] { nmbSetElementsc4u8(image, quarter, 1, 4, 1, 2, 3, 4, nullptr, 0); }},
        {"nmbSetElementsf32", [&] { nmbSetElementsf32(floats, quarter, 1, 0, 1, nullptr, 0); }},
        {"nmbTransposeu16", [&] { nmbTransposeu16(naturals, half, 1, 2, naturals, 2); }},
        {"nmbTransposef32", [&] { nmbTransposef32(floats, 1, quarter, 4, floats, 4); }},
        {"nmbFlipu16", [&] { nmbFlipu16(naturals, half, 1, 2, naturals, 2, 1); }},
        {"nmbAverages32", [&] { nmbAverages32(words, quarter, 1, 4, floats); }},
        {"nmbMatrixMultiplyf32",
         [&] { nmbMatrixMultiplyf32(floats, 1, 1, 4, floats, quarter, 4, floats, 4); }},
        {"nmbSumOfAbsoluteDiffs8x8u8_v2",
         [&] { nmbSumOfAbsoluteDiffs8x8u8_v2(image, 8, image, half, 8, half, naturals, 2); }},
    };
    for (const auto& [function, call] : calls) {
        call();
        // Taken after each call, so a message can be assigned to the function that caused it.
        // Exactly one is expected.
        const auto lines = log.take();
        ASSERT_EQ(lines.size(), 1u) << function;
        EXPECT_NE(lines[0].find(function + std::string(": ")), std::string::npos) << lines[0];
    }
}

// Programs that read the log rely on the exact texts.
TEST(ArithmeticChecks, LogTheirCondition)
{
    CapturedLog log("E nimbro_lib_log: Assertion failed @nmb");
    // Compares all that was logged since the last call, so each rejected call must be followed by
    // its own expect(). A second message would fail as well.
    const auto expect = [&](const std::string& line) {
        EXPECT_EQ(log.take(), std::vector<std::string>{line + "\n"});
    };
    // The common beginnings of the conditions. Spelling and spaces differ between groups of
    // functions and belong to the text.
    const std::string both = ": src1 && src2 && dst && srcWidth && srcHeight",
                      one = ": src && dst && srcWidth && srcHeight",
                      older = ": src1 && src2 && dst && width && height && ";
    // For functions whose source and destination rows must have the same minimum length, written
    // as in the log.
    const auto strides = [](const std::string& row) {
        return " && (srcStride >= " + row + ") && (dstStride >= " + row + ")";
    };
    nmbAbsDifff32(0, 0, 1, 1, 0, 0, 0);
    expect("AbsDifff32" + both + strides("srcWidth * sizeof(float32_t)"));
    nmbAbsDiffVc3f32(0, 0, 0, 0, 1, 1, 0, 0, 0);
    expect("AbsDiffVc3f32" + one + strides("srcWidth * 3 * sizeof(float32_t)"));
    nmbAbsDiffVc3s32(0, 0, 0, 0, 1, 1, 0, 0, 0);
    expect("AbsDiffVc3s32" + one + strides("srcWidth * 3 * sizeof(int32_t)"));
    nmbAbsDiffVc3u8(0, 0, 0, 0, 1, 1, 0, 0, 0);
    expect("AbsDiffVc3u8" + one + strides("srcWidth * 3"));
    nmbAbsDiffVc4f32(0, 0, 0, 0, 0, 1, 1, 0, 0, 0);
    expect("AbsDiffVc4f32" + one + strides("srcWidth * 4 * sizeof(float32_t)"));
    nmbAbsDiffVc4s32(0, 0, 0, 0, 0, 1, 1, 0, 0, 0);
    expect("AbsDiffVc4s32" + one + strides("srcWidth * 4 * sizeof(int32_t)"));
    nmbAbsDiffVc4u8(0, 0, 0, 0, 0, 1, 1, 0, 0, 0);
    expect("AbsDiffVc4u8" + one + strides("srcWidth * 4"));
    nmbAbsDiffVf32(0, 0, 1, 1, 0, 0, 0);
    expect("AbsDiffVf32" + one + strides("srcWidth * sizeof(float32_t)"));
    nmbAbsDiffVs32(0, 0, 1, 1, 0, 0, 0);
    expect("AbsDiffVs32" + one + strides("srcWidth * sizeof(int32_t)"));
    nmbAbsDiffVu8(0, 0, 1, 1, 0, 0, 0);
    expect("AbsDiffVu8" + one + strides("srcWidth"));

    // Sums and products of bytes are stored in 16 bits, so the destination needs twice the length
    // of the sources.
    const std::string fours = "(src1Stride >= width*4) && (src2Stride >= width*4) && (dstStride >= width*4)",
                      bytes = "(src1Stride >= width) && (src2Stride >= width) && (dstStride >= width*2)";
    nmbAddf32(0, 1, 1, 0, 0, 0, 0, 0);
    expect("Addf32" + older + fours);
    nmbAdds16(0, 1, 1, 0, 0, 0, 0, 0);
    expect("Adds16" + older + "(src1Stride >= width*2) && (src2Stride >= width*2) && (dstStride >= width*2)");
    nmbAddu8u16(0, 1, 1, 0, 0, 0, 0, 0);
    expect("Addu8u16" + older + bytes);
    nmbElementMultiplyf32(0, 1, 1, 0, 0, 0, 0, 0);
    expect("ElementMultiplyf32" + older + fours);
    nmbElementMultiplyu8u16(0, 1, 1, 0, 0, 0, 0, 0);
    expect("ElementMultiplyu8u16" + older + bytes);

    nmbImageDiffu8(0, 0, 1, 1, 0);
    expect("ImageDiffu8" + both);
    nmbImageDiffu8_v2(0, 0, 1, 1, 0, 0, 0);
    expect("ImageDiffu8_v2" + both + strides("srcWidth"));
    nmbImageDiffs16(0, 0, 1, 1, 0, 0, 0);
    expect("ImageDiffs16" + both + strides("srcWidth"));
    nmbImageDifff32(0, 0, 1, 1, 0, 0, 0);
    expect("ImageDifff32" + both + strides("srcWidth * sizeof(float)"));

    const std::string either =
        ": src1 && src2 && srcWidth && srcHeight && (srcStride >= srcWidth) && dst && (dstStride >=srcWidth)";
    uint8_t image[8] = {};
    // All pointers are valid and only the source stride is 0. Unlike many other functions, this
    // one does not take that for packed rows.
    nmbBitwiseOru8(image, image, 1, 1, 0, image, 1, 0, 0);
    expect("BitwiseOru8" + either);
    nmbBitwiseOrs32(0, 0, 1, 1, 4, 0, 4, 0, 0);
    expect("BitwiseOrs32" + either);

    // For the fills a stride of 0 is part of the condition and allowed. The first call below
    // therefore uses 5 bytes for a row of 6, and the others fail because of the null pointer.
    const auto set = [](const std::string& row) {
        return ": src && srcWidth && srcHeight && (srcStride == 0 || srcStride >= " + row + ")";
    };
    nmbSetElementsu8(image, 6, 1, 5, 0, 0, 0);
    expect("SetElementsu8" + set("srcWidth"));
    nmbSetElementss32(0, 1, 1, 0, 0, 0, 0);
    expect("SetElementss32" + set("srcWidth * sizeof(int32_t)"));
    nmbSetElementsf32(0, 1, 1, 0, 0, 0, 0);
    expect("SetElementsf32" + set("srcWidth * sizeof(float32_t)"));
    nmbSetElementsc3u8(0, 1, 1, 0, 0, 0, 0, 0, 0);
    expect("SetElementsc3u8" + set("srcWidth*3"));
    nmbSetElementsc4u8(0, 1, 1, 0, 0, 0, 0, 0, 0, 0);
    expect("SetElementsc4u8" + set("srcWidth*4"));
    nmbSetElementsc3s32(0, 1, 1, 0, 0, 0, 0, 0, 0);
    expect("SetElementsc3s32" + set("srcWidth*3*sizeof(int32_t)"));
    nmbSetElementsc4f32(0, 1, 1, 0, 0, 0, 0, 0, 0, 0);
    expect("SetElementsc4f32" + set("srcWidth*4*sizeof(float32_t)"));
}

// Tests which calls reach an accelerator. Its entry in the function table is replaced by a function that sets
// "reached".
class ArithmeticAdmission : public testing::Test {
protected:
    // Static, because the function put into the table is a lambda without captures and can only
    // reach such variables.
    static inline bool reached;

    // True if call() reaches the accelerator's variant of the function with this table id.
    template <class... Parameters, class Call>
    static bool admits(uint32_t id, uint32_t variant, void (*)(Parameters...), Call call)
    {
        // The table has NIMBRO_IMPLS consecutive entries per function, one for each variant. The
        // function pointer passed to admits() only serves to deduce the parameters.
        nmbFunction& entry = nmbFuncTable[NIMBRO_IMPLS * id + variant];
        nmbFunction& fallback = nmbFuncTable[NIMBRO_IMPLS * id + NIMBRO_IMPL_VECTOR];
        const nmbFunction saved = entry, savedFallback = fallback;
        // Has the same parameters as the real function, so that the call through the table
        // matches. The plus sign turns the lambda into a plain function pointer that can be cast.
        entry = reinterpret_cast<nmbFunction>(+[](Parameters...) { reached = true; });
        // A refused call may end up in the vector variant. An empty function there keeps it from
        // working on images that are much larger than the memory behind them.
        fallback = reinterpret_cast<nmbFunction>(+[](Parameters...) {});
        nmbImplTable[id] = variant;
        reached = false;
        call();
        // Selects the portable variant again and then puts both entries back. The tables are
        // global, so later tests would otherwise call the replacements.
        nmbImplTable[id] = NIMBRO_IMPL_C;
        entry = saved;
        fallback = savedFallback;
        return reached;
    }

    // Aligned to 16 bytes, so that an offset into it determines the alignment of a pointer
    // exactly.
    alignas(16) static inline uint8_t memory[64];
};

// The DSP only takes images above a certain size, which some functions measure in bytes and others in pixels,
// and aligned pointers. Each call has the lowest number of rows of 64 pixels that are enough, and the
// alignment in bytes.
TEST_F(ArithmeticAdmission, TheDspNeedsLargeAndAlignedImages)
{
    uint8_t* const m = memory;
    // Three calls: just enough rows with just enough alignment are admitted, one row less is
    // refused even with better alignment, and so is half the alignment. A multiple of 1 means that
    // no alignment is needed, and the third call is left out.
    const auto border = [](uint32_t id, auto function, uint32_t rows, uint32_t multiple, auto call) {
        EXPECT_TRUE(admits(id, NIMBRO_IMPL_DSP, function, [&] { call(rows, memory + multiple); })) << id;
        EXPECT_FALSE(admits(id, NIMBRO_IMPL_DSP, function, [&] { call(rows - 1, memory); })) << id;
        if (multiple > 1)
            EXPECT_FALSE(admits(id, NIMBRO_IMPL_DSP, function, [&] { call(rows, memory + multiple / 2); }))
                << id;
    };
    const auto floats = [](uint8_t* p) { return reinterpret_cast<float*>(p); };
    const auto words = [](uint8_t* p) { return reinterpret_cast<int32_t*>(p); };
    const auto shorts = [](uint8_t* p) { return reinterpret_cast<int16_t*>(p); };
    border(3, nmbAbsDifff32, 50, 4,
           [=](uint32_t h, uint8_t* p) { nmbAbsDifff32(floats(p), floats(m), 64, h, 0, floats(m), 0); });
    border(4, nmbAbsDiffs32, 397, 8,
           [=](uint32_t h, uint8_t* p) { nmbAbsDiffs32(words(p), words(m), 64, h, 0, words(m), 0); });
    border(6, nmbAbsDiffVc3f32, 34, 4,
           [=](uint32_t h, uint8_t* p) { nmbAbsDiffVc3f32(floats(p), 0, 0, 0, 64, h, 0, floats(m), 0); });
    border(8, nmbAbsDiffVc3u8, 133, 8,
           [=](uint32_t h, uint8_t* p) { nmbAbsDiffVc3u8(p, 0, 0, 0, 64, h, 0, m, 0); });
    // Measured in bytes: a row of 64 floats has 256, so 100 rows are 25600 and admitted, while 99
    // rows are 25344 and refused.
    border(21, nmbAddf32, 100, 8,
           [=](uint32_t h, uint8_t* p) { nmbAddf32(floats(p), 64, h, 0, floats(m), 0, floats(m), 0); });
    // Measured in pixels: 397 * 64 = 25408 is enough, 396 * 64 = 25344 is not.
    border(23, nmbAddu8u16, 397, 8,
           [=](uint32_t h, uint8_t* p) { nmbAddu8u16(p, 64, h, 0, m, 0, (uint16_t*)m, 0); });
    // The strides are spelled out as 64 * 4 = 256, since this function does not accept 0 for
    // packed rows.
    border(38, nmbBitwiseOrs32, 397, 8, [=](uint32_t h, uint8_t* p) {
        nmbBitwiseOrs32(words(p), words(m), 64, h, 256, words(m), 256, 0, 0);
    });
    border(265, nmbImageDifff32, 50, 8,
           [=](uint32_t h, uint8_t* p) { nmbImageDifff32(floats(p), floats(m), 64, h, 0, floats(m), 0); });
    border(266, nmbImageDiffs16, 397, 8,
           [=](uint32_t h, uint8_t* p) { nmbImageDiffs16(shorts(p), shorts(m), 64, h, 0, shorts(m), 0); });
    // The stride of 128 is twice the width and counts in full: 199 * 128 = 25472 is enough, 198 *
    // 128 = 25344 is not.
    border(267, nmbImageDiffu8_v2, 199, 8,
           [=](uint32_t h, uint8_t* p) { nmbImageDiffu8_v2(p, m, 64, h, 128, m, 0); });
    border(268, nmbImageDiffu8f32, 397, 1,
           [=](uint32_t h, uint8_t* p) { nmbImageDiffu8f32(p, m, 64, h, 0, floats(m), 0); });
    border(353, nmbSetElementsc3f32, 100, 1,
           [=](uint32_t h, uint8_t* p) { nmbSetElementsc3f32(floats(p - 1), 64, h, 0, 0, 0, 0, 0, 0); });
}

TEST_F(ArithmeticAdmission, TheGpuNeedsAlignedSources)
{
    uint8_t* const m = memory;
    // The destination is always at an odd address, so its alignment plainly does not matter. A
    // single pixel is enough too, as there is no lower limit for the size.
    const auto difference = [=](size_t at, uint32_t stride) {
        return admits(267, NIMBRO_IMPL_GPU, nmbImageDiffu8_v2,
                      [=] { nmbImageDiffu8_v2(m + at, m, 1, 1, stride, m + 1, stride); });
    };
    // The address has to be a multiple of 16 and the stride a multiple of 8. The next two calls
    // break one of these rules each.
    EXPECT_TRUE(difference(16, 8));
    EXPECT_FALSE(difference(8, 8));
    EXPECT_FALSE(difference(16, 12));
    EXPECT_TRUE(admits(39, NIMBRO_IMPL_GPU, nmbBitwiseOru8, [=] {
        nmbBitwiseOru8(m + 1, m, 1, 1, 1, m, 1, 0, 0);
    })) << "no rule";
}

} // namespace
