// Finds where blocks begin and which of them can be reached, before any operation is made.
//
// Both routines work on the bytecode alone. What they count are upper bounds for the tables of the walk that
// follows.

#include <sched.h>

#include <algorithm>
#include <cstring>

#include "bytecode/front_end.h"
#include "ir/bytecodes.h"

namespace {

struct scanner {
    methodblock *mb;
    code_scan *scan;
    int32_t n_backward = 0;
    int32_t n_jmp_table = 1;  // entry 0 is never used
    int32_t n_invoke = 0;
    int32_t n_ret = 1;
};

void start_block(scanner &s, int64_t pc) {
    if (pc >= 0 && pc < s.mb->code_length) set_bit(s.scan->bv_bbstart, pc);
}

void branch_to(scanner &s, int pc, int32_t offset) {
    jit_assert(pc + offset >= 0 && pc + offset < s.mb->code_length);
    ++(offset > 0 ? s.scan->n_fwd_jmp : s.n_backward);
    if (pc + offset == s.scan->entry) s.scan->needs_entry_block = true;
    start_block(s, pc + offset);
}

// A mark that some tools leave in unreachable places: a jump over bytes that decode to nothing sensible.
bool blank_mark(const methodblock *mb, int pc) {
    static const uint8_t mark[18] = {0xA7, 0x00, 0x09, 0xA7, 0x08, 0x00, 0x05, 0x37, 0xFD,
                                     0x05, 0x00, 0x00, 0x08, 0xA7, 0xFF, 0xF9, 0x00, 0x00};
    if (mb->code_length - pc < static_cast<int>(sizeof mark)) return false;
    uint8_t *code = mb->code + pc;
    if (std::memcmp(code, mark, 10) || std::memcmp(code + 11, mark + 11, 7)) return false;
    std::memset(code, opc_nop, sizeof mark);
    return true;
}

void note_jsr(scanner &s, int pc, int32_t target, int length) {
    single_jsr_t &jsr = s.scan->single_jsr;
    const int first = s.mb->code[target];
    jsr.convertible =
        ++jsr.count == 1 && (first == opc_astore || (first >= opc_astore_0 && first <= opc_astore_3));
    jsr.entry = target;
    jsr.return_point = pc + length;
}

// Notes what the instruction at pc means for blocks and tables.
void scan_instruction(scanner &s, int pc, int length) {
    const uint8_t *at = s.mb->code + pc;
    const int opcode = *at;
    switch (opcode) {
        case opc_goto:
        case opc_jsr:
        case opc_goto_w:
        case opc_jsr_w: {
            const int32_t offset = length == 5 ? read_s4(at + 1) : read_s2(at + 1);
            branch_to(s, pc, offset);
            start_block(s, pc + length);
            if (opcode == opc_jsr || opcode == opc_jsr_w) note_jsr(s, pc, pc + offset, length);
            return;
        }
        case opc_tableswitch:
        case opc_lookupswitch: {
            const switch_operands sw = read_switch(s.mb->code, pc);
            s.n_jmp_table += 1 + sw.n;
            branch_to(s, pc, sw.default_offset());
            for (uint32_t i = 0; i < sw.n; ++i) branch_to(s, pc, sw.offset(i));
            start_block(s, pc + length);
            return;
        }
        case opc_wide:
            if (at[1] != opc_ret) return;
            [[fallthrough]];
        case opc_ret:
            ++s.n_ret;
            start_block(s, pc + length);
            return;
        case opc_athrow:
            start_block(s, pc + length);
            return;
    }
    if (Is_condbranch_bytecode(opcode)) {
        branch_to(s, pc, read_s2(at + 1));
        start_block(s, pc + length);
    } else if (opcode >= opc_ireturn && opcode <= opc_return) {
        start_block(s, pc + length);
    } else if (is_invoke_bytecode(opcode) && opcode != opc_invokesuper_quick) {
        ++s.n_invoke;  // the inliner may cut the block there
    }
}

void start_handler_blocks(scanner &s) {
    const methodblock *mb = s.mb;
    const int last = mb->code_length - 1;
    for (int i = 0; i < mb->exception_table_length; ++i) {
        const exceptiontable &entry = mb->exception_table[i];
        const int end = std::min(entry.end_pc, last);
        const int handler = std::min(entry.handler_pc, last);
        start_block(s, std::min(entry.start_pc, last));
        start_block(s, handler);
        start_block(s, end + bytecode_length(mb->code, end));
        if (handler == s.scan->entry) s.scan->needs_entry_block = true;
    }
}

}  // namespace

// A running loop is entered where its backward jump leads.
static int32_t entry_offset(const methodinformation *minfo) {
    if (!Is_transfer_point_minfo(minfo)) return 0;
    const uint8_t *jump = minfo->tpentry.code;
    return jump - minfo->mb->code + (*jump == opc_goto_w ? read_s4(jump + 1) : read_s2(jump + 1));
}

int find_block_starts(methodinformation *minfo, code_scan *scan) {
    methodblock *mb = minfo->mb;
    print_codefile_minfo(minfo, "Entering 0th path: %s/%s, %s\n", mb->fb.clazz->name, mb->fb.name,
                         mb->fb.signature);
    scan->entry = entry_offset(minfo);
    scanner s{mb, scan};
    int n_code = 0;
    for (int pc = 0; pc < mb->code_length;) {
        if (mb->code[pc] == opc_being_rewritten) {
            sched_yield();
            continue;
        }
        if (mb->code[pc] == opc_goto) blank_mark(mb, pc);
        const int64_t length = bytecode_length(mb->code, pc);
        if (length == 0) {
            std::fprintf(stderr, "Bad OPCODE found (opcode no=%d)\n", mb->code[pc + 1]);
            print_debugfile_minfo(minfo, "Bad OPCODE found (opcode no=%d at %x)\n", mb->code[pc + 1], pc);
            jit_assert(!"an instruction that wide cannot modify");
        }
        jit_assert(length <= mb->code_length - pc);
        set_bit(scan->bv_cattr, pc);
        scan_instruction(s, pc, length);
        // A method that calls others in loops, or beside them, is worth its own call.
        if (s.n_backward > 0 && s.n_invoke > 0 && Is_inline_analysis_minfo(minfo)) return 0;
        ++n_code;
        pc += length;
    }
    // Each ret becomes a jump that is resolved like a forward one.
    if (scan->single_jsr.convertible) scan->n_fwd_jmp += s.n_ret;
    if (scan->entry != 0) ++scan->n_fwd_jmp;
    start_handler_blocks(s);
    if (mb->code_length > 0) start_block(s, 0);

    int n_bb = 2 + s.n_invoke + scan->needs_entry_block;
    for (int i = 0; i < bit_words(mb->code_length); ++i) n_bb += __builtin_popcount(scan->bv_bbstart[i]);
    minfo->n_code = n_code + scan->needs_entry_block;
    minfo->n_jmp_table = s.n_jmp_table;
    minfo->n_bb = n_bb;
    minfo->n_loops = minfo->loop_table_size = s.n_backward;
    print_genfile_minfo(minfo,
                        "mip(0): code_length=%d, n_code=%d, n_bb=%d, n_loops=%d, loop_table_size=%d, "
                        "n_jmp_table=%d, n_fwd_jmp=%d, single_jsr=%d\n",
                        mb->code_length, minfo->n_code, n_bb, s.n_backward, s.n_backward, s.n_jmp_table,
                        scan->n_fwd_jmp, scan->single_jsr.convertible);
    return n_code;
}

namespace {

struct reach_walk {
    const methodblock *mb;
    uint32_t *pushed;
    int32_t *stack;
    int32_t size;
    int32_t depth;
    bool meets_jsr = false;
};

void push(reach_walk &w, int64_t pc) {
    jit_assert(pc >= 0 && pc < w.mb->code_length);
    if (!mark_bit(w.pushed, pc)) return;
    jit_assert(w.depth < w.size);
    w.stack[w.depth++] = pc;
}

// Pushes where else the instruction may lead. False: it does not go on to the next one.
bool push_successors(reach_walk &w, int pc) {
    const uint8_t *at = w.mb->code + pc;
    switch (*at) {
        case opc_goto:
            return push(w, pc + read_s2(at + 1)), false;
        case opc_goto_w:
            return push(w, int64_t{pc} + read_s4(at + 1)), false;
        case opc_jsr:
        case opc_jsr_w:
            w.meets_jsr = true;
            return push(w, int64_t{pc} + (*at == opc_jsr ? read_s2(at + 1) : read_s4(at + 1))), true;
        case opc_tableswitch:
        case opc_lookupswitch: {
            const switch_operands sw = read_switch(w.mb->code, pc);
            push(w, int64_t{pc} + sw.default_offset());
            for (uint32_t i = 0; i < sw.n; ++i) push(w, int64_t{pc} + sw.offset(i));
            return false;
        }
        case opc_ret:
        case opc_athrow:
            return false;
        case opc_wide:
            return at[1] != opc_ret;
    }
    if (*at >= opc_ireturn && *at <= opc_return) return false;
    if (Is_condbranch_bytecode(*at)) push(w, pc + read_s2(at + 1));
    return true;
}

}  // namespace

void mark_reachable_blocks(const methodinformation *minfo, code_scan *scan) {
    const methodblock *mb = minfo->mb;
    reach_walk w{mb, wmem_new<uint32_t>(minfo->wsid_local, bit_words(mb->code_length)),
                 wmem_new<int32_t>(minfo->wsid_local, minfo->n_bb), minfo->n_bb, 0};
    for (int i = 0; i < mb->exception_table_length; ++i) {
        push(w, std::min(mb->exception_table[i].handler_pc, mb->code_length - 1));
    }
    push(w, scan->entry);
    while (w.depth > 0) {
        int pc = w.stack[--w.depth];
        jit_assert(get_bit(scan->bv_bbstart, pc));
        // A jsr to a subroutine that never returns may be the last instruction.
        while (pc < mb->code_length) {
            if (get_bit(scan->bv_bbstart, pc) && !mark_bit(scan->bv_reached, pc)) break;
            if (!push_successors(w, pc)) break;
            pc += bytecode_length(mb->code, pc);
        }
    }
    // Without its call the subroutine may be a handler, or hold the running loop and know no way back.
    scan->single_jsr.convertible &= w.meets_jsr;
}

int count_block_instructions(const code_scan *scan, int code_length, int start) {
    jit_assert(start < code_length && get_bit(scan->bv_bbstart, start));
    int n = 1;
    for (int pc = start + 1; pc < code_length && !get_bit(scan->bv_bbstart, pc); ++pc) {
        n += get_bit(scan->bv_cattr, pc);
    }
    return n;
}
