// Tests every function and kernel on made-up data. Both variants must agree, and the public function must
// give what its variant gives. Then come rules that hold for each variant of any function.
#include "arguments.h"
#include "tables/tables.h"
#include "tests/fakes.h"

#include <csignal>
#include <cstdio>
#include <future>
#include <gtest/gtest.h>
#include <sstream>

namespace {

using variants::Call;
using variants::Function;
using variants::Value;

// Handles a crash: prints the function's name, then restores "former", the handler from before, which gets
// the signal when the instruction is repeated. A function crashes when it reads or writes outside its
// buffers, as these end at a page that can't be accessed, or when it divides by 0.
struct sigaction former[NSIG];
constexpr int crashes[] = {SIGSEGV, SIGFPE};
void nameCrashed(int signal)
{
    fprintf(stderr, "%s crashed\n", testing::UnitTest::GetInstance()->current_test_info()->name());
    sigaction(signal, &former[signal], nullptr);
}

class Variants : public testing::TestWithParam<const Function*> {
protected:
    static void SetUpTestSuite()
    {
        struct sigaction naming = {};
        naming.sa_handler = nameCrashed;
        for (int signal : crashes)
            sigaction(signal, &naming, &former[signal]);
    }
    static void TearDownTestSuite()
    {
        for (int signal : crashes)
            sigaction(signal, &former[signal], nullptr);
    }

    ~Variants() { nmbSetOperationMode(nmbModePortable); }

    // Calls check(implementation) once in the portable and once in the vector mode. The implementation is the
    // public function, or for a kernel the variant of that mode.
    template <class Check>
    void inBothVariants(Check check) const
    {
        for (nmbOperationMode mode : {nmbModePortable, nmbModeVector}) {
            SCOPED_TRACE(mode == nmbModeVector ? "vector" : "portable");
            nmbSetOperationMode(mode);
            check(function.entry          ? function.entry
                  : mode == nmbModeVector ? function.vector
                                          : function.portable);
        }
    }

    // makeFaulty() returns a call with one invalid argument, which "fault" names. Expects that the call
    // leaves all memory as it was, and that both variants return the same.
    template <class Make>
    void expectRefusal(const std::string& fault, Make makeFaulty) const
    {
        std::vector<Value> results;
        inBothVariants([&](nmbFunction implementation) {
            const Call faulty = makeFaulty(), untouched(function, faulty.sizes(), 1, 1);
            results.push_back(faulty.run(implementation));
            EXPECT_EQ(faulty.differenceInLayout(results.back(), untouched, results.back()), "") << fault;
        });
        if (function.result.kind != variants::Type::none)
            EXPECT_EQ(results[0], results[1]) << fault;
    }

    const Function& function = *GetParam();
};

// Widths around the sizes of all blocks that vector code works on. Most images have few rows, which keeps the
// test fast.
using enum variants::Gaps;
constexpr variants::Sizes shapes[] = {
    {1, 1, 1, none},      {2, 2, 2, none},       {3, 1, 3, equal},      {4, 3, 4, none},
    {5, 2, 5, equal},     {7, 4, 7, none},       {8, 3, 8, equal},      {9, 5, 9, none},
    {12, 2, 12, equal},   {15, 3, 15, none},     {16, 4, 16, equal},    {17, 6, 17, none},
    {19, 3, 20, equal},   {23, 5, 23, none},     {24, 2, 24, equal},    {31, 7, 31, equal},
    {32, 4, 32, none},    {33, 8, 33, equal},    {40, 9, 40, none},     {47, 3, 47, equal},
    {48, 16, 48, none},   {63, 5, 63, equal},    {64, 17, 64, none},    {65, 11, 65, equal},
    {100, 10, 100, none}, {127, 13, 127, equal}, {130, 33, 130, equal}, {257, 40, 257, none}};

TEST_P(Variants, Agree)
{
    unsigned seed = 0;
    for (const variants::Sizes& sizes : shapes) {
        const Call first(function, sizes, ++seed, 0), second(function, sizes, seed, 1);
        SCOPED_TRACE(testing::Message()
                     << "at " << first.sizes().width << " x " << first.sizes().height << ", count "
                     << first.sizes().count << (sizes.gaps == equal ? ", padded" : ""));
        const auto runEntry = [&](const Call& implementation, Value expected) {
            if (!function.entry)
                return;
            const Call call(function, sizes, seed, 2);
            const Value result = call.run(function.entry);
            ASSERT_EQ(implementation.difference(expected, call, result, true), "") << "the public function";
        };
        nmbSetOperationMode(nmbModePortable);
        const Value expected = first.run(function.portable);
        ASSERT_NO_FATAL_FAILURE(runEntry(first, expected));
        nmbSetOperationMode(nmbModeVector);
        const Value result = second.run(function.vector);
        ASSERT_NO_FATAL_FAILURE(runEntry(second, result));
        ASSERT_EQ(first.difference(expected, second, result, false), "");
    }
}

// Two threads call the function at once. What the calls share, the thread sanitiser notices, even if their
// results are right.
TEST_P(Variants, ShareNothing)
{
    constexpr variants::Sizes sizes = {80, 40, 24};
    inBothVariants([&](nmbFunction implementation) {
        const Call first(function, sizes, 1, 0), second(function, sizes, 1, 1);
        auto other = std::async(std::launch::async, [&] { return second.run(implementation); });
        const Value result = first.run(implementation);
        EXPECT_EQ(first.difference(result, second, other.get(), true), "");
    });
}

// Keeps hundreds of refused calls out of the log.
struct SilentLog : PlatformScope {
    SilentLog()
    {
        nmb::platform.logWrite = [](int, const char*, const char*) { return 0; };
    }
};

TEST_P(Variants, DontDependOnStrides)
{
    const uint32_t strides = Call(function, {32, 24, 40}, 1, 0).strides();
    if (!strides)
        GTEST_SKIP() << "takes no stride";
    unsigned seed = 0;
    for (const variants::Sizes& sizes : {variants::Sizes{32, 24, 40}, {48, 16, 48}, {80, 40, 12}})
        inBothVariants([&](nmbFunction implementation) {
            const auto check = [&](variants::Gaps gaps, const char* name, uint32_t stride = 0) {
                variants::Sizes other = sizes;
                other.gaps = gaps;
                other.stride = stride;
                const Call packed(function, sizes, ++seed, 0), call(function, other, seed, 1);
                const Value expected = packed.run(implementation), result = call.run(implementation);
                ASSERT_EQ(call.differenceInLayout(result, packed, expected), "")
                    << name << " " << stride << " at " << sizes.width << " x " << sizes.height;
            };
            check(different, "gaps");
            for (uint32_t stride = 0; strides > 1 && stride < strides; ++stride)
                check(onlyOne, "a gap for stride", stride);
            if (function.entry) {
                check(defaults, "strides of 0");
                check(onlyFirst, "a gap, then strides of 0");
            }
        });
}

// Replaces the functions for scratch buffers: counts the requests, and refuses one of them.
struct ScratchCells {
    ScratchCells()
    {
        nmbGetScratchBufferAligned_ = [](unsigned size, unsigned alignment) {
            return take([&] { return aligned(size, alignment); });
        };
        nmbGetScratchBufferUnaligned_ = [](unsigned size) { return take([&] { return unaligned(size); }); };
        nmbReleaseScratchBuffer_ = [](void* buffer) {
            --held;
            release(buffer);
        };
    }
    ~ScratchCells()
    {
        nmbGetScratchBufferAligned_ = aligned;
        nmbGetScratchBufferUnaligned_ = unaligned;
        nmbReleaseScratchBuffer_ = release;
    }

    void refuse(int request)
    {
        refused = request;
        requests = held = most = 0;
    }

    static inline int refused, requests, held, most;

private:
    template <class Take>
    static void* take(Take real)
    {
        if (requests++ == refused)
            return nullptr;
        most = std::max(most, ++held);
        return real();
    }

    static inline const auto aligned = nmbGetScratchBufferAligned_;
    static inline const auto unaligned = nmbGetScratchBufferUnaligned_;
    static inline const auto release = nmbReleaseScratchBuffer_;
};

TEST_P(Variants, SurviveWithoutMemory)
{
    const SilentLog silent;
    ScratchCells cells;
    // Some functions need memory only for wide images, or for some values of an argument: these three seeds
    // choose all of them.
    const variants::Sizes sizes = {300, 10, 24, different};
    inBothVariants([&](nmbFunction implementation) {
        for (const unsigned seed : {1, 4, 7}) {
            cells.refuse(-1);
            const Call whole(function, sizes, seed, 0);
            const Value success = whole.run(implementation);
            const int needed = cells.requests;
            for (int request = 0; request < needed; ++request) {
                SCOPED_TRACE(testing::Message() << "seed " << seed << ", without request " << request);
                const Call call(function, sizes, seed, 1);
                cells.refuse(request);
                const Value result = call.run(implementation);
                ASSERT_EQ(cells.held, 0) << "not given back";
                ASSERT_EQ(call.writtenOutside(), "");
                if (function.result.kind != variants::Type::none && result == success)
                    ASSERT_EQ(call.differenceInLayout(result, whole, success), "") << "reported as success";
            }
        }
    });
}

TEST_P(Variants, HoldFewBuffers)
{
    ScratchCells cells;
    inBothVariants([&](nmbFunction implementation) {
        const Call call(function, {80, 40, 24}, 1, 0);
        cells.refuse(-1);
        call.run(implementation);
        EXPECT_LE(cells.most, call.number("buffers", 1));
    });
}

constexpr variants::Sizes refused = {24, 16, 24};

TEST_P(Variants, RefuseNullPointers)
{
    const SilentLog silent;
    if (!function.entry || Call(function, refused, 1, 0).has("!null"))
        GTEST_SKIP() << "checks no pointers";
    for (size_t i = 0; i < function.types.size(); ++i) {
        const auto withoutArgument = [&] {
            Call call(function, refused, 1, 0);
            call.clear(i);
            return call;
        };
        if (!function.types[i].pointer)
            continue;
        if (!withoutArgument().takesNull(i))
            expectRefusal("argument " + std::to_string(i), withoutArgument);
        else
            inBothVariants([&](nmbFunction implementation) {
                const Call call = withoutArgument();
                call.run(implementation);
                EXPECT_EQ(call.writtenOutside(), "") << "argument " << i;
            });
    }
    for (size_t member = 0; member < 3 && Call(function, refused, 1, 0).record(); ++member)
        expectRefusal("member " + std::to_string(member) + " of the correspondences", [&] {
            Call call(function, refused, 1, 0);
            nmbCorrespondences& record = *call.record();
            (member == 0   ? record.from
             : member == 1 ? record.to
                           : reinterpret_cast<const float*&>(record.indices)) = nullptr;
            return call;
        });
}

TEST_P(Variants, RefuseShortStrides)
{
    const SilentLog silent;
    const std::vector<uint32_t> checked = Call(function, refused, 1, 0).checkedStrides();
    if (!function.entry || checked.empty())
        GTEST_SKIP() << "checks no strides";
    for (const uint32_t stride : checked) {
        variants::Sizes sizes = refused;
        sizes.gaps = tooShort;
        sizes.stride = stride;
        expectRefusal("stride " + std::to_string(stride), [&] { return Call(function, sizes, 1, 0); });
    }
}

TEST_P(Variants, RefuseImagesBelowTheirWindow)
{
    const SilentLog silent;
    if (!function.entry || Call(function, refused, 1, 0).number("near", 0) < 1)
        GTEST_SKIP() << "has no window";
    for (const std::string side : {"w", "h"}) {
        if (!strstr(function.arguments, (side + ">=").c_str()))
            continue;
        variants::Sizes sizes = refused;
        sizes.choice = variants::Choice::last; // smoothed margins: otherwise a small image is all margin
        sizes.tooSmall = side[0];
        expectRefusal(side + " too small", [&] { return Call(function, sizes, 1, 0); });
    }
}

// Empty images, no vectors, kernels without a size: any number may be 0, one at a time. Without a check,
// functions divide by it, count down from it, or write before their buffers.
TEST_P(Variants, SurviveZeros)
{
    const SilentLog silent;
    if (!function.entry)
        GTEST_SKIP() << "isn't called by users";
    std::istringstream words(function.arguments);
    std::string word;
    for (size_t i = 0; i < function.types.size() && words >> word; ++i) {
        if (function.types[i].pointer || word.starts_with("stride")) // 0 may stand for a longer stride
            continue;
        inBothVariants([&](nmbFunction implementation) {
            Call call(function, refused, 1, 0);
            call.clear(i);
            call.run(implementation);
            EXPECT_EQ(call.writtenOutside(), "") << "argument " << i;
        });
    }
}

TEST_P(Variants, FilterPartsAsTheWhole)
{
    const variants::Sizes part = {64, 24, 24}, whole = {3073, 40, 24};
    const int near = Call(function, part, 1, 1).number("near", -1);
    if (near < 0)
        GTEST_SKIP() << "a result may depend on all pixels";
    inBothVariants([&](nmbFunction implementation) {
        const Call all(function, whole, 1, 0);
        all.run(implementation);
        // (x, y) is the upper left corner of a part within the whole image: at both ends of the rows, and
        // around columns at which functions may split a wide image.
        for (const auto& [x, y] :
             {std::pair(0u, 0u), {110, 16}, {530, 8}, {1000, 4}, {1036, 16}, {2040, 8}, {3009, 16}}) {
            const Call call(function, part, 1, 1);
            call.cutFrom(Call(function, whole, 1, 2), x, y);
            call.run(implementation);
            ASSERT_EQ(call.differenceFromWhole(all, x, y, near), "") << "part at " << x << ", " << y;
        }
    });
}

std::vector<const Function*> callable()
{
    std::vector<const Function*> callable;
    for (const Function& function : variants::functions())
        if (strcmp(function.arguments, "own"))
            callable.push_back(&function);
    return callable;
}

INSTANTIATE_TEST_SUITE_P(All, Variants, testing::ValuesIn(callable()),
                         [](const auto& info) { return info.param->name; });

} // namespace
