// What a method with an exception table does for its handlers.
//
// Its frame has a registration record with the number of the try region that runs; blocks that enter another one
// store it. A handler begins with the exception in eax and nothing else in registers.

#include "regs/regs.h"
#include "trace/trace.h"
#include "x86/x86.h"

void gen_init_try_region(inst_attr *ia, int region) {
    print_codefile_ia(ia, "gen_init_try_region\n");
    const bool in_try = Is_intry_bbattr(ia->BB_tbl[ia->current_bb]);
    gen_move_mm_i4_cs(ia, ESP, 0, 0, FRAME_TRY_REGION - current_sp_offset_ia_md(ia), region, SZ_DWORD,
                      in_try ? STACK_STORE | MEM_WRITE_IN_TRY : uint32_t{STACK_STORE});
}

// The result is in its registers already.
void gen_sehr_unlink(inst_attr *ia) {
    _gen_move_gr_mem(ia, ECX, ESP, 0, 0, FRAME_REGISTRATION - current_sp_offset_ia_md(ia), SZ_DWORD, SEG_NONE);
    _gen_move_fs_gr(ia, ECX);
}

void gen_catch_receive(inst_attr *ia, const op_desc &dst) {
    _assoc_int_oprnd(ia, dst, _set_rd_int_oprnd(ia, dst, RM_EAX, 0, true));
}
