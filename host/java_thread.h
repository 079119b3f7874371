// The record of a Java thread, as threads and monitors see it.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>

#include "host/threads.h"

namespace host {

// Lets its one thread sleep until someone wakes it; a wake that comes first is not lost.
struct Parker {
    std::mutex mutex;
    std::condition_variable woken;
    bool permit = false;
};

using Deadline = std::chrono::steady_clock::time_point;
constexpr Deadline NO_DEADLINE = Deadline::max();

void park(Parker *parker, Deadline deadline);  // may also return early for no reason
void wake(Parker *parker);
Deadline deadline_after(int64_t millis);  // NO_DEADLINE when that is out of reach

struct JavaThread {
    ExecEnv ee;  // first: an `ee` is its thread's record
    KernelThread kernel;
    Parker parker;
    std::atomic<bool> interrupted{false};
    void (*body)(ExecEnv *) = nullptr;
    JavaThread *next = nullptr;  // list of live threads, under its lock
};

inline JavaThread *thread_of(ExecEnv *ee) { return reinterpret_cast<JavaThread *>(ee); }

// Runs `body` as a new Java thread for the object, which may be 0. False: no memory; nothing is pending.
bool begin_thread(Object *object, void (*body)(ExecEnv *));

// True: the thread had been interrupted; InterruptedException is pending.
bool take_interruption(ExecEnv *ee);

}  // namespace host
