#include "examples/jobs/shrinkPhoto.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

TEST(Jobs, ShrinkAPhoto)
{
    // 16 columns of one colour, then another one. Their edge stays sharp when the sizes are even. Else the
    // pixel on it has the mean of the columns that it covers.
    const int left[] = {200, 100, 40}, right[] = {24, 36, 232};
    for (const uint32_t odd : {0, 1}) {
        const uint32_t width = 32 + odd, height = 20 + odd;
        std::vector<uint8_t> photo, half(3 * 16 * 10);
        for (uint32_t i = 0; i < width * height; ++i)
            for (int c = 0; c < 3; ++c)
                photo.push_back(uint8_t(i % width < 16 ? left[c] : right[c]));
        shrinkPhoto(photo.data(), width, height, half.data());
        for (size_t i = 0; i < half.size(); ++i) {
            const double covered = width / 16., end = double(i / 3 % 16 + 1) * covered;
            const double ofRight = std::clamp(end - 16, 0., covered) / covered;
            EXPECT_NEAR(half[i], left[i % 3] + (right[i % 3] - left[i % 3]) * ofRight, 1) << odd << ' ' << i;
        }
    }
}

} // namespace
