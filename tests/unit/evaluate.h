// Runs a method as its blocks say, operation by operation, to compare it with the interpreter.
//
// Ways between blocks are taken from the graph alone, and handlers are found as at run time: through the try
// region that the frame has stored last. Calls, classes and objects are the machine's. A Java exception is
// pending in `ee`.
#pragma once

#include <vector>

#include "bytecode/bytecode.h"
#include "host/execution.h"
#include "ir/method.h"
#include "trace/assert.h"

struct evaluation {
    const methodinformation *minfo;
    ExecEnv *ee;
    std::vector<int32_t> locals;  // longs and doubles with the high half first, on the stack too
    std::vector<int32_t> stack;
    int bb = 1;       // running block
    int region = -1;  // try region that the frame has stored
    int way = 0;      // which successor the block's last operation chose
    bool returned = false;
    host::MethodResult result{};

    int32_t pop() {
        const int32_t word = stack.back();
        stack.pop_back();
        return word;
    }
    void push(int32_t word) { stack.push_back(word); }

    template <typename T>
    T pop_as() {
        stack.resize(stack.size() - sizeof(T) / 4);
        return get<T>(stack.data() + stack.size());
    }
    template <typename T>
    void push_as(T value) {
        stack.resize(stack.size() + sizeof(T) / 4);
        put<T>(stack.data() + stack.size() - sizeof(T) / 4, value);
    }

    template <typename T>
    static T get(const int32_t *p) {
        if constexpr (sizeof(T) == 8) {
            return __builtin_bit_cast(T, host::get_long(p));
        } else {
            return __builtin_bit_cast(T, *p);
        }
    }
    template <typename T>
    static void put(int32_t *p, T value) {
        if constexpr (sizeof(T) == 8) {
            host::put_long(p, __builtin_bit_cast(int64_t, value));
        } else {
            *p = __builtin_bit_cast(int32_t, value);
        }
    }
};

// Runs the method from its first block. `execute` (evaluation &, const cattr *) does one operation: the last
// of a block sets `way` or `returned`, or `bb` and a negative `way`; it answers false when it threw. False:
// an exception is pending that no handler of it catches.
template <typename Execute>
bool evaluate(evaluation &e, Execute execute) {
    const methodinformation *minfo = e.minfo;
    while (!e.returned) {
        const bbattribute *bb = minfo->bb_table[e.bb];
        jit_assert(0 < e.bb && e.bb < minfo->n_bb - 1 && !Is_unreach_bbattr(bb));
        if (Is_attr_bbattr(bb, BBATTR_SET_TRY_REGION_NO)) e.region = bb->try_region_no;
        e.way = 0;
        bool threw = false;
        for (int i = 0; i < bb->n_code && !threw; ++i) threw = !execute(e, bb->code[i]);
        if (!threw) {
            if (e.way >= 0) e.bb = e.returned ? 0 : bb->fwd_entry[e.way];
            continue;
        }
        const int handler = find_catcher_bb(minfo, e.region, host::class_of_object(e.ee->exception));
        if (handler < 0) return false;
        e.bb = handler;
        e.region = minfo->bb_table[handler]->try_region_no;  // handlers store it themselves
        e.stack.assign(1, reinterpret_cast<int32_t>(host::take_exception(e.ee)));
    }
    return true;
}
