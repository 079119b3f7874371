// What the machine's kernel layer offers the compiler: limits and pages of the current thread's stack, and
// facts of the system. The program exports these by name. 0 = success.
#pragma once

extern "C" {

struct InfoBlocks {
    char *low;   // the stack may grow down to here; four pages below the end of its guard zone
    char *high;  // behind its last byte
};

int TskGetInfoBlocks(InfoBlocks *blocks);

enum SysInfoItem {
    SYSINFO_PAGE_SIZE = 10,
    SYSINFO_PROCESSORS = 26,
};

// Stores the items from first to last, 4 bytes each.
int TskQuerySysInfo(int first, int last, void *buf, int size);

enum SetMemFlags {
    SETMEM_GUARD = 0x1B,  // commit, guard, read, write
    SETMEM_DECOMMIT = 0x20,
};

// For pages of the current thread's guard zone: closes the zone, so that the next overflow is noticed again.
int TskSetMem(void *p, int size, int flags);
}
