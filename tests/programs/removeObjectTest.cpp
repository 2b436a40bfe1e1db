#define main removeObject
#include "examples/programs/removeObject.cpp"
#undef main

#include <gtest/gtest.h>

#include <unistd.h>

// One object stands on a transparent ground, one on an opaque one. Neither may leave a trace.
TEST(RemoveObject, LeavesTheGroundAsTransparentAsItIsAround)
{
    constexpr uint32_t width = 120, height = 60;
    std::string names[3];
    for (std::string& name : names)
        name =
            testing::TempDir() + "nimbro" + std::to_string(getpid()) + char('a' + (&name - names)) + ".png";
    const auto draw = [&](const std::string& name, uint32_t objects) {
        std::vector<uint32_t> pixels(width * height);
        for (uint32_t i = 0; i < pixels.size(); ++i) {
            const uint32_t x = i % width, y = i / width;
            const bool isObject = x % 60 >= 22 && x % 60 < 38 && y >= 20 && y < 36;
            pixels[i] = isObject ? objects : x < 60 ? 0 : 0xFFC0A080;
        }
        writePng(name.c_str(), reinterpret_cast<const uint8_t*>(pixels.data()), width, height, 4);
    };
    draw(names[0], 0xFF2030E0);
    draw(names[1], 0xFF00FF00);
    char* arguments[] = {names[0].data(), names[0].data(), names[1].data(), names[2].data()};
    ASSERT_EQ(removeObject(4, arguments), 0);
    const PictureFile result(names[2].c_str());
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x) {
            const uint8_t* const pixel = &result.pixels[4 * (y * width + x)];
            ASSERT_EQ(pixel[3], x < 60 ? 0 : 255) << x << ", " << y;
            if (x >= 60)
                ASSERT_EQ(pixel[0], 0x80) << x << ", " << y;
        }
    for (const std::string& name : names)
        std::filesystem::remove(name);
}
