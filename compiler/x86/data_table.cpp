// Constants and tables of addresses that instructions read, behind the method's code.
//
// An instruction is emitted with a placeholder for the address; its entry here patches it.

#include "x86/data_table.h"

#include "memory/pool.h"
#include "trace/trace.h"
#include "x86/x86.h"

// A 32-bit address within an instruction.
struct address_field {
    address_field *next;
    uint8_t *end;
};

struct datatable_entry {
    datatable_entry *next;
    address_field *fields;  // that get the entry's place
    uint64_t value;
    const int32_t *blocks;  // a table of their addresses; else a constant
    int32_t n;              // words
};

static datatable_entry *new_entry(inst_attr *ia, int n) {
    auto *entry = wmem_new<datatable_entry>(ia->minfo->wsid);
    *entry = {ia->datatable, nullptr, 0, nullptr, n};
    return ia->datatable = entry;
}

void refer_to_entry(inst_attr *ia, datatable_entry *entry) {
    auto *field = wmem_new<address_field>(ia->minfo->wsid);
    *field = {entry->fields, ia->CP};
    entry->fields = field;
}

void add_datatable_entry(inst_attr *ia, uint8_t *field_end, const void *value, int size) {
    jit_assert(field_end == ia->CP && (size == SZ_DWORD || size == SZ_QWORD));
    datatable_entry *entry = new_entry(ia, size / 4);
    std::memcpy(&entry->value, value, size);
    refer_to_entry(ia, entry);
}

void add_block_table(inst_attr *ia, const int32_t *blocks, int n) {
    datatable_entry *entry = new_entry(ia, n);
    entry->blocks = blocks;
    refer_to_entry(ia, entry);
}

datatable_entry *new_data_cell(inst_attr *ia, uint32_t value) {
    datatable_entry *entry = new_entry(ia, 1);
    entry->value = value;
    return entry;
}

static void write_entry(inst_attr *ia, const datatable_entry &entry) {
    for (const address_field *field = entry.fields; field && ia->pass != 1; field = field->next) {
        const auto place = uint32_t(uintptr_t(ia->CP));
        std::memcpy(field->end - 4, &place, 4);
    }
    for (int i = 0; i < entry.n; ++i) {
        if (entry.blocks)
            gen_block_address_data(ia, entry.blocks[i]);
        else
            _gen_raw_dword(ia, entry.value >> 32 * i);
    }
}

// Constants of 8 bytes come first, so that all lie on their boundary.
void gen_datatable_section(inst_attr *ia) {
    if (!ia->datatable) return;
    const auto is_qword = [](const datatable_entry &entry) { return !entry.blocks && entry.n == 2; };
    _gen_align(ia, 0, 8);
    for (const datatable_entry *entry = ia->datatable; entry; entry = entry->next)
        if (is_qword(*entry)) write_entry(ia, *entry);
    for (const datatable_entry *entry = ia->datatable; entry; entry = entry->next)
        if (!is_qword(*entry)) write_entry(ia, *entry);
}
