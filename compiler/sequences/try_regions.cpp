// The frame's registration record while a method with handlers runs: which try region it is in, its end
// before a return; and how a handler starts.

#include "trace/trace.h"
#include "sequences/sources.h"
#include "sequences/sequences.h"

// No register is free for it: at the method's start the arguments are still in theirs.
void gen_init_try_region(inst_attr *ia, int region) {
    print_codefile_ia(ia, "gen_init_try_region\n");
    UnscheduledCode here(ia);
    _gen_move_mm_i4(ia, ESP, 0, 0, FRAME_TRY_REGION - current_sp_offset_ia_md(ia), region, SZ_DWORD);
}

void gen_sehr_unlink(inst_attr *ia) {
    UnscheduledCode here(ia);
    _gen_move_gr_mem(ia, ECX, ESP, 0, 0, FRAME_REGISTRATION - current_sp_offset_ia_md(ia), SZ_DWORD,
                     SEG_NONE);
    _gen_move_fs_gr(ia, ECX);
}

// The search for the handler has left the exception in eax.
void gen_catch_receive(inst_attr *ia, const op_desc &dst) {
    if (!is_op_vacant(dst)) bind_result(ia, dst, new_register(ia, RM_EAX));
}
