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
        std::lock_guard lock(mutex_);
        if (thread_.joinable() || stopping_)
            throw std::runtime_error("QueuedGraphRunner::create() : already running.");
        thread_ = std::thread([this, callback = std::move(callback)] { loop(callback); });
    }

    // Queues an entry, which is one item of each type. When more than maxQueued entries would wait, the
    // oldest are dropped, but never the new one.
    template <class... Given>
    void feed(uint32_t maxQueued, Given&&... items)
    {
        {
            std::lock_guard lock(mutex_);
            if (!thread_.joinable())
                throw std::runtime_error("QueuedGraphRunner::feed() : not created.");
            for (; !channels_.empty() && channels_.size() >= maxQueued; --queued_)
                channels_.pop_front();
            channels_.emplace_back(std::forward<Given>(items)...);
            ++queued_;
        }
        workCondition_.notify_one();
    }

    // Waits until every entry is processed or dropped.
    void wait()
    {
        std::unique_lock lock(mutex_);
        doneCondition_.wait(lock, [this] { return queued_ == 0; });
    }

    // Drops the queued entries, but not the one that the callback is processing.
    void clear()
    {
        std::lock_guard lock(mutex_);
        dropQueued();
    }

    // Drops the queued entries and ends the thread. create() can then start it again.
    void stop()
    {
        std::thread ending;
        {
            std::lock_guard lock(mutex_);
            if (!thread_.joinable())
                return;
            dropQueued();
            stopping_ = true;
            ending = std::move(thread_); // from here on feed() throws
        }
        workCondition_.notify_one();
        ending.join();
        std::lock_guard lock(mutex_);
        stopping_ = false;
    }

private:
    void loop(const std::function<void(Items&...)>& callback)
    {
        std::unique_lock lock(mutex_);
        while (true) {
            workCondition_.wait(lock, [this] { return stopping_ || !channels_.empty(); });
            if (stopping_)
                return;
            {
                std::tuple<Items...> items = std::move(channels_.front());
                channels_.pop_front();
                lock.unlock();
                std::apply(callback, items);
            }
            lock.lock();
            --queued_;
            doneCondition_.notify_all();
        }
    }

    void dropQueued()
    {
        queued_ -= static_cast<uint32_t>(channels_.size());
        channels_.clear();
        doneCondition_.notify_all();
    }

    std::thread thread_;
    std::mutex mutex_; // guards all members
    std::condition_variable workCondition_;
    std::condition_variable doneCondition_;
    std::deque<std::tuple<Items...>> channels_;
    bool stopping_ = false;
    uint32_t queued_ = 0; // entries in `channels_`, plus the one that the callback is processing
};

} // namespace zun::graph
