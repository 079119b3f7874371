// Stubs behind a method's blocks, found by what they do: places that want the same share one.
#pragma once

#include "memory/pool.h"

template <typename What>
class SharedStubs {
  public:
    SharedStubs(wpc *pool, int n_places)
        : pool(pool), n_lists(n_places), lists(wmem_new<Stub *>(pool, n_places)) {}

    // Where the stub stands. 0: it is still to be written, and its place to be noted here. `hash`: the same
    // for equal stubs, and seldom for others.
    uintptr_t &of(const What &what, uint32_t hash) {
        Stub *&list = lists[hash % n_lists];
        for (Stub *stub = list; stub; stub = stub->next)
            if (stub->what == what) return stub->address;
        list = wmem_copy(pool, Stub{list, what, 0});
        return list->address;
    }

  private:
    struct Stub {
        Stub *next;
        What what;
        uintptr_t address;
    };
    wpc *pool;
    uint32_t n_lists;
    Stub **lists;
};
