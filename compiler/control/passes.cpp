// The order of all passes.

#include "bytecode/bytecode.h"
#include "control/driver.h"
#include "memory/pool.h"
#include "quads/quads.h"
#include "regs/stack_regs.h"

static bool bytecode_to_blocks(Attempt &a) { return JITTraverseNativeCode(a.minfo, a.ee, 0) != 0; }

static bool simulate_operand_stack(Attempt &a) {
    if (stack_regalloc_driver(a.minfo) != 0) return a.failure = 0, false;
    wmem_reset(a.minfo->wsid_local);
    return true;
}

static bool blocks_to_quadruples(Attempt &a) { return Q_optimization_driver(a.minfo, &a.failure) == 0; }

static constexpr Pass passes[] = {
    {"blocks", 1, bytecode_to_blocks}, {"stack", 3, simulate_operand_stack},
    {"depth", 3, measure_stacks},      {"quads", 3, blocks_to_quadruples},
    {"regions", 3, mark_regions},      {"layout", 3, lay_out_rare_paths},
};

std::span<const Pass> compile_passes = passes;
