// Measures the overhead per node of a task graph, with empty nodes, for different graphs and numbers of
// threads (runners). Compares with oneTBB's flow graph where that is installed.
#include "engine/graph/graph.h"
#include "engine/graph/jumboRunner.h"

#include <algorithm>
#include <chrono>
#include <cstdio>

#ifdef HAS_TBB
#    include <tbb/flow_graph.h>
#    include <tbb/task_arena.h>
#endif

namespace {

using namespace zun::graph;

// A kind of graph: inputs(i) returns the numbers of the nodes, up to two, on which node i depends.
struct Shape {
    const char* name;
    // The numbers must be smaller than node: both measurements create the nodes in ascending
    // order, and the TBB one looks up its inputs among those that exist already.
    std::vector<int> (*inputs)(int node);
};

const Shape shapes[] = {
    {"independent", [](int) { return std::vector<int>(); }},
    {"chain", [](int node) { return node ? std::vector{node - 1} : std::vector<int>(); }},
    {"diamonds",
     [](int node) {
         // Node 0 starts, 1 and 2 depend on it, and 3 joins them and starts the next diamond. So
         // node 5 gets (5 - 1) / 3 * 3 = 3, and node 6 gets 4 and 5.
         if (node == 0)
             return std::vector<int>();
         return node % 3 ? std::vector{(node - 1) / 3 * 3} : std::vector{node - 2, node - 1};
     }},
    {"tree", [](int node) { return node ? std::vector{(node - 1) / 2} : std::vector<int>(); }},
};

// frame() runs a whole graph. Calls it for 200 ms, at least five times, and returns the median time in
// microseconds per node.
template <class Frame>
double measure(int nodes, Frame frame)
{
    using Clock = std::chrono::steady_clock;
    for (int i = 0; i < 3; ++i)
        frame();
    std::vector<double> times;
    const auto end = Clock::now() + std::chrono::milliseconds(200);
    while (times.size() < 5 || Clock::now() < end) {
        const auto start = Clock::now();
        frame();
        times.push_back(std::chrono::duration<double, std::micro>(Clock::now() - start).count() / nodes);
    }
    // Puts just the middle element in its place, which is enough for a median. With an even count
    // it is the upper of the two middle ones: the fourth smallest of six.
    std::nth_element(times.begin(), times.begin() + times.size() / 2, times.end());
    return times[times.size() / 2];
}

double measureGraph(const Shape& shape, int nodes, int runners)
{
    // Static, so the registrations are made in the first call and serve the later ones. The
    // pointers of a kernel are its inputs followed by its output.
    static KernelRegistrationT<void(NodeStub&, int*)> source(0, hardwareCpu, [](NodeStub&, int*) {});
    static KernelRegistrationT<void(NodeStub&, int*, int*)> oneInput(0, hardwareCpu,
                                                                     [](NodeStub&, int*, int*) {});
    static KernelRegistrationT<void(NodeStub&, int*, int*, int*)> twoInputs(
        0, hardwareCpu, [](NodeStub&, int*, int*, int*) {});

    // Declared before the graph, which refers to it, and thus destroyed after it.
    const auto pool = JumboRunner::create(runners, false, false);
    // The address of a slot stands for a node's result: an input with the same address as an
    // earlier output is all that tells the graph of an edge. The vector has its full size from the
    // start, since growing would move the slots. The kernels never touch the values.
    std::vector<int*> slots(nodes);
    Graph graph(*pool);
    for (int i = 0; i < nodes; ++i) {
        const std::vector<int> inputs = shape.inputs(i);
        const std::string name = std::to_string(i);
        if (inputs.empty())
            graph.createNode(name, source, Output<int>(&slots[i]));
        else if (inputs.size() == 1)
            graph.createNode(name, oneInput, Input<int>(&slots[inputs[0]]), Output<int>(&slots[i]));
        else
            graph.createNode(name, twoInputs, Input<int>(&slots[inputs[0]]), Input<int>(&slots[inputs[1]]),
                             Output<int>(&slots[i]));
    }
    return measure(nodes, [&] { graph.runAndWait(); });
}

#ifdef HAS_TBB
double measureTbb(const Shape& shape, int count, int threads)
{
    using namespace tbb::flow;
    tbb::task_arena arena(threads);
    // A flow graph runs its tasks in the arena where it was constructed, so it is built in here to
    // keep to the given number of threads.
    return arena.execute([&] {
        graph graph;
        // Edges refer to nodes by address, so each node has its own allocation and stays put while
        // the vector grows.
        std::vector<std::unique_ptr<continue_node<continue_msg>>> nodes;
        std::vector<continue_node<continue_msg>*> sources;
        for (int i = 0; i < count; ++i) {
            // Such a node runs once it has a message from each predecessor, so a node with two
            // inputs waits for both. One without inputs has to be started by hand, which is what
            // sources is for.
            nodes.push_back(std::make_unique<continue_node<continue_msg>>(graph, [](continue_msg) {}));
            for (const int input : shape.inputs(i))
                make_edge(*nodes[input], *nodes[i]);
            if (shape.inputs(i).empty())
                sources.push_back(nodes.back().get());
        }
        return measure(count, [&] {
            for (auto* source : sources)
                source->try_put(continue_msg());
            graph.wait_for_all();
        });
    });
}
#endif

} // namespace

int main()
{
    std::printf("Microseconds per empty node, with 1, 2, 4 and 8 runners (in brackets: oneTBB)\n");
    for (const Shape& shape : shapes)
        for (const int nodes : {10, 100, 1000, 10000}) {
            std::printf("%-11s %5d nodes", shape.name, nodes);
            for (const int runners : {1, 2, 4, 8}) {
                std::printf("  %6.2f", measureGraph(shape, nodes, runners));
#ifdef HAS_TBB
                std::printf(" (%.2f)", measureTbb(shape, nodes, runners));
#endif
                std::fflush(stdout);
            }
            std::printf("\n");
        }
}
