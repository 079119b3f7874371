// Forms the tiles, the regions of a method in which locals live in registers.

#include "regs/stack_regs.h"
#include "trace/trace.h"

// What says that a block lies in a loop, or where in it.
constexpr uint32_t LOOP_BITS = ~0xBFFF7000u;

int tile_reg_alloc(methodinformation *minfo, local_entry *) {
    print_debugfile_minfo(minfo, "=========== Enter tile_reg_alloc =============== \n");
    jit_assert(Is_no_bb_local_tbl_minfo(minfo));
    for (int i = 0; i < nbb_minfo(minfo); i++) {
        a_bb_minfo(minfo, i)->tile_id = NON_TILE_ID;
        a_bb_minfo(minfo, i)->attr &= ~LOOP_BITS;
    }
    minfo->n_tiles = 0;
    minfo->tile_table = nullptr;
    return 0;
}
