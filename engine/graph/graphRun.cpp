#include "engine/graph/graph.h"
#include "engine/graph/jumboRunner.h"

#include <algorithm>

namespace zun::graph {

void FinishQueue::reset(size_t capacity)
{
    records.assign(std::max<size_t>(capacity, 1) + 1, {});
    head = tail = 0;
}

void FinishQueue::push(const FinishRecord& record)
{
    records[tail] = record;
    tail = after(tail);
    if (tail == head)
        head = after(head);
}

void Graph::run()
{
    std::lock_guard lock(mutex);
    checkCanRun();
    ++frameNumber;
    scheduleSources();
}

int32_t Graph::wait()
{
    soon([this] { return state == idle; });
    std::unique_lock lock(mutex);
    condition.wait(lock, [this] { return state == idle; });
    return result;
}

int32_t Graph::runAndWait()
{
    run();
    return wait();
}

void Graph::checkCanRun()
{
    if (state != idle)
        throw std::runtime_error("Graph::checkCanRun() : last frame not finished.");
    compileIfChanged();
    // Makes sure that the pool can run every node. Once the frame runs, there is no caller to throw to.
    for (const auto& node : nodes)
        pool.requireRunner(*node);
    result = 0;
    succeeded = failed = cancelled = outstanding = 0;
}

void Graph::scheduleSources()
{
    // The pool keeps its tasks sorted by rank. In this order each one goes to their end, and no others move.
    std::ranges::sort(sources, {}, [](const GraphNode* node) { return std::pair(node->rank, node->number); });
    state = running;
    if (sources.empty())
        return endFrame(0);
    std::lock_guard poolLock(pool.mutex);
    try {
        const uint64_t time = now();
        for (GraphNode* source : sources)
            submit(makeTask(*source, time), time);
        pool.dispatch();
    } catch (...) {
        failFrame();
        throw;
    }
}

void Graph::notifyFinish(NodeTask task)
{
    std::unique_lock lock(mutex, std::defer_lock);
    if (!soon([&] { return lock.try_lock(); }))
        lock.lock();
    task.processed = now();
    const bool release = postFinish(task);
    {
        std::lock_guard poolLock(pool.mutex);
        if (release)
            releaseSuccessors(task);
        // Dispatches even when no successor was released: the runner that has finished the task is idle now,
        // and a task of another graph may be waiting for it.
        pool.dispatch(&task);
    }
    finishQueue.push({frameNumber, task});
}

// Counts a finished task. The frame ends with its last task, and fails with one that has failed. Returns true
// when the successors may run.
bool Graph::postFinish(const NodeTask& task)
{
    if (state == idle)
        throw std::runtime_error("Graph::postFinish() : wrong graph state in postFinish");
    --outstanding;
    if (task.result == 0) {
        ++succeeded;
        // The wall clock may have been set back during the task.
        const uint64_t duration = task.end > task.start ? task.end - task.start : 0;
        task.node->node->estimates().at(task.hardware).update(duration);
        if (state == running) {
            if (succeeded == graphNodes.size()) {
                computeUpwardRanks();
                endFrame(0);
            }
            return true;
        }
    } else if (state == running || task.result == 1) {
        ++failed;
    }
    std::lock_guard poolLock(pool.mutex);
    failFrame();
    return false;
}

// This function and all below it, but for endFrame, need the pool's mutex locked.
void Graph::releaseSuccessors(const NodeTask& task)
{
    for (const PinRef& output : task.node->outList)
        for (const auto& [sink, pin] : output.connection->sinks) {
            if (sink->waiting.pending == 0)
                sink->waiting = makeTask(*sink, task.processed);
            if (--sink->waiting.pending == 0)
                submit(sink->waiting, task.processed);
        }
}

NodeTask Graph::makeTask(GraphNode& node, uint64_t time)
{
    NodeTask task;
    task.graph = this;
    task.node = &node;
    task.pending = static_cast<int32_t>(node.inList.size());
    task.created = time;
    return task;
}

void Graph::submit(NodeTask task, uint64_t time)
{
    task.ready = time;
    pool.insert(task);
    ++outstanding;
}

void Graph::cancelPending()
{
    const auto withdrawn = static_cast<uint32_t>(pool.withdraw(*this));
    cancelled += withdrawn;
    outstanding -= withdrawn;
}

// Withdraws the tasks that haven't started. The graph's run for this frame ends when those that have started
// are finished.
void Graph::failFrame()
{
    state = failing;
    cancelPending();
    for (const auto& node : graphNodes)
        node->waiting.pending = 0;
    if (outstanding == 0)
        endFrame(1);
}

void Graph::endFrame(int32_t frameResult)
{
    state = idle;
    result = frameResult;
    ++framesFinished;
    condition.notify_all();
}

} // namespace zun::graph
