// From its second frame on, a graph must run without allocating memory: on a runner's thread, nobody could be
// told that an allocation has failed.
#include "engine/graph/graph.h"
#include "engine/graph/jumboRunner.h"

#include <cstdio>
#include <cstdlib>
#include <new>

using namespace zun::graph;

namespace {

std::atomic<bool> counting;
std::atomic<int> allocations;

void produce(NodeStub&, int*) {}
void consume(NodeStub&, const int*) {}

} // namespace

void* operator new(std::size_t size)
{
    allocations += counting;
    void* const block = std::malloc(size);
    return block ? block : throw std::bad_alloc();
}
void operator delete(void* block) noexcept
{
    std::free(block);
}
void operator delete(void* block, std::size_t) noexcept
{
    std::free(block);
}

int main()
{
    // One node feeds thirty, so that many tasks wait for a runner at the same time.
    int value = 0;
    int* const slot = &value;
    Graph graph(JumboRunner::getDefault());
    graph.createNode("writer", registrationOf<10000, produce>(), Output<int>(&slot));
    for (int i = 0; i < 30; ++i)
        graph.createNode(std::to_string(i), registrationOf<10000, consume>(), Input<const int>(&slot));
    for (int frame = 0; frame < 200; ++frame) {
        counting = frame > 0;
        graph.runAndWait();
    }
    counting = false;
    std::printf("%d allocations\n", allocations.load());
    return allocations != 0;
}
