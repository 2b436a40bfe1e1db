// The pool of runners on which every graph of the process runs.
#pragma once

#include "engine/graph/graphNode.h"
#include "engine/graph/runner.h"

#include <map>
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

    // By upward rank, the most urgent last; a task set aside for a slower kind of hardware ranks lower by its
    // excess.
    using Tasks = std::multimap<int64_t, NodeTask>;

    JumboRunner() = default;
    void addRunner(HardwareType kind, HardwareThread id);
    size_t findBestEtfRunner(const NodeTask& task, const NodeTask* trigger) const;
    static bool isSuccessorTask(const NodeTask& task, const NodeTask& trigger);
    bool startTask(Tasks::iterator task, size_t index, uint64_t estimate, uint64_t time);
    void startQueuedTasks();
    static void start(HardwareRunner& on, NodeTask task, uint64_t estimate);

    Runners cpuRunners, gpuRunners, dspRunners, otherRunners;
    uint32_t hardwareMask = 0;
    std::unordered_map<HardwareType, Runners*> runnersByKind{{hardwareCpu, &cpuRunners},
                                                             {hardwareGpu, &gpuRunners},
                                                             {hardwareDsp, &dspRunners},
                                                             {hardwareOther, &otherRunners}};
    std::vector<HardwareRunner*> runners; // the first of equally good ones gets the task
    Tasks pending;
    uint32_t pendingKinds = 0;          // at least the kinds on which pending tasks can run
    std::vector<uint64_t> availability; // of each runner: when it can take a task
    std::unordered_map<HardwareType, Tasks> queuedByKind;
    std::vector<HardwareRunner*> idleScratch;
    bool stopped = false;
};

} // namespace zun::graph
