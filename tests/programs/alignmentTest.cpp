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

    std::reverse(other.rgb.begin(), other.rgb.end());
    const Picture before = other;
    alignment(other);
    EXPECT_TRUE(other.rgb == before.rgb);
}
