// Operations on the x87 stack, and the search of a lookupswitch.

#include "runtime/entry.h"

    .intel_syntax noprefix
    .text

// ---- Powers, logarithm, exponential, angles: the C library's, so that they agree with the interpreter's to the last bit.
// All integer registers and the rest of the x87 stack are kept.

// The library wants an empty stack. The registers in use lie from the top to the seventh, and hold doubles.

#define MATH_ROUTINE(name, arguments, call_function) \
    .globl name; \
name: \
    push ebp; \
    mov ebp, esp; \
    push eax; \
    push ecx; \
    push edx; \
    push ebx; \
    sub esp, 16 + 7 * 8; \
    and esp, -16; \
    arguments; \
    fnstsw ax; \
    shr eax, 11; \
    neg eax; \
    lea ecx, [esp + 16]; \
    and eax, 7; \
    mov ebx, eax; \
    jz 2f; \
1:  fstp qword ptr [ecx]; \
    add ecx, 8; \
    dec eax; \
    jnz 1b; \
2:  call_function; \
    fstp qword ptr [esp]; \
    test ebx, ebx; \
    jz 4f; \
3:  fld qword ptr [esp + ebx * 8 + 8]; \
    dec ebx; \
    jnz 3b; \
4:  fld qword ptr [esp]; \
    lea esp, [ebp - 16]; \
    pop ebx; \
    pop edx; \
    pop ecx; \
    pop eax; \
    pop ebp; \
    ret

// Only powers need the unit's full precision: angles are computed with a double's anyway, and the instruction for a
// logarithm does not heed it. Some processors foresee the control word, by the way that led here; where they fail, the
// change takes longer than the function.
#define IN_FULL_PRECISION(function) \
    fldcw [full_precision]; \
    call function; \
    fldcw [own_precision]

// st(1) base, st(0) exponent -> st(0)
MATH_ROUTINE(powerof, fstp qword ptr [esp + 8]; fstp qword ptr [esp], IN_FULL_PRECISION(java_pow))
MATH_ROUTINE(expof, fstp qword ptr [esp], IN_FULL_PRECISION(exp))
MATH_ROUTINE(logof, fstp qword ptr [esp], call log)
MATH_ROUTINE(sineof, fstp qword ptr [esp], call sin)
MATH_ROUTINE(cosineof, fstp qword ptr [esp], call cos)
MATH_ROUTINE(tangentof, fstp qword ptr [esp], call tan)

// The conversion of st(0) to an integer has failed: eax becomes Java's int, eax and edx the high and the low half of
// its long. st(0) stays; the x87 exception flags are cleared.
    .globl get_correct_f2i
get_correct_f2i:
    fxam
    fnstsw ax
    fnclex
    mov edx, eax
    and eax, 0x4500             // C3, C2, C0: the class
    cmp eax, 0x0100
    je 1f                       // no number
    test edx, 0x0200            // C1: the sign
    jnz 2f
    mov eax, 0x7FFFFFFF
    mov edx, -1
    ret
1:  xor eax, eax
    xor edx, edx
    ret
2:  mov eax, 0x80000000
    xor edx, edx
    ret

// In: eax first pair of the bytecode's table (key and offset, big-endian, sorted), edx index of the last pair, -1 when
// there is none, ecx key. Behind the call lie the targets: the default's, then that of each pair. Goes on at the
// target; keeps all registers but eax and edx.
    .globl lookupswitch
lookupswitch:
    push ebx
    push esi
    push edi
    mov esi, eax
    xor edi, edi                // lowest candidate; edx: highest
1:  cmp edi, edx
    jg 4f
    lea ebx, [edi + edx]
    shr ebx, 1
    mov eax, [esi + ebx * 8]
    bswap eax
    cmp eax, ecx
    je 3f
    jg 2f
    lea edi, [ebx + 1]
    jmp 1b
2:  lea edx, [ebx - 1]
    jmp 1b
3:  inc ebx
    jmp 5f
4:  xor ebx, ebx
5:  mov eax, [esp + 12]         // the table of targets
    mov eax, [eax + ebx * 4]
    pop edi
    pop esi
    pop ebx
    add esp, 4
    jmp eax

    .section .rodata
full_precision: .short 0x037F
own_precision: .short X87_CONTROL_WORD

    .section .note.GNU-stack, "", @progbits
