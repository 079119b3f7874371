// The order of all passes. Two of them have steps of their own, listed below.

#include "bytecode/bytecode.h"
#include "control/driver.h"
#include "dump/dump.h"
#include "graph/graph.h"
#include "inline/inline.h"
#include "loops/loops.h"
#include "memory/pool.h"
#include "quads/chains/chains.h"
#include "quads/quads.h"
#include "regs/regs.h"
#include "sequences/generate.h"
#include "slots/slots.h"
#include "trace/trace.h"
#include "values/values.h"

static bool bytecode_to_blocks(Attempt &), list_calls(Attempt &), optimize_blocks(Attempt &),
    simulate_operand_stack(Attempt &), expand_operations(Attempt &), blocks_to_quadruples(Attempt &),
    list_quadruples(Attempt &), lay_out_blocks(Attempt &), generate_code(Attempt &);

// clang-format off
static constexpr Pass passes[] = {
    {"blocks",   1,               bytecode_to_blocks},      // bytecode becomes blocks of operations in stack form
    {"calls",    2,               list_calls},              // calls that may disappear; trivial ones are marked
    {"optimize", 2,               optimize_blocks, true},   // inlining, loops, analyses of the stack form
    {"stack",    3,               simulate_operand_stack},  // every word of the operand stack gets a place
    {"expand",   3,               expand_operations},       // checks, argument copies, dispatch become operations
    {"depth",    3,               measure_stacks},          // the deepest operand stacks
    {"quads",    3,               blocks_to_quadruples},    // explicit operands, and the passes over them
    {"regions",  3,               mark_regions},            // loops and tiles learn what their blocks hold
    {"listing",  3,               list_quadruples},
    {"layout",   3,               lay_out_blocks},          // rare blocks, and what stands in for null, go behind
    {"code",     CODE_GENERATION, generate_code},           // machine code
};
// clang-format on

std::span<const Pass> compile_passes = passes;

// ---- Pass 2: steps over the stack form

static void run_block_steps(methodinformation *m) {
    check_break_at(m->mb, GENCODE_OPTDRV_1);
    const auto has_loops = [m](OptionA switched_off) { return m->n_loops > 0 && !is_set(m, switched_off); };
    const Steps run{m, 1};

    // Pass 1 has seen loops in the bytecode, not in the graph, and lists subroutines without a call.
    if (m->n_loops > 0 || m->n_jsr_entry > 0 || m->contents & CONTENTS_SWITCH_BACK)
        run(17, "order of blocks", order_blocks(m));
    run(15, "tail recursion", convert_tail_recursion(m));
    run(6, "inlining", inline_calls(m));
    check_break_at(m->mb, GENCODE_OPTDRV_2 | GENCODE_OPTDRV_3);
    if (has_loops(A_NDUPLPCNTR)) run(9, "loop controller duplication", dup_loop_controllers(m));
    if (has_loops(A_NBBMERGE)) run(11, "block merging", join_blocks(m));
    // A loop around short ones may be one then.
    while (has_loops(A_NDUPLPCNTR) && has_loops(A_NBBMERGE) && unroll_short_loops(m))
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

int gencode_optimization(methodinformation *minfo) {
    check_break_at(minfo->mb, GENCODE_OPTDRV_4);
    jit_assert(minfo->maxstack >= minfo->mb->maxstack && minfo->nlocals >= minfo->mb->nlocals);
    print_optimizer_start(minfo);
    try {
        run_block_steps(minfo);
    } catch (const StepFailed &failed) {
        print_genfile_minfo(minfo, "fail_pos=%d\n", failed.number);
        print_debugfile_minfo(minfo, "\n????? Fail to bytecode optimization ?????\n\n");
        return 0;
    }
    decide_inlining(minfo);
    // A callee's returns become jumps.
    const bool wanted = !is_set(minfo, B_NSHRINKWRAP) && !Is_inline_analysis_minfo(minfo);
    if (wanted && !step(minfo, "common returns", copy_common_returns(minfo))) return 0;
    print_optimizer_result(minfo);
    return 1;
}

// ---- Pass 3: steps over quadruples

// A value whose computation was replaced by another's often makes the next ones equal.
static void find_common_values(const Steps &run, methodinformation *m, dfq_attr *dfq, int rounds) {
    for (; rounds > 0; --rounds) {
        run(13, "order", follow_graph(m, dfq));
        run(18, "null checks", dataflow_Q_nullcheck(m, dfq));
        run(19, "common values", dataflow_Q_commoning(m, dfq));
        if (!(dfq->flags & DFQ_COMMONED)) break;
        run(20, "copies", dataflow_Q_copypropa(m, dfq, false));
    }
}

// What a loop has added is a constant then, or computed before the loops around it: they may only count now.
static void compute_counts(const Steps &run, methodinformation *m, dfq_attr *dfq) {
    for (;;) {
        dfq->flags &= ~DFQ_COMMONED;
        step(m, "counting loops", drop_counting_loops(m, dfq));
        if (!(dfq->flags & DFQ_COMMONED)) break;
        run(20, "copies", dataflow_Q_copypropa(m, dfq, false));
        find_common_values(run, m, dfq, 3);
    }
}

static bool wants_chains(const methodinformation *m) {
    return !Is_attr_minfo(m, MATTR_NO_OPTIMIZE) && !is_set(m, A_NDATAFLOW) && is_set(m, B_QUD_DU) &&
           !is_set(m, B_NQUD_DU);
}

// Level 2 alone. The phase goes on without the steps that have no number.
static void optimize_quads(const Steps &run, methodinformation *m, dfq_attr *dfq) {
    dfq->flags |= DFQ_NULLCHECKS;
    run(15, "copies", dataflow_Q_copypropa(m, dfq, true));
    run(16, "dead stores", dataflow_Q_deadstore(m, dfq));
    run(17, "local objects", keep_local_objects(m, dfq));
    if (dfq->flags & DFQ_LOCAL_OBJECTS) {
        run(17, "copies", dataflow_Q_copypropa(m, dfq, false));
        run(17, "dead stores", dataflow_Q_deadstore(m, dfq));
    }
    step(m, "known ways", take_known_ways(m, dfq));
    step(m, "monitors", dataflow_Q_syncopt(m, dfq));
    remove_nops(m);
    const bool does_loops = !is_set(m, B_NLOPT2);
    if (does_loops) step(m, "rare calls", leave_loops_for_calls(m, dfq));
    step(m, "texts", keep_texts(m, dfq));
    find_common_values(run, m, dfq, m->n_loops > 0 ? 2 : 1);
    dfq->flags &= ~DFQ_NULLCHECKS;
    if (does_loops) compute_counts(run, m, dfq);
    if (does_loops) run(22, "loop versions", version_loops(m, dfq));
    if (dfq->flags & DFQ_NULLCHECKS) find_common_values(run, m, dfq, 1);  // there are some
    step(m, "neighbours", join_neighbour_checks(m, dfq));
    step(m, "moved elements", drop_type_tests(m, dfq));
    step(m, "quotients", share_quotients(m));
    const bool narrows = !wants_chains(m);  // they don't know who reads one word of a long
    if (narrows) step(m, "narrow compares", narrow_compares(m, dfq));
    if (dfq->flags & DFQ_DEAD_STORES) run(21, "dead stores", dataflow_Q_deadstore(m, dfq));
    if (narrows) step(m, "widened ints", take_widened_ints(m, dfq));
    if (narrows) step(m, "narrow longs", narrow_longs(m, dfq));
    remove_nops(m);
    print_debugfile_minfo(m, "===== Result of removing nops =====\n");
    dump_codeattr_unremoved(m, m->debug_file);
    step(m, "null exceptions", dataflow_Q_propagate_null_exception(m, dfq));
    if (skip_empty_blocks(m)) order_blocks_anew(m, dfq);
}

static void run_quad_steps(methodinformation *m, dfq_attr *dfq) {
    const Steps run{m, 0};
    run(11, "quadruples", generate_quadruple(m));
    m->method_attrib |= MATTR_CHAINS_STALE;
    if (!is_set(m, A_NBBSTRAIGHTENING)) run(12, "straightening", straighten(m));
    if (has_joined_blocks(m)) dfq->flags |= DFQ_CFG_CHANGED;
    run(13, "order", follow_graph(m, dfq));

    if (!Is_attr_minfo(m, MATTR_NO_OPTIMIZE)) optimize_quads(run, m, dfq);

    const bool chains = wants_chains(m);
    if (chains) {
        build_chains(m);
        step(m, "useless operations", drop_useless(m));
    }

    if (!Is_attr_minfo(m, MATTR_NO_OPTIMIZE)) step(m, "late monitors", put_off_monitors(m));
    m->method_attrib &= ~MATTR_NO_LIVEVAR;
    // A method too large for the analysis goes on without it.
    step(m, "live locals", dataflow_Q_livevar(m, dfq));
    step(m, "local copies", remove_local_copies(m));
    step(m, "ranges of doubles", keep_doubles_in_range(m));
    step(m, "folded loads", fold_loads(m));
    if (chains) {
        build_chains(m);
        step(m, "register wishes", pass_register_wishes(m));
    }
    run(27, "throw paths", dataflow_athrow(m, dfq));
    m->method_attrib |= MATTR_ATHROW_DONE;
    run(30, "tables of locals", Generate_Q_Lvar_Tbl(m));
    run(31, "table of the method", compact_tables(m, 0, 0));
    run(32, "tables of blocks", compact_tables(m, 1, m->n_bb - 2));
    m->method_attrib |= MATTR_NO_MEANTIME;
    if (!chains) return;
    m->method_attrib &= ~MATTR_NO_MEANTIME;
    run(28, "next uses", dataflow_Q_meantime(m, dfq));
    step(m, "call dominance", dataflow_Q_calldom(m, dfq));
}

int Q_optimization_driver(methodinformation *minfo, int *failure) {
    dfq_attr dfq{};
    try {
        run_quad_steps(minfo, &dfq);
    } catch (const StepFailed &failed) {
        *failure = failed.number;
        minfo->method_attrib &= ~MATTR_QUADRUPLE;
        return 1;
    }
    wmem_reset(minfo->wsid_local);
    dump_minfo(minfo, minfo->gen_file);
    dump_codeattr(minfo, minfo->gen_file);
    debug_hook_pass_end();
    return 0;
}

// ---- Each pass

static bool bytecode_to_blocks(Attempt &a) { return JITTraverseNativeCode(a.minfo, a.ee, 0) != 0; }

static bool list_calls(Attempt &a) {
    find_call_sites(a.minfo, 0);
    dump_call_tree(a.minfo, a.minfo->il_file);
    return true;
}

static bool optimize_blocks(Attempt &a) { return gencode_optimization(a.minfo) != 0; }

static bool simulate_operand_stack(Attempt &a) {
    dump_codeattr(a.minfo, trace_channel[TRACE_GEN]);
    debug_hook_pass_begin();
    if (stack_regalloc_driver(a.minfo) != 0) return a.failure = 0, false;
    return true;
}

static bool expand_operations(Attempt &a) {
    if (Bytecode_Transformation(a.minfo) != 0) return a.failure = 0, false;
    wmem_reset(a.minfo->wsid_local);
    return true;
}

static bool blocks_to_quadruples(Attempt &a) { return Q_optimization_driver(a.minfo, &a.failure) == 0; }

static bool list_quadruples(Attempt &a) {
    static constexpr char banner[] = "===== JUST BEFORE CODE GENERATION =====\n";
    print_file_minfo(a.minfo, a.minfo->il_file, "%s", banner);
    dump_minfo(a.minfo, a.minfo->il_file);
    dump_codeattr(a.minfo, a.minfo->il_file);
    print_debugfile("%s", banner);
    dump_codeattr(a.minfo, trace_channel[TRACE_DEBUG]);
    return true;
}

static bool lay_out_blocks(Attempt &a) { return lay_out_rare_paths(a.minfo), true; }

static bool generate_code(Attempt &a) {
    debug_hook_pass_begin();
    if (!JITGenNativeCode_state(a.minfo)) return a.failure = 2, false;
    debug_hook_pass_end();
    return true;
}
