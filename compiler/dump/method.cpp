// The state of a method's compile: its record, blocks, order, loops and subroutines.

#include "dump/text.h"

// ---- Record

static unsigned hex(const void *p) { return reinterpret_cast<unsigned>(p); }

static void add_transfer_point(text_line &line, const methodinformation *minfo) {
    line.add("    transfer_point_info     : ");
    if (Is_transfer_point_minfo(minfo)) {
        const transfer_point &tp = minfo->tpentry;
        const auto id = [](const bbattribute *bb) { return bb ? bb->bb_id : -1; };
        line.add("[%d] {0x%08x,%d,%d,0x%08x,%d,%d} ", 1, hex(tp.code), id(tp.bwdj_bbattr), id(tp.tp_bbattr),
                 tp.bwdj_addr, tp.reserved[0], tp.index);
    }
    line.add("\n");
}

static void add_double_vector(text_line &line, const methodinformation *minfo) {
    line.add("    double_vector        : ");
    if (!minfo->double_vector) line.add("NULL");
    for (int i = 0; i < minfo->double_vector_index && minfo->double_vector; ++i) {
        line.add("%1d", static_cast<int8_t>(minfo->double_vector[i]));
    }
    line.add("\n");
}

static void dump_minfo_record(const methodinformation *m, FILE *stream) {
    const fieldblock &fb = m->mb->fb;
    text_line line;
    const auto number = [&](const char *name, int value) { line.add("    %-24s: %d\n", name, value); };
    const auto address = [&](const char *name, unsigned value) {
        line.add("    %-24s: 0x%08x\n", name, value);
    };
    line.add("mmmmm Method_info mmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmm\n");
    address("method_attrib", m->method_attrib);
    number("wsid", hex(m->wsid));
    number("wsid_local", hex(m->wsid_local));
    number("n_reference", m->n_reference);
    line.add("    mb_back_chain           : 0x%08x (%s %s {%s})\n", hex(m->mb), fb.name, fb.signature,
             fb.clazz->name);
    address("compile_status", m->mb->compile_status);
    number("maxstack", m->maxstack);
    number("nlocals", m->nlocals);
    number("max_int_stack", m->max_int_stack);
    number("max_fp_stack", m->max_fp_stack);
    number("maxstack_orig", m->mb->maxstack);
    number("nlocals_orig", m->mb->nlocals);
    number("maxstack_result", m->maxstack);
    number("n_invoke", m->n_invoke);
    number("max_nargments", m->max_nargments);
    number("nlocals_result", m->nlocals);
    number("n_code", m->n_code);
    number("n_jmp_table", m->n_jmp_table);
    number("n_bb", m->n_bb);
    number("bb_table_size", m->bb_table_size);
    address("bb_table", hex(m->bb_table));
    number("n_dfs_list", m->n_dfs_list);
    address("dfs_list", hex(m->dfs_list));
    number("n_loops", m->n_loops);
    number("loop_table_size", m->loop_table_size);
    address("loop_table", hex(m->loop_table));
    number("n_tiles", m->n_tiles);
    address("tile_table", hex(m->tile_table));
    number("jsr_entry_size", m->jsr_entry_size);
    number("n_jsr_entry", m->n_jsr_entry);
    address("jsr_entry", hex(m->jsr_entry));
    number("n_invoke", m->n_invoke);
    number("n_invoke_rec", m->n_invoke_rec);
    number("n_syncpairs", m->n_syncpairs);
    address("callee_list", hex(m->callee_list));
    address("caller_list", hex(m->caller_list));
    number("n_unresolve", m->n_unresolve);
    address("backpatch_anchor", hex(m->backpatch_anchor));
    number("n_objcache", m->n_objcache);
    address("objcache_anchor", hex(m->objcache_anchor));
    address("test_and_throw_anchor", hex(m->test_and_throw_anchor));
    address("invalid_fop_anchor", hex(m->invalid_fop_anchor));
    line.add("    cins_list               : ");
    int n = 0;
    for (const cins *node = m->cins_list; node; node = node->next) {
        line.add("(%d,%d,%d),", node->position, node->first, node->last);
        if (++n % 10 == 0) line.add("  ");
    }
    line.add("\n");
    number("actual_code_size", m->actual_code_size);
    line.add("    double_vector_index  : %d\n", m->double_vector_index);
    add_double_vector(line, m);
    add_transfer_point(line, m);
    line.add("mmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmm\n\n");
    line.print(stream);
}

// ---- Blocks

static char letter(uint32_t bits, uint32_t bit, char c) { return bits & bit ? c : ' '; }

static void add_code_range(text_line &line, const methodinformation *minfo, const bbattribute *bb,
                           int first) {
    const cattr *top = bb->code[0], *last = last_code_bbattr(bb);
    jit_assert(top != nullptr && last != nullptr);
    const auto offset = [&](const cattr *c) {
        const bool own = bb->mb && bb->mb->fb.clazz == minfo->mb->fb.clazz;
        return own && c->bytecode_index >= 0 && c->bytecode_index < minfo->mb->code_length ? c->bytecode_index
                                                                                           : -1;
    };
    line.add(" %4d (%4d) ->%4d (%4d) ", first, offset(top), first + bb->n_code - 1, offset(last));
}

static void add_loop_bits(text_line &line, const bbattribute *bb) {
    const uint32_t a = bb->attr;
    if (!(a & BBATTR_WITHIN_LOOP)) {
        line.add("                           ");
        return;
    }
    const bool invalid = a & BBATTR_WITHIN_INVALID_LOOP;
    line.add("[loop %3s:%2d,%2d,%c%c%c%c%c%c%c%c%c%c]", invalid ? "INV" : " ", bb->loop_id,
             invalid ? -1 : bb->nest_level, letter(a, BBATTR_LOOP_ENTRY_POINT, 'E'),
             letter(a, BBATTR_LOOP_EXIT_POINT, 'X'), letter(a, BBATTR_LOOP_REGION_TOP, 'T'),
             letter(a, BBATTR_LOOP_REGION_BOTTOM, 'B'), letter(a, BBATTR_WITHIN_INNER_LOOP, 'I'),
             letter(a, BBATTR_WITHIN_INNERMOST_LOOP, 'i'), letter(a, BBATTR_LOOP_INNERMOST_ENTRY_POINT, 'e'),
             letter(a, BBATTR_LOOP_INNERMOST_EXIT_POINT, 'x'), ' ', ' ');
}

static void add_edges(text_line &line, const bbattribute *bb, bool is_exit) {
    if (!bb->fwd_entry) {
        line.add("            ");
        return;
    }
    const int n = is_exit ? bb->n_bwd_entry : bb->n_fwd_entry;
    for (int i = 0; i < n; ++i) line.add("%3d ", bb->fwd_entry[i]);
    for (int i = n; i < 3; ++i) line.add("    ");
}

static void add_foreign_method(text_line &line, const methodinformation *minfo, const bbattribute *bb) {
    if (bb->mb == minfo->mb) return;
    if (!bb->mb) {
        line.add("(null)");
        return;
    }
    line.add("%s ", bb->mb->fb.name);
    if (bb->mb->fb.clazz != minfo->mb->fb.clazz) line.add("%s", bb->mb->fb.clazz->name);
}

void dump_bb_table(bbattribute *const *table, int n, const methodinformation *minfo, FILE *stream) {
    text_line line;
    line.add(
        "\nssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssss"
        "\n");
    line.add("bb_table[bb_num=%d]:\n", n);
    int in_method = 0;
    for (int i = 0; i < n; ++i) {
        const bbattribute *bb = table[i];
        const uint32_t a = bb->attr;
        jit_assert(i == bb->bb_id);
        line.add("    %4d [%3d] %08x %08x:", i, bb->n_code, a, bb->attr2);
        if (i > 0 && i < n - 1 && bb->n_code > 0 && !Is_unreach_bbattr(bb)) {
            add_code_range(line, minfo, bb, in_method);
        } else {
            line.add("  --- ( ---) -> --- ( ---) ");
        }
        add_loop_bits(line, bb);
        line.add(" %c%c%c%c%c%c", letter(a, BBATTR_WITHIN_EXCEPTION_HANDLE_CODE, 'H'),
                 letter(a, BBATTR_WITHIN_TRY_RANGE, 'E'), ' ', letter(a, BBATTR_UNREACHABLE_CODE, 'U'),
                 letter(a, BBATTR_JSR_ENTRY, 'J'), letter(a, BBATTR_ALIGN, 'A'));
        line.add(" [nbwd=%1d], [nfwd=%1d] :", bb->n_bwd_entry, bb->n_fwd_entry);
        add_edges(line, bb, i == n - 1);
        add_foreign_method(line, minfo, bb);
        line.add("\n");
        in_method += bb->n_code;
    }
    line.add(
        "ssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssss\n"
        "\n");
    line.print(stream);
}

void dump_dfs_list(const methodinformation *minfo, FILE *stream) {
    text_line line;
    line.add("\nssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssss\n");
    line.add("    DFS-LIST [%4d]: ", minfo->n_dfs_list);
    for (int i = 0; i < minfo->n_dfs_list; ++i) {
        const int bb = minfo->dfs_list[i];
        const bool inner = 0 < bb && bb < minfo->n_bb - 1;
        line.add(inner && Is_attr_bbattr(minfo->bb_table[bb], BBATTR_PREFER_TARGET) ? " (%d)" : " %d", bb);
        if (i % 40 == 39) {
            line.add("\n                     ");
        } else if (i % 10 == 9) {
            line.add(",  ");
        }
    }
    line.add("\n");
    line.add("ssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssss\n\n");
    line.print(stream);
}

// ---- Loops

static void add_block_number(text_line &line, const bbattribute *bb) {
    if (bb) {
        line.add(" %4d", bb->bb_id);
    } else {
        line.add("  ---");
    }
}

static void add_level_row(text_line &line, const loopinformation *loop, const loopattribute *level) {
    if (!level) return;
    line.add(" %4d", level->top_index);
    if (!Is_valid_loop(loop)) {
        line.add("  ---  ---  ---");
    } else {
        jit_assert(level->bwd_entry || Is_attr_linfo(loop, LOOPINFO_ARTIFICIAL) ||
                   (Is_attr_linfo(loop, LOOPINFO_WITH_DUPGATE_NEST) && level == loop->outer));
        line.add(" %4d", level->ent);
        add_block_number(line, level->bwd_entry);
        add_block_number(line, level->entry_pad);
    }
    line.add(" %4d [", level->bot_index);
    for (const bblist *node = level->pre_entry; node; node = node->next) {
        line.add(node->next ? "%4d," : "%4d", node->bb->bb_id);
    }
    line.add("]\n");
}

static void add_level_blocks(text_line &line, const methodinformation *minfo, const loopattribute *level) {
    const bool in_place = minfo->after_bb_straightening != 1 && !minfo->cins_list;
    line.add("bb[%3d/%3d]: ", level->n_bb, level->bb_table_size);
    for (int i = 0; i < level->n_bb; ++i) {
        const int bb = level->bb_table[i]->bb_id;
        jit_assert(!in_place || (level->top_index <= bb && bb <= level->bot_index));
        line.add("%d ", bb);
    }
    line.add("\n");
}

static void add_loop(text_line &line, const methodinformation *minfo, const loopinformation *loop) {
    const loopattribute *outer = loop->outer;
    const int inner_levels = Is_valid_loop(loop) ? loop->nest_level - 1 : 0;
    line.add("\n%4d: attr=0x%08x, outside=%4d, short_life_lvar_bot=%d\n", loop->id, loop->attr,
             loop->outside ? loop->outside->id : -1, loop->short_life_lvar_bot);
    line.add("    OUTER:    ");
    add_level_row(line, loop, outer);
    for (int k = inner_levels - 1; k >= 0; --k) {
        line.add("    INNER[%2d]:", k);
        add_level_row(line, loop, loop->inner[k]);
    }
    line.add("        outer     ");
    add_level_blocks(line, minfo, outer);
    if (!Is_valid_loop(loop)) return;
    line.add("          exit    bb[%d]: ", outer->n_loop_exit_bb);
    for (int i = 0; i < outer->n_loop_exit_bb; ++i) line.add("%d ", outer->loop_exit_bb[i]);
    line.add("\n");
    for (int k = inner_levels - 1; k >= 0; --k) {
        line.add("        inner[%2d] ", k);
        add_level_blocks(line, minfo, loop->inner[k]);
    }
}

void dump_loop_table(loopinformation *const *table, int n, const methodinformation *minfo, FILE *stream) {
    text_line line;
    line.add("\nssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssss\n");
    line.add("loop_table[n_loop_table=%d]:\n", n);
    line.add("\n                top  ent  bwd  pad  bot  pre\n");
    for (int i = 0; i < n; ++i) {
        jit_assert(table[i]->outer != nullptr);
        jit_assert(table[i]->id == i);
        add_loop(line, minfo, table[i]);
    }
    line.add("ssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssss\n\n");
    line.print(stream);
}

static void dump_jsr_entry(const jsrinformation *table, int n, FILE *stream) {
    text_line line;
    line.add("\nssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssss\n");
    line.add("jsr_entry[%d]:\n", n);
    line.add("        jsr_idx : [n_bb]  bb_list ...\n");
    for (int k = 0; k < n; ++k) {
        line.add("        %4d : [%4d] attr=0x%04x: ", k, table[k].n_dfs_list, table[k].attr);
        if (Is_nobody_jsr(table + k)) line.add("[entry_bb=%d]", table[k].dfs_list[0]);
        for (int i = 0; i < table[k].n_dfs_list; ++i) line.add("%d ", table[k].dfs_list[i]);
        line.add("\n");
    }
    line.add("ssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssss\n\n");
    line.print(stream);
}

void dump_minfo(const methodinformation *minfo, FILE *stream) {
    if (!stream) return;
    dump_minfo_record(minfo, stream);
    dump_bb_table(minfo->bb_table, minfo->n_bb, minfo, stream);
    dump_dfs_list(minfo, stream);
    if (minfo->n_loops > 0) dump_loop_table(minfo->loop_table, minfo->n_loops, minfo, stream);
    if (minfo->n_jsr_entry > 0) dump_jsr_entry(minfo->jsr_entry, minfo->n_jsr_entry, stream);
}

void trace_blocks(const methodinformation *minfo, const char *format) {
    const fieldblock &fb = minfo->mb->fb;
    if (!minfo->il_file) return;
    print_file(minfo->il_file, format, fb.name, fb.signature, fb.clazz->name);
    dump_bb_table(minfo->bb_table, minfo->n_bb, minfo, minfo->il_file);
}
