// Small objects and arrays, from the piece of the heap that belongs to the thread: its allocation cache.
//
// The machine fills the cache with cleared memory; no other thread touches it. What is large, wrong or does not fit
// takes the general call. In and out as for that one (ir/runtime_slots.def).

#include "machine/offsets.h"
#include "runtime/entry.h"

    .intel_syntax noprefix
    .data
    .globl jit_small_object, jit_small_array
jit_small_object: .long 0x180      // bytes of data. 0: each allocation takes the general call, which traces it
jit_small_array: .long 0x180 / 4  // elements
    .text

// `size` becomes the object's address. With too little room left it keeps its value, and the code goes on at `miss`.
.macro take_from_cache size, ee, miss
    GET_EE(\ee)
    sub [\ee + EE_CACHE_ROOM], \size
    jb 9f
    xadd [\ee + EE_CACHE_NEXT], \size
    .subsection 1
9:  add [\ee + EE_CACHE_ROOM], \size
    jmp \miss
    .previous
.endm

    .globl jit_newobject  // class; keeps all other registers
jit_newobject:
    push edx
    push ecx
    mov edx, [eax + CB_INSTANCE_SIZE]
    cmp edx, [jit_small_object]
    jae 1f
    add edx, OBJ_DATA + 7
    and edx, -8
    take_from_cache edx, ecx, 1f
    mov eax, [eax + CB_METHOD_TABLE]
    mov [edx + OBJ_METHODS], eax
    mov eax, edx
    pop ecx
    pop edx
    ret
1:  pop ecx
    pop edx
    jmp jit_newobject_general

    .globl jit_newarray  // element type, count
jit_newarray:
    cmp edx, [jit_small_object]
    jae jit_newarray_general
    push ebx
    mov ebx, edx
    mov ecx, eax
    and ecx, 3  // of the size's logarithm
    shl ebx, cl
    add ebx, OBJ_DATA + 7
    and ebx, -8
    take_from_cache ebx, ecx, 1f
    lea eax, [8 * eax + OBJ_ARRAY]
    mov [ebx], edx
    mov [ebx + OBJ_LOCK], eax
    mov eax, ebx
    pop ebx
    ret
1:  pop ebx
    jmp jit_newarray_general

    .globl jit_anewarray_quick  // index, count, constant pool
jit_anewarray_quick:
    cmp edx, [jit_small_array]
    jae jit_anewarray_quick_general
    push ebx
    push ecx
    lea ebx, [4 * edx + 4 + OBJ_DATA + 7]  // the class of the elements lies behind the last
    and ebx, -8
    take_from_cache ebx, ecx, 1f
    pop ecx
    mov eax, [ecx + 4 * eax]
    mov [ebx], edx
    mov dword ptr [ebx + OBJ_LOCK], OBJ_ARRAY_OF_REFERENCES
    mov [ebx + OBJ_DATA + 4 * edx], eax
    mov eax, ebx
    pop ebx
    ret
1:  pop ecx
    pop ebx
    jmp jit_anewarray_quick_general

    .section .note.GNU-stack, "", @progbits
