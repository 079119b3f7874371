// Entries, allocation and release of a compiled method's frame.
//
// The code begins with the glue for calls from the machine, then the entry of calls that are not patched yet,
// then the body, on a 16-byte boundary. Neither glue nor entry counts as using registers.

#include "x86/frame.h"

#include "ir/signature.h"
#include "runtime/runtime.h"
#include "trace/trace.h"
#include "x86/instruction.h"
#include "x86/sp_map.h"

constexpr int LONGEST_RELEASE = 6;  // add esp, imm32

// ================ Size

// The first pass assumes the most that a frame can have, so that no displacement grows in the second.
int getFrameSizeWithoutLocals(const inst_attr *ia) {
    int size = 0;
    if (ia->mb->exception_table_length) size += FRAME_SEHR_SIZE;
    if (ia->mb->fb.access & ACC_SYNCHRONIZED) size += FRAME_SYNC_NODE_SIZE;
    if (ia->pass == 1 || ia->flags & CG_FP_SPILL_8)
        size += 8;
    else if (ia->flags & CG_FP_SPILL_4)
        size += 4;
    return size + 4 * get_n_callee_saved(ia);
}

static int n_frame_locals(const inst_attr *ia) {
    return ia->pass == 1 ? int{ia->minfo->nlocals} : ia->n_spilled_locals;
}

int get_frame_size(const inst_attr *ia) {
    return getFrameSizeWithoutLocals(ia) + 4 * (n_frame_locals(ia) - ia->minfo->args_size);
}

// ================ Entries

int words_in_registers(const methodblock *mb, int positions[N_PASSED_INT_REG]) {
    int n = 0, word = 0;
    const auto take = [&] {
        if (n < N_PASSED_INT_REG) positions[n++] = word;
        ++word;
    };
    if (!is_static(mb)) take();
    for (char type : parameters(mb->fb.signature))
        for (int i = 0; i <= is_wide_type(type); ++i) is_fp_type(type) ? void(++word) : take();
    return n;
}

int gen_invoker_entry_glue(inst_attr *ia, int pad_to) {
    constexpr int ESI_ = ESI | REG_UNTRACKED, EDI_ = EDI | REG_UNTRACKED;
    int length = _gen_lea_gr_mm(ia, EDI_, ESP | REG_UNTRACKED, ECX, 4, 0);
    if (!(ia->mb->fb.access & ACC_NATIVE)) {
        length += _gen_move_gr_fs(ia, ESI_, 0);
        length += _gen_move_gr_mem(ia, ESI_, ESI_, 0, 0, -4, SZ_DWORD, SEG_NONE);
        length += _gen_move_mm_i4(ia, ESI_, 0, 0, offsetof(ExecEnv, exec_mode), EXEC_COMPILED, SZ_DWORD);
    }
    int words[N_PASSED_INT_REG];
    const int n = words_in_registers(ia->mb, words);
    for (int i = 0; i < n; ++i)
        length += _gen_move_gr_mem(ia, ARGUMENT_REGS[i], EDI_, 0, 0, -4 * words[i], SZ_DWORD, SEG_NONE);

    length += _gen_jcc(ia, JMP_UNCOND, TARGET_PATCHED_LATER, 1);
    const int padding = pad_to > length ? pad_to - length : 0;
    if (ia->pass != 1) ia->CP[-1] = padding + BACKPATCH_ENTRY_SIZE;
    return length + _gen_nop_padding(ia, padding);
}

// Who arrives here called through an unpatched site: the routine patches the site and returns behind the
// call.
int gen_backpatch_entry(inst_attr *ia) {
    int length = _gen_call_runtime(ia, ofs_backpatch_invocation);
    length += _gen_jcc(ia, JMP_UNCOND, TARGET_PATCHED_LATER, 1);
    const int padding = BACKPATCH_ENTRY_SIZE - length;
    if (ia->pass != 1) ia->CP[-1] = padding;
    return length + _gen_nop_padding(ia, padding);
}

void align_method_entry_point(inst_attr *ia, const methodblock *, int glue_size) {
    print_codefile_ia(ia, "align_method_entry_point: cp=%x\n", unsigned(uintptr_t(ia->CP)));
    _gen_align(ia, glue_size + BACKPATCH_ENTRY_SIZE, METHOD_ALIGNMENT);
}

// Touches the stack ahead of the frame, while a fault can still be reported. Who calls nobody lives on what
// its caller touched. The zone without access is wider than what a small frame leaves out.
static void touch_stack(inst_attr *ia) {
    const int size = get_frame_size(ia), missing = size + current_sp_offset_ia_md(ia);
    const bool is_small_leaf = ia->minfo->n_invoke == 0 && size < 0x400;
    for (int page = size < 0x1000 ? 2 : 1; page <= 2 && !is_small_leaf; ++page)
        _gen_cmp_gr_mm(ia, ESP | REG_UNTRACKED, ESP, -0x1000 * page - missing);
}

void gen_prologue(inst_attr *ia, int *glue_size) {
    ia->md.current_sp_offset = 0;
    const int length = gen_invoker_entry_glue(ia, *glue_size);
    if (*glue_size == 0) *glue_size = length;
    gen_backpatch_entry(ia);
    if (ia->pass == 1 || !ia->md.frame_is_late)
        gen_frame(ia);
    else if (ia->md.touches_at_entry)
        touch_stack(ia);
    if (ia->md.frame_is_late) continue_at_sp_offset(ia, 0);
}

// ================ Frame

void gen_frame(inst_attr *ia) {
    gen_frame_allocate(ia);
    if (ia->pass == 1 || !ia->md.touches_at_entry) touch_stack(ia);
    if (ia->mb->fb.access & ACC_SYNCHRONIZED) monitorEnter(ia);
}

static void link_registration(inst_attr *ia) {
    const int D = -current_sp_offset_ia_md(ia);
    const auto store = [&](int place, uint32_t value) {
        _gen_move_mm_i4(ia, ESP, 0, 0, D + place, value, SZ_DWORD);
    };
    const auto store_reg = [&](int place, int reg) {
        _gen_move_mm_gr(ia, ESP, 0, 0, D + place, reg, SZ_DWORD);
    };

    print_genfile_ia(ia, "--  SEHR.hlr=%x\n", unsigned(uintptr_t(&jit_frame_sehr_handler)));
    print_genfile_ia(ia, "--  SEHR.mb =%x\n", unsigned(uintptr_t(ia->mb)));
    _gen_move_gr_fs(ia, EBX, 0);
    store(FRAME_TRY_REGION, -1);
    store(FRAME_METHOD, uintptr_t(ia->mb));
    store(FRAME_HANDLER, uintptr_t(&jit_frame_sehr_handler));
    store_reg(FRAME_REGISTRATION, EBX);
    _gen_move_gr_mem(ia, EBX, EBX, 0, 0, -4, SZ_DWORD, SEG_NONE);
    store_reg(FRAME_EE, EBX);
    _gen_lea_gr_mm(ia, EBX, ESP, 0, 0, D + FRAME_REGISTRATION);
    _gen_move_fs_gr(ia, EBX);
    store_reg(FRAME_HANDLER_ESP, ESP);
    store(FRAME_HELD_MONITORS, 0);
}

static const char *fixed_part_name(int size) {
    switch (size) {
        case 0:
            return "";
        case FRAME_SYNC_NODE_SIZE:
            return "|SyncNode";
        case FRAME_SEHR_SIZE:
            return "|-- SEHR --";
        case FRAME_SEHR_SIZE + FRAME_SYNC_NODE_SIZE:
            return "|-- SEHR --|SyncNode";
        default:
            return "|???";
    }
}

int gen_frame_allocate(inst_attr *ia) {
    const uint8_t *cp_start = ia->CP;
    const int counted = ia->byte_count;
    const int size = get_frame_size(ia), args_size = ia->minfo->args_size;
    const int full_size = size + 4 * (ia->minfo->nlocals - ia->n_spilled_locals);
    print_codefile_ia(ia, "-- gen_frame_allocate starts...\n");
    print_codefile_ia(ia, "-- FRAME_SIZE = %d(%x)  reduced from %d(%x)\n", size, size, full_size, full_size);
    print_codefile_ia(ia, "--  args_size*4       JavaFrame   locals'*4\n");
    print_codefile_ia(ia, "-- |- %3d -|%s%s|--- %3d ---|\n", args_size * 4, "oEIP",
                      fixed_part_name(getFrameSizeWithoutLocals(ia)), 4 * (n_frame_locals(ia) - args_size));

    if (size) {
        gen_save_csr(ia);
        if (ia->mb->exception_table_length) link_registration(ia);
    }
    print_codefile_ia(ia, "-- cp_start=%x, *cp=%x\n", unsigned(uintptr_t(cp_start)),
                      unsigned(uintptr_t(ia->CP)));
    print_codefile_ia(ia, "-- gen_frame_allocate ends.\n");
    return ia->pass == 1 ? ia->byte_count - counted : ia->CP - cp_start;
}

void gen_frame_release(inst_attr *ia) {
    if (ia->pass == 1 && ia->md.without_frame) count_bytes(ia, LONGEST_RELEASE);
    const int to_release = -current_sp_offset_ia_md(ia);  // with everything pushed since
    if (to_release == 0) {
        print_codefile_ia(ia, "esp==ebp\n");
        return;
    }
    _gen_ARITHMETIC_gr_i4(ia, gen_add, ESP, to_release, SZ_DWORD);
    print_codefile_ia(ia, "frame_sz=%d\n", get_frame_size(ia));
}
