// Both variants of every function and kernel against each other, and what users call against the variant that
// it should reach.
#include "arguments.h"
#include "core/tables.h"

#include <gtest/gtest.h>

namespace {

using variants::Call;
using variants::Function;
using variants::Value;

class Variants : public testing::TestWithParam<size_t> {
protected:
    ~Variants() { nmbSetOperationMode(portable); }

    static constexpr nmbOperationMode portable = INT32_MIN | 2, vector = INT32_MIN | 1;
};

// Widths around every block size; images large enough to have inner rows, small enough to be many.
constexpr variants::Sizes shapes[] = {
    {1, 1, 1, false},      {2, 2, 2, false},     {3, 1, 3, true},      {4, 3, 4, false},
    {5, 2, 5, true},       {7, 4, 7, false},     {8, 3, 8, true},      {9, 5, 9, false},
    {12, 2, 12, true},     {15, 3, 15, false},   {16, 4, 16, true},    {17, 6, 17, false},
    {19, 3, 20, true},     {23, 5, 23, false},   {24, 2, 24, true},    {31, 7, 31, true},
    {32, 4, 32, false},    {33, 8, 33, true},    {40, 9, 40, false},   {47, 3, 47, true},
    {48, 16, 48, false},   {63, 5, 63, true},    {64, 17, 64, false},  {65, 11, 65, true},
    {100, 10, 100, false}, {127, 13, 127, true}, {130, 33, 130, true}, {257, 40, 257, false},
    {3, 260, 3, true},     {6, 180, 6, true}}; // more narrow rows than are worked on at once

TEST_P(Variants, Agree)
{
    const Function& function = variants::functions()[GetParam()];
    if (!strcmp(function.arguments, "own"))
        return;
    unsigned seed = 0;
    for (const variants::Sizes& sizes : shapes) {
        const Call first(function, sizes, ++seed, 0), second(function, sizes, seed, 1);
        SCOPED_TRACE(testing::Message()
                     << "at " << first.sizes().width << " x " << first.sizes().height << ", count "
                     << first.sizes().count << (sizes.padded ? ", padded" : ""));
        const auto runEntry = [&](const Call& implementation, Value expected) {
            if (!function.entry)
                return;
            const Call call(function, sizes, seed, 2);
            const Value result = call.run(function.entry);
            ASSERT_EQ(implementation.difference(expected, call, result, true), "") << "the public function";
        };
        nmbSetOperationMode(portable);
        const Value expected = first.run(function.portable);
        ASSERT_NO_FATAL_FAILURE(runEntry(first, expected));
        nmbSetOperationMode(vector);
        const Value result = second.run(function.vector);
        ASSERT_NO_FATAL_FAILURE(runEntry(second, result));
        ASSERT_EQ(first.difference(expected, second, result, false), "");
    }
}

INSTANTIATE_TEST_SUITE_P(All, Variants, testing::Range(size_t(0), variants::functions().size()),
                         [](const auto& info) { return variants::functions()[info.param].name; });

} // namespace
