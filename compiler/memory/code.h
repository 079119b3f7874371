// Code and long-lived memory.
//
// Blocks with boundary tags in areas taken from the system. Code memory is readable, writable and executable,
// and holds what lives as long as the code, but for words that change while it runs; these, and what a
// compile needs, are work memory. One monitor guards everything; blocks are meant to be few and large.
#pragma once

#include <cstddef>
#include <cstdint>

struct ClassClass;

enum MemoryKind {
    MEM_ROUTINE = 1,    // code: routines generated once and kept
    MEM_COMMITTED = 2,  // code: compiled methods and their tables
    MEM_TABLE = 3,      // code: long-lived tables, gates among them
    MEM_CELLS = 4,      // work: words that compiled code changes, as long-lived as the code
    MEM_CONTROL = 5,    // work: pool records, tables that passes free themselves
    MEM_CHUNK = 6,      // work: chunks of work pools
};

void init_jit_memory();

// 8-byte aligned, not cleared. Null: no memory, or size 0.
void *jit_mem_alloc(uint32_t size, MemoryKind kind);
void jit_mem_free(void *body);  // null is ignored
uint32_t jit_mem_size(void *body);

// Committed memory of a method: blocks linked in a chain that begins with the method's `committed_code`
// record. Whoever releases the chain releases all code and tables of the method.
struct committed_memory {
    committed_memory *next;
    void *memory() { return this + 1; }
};
// A block of `size` bytes, linked behind the chain's first. The first must be the `committed_code` record.
// Null: no memory.
void *alloc_committed_memory(committed_memory **chain, uint32_t size, MemoryKind kind = MEM_COMMITTED);
uint32_t free_committed_memory(committed_memory *first);  // this block and all that follow it; bytes freed
// Gives back what lies behind `new_end`.
void shrink_committed_memory(void *memory, void *new_end);

// The calls in a method's code that patching sends straight to their targets. Written back to its operand,
// the unpatched value lets a call ask for its target again.
struct rejit_list {
    struct call {
        void *operand;
        int32_t unpatched;
    };
    int32_t n;
    call calls[1];
};
constexpr uint32_t rejit_list_size(int n) { return 12 + n * sizeof(rejit_list::call); }

// What the compiler keeps for each method of a class, compiled or not; `mb->code_info`.
struct code_info {
    uint8_t gates[20];  // stubs that push the method block and jump into the runtime, see runtime/gates
    // Where calls go that count on no class overriding the method, see hierarchy/; null: none do.
    void *only_target;
    rejit_list **rejit;    // null: no patchable calls
    void *transfer_point;  // the backward jump at which the interpreter may go over into the code, or 0
    code_info *next;       // of the class's next method
};

// The records of a class's methods, one for each method, wired into the method blocks. False: no memory.
bool alloc_nccb(ClassClass *cb);

// ---- running_code.cpp
// A processor fetches code piece by piece, also within a cache line. What another one writes meanwhile comes
// as a whole only where it lies within so many aligned bytes.
constexpr int FETCHED_AT_ONCE = 8;
inline bool is_fetched_at_once(const void *place, int size) {
    return reinterpret_cast<uintptr_t>(place) % FETCHED_AT_ONCE + size <= FETCHED_AT_ONCE;
}
// Replaces an instruction that other threads may be running. Those that come by meanwhile wait there; once it
// returns, all threads run the new one. Its head must be fetched at once.
constexpr int CODE_HEAD = 2;
void replace_running_code(uint8_t *site, const uint8_t *code, int n);
// A word within an instruction that other threads may be running, such as a call's distance. It must be
// fetched at once, but lies on no boundary: only a locked instruction writes it in one piece on every
// processor.
inline void replace_word(void *place, uint32_t word) {
    asm volatile("xchgl %0, %1" : "+r"(word), "+m"(*static_cast<uint32_t *>(place)) : : "memory");
}

// ---- code.cpp
void mem_dump();                        // checks the whole structure; prints it once a check has failed
uint32_t parse_size(const char *text);  // "1.5M", "512K", "4194304"; 0 when it does not parse
extern uint32_t code_buffer_size;       // VORL_BUFSIZE

static_assert(sizeof(code_info) == 36 && offsetof(code_info, rejit) == 24 && offsetof(code_info, next) == 32);
