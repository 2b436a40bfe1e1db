/*
 * Checks the library's small services: approximate maths, random numbers, clock, version text, log
 * and optional platform library. The approximations are held against <cmath> within a tolerance,
 * and the clock against two readings around it. A CapturedLog has to exist before the calls whose
 * output is checked; take() then hands over their lines in order.
 */
#include "nimbro.h"
#include "tests/fakes.h"

#include <chrono>
#include <cmath>
#include <cstring>
#include <dlfcn.h>
#include <gtest/gtest.h>

namespace {

TEST(Math, FollowsTheCircle)
{
    // Angles are counted in quarter turns: i = 1350 gives 1.5, which is 135 degrees.
    const double quarter = std::acos(-1.0) / 2;
    for (int i = 0; i < 3600; ++i) {
        const double turns = i / 900.0;
        const float angle = nmbAtan2(float(std::sin(turns * quarter)), float(std::cos(turns * quarter)));
        EXPECT_NEAR(angle, turns, 0.0019) << turns;
    }
    for (float x : {-1e6f, -1.0f, -0.1f, 0.0f, 0.5f, 1.0f, 30.0f})
        EXPECT_NEAR(nmbAtan(x), std::atan(double(x)) / quarter, 0.0019) << x;
    EXPECT_EQ(nmbAtan2(0, 0), 0);
    // A negative zero counts as just below the axis, so the angle is a full turn and not 0.
    EXPECT_EQ(nmbAtan2(-0.0f, 1), 4);
    EXPECT_EQ(nmbAtan2(0, -1), 2);
    EXPECT_EQ(nmbAtan2(-1, -1), 2.5f);
    for (float x = 1e-6f; x < 1e6f; x *= 3)
        EXPECT_NEAR(nmbIsqrt(x) * std::sqrt(x), 1, 5e-6) << x;
    EXPECT_LT(nmbIsqrt(-0.0f), 0) << "no root, but no overflow either";
}

TEST(Math, DrawsThePublishedSequence)
{
    EXPECT_EQ(randValue(1), 0);
    int last = 0;
    for (int i = 0; i < 10000; ++i)
        last = randValue(0);
    // This is the 10000th number of std::minstd_rand0 with its default seed of 1.
    EXPECT_EQ(last, 1043618065);
}

TEST(Services, CountMicroseconds)
{
    const auto now = [] {
        return std::chrono::floor<std::chrono::microseconds>(std::chrono::system_clock::now())
            .time_since_epoch()
            .count();
    };
    // The declarators are evaluated from left to right, so the library's time is taken between the
    // other two.
    const int64_t before = now(), time = nmbGetTime(), after = now();
    EXPECT_TRUE(before <= time && time <= after) << before << ' ' << time << ' ' << after;
}

TEST(Services, GiveTheVersionOrZeros)
{
    char text[8] = "xxxxxxx";
    nmbGetVersion(text, 5);
    // Five bytes can't hold "1.5.0" and its terminator, so these five are cleared and the rest
    // stays.
    EXPECT_FALSE(memcmp(text, "\0\0\0\0\0xx", 8));
    nmbGetVersion(text, 6);
    EXPECT_STREQ(text, "1.5.0");
    nmbGetVersion(nullptr, 6);
}

TEST(Services, LogUnderTheFilesName)
{
    CapturedLog log;
    EXPECT_EQ(nmbLogAssert("a/b/x.c", 42, 6, "n = %d", 7), 5);
    // The result is the full length, although the logged text is cut to 511 characters.
    EXPECT_EQ(nmbLogAssert("x.c", 0, 3, "%s", std::string(600, 'y').c_str()), 600);
    const std::vector<std::string> lines = log.take();
    EXPECT_EQ(lines[0], "E x.c:   42| n = 7");
    EXPECT_EQ(lines[1], "D x.c: " + std::string(511, 'y'));
}

TEST(Services, ReportAMissingPlatformLibrary)
{
    CapturedLog log;
    EXPECT_EQ(nmbPlatformOptGetFunc("f"), nullptr);
    EXPECT_EQ(nmbPlatformOptLoad(), -1);
    const std::vector<std::string> lines = log.take();
    EXPECT_TRUE(lines[0].starts_with("E nimbro_PLATFORM: dlsym for f failed! \n Error:"));
    EXPECT_EQ(lines[1], "D nmb: Loading from: /data/local/libnmbopt.so\n");
    EXPECT_EQ(nmbPlatformOptClose(), 0);
}

TEST(Services, OpenThePlatformLibraryOnce)
{
    CapturedLog log("D ");
    static int opened;
    opened = 0;
    // A null name opens the program itself, where malloc can be found below.
    nmb::platform.dlopen = [](const char*, int flags) { return ++opened, dlopen(nullptr, flags); };
    EXPECT_EQ(nmbPlatformOptLoad(), 0);
    EXPECT_EQ(nmbPlatformOptLoad(), 0);
    EXPECT_EQ(opened, 1);
    EXPECT_NE(nmbPlatformOptGetFunc("malloc"), nullptr);
    EXPECT_EQ(log.take().at(3), "nimbro_PLATFORM: dlopen for /data/local/libnmbopt.so is successfull.\n");
    nmbPlatformOptClose();
}

} // namespace
