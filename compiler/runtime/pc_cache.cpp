// Which installed code owns a program counter, and what the code's maps say of it: caches in front of the
// registry and the maps, for walks over the stack ask the same return addresses again and again.
//
// Entries are pairs that are read and written whole, without a lock. "No code" is cached like any other
// answer, so whoever changes the registry drops them all. An answer that was on its way meanwhile is dropped
// by the thread that brought it: it sees that `changes` has moved.

#include "runtime/pc_cache.h"

#include "runtime/stack_walk.h"

PcCache pc_owners, pc_sites;

namespace {

std::atomic<uint32_t> changes;
std::atomic<bool> in_use;  // set before an answer is put into a cache

uint32_t address(const void *pc) { return reinterpret_cast<uintptr_t>(pc); }

template <typename Find>
uint32_t found_now(PcCache &cache, const void *pc, Find find) {
    std::atomic<PcEntry> &place = place_of(cache, pc);
    PcEntry old = place.load();
    uint32_t before = changes.load();
    PcEntry found = {address(pc), find()};
    in_use = true;
    if (place.compare_exchange_strong(old, found) && changes.load() != before) {
        place.compare_exchange_strong(found, {0, 0});
    }
    return found.answer;
}

}  // namespace

committed_code *find_owner_now(const void *pc) {
    return reinterpret_cast<committed_code *>(
        found_now(pc_owners, pc, [=] { return address(find_committed_code(pc)); }));
}

uint32_t find_site_now(const void *return_address) {
    return found_now(pc_sites, return_address, [=] {
        const committed_code *code = code_lookup.find(return_address);
        return code ? packed_site(return_address, code) : NO_CODE;
    });
}

VREG committed_code *cached_find_committed_code(const void *pc) { return cached_owner(pc); }

VREG methodblock *cached_find_committed_code_mb(const void *pc) {
    committed_code *code = cached_owner(pc);
    return code ? code->mb : nullptr;
}

// Compiles come in rows, with few stack walks between them: most find both caches empty.
static void drop_all() {
    if (!in_use.exchange(false)) return;
    for (PcCache *cache : {&pc_owners, &pc_sites})
        for (std::atomic<PcEntry> &place : *cache) place.store({0, 0}, std::memory_order_relaxed);
}

void pc_cache_purge(const committed_code *record) { pc_cache_forget(record->start, record->end); }

void pc_cache_forget(const void *start, const void *end) {
    ++changes;
    // While a method compiles its method block stands for it: no code, and a single place.
    if (start != end) return drop_all();
    std::atomic<PcEntry> &place = place_of(pc_owners, start);
    if (place.load().pc == address(start)) place.store({0, 0});
}
