// A task graph that runs frame after frame on a pool of threads. Nodes that name the same channel are
// connected: the one that writes it runs before those that read it.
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
//     const bool ready = graph.runAndWait() == 0;                    // once for each new photo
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

// A ring of the last finished tasks, from the oldest at head to the newest before tail.
struct FinishQueue {
    explicit FinishQueue(size_t capacity) { reset(capacity); }

    void reset(size_t capacity);
    void push(const FinishRecord& record);
    size_t after(size_t index) const { return index + 1 == records.size() ? 0 : index + 1; }

    std::vector<FinishRecord> records; // one more than the capacity, so that head == tail always means empty
    size_t head = 0;
    size_t tail = 0;
};

// Add nodes from one thread only, and never while a frame runs: nothing checks this. Two nodes with the same
// name, two that write the same channel, loops, and a frame started while another one runs throw
// std::runtime_error.
class Graph : public INotifyFinish {
public:
    // The pool must outlive the graph.
    explicit Graph(JumboRunner& pool, std::string name = {}) : pool(pool), name(std::move(name)) {}
    // Waits until the running frame has ended. A derived class must call wait() in its own destructor: the
    // frame may still use its members.
    virtual ~Graph();

    // When this throws, the caller still owns the node.
    NodeBase* addNode(std::unique_ptr<NodeBase>&& node);
    NodeBase* findNode(const std::string& nodeName) const;
    // Creates and adds a node. The views are an Input or an Output for each parameter of the kernel, in
    // order: they name the channels that it reads and writes.
    template <class Signature, class... Views>
    NodeT<Signature>* createNode(std::string nodeName, KernelRegistrationT<Signature>& registration,
                                 Views... views)
    {
        auto node = std::make_unique<NodeT<Signature>>(this, std::move(nodeName), registration, views...);
        NodeT<Signature>* const result = node.get();
        addNode(std::move(node));
        return result;
    }

    // Connects and sorts the nodes. run() does this by itself when nodes were added.
    void compile();
    void compileIfChanged();

    // Starts a frame: every node runs once, after those that write its inputs.
    void run();
    // Waits until no frame runs, and returns the last frame's result: 0, or 1 when a node failed. Never call
    // it from a kernel: the kernel would block a runner that the awaited graph may need.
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
    size_t room = 0; // tasks for which the graph has reserved room in the pool

    std::vector<std::unique_ptr<GraphNode>> graphNodes;
    std::vector<std::unique_ptr<Connection>> connections;
    std::unordered_map<const void*, Connection*> connectionByChannel;
    std::vector<GraphNode*> sources;
    std::vector<GraphNode*> sinks;
    std::vector<GraphNode*> order;

    std::mutex mutex; // guards the state of the frame: all members below
    std::condition_variable condition;
    std::atomic<State> state = idle; // written with the mutex locked, also read without
    int32_t result = 0;
    uint64_t framesFinished = 0;
    // Numbers of tasks in this frame. Cancelled tasks were withdrawn before they started, outstanding ones
    // haven't finished.
    uint32_t succeeded = 0;
    uint32_t failed = 0;
    uint32_t cancelled = 0;
    uint32_t outstanding = 0;
    int32_t frameNumber = -1;
    FinishQueue finishQueue{1};
};

} // namespace zun::graph
