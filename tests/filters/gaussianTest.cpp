#include "filters/offers.h"
#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"
#include "tests/images.h"

#include <algorithm>
#include <bit>
#include <gtest/gtest.h>

namespace {

using Gaussian = BothVariants;
IN_BOTH_VARIANTS(Gaussian);

template <class T>
using Filter = void (*)(const T*, uint32_t, uint32_t, uint32_t, T*, uint32_t, int32_t);

// Smoothing leaves a ramp as it is, and adds the window's variance to a parabola.
template <class T>
void checkMoments(Filter<T> filter, int reach, int variance)
{
    const Image<T> src(41, 37, [](int x, int y) { return (x - 8) * (x - 8) / (sizeof(T) == 1 ? 8 : 1) + y; });
    const Image<T> ramp(41, 37, [](int x, int y) { return x + 2 * y + 3; });
    Image<T> dst(41, 37, T(77)), same(41, 37, T(77));
    filter(src.data(), 41, 37, 0, dst.data(), 0, 2);
    filter(ramp.data(), 41, 37, 0, same.data(), 0, 0);
    for (int y = 0; y < 37; ++y)
        for (int x = 0; x < 41; ++x) {
            const bool inside = x >= reach && y >= reach && x < 41 - reach && y < 37 - reach;
            ASSERT_EQ(same.at(x, y), inside ? ramp.at(x, y) : 77) << x << ", " << y;
            if (sizeof(T) > 1) {
                ASSERT_EQ(dst.at(x, y), inside ? src.at(x, y) + variance : 77) << x << ", " << y;
            }
        }
}

TEST_P(Gaussian, KeepsRampsAndAddsTheWindowsVariance)
{
    checkMoments<uint8_t>(nmbFilterGaussian3x3u8_v2, 1, 0);
    checkMoments<uint8_t>(nmbFilterGaussian5x5u8_v2, 2, 0);
    checkMoments<uint8_t>(nmbFilterGaussian11x11u8_v2, 5, 0);
    checkMoments<int16_t>(nmbFilterGaussian5x5s16_v2, 2, 1);
    checkMoments<int32_t>(nmbFilterGaussian5x5s32_v2, 2, 1);
}

TEST_P(Gaussian, TakesMarginsFromTheWindowsPartInside)
{
    Image<uint8_t> src(12, 11), dst(12, 11);
    src.at(0, 0) = 255;
    nmbFilterGaussian3x3u8(src.data(), 12, 11, dst.data(), 1);
    EXPECT_EQ(dst.at(0, 0), 4 * 255 / 9);
    EXPECT_EQ(dst.at(1, 0), 2 * 255 / 12);
    EXPECT_EQ(dst.at(1, 1), 255 / 16);
    nmbFilterGaussian11x11u8(src.data(), 12, 11, dst.data(), 1);
    EXPECT_EQ(dst.at(0, 0), 255 * 252 * 252 / ((512 + 126) * (512 + 126)));

    // Only pixels inside the image are averaged: a flat image stays as it is, whatever its size.
    for (uint32_t height : {2, 3, 4, 5, 9})
        for (uint32_t width = 1; width < 20; ++width) {
            const Image<int16_t> flat(width, height, int16_t(-321));
            Image<int16_t> blurred(width, height);
            nmbFilterGaussian5x5s16(flat.data(), width, height, blurred.data(), 1);
            ASSERT_EQ(blurred, flat) << width << " x " << height;
        }

    // Results are rounded down inside, and towards zero in the margins.
    Image<int16_t> dot(6, 6), around(6, 6);
    dot.at(0, 0) = -1;
    nmbFilterGaussian5x5s16(dot.data(), 6, 6, around.data(), 1);
    EXPECT_EQ(around.at(0, 0), 0);
    EXPECT_EQ(around.at(2, 2), -1);
}

// Checks all pixels with extreme values, where sums of 32-bit pixels wrap.
template <size_t Taps, class T>
void checkMargins(Filter<T> filter, const int32_t (&kernel)[Taps * Taps], int low, int high)
{
    const int reach = Taps / 2;
    for (const auto& [width, height] : {std::pair(11, 12), {19, 11}, {150, 61}}) {
        Image<T> src = noise<T>(uint32_t(width), uint32_t(height), low, high), dst(src.width, src.height);
        std::fill_n(src.data(), width * 3, T(high)); // gives the largest possible results
        filter(src.data(), src.width, src.height, 0, dst.data(), 0, 1);
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                uint32_t sum = 0;
                int32_t weight = 0;
                for (int v = std::max(0, y - reach); v <= std::min(height - 1, y + reach); ++v)
                    for (int u = std::max(0, x - reach); u <= std::min(width - 1, x + reach); ++u) {
                        const int32_t tap = kernel[(v - y + reach) * int(Taps) + u - x + reach];
                        sum += uint32_t(tap) * uint32_t(src.at(u, v));
                        weight += tap;
                    }
                const bool isInside = weight == 1 << 2 * (Taps - 1);
                ASSERT_EQ(dst.at(x, y), T(isInside ? int32_t(sum) >> 2 * (Taps - 1) : int32_t(sum) / weight))
                    << x << ", " << y << " of " << width << " x " << height;
            }
    }
}

TEST_P(Gaussian, FollowsItsDefinitionUpToTheBorder)
{
    const int32_t three[] = {1, 2, 1, 2, 4, 2, 1, 2, 1};
    checkMargins<3, uint8_t>(nmbFilterGaussian3x3u8_v2, three, 0, 255);
    checkMargins<5, uint8_t>(nmbFilterGaussian5x5u8_v2, knl5x5, 0, 255);
    checkMargins<5, int16_t>(nmbFilterGaussian5x5s16_v2, knl5x5, -32768, 32767);
    checkMargins<5, int32_t>(nmbFilterGaussian5x5s32_v2, knl5x5, -1000000000, 1000000000);
    checkMargins<11, uint8_t>(nmbFilterGaussian11x11u8_v2, knl11x11, 0, 255);
}

// Also when the rows of the source have gaps, a dstStride of 0 means packed rows.
TEST_P(Gaussian, PacksItsResultWhereNoStrideIsGiven)
{
    const Image<uint8_t> src = noise<uint8_t>(16, 11);
    Image<uint8_t> apart(16, 11), packed(12, 11);
    nmbFilterGaussian11x11u8_v2(src.data(), 12, 11, 16, apart.data(), 16, 1);
    nmbFilterGaussian11x11u8_v2(src.data(), 12, 11, 16, packed.data(), 0, 1);
    EXPECT_EQ(packed, Image<uint8_t>(12, 11, [&](int x, int y) { return apart.at(x, y); }));
}

TEST(Tables, FollowTheirFormulas)
{
    const int32_t five[] = {1, 4, 6, 4, 1}, eleven[] = {1, 10, 45, 120, 210, 252, 210, 120, 45, 10, 1};
    for (int i = 0; i < 25; ++i)
        EXPECT_EQ(knl5x5[i], five[i / 5] * five[i % 5]) << i;
    for (int i = 0; i < 121; ++i)
        EXPECT_EQ(knl11x11[i], eleven[i / 11] * eleven[i % 11]) << i;
    EXPECT_EQ(Shifts_Tbl[0], 0u);
    for (uint32_t n = 1; n <= 32; ++n)
        EXPECT_EQ(Shifts_Tbl[n], uint32_t(std::bit_width(n - 1))) << n;
}

TEST_P(Gaussian, RefusesNarrowImagesThatTheLibrarySmooths)
{
    CapturedLog log;
    Image<uint8_t> src = noise<uint8_t>(6, 4), dst(6, 4, uint8_t(9));
    nmbFilterGaussian3x3u8_v2(src.data(), 6, 4, 0, dst.data(), 0, 1);
    nmbFilterGaussian3x3u8(src.data(), 2, 4, dst.data(), 1);
    nmbFilterGaussian3x3u8_v2(src.data(), 1, 4, 0, dst.data(), 0, 1);
    EXPECT_EQ(dst, Image<uint8_t>(6, 4, uint8_t(9)));
    EXPECT_EQ(
        log.take(),
        (std::vector<std::string>{
            "E nimbro_lib_log: Error at nmbFilterGaussian3x3u8_v2\n",
            "E nimbro_lib_log: Error at nmbFilterGaussian3x3u8\n",
            "E nimbro_lib_log: Assertion failed @nmbFilterGaussian3x3u8_v2: src && dst && (srcWidth > 1) "
            "&& (srcHeight > 1) && (srcStride >= srcWidth) && (dstStride >= srcWidth)\n"}));

    for (uint32_t width = 2; width <= 9; ++width) {
        src = noise<uint8_t>(width, 5);
        dst = Image<uint8_t>(width, 5, uint8_t(9));
        nmb::filters::smooth3x3(src.data(), width, 5, 0, dst.data(), 0, 0);
        for (uint32_t y = 0; y < 5; ++y)
            for (uint32_t x = 0; x < width; ++x) {
                int sum = 0;
                const bool inside = x && y && x + 1 < width && y < 4;
                for (int i = 0; inside && i < 9; ++i)
                    sum += (2 - std::abs(i % 3 - 1)) * (2 - std::abs(i / 3 - 1)) *
                           src.at(x + i % 3 - 1, y + i / 3 - 1);
                ASSERT_EQ(dst.at(x, y), inside ? sum >> 4 : 9) << x << ", " << y << " of " << width;
            }
    }
}

TEST_P(Gaussian, KeepsItsOwnRulesForAccelerators)
{
    constexpr uint32_t gaussian3x3 = 212, gaussian5x5 = 215; // ids of the functions
    alignas(16) static uint8_t src[178 * 146], dst[178 * 146];
    const auto of = [&](uint32_t width, uint32_t height, uint32_t chosen) {
        return variantOf(gaussian3x3, chosen,
                         [&] { nmbFilterGaussian3x3u8_v2(src, width, height, 0, dst, 0, 0); });
    };
    EXPECT_EQ(of(176, 144, NIMBRO_IMPL_DSP), 'C');
    EXPECT_EQ(of(176, 146, NIMBRO_IMPL_DSP), 'K');
    EXPECT_EQ(of(177, 146, NIMBRO_IMPL_GPU), 'C');
    EXPECT_EQ(of(178, 146, NIMBRO_IMPL_GPU), 'G');
    // For 5x5 the DSP always needs a width that is a multiple of 8, even when the checks for accelerators are
    // switched off.
    HW_constraint_checks_enable = 0;
    const auto of5x5 = [&](uint32_t width, uint32_t chosen) {
        return variantOf(gaussian5x5, chosen, [&] { nmbFilterGaussian5x5u8(src, width, 6, dst, 0); });
    };
    EXPECT_EQ(of5x5(8, NIMBRO_IMPL_DSP), 'K');
    EXPECT_EQ(of5x5(12, NIMBRO_IMPL_DSP), 'C');
    HW_constraint_checks_enable = 1;
    EXPECT_EQ(of5x5(12, NIMBRO_IMPL_GPU), 'G');
}

} // namespace
