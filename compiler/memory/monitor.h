// Monitors of the machine that live in the compiler's own data, and the guard that holds one.
//
// They are re-entrant. Before the link vector is bound, as in tests without a machine, nothing is locked.
#pragma once

#include "machine/link_vector.h"

struct Monitor {
    alignas(8) char storage[MONITOR_STORAGE];
    void init() {
        if (vm.mon_init) vm.mon_init(storage);
    }
};

class MonitorGuard {
  public:
    explicit MonitorGuard(Monitor &m) : monitor(m) {
        if (vm.mon_enter) vm.mon_enter(monitor.storage);
    }
    ~MonitorGuard() {
        if (vm.mon_exit) vm.mon_exit(monitor.storage);
    }
    MonitorGuard(const MonitorGuard &) = delete;
    MonitorGuard &operator=(const MonitorGuard &) = delete;

  private:
    Monitor &monitor;
};
