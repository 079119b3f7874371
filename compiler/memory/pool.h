// Work pools: the memory of a compile.
//
// A pool bumps a pointer through a chain of large chunks. Nothing is freed one by one; all pools of a compile
// hang on its compile frame and go when the attempt ends. What must outlive the compile comes from
// memory/code.h.
#pragma once

#include <cstdint>
#include <cstring>

struct WorkChunk {
    WorkChunk *next;
    uint32_t size;  // bytes of the body that follows
    char *body() { return reinterpret_cast<char *>(this + 1); }
};

struct wpc {
    wpc *prev;  // list of the compile frame
    wpc *next;
    uint32_t n_chunks;
    char *current;    // next free byte
    char *end;        // of the chunk
    WorkChunk *top;   // first chunk
    WorkChunk *last;  // the chunk that `current` points into; those behind it are empty and wait for reuse
};
constexpr wpc *W_POOL_CTRL_INVALID = nullptr;
constexpr wpc *INVALID_WSID = nullptr;

// A new pool with one chunk of `first_chunk` bytes (0: the usual 16376), on the list of this thread's compile
// frame. Null when memory is short.
wpc *wmem_create(uint32_t first_chunk = 0);

// `size` bytes, cleared and 4-byte aligned; null for 0 bytes. Throws AttemptAbandoned when memory is
// exhausted.
[[gnu::regparm(2)]] void *wmem_alloc(wpc *pool, uint32_t size);
[[gnu::regparm(2)]] void *wmem_take(wpc *pool, uint32_t size);  // the same, not cleared

// An array of `n` cleared records.
template <typename T>
T *wmem_new(wpc *pool, uint32_t n = 1) {
    return static_cast<T *>(wmem_alloc(pool, n * sizeof(T)));
}

// A record with this value.
template <typename T>
T *wmem_copy(wpc *pool, const T &value) {
    return static_cast<T *>(std::memcpy(wmem_take(pool, sizeof(T)), &value, sizeof(T)));
}

// What is taken from the pool while this stands goes with it.
struct WorkScope {
    explicit WorkScope(wpc *pool) : pool(pool), state(*pool) {}
    ~WorkScope();
    WorkScope(const WorkScope &) = delete;

    wpc *pool;
    const wpc state;
};

void wmem_rewind(wpc *pool);  // empties the pool, keeps its chunks for reuse
void wmem_reset(wpc *pool);   // empties the pool, gives back every chunk but the first
void wmem_free(wpc *pool);    // ends the pool
void jit_wmem_free_all();     // ends every pool of this thread's compile frame
