// Which methods cannot reach a security manager, or anything else that looks at its callers.
//
// A method is safe when it and all that it calls are; the search goes a few calls deep and remembers verdicts
// in the method blocks.

#include <sched.h>

#include <cstring>

#include "inline/callees.h"
#include "ir/bytecodes.h"

static bool is_safe(const methodblock *mb) { return mb->compile_status & MBSTATUS_SECURITY_SAFE; }
static bool is_unsafe(const methodblock *mb) { return mb->compile_status & MBSTATUS_SECURITY_UNSAFE; }
static bool condemn(methodblock *mb) { return mb->compile_status |= MBSTATUS_SECURITY_UNSAFE, false; }
static bool acquit(methodblock *mb) { return mb->compile_status |= MBSTATUS_SECURITY_SAFE, true; }

bool check_security_manager_native(methodblock *mb) {
    static constexpr struct {
        const char *class_name, *method;  // null: all of them
    } unsafe[] = {{"java/lang/SecurityManager", nullptr},
                  {"java/lang/Runtime", "execInternal"},
                  {"java/math/BigInteger", "plumbSubtract"},
                  {"java/net/PlainDatagramSocketImpl", "receive"},
                  {"java/util/ResourceBundle", "getClassContext"}};
    if (option_word_a & A_NNINLINING || is_unsafe(mb)) return false;
    if (is_safe(mb)) return true;
    const ClassClass *cb = mb->fb.clazz;
    if (cb->loader) return condemn(mb);
    for (const auto &row : unsafe)
        if (!std::strcmp(row.class_name, cb->name) && (!row.method || !std::strcmp(row.method, mb->fb.name)))
            return condemn(mb);
    return !std::strncmp(cb->name, "java/", 5) || !std::strncmp(cb->name, "sun/", 4) || condemn(mb);
}

// What a call of `target` means for `mb`.
enum Verdict { SAFE, UNKNOWN, UNSAFE };
static Verdict judge_callee(ExecEnv *ee, const methodblock *mb, methodblock *target, int depth) {
    if (target == mb || is_safe(target)) return SAFE;
    if (is_unsafe(target)) return UNSAFE;
    if (target->fb.access & ACC_NATIVE)
        return check_security_manager_native(target) ? (acquit(target), SAFE) : UNSAFE;
    if (depth < inlining_limit.security_depth && target->code_length < inlining_limit.security_size &&
        check_security_manager_mb(ee, target, depth + 1))
        return SAFE;
    return is_unsafe(target) ? UNSAFE : UNKNOWN;
}

static Verdict judge_invocation(ExecEnv *ee, const methodblock *mb, int pc, int depth) {
    const callee target = resolve_callee(ee, mb, pc);
    if (!target.is_bound) return UNSAFE;
    return target.mb ? judge_callee(ee, mb, target.mb, depth) : UNKNOWN;
}

bool check_security_manager_mb(ExecEnv *ee, methodblock *mb, int depth) {
    if (is_unsafe(mb)) return false;
    if (mb->fb.access & ACC_NATIVE) return check_security_manager_native(mb) ? acquit(mb) : condemn(mb);
    if (is_safe(mb)) return true;
    const TrivialType type = Get_Triv_Method_Type_mb(mb);
    if (type != TRIVIAL_NOT && type < TRIVIAL_DELEGATES) return acquit(mb);
    bool all_safe = true;
    for (int pc = 0; pc < mb->code_length;) {
        const int opcode = const_cast<const volatile uint8_t *>(mb->code)[pc];
        if (opcode == opc_being_rewritten) {
            sched_yield();
            continue;
        }
        if (Is_condbranch_bytecode(opcode) && read_s2(mb->code + pc + 1) < 0) forbid_inlining(mb);
        if (is_invoke_bytecode(opcode)) {
            const Verdict verdict = judge_invocation(ee, mb, pc, depth);
            if (verdict == UNSAFE) return condemn(mb);
            all_safe &= verdict == SAFE;
        }
        const int64_t length = bytecode_length(mb->code, pc);
        if (length <= 0) return condemn(mb);
        pc += length;
    }
    return all_safe && acquit(mb);
}

bool check_security_manager_callees(ExecEnv *ee, methodblock *mb, const mlist *callees, int depth) {
    bool all_safe = true;
    for (const mlist *site = callees; site; site = site->next) {
        if (site->attr & CALL_VIRTUAL) return condemn(mb);
        methodblock *target = callee_mb(site);
        const Verdict verdict = target ? judge_callee(ee, mb, target, depth) : UNKNOWN;
        if (verdict == UNSAFE) return condemn(mb);
        all_safe &= verdict == SAFE;
    }
    return all_safe && acquit(mb);
}
