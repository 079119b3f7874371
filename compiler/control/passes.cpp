// The order of all passes.

#include "bytecode/bytecode.h"
#include "control/driver.h"
#include "dump/dump.h"
#include "memory/pool.h"
#include "quads/quads.h"
#include "regs/stack_regs.h"
#include "trace/trace.h"
#include "x86/generate.h"

static bool bytecode_to_blocks(Attempt &a) { return JITTraverseNativeCode(a.minfo, a.ee, 0) != 0; }

static bool simulate_operand_stack(Attempt &a) {
    dump_codeattr(a.minfo, trace_channel[TRACE_GEN]);
    debug_hook_pass_begin();
    if (stack_regalloc_driver(a.minfo) != 0) return a.failure = 0, false;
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

static constexpr Pass passes[] = {
    {"blocks", 1, bytecode_to_blocks}, {"stack", 3, simulate_operand_stack},
    {"depth", 3, measure_stacks},      {"quads", 3, blocks_to_quadruples},
    {"regions", 3, mark_regions},      {"listing", 3, list_quadruples},
    {"layout", 3, lay_out_rare_paths}, {"code", CODE_GENERATION, generate_code},
};

std::span<const Pass> compile_passes = passes;
