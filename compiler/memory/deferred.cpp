// Queues of revoked code, and the collector that empties them.

#include "memory/deferred.h"

#include <atomic>

#include "machine/link_vector.h"
#include "memory/code.h"
#include "memory/committed_code.h"
#include "trace/trace.h"

namespace {

struct queued_table {
    queued_table *next;
};

template <typename Node>
struct Generations {
    std::atomic<Node *> incoming, current;

    void push(Node *node) {
        node->next = incoming;
        incoming = node;
        print_codefile("\t%x -> %x -> %x\n", word(node), word(node->next),
                       node->next ? word(node->next->next) : 0);
    }
    void hand_over(const char *message) {
        if (current || !incoming) return;
        print_codefile("%s", message);
        current = incoming.exchange(nullptr);
    }
};

Generations<unloaded_method> methods;
Generations<queued_table> tables;
std::atomic<bool> collecting;

uintptr_t this_thread() { return word(vm.current_ee ? vm.current_ee() : nullptr); }

uint32_t free_and_count(void *body) {
    uint32_t size = jit_mem_size(body);
    jit_mem_free(body);
    return size;
}

// All code and tables of a method hang on the block that holds its record.
uint32_t free_chain(committed_code *record) {
    return free_committed_memory(reinterpret_cast<committed_memory *>(record) - 1);
}

uint32_t collect_methods() {
    constexpr int BATCH = 16;  // the registry's monitor is entered once for each
    committed_code *batch[BATCH];
    uint32_t freed = 0;
    int n_methods = 0, n = 0;
    print_codefile("%s ee=%x\n", "<JIT: deregistering (1) ...>", this_thread());
    for (unloaded_method *m = methods.current; m;) {
        batch[n++] = find_committed_code(m);
        ++n_methods;
        m = m->next;  // before the memory that holds it is freed
        if (n < BATCH && m) continue;
        deregister_committed_code(batch, n);
        for (int i = 0; i < n; ++i) freed += free_chain(batch[i]);
        n = 0;
    }
    print_codefile("<JIT: (1) done. %d methods (%d bytes freed)> ee=%x\n", n_methods, freed, this_thread());
    methods.current = nullptr;
    return freed;
}

uint32_t collect_tables() {
    uint32_t freed = 0;
    int n = 0;
    print_codefile("%s ee=%x\n", "<JIT: deregistering (2) ...>", this_thread());
    for (queued_table *t = tables.current; t; ++n) {
        queued_table *next = t->next;
        freed += free_and_count(t);
        t = next;
    }
    print_codefile("<JIT: (2) done. %d classes (%d bytes freed)> ee=%x\n", n, freed, this_thread());
    tables.current = nullptr;
    return freed;
}

}  // namespace

void defer_free_method(void *code) {
    committed_code *record = find_committed_code(code);
    record->flags |= CC_REVOKED;
    auto *node = static_cast<unloaded_method *>(code);
    node->code = record;
    methods.push(node);
}

void defer_free_nccb(void *nccb) { tables.push(static_cast<queued_table *>(nccb)); }

void switch_deferred_lists() {
    methods.hand_over("<JIT: switch dual buffer1>\n");
    tables.hand_over("<JIT: switch dual buffer2>\n");
}

uint32_t collect_code_memory() {
    if (!methods.current && !tables.current) return 0;
    if (collecting.exchange(true)) return 0;  // by another thread, or by this one, which frees a block
    uint32_t freed = 0;
    if (methods.current) freed += collect_methods();
    if (tables.current) freed += collect_tables();
    collecting = false;
    return freed;
}
