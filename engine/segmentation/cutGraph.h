// Minimum cut of a graph whose nodes are connected to a source and a sink.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace TARU {

// A graph can be cut only once, because the flow uses up its capacities.
struct SegCutGraph {
    enum Tree : uint8_t { source, sink };

    struct Node {
        int32_t next = -1;    // the next active node; the node itself at the list's end, -1 outside the list
        int32_t parent = 0;   // the arc to the parent; 0 in no tree; toTerminal or orphaned in cutGraph.cpp
        int32_t first = 0;    // the first arc that leaves the node; 0 for none
        int32_t stamp = 0;    // how often flow had been sent when "distance" was last known to be right
        int32_t distance = 0; // steps to the terminal; 1 for a node that is connected to it
        float terminal = 0;   // residual capacity from the source if positive, to the sink if negative
        Tree tree = source;
    };
    // Arcs are stored in pairs of opposite direction: arc e ^ 1 is arc e reversed.
    struct Arc {
        int32_t target = 0;
        int32_t next = 0; // the next arc that leaves the same node; 0 at the end
        float residual = 0;
    };

    std::vector<Node> nodes;
    std::vector<Arc> arcs{2}; // the first pair is unused: an index of 0 means no arc
    double flow = 0;

    explicit SegCutGraph(size_t count) : nodes(count) {}
};

// Connects two nodes with the same capacity in both directions. Logs and ignores an invalid node or a
// negative weight.
void cutGraphAddEdge(SegCutGraph& graph, int32_t i, int32_t j, float weight);
// Adds to the capacities from the source to the node and from the node to the sink. Logs and ignores an
// invalid node.
void cutGraphAddTermWeights(SegCutGraph& graph, int32_t i, float source, float sink);

void cutGraphMaxFlow(SegCutGraph& graph);

// Tells on which side of the cut a node is, after cutGraphMaxFlow. Nodes that neither terminal reaches count
// as the source's.
bool cutGraphInSourceSegment(const SegCutGraph& graph, int32_t i);

} // namespace TARU
