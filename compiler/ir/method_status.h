// What is known of a method beyond one compile: bits of the method block's compile-status word.
#pragma once

#include "machine/class.h"

enum MethodStatus : uint32_t {
    MBSTATUS_COMPILED = 0x00000001,
    MBSTATUS_TRIVIAL_TYPE = 0x000000F0,  // TrivialType, set when the class is loaded
    MBSTATUS_INLINABLE = 0x00000100,
    MBSTATUS_INVOKE_RETURN = 0x00000200,
    MBSTATUS_INLINE_DISABLE = 0x00000400,  // never inlined; hand-written bodies too
    MBSTATUS_RECURSIVE = 0x00000800,
    MBSTATUS_USELESS = 0x00001000,  // has no effect
    MBSTATUS_USEFUL = 0x00002000,   // has one
    MBSTATUS_PATCHED_LOCALWORK = 0x00004000,
    MBSTATUS_INVOKE_ONLY_ITSELF = 0x00008000,
    MBSTATUS_INLINABLE_DIRECTLY = 0x00010000,
    MBSTATUS_NOT_DIRECTLY = 0x00020000,  // its body cannot be pasted into a block
    MBSTATUS_SECURITY_SAFE = 0x00040000,
    MBSTATUS_SECURITY_UNSAFE = 0x00080000,
    MBSTATUS_RECURSIVE_DISABLE = 0x00100000,
    MBSTATUS_CALLED_IN_LOOP = 0x00200000,  // or by a method of which this is true
    MBSTATUS_TRANSFER_ENTRY = 0x00400000,  // a running interpreted loop can enter the code
    MBSTATUS_CP_ACCESS = 0x00800000,
    MBSTATUS_THROWS = 0x01000000,
};

// Methods so short that a call of them is written as the operations of their body.
enum TrivialType : uint32_t {
    TRIVIAL_NOT,
    TRIVIAL_EMPTY,
    TRIVIAL_SMALL_CONSTANT,  // or one of the first two arguments
    TRIVIAL_CONSTANT,        // of the constant pool
    TRIVIAL_GETSTATIC,
    TRIVIAL_PUTSTATIC,
    TRIVIAL_GETFIELD,
    TRIVIAL_PUTFIELD,
    TRIVIAL_GETFIELD_CONVERTED,
    TRIVIAL_DELEGATES,  // from here on: one call, and nothing but its arguments
    TRIVIAL_DELEGATES_TRUE,
    TRIVIAL_DELEGATES_FALSE,
    TRIVIAL_DELEGATES_ARGUMENT,
};
inline TrivialType Get_Triv_Method_Type_mb(const methodblock *mb) {
    return static_cast<TrivialType>((mb->compile_status & MBSTATUS_TRIVIAL_TYPE) >> 4);
}
inline void set_trivial_type(methodblock *mb, TrivialType type) {
    mb->compile_status = (mb->compile_status & ~MBSTATUS_TRIVIAL_TYPE) | type << 4;
}

inline bool Is_inlinable_mb(const methodblock *mb) { return mb->compile_status & MBSTATUS_INLINABLE; }
inline bool Is_inline_disable_mb(const methodblock *mb) {
    return mb->compile_status & MBSTATUS_INLINE_DISABLE;
}
inline bool Is_security_manager_safe_mb(const methodblock *mb) {
    return mb->compile_status & MBSTATUS_SECURITY_SAFE;
}
inline bool Is_with_MMI_tp_entry_mb(const methodblock *mb) {
    return mb->compile_status & MBSTATUS_TRANSFER_ENTRY;
}

// The method's code is never inserted into a caller.
inline void forbid_inlining(methodblock *mb) {
    mb->compile_status = (mb->compile_status & ~MBSTATUS_INLINABLE) | MBSTATUS_INLINE_DISABLE;
}
