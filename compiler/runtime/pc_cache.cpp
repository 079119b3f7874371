// Which installed code owns a program counter: a cache of 32 answers in front of the registry.
//
// Entries are pairs that are read and written whole, without a lock. "No code" is cached like any other
// answer, so whoever changes the registry drops what has become wrong. An answer that was on its way
// meanwhile is dropped by the thread that brought it: it sees that `changes` has moved.

#include "runtime/runtime.h"

#include <atomic>

namespace {

struct alignas(8) Entry {
    uint32_t pc;    // 0 = empty
    uint32_t code;  // committed_code or 0
};
static_assert(sizeof(Entry) == 8 && std::atomic<Entry>::is_always_lock_free);

std::atomic<Entry> cache[32];
std::atomic<uint32_t> changes;

template <typename Test>
void drop(Test test) {
    ++changes;
    for (std::atomic<Entry> &place : cache) {
        Entry entry = place.load();
        if (test(entry)) place.compare_exchange_strong(entry, {0, 0});
    }
}

}  // namespace

VREG committed_code *cached_find_committed_code(const void *pc) {
    uint32_t key = reinterpret_cast<uintptr_t>(pc);
    std::atomic<Entry> &place = cache[key % 32];
    Entry old = place.load();
    if (old.pc == key) return reinterpret_cast<committed_code *>(old.code);

    uint32_t before = changes.load();
    committed_code *code = find_committed_code(pc);
    Entry found = {key, static_cast<uint32_t>(reinterpret_cast<uintptr_t>(code))};
    if (place.compare_exchange_strong(old, found) && changes.load() != before) {
        place.compare_exchange_strong(found, {0, 0});
    }
    return code;
}

VREG methodblock *cached_find_committed_code_mb(const void *pc) {
    committed_code *code = cached_find_committed_code(pc);
    return code ? code->mb : nullptr;
}

void pc_cache_purge(const committed_code *record) {
    drop([=](Entry entry) { return entry.code == reinterpret_cast<uintptr_t>(record); });
}

void pc_cache_forget(const void *start, const void *end) {
    drop([=](Entry entry) {
        return entry.pc >= reinterpret_cast<uintptr_t>(start) && entry.pc <= reinterpret_cast<uintptr_t>(end);
    });
}
