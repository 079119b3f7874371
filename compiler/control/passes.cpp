// The order of all passes.

#include "bytecode/bytecode.h"
#include "control/driver.h"
#include "dump/dump.h"
#include "inline/inline.h"
#include "memory/pool.h"
#include "quads/quads.h"
#include "slots/slots.h"
#include "trace/trace.h"
#include "sequences/generate.h"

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

static bool generate_code(Attempt &a) {
    debug_hook_pass_begin();
    if (!JITGenNativeCode_state(a.minfo)) return a.failure = 2, false;
    debug_hook_pass_end();
    return true;
}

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
    {"layout",   3,               lay_out_rare_paths},      // rare blocks go behind all others
    {"code",     CODE_GENERATION, generate_code},           // machine code
};
// clang-format on

std::span<const Pass> compile_passes = passes;
