// What the families of 32-bit arithmetic share.
#pragma once

#include <bit>

#include "ir/codegen.h"

inline int log2_of_pow2(uint32_t v) { return std::has_single_bit(v) ? std::countr_zero(v) : -1; }

// dst = src * factor, by the cheapest instructions. Both may be one register.
void multiply_by_constant(inst_attr *ia, int dst, int src, int32_t factor);

void shift_left(inst_attr *ia, int dst, int src, int count);  // the same for a shift

// Quotients and remainders: int_division.cpp
void gen_divrem_II(inst_attr *ia, int subop, const op_desc &dst, const op_desc &src1, const op_desc &src2,
                   cattr **slot);
