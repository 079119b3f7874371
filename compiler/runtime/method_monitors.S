// Monitors, for hand-written code and where compiled code finds a lock word that is not simply free or held.
//
// The lock word of a free object holds nothing but its low byte. The owner counts further entries in bits 8 to 15 and
// gives up with a plain store; only the first entry needs an atomic one. Everything else goes to the machine.
// While a synchronized method runs, a node in its frame links the object to the frame's handler record, so that an
// exception that leaves the method releases it.

#include "runtime/entry.h"

    .intel_syntax noprefix
    .text

#define COUNT_ONE 0x100
#define COUNT_FULL 0xFF00
#define NOT_SIMPLY_HELD 0x8000FF00  // inflated, or entered more than once
#define VM_WANTED_LOCK 216  // in the machine's routines and variables, see method_monitors.cpp

// The node, from the frame's return address: link, object. A method with a record of its own has it below that, and
// links it to its caller's record.
#define NODE -8
#define NODE_WITH_TRY -0x24

#define X87_STATE_SIZE 108

// In: eax object, ebp return-address slot. Keeps eax, `registers` - 1 of edx and ecx, and `fp` x87 registers.
.macro enter_sync name, node, with_try, registers, fp
    .globl \name
\name:
    .if \registers >= 2
    push edx
    .endif
    .if \registers >= 3
    push ecx
    .endif
    .if \fp
    sub esp, 8 * \fp
    .set place, 0
    .rept \fp
    fstp qword ptr [esp + place]
    .set place, place + 8
    .endr
    .endif

    mov edx, eax
    mov [ebp + \node + 4], eax
    mov ecx, fs:[0]
    .if \with_try
    mov ecx, [ecx]
    .endif
    mov eax, [ecx + REG_HELD_MONITORS]
    mov [ebp + \node], eax
    lea eax, [ebp + \node]
    mov [ecx + REG_HELD_MONITORS], eax  // nothing is raised before the lock is taken

    mov eax, [vm + VM_WANTED_LOCK]
    cmp [eax], edx
    je 3f
    mov ecx, [ecx + REG_EE]
    mov ecx, [ecx + EE_LOCK_ID]
    movzx eax, byte ptr [edx + OBJ_LOCK]
    or ecx, eax
    lock cmpxchg [edx + OBJ_LOCK], ecx
    jne 2f
1:
    .if \fp
    .rept \fp
    .set place, place - 8
    fld qword ptr [esp + place]
    .endr
    add esp, 8 * \fp
    .endif
    .if \registers >= 3
    pop ecx
    .endif
    .if \registers >= 2
    pop edx
    .endif
    mov eax, [ebp + \node + 4]
    ret

2:  xor ecx, eax                // eax: the word as it is
    cmp ecx, COUNT_FULL
    jae 4f
    add dword ptr [edx + OBJ_LOCK], COUNT_ONE
    jmp 1b
3:  mov eax, [edx + OBJ_LOCK]   // others have waited for long: the machine lets them in
4:  xchg eax, edx
    GET_EE(ecx)
    call enter_monitor_slowly   // (object, lock word, environment)
    jmp 1b
.endm

// Processors do not matter: the atomic instruction is locked in all of them.
.macro enter_sync_family name, node, with_try
    .irp fp, 0, 1, 2, 3, 4
    enter_sync \name\()_int01_fp\fp, \node, \with_try, 1, \fp
    enter_sync \name\()_int2_fp\fp, \node, \with_try, 2, \fp
    enter_sync \name\()_int3_fp\fp, \node, \with_try, 3, \fp
    .endr
.endm
enter_sync_family enter_sync_method, NODE, 0
enter_sync_family enter_sync_method_mp, NODE, 0
enter_sync_family enter_sync_method_with_try, NODE_WITH_TRY, 1
enter_sync_family enter_sync_method_mp_with_try, NODE_WITH_TRY, 1

// In: ebp return-address slot; a record of the method's own is unlinked already. Keeps the result.
.macro exit_sync name, node, save_result, restore_result
\name:
    mov ecx, fs:[0]
    push dword ptr [ebp + \node]
    pop dword ptr [ecx + REG_HELD_MONITORS]
    mov ecx, [ebp + \node + 4]
    test dword ptr [ecx + OBJ_LOCK], NOT_SIMPLY_HELD
    js 2f
    jnz 1f
    and dword ptr [ecx + OBJ_LOCK], 0xFF
    ret
1:  sub dword ptr [ecx + OBJ_LOCK], COUNT_ONE
    ret
2:  \save_result
    mov eax, ecx
    mov edx, [ecx + OBJ_LOCK]
    GET_EE(ecx)
    call exit_monitor_slowly    // (object, lock word, environment)
    \restore_result
    ret
.endm

.macro save_integers
    push eax
    push edx
.endm
.macro restore_integers
    pop edx
    pop eax
.endm
.macro save_float
    sub esp, 8
    fstp qword ptr [esp]
.endm
.macro restore_float
    fld qword ptr [esp]
    add esp, 8
.endm

    .globl exit_sync_method, exit_sync_method_int, exit_sync_method_long, exit_sync_method_fp
    .globl exit_sync_method_with_try, exit_sync_method_with_try_int, exit_sync_method_with_try_long
    .globl exit_sync_method_with_try_fp
exit_sync_method_int:
exit_sync_method_long:
exit_sync exit_sync_method, NODE, save_integers, restore_integers
exit_sync exit_sync_method_fp, NODE, save_float, restore_float
exit_sync_method_with_try_int:
exit_sync_method_with_try_long:
exit_sync exit_sync_method_with_try, NODE_WITH_TRY, save_integers, restore_integers
exit_sync exit_sync_method_with_try_fp, NODE_WITH_TRY, save_float, restore_float

// In: the object above the return address. Keeps all registers. Who leaves a monitor that is not his gets an exception,
// whose trace begins here.
.macro kept name, routine, fp
    .globl \name
\name:
    push eax
    push edx
    push ecx
    mov eax, [esp + 16]
    mov edx, [eax + OBJ_LOCK]
    .if \fp
    sub esp, X87_STATE_SIZE
    fnsave [esp]
    .endif
    PUSH_LAST_FRAME([esp + 4 + \fp * X87_STATE_SIZE + 12], ecx)  // behind the first push
    call \routine
    UNLINK_LAST_FRAME([esp], ecx, edx)
    add esp, LAST_FRAME_SIZE
    .if \fp
    frstor [esp]
    add esp, X87_STATE_SIZE
    .endif
    pop ecx
    pop edx
    pop eax
    ret
.endm
kept jit_enter_monitor, enter_monitor_slowly, 0
kept jit_enter_monitor_fp, enter_monitor_slowly, 1
kept jit_exit_monitor, exit_monitor_slowly, 0
kept jit_exit_monitor_fp, exit_monitor_slowly, 1

    .section .note.GNU-stack, "", @progbits
