// Operands of the quadruple form: memory class, type and marks of one value.
#pragma once

#include <cstdint>

enum MemClass : uint16_t {  // tag bits 0 to 3
    MC_NOT_USE = 0,
    MC_LOCAL = 1,        // data = local index; a two-word type takes index and index + 1
    MC_ARGUMENT = 2,     // data_pair: register number, slot
    MC_POS_LITERAL = 3,  // data = the value
    MC_NEG_LITERAL = 4,  // data = the negated value
    MC_IdxLITERAL = 5,   // the literal, or its address, is the record's imm32
    MC_IMM_LITERAL = 6,  // the same, made by constant folding
    MC_REGISTER = 7,
    MC_RETURN = 9,  // destination of the return operations
    MC_TEMPORARY = 10,
    MC_STACKTOP = 12,  // top of the x87 stack
};

enum QuadType : uint16_t {  // tag bits 4 to 7
    QTYPE_NONE,
    QTYPE_INT,
    QTYPE_OBJECT,
    QTYPE_LONG,
    QTYPE_DOUBLE,
    QTYPE_FLOAT,
    QTYPE_EADDR,  // address of an array element
    QTYPE_VMPTR,  // method table, method block, class
};

enum TagBits : uint16_t {
    TAG_MEMCLASS = 0x000F,
    TAG_TYPE = 0x00F0,
    TAG_LASTUSE = 0x0100,  // the local is dead after this operand
    TAG_CALLDOM = 0x0200,
    TAG_SINGLE_CHAIN = 0x0400,  // `chain` holds one reference itself
    TAG_MASK_VALID = 0x0800,    // reg_mask is meant
    TAG_FROM_MEMORY = 0x1000,   // may be taken directly from memory
    TAG_UNSIGNED = 0x2000,      // an int in place of a long: it has no sign
};

constexpr uint16_t quad_tag(MemClass memclass, QuadType type) { return memclass | type << 4; }
constexpr bool IS_2WORD(int type) { return type == QTYPE_LONG || type == QTYPE_DOUBLE; }
constexpr bool is_fp_type(int type) { return type == QTYPE_FLOAT || type == QTYPE_DOUBLE; }

constexpr int N_PASSED_INT_REG = 3;  // integer argument words of a call that travel in registers
constexpr int N_PASSED_FP_REG = 0;

struct unit {
    uint16_t tag;
    union {
        uint16_t data;
        struct {
            uint8_t first;   // register number of an argument word
            uint8_t second;  // its slot
        } data_pair;
    } d;
};

struct dunit {
    unit u;
    uint8_t reg_mask;  // bit n: register n of ir/registers.h; valid with TAG_MASK_VALID
    uint8_t reserved;
    int16_t next_use;  // distance to the next use of a local; MEANTIME_NONE, MEANTIME_FAR
    uint32_t chain;    // definitions (source) or uses (destination): one reference, or a list
};
constexpr int16_t MEANTIME_NONE = -100;
constexpr int16_t MEANTIME_FAR = 0x7FFF;

// One element of an operand list, in the order of the operation's arguments.
struct qoperand {
    dunit source;
    qoperand *next;
};

// A reference to a record: block << 0, position in the block << 16.
struct chain_node {
    uint16_t bb;
    uint16_t index;
    chain_node *next;
};

inline MemClass Get_memclass(const unit &u) { return static_cast<MemClass>(u.tag & TAG_MEMCLASS); }
inline QuadType Get_type(const unit &u) { return static_cast<QuadType>((u.tag & TAG_TYPE) >> 4); }
inline MemClass Get_memclass_dunit(const dunit *p) { return Get_memclass(p->u); }
inline QuadType Get_type_dunit(const dunit *p) { return Get_type(p->u); }
inline uint16_t tag_dunit(const dunit *p) { return p->u.tag; }
inline uint16_t data_dunit(const dunit *p) { return p->u.d.data; }
inline bool Get_lastuse_tag(uint16_t tag) { return tag & TAG_LASTUSE; }
inline bool is_local_dunit(const dunit *p) { return Get_memclass_dunit(p) == MC_LOCAL; }
inline bool is_literal(MemClass memclass) { return memclass >= MC_POS_LITERAL && memclass <= MC_IMM_LITERAL; }
inline bool is_literal(const dunit *p) { return is_literal(Get_memclass_dunit(p)); }

// The locals that an operand covers: none, one, or two for a long or double.
struct LocalWords {
    int first, n;
    int end() const { return first + n; }
    bool has(int local) const { return first <= local && local < end(); }
    bool overlap(LocalWords other) const { return first < other.end() && other.first < end(); }
};
struct LocalWordCounts {  // by memory class and type, for every pass asks again and again
    uint8_t of[256];
    constexpr LocalWordCounts() : of{} {
        for (int type = 0; type < 16; ++type) of[MC_LOCAL | type << 4] = 1 + IS_2WORD(type);
    }
};
inline constexpr LocalWordCounts local_word_counts;
inline LocalWords words_of(const unit &u) {
    const int n = local_word_counts.of[u.tag & (TAG_MEMCLASS | TAG_TYPE)];
    return {n ? u.d.data : 0, n};
}
inline LocalWords words_of(const dunit *p) { return words_of(p->u); }
// An operation cannot write one word of a source while it still reads the other.
inline bool overlap_shifted(LocalWords a, LocalWords b) { return a.first != b.first && a.overlap(b); }
// `b` reads what `a`, a local, holds.
inline bool is_same_value(const dunit *a, const dunit *b) {
    return is_local_dunit(b) && data_dunit(a) == data_dunit(b) &&
           is_fp_type(Get_type_dunit(a)) == is_fp_type(Get_type_dunit(b)) && words_of(a).n == words_of(b).n;
}

inline void set_memclass(unit &u, MemClass memclass) { u.tag = (u.tag & ~TAG_MEMCLASS) | memclass; }
inline void set_type(unit &u, QuadType type) { u.tag = (u.tag & ~TAG_TYPE) | type << 4; }

// Memory class and type; the marks stay.
inline void set_unit(unit &u, MemClass memclass, QuadType type, uint16_t data) {
    u.tag = (u.tag & ~(TAG_MEMCLASS | TAG_TYPE)) | quad_tag(memclass, type);
    u.d.data = data;
}
inline void clear_unit(unit &u) { set_unit(u, MC_NOT_USE, QTYPE_NONE, 0xFFFF); }

static_assert(sizeof(unit) == 4 && sizeof(dunit) == 12 && sizeof(qoperand) == 16);
