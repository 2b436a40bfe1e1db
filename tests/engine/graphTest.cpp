#include "engine/graph/graph.h"
#include "engine/graph/jumboRunner.h"
#include "messageOf.h"
#include "tests/fakes.h"

#include <future>

using namespace zun::graph;

namespace {

using Number = uint64_t;

using Copy = void(NodeStub&, const Number*, Number*);
using Sum = void(NodeStub&, const Number*, const Number*, Number*);

KernelRegistrationT<Copy> copyKernel(0, hardwareCpu,
                                     [](NodeStub&, const Number* from, Number* to) { *to = *from; });
KernelRegistrationT<Sum> sumKernel(0, hardwareCpu,
                                   [](NodeStub&, const Number* a, const Number* b, Number* sum) {
                                       *sum = *a + *b;
                                   });

using Channel = ChannelValue<Number>;

struct TestGraph : Graph {
    using Graph::Graph;

    NodeBase* copy(std::string nodeName, Channel& from, Channel& to)
    {
        return createNode(std::move(nodeName), copyKernel, Input<const Number>(from), Output<Number>(to));
    }
    NodeBase* sum(std::string nodeName, Channel& a, Channel& b, Channel& to)
    {
        return createNode(std::move(nodeName), sumKernel, Input<const Number>(a), Input<const Number>(b),
                          Output<Number>(to));
    }

    using Graph::cancelled;
    using Graph::failed;
    using Graph::finishQueue;
    using Graph::framesFinished;
    using Graph::graphNodes;
    using Graph::sinks;
    using Graph::sources;
    using Graph::succeeded;
};

} // namespace

TEST(Graph, OrdersAndRanksItsNodes)
{
    const auto pool = JumboRunner::create(1, false, false);
    TestGraph graph(*pool);
    Channel in, ab, bc, out;
    // The nodes are added in the reverse of the order in which they run.
    graph.copy("C", bc, out)->setEstimates({{hardwareCpu, 2}});
    graph.copy("B", ab, bc)->setEstimates({{hardwareCpu, 7}, {hardwareGpu, 1}});
    graph.copy("A", in, ab)->setEstimates({{hardwareCpu, 5}});
    EXPECT_EQ(messageOf([&] { graph.copy("B", ab, bc); }), "Graph::addNode() : node already exists: B");
    graph.compile();
    EXPECT_EQ(graph.graphNodes[0]->rank, 2u);
    EXPECT_EQ(graph.graphNodes[1]->rank, 9u);
    EXPECT_EQ(graph.graphNodes[2]->rank, 14u);
    EXPECT_EQ(graph.sources, std::vector{graph.graphNodes[2].get()});
    EXPECT_EQ(graph.sinks, std::vector{graph.graphNodes[0].get()});

    in.value = 3;
    Number other = 4;
    EXPECT_EQ(graph.runAndWait(), 0);
    EXPECT_EQ(out.value, 3u);
    in.slot = &other;
    EXPECT_EQ(graph.runAndWait(), 0);
    EXPECT_EQ(out.value, 4u);
    EXPECT_EQ(graph.finishQueue.records[0].frameNumber, 0);
    EXPECT_EQ(graph.finishQueue.records[5].frameNumber, 1);
}

TEST(Graph, OrdersNodesThatShareNoData)
{
    const auto pool = JumboRunner::create(2, false, false);
    TestGraph graph(*pool);
    Channel in, a, b, c, d;
    NodeBase& last = *graph.copy("last", in, a);
    NodeBase& left = *graph.copy("left", in, b);
    NodeBase& right = *graph.copy("right", in, c);
    NodeBase& first = *graph.copy("first", in, d);
    for (NodeBase* const middle : {&left, &right}) {
        middle->runAfter(first);
        last.runAfter(*middle);
    }
    EXPECT_EQ(graph.runAndWait(), 0);
    EXPECT_EQ(graph.finishQueue.records[0].task.node->node, &first);
    EXPECT_EQ(graph.finishQueue.records[3].task.node->node, &last);
}

TEST(Graph, RefusesLoopsAndSecondWriters)
{
    const auto pool = JumboRunner::create(1, false, false);
    Channel a, b, c, d;
    TestGraph loop(*pool), writers(*pool);
    loop.copy("before", d, c);
    loop.sum("A", b, c, a);
    loop.copy("B", a, b);
    Channel end;
    loop.copy("after", b, end);
    EXPECT_EQ(messageOf([&] { loop.run(); }),
              "Graph::sortTopological(): loop(s) found involving nodes: A, B, after");
    writers.copy("A", a, b);
    writers.copy("B", c, b);
    EXPECT_EQ(messageOf([&] { writers.run(); }), "connection cannot have multiple source pins.");
    EXPECT_EQ(messageOf([&] { writers.run(); }), "connection cannot have multiple source pins.");
}

TEST(Graph, RunsALadderOfDiamonds)
{
    constexpr int rungs = 20;
    for (const uint32_t runners : {1, 8}) {
        const auto pool = JumboRunner::create(runners, false, false);
        TestGraph graph(*pool);
        std::vector<Channel> joints(rungs + 1), left(rungs), right(rungs);
        for (int i = 0; i < rungs; ++i) {
            const std::string name = std::to_string(i);
            graph.copy("left" + name, joints[i], left[i]);
            graph.copy("right" + name, joints[i], right[i]);
            graph.sum("joint" + name, left[i], right[i], joints[i + 1]);
        }
        for (Number frame = 1; frame <= 100; ++frame) {
            joints[0].value = frame;
            ASSERT_EQ(graph.runAndWait(), 0);
            ASSERT_EQ(joints[rungs].value, frame << rungs);
        }
        EXPECT_EQ(graph.framesFinished, 100u);
    }
}

TEST(Graph, WithoutNodesEndsItsFrameAtOnce)
{
    TestGraph graph(JumboRunner::getDefault());
    EXPECT_EQ(graph.runAndWait(), 0);
    EXPECT_EQ(graph.framesFinished, 1u);
}

TEST(Graph, CanChangeEndAndBeAwaitedTwice)
{
    const auto pool = JumboRunner::create(2, false, false);
    auto graph = std::make_unique<Graph>(*pool);
    Channel in, a, out;
    graph->createNode("first", copyKernel, Input<const Number>(in), Output<Number>(a));
    in.value = 1;
    EXPECT_EQ(graph->runAndWait(), 0);
    std::atomic<bool> ended = false;
    const auto added = graph->createNode("added", copyKernel, Input<const Number>(a), Output<Number>(out));
    added->setBody([&] {
        // wait() polls for a shorter time, then sleeps.
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        ended = true;
        return 0;
    });
    graph->run();
    const auto other = std::async(std::launch::async, [&] { return graph->wait(); });
    EXPECT_EQ(graph->wait(), 0);
    other.wait();
    EXPECT_EQ(out.value, 1u);

    ended = false;
    graph->run();
    graph.reset();
    EXPECT_TRUE(ended);
}

TEST(Graph, AFailureWithdrawsItsTasksAndLetsOtherGraphsGoOn)
{
    const auto pool = JumboRunner::create(1, false, false);
    TestGraph failing(*pool), other(*pool);
    Channel in, a, b, c, d, otherOut;
    std::promise<void> started, gate;
    Action outcome = 2;
    // Among tasks of equal rank, the one inserted last starts first: "culprit" fails while the other two
    // wait.
    failing.copy("pending1", in, b);
    failing.copy("pending2", in, c);
    NodeBase* const culprit = failing.copy("culprit", in, a);
    failing.copy("successor", a, d);
    culprit->setBody([&] {
        if (outcome) {
            started.set_value();
            gate.get_future().wait();
        }
        return outcome;
    });
    in.value = 5;
    other.copy("node", in, otherOut);

    failing.run();
    started.get_future().wait();
    other.run();
    EXPECT_EQ(messageOf([&] { failing.run(); }), "Graph::checkCanRun() : last frame not finished.");
    gate.set_value();
    EXPECT_EQ(failing.wait(), 1);
    EXPECT_EQ(other.wait(), 0);
    EXPECT_EQ(otherOut.value, 5u);
    EXPECT_EQ(failing.failed, 1u);
    EXPECT_EQ(failing.cancelled, 2u);
    EXPECT_EQ(b.value + c.value + d.value, 0u);

    outcome = 0;
    EXPECT_EQ(failing.runAndWait(), 0);
    EXPECT_EQ(d.value, 5u);
}

TEST(Graph, LogsWhyANodeFailed)
{
    const auto pool = JumboRunner::create(1, false, false);
    TestGraph graph(*pool);
    Channel in, out;
    NodeBase* const node = graph.copy("culprit", in, out);
    CapturedLog log("E TARU: Graph node \"culprit\" failed");
    const std::pair<std::function<Action()>, std::string> cases[] = {
        {[]() -> Action { throw std::runtime_error("no memory"); }, ": no memory"},
        {[]() -> Action { throw 1; }, ": unknown exception"},
        {[] { return 2; }, " with 2"},
    };
    for (const auto& [body, line] : cases) {
        node->setBody(body);
        EXPECT_EQ(graph.runAndWait(), 1);
        EXPECT_EQ(log.take(), std::vector{line});
    }
}

TEST(Graph, WaitsForEveryInputAgainAfterAFailure)
{
    const auto pool = JumboRunner::create(1, false, false);
    TestGraph graph(*pool);
    Channel in, a, b, out;
    Action outcome = 1;
    graph.copy("first", in, a);
    graph.copy("culprit", a, b)->setBody([&] { return outcome; });
    graph.sum("joint", a, b, out);
    in.value = 1;
    EXPECT_EQ(graph.runAndWait(), 1); // `joint` has got only one of its two inputs
    outcome = 0;
    in.value = 2;
    EXPECT_EQ(graph.runAndWait(), 0);
    EXPECT_EQ(out.value, 4u);
}

TEST(Graph, LeavesNothingBehindWhenANodeCannotBePlaced)
{
    const auto pool = JumboRunner::create(1, false, false);
    KernelRegistrationT<void(NodeStub&)> gpuOnly(0, hardwareGpu, [](NodeStub&) {});
    // The pool has a runner for this node, but choosing it fails, because that needs the node's estimates.
    struct Broken : NodeT<Copy> {
        using NodeT::NodeT;
        const Estimates& estimates() const override { throw std::runtime_error("broken"); }
    };
    Channel in, a, b;
    TestGraph unsupported(*pool), broken(*pool), sound(*pool);
    NodeBase* const first = unsupported.copy("sound", in, a);
    unsupported.createNode("gpu", gpuOnly)->runAfter(*first);
    broken.copy("sound", in, a);
    broken.addNode(
        std::make_unique<Broken>(&broken, "broken", copyKernel, Input<const Number>(in), Output<Number>(b)));
    sound.copy("sound", in, a);
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(messageOf([&] { unsupported.run(); }),
                  "JumboRunner::findBestEtfRunner() : no hardware runner can run task");
        EXPECT_EQ(messageOf([&] { broken.run(); }), "broken");
        EXPECT_EQ(broken.wait(), 1);
        EXPECT_EQ(sound.runAndWait(), 0);
    }
}

TEST(Graph, CountsNoTimeWhenTheClockWasSetBack)
{
    struct ClockSetBack : TestGraph {
        using TestGraph::TestGraph;
        void notifyFinish(NodeTask task) override
        {
            task.start = task.end + 1;
            Graph::notifyFinish(task);
        }
    };
    const auto pool = JumboRunner::create(1, false, false);
    ClockSetBack graph(*pool);
    Channel in, out;
    NodeBase* const node = graph.copy("node", in, out);
    node->setEstimates({{hardwareCpu, 1000}});
    for (int i = 0; i < 2; ++i)
        graph.runAndWait();
    EXPECT_EQ(node->getEstimates(), (INode::Times{{hardwareCpu, 500}}));
    EXPECT_EQ(node->getLastDurations(), (INode::Times{{hardwareCpu, 0}}));
}
