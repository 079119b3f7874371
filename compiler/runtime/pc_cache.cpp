// Which installed code owns a program counter, and what the code's maps say of it: caches in front of the
// registry and the maps, for walks over the stack ask the same return addresses again and again.
//
// Entries are pairs that are read and written whole, without a lock. "No code" is cached like any other
// answer, so whoever changes the registry drops what has become wrong. An answer that was on its way
// meanwhile is dropped by the thread that brought it: it sees that `changes` has moved.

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

template <typename Test>
void drop(std::atomic<Entry> &place, Test test) {
    Entry entry = place.load(std::memory_order_relaxed);
    if (test(entry)) place.compare_exchange_strong(entry, {0, 0});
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

void pc_cache_purge(const committed_code *record) {
    ++changes;
    auto is_owner = [=](Entry entry) { return entry.answer == address(record); };
    if (record->start == record->end) return drop(owners[place_of(address(record->start))], is_owner);
    for (std::atomic<Entry> &place : owners) drop(place, is_owner);
}

void pc_cache_forget(const void *start, const void *end) {
    auto within = [=](Entry entry) { return entry.pc >= address(start) && entry.pc <= address(end); };
    ++changes;
    // While a method compiles its method block stands for it: no code, and a single place.
    if (start == end) return drop(owners[place_of(address(start))], within);
    for (std::atomic<Entry> &place : owners) drop(place, within);
    // The sites of code that is gone are not asked for until other code comes there.
    for (std::atomic<Entry> &place : sites) drop(place, within);
}
