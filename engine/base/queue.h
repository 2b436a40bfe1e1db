// Intrusive queues that pass requests between threads. An element is any record with a pointer `next`, which
// links it: the queues never allocate, copy or free elements. An element can be in one queue at a time.
#pragma once

#include "engine/base/os.h"

#include <atomic>
#include <new>

namespace TARU {

// A queue for one thread. Derived classes make it safe for several: they override Lock, Unlock, GetMutex and
// the four hooks that wait and signal.
template <typename T>
class Queue {
public:
    Queue() = default;
    Queue(const Queue&) = delete;
    Queue& operator=(const Queue&) = delete;

    // PushBack and PushFront return 0 on success, and 1 when the queue is full or closed, or when the element
    // is null or already queued. With closeAfter other than 0, they close the queue after adding the element.
    virtual int PushBack(T* element, uint32_t closeAfter) { return push(element, closeAfter, false); }
    virtual int PushFront(T* element, uint32_t closeAfter) { return push(element, closeAfter, true); }
    virtual T* PopFront();
    // Remove and Contains return 0 when the element is in the queue, else 1.
    virtual int Remove(T* element);
    virtual int Contains(T* element, uint32_t alreadyLocked);
    // Refuses pushes from now on. Queued elements can still be popped, and threads that wait go on waiting.
    virtual void Close() { closed = 1; }
    virtual ~Queue() = default;
    // Empties and reopens the queue. The elements keep their `next` pointers: reset those before pushing them
    // again.
    virtual void Clear(uint32_t alreadyLocked);

    // Another thread may change the queue as soon as Size, Head or Tail has returned: hold the lock to rely
    // on the result, and to walk the elements.
    virtual uint32_t Size() { return count; }
    virtual T* Head() { return head; }
    virtual T* Tail() { return tail; }

    virtual void Lock() {}
    virtual void Unlock() {}
    virtual MutexHandle GetMutex() { return nullptr; }

protected:
    // Hooks, called with the queue locked: WaitNotFull before a push, WaitNotEmpty before a pop, and the
    // other two when an element or room has become available. WaitNotFull returns 0 when there is room.
    virtual int WaitNotFull() { return 0; }
    virtual int WaitNotEmpty() { return 0; }
    virtual void SignalNotEmpty() {}
    virtual void SignalNotFull() {}

    std::atomic<T*> head{nullptr};
    std::atomic<T*> tail{nullptr};
    std::atomic<uint32_t> count{0};
    std::atomic<uint32_t> closed{0};

private:
    int push(T* element, uint32_t closeAfter, bool front);
};

template <typename T>
int Queue<T>::push(T* element, uint32_t closeAfter, bool front)
{
    if (closed)
        return 1;
    Lock();
    int refused = WaitNotFull();
    if (!refused) {
        // Tests `closed` again, because the queue may have been closed during the wait. The tail needs a test
        // of its own: it is queued, but its next is null.
        refused = closed || !element || element->next || element == tail;
        if (!refused) {
            if (!head)
                head = tail = element;
            else if (front) {
                element->next = head;
                head = element;
            } else {
                tail.load()->next = element;
                tail = element;
            }
            ++count;
            if (closeAfter)
                closed = 1;
        }
        SignalNotEmpty();
    }
    Unlock();
    return refused;
}

template <typename T>
T* Queue<T>::PopFront()
{
    Lock();
    WaitNotEmpty();
    T* element = head;
    if (element) {
        head = element->next;
        element->next = nullptr;
        if (--count == 0)
            tail = nullptr;
    }
    SignalNotFull();
    Unlock();
    return element;
}

template <typename T>
int Queue<T>::Remove(T* element)
{
    Lock();
    T* before = nullptr;
    T* found = head;
    while (found && found != element) {
        before = found;
        found = found->next;
    }
    if (found) {
        if (before)
            before->next = found->next;
        else
            head = found->next;
        if (found == tail)
            tail = before;
        found->next = nullptr;
        --count;
        SignalNotFull();
    }
    Unlock();
    return !found;
}

template <typename T>
int Queue<T>::Contains(T* element, uint32_t alreadyLocked)
{
    if (!alreadyLocked)
        Lock();
    T* found = head;
    while (found && found != element)
        found = found->next;
    if (!alreadyLocked)
        Unlock();
    return !found;
}

template <typename T>
void Queue<T>::Clear(uint32_t alreadyLocked)
{
    if (!alreadyLocked)
        Lock();
    head = tail = nullptr;
    count = 0;
    closed = 0;
    SignalNotFull();
    if (!alreadyLocked)
        Unlock();
}

// Owns a mutex or a condition.
template <typename Handle, int (*create)(Handle*), int (*destroy)(Handle)>
class QueueHandle {
public:
    QueueHandle()
    {
        if (create(&handle_))
            throw std::bad_alloc();
    }
    ~QueueHandle() { destroy(handle_); }
    QueueHandle(const QueueHandle&) = delete;
    QueueHandle& operator=(const QueueHandle&) = delete;
    operator Handle() const { return handle_; }

private:
    Handle handle_;
};
using QueueMutex = QueueHandle<MutexHandle, MutexCreate, MutexDestroy>;
using QueueCondition = QueueHandle<CondHandle, CondCreate, CondDestroy>;

// A queue for several threads, of any length. Its operations never wait for an element: PopFront returns null
// when the queue is empty.
template <typename T>
class QueueThreadsafe : public Queue<T> {
public:
    void Lock() override { MutexLock(mutex); }
    void Unlock() override { MutexUnlock(mutex); }
    MutexHandle GetMutex() override { return mutex; }

protected:
    QueueMutex mutex;
};

// A queue of limited length for several threads. A push into a full queue is refused, a pop from an empty one
// waits.
template <typename T>
class QueueThreadsafeCntInNbkOutBlk : public QueueThreadsafe<T> {
public:
    explicit QueueThreadsafeCntInNbkOutBlk(uint32_t capacity) : max(capacity) {}

protected:
    int WaitNotFull() override { return this->count >= max; }
    int WaitNotEmpty() override
    {
        while (!this->count)
            CondWait(notEmpty, this->mutex, 0);
        return 0;
    }
    void SignalNotEmpty() override { CondBroadcast(notEmpty); }

    QueueCondition notEmpty;
    const uint32_t max;
};

// A queue of limited length for several threads. A push waits while the queue is full, a pop while it is
// empty.
template <typename T>
class QueueThreadsafeCntInBlkOutBlk : public QueueThreadsafeCntInNbkOutBlk<T> {
public:
    using QueueThreadsafeCntInNbkOutBlk<T>::QueueThreadsafeCntInNbkOutBlk;

protected:
    int WaitNotFull() override
    {
        while (this->count >= this->max)
            CondWait(notFull, this->mutex, 0);
        return 0;
    }
    void SignalNotFull() override { CondBroadcast(notFull); }

    QueueCondition notFull;
};

} // namespace TARU
