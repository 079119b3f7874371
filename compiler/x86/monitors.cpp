// Monitors of objects, and those of synchronized methods: entered at the end of the prologue, left before
// every return.
//
// Only the owner writes the word of a lock that is held, so one compare-and-exchange takes it, and counting
// and releasing need none. A synchronized method notes its monitor in a node of its frame, which it links to
// the newest registration record but its own, so that an exception that leaves the method releases it.

#include "x86/monitors.h"

#include "ir/processor.h"
#include "machine/link_vector.h"
#include "machine/offsets.h"
#include "memory/pool.h"
#include "runtime/runtime.h"
#include "trace/trace.h"
#include "x86/emit.h"
#include "x86/frame.h"
#include "x86/line_map.h"
#include "x86/scope_map.h"
#include "x86/sp_map.h"
#include "x86/throws.h"

enum MonitorPath : uint8_t { TAKE, LEAVE, CHECK_AND_LEAVE };

struct monitor_site {
    monitor_site *next;
    MonitorPath path;
    bool has_x87_values;
    int32_t object;             // register, or address of a class
    int32_t environment, word;  // registers to destroy; TAKE: both as the jump leaves them
    ForwardJump jump;
    const uint8_t *behind;
    int32_t sp_offset;
    code_place place;
};

constexpr int LOCK = offsetof(Object, lock);
constexpr uint32_t NOT_SIMPLY_HELD = LOCK_INFLATED | LOCK_COUNT_MASK;

// A memory operand: a class has a fixed address, which takes the displacement's place.
struct LockWord {
    uint32_t base;
    int32_t disp;
};
static LockWord lock_of(int object) {
    return uint32_t(object) <= EDI ? LockWord{uint32_t(object), LOCK} : LockWord{uint32_t(object) + LOCK, 0};
}

void gen_load_environment(inst_attr *ia, int reg) {
    _gen_move_gr_fs(ia, reg, 0);
    _gen_load(ia, reg, reg, -4);
}

// ================ In line

static monitor_site *add_sync_slow_path(inst_attr *ia, MonitorPath path, int object, int environment,
                                        int word, int cond, bool has_x87_values) {
    auto *site = wmem_new<monitor_site>(ia->minfo->wsid);
    *site = {ia->monitor_sites,
             path,
             has_x87_values,
             object,
             environment,
             word,
             gen_jcc_forward(ia, cond, true),
             nullptr,
             current_sp_offset_ia_md(ia),
             ia->md.place};
    return ia->monitor_sites = site;
}

void gen_take_monitor(inst_attr *ia, int object, int environment, int word, bool has_x87_values) {
    const LockWord lock = lock_of(object);
    _gen_load(ia, word, lock.base, lock.disp);
    note_line(ia, ia->md.place.line);  // null faults
    _gen_cmp_gr_mm(ia, word, uintptr_t(vm.plain_locks), 0);
    monitor_site *site = add_sync_slow_path(ia, TAKE, object, environment, word, JMP_AE, has_x87_values);
    _gen_ARITHMETIC_gr_mm(ia, gen_or, word, environment, offsetof(ExecEnv, lock_id));
    _gen_store(ia, lock.base, lock.disp, word);
    site->behind = ia->CP;
}

// Writes the whole word: the next entry reads it, and a processor waits where half of it has just been
// written.
void gen_leave_monitor(inst_attr *ia, int object, int word, bool has_x87_values) {
    const LockWord lock = lock_of(object);
    _gen_load(ia, word, lock.base, lock.disp);
    _gen_test_gr_i4(ia, word, NOT_SIMPLY_HELD);
    monitor_site *site = add_sync_slow_path(ia, LEAVE, object, NO_REG, NO_REG, JMP_NE, has_x87_values);
    _gen_ARITHMETIC_gr_i4(ia, gen_and, word, LOCK_LOW_BYTE, SZ_DWORD);
    _gen_store(ia, lock.base, lock.disp, word);
    site->behind = ia->CP;
}

// The lock word less owner: what is left is the count, when the lock is this thread's.
void gen_check_and_leave_monitor(inst_attr *ia, int object, int environment, bool has_x87_values) {
    const LockWord lock = lock_of(object);
    _gen_load(ia, environment, environment, offsetof(ExecEnv, lock_id));
    _gen_ARITHMETIC_gr_mm(ia, gen_xor, environment, lock.base, lock.disp);
    _gen_cmp_gr_i4(ia, environment, LOCK_LOW_BYTE);
    monitor_site *site =
        add_sync_slow_path(ia, CHECK_AND_LEAVE, object, environment, NO_REG, JMP_AB, has_x87_values);
    _gen_store(ia, lock.base, lock.disp, environment);
    site->behind = ia->CP;
}

// ================ Behind the blocks

static void jump_back(inst_attr *ia, int cond, const monitor_site *site) {
    _gen_jcc(ia, cond, intptr_t(site->behind), 2);
}

static void count_entries(inst_attr *ia, int op, const monitor_site *site) {
    const LockWord lock = lock_of(site->object);
    _gen_ARITHMETIC_mm_i4(ia, op, lock.base, lock.disp, LOCK_COUNT_ONE);
    jump_back(ia, JMP_UNCOND, site);
}

static void call_machine(inst_attr *ia, const monitor_site *site) {
    if (uint32_t(site->object) <= EDI)
        _gen_push_gr(ia, site->object);
    else
        _gen_push_i4(ia, site->object);
    auto *const routine = site->path == TAKE ? site->has_x87_values ? jit_enter_monitor_fp : jit_enter_monitor
                          : site->has_x87_values ? jit_exit_monitor_fp
                                                 : jit_exit_monitor;
    _gen_call(ia, intptr_t(routine));
    _gen_ARITHMETIC_gr_i4(ia, gen_add, ESP, 4, SZ_DWORD);
}

static void take_from_others(inst_attr *ia, const monitor_site *site) {
    const int word = site->word;
    const auto exchanged = [&](int reg) { return reg == EAX ? word : reg == word ? int{EAX} : reg; };
    const auto exchange = [&] {
        if (word != EAX) _gen_xchg_gr_gr(ia, EAX, word);
    };
    exchange();  // the instruction wants the expected word in eax
    const LockWord lock = lock_of(exchanged(site->object));
    const int wanted = exchanged(site->environment);
    _gen_movzx_gr_mm(ia, EAX, lock.base, 0, 0, lock.disp, SZ_BYTE);
    _gen_ARITHMETIC_gr_gr(ia, gen_or, wanted, EAX, SZ_DWORD);
    if (number_of_processors > 1) _gen_lock_prefix(ia);
    _gen_cmpxchg_mm_gr(ia, lock.base, 0, 0, lock.disp, wanted, SZ_DWORD);
    exchange();
    jump_back(ia, JMP_EQ, site);
}

// Where others have waited for long, the machine sees to it that they get their turn.
static ForwardJump skip_if_wanted(inst_attr *ia, const monitor_site *site) {
    if (uint32_t(site->object) <= EDI)
        _gen_cmp_gr_mm(ia, site->object, uintptr_t(vm.wanted_lock), 0);
    else
        _gen_cmp_mm_i4(ia, uintptr_t(vm.wanted_lock), 0, site->object);
    return gen_jcc_forward(ia, JMP_EQ);
}

static void take_slowly(inst_attr *ia, const monitor_site *site) {
    _gen_load(ia, site->environment, site->environment, offsetof(ExecEnv, lock_id));
    _gen_ARITHMETIC_gr_gr(ia, gen_xor, site->word, site->environment, SZ_DWORD);
    _gen_cmp_gr_i4(ia, site->word, LOCK_COUNT_MASK);  // below: the own lock, with room in its count
    const ForwardJump is_not_own = gen_jcc_forward(ia, JMP_AE);
    count_entries(ia, gen_add, site);
    gen_land_here(ia, is_not_own);
    const ForwardJump is_wanted = skip_if_wanted(ia, site);
    take_from_others(ia, site);
    gen_land_here(ia, is_wanted);
    call_machine(ia, site);
    jump_back(ia, JMP_UNCOND, site);
}

// The flags are those of the test.
static void leave_slowly(inst_attr *ia, const monitor_site *site) {
    const ForwardJump is_inflated = gen_jcc_forward(ia, JMP_LT);
    count_entries(ia, gen_sub, site);
    gen_land_here(ia, is_inflated);
    call_machine(ia, site);
    jump_back(ia, JMP_UNCOND, site);
}

static void check_and_leave_slowly(inst_attr *ia, const monitor_site *site) {
    _gen_cmp_gr_i4(ia, site->environment, LOCK_COUNT_MASK | LOCK_LOW_BYTE);
    const ForwardJump is_not_own = gen_jcc_forward(ia, JMP_AB);
    count_entries(ia, gen_sub, site);
    gen_land_here(ia, is_not_own);
    call_machine(ia, site);
    gen_load_environment(ia, site->environment);
    _gen_cmp_mm_i4(ia, site->environment, offsetof(ExecEnv, exception_pending), 0);
    gen_throw_if(ia, JMP_NE, EXC_PENDING);
    jump_back(ia, JMP_UNCOND, site);
}

void gen_sync_slow_paths(inst_attr *ia) {
    for (const monitor_site *site = ia->monitor_sites; site; site = site->next) {
        continue_at_sp_offset(ia, site->sp_offset);
        enter_place(ia, site->place);
        gen_land_here(ia, site->jump);
        switch (site->path) {
            case TAKE:
                take_slowly(ia, site);
                break;
            case LEAVE:
                leave_slowly(ia, site);
                break;
            case CHECK_AND_LEAVE:
                check_and_leave_slowly(ia, site);
        }
    }
}

// ================ Synchronized methods

static bool has_try(const inst_attr *ia) { return ia->mb->exception_table_length != 0; }

static int class_to_lock(const inst_attr *ia) { return intptr_t(ia->mb->fb.clazz); }

// From esp: a word of the frame, given by its place from the return address.
static int in_frame(const inst_attr *ia, int place) { return place - current_sp_offset_ia_md(ia); }

constexpr int LINK = 0, LOCKED = 4;  // words of the node
static int node(const inst_attr *ia, int word) {
    return in_frame(ia, (has_try(ia) ? -FRAME_SEHR_SIZE : 0) - FRAME_SYNC_NODE_SIZE + word);
}

// The arguments stay in their registers. Registers that the method saves are free where it begins.
void monitorEnter(inst_attr *ia) {
    print_codefile_ia(ia, "Gen monitorEnter for SYNCHRONIZED method\n");
    constexpr Reg candidates[] = {EAX, EDX, ECX, EBP, EBX};
    const Reg *free = candidates + argument_words(ia->mb).in_registers;
    const int record = free[0], work = free[1], object = is_static(ia->mb) ? class_to_lock(ia) : int{EAX};

    if (has_try(ia))
        _gen_load(ia, record, ESP, in_frame(ia, FRAME_EE));
    else
        gen_load_environment(ia, record);
    gen_take_monitor(ia, object, record, work, false);

    if (has_try(ia))
        _gen_load(ia, record, ESP, in_frame(ia, FRAME_REGISTRATION));
    else
        _gen_move_gr_fs(ia, record, 0);
    _gen_load(ia, work, record, REG_HELD_MONITORS);
    _gen_store(ia, ESP, node(ia, LINK), work);
    if (is_static(ia->mb))
        _gen_move_mm_i4(ia, ESP, 0, 0, node(ia, LOCKED), object, SZ_DWORD);
    else
        _gen_store(ia, ESP, node(ia, LOCKED), object);
    _gen_lea_gr_mm(ia, work, ESP, 0, 0, node(ia, LINK));
    _gen_store(ia, record, REG_HELD_MONITORS, work);
}

// A record of the method's own is unlinked already. The result stays in its registers.
void monitorExit(inst_attr *ia, char returned) {
    print_codefile_ia(ia, "Gen monitorExit for SYNCHRONIZED method\n");
    const int work = returned == 'J' ? EBP : EDX;
    _gen_move_gr_fs(ia, ECX, 0);
    _gen_load(ia, work, ESP, node(ia, LINK));
    _gen_store(ia, ECX, REG_HELD_MONITORS, work);
    if (!is_static(ia->mb)) _gen_load(ia, ECX, ESP, node(ia, LOCKED));
    gen_leave_monitor(ia, is_static(ia->mb) ? class_to_lock(ia) : int{ECX}, work, returned == 'D');
}
