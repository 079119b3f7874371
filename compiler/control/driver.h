// One attempt at one level.
#pragma once

#include <span>

#include "control/control.h"
#include "dump/dump.h"
#include "quads/quads.h"

struct Attempt {
    methodinformation *minfo;
    ExecEnv *ee;
    int level;  // 2: everything; 1: no optimiser, no inlining; 0: all that options can switch off is off
    int failure = -1;  // a pass that fails may say at which of its steps
};

struct Pass {
    const char *name;
    int number;              // as counted in traces
    bool (*run)(Attempt &);  // false: failed
    bool only_optimizing = false;
};
constexpr int CODE_GENERATION = 4;

// The passes in their order. Tests put their own list here.
extern std::span<const Pass> compile_passes;

enum AttemptResult { ATTEMPT_DONE = 0, ATTEMPT_FAILED = 1 };

// Compiles `minfo->mb`. Leaves code range, entry and invoker in the compile frame. May throw
// AttemptAbandoned.
AttemptResult JITGenNativeCode(methodinformation *minfo, int level, void *rejit);

// ---- Steps of an optimiser
struct StepFailed {
    int number;  // as traces know the step
};
// `run(15, "copies", pass(m))`: what the step has left is dumped and checked. One that failed ends the
// optimiser.
struct Steps {
    methodinformation *minfo;
    int done;  // what its passes give unless they have failed
    void operator()(int number, const char *title, int result) const {
        if (step(minfo, title, result) != done) stop(number);
    }
    [[noreturn]] static void stop(int number);
};

// ---- passes.cpp
// Pass 2, for the optimised level. Leaves the stack form, and on the method block whether callers may take
// the method in. 1: done, 0: failed.
int gencode_optimization(methodinformation *minfo);
// The quadruple phase. Needs `stack_regalloc_driver`, and the deepest stacks in `max_int_stack` and
// `max_fp_stack`. Leaves the form that quads/quads.h describes and empties `wsid_local`. 0: done; 1: failed,
// `*failure` names the step.
int Q_optimization_driver(methodinformation *minfo, int *failure);

// ---- driver.cpp
void set_options(methodinformation *minfo, int level);  // what this method gets at this level
void log_channels(methodinformation *minfo);  // the method's copies of the channels: open when it is traced

// ---- steps.cpp
bool measure_stacks(Attempt &a);  // the deepest operand stacks of the method
bool mark_regions(Attempt &a);    // tells loops and tiles what their blocks hold
// Steps over the stack form. 1: done, 0: failed.
int order_blocks(methodinformation *minfo);
int join_blocks(methodinformation *minfo);
// Steps over quadruples. 0: done, 1: failed.
int straighten(methodinformation *minfo);
int follow_graph(methodinformation *minfo, dfq_attr *dfq);          // a new order after DFQ_CFG_CHANGED
int compact_tables(methodinformation *minfo, int first, int last);  // of the locals of these blocks
bool has_joined_blocks(const methodinformation *minfo);

// ---- rejit.cpp
void create_rejit_info(methodinformation *minfo, void *rejit);
void commit_rejit_info(methodinformation *minfo);
