/*
 * Runs ImageRemoval on small synthetic pictures and compares the result with what the pictures
 * should hold under the marks. Typically a test draws a whole picture from a formula, paints an
 * object over part of it, marks the same area green in a mask and calls Run or Run_Async. Some
 * tests demand the exact bytes, others allow a tolerance or a number of wrong pixels. Tests that
 * record callbacks destroy the Instance before they read what was reported. The last ones replace
 * the DSP's functions and its memory with fakes that count and limit their use.
 */
#include "taru/imageRemoval.h"
#include "engine/base/dsp.h"
#include "engine/removal/patchMatch.h"
#include "taru/context.h"
#include "tests/engine/deviceHeap.h"
#include "tests/engine/owned.h"
#include "tests/fakes.h"
#include "tests/images.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <functional>
#include <future>
#include <memory>
#include <thread>

using namespace TARU;

namespace {

constexpr uint32_t green = 0x00FF00, red = 0x0000FF;

// Colours are numbers with channel 0 in the lowest byte.
struct Picture : _Image {
    // Includes the padding at the row ends, so comparing two of these vectors also detects writes
    // beyond a row's last pixel.
    std::vector<uint8_t> bytes;

    // Every byte starts as 77, in masks too. That grey isn't the green of a mark, so a mask needs
    // only its marked areas filled in.
    Picture(uint32_t width, uint32_t height, uint32_t padding = 0)
        : _Image{nullptr, {width, height, 4 * width + padding, {}, {}}, TARU_COLOR_FOUR_CHANNELS, 4},
          bytes(size_t(dimension.stride) * height, 77)
    {
        data = bytes.data();
    }
    // The copied _Image still points at the other picture's pixels, so data must be set to this
    // object's own vector. Otherwise, filling a copy would change the original that the test
    // compares it with.
    Picture(const Picture& other) : _Image(other), bytes(other.bytes) { data = bytes.data(); }

    // Returns a reference to allow chains such as Picture(8, 6).draw(plain). Initialise a Picture
    // from such a chain, which copies it, and not a reference, because the temporary dies at the
    // end of the statement.
    Picture& draw(const std::function<uint32_t(uint32_t x, uint32_t y)>& colourAt)
    {
        return fill(0, 0, dimension.width, dimension.height, colourAt);
    }
    Picture& fill(uint32_t left, uint32_t top, uint32_t width, uint32_t height,
                  const std::function<uint32_t(uint32_t x, uint32_t y)>& colourAt)
    {
        // Nothing is clipped, so the area must lie inside the picture. Padding is skipped and
        // keeps its 77s. The shift by 8 * c selects a channel: red, 0x0000FF, gives the bytes 255,
        // 0, 0, 0.
        for (uint32_t y = top; y < top + height; ++y)
            for (uint32_t x = left; x < left + width; ++x)
                for (int c = 0; c < 4; ++c)
                    data[y * dimension.stride + 4 * x + c] = uint8_t(colourAt(x, y) >> 8 * c);
        return *this;
    }
    Picture& fill(uint32_t left, uint32_t top, uint32_t width, uint32_t height, uint32_t colour)
    {
        return fill(left, top, width, height, [=](uint32_t, uint32_t) { return colour; });
    }
};

// Squares of 8 pixels, in a pattern that repeats every 16. The fourth channel is 0x12 throughout,
// a value that neither clearing nor filling it would produce.
uint32_t checks(uint32_t x, uint32_t y)
{
    return 0x12000000 + ((x / 8 + y / 8) % 2 ? 0x30C0A0 : 0xE02040);
}
// Repeats every 12 columns, 5 dark and 7 light. The fourth channel changes with them between 255
// and 0.
uint32_t stripes(uint32_t x, uint32_t)
{
    return x % 12 < 5 ? 0xFF404040 : 0x00F0D0B0;
}
uint32_t plain(uint32_t, uint32_t)
{
    return 0xFF6496C8;
}

struct Instance {
    // Declared before removal, which is created with it. Members are destroyed in reverse order,
    // so the context outlives its user.
    Owned<Context> context;
    Owned<ImageRemoval> removal;

    explicit Instance(ImageRemoval::Callback callback = nullptr, void* userData = nullptr,
                      OperationMode mode = TARU_MODE_DEFAULT)
        : context(Context::newInstance(mode)),
          removal(ImageRemoval::newInstance(context.get(), callback, userData))
    {
    }
    ImageRemoval* operator->() const { return removal.get(); }
};

// Compares all bytes, so the fourth channel and the picture's 12 bytes of padding per row must
// survive too. For this reason the object takes over the texture's fourth channel and differs only
// in colour. The mask has no padding, which makes the strides differ: 812 and 800 bytes.
void expectGone(ImageRemoval& removal, uint32_t (*texture)(uint32_t, uint32_t), uint32_t size = 31)
{
    const Picture whole = Picture(200, 160, 12).draw(texture);
    Picture picture = whole, mask(200, 160);
    picture.fill(60, 40, size, size,
                 [&](uint32_t x, uint32_t y) { return (texture(x, y) & 0xFF000000) + red; });
    mask.fill(60, 40, size, size, green);
    mask.fill(3, 150, 1, 1, green); // a hole of one pixel, which vanishes on coarser levels
    EXPECT_EQ(removal.Run(&picture, &mask, nullptr, 0), TARU_SUCCESS);
    EXPECT_EQ(picture.bytes, whole.bytes);
}

// Noise on a gradient: no patch occurs twice.
Picture landscape(uint32_t width, uint32_t height)
{
    const Image<uint8_t> grain = noise<uint8_t>(width, height, 0, 40);
    return Picture(width, height).draw([&](uint32_t x, uint32_t y) {
        return (grain.at(x, y) + y) * 0x010101 + (x * 150 / width << 8);
    });
}

} // namespace

TEST(ImageRemoval, RestoresTexturesExactly)
{
    const Instance instance;
    for (const auto texture : {checks, stripes, plain})
        expectGone(*instance.removal, texture);
}

// In one case the searched part of the picture is more than 512 pixels wide. In the others the hole reaches
// the picture's end, and the size isn't divisible by the scale of the coarsest level.
TEST(ImageRemoval, RestoresTexturesBesideLargeHoles)
{
    const Instance instance;
    const struct {
        uint32_t width, height, left, top, holeWidth, holeHeight;
        uint32_t (*texture)(uint32_t, uint32_t);
    } cases[] = {{700, 90, 250, 30, 190, 30, stripes},
                 {133, 150, 33, 25, 100, 100, checks},
                 {150, 133, 25, 33, 100, 100, checks}};
    for (const auto& [width, height, left, top, holeWidth, holeHeight, texture] : cases) {
        const Picture whole = Picture(width, height).draw(texture);
        Picture picture = whole, mask(width, height);
        picture.fill(left, top, holeWidth, holeHeight, red);
        mask.fill(left, top, holeWidth, holeHeight, green);
        EXPECT_EQ(instance->Run(&picture, &mask, nullptr, 0), TARU_SUCCESS);
        // Painting with red has also set the fourth channel to 0, so only the three colours are
        // compared. Counting the wrong bytes gives one short message for each picture.
        int wrong = 0;
        for (size_t i = 0; i < whole.bytes.size(); ++i)
            wrong += i % 4 < 3 && picture.bytes[i] != whole.bytes[i];
        EXPECT_EQ(wrong, 0) << width;
    }
}

// A difference in light around the hole fades out towards its inside. A larger difference is due to another
// object and has no effect.
TEST(ImageRemoval, FadesOtherLightIntoTheHole)
{
    constexpr int size = 64, first = 20, last = 39;
    // Without a margin, true in the hole, whose rows and columns 20 to 39 are both inclusive. A
    // margin adds a frame of that width around it.
    const auto within = [=](int x, int y, int margin) {
        return std::min(x, y) >= first - margin && std::max(x, y) <= last + margin;
    };
    Picture mask(size, size);
    mask.draw([&](int x, int y) { return within(x, y, 0) ? green : 0; });
    const Instance instance;
    for (const int channel : {0, 2})
        for (const int more : {-60, -40, 25, 40, 41}) {
            Picture picture(size, size);
            picture.draw([&](int x, int y) {
                // Known pixels are 100 in each channel, and a frame of 3 pixels around the hole
                // gets `more` in one channel. The sum stays between 40 and 141, so nothing carries
                // into or borrows from the next channel.
                return within(x, y, 0) ? red : 0x646464 + (within(x, y, 3) ? more * (1 << 8 * channel) : 0);
            });
            ASSERT_EQ(instance->Run(&picture, &mask, nullptr, 0), TARU_SUCCESS);
            for (int y = first; y <= last; ++y)
                for (int x = first; x <= last; ++x) {
                    // Distance is 1 at the hole's outermost pixels and 10 at its centre. With more
                    // = 40, the part at distance 1 is 0.980 and the expected value int(139.23) =
                    // 139. At distance 10 the part is 0.135 and the value 105.
                    const int distance = std::min({x - first, y - first, last - x, last - y}) + 1;
                    const double part = std::exp(-0.02 * distance * distance);
                    // A difference of 40 is the largest that still counts as light. With 41 or -60
                    // the hole must be filled with plain 100.
                    const bool isLight = std::abs(more) <= 40 && part >= 0.01;
                    for (int c = 0; c < 3; ++c)
                        ASSERT_EQ(picture.data[4 * (y * size + x) + c],
                                  isLight && c == channel ? int(100.02 + more * part) : 100)
                            << more << " in " << channel << ": " << x << ", " << y;
                }
        }

    // Near white and near black, colours must saturate.
    for (const bool isDark : {false, true}) {
        // Mirrors the values, so that one pattern tests the upper limit and, inverted, the lower
        // one.
        const auto invert = [=](int value) { return uint32_t(isDark ? 255 - value : value); };
        Picture picture(size, size);
        picture.draw([&](int x, int y) {
            const bool isBright = x % 8 < 4;
            return invert(within(x, y, 3) ? isBright ? 255 : 240 : isBright ? 250 : 200) * 0x010101;
        });
        ASSERT_EQ(instance->Run(&picture, &mask, nullptr, 0), TARU_SUCCESS);
        // The frame is up to 40 levels brighter than the stripes it covers (240 against 200).
        // Added to a copied 250 this makes 290, which would wrap to 34 in a byte and fall below
        // the 150 demanded here.
        for (int y = first; y <= last; ++y)
            for (int x = first; x <= last; ++x)
                ASSERT_GE(invert(picture.data[4 * (y * size + x)]), 150u) << x << ", " << y;
    }
}

// A hole in the lower right corner: beside it the light is 20 levels brighter.
TEST(ImageRemoval, FadesOtherLightUpToThePicturesEdges)
{
    constexpr uint32_t size = 63, first = 40;
    Picture picture(size, size), mask(size, size);
    // The strips of 3 pixels along the hole's left and upper sides are 120, and the area beyond
    // them is 100.
    picture.draw([](uint32_t x, uint32_t y) { return std::min(x, y) < first - 3 ? 0x646464 : 0x787878; });
    picture.fill(first, first, size - first, size - first, red);
    mask.fill(first, first, size - first, size - first, green);
    ASSERT_EQ(Instance()->Run(&picture, &mask, nullptr, 0), TARU_SUCCESS);
    const auto at = [&](uint32_t x, uint32_t y) { return picture.data[4 * (y * size + x)]; };
    // The hole's lower left pixel touches known pixels on its left, so it must take on most of the
    // 20 levels although it lies at the picture's end.
    EXPECT_GT(at(first, size - 1), 115);
    // No light comes in from the picture's end. If that counted as a border of the hole, the last
    // column would be at distance 1 and the one before it at 2, and they would differ: 119 and
    // 118.
    for (uint32_t i = first; i < size; ++i) {
        EXPECT_EQ(at(size - 1, i), at(size - 2, i)) << "row " << i;
        EXPECT_EQ(at(i, size - 1), at(i, size - 2)) << "column " << i;
    }
}

// A dark strip, like a wooded shore between sky and water, must go on through the hole.
TEST(ImageRemoval, ContinuesWhatCrossesTheHole)
{
    constexpr int size = 240, middle = size / 2, radius = 40;
    const auto isInside = [=](int x, int y) { return std::hypot(x - middle, y - middle) < radius; };
    const Picture mask = Picture(size, size).draw([&](int x, int y) { return isInside(x, y) ? green : 0; });
    const Instance instance;
    int wrong = 0;
    for (int variant = 0; variant < 4; ++variant) {
        // The variants differ in the strip's height, from 20 to 35 rows, and in the phase of its
        // waves, so the result doesn't hang on one arrangement.
        const int height = 20 + 5 * variant, shift = 37 * variant;
        const auto brightness = [=](int x, int y) {
            const double top = middle - height / 2 - 0.06 * (x - middle) + 2 * std::sin((x + shift) * 0.2);
            if (y < top)
                return int(190 - 0.35 * (top - y));
            // Values in the strip lie between 46 and 74, so two of its pixels differ by at most
            // 28.
            if (y < middle + height / 2)
                return int(60 + 14 * std::sin((x + shift) * 0.5) * std::cos(y * 0.4));
            return int(165 - 0.4 * (y - middle) + 6 * std::sin(y * 0.7 + x * 0.1));
        };
        Picture picture(size, size);
        picture.draw([&](int x, int y) { return isInside(x, y) ? red : brightness(x, y) * 0x010101; });
        // Run takes a non-const mask. This one is a const object, so the cast relies on Run only
        // reading it.
        EXPECT_EQ(instance->Run(&picture, const_cast<Picture*>(&mask), nullptr, 0), TARU_SUCCESS);
        // A tolerance of 30 accepts texture from another place in the strip, but not the much
        // lighter areas above or below it. The loops cover the whole picture, so changes to known
        // pixels count as wrong too.
        for (int y = 0; y < size; ++y)
            for (int x = 0; x < size; ++x)
                wrong += std::abs(picture.data[4 * (y * size + x)] - brightness(x, y)) > 30;
    }
    EXPECT_LT(wrong, 2400); // wrong pixels, of some 20000 in four holes
}

TEST(ImageRemoval, LeavesNothingOfAnObjectAtTheEdge)
{
    const Instance instance;
    // A size that isn't divisible by the scale of the coarsest level.
    const Picture whole = Picture(203, 157).draw(plain);
    // The object ends at the picture's last row (126 + 31 = 157) and lies in the left corner, then
    // in the right one (172 + 31 = 203).
    for (const uint32_t left : {0u, 172u}) {
        Picture picture = whole, mask(203, 157);
        picture.fill(left, 126, 31, 31, 0xFF0000FF);
        mask.fill(left, 126, 31, 31, green);
        EXPECT_EQ(instance->Run(&picture, &mask, nullptr, 0), TARU_SUCCESS);
        EXPECT_EQ(picture.bytes, whole.bytes);
    }
    // The object leaves only a frame of 3 pixels, too narrow for a patch to copy. On the coarser levels,
    // pixels that are averages of the frame and a little of the object still count as known, and bring in
    // some of its colour.
    Picture picture = whole, mask(203, 157);
    picture.fill(3, 3, 197, 151, 0xFF0000FF);
    mask.fill(3, 3, 197, 151, green);
    EXPECT_EQ(instance->Run(&picture, &mask, nullptr, 0), TARU_SUCCESS);
    // The object's colour differs from the plain one by 55, 150 and 100 in the three channels. A
    // tolerance of 20 therefore admits a slight tint, but not the object itself.
    for (size_t i = 0; i < picture.bytes.size(); ++i)
        ASSERT_NEAR(picture.bytes[i], whole.bytes[i], 20) << i / 4 % 203 << ", " << i / 4 / 203;
}

TEST(ImageRemoval, ContinuesStripesToThePicturesEdges)
{
    const Instance instance;
    constexpr uint32_t width = 90, height = 70, size = 6;
    const struct {
        int x, y;
    } slopes[] = {{1, 0}, {0, 1}, {1, 1}};
    for (const auto& slope : slopes) {
        const Picture whole = Picture(width, height).draw([=](uint32_t x, uint32_t y) {
            return (x * slope.x + y * slope.y) % 12 < 5 ? 0x404040 : 0xF0D0B0;
        });
        // Nine positions: the four corners, the middle of each edge and the middle of the picture.
        // With top = 64, the hole's last row is 69, which is also the picture's last.
        for (const uint32_t top : {0u, 31u, height - size})
            for (const uint32_t left : {0u, 41u, width - size}) {
                Picture picture = whole, mask(width, height, 20);
                picture.fill(left, top, size, size, red);
                mask.fill(left, top, size, size, green);
                ASSERT_EQ(instance->Run(&picture, &mask, nullptr, 0), TARU_SUCCESS);
                // i / 4 is a pixel's index only because this picture has no padding. The mask has
                // 20 bytes of it per row, so an implementation that used one stride for both would
                // fail.
                for (size_t i = 0; i < picture.bytes.size(); ++i)
                    if (i % 4 < 3)
                        ASSERT_EQ(picture.bytes[i], whole.bytes[i])
                            << left << ", " << top << ": " << i / 4 % width << ", " << i / 4 / width;
            }
    }
}

// Every third column is marked, so there is no unmarked patch to copy. The marks have so many neighbours
// (over 20000) that the mean colour for a pixel is computed only from those at most 16 rows away.
TEST(ImageRemoval, RemovesLinesAllOverAPicture)
{
    constexpr uint32_t size = 180;
    const auto isLine = [](uint32_t x) { return x % 3 == 1; };
    // Colours change slowly: 16 rows make a difference of 4 levels, half of the tolerance below.
    // The highest value, 20 + 89 + 89 = 198 in channel 1, fits into a byte, so nothing carries
    // into channel 2.
    const auto smooth = [](uint32_t x, uint32_t y) { return 0x010101 * (20 + (x + y) / 4) + (x / 2 << 8); };
    Picture picture(size, size), mask(size, size);
    picture.draw([&](uint32_t x, uint32_t y) { return isLine(x) ? red : smooth(x, y); });
    mask.draw([&](uint32_t x, uint32_t) { return isLine(x) ? green : 0; });
    ASSERT_EQ(Instance()->Run(&picture, &mask, nullptr, 0), TARU_SUCCESS);
    for (uint32_t y = 0; y < size; ++y)
        for (uint32_t x = 0; x < size; ++x)
            for (int c = 0; c < 3; ++c)
                ASSERT_NEAR(picture.data[4 * (y * size + x) + c], int(smooth(x, y) >> 8 * c & 255), 8)
                    << x << ", " << y;
}

TEST(ImageRemoval, LeavesPicturesAloneWhereThereIsNothingToDo)
{
    const Instance instance;
    // A mark must have the exact colour: green + 1 has a 1 in channel 0 and marks nothing. When
    // everything is marked, no known pixel is left to copy from, and Run must still succeed and
    // change nothing.
    for (const auto& [width, height] : {std::pair{90u, 70u}, {1u, 1u}, {3u, 50u}, {9u, 9u}})
        for (const uint32_t colour : {green + 1, green}) { // nothing is marked, or everything
            const Picture before = landscape(width, height);
            Picture picture = before, mask(width, height);
            mask.fill(0, 0, width, height, colour);
            EXPECT_EQ(instance->Run(&picture, &mask, nullptr, 0), TARU_SUCCESS);
            EXPECT_EQ(picture.bytes, before.bytes) << width << " x " << height;
        }
}

TEST(ImageRemoval, KeepsAPlainColourWhereLittleIsLeft)
{
    const Instance instance;
    // right and bottom are the first column and row behind the hole. In the first case, columns 7
    // to 46 are marked, which leaves 7 known pixels on the left and 2 on the right.
    const struct {
        uint32_t width, height, left, top, right, bottom;
    } cases[] = {
        {49, 1, 7, 0, 47, 1},      {49, 6, 7, 3, 47, 4},      {49, 15, 7, 7, 47, 8}, // no patch to copy
        {60, 60, 0, 12, 60, 60},   // patches to copy only on the finer level
        {400, 40, 10, 0, 400, 40}, // few patches, in a narrow strip
        {400, 40, 0, 0, 390, 40},  {40, 400, 0, 10, 40, 400}, {40, 400, 0, 0, 40, 390},
    };
    for (const auto& [width, height, left, top, right, bottom] : cases) {
        const Picture whole = Picture(width, height).draw(plain);
        Picture picture = whole, mask(width, height);
        // Black, but with the fourth channel of the plain colour, so that whole vectors can be
        // compared.
        picture.fill(left, top, right - left, bottom - top, plain(0, 0) & 0xFF000000);
        mask.fill(left, top, right - left, bottom - top, green);
        EXPECT_EQ(instance->Run(&picture, &mask, nullptr, 0), TARU_SUCCESS);
        EXPECT_EQ(picture.bytes, whole.bytes) << width << " x " << height;
    }
}

TEST(ImageRemoval, GivesTheSameResultInEveryRun)
{
    const auto result = [](const Instance& instance) {
        Picture picture = landscape(150, 130), mask(150, 130);
        mask.fill(40, 30, 50, 70, green);
        EXPECT_EQ(instance->Run(&picture, &mask, nullptr, 0), TARU_SUCCESS);
        return picture.bytes;
    };
    const Instance instance;
    const std::vector<uint8_t> expected = result(instance);
    // The destructor of a future from std::async waits for its task. This vector is destroyed
    // before expected and instance, so both outlive the threads that use them.
    std::vector<std::future<void>> others;
    for (int i = 0; i < 2; ++i)
        others.push_back(std::async(std::launch::async, [&, i] {
            // One thread uses the instance that has already run, the other a new one. The result
            // may depend neither on earlier runs nor on a run at the same time.
            const Instance own;
            EXPECT_EQ(result(i ? own : instance), expected);
        }));
}

TEST(ImageRemoval, KeepsBothChangesOfTwoRequestsAndReportsThem)
{
    struct Report {
        int status;
        unsigned processed;
        _Image* image;
        void* requestUserData;
    };
    std::vector<Report> reports;
    const Picture whole = Picture(200, 160).draw(checks);
    Picture picture = whole, first(200, 160), second(200, 160);
    first.fill(40, 40, 30, 30, green);
    second.fill(110, 50, 30, 30, green);
    // Unmarked mask bytes are 77 and green has 0 in channel 0, so a zero there means a marked
    // pixel. In the picture such a pixel loses channels 0 and 1 but keeps the fourth, which is
    // compared as well.
    for (const Picture* mask : {&first, &second})
        for (size_t i = 0; i < mask->bytes.size(); i += 4)
            if (!mask->bytes[i])
                picture.bytes[i] = picture.bytes[i + 1] = 0;
    {
        // The instance lives only in this block, and its end must see both requests finished: the
        // checks below read picture and reports without a lock. reports is declared outside, so it
        // outlives the callbacks that append to it.
        const Instance instance(
            [](int status, unsigned processed, _Image* image, _Rect rect, void* userData,
               void* requestUserData) {
                EXPECT_EQ(rect.width | rect.height | rect.x | rect.y, 0);
                static_cast<std::vector<Report>*>(userData)->push_back(
                    {status, processed, image, requestUserData});
            },
            &reports);
        // Both requests change the same picture. The second must keep what the first has filled
        // in, and not write back pixels from before it.
        EXPECT_EQ(instance->Run_Async(&picture, &first, 0, &first), TARU_SUCCESS);
        EXPECT_EQ(instance->Run_Async(&picture, &second, 1000, &second), TARU_SUCCESS);
    }
    EXPECT_EQ(picture.bytes, whole.bytes);
    ASSERT_EQ(reports.size(), 2u);
    for (const Report& report : reports) {
        EXPECT_EQ(report.status, 0);
        EXPECT_EQ(report.processed, 1u);
        EXPECT_EQ(report.image, &picture);
        EXPECT_EQ(report.requestUserData, &report == &reports[0] ? &first : &second);
    }
}

TEST(ImageRemoval, RefusesWhatItCannotDo)
{
    CapturedLog log("E TARU: TARU::ImageRemoval::");
    const auto ignore = [](int, unsigned, _Image*, _Rect, void*, void*) {};
    const Instance instance(ignore), synchronous;
    // Each of the others differs from `good` in one property, so a case can be refused for one
    // reason only. A stride of 31 is one byte too short for 8 pixels.
    const Picture good(8, 6), sevenWide(7, 6), fiveHigh(8, 5);
    Picture threeChannels = good, otherFormat = good, narrow = good;
    narrow.dimension.stride = 4 * 8 - 1;
    threeChannels.channels = 3;
    otherFormat.format = TARU_COLOR_LUMA;
    const struct {
        const Picture *image, *mask;
        Status status;
        const char* message;
    } cases[] = {
        {nullptr, &good, TARU_ERROR_INVALID_PARAM, "Invalid parameter 'pImage'"},
        {&otherFormat, &good, TARU_ERROR_UNSUPPORTED, "Unsupported Color Format on 'pImage'"},
        {&threeChannels, &good, TARU_ERROR_UNSUPPORTED,
         "Unsupported 'Num-Channels' on 'pImage'. Supports only 4-channel"},
        {&narrow, &good, TARU_ERROR_INVALID_PARAM, "Invalid parameter 'pImage'"},
        {&good, &narrow, TARU_ERROR_INVALID_PARAM, "Invalid parameter 'pMask'"},
        {&good, nullptr, TARU_ERROR_INVALID_PARAM, "Invalid parameter 'pMask'"},
        {&good, &otherFormat, TARU_ERROR_UNSUPPORTED, "Unsupported Color Format on 'pMask'"},
        {&good, &threeChannels, TARU_ERROR_UNSUPPORTED,
         "Unsupported 'Num-Channels' on 'pMask'. Supports only 4-channel"},
        {&good, &sevenWide, TARU_ERROR_IRC_SIZE, "Dimensions of pObject and pMask should match"},
        {&good, &fiveHigh, TARU_ERROR_IRC_SIZE, "Dimensions of pObject and pMask should match"},
    };
    for (const auto& test : cases) {
        _Image* const image = const_cast<Picture*>(test.image);
        _Image* const mask = const_cast<Picture*>(test.mask);
        // Both calls must refuse at once, without waiting for a callback. The log names Run in
        // either case, hence two equal messages.
        EXPECT_EQ(instance->Run(image, mask, nullptr, 0), test.status);
        EXPECT_EQ(instance->Run_Async(image, mask, 0, nullptr), test.status);
        EXPECT_EQ(log.take(), std::vector<std::string>(2, std::string("Run - ") + test.message));
    }
    // The images are null too, but the missing callback must be found first.
    EXPECT_EQ(synchronous->Run_Async(nullptr, nullptr, 0, nullptr), TARU_ERROR_NO_CALLBACK);
    EXPECT_EQ(log.take().at(0),
              "Run_Async - Async function cannot be called without 'cbFunc' being registered");
    EXPECT_EQ(ImageRemoval::newInstance(nullptr, nullptr, nullptr), nullptr);
    EXPECT_EQ(log.take().at(0), "newInstance - Invalid parameter 'pTaruContext'");
}

// The part of the picture that contains both marks is wider than 32767 pixels, which is the limit.
TEST(ImageRemoval, ReportsAFailureAndLeavesThePictureAlone)
{
    Picture picture(33000, 12), mask(33000, 12);
    // Columns 5 to 32990 are 32986 pixels, 219 more than the limit.
    mask.fill(5, 4, 1, 1, green).fill(32990, 4, 1, 1, green);
    const std::vector<uint8_t> before = picture.bytes;
    int reported = 0;
    {
        CapturedLog log;
        const Instance instance([](int status, unsigned, _Image*, _Rect, void* reported,
                                   void*) { *static_cast<int*>(reported) = status; },
                                &reported);
        // Run returns the failure itself. Run_Async returns once the request is accepted, so it
        // gives success and the failure arrives through the callback.
        EXPECT_EQ(instance->Run(&picture, &mask, nullptr, 0), TARU_ERROR_UNSUPPORTED);
        EXPECT_EQ(instance->Run_Async(&picture, &mask, 0, nullptr), TARU_SUCCESS);
    }
    EXPECT_EQ(reported, int(TARU_ERROR_UNSUPPORTED));
    EXPECT_EQ(picture.bytes, before);
}

// The one that is being reported doesn't count: a callback can always make the next request.
TEST(ImageRemoval, TakesFiveRequestsAtATime)
{
    struct Client {
        ImageRemoval* removal = nullptr;
        Picture picture{8, 6}, mask{8, 6};
        // accepted starts at 1 for the request that the test itself makes. The callback adds the
        // five that fit into the queue.
        int accepted = 1, reported = 0;
        std::promise<void> refused;
    } client;
    CapturedLog log("E TARU: ");
    {
        const Instance instance(
            [](int, unsigned, _Image*, _Rect, void* userData, void*) {
                Client& client = *static_cast<Client*>(userData);
                // Only the first report fills the queue. Later ones return at once, or each of
                // them would make further requests and refused would be set twice, which throws.
                if (client.reported++)
                    return;
                Status status;
                // Ends because no request leaves the queue while this callback runs. The condition
                // relies on TARU_SUCCESS being 0.
                while (!(status = client.removal->Run_Async(&client.picture, &client.mask, 0, nullptr)))
                    ++client.accepted;
                EXPECT_EQ(status, TARU_ERROR_IRC_QUEUE_FULL);
                client.refused.set_value();
            },
            &client);
        // Must be set before the first request, because its callback reads it.
        client.removal = instance.removal.get();
        EXPECT_EQ(instance->Run_Async(&client.picture, &client.mask, 0, nullptr), TARU_SUCCESS);
        // Keeps the instance alive until the callback has made its last request through it.
        client.refused.get_future().wait();
    }
    EXPECT_EQ(client.accepted, 6);
    EXPECT_EQ(client.reported, 6);
    EXPECT_EQ(log.take().at(0),
              "TARU::ImageRemoval::Run - Too many concurrent requests. Removal queue is full.");
}

namespace {

// Takes the place of the DSP's companion libraries. It searches matches with the processor's own code, for
// which it rebuilds the pyramid level (Level) from the arguments that the DSP would get.
struct FakeDsp {
    // Static, like the counts, because the companions are plain function pointers that can't carry
    // an object. A new FakeDsp therefore has to reset them.
    inline static DspCompanions companions;
    inline static int sessions, closed, updates;

    FakeDsp()
    {
        sessions = closed = updates = 0;
        companions = {};
        companions.InitDsp = [](int a, int b) { sessions += a == 800 && b == 240; };
        companions.DeInitDsp = [] { ++closed; };
        companions.__taruUpdateNNFK = update;
        dspCompanions = []() -> const DspCompanions* { return &companions; };
    }
    ~FakeDsp() { dspCompanions = before; }

    static void update(const uint8_t* plane0, const uint8_t* plane1, const uint8_t* plane2, uint8_t* state,
                       const uint8_t* valid, int16_t* match, float* distance, const float* weights,
                       int32_t width, int32_t height, int32_t radius, const int32_t* target,
                       const int32_t* search, int32_t firstRow, int32_t lastRow, int32_t pass,
                       uint32_t* generator)
    {
        ++updates;
        EXPECT_EQ(radius, patchRadius);
        // These blocks must come from the device heap; ordinary memory would fail here.
        for (const void* address : std::initializer_list<const void*>{plane0, plane1, plane2, state, valid,
                                                                      match, distance, weights})
            EXPECT_TRUE(DeviceHeap::holds(address));

        const size_t size = size_t(width) * height;
        Level level;
        level.width = width;
        level.height = height;
        level.imageSize = std::max(width, height);
        level.pixels = allocateBlock<Pixel>(size + 1);
        for (size_t i = 0; i < size; ++i)
            level.pixels[i] = {{plane0[i], plane1[i], plane2[i]}, valid[i]};
        level.state = allocateBlock<uint8_t>(size);
        level.match = std::make_unique<Match[]>(size);
        std::vector<float> allWeights(size, 1), distances(size);
        // The arguments contain neither of these arrays, so every pixel gets the same value: all
        // have moved and all are awake.
        std::vector<uint8_t> moved(size, 255), awake(size, 1);
        level.moved = moved.data();
        level.awake = awake.data();
        level.weights = allWeights.data();
        level.distance = distances.data();
        level.target = {target[0], target[1], target[2], target[3]};
        level.search = {search[0], search[1], search[2], search[3]};

        // The DSP gets a strip of the target, from firstRow to lastRow. `state`, `match` and `distance` begin
        // with the strip's first pixel, `weights` with the first pixel of the patches around the strip's
        // pixels.
        const size_t first = level.at(level.target.x0, firstRow);
        // Counts from the strip's first pixel to its last, both included, with what lies between
        // the target's rows. For a width of 100, columns 20 to 59 and rows 10 to 12, that is 1259
        // + 1 - 1020 = 240.
        const size_t pixels = level.at(level.target.x1, lastRow) + 1 - first;
        const Area patches = Area{level.target.x0, level.target.x1, firstRow, lastRow}
                                 .widened(patchRadius)
                                 .within(level.all());
        const size_t firstWeight = level.at(patches.x0, patches.y0);
        std::copy_n(weights, level.at(patches.x1, patches.y1) + 1 - firstWeight, &allWeights[firstWeight]);
        std::copy_n(state, pixels, &level.state[first]);
        std::copy_n(distance, pixels, &distances[first]);
        // Takes in one row more than is written back below. It holds the matches just under the
        // strip, which odd passes hand to ircUpdateNnf as its last argument.
        memcpy(&level.match[first], match, (pixels + width) * sizeof(Match));

        Generator own = {generator[0], generator[1], generator[2], generator[3]};
        ircUpdateNnf(level, own, firstRow, lastRow, pass,
                     pass % 2 ? &level.match[level.at(0, lastRow + 1)] : nullptr);
        // The caller gets the advanced state back, so the next call continues the random sequence
        // instead of repeating it.
        memcpy(generator, &own, sizeof own);
        std::copy_n(&level.state[first], pixels, state);
        std::copy_n(&distances[first], pixels, distance);
        memcpy(match, &level.match[first], pixels * sizeof(Match));
    }

    // Initialised before the constructor's body replaces dspCompanions, so it holds the previous
    // function, which the destructor puts back.
    const DspCompanions* (*const before)() = dspCompanions;
};

} // namespace

TEST(ImageRemoval, SharesTheSearchWithTheDsp)
{
    // Both fakes are declared before the instance and outlive it. The session is closed as the
    // instance ends, so the counts are checked after the block.
    const FakeDsp dsp;
    const DeviceHeap memory;
    {
        const Instance instance(nullptr, nullptr, TARU_MODE_DSP);
        expectGone(*instance.removal, checks, 90);
        EXPECT_GT(dsp.updates, 0);
    }
    EXPECT_EQ(dsp.sessions, 1);
    EXPECT_EQ(dsp.closed, 1);
}

TEST(ImageRemoval, StaysOnTheProcessorOnceDeviceMemoryHasRunOut)
{
    const FakeDsp dsp;
    // With 0 blocks there is no device memory from the start; with 5 it runs out on the way.
    for (const int blocks : {0, 5}) {
        const DeviceHeap memory(blocks);
        CapturedLog log;
        const Instance instance(nullptr, nullptr, TARU_MODE_DSP_ONLY);
        expectGone(*instance.removal, checks);
        // There is plenty of memory again, but the instance must not return to it. The unchanged
        // 1000 shows that the second run took no block.
        memory.left = 1000;
        expectGone(*instance.removal, checks);
        EXPECT_EQ(memory.left, 1000);
        // The count runs on over both rounds. Even in the mode TARU_MODE_DSP_ONLY, the processor
        // has to do the whole search here.
        EXPECT_EQ(dsp.updates, 0);
    }
}
