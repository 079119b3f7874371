// Run-time checks before accesses to arrays: index against length.

#include <initializer_list>

#include "runtime/runtime.h"
#include "trace/trace.h"
#include "sequences/accesses.h"
#include "sequences/sources.h"
#include "x86/throws.h"
#include "sequences/sequences.h"

// ================ One index

// Unsigned, so that a negative index is too large.
void gen_sizecheck(inst_attr *ia, const op_desc &index, const op_desc &length, cattr **slot) {
    Source n = take_source(ia, length, slot);
    if (is_op_immediate(index) && n.form != Source::CONSTANT) {
        const int32_t i = get_int_immval(index);
        if (n.form == Source::REGISTER) {
            gen_cmp_gr_i4(ia, n.value, i);
        } else {
            memop &m = n.memory;
            memop_local_offset(ia, &m);
            gen_cmp_xmm_i4(ia, m.breg, m.ireg, m.scale, m.offset, i, SZ_DWORD, m.mem_class);
        }
        gen_throw_if(ia, JMP_BE, EXC_ARRAY_INDEX, constant_parameter(i));
    } else {
        Source i = take_in_register(ia, index, slot);
        emit_alu(ia, gen_cmp, i.value, &n);
        gen_throw_if(ia, JMP_AE, EXC_ARRAY_INDEX, in_register(i.value));
        release_source(ia, &i);
    }
    release_source(ia, &n);
    invalidate_lastuse_oprnd(ia, index);
    invalidate_lastuse_oprnd(ia, length);
}

// ================ A range of indexes

// Every index from `index` + low to `index` + high must lie within the array.
void gen_sizecheck_range(inst_attr *ia, const op_desc &index, const op_desc &length, cattr **slot) {
    const auto low = int8_t((*slot)->op1), high = int8_t((*slot)->op1 >> 8);
    jit_assert(low <= high);
    Source n = take_source(ia, length, slot);
    for (int offset : {int{high}, int{low}}) {
        const int i = copy_operand(ia, index, VACANT_OP);
        gen_alu_gr_i4(ia, gen_add, i, offset);
        emit_alu(ia, gen_cmp, i, &n);
        gen_throw_if(ia, JMP_AE, EXC_ARRAY_INDEX, in_register(i));
        discard(ia, i);
        if (low == high) break;
    }
    release_source(ia, &n);
    invalidate_lastuse_oprnd(ia, index);
    invalidate_lastuse_oprnd(ia, length);
}
