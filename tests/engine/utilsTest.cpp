#include "taru/utils.h"

#include "tests/fakes.h"

using TARU::Utils;

TEST(Utils, VersionIsCutToTheBuffer)
{
    const std::string invalid = "TARU::Utils::GetVersion - Invalid Parameter";
    const std::string small = "TARU::Utils::GetVersion - Insufficient Buffer Length";
    const struct {
        uint32_t length;
        std::string text, line;
    } cases[] = {{0, "unchanged", invalid},
                 {4, "unchanged", small},
                 {5, "1.1.", ""},
                 {6, "1.1.0", ""},
                 {9, "1.1.0", ""}};
    CapturedLog log("E TARU: ");
    for (const auto& c : cases) {
        char buffer[] = "unchanged";
        Utils::GetVersion(buffer, c.length);
        EXPECT_EQ(buffer, c.text);
        EXPECT_EQ(log.take(), c.line.empty() ? std::vector<std::string>() : std::vector{c.line});
    }
    Utils::GetVersion(nullptr, 6);
    EXPECT_EQ(log.take(), std::vector{invalid});
}

TEST(Utils, AllocatesDeviceMemory)
{
    void* block = Utils::AllocateDeviceMemory(1000);
    ASSERT_TRUE(block);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % 32, 0u);
    memset(block, 0xFF, 1000);
    Utils::FreeDeviceMemory(block);
    Utils::FreeDeviceMemory(nullptr);
}
