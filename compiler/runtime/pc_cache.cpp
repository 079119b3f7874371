// Which installed code owns a program counter, and what the code's maps say of it: caches in front of the
// registry and the maps, for walks over the stack ask the same return addresses again and again.
//
// Entries are pairs that are read and written whole, without a lock. "No code" is cached like any other
// answer, so whoever changes the registry drops them all. An answer that was on its way meanwhile is dropped
// by the thread that brought it: it sees that `changes` has moved.

#include <atomic>

#include "runtime/stack_walk.h"

namespace {

struct alignas(8) Entry {
    uint32_t pc;  // 0 = empty
    uint32_t answer;
};
static_assert(sizeof(Entry) == 8 && std::atomic<Entry>::is_always_lock_free);

constexpr int PLACES = 128;
using Cache = std::atomic<Entry>[PLACES];

Cache owners;  // committed_code or 0
Cache sites;   // packed_site
std::atomic<uint32_t> changes;
std::atomic<bool> in_use;  // set before an answer is put into a cache

uint32_t address(const void *pc) { return reinterpret_cast<uintptr_t>(pc); }

// Return addresses lie close together, and at any distance: all their bits count.
uint32_t place_of(uint32_t pc) { return pc * 0x9E3779B1 >> 25; }
static_assert(PLACES == 1 << (32 - 25));

template <typename Find>
[[gnu::noinline]] uint32_t found_now(Cache &cache, uint32_t key, Find find) {
    std::atomic<Entry> &place = cache[place_of(key)];
    Entry old = place.load();
    uint32_t before = changes.load();
    Entry found = {key, find()};
    in_use = true;
    if (place.compare_exchange_strong(old, found) && changes.load() != before) {
        place.compare_exchange_strong(found, {0, 0});
    }
    return found.answer;
}

template <typename Find>
inline uint32_t cached(Cache &cache, const void *pc, Find find) {
    uint32_t key = address(pc);
    Entry entry = cache[place_of(key)].load(std::memory_order_relaxed);
    if (entry.pc == key) [[likely]]
        return entry.answer;
    return found_now(cache, key, find);
}

}  // namespace

VREG committed_code *cached_find_committed_code(const void *pc) {
    return reinterpret_cast<committed_code *>(
        cached(owners, pc, [=] { return address(find_committed_code(pc)); }));
}

VREG methodblock *cached_find_committed_code_mb(const void *pc) {
    committed_code *code = cached_find_committed_code(pc);
    return code ? code->mb : nullptr;
}

uint32_t cached_site(const void *return_address, const committed_code *code) {
    return cached(sites, return_address, [=] { return packed_site(return_address, code); });
}

// Compiles come in rows, with few stack walks between them: most find both caches empty.
static void drop_all() {
    if (!in_use.exchange(false)) return;
    for (Cache *cache : {&owners, &sites})
        for (std::atomic<Entry> &place : *cache) place.store({0, 0}, std::memory_order_relaxed);
}

void pc_cache_purge(const committed_code *record) { pc_cache_forget(record->start, record->end); }

void pc_cache_forget(const void *start, const void *end) {
    ++changes;
    // While a method compiles its method block stands for it: no code, and a single place.
    if (start != end) return drop_all();
    std::atomic<Entry> &place = owners[place_of(address(start))];
    if (place.load().pc == address(start)) place.store({0, 0});
}
