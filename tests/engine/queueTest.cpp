#include "engine/base/queue.h"

#include <gtest/gtest.h>
#include <thread>
#include <vector>

using namespace TARU;

namespace {

struct Element {
    Element* next = nullptr;
    int taken = 0;
};

template <typename Q>
class EveryQueue : public testing::Test {
protected:
    static Q make()
    {
        if constexpr (std::is_constructible_v<Q, uint32_t>)
            return Q(5);
        else
            return Q();
    }

    Q queue = make();
    Element a, b, c;
};
using Queues = testing::Types<Queue<Element>, QueueThreadsafe<Element>,
                              QueueThreadsafeCntInNbkOutBlk<Element>, QueueThreadsafeCntInBlkOutBlk<Element>>;
TYPED_TEST_SUITE(EveryQueue, Queues);

// Passes elements from four producers to four consumers. Each must come out exactly once.
template <typename Q>
void passElements()
{
    constexpr int threads = 4, share = 5000;
    Q queue(4);
    std::vector<Element> elements(threads * share);
    std::vector<std::thread> workers;
    for (int t = 0; t < threads; ++t) {
        workers.emplace_back([&, t] {
            for (int i = 0; i < share; ++i)
                while (queue.PushBack(&elements[t * share + i], 0))
                    std::this_thread::yield();
        });
        workers.emplace_back([&] {
            for (int i = 0; i < share; ++i) {
                EXPECT_LE(queue.Size(), 4u);
                ++queue.PopFront()->taken;
            }
        });
    }
    for (std::thread& worker : workers)
        worker.join();
    for (const Element& element : elements)
        ASSERT_EQ(element.taken, 1);
    EXPECT_EQ(queue.Size(), 0u);
}

} // namespace

TYPED_TEST(EveryQueue, KeepsOrder)
{
    auto& queue = this->queue;
    Element &a = this->a, &b = this->b, &c = this->c;
    EXPECT_EQ(queue.PushBack(&b, 0), 0);
    EXPECT_EQ(queue.PushBack(&c, 0), 0);
    EXPECT_EQ(queue.PushFront(&a, 0), 0);
    EXPECT_EQ(queue.Head(), &a);
    EXPECT_EQ(queue.Tail(), &c);
    for (Element* element : {&a, &b, &c}) {
        EXPECT_EQ(queue.PopFront(), element);
        EXPECT_EQ(element->next, nullptr);
    }
    EXPECT_EQ(queue.Size(), 0u);
    EXPECT_EQ(queue.Tail(), nullptr);
}

TYPED_TEST(EveryQueue, RefusesWhatIsQueuedAlready)
{
    auto& queue = this->queue;
    Element &a = this->a, &b = this->b;
    EXPECT_EQ(queue.PushBack(nullptr, 0), 1);
    for (Element* element : {&a, &b}) {
        EXPECT_EQ(queue.PushBack(element, 0), 0);
        EXPECT_EQ(queue.PushBack(&a, 0), 1);
        // An element that is in the queue is refused, even the last one, whose `next` is null.
        EXPECT_EQ(queue.PushBack(element, 0), 1);
        EXPECT_EQ(queue.PushFront(element, 0), 1);
    }
    EXPECT_EQ(queue.Size(), 2u);
}

TYPED_TEST(EveryQueue, RemovesFromAnyPlace)
{
    auto& queue = this->queue;
    Element &a = this->a, &b = this->b, &c = this->c;
    EXPECT_EQ(queue.Remove(&a), 1);
    EXPECT_EQ(queue.Contains(&a, 0), 1);
    for (Element* removed : {&a, &b, &c}) {
        for (Element* element : {&a, &b, &c})
            ASSERT_EQ(queue.PushBack(element, 0), 0);
        EXPECT_EQ(queue.Contains(removed, 0), 0);
        EXPECT_EQ(queue.Remove(removed), 0);
        EXPECT_EQ(queue.Remove(removed), 1);
        EXPECT_EQ(queue.PushBack(removed, 0), 0);
        EXPECT_EQ(queue.Tail(), removed);
        for (int i = 0; i < 3; ++i)
            EXPECT_TRUE(queue.PopFront());
    }
}

TYPED_TEST(EveryQueue, StaysClosedUntilCleared)
{
    auto& queue = this->queue;
    Element &a = this->a, &b = this->b;
    EXPECT_EQ(queue.PushBack(&a, 1), 0);
    EXPECT_EQ(queue.PushBack(&b, 0), 1);
    EXPECT_EQ(queue.PopFront(), &a);
    queue.Lock();
    queue.Clear(1);
    queue.Unlock();
    EXPECT_EQ(queue.PushBack(&b, 0), 0);
    queue.Close();
    EXPECT_EQ(queue.PushFront(&a, 0), 1);
}

TEST(BoundedQueue, RefusesWhenFull)
{
    QueueThreadsafeCntInNbkOutBlk<Element> queue(1);
    Element a, b;
    EXPECT_EQ(queue.PushBack(&a, 0), 0);
    EXPECT_EQ(queue.PushBack(&b, 0), 1);
    EXPECT_EQ(queue.PopFront(), &a);
    EXPECT_EQ(queue.PushBack(&b, 0), 0);
}

TEST(BoundedQueue, RefusesAfterAWaitThatEndsClosed)
{
    struct ClosedDuringWait : QueueThreadsafeCntInBlkOutBlk<Element> {
        using QueueThreadsafeCntInBlkOutBlk::QueueThreadsafeCntInBlkOutBlk;
        int WaitNotFull() override
        {
            Close();
            return 0;
        }
    } queue(1);
    Element a;
    EXPECT_EQ(queue.PushBack(&a, 0), 1);
    EXPECT_EQ(queue.Size(), 0u);
}

TEST(BoundedQueue, PassesEachElementOnce)
{
    passElements<QueueThreadsafeCntInNbkOutBlk<Element>>();
    passElements<QueueThreadsafeCntInBlkOutBlk<Element>>();
}
