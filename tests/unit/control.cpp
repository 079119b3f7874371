// First calls of methods, with passes made here: attempts at falling levels, faults in each pass, what is
// installed, and that nothing stays behind.

#include "control/control.h"

#include <cstdlib>
#include <cstring>

#include "control/driver.h"
#include "inline/inline.h"
#include "fake_machine.h"
#include "ir/method_status.h"
#include "memory/invokers.h"
#include "memory/pool.h"
#include "runtime/runtime.h"
#include "trace/trace.h"
#include "unit.h"
#include "x86/sp_map.h"

static int compile_locks;
static int last_level;
static uint32_t last_option_a;

// Stands for all that a real pass takes.
static bool fill_pools(Attempt &a) {
    last_level = a.level;
    last_option_a = a.minfo->option_a;
    wmem_create();
    wmem_alloc(a.minfo->wsid, 100000);
    return true;
}

static bool optimize(Attempt &a) {
    CHECK(a.level == 2);
    return true;
}

// Hands over a body that only returns.
static bool write_code(Attempt &a) {
    auto *code = static_cast<char *>(alloc_committed_memory(&a.minfo->committed_chain, 32));
    std::memset(code, 0xC3, 32);
    compile_frame *frame = current_compile_frame();
    frame->code_start = frame->invoker = code;
    frame->code_end = code + 31;
    frame->entry = code + 16;
    return true;
}

static constexpr Pass test_passes[] = {
    {"front", 1, fill_pools}, {"optimize", 2, optimize, true}, {"code", CODE_GENERATION, write_code}};

static methodblock *new_method(fake_machine &fake) {
    methodblock *mb = fake.add_method("Test", "run", "()V");
    alloc_nccb(mb->fb.clazz);
    set_first_call_invoker(mb);
    gen_gate_routine(mb);
    return mb;
}

struct Row {
    const char *faults;
    int level;  // at which the method is compiled; -1: interpreted
};

static void attempts(fake_machine &fake) {
    const Row rows[] = {
        {"", 2},
        {"code:2:fail", 1},
        {"code:2:throw", 1},
        {"code:2:memory", 1},
        {"front:2:memory,code:1:throw", 0},
        {"optimize:2:throw,optimize:1:throw", 1},  // the optimiser only runs at level 2
        {"code:2:fail,code:1:fail,code:0:fail", -1},
        {"front:2:throw,front:1:throw,front:0:throw", -1},
        {"front:2:memory,front:1:memory,front:0:memory", -1},
    };
    for (const Row &row : rows) {
#if !KESTR_DEBUG
        if (*row.faults) continue;  // only debug builds inject faults
#endif
        setenv("VORL_INJECT", row.faults, 1);
        methodblock *mb = new_method(fake);
        void *gate = mb->CompiledCode;
        fake.ee.exec_mode = EXEC_BYTECODE;
        const bool compiled = jit_fast_compile(mb, &fake.ee, nullptr, nullptr) == 0;
        CHECK_CASE(compiled == (row.level >= 0), row.faults);
        CHECK_CASE(((mb->fb.access & ACC_MACHINE_COMPILED) != 0) == compiled, row.faults);
        if (compiled) {
            CHECK_CASE(last_level == row.level, row.faults);
            CHECK_CASE(find_committed_code_mb(mb->CompiledCode) == mb &&
                           mb->invoker == static_cast<char *>(mb->CompiledCode) - 16,
                       row.faults);
            CHECK_CASE((last_option_a & A_NINLINING) == (row.level < 2 ? A_NINLINING : 0u), row.faults);
            CHECK_CASE((last_option_a & A_NALL) == A_NALL || row.level > 0, row.faults);
        } else {
            CHECK_CASE(mb->never_compile && mb->CompiledCode == gate && mb->invoker == vm.invoke_plain,
                       row.faults);
            last_level = -2;
            CHECK_CASE(jit_fast_compile(mb, &fake.ee, nullptr, nullptr) == 1 && last_level == -2, row.faults);
        }
        CHECK_CASE(!find_committed_code(mb), row.faults);  // no pseudo range stays
        CHECK_CASE(fake.ee.compile_frames == &fake.frame && !fake.frame.pools && !fake.ee.last_frame &&
                       !compile_locks,
                   row.faults);
        CHECK_CASE(fake.ee.exec_mode == (compiled ? EXEC_COMPILED : EXEC_BYTECODE), row.faults);
    }
    unsetenv("VORL_INJECT");
}

static void switched_off(fake_machine &fake) {
    set_selection("Te*", nullptr, "OFF", nullptr, nullptr);
    methodblock *mb = new_method(fake);
    CHECK(jit_fast_compile(mb, &fake.ee, nullptr, nullptr) == 1 && mb->invoker == vm.invoke_plain);
    set_selection("Te*", nullptr, "NINLINING", nullptr, nullptr);
    CHECK(jit_fast_compile(new_method(fake), &fake.ee, nullptr, nullptr) == 0 && last_level == 2 &&
          last_option_a == A_NINLINING);
    set_selection(nullptr, nullptr, nullptr, nullptr, nullptr);
}

// The interpreter asks for compiled code in the middle of a loop.
static void transfers(fake_machine &fake) {
    uint8_t branch = 0;
    methodblock *mb = new_method(fake);
    CHECK(jit_fast_compile(mb, &fake.ee, nullptr, nullptr) == 0);
    CHECK(jit_fast_compile(mb, &fake.ee, &branch, nullptr) == 1);  // the code has no entry there
    option_word_b |= B_NMMI2JIT;
    mb = new_method(fake);
    CHECK(jit_fast_compile(mb, &fake.ee, &branch, nullptr) == 1 && !(mb->fb.access & ACC_MACHINE_COMPILED) &&
          !mb->never_compile);
    option_word_b &= ~B_NMMI2JIT;
}

// A pass that no level can do: one attempt, and the interpreter.
static void hopeless(fake_machine &fake) {
    static int tries;
    static constexpr Pass passes[] = {{"front", 1, [](Attempt &) -> bool {
                                           ++tries;
                                           give_up_method("test");
                                       }}};
    compile_passes = passes;
    methodblock *mb = new_method(fake);
    CHECK(jit_fast_compile(mb, &fake.ee, nullptr, nullptr) == 1 && tries == 1 && mb->never_compile);
    compile_passes = test_passes;
}

// Callees that the inliner asks about: a plain one is kept, one that can't be copied is marked for good.
static void analyses(fake_machine &fake) {
    static uint8_t return_one[] = {0x04, 0xAC};  // iconst_1, ireturn
    static methodblock *callees[2];
    for (int i = 0; i < 2; ++i) {
        methodblock *mb = callees[i] = new_method(fake);
        mb->code = return_one;
        mb->code_length = sizeof return_one;
        mb->maxstack = 1;
        mb->args_size = i;  // the second one never reads its argument, and has no local for it
        mb->compile_status = MBSTATUS_INLINABLE | MBSTATUS_SECURITY_SAFE;
    }
    static constexpr Pass passes[] = {
        {"ask", 1,
         [](Attempt &a) {
             methodinformation *plain = gencode_analyze_callee(callees[0], a.minfo, a.ee, 1);
             CHECK(plain && plain->n_code == 2 && plain->root_minfo == a.minfo &&
                   Is_inline_analysis_minfo(plain));
             CHECK(gencode_analyze_callee(callees[0], a.minfo, a.ee, 2) == plain);  // read once
             CHECK(!gencode_analyze_callee(callees[1], a.minfo, a.ee, 1));
             return true;
         }},
        {"code", CODE_GENERATION, write_code}};
    compile_passes = passes;
    CHECK(jit_fast_compile(new_method(fake), &fake.ee, nullptr, nullptr) == 0 && !fake.ee.last_frame);
    CHECK(Is_inlinable_mb(callees[0]) && !Is_inlinable_mb(callees[1]) && Is_inline_disable_mb(callees[1]));
    compile_passes = test_passes;
}

static void builtin_code(fake_machine &fake) {
    static struct {
        uint8_t code[32];
        sp_pair pairs[2];
    } body{{}, {{body.code + 1, -4}, {body.code + 20, 0}}};
    methodblock *mb = new_method(fake);
    CHECK(install_builtin_code(mb, body.code, body.pairs, body.code + 16, 2, body.code));
    const committed_code *record = find_committed_code(body.code + 5);
    CHECK(record && record->mb == mb && record->sp_map && record->sp_map->code_offset_type == 1);
    CHECK(mb->invoker == body.code && mb->CompiledCode == body.code + 16 && Is_inline_disable_mb(mb));
    CHECK(jit_fast_compile(mb, &fake.ee, nullptr, nullptr) == 0);
}

int main() {
    fake_machine fake;
    MonitorLink monitors{};
    monitors.compile_lock = [](methodblock *, ExecEnv *) VREG { ++compile_locks; };
    monitors.compile_unlock = [](methodblock *, ExecEnv *) VREG { --compile_locks; };
    vm.monitors = &monitors;
    vm.invoke_plain = &fake.ee;
    vm.first_call_plain = &fake.frame;
    compile_passes = test_passes;
    attempts(fake);
    switched_off(fake);
    transfers(fake);
    hopeless(fake);
    analyses(fake);
    builtin_code(fake);
    mem_dump();
    return finish();
}
