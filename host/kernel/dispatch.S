// Between a fault and the handlers of the faulting thread.

#include "machine/offsets.h"

#define BLOCK_X87 0xB0  // behind the context

    .intel_syntax noprefix
    .text

// eax = esp = the fault's block: context, x87 state, report. All other registers are the faulting code's.
    .globl exception_dispatch
exception_dispatch:
    mov ebx, eax
    fninit
    sub esp, 12
    push ebx
    call dispatch_exception
    test eax, eax
    jz 1f
    frstor [ebx + BLOCK_X87]
    jmp 2f
1:  fninit                              // a Java handler starts with empty x87 registers
    fldcw [ebx + CTX_X87_CONTROL]

// All registers as the context says. Those that are used on the way travel below the new stack pointer.
2:  mov ecx, [ebx + CTX_ESP]
    mov eax, [ebx + CTX_EIP]
    mov [ecx - 4], eax
    mov eax, [ebx + CTX_EFLAGS]
    mov [ecx - 8], eax
    mov eax, [ebx + CTX_EBX]
    mov [ecx - 12], eax
    mov eax, [ebx + CTX_EAX]
    mov edx, [ebx + CTX_EDX]
    mov esi, [ebx + CTX_ESI]
    mov edi, [ebx + CTX_EDI]
    mov ebp, [ebx + CTX_EBP]
    lea esp, [ecx - 12]
    mov ecx, [ebx + CTX_ECX]
    pop ebx
    popfd
    ret

// Handlers of the machine's own registration records: cdecl int (report, record, context).
    .globl thread_record_handler, frame_record_handler
thread_record_handler:
    mov eax, [thread_handler]
    jmp 3f
frame_record_handler:
    mov eax, [frame_handler]
3:  test eax, eax
    jz 4f                               // no compiler: declined
    jmp eax
4:  ret

    .section .note.GNU-stack, "", @progbits
