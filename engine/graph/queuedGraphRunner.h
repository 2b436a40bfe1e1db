// A thread with a queue: it processes the items that it is fed, in order, while the feeding thread goes on.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <functional>
#include <mutex>
#include <stdexcept>
#include <thread>
#include <tuple>
#include <utility>

namespace zun::graph {

template <class... Items>
class QueuedGraphRunner {
public:
    QueuedGraphRunner() = default;
    ~QueuedGraphRunner() { stop(); }

    // Starts the thread, which calls the callback with one item of each type. The callback must not throw,
    // which would end the process, nor call wait() or stop(), which would wait for itself.
    void create(std::function<void(Items&...)> callback)
    {
        std::lock_guard lock(mutex);
        if (thread.joinable() || stopping)
            throw std::runtime_error("QueuedGraphRunner::create() : already running.");
        thread = std::thread([this, callback = std::move(callback)] { loop(callback); });
    }

    // Queues an entry, which is one item of each type. When more than maxQueued entries would wait, the
    // oldest are dropped, but never the new one.
    template <class... Given>
    void feed(uint32_t maxQueued, Given&&... items)
    {
        {
            std::lock_guard lock(mutex);
            if (!thread.joinable())
                throw std::runtime_error("QueuedGraphRunner::feed() : not created.");
            for (; !channels.empty() && channels.size() >= maxQueued; --queued)
                channels.pop_front();
            channels.emplace_back(std::forward<Given>(items)...);
            ++queued;
        }
        workCondition.notify_one();
    }

    // Waits until every entry is processed or dropped.
    void wait()
    {
        std::unique_lock lock(mutex);
        doneCondition.wait(lock, [this] { return queued == 0; });
    }

    // Drops the queued entries, but not the one that the callback is processing.
    void clear()
    {
        std::lock_guard lock(mutex);
        dropQueued();
    }

    // Drops the queued entries and ends the thread. create() can then start it again.
    void stop()
    {
        std::thread ending;
        {
            std::lock_guard lock(mutex);
            if (!thread.joinable())
                return;
            dropQueued();
            stopping = true;
            ending = std::move(thread); // from here on feed() throws
        }
        workCondition.notify_one();
        ending.join();
        std::lock_guard lock(mutex);
        stopping = false;
    }

private:
    void loop(const std::function<void(Items&...)>& callback)
    {
        std::unique_lock lock(mutex);
        while (true) {
            workCondition.wait(lock, [this] { return stopping || !channels.empty(); });
            if (stopping)
                return;
            {
                std::tuple<Items...> items = std::move(channels.front());
                channels.pop_front();
                lock.unlock();
                std::apply(callback, items);
            }
            lock.lock();
            --queued;
            doneCondition.notify_all();
        }
    }

    void dropQueued()
    {
        queued -= static_cast<uint32_t>(channels.size());
        channels.clear();
        doneCondition.notify_all();
    }

    std::thread thread;
    std::mutex mutex; // guards all members
    std::condition_variable workCondition;
    std::condition_variable doneCondition;
    std::deque<std::tuple<Items...>> channels;
    bool stopping = false;
    uint32_t queued = 0; // entries in `channels`, plus the one that the callback is processing
};

} // namespace zun::graph
