// Monitors of objects: a thin lock in the object's lock word, or a record that the word names.
//
// Compiled code takes and releases thin locks by itself and never looks for waiters. So nobody writes the
// word of a lock that another thread holds: who finds one waits by looking again, and makes it a record once
// it has the lock. A record is also made for `wait` and when the count of entries outgrows its byte. It
// stays.
//
// An owner who leaves and enters again at once would keep all others out: none of their looks meets the
// moment between. So they name the lock that they want, and whoever takes it next makes the record.

#include <sched.h>

#include "host/java_thread.h"

namespace host {

Object *wanted_lock;

namespace {

// A thread in `wait`.
struct Waiter {
    JavaThread *thread;
    std::atomic<bool> notified{false};
    Waiter *next = nullptr;
};

// A thread that sleeps until the owner leaves.
struct Sleeper {
    ExecEnv *ee;
    std::chrono::steady_clock::time_point since;
    std::condition_variable woken;
    Sleeper *next = nullptr;
};

struct Monitor {
    std::atomic<ExecEnv *> owner{nullptr};
    uint32_t count = 0;           // entries beyond the first; the owner's
    std::atomic<int> blocked{0};  // number of sleepers
    std::mutex mutex;             // of what follows
    Sleeper *sleepers = nullptr;  // in the order of their coming, as the next
    Waiter *waiters = nullptr;
};

// Bits 8 to 30 of an inflated lock word are the record's number.
constexpr int INDEX_SHIFT = 8;
constexpr int CHUNK = 4096;
constexpr int MAX_CHUNKS = (1 << 23) / CHUNK;
std::atomic<Monitor *> chunks[MAX_CHUNKS];
std::mutex table_mutex;
int n_monitors;

Monitor *monitor_of(uint32_t lock_word) {
    uint32_t index = (lock_word & ~LOCK_INFLATED) >> INDEX_SHIFT;
    return &chunks[index / CHUNK][index % CHUNK];
}

uint32_t new_monitor() {
    std::lock_guard lock(table_mutex);
    if (n_monitors == MAX_CHUNKS * CHUNK) {
        std::fprintf(stderr, "morav: more than %d objects with contended monitors\n", n_monitors);
        std::abort();
    }
    int index = n_monitors++;
    if (!chunks[index / CHUNK]) chunks[index / CHUNK] = new Monitor[CHUNK];
    return index;
}

std::atomic_ref<uint32_t> lock_word(Object *o) { return std::atomic_ref(o->lock); }

// For the owner of a thin lock.
Monitor *inflate(Object *o, ExecEnv *ee) {
    uint32_t index = new_monitor();
    uint32_t word = lock_word(o).load();
    uint32_t inflated = LOCK_INFLATED | index << INDEX_SHIFT | (word & LOCK_LOW_BYTE);
    Monitor *m = monitor_of(inflated);
    m->owner = ee;
    m->count = (word & LOCK_COUNT_MASK) / LOCK_COUNT_ONE;
    lock_word(o).store(inflated);
    return m;
}

template <typename Item>
void append(Item *&list, Item *item) {
    Item **end = &list;
    while (*end) end = &(*end)->next;
    *end = item;
}

template <typename Item>
void remove(Item *&list, Item *item) {
    Item **p = &list;
    while (*p != item) p = &(*p)->next;
    *p = item->next;
}

bool try_take(Monitor *m, ExecEnv *ee) {
    ExecEnv *nobody = nullptr;
    return m->owner.compare_exchange_strong(nobody, ee);
}

void enter_record(Monitor *m, ExecEnv *ee) {
    if (m->owner == ee) {
        ++m->count;
        return;
    }
    for (int i = 0; i < 100; ++i) {
        if (try_take(m, ee)) return;
        __builtin_ia32_pause();
    }
    Sleeper self{ee, std::chrono::steady_clock::now(), {}};
    std::unique_lock lock(m->mutex);
    append(m->sleepers, &self);
    ++m->blocked;  // before the next attempt, so that the owner sees it or the attempt succeeds
    while (!try_take(m, ee) && m->owner != ee) self.woken.wait(lock);
    --m->blocked;
    remove(m->sleepers, &self);
}

// Most of the time whoever comes first takes the monitor. But an owner who leaves and enters again at once
// would always be that: who has waited for long becomes the owner while it sleeps.
void release_record(Monitor *m) {
    constexpr auto PATIENCE = std::chrono::milliseconds(20);
    m->owner = nullptr;
    if (m->blocked == 0) return;
    std::lock_guard lock(m->mutex);
    Sleeper *first = m->sleepers;
    if (!first) return;
    if (std::chrono::steady_clock::now() - first->since >= PATIENCE) try_take(m, first->ee);
    first->woken.notify_one();
}

bool exit_record(Monitor *m, ExecEnv *ee) {
    if (m->owner != ee) return false;
    if (m->count) {
        --m->count;
    } else {
        release_record(m);
    }
    return true;
}

// One is enough, for each looks often: of several that are wanted all get their turn.
std::atomic_ref<Object *> wanted() { return std::atomic_ref(wanted_lock); }

// Between two looks at a lock that another thread holds.
void back_off(Object *o, int attempt) {
    if (attempt >= 100) wanted() = o;
    if (attempt < 100) {
        __builtin_ia32_pause();
    } else if (attempt < 120) {
        sched_yield();
    } else {
        timespec pause{0, std::min(attempt - 119, 20) * 50'000};
        nanosleep(&pause, nullptr);
    }
}

bool not_owner(ExecEnv *ee) {
    throw_error(ee, "java/lang/IllegalMonitorStateException", "current thread not owner");
    return false;
}

// The record of a monitor that the thread owns, else 0.
Monitor *own_record(Object *o, ExecEnv *ee) {
    uint32_t word = lock_word(o).load();
    if (word & LOCK_INFLATED) {
        Monitor *m = monitor_of(word);
        return m->owner == ee ? m : nullptr;
    }
    return (word & LOCK_OWNER_MASK) == ee->lock_id ? inflate(o, ee) : nullptr;
}

}  // namespace

void monitor_enter(Object *o, ExecEnv *ee) {
    for (int attempt = 0;; ++attempt) {
        uint32_t word = lock_word(o).load();
        if (word & LOCK_INFLATED) return enter_record(monitor_of(word), ee);
        uint32_t owner = word & LOCK_OWNER_MASK;
        if (owner == ee->lock_id) {
            if ((word & LOCK_COUNT_MASK) == LOCK_COUNT_MASK) {
                ++inflate(o, ee)->count;
            } else {
                lock_word(o).store(word + LOCK_COUNT_ONE);
            }
            return;
        }
        if (owner == 0 && lock_word(o).compare_exchange_strong(word, (word & LOCK_LOW_BYTE) | ee->lock_id)) {
            if (attempt > 0 || wanted() == o) inflate(o, ee);
            return;
        }
        back_off(o, attempt);
    }
}

bool monitor_exit(Object *o, ExecEnv *ee) {
    uint32_t word = lock_word(o).load();
    if (word & LOCK_INFLATED) return exit_record(monitor_of(word), ee) || not_owner(ee);
    if ((word & LOCK_OWNER_MASK) != ee->lock_id) return not_owner(ee);
    lock_word(o).store(word & LOCK_COUNT_MASK ? word - LOCK_COUNT_ONE : word & LOCK_LOW_BYTE);
    return true;
}

bool monitor_wait(Object *o, int64_t millis, ExecEnv *ee) {
    Monitor *m = own_record(o, ee);
    if (!m) return not_owner(ee);
    JavaThread *thread = thread_of(ee);
    Deadline deadline = millis ? deadline_after(millis) : NO_DEADLINE;
    Waiter self{thread};
    {
        std::lock_guard lock(m->mutex);
        append(m->waiters, &self);
    }
    uint32_t count = m->count;
    m->count = 0;
    release_record(m);
    while (!self.notified && !thread->interrupted && std::chrono::steady_clock::now() < deadline) {
        park(&thread->parker, deadline);
    }
    {
        std::lock_guard lock(m->mutex);
        if (!self.notified) remove(m->waiters, &self);
    }
    enter_record(m, ee);
    m->count = count;
    return self.notified || !take_interruption(ee);
}

bool monitor_notify(Object *o, bool all, ExecEnv *ee) {
    const uint32_t word = lock_word(o).load();
    if ((word & (LOCK_INFLATED | LOCK_OWNER_MASK)) == ee->lock_id) return true;  // who waits makes a record
    Monitor *m = own_record(o, ee);
    if (!m) return not_owner(ee);
    std::lock_guard lock(m->mutex);
    while (m->waiters) {
        Waiter *waiter = m->waiters;
        m->waiters = waiter->next;
        JavaThread *thread = waiter->thread;  // the waiter may be gone once it has seen the flag
        waiter->notified = true;
        wake(&thread->parker);
        if (!all) break;
    }
    return true;
}

}  // namespace host
