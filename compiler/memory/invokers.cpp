// Pairs of interpreter and first-call invokers.

#include "memory/invokers.h"

#include "machine/link_vector.h"

namespace {

using Slot = void *MachineLink::*;
struct Pair {
    Slot interpreter, first_call;
};

// [with exception table][synchronized]
constexpr Pair bytecode_pairs[2][2] = {
    {{&MachineLink::invoke_plain, &MachineLink::first_call_plain},
     {&MachineLink::invoke_sync, &MachineLink::first_call_sync}},
    {{&MachineLink::invoke_table, &MachineLink::first_call_table},
     {&MachineLink::invoke_table_sync, &MachineLink::first_call_table_sync}},
};

constexpr Pair abstract_pair = {&MachineLink::invoke_abstract, &MachineLink::first_call_abstract};

// [synchronized], in the order in which the current invoker is compared
constexpr Pair native_pairs[2][3] = {
    {{&MachineLink::invoke_native2, &MachineLink::first_call_native2},
     {&MachineLink::invoke_jni, &MachineLink::first_call_jni},
     {&MachineLink::invoke_native1, &MachineLink::first_call_native1}},
    {{&MachineLink::invoke_native2_sync, &MachineLink::first_call_native2_sync},
     {&MachineLink::invoke_jni_sync, &MachineLink::first_call_jni_sync},
     {&MachineLink::invoke_native1_sync, &MachineLink::first_call_native1_sync}},
};

void exchange_invoker(methodblock *mb, Slot Pair::*from, Slot Pair::*to) {
    bool synchronized = mb->fb.access & ACC_SYNCHRONIZED;
    if (!(mb->fb.access & (ACC_NATIVE | ACC_ABSTRACT))) {
        mb->invoker = vm.*(bytecode_pairs[mb->exception_table_length > 0][synchronized].*to);
        return;
    }
    if (mb->invoker == vm.*(abstract_pair.*from)) {
        mb->invoker = vm.*(abstract_pair.*to);
        return;
    }
    for (const Pair &pair : native_pairs[synchronized]) {
        if (mb->invoker != vm.*(pair.*from)) continue;
        mb->invoker = vm.*(pair.*to);
        return;
    }
}

}  // namespace

void set_first_call_invoker(methodblock *mb) { exchange_invoker(mb, &Pair::interpreter, &Pair::first_call); }
void set_interpreter_invoker(methodblock *mb) { exchange_invoker(mb, &Pair::first_call, &Pair::interpreter); }

void set_first_call_invoker_again(methodblock *mb) {
    if (!(mb->fb.access & ACC_NATIVE)) return set_first_call_invoker(mb);
    // The machine says of which kind it is, in the order of native_pairs but for the last two.
    const Pair *pairs = native_pairs[(mb->fb.access & ACC_SYNCHRONIZED) != 0];
    const Pair *kind = vm.link_native2(mb)   ? &pairs[0]
                       : vm.link_native1(mb) ? &pairs[2]
                       : vm.link_jni(mb)     ? &pairs[1]
                                             : nullptr;
    if (kind) mb->invoker = vm.*(kind->first_call);
}
