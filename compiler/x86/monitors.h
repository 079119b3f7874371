// Monitors in line: what is free, or this thread's own already, is taken and left without a call.
//
// While only one Java thread exists a free lock is taken with plain instructions: the machine's word
// `plain_locks` lies above the lock word then, and is 0 otherwise. All else stands behind the blocks: counted
// entries, the compare-and-exchange against other threads, and what the machine has to do. No register is
// lost there but the ones named here.
#pragma once

#include "ir/codegen.h"

// `object` is a register, or the address of a class. `environment` holds the thread's; both registers are
// destroyed. With `has_x87_values` the x87 registers in use are kept, too.
void gen_take_monitor(inst_attr *ia, int object, int environment, int word, bool has_x87_values);
// Of a monitor that this thread holds for sure.
void gen_leave_monitor(inst_attr *ia, int object, int word, bool has_x87_values);
// Raises IllegalMonitorStateException if it doesn't.
void gen_check_and_leave_monitor(inst_attr *ia, int object, int environment, bool has_x87_values);

void gen_sync_slow_paths(inst_attr *ia);  // the section behind the blocks

void gen_load_environment(inst_attr *ia, int reg);
