// What stands in the routine table for a routine that does not exist yet: its name is printed and the process
// ends. The definitions are weak, so the routine takes its place by being written.

    .intel_syntax noprefix
    .text

#define RUNTIME_SLOT(number, name) \
    .weak name; name: push number; jmp unbuilt_slot;
#include "ir/runtime_slots.def"

unbuilt_slot:
    mov eax, [esp]
    and esp, -16
    call unbuilt_routine

    .section .note.GNU-stack, "", @progbits
