// The manager of code and long-lived memory.
//
// An area is one piece of memory from the system, filled with blocks; code areas come before work areas. All
// blocks form one chain in this order, all free blocks a list in the same order, so that requests for code
// and cells search it from the front and those for other work memory from the back. Free neighbours within an
// area are always merged.

#include "memory/code.h"

#include <sys/mman.h>

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <string>

#include "machine/class.h"
#include "memory/deferred.h"
#include "memory/monitor.h"
#include "trace/trace.h"

uint32_t code_buffer_size;

namespace {

constexpr uint32_t DEFAULT_CODE_BUFFER = 0x400000;
constexpr uint32_t SMALLEST_CODE_BUFFER = 0x10000;
constexpr uint32_t WORK_AREA = 0x80000;
constexpr uint32_t SMALLEST_REST = 24;  // less than this stays with the block it would be split from

enum : uint32_t { ALLOCATED = 1, LAST_OF_AREA = 2, WORK = 4, FLAGS = 7 };

struct Block {
    Block *prev;   // the block before it in the chain
    uint32_t tag;  // size of the body | flags
    // The body of a free block begins with its links.
    struct Links {
        Block *prev, *next;
    };

    char *body() { return reinterpret_cast<char *>(this + 1); }
    uint32_t size() const { return tag & ~FLAGS; }
    bool is(uint32_t flag) const { return tag & flag; }
    Links &links() { return *reinterpret_cast<Links *>(body()); }
};
constexpr uint32_t HEADER = sizeof(Block);

// The word behind the blocks of an area links to the next area.
struct Area {
    uint32_t reserved;
    uint32_t size;  // of all blocks
    Block *first() { return reinterpret_cast<Block *>(this + 1); }
    Area *&next() { return *reinterpret_cast<Area **>(reinterpret_cast<char *>(first()) + size); }
};
constexpr uint32_t AREA_OVERHEAD = sizeof(Area) + sizeof(Area *);

Monitor memory_monitor;
Area *areas;
Area *code_area;  // the code area made last; new areas follow it
Block *chain_first, *chain_last;
Block *free_first, *free_last;
bool check_failed;

Block *next_in_chain(Block *b) {
    char *behind = b->body() + b->size();
    if (!b->is(LAST_OF_AREA)) return reinterpret_cast<Block *>(behind);
    Area *area = *reinterpret_cast<Area **>(behind);
    return area ? area->first() : nullptr;
}

// A broken structure is reported with a dump once; the second time nothing can be trusted any more.
void memory_check(bool ok, const char *expression, int line) {
    if (ok) return;
    if (check_failed) std::abort();
    check_failed = true;
    std::fprintf(stderr, "JIT MEMORY: assertion '%s' failed at line %d of %s\n", expression, line, __FILE__);
    std::fflush(stderr);
    print_codefile("JIT MEMORY: assertion '%s' failed at line %d of %s\n", expression, line, __FILE__);
    mem_dump();
}
#define CHECK_MEMORY(condition) memory_check(condition, #condition, __LINE__)

// ---- Free list

void link_free(Block *prev, Block *b, Block *next) {
    b->links() = {prev, next};
    (prev ? prev->links().next : free_first) = b;
    (next ? next->links().prev : free_last) = b;
}

void unlink_free(Block *b) {
    auto [prev, next] = b->links();
    (prev ? prev->links().next : free_first) = next;
    (next ? next->links().prev : free_last) = prev;
}

void insert_free(Block *b) {
    Block *prev = b->prev;
    while (prev && prev->is(ALLOCATED)) prev = prev->prev;
    link_free(prev, b, prev ? prev->links().next : free_first);
}

// ---- Blocks

// To be called when a block was made or grew: whoever follows it in the chain must know.
void tell_follower(Block *b) {
    Block *next = next_in_chain(b);
    (next ? next->prev : chain_last) = b;
}

// Cuts `b` behind `size` bytes of its body. The rest becomes a block with the same flags.
Block *split(Block *b, uint32_t size) {
    Block *rest = reinterpret_cast<Block *>(b->body() + size);
    rest->prev = b;
    rest->tag = (b->size() - size - HEADER) | (b->tag & FLAGS);
    b->tag = size | (b->tag & FLAGS & ~LAST_OF_AREA);
    tell_follower(rest);
    return rest;
}

// `b` takes in the block that follows it.
void absorb_next(Block *b) {
    Block *next = next_in_chain(b);
    b->tag = (b->size() + HEADER + next->size()) | (b->tag & FLAGS) | (next->tag & LAST_OF_AREA);
    tell_follower(b);
}

void release(Block *b) {
    b->tag &= ~ALLOCATED;
    Block *after = b->is(LAST_OF_AREA) ? nullptr : next_in_chain(b);
    if (after && !after->is(ALLOCATED)) {
        auto [prev, next] = after->links();
        absorb_next(b);
        link_free(prev, b, next);
    } else {
        insert_free(b);
    }
    Block *before = b->prev;
    if (before && !before->is(ALLOCATED) && !before->is(LAST_OF_AREA)) {
        unlink_free(b);
        absorb_next(before);
    }
}

// A method's code runs best within one page: its jumps then need no second translation. The room before the
// page remains for smaller ones. Null when the code fits before it, or nowhere behind.
Block *take_code_behind_page(Block *b, uint32_t size) {
    constexpr uint32_t PAGE = 4096;
    const uint32_t before = -reinterpret_cast<uintptr_t>(b->body()) % PAGE;
    if (before >= size || size > PAGE || before < SMALLEST_REST || b->size() < before + size + SMALLEST_REST)
        return nullptr;
    Block *taken = split(b, before - HEADER);
    link_free(b, split(taken, size), b->links().next);
    return taken;
}

// Room for code, or with `work` for cells: so they stay away from the chunks that come and go.
Block *take_from_front(uint32_t size, bool work) {
    for (Block *b = free_first; b; b = b->links().next) {
        CHECK_MEMORY(static_cast<int>(b->size()) > 0);
        if (b->is(WORK) != work || b->size() < size) continue;
        if (Block *behind = work ? nullptr : take_code_behind_page(b, size)) return behind;
        if (b->size() >= size + SMALLEST_REST) {
            auto [prev, next] = b->links();
            link_free(prev, split(b, size), next);
        } else {
            unlink_free(b);
        }
        return b;
    }
    return nullptr;
}

Block *take_from_back(uint32_t size) {
    for (Block *b = free_last; b; b = b->links().prev) {
        CHECK_MEMORY(static_cast<int>(b->size()) > 0);
        if (!b->is(WORK) || b->size() < size) continue;
        if (b->size() >= size + SMALLEST_REST) return split(b, b->size() - size - HEADER);
        unlink_free(b);
        return b;
    }
    return nullptr;
}

Block *take(uint32_t size, MemoryKind kind) {
    return kind > MEM_CELLS ? take_from_back(size) : take_from_front(size, kind == MEM_CELLS);
}

// ---- Areas

void *map_code(uint32_t size) {
    void *p = mmap(nullptr, size, PROT_READ | PROT_WRITE | PROT_EXEC, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    return p == MAP_FAILED ? nullptr : p;
}

// Puts an area with one free block into the chain: behind the current code area, or first.
void add_area(void *memory, uint32_t size, uint32_t kind) {
    Area *area = static_cast<Area *>(memory);
    area->size = size;
    Area *&link = code_area ? code_area->next() : areas;
    Block *b = area->first();
    b->prev = nullptr;
    if (code_area) {
        b->prev = link ? link->first()->prev : chain_last;
    }
    b->tag = (size - HEADER) | LAST_OF_AREA | kind;
    area->next() = link;
    link = area;
    if (!b->prev) chain_first = b;
    tell_follower(b);
    insert_free(b);
    if (kind != WORK) code_area = area;
}

bool expand(uint32_t size, bool work) {
    uint32_t area_size, memory_size;
    if (work) {
        area_size = std::max(size + HEADER, WORK_AREA);
        memory_size = area_size + AREA_OVERHEAD;
    } else {
        if (size + HEADER > code_buffer_size - HEADER) return false;
        area_size = (code_buffer_size - AREA_OVERHEAD) & ~7u;
        memory_size = code_buffer_size;
    }
    print_codefile("Expanding %s buffer by %d bytes (try=%d)...\n", work ? "work" : "code", memory_size, 2);
    void *memory = work ? std::malloc(memory_size) : map_code(memory_size);
    if (!memory) {
        print_codefile("Expansion failed!!\n");
        return false;
    }
    print_codefile("done. ptr=%xh\n", reinterpret_cast<uintptr_t>(memory));
    add_area(memory, area_size, work * WORK);
    return true;
}

Block *block_of(void *body) { return static_cast<Block *>(body) - 1; }

#if KESTR_DEBUG
bool in_chain(Block *wanted) {
    Block *b = chain_first;
    while (b && b != wanted) b = next_in_chain(b);
    return b;
}
#endif

std::string bold(const std::string &text) {  // as a printer strikes it
    std::string s;
    for (char c : text) s += std::string({c, '\b', c, '\b', c, '\b', c});
    return s;
}

void print_block(Block *b) {
    char text[64];
    std::snprintf(text, sizeof text, "%x(%xh)%c%c%s%s%s",
                  static_cast<unsigned>(reinterpret_cast<uintptr_t>(b)), b->size(),
                  b->is(ALLOCATED) ? 'R' : 'F', b->is(WORK) ? 'w' : 'c', b->is(LAST_OF_AREA) ? "*" : "",
                  b == free_first ? ">" : "", b == free_last ? "<" : "");
    print_codefile("%s-", (b->is(ALLOCATED) ? std::string(text) : bold(text)).c_str());
}

}  // namespace

uint32_t parse_size(const char *text) {
    float whole = 0, fraction = 0, place = 0;
    float unit = 1;
    for (; *text; ++text) {
        if (*text >= '0' && *text <= '9') {
            int digit = *text - '0';
            if (place == 0)
                whole = whole * 10 + digit;
            else
                fraction += digit * place, place /= 10;
        } else if (*text == '.') {
            place = 0.1f;
        } else if (*text == 'K' || *text == 'k') {
            unit = 1024;
        } else if (*text == 'M' || *text == 'm') {
            unit = 0x100000;
        } else {
            return 0;
        }
    }
    float size = (whole + fraction) * unit;
    return size < INT_MAX ? static_cast<uint32_t>(size) : 0;
}

void init_jit_memory() {
    if (code_buffer_size == 0) {
        const char *text = std::getenv("VORL_BUFSIZE");
        code_buffer_size = text ? parse_size(text) : 0;
        if (code_buffer_size < SMALLEST_CODE_BUFFER) code_buffer_size = DEFAULT_CODE_BUFFER;
        code_buffer_size = (code_buffer_size + 7) & ~7u;
    }
    memory_monitor.init();
    areas = code_area = nullptr;
    chain_first = chain_last = free_first = free_last = nullptr;
    check_failed = false;
    if (void *memory = map_code(code_buffer_size)) {
        add_area(memory, (code_buffer_size - AREA_OVERHEAD) & ~7u, 0);
    } else {
        std::fprintf(stderr, "JIT ERROR: no memory for %u bytes of code, set VORL_BUFSIZE to less\n",
                     code_buffer_size);
        std::exit(1);
    }
    for (int i = 0; i < 2; ++i)
        if (void *memory = std::malloc(WORK_AREA)) add_area(memory, WORK_AREA - 16, WORK);
}

void *jit_mem_alloc(uint32_t size, MemoryKind kind) {
    if (size == 0 || size > INT_MAX) return nullptr;
    collect_code_memory();
    bool work = kind > MEM_TABLE;
    // The last word of the body names the thread that took it.
    uint32_t body_size = (((size + 3) & ~3u) + 4 + 7) & ~7u;
    Block *b;
    {
        MonitorGuard guard(memory_monitor);
        b = take(body_size, kind);
        if (!b) {
            print_codefile("try_count=%d failed (size=%xh).\n", 1, body_size);
            if (expand(body_size, work)) b = take(body_size, kind);
        }
        if (b) b->tag |= ALLOCATED;
    }
    if (!b) {
        print_codefile("jit_mem_alloc(%xh) failed. dump =>\n", body_size);
        mem_dump();
        return nullptr;
    }
    reinterpret_cast<ExecEnv **>(b->body() + b->size())[-1] = vm.current_ee ? vm.current_ee() : nullptr;
    return b->body();
}

void jit_mem_free(void *body) {
    if (!body) return;
    collect_code_memory();
    MonitorGuard guard(memory_monitor);
    Block *b = block_of(body);
#if KESTR_DEBUG
    bool found = in_chain(b);
    CHECK_MEMORY(found);
    if (!found) return;
#endif
    CHECK_MEMORY(b->is(ALLOCATED));
    if (b->is(ALLOCATED)) release(b);
}

uint32_t jit_mem_size(void *body) { return block_of(body)->size(); }

void *alloc_committed_memory(committed_memory **chain, uint32_t size, MemoryKind kind) {
    auto *block = static_cast<committed_memory *>(jit_mem_alloc(size + sizeof(committed_memory), kind));
    if (!block) return nullptr;
    committed_memory **link = *chain ? &(*chain)->next : chain;
    block->next = *link;
    *link = block;
    return block->memory();
}

uint32_t free_committed_memory(committed_memory *first) {
    uint32_t freed = 0;
    while (committed_memory *m = first) {
        first = m->next;
        freed += jit_mem_size(m);
        jit_mem_free(m);
    }
    return freed;
}

void shrink_committed_memory(void *memory, void *new_end) {
    char *body = static_cast<char *>(memory) - sizeof(committed_memory);
    Block *b = block_of(body);
    uint32_t new_size = (static_cast<char *>(new_end) - body + 7) & ~7u;
    CHECK_MEMORY(b->size() >= new_size);
    if (b->size() < new_size + SMALLEST_REST) return;
    collect_code_memory();
    MonitorGuard guard(memory_monitor);
    release(split(b, new_size));
}

bool alloc_nccb(ClassClass *cb) {
    if (cb->cbMethodsCount == 0) return true;
    auto *records =
        static_cast<code_info *>(jit_mem_alloc(cb->cbMethodsCount * sizeof(code_info), MEM_TABLE));
    if (!records) return false;
    for (int i = 0; i < cb->cbMethodsCount; ++i) {
        cb->methods[i].code_info = &records[i];
        records[i].rejit = nullptr;
        records[i].next = nullptr;
        if (i > 0) records[i - 1].next = &records[i];
    }
    return true;
}

void mem_dump() {
    MonitorGuard guard(memory_monitor);
    if (check_failed)
        print_codefile("mem_dump:-----------------------------------------------------------------------\n");
    Block *prev = nullptr, *prev_free = nullptr;
    for (Block *b = chain_first; b; prev = b, b = next_in_chain(b)) {
        if (check_failed) print_block(b);
        if (!b->is(ALLOCATED)) {
            CHECK_MEMORY(b->links().prev == prev_free);
            CHECK_MEMORY((prev_free ? prev_free->links().next : free_first) == b);
            CHECK_MEMORY(!prev || prev->is(ALLOCATED) || prev->is(LAST_OF_AREA));
            prev_free = b;
        }
        CHECK_MEMORY(static_cast<int>(b->size()) > 0);
        CHECK_MEMORY(b->prev == prev);
    }
    CHECK_MEMORY(free_last == prev_free);
    CHECK_MEMORY(chain_last == prev);
    if (check_failed)
        print_codefile(
            "\n--------------------------------------------------------------------------------\n");
}
