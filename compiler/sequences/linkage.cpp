// How a block is left: straight to the next one, or through a stub that brings the registers into its state.

#include "sequences/linkage.h"

#include "memory/pool.h"
#include "regs/regs.h"
#include "trace/trace.h"
#include "sequences/sequences.h"

static int label_of_edge(inst_attr *ia, int to) {
    const int from = ia->current_bb, n_bb = ia->minfo->n_bb;
    jit_assert(current_sp_offset_ia_md(ia) == ia->BB_tbl[to]->initial_sp_offset);
    if (BB_set_register_info(ia, from, to)) return to;
    // Cases of a switch share a stub.
    for (int i = ia->links.n - 1; i >= 0 && ia->links[i].from == from; --i)
        if (ia->links[i].to == to && equal_register_info(ia, ia->links[i].state)) return n_bb + i;
    ia->links.add() = {from, to, save_register_info(ia), int16_t(current_sp_offset_ia_md(ia)), 0};
    return n_bb + ia->links.n - 1;
}

const int32_t *link_blocks(inst_attr *ia, const int32_t *blocks, int n) {
    auto *labels = wmem_new<int32_t>(ia->minfo->wsid, n);
    for (int i = 0; i < n; ++i)
        labels[i] = i > 0 && blocks[i] == blocks[i - 1] ? labels[i - 1] : label_of_edge(ia, blocks[i]);
    return labels;
}

void gen_jmp_to_bb(inst_attr *ia, int cond, int bb) { gen_jump_to_label(ia, cond, label_of_edge(ia, bb)); }

void gen_go_on_in_bb(inst_attr *ia, int bb, int next) {
    BB_reg_finalize(ia, ia->current_bb, bb);
    if (bb != next) gen_jump_to_label(ia, JMP_UNCOND, bb);
}

void gen_edge_stubs(inst_attr *ia) {
    for (edge_stub &stub : ia->links) {
        print_codefile_ia(ia, "-- edge from BB[%d] to BB[%d]\n", stub.from, stub.to);
        stub.address = ia->pass == 1 ? ia->byte_count : reinterpret_cast<uintptr_t>(ia->CP);
        ia->current_bb = stub.from;
        continue_at_sp_offset(ia, stub.sp_offset);
        restore_register_info(ia, stub.state);
        const CodeOfBlock here(ia, stub.from);
        gen_go_on_in_bb(ia, stub.to, -1);
    }
    ia->current_bb = 0;
}
