// Lines of the MAP channel.
//
// Within the scheduling scope nobody knows yet where an operation will stand: its first instruction takes the
// operation along, and the line is printed when that is written. Lines then follow the addresses. An
// operation without code has none there.

#include "x86/address_map.h"

static FILE *map_file(const inst_attr *ia) {
    return ia->minfo && !is_silent(ia) ? ia->minfo->map_file : nullptr;
}

void print_map_start(const inst_attr *ia) {
    if (!map_file(ia)) return;
    const methodblock *mb = ia->mb;
    const char *source = mb->fb.clazz->source_file;
    print_mapfile_ia(ia, "$FILE\t%s\tCLASS\t%s\tMETHOD\t%s\tSIGNATURE\t%s\n", source ? source : "",
                     mb->fb.clazz->name, mb->fb.name, mb->fb.signature);
    print_mapfile_ia(ia, "#native addr.\tbyte addr.\tline no.\n");
    print_mapfile_ia(ia, "%8x\t       -\t   start\n", unsigned(uintptr_t(ia->CP)));
}

// The last entry at or before the offset; 0: not known.
static int line_of(const methodblock *mb, int bytecode_index) {
    int line = 0, best = -1;
    for (int i = 0; i < mb->line_table_length; ++i) {
        const linenumber &entry = mb->line_table[i];
        if (entry.pc <= bytecode_index && entry.pc > best) {
            best = entry.pc;
            line = entry.line;
        }
    }
    return line;
}

void print_map_place(const inst_attr *ia, const cattr *c, const uint8_t *address) {
    const int line = line_of(ia->BB_tbl[ia->current_bb]->mb, c->bytecode_index);
    const auto place = unsigned(uintptr_t(address));
    if (line)
        print_mapfile_ia(ia, "%8x\t%8d\t%8d\n", place, c->bytecode_index, line);
    else
        print_mapfile_ia(ia, "%8x\t%8d\t--------\n", place, c->bytecode_index);
}

void map_operation(const inst_attr *ia, const cattr *c) {
    if (!map_file(ia)) return;
    if (is_CS_scope(ia))
        ia->cs_ctrl->input->operation = c;
    else
        print_map_place(ia, c, ia->CP);
}

void print_map_end(const inst_attr *ia, const uint8_t *start) {
    print_mapfile_ia(ia, "%8x\t       -\t     end\n", unsigned(uintptr_t(ia->CP)));
    print_mapfile_ia(ia, " Total size in bytes %d\n", int(ia->CP - start));
}
