// Tests of public functions that run in both columns.
#pragma once

#include "nimbro/frame.h"

#include <gtest/gtest.h>

class BothColumns : public testing::TestWithParam<bool> {
protected:
    // "vector" is initialised before this body runs, so the mode already follows the parameter.
    BothColumns() { nmbSetOperationMode(INT32_MIN | (vector ? 1 : 2)); }
    // Each test leaves the portable mode behind, whichever it ran in.
    ~BothColumns() { nmbSetOperationMode(INT32_MIN | 2); }

    const bool vector = GetParam();
};

// Without this, googletest has no parameters to run the suite's tests with.
#define IN_BOTH_COLUMNS(Suite)                                                                               \
    INSTANTIATE_TEST_SUITE_P(Column, Suite, testing::Bool(),                                                 \
                             [](const auto& info) { return info.param ? "Vector" : "Portable"; })
