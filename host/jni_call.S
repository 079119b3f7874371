// Calls a C function with n words of arguments: T call_library_T(void *function, const uint32_t *words, int n). The
// result stays where the function has left it, whatever its type.

    .intel_syntax noprefix
    .text
    .globl call_library_int, call_library_long, call_library_float, call_library_double
call_library_int:
call_library_long:
call_library_float:
call_library_double:
    push ebp
    mov ebp, esp
    push esi
    push edi
    mov ecx, [ebp + 16]
    lea eax, [ecx * 4]
    sub esp, eax
    and esp, -16
    mov esi, [ebp + 12]
    mov edi, esp
    rep movsd
    call [ebp + 8]
    lea esp, [ebp - 8]
    pop edi
    pop esi
    pop ebp
    ret

    .section .note.GNU-stack, "", @progbits
