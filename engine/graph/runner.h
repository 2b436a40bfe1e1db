// A thread that runs one task at a time.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <exception>
#include <functional>
#include <iostream>
#include <mutex>
#include <stdexcept>
#include <thread>
#include <utility>

namespace zun {

// The wall clock in nanoseconds.
inline uint64_t now()
{
    using namespace std::chrono;
    return duration_cast<nanoseconds>(system_clock::now().time_since_epoch()).count();
}

// Polls a condition for some microseconds, and returns true when it holds. Call it before a wait that is
// often short: putting a thread to sleep and waking it takes longer than many tasks.
template <class Condition>
bool soon(Condition condition)
{
    for (int i = 0; i < 100; ++i) {
        if (condition())
            return true;
        std::this_thread::yield();
    }
    return false;
}

// Task needs a member function run() and the members result, start and end. run() stores the result; when it
// throws, the runner stores 1. The runner sets start and end to the wall-clock times of the run.
template <class Task>
class runner {
public:
    runner() = default;
    ~runner();

    // Starts the thread, runs init on it and returns when that has ended, throwing what init threw. The
    // thread then passes each finished task to the callback, which may call start(), and runs uninit before
    // it ends. A callback or uninit that throws ends the process.
    void create(std::function<void(Task&&)> callback, std::function<void()> init = {},
                std::function<void()> uninit = {});

    // Runs a task. The runner must be idle. The estimate is the expected running time in nanoseconds.
    void start(const Task& task, uint64_t estimate);

    // The time at which the current task is expected to end; 0 when the runner is idle.
    uint64_t getEta() const { return eta_; }

private:
    enum State { ended, starting, ready };

    void loop();
    bool take();
    void runTask();
    void setState(State value);
    void join();
    void rethrowCaptured();
    static void mustNotThrow(const char* what, const std::function<void()>& function);

    std::function<void(Task&&)> callback_;
    std::thread thread_;
    bool stop_ = false;
    std::mutex taskMutex_; // guards submitted_, estimate_, stop_ and captured_
    std::condition_variable taskCondition_;
    std::atomic<uint64_t> eta_ = 0;
    Task submitted_;
    Task running_;
    uint64_t estimate_ = 0;
    std::atomic<State> state_ = ended; // `ready` from the end of init to the end of uninit
    std::function<void()> init_;
    std::function<void()> uninit_;
    std::exception_ptr captured_; // ended the thread; kept until a call of the owner rethrows it
};

template <class Task>
runner<Task>::~runner()
{
    {
        std::lock_guard lock(taskMutex_);
        stop_ = true;
    }
    taskCondition_.notify_all();
    const char* const text = "_Error_: unhandled exception found in runner dtor: ";
    try {
        join();
    } catch (const std::exception& exception) {
        std::cout << text << exception.what() << std::endl;
    } catch (...) {
        std::cout << text << "unknown exception" << std::endl;
    }
}

template <class Task>
void runner<Task>::create(std::function<void(Task&&)> newCallback, std::function<void()> newInit,
                          std::function<void()> newUninit)
{
    if (state_ == ready)
        throw std::runtime_error("runner::create() thread already running");
    join();
    callback_ = std::move(newCallback);
    init_ = std::move(newInit);
    uninit_ = std::move(newUninit);
    eta_ = 0;
    state_ = starting;
    thread_ = std::thread(&runner::loop, this);
    state_.wait(starting);
    if (state_ == ended)
        join();
}

template <class Task>
void runner<Task>::start(const Task& task, uint64_t expected)
{
    {
        std::lock_guard lock(taskMutex_);
        rethrowCaptured();
        if (eta_ != 0)
            throw std::runtime_error(
                "runner::start() : eta!=0: last task still running, or a task is already submitted.");
        submitted_ = task;
        estimate_ = expected;
        eta_ = now() + expected;
    }
    taskCondition_.notify_all();
}

template <class Task>
void runner<Task>::loop()
{
    try {
        if (init_)
            init_();
        setState(ready);
        while (take())
            runTask();
    } catch (...) {
        std::lock_guard lock(taskMutex_);
        captured_ = std::current_exception();
    }
    if (state_ == ready && uninit_)
        mustNotThrow("runner in-thread uninitializer", uninit_);
    setState(ended);
}

// Waits for a task. Returns false when the thread has to end instead.
template <class Task>
bool runner<Task>::take()
{
    soon([this] { return eta_ != 0; });
    std::unique_lock lock(taskMutex_);
    taskCondition_.wait(lock, [this] { return eta_ != 0 || stop_; });
    running_ = submitted_;
    return !stop_;
}

template <class Task>
void runner<Task>::runTask()
{
    running_.start = now();
    eta_ = running_.start + estimate_;
    try {
        running_.run();
    } catch (...) {
        running_.result = 1;
    }
    running_.end = now();
    eta_ = 0; // marks the runner as idle, so that the callback can start the next task
    if (callback_)
        mustNotThrow("runner callback", [this] { callback_(std::move(running_)); });
}

template <class Task>
void runner<Task>::setState(State value)
{
    state_ = value;
    state_.notify_all();
}

// Waits for the thread's end and rethrows the exception that ended it, unless start() has already done so.
template <class Task>
void runner<Task>::join()
{
    if (thread_.joinable())
        thread_.join();
    std::lock_guard lock(taskMutex_);
    rethrowCaptured();
}

template <class Task>
void runner<Task>::rethrowCaptured()
{
    if (captured_)
        std::rethrow_exception(std::exchange(captured_, nullptr));
}

template <class Task>
void runner<Task>::mustNotThrow(const char* what, const std::function<void()>& function)
{
    try {
        function();
    } catch (...) {
        std::cerr << "_Error_: " << what << " throwing exceptions. programming error." << std::endl;
        std::terminate();
    }
}

} // namespace zun
