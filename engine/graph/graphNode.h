// Records of a compiled graph: its connections, and a task for each node in each frame.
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

// A channel with the nodes that use it: at most one writes it (source), any number read it (sinks).
struct Connection {
    const void* channel;
    GraphNode* source = nullptr;
    int32_t sourcePin = -1;
    std::vector<std::pair<GraphNode*, uint32_t>> sinks{}; // with the index of the pin that reads the channel
};

class INotifyFinish {
public:
    // Called for each finished task, on the thread that ran it.
    virtual void notifyFinish(NodeTask task) = 0;

protected:
    ~INotifyFinish() = default;
};

// One run of a node in one frame. Times are wall-clock nanoseconds.
struct NodeTask {
    INotifyFinish* graph = nullptr;
    GraphNode* node = nullptr;
    int32_t pending = 0; // inputs that are still to be written in this frame
    HardwareType hardware{};
    int32_t runner = -1;
    Action result = 0;
    uint64_t created = 0;
    uint64_t ready = 0; // when the last input was written
    uint64_t start = 0;
    uint64_t end = 0;
    uint64_t processed = 0; // when the graph counted the task as finished
    uint64_t excess = 0;    // expected running time minus that on the node's fastest hardware

    // Runs the node and stores its result. A failure is logged with its reason.
    void run();
};

struct GraphNode {
    NodeBase* node;
    size_t number = 0; // in the order in which the nodes were added
    std::vector<Connection*> pinConnections{};
    std::vector<PinRef> inputs{};
    std::vector<PinRef> outputs{};
    std::vector<PinRef> inList{};  // the inputs that another node writes
    std::vector<PinRef> outList{}; // the outputs that another node reads
    uint64_t minEstimate = 0;
    uint64_t rank = 0; // least time from the node's start to the end of the frame, in nanoseconds
    uint64_t maxSuccessorRank = 0;
    NodeTask waiting{}; // this frame's task while only some of its inputs are written (pending > 0)
};

} // namespace zun::graph
