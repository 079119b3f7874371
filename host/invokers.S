// The ways into a method: from the machine, from compiled code, at the first call.
//
// Contract of every invoker: eax method block, edx receiver or class record, ecx argument words, ebx 1 for a
// static method, else 0; word w at [esp + 4 * (ecx - w)]; result in eax, edx:eax or ST(0); the caller removes
// the arguments. An exception pending in `ee` on return means that the call threw.
//
// The runtime knows a frame of the machine by a return address between host_code_low and host_code_high.

#include "machine/offsets.h"

    .intel_syntax noprefix
    .text
    .p2align 4
    .globl host_code_low, host_code_high
host_code_low:

// void host_call(HostFrame *, mb, obj, int nwords, const int *args, int is_static, int kind, void *result)
// cdecl. Only ebp is sure to survive the call.
    .globl host_call
host_call:
    push ebp
    push ebx
    push esi
    push edi
    mov edi, [esp + 20]
    mov [edi + HF_EBP + HF_EBP_HANDLER_ESP], esp  // where a caught exception resumes
    lea ebp, [edi + HF_EBP]
    mov ebx, esp
    mov ecx, [ebx + 32]
    mov esi, [ebx + 36]
    jecxz 2f
1:  push dword ptr [esi]
    add esi, 4
    dec ecx
    jnz 1b
2:  fninit
    fldcw [x87_control]
    mov eax, [ebx + 24]
    mov edx, [ebx + 28]
    mov ecx, [ebx + 32]
    mov ebx, [ebx + 40]
    call [eax + MB_INVOKER]
    mov esp, [ebp + HF_EBP_HANDLER_ESP]
    mov ecx, [ebp + HF_EBP_EE]
    mov dword ptr [ecx + EE_EXEC_MODE], 0
    mov ebx, [esp + 44]
    mov esi, [esp + 48]
    cmp ebx, 1
    je 4f
    ja 5f
    mov [esi], eax
    mov [esi + 4], edx
    jmp 6f
4:  fstp dword ptr [esi]
    jmp 6f
5:  fstp qword ptr [esi]
6:  cmp dword ptr [ecx + EE_ZONE_OPEN], 0
    jne 8f
7:  pop edi
    pop esi
    pop ebx
    pop ebp
    ret
8:  call close_zone_if_left
    jmp 7b

// eax exception, esp and ebp as the frame says: host_call returns with the exception pending.
    .globl host_catch_resume
host_catch_resume:
    mov ecx, [ebp + HF_EBP_EE]
    mov dword ptr [ecx + EE_EXCEPTION_PENDING], 1
    mov [ecx + EE_EXCEPTION], eax
    mov dword ptr [ecx + EE_EXEC_MODE], 0
    fninit
    fldcw [x87_control]
    jmp 6b

// The interpreter's invokers. The class-load hook tells kinds of methods apart by their addresses.
    .irp name, plain, sync, table, table_sync, abstract, native1, native1_sync, native2, native2_sync, jni, jni_sync
    .globl host_invoke_\name
host_invoke_\name:
    jmp interpreter_invoker
    .endr
interpreter_invoker:
    push ebp
    push ebx
    push esi
    push edi
    lea esi, [esp + 16 + ecx * 4]       // word 0; the next words lie below it
    sub esp, 8
    mov edi, esp                        // room for the result
    push edi
    push esi
    push edx
    push eax
    call host_interpret
    add esp, 16
    cmp eax, 1
    je 1f
    ja 2f
    mov eax, [edi]
    mov edx, [edi + 4]
    jmp 3f
1:  fld dword ptr [edi]
    jmp 3f
2:  fld qword ptr [edi]
3:  add esp, 8
    pop edi
    pop esi
    pop ebx
    pop ebp
    ret

// First call: the compile hook replaces the method's invoker, by compiled code or by the interpreter's.
    .irp name, plain, sync, table, table_sync, native1, native1_sync, native2, native2_sync, abstract, jni, jni_sync
    .globl host_first_call_\name
host_first_call_\name:
    jmp first_call
    .endr
first_call:
    push eax
    push edx
    push ecx
    push ebx
    push esi
    xor esi, esi                        // no transfer point
    call [hook_compile]
    pop esi
    pop ebx
    pop ecx
    pop edx
    pop eax
    jmp [eax + MB_INVOKER]

// The thread's outermost record has taken an exception: the stack pointer stands at that record's frame.
    .globl host_uncaught
host_uncaught:
    call end_after_uncaught
host_code_high:

    .section .rodata
x87_control:
    .short X87_CONTROL_WORD

    .section .note.GNU-stack, "", @progbits
