/*
 * Builds a graph with one node per strip. The nodes share the work function and have no outputs,
 * so nothing orders them and they can run in parallel.
 */
#include "engine/graph/strips.h"

#include "engine/graph/jumboRunner.h"

namespace zun::graph {
namespace {

// Kernels aren't told their hardware, so each kind gets an instance that passes it on.
template <HardwareType hardware>
void runStrip(NodeStub&, const Strips::Work* work, uint32_t strip)
{
    (*work)(strip, hardware);
}

} // namespace

Strips::Strips(const std::string& name, uint32_t count, Work given, uint32_t hardware)
    : work_(std::move(given)), numbers_(count), graph_(JumboRunner::getDefault(), name)
{
    using Registration = KernelRegistrationT<void(NodeStub&, const Work*, uint32_t)>;
    // Never deleted, so it outlives any Strips destroyed at exit.
    static Registration& registration = *new Registration(10000, {{hardwareCpu, runStrip<hardwareCpu>},
                                                                  {hardwareGpu, runStrip<hardwareGpu>},
                                                                  {hardwareDsp, runStrip<hardwareDsp>}});
    for (uint32_t i = 0; i < count; ++i) {
        // Nodes refer to this element by address, so numbers_ must keep its size.
        numbers_[i].value = i;
        nodes_.push_back(graph_.createNode(name + std::to_string(i), registration,
                                           Input<const Work>(&work_.slot), Input<uint32_t>(numbers_[i])));
        nodes_[i]->mask(hardware);
    }
}

} // namespace zun::graph
