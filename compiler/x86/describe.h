// How the functions of x86/emit.h hand an instruction to the scheduler. Private to them.
#pragma once

#include "ir/processor.h"
#include "trace/trace.h"
#include "x86/emit.h"
#include "x86/line_map.h"

// What an instruction reads and writes.
struct Needs {
    uint32_t rd_dreg;
    uint32_t rd_areg;
    uint32_t wt_reg;
    uint32_t latency;
    uint32_t use_ALU;
    uint32_t mem_class = MEM_NONE;
    int32_t place = 0;  // of the access within its kind
    uint32_t width = 0;
};

// Latency on a Pentium Pro and on the others.
inline uint32_t latency(uint32_t pentium_pro, uint32_t others) {
    return processor_type == PENTIUM_PRO ? pentium_pro : others;
}

inline uint32_t address_regs(uint32_t base, int index, int scale) {
    return (base > EDI ? 0 : reg_mask(base)) | (scale ? reg_mask(index) : 0);
}

// Slots of the frame are told apart by their distance from the return address, since esp moves; all else by
// the displacement or the address.
inline int32_t access_place(const inst_attr *ia, uint32_t base, int disp) {
    return base > EDI ? int32_t(base) : base == ESP ? disp + current_sp_offset_ia_md(ia) : disp;
}

// Accesses that keep their place to esp: those that may fault, and slots of the operand stack, which may lie
// where esp is about to go.
inline uint32_t ordered_to_esp(uint32_t mem_class) {
    const bool operand_stack = (mem_class & (MEM_LOCAL_VAR | MEM_FRAME)) == MEM_FRAME;
    return operand_stack || (mem_class & MEM_MAY_FAULT) ? uint32_t{RM_ESP} : 0;
}

void describe(inst_attr *ia, int length, const Needs &needs);

// Encodes at once, or into the scheduler's input record with a description.
template <typename Encode>
int emit(inst_attr *ia, const Needs &needs, Encode encode) {
#if KESTR_DEBUG
    ia->flags_of = needs.wt_reg & RM_FLAGS ? needs.wt_reg & ~RM_FLAGS : ia->flags_of & ~needs.wt_reg;
#endif
    if (!is_CS_scope(ia)) {
        const int length = encode();
        if (needs.mem_class & MEM_MAY_FAULT) note_line(ia, ia->md.lines.access_line);
        return length;
    }
    ia->CP = ia->cs_ctrl->input->code;
    const int length = encode();
    if (length) {
        describe(ia, length, needs);
        add_cs_instruction(ia);
    }
    ia->CP = nullptr;
    return length;
}
