// A thread that carries out requests one after another. Callers wait for the result or get it reported.
#pragma once

#include "engine/base/log.h"
#include "engine/base/queue.h"
#include "taru/types.h"

#include <condition_variable>
#include <exception>
#include <functional>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>
#include <vector>

namespace TARU {

// A request is any record that can be copied. Every accepted request is carried out and completed exactly
// once, first in, first out. The destructor completes the queued requests. Meanwhile submit() refuses new
// ones, even from a Report that is told the end of a queued one.
template <class Request>
class RequestWorker {
public:
    // Work carries out a request. Report is told its status, unless a caller waits for it. Both run on the
    // worker's thread. When Work throws, the status is TARU_ERROR_MALLOC for std::bad_alloc and
    // TARU_ERROR_INTERNAL for anything else.
    using Work = std::function<Status(Request&)>;
    using Report = std::function<void(Status, Request&)>;

    // Whether a request still takes up capacity while it is reported. If not, a Report, or a thread that it
    // notifies, can always replace the request by another.
    enum class ReportedCounts { no, yes };

    // The capacity counts queued requests and the one that is being carried out. Throws when there is no
    // memory or no thread.
    RequestWorker(uint32_t capacity, Work work, Report report = {},
                  ReportedCounts reportedCounts = ReportedCounts::no);
    ~RequestWorker() { finish(); }

    // Refuses new requests, and returns when the queued ones are completed and all waiting callers know it.
    void finish();

    // Queues a request whose status goes to Report. Returns false when the worker is full or finishing.
    bool submit(const Request& request) { return push(request, Completion::report); }

    // Waits until the request is completed and returns its status, or nothing when the request was refused.
    // When a Report calls this, the request is carried out at once, before the queued ones.
    std::optional<Status> submitAndWait(const Request& request);

private:
    enum class Completion { report, wait, done };
    struct Element {
        Element* next = nullptr;
        Request request{};
        Completion completion{};
        Status status{};
    };

    Element* push(const Request& request, Completion completion);
    void loop();
    Status carryOut(Request& request) const;

    const Work work_;
    const Report report_;
    const ReportedCounts reportedCounts_;
    std::vector<Element> elements_;
    Element exit_; // queued last: ends the thread
    QueueThreadsafe<Element> free_;
    QueueThreadsafeCntInNbkOutBlk<Element> queue_; // has room for all elements and `exit_`
    std::mutex mutex_;     // guards completion and status of elements with a waiting caller, and `waiting_`
    uint32_t waiting_ = 0; // callers of submitAndWait()
    std::condition_variable done_;
    std::thread thread_;
};

template <class Request>
RequestWorker<Request>::RequestWorker(uint32_t capacity, Work work, Report report,
                                      ReportedCounts reportedCounts)
    : work_(std::move(work)), report_(std::move(report)), reportedCounts_(reportedCounts),
      elements_(capacity), queue_(capacity + 1)
{
    for (Element& element : elements_)
        free_.PushBack(&element, 0);
    thread_ = std::thread([this] { loop(); });
}

template <class Request>
void RequestWorker<Request>::finish()
{
    queue_.PushBack(&exit_, 1);
    if (thread_.joinable())
        thread_.join();
    std::unique_lock lock(mutex_);
    done_.wait(lock, [this] { return !waiting_; });
}

template <class Request>
std::optional<Status> RequestWorker<Request>::submitAndWait(const Request& request)
{
    if (std::this_thread::get_id() == thread_.get_id()) {
        Request own = request;
        return carryOut(own);
    }
    std::unique_lock lock(mutex_); // taken first: the request can't be completed before `waiting_` counts it
    Element* const element = push(request, Completion::wait);
    if (!element)
        return {};
    // When this thread is cancelled, done_.wait() doesn't return, and the destructor goes on waiting: until
    // the request is completed, it uses the caller's memory.
    struct Wait {
        RequestWorker& worker;
        std::unique_lock<std::mutex>& lock;
        Element& element;

        void untilDone()
        {
            worker.done_.wait(lock, [this] { return element.completion == Completion::done; });
        }
        ~Wait()
        {
            untilDone();
            worker.free_.PushBack(&element, 0);
            --worker.waiting_;
            worker.done_.notify_all();
        }
    } wait{*this, lock, *element};
    ++waiting_;
    wait.untilDone();
    return element->status;
}

template <class Request>
typename RequestWorker<Request>::Element* RequestWorker<Request>::push(const Request& request,
                                                                       Completion completion)
{
    Element* const element = free_.PopFront();
    if (!element)
        return nullptr;
    element->request = request;
    element->completion = completion;
    if (queue_.PushBack(element, 0)) { // the worker is finishing
        free_.PushBack(element, 0);
        return nullptr;
    }
    return element;
}

template <class Request>
void RequestWorker<Request>::loop()
{
    for (Element* element; (element = queue_.PopFront()) != &exit_;) {
        const Status status = carryOut(element->request);
        if (element->completion == Completion::wait) {
            std::lock_guard lock(mutex_);
            element->status = status;
            element->completion = Completion::done;
            done_.notify_all();
        } else {
            Request request = element->request; // the element may be taken again before Report has returned
            if (reportedCounts_ == ReportedCounts::no)
                free_.PushBack(element, 0);
            if (report_)
                report_(status, request);
            if (reportedCounts_ == ReportedCounts::yes)
                free_.PushBack(element, 0);
        }
    }
}

template <class Request>
Status RequestWorker<Request>::carryOut(Request& request) const
{
    try {
        return work_(request);
    } catch (const std::bad_alloc&) {
        logFailure("TARU - Request failed: no memory");
        return TARU_ERROR_MALLOC;
    } catch (const std::exception& exception) {
        logFailure("TARU - Request failed: %s", exception.what());
    } catch (...) {
        logFailure("TARU - Request failed: unknown exception");
    }
    return TARU_ERROR_INTERNAL;
}

} // namespace TARU
