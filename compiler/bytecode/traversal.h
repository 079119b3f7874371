// State of the walk that turns bytecode into operations, shared by the files that translate its parts.
#pragma once

#include "bytecode/front_end.h"
#include "ir/bytecodes.h"
#include "ir/method_status.h"

// A jump whose target's block does not exist yet: record `index` of block `bb`, or entry -bb of the jump
// table. Until it is resolved the place holds the target's bytecode offset.
struct forward_jump {
    int32_t bb;
    int32_t index;
};

struct traversal {
    methodinformation *minfo;
    methodblock *mb;
    ClassClass *cb;
    cp_item *cp;
    ExecEnv *ee;
    const uint8_t *code;
    code_scan scan;
    pc_entry *pc2bb;
    region_state regions;

    bbattribute *bb;  // the block being filled
    int32_t bb_no;
    int32_t idx;       // its next free record
    bool prefer_next;  // the next block is laid out behind its branch's target

    int32_t n_code;
    int32_t n_jmp_table;
    int32_t n_forward;
    forward_jump *forward;
    int32_t n_type_checks;
    bool values_move;  // some have a place behind all locals, as far behind as in the bytecode
    bool useless;      // so far only constants, loads and stores of locals
};

// The next record of the block, cleared but for opcode, type nibble and bytecode offset.
cattr *add_cattr(traversal &t, int pc, Opcode opc, int type = 0);

// The record's target is resolved once all blocks exist.
void add_forward_jump(traversal &t, int bb, int index);

// Translates the instruction at pc. Returns the bytes it took, those of instructions folded into it included;
// 0: the method cannot be compiled.
int translate(traversal &t, int pc);

// Those that name a constant-pool entry.
int translate_reference(traversal &t, int pc);
