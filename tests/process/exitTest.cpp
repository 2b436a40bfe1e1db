// Leaves main while a global graph has work queued: the process ends, and not before the frame has.
#include "engine/graph/graph.h"
#include "engine/graph/jumboRunner.h"

#include <chrono>
#include <cstdio>
#include <thread>
#include <unistd.h>

using namespace zun::graph;

namespace {

constexpr int nodes = 100;

void work(NodeStub&, std::atomic<int>* done)
{
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    ++*done;
}

struct Done {
    ~Done()
    {
        if (count != nodes) {
            std::printf("only %d of %d nodes ran\n", count.load(), nodes);
            _exit(1);
        }
    }

    std::atomic<int> count = 0;
} done;
std::atomic<int>* const slot = &done.count;
// Older than everything that main makes on first use, so it is destroyed after that.
std::unique_ptr<Graph> graph;

} // namespace

int main()
{
    graph = std::make_unique<Graph>(JumboRunner::getDefault());
    for (int i = 0; i < nodes; ++i)
        graph->createNode(std::to_string(i), registrationOf<10000, work>(), Input<std::atomic<int>>(&slot));
    graph->run();
}
