// What the compiler has learnt of a method, in the compile-status word of its method block.
#pragma once

#include "machine/class.h"

enum CompileStatus : uint32_t {
#define STATUS(name, mask, text) STATUS_##name = mask,
#include "ir/compile_status.def"
#undef STATUS
    STATUS_TRIVIAL_TYPE = 0xF0,          // bits 4 to 7: type of a trivial method
    STATUS_USEFUL = 0x2000,              // has an effect
    STATUS_SECURITY_MANAGER_UNSAFE = 0x80000,
    STATUS_TRANSFER_POINT = 0x00400000,  // compiled code may be entered inside a loop
};

inline bool Is_inlinable_mb(const methodblock *mb) { return mb->compile_status & STATUS_INLINABLE; }
inline bool Is_inline_disable_mb(const methodblock *mb) { return mb->compile_status & STATUS_INLINE_DISABLE; }
inline int Get_Triv_Method_Type_mb(const methodblock *mb) {
    return (mb->compile_status & STATUS_TRIVIAL_TYPE) >> 4;
}

// The method's code is never inserted into a caller.
inline void forbid_inlining(methodblock *mb) {
    mb->compile_status = (mb->compile_status & ~STATUS_INLINABLE) | STATUS_INLINE_DISABLE;
}
