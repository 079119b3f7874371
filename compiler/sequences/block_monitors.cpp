// Monitors of synchronized blocks and of inlined synchronized methods (x86/monitors.h).

#include "machine/link_vector.h"
#include "machine/offsets.h"
#include "trace/trace.h"
#include "sequences/accesses.h"
#include "sequences/sequences.h"
#include "sequences/sources.h"
#include "x86/monitors.h"

static bool has_x87_values(const inst_attr *ia) { return !IS_EMPTY_HW_FP_STACK(ia); }

void gen_monitor(inst_attr *ia, const op_desc &object, cattr **slot) {
    if (throws_on_null(ia, object)) return;
    const int reg = read_operand(ia, object), environment = new_register(ia);
    if (Get_TYPE(*slot) == MONITOR_OP_ENTER) {
        const int word = new_register(ia);
        UnscheduledCode here(ia);
        print_codefile_ia(ia, "Gen BBmonitorEnter for SYNCHRONIZED block\n");
        gen_load_environment(ia, environment);
        gen_take_monitor(ia, reg, environment, word, has_x87_values(ia));
        discard(ia, word);
    } else {
        UnscheduledCode here(ia);
        print_codefile_ia(ia, "Gen BBmonitorExit for SYNCHRONIZED block\n");
        gen_load_environment(ia, environment);
        gen_check_and_leave_monitor(ia, reg, environment, has_x87_values(ia));
    }
    discard(ia, environment);
    release(ia, reg);
    invalidate_lastuse_oprnd(ia, object);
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

// The object may be null; then the call that was inlined has thrown already.
static bool may_be_null(const cattr *c) { return c->quadruple.quad_flags2 & QF2_NULLCHECK; }

static ForwardJump skip_null(inst_attr *ia, const cattr *c, int object) {
    if (!may_be_null(c)) return {};
    _gen_test_gr_gr(ia, object, object);
    return gen_jcc_forward(ia, JMP_EQ, true);
}

// Values of the locals where the record lies now may still be cached: they must not be stored later. The
// object may have been one of them, so this comes after it was read.
static void forget_locals_below(inst_attr *ia, const cattr *c) {
    const op_pair record = set_operand_long(c, dest_cattr(c));
    for (const op_desc &word : {record.low, record.high}) {
        const int reg = query_int_oprnd(ia, word);
        if (reg >= 0) _invalidate_int_cache_regs(ia, ~ireg_mask(reg));
    }
}

static op_desc locked_object(const inst_attr *ia, const cattr *c) {
    if (GET_MEMCLASS_SRC1(c) == MC_LOCAL) return set_operand_int(c, src1_cattr(c));
    const auto *callee = reinterpret_cast<const methodblock *>(Get_IMM32(c));
    print_codefile_ia(ia, "lock cb=%s\n", callee->fb.clazz->name);
    return int_constant(intptr_t(callee->fb.clazz));
}

// A pair that may wait is left alone by a single thread. The link says so, which never has this value else.
static bool may_wait(const cattr *c) { return c->quadruple.quad_flags2 & QF2_MAY_WAIT; }
constexpr uint32_t NOT_TAKEN = LOCK_COUNT_ONE;

static ForwardJump skip_for_single_thread(inst_attr *ia, int record, int work) {
    _gen_load(ia, work, uintptr_t(vm.plain_locks), 0);
    _gen_store(ia, ESP, record + LINK, work);
    _gen_test_gr_gr(ia, work, work);
    return gen_jcc_forward(ia, JMP_NE);
}
static ForwardJump skip_if(inst_attr *ia, int record, int cond) {
    _gen_ARITHMETIC_xmm_i4(ia, gen_cmp, ESP, 0, 0, record + LINK, NOT_TAKEN, SZ_DWORD);
    return gen_jcc_forward(ia, cond);
}

// In: the object in the record. Its register may be null only where the operation says so.
static void take_and_link(inst_attr *ia, const cattr *c, int record, int object, int anchor, int work) {
    const ForwardJump is_null = skip_null(ia, c, object);
    gen_load_environment(ia, anchor);
    gen_take_monitor(ia, object, anchor, work, has_x87_values(ia));
    _gen_move_gr_fs(ia, anchor, 0);
    _gen_load(ia, work, anchor, REG_HELD_MONITORS);
    _gen_store(ia, ESP, record + LINK, work);
    _gen_lea_gr_mm(ia, work, ESP, 0, 0, record);
    _gen_store(ia, anchor, REG_HELD_MONITORS, work);
    gen_land_here(ia, is_null);
}

// The way to a call: the monitor is taken now, if that has not been done.
static void gen_late_enter(inst_attr *ia, const cattr *c) {
    const int object = new_register(ia), anchor = new_register(ia), work = new_register(ia);
    {
        UnscheduledCode here(ia);
        const int record = record_place(ia, dest_cattr(c));
        const ForwardJump is_taken = skip_if(ia, record, JMP_NE);
        _gen_load(ia, object, ESP, record + LOCKED);
        take_and_link(ia, c, record, object, anchor, work);
        gen_land_here(ia, is_taken);
    }
    for (int reg : {work, anchor, object}) discard(ia, reg);
}

void gen_sync_enter(inst_attr *ia, cattr **slot) {
    const cattr *c = *slot;
    print_codefile_ia(ia, "Gen syncEnter for inlined SYNCHRONIZED method\n");
    if (GET_TYPE_SRC1(c) == QTYPE_LONG) return gen_late_enter(ia, c);
    const op_desc locked = locked_object(ia, c);
    const int object = read_operand(ia, locked), anchor = new_register(ia), work = new_register(ia);
    {
        UnscheduledCode here(ia);
        const int record = record_place(ia, dest_cattr(c));
        _gen_store(ia, ESP, record + LOCKED, object);
        const ForwardJump waits = may_wait(c) ? skip_for_single_thread(ia, record, work) : ForwardJump{};
        take_and_link(ia, c, record, object, anchor, work);
        gen_land_here(ia, waits);
    }
    discard(ia, work);
    discard(ia, anchor);
    release(ia, object);
    invalidate_lastuse_oprnd(ia, locked);
    forget_locals_below(ia, c);
}

void gen_sync_exit(inst_attr *ia, cattr **slot) {
    const cattr *c = *slot;
    print_codefile_ia(ia, "Gen syncExit for inlined SYNCHRONIZED method\n");
    const int object = new_register(ia), anchor = new_register(ia);
    {
        UnscheduledCode here(ia);
        const int record = record_place(ia, src1_cattr(c));
        const ForwardJump is_not_taken = may_wait(c) ? skip_if(ia, record, JMP_EQ) : ForwardJump{};
        if (may_be_null(c)) _gen_load(ia, object, ESP, record + LOCKED);
        const ForwardJump is_null = skip_null(ia, c, object);
        _gen_move_gr_fs(ia, anchor, 0);
        _gen_load(ia, object, ESP, record + LINK);
        _gen_store(ia, anchor, REG_HELD_MONITORS, object);
        _gen_load(ia, object, ESP, record + LOCKED);
        gen_leave_monitor(ia, object, anchor, has_x87_values(ia));
        gen_land_here(ia, is_null);
        gen_land_here(ia, is_not_taken);
    }
    discard(ia, anchor);
    discard(ia, object);
}
