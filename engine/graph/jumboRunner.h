// A pool of threads, called runners, that graphs share. It gives each task to the runner that is expected to
// finish it first.
#pragma once

#include "engine/graph/graphNode.h"
#include "engine/graph/runner.h"

#include <memory>

namespace zun::graph {

using HardwareThread = uint32_t;

// A thread that runs the tasks for one kind of hardware, one at a time.
template <class Task>
class HardwareRunnerT {
public:
    using Callback = std::function<void(HardwareRunnerT&, Task&&)>;

    HardwareRunnerT(HardwareType hardware, HardwareThread id, Callback given)
        : hardware(hardware), id(id), callback(std::move(given))
    {
        runner.create([this](Task&& task) { callback(*this, std::move(task)); });
    }

    void refreshEta() { etaSnapshot = runner.getEta(); }

    const HardwareType hardware;
    const HardwareThread id;
    const Callback callback;
    zun::runner<Task> runner;
    uint64_t etaSnapshot = 0;
};

// Tasks in ascending order of their keys; equal keys keep the order of insertion.
class SortedTasks {
public:
    bool empty() const { return entries_.empty(); }
    size_t size() const { return entries_.size(); }
    const NodeTask& operator[](size_t index) const { return entries_[index].task; }

    void reserve(size_t size) { entries_.reserve(size); }
    void insert(int64_t key, const NodeTask& task);
    NodeTask take(size_t index);
    size_t eraseOf(const INotifyFinish& graph);

private:
    struct Entry {
        int64_t key;
        NodeTask task;
    };
    std::vector<Entry> entries_;
};

enum class DispatchStrategy : uint32_t { earliestFinish = 2 };

class JumboRunner {
public:
    static constexpr uint32_t everyProcessor = ~0u;

    // Makes at most 8 runners for the CPU. The strategy is ignored: there is only one.
    static std::unique_ptr<JumboRunner> create(uint32_t processors, bool withGpu, bool withDsp,
                                               DispatchStrategy = DispatchStrategy::earliestFinish);
    // The pool of the whole process, created by the first call. It is never destroyed, because the
    // destructors of global graphs still wait for frames that run on it.
    static JumboRunner& getDefault();

    // Waits for the threads to end. All graphs that use the pool must have been destroyed before.
    ~JumboRunner();

    // Throws when no runner of the pool can run the node.
    void requireRunner(const INode& node) const;

    // Reserves memory for `more` additional tasks, or takes a reservation back when negative. Graphs reserve
    // before they run: an allocation that failed on a runner's thread couldn't be reported to anybody.
    void makeRoom(ptrdiff_t more);

    // Lock it to call insert, withdraw or dispatch. A thread that also needs a graph's mutex locks the
    // graph's first.
    std::mutex mutex;

    void insert(const NodeTask& task);
    // Removes those tasks of a graph that haven't started, and returns their number.
    size_t withdraw(const INotifyFinish& graph);
    // Starts the pending tasks whose best runner is idle. The trigger is the task that has just finished, if
    // any.
    void dispatch(const NodeTask* trigger = nullptr);

protected:
    using HardwareRunner = HardwareRunnerT<NodeTask>;
    using Runners = std::vector<std::unique_ptr<HardwareRunner>>;

    JumboRunner() = default;
    void addRunner(HardwareType kind, HardwareThread id);
    size_t findBestEtfRunner(const NodeTask& task, const NodeTask* trigger) const;
    static bool isSuccessorTask(const NodeTask& task, const NodeTask& trigger);
    bool startTask(size_t task, size_t index, uint64_t estimate, uint64_t time);
    void startQueuedTasks();
    static void start(HardwareRunner& on, NodeTask task, uint64_t estimate);

    Runners cpuRunners, gpuRunners, dspRunners, otherRunners;
    uint32_t hardwareMask = 0;
    std::unordered_map<HardwareType, Runners*> runnersByKind{{hardwareCpu, &cpuRunners},
                                                             {hardwareGpu, &gpuRunners},
                                                             {hardwareDsp, &dspRunners},
                                                             {hardwareOther, &otherRunners}};
    std::vector<HardwareRunner*> runners; // all of them; among equally good ones, the first gets the task
    // Sorted by GraphNode::rank, the least time from a task's start to the end of its frame. The last task is
    // the most urgent one.
    SortedTasks pending;
    // Mask of the hardware that pending tasks can use. Bits of tasks that were started may remain.
    uint32_t pendingKinds = 0;
    std::vector<uint64_t> availability; // the time when each runner can take a task
    // Filled only during a dispatch: tasks that compete for the idle runners of one kind of hardware, sorted
    // by rank minus excess, the time that a task loses compared with its fastest hardware. The last one
    // starts first: it is urgent and loses little.
    std::unordered_map<HardwareType, SortedTasks> queuedByKind;
    size_t room = 0; // tasks for which memory is reserved
    std::vector<HardwareRunner*> idleScratch;
    bool stopped = false;
};

} // namespace zun::graph
