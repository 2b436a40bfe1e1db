#include "engine/graph/jumboRunner.h"
#include "engine/graph/kernel.h"

#include <gtest/gtest.h>

#include <future>

using namespace zun::graph;

namespace {

using Signature = void(NodeStub&);

// Opens the pool's protected members.
struct OpenPool : JumboRunner {
    static std::string describe(JumboRunner& pool)
    {
        std::string text = std::to_string(pool.*&OpenPool::hardwareMask) + ":";
        for (const auto* runner : pool.*&OpenPool::runners)
            text += " " + std::to_string(runner->id);
        return text;
    }
};

// A node outside of any graph, with kernels for CPU and GPU and the given estimates of their running times.
struct TestNode {
    explicit TestNode(
        uint64_t cpu, uint64_t gpu, uint64_t rank = 0, std::function<void()> work = [] {})
        : registration(
              0, hardwareCpu, [work](NodeStub&) { work(); }, hardwareGpu, [work](NodeStub&) { work(); }),
          node(nullptr, "", registration), graphNode{&node}
    {
        node.setEstimates({{hardwareCpu, cpu}, {hardwareGpu, gpu}});
        const uint64_t best = std::min(cpu, gpu);
        node.estimates().at(hardwareCpu).excess = cpu - best;
        node.estimates().at(hardwareGpu).excess = gpu - best;
        graphNode.rank = rank;
    }

    KernelRegistrationT<Signature> registration;
    NodeT<Signature> node;
    GraphNode graphNode;
};

// Takes the place of a graph: dispatches whenever a task has finished, and collects the finished tasks in
// order.
struct Receiver : INotifyFinish {
    Receiver(JumboRunner& pool, size_t expected) : pool(pool), expected(expected) {}

    void dispatch(std::initializer_list<TestNode*> nodes, const NodeTask* trigger = nullptr)
    {
        std::lock_guard lock(pool.mutex);
        for (TestNode* node : nodes) {
            NodeTask task;
            task.graph = this;
            task.node = &node->graphNode;
            pool.insert(task);
        }
        pool.dispatch(trigger);
    }
    void notifyFinish(NodeTask task) override
    {
        std::lock_guard lock(pool.mutex);
        finished.push_back(task);
        pool.dispatch(&task);
        if (finished.size() == expected)
            done.set_value();
    }
    std::vector<int32_t> runnersUsed()
    {
        done.get_future().wait();
        std::lock_guard lock(pool.mutex); // waits for the end of the last notifyFinish
        std::vector<int32_t> used;
        for (const NodeTask& task : finished)
            used.push_back(task.runner);
        return used;
    }

    JumboRunner& pool;
    size_t expected;
    std::vector<NodeTask> finished;
    std::promise<void> done;
};

} // namespace

TEST(JumboRunner, HasTheRunnersAskedFor)
{
    EXPECT_EQ(OpenPool::describe(*JumboRunner::create(20, false, false)), "129: 7000 0 1 2 3 4 5 6 7");
    EXPECT_EQ(OpenPool::describe(*JumboRunner::create(0, true, false)), "130: 7000 1000");
    EXPECT_EQ(OpenPool::describe(*JumboRunner::create(2, true, true)), "135: 7000 2000 1000 0 1");
    EXPECT_THROW(JumboRunner::create(0, false, false), std::runtime_error);
    EXPECT_EQ(&JumboRunner::getDefault(), &JumboRunner::getDefault());
}

TEST(JumboRunner, PlacesATaskWhereItEndsFirst)
{
    constexpr uint64_t minute = 60'000'000'000;
    const auto pool = JumboRunner::create(2, true, false);
    std::promise<void> gate;
    TestNode fast(5000, 1000), onGpu(2 * minute, minute, 0, [&] { gate.get_future().wait(); });
    // The fast task goes to the GPU while that is idle, and to the CPU while the GPU is busy for a minute.
    Receiver idle(*pool, 1), blocked(*pool, 1), busy(*pool, 1);
    idle.dispatch({&fast});
    EXPECT_EQ(idle.runnersUsed(), (std::vector{1000}));
    blocked.dispatch({&onGpu});
    busy.dispatch({&fast});
    EXPECT_EQ(busy.runnersUsed(), (std::vector{0}));
    gate.set_value();
    EXPECT_EQ(blocked.runnersUsed(), (std::vector{1000}));
}

TEST(JumboRunner, KeepsASuccessorOnTheRunnerOfItsInput)
{
    const auto pool = JumboRunner::create(2, false, false);
    TestNode before(0, 0), after(0, 0), stranger(0, 0);
    Connection connection{nullptr, &before.graphNode, 0, {{&after.graphNode, 0}}};
    before.graphNode.outList = {{&before.graphNode, 0, &connection}};
    NodeTask trigger;
    trigger.node = &before.graphNode;
    trigger.runner = 1;
    for (auto [node, runner] : {std::pair{&after, 1}, {&stranger, 0}}) {
        Receiver receiver(*pool, 1);
        receiver.dispatch({node}, &trigger);
        EXPECT_EQ(receiver.runnersUsed(), (std::vector{runner}));
    }
}

TEST(JumboRunner, StartsTheTaskThatLosesLeastOnASlowerRunner)
{
    constexpr uint64_t minute = 60'000'000'000;
    const auto pool = JumboRunner::create(1, true, false);
    std::promise<void> gate;
    TestNode blocker(100 * minute, 50 * minute, 0, [&] { gate.get_future().wait(); });
    TestNode losesMuch(10 * minute, minute, 10 * minute), losesLittle(2 * minute, minute, 5 * minute);
    Receiver blocked(*pool, 1), receiver(*pool, 2);
    blocked.dispatch({&blocker});
    receiver.dispatch({&losesMuch, &losesLittle});
    EXPECT_EQ(receiver.runnersUsed(), (std::vector{0, 0}));
    EXPECT_EQ(receiver.finished[0].node, &losesLittle.graphNode);
    gate.set_value();
    blocked.runnersUsed();
}

TEST(JumboRunner, CanBeDestroyedWhileTasksFollowOneAnother)
{
    struct Endless : INotifyFinish {
        void notifyFinish(NodeTask task) override
        {
            std::lock_guard lock(pool->mutex);
            pool->insert(task);
            pool->dispatch(&task);
        }
        JumboRunner* pool;
    } endless;
    TestNode node(0, 0);
    auto pool = JumboRunner::create(8, true, true);
    endless.pool = pool.get();
    {
        std::lock_guard lock(pool->mutex);
        NodeTask task;
        task.graph = &endless;
        task.node = &node.graphNode;
        for (int i = 0; i < 20; ++i)
            pool->insert(task);
        pool->dispatch();
    }
    pool.reset();
}
