#include "examples/programs/pictureFile.h"

#include <gtest/gtest.h>

#include <array>
#include <filesystem>
#include <string>
#include <unistd.h>

namespace {

const std::string path = testing::TempDir() + "nimbro" + std::to_string(getpid());

void writeFile(const std::string& bytes)
{
    std::ofstream(path, std::ios::binary) << bytes;
}

// A file of 24 x 16 black pixels with a white corner at the upper left, and an EXIF orientation.
std::string photograph(uint8_t orientation, bool isLittleEndian, bool isPng = false)
{
    std::array<uint8_t, 24 * 16> grey{};
    for (size_t i = 0; i < 24 * 8; ++i)
        grey[i] = i % 24 < 8 ? 255 : 0;
    std::string file;
    const auto append = [](void* to, void* bytes, int count) {
        static_cast<std::string*>(to)->append(static_cast<const char*>(bytes), size_t(count));
    };
    if (isPng)
        stbi_write_png_to_func(append, &file, 24, 16, 1, grey.data(), 0);
    else
        stbi_write_jpg_to_func(append, &file, 24, 16, 1, grey.data(), 95);

    // A directory with two entries: the width of the picture and its orientation
    std::string exif =
        isLittleEndian
            ? std::string("II*\0\10\0\0\0\2\0\0\1\3\0\1\0\0\0\30\0\0\0\22\1\3\0\1\0\0\0?\0\0\0", 34)
            : std::string("MM\0*\0\0\0\10\0\2\1\0\0\3\0\0\0\1\0\30\0\0\1\22\0\3\0\0\0\1\0?\0\0", 34);
    exif[exif.find('?')] = char(orientation);
    using namespace std::string_literals;
    constexpr size_t pngHead = 33;
    return isPng ? file.insert(pngHead, "\0\0\0\x22"
                                        "eXIf"s +
                                            exif + "\0\0\0\0"s)
                 : file.insert(2, "\xFF\xE1\0\x2A"
                                  "Exif\0\0"s +
                                      exif);
}

} // namespace

TEST(PictureFile, StandsUprightHoweverTheCameraWasHeld)
{
    const struct {
        bool isTurned, isRight, isBelow; // where the white corner comes to lie
    } expected[] = {{false, false, false}, {false, true, false}, {false, true, true}, {false, false, true},
                    {true, false, false},  {true, true, false},  {true, true, true},  {true, false, true}};
    for (const auto& [isLittleEndian, isPng] : {std::pair(false, false), {true, false}, {false, true}})
        for (uint8_t orientation = 1; orientation <= 8; ++orientation) {
            SCOPED_TRACE(int(orientation));
            const auto& [isTurned, isRight, isBelow] = expected[orientation - 1];
            writeFile(photograph(orientation, isLittleEndian, isPng));
            const PictureFile picture(path.c_str());
            const uint32_t width = picture.dimension.width, height = picture.dimension.height;
            ASSERT_EQ(width, isTurned ? 16u : 24u);
            ASSERT_EQ(height, isTurned ? 24u : 16u);
            for (uint32_t y = 0; y < height; ++y)
                for (uint32_t x = 0; x < width; ++x) {
                    const bool isWhite =
                        (isRight ? width - 1 - x : x) < 8 && (isBelow ? height - 1 - y : y) < 8;
                    ASSERT_NEAR(picture.pixels[4 * (y * width + x)], isWhite ? 255 : 0, 3) << x << ", " << y;
                }
        }
    std::filesystem::remove(path);
}

TEST(PictureFile, KeepsWhatItWrites)
{
    writeFile("P6 3 2 255\n" + std::string("abcdefghijklmnopqr"));
    PictureFile picture(path.c_str());
    ASSERT_EQ(picture.dimension.width, 3u);
    picture.pixels[7] = 9;
    ASSERT_TRUE(picture.write(path.c_str()));
    EXPECT_EQ(PictureFile(path.c_str()).pixels, picture.pixels);
    std::filesystem::remove(path);
}

TEST(PictureFile, WritesTheFormatThatTheNameSays)
{
    writeFile("P6 3 2 255\n" + std::string("abcdefghijklmnopqr"));
    const PictureFile picture(path.c_str());
    const std::pair<const char*, std::string> files[] = {{".png", "\x89PNG"},
                                                         {".jpg", "\xFF\xD8"},
                                                         {".JPEG", "\xFF\xD8"},
                                                         {".bmp", "BM"},
                                                         {".ppm", "P6 3 2 255\n"}};
    for (const auto& [ending, begin] : files) {
        const std::string name = path + ending;
        EXPECT_NE(formatOf(name.c_str()), "");
        ASSERT_TRUE(picture.write(name.c_str()));
        std::ifstream stream(name, std::ios::binary);
        EXPECT_EQ(std::string(std::istreambuf_iterator<char>(stream), {}).substr(0, begin.size()), begin)
            << ending;
        const PictureFile same(name.c_str());
        ASSERT_EQ(same.pixels.size(), picture.pixels.size()) << ending;
        for (size_t i = 0; i < same.pixels.size(); ++i)
            EXPECT_NEAR(same.pixels[i], picture.pixels[i], begin[0] == '\xFF' ? 3 : 0) << ending;
        std::filesystem::remove(name);
    }
    EXPECT_EQ(formatOf("picture.webp"), "");
    std::filesystem::remove(path);
}

TEST(PictureFile, SaysWhatIsWrong)
{
    const auto messageOf = [](auto action) {
        testing::internal::CaptureStderr();
        action();
        return testing::internal::GetCapturedStderr();
    };
    const auto read = [] { EXPECT_EQ(PictureFile(path.c_str()).dimension.width, 0u); };
    EXPECT_EQ(messageOf(read), path + " can't be opened: No such file or directory.\n");
    std::filesystem::create_directory(path);
    EXPECT_EQ(messageOf(read), path + " can't be opened: Is a directory.\n");
    std::filesystem::remove(path);
    for (const std::string& bytes :
         {std::string(), std::string("not a picture"), photograph(1, true).substr(0, 99)}) {
        writeFile(bytes);
        EXPECT_EQ(messageOf(read).rfind(path + " can't be read", 0), 0u);
    }
    writeFile("P6 99999999 1 255\nabc");
    EXPECT_EQ(messageOf(read), path + " can't be read (too large): reduce it.\n");
    writeFile("P6 1 1 255\nabc");
    const PictureFile picture(path.c_str());
    for (const char* place : {"/no such folder/a.png", "/dev/full"})
        EXPECT_NE(messageOf([&] { EXPECT_FALSE(picture.write(place)); }), "") << place;
    writeFile("P6 1 2 255\nabcdef");
    const PictureFile higher(path.c_str());
    const auto compare = [&] { EXPECT_FALSE(belongTogether({&picture, &higher})); };
    EXPECT_EQ(messageOf(compare), "The pictures differ in size: 1 x 1 and 1 x 2.\n");
    std::filesystem::remove(path);
}

TEST(PictureFile, MarksAreGreenAndRedAlsoWhereTheirEdgesAreSmooth)
{
    using Pixel = std::array<uint8_t, 4>;
    constexpr Pixel black{0, 0, 0, 255}, poppy{230, 20, 30, 255};
    const struct {
        Pixel drawn, pictured;
        int mark; // red, green, or -1 for none
    } cases[] = {
        {{0, 255, 0, 255}, black, green},
        {{255, 0, 0, 255}, black, red},
        {{0, 255, 0, 255}, {0, 255, 0, 255}, green}, // a mark on an object that is pure green itself
        {{100, 255, 100, 255}, black, green},        // at the edge of a stroke on white, three fifths green
        {{160, 255, 160, 255}, black, -1},           // two fifths green
        {{3, 252, 2, 255}, black, green},            // from a JPEG file
        {{0, 255, 0, 100}, black, -1},               // in an almost transparent layer
        {{255, 255, 0, 255}, black, -1},
        {{255, 0, 255, 255}, black, -1},
        {poppy, poppy, -1}, // a red flower of the picture, where nothing is painted
        {{224, 25, 31, 255}, poppy, -1},
        {{255, 0, 0, 255}, poppy, red},
    };
    for (const auto& test : cases)
        for (const Mark mark : {red, green})
            EXPECT_EQ(isMarked(test.drawn.data(), test.pictured.data(), mark), mark == test.mark)
                << &test - cases << ", " << mark;
}
