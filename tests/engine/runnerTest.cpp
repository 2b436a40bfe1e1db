#include "engine/graph/runner.h"
#include "messageOf.h"

#include <gtest/gtest.h>

#include <future>

namespace {

struct Task {
    std::function<int()> work;
    int result = 0;
    uint64_t start = 0;
    uint64_t end = 0;

    void run() { result = work(); }
};

using Runner = zun::runner<Task>;

int fail()
{
    throw std::runtime_error("task");
}

} // namespace

TEST(Runner, HoldsOneTaskAtATimeAndTakesTheNextFromItsCallback)
{
    std::promise<void> gate;
    std::promise<Task> failed, next;
    Runner runner;
    runner.create([&](Task&& task) {
        EXPECT_EQ(runner.getEta(), 0u);
        if (task.result == 1) {
            runner.start({[] { return 7; }}, 0);
            failed.set_value(task);
        } else {
            next.set_value(task);
        }
    });
    runner.start({[&] {
                     gate.get_future().wait();
                     return fail();
                 }},
                 0);
    EXPECT_NE(runner.getEta(), 0u);
    EXPECT_EQ(messageOf([&] { runner.start({fail}, 0); }),
              "runner::start() : eta!=0: last task still running, or a task is already submitted.");
    gate.set_value();

    const Task first = failed.get_future().get();
    EXPECT_GT(first.start, 0u);
    EXPECT_GT(first.end, 0u);
    EXPECT_EQ(next.get_future().get().result, 7);
}

TEST(Runner, CanBeCreatedAgainAfterItsInitialiserFailed)
{
    std::string calls;
    {
        Runner runner;
        EXPECT_EQ(messageOf([&] { runner.create({}, [] { throw std::runtime_error("init"); }); }), "init");
        runner.create(
            {}, [&] { calls += "init "; }, [&] { calls += "uninit"; });
        EXPECT_EQ(messageOf([&] { runner.create({}); }), "runner::create() thread already running");
        runner.start({[] { return 0; }}, 0);
    }
    EXPECT_EQ(calls, "init uninit");
}

TEST(Runner, HandsWhatEndedItsThreadToTheNextCall)
{
    // Only the thread that made a Work can copy it. The runner's thread tries to, and ends with an exception.
    struct Work {
        Work() = default;
        Work(const Work& other)
        {
            if (home != other.home)
                throw std::runtime_error("copy");
        }
        int operator()() const { return 0; }

        std::thread::id home = std::this_thread::get_id();
    };
    Runner runner;
    for (int i = 0; i < 2; ++i) {
        runner.create({});
        runner.start({Work()}, 0);
        std::string message;
        do
            message = messageOf([&] { runner.create({}); });
        while (message == "runner::create() thread already running");
        EXPECT_EQ(message, "copy");
    }
}

TEST(RunnerDeathTest, EndsTheProcessWhenItsCallbackThrows)
{
#if __has_feature(thread_sanitizer) // it can't start threads in a fork of a process with threads
    testing::GTEST_FLAG(death_test_style) = "threadsafe";
#endif
    EXPECT_DEATH(
        {
            Runner runner;
            runner.create([](Task&&) { fail(); });
            runner.start({[] { return 0; }}, 0);
            std::promise<void>().get_future().wait();
        },
        "_Error_: runner callback throwing exceptions. programming error.");
}
