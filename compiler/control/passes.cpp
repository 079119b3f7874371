// The order of all passes.

#include "bytecode/bytecode.h"
#include "control/driver.h"

static bool bytecode_to_blocks(Attempt &a) { return JITTraverseNativeCode(a.minfo, a.ee, 0) != 0; }

static constexpr Pass passes[] = {
    {"blocks", 1, bytecode_to_blocks},
};

std::span<const Pass> compile_passes = passes;
