// Walks over stacks of interpreted, compiled and compiling frames in every order, from the frame table's
// operations.

#include <cstring>

#include "ir/call_site.h"
#include "machine/traces.h"
#include "tests/unit/compiled_code.h"

namespace {

template <typename R, typename... A>
R operation(FrameTableSlot slot, A... a) {
    return reinterpret_cast<R(VREG *)(A...)>(const_cast<void *>(frame_operations[slot]))(a...);
}

std::vector<const methodblock *> walk(ExecEnv *ee) {
    std::vector<const methodblock *> methods;
    FrameTraverser t, copy;
    operation<void>(FT_INIT, ee, &t);
    CHECK(operation<methodblock *>(FI_CURRENT_FRAME_METHOD, ee) ==
          operation<methodblock *>(FI_FRAME_METHOD, &t));
    CHECK(operation<void *>(FI_CURRENT_FRAME_PC, ee) == operation<void *>(FI_FRAME_PC, &t));
    CHECK(operation<void *>(FI_CURRENT_FRAME_ADDRESS, ee) == operation<void *>(FI_FRAME_ADDRESS, &t));
    while (operation<void *>(FI_MORE, &t) && methods.size() < 100) {
        auto *mb = operation<methodblock *>(FI_FRAME_METHOD, &t);
        if (mb && mb != &host::machine_method) {
            methods.push_back(mb);
            bool compiled = operation<int>(FI_FRAME_MODE, &t);
            void *pc = operation<void *>(FI_FRAME_PC, &t);
            if (compiled && pc != mb) CHECK(PCinCompiledCode(pc, const_cast<methodblock *>(mb)));
            if (!compiled) CHECK(pc == mb->code);
        }
        operation<void>(FT_COPY, &t, &copy);
        operation<void>(FT_PREV, &copy);
        t = copy;
    }
    return methods;
}

// The same from the words of a stack trace.
std::vector<const methodblock *> traced(ExecEnv *ee) {
    std::vector<const methodblock *> methods;
    uint32_t words[100];
    KnownStack known;
    const int n = jit_traces.take(ee, words, 100, &known);
    for (int i = 0; i < n; ++i) {
        if (words[i] < TRACE_FAULT) {
            methods.push_back(reinterpret_cast<const methodblock *>(words[i + 1]));
            const bool at_bytecode =
                methods.back()->code && std::strcmp(methods.back()->fb.name, "compiling");
            CHECK(words[i++] == at_bytecode);
        } else {
            TracedFrame inlined[8];
            const int count = jit_traces.frames(words[i], true, inlined, 8);
            CHECK(count > 0);
            for (int k = 0; k < count; ++k) methods.push_back(inlined[k].mb);
        }
    }
    return methods;
}

enum Kind { INTERPRETED, COMPILED, COMPILED_LARGE, INLINED, COMPILING, KINDS };

uint8_t bytecode[1];

// Compiled code whose call stands in "inner", which "middle" calls; both were inlined. What stands before and
// behind the call belongs to others.
Method *add_inlining_frame(Method *callee) {
    Method *m = make_method("compiled", "()V");
    auto *middle = new inline_scope{make_method("middle", "()V"), nullptr, -1};
    auto *inner = new inline_scope{make_method("inner", "()V"), middle, -1};
    struct Map {
        scope_map first;
        scope_map::entry more[2];
    };
    auto *map = new Map{};
    CodeWriter code;
    code.entry(m);
    const uint8_t *start = code.here();
    code.open_frame(m, 0x08, 3);
    const uint8_t *call = code.here();
    code.call_method(callee);
    const uint8_t *behind = code.here();
    code.close_frame();
    code.scopes = &map->first;
    code.install(m);
    const auto offset = [m](const uint8_t *at) { return uint32_t(at - static_cast<uint8_t *>(m->invoker)); };
    map->first.n = 3;
    map->first.entries[0] = {offset(start), middle};
    map->more[0] = {offset(call), inner};
    map->more[1] = {offset(behind), nullptr};
    return m;
}

Method *add_frame(Kind kind, Method *callee) {
    if (kind == INLINED) return add_inlining_frame(callee);
    if (kind == COMPILED || kind == COMPILED_LARGE) {
        Method *m = make_method("compiled", "()V");
        CodeWriter code;
        code.entry(m).open_frame(m, kind == COMPILED ? 0 : 0x78, kind == COMPILED ? 0 : 5000);
        code.call_method(callee).close_frame().install(m);
        return m;
    }
    Method *m = make_method(kind == INTERPRETED ? "interpreted" : "compiling", "()V");
    m->code = bytecode;
    if (kind == INTERPRETED) {
        m->interpreted.body = [=](ExecEnv *ee, Object *, const int *, void *) {
            call_method(ee, callee, {});
        };
        return m;
    }
    // What compile control leaves on the stack while the compiler has a class initialised. The machine's
    // frame that stands around it here belongs to the method's caller.
    Method *caller = make_interpreted(
        "calls", "()V", ACC_STATIC, {[=](ExecEnv *ee, Object *, const int *, void *) {
            compile_frame frame{};
            frame.mb = m;
            frame.dummy_root = &frame.mb;
            LastFrame record = {reinterpret_cast<uintptr_t>(ee->last_frame),
                                {reinterpret_cast<uintptr_t>(frame.dummy_root) | 1, 0, 0, 0}};
            committed_code pseudo{};
            register_committed_code(&pseudo, m, m, m);
            ee->last_frame = &record;
            call_method(ee, callee, {});
            ee->last_frame = reinterpret_cast<LastFrame *>(record.previous);
            committed_code *records[] = {&pseudo};
            deregister_committed_code(records, 1);
        }});
    caller->code = bytecode;
    return caller;
}

// The methods from the walker at the top down to the first one called.
void test_order(ExecEnv *ee, const std::vector<Kind> &kinds) {
    std::vector<std::string> seen, expected = {"top"};
    Method *callee =
        make_interpreted("top", "()V", ACC_STATIC, {[&](ExecEnv *ee, Object *, const int *, void *) {
                             const std::vector<const methodblock *> methods = walk(ee);
                             CHECK(traced(ee) == methods);
                             for (const methodblock *mb : methods) seen.push_back(mb->fb.name);
                         }});
    callee->code = bytecode;
    std::string name;
    for (Kind kind : kinds) {
        callee = add_frame(kind, callee);
        if (kind == COMPILING) expected.push_back("compiling");
        if (kind == INLINED) expected.insert(expected.end(), {"inner", "middle"});
        expected.push_back(callee->fb.name);
        name += "iclsw"[kind];
    }
    call_method(ee, callee, {});
    CHECK_CASE(seen == expected, name.c_str());
    CHECK(!ee->last_frame);
}

void test_operations(ExecEnv *ee) {
    uint32_t word = 0;
    CHECK(operation<uint32_t *>(FI_DUMMY_FACADE, &word) == &word && word == 0x00FACADE);
    CHECK(operation<int>(FI_DUMMY_ZERO) == 0 && operation<int>(FI_IDENTITY, 42) == 42);
    CHECK(operation<int>(FI_SET_MODE, ee, 2) == 0 && operation<int>(FI_GET_MODE, ee) == 2);
    operation<int>(FI_SET_MODE, ee, 0);
}

void run_tests(ExecEnv *ee) {
    bind_runtime();
    test_operations(ee);
    for (int a = 0; a < KINDS; ++a) {
        for (int b = 0; b < KINDS; ++b) {
            for (int c = 0; c < KINDS; ++c) test_order(ee, {Kind(a), Kind(b), Kind(c)});
        }
    }
    host::exit_machine(finish());
}

}  // namespace

int main() { host::run_first_thread(run_tests); }
