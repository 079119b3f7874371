// The solver of dataflow problems, and the sets it works on.
//
// A pass describes its problem in an `EqnT` and keeps one `FlowT` per block. It calls, in this order: Alloc,
// Init, Dump, Solve, Dump, Final. What a flow holds comes in four flavours:
//
//   B  a set of up to 32 members, in the word itself
//   V  a larger set, a vector of words in `wsid_local`
//   R  for each variable a sorted list of references to operations
//   I  a 16-bit value for each local
//
// `nbits` chooses between B and V; a pass that offers both supplies both.
#pragma once

#include "ir/local_set.h"

using Ref = chain_node;

struct FlowT {
    uintptr_t in, out, gen, kill;
    // ---- forward problems
    uint32_t visited;  // `in` has been written
    bool is_done;      // ... but not since the block was last looked at
};

struct EqnT;
// `index` is the number of flow records, for an equation the block. An equation gives 1 when the block's set
// has changed; the results of solve and final are not read.
using FlowRoutine = int (*)(methodinformation *, void *pass, FlowT *, int index, EqnT *);

struct FlowRoutines {
    FlowRoutine init, solve, equation, final;
};

struct EqnT {
    uint32_t nbits;       // members (B, V), variables (R), locals (I)
    uint16_t iter_count;  // of Iterate_Backward_I
    FlowRoutines B, V, R, I;
};

// ---- Contents of the flows. 1: done; 0: larger than the analysis may get, the pass gives up.
int Alloc_DataFlow_V(methodinformation *, void *pass, FlowT *, int count, const uint32_t *nbits);
int Alloc_DataFlow_R(methodinformation *, void *pass, FlowT *, int count, const uint32_t *nbits);
int Alloc_DataFlow_I(methodinformation *, void *pass, FlowT *, int count, const uint32_t *nlocals, int init);

int Init_DataFlow_BV(methodinformation *, void *pass, FlowT *, int count, EqnT *);
int Solve_DataFlow_BV(methodinformation *, void *pass, FlowT *, int count, EqnT *);
int Final_DataFlow_BV(methodinformation *, void *pass, FlowT *, int count, EqnT *);
void Dump_DataFlow_BV(methodinformation *, void *pass, const FlowT *, int count, const uint32_t *nbits);
void Dump_DataFlow_R(methodinformation *, void *pass, const FlowT *, int count, const uint32_t *nbits);
void Dump_DataFlow_I(methodinformation *, void *pass, const FlowT *, int count, const uint32_t *nlocals);

// ---- For the slots of an `EqnT`. Solvers visit the method's depth-first list, then each subroutine's. Sets
// of both flavours have the same routines.
int Iterate_Backward(methodinformation *, void *pass, FlowT *, int count, EqnT *);
int Iterate_Forward(methodinformation *, void *pass, FlowT *, int count, EqnT *);
int Iterate_Forward_R(methodinformation *, void *pass, FlowT *, int count, EqnT *);
int Iterate_Backward_I(methodinformation *, void *pass, FlowT *, int count, EqnT *);  // iter_count sweeps
int Equation_Backward_And(methodinformation *, void *pass, FlowT *, int bb, EqnT *);
// A block that ends in a jsr takes `jsr_live` of `pass`, a dfq_attr, for its `out`.
int Equation_Backward_Or(methodinformation *, void *pass, FlowT *, int bb, EqnT *);
int Equation_Forward_And(methodinformation *, void *pass, FlowT *, int bb, EqnT *);

// For the init routine of a forward problem: member 0 holds at the entry of block 1. What the init routine
// gave the blocks that the method or a handler enters counts as one of their predecessors.
void NullCheck_Init_This(methodinformation *, void *pass, FlowT *, int count, EqnT *);

// ---- Lists of references: one head for each variable, each list ascending and without duplicates.
void Insert_Ref(methodinformation *, Ref **lists, int variable, uint16_t bb, uint16_t position);
void Union_RefLists(methodinformation *, Ref **to, Ref *const *from, int count);
void Copy_RefLists(methodinformation *, Ref **to, Ref *const *from, int count);
void Copy_RefList(methodinformation *, Ref **to, Ref *const *from, int variable);
int Equal_RefLists(Ref *const *a, Ref *const *b, int count);
int Equal_UD_Chain(const uint32_t *a, const uint32_t *b, bool a_is_single, bool b_is_single);
