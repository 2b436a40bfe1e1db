/*
 * Assigns tasks to runners by their earliest expected finish. Graphs insert tasks that are ready;
 * dispatch() walks them from the most urgent down, starts those that win an idle runner and leaves
 * the others pending. A finished task goes back to its graph, which inserts the successors and
 * dispatches again. From insert() on, the functions rely on the caller to hold the mutex, whereas
 * makeRoom() locks it itself.
 */
#include "engine/graph/jumboRunner.h"

#include <algorithm>
#include <limits>

namespace zun::graph {

static const INode::Estimates& estimatesOf(const NodeTask& task)
{
    return std::as_const(*task.node->node).estimates();
}

// With keys 3, 5, 5 and 8, a new 5 goes to index 3, behind its equals.
void SortedTasks::insert(int64_t key, const NodeTask& task)
{
    const auto after =
        std::upper_bound(entries_.begin(), entries_.end(), key,
                         [](int64_t wanted, const Entry& entry) { return wanted < entry.key; });
    entries_.insert(after, {key, task});
}

NodeTask SortedTasks::take(size_t index)
{
    const NodeTask task = entries_[index].task;
    entries_.erase(entries_.begin() + ptrdiff_t(index));
    return task;
}

size_t SortedTasks::eraseOf(const INotifyFinish& graph)
{
    return std::erase_if(entries_, [&](const Entry& entry) { return entry.task.graph == &graph; });
}

std::unique_ptr<JumboRunner> JumboRunner::create(uint32_t processors, bool withGpu, bool withDsp,
                                                 DispatchStrategy)
{
    if (processors == 0 && !withGpu && !withDsp)
        throw std::runtime_error("JumboRunner::create() : no threads in runner");
    if (processors == everyProcessor)
        processors = std::max(std::thread::hardware_concurrency(), 1u);

    std::unique_ptr<JumboRunner> pool(new JumboRunner);
    pool->addRunner(hardwareOther, 7000);
    if (withDsp)
        pool->addRunner(hardwareDsp, 2000);
    if (withGpu)
        pool->addRunner(hardwareGpu, 1000);
    for (uint32_t id = 0; id < std::min(processors, 8u); ++id)
        pool->addRunner(hardwareCpu, id);
    pool->availability.resize(pool->runners.size());
    pool->idleScratch.reserve(pool->runners.size());
    return pool;
}

JumboRunner& JumboRunner::getDefault()
{
    static JumboRunner* const pool = create(everyProcessor, true, true).release();
    return *pool;
}

JumboRunner::~JumboRunner()
{
    {
        std::lock_guard lock(mutex);
        stopped = true; // a task that finishes now must not start another on a runner that is gone
    }
    // Done without the lock: a thread that is finishing a task needs this mutex in notifyFinish(),
    // and waiting for that thread with the mutex locked would block both.
    for (Runners* kind : {&otherRunners, &dspRunners, &gpuRunners, &cpuRunners})
        kind->clear();
}

void JumboRunner::addRunner(HardwareType kind, HardwareThread id)
{
    const auto finish = [](HardwareRunner&, NodeTask&& task) { task.graph->notifyFinish(std::move(task)); };
    Runners& sameKind = *runnersByKind.at(kind);
    sameKind.push_back(std::make_unique<HardwareRunner>(kind, id, finish));
    runners.push_back(sameKind.back().get());
    hardwareMask |= kind;
    queuedByKind.try_emplace(kind);
}

void JumboRunner::makeRoom(ptrdiff_t more)
{
    std::lock_guard lock(mutex);
    // A negative `more` wraps around and the unsigned sum wraps back: 10 and -4 give 6. For a
    // smaller number, reserve() does nothing.
    const size_t wanted = room + size_t(more);
    pending.reserve(wanted);
    for (auto& [kind, queued] : queuedByKind)
        queued.reserve(wanted);
    room = wanted;
}

void JumboRunner::requireRunner(const INode& node) const
{
    if (!(node.mask() & hardwareMask))
        throw std::runtime_error("JumboRunner::findBestEtfRunner() : no hardware runner can run task");
}

void JumboRunner::insert(const NodeTask& task)
{
    // Bits are only added while tasks are pending, so an empty list is the moment to drop the old
    // ones.
    if (pending.empty())
        pendingKinds = 0;
    pendingKinds |= task.node->node->mask();
    pending.insert(int64_t(task.node->rank), task);
}

size_t JumboRunner::withdraw(const INotifyFinish& graph)
{
    return pending.eraseOf(graph);
}

void JumboRunner::dispatch(const NodeTask* trigger)
{
    if (pending.empty() || stopped)
        return;
    const uint64_t time = now();
    size_t idle = 0; // idle runners that some pending task can use; the loop below ends when all are taken
    for (size_t i = 0; i < runners.size(); ++i) {
        runners[i]->refreshEta();
        const uint64_t eta = runners[i]->etaSnapshot;
        // A busy runner is free at time + 1 at the earliest, even when its task is overdue, so
        // that equality with `time` means idle below. At time 100, an eta of 90 gives 101.
        availability[i] = eta ? std::max(eta, time + 1) : time;
        idle += !eta && (runners[i]->hardware & pendingKinds);
    }

    // Moves the tasks that are left in queuedByKind back to `pending`, also after an exception.
    struct Restore {
        JumboRunner& pool;
        ~Restore()
        {
            // The key is the plain rank again. These tasks came from `pending`, so its capacity
            // suffices and nothing is allocated in this destructor, where an exception would end
            // the process.
            for (auto& [kind, queued] : pool.queuedByKind)
                while (!queued.empty()) {
                    const NodeTask task = queued.take(0);
                    pool.pending.insert(int64_t(task.node->rank), task);
                }
        }
    } restore{*this};

    // Taking a task out moves only those behind it, which were visited already, so `next` stays
    // valid.
    for (size_t next = pending.size(); idle > 0 && next > 0;) {
        const size_t task = --next;
        const size_t best = findBestEtfRunner(pending[task], trigger);
        const HardwareType kind = runners[best]->hardware;
        const HardwareEstimate& expected = estimatesOf(pending[task]).at(kind);
        if (availability[best] != time) {
            // The task waits for this runner even if another is idle. Its time is booked for the
            // less urgent tasks to see: a runner that is busy until 150 becomes available at 180
            // after a task of 30.
            availability[best] += expected.estimate;
            continue;
        }
        SortedTasks& queued = queuedByKind.at(kind);
        // Starts at once when no later task can beat it: their ranks are no higher, and an excess
        // only lowers a key. Otherwise the task is queued and the runner still counts as idle, so
        // that others can compete. Rank 20 with excess 9 gives 11 and loses to rank 15 with excess
        // 0.
        if (queued.empty() && (expected.excess == 0 || task == 0)) {
            idle -= startTask(task, best, expected.estimate, time);
        } else {
            NodeTask later = pending.take(task);
            later.excess = expected.excess;
            // The key can be negative: rank 2 and excess 7 wrap around as unsigned numbers and
            // convert to -5.
            queued.insert(int64_t(later.node->rank - later.excess), later);
        }
    }
    startQueuedTasks();
}

// A busy runner can win. At time 100, an idle CPU that needs 50 finishes at 150, but a GPU that is
// free at 120 and needs 20 finishes at 140.
size_t JumboRunner::findBestEtfRunner(const NodeTask& task, const NodeTask* trigger) const
{
    // Throws when no runner fits; the loop would find none and leave the index at 0.
    requireRunner(*task.node->node);
    const INode::Estimates& estimates = estimatesOf(task);
    uint64_t best = std::numeric_limits<uint64_t>::max();
    size_t index = 0;
    for (size_t i = 0; i < runners.size(); ++i) {
        const auto expected = estimates.find(runners[i]->hardware);
        if (expected == estimates.end())
            continue;
        const uint64_t finish = availability[i] + expected->second.estimate;
        // At the same finish time, a successor prefers the runner that has just written its input.
        if (finish < best ||
            (finish == best && trigger && trigger->runner == static_cast<int32_t>(runners[i]->id) &&
             isSuccessorTask(task, *trigger))) {
            best = finish;
            index = i;
        }
    }
    return index;
}

bool JumboRunner::isSuccessorTask(const NodeTask& task, const NodeTask& trigger)
{
    for (const PinRef& output : trigger.node->outList)
        for (const auto& [sink, pin] : output.connection->sinks)
            if (sink == task.node)
                return true;
    return false;
}

// Returns false when the runner is idle again already, after a very short task.
bool JumboRunner::startTask(size_t task, size_t index, uint64_t estimate, uint64_t time)
{
    // Started before it is taken out, so that after an exception the task is still in `pending`,
    // where withdraw() finds it.
    start(*runners[index], pending[task], estimate);
    pending.take(task);
    const uint64_t eta = runners[index]->etaSnapshot;
    if (eta)
        availability[index] = std::max(eta, time + 1);
    return eta != 0;
}

void JumboRunner::startQueuedTasks()
{
    for (auto& [kind, queued] : queuedByKind) {
        if (queued.empty())
            continue;
        idleScratch.clear();
        for (const auto& runner : *runnersByKind.at(kind))
            if (runner->etaSnapshot == 0)
                idleScratch.push_back(runner.get());
        while (!queued.empty() && !idleScratch.empty()) {
            const size_t last = queued.size() - 1;
            start(*idleScratch.back(), queued[last], estimatesOf(queued[last]).at(kind).estimate);
            queued.take(last);
            if (idleScratch.back()->etaSnapshot)
                idleScratch.pop_back();
        }
    }
}

void JumboRunner::start(HardwareRunner& on, NodeTask task, uint64_t estimate)
{
    // The finished task carries both back: postFinish() updates the estimate for this hardware,
    // and findBestEtfRunner() compares the id to prefer the same runner for a successor.
    task.hardware = on.hardware;
    task.runner = on.id;
    on.runner.start(task, estimate);
    on.refreshEta();
}

} // namespace zun::graph
