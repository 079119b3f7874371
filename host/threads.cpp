// Java threads: their records, their beginning and end, sleep and interruption.

#include <sched.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <vector>

#include "host/classes.h"
#include "host/invokers.h"
#include "host/java_thread.h"

namespace host {

methodblock machine_method{};
uint32_t plain_locks;

namespace {

constexpr int MAX_LOCK_ID = 0x7FFE;
constexpr int LOCK_ID_SHIFT = 16;

std::mutex threads_mutex;  // of the next four
JavaThread *live_threads;
std::vector<JavaThread *> ended;  // they may still stand on their stacks
std::vector<uint32_t> free_ids;   // lock ids of ended threads
uint32_t last_id;

// Frees what ended threads have left. Their last steps are short.
void clear_ended() {
    std::vector<JavaThread *> threads;
    {
        std::lock_guard lock(threads_mutex);
        threads.swap(ended);
    }
    for (JavaThread *thread : threads) {
        join_stack(&thread->kernel);
        free_stack(&thread->kernel);
        delete thread;
    }
}

// Under the lock. A thread that is alone can only stop being so by a call of its own, in which compiled code
// waits.
void choose_locks() {
    const bool is_alone = live_threads && !live_threads->next;
    std::atomic_ref{plain_locks} = is_alone ? LOCK_COUNT_ONE : 0;
}

// 0 = no memory, or as many threads as there are lock ids.
JavaThread *new_thread(Object *object) {
    clear_ended();
    auto *thread = new JavaThread();
    if (!make_stack(&thread->kernel)) {
        delete thread;
        return nullptr;
    }
    std::lock_guard lock(threads_mutex);
    uint32_t id = 0;
    if (!free_ids.empty()) {
        id = free_ids.back();
        free_ids.pop_back();
    } else if (last_id < MAX_LOCK_ID) {
        id = ++last_id;
    } else {
        free_stack(&thread->kernel);
        delete thread;
        return nullptr;
    }
    thread->kernel.ee = &thread->ee;
    thread->ee.thread = object;
    thread->ee.lock_id = id << LOCK_ID_SHIFT;
    thread->ee.stack_limit = thread->kernel.zone_high + STACK_MARGIN;
    thread->next = live_threads;
    live_threads = thread;
    choose_locks();
    return thread;
}

void remove_thread(JavaThread *thread) {
    std::lock_guard lock(threads_mutex);
    JavaThread **p = &live_threads;
    while (*p != thread) p = &(*p)->next;
    *p = thread->next;
    choose_locks();
    free_ids.push_back(thread->ee.lock_id >> LOCK_ID_SHIFT);
}

void end_thread(JavaThread *thread) {
    leave_heap(&thread->ee);
    remove_thread(thread);
    std::lock_guard lock(threads_mutex);
    ended.push_back(thread);
}

// The thread's outermost record lies in this frame: an exception that nobody takes resumes right below it.
void run_body(JavaThread *thread, void (*body)(ExecEnv *)) {
    ExecEnv *ee = &thread->ee;
    HostFrame outermost{};
    outermost.handler_esp = host_uncaught;
    outermost.ee = ee;
    outermost.registration = {REGISTRATION_END, reinterpret_cast<void *>(thread_record_handler), nullptr,
                              REGISTRATION_HOST};
    ee->frame = &outermost;
    set_chain_head(&outermost.registration);
    body(ee);
    set_chain_head(REGISTRATION_END);
}

void thread_main(void *p) {
    auto *thread = static_cast<JavaThread *>(p);
    run_body(thread, thread->body);
    end_thread(thread);
}

JavaThread *find_thread(Object *object) {  // under the lock
    JavaThread *thread = live_threads;
    while (thread && thread->ee.thread != object) thread = thread->next;
    return thread;
}

}  // namespace

ExecEnv *current_ee() {
    KernelThread *thread = current_kernel_thread();
    return thread ? thread->ee : nullptr;
}

void run_first_thread(void (*body)(ExecEnv *)) {
    start_kernel();
    JavaThread *thread = start_heap() ? new_thread(nullptr) : nullptr;
    if (!thread) {
        std::fprintf(stderr, "morav: no memory for heap and first thread\n");
        std::exit(1);
    }
    thread->body = body;
    go_on_stack(&thread->kernel, thread_main, thread);
}

bool begin_thread(Object *object, void (*body)(ExecEnv *)) {
    JavaThread *thread = new_thread(object);
    if (!thread) return false;
    thread->body = body;
    if (run_on_stack(&thread->kernel, thread_main, thread)) return true;
    remove_thread(thread);
    free_stack(&thread->kernel);
    delete thread;
    return false;
}

bool start_thread(Object *object, ExecEnv *ee) {
    if (begin_thread(object, run_thread)) return true;
    throw_error(ee, "java/lang/OutOfMemoryError", "no memory for a new thread");
    return false;
}

// ---- Sleep and interruption

void park(Parker *parker, Deadline deadline) {
    std::unique_lock lock(parker->mutex);
    while (!parker->permit) {
        if (deadline == NO_DEADLINE) {
            parker->woken.wait(lock);
        } else if (parker->woken.wait_until(lock, deadline) == std::cv_status::timeout) {
            break;
        }
    }
    parker->permit = false;
}

void wake(Parker *parker) {
    std::lock_guard lock(parker->mutex);
    parker->permit = true;
    parker->woken.notify_one();
}

Deadline deadline_after(int64_t millis) {
    constexpr int64_t CENTURY = 100LL * 366 * 86400 * 1000;
    return millis > CENTURY ? NO_DEADLINE
                            : std::chrono::steady_clock::now() + std::chrono::milliseconds(millis);
}

bool take_interruption(ExecEnv *ee) {
    if (!thread_of(ee)->interrupted.exchange(false)) return false;
    throw_error(ee, "java/lang/InterruptedException", "operation interrupted");
    return true;
}

bool sleep_thread(int64_t millis, ExecEnv *ee) {
    JavaThread *thread = thread_of(ee);
    Deadline deadline = deadline_after(millis);
    while (!thread->interrupted && std::chrono::steady_clock::now() < deadline)
        park(&thread->parker, deadline);
    return !take_interruption(ee);
}

void yield_thread() { sched_yield(); }

void interrupt_thread(Object *object) {
    std::lock_guard lock(threads_mutex);
    if (JavaThread *thread = find_thread(object)) {
        thread->interrupted = true;
        wake(&thread->parker);
    }
}

bool is_interrupted(Object *object, bool clear) {
    std::lock_guard lock(threads_mutex);
    JavaThread *thread = find_thread(object);
    if (!thread) return false;
    return clear ? thread->interrupted.exchange(false) : thread->interrupted.load();
}

// ---- Exceptions and ends

void throw_error(ExecEnv *ee, const char *class_name, const char *text) {
    if (Object *exception = new_throwable(class_name, text, ee)) throw_object(ee, exception);
}

void exit_machine(int status) {
    std::fflush(nullptr);
    _exit(status);
}

// Called by the invokers.
extern "C" {
[[noreturn]] void end_after_uncaught() {
    ExecEnv *ee = current_ee();
    std::fprintf(stderr, "morav: an exception has left compiled code that nobody called\n");
    if (Object *exception = take_exception(ee)) print_uncaught(exception, ee);
    exit_machine(1);
}
}

}  // namespace host
