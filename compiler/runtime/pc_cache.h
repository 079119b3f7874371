// The caches of pc_cache.cpp as a walk reads them: a look-up that hits takes no call.
#pragma once

#include <atomic>

#include "memory/committed_code.h"

struct alignas(8) PcEntry {
    uint32_t pc;  // 0 = empty
    uint32_t answer;
};
static_assert(sizeof(PcEntry) == 8 && std::atomic<PcEntry>::is_always_lock_free);

constexpr int PC_PLACES = 256;
using PcCache = std::atomic<PcEntry>[PC_PLACES];

extern PcCache pc_owners;  // committed_code or 0
extern PcCache pc_sites;   // packed_site, stack_walk.h, or NO_CODE
constexpr uint32_t NO_CODE = ~0u;
extern std::atomic<uint32_t> code_changes;  // how often code has come or gone

// Return addresses lie close together, and at any distance: all their bits count.
inline uint32_t place_of(const void *pc) { return reinterpret_cast<uintptr_t>(pc) * 0x9E3779B1 >> 24; }
static_assert(PC_PLACES == 1 << (32 - 24));

// They look into the place beside it, search, and fill the cache.
committed_code *find_owner_now(const void *pc);
uint32_t find_site_now(const void *return_address);

inline committed_code *cached_owner(const void *pc) {
    const PcEntry entry = pc_owners[place_of(pc)].load(std::memory_order_relaxed);
    return entry.pc == reinterpret_cast<uintptr_t>(pc) ? reinterpret_cast<committed_code *>(entry.answer)
                                                       : find_owner_now(pc);
}

inline uint32_t cached_site(const void *return_address) {
    const PcEntry entry = pc_sites[place_of(return_address)].load(std::memory_order_relaxed);
    return entry.pc == reinterpret_cast<uintptr_t>(return_address) ? entry.answer
                                                                   : find_site_now(return_address);
}
