// Run-time tests that raise a Java exception.
//
// A test is a compare and a conditional jump to a stub. The stubs stand behind the method's blocks: each
// moves its parameter into place and calls the raiser, which never returns. Equal tests share one.
#pragma once

#include "ir/codegen.h"
#include "machine/exception.h"

constexpr throw_parameter NO_PARAMETER = {false, 0};
inline throw_parameter in_register(int reg) { return {true, reg}; }
inline throw_parameter constant_parameter(int32_t value) { return {false, value}; }

// Raises the exception when `cond` holds; the flags are set. JMP_UNCOND: always. Within the scheduling scope
// too. EXC_ARRAY_INDEX takes the index, EXC_ABSTRACT_METHOD and EXC_UNSATISFIED_LINK the method block.
void gen_throw_if(inst_attr *ia, int cond, ExceptionCode code, throw_parameter parameter = NO_PARAMETER);

void reset_throws(inst_attr *ia);                // at the start of each pass
void gen_exception_jump_section(inst_attr *ia);  // stubs of all tests since the last section

// `athrow` of the object in eax, whose null test stands before it. The code behind is not reached.
void gen_raise_object(inst_attr *ia);
