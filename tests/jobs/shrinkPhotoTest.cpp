#include "examples/jobs/shrinkPhoto.h"

#include <gtest/gtest.h>

namespace {

TEST(Jobs, ShrinkAPhoto)
{
    // Two colours side by side. Where they meet, the filter mixes them: 3/16 of the other one are in the last
    // and in the first of the halved columns.
    const int left[] = {200, 100, 40}, right[] = {24, 36, 232};
    std::vector<uint8_t> photo, half(3 * 16 * 10);
    for (int i = 0; i < 32 * 20; ++i)
        for (int c = 0; c < 3; ++c)
            photo.push_back(uint8_t(i % 32 < 16 ? left[c] : right[c]));
    shrinkPhoto(photo.data(), 32, 20, half.data());
    for (int i = 0; i < 16 * 10; ++i)
        for (int c = 0; c < 3; ++c) {
            const int x = i % 16, ofRight = x < 7 ? 0 : x == 7 ? 3 : x == 8 ? 13 : 16;
            EXPECT_NEAR(half[size_t(3 * i + c)], (left[c] * (16 - ofRight) + right[c] * ofRight) / 16., 1)
                << x;
        }
}

} // namespace
