// The list of a method's calls, and which of them may disappear.
//
// What is decided here is only what the call itself forbids; the planner weighs the rest. Only methods that
// can never be inlined are marked for good.

#include <cstdlib>
#include <cstring>

#include "bytecode/bytecode.h"
#include "hierarchy/hierarchy.h"
#include "inline/callees.h"
#include "inline/inliner.h"
#include "machine/link_vector.h"
#include "memory/pool.h"
#include "trace/trace.h"

constexpr int LONGEST_CALLEE = 512;  // bytes of bytecode

inlining_limits inlining_limit = {4, 10, 4, 128};

void init_inlining_limits() {
    const struct {
        const char *variable;
        int *limit;
    } limits[] = {{"VORL_INLINEDEPTH", &inlining_limit.inline_depth},
                  {"VORL_EMPTYDEPTH", &inlining_limit.empty_depth},
                  {"VORL_SMCDEPTH", &inlining_limit.security_depth},
                  {"VORL_SMCBCSIZE", &inlining_limit.security_size}};
    for (const auto &row : limits) {
        const char *text = std::getenv(row.variable);
        const int value = text ? std::atoi(text) : 0;
        if (value > 0) *row.limit = value;
    }
}

// ================ Eligibility

// Marks by the kind of the call alone.
static uint32_t marks_by_kind(const methodinformation *minfo, methodblock *callee, const cattr *invoke) {
    const ClassClass *cb = callee->fb.clazz;
    switch (Get_INVOKE_OP(invoke)) {
        case INVOKE_OP_STATIC:
        case INVOKE_OP_STATIC_QUICK:
            return CALL_INLINABLE | CALL_STATIC;
        case INVOKE_OP_NONVIRTUAL_QUICK:
        case INVOKE_OP_SUPER_QUICK:
            return CALL_INLINABLE;
        case INVOKE_OP_VIRTUAL:
        case INVOKE_OP_VIRTUAL_QUICK_W:
            break;
        default:
            return 0;
    }
    const bool is_visible = !(callee->fb.access & (ACC_PRIVATE | ACC_PROTECTED)) || cb == minfo->mb->fb.clazz;
    if (option_word_a & A_NVINLINING || callee->fb.access & (ACC_NATIVE | ACC_ABSTRACT) ||
        callee->code_length > LONGEST_CALLEE || !is_visible || !check_not_inline_table(callee))
        return 0;
    const bool has_one_target = option_word_b & B_NCHA || IsDirectBind(minfo, callee) == callee;
    return has_one_target ? CALL_INLINABLE | CALL_VIRTUAL : 0;
}

static bool may_be_inlined(const methodinformation *minfo, methodblock *callee, int depth) {
    const ClassClass *cb = callee->fb.clazz, *caller_cb = minfo->mb->fb.clazz;
    const int access = callee->fb.access;
    const bool is_self = callee == minfo->mb;
    return !(minfo->option_a & A_NINLINING) && !Is_attr_minfo(minfo, MATTR_NO_OPTIMIZE) &&
           !(option_word_a & A_NINLININGWOREC && !is_self) && !(access & ACC_PRIVATE && cb != caller_cb) &&
           !(access & ACC_PROTECTED && !is_superclass_of(cb, caller_cb)) &&
           (depth < inlining_limit.inline_depth || callee->compile_status & MBSTATUS_INLINABLE_DIRECTLY) &&
           callee->code_length <= LONGEST_CALLEE && !(access & (ACC_NATIVE | ACC_ABSTRACT)) &&
           callee->exception_table_length == 0 &&
           !(option_word_a & A_NSYNCINLINING && access & ACC_SYNCHRONIZED) && check_not_inline_table(callee);
}

static bool is_expanded(const methodinformation *minfo, const cattr *invoke, methodblock *callee) {
    trivial_body body;
    return !(minfo->option_b & B_NTRIVINLINING) && Get_INVOKE_OP(invoke) < INVOKE_OP_VIRTUAL &&
           !(callee->fb.access & ACC_SYNCHRONIZED) &&
           check_triv_method_inline(vm.current_ee(), callee, &body);
}

// How a callee whose body is a line or two is pasted in.
static uint32_t direct_marks(ExecEnv *ee, methodblock *callee) {
    constexpr int SMALL = 6;
    if (callee->compile_status & MBSTATUS_NOT_DIRECTLY) return 0;
    if (!(callee->compile_status & MBSTATUS_INLINABLE_DIRECTLY) &&
        (callee->code_length > SMALL || !check_empty_method(ee, callee)))
        return 0;
    callee->compile_status |= MBSTATUS_SECURITY_SAFE;
    if (callee->compile_status & MBSTATUS_USELESS)
        return option_word_b & B_NEMPTYINLINING ? 0 : CALL_EMPTY | CALL_DIRECT;
    return option_word_a & A_NDINSINLINING ? 0 : uint32_t{CALL_DIRECT};
}

static void check_invoke_inlinable(const methodinformation *minfo, cattr *invoke, mlist *site, int depth) {
    methodblock *callee = callee_mb(site);
    if (callee == minfo->mb) {
        site->attr |= CALL_SELF;
        callee->compile_status |= MBSTATUS_RECURSIVE;
    }
    if (!callee || Is_inline_disable_mb(callee)) {
        if (Get_INVOKE_OP(invoke) <= INVOKE_OP_STATIC_QUICK) site->attr |= CALL_STATIC;
        return;
    }
    site->attr |= marks_by_kind(minfo, callee, invoke);
    if (!(site->attr & CALL_INLINABLE)) return;
    if (!may_be_inlined(minfo, callee, depth)) {
        site->attr &= ~CALL_INLINING_MARKS;
        return;
    }
    if (callee->fb.access & ACC_SYNCHRONIZED) site->attr |= CALL_SYNCHRONIZED;
    if (callee == minfo->mb) return;
    if (is_expanded(minfo, invoke, callee)) {
        invoke->attr |= CATTR_TRIVIAL_CALLEE;
        site->attr = (site->attr & ~CALL_INLINING_MARKS) | CALL_TRIVIAL;
        callee->compile_status |= MBSTATUS_INLINABLE | MBSTATUS_SECURITY_SAFE;
    } else if (!(site->attr & CALL_VIRTUAL)) {
        site->attr |= direct_marks(vm.current_ee(), callee);
    }
}

// ================ Lists

// Making an Integer has no effect besides, even when nobody has resolved the class yet.
static void check_integer_init_invoke(cattr *invoke, const member_names &names) {
    if (!std::strcmp(names.class_name, "java/lang/Integer") && !std::strcmp(names.name, "<init>") &&
        !std::strcmp(names.signature, "(I)V"))
        invoke->attr |= CATTR_INTEGER_INIT;
}

static void add_callee_mlist(methodinformation *minfo, bbattribute *bb, int bcidx, const mlist &site) {
    auto *node = wmem_new<mlist>(minfo->wsid);
    *node = site;
    node->next = minfo->callee_list;
    node->bb = bb;
    node->bcidx = bcidx;
    bb->attr |= BBATTR_CALL_SITE;
    bb->n_inlinable += Is_inlinable_mlist(node);
    minfo->callee_list = node;
}

// What is left to the interpreter must not be compiled as a part of its callers either.
static bool is_excluded(const methodblock *callee) {
    return (sub_option == SUBOPT_NINLINED || sub_option == SUBOPT_OFF) &&
           match_skip_stop_method(callee->fb.clazz->name, callee->fb.name);
}

void find_call_sites(methodinformation *minfo, int depth) {
    minfo->callee_list = nullptr;
    if (minfo->option_a & A_NINLINING || minfo->maxstack > MOST_STACK) return;
    ExecEnv *ee = vm.current_ee();
    for (bbattribute *bb : reachable_blocks(minfo)) {
        for (int i = 0; i < bb->n_code; ++i) {
            cattr *c = bb->code[i];
            if (!Is_invoke_cattr(c)) continue;
            mlist site{};
            if (Is_UnResolve(c)) {
                const member_names names = get_memberref_names(bb->mb->fb.clazz, ee, Get_INVOKE_INDEX(c));
                site.attr = CALL_UNRESOLVED;
                site.signature = names.signature;
                check_integer_init_invoke(c, names);
            } else {
                site.attr = CALL_TO_METHOD;
                site.mb = static_cast<methodblock *>(c->resolved);
                if (is_excluded(site.mb)) continue;
                if (is_interface(site.mb->fb.clazz)) site.attr |= CALL_INTERFACE, site.intf_mb = site.mb;
            }
            check_invoke_inlinable(minfo, c, &site, depth);
            add_callee_mlist(minfo, bb, i, site);
        }
    }
}

void add_caller_minfo(methodinformation *caller, methodinformation *callee, bbattribute *bb, int bcidx) {
    const mlist *site = callee->caller_list;
    while (site && site->minfo != caller) site = site->next;
    if (!site) {
        auto *node = wmem_new<mlist>(callee->wsid);
        node->next = callee->caller_list;
        node->attr = CALL_TO_ANALYSED;
        node->minfo = caller;
        node->bb = bb;
        node->bcidx = bcidx;
        callee->caller_list = node;
    }
    if (!caller->il_file) return;
    const fieldblock &fb = callee->mb->fb;
    print_file_minfo(caller, caller->il_file, "IIIII P  : %s %s {%s} (ref=%d) :", fb.name, fb.signature,
                     fb.clazz->name, callee->n_reference);
    for (site = callee->caller_list; site; site = site->next) {
        const fieldblock &by = site->minfo->mb->fb;
        print_file_minfo(caller, caller->il_file, " [%s %s {%s}],", by.name, by.signature, by.clazz->name);
    }
    print_file_minfo(caller, caller->il_file, "\n");
}
