// The graph of a loop, or of a single block: what each operation computes. All that compute the same share a
// node.
//
//   build.cpp          operations become nodes
//   entry_pads.cpp     what leaves the loop
//   common_values.cpp  what is kept for later operations
//   write_back.cpp     the operations are written anew
//   dump.cpp           texts
//
// Only write_back.cpp changes the method. Those before it say what becomes of each operation:
//
//   n_replaced > 0   so many operations up to this one only make a value that is at hand: one load of the
//                    node's `cacheidx` takes their place
//   Is_cached_here   the operation stays; its result also goes to `cacheidx`
//   all others       stay as they are: branches, stores, calls, duplicates of operands
//
// The nodes of a `dag_pad` go to the end of the pad's block. Each becomes loads of its operands, a copy of
// `record`, and a store into `cacheidx`. Of an operand that is a leaf the record is copied, any other is
// loaded from its `cacheidx`.
//
// So nothing changes its place but what enters a pad, and the rules for that stand in one file: exceptions
// come in the order of the program, nothing is done that the program might not have come to, no class is
// initialised early, and loops that wait for another thread go on reading.
#pragma once

#include "graph/graph.h"
#include "ir/method.h"

// Data types of nodes. Those above 12 take two words.
enum DagType : int8_t {
    NO_dagtype = -1,
    OBJECT_dagtype = 0,
    FLOAT_dagtype = 1,
    INT_dagtype = 10,
    DOUBLE_dagtype = 13,
    LONG_dagtype = 14,
};

// Nodes that stand for no operation: the value of a local, or the contents of a kind of memory ...
constexpr int OPC_EXTSTORE = -4;     // ... as the graph is entered
constexpr int OPC_MERGEDSTORE = -5;  // ... where ways with different values meet

struct DAGnodeT;
struct DAGlistT {
    DAGnodeT *node;
    DAGlistT *next;
};

struct DAGnodeT {
    int32_t id;           // unique in its pool
    uint32_t attr;        // DNODE_
    int16_t opc;          // the operation's, or one of the two above
    DagType type;         // of the result
    int16_t nest;         // innermost loop level in which the value changes from round to round
    cattr *record;        // the operation that made it; null for the two above
    bbattribute *bbattr;  // where it is computed: the block of that operation ...
    int32_t bcidx;        // ... and its place there; -1 in an entry pad
    int32_t oprnd;     // what it gives a new value: a local, from `nlocals` on a kind of memory; -1: nothing
    int32_t nargs;     // operands
    DAGnodeT **args;   // the deepest on the operand stack first; null: a value from before the block
    DAGnodeT *memory;  // of a load: the contents that it reads
    DAGlistT *refs;    // nodes with this one among their operands, the newest first
    int32_t cacheidx;  // local with the value: the one stored to, else from `nlocals` on; -1: none
};

enum DnodeBits : uint32_t {
    DNODE_LEAF = 0x00000040,           // a constant, one node for all its loads
    DNODE_STORE = 0x00001000,          // gives `oprnd` a new value
    DNODE_ENTRYPAD = 0x00010000,       // computed in an entry pad
    DNODE_EXCEPTIONABLE = 0x04000000,  // may raise
    DNODE_PURE = 0x08000000,           // once is enough for all with these operands and this memory
};
inline bool Is_leaf_dnode(const DAGnodeT *n) { return n->attr & DNODE_LEAF; }
inline bool Is_store_dnode(const DAGnodeT *n) { return n->attr & DNODE_STORE; }
inline bool Is_entrypad_dnode(const DAGnodeT *n) { return n->attr & DNODE_ENTRYPAD; }
inline bool Is_exceptionable_dnode(const DAGnodeT *n) { return n->attr & DNODE_EXCEPTIONABLE; }
inline bool Is_pure_dnode(const DAGnodeT *n) { return n->attr & DNODE_PURE; }
inline DAGnodeT *a_arg_dnode(const DAGnodeT *n, int i) { return n->args[i]; }
inline int size_dnode(const DAGnodeT *n) { return n->type > 12 ? 2 : 1; }

// What becomes of an operation.
struct dag_operation {
    DAGnodeT *node;      // its result or its effect; null: it does nothing or moves operands about
    int32_t n_making;    // operations up to this one that only make the value; 0: others are among them
    int32_t n_replaced;  // those in whose place the node's `cacheidx` is loaded
};

struct dag_block {
    bbattribute *bb;
    dag_operation *code;                // by operation
    DAGnodeT **ini_table, **fin_table;  // by slot: its value at the block's entry and exit
};

// Code for the entry pad of a loop level.
struct dag_pad {
    bbattribute *bb;  // null: nothing may leave the level
    DAGlistT *code;   // from the last to the first
};

// The graph of one region. All of it lies in the method's pool `wsid_local`.
struct nodepool {
    methodinformation *minfo;
    const loopinformation *loop;  // null: the region is a single block
    dominators dominated;         // of a loop
    int32_t n_node;
    int32_t n_cattr;  // records that writing back takes; make room for twice as many, and test it before each
    int32_t n_replaced;  // operations that go; 0: nothing to write back
    int32_t nlocals;     // of the method; the locals of kept values follow
    int32_t n_cache;     // words of these. Each value has its own; those that never meet may share
    int32_t n_slots;     // locals, then kinds of memory
    uint32_t **changed;  // by loop level: the slots that get new values in it, a bit vector
    int32_t n_blocks;
    dag_block *blocks;       // each after those that lead to it, but for back edges
    dag_pad *pads;           // by loop level, the innermost first
    DAGlistT *nodes;         // all, the newest first
    DAGnodeT **entry_table;  // by slot: what it holds as the region is entered
};

inline bool Is_bbrange_np(const nodepool *np) { return !np->loop; }
inline bool Is_looprange_np(const nodepool *np) { return np->loop; }

// Whoever comes to this place has computed the node in the same round. Only within one loop level: a load in
// an inner loop may be waiting for another thread.
inline bool Is_at_hand(const nodepool *np, const DAGnodeT *n, const bbattribute *bb, int i) {
    if (n->bbattr == bb) return n->bcidx < i;
    return n->bbattr->nest_level == bb->nest_level && np->dominated.dominates(n->bbattr->bb_id, bb->bb_id);
}

// The operation at this place computes the node, and its value is kept.
inline bool Is_cached_here(const nodepool *np, const DAGnodeT *n, const bbattribute *bb, int i) {
    return n && n->bbattr == bb && n->bcidx == i && !Is_store_dnode(n) && n->cacheidx >= np->nlocals;
}

// Build the graph. False: the region holds something unusual and is to be left as it is.
bool gen_bbdag(methodinformation *minfo, nodepool *np, bbattribute *bb);
bool gen_looprange_dag(methodinformation *minfo, nodepool *np, const loopinformation *loop,
                       const dominators &dominated);

// Until here no operation is replaced, and there are no pads. What leaves the loop comes first.
void fill_entry_pads(nodepool *np);
void keep_common_values(nodepool *np);
// False: nothing was to be done, or the loop is too large. The method's locals grow by `n_cache` afterwards.
bool write_back(nodepool *np);

// ---- Texts, for traces. Nothing is written to a null stream.
void dump_dnode(const DAGnodeT *node, FILE *stream);  // one line, without its end
void dump_nodepool(const nodepool *np, FILE *stream);
