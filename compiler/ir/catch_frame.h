// The compiled catch-frame table: which handler of a compiled method catches an exception.
//
// Pass 1 makes one `cf_jit` for each entry of the exception table, with block numbers, and leaves the table's
// address in `compiled_CatchFrame` of the first entry. Once the code is written, `set_cf_jit_handlers` adds
// the regions and turns the blocks of the handlers into addresses. The runtime looks up
// table[0].regions[try region of the frame] and tries its catchers in order. All of it lies in the method's
// committed memory and lives as long as its code.
#pragma once

#include <cstddef>
#include <cstdint>

struct catcher {
    uint32_t reserved;
    const char *exc_name;  // name of the caught class, 0 = catches everything
    void *hdlr;            // native address
    int32_t use_object;    // 0: the handler drops the exception object
};

struct ccf {
    int32_t n_catcher;   // -1: the same as the region before it, carried by no block
    catcher *entry_top;  // innermost first
};

struct cf_jit {
    int32_t start, end;  // blocks start <= b < end are covered; both 0 when none is reachable
    int32_t handler;     // block, later its native address
    ccf *regions;        // in entry 0: one for each entry of the table
    uint16_t catchType;
    int16_t reserved;
};

static_assert(sizeof(catcher) == 16 && sizeof(ccf) == 8 && sizeof(cf_jit) == 20);
static_assert(offsetof(cf_jit, regions) == 12 && offsetof(cf_jit, catchType) == 16);
