// A quotient and its remainder divide once: n % d is n - n / d * d.
//
// Looks at single blocks. The quotient is computed where the first of both stood and kept in a new local, so
// an exception for a divisor of 0 comes where it came before.

#include <algorithm>
#include <bit>

#include "memory/pool.h"
#include "quads/operations.h"
#include "quads/quads.h"

namespace {

constexpr int NEAR = 32;          // how far apart both may stand
constexpr int MOST_PAIRS = 1000;  // of a method: each takes new locals, and a frame has its end

bool is_division(const cattr *c, int subop) {
    return (Get_OPC(c) == OPC_IOP2 || Get_OPC(c) == OPC_LOP2) && Get_SUBOP(c) == subop && !Get_REMOVED(c) &&
           is_local_dunit(dest_cattr(c)) && is_local_dunit(src1_cattr(c));
}

// Remainders of powers of two need no quotient.
bool divides_by_pow2(const cattr *c) {
    const MemClass memclass = GET_MEMCLASS_SRC2(c);
    return (memclass == MC_POS_LITERAL || memclass == MC_NEG_LITERAL) &&
           std::has_single_bit(uint32_t(GET_SRC2(c)));
}

bool is_same_operand(const cattr *c, const dunit *a, const cattr *d, const dunit *b) {
    if (is_local_dunit(a)) return is_same_value(a, b);
    return Get_memclass_dunit(a) == Get_memclass_dunit(b) && Get_type_dunit(a) == Get_type_dunit(b) &&
           data_dunit(a) == data_dunit(b) &&
           (Get_memclass_dunit(a) < MC_IdxLITERAL || Get_IMM32(c) == Get_IMM32(d));
}

// The quotient that belongs to the remainder at `at`, or -1. Between both nothing writes what they read.
int find_quotient(const bbattribute *bb, int at) {
    const cattr *rem = bb->code[at];
    const auto belongs = [&](const cattr *c) {
        return is_division(c, OP_DIV) && Get_OPC(c) == Get_OPC(rem) &&
               is_same_operand(c, src1_cattr(c), rem, src1_cattr(rem)) &&
               is_same_operand(c, src2_cattr(c), rem, src2_cattr(rem));
    };
    const auto writes_source = [&](const cattr *c) {
        const LocalWords written = words_of(dest_cattr(c));
        return !Get_REMOVED(c) &&
               (written.overlap(words_of(src1_cattr(rem))) || written.overlap(words_of(src2_cattr(rem))));
    };
    for (int i = at - 1; i >= 0 && i >= at - NEAR && !writes_source(bb->code[i]); --i)
        if (belongs(bb->code[i])) return i;
    for (int i = at + 1; i < bb->n_code && i <= at + NEAR && !writes_source(bb->code[i - 1]); ++i)
        if (belongs(bb->code[i])) return i;
    return -1;
}

// `c` computes dst = src1 op src2 from now on. A literal keeps its value in the record.
void compute(cattr *c, int subop, const dunit &dst, const dunit &src1, const dunit &src2) {
    c->attr &= ~(CATTR_NOT_NEGATIVE | CATTR_SECOND_NOT_NEGATIVE);
    c->index = subop;
    c->quadruple.quad_flags = RAISES_NOTHING | 2;
    *dest_cattr(c) = dst;
    *src1_cattr(c) = src1;
    *src2_cattr(c) = src2;
}

void share_quotient(methodinformation *minfo, bbattribute *bb, int remainder, int quotient) {
    cattr *rem = bb->code[remainder], *div = bb->code[quotient];
    const QuadType type = GET_TYPE_DEST(div);
    const dunit kept = new_local(minfo, type), product = new_local(minfo, type);
    const auto copy_of = [&](const cattr *c) {
        cattr *copy = wmem_new<cattr>(minfo->wsid);
        *copy = *c;
        return copy;
    };
    // What is known of the operands, and whether it raises, holds where it stands: at the first of both.
    cattr *shared = copy_of(bb->code[std::min(remainder, quotient)]), *multiply = copy_of(rem);
    shared->index = OP_DIV;
    *dest_cattr(shared) = kept;
    compute(multiply, OP_MUL, product, kept, *src2_cattr(rem));
    compute(rem, OP_SUB, *dest_cattr(rem), *src1_cattr(rem), product);
    make_copy(div, dunit{*dest_cattr(div)}, kept, type);

    cattr **old = bb->code, **to = bb->code = wmem_new<cattr *>(minfo->wsid, bb->n_code + 2);
    for (int i = 0; i < bb->n_code; ++i) {
        if (i == std::min(remainder, quotient)) *to++ = shared;
        if (i == remainder) *to++ = multiply;
        *to++ = old[i];
    }
    bb->n_code += 2;
    minfo->n_code += 2;
}

}  // namespace

int share_quotients(methodinformation *minfo) {
    int n_left = MOST_PAIRS;
    for (bbattribute *bb : reachable_blocks(minfo)) {
        for (int i = 0; i < bb->n_code; ++i) {
            if (!is_division(bb->code[i], OP_REM) || divides_by_pow2(bb->code[i])) continue;
            const int quotient = find_quotient(bb, i);
            if (quotient < 0) continue;
            if (n_left-- == 0) return 0;
            share_quotient(minfo, bb, i, quotient);
        }
    }
    return 0;
}
