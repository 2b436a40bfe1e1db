// Threads, mutexes, conditions and events. Functions return 0 on success and 1 on any failure, unless their
// comment says otherwise. The only timeout that works is 0, which waits without limit; any other value is
// refused.
#pragma once

#include <cstdint>
#include <pthread.h>

namespace TARU {

using MutexHandle = pthread_mutex_t*;
using CondHandle = pthread_cond_t*;
using EventHandle = struct Event*;
using ThreadHandle = pthread_t;

int MutexCreate(MutexHandle* mutex);
int MutexDestroy(MutexHandle mutex);
int MutexLock(MutexHandle mutex);   // returns an errno value
int MutexUnlock(MutexHandle mutex); // returns an errno value

// EventWait returns once the event is signalled, and resets the event. Several signals before a wait count as
// one.
int EventCreate(EventHandle* event);
int EventWait(EventHandle event, uint32_t timeout);
int EventSignal(EventHandle event);
int EventDestroy(EventHandle event);

// CondWait needs the mutex locked. It may return without a signal, so the caller tests in a loop what it
// waits for.
int CondCreate(CondHandle* condition);
int CondWait(CondHandle condition, MutexHandle mutex, uint32_t timeout);
int CondSignal(CondHandle condition);
int CondBroadcast(CondHandle condition);
int CondDestroy(CondHandle condition);

// The thread functions return an errno value. Every thread must be joined or detached.
int ThreadCreate(void* (*entry)(void*), void* argument, ThreadHandle* thread);
int ThreadJoin(ThreadHandle thread, void** result);
int ThreadDetach(ThreadHandle thread);

} // namespace TARU
