// Code memory, work pools and the registry of installed code, each against a model.

#include <cstdlib>
#include <cstring>
#include <map>
#include <random>
#include <vector>

#include "fake_machine.h"
#include "memory/deferred.h"
#include "memory/pool.h"
#include "runtime/runtime.h"
#include "trace/trace.h"
#include "unit.h"

static void sizes() {
    const struct {
        const char *text;
        uint32_t size;
    } texts[] = {{"4194304", 0x400000}, {"4M", 0x400000}, {"1.5M", 1572864}, {"512K", 0x80000}, {"0.5K", 512},
                 {"2M", 0x200000},      {"64KB", 0},      {"abc", 0},        {"99999999999", 0}};
    for (auto &row : texts) CHECK_CASE(parse_size(row.text) == row.size, row.text);

    const struct { uint32_t request, body; } bodies[] = {{1, 8}, {4, 8}, {5, 16}, {12, 16}, {44, 48}};
    for (auto &row : bodies) {
        void *p = jit_mem_alloc(row.request, MEM_CONTROL);
        CHECK(jit_mem_size(p) == row.body);
        jit_mem_free(p);
    }
    CHECK(jit_mem_alloc(0, MEM_CHUNK) == nullptr);
    CHECK(jit_mem_alloc(code_buffer_size - 8, MEM_ROUTINE) == nullptr);
}

// Random requests, releases and shrinks. Each block is filled with its own byte and must keep it.
static void random_blocks() {
    struct Held {
        committed_memory *chain;  // null: from jit_mem_alloc
        char *memory;
        uint32_t size;
        char fill;
        bool intact() const {
            for (uint32_t i = 0; i < size; ++i)
                if (memory[i] != fill) return false;
            return true;
        }
    };
    std::mt19937 random(7);
    std::vector<Held> held;
    constexpr MemoryKind kinds[] = {MEM_ROUTINE, MEM_TABLE, MEM_CONTROL, MEM_CHUNK, MEM_CELLS, MEM_COMMITTED};
    for (int step = 0; step < 20000; ++step) {
        if (held.size() < 20 || (held.size() < 400 && random() % 2)) {
            Held h{};
            MemoryKind kind = kinds[random() % 6];
            h.size = random() % 50 == 0 ? random() % 200000 : 1 + random() % 3000;
            if (h.size == 0) continue;
            h.fill = static_cast<char>(step);
            h.memory = static_cast<char *>(kind == MEM_COMMITTED ? alloc_committed_memory(&h.chain, h.size)
                                                                 : jit_mem_alloc(h.size, kind));
            if (!CHECK(h.memory)) return;
            std::memset(h.memory, h.fill, h.size);
            held.push_back(h);
            continue;
        }
        size_t i = random() % held.size();
        Held &h = held[i];
        if (!CHECK(h.intact())) return;
        if (h.chain && random() % 2) {
            h.size = random() % (h.size + 1);
            shrink_committed_memory(h.memory, h.memory + h.size);
        } else {
            jit_mem_free(h.chain ? static_cast<void *>(h.chain) : h.memory);
            held[i] = held.back();
            held.pop_back();
        }
        if (step % 100 == 0) mem_dump();  // ends the process when the structure is broken
    }
    for (Held &h : held) {
        CHECK(h.intact());
        jit_mem_free(h.chain ? static_cast<void *>(h.chain) : h.memory);
    }
    // Everything has merged again: nearly the whole buffer is one block.
    void *all = jit_mem_alloc(code_buffer_size - 100, MEM_ROUTINE);
    CHECK(all);
    jit_mem_free(all);
    mem_dump();
}

static void pools() {
    wpc *pool = wmem_create();
    CHECK(wmem_alloc(pool, 0) == nullptr);
    char *a = static_cast<char *>(wmem_alloc(pool, 5));
    char *b = static_cast<char *>(wmem_alloc(pool, 16376 - 8));
    CHECK(b == a + 8);
    std::memset(a, 0xFF, 16376);
    char *c = static_cast<char *>(wmem_alloc(pool, 16380));  // larger than the usual chunk
    CHECK(pool->n_chunks == 2 && pool->last->size == 16380);
    std::memset(c, 0xFF, 16380);
    wmem_alloc(pool, 4);
    CHECK(pool->n_chunks == 3);
    wmem_rewind(pool);
    CHECK(pool->n_chunks == 3);
    char *again = static_cast<char *>(wmem_alloc(pool, 16376));
    CHECK(again == a && again[0] == 0 && again[16375] == 0);  // reused, and cleared
    CHECK(wmem_alloc(pool, 8) == c);
    wmem_reset(pool);
    CHECK(pool->n_chunks == 1 && wmem_alloc(pool, 4) == a);

    bool thrown = false;
    try {
        wmem_alloc(pool, 0xFFFFFFFF);
    } catch (const AttemptAbandoned &) {
        thrown = true;
    }
    CHECK(thrown);
    wpc *second = wmem_create(100), *third = wmem_create();
    CHECK(current_compile_frame()->pools == third);
    wmem_free(second);
    CHECK(third->next == pool && pool->prev == third);
    jit_wmem_free_all();
    CHECK(!current_compile_frame()->pools);
}

static void random_registry(fake_machine &fake) {
    std::mt19937 random(11);
    methodblock *mb = fake.add_method("Fake", "run", "()V");
    std::vector<char> place(1 << 20);
    std::map<char *, committed_code *> real;
    std::vector<std::pair<char *, committed_code *>> pseudo;
    alloc_nccb(mb->fb.clazz);
    mb->CompiledCode = static_cast<code_info *>(mb->code_info)->gates + 10;
    auto owner = [&](char *pc) -> committed_code * {
        auto next = real.upper_bound(pc);
        if (next == real.begin()) return nullptr;
        committed_code *before = std::prev(next)->second;
        return pc <= before->end ? before : nullptr;
    };
    for (int step = 0; step < 5000; ++step) {
        // Real ranges begin at multiples of 512, pseudo ranges lie at the odd multiples of 256 between them.
        char *start = place.data() + 512 * (random() % 2000);
        if (random() % 4 == 0) {
            auto *record = new committed_code{};
            char *at = start + 256;
            register_committed_code(record, mb, at, at);
            pseudo.push_back({at, record});
        } else if (random() % 4 == 0 && !pseudo.empty()) {
            std::swap(pseudo[random() % pseudo.size()], pseudo.back());
            committed_code *record = pseudo.back().second;
            deregister_committed_code(&record, 1);
            pseudo.pop_back();
            delete record;
        } else if (auto at = real.find(start); at != real.end()) {
            committed_code *record = at->second;
            deregister_committed_code(&record, 1);
            real.erase(at);
            delete record;
        } else {
            auto *record = new committed_code{};
            register_committed_code(record, mb, start, start + 8 + random() % 200);
            real[start] = record;
        }
        char *pc = place.data() + random() % place.size();
        if ((pc - place.data()) % 512 != 256) CHECK(code_lookup.find(pc) == owner(pc));
        if (!real.empty()) {
            auto at = real.lower_bound(pc);
            committed_code *r = at == real.end() ? real.begin()->second : at->second;
            CHECK(code_lookup.find(r->start) == r && code_lookup.find(r->end) == r);
            CHECK(code_lookup.find(r->end + 1) == nullptr);
        }
        if (!pseudo.empty()) {
            committed_code *found = code_lookup.find(pseudo.front().first);
            CHECK(found && found->start == pseudo.front().first);
        }
    }
    for (auto &[start, record] : real) pseudo.push_back({start, record});
    for (auto &[start, record] : pseudo) {
        deregister_committed_code(&record, 1);
        CHECK(code_lookup.find(start) != record);
        delete record;
    }
}

// Seventeen compiled methods of a class that is unloaded: two batches, and the memory is free again.
static void unloading() {
    constexpr int N = 17;
    static ClassClass cb{};
    static methodblock methods[N];
    cb.name = "Gone";
    cb.methods = methods;
    cb.cbMethodsCount = N;
    CHECK(alloc_nccb(&cb));
    char *code[N];
    for (int i = 0; i < N; ++i) {
        methodblock *mb = &methods[i];
        mb->fb = {&cb, "()V", "gone", 1, ACC_MACHINE_COMPILED, 0, {0}};
        mb->CompiledCode = static_cast<code_info *>(mb->code_info)->gates + 10;
        committed_memory *chain = nullptr;
        auto *record = static_cast<committed_code *>(alloc_committed_memory(&chain, sizeof(committed_code)));
        code[i] = static_cast<char *>(alloc_committed_memory(&chain, 100));
        auto *cells = static_cast<char *>(alloc_committed_memory(&chain, 20, MEM_CELLS));
        CHECK(std::abs(cells - code[i]) >= 4096);
        register_committed_code(record, mb, code[i], code[i] + 99);
        mb->CompiledCode = code[i];
        mb->compile_status = 1;
    }
    revoke_committed_codes(&cb);
    CHECK(find_committed_code_mb(code[16] + 5) == &methods[16]);  // not before the next memory operation
    uint32_t freed = collect_code_memory();
    CHECK(freed == N * (56 + 112 + 32) + ((N * 36 + 4 + 7) & ~7));
    for (char *c : code) CHECK(!find_committed_code(c));
    CHECK(collect_code_memory() == 0);
    mem_dump();
}

static void buffer_sizes() {
    const struct {
        const char *text;
        uint32_t size;
    } rows[] = {{"2M", 0x200000}, {"100001", 100008}, {"abc", 0x400000},
                {"0", 0x400000},  {"12", 0x400000},   {"4000M", 0x400000}};
    for (auto &row : rows) {
        setenv("VORL_BUFSIZE", row.text, 1);
        code_buffer_size = 0;
        init_jit_memory();
        CHECK_CASE(code_buffer_size == row.size, row.text);
    }
}

int main() {
    fake_machine fake;
    buffer_sizes();
    sizes();
    random_blocks();
    pools();
    random_registry(fake);
    code_lookup = {cached_find_committed_code, cached_find_committed_code_mb, pc_cache_purge,
                   pc_cache_forget};
    random_registry(fake);
    unloading();
    return finish();
}
