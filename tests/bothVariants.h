// Tests of public functions that run with both variants.
#pragma once

#include "nimbro/core.h"

#include <gtest/gtest.h>

class BothVariants : public testing::TestWithParam<bool> {
protected:
    BothVariants() { nmbSetOperationMode(INT32_MIN | (vector ? 1 : 2)); }
    ~BothVariants() { nmbSetOperationMode(INT32_MIN | 2); }

    const bool vector = GetParam();
};

#define IN_BOTH_VARIANTS(Suite)                                                                              \
    INSTANTIATE_TEST_SUITE_P(Variant, Suite, testing::Bool(),                                                \
                             [](const auto& info) { return info.param ? "Vector" : "Portable"; })
