// Minimum cuts of small graphs whose nodes are tied to a source and a sink.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace TARU {

// Built once, cut once.
struct SegCutGraph {
    enum Tree : uint8_t { source, sink };

    struct Node {
        int32_t next = -1;    // in the list of active nodes: -1 outside it, itself at its end
        int32_t parent = 0;   // the arc to it; 0 without one, or one of the two below
        int32_t first = 0;    // arc; 0 without one
        int32_t stamp = 0;    // when the distance was right
        int32_t distance = 0; // steps to the terminal
        float terminal = 0;   // what is left to the source, or if negative to the sink
        Tree tree = source;
    };
    // They come in pairs, one for each direction, so that arc ^ 1 leads back.
    struct Arc {
        int32_t target = 0;
        int32_t next = 0; // of the same node
        float residual = 0;
    };

    std::vector<Node> nodes;
    std::vector<Arc> arcs{2}; // the first pair is unused, because 0 means none
    double flow = 0;

    explicit SegCutGraph(size_t count) : nodes(count) {}
};

// What these refuse is logged and skipped.
void cutGraphAddEdge(SegCutGraph& graph, int32_t i, int32_t j, float weight);
void cutGraphAddTermWeights(SegCutGraph& graph, int32_t i, float source, float sink);

void cutGraphMaxFlow(SegCutGraph& graph);

// After the flow: the side of the cut. Nodes that neither terminal reaches count as the source's.
bool cutGraphInSourceSegment(const SegCutGraph& graph, int32_t i);

} // namespace TARU
