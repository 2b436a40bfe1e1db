#include "engine/editing/region.h"

#include <gtest/gtest.h>
#include <string>

using namespace TARU;

namespace {

// A map with one character for each pixel; a blank is 0.
struct Drawing {
    std::vector<std::string> rows;
    std::string bytes = [&] {
        std::string all;
        for (const std::string& row : rows)
            all += row;
        for (char& pixel : all)
            pixel = pixel == ' ' ? 0 : pixel;
        return all;
    }();

    ByteMap map()
    {
        const int32_t width = int32_t(rows[0].size());
        return {reinterpret_cast<uint8_t*>(bytes.data()), width, int32_t(rows.size()), width};
    }
};

} // namespace

TEST(Region, BorderGoesOnceAround)
{
    using Points = std::vector<Point>;
    const struct {
        Drawing drawing;
        Points border;
    } cases[] = {
        {{{"   ", "   "}}, {}},
        {{{"   ", " # "}}, {}},
        {{{" ##", " # "}}, {{1, 0}, {1, 1}, {2, 0}}},
        {{{"###", "###", "###"}}, {{0, 0}, {0, 1}, {0, 2}, {1, 2}, {2, 2}, {2, 1}, {2, 0}, {1, 0}}},
        {{{"    ", "### "}}, {{0, 1}, {1, 1}, {2, 1}, {1, 1}}},
        // Two parts that meet only in the first pixel: the border returns there once before it is complete.
        {{{" # ", "# #"}}, {{1, 0}, {0, 1}, {1, 0}, {2, 1}}},
    };
    for (auto [drawing, border] : cases)
        EXPECT_EQ(traceBorder(drawing.map()), border) << drawing.rows[0] << '\n' << drawing.rows[1];
}

TEST(Region, FillsStopAtSidesAndLeaveWhatIsEnclosed)
{
    Drawing drawing{{"  #   ", " # #  ", "#   # ", " # #  ", "  ## #", "    # "}};
    fillOutside(drawing.map(), 'o');
    EXPECT_EQ(drawing.bytes[1 * 6 + 2], 0) << "enclosed";
    floodFill(drawing.map(), {2, 1}, 'i');
    EXPECT_EQ(drawing.bytes, "oo#ooo"
                             "o#i#oo"
                             "#iii#o"
                             "o#i#oo"
                             "oo##o#"
                             "oooo#o");

    // Each bay is open at one side of the map only.
    Drawing bays{{"# #######", "# # ##   ", "### #####", "  # # ###", "### # ###"}};
    fillOutside(bays.map(), 'o');
    EXPECT_EQ(bays.bytes.find('\0'), std::string::npos);
}
