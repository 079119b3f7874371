// What the files of the operand-stack simulation share.
#pragma once

#include <algorithm>

#include "ir/method.h"
#include "memory/pool.h"
#include "trace/trace.h"

// The state of one block's run. A word of the Java stack has an entry on the trace stack; an int or reference
// takes one integer slot, a long two, a float or double one floating-point slot.
struct StackSim {
    methodinformation *minfo;
    bbattribute *bb;
    int bbidx;
    int trace, ints, fps;        // how many entries and slots are in use
    trace_entry *image;          // `maxstack` entries
    uint8_t *doubles;            // floating-point slots that hold a double at some time
    local_entry *block_locals;   // null when the method keeps no tables for its blocks
    local_entry *method_locals;  // null in a method without an operand stack
    bool is_string_class;        // the code belongs to java/lang/String
};

// Kinds of values: I int, A reference, N new object, Y new array, J long, F float, D double. `org` is the
// place of the record that pushes.
void sim_push(StackSim &sim, char kind, cattr **org, int local_idx = -1);
void sim_pop(StackSim &sim, char kind);
void sim_pop_words(StackSim &sim, int n);
void sim_empty(StackSim &sim);
void sim_set_depth(StackSim &sim, int trace, int ints, int fps);

inline trace_entry *sim_at_depth(StackSim &sim, int depth) { return &sim.image[sim.trace - depth]; }
inline bool is_reference(const trace_entry *e) { return e->attrib & LREG_REF_TYPE; }

// Runs one block. The counters hold the state at its start, and at its end when it returns. 0: done, 1:
// failed.
int stack_trace_bb(methodinformation *minfo, bbattribute **bb_table, int bbidx, int *trace, int *ints,
                   int *fps, uint8_t *doubles, trace_entry *image);

// ---- simulation.cpp: the state in which a block starts
void hand_on_state(const methodinformation *minfo, bbattribute *to, const trace_entry *image, int trace,
                   int ints, int fps);

// ---- duplicates.cpp
void sim_duplicate(StackSim &sim, cattr *c, int copied, int under);  // words
void sim_swap(StackSim &sim, cattr *c);
void sim_popn(StackSim &sim, cattr **slot);

// ---- local_uses.cpp
enum LocalAccess { ACCESS_READ = 1, ACCESS_WRITE = 2, ACCESS_BOTH = 3 };
void note_local(StackSim &sim, int local, char kind, LocalAccess access, int weight = 1);
void note_reference_store(StackSim &sim, int local, uint32_t kind);
void note_store(StackSim &sim, const cattr *c, int local, int words);  // before the store's own access
void note_boolean_store(StackSim &sim, int local, const trace_entry *value);
void note_constant(StackSim &sim, int type, int value);
int put_const_table(const methodinformation *minfo, int n, const_entry *table, int type, int value,
                    int weight, int bbidx);
enum HandleUse { HANDLE_ELEMENT, HANDLE_ARRAY, HANDLE_FIELD };
void note_handle(StackSim &sim, cattr *c, int depth,
                 HandleUse use);  // the reference at that depth is dereferenced
void note_dereference(StackSim &sim, cattr *c, trace_entry *reference);
int handle_local(StackSim &sim, trace_entry *reference);  // local it was loaded from in this block, or -1

// ---- array_types.cpp
void find_array_types(methodinformation *minfo);  // of the method's locals
void note_array_type(methodinformation *minfo, const bbattribute *bb, stackmap_entry *entry);

// ---- call_maps.cpp. 0: done, 1: failed.
int make_invoke_stackmap(methodinformation *minfo, const bbattribute *bb, cattr **slot,
                         const trace_entry *image, int depth);
stackmap *resize_stackmap(methodinformation *minfo, cattr **slot, int n);
void dump_stackmap(const methodinformation *minfo, cattr **slot);
int Flush_Trace_Stack(methodinformation *minfo, const trace_entry *image, int trace, int ints, int fps,
                      cattr **slot);

// ---- subroutines.cpp
int simulate_jsr(StackSim &sim, cattr **slot);  // the return address has been pushed

// ---- split_locals.cpp
int regenerate_locals_tbl(methodinformation *minfo);
