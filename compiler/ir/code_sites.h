// Code that the runtime completes once the program gets there: what those who write such a site (sequences/)
// and those who patch it (runtime/) must agree on.
//
// Each site saves registers, loads arguments, calls a gate and restores the registers; the runtime finds
// everything from the return address of that call.
#pragma once

// After the call of an interface method that was not resolved stand three words. Assembly reads them, too.
#define INTERFACE_SITE_METHOD 0  // the method block, once it is resolved
#define INTERFACE_SITE_GUESS 4   // address of a cell: where the last class had the interface
#define INTERFACE_SITE_SIZE 12   // the third word is the number of argument words

#ifdef __cplusplus
#include <cstddef>

#include "ir/registers.h"

constexpr int SITE_CALL = 5, SITE_MOVE = 5, SITE_JUMP_DISTANCE = 1;  // bytes; a push, pop or return is one

// The word that names a constant-pool entry.
enum SiteIndexBits : uint32_t {
    SITE_INDEX = 0x3FFFFFFF,
    SITE_VALUE_UNUSED = 0x80000000,  // loads
    SITE_STATIC_CALL = 0x80000000,   // direct calls
};

// ---- Sites that call a stub: fields, and direct calls
//      site   call stub; for a field no-operations up to the length of the finished instruction
//      stub   push the registers; load arguments; call gate; pop them; ret
// After the return of a field's stub stands the finished instruction, with ADDRESS_PATCHED_LATER for the
// address; after that of a call's stub, the push of the method block that precedes a direct call's first
// target.
constexpr Reg FIELD_STUB_SAVES[] = {EAX, ECX, EBX};
constexpr Reg CALL_STUB_SAVES[] = {EAX, EBX};

template <size_t N>
constexpr int after_stub(const Reg (&)[N]) {  // from the gate's return address on
    return N + 1;
}

// ---- Sites in line: virtual calls, and the initialisation of a class
//      jmp short over nothing, later to where the code goes on
//      push the registers; load `arguments` constants; call gate; pop them
constexpr Reg VIRTUAL_SITE_SAVES[] = {EAX, EBX};
constexpr int VIRTUAL_SITE_ARGUMENTS = 2;
constexpr Reg CLASS_SITE_SAVES[] = {EAX, EDX, ECX};
constexpr int CLASS_SITE_ARGUMENTS = 3;

template <size_t N>
constexpr int back_to_jump(const Reg (&)[N],
                           int arguments) {  // from the gate's return address to the distance
    return SITE_JUMP_DISTANCE + N + SITE_MOVE * arguments + SITE_CALL;
}
template <size_t N>
constexpr int length_after_jump(const Reg (&saves)[N], int arguments) {  // up to the last pop
    return back_to_jump(saves, arguments) - SITE_JUMP_DISTANCE + N;
}

// After a virtual call's last pop: room for the finished call, in which the runtime finds what it needs.
struct VirtualSiteRoom {
    uint32_t kind;             // INVOKE_OP_VIRTUAL
    uint32_t receiver, table;  // encoder registers
    uint32_t unused[5];
};
#endif
