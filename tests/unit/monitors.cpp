// Monitors of objects under eight threads: exclusion, recursion, wait and notify, interruption.

#include <sys/resource.h>

#include <atomic>
#include <functional>
#include <vector>

#include "host/java_thread.h"
#include "tests/unit/unit.h"

using namespace host;

namespace {

constexpr int THREADS = 8;

struct Work {
    Object object{};  // first: a thread finds its work by its object
    std::function<void(ExecEnv *)> body;
    std::atomic<bool> done{false};
};

void run_work(ExecEnv *ee) {
    auto *work = reinterpret_cast<Work *>(ee->thread);
    work->body(ee);
    work->done = true;
}

void run_all(const std::vector<std::function<void(ExecEnv *)>> &bodies) {
    std::vector<Work> all(bodies.size());
    for (size_t i = 0; i < bodies.size(); ++i) {
        all[i].body = bodies[i];
        CHECK(begin_thread(&all[i].object, run_work));
    }
    for (Work &work : all) {
        while (!work.done) yield_thread();
    }
}

// Without a class the object serves as a mere monitor.
Object *new_monitor_object(uint32_t low_byte) {
    auto *o = new Object{};
    o->lock = low_byte;
    return o;
}

void test_exclusion() {
    Object *o = new_monitor_object(array_low_byte(T_INT));
    int count = 0;
    run_all(std::vector<std::function<void(ExecEnv *)>>(THREADS, [&](ExecEnv *ee) {
        for (int i = 0; i < 20'000; ++i) {
            int depth = i % 3;
            for (int d = 0; d <= depth; ++d) monitor_enter(o, ee);
            int seen = count;
            if (i % 1000 == 0) yield_thread();
            count = seen + 1;
            for (int d = 0; d <= depth; ++d) monitor_exit(o, ee);
        }
    }));
    CHECK(count == THREADS * 20'000);
    CHECK((o->lock & LOCK_LOW_BYTE) == array_low_byte(T_INT));
}

// The way compiled code takes a free lock and leaves it, against threads that use the machine's routines.
void test_thin_protocol() {
    Object *o = new_monitor_object(0);
    int count = 0;
    auto like_compiled = [&](ExecEnv *ee) {
        std::atomic_ref<uint32_t> word(o->lock);
        for (int i = 0; i < 20'000; ++i) {
            uint32_t free = 0;
            bool thin = word.compare_exchange_strong(free, ee->lock_id);
            if (!thin) monitor_enter(o, ee);
            ++count;
            if (thin) {
                word.store(0);
            } else {
                monitor_exit(o, ee);
            }
        }
    };
    run_all(std::vector<std::function<void(ExecEnv *)>>(2, like_compiled));
    CHECK(count == 2 * 20'000);
}

void test_deep_recursion(ExecEnv *ee) {
    Object *o = new_monitor_object(array_low_byte(T_CHAR));
    for (int i = 0; i < 1000; ++i) monitor_enter(o, ee);
    for (int i = 0; i < 999; ++i) CHECK(monitor_exit(o, ee));
    std::atomic<bool> entered{false};
    Work other;
    other.body = [&](ExecEnv *ee) {
        monitor_enter(o, ee);
        entered = true;
        monitor_exit(o, ee);
    };
    CHECK(begin_thread(&other.object, run_work));
    sleep_thread(20, ee);
    CHECK(!entered);
    CHECK(monitor_exit(o, ee));
    while (!other.done) yield_thread();
    CHECK(entered);
}

// Threads hand a token round: each waits for its turn and wakes all others.
void test_wait_and_notify() {
    Object *o = new_monitor_object(0);
    int turn = 0;
    std::vector<std::function<void(ExecEnv *)>> bodies;
    for (int me = 0; me < THREADS; ++me) {
        bodies.push_back([&, me](ExecEnv *ee) {
            for (int round = 0; round < 200; ++round) {
                monitor_enter(o, ee);
                while (turn % THREADS != me) CHECK(monitor_wait(o, 0, ee));
                ++turn;
                CHECK(monitor_notify(o, true, ee));
                monitor_exit(o, ee);
            }
        });
    }
    run_all(bodies);
    CHECK(turn == THREADS * 200);
}

// Records stay with their objects. A program may wait and notify on more of them than there can be records,
// and locks do without where there is no memory for one.
void test_without_records(ExecEnv *ee) {
    Object *o = new_monitor_object(0);
    rlimit usual;
    getrlimit(RLIMIT_AS, &usual);
    const rlimit nothing_more{0, usual.rlim_max};
    setrlimit(RLIMIT_AS, &nothing_more);
    do {
        o->lock = 0;
        wanted_lock = o;  // who takes it makes a record
        monitor_enter(o, ee);
    } while (o->lock & LOCK_INFLATED);
    CHECK(monitor_wait(o, 1, ee));
    CHECK(monitor_notify(o, false, ee) && monitor_notify(o, true, ee));
    CHECK(monitor_exit(o, ee) && o->lock == 0);
    setrlimit(RLIMIT_AS, &usual);
}

void test_wait_ends_by_time(ExecEnv *ee) {
    Object *o = new_monitor_object(0);
    monitor_enter(o, ee);
    monitor_enter(o, ee);
    auto start = std::chrono::steady_clock::now();
    CHECK(monitor_wait(o, 30, ee));
    CHECK(std::chrono::steady_clock::now() - start >= std::chrono::milliseconds(30));
    CHECK(monitor_exit(o, ee) && monitor_exit(o, ee));
}

void run_tests(ExecEnv *ee) {
    test_exclusion();
    test_thin_protocol();
    test_deep_recursion(ee);
    test_wait_and_notify();
    test_without_records(ee);
    test_wait_ends_by_time(ee);
    exit_machine(finish());
}

}  // namespace

int main() { run_first_thread(run_tests); }
