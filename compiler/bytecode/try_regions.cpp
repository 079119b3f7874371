// Try regions: which entry of the exception table guards a block, and the compiled catch-frame table.
//
// The region of a block is the first entry that covers it; its catchers are that entry and the later ones
// that enclose it. Blocks at which the region changes are marked: the code stores the new region's number
// there, where the search for a handler finds it.

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "bytecode/front_end.h"
#include "machine/link_vector.h"
#include "memory/code.h"

static void mark_region_changes(methodinformation *minfo) {
    const auto mark = [&](int bb) { minfo->bb_table[bb]->attr |= BBATTR_SET_TRY_REGION_NO; };
    const bbattribute *entry = minfo->bb_table[0];
    if (minfo->bb_table[1]->try_region_no != entry->try_region_no) mark(1);
    for (int i = 1; i < minfo->n_bb - 1; ++i) {
        const bbattribute *bb = minfo->bb_table[i];
        for (int s = 0; s < bb->n_fwd_entry; ++s) {
            if (minfo->bb_table[bb->fwd_entry[s]]->try_region_no != bb->try_region_no) mark(bb->fwd_entry[s]);
        }
        // A subroutine is called from several regions and leaves its own number behind.
        if (bb->attr2 & BBATTR2_JSR_RETURN) mark(i);
    }
    // Handlers and subroutines are entered from any region that they serve.
    for (int i = 1; i < entry->n_fwd_entry; ++i) mark(std::abs(entry->fwd_entry[i]));
}

static void trace_regions(const methodinformation *minfo) {
    for (int i = 0; i < minfo->n_bb && minfo->code_file; ++i) {
        const bbattribute *bb = minfo->bb_table[i];
        print_codefile_minfo(minfo, "|||   bb[%2d](", i);
        for (int s = 0; s < bb->n_fwd_entry; ++s) print_codefile_minfo(minfo, "%d ", bb->fwd_entry[s]);
        print_codefile_minfo(minfo, ") try_region_no = %d\n", bb->try_region_no);
    }
}

void set_try_region_no_flags(methodinformation *minfo, const pc_entry *pc2bb) {
    const methodblock *mb = minfo->mb;
    print_codefile_minfo(minfo, "### initialize try region no of n_bb=%d BB.\n", minfo->n_bb);
    for (int i = mb->exception_table_length - 1; i >= 0; --i) {  // so that the first entry wins
        const exceptiontable *entry = mb->exception_table + i;
        const block_range range = blocks_of_range(mb, entry, pc2bb);
        for (int bb = range.first; bb <= range.last && range.first > 0; ++bb) {
            print_codefile_minfo(minfo, "###     overwrite bb[%d] try_region_no %d by %d\n", bb,
                                 minfo->bb_table[bb]->try_region_no, i);
            minfo->bb_table[bb]->try_region_no = i;
        }
        minfo->bb_table[pc2bb[std::min(entry->handler_pc, mb->code_length - 1)].bb_no]->attr |=
            BBATTR_HANDLER_ENTRY;
    }
    trace_regions(minfo);
    print_codefile_minfo(minfo, "||| set set_try_region_no_flags ...\n");
    mark_region_changes(minfo);
}

// ---- Block-level exception table

static bool is_empty(const cf_jit &entry) { return entry.start == entry.end; }
static bool encloses(const cf_jit &outer, const cf_jit &inner) {
    return outer.start <= inner.start && outer.end >= inner.end;
}

// Some block of region k is guarded by entry j as well, though j does not enclose k: the region's list of
// catchers could not be right for all of its blocks.
static bool lies_across(const methodinformation *minfo, const cf_jit *table, int k, int j) {
    const int start = std::max(table[k].start, table[j].start), end = std::min(table[k].end, table[j].end);
    if (start >= end || encloses(table[j], table[k])) return false;
    for (int bb = start; bb < end; ++bb) {
        if (minfo->bb_table[bb]->try_region_no == k && !Is_unreach_bbattr(minfo->bb_table[bb])) return true;
    }
    return false;
}

// A handler finds the exception in a register; a jump to it would leave its object on the operand stack.
static bool jumps_to_handler(const methodinformation *minfo) {
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        for (int s = 0; s < bb->n_fwd_entry; ++s) {
            if (minfo->bb_table[bb->fwd_entry[s]]->attr & BBATTR_HANDLER_ENTRY) return true;
        }
    }
    return false;
}

// No level can compile such a method. A callee that is only read costs its caller nothing.
static bool refuse(const methodinformation *minfo, const char *reason) {
    if (!Is_inline_analysis_minfo(minfo)) give_up_method(reason);
    return false;
}

bool make_cf_jit(methodinformation *minfo, const pc_entry *pc2bb) {
    methodblock *mb = minfo->mb;
    const int n = mb->exception_table_length;
    print_debugfile_minfo(minfo, "Exception Table List\n");
    auto *table = static_cast<cf_jit *>(alloc_committed_memory(&minfo->committed_chain, n * sizeof(cf_jit)));
    if (!table) return false;
    for (int i = 0; i < n; ++i) {
        const exceptiontable &entry = mb->exception_table[i];
        const block_range range = blocks_of_range(mb, &entry, pc2bb);
        const int handler = pc2bb[std::min(entry.handler_pc, mb->code_length - 1)].bb_no;
        jit_assert(handler > 0);
        table[i] = {range.first, range.first ? range.last + 1 : 0, handler, nullptr, entry.catchType, 0};
        print_debugfile_minfo(minfo, "%d: start=BB%d(pc=%d), end=BB%d(pc=%d), handler=BB%d(pc=%d), type=%x\n",
                              i, table[i].start, entry.start_pc, table[i].end, entry.end_pc, handler,
                              entry.handler_pc, entry.catchType);
    }
    mb->exception_table[0].compiled_CatchFrame = table;
    for (int k = 0; k < n; ++k) {
        for (int j = k + 1; j < n; ++j) {
            if (lies_across(minfo, table, k, j)) return refuse(minfo, "exception ranges cross");
        }
    }
    return !jumps_to_handler(minfo) || refuse(minfo, "a jump leads to a handler");
}

// ---- Search while the method compiles

static cf_jit *table_of(const methodinformation *minfo) {
    return static_cast<cf_jit *>(minfo->mb->exception_table[0].compiled_CatchFrame);
}

// Classes are told apart by name and loader: the caught class need not be loaded yet.
static bool catch_class_matches(const ClassClass *catching, const ClassClass *thrown, const char *caught) {
    for (; thrown; thrown = thrown->superclass) {
        if (std::strcmp(thrown->name, caught) == 0) return thrown->loader == catching->loader;
    }
    return false;
}

int find_catcher_bb(const methodinformation *minfo, int region, ClassClass *thrown) {
    if (region < 0) return -1;
    const cf_jit *table = table_of(minfo);
    ClassClass *cb = minfo->mb->fb.clazz;
    for (int i = region; i < minfo->mb->exception_table_length; ++i) {
        if (!encloses(table[i], table[region])) continue;
        const int type = table[i].catchType;
        if (type == 0 || catch_class_matches(cb, thrown, vm.catch_name(cb->constantpool, type)))
            return table[i].handler;
    }
    return -1;
}

// ---- Run-time table

static bool is_repeated(const cf_jit &a, const cf_jit &b) {
    return a.start == b.start && a.end == b.end && a.handler == b.handler && a.catchType == b.catchType;
}

// The handler begins by storing the exception object, or by dropping it.
static int uses_object(const bbattribute *handler) {
    if (handler->n_code == 0) return 1;
    const cattr *first = handler->code[0];
    return !(Get_OPC(first) == OPC_OBJECTLINK && tag_dunit(dest_cattr(first)) == 0);
}

static void compileCatchFrame(methodinformation *minfo, const cp_item *cp, cf_jit *table, int n,
                              void *const *native) {
    print_codefile_minfo(minfo, "--- enter compileCatchFrame (cp=%x,cf_jit=%x,size=%d)\n",
                         reinterpret_cast<unsigned>(cp), reinterpret_cast<unsigned>(table), n);
    auto *regions = static_cast<ccf *>(alloc_committed_memory(&minfo->committed_chain, n * sizeof(ccf)));
    jit_assert(regions != nullptr);
    table[0].regions = regions;
    // The list of a region around this one is the end of its own. So it is written once, if it comes next:
    // from the last region to the first, and from the end of the memory.
    int n_catchers = 0, later = -1;
    const auto goes_on_in = [&](int k, int around) {
        return around >= 0 && encloses(table[around], table[k]) &&
               regions[k].n_catcher == regions[around].n_catcher + 1;
    };
    for (int k = n - 1; k >= 0; --k) {
        regions[k] = {-1, nullptr};
        if (is_empty(table[k]) || (k > 0 && is_repeated(table[k], table[k - 1]))) continue;
        regions[k].n_catcher = 1;
        for (int j = k + 1; j < n; ++j) {
            const bool outside = encloses(table[j], table[k]);
            print_codefile_minfo(minfo, "---   ii=%3d: start_bb=%3d end_bb=%3d%s", j, table[j].start,
                                 table[j].end, outside ? " outside\n" : " not outside\n");
            regions[k].n_catcher += outside;
        }
        n_catchers += goes_on_in(k, std::exchange(later, k)) ? 1 : regions[k].n_catcher;
    }
    if (n_catchers > 0) {
        auto *list = static_cast<catcher *>(
            alloc_committed_memory(&minfo->committed_chain, n_catchers * sizeof(catcher)));
        jit_assert(list != nullptr);
        list += n_catchers;
        later = -1;
        for (int k = n - 1; k >= 0; --k) {
            if (regions[k].n_catcher < 0) continue;
            const int last = goes_on_in(k, std::exchange(later, k)) ? k : n - 1;
            for (int j = last; j >= k; --j) {
                if (j != k && !encloses(table[j], table[k])) continue;
                const int type = table[j].catchType;
                *--list = {0, type ? vm.catch_name(const_cast<cp_item *>(cp), type) : nullptr,
                           native[table[j].handler], uses_object(minfo->bb_table[table[j].handler])};
            }
            regions[k].entry_top = list;
        }
    }
    print_codefile_minfo(minfo, "--- leave compileCatchFrame\n");
}

void set_cf_jit_handlers(methodinformation *minfo, void *const *native) {
    cf_jit *table = table_of(minfo);
    const int n = minfo->mb->exception_table_length;
    compileCatchFrame(minfo, minfo->mb->fb.clazz->constantpool, table, n, native);
    for (int i = 0; i < n; ++i) {
        table[i].handler = reinterpret_cast<intptr_t>(native[table[i].handler]);
        print_debugfile_minfo(minfo, "set cf_jit->handler=%x\n", static_cast<unsigned>(table[i].handler));
    }
}
