// Tables of locals and tiles, over every method of library, test programs and examples.
//
// Each method's uses are counted anew here, operand by operand, and compared with what the tables say of its
// regions.

#include <algorithm>
#include <map>

#include "bytecode/bytecode.h"
#include "control/driver.h"
#include "java_machine.h"
#include "quads/quads.h"
#include "slots/slots.h"
#include "trace/assert.h"
#include "unit.h"

struct use {
    int count = 0;
    bool as_int = false, as_fp = false;
    bool is_record = false;  // of a monitor, which stays in memory
};
using uses = std::map<int, use>;

static void count(uses &u, const dunit *operand, int weight) {
    if (!is_local_dunit(operand)) return;
    const QuadType type = Get_type_dunit(operand);
    for (int i = 0; i <= IS_2WORD(type); ++i) {
        use &local = u[data_dunit(operand) + i];
        local.count += weight;
        (is_fp_type(type) ? local.as_fp : local.as_int) = true;
    }
}

static void count(uses &u, bbattribute *bb, int weight) {
    for (int i = 0; i < bb->n_code; ++i) {
        cattr *c = bb->code[i];
        if (Get_REMOVED(c)) continue;
        const bool is_monitor = Get_OPC(c) == OPC_SYNCENTER || Get_OPC(c) == OPC_SYNCEXIT;
        for_each_source(c, [&](const dunit *source) {
            count(u, source, weight);
            if (is_monitor && Get_type_dunit(source) == QTYPE_LONG)
                for (int i : {0, 1}) u[data_dunit(source) + i].is_record = true;
        });
        count(u, dest_cattr(c), weight);
    }
}

static bool holds_only_records(const uses &u) {
    return std::ranges::all_of(u, [](const auto &entry) { return entry.second.is_record; });
}

static void check_table(uses &u, const local_entry *table, int n, bool fp, const char *name) {
    for (int i = 0; i < n; ++i) {
        CHECK_CASE(i == 0 || table[i - 1].cnt >= table[i].cnt, name);
        const auto found = u.find(table[i].idx);
        CHECK_CASE(found != u.end() && found->second.count == table[i].cnt, name);
        if (found == u.end()) continue;
        CHECK_CASE(found->second.as_fp == fp && found->second.as_int == !fp, name);
        u.erase(found);
    }
}

static bool in_valid_loop(const bbattribute *bb) {
    return Is_inloop_bbattr(bb) && !Is_invalidloop_bbattr(bb);
}

static void check_regions(const methodinformation *minfo, const char *name) {
    if (Is_no_bb_local_tbl_minfo(minfo)) return;  // without an operand stack there is nothing to keep
    for (int i = 0; i < minfo->n_loops; ++i) {
        const loopinformation *loop = minfo->loop_table[i];
        uses u;
        for (int j = 0; j < loop->outer->n_bb; ++j) {
            bbattribute *bb = loop->outer->bb_table[j];
            count(u, bb, bb->attr & BBATTR_WITHIN_INNERMOST_LOOP ? 0x8001 : 1);
        }
        check_table(u, loop->int_local_tbl, loop->n_int_local, false, name);
        check_table(u, loop->fp_local_tbl, loop->n_fp_local, true, name);
        CHECK_CASE(holds_only_records(u), name);
    }
    for (int id = 1; id <= minfo->n_tiles; ++id) {
        const tileinformation &tile = minfo->tile_table[id - 1];
        CHECK_CASE(tile.id == id, name);
        uses u;
        bool is_loop = false;
        for (bbattribute *bb : reachable_blocks(minfo)) {
            if (bb->tile_id != id && !(bb->bb_id == 1 && minfo->n_tiles == 1)) continue;
            is_loop |= in_valid_loop(bb);
            if (!(bb->attr & BBATTR_WITHIN_EXCEPTION_HANDLE_CODE)) count(u, bb, 1);
        }
        if (is_loop || minfo->n_tiles > 1) continue;  // a loop's has the loop's tables
        check_table(u, tile.int_local_tbl, tile.n_int_local, false, name);
        check_table(u, tile.fp_local_tbl, tile.n_fp_local, true, name);
        CHECK_CASE(holds_only_records(u), name);
    }
    for (bbattribute *bb : reachable_blocks(minfo)) {
        uses u;
        count(u, bb, 1);
        const compact_locals *list = bb->compact_locals;
        CHECK_CASE(int(u.size()) == (list ? list->count : 0), name);
        for (int i = 0; list && i < list->count; ++i) CHECK_CASE(u.count(list->locals[i].idx) == 1, name);
    }
}

static int n_methods, n_loops, n_tiles;

static void check_method(methodblock *mb, ExecEnv *ee, int level) {
    if (is_refused(mb)) return;
    const std::string name = std::string(mb->fb.clazz->name) + "." + mb->fb.name + mb->fb.signature;
    test_compile compile(mb, ee, level);
    methodinformation *minfo = &compile.minfo;
    minfo->option_b |= B_NINLINE_ARRAYCOPY;
    try {
        Attempt a{minfo, ee, level};
        for (const Pass &pass : compile_passes) {
            if (pass.only_optimizing && level < 2) continue;
            if (pass.number < CODE_GENERATION) CHECK_CASE(pass.run(a), name.c_str());
        }
        check_regions(minfo, name.c_str());
        ++n_methods;
        n_loops += minfo->n_loops;
        n_tiles += minfo->n_tiles;
    } catch (const AttemptAbandoned &abandoned) {
        CHECK_CASE(abandoned.for_good, name.c_str());  // what the compiler leaves to the interpreter
    }
}

static int test(ExecEnv *ee) {
    for (int level : {1, 2}) for_every_method(ee, [=](methodblock *mb) { check_method(mb, ee, level); });
    std::printf("%d methods, %d loops, %d tiles\n", n_methods, n_loops, n_tiles);
    return finish();
}

int main() { run_in_machine<test>(); }
