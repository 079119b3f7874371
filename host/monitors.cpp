// Monitors of objects: a thin lock in the object's lock word, or a record that the word names.
//
// Compiled code takes thin locks by itself, and releases them without a look for waiters. So nobody writes
// the word of a lock that another thread holds: who finds one waits by looking again, and makes it a record
// once it has the lock. A record is also made when the count of entries outgrows its byte. It stays, so
// `wait` does without: a program may have an object to wait on for each of its requests.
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
    const Object *object;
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
    Sleeper *sleepers = nullptr;  // in the order of their coming
};

// Where the waiters of an object are, and those of others that share the room.
struct WaitingRoom {
    std::atomic<int> n{0};
    std::mutex mutex;           // of what follows
    Waiter *waiters = nullptr;  // in the order of their coming
};
WaitingRoom rooms[256];

WaitingRoom &room_of(const Object *o) { return rooms[reinterpret_cast<uintptr_t>(o) * 0x9E3779B1 >> 24]; }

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

// The number of a new record. -1: all numbers are in use, or no memory is left.
int new_monitor() {
    std::lock_guard lock(table_mutex);
    if (n_monitors == MAX_CHUNKS * CHUNK) return -1;
    std::atomic<Monitor *> &chunk = chunks[n_monitors / CHUNK];
    if (!chunk) chunk = new (std::nothrow) Monitor[CHUNK];
    return chunk ? n_monitors++ : -1;
}

std::atomic_ref<uint32_t> lock_word(Object *o) { return std::atomic_ref(o->lock); }

// For the owner of a thin lock. Null: there is no record, and the lock stays as it is.
Monitor *inflate(Object *o, ExecEnv *ee) {
    const int index = new_monitor();
    if (index < 0) return nullptr;
    uint32_t word = lock_word(o).load();
    uint32_t inflated = LOCK_INFLATED | index << INDEX_SHIFT | (word & LOCK_LOW_BYTE);
    Monitor *m = monitor_of(inflated);
    m->owner = ee;
    m->count = (word & LOCK_COUNT_MASK) / LOCK_COUNT_ONE;
    lock_word(o).store(inflated);
    return m;
}

// Nobody can raise an exception where a lock is being taken.
[[noreturn]] void end_without_record() {
    std::fprintf(stderr, "morav: no memory for the monitor of an object\n");
    std::abort();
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

bool is_owner(Object *o, const ExecEnv *ee) {
    const uint32_t word = lock_word(o).load();
    return word & LOCK_INFLATED ? monitor_of(word)->owner == ee : (word & LOCK_OWNER_MASK) == ee->lock_id;
}

bool not_owner(ExecEnv *ee) {
    throw_error(ee, "java/lang/IllegalMonitorStateException", "current thread not owner");
    return false;
}

}  // namespace

void monitor_enter(Object *o, ExecEnv *ee) {
    for (int attempt = 0;; ++attempt) {
        uint32_t word = lock_word(o).load();
        if (word & LOCK_INFLATED) return enter_record(monitor_of(word), ee);
        uint32_t owner = word & LOCK_OWNER_MASK;
        if (owner == ee->lock_id) {
            if ((word & LOCK_COUNT_MASK) == LOCK_COUNT_MASK) {
                Monitor *m = inflate(o, ee);
                if (!m) end_without_record();
                ++m->count;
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
    if (!is_owner(o, ee)) return not_owner(ee);
    JavaThread *thread = thread_of(ee);
    Deadline deadline = millis ? deadline_after(millis) : NO_DEADLINE;
    Waiter self{o, thread};
    WaitingRoom &room = room_of(o);
    {
        std::lock_guard lock(room.mutex);
        append(room.waiters, &self);
        ++room.n;
    }
    int entries = 0;
    for (; is_owner(o, ee); ++entries) monitor_exit(o, ee);
    while (!self.notified && !thread->interrupted && std::chrono::steady_clock::now() < deadline) {
        park(&thread->parker, deadline);
    }
    {
        std::lock_guard lock(room.mutex);
        if (!self.notified) {
            remove(room.waiters, &self);
            --room.n;
        }
    }
    for (; entries > 0; --entries) monitor_enter(o, ee);
    return self.notified || !take_interruption(ee);
}

bool monitor_notify(Object *o, bool all, ExecEnv *ee) {
    if (!is_owner(o, ee)) return not_owner(ee);
    WaitingRoom &room = room_of(o);
    if (room.n == 0) return true;  // who waits has come before he left the monitor
    std::lock_guard lock(room.mutex);
    for (Waiter **place = &room.waiters; Waiter *waiter = *place;) {
        if (waiter->object != o) {
            place = &waiter->next;
            continue;
        }
        *place = waiter->next;
        --room.n;
        waiter->notified = true;
        wake(&waiter->thread->parker);  // who needs the room's lock to go
        if (!all) break;
    }
    return true;
}

}  // namespace host
