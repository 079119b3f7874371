// The frame of a compiled method, from the entries to the release before a return. Layout: ir/frame.h.
#pragma once

#include "ir/codegen.h"
#include "ir/frame.h"

// ---- Which registers the method saves; before each pass. The first assumes all four, the second saves what
// the first used, or all four when a call may leave the method by an exception that restores none.
void init_use_regs(inst_attr *ia);
int get_n_callee_saved(const inst_attr *ia);
int count_lvar_across_invocation(const inst_attr *ia);

// ---- Size and entries
int getFrameSizeWithoutLocals(const inst_attr *ia);  // what lies between return address and locals
int get_frame_size(const inst_attr *ia);             // with the locals
void align_method_entry_point(inst_attr *ia, const methodblock *mb, int glue_size);
// Glue for calls from the machine, entry of unpatched calls, frame, stack probes, monitor of a synchronized
// method. `glue_size` is measured in the first pass.
void gen_prologue(inst_attr *ia, int *glue_size);
int gen_invoker_entry_glue(inst_attr *ia, int pad_to);
// The integer argument words that travel in registers: their positions among all words. Gives their number.
int words_in_registers(const methodblock *mb, int positions[N_PASSED_INT_REG]);
int gen_backpatch_entry(inst_attr *ia);
int gen_frame_allocate(inst_attr *ia);

// ---- Return: the value in its place, record unlinked, monitor left; then these two and `ret`.
void gen_restore_csr(inst_attr *ia);
void gen_frame_release(inst_attr *ia);

void gen_save_csr(inst_attr *ia);

// ---- A frame that is built later than at the entry, where some path returns without one: late_frame.cpp
void choose_place_of_frame(inst_attr *ia);  // before the first pass
void build_frame_at_entry(inst_attr *ia);   // between the passes: it was missed
void gen_frame(inst_attr *ia);              // frame and stack probes, at the entry or in the blocks chosen
// In the first pass, for an access to the frame from code that runs without one: what it grows by at most
// should the frame stand before after all.
void miss_frame(inst_attr *ia, bool is_argument);
// While code of the block is emitted.
class CodeOfBlock {
  public:
    CodeOfBlock(inst_attr *ia, int bb);
    ~CodeOfBlock();
    CodeOfBlock(const CodeOfBlock &) = delete;
    CodeOfBlock &operator=(const CodeOfBlock &) = delete;

  private:
    inst_attr *ia;
    uint8_t used_before;
};

// ---- Monitor of a synchronized method
void monitorEnter(inst_attr *ia);
void monitorExit(inst_attr *ia, char returned);  // 'V', 'I' (references too), 'J', 'D' (float too)
