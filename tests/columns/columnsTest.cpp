// The vector column against the portable one, for every function and kernel that is built.
#include "arguments.h"
#include "frame/tables.h"

#include <gtest/gtest.h>

namespace {

// The parameter is an index into columns::functions(), which makes each function a test of its
// own.
class Columns : public testing::TestWithParam<size_t> {};

// Widths around every block size; images large enough to have inner rows, small enough to be many.
constexpr columns::Sizes shapes[] = {
    {1, 1, 1, false},      {2, 2, 2, false},     {3, 1, 3, true},      {4, 3, 4, false},
    {5, 2, 5, true},       {7, 4, 7, false},     {8, 3, 8, true},      {9, 5, 9, false},
    {12, 2, 12, true},     {15, 3, 15, false},   {16, 4, 16, true},    {17, 6, 17, false},
    {19, 3, 20, true},     {23, 5, 23, false},   {24, 2, 24, true},    {31, 7, 31, true},
    {32, 4, 32, false},    {33, 8, 33, true},    {40, 9, 40, false},   {47, 3, 47, true},
    {48, 16, 48, false},   {63, 5, 63, true},    {64, 17, 64, false},  {65, 11, 65, true},
    {100, 10, 100, false}, {127, 13, 127, true}, {130, 33, 130, true}, {257, 40, 257, false}};

TEST_P(Columns, AgreeOn)
{
    const columns::Function& function = columns::functions()[GetParam()];
    // Functions marked this way are left out, and their tests pass without running anything.
    if (!strcmp(function.arguments, "own"))
        return;
    unsigned seed = 0;
    for (const columns::Sizes& sizes : shapes) {
        // Both calls get the same seed, a new one for each shape. The increment has to stay in the
        // first declarator, which is evaluated before the second.
        const columns::Call portable(function, sizes, ++seed, 0), vector(function, sizes, seed, 1);
        // The pointers are global state: they are reset for the portable run, set for the vector
        // run and reset again before comparing, so that a failed assertion doesn't leave the
        // vector ones behind for the next test.
        nmbResetPointers();
        const columns::Value expected = portable.run(function.portable);
        nmbSetVectorPointers();
        const columns::Value result = vector.run(function.vector);
        nmbResetPointers();
        const std::string difference = portable.difference(expected, vector, result);
        ASSERT_EQ(difference, "") << "at " << portable.sizes().width << " x " << portable.sizes().height
                                  << ", count " << portable.sizes().count << (sizes.padded ? ", padded" : "");
    }
}

// GoogleTest needs these names to be unique and made of letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(All, Columns, testing::Range(size_t(0), columns::functions().size()),
                         [](const auto& info) { return columns::functions()[info.param].name; });

} // namespace
