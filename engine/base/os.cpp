/*
 * Wraps pthread mutexes, conditions and threads in functions that return 0 on success and another
 * number on failure. Event joins a mutex, a condition and a flag: EventSignal sets the flag and
 * EventWait sleeps until it is set, then clears it, so a signal sent before the wait isn't lost.
 * The Create functions for mutexes, events and conditions allocate objects that the matching
 * Destroy function deletes.
 */
#include "engine/base/os.h"

#include <memory>
#include <new>

namespace TARU {

struct Event {
    pthread_mutex_t mutex;
    pthread_cond_t condition;
    // 0 or 1, guarded by the mutex. It doesn't count: two signals before a wait release only one
    // wait.
    uint32_t signalled;
};

int MutexCreate(MutexHandle* mutex)
{
    if (!mutex)
        return 1;
    std::unique_ptr<pthread_mutex_t> made(new (std::nothrow) pthread_mutex_t);
    if (!made || pthread_mutex_init(made.get(), nullptr))
        return 1;
    *mutex = made.release();
    return 0;
}

int MutexDestroy(MutexHandle mutex)
{
    if (!mutex)
        return 1;
    const int error = pthread_mutex_destroy(mutex);
    delete mutex;
    return error != 0;
}

int MutexLock(MutexHandle mutex)
{
    return pthread_mutex_lock(mutex);
}

int MutexUnlock(MutexHandle mutex)
{
    return pthread_mutex_unlock(mutex);
}

int EventCreate(EventHandle* event)
{
    if (!event)
        return 1;
    std::unique_ptr<Event> made(new (std::nothrow) Event{});
    if (!made || pthread_mutex_init(&made->mutex, nullptr))
        return 1;
    // The unique_ptr frees only the memory, so the mutex that is already initialised must be
    // destroyed by hand.
    if (pthread_cond_init(&made->condition, nullptr)) {
        pthread_mutex_destroy(&made->mutex);
        return 1;
    }
    *event = made.release();
    return 0;
}

int EventWait(EventHandle event, uint32_t timeout)
{
    // Only waiting without a limit is supported: any timeout other than 0 returns 1 at once.
    if (!event || timeout || pthread_mutex_lock(&event->mutex))
        return 1;
    int error = 0;
    // A wait can end without a signal, or another waiter may have taken the signal first, so the
    // flag is tested again each time.
    while (!event->signalled && !error)
        error = pthread_cond_wait(&event->condition, &event->mutex);
    if (!error)
        event->signalled = 0;
    // The unlock stands first so that it also runs when the wait has failed.
    return pthread_mutex_unlock(&event->mutex) || error;
}

int EventSignal(EventHandle event)
{
    if (!event || pthread_mutex_lock(&event->mutex))
        return 1;
    event->signalled = 1;
    pthread_cond_signal(&event->condition);
    return pthread_mutex_unlock(&event->mutex) != 0;
}

int EventDestroy(EventHandle event)
{
    if (!event)
        return 1;
    const int conditionError = pthread_cond_destroy(&event->condition);
    const int mutexError = pthread_mutex_destroy(&event->mutex);
    delete event;
    return conditionError || mutexError;
}

int CondCreate(CondHandle* condition)
{
    if (!condition)
        return 1;
    std::unique_ptr<pthread_cond_t> made(new (std::nothrow) pthread_cond_t);
    // On failure the caller's handle becomes null, whereas MutexCreate and EventCreate leave it as
    // it was.
    const bool usable = made && !pthread_cond_init(made.get(), nullptr);
    *condition = usable ? made.release() : nullptr;
    return !usable;
}

int CondWait(CondHandle condition, MutexHandle mutex, uint32_t timeout)
{
    // The caller must hold the mutex and test its own condition again afterwards, because the wait
    // can end without a signal. A timeout other than 0 fails without waiting.
    return !condition || timeout || pthread_cond_wait(condition, mutex);
}

int CondSignal(CondHandle condition)
{
    return !condition || pthread_cond_signal(condition);
}

int CondBroadcast(CondHandle condition)
{
    return !condition || pthread_cond_broadcast(condition);
}

int CondDestroy(CondHandle condition)
{
    if (!condition)
        return 1;
    pthread_cond_destroy(condition);
    delete condition;
    return 0;
}

int ThreadCreate(void* (*entry)(void*), void* argument, ThreadHandle* thread)
{
    // Default attributes make the thread joinable, so it needs one ThreadJoin or ThreadDetach to
    // release its resources.
    return pthread_create(thread, nullptr, entry, argument);
}

int ThreadJoin(ThreadHandle thread, void** result)
{
    return pthread_join(thread, result);
}

int ThreadDetach(ThreadHandle thread)
{
    return pthread_detach(thread);
}

} // namespace TARU
