// Work in strips that run at the same time.
#pragma once

#include "engine/graph/graph.h"

namespace zun::graph {

struct Range {
    uint32_t first;
    uint32_t end;
};

// A strip's part of the whole. The first ones get one more where it doesn't come out even.
constexpr Range evenShare(uint32_t total, uint32_t strips, uint32_t strip)
{
    const uint32_t size = total / strips, longer = total % strips;
    const uint32_t first = strip * size + (strip < longer ? strip : longer);
    return {first, first + size + (strip < longer)};
}

// Runs one function for every strip on the shared runners, as often as asked. The function must not wait for
// other strips, nor for another graph: it would keep a runner from them.
class Strips {
public:
    // Gets the strip's number, and the kind of hardware for which it is to do its work.
    using Work = std::function<void(uint32_t strip, HardwareType hardware)>;

    // In the log a strip has the name with its number behind it.
    Strips(const std::string& name, uint32_t count, Work work, uint32_t hardware = hardwareCpu);

    // Places one strip on other hardware.
    void place(uint32_t strip, uint32_t hardware) { nodes[strip]->mask(hardware); }

    // Returns when all have run: 0, or 1 when one threw; some may then not have run at all.
    int32_t run() { return graph.runAndWait(); }

private:
    const ChannelValue<Work> work;
    std::vector<ChannelValue<uint32_t>> numbers;
    std::vector<INode*> nodes;
    Graph graph; // ends before what its nodes use
};

} // namespace zun::graph
