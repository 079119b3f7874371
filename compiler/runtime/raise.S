// Raisers of Java exceptions: build an exception report and a context of the caller's registers on the stack, ask
// the newest handler of the thread, and go on where it says.
//
// Compiled code reaches a raiser by a call of 5 bytes, with the exception's parameters in registers (exceptions.cpp).
// The handler finds one that accepts: a frame of the machine lies below all compiled ones.

#include "runtime/entry.h"

    .intel_syntax noprefix
    .text

// Offsets in the report, and from the report to the context behind it. With the words that the raisers push, the
// block ends where the caller's stack begins.
#define REPORT_CODE 0
#define REPORT_FLAGS 4
#define REPORT_NESTED 8
#define REPORT_ADDRESS 12
#define REPORT_N_PARAMETERS 16
#define CONTEXT 0x24
#define CONTEXT_CONTROL (CONTEXT + 0x04)
#define CONTEXT_EDI (CONTEXT + 0x80)
#define CONTEXT_ESI (CONTEXT + 0x84)
#define CONTEXT_EAX (CONTEXT + 0x88)
#define CONTEXT_EBX (CONTEXT + 0x8C)
#define CONTEXT_ECX (CONTEXT + 0x90)
#define CONTEXT_EDX (CONTEXT + 0x94)
#define CONTEXT_EBP (CONTEXT + 0x98)
#define CONTEXT_EIP (CONTEXT + 0x9C)
#define CONTEXT_ESP (CONTEXT + 0xA8)
#define BLOCK_SIZE 0xD4

#define RAISER(name, code) \
    .globl name; name: push code; jmp raise;

RAISER(exc_abstractmethod, 0xE0000001)
RAISER(exc_array_outofbounds, 0xE0000002)
RAISER(exc_arraystore, 0xE0000003)
RAISER(exc_checkcast, 0xE0000004)
RAISER(exc_getputfield, 0xE0000005)
RAISER(exc_getputstatic, 0xE0000006)
RAISER(exc_incompatible_class_change_field, 0xE0000007)
RAISER(exc_incompatible_class_change_static, 0xE0000007)
RAISER(exc_incompatible_class_change_invokevirtual, 0xE0000007)
RAISER(exc_incompatible_class_change_invokestatic, 0xE0000007)
RAISER(exc_incompatible_class_change_invokeinterface, 0xE0000007)
RAISER(exc_interface_found, 0xE0000008)
RAISER(exc_invokeinterface, 0xE0000009)
RAISER(exc_invokestatic, 0xE000000A)
RAISER(exc_invokevirtual, 0xE000000B)
RAISER(exc_linkerror, 0xE000000C)
RAISER(exc_null_pointer, 0xE000000D)
RAISER(exc_thrown, 0xE000000E)
RAISER(exc_div0, 0xE000000F)
RAISER(exc_negative_arraysize, 0xE0000010)
RAISER(exc_outof_memory, 0xE0000011)

// eax: the object
    .globl athrow
athrow:
    test eax, eax
    jz exc_null_pointer
    push eax
    mov edx, fs:[0]
    mov ecx, [edx + REG_EE]
    call find_landing
    test eax, eax
    jz 1f
    mov ecx, [esp]
    emms  // what the code that throws has left on the x87 stack
    fnstcw [esp]
    cmp word ptr [esp], X87_CONTROL_WORD
    je 2f
    mov word ptr [esp], X87_CONTROL_WORD
    fldcw [esp]
2:  mov fs:[0], eax
    mov esp, [eax + REG_HANDLER_ESP]
    mov eax, ecx
    jmp edx

1:  pop eax
    GET_EE(ecx)
    mov [ecx + EE_EXCEPTION], eax
    mov dword ptr [ecx + EE_EXCEPTION_PENDING], 1
    mov ecx, eax
    jmp exc_thrown

raise:  // [esp] code, [esp + 4] return address
    sub esp, BLOCK_SIZE - 4
    mov [esp + CONTEXT_EDI], edi
    mov [esp + CONTEXT_ESI], esi
    mov [esp + CONTEXT_EAX], eax
    mov [esp + CONTEXT_EBX], ebx
    mov [esp + CONTEXT_ECX], ecx
    mov [esp + CONTEXT_EDX], edx
    mov [esp + CONTEXT_EBP], ebp
    lea eax, [esp + BLOCK_SIZE + 4]
    mov [esp + CONTEXT_ESP], eax
    mov eax, [esp + BLOCK_SIZE]
    sub eax, 5
    mov [esp + CONTEXT_EIP], eax
    mov [esp + REPORT_ADDRESS], eax
    mov eax, [esp + BLOCK_SIZE - 4]
    mov [esp + REPORT_CODE], eax
    xor eax, eax
    mov [esp + REPORT_FLAGS], eax
    mov [esp + REPORT_NESTED], eax
    mov [esp + REPORT_N_PARAMETERS], eax

    fninit  // the code that raises may leave values behind
    push X87_CONTROL_WORD
    fldcw [esp]
    add esp, 4
    mov ecx, esp
    lea edx, [esp + CONTEXT]
    mov eax, fs:[0]
    push edx
    push eax
    push ecx
    call [eax + REG_HANDLER]
    add esp, 12
    cmp eax, -1
    jne 1f

    fldcw [esp + CONTEXT_CONTROL]
    mov edi, [esp + CONTEXT_EDI]
    mov esi, [esp + CONTEXT_ESI]
    mov eax, [esp + CONTEXT_EAX]
    mov ebx, [esp + CONTEXT_EBX]
    mov ecx, [esp + CONTEXT_ECX]  // for guard_stack_again
    mov ebp, [esp + CONTEXT_EBP]
    mov edx, [esp + CONTEXT_EIP]
    mov esp, [esp + CONTEXT_ESP]
    jmp edx

1:  mov eax, esp
    call exception_declined

// An exception has been caught that has used the stack's reserve: its handler, at ecx, needs the stack guarded again.
    .globl guard_stack_again
guard_stack_again:
    push eax
    push ecx
    call rearm_guard
    pop ecx
    pop eax
    jmp ecx

    .section .note.GNU-stack, "", @progbits
