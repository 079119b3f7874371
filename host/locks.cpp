// The machine's own locks, all re-entrant: class table, constant pools, one for each method's compile, and
// those in memory of the compiler.

#include "host/locks.h"

#include <atomic>
#include <mutex>
#include <new>

namespace host {
namespace {

std::recursive_mutex classes_mutex;

static_assert(sizeof(std::recursive_mutex) <= MONITOR_STORAGE);

// The monitor behind a word that is 0 until its first use.
std::recursive_mutex *made_on_demand(void **word) {
    std::atomic_ref<void *> cell(*word);
    if (void *made = cell.load()) return static_cast<std::recursive_mutex *>(made);
    auto *fresh = new std::recursive_mutex;
    void *made = nullptr;
    if (cell.compare_exchange_strong(made, fresh)) return fresh;
    delete fresh;
    return static_cast<std::recursive_mutex *>(made);
}

}  // namespace

void lock_classes() { classes_mutex.lock(); }
void unlock_classes() { classes_mutex.unlock(); }

void lock_constant_pool(ClassClass *cb) { made_on_demand(&cb->cp_monitor)->lock(); }
void unlock_constant_pool(ClassClass *cb) { made_on_demand(&cb->cp_monitor)->unlock(); }

void lock_compile(methodblock *mb) { made_on_demand(&mb->compile_monitor)->lock(); }
void unlock_compile(methodblock *mb) { made_on_demand(&mb->compile_monitor)->unlock(); }

void make_monitor(void *storage) { new (storage) std::recursive_mutex; }
void enter_monitor(void *storage) { static_cast<std::recursive_mutex *>(storage)->lock(); }
void exit_monitor(void *storage) { static_cast<std::recursive_mutex *>(storage)->unlock(); }

}  // namespace host
