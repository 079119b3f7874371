// Monitors of synchronized blocks and of inlined synchronized methods: free locks and repeated entries in
// line, all else by the machine.
//
// Only the owner writes the word of a lock that is held, so one compare-and-exchange takes it, and counting
// and releasing need none.

#include "ir/processor.h"
#include "machine/link_vector.h"
#include "trace/trace.h"
#include "sequences/accesses.h"
#include "sequences/sources.h"
#include "x86/throws.h"
#include "sequences/sequences.h"

// The object stays in ecx; eax and edx are free.
constexpr Reg OBJECT = ECX, WORK = EDX;
constexpr int LOCK = offsetof(Object, lock);

static void load_environment(inst_attr *ia, int reg) {
    _gen_move_gr_fs(ia, reg, 0);
    _gen_move_gr_mem(ia, reg, reg, 0, 0, -4, SZ_DWORD, SEG_NONE);
}

static void load_field(inst_attr *ia, int reg, int environment, int offset) {
    _gen_move_gr_mem(ia, reg, environment, 0, 0, offset, SZ_DWORD, SEG_NONE);
}

static void count_entries(inst_attr *ia, int op) {
    _gen_ARITHMETIC_xmm_i4(ia, op, OBJECT, 0, 0, LOCK, LOCK_COUNT_ONE, SZ_DWORD);
}

// Leaves the environment on the stack for the caller to pop.
static void call_machine(inst_attr *ia, void(VREG *routine)(Object *, ExecEnv *)) {
    load_environment(ia, WORK);
    _gen_push_gr(ia, WORK);
    _gen_move_gr_gr(ia, EAX, OBJECT);
    _gen_call(ia, intptr_t(routine));
}

// In: the environment in edx. The lock word becomes owner and low byte when it held the low byte alone. Else
// eax has it: equal to the wanted one but for the count, it is this thread's.
static void gen_take_lock(inst_attr *ia) {
    _gen_movzx_gr_mm(ia, EAX, OBJECT, 0, 0, LOCK, SZ_BYTE);
    load_field(ia, WORK, WORK, offsetof(ExecEnv, lock_id));
    _gen_ARITHMETIC_gr_gr(ia, gen_or, WORK, EAX, SZ_DWORD);
    if (number_of_processors > 1) _gen_lock_prefix(ia);
    _gen_cmpxchg_mm_gr(ia, OBJECT, 0, 0, LOCK, WORK, SZ_DWORD);
    const ForwardJump taken = gen_jcc_forward(ia, JMP_EQ);
    _gen_ARITHMETIC_gr_gr(ia, gen_xor, EAX, WORK, SZ_DWORD);
    _gen_cmp_gr_i4(ia, EAX, LOCK_COUNT_MASK);
    const ForwardJump slow = gen_jcc_forward(ia, JMP_AE);
    count_entries(ia, gen_add);
    const ForwardJump counted = gen_jcc_forward(ia, JMP_UNCOND);
    gen_land_here(ia, slow);
    call_machine(ia, vm.monitors->enter);
    _gen_pop_gr(ia, WORK);
    gen_land_here(ia, counted);
    gen_land_here(ia, taken);
}

static void gen_block_monitor_enter(inst_attr *ia) {
    print_codefile_ia(ia, "Gen BBmonitorEnter for SYNCHRONIZED block\n");
    load_environment(ia, WORK);
    gen_take_lock(ia);
}

// The lock word less owner: what is left is the count, when the lock is this thread's.
static void gen_block_monitor_exit(inst_attr *ia) {
    print_codefile_ia(ia, "Gen BBmonitorExit for SYNCHRONIZED block\n");
    load_environment(ia, EAX);
    load_field(ia, EAX, EAX, offsetof(ExecEnv, lock_id));
    _gen_ARITHMETIC_gr_mm(ia, gen_xor, EAX, OBJECT, LOCK);
    _gen_cmp_gr_i4(ia, EAX, LOCK_LOW_BYTE);
    const ForwardJump entered_once = gen_jcc_forward(ia, JMP_BE);
    _gen_cmp_gr_i4(ia, EAX, LOCK_COUNT_MASK | LOCK_LOW_BYTE);
    const ForwardJump slow = gen_jcc_forward(ia, JMP_AB);
    count_entries(ia, gen_sub);
    const ForwardJump counted = gen_jcc_forward(ia, JMP_UNCOND);
    gen_land_here(ia, slow);
    call_machine(ia, vm.monitors->exit);
    _gen_pop_gr(ia, EAX);
    load_field(ia, EAX, EAX, offsetof(ExecEnv, exception_pending));
    _gen_test_gr_gr(ia, EAX, EAX);
    gen_throw_if(ia, JMP_NE, EXC_PENDING);
    const ForwardJump left = gen_jcc_forward(ia, JMP_UNCOND);
    gen_land_here(ia, entered_once);
    _gen_move_mm_gr(ia, OBJECT, 0, 0, LOCK, EAX, SZ_DWORD);
    gen_land_here(ia, counted);
    gen_land_here(ia, left);
}

// An inlined method holds its monitor for sure: who owns it need not be asked.
constexpr uint32_t NOT_SIMPLY_HELD = LOCK_INFLATED | LOCK_COUNT_MASK;
constexpr int OWNER = LOCK + 2;

static void gen_release_own_lock(inst_attr *ia) {
    _gen_test_mm_i4(ia, OBJECT, LOCK, NOT_SIMPLY_HELD);
    const ForwardJump entered_once = gen_jcc_forward(ia, JMP_EQ);
    const ForwardJump slow = gen_jcc_forward(ia, JMP_LT);
    count_entries(ia, gen_sub);
    const ForwardJump counted = gen_jcc_forward(ia, JMP_UNCOND);
    gen_land_here(ia, slow);
    call_machine(ia, vm.monitors->exit);
    _gen_pop_gr(ia, EAX);
    const ForwardJump left = gen_jcc_forward(ia, JMP_UNCOND);
    gen_land_here(ia, entered_once);
    _gen_move_mm_i4(ia, OBJECT, 0, 0, OWNER, 0, SZ_WORD);
    gen_land_here(ia, counted);
    gen_land_here(ia, left);
}

void gen_monitor(inst_attr *ia, const op_desc &object, cattr **slot) {
    if (throws_on_null(ia, object)) return;
    release(ia, read_operand(ia, object, reg_mask(OBJECT)));
    invalidate_lastuse_oprnd(ia, object);
    _flush_int_regs(ia, ESCAPE_REGS, ALL_REGS);
    _flush_fp_regs(ia);
    UnscheduledCode here(ia);
    if (Get_TYPE(*slot) == MONITOR_OP_ENTER)
        gen_block_monitor_enter(ia);
    else
        gen_block_monitor_exit(ia);
}

// ================ Inlined methods
//
// No handler of Java's own would leave the monitor when an exception passes. So each is noted in a record,
// two locals long, on the list that starts in the newest registration record; whoever unwinds the frame
// releases what he finds there.

static int record_place(inst_attr *ia, const dunit *record) {
    return local_index_to_c_ofst(ia, data_dunit(record), true) - current_sp_offset_ia_md(ia);
}

constexpr int LINK = 0, LOCKED = 4;  // words of the record
constexpr int HELD_MONITORS = FRAME_HELD_MONITORS - FRAME_REGISTRATION;

// The mark says that the object may be null; then the call that was inlined has thrown already.
static ForwardJump skip_null(inst_attr *ia, const cattr *c) {
    if (!(c->quadruple.quad_flags2 & QF2_NULLCHECK)) return {};
    _gen_test_gr_gr(ia, OBJECT, OBJECT);
    return gen_jcc_forward(ia, JMP_EQ, true);
}

static void load_locked_object(inst_attr *ia, const cattr *c) {
    if (GET_MEMCLASS_SRC1(c) == MC_LOCAL) {
        release(ia, read_operand(ia, set_operand_int(c, src1_cattr(c)), reg_mask(OBJECT)));
        _flush_int_regs(ia, ESCAPE_REGS, ALL_REGS);
    } else {
        _flush_int_regs(ia, ESCAPE_REGS, ALL_REGS);
        const auto *callee = reinterpret_cast<const methodblock *>(Get_IMM32(c));
        print_codefile_ia(ia, "lock cb=%s\n", callee->fb.clazz->name);
        gen_move_gr_i4(ia, OBJECT, intptr_t(callee->fb.clazz));
    }
    _flush_fp_regs(ia);
}

void gen_sync_enter(inst_attr *ia, cattr **slot) {
    const cattr *c = *slot;
    print_codefile_ia(ia, "Gen syncEnter for inlined SYNCHRONIZED method\n");
    load_locked_object(ia, c);
    UnscheduledCode here(ia);
    const int record = record_place(ia, dest_cattr(c));
    _gen_move_mm_gr(ia, ESP, 0, 0, record + LOCKED, OBJECT, SZ_DWORD);
    const ForwardJump is_null = skip_null(ia, c);
    _gen_move_gr_fs(ia, WORK, 0);
    load_field(ia, EAX, WORK, HELD_MONITORS);
    _gen_move_mm_gr(ia, ESP, 0, 0, record + LINK, EAX, SZ_DWORD);
    _gen_lea_gr_mm(ia, EAX, ESP, 0, 0, record);
    _gen_move_mm_gr(ia, WORK, 0, 0, HELD_MONITORS, EAX, SZ_DWORD);
    load_field(ia, WORK, WORK, -4);
    gen_take_lock(ia);  // raises nothing, so that the record may stand on the list before
    gen_land_here(ia, is_null);
}

void gen_sync_exit(inst_attr *ia, cattr **slot) {
    const cattr *c = *slot;
    print_codefile_ia(ia, "Gen syncExit for inlined SYNCHRONIZED method\n");
    _flush_int_regs(ia, ESCAPE_REGS, ALL_REGS);
    _flush_fp_regs(ia);
    UnscheduledCode here(ia);
    const int record = record_place(ia, src1_cattr(c));
    _gen_move_gr_mem(ia, OBJECT, ESP, 0, 0, record + LOCKED, SZ_DWORD, SEG_NONE);
    const ForwardJump is_null = skip_null(ia, c);
    _gen_move_gr_fs(ia, WORK, 0);
    _gen_move_gr_mem(ia, EAX, ESP, 0, 0, record + LINK, SZ_DWORD, SEG_NONE);
    _gen_move_mm_gr(ia, WORK, 0, 0, HELD_MONITORS, EAX, SZ_DWORD);
    gen_release_own_lock(ia);
    gen_land_here(ia, is_null);
}
