#include "examples/demo/panel.h"

#include <algorithm>
#include <gtest/gtest.h>

// Some homography fits any four matches, even wrong ones: it must not be shown as an alignment.
TEST(Alignment, ShowsNoFitOfDifferentScenes)
{
    const Picture town = scene();
    Picture same = town, other = town;
    alignment(same);
    EXPECT_FALSE(same.rgb == town.rgb);

    for (uint32_t y = 0; y < Picture::height; ++y) // no turn makes a mirrored scene the same
        std::reverse(other.at(0, y), other.at(0, y) + 3 * Picture::width);
    const Picture before = other;
    alignment(other);
    EXPECT_TRUE(other.rgb == before.rgb);
}

// Fine texture at the top has more corners than their list takes.
TEST(Alignment, FindsCornersBelowFineTexture)
{
    Picture town = scene();
    for (uint32_t y = 0; y < 110; ++y)
        for (uint32_t x = 0; x < Picture::width; ++x)
            if (x % 5 < 2 && y % 5 < 2)
                town.at(x, y)[1] = uint8_t(std::min(255, town.at(x, y)[1] + 60));
    Picture aligned = town;
    alignment(aligned);
    EXPECT_FALSE(aligned.rgb == town.rgb);
}
