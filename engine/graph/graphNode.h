// The records on which a compiled graph runs.
#pragma once

#include "engine/graph/node.h"

namespace zun::graph {

struct Connection;
struct GraphNode;
struct NodeTask;

struct PinRef {
    GraphNode* node;
    uint32_t pin;
    Connection* connection;
};

// One channel: at most one node writes it, any number read it.
struct Connection {
    const void* channel;
    GraphNode* source = nullptr;
    int32_t sourcePin = -1;
    std::vector<std::pair<GraphNode*, uint32_t>> sinks{};
};

class INotifyFinish {
public:
    // Receives each finished task on the thread that ran it.
    virtual void notifyFinish(NodeTask task) = 0;

protected:
    ~INotifyFinish() = default;
};

// One run of one node in one frame. Times are in nanoseconds of the wall clock.
struct NodeTask {
    INotifyFinish* graph = nullptr;
    GraphNode* node = nullptr;
    int32_t pending = 0; // inputs not yet produced
    HardwareType hardware{};
    int32_t runner = -1;
    Action result = 0;
    uint64_t created = 0;
    uint64_t ready = 0;
    uint64_t start = 0;
    uint64_t end = 0;
    uint64_t processed = 0;
    uint64_t excess = 0;

    // Logs why the node failed.
    void run();
};

struct GraphNode {
    NodeBase* node;
    std::vector<Connection*> pinConnections{};
    std::vector<PinRef> inputs{};
    std::vector<PinRef> outputs{};
    std::vector<PinRef> inList{};  // inputs that some node writes
    std::vector<PinRef> outList{}; // outputs that some node reads
    uint64_t minEstimate = 0;
    uint64_t rank = 0; // nanoseconds from the node's start to the end of the graph, at best
    uint64_t maxSuccessorRank = 0;
    NodeTask waiting{}; // while it is pending: has some of its inputs in this frame
};

} // namespace zun::graph
