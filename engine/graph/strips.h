// Splits work into strips that run in parallel.
#pragma once

#include "engine/graph/graph.h"

namespace zun::graph {

// A range of rows or other items, from `first` to `end` - 1.
struct Share {
    uint32_t first;
    uint32_t end;
};

// Returns the items, out of `total`, that belong to a strip. When they don't divide evenly, the first strips
// get one more.
constexpr Share evenShare(uint32_t total, uint32_t strips, uint32_t strip)
{
    const uint32_t size = total / strips, longer = total % strips;
    const uint32_t first = strip * size + (strip < longer ? strip : longer);
    return {first, first + size + (strip < longer)};
}

// Calls a function for every strip on the process's pool of runners. The function must not wait for other
// strips or graphs: it would block a runner that they may need.
class Strips {
public:
    // Called with the strip's number and the hardware on which to do its work.
    using Work = std::function<void(uint32_t strip, HardwareType hardware)>;

    // The log names strips by `name` and their number.
    Strips(const std::string& name, uint32_t count, Work work, uint32_t hardware = hardwareCpu);

    // Restricts one strip to other hardware.
    void place(uint32_t strip, uint32_t hardware) { nodes_[strip]->mask(hardware); }

    // Runs all strips and waits for them. Returns 0, or 1 when a strip threw an exception; others may then
    // have been skipped.
    int32_t run() { return graph_.runAndWait(); }

private:
    const ChannelValue<Work> work_;
    std::vector<ChannelValue<uint32_t>> numbers_;
    std::vector<INode*> nodes_;
    Graph graph_; // declared last, because its destructor waits for nodes that use the other members
};

} // namespace zun::graph
