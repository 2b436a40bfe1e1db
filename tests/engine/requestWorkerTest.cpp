#include "engine/base/requestWorker.h"

#include "tests/fakes.h"

#include <future>
#include <semaphore>

using namespace TARU;

namespace {

struct Request {
    uint32_t number = 0;
    std::shared_future<void> gate{};
};
using Worker = RequestWorker<Request>;

// Waits until the request's gate opens, if it has one, and returns its number as status.
Status pass(Request& request)
{
    if (request.gate.valid())
        request.gate.wait();
    return Status(request.number);
}

} // namespace

TEST(RequestWorker, GivesEachWaiterItsOwnStatus)
{
    Worker worker(8, pass);
    std::vector<std::thread> threads;
    for (uint32_t t = 0; t < 8; ++t)
        threads.emplace_back([&worker, t] {
            for (uint32_t i = 0; i < 500; ++i)
                ASSERT_EQ(worker.submitAndWait({1000 * t + i}), Status(1000 * t + i));
        });
    for (std::thread& thread : threads)
        thread.join();
}

// A client may delete a feature while other threads wait for their runs.
TEST(RequestWorker, EndsWhenItsWaitersHaveTheirStatus)
{
    for (int i = 0; i < 20; ++i) {
        std::vector<std::jthread> threads; // joined after the worker's end
        std::atomic<uint32_t> begun = 0;
        Worker worker(8, [&](Request& request) {
            ++begun;
            return Status(request.number);
        });
        for (uint32_t t = 0; t < 8; ++t)
            threads.emplace_back([&worker, t] { EXPECT_EQ(worker.submitAndWait({t}), Status(t)); });
        while (begun < 8)
            std::this_thread::yield();
    }
}

// A cancelled thread ends when its request no longer uses its memory. The worker then serves others.
TEST(RequestWorker, CompletesTheRequestOfACancelledThread)
{
    std::promise<void> begun, gate;
    std::atomic<bool> isCompleted = false;
    Worker worker(1, [&](Request& request) {
        if (request.number == 1) {
            begun.set_value();
            gate.get_future().wait();
            isCompleted = true;
        }
        return Status(request.number);
    });
    std::thread caller([&] { worker.submitAndWait({1}); });
    begun.get_future().wait();
    pthread_cancel(caller.native_handle());
    gate.set_value();
    caller.join();
    EXPECT_TRUE(isCompleted);
    EXPECT_EQ(worker.submitAndWait({2}), Status(2));
}

TEST(RequestWorker, RefusesWhenFullAndCompletesTheRestAtItsEnd)
{
    std::promise<void> gate;
    std::vector<uint32_t> reported;
    {
        Worker worker(3, pass, [&](Status status, Request& request) {
            EXPECT_EQ(status, request.number);
            reported.push_back(request.number);
        });
        EXPECT_TRUE(worker.submit({1, gate.get_future().share()}));
        EXPECT_TRUE(worker.submit({2}));
        EXPECT_TRUE(worker.submit({3}));
        EXPECT_FALSE(worker.submit({4}));
        EXPECT_EQ(worker.submitAndWait({4}), std::nullopt);
        gate.set_value();
    }
    EXPECT_EQ(reported, (std::vector<uint32_t>{1, 2, 3}));
}

TEST(RequestWorker, EndsThoughEachReportSubmitsAgain)
{
    std::atomic<int> accepted = 0, reported = 0;
    {
        Worker* self = nullptr;
        Worker worker(4, pass, [&](Status, Request&) {
            ++reported;
            accepted += self->submit({});
        });
        self = &worker;
        for (int i = 0; i < 3; ++i)
            accepted += worker.submit({});
    }
    EXPECT_GE(reported, 3);
    EXPECT_EQ(accepted, reported);
}

TEST(RequestWorker, CountsTheReportedRequestOnlyIfAsked)
{
    for (const auto counts : {Worker::ReportedCounts::yes, Worker::ReportedCounts::no}) {
        int accepted = 1, reported = 0;
        std::promise<void> filled;
        Worker* self = nullptr;
        Worker worker(
            4, pass,
            [&](Status, Request& request) {
                if (reported++)
                    return;
                while (self->submit({}))
                    ++accepted;
                EXPECT_EQ(request.number, 7u) << "overwritten by a later request";
                filled.set_value();
            },
            counts);
        self = &worker;
        EXPECT_TRUE(worker.submit({7}));
        filled.get_future().wait();
        worker.finish();
        EXPECT_EQ(accepted, counts == Worker::ReportedCounts::yes ? 4 : 5);
        EXPECT_EQ(reported, accepted);
    }
}

// Clients that never have more requests under way than the worker's capacity.
TEST(RequestWorker, TakesANewRequestForEachThatItReports)
{
    constexpr uint32_t clients = 4, requests = 2000;
    std::counting_semaphore<> places(5);
    std::vector<int> reported(clients * requests);
    std::atomic<int> refused = 0;
    {
        Worker worker(5, pass, [&](Status, Request& request) {
            ++reported[request.number];
            places.release();
        });
        std::vector<std::jthread> threads;
        for (uint32_t t = 0; t < clients; ++t)
            threads.emplace_back([&, t] {
                for (uint32_t i = 0; i < requests; ++i) {
                    places.acquire();
                    refused += !worker.submit({t * requests + i});
                }
            });
    }
    EXPECT_EQ(refused, 0);
    EXPECT_EQ(reported, std::vector<int>(clients * requests, 1));
}

TEST(RequestWorker, SurvivesWorkThatThrows)
{
    CapturedLog log("E TARU: ");
    Worker worker(1, [](Request& request) -> Status {
        if (request.number)
            throw std::bad_alloc();
        throw std::runtime_error("no luck");
    });
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(worker.submitAndWait({}), TARU_ERROR_INTERNAL);
        EXPECT_EQ(log.take(), std::vector<std::string>{"TARU - Request failed: no luck"});
    }
    EXPECT_EQ(worker.submitAndWait({1}), TARU_ERROR_MALLOC);
}

TEST(RequestWorker, TakesRequestsFromItsReports)
{
    std::promise<std::optional<Status>> waited, submitted;
    Worker* self = nullptr;
    Worker worker(2, pass, [&](Status status, Request&) {
        if (status == 1) {
            waited.set_value(self->submitAndWait({7}));
            self->submit({2});
        } else {
            submitted.set_value(status);
        }
    });
    self = &worker;
    EXPECT_TRUE(worker.submit({1}));
    EXPECT_EQ(waited.get_future().get(), Status(7));
    EXPECT_EQ(submitted.get_future().get(), Status(2));
}
