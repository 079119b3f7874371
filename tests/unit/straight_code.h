// Straight-line code over locals, for tests of code sequences: compiled in both passes, then run.
//
// The locals of a program are the words of a record of its own. Longs and doubles begin at even words; their
// high word is the first local.
#pragma once

#include <vector>

#include "codegen_context.h"
#include "regs/regs.h"
#include "unit.h"
#include "x86/data_table.h"
#include "x86/monitors.h"

struct StraightCode {
    codegen_context c{"()V"};
    inst_attr *ia = &c.ia;
    bbattribute blocks[3]{};
    bbattribute *table[3] = {&blocks[0], &blocks[1], &blocks[2]};
    int32_t first = 1;
    std::vector<local_spill> spills;
    cattr record{};  // the operation that the sequences see
    cattr *slot = &record;
    int first_pair;  // from this local on, two belong together

    StraightCode(int n_locals, int first_pair) : spills(n_locals), first_pair(first_pair) {
        c.minfo.code_file = nullptr;
        c.minfo.bb_table = ia->BB_tbl = table;
        c.minfo.n_bb = 3;
        c.minfo.nlocals = n_locals;
        c.minfo.maxstack = 4;
        c.minfo.n_invoke = 1;
        c.minfo.method_attrib = MATTR_NO_LIVEVAR | MATTR_NO_MEANTIME;
        ia->spill_table = spills.data();
        blocks[0].fwd_entry = &first;
        blocks[0].n_fwd_entry = 1;
        blocks[1].code = &slot;
        blocks[1].n_code = 1;
    }

    // Emits what `emit` does within one block, and runs it on the words.
    template <typename Emit>
    void run(void *words, int processor, bool scheduled, Emit emit) {
        processor_type = processor;
        IS_CMOV_SUPPORTED = processor == PENTIUM_PRO;
        wmem_rewind(c.minfo.wsid);  // the tables of the run before lay there
        ia->md.throws = {c.minfo.wsid, nullptr, 0, 0};
        ia->md.lines.bytes = {c.minfo.wsid, nullptr, 0, 0};
        cs_method_init(ia);
        std::fill(spills.begin(), spills.end(), local_spill{});
        ia->flags = CG_NOT_SCHEDULED;
        pass(1, emit);
        const int counted = ia->byte_count;
        assign_spill_slots(ia);
        if (scheduled) ia->flags &= ~CG_NOT_SCHEDULED;
        pass(2, emit);
        CHECK(ia->CP - c.code <= counted);

        const uint16_t double_precision = 0x027F, standard = 0x037F;
        asm volatile("fldcw %0" : : "m"(double_precision));
        reinterpret_cast<void (*)(void *)>(c.code)(words);
        uint16_t environment[14];  // word 4: which x87 registers are in use
        asm volatile("fnstenv %0" : "=m"(environment));
        CHECK(environment[4] == 0xFFFF);
        asm volatile("fldcw %0" : : "m"(standard));
    }

  private:
    template <typename Emit>
    void pass(int pass, Emit emit) {
        c.start_pass(pass);
        ia->md.n_throws = 0;
        ia->invalid_fop_sites = nullptr;
        ia->monitor_sites = nullptr;
        ia->datatable = nullptr;
        ia->current_bb = 0;
        init_use_regs(ia);
        gen_frame_allocate(ia);
        transfer(true);
        ia->current_bb = 1;
        initialize_reg_alloc(ia, c.minfo.wsid);
        prepare_reg_alloc(ia);
        BB_reg_initialize(ia, 1);
        open_CS_scope(ia);
        emit();
        BB_flush_registers(ia, false);
        close_CS_scope(ia);
        ia->current_bb = 0;
        transfer(false);
        gen_restore_csr(ia);
        gen_frame_release(ia);
        _gen_ret(ia);
        gen_sync_slow_paths(ia);
        gen_invalid_fop_recovery(ia);
        gen_datatable_section(ia);
    }

    void transfer(bool in) {
        _gen_move_gr_mem(ia, EAX, ESP, 0, 0, 4 - ia->md.current_sp_offset, SZ_DWORD, SEG_NONE);
        for (int local = 0; local < c.minfo.nlocals; ++local) {
            const int word = local < first_pair ? local : local ^ 1;
            const int disp = local_index_to_c_ofst(ia, local, false) - ia->md.current_sp_offset;
            if (in) {
                _gen_move_gr_mm(ia, ECX, EAX, 0, 0, 4 * word);
                _gen_move_mm_gr(ia, ESP, 0, 0, disp, ECX, SZ_DWORD);
            } else {
                _gen_move_gr_mm(ia, ECX, ESP, 0, 0, disp);
                _gen_move_mm_gr(ia, EAX, 0, 0, 4 * word, ECX, SZ_DWORD);
            }
        }
    }
};
