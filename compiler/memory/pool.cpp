// Chunks of work pools, and the list of pools that a compile frame holds.

#include "memory/pool.h"

#include <emmintrin.h>

#include <algorithm>
#include <new>
#include <utility>

#include "memory/code.h"
#include "machine/link_vector.h"
#include "memory/compile_frame.h"
#include "trace/trace.h"

static constexpr uint32_t USUAL_CHUNK = 16376;

static void enter(wpc *pool, WorkChunk *chunk) {
    pool->last = chunk;
    pool->current = chunk->body();
    pool->end = pool->current + chunk->size;
}

// Links a new chunk behind the current one and makes it current.
static bool add_chunk(wpc *pool, uint32_t size) {
    if (size > UINT32_MAX - sizeof(WorkChunk)) return false;
    auto *chunk = static_cast<WorkChunk *>(jit_mem_alloc(size + sizeof(WorkChunk), MEM_CHUNK));
    if (!chunk) return false;
    chunk->size = size;
    chunk->next = pool->last->next;
    pool->last->next = chunk;
    ++pool->n_chunks;
    enter(pool, chunk);
    return true;
}

// The record and the first chunk, which both stay until the pool ends, are one block of memory.
wpc *wmem_create(uint32_t first_chunk) {
    const uint32_t size = first_chunk ? first_chunk : USUAL_CHUNK;
    constexpr uint32_t RECORDS = sizeof(wpc) + sizeof(WorkChunk);
    void *memory = size <= UINT32_MAX - RECORDS ? jit_mem_alloc(RECORDS + size, MEM_CHUNK) : nullptr;
    if (!memory) return W_POOL_CTRL_INVALID;
    wpc *pool = new (memory) wpc{};
    pool->top = new (pool + 1) WorkChunk{nullptr, size};
    pool->n_chunks = 1;
    enter(pool, pool->top);
    if (compile_frame *frame = current_compile_frame()) {
        pool->next = frame->pools;
        if (pool->next) pool->next->prev = pool;
        frame->pools = pool;
    }
    return pool;
}

// The first chunk behind the current one that is large enough becomes current; smaller ones are given back.
static bool reuse_chunk(wpc *pool, uint32_t size) {
    while (WorkChunk *chunk = pool->last->next) {
        if (chunk->size >= size) {
            enter(pool, chunk);
            return true;
        }
        pool->last->next = chunk->next;
        --pool->n_chunks;
        jit_mem_free(chunk);
    }
    return false;
}

[[noreturn]] static void out_of_memory(uint32_t size) {
    print_codefile("!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!\n");
    print_codefile("!!!!!!!!!! 2nd mem_alloc failed in wmem_alloc !!!!!!!\n");
    print_codefile("!!!!!!!!!!     size = %d bytes (%.1f K bytes)\n", size, size / 1024.0);
    print_codefile("!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!\n");
    throw AttemptAbandoned{"out of work memory"};
}

[[gnu::noinline]] static void *alloc_elsewhere(wpc *pool, uint32_t size) {
    if (size == 0) return nullptr;
    if (size > INT32_MAX) out_of_memory(size);
    size = (size + 3) & ~3u;
    uint32_t usual = size <= USUAL_CHUNK ? USUAL_CHUNK : std::max(size, pool->last->size);
    if (!reuse_chunk(pool, size) && !add_chunk(pool, usual) && !add_chunk(pool, size)) out_of_memory(size);
    char *p = pool->current;
    pool->current = p + size;
    return std::memset(p, 0, size);
}

void *wmem_take(wpc *pool, uint32_t size) {
    const uint32_t rounded = (size + 3) & ~3u;
    const uint32_t room = pool->end - pool->current;
    if (rounded - 1 >= room) return alloc_elsewhere(pool, size);  // 0 bytes too
    return std::exchange(pool->current, pool->current + rounded);
}

// Most records are small: clearing them here, in whole pieces that may reach into the free memory behind
// them, takes half as long as a call for it.
[[gnu::optimize("no-tree-loop-distribute-patterns")]]  // which would make it a call
void *
wmem_alloc(wpc *pool, uint32_t size) {
    constexpr uint32_t PIECE = 2 * sizeof(__m128i), SMALL = 8 * PIECE;
    const uint32_t rounded = (size + 3) & ~3u;
    const uint32_t room = pool->end - pool->current;
    if (rounded - 1 >= room) return alloc_elsewhere(pool, size);  // 0 bytes too
    char *const p = pool->current, *const end = pool->current = p + rounded;
    if (rounded > SMALL || rounded + PIECE > room) return std::memset(p, 0, rounded);
    for (char *piece = p; piece < end; piece += PIECE) {
        auto *halves = reinterpret_cast<__m128i *>(piece);
        _mm_storeu_si128(halves, _mm_setzero_si128());
        _mm_storeu_si128(halves + 1, _mm_setzero_si128());
    }
    return p;
}

WorkScope::~WorkScope() {
#if KESTR_DEBUG
    std::memset(state.current, 0xDD, state.end - state.current);  // so that nobody reads on unnoticed
    for (WorkChunk *chunk = state.last->next; chunk; chunk = chunk->next)
        std::memset(chunk->body(), 0xDD, chunk->size);
#endif
    pool->last = state.last;
    pool->current = state.current;
    pool->end = state.end;
}

void wmem_rewind(wpc *pool) { enter(pool, pool->top); }

static void free_chunks(WorkChunk *chunk) {
    while (chunk) {
        WorkChunk *next = chunk->next;
        jit_mem_free(chunk);
        chunk = next;
    }
}

void wmem_reset(wpc *pool) {
    free_chunks(pool->top->next);
    pool->top->next = nullptr;
    pool->n_chunks = 1;
    wmem_rewind(pool);
}

void wmem_free(wpc *pool) {
    jit_assert(pool != W_POOL_CTRL_INVALID);
    free_chunks(pool->top->next);
    compile_frame *frame = current_compile_frame();
    if (frame && frame->pools == pool) frame->pools = pool->next;
    if (pool->prev) pool->prev->next = pool->next;
    if (pool->next) pool->next->prev = pool->prev;
    jit_mem_free(pool);
}

void jit_wmem_free_all() {
    auto thread = reinterpret_cast<uintptr_t>(vm.current_ee ? vm.current_ee() : nullptr);
    print_codefile("jit_wmem_free_all: start! (ee=%x)\n", thread);
    compile_frame *frame = current_compile_frame();
    while (frame && frame->pools) {
        wpc *pool = frame->pools;
        jit_assert(pool->last->body() <= pool->current &&
                   pool->current <= pool->last->body() + pool->last->size);
        wmem_free(pool);
    }
    print_codefile("jit_wmem_free_all: done! (ee=%x)\n", thread);
}
