// Threads and what they wait on. Where nothing else is said, operations return 0, or 1 on any failure; a
// timeout is 0, which means without limit: every other value is refused.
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
int MutexLock(MutexHandle mutex);   // returns the system's error number
int MutexUnlock(MutexHandle mutex); // the same

// An event stays signalled until one wait has taken it; signals before that count as one.
int EventCreate(EventHandle* event);
int EventWait(EventHandle event, uint32_t timeout);
int EventSignal(EventHandle event);
int EventDestroy(EventHandle event);

// The caller of a wait holds the mutex and tests its own condition again afterwards.
int CondCreate(CondHandle* condition);
int CondWait(CondHandle condition, MutexHandle mutex, uint32_t timeout);
int CondSignal(CondHandle condition);
int CondBroadcast(CondHandle condition);
int CondDestroy(CondHandle condition);

// These return the system's error number. A thread is either joined or detached.
int ThreadCreate(void* (*entry)(void*), void* argument, ThreadHandle* thread);
int ThreadJoin(ThreadHandle thread, void** result);
int ThreadDetach(ThreadHandle thread);

} // namespace TARU
