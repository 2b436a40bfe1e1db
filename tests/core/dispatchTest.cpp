#include "nimbro.h"
#include "tests/fakes.h"

#include <gtest/gtest.h>
#include <vector>

namespace {

char called;

template <char Letter>
void standIn(const uint8_t*, const uint8_t*, uint32_t, uint32_t, uint32_t, uint8_t*, uint32_t)
{
    called = Letter;
}

// An entry point with stand-ins for variants 1 to 3.
struct Dispatch : testing::Test {
    Dispatch()
    {
        entries[1] = reinterpret_cast<nmbFunction>(&standIn<'V'>);
        entries[2] = reinterpret_cast<nmbFunction>(&standIn<'K'>);
        entries[3] = reinterpret_cast<nmbFunction>(&standIn<'G'>);
    }
    ~Dispatch()
    {
        std::copy(saved.begin(), saved.end(), entries);
        nmbImplTable[5] = 0;
        HW_constraint_checks_enable = 1;
        libLogPrint = 0;
    }

    char callWith(uint32_t choice, uint32_t width, uint32_t height, const uint8_t* src = nullptr)
    {
        called = 'C';
        nmbImplTable[5] = choice;
        src = src ? src : image;
        nmbAbsDiffu8(src, src, width, height, 0, image, 0);
        return called;
    }

    nmbFunction* const entries = nmbFuncTable + 4 * 5;
    const std::vector<nmbFunction> saved{entries, entries + 4};
    alignas(16) uint8_t image[32 * 800];
};

TEST_F(Dispatch, AdmitsTheDspForLargeAlignedImages)
{
    EXPECT_EQ(callWith(0, 176, 144), 'C');
    EXPECT_EQ(callWith(1, 176, 144), 'V');
    EXPECT_EQ(callWith(2, 176, 144), 'V') << "too small";
    EXPECT_EQ(callWith(2, 176, 145), 'K');
    EXPECT_EQ(callWith(2, 176, 145, image + 4), 'V') << "not aligned";
    EXPECT_EQ(callWith(3, 1, 1, image + 1), 'G') << "no rule";
    HW_constraint_checks_enable = 0;
    EXPECT_EQ(callWith(2, 1, 1, image + 1), 'K');
}

TEST_F(Dispatch, TracesARejectedCallBeforeItsCheck)
{
    CapturedLog log;
    libLogPrint = 1;
    EXPECT_EQ(callWith(2, 0, 1), 'C');
    const std::vector<std::string> lines = {
        "D nimbro_lib_log: nmbAbsDiffu8_C",
        "E nimbro_lib_log: Assertion failed @nmbAbsDiffu8: src1 && src2 && dst && srcWidth && "
        "srcHeight && (srcStride >= srcWidth) && dstStride\n"};
    EXPECT_EQ(log.take(), lines);
}

nmbResult declined(const uint8_t*, uint32_t, uint32_t, uint32_t, uint8_t*, uint32_t)
{
    return NIMBRO_RESULT_DECLINED;
}

nmbResult noMemory(const uint8_t*, uint32_t, uint32_t, uint32_t, uint8_t*, uint32_t)
{
    return NIMBRO_RESULT_NO_MEMORY;
}

TEST(StatusDispatch, AsksTheVectorVariantOnceWhenACallIsDeclined)
{
    nmbSetOperationMode(INT32_MIN | 2);
    nmbFunction* const entries = nmbFuncTable + 4 * 398;
    const std::vector<nmbFunction> saved(entries, entries + 4);
    nmbImplTable[398] = 2;
    const uint8_t src[3] = {};
    uint8_t dst[3];
    entries[2] = reinterpret_cast<nmbFunction>(declined);
    for (const auto vector : {noMemory, declined}) {
        entries[1] = reinterpret_cast<nmbFunction>(vector);
        EXPECT_EQ(nmbColorRGB888ToHSV888u8(src, 1, 1, 0, dst, 0), vector(0, 0, 0, 0, 0, 0));
    }
    entries[1] = nullptr; // as before the first mode
    EXPECT_EQ(nmbColorRGB888ToHSV888u8(src, 1, 1, 0, dst, 0), NIMBRO_RESULT_DECLINED);
    std::copy(saved.begin(), saved.end(), entries);
    nmbImplTable[398] = 0;
}

} // namespace
