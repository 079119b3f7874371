// Locks that only the compiler asks of the machine; for the rest see host/threads.h.
#pragma once

#include "machine/link_vector.h"

namespace host {

void lock_compile(methodblock *mb);
void unlock_compile(methodblock *mb);

// In MONITOR_STORAGE bytes of the caller's, 8-byte aligned. Any thread may use them.
void make_monitor(void *storage);
void enter_monitor(void *storage);
void exit_monitor(void *storage);

}  // namespace host
