// A fixture for tests that run twice: with the portable and with the vector variants of all functions.
#pragma once

#include "nimbro/core.h"

#include <gtest/gtest.h>

class BothVariants : public testing::TestWithParam<bool> {
protected:
    BothVariants() { nmbSetOperationMode(vector ? nmbModeVector : nmbModePortable); }
    ~BothVariants() { nmbSetOperationMode(nmbModePortable); }

    const bool vector = GetParam();
};

#define IN_BOTH_VARIANTS(Suite)                                                                              \
    INSTANTIATE_TEST_SUITE_P(Variant, Suite, testing::Bool(),                                                \
                             [](const auto& info) { return info.param ? "Vector" : "Portable"; })
