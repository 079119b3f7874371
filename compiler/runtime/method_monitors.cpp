// Monitors when the lock word alone does not decide (runtime/method_monitors.S).

#include <cstddef>

#include "machine/link_vector.h"

static_assert(offsetof(MachineLink, wanted_lock) == 216);  // as method_monitors.S has it

extern "C" {

VREG void enter_monitor_slowly(Object *o, uint32_t lock_word, ExecEnv *ee) {
    if (lock_word & LOCK_INFLATED) {
        vm.monitors->enter_inflated(o, ee, lock_word);
    } else {
        vm.monitors->enter(o, ee);
    }
}

VREG void exit_monitor_slowly(Object *o, uint32_t lock_word, ExecEnv *ee) {
    if (lock_word & LOCK_INFLATED) {
        vm.monitors->exit_inflated(o, ee, lock_word);
    } else {
        vm.monitors->exit(o, ee);
    }
}
}
