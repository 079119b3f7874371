// Copies between arrays that may overlap.
//
// Elements of 2, 4 and 8 bytes are moved whole, because other threads may read them meanwhile: their arrays are
// aligned to the element.

    .intel_syntax noprefix
    .text

// esi source, edi destination, ebx number of elements. Upward; right when the destination does not lie inside the
// source. Destroys ebx, esi and edi.
    .globl system_arraycopy_1byte, system_arraycopy_2byte, system_arraycopy_4byte, system_arraycopy_8byte
system_arraycopy_8byte:
    add ebx, ebx
system_arraycopy_4byte:
    add ebx, ebx
system_arraycopy_2byte:
    add ebx, ebx
system_arraycopy_1byte:
    sub ebx, 16
    jl 2f
1:  movdqu xmm0, [esi]
    movdqu [edi], xmm0
    add esi, 16
    add edi, 16
    sub ebx, 16
    jge 1b
2:  test bl, 8                  // the low bits still hold the rest
    jz 3f
    movq xmm0, qword ptr [esi]
    movq qword ptr [edi], xmm0
    add esi, 8
    add edi, 8
3:  test bl, 4
    jz 4f
    mov eax, [esi]
    mov [edi], eax
    add esi, 4
    add edi, 4
4:  test bl, 2
    jz 5f
    mov ax, [esi]
    mov [edi], ax
    add esi, 2
    add edi, 2
5:  test bl, 1
    jz 6f
    mov al, [esi]
    mov [edi], al
6:  ret

// The same downward; esi and edi point behind the last elements.
    .globl system_arraycopy_1byte_r, system_arraycopy_2byte_r, system_arraycopy_4byte_r, system_arraycopy_8byte_r
system_arraycopy_8byte_r:
    add ebx, ebx
system_arraycopy_4byte_r:
    add ebx, ebx
system_arraycopy_2byte_r:
    add ebx, ebx
system_arraycopy_1byte_r:
    sub ebx, 16
    jl 2f
1:  sub esi, 16
    sub edi, 16
    movdqu xmm0, [esi]
    movdqu [edi], xmm0
    sub ebx, 16
    jge 1b
2:  test bl, 8
    jz 3f
    sub esi, 8
    sub edi, 8
    movq xmm0, qword ptr [esi]
    movq qword ptr [edi], xmm0
3:  test bl, 4
    jz 4f
    sub esi, 4
    sub edi, 4
    mov eax, [esi]
    mov [edi], eax
4:  test bl, 2
    jz 5f
    sub esi, 2
    sub edi, 2
    mov ax, [esi]
    mov [edi], ax
5:  test bl, 1
    jz 6f
    mov al, [esi - 1]
    mov [edi - 1], al
6:  ret

    .section .note.GNU-stack, "", @progbits
