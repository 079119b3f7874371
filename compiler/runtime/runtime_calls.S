// Calls of C++ routines that may need a walk over the compiled caller's stack, or raise an exception for it.
//
// In: eax, edx and ecx as the routine has them, the x87 stack empty. Keeps ebx, esi, edi and ebp. An answer of 0 means
// that an exception is pending.

#include "runtime/entry.h"

    .intel_syntax noprefix
    .text

.macro runtime_call name, routine
    .globl \name
\name:
    push ebp
    mov ebp, esp
    push esi
    PUSH_LAST_FRAME([ebp + 4], esi)
    call \routine
    UNLINK_LAST_FRAME([esp], esi, ecx)
    lea esp, [ebp - 4]
    pop esi
    pop ebp
    ret
.endm

    runtime_call jit_checkcast, cast_object                        // object, class
    runtime_call jit_anewarray, resolve_anewarray                  // index, count, constant pool
    // These two behind allocation.S.
    runtime_call jit_newarray_general, create_array                // element type, count
    runtime_call jit_anewarray_quick_general, create_reference_array
    runtime_call vorl_exe_static_init, initialize_class            // class

// index, dimensions, constant pool; the fourth argument lies behind 12 bytes of room: the address of the last
// dimension's size, those of the others above it.
.macro runtime_call4 name, routine
    .globl \name
\name:
    push ebp
    mov ebp, esp
    push esi
    PUSH_LAST_FRAME([ebp + 4], esi)
    push dword ptr [ebp + 20]
    call \routine
    add esp, 4
    UNLINK_LAST_FRAME([esp], esi, ecx)
    lea esp, [ebp - 4]
    pop esi
    pop ebp
    ret
.endm

    runtime_call4 jit_multianewarray, resolve_multianewarray
    runtime_call4 jit_multianewarray_quick, create_multi_array

    .section .note.GNU-stack, "", @progbits
