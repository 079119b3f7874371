// Where a method is entered that may not be compiled yet, and how compiled code calls a method that stays
// interpreted.
//
// A gate (runtime/gates.cpp) has pushed the method block above the caller's return address. The argument registers
// eax, edx and ecx are live; ebx, esi, edi and ebp are the caller's.

#include "runtime/entry.h"

    .intel_syntax noprefix
    .text
    .globl jit_fast_compile_stub, mmi2jit_transfer_entry, gate_code, bp_gate_code, interpreted_call

// The compiler runs on this stack: let it grow now, while nothing is held.
#define PROBE_STACK \
    test [esp - 0x1000], esp; test [esp - 0x2000], esp; test [esp - 0x3000], esp; test [esp - 0x4000], esp

// jit_fast_compile(mb, ee, transfer_point, 0), with the compiled caller marked. Leaves the answer in eax; destroys
// ecx and edx.
#define COMPILE(mb, slot, transfer_point) \
    PROBE_STACK; \
    PUSH_LAST_FRAME(slot, ecx); \
    push 0; push transfer_point; push ecx; push mb; \
    call jit_fast_compile; \
    add esp, 16; \
    UNLINK_LAST_FRAME([esp], ecx, edx); \
    add esp, LAST_FRAME_SIZE

// The machine's hook for a first call. In: eax method block, esi transfer point or 0. Keeps every register; the zero
// flag is set when the method is compiled.
jit_fast_compile_stub:
    push ebp
    mov ebp, esp
    push eax
    push edx
    push ecx
    COMPILE(eax, [ebp + 4], esi)
    test eax, eax
    pop ecx
    pop edx
    pop eax
    pop ebp
    ret

// A request from a running loop. In: eax method block, edx the loop's backward jump.
mmi2jit_transfer_entry:
    push esi
    mov esi, edx
    call jit_fast_compile_stub
    sete al
    movzx eax, al
    pop esi
    ret

// The same for a call from compiled code. Goes on in the new code, or in the interpreter when there is none.
// At the label `compiled` the caller's registers lie on the stack and ebp points to them.
#define GATE(compiled) \
    push ebp; \
    mov ebp, esp; \
    push eax; \
    push edx; \
    push ecx; \
    mov eax, [ebp + 4]; \
    cmp word ptr [eax + MB_NEVER_COMPILE], 0; \
    jne stay_interpreted; \
    COMPILE(eax, [ebp + 8], 0); \
    test eax, eax; \
    jz compiled; \
    jmp stay_interpreted

stay_interpreted:
    pop ecx
    pop edx
    pop eax
    pop ebp
    jmp interpreted_call

gate_code:
    GATE(enter_compiled)
enter_compiled:
    mov eax, [ebp + 4]
    mov eax, [eax + MB_COMPILED_CODE]
    mov [ebp + 4], eax  // takes the method block's place: `ret` enters the code
    pop ecx
    pop edx
    pop eax
    pop ebp
    ret

// The caller is a direct call: from now on it goes to the code itself.
bp_gate_code:
    GATE(patch_caller)
patch_caller:
    mov eax, [ebp + 4]
    mov eax, [eax + MB_COMPILED_CODE]
    mov ecx, [ebp + 8]
    sub eax, ecx
    xchg [ecx - 4], eax         // see replace_word
    jmp enter_compiled

// Runs the method through its invoker in the machine. Returns its result to the compiled caller, or raises there
// what the method threw. The frame, upwards from ebp - 24, is a CompiledCall (runtime/call_arguments.cpp).
interpreted_call:
    push ebp
    mov ebp, esp
    push ebx
    push esi
    push edi
    push ecx
    push edx
    push eax
    mov edx, esp
    PUSH_LAST_FRAME([ebp + 8], ecx)

    mov ebx, [ebp + 4]
    test word ptr [ebx + MB_ACCESS], MB_ACCESS_NATIVE
    jnz 1f
    mov dword ptr [ecx + EE_EXEC_MODE], 0
1:  movzx esi, word ptr [ebx + MB_ARGS_SIZE]
    lea eax, [esi * 4]
    sub esp, eax
    mov eax, edx
    mov edx, esp
    call lay_out_arguments  // leaves the receiver in eax

    mov edx, eax
    mov ecx, esi
    mov eax, ebx
    xor ebx, ebx
    test word ptr [eax + MB_ACCESS], MB_ACCESS_STATIC
    jz 2f
    inc ebx
    mov edx, [eax + MB_CLASS]
2:  call [eax + MB_INVOKER]

    lea esp, [ebp - 24 - LAST_FRAME_SIZE]
    UNLINK_LAST_FRAME([esp], ecx, ebx)
    mov dword ptr [ecx + EE_EXEC_MODE], 1
    cmp dword ptr [ecx + EE_ZONE_OPEN], 0
    jne 4f
3:  cmp byte ptr [ecx + EE_EXCEPTION_PENDING], 0
    lea esp, [ebp - 12]
    pop edi
    pop esi
    pop ebx
    pop ebp
    lea esp, [esp + 4]  // the method block; the flags live
    jne exc_thrown
    ret

4:  mov esi, ecx                // the machine has used the stack's reserve: compiled code may not
    push eax
    push edx
    call rearm_guard
    pop edx
    pop eax
    mov ecx, esi
    jmp 3b

    .section .note.GNU-stack, "", @progbits
