// A graph of nodes that runs frame after frame on the shared runners. Nodes that name the same channel are
// connected, and run in the order of their data:
//
//     void brighten(NodeStub&, const Picture* from, Picture* to);
//     void shrink(NodeStub&, const Picture* from, Picture* to);
//
//     ChannelValue<Picture> photo, bright, small;
//     Graph graph(JumboRunner::getDefault(), "thumbnail");
//     const auto add = [&](const char* name, auto& kernel, auto& from, auto& to) {
//         graph.createNode(name, kernel, Input<const Picture>(from), Output<Picture>(to));
//     };
//     add("shrink", registrationOf<0, shrink>(), bright, small);
//     add("brighten", registrationOf<0, brighten>(), photo, bright); // runs first
//     const bool ready = graph.runAndWait() == 0;                    // as often as there are new photos
#pragma once

#include "engine/graph/graphNode.h"
#include "engine/graph/kernel.h"

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>

namespace zun::graph {

class JumboRunner;

struct FinishRecord {
    int32_t frameNumber = 0;
    NodeTask task;
};

// The last finished tasks, oldest first from head to tail.
struct FinishQueue {
    explicit FinishQueue(size_t capacity) { reset(capacity); }

    void reset(size_t capacity);
    void push(const FinishRecord& record);
    size_t after(size_t index) const { return index + 1 == records.size() ? 0 : index + 1; }

    std::vector<FinishRecord> records; // one more than the capacity: the queue is empty when head is tail
    size_t head = 0;
    size_t tail = 0;
};

// Nodes are added by one thread, never while a frame runs. Misuse throws std::runtime_error.
class Graph : public INotifyFinish {
public:
    // The pool must outlive the graph.
    explicit Graph(JumboRunner& pool, std::string name = {}) : pool(pool), name(std::move(name)) {}
    // Waits for a frame that is running.
    virtual ~Graph();

    // On failure the caller keeps the node.
    NodeBase* addNode(std::unique_ptr<NodeBase>&& node);
    NodeBase* findNode(const std::string& nodeName) const;
    // Makes and adds a node, with a ChannelView for each parameter of its kernels.
    template <class Signature, class... Views>
    NodeT<Signature>* createNode(std::string nodeName, KernelRegistrationT<Signature>& registration,
                                 Views... views)
    {
        auto node = std::make_unique<NodeT<Signature>>(this, std::move(nodeName), registration, views...);
        NodeT<Signature>* const result = node.get();
        addNode(std::move(node));
        return result;
    }

    // Connects and orders the nodes. The next frame does it by itself when nodes were added.
    void compile();
    void compileIfChanged();

    // Starts a frame: every node runs once, after those that write its inputs.
    void run();
    // Waits until no frame runs. Returns the result of the last one: 0, or 1 when a node failed. Not for
    // kernels: one that waits for another graph of its pool keeps a runner that the graph may need.
    int32_t wait();
    int32_t runAndWait();

    void notifyFinish(NodeTask task) override;

protected:
    enum State { idle, running, failing };

    void connectPins(NodeBase& node);
    std::vector<GraphNode*> sortTopological() const;
    void computeUpwardRanks();

    void checkCanRun();
    void scheduleSources();
    bool postFinish(const NodeTask& task);
    void releaseSuccessors(const NodeTask& task);
    NodeTask makeTask(GraphNode& node, uint64_t time);
    void submit(NodeTask task, uint64_t time);
    void cancelPending();
    void failFrame();
    void endFrame(int32_t frameResult);

    JumboRunner& pool;
    std::string name;
    std::vector<std::unique_ptr<NodeBase>> nodes;
    bool changed = true;
    size_t room = 0; // for tasks, in the pool

    std::vector<std::unique_ptr<GraphNode>> graphNodes;
    std::vector<std::unique_ptr<Connection>> connections;
    std::unordered_map<const void*, Connection*> connectionByChannel;
    std::vector<GraphNode*> sources;
    std::vector<GraphNode*> sinks;
    std::vector<GraphNode*> order;

    std::mutex mutex; // guards the frame's state, which is all that follows
    std::condition_variable condition;
    std::atomic<State> state = idle; // written under the mutex
    int32_t result = 0;
    uint64_t framesFinished = 0;
    // Tasks of this frame; the cancelled ones were withdrawn before they started.
    uint32_t succeeded = 0;
    uint32_t failed = 0;
    uint32_t cancelled = 0;
    uint32_t outstanding = 0;
    int32_t frameNumber = -1;
    FinishQueue finishQueue{1};
};

} // namespace zun::graph
