#include "engine/base/context.h"

#include "nimbro.h"

#include <gtest/gtest.h>

using namespace TARU;

TEST(Context, KeepsItsModeAndSetsTheLibrary)
{
    constexpr int absDiff = 5; // the id of nmbAbsDiffu8, which has a vector variant
    nmbSetOperationMode(nmbModePortable);
    ASSERT_EQ(nmbImplTable[absDiff], NIMBRO_IMPL_C);
    Context* context = Context::newInstance(TARU_MODE_DSP_ONLY);
    EXPECT_EQ(modeOf(*context), TARU_MODE_DSP_ONLY);
    EXPECT_EQ(nmbImplTable[absDiff], NIMBRO_IMPL_VECTOR);
    EXPECT_EQ(Context::deleteInstance(context), TARU_SUCCESS);
    EXPECT_EQ(Context::deleteInstance(nullptr), TARU_SUCCESS);
}
