// Calls out of the middle of an expression, for what compiled code could not resolve when it was compiled.
//
// A gate saves all registers, the x87 stack included, and hands them to a C++ routine as a GateCall
// (runtime/gate_call.h), which may change them and the calling code. Back in compiled code, eax holds the routine's
// answer, all else is as it was; a pending exception is raised there instead.

#include "runtime/entry.h"

    .intel_syntax noprefix
    .text

#define X87_STATE_SIZE 108
#define TRACE_CHANNEL_RT 16  // in trace_channel, see type_tests.cpp
// Places in what `pushad` leaves
#define SAVED_EAX 28
#define RETURN_SLOT 32

.macro gate name, routine
    .globl \name
\name:
    pushad
    mov esi, esp
    sub esp, X87_STATE_SIZE
    fnsave [esp]
    PUSH_LAST_FRAME([esi + RETURN_SLOT], ecx)
    mov eax, esi
    call \routine
    mov [esi + SAVED_EAX], eax
    UNLINK_LAST_FRAME([esp], ecx, edx)
    frstor [esi - X87_STATE_SIZE]
    mov esp, esi
    cmp dword ptr [ecx + EE_EXCEPTION_PENDING], 0
    popad
    jne exc_thrown
    ret
.endm

    gate ldc, resolve_string
    gate getfield, resolve_getfield
    gate putfield, resolve_putfield
    gate getstatic, resolve_getstatic
    gate putstatic, resolve_putstatic
    gate invokevirtual, resolve_invokevirtual
    .globl invokenonvirtual
invokenonvirtual:
    gate invokestatic, resolve_direct_call
    gate new, resolve_new
    gate new_quick, repeat_new
    gate jit_newobject_general, create_at_site  // behind allocation.S
    gate checkcast, resolve_checkcast
    gate checkcast_quick, repeat_checkcast
    gate instanceof, resolve_instanceof
    gate instanceof_quick, repeat_instanceof
    gate execute_clinit, initialize_at_site

// Where the gate of a direct call returns to when the site stays as it is. In: eax the code to be called; on the stack
// ebx and eax, as the site has pushed them, and the site's return address.
    .globl call_unpatched
call_unpatched:
    xchg eax, [esp + 4]
    pop ebx
    ret

// Whether an object implements an interface, eax and edx, shows without a call: sites remember only one class of each
// answer. Answers 1, or 0 where `answers_no`. Goes on with all registers as they were for a cast that fails, for other
// classes and arrays, and when tests are traced.
.macro test_interface answers_no
    cmp dword ptr [trace_channel + TRACE_CHANNEL_RT], 0
    jne 3f
    test byte ptr [eax + OBJ_LOCK], OBJ_ARRAY
    jnz 3f
    push ebx
    push ecx
    mov ebx, [eax + OBJ_METHODS]
    mov ebx, [ebx]
    mov ebx, [ebx + CB_INTERFACES]
    mov ecx, [ebx]
1:  dec ecx
    js 2f
    cmp [ebx + 4 + 8 * ecx], edx
    jne 1b
    pop ecx
    pop ebx
    mov eax, 1
    ret
2:  pop ecx
    pop ebx
    .if \answers_no
    test word ptr [edx + CB_ACCESS], CB_ACCESS_INTERFACE
    jz 3f
    xor eax, eax
    ret
    .endif
3:
.endm

// eax object, not null, edx class, ecx x87 state: without live x87 registers, bits 8 to 15, nothing has to be saved.
    .globl checkcast_quick_quick, instanceof_quick_quick
checkcast_quick_quick:
    test_interface 0
    test ch, ch
    jnz cast_saving_x87
    push edx
    push ecx
    PUSH_LAST_FRAME([esp + 12], ecx)  // above it, as it is taken: a zero, ecx and edx
    call cast_object
    UNLINK_LAST_FRAME([esp], ecx, edx)
    add esp, LAST_FRAME_SIZE
    pop ecx
    pop edx
    test eax, eax
    jz exc_thrown
    ret
instanceof_quick_quick:
    test_interface 1
    test ch, ch
    jnz test_saving_x87
    push edx
    push ecx
    call jit_is_instance_of
    pop ecx
    pop edx
    ret
    gate cast_saving_x87, cast_at_site
    gate test_saving_x87, test_at_site

    .section .note.GNU-stack, "", @progbits
