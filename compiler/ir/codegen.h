// What code generation knows while it emits a method.
//
// `inst_attr` is the context that every emitter takes first. One serves both passes: the first counts bytes,
// the second writes them. Its base is the current state of the registers, a `reg_info`; saving a state copies
// it.
#pragma once

#include "ir/method.h"
#include "ir/registers.h"
#include "memory/committed_code.h"
#include "memory/pool.h"

struct sp_entry;   // change of esp, newest first: x86/x86.h
struct cs_record;  // below

// ---- A table that grows. Records are found by their index; their addresses change.
template <typename T>
struct GrowingTable {
    wpc *pool;
    T *records;
    int n;  // in use
    int room;

    T &operator[](int i) { return records[i]; }
    T *begin() { return records; }
    T *end() { return records + n; }
    T &add() {  // cleared
        if (n == room) {
            room = room ? 2 * room : 64;
            T *larger = wmem_new<T>(pool, room);
            if (n) std::memcpy(larger, records, n * sizeof(T));
            records = larger;
        }
        return records[n++] = T{};
    }
};

// ================ Operands

// An operand as the code sequences see it, and what a register holds.
struct op_desc {
    char kind;            // OP_KIND_, 0 = vacant
    char type;            // OP_TYPE_, 0 = vacant
    int16_t trace_index;  // 'S': its position on the Java operand stack, which is also its frame slot
    int32_t value;        // local, operand-stack index, constant or its address, register; -1 = vacant
    const dunit *origin;  // the quadruple operand it was made from, with last use and wished registers; or 0
};
enum OpKind : char {
    OP_KIND_LOCAL = 'L',
    OP_KIND_STACK = 'S',
    OP_KIND_CONST = 'C',        // `value` is the constant
    OP_KIND_CONST_ADDR = 'X',   // `value` is the address of the constant
    OP_KIND_CONST_TABLE = 'Y',  // the same, but the constant is copied to the method's data table
    OP_KIND_REGISTER = 'R',     // a bare work value
};
enum OpType : char {
    OP_TYPE_INT = 'I',    // int or reference
    OP_TYPE_LONG1 = '1',  // halves of a long, of kinds other than 'L': in locals each half is of type 'I'
    OP_TYPE_LONG2 = '2',
    OP_TYPE_FLOAT = 'F',
    OP_TYPE_DOUBLE = 'D',
};
constexpr op_desc VACANT_OP = {0, 0, 0, -1, nullptr};

inline bool is_op_local(const op_desc &o) { return o.kind == OP_KIND_LOCAL; }
inline bool is_op_ST(const op_desc &o) { return o.kind == OP_KIND_STACK; }
inline bool is_op_register(const op_desc &o) { return o.kind == OP_KIND_REGISTER; }
inline bool is_op_const(const op_desc &o) { return o.kind == OP_KIND_CONST; }
inline bool is_op_immediate(const op_desc &o) {
    return o.kind == OP_KIND_CONST || o.kind == OP_KIND_CONST_ADDR || o.kind == OP_KIND_CONST_TABLE;
}
inline bool is_op_vacant(const op_desc &o) { return o.kind == 0; }
inline bool is_op_float(const op_desc &o) { return o.type == OP_TYPE_FLOAT; }
inline bool is_op_double(const op_desc &o) { return o.type == OP_TYPE_DOUBLE; }
inline bool is_op_fp_kind(const op_desc &o) { return is_op_float(o) || is_op_double(o); }
inline bool is_op_int_kind(const op_desc &o) {
    return o.type == OP_TYPE_INT || o.type == OP_TYPE_LONG1 || o.type == OP_TYPE_LONG2;
}
inline bool is_same_op(const op_desc &a, const op_desc &b) {
    return a.value == b.value && a.kind == b.kind && a.type == b.type;
}

// A memory operand of an x86 instruction or, once loaded, the register that holds its value.
struct memop {
    char opm_type;       // OPM_
    char opm_type_high;  // of a long local's high word
    uint8_t size;        // OperandSize of the value
    bool is_signed;      // of a byte or word
    bool folded;         // a field, static or array element read by the operation that uses it
    uint8_t type;        // QuadType of the value
    int32_t breg;        // base register, or an absolute address; ESP: a slot of this frame
    int32_t ireg;        // index register, 0 = none
    int32_t scale;       // 0, 1, 2, 4, 8
    int32_t offset;
    int32_t offset_high;  // of a long local's high word
    int32_t reg;          // OPM_REGISTER: encoder register or x87 position
    int32_t reg_high;
    uint32_t mem_class;  // MemClassBits of the access
    op_desc src1, src2;  // what base and index were made from
    uint32_t shared;     // registers that were held before: whoever holds them releases them
    cattr *def;          // the folded definition
};
enum MemopType : char { OPM_MEMORY = 'M', OPM_REGISTER = 'R', OPM_IMMEDIATE = 'I' };
inline bool is_opm_memory(const memop &m) { return m.opm_type == OPM_MEMORY; }
inline bool is_opm_register(const memop &m) { return m.opm_type == OPM_REGISTER; }
constexpr uint32_t ADDRESS_PATCHED_LATER = 0xDEADBEEF;  // stands for an address in the data table
constexpr uint32_t TARGET_PATCHED_LATER = 0xCAFEBABE;   // stands for a jump or call displacement

// ================ State of the registers

// Masks, bit i for integer register i or x87 slot i. All but U mean something with in_use only.
struct reg_status {
    uint32_t U;       // got a record since the block began
    uint32_t in_use;  // holds a tracked record
    uint32_t hot;     // held by a code sequence: never displaced, stored, invalidated or reassigned
    uint32_t valid;   // holds the operand's current value
    uint32_t dirty;   // differs from the operand's home; always set for an operand-stack entry
    uint32_t r;       // a constant loaded for reading
};
constexpr int N_STATUS_MASKS = 6;
static_assert(sizeof(reg_status) == 4 * N_STATUS_MASKS);
using packed_status = uint16_t;  // of one register: bit k is its bit of mask k
enum PackedStatus : packed_status {
    PS_U = 0x01,
    PS_IN_USE = 0x02,
    PS_HOT = 0x04,
    PS_VALID = 0x08,
    PS_DIRTY = 0x10,
    PS_R = 0x20,
};

// The x87 stack is a window of absolute positions: position p is live when bottom <= p < top, keeps its
// record in slot p mod 8 and is ST(top - 1 - p).
struct reg_info {
    op_desc curr_int_reg[NUMBER_OF_INT_WORK_REG];
    op_desc curr_fp_reg[NUMBER_OF_FP_WORK_REG];
    reg_status curr_int_reg_status, curr_fp_reg_status;
    // the assignment at the entry of the region
    op_desc init_int_reg[NUMBER_OF_INT_WORK_REG];
    reg_status init_int_reg_status;

    int32_t N_FP_CACHE_REG;  // positions at the bottom of the window; not 0 only with the bottom at 0
    int32_t hw_fp_stack_top;
    int32_t hw_fp_stack_bottom;

    int32_t INT_STACK_TOP;  // heights of the operand stacks
    int32_t FP_STACK_TOP;
    int32_t TRACE_STACK_TOP;  // of the Java operand stack in words, the next free spill slot; -1 = no state

    local_entry *INT_LOCAL_TBL;  // of the loop or tile, the most used first
    int32_t N_INT_LOCAL;
};

// ================ Jumps, throws, linkage

// A jump to a block, or a block's address in code or data, that is written when all blocks have their place.
struct patch_record {
    uint8_t *cp;     // behind the field to patch
    int32_t destbb;  // block, or n_bb + i for edge stub i
    uintptr_t base;  // first pass: bytes counted at the jump's end. Second pass: what the displacement counts
                     // from; another value than cp: the field receives the address itself
    bool is_short;   // decided between the passes
    bool is_needless;  // likewise: it would lead to where it ends
};

// The code of an edge that lies apart from both its blocks, behind the last one: it brings the registers from
// `state` into the target's entry state and jumps there.
struct edge_stub {
    int32_t from;
    int32_t to;
    struct reg_info *state;
    int16_t sp_offset;  // current_sp_offset on the edge
    uintptr_t address;  // first pass: bytes counted at its start
};

// What a stack trace says of code.
struct code_place {
    const inline_scope *scope;
    int32_t line;  // entry of the method's line table, -1: before the first
    bool operator==(const code_place &) const = default;
};

// The map of lines while it grows, see x86/line_map.h.
struct line_map {
    uint32_t first, size;  // bytecode of the line at CP; none: to be looked up
    int32_t access_line;   // of what may fault at CP
    struct run {
        uint32_t end;  // code offset
        int32_t line;
    } written, last;
    GrowingTable<uint8_t> bytes;  // up to `written`
};

// What the stub of a failed run-time test hands to the raiser.
struct throw_parameter {
    bool is_register;  // an encoder register as it was at the test; else a constant
    int32_t value;
    bool operator==(const throw_parameter &) const = default;
};

// A stub that raises an exception.
struct throw_stub {
    uint32_t code;  // ExceptionCode
    throw_parameter parameter;
    int32_t sp_offset;  // current_sp_offset at the test
    code_place place;   // of the test
    bool operator==(const throw_stub &) const = default;
};

// A run-time test whose failing branch leads there.
struct throw_record {
    uintptr_t patch;  // first pass: bytes counted at the jump's end. Second pass: address of its displacement
    throw_stub stub;
    bool is_short;  // decided by the first pass
};

// ================ Scheduling

// Memory class of an access: what the scheduler compares to decide whether two accesses may be exchanged.
enum MemClassBits : uint32_t {
    Mem_Write_OP = 0x1,
    MEM_KIND = 0x1E,
    MEM_FRAME = 0x02,               // slot of this frame; two slots conflict when they overlap
    MEM_FIELD = 0x08,               // field, static or constant data
    MEM_ELEMENT = 0x10,             // array element; all conflict
    MEM_LOCAL_VAR = 0x40,           // with MEM_FRAME: a local rather than an operand-stack slot
    MEM_ALU = 0x80,                 // read or written by an arithmetic instruction
    MEM_NONE = 0x100,               // no memory access
    MEM_WRITE_IN_TRY = 0x01000000,  // ordered against every other write: a handler may read it
    MEM_MAY_FAULT =
        0x10000000,             // ordered against its like and against visible writes; keeps its place to esp
    MEM_FIXED = 0x20000000,     // the instruction stays behind everything before it
    MEM_VOLATILE = 0x40000000,  // keeps its place among all accesses outside the frame

    LOCAL_LOAD = MEM_FRAME | MEM_LOCAL_VAR,
    LOCAL_STORE = LOCAL_LOAD | Mem_Write_OP,
    STACK_LOAD = MEM_FRAME,
    STACK_STORE = MEM_FRAME | Mem_Write_OP,
    CONST_LOAD = MEM_FIELD,
    FIELD_LOAD = MEM_FIELD,
    FIELD_STORE = MEM_FIELD | Mem_Write_OP,
    ELEMENT_LOAD = MEM_ELEMENT,
    ELEMENT_STORE = MEM_ELEMENT | Mem_Write_OP,
};

// Which pipes or decoders take an instruction.
enum PairingClass : uint32_t {
    i386_PIPE_NONE = 0,
    i386_PIPE_UV = 1,
    i386_PIPE_PU = 2,
    i386_PIPE_PV = 3,
    i386_SIMPLE_DECODE = 0x10000,
};

constexpr int LISTING_TEXT = 128;

// One instruction on its way through the scheduling buffer.
struct cs_record {
    uint32_t rd_dreg;  // registers read as data
    uint32_t rd_areg;  // registers read for the address
    uint32_t wt_reg;
    uint32_t use_ALU;    // PairingClass
    uint32_t latency;    // stages for which the written registers stay reserved
    uint32_t mem_class;  // 0 = the record is empty
    int32_t Mofst;       // place of the access within its kind
    uint32_t width;      // bytes accessed
    uint32_t len;
    uint8_t code[32];
    int32_t patch_pos;  // bytes from the end of the code back to a displacement that a throw record waits for
    int32_t throw_index;     // that throw record, -1 = none
    sp_entry *sp_node;       // change of esp that waits for the instruction's place, or 0
    int32_t line;            // with MEM_MAY_FAULT
    int32_t count;           // number of the instruction since the buffer was empty
    char *text;              // its listing, LISTING_TEXT bytes; null when nobody reads it
    const cattr *operation;  // whose code begins here, for the MAP channel; or 0
};

constexpr int CS_STAGES = 8;
constexpr int CS_SLOTS = 3;  // Pentium: U and V. Pentium Pro: decoders 0 to 2
struct cs_ctrl {
    int32_t start_index;  // ring index of the oldest stage
    int32_t n_entry;      // stages in use
    int32_t inst_count;
    uint32_t reserve_regs[CS_STAGES];  // registers whose values are not ready in the stage
    uint8_t *native_code;              // where the next finished stage is written
    cs_record *slots[CS_STAGES][CS_SLOTS];
    cs_record *input;  // the record that the next instruction is described in
    cs_record pool[CS_STAGES * CS_SLOTS + 1];
};

// ================ The context

// The part that knows the processor.
struct instgenattribute_md {
    GrowingTable<throw_record> throws;
    int32_t n_throws;     // used in this pass
    int32_t throws_done;  // records before this one have their stub
    uint8_t *code_start;  // second pass
    sp_entry *sp_list;    // newest first
    code_place place;     // of the code at CP
    line_map lines;
    GrowingTable<scope_map::entry> scopes;

    uint8_t USE_REGS;            // registers that the pass has used so far
    uint8_t callee_saved;        // registers that the frame saves ...
    uint8_t n_callee_saved;      // ... and their number
    uint8_t n_regs_for_passing;  // 3 to 7
    uint8_t n_int_reg_pass;      // integer argument words of this method
    bool only_reg_pass;          // all its arguments arrive in registers

    int16_t current_sp_offset;  // esp less its value at method entry; at most 4

    bool frame_is_late;     // blocks build it, not the prologue: x86/late_frame.cpp
    bool touches_at_entry;  // ... but the prologue makes sure that there is room
    bool without_frame;     // the code at CP runs before it is built
    bool frame_is_missed;   // such code has used more than it may
};

struct local_spill {
    uint16_t slot;   // new number, between the passes
    uint16_t count;  // weighted uses of the frame slot; saturates
};

struct inst_attr : reg_info {
    uint32_t flags;   // CG_
    uint32_t flags2;  // free to the emitters
    int pass;         // 1 counts, 2 writes
    FILE *listing;    // of this pass; null: nobody reads one
    uint8_t *CP;      // where the next instruction goes; in the first pass a scratch area, and does not move
    uint8_t scratch[16];
    int32_t byte_count;  // first pass

    methodblock *mb;
    methodinformation *minfo;
    bbattribute **BB_tbl;
    int32_t current_bb;    // 0: prologue and trailing sections
    int32_t codeattr_idx;  // position of the operation in its block
    wpc *pool;             // work tables; lives for both passes

    GrowingTable<patch_record> patches;
    int32_t next_patch;  // second pass: the record of the next jump
    GrowingTable<edge_stub> links;
    uintptr_t *bb_address;  // of each block. First pass: bytes counted at its start
    int32_t *bb_bytes;      // of each block, as the first pass counted them
    struct cs_ctrl *cs_ctrl;

    bool *fp_entry_is_double;  // `maxstack` entries. Where blocks end, the operand stacks are empty
    local_spill *spill_table;  // by local
    int32_t n_spilled_locals;  // locals with a frame slot, arguments included; second pass
    uint16_t *next_use;        // by local; 0 without next-use tracking
    uint16_t *last_access;     // the operation that `next_use` counts from; block's entry: 0
    uint8_t *lost;             // by local, in debug builds: its value was dropped, nobody may read it
    uint32_t flags_of;         // in debug builds: registers whose value the processor's flags tell

    // out-of-line code that waits for its section, newest first; each list belongs to its emitter
    struct direct_call *direct_calls;
    struct receiver_call *virtualobject_calls;
    struct class_cache_site *class_cache_sites;
    struct store_check_site *store_check_sites;
    struct new_object_site *new_object_sites;
    struct monitor_site *monitor_sites;
    struct resolve_site *resolve_sites;
    struct guarded_call *guarded_calls;
    struct invalid_fop_site *invalid_fop_sites;
    struct datatable_entry *datatable;
    const struct linked_table *linked_tables;
    uint32_t *data_cells;       // words that the method's code changes, see x86/data_table.h
    int32_t n_data_cells;       // first pass: counted so far; second pass: not given out yet
    int32_t out_of_line_bytes;  // first pass: what the sections will add

    instgenattribute_md md;
};

enum CodegenFlags : uint32_t {
    CG_SCHEDULING_SCOPE = 0x1,  // instructions go through the scheduling buffer
    CG_NOT_SCHEDULED = 0x10,    // no scheduling in this pass
    CG_FP_SPILL_4 = 0x4000,     // size of the frame's floating-point spill area
    CG_FP_SPILL_8 = 0x8000,
};

inline bool is_CS_scope(const inst_attr *ia) { return ia->flags & CG_SCHEDULING_SCOPE; }
inline bool is_scheduled(const inst_attr *ia) { return !(ia->flags & CG_NOT_SCHEDULED); }
inline bool is_EMIT_GENINST(const inst_attr *ia) { return ia->pass != 1; }
inline int current_sp_offset_ia_md(const inst_attr *ia) { return ia->md.current_sp_offset; }
inline int N_FREE_HW_FP_STACK(const inst_attr *ia) {
    return NUMBER_OF_FP_WORK_REG - (ia->hw_fp_stack_top - ia->hw_fp_stack_bottom);
}
inline bool IS_FULL_HW_FP_STACK(const inst_attr *ia) { return N_FREE_HW_FP_STACK(ia) == 0; }
inline bool IS_EMPTY_HW_FP_STACK(const inst_attr *ia) {
    return ia->hw_fp_stack_top == ia->hw_fp_stack_bottom;
}
// x87 register of a position, and back.
inline int st_f86(const inst_attr *ia, int position) { return ia->hw_fp_stack_top - 1 - position; }

// ---- Prints to the channels of the method that `ia` generates code for; silent in the pass that only
// counts, unless VORL_DEBUGPASS asks for it
inline bool is_silent(const inst_attr *ia) { return ia->pass == 1 && debug_pass > 1; }
inline void begin_pass(inst_attr *ia, int pass) {
    ia->pass = pass;
    ia->listing = is_silent(ia) ? nullptr : ia->minfo->code_file;
}

PRINTS_IF_OPEN(3, 4) inline void print_file_ia(const inst_attr *ia, FILE *stream, const char *format, ...) {
    if (stream && !is_silent(ia)) print_to_open(stream, format, __builtin_va_arg_pack());
}
PRINTS_IF_OPEN(2, 3) inline void print_debugfile_ia(const inst_attr *ia, const char *format, ...) {
    print_file_ia(ia, ia->minfo ? ia->minfo->debug_file : trace_channel[TRACE_DEBUG], format,
                  __builtin_va_arg_pack());
}
PRINTS_IF_OPEN(2, 3) inline void print_codefile_ia(const inst_attr *ia, const char *format, ...) {
    if (ia->listing) print_to_open(ia->listing, format, __builtin_va_arg_pack());
}
PRINTS_IF_OPEN(2, 3) inline void print_genfile_ia(const inst_attr *ia, const char *format, ...) {
    print_file_ia(ia, ia->minfo ? ia->minfo->gen_file : trace_channel[TRACE_GEN], format,
                  __builtin_va_arg_pack());
}
PRINTS_IF_OPEN(2, 3) inline void print_mapfile_ia(const inst_attr *ia, const char *format, ...) {
    print_file_ia(ia, ia->minfo ? ia->minfo->map_file : trace_channel[TRACE_MAP], format,
                  __builtin_va_arg_pack());
}
