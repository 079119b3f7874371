// The door of inlining: calls that disappear.
//
//   call_sites.cpp      the method's list of calls, and which of them may disappear
//   recursion.cpp       a method that ends by calling itself begins anew instead
//   callees.cpp         whom an invocation reaches
//   analysis.cpp        callees are read, each once
//   plan.cpp            which of them do, by place, size and gain
//   parameters.cpp      who makes their arguments
//   direct.cpp          which bodies are so simple that they may stand in the calling block
//   expand.cpp          the callee's body takes the place of the call
//   trivial_types.cpp   which methods are a constant, a field access or nothing at all; set at class load
//   trivial_bodies.cpp  what such a body does, for the expansion of its calls (quads/form/trivial_calls.cpp)
//   small_methods.cpp   which methods have no effect, or next to none
//   security.cpp        which methods never look at their callers
//   escapes.cpp         what becomes of an object that a method gets as an argument
//   never_inlined.cpp   the library's methods that stay calls
#pragma once

#include "ir/method.h"
#include "ir/method_status.h"

void init_inlining_limits();  // at start-up
void set_triv_method_types(ClassClass *cb);

// Fills the method's `callee_list` and marks the invocations of trivial methods. Needs the blocks of pass 1.
// `depth`: 0, or how deep the method lies among callees that are being analysed.
void find_call_sites(methodinformation *minfo, int depth);
// Notes in an analysed callee's record, for dumps, that `caller` calls it.
void add_caller_minfo(methodinformation *caller, methodinformation *callee, bbattribute *bb, int bcidx);

// Calls of the method itself become jumps to its beginning where nothing but a sum is left to do. Needs and
// leaves order, loops and `callee_list`. 1: done.
int convert_tail_recursion(methodinformation *minfo);
// Bodies take the place of calls, in the stack form. Needs order, loops and `callee_list`. 1: done.
int inline_calls(methodinformation *minfo);

// Reads a callee for the inliner, within the caller's compile. Its record when it may be copied into a
// caller, the same for all calls; it lives as long as the compiled method's own. Else null. Empties the
// method's `wsid_local`.
methodinformation *gencode_analyze_callee(methodblock *mb, methodinformation *caller, ExecEnv *ee, int depth);
// Notes on the method block whether callers may take the method in, as far as that follows from the method
// alone. They weigh size and place of the call themselves.
void decide_inlining(const methodinformation *minfo);

inline methodblock *callee_mb(const mlist *site) {  // null: not resolved
    switch (target_kind(site)) {
        case CALL_TO_METHOD:
            return site->mb;
        case CALL_TO_ANALYSED:
            return site->minfo->mb;
        default:
            return nullptr;
    }
}

// What may have become of the object that was passed as the argument word, once the callee has returned.
// COMES_BACK: it may be the result, and nobody else has it.
enum ArgumentFate : uint8_t { STAYS, COMES_BACK, GETS_AWAY };
ArgumentFate fate_of_argument(const methodinformation *minfo, ExecEnv *ee, const methodblock *callee,
                              int word);

// True when the method, and all that it reaches, never looks at its callers. Verdicts stay with the method
// blocks, where dumps show them. The inliner does not ask: whoever looks finds inlined callers, too
// (x86/scope_map.h).
bool check_security_manager_mb(ExecEnv *ee, methodblock *mb, int depth);
bool check_security_manager_callees(ExecEnv *ee, methodblock *mb, const mlist *callees, int depth);
bool check_security_manager_native(methodblock *mb);

// What the body of a trivial method reads, writes or gives. Kinds are the letters of signatures: I (for all
// that an int holds), J, F, D, L.
struct trivial_body {
    TrivialType type;
    enum Value : uint8_t { NOTHING, CONSTANT, ARGUMENT } value;  // what it gives, or stores
    char kind;              // of that value, or of the field that is read
    uint8_t argument_word;  // with ARGUMENT
    int32_t constant;       // with CONSTANT: an int, or 0 for null
    int32_t pool_index;     // of a constant from the pool
    fieldblock *field;
    uint8_t conversion;  // opcode of the operation between the field and the result
};

// Reads the body, and resolves what it names; never initialises a class. False: the calls stay calls.
bool check_triv_method_inline(ExecEnv *ee, methodblock *mb, trivial_body *body);
