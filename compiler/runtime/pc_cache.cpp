// Which installed code owns a program counter, and what the code's maps say of it: caches in front of the
// registry and the maps, for walks over the stack ask the same return addresses again and again.
//
// Entries are pairs that are read and written whole, without a lock. "No code" is cached like any other
// answer, so whoever changes the registry drops them all. An answer that was on its way meanwhile is dropped
// by the thread that brought it: it sees that `code_changes` has moved.

#include "runtime/pc_cache.h"

#include <initializer_list>

#include "runtime/stack_walk.h"

PcCache pc_owners, pc_sites;
std::atomic<uint32_t> code_changes;

namespace {

std::atomic<bool> in_use;  // set once an answer has been put into a cache

uint32_t address(const void *pc) { return reinterpret_cast<uintptr_t>(pc); }

// An address that gives way to another goes on in the place beside it, unless one is at home there. Two that
// share a place would else drive each other out in each walk.
template <typename Find>
uint32_t found_now(PcCache &cache, const void *pc, Find find) {
    const uint32_t home = place_of(pc), neighbour = home ^ 1;
    std::atomic<PcEntry> &place = cache[home], &beside = cache[neighbour];
    const PcEntry other = beside.load();
    if (other.pc == address(pc)) return other.answer;
    const uint32_t before = code_changes.load();
    const PcEntry old = place.load(), found = {address(pc), find()};
    if (old.pc && (!other.pc || place_of(reinterpret_cast<void *>(other.pc)) != neighbour)) beside.store(old);
    place.store(found);
    in_use = true;  // who drops all from now on meets the answer; who did before has moved the count
    if (code_changes.load() != before) {
        beside.store({0, 0});
        place.store({0, 0});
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
    ++code_changes;
    // While a method compiles its method block stands for it: no code, and a single place.
    if (start != end) return drop_all();
    for (uint32_t place : {place_of(start), place_of(start) ^ 1}) {
        if (pc_owners[place].load().pc == address(start)) pc_owners[place].store({0, 0});
    }
}
