// Callee-saved registers: which ones a method saves, and the code that saves and restores them.
// runtime/saved_registers.cpp reads them back.
//
// They lie in the frame in CSR_ORDER, packed, the first at the lowest address of the fixed part.

#include <bit>

#include "ir/local_set.h"
#include "memory/compile_frame.h"
#include "runtime/runtime.h"
#include "trace/trace.h"
#include "x86/frame.h"
#include "x86/instruction.h"

constexpr int LONGEST_MOVE = 7;  // with a 32-bit displacement from esp

// ================ Planning

static void print_registers(const inst_attr *ia, uint32_t mask) {
    const char *separator = "";
    for (Reg reg : CSR_ORDER) {
        if (!(mask & reg_mask(reg))) continue;
        print_codefile_ia(ia, "%s%s", separator, reg_name(reg));
        separator = ", ";
    }
    print_codefile_ia(ia, "\n");
}

void init_use_regs(inst_attr *ia) {
    jit_assert(ia->pass == 1 || ia->pass == 2);
    instgenattribute_md &md = ia->md;
    // A handler is entered without restoring registers: what the frames in between have saved is lost with
    // them. So a method with handlers saves all four for its caller.
    const bool saves_used = ia->pass == 2 && (unwind_stack || ia->mb->exception_table_length == 0);
    md.callee_saved = saves_used ? md.USE_REGS & CALLEE_SAVED_REGS : CALLEE_SAVED_REGS;
    md.n_callee_saved = std::popcount(md.callee_saved);
    print_codefile_ia(ia, "init_use_regs: n_invoke=%d, n_callee_saved=%d (%02xh): ", ia->minfo->n_invoke,
                      md.n_callee_saved, md.callee_saved);
    print_registers(ia, md.callee_saved);
    md.USE_REGS = 0;

    const ArgumentWords arguments = argument_words(ia->mb);
    md.n_int_reg_pass = arguments.in_registers;
    md.only_reg_pass = arguments.only;
    print_codefile_ia(ia, "init_use_regs: register passing (%02xh) : only=%d, n_int_reg_pass=%d\n",
                      (1 << arguments.in_registers) - 1, md.only_reg_pass, md.n_int_reg_pass);
}

int get_n_callee_saved(const inst_attr *inst_attr) {
    jit_assert(inst_attr->pass == 1 || inst_attr->pass == 2);
    return inst_attr->pass == 1 ? N_CALLEE_SAVED : inst_attr->md.n_callee_saved;
}

int count_lvar_across_invocation(const inst_attr *ia) {
    const methodinformation *minfo = ia->minfo;
    int count = 0;
    if (!Is_no_livevar_minfo(minfo)) {
        const LocalSet across = local_set(minfo, minfo->force_spill_locals);
        for (int w = 0; across.words && w < bit_words(n_set_members(minfo)); ++w)
            count += std::popcount(across.words[w]);
    }
    print_codefile_ia(ia, "count_lvar_across_invocation: count=%d\n", count);
    return count;
}

// ================ Code

// Calls `move(displacement from esp, register)` for each saved register.
template <typename Move>
static void for_each_saved(inst_attr *ia, Move move) {
    if (ia->pass == 1) {
        count_bytes(ia, N_CALLEE_SAVED * LONGEST_MOVE);
        return;
    }
    int disp = -getFrameSizeWithoutLocals(ia) - current_sp_offset_ia_md(ia);
    for (Reg reg : CSR_ORDER) {
        if (!(ia->md.callee_saved & reg_mask(reg))) continue;
        move(disp, reg | REG_UNTRACKED);
        disp += 4;
    }
}

// Nothing else lies between them and the return address, so that pushes and pops reach them.
static bool are_at_top(const inst_attr *ia) {
    return ia->pass == 2 && getFrameSizeWithoutLocals(ia) == 4 * ia->md.n_callee_saved;
}

// Leaves esp where the frame ends.
void gen_save_csr(inst_attr *ia) {
    const int size = get_frame_size(ia);
    if (are_at_top(ia)) {
        for (int i = N_CALLEE_SAVED - 1; i >= 0; --i)
            if (ia->md.callee_saved & reg_mask(CSR_ORDER[i])) _gen_push_gr(ia, CSR_ORDER[i] | REG_UNTRACKED);
        const int left = size - 4 * ia->md.n_callee_saved;
        if (left) _gen_ARITHMETIC_gr_i4(ia, gen_sub, ESP, left, SZ_DWORD);
    } else {
        _gen_ARITHMETIC_gr_i4(ia, gen_sub, ESP, size, SZ_DWORD);
        for_each_saved(ia, [&](int disp, int reg) { _gen_move_mm_gr(ia, ESP, 0, 0, disp, reg, SZ_DWORD); });
    }
    if (ia->pass == 1) return;
    if (compile_frame *frame = current_compile_frame())
        frame->frame_info = getFrameSizeWithoutLocals(ia) | ia->md.callee_saved << 24;
}

void gen_restore_csr(inst_attr *ia) {
    if (are_at_top(ia)) {
        const int above = -current_sp_offset_ia_md(ia) - 4 * ia->md.n_callee_saved;
        if (above && ia->md.n_callee_saved) _gen_ARITHMETIC_gr_i4(ia, gen_add, ESP, above, SZ_DWORD);
        for (Reg reg : CSR_ORDER)
            if (ia->md.callee_saved & reg_mask(reg)) _gen_pop_gr(ia, reg | REG_UNTRACKED);
        return;
    }
    for_each_saved(
        ia, [&](int disp, int reg) { _gen_move_gr_mem(ia, reg, ESP, 0, 0, disp, SZ_DWORD, SEG_NONE); });
}
