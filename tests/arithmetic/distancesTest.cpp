/*
 * Checks bit counts, Hamming distances and sums of absolute differences on inputs whose results
 * can be worked out by hand: code words at a known distance, runs of set bits, patches cut from
 * the image being searched, and black against white blocks. The parameterised tests share no data,
 * as each builds its own buffers. The last test runs without the parameter and compares the log
 * entries that null arguments leave behind.
 */
#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"

#include <algorithm>
#include <array>
#include <random>

namespace {

using Distances = BothVariants;
IN_BOTH_VARIANTS(Distances);

// Words of "bits" bits. Any two of them differ in exactly half of their bits.
std::vector<std::array<uint8_t, 64>> hadamardCode(size_t bits)
{
    // The arrays start zeroed, which the OR below needs. At 64 bytes a word, bits must not exceed
    // 512; with 256, the last 32 bytes stay zero.
    std::vector<std::array<uint8_t, 64>> code(bits);
    // A bit is the parity of word & bit, so the XOR of words p and q is word p ^ q. That is
    // nonzero for p != q and has half its bits set. Word 0 is all zeros.
    for (size_t word = 0; word < bits; ++word)
        for (size_t bit = 0; bit < bits; ++bit)
            code[word][bit / 8] |= __builtin_parityll(word & bit) << bit % 8;
    return code;
}

TEST_P(Distances, CodeWordsDifferInHalfTheirBits)
{
    using Four = std::array<uint32_t, 4>;
    Four four;
    const auto small = hadamardCode(256), large = hadamardCode(512);
    // Starts at 1 because word 0 has no set bits. It still takes part, as a in the first round and
    // as the zero operand throughout.
    for (size_t i = 1; i < 256; ++i) {
        const uint8_t *a = small[i - 1].data(), *b = small[i].data(), *zero = small[0].data();
        EXPECT_EQ(nmbBitCount32x1u8(b), 128u);
        EXPECT_EQ(nmbHammingDistance32x1u8(a, b), 128u);
        EXPECT_EQ(nmbHammingDistance32x1u8a4(b, a), 128u);
        nmbBitCount32x4u8(b, zero, b, zero, four.data());
        EXPECT_EQ(four, (Four{128, 0, 128, 0}));
        // The first pointer is the reference and the next four are compared with it. Here b
        // against a, b, a, a gives 128, 0, 128, 128.
        nmbHammingDistance32x4u8a4(b, a, b, a, a, four.data());
        EXPECT_EQ(four, (Four{128, 0, 128, 128}));
    }
    for (size_t i = 1; i < 512; ++i) {
        const uint8_t *a = large[i - 1].data(), *b = large[i].data(), *zero = large[0].data();
        EXPECT_EQ(nmbBitCount64x1u8(b), 256u);
        EXPECT_EQ(nmbHammingDistance64x1u8(a, b), 256u);
        EXPECT_EQ(nmbHammingDistance64x1u8a4(b, a), 256u);
        nmbBitCount64x4u8(zero, b, zero, b, four.data());
        EXPECT_EQ(four, (Four{0, 256, 0, 256}));
        nmbHammingDistance64x4u8(b, b, a, a, a, four.data());
        EXPECT_EQ(four, (Four{0, 256, 256, 256}));
        nmbHammingDistance64x4u8a4(b, a, a, a, b, four.data());
        EXPECT_EQ(four, (Four{256, 256, 256, 0}));
    }
}

TEST_P(Distances, CountsOfLongStringsDoNotOverflow)
{
    const std::vector<uint32_t> ones(5000, UINT32_MAX), zeros(5000);
    const auto *a = reinterpret_cast<const uint8_t*>(ones.data()),
               *b = reinterpret_cast<const uint8_t*>(zeros.data());
    // The u8 functions take the length in bytes, the u32 one in words. 5000 full words hold 160000
    // bits, more than a 16-bit sum can carry, and 255 and 256 lie on either side of the 8-bit
    // limit.
    for (const uint32_t length : {0u, 1u, 255u, 256u, 1279u, 5000u}) {
        EXPECT_EQ(nmbBitCountu8(a, length), 8 * length);
        EXPECT_EQ(nmbBitCountu32(ones.data(), length), 32 * length);
        EXPECT_EQ(nmbHammingDistanceu8(a, b, length), 8 * length);
    }
    // A null pointer with a nonzero length counts as 0 bits.
    EXPECT_EQ(nmbBitCountu8(nullptr, 1), 0u);
}

TEST_P(Distances, APatchMatchesOnlyWhereItWasCut)
{
    // The fixed seed gives the same image on each run, so whether a patch occurs twice in it does
    // not vary.
    std::minstd_rand random(1);
    constexpr uint32_t width = 45, height = 30, margin = 0xABCD;
    std::vector<uint8_t> image(width * height);
    std::generate(image.begin(), image.end(), [&] { return uint8_t(random() >> 8); });

    // Takes the patch whose top left corner is (x, y) and expects a zero difference at that
    // position alone. Results are stored at the patch centre: for size 8 and corner (21, 13), the
    // zero is at column 25, row 17.
    const auto check = [&](uint32_t size, uint32_t x, uint32_t y, auto differences) {
        std::vector<uint16_t> map(width * height, margin);
        differences(&image[y * width + x], map.data());
        for (uint32_t i = 0; i < map.size(); ++i) {
            // Unsigned wraparound lets one comparison cover both borders. For size 8, column 3
            // gives 3 - 4 = 4294967295, which exceeds 45 - 8 = 37, just as column 42 does with 38.
            // Such entries must keep the margin value.
            const uint32_t left = i % width - size / 2, top = i / width - size / 2;
            if (left > width - size || top > height - size)
                EXPECT_EQ(map[i], margin) << i;
            else
                EXPECT_EQ(map[i] == 0, left == x && top == y) << left << ", " << top;
        }
    };
    check(8, 21, 13, [&](const uint8_t* patch, uint16_t* map) {
        nmbSumOfAbsoluteDiffs8x8u8_v2(patch, width, image.data(), width, height, 0, map, 0);
    });
    // Corner (37, 22) is the last that fits, as 45 - 8 = 37 and 30 - 8 = 22. This function takes
    // no patch stride, so the rows are first packed into 64 consecutive bytes.
    check(8, 37, 22, [&](const uint8_t* patch, uint16_t* map) {
        uint8_t packed[64];
        for (int i = 0; i < 64; ++i)
            packed[i] = patch[i / 8 * width + i % 8];
        nmbSumOfAbsoluteDiffs8x8u8(packed, image.data(), width, height, 0, map);
    });
    check(16, 0, 14, [&](const uint8_t* patch, uint16_t* map) {
        nmbSumOfAbsoluteDiffs16x16u8(patch, width, image.data(), width, height, 0, map, 0);
    });

    // A 7 pixel wide image cannot hold an 8 pixel patch, so nothing may be written; the
    // destination is a single element.
    uint16_t untouched = margin;
    nmbSumOfAbsoluteDiffs8x8u8(image.data(), image.data(), 7, 9, 0, &untouched);
    EXPECT_EQ(untouched, margin);
}

TEST_P(Distances, BlocksDifferByAtMostAllTheirPixels)
{
    // The largest sums are 64 * 255 = 16320 and 256 * 255 = 65280, which still fits 16 bits.
    const std::vector<uint8_t> black(256), white(256, 255);
    EXPECT_EQ(nmbSumOfAbsoluteDiff8x8u8(black.data(), 8, white.data(), 8), 16320u);
    EXPECT_EQ(nmbSumOfAbsoluteDiff16x16u8(white.data(), 16, black.data(), 0), 65280u);
    // A stride shorter than the block's row yields 0 instead of a sum, although these blocks
    // differ. A stride of 0, used above, is accepted.
    EXPECT_EQ(nmbSumOfAbsoluteDiff8x8u8(black.data(), 7, white.data(), 8), 0u);
    EXPECT_EQ(nmbSumOfAbsoluteDiff16x16u8(black.data(), 15, white.data(), 16), 0u);
}

// Programs that read the log rely on the exact texts.
TEST(DistancesLog, NamesTheConditionThatFailed)
{
    // Must exist before the calls whose messages it collects. The expected texts leave out this
    // prefix and follow the order of the calls.
    CapturedLog log("E nimbro_lib_log: Assertion failed @");
    nmbSumOfAbsoluteDiffs8x8u8(nullptr, nullptr, 1, 1, 0, nullptr);
    nmbSumOfAbsoluteDiffs8x8u8_v2(nullptr, 0, nullptr, 1, 1, 0, nullptr, 0);
    nmbSumOfAbsoluteDiffs16x16u8(nullptr, 0, nullptr, 1, 1, 0, nullptr, 0);
    nmbHammingDistance64x4u8(nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
    const std::vector<std::string> texts = {
        "nmbSumOfAbsoluteDiffs8x8u8: patch && src && dst && width && height\n",
        "nmbSumOfAbsoluteDiffs8x8u8_v2: patch && src && dst && (patchStride >= 8) && srcWidth && srcHeight "
        "&& (srcStride >= srcWidth) && (dstStride >= srcWidth*2)\n",
        "nmbSumOfAbsoluteDiffs16x16u8: patch && src && dst && (patchStride >= 16) && srcWidth && srcHeight "
        "&& (srcStride >= srcWidth) && (dstStride >= srcWidth*2)\n",
        "nmbHammingDistance64x4u8: A && B && C && D && E && distances\n"};
    EXPECT_EQ(log.take(), texts);
}

} // namespace
