// Pass 2 as a whole: the steps in their order, and what is known of the method afterwards.

#include <string>

#include "control/driver.h"
#include "dump/dump.h"
#include "graph/graph.h"
#include "inline/inline.h"
#include "ir/method_status.h"
#include "loops/loops.h"
#include "values/values.h"
#include "trace/trace.h"

static int order_blocks(methodinformation *m) { return put_blocks_in_order(m), 1; }

static int join_blocks(methodinformation *m) {
    int joined;
    if (bb_straightening(m, 0, &joined)) return 0;
    if (joined) put_blocks_in_order(m);
    return 1;
}

static void run_steps(methodinformation *m) {
    check_break_at(m->mb, GENCODE_OPTDRV_1);
    const auto has_loops = [m](OptionA switched_off) { return m->n_loops > 0 && !is_set(m, switched_off); };
    const Steps run{m, 1};

    // Pass 1 has seen loops in the bytecode, not in the graph.
    if (m->n_loops > 0) run(17, "order of blocks", order_blocks(m));
    run(15, "tail recursion", convert_tail_recursion(m));
    run(6, "inlining", inline_calls(m));
    check_break_at(m->mb, GENCODE_OPTDRV_2 | GENCODE_OPTDRV_3);
    if (has_loops(A_NDUPLPCNTR)) run(9, "loop controller duplication", dup_loop_controllers(m));
    if (has_loops(A_NBBMERGE)) run(11, "block merging", join_blocks(m));
    while (has_loops(A_NDUPLPCNTR) && unroll_short_loops(m))  // a loop around them may be one now
        run(9, "short loops", join_blocks(m));
    if (!is_set(m, A_NNOTRED)) run(12, "not chains", reduce_not_chains(m));
    if (has_loops(A_NCOMMONING)) run(12, "loop optimization", loop_optimization(m));
    if (!is_set(m, A_NDATAFLOW)) run(14, "known values", use_known_values(m));
    if (is_set(m, B_LOOPCOMMONING) && has_loops(A_NLOOPCOMMONING)) run(12, "loop commoning", common_loops(m));
    if (has_loops(A_NLOOPCOMMONING)) run(12, "first rounds", split_first_rounds(m));

    m->method_attrib |= MATTR_STACK_CHAINS_INVALID | MATTR_NO_NULLCHECKED;
    m->method_attrib &= ~MATTR_MANY_LOCALS;
    if (m->nlocals > 32) m->method_attrib |= MATTR_MANY_LOCALS;
}

// ---- May callers take the method in?

static bool is_too_large(const methodinformation *m) { return m->n_code >= 128 || m->n_bb >= 16; }

// What follows from the method alone. Callers weigh size and place of the call themselves.
static void decide_inlining(const methodinformation *m) {
    methodblock *mb = m->mb;
    const bool has_no_body = mb->fb.access & (ACC_NATIVE | ACC_ABSTRACT);
    if (has_no_body || mb->exception_table_length > 0 || mb->args_size > m->nlocals) forbid_inlining(mb);
    if (Is_inline_disable_mb(mb)) return;
    mb->compile_status &= ~MBSTATUS_INLINABLE;
    if (!is_too_large(m) && m->n_loops == 0) mb->compile_status |= MBSTATUS_INLINABLE;
    if (m->n_invoke == m->n_invoke_rec) mb->compile_status |= MBSTATUS_INVOKE_ONLY_ITSELF;
}

// ---- Traces

template <typename... Values>
static void print_both(const methodinformation *m, const char *format, Values... values) {
    print_debugfile_minfo(m, format, values...);
    print_file_minfo(m, m->il_file, format, values...);
}

static void dump_both_forms(const methodinformation *m, FILE *stream) {
    dump_minfo(m, stream);
    dump_codeattr(m, stream);
}

static void print_start(const methodinformation *m) {
    if (!m->il_file && !m->debug_file) return;
    const fieldblock &fb = m->mb->fb;
    const std::string edge(10, '#'),
        line = Is_inline_analysis_minfo(m) ? edge + std::string(100, '-') + edge : std::string(120, '#');
    print_file_minfo(m, m->il_file, "%s%s\n########## %s %s {%s}\n%s\n",
                     Is_inline_analysis_minfo(m) ? "\n\n" : "", line.c_str(), fb.name, fb.signature,
                     fb.clazz->name, line.c_str());
    print_both(m, "\n##### ENTRY: gencode_optimization (%s %s {%s}) #####\n", fb.name, fb.signature,
               fb.clazz->name);
    print_both(m, "    reset size:\n        maxstack : %5d -> %5d\n        nlocals  : %5d -> %5d\n\n",
               m->maxstack, m->mb->maxstack, m->nlocals, m->mb->nlocals);
    dump_both_forms(m, m->il_file);
}

static void print_result(const methodinformation *m) {
    if (!m->il_file && !m->debug_file) return;
    const fieldblock &fb = m->mb->fb;
    print_debugfile_minfo(m, "\n---------- result of gencode optimization (%s %s {%s}) ----------\n", fb.name,
                          fb.signature, fb.clazz->name);
    for (FILE *stream : {m->il_file, m->debug_file}) {
        if (!stream) continue;
        dump_both_forms(m, stream);
        print_file(stream,
                   "\n\n    final size:\n        maxstack       : %5d\n        nlocals        : %5d\n"
                   "        compile_status : ",
                   m->maxstack, m->nlocals);
        dump_compile_status(m->mb, stream);
        print_file(stream, "\n##### EXIT: optimization_driver (%s %s {%s}) #####\n", fb.name, fb.signature,
                   fb.clazz->name);
    }
}

int gencode_optimization(methodinformation *minfo) {
    check_break_at(minfo->mb, GENCODE_OPTDRV_4);
    jit_assert(minfo->maxstack >= minfo->mb->maxstack && minfo->nlocals >= minfo->mb->nlocals);
    print_start(minfo);
    try {
        run_steps(minfo);
    } catch (const StepFailed &failed) {
        print_genfile_minfo(minfo, "fail_pos=%d\n", failed.number);
        print_debugfile_minfo(minfo, "\n????? Fail to bytecode optimization ?????\n\n");
        return 0;
    }
    decide_inlining(minfo);
    // A callee's returns become jumps.
    const bool wanted = !is_set(minfo, B_NSHRINKWRAP) && !Is_inline_analysis_minfo(minfo);
    if (wanted && !step(minfo, "common returns", copy_common_returns(minfo))) return 0;
    print_result(minfo);
    return 1;
}
