// Hand-written bodies of library methods, in place of compiled bytecode. control/replacements.cpp installs them.
//
// Each begins like compiled code: an entry for the machine's invokers, the entry for unpatched calls, the body. Behind
// the body lies the map of esp, as pairs of (code address, - bytes below the return address). Nothing in here
// may fault: the machine would take it for an error of the program's own. The caller has tested the receiver.

#include "runtime/entry.h"

#define ARRAY_LENGTH 0
#define ARRAY_DATA 8
#define STRING_VALUE 8
#define STRING_OFFSET 0x0C
#define STRING_COUNT 0x10
#define VECTOR_DATA 8
#define VECTOR_COUNT 0x0C
#define RANDOM_SEED 8
#define LOCK_IS_ARRAY 2
#define FOREIGN_OWNER 0x7FFF0000

    .intel_syntax noprefix
    .text

// In: eax receiver, edx and ecx the first two arguments, ebx, esi, edi and ebp the caller's.
.macro body name
    .p2align 4
    .globl replacement_\name, replacement_\name\()_body, replacement_\name\()_end
replacement_\name:
    GET_EE(esi)
    mov dword ptr [esi + EE_EXEC_MODE], 1
    lea edi, [esp + ecx * 4]
    mov eax, [edi]
    mov edx, [edi - 4]
    mov ecx, [edi - 8]          // without a second argument it is not looked at
    jmp replacement_\name\()_body
    call backpatch_invocation
    jmp replacement_\name\()_body
    .fill 3, 1, 0x90
replacement_\name\()_body:
.endm

.macro end_body name, pairs:vararg
    .p2align 2
replacement_\name\()_end:
    .ifnb \pairs
    .long \pairs
    .else
    .long 0                     // a range includes its end: no body begins there
    .endif
.endm

// ---- Under the vector's monitor. The frame holds the monitor's node and the caller's registers, in the order of compiled
// frames. It is open from here to the end of the code.
#define FRAME 24
.macro open_frame
    sub esp, FRAME
77: mov [esp], ebp
    mov [esp + 4], ebx
    mov [esp + 8], esi
    mov [esp + 12], edi
    lea ebp, [esp + FRAME]
    call enter_sync_method_mp_int3_fp0
    mov esi, eax
.endm

// eax: the result
.macro close_frame
    lea ebp, [esp + FRAME]
    call exit_sync_method_int
    mov ebp, [esp]
    mov ebx, [esp + 4]
    mov esi, [esp + 8]
    mov edi, [esp + 12]
    add esp, FRAME
    ret
.endm

// Loads the element at `index` of the vector, or goes to `missing` or `outside`. A subclass may have set the count to
// more than there is room for.
.macro load_element to, vector, index, array, missing, outside
    mov \array, [\vector + VECTOR_DATA]
    test \array, \array
    jz \missing
    cmp \index, [\array + ARRAY_LENGTH]
    jae \outside
    mov \to, [\array + ARRAY_DATA + \index * 4]
.endm

// The vector's own method does it, as in the bytecode, and stands in the trace of what it throws. In: esi the vector,
// edx and ecx the arguments.
.macro call_method method
    mov eax, esi
    mov ebx, [\method]
    call [ebx + MB_COMPILED_CODE]
.endm

// boolean String.equals(Object)
    body string_equals
    cmp eax, edx
    je 8f
    test edx, edx
    jz 9f
    test dword ptr [edx + OBJ_LOCK], LOCK_IS_ARRAY
    jnz 9f
    mov ecx, [eax + OBJ_METHODS]  // the class is final: the table tells
    cmp ecx, [edx + OBJ_METHODS]
    jne 9f
    mov ecx, [eax + STRING_COUNT]
    cmp ecx, [edx + STRING_COUNT]
    jne 9f
    movd xmm0, esi
    movd xmm1, edi
    mov esi, [eax + STRING_VALUE]
    mov eax, [eax + STRING_OFFSET]
    lea esi, [esi + eax * 2 + ARRAY_DATA]
    mov edi, [edx + STRING_VALUE]
    mov edx, [edx + STRING_OFFSET]
    lea edi, [edi + edx * 2 + ARRAY_DATA]
1:  sub ecx, 2                  // two characters at a time, from the end
    jl 2f
    mov eax, [esi + ecx * 2]
    cmp eax, [edi + ecx * 2]
    je 1b
    jmp 3f
2:  cmp ecx, -1
    jne 4f
    mov ax, [esi]
    cmp ax, [edi]
    je 4f
3:  movd esi, xmm0
    movd edi, xmm1
9:  xor eax, eax
    ret
4:  movd esi, xmm0
    movd edi, xmm1
8:  mov eax, 1
    ret
    end_body string_equals

// int Random.next(int bits): without a lock, the seed changes in one piece.
    body random_next
    sub esp, 16
77: mov [esp], ebx
    mov [esp + 4], esi
    mov [esp + 8], edi
    mov [esp + 12], edx
    mov edi, eax
1:  mov eax, [edi + RANDOM_SEED]
    mov edx, [edi + RANDOM_SEED + 4]
    mov esi, eax                // the multiplier is 0x5DEECE66D
    mov ebx, edx
    imul ebx, ebx, 0xDEECE66D
    lea ebx, [ebx + esi * 4]
    add ebx, esi
    push edx
    push eax
    mov ecx, 0xDEECE66D
    mul ecx
    add ebx, edx
    add eax, 0xB
    adc ebx, 0
    movzx ecx, bx               // 48 bits
    mov ebx, eax
    pop eax
    pop edx
    lock cmpxchg8b [edi + RANDOM_SEED]
    jne 1b
    mov eax, ebx
    mov edx, ecx
    mov ecx, 48
    sub ecx, [esp + 12]
    shrd eax, edx, cl
    shr edx, cl
    test cl, 32
    cmovnz eax, edx
    mov ebx, [esp]
    mov esi, [esp + 4]
    mov edi, [esp + 8]
    add esp, 16
    ret
    end_body random_next, 77b, -16

// Object Vector.elementAt(int)
    body vector_element_at
    movd xmm0, ebx
    mov ecx, eax
    movzx eax, byte ptr [ecx + OBJ_LOCK]
    mov ebx, eax
    or ebx, FOREIGN_OWNER
    lock cmpxchg [ecx + OBJ_LOCK], ebx
    jne 2f
    cmp edx, [ecx + VECTOR_COUNT]
    jae 1f
    load_element eax, ecx, edx, ebx, 1f, 1f
    and dword ptr [ecx + OBJ_LOCK], 0xFF
    movd ebx, xmm0
    ret
1:  and dword ptr [ecx + OBJ_LOCK], 0xFF  // what is wrong shows below, where an exception releases the monitor
2:  movd ebx, xmm0
    mov eax, ecx
    open_frame
    cmp edx, [esi + VECTOR_COUNT]
    jae 3f
    load_element eax, esi, edx, ecx, 4f, 3f
    close_frame
3:  call exc_array_outofbounds
4:  call exc_null_pointer
    end_body vector_element_at, 77b, -FRAME

// int Vector.indexOf(Object)
    body vector_index_of
    open_frame
    xor ecx, ecx
    call_method replacement_index_of
    close_frame
    end_body vector_index_of, 77b, -FRAME

// int Vector.indexOf(Object, int)
    body vector_index_of_from
    open_frame
    mov edi, edx
    mov ebx, ecx
1:  cmp ebx, [esi + VECTOR_COUNT]
    jge 5f
    load_element edx, esi, ebx, edx, 7f, 8f
    test edi, edi
    jz 7f
    test dword ptr [edi + OBJ_LOCK], LOCK_IS_ARRAY
    jnz 2f                      // an array equals only itself
    mov eax, edi
    mov ecx, [edi + OBJ_METHODS]
    add ecx, [replacement_equals_place]
    mov ecx, [ecx]
    call [ecx + MB_COMPILED_CODE]
    test eax, eax
    jnz 6f
    inc ebx
    jmp 1b
2:  cmp edx, edi
    je 6f
    inc ebx
    jmp 1b
5:  mov ebx, -1
6:  mov eax, ebx
    close_frame
7:  call exc_null_pointer
8:  mov edx, ebx
    call exc_array_outofbounds
    end_body vector_index_of_from, 77b, -FRAME

// boolean Vector.contains(Object)
    body vector_contains
    open_frame
    xor ecx, ecx
    call_method replacement_index_of
    not eax
    shr eax, 31
    close_frame
    end_body vector_contains, 77b, -FRAME

// boolean Vector.removeElement(Object)
    body vector_remove_element
    open_frame
    xor ecx, ecx
    call_method replacement_index_of
    mov edx, eax
    xor eax, eax
    test edx, edx
    js 1f
    call_method replacement_remove_at
    mov eax, 1
1:  close_frame
    end_body vector_remove_element, 77b, -FRAME

// void Vector.removeElementAt(int)
    body vector_remove_element_at
    open_frame
    mov ecx, [esi + VECTOR_DATA]
    mov ebx, [esi + VECTOR_COUNT]
    cmp edx, ebx
    jae 4f
    test ecx, ecx
    jz 5f
    cmp ebx, [ecx + ARRAY_LENGTH]
    ja 4f
    dec ebx
    mov [esi + VECTOR_COUNT], ebx
    lea edi, [ecx + ARRAY_DATA + edx * 4]
    lea esi, [edi + 4]
    lea eax, [ecx + ARRAY_DATA + ebx * 4]
    sub ebx, edx
    push eax
    call system_arraycopy_4byte
    pop eax
    mov dword ptr [eax], 0
    close_frame
4:  call exc_array_outofbounds
5:  call exc_null_pointer
    end_body vector_remove_element_at, 77b, -FRAME

    .data
    .globl replacement_equals_place, replacement_index_of, replacement_remove_at
replacement_equals_place:       // of `equals` in every method table, in bytes
    .long 0
replacement_index_of:           // method block of Vector.indexOf(Object, int)
    .long 0
replacement_remove_at:          // method block of Vector.removeElementAt(int)
    .long 0

    .section .note.GNU-stack, "", @progbits
