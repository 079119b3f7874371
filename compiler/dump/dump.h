// Prints and checks the intermediate form.
//
// Everything here only reads. Nothing is written when the stream is null or the thread-name filter refuses
// the thread; `dump_minfo` and the listings then do nothing at all.
//
//   line.cpp      one operation, one line: place, quadruple operands, end of line
//   texts.cpp     the text of each operation
//   listings.cpp  all operations of a method; bit vectors, renumbering
//   method.cpp    the method's record, blocks, order, loops, subroutines
//   inlining.cpp  calls, the plan of the inliner; compile_status.cpp what is known of a method
//   check.cpp     the form's invariants
//   step.cpp      all of this after a step of an optimiser
//   faults.cpp    faults for tests
#pragma once

#include <cstdio>

#include "ir/method.h"

// ---- One line. `in_block` and `in_method` are the numbers printed for the operation, `attr` the block's
// attribute word. `is_pre`: the control-flow graph does not exist yet.
void dump_one_codeattr(const methodinformation *minfo, FILE *stream, int bb, int in_block, int in_method,
                       uint32_t attr, const cp_item *cp, cattr *const *slot, bool is_pre);
// Text of a quadruple operand, in a buffer of the calling thread.
const char *unit_text(const methodinformation *minfo, const cattr *c, const dunit *operand);

const char *compare_sign(int compare_kind);  // "==" ...; ".???." beyond JMP_GE
const char *operator_name(int subop);
char array_type_letter(int type);
char *java_string_to_cstring(const Object *string, char *buffer, int capacity);  // low bytes, cut to fit
int code_count_before_bb(const methodinformation *minfo, int bb);

// ---- Listings
void dump_codeattr(const methodinformation *minfo, FILE *stream);
void dump_codeattr_unremoved(const methodinformation *minfo, FILE *stream);  // without removed quadruples
void dump_codeattr_ud_du(const methodinformation *minfo, FILE *stream);      // with the chains
void dump_codeattr_pre(FILE *stream, const methodinformation *minfo, const cp_item *cp);
void dump_bb_renumbering_table(const methodinformation *minfo, int n_new, FILE *stream);
void dump_bv(const uint32_t *bits, int n, FILE *stream);

// ---- The method
void dump_minfo(const methodinformation *minfo, FILE *stream);  // all of the following
void dump_bb_table(bbattribute *const *table, int n, const methodinformation *minfo, FILE *stream);
void dump_dfs_list(const methodinformation *minfo, FILE *stream);
void dump_loop_table(loopinformation *const *table, int n, const methodinformation *minfo, FILE *stream);

// Names of the bits of the method block's compile-status word, each with a blank behind it.
void dump_compile_status(const methodblock *mb, FILE *stream);

// ---- Calls and inlining
void dump_mlist_node(const mlist *site, bool detail, FILE *stream);
void dump_mlist(const mlist *first, FILE *stream);
void dump_inline_plan(const dins *first, FILE *stream);
void dump_call_tree(const methodinformation *minfo, FILE *stream);  // the method with its direct callees

// ---- Invariants; a broken one fails an assertion
void check_ncode_minfo(const methodinformation *minfo);  // n_code is the sum over the reachable blocks
void check_lvar_index(const methodinformation *minfo);   // every local lies below nlocals
void check_bb_table(const methodinformation *minfo);     // entry, exit, successors, loops
// The quadruple form as quads/quads.h describes it, with all of the above but `check_lvar_index`.
void check_quadruples(const methodinformation *minfo);

// ---- After each step of an optimiser, of both forms
// Prints the method to its IL channel, under the title. Debug builds check the form and inject faults. Gives
// `result` back, whatever it means: an injected failure turns it round.
//
//     step(minfo, "quotients", share_quotients(minfo));
int finish_step(methodinformation *minfo, const char *title, int result);
inline int step(methodinformation *minfo, const char *title, int result) {
#if !KESTR_DEBUG
    if (!minfo->il_file) return result;
#endif
    return finish_step(minfo, title, result);
}
// Before and after the steps over the stack form.
void print_optimizer_start(const methodinformation *minfo);
void print_optimizer_result(const methodinformation *minfo);

// VORL_INJECT, in debug builds: NAME:LEVEL:WAY, several with commas. NAME is a pass of control/passes.cpp or
// the title of a step, with _ for each blank in it. WAY is fail (false is the answer), throw, or memory.
// "all": each method meets about one fault.
bool survives_injected_fault(const methodinformation *minfo, const char *step, int level);

// ---- Stop points for a debugger
void debug_hook_pass_begin();
void debug_hook_pass_end();

// The step that was taken, on the method's IL channel, and its blocks. `format` takes name, signature and
// class.
void trace_blocks(const methodinformation *minfo, const char *format);
