// What the operand-stack simulation records: trace entries, uses of locals, stack maps of invocations.
#pragma once

#include <cstdint>

struct cattr;

// Kinds of a word on the trace stack, and uses of a local. The numbers are shared; the letters are those of
// the register dumps.
enum LregBits : uint32_t {
    LREG_INT_TYPE = 0x1,             // i
    LREG_REF_TYPE = 0x2,             // r
    LREG_OBJ_TYPE = 0x4,             // o  created by new, or used as an object
    LREG_ARRAY_TYPE = 0x8,           // a  created as an array, or used as one
    LREG_S_TYPE = 0x10,              // s
    LREG_LONG1_TYPE = 0x20,          // l  lower word on the stack
    LREG_LONG2_TYPE = 0x40,          // h
    LREG_BYTE_TYPE = 0x80,           // B
    LREG_SHORT_TYPE = 0x100,         // S
    LREG_NOT_BOOLEAN = 0x200,        // may hold other values than 0 and 1
    LREG_FLOAT_TYPE = 0x400,         // f
    LREG_DOUBLE1_TYPE = 0x800,       // d
    LREG_DOUBLE2_TYPE = 0x1000,      // D
    LREG_DEREFERENCED = 0x00400000,  // since the last store of the reference in this block
    LREG_NONPEEL = 0x01000000,       // P
    LREG_DEF_OUTSIDE_LOOP = 0x04000000,
    LREG_NOCACHE = 0x08000000,  // N  never given a register
    LREG_READ = 0x10000000,     // R
    LREG_WRITTEN = 0x20000000,  // W
    LREG_FIRST_READ = 0x40000000,
    LREG_FIRST_WRITE = 0x80000000,
};
constexpr uint32_t LREG_INT_KINDS =
    LREG_INT_TYPE | LREG_REF_TYPE | LREG_LONG1_TYPE | LREG_LONG2_TYPE | LREG_BYTE_TYPE | LREG_SHORT_TYPE;
constexpr uint32_t LREG_FP_KINDS = LREG_FLOAT_TYPE | LREG_DOUBLE1_TYPE | LREG_DOUBLE2_TYPE;

// One word of the Java operand stack.
struct trace_entry {
    uint32_t attrib;    // its kind
    int32_t local_idx;  // local it was loaded from, value of a constant, else -1
    cattr **org_pc;     // slot of the record that pushed it, NO_ORG_PC when unknown
    uint32_t spare;
};
#define NO_ORG_PC (static_cast<cattr **>(nullptr))

// Use of one local in a block, loop, tile or the whole method.
struct local_entry {
    int32_t idx;  // local number in sorted tables
    uint32_t attrib;
    int32_t cnt;     // weighted uses
    int32_t fp_cnt;  // floating-point uses, while the operand stack is simulated
};

// The same in a block's compact list: a count, then that many pairs.
struct compact_local {
    int32_t idx;
    uint32_t attrib;
};
struct compact_locals {
    int32_t count;
    int32_t reserved;
    compact_local locals[1];
};

// A constant used in a block or loop; at most N_CONST_ENTRIES of them are kept.
struct const_entry {
    int32_t type;  // 1 int or null, 16 string, 32 long, 1024 float, 2048 double
    int32_t count;
    int32_t value;
    int32_t bbidx;
};
constexpr int N_CONST_ENTRIES = 4;

// ---- Stack map of an invocation or athrow (`Get_INVOKE_STACKMAP`), bottom of the stack first.
struct stackmap_info {
    uint8_t flags;    // bit 0: of a newly created object
    uint8_t kind;     // StackmapInfoKind
    uint16_t length;  // of a signature text
    union {
        void *data;     // class record, field record, signature text
        int32_t lower;  // int range; such a node ends its list
    };
    union {
        stackmap_info *next;
        int32_t upper;
    };
};
enum StackmapInfoKind : uint8_t { SMI_CLASS, SMI_FIELD, SMI_SIGNATURE, SMI_INT_RANGE };

struct stackmap_entry {
    stackmap_info *info;
    uint32_t attrib;
    cattr **org_pc;
};

struct stackmap {
    int32_t n_entries;
    int32_t reserved[2];
    stackmap_entry entries[1];
};

// ---- `dup_desc`: what a dup or swap moves. Byte 0 integer slots and byte 1 floating-point slots involved (0
// for swap), byte 2 kinds of the copied group, byte 3 kinds of the group it is inserted under.
enum DupKind { DUP_INT = 1, DUP_FLOAT, DUP_LONG, DUP_DOUBLE, DUP_REF };

static_assert(sizeof(trace_entry) == 16 && sizeof(local_entry) == 16 && sizeof(stackmap_info) == 12 &&
              sizeof(stackmap_entry) == 12);
