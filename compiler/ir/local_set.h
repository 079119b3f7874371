// Sets of locals, as liveness leaves them.
//
// Member j is local j; after the locals come the registers that carry the first integer argument words of a
// call. A set stands in a word of its own, or, with more than 32 members, in a vector whose address the word
// holds.
#pragma once

#include "ir/method.h"
#include "memory/bits.h"

struct LocalSet {
    uint32_t *words;

    bool has(int local) const { return get_bit(words, local); }
    bool has_any(LocalWords locals) const {
        for (int i = locals.first; i < locals.end(); ++i)
            if (has(i)) return true;
        return false;
    }
    void add(int local) { set_bit(words, local); }
    void drop(int local) { clear_bit(words, local); }
};

inline int n_set_members(const methodinformation *m) { return m->nlocals + N_PASSED_INT_REG; }

// The words of the set that `content` holds.
inline uint32_t *set_of(uintptr_t &content, int n_members) {
    return reinterpret_cast<uint32_t *>(n_members <= 32 ? reinterpret_cast<uintptr_t>(&content) : content);
}
inline const uint32_t *set_of(const uintptr_t &content, int n_members) {
    return set_of(const_cast<uintptr_t &>(content), n_members);
}

inline const LocalSet local_set(const methodinformation *m, const uintptr_t &content) {
    return {set_of(const_cast<uintptr_t &>(content), n_set_members(m))};
}

// Valid unless `Is_no_livevar_minfo`.
inline const LocalSet live_at_entry(const methodinformation *m, const bbattribute *bb) {
    return local_set(m, bb->entry_live_locals);
}
inline const LocalSet live_at_exit(const methodinformation *m, const bbattribute *bb) {
    return local_set(m, bb->exit_live_locals);
}
inline const LocalSet live_in_handlers(const methodinformation *m) {
    return local_set(m, m->handler_live_locals);
}
