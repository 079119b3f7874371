// Places where compiled code relies on a call having one target. While it has, the site does nothing and the
// code goes on in the bound method's body; afterwards the site is a jump to the general call.

#include "hierarchy/hierarchy.h"
#include "memory/code.h"
#include "memory/compile_frame.h"
#include "memory/pool.h"
#include "sequences/late_binding.h"
#include "sequences/sequences.h"
#include "trace/trace.h"
#include "sequences/sources.h"
#include "x86/instruction.h"
#include "x86/line_map.h"

struct guarded_call {
    guarded_call *next;
    uint8_t *address;
    const cattr *c;
    int32_t label;
};

// One instruction, so that no thread can stand within it. The flags are free between blocks.
static uint8_t *gen_patchable(inst_attr *ia, int receiver) {
    keep_whole(ia, 0, CODE_HEAD);
    Instruction i;
    begin_instruction(i, ia);
    uint8_t *const address = i.at;
    if (receiver == NO_REG) {
        SAY(i, "  test eax, 00000000h");
        put_byte(i, 0xA9);
        put_dword(i, 0);
    } else {
        SAY(i, "  cmp [%s+00000000h], %s", reg_name(receiver), reg_name(receiver));
        put_byte(i, 0x39);
        i.at += modrm_and_sib(ia, i.at, receiver, receiver, 0, 0, 0, true, false, nullptr);
    }
    end_instruction(i);
    if (receiver != NO_REG) note_line(ia, ia->md.place.line);
    return address;
}

void gen_cha_patch(inst_attr *ia, const cattr *c, const op_desc &receiver, int general_bb) {
    int reg = NO_REG;
    if (!is_op_vacant(receiver)) {
        reg = read_operand(ia, receiver);
        release(ia, reg);
    }
    const int32_t label = *link_blocks(ia, &general_bb, 1);
    UnscheduledCode here(ia);
    auto *site = wmem_new<guarded_call>(ia->minfo->wsid);
    *site = {ia->guarded_calls, gen_patchable(ia, reg), c, label};
    ia->guarded_calls = site;
}

void create_patch_sites(inst_attr *ia, methodinformation *minfo) {
    compile_frame *frame = current_compile_frame();
    if (!frame) return;
    frame->patch_sites = nullptr;
    int n = 0;
    for (const guarded_call *site = ia->guarded_calls; site; site = site->next) ++n;
    if (n == 0) return;
    auto *sites = static_cast<patch_sites *>(
        alloc_committed_memory(&minfo->committed_chain, sizeof(patch_sites) + (n - 1) * sizeof(patch_site)));
    if (!sites) throw AttemptAbandoned{"no memory for patch sites"};
    sites->n = 0;
    for (const guarded_call *site = ia->guarded_calls; site; site = site->next)
        sites->sites[sites->n++] = {site->address,
                                    reinterpret_cast<const uint8_t *>(address_of_label(ia, site->label)),
                                    Get_CHAPATCH_MB(site->c), Is_interface_chapatch(site->c)};
    frame->patch_sites = sites;
}
