#include "examples/jobs/scanPage.h"
#include "tests/jobs/pictures.h"

#include <gtest/gtest.h>

namespace {

TEST(Jobs, ScanAPage)
{
    // A page full of text, with bars for letters, below a heading in thick strokes. It is photographed from
    // the side, in uneven light. Beside it are its shadow and a pen. The table's boards have dark gaps, and
    // end on the left.
    constexpr uint32_t width = 600, height = 800;
    const Grey page(width, height, [](int x, int y) {
        const bool heading = x > 60 && x < 540 && y > 40 && y < 160 && (x / 20 % 3 || y / 20 == 4);
        const bool text =
            x > 40 && x < 560 && y > 180 && y < 760 && y / 6 % 2 && (x / 4 * 7 + y / 12 * 5) % 11 > 4;
        return heading || text ? 4 : 255;
    });
    const float onTable[] = {240, 60, 940, 90, 1000, 940, 140, 880},
                onPage[] = {0, 0, width - 1, 0, width - 1, height - 1, 0, height - 1};
    float toPage[9];
    nmbGetPerspectiveTransformf32(onTable, onPage, toPage);
    Grey photo(1200, 1000);
    nmbWarpPerspectiveu8_v2(page.data(), width, height, 0, photo.data(), photo.width, photo.height, 0,
                            toPage);
    const Grey lit = photo; // 0 where the page isn't
    for (uint32_t y = 0; y < photo.height; ++y)
        for (uint32_t x = 0; x < photo.width; ++x) {
            const bool pen = x > 1060 && x < 1075 && y > 300 && y < 700;
            const bool shadow = x >= 12 && y >= 12 && lit.at(x - 12, y - 12);
            const bool dark = 20 * x + y < 1200 || (x + 20 * y) % 2600 < 200; // floor, gaps
            const uint32_t ground = dark ? 20 : shadow ? 50 : 100;
            const uint32_t level = pen ? 220 : lit.at(x, y) ? 30 + lit.at(x, y) * 3 / 4 : ground;
            photo.at(x, y) = uint8_t(level * (2000 - x) / 2000);
        }

    Grey scan(width, height);
    ASSERT_TRUE(scanPage(photo.data(), photo.width, photo.height, scan.data(), width, height));
    EXPECT_LT(meanDifference(scan, page, 4), 255 * 0.06);
    for (uint32_t i = 0; i < width; ++i)
        EXPECT_EQ(scan.at(i, 0) + scan.at(i, height - 1), 2 * 255) << "the ground shows at column " << i;
    EXPECT_FALSE(scanPage(Grey(512, 480, 99).data(), 512, 480, scan.data(), width, height));
}

} // namespace
