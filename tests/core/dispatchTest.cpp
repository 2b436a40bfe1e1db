#include "nimbro.h"
#include "tests/fakes.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <vector>

namespace {

char called; // the letter of the variant that ran

template <char Letter>
void standIn(const uint8_t*, const uint8_t*, uint32_t, uint32_t, uint32_t, uint8_t*, uint32_t)
{
    called = Letter;
}

constexpr uint32_t absDiffId = 5, hsvId = 398; // nmbAbsDiffu8 and nmbColorRGB888ToHSV888u8

// Replaces all variants of nmbAbsDiffu8 but the portable one by functions that only set "called".
struct Dispatch : testing::Test {
    Dispatch()
    {
        entries[NIMBRO_IMPL_VECTOR] = reinterpret_cast<nmbFunction>(&standIn<'V'>);
        entries[NIMBRO_IMPL_DSP] = reinterpret_cast<nmbFunction>(&standIn<'K'>);
        entries[NIMBRO_IMPL_GPU] = reinterpret_cast<nmbFunction>(&standIn<'G'>);
    }
    ~Dispatch()
    {
        std::copy(saved.begin(), saved.end(), entries);
        nmbImplTable[absDiffId] = 0;
        HW_constraint_checks_enable = 1;
        libLogPrint = 0;
    }

    char callWith(uint32_t choice, uint32_t width, uint32_t height, const uint8_t* src = nullptr)
    {
        called = 'C';
        nmbImplTable[absDiffId] = choice;
        src = src ? src : image;
        nmbAbsDiffu8(src, src, width, height, 0, image, 0);
        return called;
    }

    nmbFunction* const entries = nmbFuncTable + NIMBRO_IMPLS * absDiffId;
    const std::vector<nmbFunction> saved{entries, entries + NIMBRO_IMPLS};
    alignas(16) uint8_t image[32 * 800];
};

TEST_F(Dispatch, AdmitsTheDspForLargeAlignedImages)
{
    EXPECT_EQ(callWith(NIMBRO_IMPL_C, 176, 144), 'C');
    EXPECT_EQ(callWith(NIMBRO_IMPL_VECTOR, 176, 144), 'V');
    EXPECT_EQ(callWith(NIMBRO_IMPL_DSP, 176, 144), 'V') << "too small";
    EXPECT_EQ(callWith(NIMBRO_IMPL_DSP, 176, 145), 'K');
    EXPECT_EQ(callWith(NIMBRO_IMPL_DSP, 176, 145, image + 4), 'V') << "not aligned";
    EXPECT_EQ(callWith(NIMBRO_IMPL_GPU, 1, 1, image + 1), 'G') << "no rule";
    HW_constraint_checks_enable = 0;
    EXPECT_EQ(callWith(NIMBRO_IMPL_DSP, 1, 1, image + 1), 'K');
}

TEST_F(Dispatch, TracesARejectedCallBeforeItsCheck)
{
    CapturedLog log;
    libLogPrint = 1;
    EXPECT_EQ(callWith(NIMBRO_IMPL_DSP, 0, 1), 'C');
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
    nmbSetOperationMode(nmbModePortable);
    nmbFunction* const entries = nmbFuncTable + NIMBRO_IMPLS * hsvId;
    const std::vector<nmbFunction> saved(entries, entries + NIMBRO_IMPLS);
    nmbImplTable[hsvId] = NIMBRO_IMPL_DSP;
    const uint8_t src[3] = {};
    uint8_t dst[3];
    entries[NIMBRO_IMPL_DSP] = reinterpret_cast<nmbFunction>(declined);
    for (const auto vector : {noMemory, declined}) {
        entries[NIMBRO_IMPL_VECTOR] = reinterpret_cast<nmbFunction>(vector);
        EXPECT_EQ(nmbColorRGB888ToHSV888u8(src, 1, 1, 0, dst, 0), vector(0, 0, 0, 0, 0, 0));
    }
    entries[NIMBRO_IMPL_VECTOR] = nullptr; // the table's vector column is empty until a mode is set
    EXPECT_EQ(nmbColorRGB888ToHSV888u8(src, 1, 1, 0, dst, 0), NIMBRO_RESULT_DECLINED);
    std::copy(saved.begin(), saved.end(), entries);
    nmbImplTable[hsvId] = 0;
}

} // namespace
