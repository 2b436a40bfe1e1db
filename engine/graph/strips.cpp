#include "engine/graph/strips.h"

#include "engine/graph/jumboRunner.h"

namespace zun::graph {
namespace {

template <HardwareType hardware>
void runStrip(NodeStub&, const Strips::Work* work, uint32_t strip)
{
    (*work)(strip, hardware);
}

} // namespace

Strips::Strips(const std::string& name, uint32_t count, Work given, uint32_t hardware)
    : work(std::move(given)), numbers(count), graph(JumboRunner::getDefault(), name)
{
    using Registration = KernelRegistrationT<void(NodeStub&, const Work*, uint32_t)>;
    static Registration& registration = *new Registration(10000, {{hardwareCpu, runStrip<hardwareCpu>},
                                                                  {hardwareGpu, runStrip<hardwareGpu>},
                                                                  {hardwareDsp, runStrip<hardwareDsp>}});
    for (uint32_t i = 0; i < count; ++i) {
        numbers[i].value = i;
        nodes.push_back(graph.createNode(name + std::to_string(i), registration,
                                         Input<const Work>(&work.slot), Input<uint32_t>(numbers[i])));
        nodes[i]->mask(hardware);
    }
}

} // namespace zun::graph
