// The example program, called as a function.
#define main follow
#include "examples/follow/follow.cpp"
#undef main

#include <gtest/gtest.h>

TEST(Follow, SaysWhyItRefusesABox)
{
    const char* const frames = "follow.frames";
    std::FILE* const file = std::fopen(frames, "wb");
    const std::vector<char> frame(320 * 240 * 3 / 2);
    std::fwrite(frame.data(), 1, frame.size(), file);
    std::fclose(file);
    const struct {
        const char *width, *x, *size, *why;
    } cases[] = {{"320", "279", "40", ""},
                 {"320", "280", "40", "border"},
                 {"320", "-30", "40", "border"},
                 {"320", "10", "15", "is too small"},
                 {"320", "10", "150", "is too large"},
                 {"322", "10", "40", "no frame"}};
    for (const auto& [width, x, size, why] : cases) {
        const char* arguments[] = {"follow", width, "240", x, "50", size, size};
        ASSERT_TRUE(std::freopen(frames, "rb", stdin));
        testing::internal::CaptureStderr();
        const int status = follow(7, const_cast<char**>(arguments));
        const std::string text = testing::internal::GetCapturedStderr();
        EXPECT_EQ(status, *why != 0);
        EXPECT_NE(text.find(why), std::string::npos) << text;
    }
    std::remove(frames);
}
