// Methods at the limits of the class file: as long as it allows, as deeply nested, and made only of jumps.
//
// Each is written over the code of a small method, run by the evaluator and as machine code, and compared
// with the interpreter. With an argument the program measures instead: how long pass 1 takes, by the length
// of the method.

#include <algorithm>
#include <chrono>

#include "ir/bytecodes.h"
#include "java_machine.h"
#include "slots/slots.h"
#include "stack_form.h"
#include "unit.h"

namespace {

using Bytes = std::vector<uint8_t>;

struct hard_method {
    const char *name;
    Bytes code;
    std::vector<exceptiontable> handlers;
    int nlocals = 3;
    int maxstack = 6;
    bool is_refused = false;
};

void append(Bytes &code, std::initializer_list<int> bytes) {
    code.insert(code.end(), bytes.begin(), bytes.end());
}
void append_jump(Bytes &code, int opcode, int offset) { append(code, {opcode, offset >> 8, offset}); }

// Loops one behind the other, each with a branch and a handler of its own, up to the given length.
hard_method sequence(int length) {
    hard_method m{"sequence", {}, {}};
    Bytes &code = m.code;
    while (static_cast<int>(code.size()) < length - 40) {
        const int top = code.size();
        append(code, {opc_iinc, 0, 1, opc_iload_0, opc_bipush, 7, opc_iand});
        append_jump(code, opc_ifne, 9);
        append(code, {opc_iinc, 1, 3, opc_nop, opc_nop, opc_nop});
        append(code, {opc_iload_1, opc_iload_0, opc_ixor, opc_istore_1, opc_iload_0, opc_bipush, 100});
        append_jump(code, opc_if_icmplt, top - static_cast<int>(code.size()));
        if (top % 50 == 0) {
            const int start = code.size();
            append(code, {opc_iload_1, opc_iload_0, opc_iconst_3, opc_irem, opc_idiv, opc_istore_1});
            append_jump(code, opc_goto, 4);
            append(code, {opc_pop});
            m.handlers.push_back({start, start + 5, start + 9, nullptr, 0, 0});
        }
    }
    while (static_cast<int>(code.size()) < length - 2) code.push_back(opc_nop);
    append(code, {opc_iload_1, opc_ireturn});
    return m;
}

// Every handler counts and throws again, to the next region outwards.
hard_method nested_regions(int n) {
    hard_method m{"nested regions", {}, {}};
    m.code.assign(n, opc_nop);
    append(m.code, {opc_iconst_1, opc_iconst_0, opc_idiv, opc_ireturn});
    for (int i = 0; i < n; ++i) {
        const int handler = m.code.size();
        m.handlers.push_back({n - 1 - i, handler - 1, handler, nullptr, 0, 0});
        append(m.code, {opc_iinc, 0, 1});
        append(m.code, i < n - 1 ? std::initializer_list<int>{opc_athrow}
                                 : std::initializer_list<int>{opc_pop, opc_iload_0, opc_ireturn});
    }
    return m;
}

// One loop around many `continue`s: each is a backward branch that encloses all those before.
hard_method continues(int length) {
    hard_method m{"continues", {}, {}};
    while (static_cast<int>(m.code.size()) < length - 20) {
        append(m.code, {opc_iinc, 0, 1, opc_iload_0, opc_bipush, 7, opc_iand});
        append_jump(m.code, opc_ifne, 10);
        append(m.code, {opc_iinc, 1, 1, opc_iload_1});
        const int here = m.code.size(), reach = 1900 * 17;  // a branch spans no more
        append_jump(m.code, opc_iflt, -std::min(here, reach + 14));
    }
    append(m.code, {opc_iload_1, opc_ireturn});
    return m;
}

// A loop whose limit is copied from one variable to the next at very many places.
hard_method copied_limit(int n) {
    constexpr int LIMIT = 3, LAST = 6, ARRAY = 7;
    hard_method m{"copied limit", {opc_iconst_1, opc_newarray, T_INT, opc_astore, ARRAY}, {}};
    m.nlocals = ARRAY + 1;
    for (int local = LIMIT; local <= LAST; ++local) append(m.code, {opc_bipush, 9, opc_istore, local});
    const int top = m.code.size();
    append(m.code, {opc_aload, ARRAY, opc_iconst_0, opc_iaload, opc_iload_1, opc_iadd, opc_istore_1});
    for (int i = 0; i < n; ++i) {
        const int local = LIMIT + i % 4;
        append(m.code, {opc_iload_1, opc_bipush, i % 100});
        append_jump(m.code, opc_if_icmpne, 10);
        if (local == LAST)
            append(m.code, {opc_bipush, i % 8, opc_istore, local, opc_nop, opc_nop, opc_nop});
        else
            append(m.code, {opc_iload, local + 1, opc_bipush, i % 8, opc_iadd, opc_istore, local});
    }
    append(m.code, {opc_iinc, 0, 1, opc_iinc, 1, 1, opc_iload_0, opc_iload, LIMIT});
    append_jump(m.code, opc_if_icmplt, top - static_cast<int>(m.code.size()));
    append(m.code, {opc_iload_1, opc_ireturn});
    return m;
}

// Calls of one subroutine only.
hard_method subroutine_calls(int length) {
    hard_method m{"subroutine calls", {opc_goto, 0, 9, opc_astore_2, opc_iinc, 0, 1, opc_ret, 2}, {}};
    while (static_cast<int>(m.code.size()) < std::min(length, 32700)) {
        append_jump(m.code, opc_jsr, 3 - static_cast<int>(m.code.size()));
    }
    append(m.code, {opc_iload_0, opc_ireturn});
    return m;
}

// A condition of very many alternatives.
hard_method alternatives(int n) {
    hard_method m{"alternatives", {}, {}};
    for (int i = 0; i < n; ++i) {
        m.code.push_back(opc_iload_0);
        append_jump(m.code, i < n - 1 ? opc_ifne : opc_ifeq, i < n - 1 ? 4 * (n - i) - 1 : 6);
    }
    append(m.code, {opc_iinc, 0, 7, opc_iload_0, opc_ireturn});
    return m;
}

// Longs in so many locals that with what lies on the operand stack the frame would be larger than 32 KB,
// which shows when the frame is built: the method stays interpreted.
hard_method many_locals(int length) {
    hard_method m{"many locals", {}, {}};
    const int end = 3 + length / 14 * 2 - 4;
    m.nlocals = end;
    m.maxstack = 50;
    m.is_refused = true;
    for (int i = 3; i < end; i += 2) append(m.code, {opc_iload_0, opc_i2l, opc_wide, opc_lstore, i >> 8, i});
    for (int i = 3; i < end; i += 2)
        append(m.code, {opc_wide, opc_lload, i >> 8, i, opc_l2i, opc_iload_1, opc_iadd, opc_istore_1});
    m.code.insert(m.code.end(), 50, opc_iload_1);
    m.code.insert(m.code.end(), 49, opc_iadd);
    append(m.code, {opc_ireturn});
    return m;
}

// Objects that might be locals until a monitor asks for each. The constant is their class.
hard_method new_objects(int length, int constant) {
    hard_method m{"new objects", {}, {}};
    m.nlocals = 1000;
    while (static_cast<int>(m.code.size()) < length - 20) {
        append(m.code, {opc_new, constant >> 8, constant, opc_astore_2, opc_iload_0});
        append_jump(m.code, opc_ifne, 6);
        append(m.code, {opc_iinc, 1, 1, opc_aload_2, opc_monitorenter, opc_aload_2, opc_monitorexit});
    }
    append(m.code, {opc_iload_1, opc_ireturn});
    return m;
}

// A call far behind the beginning of its block, which small bodies take the place of. The constant is the
// callee.
hard_method far_call(int constant) {
    hard_method m{"far call", {}, {}};
    while (m.code.size() < 40000) append(m.code, {opc_iload_1, opc_iload_0, opc_ixor, opc_istore_1});
    append(m.code, {opc_iload_0, opc_iload_1, opc_invokestatic, constant >> 8, constant, opc_ireturn});
    return m;
}

// The lock of code generation: who gives a method up half-way must leave it to other threads.
int entered, left;

void count_generations() {
    static const MonitorLink machine = *vm.monitors;
    static MonitorLink counting = machine;
    counting.enter = [](Object *key, ExecEnv *ee) VREG {
        entered += reinterpret_cast<uintptr_t>(key) == CODE_GENERATION_KEY;
        machine.enter(key, ee);
    };
    counting.exit = [](Object *key, ExecEnv *ee) VREG {
        left += reinterpret_cast<uintptr_t>(key) == CODE_GENERATION_KEY;
        machine.exit(key, ee);
    };
    vm.monitors = &counting;
}

uint32_t size_of(const wpc *pool) {
    uint32_t size = 0;
    for (const WorkChunk *chunk = pool->top; chunk; chunk = chunk->next) size += chunk->size;
    return size;
}

void check(hard_method m, ExecEnv *ee) {
    constexpr int MOST_MEMORY = 16 << 20;  // that pass 1 takes for the longest methods
    bytecode_method mb(m.code, m.handlers, ee);
    mb.nlocals = m.nlocals;
    mb.maxstack = m.maxstack;
    constexpr int arguments[][2] = {{0, 9}, {5, 9}, {-20, 9}};
    int32_t expected[std::size(arguments)];
    ee->exec_mode = EXEC_BYTECODE;
    for (size_t i = 0; i < std::size(arguments); ++i) {
        host::MethodResult result{};
        host::interpret(&mb, arguments[i], &result, ee);
        expected[i] = result.i;
    }
    {
        test_compile compile(&mb, ee);
        if (!CHECK(JITTraverseNativeCode(&compile.minfo, ee, 0))) return;
        CHECK_CASE(size_of(compile.minfo.wsid) < MOST_MEMORY, m.name);
        ee->exec_mode = EXEC_BYTECODE;
        for (size_t i = 0; i < std::size(arguments); ++i) {
            evaluation e{&compile.minfo, ee, {arguments[i][0], arguments[i][1]}, {}};
            e.locals.resize(mb.nlocals);
            evaluate(e, stack_form::execute);
            CHECK_CASE(!ee->exception_pending && e.result.i == expected[i], m.name);
        }
    }
    entered = left = 0;
    const bool compiled = jit_fast_compile(&mb, ee, nullptr, nullptr) == 0;
    CHECK_CASE(compiled == !m.is_refused, m.name);
    CHECK_CASE(entered > 0 && entered == left, m.name);
    for (size_t i = 0; i < std::size(arguments); ++i) {
        host::MethodResult result{};
        CHECK_CASE(host::call_java(&mb, nullptr, arguments[i], &result, ee) && result.i == expected[i],
                   m.name);
    }
}

constexpr int LAST = 65534, CALLEE = LAST - 1;  // entries that a constant pool can have

// Catches the class whose entry is the last. From now on the pool names a small static method, too.
hard_method last_constant(ExecEnv *ee) {
    ClassClass *cb = host::find_class("Corners", ee);
    auto *pool = host::allocate<cp_item>(LAST + 1);
    auto *types = host::allocate<uint8_t>(sizeof cb + LAST + 1) + sizeof cb;
    std::copy_n(cb->constantpool, cb->constantpool_count, pool);
    std::copy_n(cb->constantpool[0].types, cb->constantpool_count, types);
    pool[0].types = types;
    host::pool_class(pool) = cb;
    pool[LAST].clazz = host::find_class("java/lang/ArithmeticException", ee);
    types[LAST] = CONSTANT_Class | CONSTANT_RESOLVED;
    pool[CALLEE].mb = host::find_method(host::find_class("Inlining", ee), "digits", "(II)I");
    types[CALLEE] = CONSTANT_Methodref | CONSTANT_RESOLVED;
    cb->constantpool = pool;
    cb->constantpool_count = LAST + 1;
    return {"last constant",
            {opc_iconst_1, opc_iconst_0, opc_idiv, opc_ireturn, opc_pop, opc_iload_0, opc_ireturn},
            {{0, 2, 4, nullptr, LAST, 0}}};
}

// Fields so far from the start of their object that an access does not fault on null, but tests for it.
void check_far_fields(ExecEnv *ee) {
    constexpr int DISTANCE = 0xF000;
    ClassClass *cb = host::find_class("Fields", ee);
    for (int i = 0; i < cb->fields_count; ++i)
        if (!(cb->fields[i].access & ACC_STATIC)) cb->fields[i].u.offset += DISTANCE;
    cb->instance_size += DISTANCE;

    methodblock *mb = host::find_method(cb, "roundsTo0", "(II)I");
    constexpr int32_t arguments[] = {6, 2};
    ee->exec_mode = EXEC_BYTECODE;
    host::MethodResult interpreted{}, compiled{};
    host::interpret(mb, arguments, &interpreted, ee);
    CHECK(jit_fast_compile(mb, ee, nullptr, nullptr) == 0);
    CHECK(host::call_java(mb, nullptr, arguments, &compiled, ee) && compiled.i == interpreted.i);
}

// No operation could name such a height: the method is given up before anybody asks for one.
void check_high_stack(ExecEnv *ee) {
    Bytes code = {opc_iload_0, opc_i2l};
    code.insert(code.end(), 20000, opc_dup2);
    code.insert(code.end(), 20000, opc_pop2);
    append(code, {opc_l2i, opc_ireturn});
    std::vector<exceptiontable> handlers;
    bytecode_method mb(code, handlers, ee);
    mb.maxstack = 65535;
    test_compile compile(&mb, ee);
    bool is_given_up = false;
    try {
        CHECK(JITTraverseNativeCode(&compile.minfo, ee, 0));
        stack_regalloc_driver(&compile.minfo);
    } catch (const AttemptAbandoned &abandoned) {
        is_given_up = abandoned.for_good;
    }
    CHECK(is_given_up);
}

// ---- Measurement

double milliseconds(hard_method m, ExecEnv *ee) {
    using clock = std::chrono::steady_clock;
    bytecode_method mb(m.code, m.handlers, ee);
    double best = 1e9;
    for (int i = 0; i < 20; ++i) {
        test_compile compile(&mb, ee);
        const auto start = clock::now();
        JITTraverseNativeCode(&compile.minfo, ee, 0);
        best = std::min(best, std::chrono::duration<double, std::milli>(clock::now() - start).count());
    }
    return best;
}

void measure(ExecEnv *ee) {
    for (auto make : {sequence, continues, subroutine_calls}) {
        const double small = milliseconds(make(2000), ee), large = milliseconds(make(60000), ee);
        std::printf("%-20s 2000 bytes %.3f ms, 60000 bytes %.3f ms: %.1f times\n", make(2000).name, small,
                    large, large / small);
    }
}

bool measuring;

int test(ExecEnv *ee) {
    if (measuring) return measure(ee), 0;
    count_generations();
    check(sequence(65535), ee);
    check(nested_regions(1000), ee);
    check(many_locals(57134), ee);
    check(continues(65535), ee);
    check(copied_limit(800), ee);
    check(subroutine_calls(65535), ee);
    check(alternatives(8000), ee);
    check(last_constant(ee), ee);
    check(new_objects(65535, LAST), ee);
    check(far_call(CALLEE), ee);
    check_far_fields(ee);
    check_high_stack(ee);
    return finish();
}

}  // namespace

int main(int argc, char **) {
    measuring = argc > 1;
    run_in_machine<test>();
}
