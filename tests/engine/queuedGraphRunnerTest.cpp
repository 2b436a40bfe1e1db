#include "engine/graph/queuedGraphRunner.h"

#include <gtest/gtest.h>

#include <future>
#include <memory>

using zun::graph::QueuedGraphRunner;

TEST(QueuedGraphRunner, KeepsTheNewestItems)
{
    std::promise<void> started, gate;
    std::vector<int> processed;
    QueuedGraphRunner<int, std::unique_ptr<int>> runner;
    runner.wait();
    EXPECT_THROW(runner.feed(1, 0, nullptr), std::runtime_error);
    runner.create([&](int& item, std::unique_ptr<int>& same) {
        EXPECT_EQ(item, *same);
        processed.push_back(item);
        if (item == 0) {
            started.set_value();
            gate.get_future().wait();
        }
    });
    EXPECT_THROW(runner.create({}), std::runtime_error);

    runner.feed(2, 0, std::make_unique<int>(0));
    started.get_future().wait();
    runner.feed(2, 9, std::make_unique<int>(9));
    runner.clear();
    for (int i = 1; i < 5; ++i)
        runner.feed(2, i, std::make_unique<int>(i));
    gate.set_value();
    runner.wait();
    EXPECT_EQ(processed, (std::vector{0, 3, 4}));
}

TEST(QueuedGraphRunner, StopsAndStartsAgainWithoutTheOldItems)
{
    std::promise<void> started, gate;
    int sum = 0;
    QueuedGraphRunner<int> runner;
    runner.create([&](int& item) {
        sum += item;
        started.set_value();
        gate.get_future().wait();
    });
    runner.feed(~0u, 1);
    started.get_future().wait();
    std::thread stopper([&] { runner.stop(); });
    // feed() accepts items until stop(), on the other thread, has dropped the queue. Then it throws.
    EXPECT_THROW(while (true) runner.feed(~0u, 10), std::runtime_error);
    gate.set_value();
    stopper.join();

    runner.create([&](int& item) { sum += item; });
    runner.feed(~0u, 100);
    runner.wait();
    EXPECT_EQ(sum, 101);
}

TEST(QueuedGraphRunner, WaitMissesNoItem)
{
    int count = 0;
    QueuedGraphRunner<int> runner;
    runner.create([&](int& item) { count += item; });
    for (int i = 1; i <= 100000; ++i) {
        runner.feed(~0u, 1);
        runner.wait();
        ASSERT_EQ(count, i);
    }
}
