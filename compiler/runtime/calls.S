// Calls that find their target while the program runs: direct calls, which are patched once they know it, and calls
// through interfaces.

#include "ir/code_sites.h"
#include "runtime/entry.h"

    .intel_syntax noprefix
    .text

// Distance from a method's code to the entry for calls that can be patched, in gates as in compiled code.
#define BACKPATCH_ENTRY 10
// From the return address of that entry's call to the code.
#define BACKPATCH_RETURN 5

// Called at the entry for unpatched calls. Points the caller's call at the code itself. Keeps every register.
    .globl backpatch_invocation
backpatch_invocation:
    push eax
    push ecx
    mov eax, [esp + 8]
    mov ecx, [esp + 12]         // the caller's return address
    add eax, BACKPATCH_RETURN
    sub eax, ecx
    xchg [ecx - 4], eax         // see replace_word
    pop ecx
    pop eax
    ret

// The first target of a direct call. On the stack, above the return address: the method block. Keeps every register.
    .globl invokestatic_initial_target
invokestatic_initial_target:
    push eax
    mov eax, [esp + 4]
    mov eax, [eax + MB_COMPILED_CODE]
    sub eax, BACKPATCH_ENTRY
    mov [esp + 4], eax
    pop eax
    ret

// The same for a method that the receiver in eax decides. On the stack: the slot in its method table.
    .globl invokevirtual_initial_target, correct_direct_binding
invokevirtual_initial_target:
correct_direct_binding:
    push eax
    push ecx
    mov eax, [eax + OBJ_METHODS]
    mov ecx, [esp + 8]
    mov eax, [eax + ecx * 4 + 4]
    mov [esp + 8], eax
    pop ecx
    pop eax
    jmp invokestatic_initial_target

// Finds the method with which the receiver in eax implements the interface method in edx. ecx: address of the site's
// guess, where in the receiver's table of interfaces the last one stood. Leaves the method block in eax, or goes to
// `missing`, where `implementation_of` finds the rest; destroys ebx, esi and edi.
.macro find_implementation missing
    test byte ptr [eax + OBJ_LOCK], OBJ_ARRAY
    jnz \missing
    mov esi, [eax + OBJ_METHODS]
    mov edi, [esi]
    mov edi, [edi + CB_INTERFACES]
    mov eax, [edx + MB_CLASS]
    movzx ebx, byte ptr [ecx]
    cmp ebx, [edi]
    jae 2f
    cmp [edi + ebx * 8 + 4], eax
    je 4f
2:  mov ebx, [edi]
3:  dec ebx
    js \missing
    cmp [edi + ebx * 8 + 4], eax
    jne 3b
    mov [ecx], bl
4:  mov eax, [edi + ebx * 8 + 8]
    mov ebx, [edx + MB_SLOT]
    mov eax, [eax + ebx * 4]
    mov eax, [esi + eax * 4 + 4]
.endm

#define SAVE_WORK_REGISTERS push ebx; push esi; push edi
#define RESTORE_WORK_REGISTERS pop edi; pop esi; pop ebx

// Raises that the receiver in edx does not implement the interface of the method in ecx.
#define RAISE_MISSING_INTERFACE \
    mov ecx, [ecx + MB_CLASS]; \
    or ecx, 3; \
    or edx, 1; \
    jmp exc_incompatible_class_change_invokeinterface

// Registers as above; keeps all but eax.
    .globl get_invokeinterf_mb_and_set_guess
get_invokeinterf_mb_and_set_guess:
    push eax
    push edx
    push ecx
    SAVE_WORK_REGISTERS
    find_implementation 9f
1:  RESTORE_WORK_REGISTERS
    pop ecx
    pop edx
    lea esp, [esp + 4]
    ret
9:  mov eax, [esp + 20]
    mov edx, [esp + 16]
    call implementation_of      // (receiver, method)
    test eax, eax
    jnz 1b
    RESTORE_WORK_REGISTERS
    pop ecx
    pop ecx
    pop edx
    RAISE_MISSING_INTERFACE

// An interface call whose method is not resolved at compile time. ebx constant pool, edi index; eax, edx and ecx are
// the call's arguments, the receiver in eax. Behind the call lie the words of ir/code_sites.h.
    .globl invokeinterface, invokeinterface_quick
invokeinterface:
    push ebp
    mov ebp, esp
    push eax
    push edx
    push ecx
    PUSH_LAST_FRAME([ebp + 4], ecx)
    mov eax, ebx
    mov edx, edi
    call resolve_interface_method  // (constant pool, index, ee)
    UNLINK_LAST_FRAME([esp], ecx, edx)
    lea esp, [ebp - 12]
    mov ecx, [ebp + 4]
    test eax, eax
    jz 1f
    mov [ecx + INTERFACE_SITE_METHOD], eax
    mov eax, offset invokeinterface_quick
    sub eax, ecx
    xchg [ecx - 4], eax         // see replace_word
    pop ecx
    pop edx
    pop eax
    pop ebp
    jmp invokeinterface_quick
1:  leave
    jmp exc_thrown

invokeinterface_quick:
    test eax, eax
    jz exc_null_pointer
    push eax
    push edx
    push ecx
    SAVE_WORK_REGISTERS
    mov ecx, [esp + 24]         // the return address
    mov edx, [ecx + INTERFACE_SITE_METHOD]
    mov ecx, [ecx + INTERFACE_SITE_GUESS]
    find_implementation 9f
1:  RESTORE_WORK_REGISTERS
    add dword ptr [esp + 12], INTERFACE_SITE_SIZE
    push dword ptr [eax + MB_COMPILED_CODE]  // `ret` enters the method
    mov ecx, [esp + 4]
    mov edx, [esp + 8]
    mov eax, [esp + 12]
    ret 12
9:  mov eax, [esp + 20]
    mov edx, [esp + 24]
    mov edx, [edx + INTERFACE_SITE_METHOD]
    call implementation_of      // (receiver, method)
    test eax, eax
    jnz 1b
    RESTORE_WORK_REGISTERS
    lea esp, [esp + 8]
    pop edx
    mov ecx, [esp]
    mov ecx, [ecx + INTERFACE_SITE_METHOD]
    RAISE_MISSING_INTERFACE

// The routine of an interface's method (interface_calls.cpp) does not know the class of the receiver in eax. On the stack,
// above the return address: the method. Keeps the arguments.
    .globl interface_call_of_new_class
interface_call_of_new_class:
    push ebp
    mov ebp, esp
    push eax
    push edx
    push ecx
    PUSH_LAST_FRAME([ebp + 8], ecx)
    mov edx, [ebp + 4]
    call meet_receiver              // (receiver, method)
    UNLINK_LAST_FRAME([esp], ecx, edx)
    lea esp, [ebp - 12]
    test eax, eax
    jz 1f
    mov [ebp + 4], eax              // `ret` enters the implementation
    pop ecx
    pop edx
    pop eax
    pop ebp
    ret
1:  mov edx, [ebp - 4]
    mov ecx, [ebp + 4]
    leave
    lea esp, [esp + 4]
    RAISE_MISSING_INTERFACE

    .section .note.GNU-stack, "", @progbits
