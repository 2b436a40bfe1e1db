#include "examples/jobs/scanPage.h"
#include "tests/jobs/pictures.h"

#include <gtest/gtest.h>

namespace {

TEST(Jobs, ScanAPage)
{
    // A page with bars for letters, photographed from the side and in uneven light.
    const Grey page(240, 320, [](int x, int y) {
        const bool word =
            x > 30 && x < 210 && y > 40 && y < 280 && y / 8 % 2 && (x / 4 * 7 + y / 16 * 5) % 11 > 3;
        return word ? 0 : 255;
    });
    const float onTable[] = {120, 60, 400, 90, 430, 440, 80, 400},
                onPage[] = {0, 0, 239, 0, 239, 319, 0, 319};
    float toPage[9];
    nmbGetPerspectiveTransformf32(onTable, onPage, toPage);
    Grey photo(512, 480);
    nmbWarpPerspectiveu8_v2(page.data(), 240, 320, 0, photo.data(), 512, 480, 0, toPage);
    for (uint32_t y = 0; y < photo.height; ++y)
        for (uint32_t x = 0; x < photo.width; ++x)
            photo.at(x, y) = uint8_t((30 + photo.at(x, y) * 3 / 4) * (1000 - x) / 1000);

    Grey scan(240, 320);
    ASSERT_TRUE(scanPage(photo.data(), 512, 480, scan.data(), 240, 320));
    EXPECT_LT(meanDifference(scan, page, 4), 255 * 0.05);
    EXPECT_FALSE(scanPage(Grey(512, 480, 99).data(), 512, 480, scan.data(), 240, 320));
}

} // namespace
