/*
 * Checks the table lookup and the two depth conversions on images small enough to work out by
 * hand. Each test compares the returned code as well as the pixels, and also passes arguments that
 * must be refused.
 */
#include "nimbro.h"
#include "tests/bothVariants.h"

#include <numeric>

namespace {

using Bytes = std::vector<uint8_t>;
using Shorts = std::vector<int16_t>;

using Levels = BothVariants;
IN_BOTH_VARIANTS(Levels);

TEST_P(Levels, TableReplacesLevelsInPlace)
{
    Bytes table(256), image(37 * 3);
    for (size_t i = 0; i < 256; ++i)
        table[i] = static_cast<uint8_t>(255 - i);
    // The levels start at 160 and wrap to 0 at index 96, so the 111 pixels use both ends of the
    // table.
    std::iota(image.begin(), image.end(), uint8_t(160));
    Bytes expected = image;
    for (uint8_t& level : expected)
        level = static_cast<uint8_t>(255 - level);
    EXPECT_EQ(nmbTableLookupu8(image.data(), 37, 3, 0, table.data(), image.data(), 37), NIMBRO_RESULT_OK);
    EXPECT_EQ(image, expected);
    EXPECT_EQ(nmbTableLookupu8(image.data(), 37, 3, 0, table.data(), image.data(), 36),
              NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(nmbTableLookupu8(image.data(), 37, 3, 0, nullptr, image.data(), 0), NIMBRO_RESULT_BAD_ARGUMENT);
}

TEST_P(Levels, DepthsSaturateWhereTheyMust)
{
    const Bytes levels = {0, 127, 128, 255};
    const auto widened = [&](uint32_t shift) {
        Shorts out(4);
        EXPECT_EQ(nmbConvertDepthu8s16(levels.data(), 2, 2, 0, shift, out.data(), 0), NIMBRO_RESULT_OK);
        return out;
    };
    EXPECT_EQ(widened(0), (Shorts{0, 127, 128, 255}));
    EXPECT_EQ(widened(7), (Shorts{0, 16256, 16384, 32640}));
    // 128 << 8 is 32768, one more than int16_t holds, while 127 << 8 = 32512 still fits.
    EXPECT_EQ(widened(8), (Shorts{0, 32512, 32767, 32767}));
    Shorts unused(4);
    EXPECT_EQ(nmbConvertDepthu8s16(levels.data(), 2, 2, 0, 9, unused.data(), 0), NIMBRO_RESULT_BAD_ARGUMENT);

    // 300 is 256 + 44, so it wraps to 44 and saturates to 255. Shifted by 8, -32768 becomes -128,
    // which wraps to 128 and saturates to 0.
    const Shorts deep = {-1, 256, 300, -32768, 32767};
    const auto narrowed = [&](uint32_t shift, nmbDepthPolicy policy) {
        Bytes out(5, 99);
        EXPECT_EQ(nmbConvertDepths16u8(deep.data(), 5, 1, 0, shift, policy, out.data(), 0),
                  policy < 2 ? NIMBRO_RESULT_OK : NIMBRO_RESULT_BAD_ARGUMENT);
        return out;
    };
    EXPECT_EQ(narrowed(0, NIMBRO_DEPTH_WRAP), (Bytes{255, 0, 44, 0, 255}));
    EXPECT_EQ(narrowed(0, NIMBRO_DEPTH_SATURATE), (Bytes{0, 255, 255, 0, 255}));
    EXPECT_EQ(narrowed(8, NIMBRO_DEPTH_WRAP), (Bytes{255, 1, 1, 128, 127}));
    EXPECT_EQ(narrowed(8, NIMBRO_DEPTH_SATURATE), (Bytes{0, 1, 1, 0, 127}));
    // The 99s put in beforehand must survive a refused policy.
    EXPECT_EQ(narrowed(8, 2), Bytes(5, 99));
}

} // namespace
