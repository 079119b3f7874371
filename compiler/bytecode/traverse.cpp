// The walk over a method's bytecode that makes its blocks and operations, and pass 1 as a whole.
//
// Unreachable code makes no blocks. When something jumps to the first instruction, an empty block stands
// before it: block 1 is entered once, since later passes put the copies of register arguments there. When a
// running loop is entered, block 1 leads there, and what lies before the loop is unreachable.

#include "bytecode/traversal.h"
#include "dump/dump.h"
#include "memory/code.h"

static bbattribute *make_block(traversal &t, int n_code) {
    methodinformation *minfo = t.minfo;
    jit_assert(t.bb_no + 1 < minfo->bb_table_size);
    auto *bb = wmem_new<bbattribute>(minfo->wsid);
    bb->try_region_no = -1;
    bb->bb_id = ++t.bb_no;
    bb->n_code = n_code;
    minfo->bb_table[t.bb_no] = bb;
    return bb;
}

static void begin_block(traversal &t, int n_code) {
    bbattribute *bb = make_block(t, n_code);
    bb->mb = t.mb;
    bb->clazz = t.cb;
    bb->code = wmem_new<cattr *>(t.minfo->wsid, n_code);
    auto *records = wmem_new<cattr>(t.minfo->wsid, n_code);
    for (int i = 0; i < n_code; ++i) bb->code[i] = records + i;
    print_debugfile_minfo(t.minfo, "allocate: ca_table=%8x\n", reinterpret_cast<unsigned>(bb->code));
    print_debugfile_minfo(t.minfo, "allocate: cattr=%8x\n", reinterpret_cast<unsigned>(records));
    if (t.prefer_next) bb->attr |= BBATTR_PREFER_TARGET;
    t.prefer_next = false;
    t.bb = bb;
    t.idx = 0;
    print_debugfile_minfo(t.minfo, "BB[%3d]: bbattr=%8x, n_code=%d, catbl=%8x\n", t.bb_no,
                          reinterpret_cast<unsigned>(bb), n_code, reinterpret_cast<unsigned>(bb->code));
}

// Folding may have left fewer records than instructions.
static void end_block(traversal &t) {
    if (!t.bb) return;
    t.bb->n_code = t.idx;
    t.n_code += t.idx;
    t.bb = nullptr;
}

cattr *add_cattr(traversal &t, int pc, Opcode opc, int type) {
    jit_assert(t.idx < t.bb->n_code);
    cattr *c = t.bb->code[t.idx++];
    *c = {};
    c->attr = opc | type << 16;
    c->bytecode_index = pc;
    return c;
}

// The bytes from pc up to the next reachable block belong to the last block, without a record.
static int skip_unreachable(traversal &t, int pc) {
    end_block(t);
    for (; pc < t.mb->code_length && !get_bit(t.scan.bv_reached, pc); ++pc) t.pc2bb[pc] = {t.bb_no, -1};
    return pc;
}

static bool walk(traversal &t) {
    const int length = t.mb->code_length;
    if (t.scan.needs_entry_block) {
        begin_block(t, 1);
        if (t.scan.entry == 0) {
            add_cattr(t, -1, OPC_OTHERS, OTHERS_OP_NOP);
        } else {
            add_cattr(t, -1, OPC_GOTO)->op1 = t.scan.entry;
            add_forward_jump(t, t.bb_no, 0);
        }
    }
    for (int pc = 0; pc < length;) {
        if (get_bit(t.scan.bv_bbstart, pc)) {
            if (!get_bit(t.scan.bv_reached, pc)) {
                pc = skip_unreachable(t, pc);
                continue;
            }
            end_block(t);
            begin_block(t, count_block_instructions(&t.scan, length, pc));
        }
        t.pc2bb[pc] = {t.bb_no, t.idx};
        print_debugfile_minfo(t.minfo, "Check opc_%s (pc: %d)\n", bytecode_name_table[t.code[pc]], pc);
        const int bytes = translate(t, pc);
        if (bytes == 0) return false;
        pc += bytes;
    }
    end_block(t);
    t.pc2bb[length] = {t.bb_no, -1};
    make_block(t, 0);
    return true;
}

// Jumps that were met before their targets.
static void resolve_forward_jumps(const traversal &t) {
    const methodinformation *minfo = t.minfo;
    for (int i = 0; i < t.n_forward; ++i) {
        const forward_jump &jump = t.forward[i];
        int32_t &target =
            jump.bb > 0 ? minfo->bb_table[jump.bb]->code[jump.index]->op1 : minfo->jmp_table[-jump.bb];
        jit_assert(target >= 0 && target < t.mb->code_length && t.pc2bb[target].index == 0);
        const int bb_idx = t.pc2bb[target].bb_no;
        jit_assert(0 < bb_idx && bb_idx < minfo->n_bb - 1);
        target = bb_idx;
    }
}

static void store_counts(traversal &t) {
    methodinformation *minfo = t.minfo;
    jit_assert(t.n_code <= minfo->n_code && t.bb_no < minfo->bb_table_size &&
               t.n_jmp_table <= minfo->n_jmp_table && t.regions.current <= minfo->n_loops);
    minfo->n_code = t.n_code;
    minfo->n_jmp_table = t.n_jmp_table;
    minfo->n_bb = t.bb_no + 1;
    minfo->n_loops = t.regions.current;
    minfo->loop_table_size = t.regions.n_branches;
    minfo->n_objcache = t.n_type_checks;
    if (Is_transfer_point_minfo(minfo))
        minfo->nlocals = minfo->args_size;
    else if (t.values_move)
        minfo->nlocals += t.mb->args_size + 1;
    print_genfile_minfo(minfo,
                        "mip(1): code_length=%d, n_code=%d, n_bb=%d, n_loops=%d, loop_table_size=%d, "
                        "n_jmp_table=%d, n_fwd_jmp=%d\n",
                        t.mb->code_length, minfo->n_code, minfo->n_bb, minfo->n_loops, minfo->loop_table_size,
                        minfo->n_jmp_table, t.n_forward);
    if (t.useless) t.mb->compile_status |= MBSTATUS_USELESS;
    if (minfo->n_invoke == 0) t.mb->compile_status |= MBSTATUS_SECURITY_SAFE;
}

int JITTraverseNativeCode(methodinformation *minfo, ExecEnv *ee, [[maybe_unused]] int inline_analysis_depth) {
    jit_assert(0 <= inline_analysis_depth);
    methodblock *mb = minfo->mb;
    wpc *local = minfo->wsid_local;
    check_break_at(mb, GENCODE_TRAVERSE_1);

    traversal t{};
    t.minfo = minfo;
    t.mb = mb;
    t.cb = mb->fb.clazz;
    t.cp = t.cb->constantpool;
    t.ee = ee;
    t.code = mb->code;
    t.n_jmp_table = 1;
    t.useless = !(mb->fb.access & ACC_SYNCHRONIZED);
    t.bb_no = -1;

    const int n_bitvec = bit_words(mb->code_length + 1);
    t.scan.bv_bbstart = wmem_new<uint32_t>(local, n_bitvec);
    t.scan.bv_cattr = wmem_new<uint32_t>(local, n_bitvec);
    t.scan.bv_reached = wmem_new<uint32_t>(local, n_bitvec);
    print_genfile_minfo(minfo, "code_length=%d, n_bitvec=%d\n", mb->code_length, n_bitvec);
    print_genfile_minfo(minfo, "bv_bbstart=%x, bv_cattr=%x\n", reinterpret_cast<unsigned>(t.scan.bv_bbstart),
                        reinterpret_cast<unsigned>(t.scan.bv_cattr));
    if (find_block_starts(minfo, &t.scan) == 0) return 0;
    mark_reachable_blocks(minfo, &t.scan);

    minfo->bb_table_size = minfo->n_bb + 2;
    minfo->bb_table = wmem_new<bbattribute *>(minfo->wsid, minfo->bb_table_size);
    minfo->jmp_table = wmem_new<int32_t>(minfo->wsid, minfo->n_jmp_table);
    t.pc2bb = wmem_new<pc_entry>(local, mb->code_length + 1);
    t.forward = wmem_new<forward_jump>(local, t.scan.n_fwd_jmp);
    t.regions = begin_regions(minfo);

    print_codefile_minfo(minfo, "Entering 1st path: %s/%s, %s\n", t.cb->name, mb->fb.name, mb->fb.signature);
    make_block(t, 0);
    if (!walk(t)) return 0;
    end_regions(&t.regions);
    store_counts(t);
    resolve_forward_jumps(t);

    const int n_jsr = t.scan.single_jsr.convertible ? 0 : t.scan.single_jsr.count;
    generate_bb_cfg(minfo, n_jsr, t.pc2bb, t.regions.stack);
    if (mb->exception_table_length > 0) {
        set_try_region_no_flags(minfo, t.pc2bb);
        if (!make_cf_jit(minfo, t.pc2bb)) return 0;
    }
    wmem_reset(local);
#if KESTR_DEBUG
    check_ncode_minfo(minfo);
    check_lvar_index(minfo);
    check_bb_table(minfo);
#endif
    return minfo->n_code;
}
