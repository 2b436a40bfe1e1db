// The pool of runners on which every graph of the process runs.
#pragma once

#include "engine/graph/graphNode.h"
#include "engine/graph/runner.h"

#include <memory>

namespace zun::graph {

using HardwareThread = uint32_t;

// A runner of one kind of hardware.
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

// Tasks in ascending order of a key, equal ones as they came.
class SortedTasks {
public:
    bool empty() const { return entries.empty(); }
    size_t size() const { return entries.size(); }
    const NodeTask& operator[](size_t index) const { return entries[index].task; }

    void reserve(size_t size) { entries.reserve(size); }
    void insert(int64_t key, const NodeTask& task);
    NodeTask take(size_t index);
    size_t eraseOf(const INotifyFinish& graph);

private:
    struct Entry {
        int64_t key;
        NodeTask task;
    };
    std::vector<Entry> entries;
};

enum class DispatchStrategy : uint32_t { earliestFinish = 2 };

class JumboRunner {
public:
    static constexpr uint32_t everyProcessor = ~0u;

    // At most 8 runners for the processor. There is one strategy, whatever is asked for.
    static std::unique_ptr<JumboRunner> create(uint32_t processors, bool withGpu, bool withDsp,
                                               DispatchStrategy = DispatchStrategy::earliestFinish);
    // The pool of the process, made on first use. It is never destroyed: a global object may still have a
    // frame to wait for.
    static JumboRunner& getDefault();

    // Waits for the tasks that are running and drops the others: the pool must outlive its graphs.
    ~JumboRunner();

    // Throws when no runner of the pool can run the node.
    void requireRunner(const INode& node) const;

    // Makes room for "more" tasks beyond those it has room for, or fewer when negative. Graphs do it before
    // they run, so that nothing is allocated on a runner's thread, where nobody could be told that there is
    // no memory.
    void makeRoom(ptrdiff_t more);

    // Whoever calls what follows holds this. A graph's own mutex is locked before it, never after.
    std::mutex mutex;

    void insert(const NodeTask& task);
    // Takes back the tasks of a graph that haven't started and returns their number.
    size_t withdraw(const INotifyFinish& graph);
    // Starts the waiting tasks whose best runner is idle. The trigger is the task that has just finished.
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
    std::vector<HardwareRunner*> runners; // the first of equally good ones gets the task
    SortedTasks pending;                  // by upward rank, the most urgent last
    uint32_t pendingKinds = 0;            // at least the kinds on which pending tasks can run
    std::vector<uint64_t> availability;   // of each runner: when it can take a task
    // Set aside for the idle runners of a kind that is slower for them, which lowers their rank.
    std::unordered_map<HardwareType, SortedTasks> queuedByKind;
    size_t room = 0;
    std::vector<HardwareRunner*> idleScratch;
    bool stopped = false;
};

} // namespace zun::graph
