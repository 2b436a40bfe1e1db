#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/images.h"

#include <array>
#include <cmath>

namespace {

using Bytes = std::vector<uint8_t>;

using MeanShift = BothVariants;
IN_BOTH_VARIANTS(MeanShift);

constexpr uint32_t side = 120;

// An ellipse around (60, 55) with semi-axes of 30 and 10 pixels, its longer axis at 30 degrees to the rows.
template <class T>
std::vector<T> ellipse()
{
    std::vector<T> image(side * side);
    const double c = std::cos(M_PI / 6), s = std::sin(M_PI / 6);
    for (uint32_t y = 0; y < side; ++y)
        for (uint32_t x = 0; x < side; ++x) {
            const double u = x - 60.0, v = y - 55.0;
            const double along = (u * c + v * s) / 30, across = (v * c - u * s) / 10;
            image[y * side + x] = T(along * along + across * across < 1 ? 100 : 0);
        }
    return image;
}

template <class T, class Shift, class Track>
void findEllipse(Shift shift, Track track)
{
    const std::vector<T> image = ellipse<T>();
    nmbRect window = {70, 40, 50, 40};
    EXPECT_LT(shift(image.data(), side, side, 0, &window, 50, 1), 50u);
    EXPECT_NEAR(window.x + 25, 60, 2);
    EXPECT_NEAR(window.y + 20, 55, 2);

    nmbOrientedBox box;
    EXPECT_GE(track(image.data(), side, side, 0, &window, 50, 1, &box), 0);
    EXPECT_NEAR(box.centerX, 60, 1);
    EXPECT_NEAR(box.centerY, 55, 1);
    EXPECT_NEAR(box.height, 60, 2);
    EXPECT_NEAR(box.width, 20, 2);
    EXPECT_NEAR(box.angle, 120, 2);
}

TEST_P(MeanShift, FindsAnEllipse)
{
    findEllipse<uint8_t>(nmbMeanShiftu8, nmbConAdaTracku8);
    findEllipse<int32_t>(nmbMeanShifts32, nmbConAdaTracks32);
    findEllipse<float>(nmbMeanShiftf32, nmbConAdaTrackf32);
}

TEST_P(MeanShift, EndsWhereTheBarIs)
{
    struct Case {
        nmbRect bar, window;
        float epsilon;
        uint32_t most, steps;
        std::array<int32_t, 4> found;
    };
    const auto show = [](const nmbRect& r) { return std::array{r.x, r.y, r.width, r.height}; };
    const auto draw = [](const nmbRect& bar) {
        return Image<uint8_t>(100, 80, [&](int x, int y) {
            return x >= bar.x && x < bar.x + bar.width && y >= bar.y && y < bar.y + bar.height ? 200 : 0;
        });
    };
    for (const Case& c : {Case{{50, 20, 10, 40}, {40, 20, 30, 31}, 1, 20, 20, {40, 19, 30, 31}},
                          Case{{80, 70, 20, 10}, {75, 60, 20, 15}, 1, 20, 4, {79, 69, 20, 11}},
                          Case{{30, 30, 40, 10}, {20, 10, 30, 30}, 2, 20, 2, {28, 20, 30, 30}},
                          Case{{45, 30, 5, 5}, {40, 26, 15, 14}, 1, 5, 5, {39, 25, 15, 14}}}) {
        nmbRect window = c.window;
        EXPECT_EQ(nmbMeanShiftu8(draw(c.bar).data(), 100, 80, 0, &window, c.most, c.epsilon), c.steps);
        EXPECT_EQ(show(window), c.found);
    }

    struct Fit {
        nmbRect bar, window;
        std::array<int32_t, 4> found;
        std::array<int32_t, 5> box;
    };
    for (const Fit& c : {Fit{{50, 20, 10, 40}, {40, 20, 30, 31}, {49, 16, 13, 48}, {55, 40, 11, 46, 0}},
                         Fit{{80, 70, 20, 10}, {75, 60, 20, 15}, {80, 70, 20, 10}, {90, 75, 11, 23, 90}}}) {
        nmbRect window = c.window;
        nmbOrientedBox box;
        nmbConAdaTracku8(draw(c.bar).data(), 100, 80, 0, &window, 20, 1, &box);
        EXPECT_EQ(show(window), c.found);
        EXPECT_EQ((std::array{box.centerX, box.centerY, box.width, box.height, box.angle}), c.box);
    }
}

TEST_P(MeanShift, StaysWithinTheImage)
{
    const Bytes image = ellipse<uint8_t>(), empty(side * side);
    nmbOrientedBox box = {1, 2, 3, 4, 5};
    const auto expectWindow = [](const nmbRect& window, const std::vector<int32_t>& expected) {
        EXPECT_EQ((std::vector{window.x, window.y, window.width, window.height}), expected);
    };

    nmbRect window = {500, -7, 40, 0};
    EXPECT_EQ(nmbMeanShiftu8(empty.data(), side, side, 0, &window, 5, 1), 0u);
    expectWindow(window, {side - 1, 0, 1, 1});

    window = {500, -7, 40, 10};
    EXPECT_EQ(nmbMeanShiftu8(image.data(), side, side, 0, &window, 0, 1), 0u);
    expectWindow(window, {500, -7, 40, 10});
    EXPECT_EQ(nmbConAdaTracku8(image.data(), side, side, 0, &window, 0, 1, &box), -1);
    expectWindow(window, {side - 11, 0, 11, 30});
    EXPECT_EQ(box.angle, 5);

    // Positive and negative weights that nearly cancel have their centre far outside the image.
    const float opposite[] = {1e6f, 0, 0, 0, -1e6f, 0, 0, 0, 1e-6f};
    window = {0, 0, 3, 3};
    EXPECT_EQ(nmbMeanShiftf32(opposite, 3, 3, 0, &window, 5, 1), 5u);
    expectWindow(window, {0, 0, 3, 3});

    EXPECT_EQ(nmbMeanShiftu8(image.data(), 0, 0, 0, &window, 5, 1), 0u);
    const std::vector<int32_t> numbers(20 * 20, 1);
    window = {0, 0, 9, 5};
    EXPECT_EQ(nmbMeanShifts32(numbers.data(), 20, 20, 40, &window, 5, 1), 0u) << "a stride in pixels";
    expectWindow(window, {0, 0, 9, 5});
    EXPECT_EQ(nmbConAdaTracku8(image.data(), 0, 5, 0, &window, 5, 1, &box), -1);
    EXPECT_EQ(nmbConAdaTracku8(image.data(), side, side, 0, &window, 5, 1, nullptr), 0);
}

} // namespace
