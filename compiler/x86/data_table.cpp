// Constants and tables of addresses that instructions read, behind the method's code; cells apart from it.
//
// An instruction is emitted with a placeholder for the address; its entry here patches it.

#include "x86/data_table.h"

#include "memory/code.h"
#include "memory/pool.h"
#include "trace/trace.h"
#include "x86/x86.h"

struct DataReader {
    uint8_t *field_end;  // of the 32-bit address within an instruction that gets the entry's place
    const DataReader *next;
};

struct datatable_entry {
    datatable_entry *next;
    DataReader reader;
    uint64_t value;
    const int32_t *blocks;  // a table of their addresses
    const int32_t *words;   // a table of constants; else `value`
    int32_t n;              // words
};

static datatable_entry *new_entry(inst_attr *ia, int n) {
    auto *entry = wmem_new<datatable_entry>(ia->minfo->wsid);
    *entry = {ia->datatable, {ia->CP, nullptr}, 0, nullptr, nullptr, n};
    return ia->datatable = entry;
}

void add_datatable_entry(inst_attr *ia, uint8_t *field_end, const void *value, int size) {
    jit_assert(field_end == ia->CP && (size == SZ_DWORD || size == SZ_QWORD));
    std::memcpy(&new_entry(ia, size / 4)->value, value, size);
}

void add_word_table(inst_attr *ia, const int32_t *words, int n) { new_entry(ia, n)->words = words; }

// Repeated switches share a table.
void add_block_table(inst_attr *ia, const int32_t *blocks, int n) {
    for (datatable_entry *entry = ia->datatable; entry; entry = entry->next) {
        if (entry->blocks != blocks) continue;
        auto *first = wmem_new<DataReader>(ia->minfo->wsid);
        *first = entry->reader;
        entry->reader = {ia->CP, first};
        return;
    }
    new_entry(ia, n)->blocks = blocks;
}

static void write_entry(inst_attr *ia, const datatable_entry &entry) {
    if (ia->pass != 1) {
        const auto place = uint32_t(uintptr_t(ia->CP));
        for (const DataReader *reader = &entry.reader; reader; reader = reader->next)
            std::memcpy(reader->field_end - 4, &place, 4);
    }
    for (int i = 0; i < entry.n; ++i) {
        if (entry.blocks)
            gen_block_address_data(ia, entry.blocks[i]);
        else
            _gen_raw_dword(ia, entry.words ? entry.words[i] : entry.value >> 32 * i);
    }
}

// Constants of 8 bytes come first, so that all lie on their boundary.
void gen_datatable_section(inst_attr *ia) {
    if (!ia->datatable) return;
    const auto is_qword = [](const datatable_entry &entry) {
        return !entry.blocks && !entry.words && entry.n == 2;
    };
    _gen_align(ia, 0, 8);
    for (const datatable_entry *entry = ia->datatable; entry; entry = entry->next)
        if (is_qword(*entry)) write_entry(ia, *entry);
    for (const datatable_entry *entry = ia->datatable; entry; entry = entry->next)
        if (!is_qword(*entry)) write_entry(ia, *entry);
}

// ================ Cells

uint32_t new_data_cell(inst_attr *ia, uint32_t value) {
    if (ia->pass == 1) {
        ++ia->n_data_cells;
        return ADDRESS_PATCHED_LATER;
    }
    jit_assert(ia->n_data_cells > 0);
    uint32_t *cell = &ia->data_cells[--ia->n_data_cells];
    *cell = value;
    return reinterpret_cast<uintptr_t>(cell);
}

bool alloc_data_cells(inst_attr *ia) {
    if (ia->n_data_cells == 0) return true;
    void *cells = alloc_committed_memory(&ia->minfo->committed_chain, 4 * ia->n_data_cells, MEM_CELLS);
    ia->data_cells = static_cast<uint32_t *>(cells);
    return cells;
}
