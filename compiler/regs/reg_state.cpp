// The state of the registers as a whole: prepared for a method, cleared, saved, restored.

#include <algorithm>

#include "ir/local_set.h"
#include "memory/pool.h"
#include "regs/reg_state.h"

// ---- Status of one register

packed_status get_status(const reg_status &status, int i) {
    const uint32_t *masks = &status.U;
    packed_status value = 0;
    for (int k = 0; k < N_STATUS_MASKS; ++k) value |= (masks[k] >> i & 1) << k;
    return value;
}

// U stays.
static void clear_status(reg_status &status, int i) {
    const uint32_t got_records = status.U;
    set_status(status, i, 0);
    status.U = got_records;
}

void vacate_ireg(inst_attr *ia, int reg) {
    ireg_op(ia, reg) = VACANT_OP;
    clear_status(ia->curr_int_reg_status, reg);
}

void vacate_freg(inst_attr *ia, int slot) {
    freg_op(ia, slot) = VACANT_OP;
    clear_status(ia->curr_fp_reg_status, slot);
}

void make_work_ireg(inst_attr *ia, int reg) {
    ireg_op(ia, reg) = {OP_KIND_REGISTER, OP_TYPE_INT, 0, reg, nullptr};
    set_status(ia->curr_int_reg_status, reg, PS_HELD);
}

// ---- The whole

static void clear_current_register_info(inst_attr *ia) {
    print_codefile_ia(ia, "REG: clear_current_register_info\n");
    static_cast<reg_info &>(*ia) = {};
    for (op_desc *set : {ia->curr_int_reg, ia->init_int_reg})
        std::fill_n(set, NUMBER_OF_INT_WORK_REG, VACANT_OP);
    std::fill_n(ia->curr_fp_reg, NUMBER_OF_FP_WORK_REG, VACANT_OP);
}

void initialize_reg_alloc(inst_attr *ia, wpc *pool) {
    methodinformation *minfo = ia->minfo;
    ia->fp_entry_is_double = wmem_new<bool>(pool, minfo->maxstack);
    clear_current_register_info(ia);
    ia->next_use = ia->last_access = nullptr;
#if KESTR_DEBUG
    ia->lost = wmem_new<uint8_t>(pool, minfo->nlocals + 1);
#endif
    if (!Is_no_meantime_minfo(minfo)) {
        ia->next_use = wmem_new<uint16_t>(pool, minfo->nlocals);
        ia->last_access = wmem_new<uint16_t>(pool, minfo->nlocals);
    }
    for (int i = 0; i < minfo->n_bb - 1; ++i) minfo->bb_table[i]->reg_info = nullptr;
}

reg_info *save_register_info(inst_attr *ia) {
    print_codefile_ia(ia, "REG: save_register_info\n");
    clear_fp_stack(ia);
    return wmem_copy<reg_info>(ia->minfo->wsid, *ia);
}

void restore_register_info(inst_attr *ia, const reg_info *saved) {
    jit_assert(saved != 0);
    print_codefile_ia(ia, "REG: restore_register_info\n");
    static_cast<reg_info &>(*ia) = *saved;
    if (ia->lost) std::fill_n(ia->lost, ia->minfo->nlocals, 0);
}

template <int N>
static bool equal_records(const op_desc (&a)[N], const reg_status &sa, const op_desc (&b)[N],
                          const reg_status &sb) {
    if (sa.in_use != sb.in_use) return false;
    for (int i = 0; i < N; ++i) {
        if (!is_set(sa.in_use, i)) continue;
        if (!is_same_op(a[i], b[i]) || (get_status(sa, i) ^ get_status(sb, i)) & (PS_VALID | PS_DIRTY))
            return false;
    }
    return true;
}

bool equal_register_info(const inst_attr *ia, const reg_info *saved) {
    return equal_records(ia->curr_int_reg, ia->curr_int_reg_status, saved->curr_int_reg,
                         saved->curr_int_reg_status) &&
           equal_records(ia->curr_fp_reg, ia->curr_fp_reg_status, saved->curr_fp_reg,
                         saved->curr_fp_reg_status) &&
           ia->hw_fp_stack_top == saved->hw_fp_stack_top &&
           ia->hw_fp_stack_bottom == saved->hw_fp_stack_bottom;
}

// ---- Counts and sets

int num_of_free_int_regs(const inst_attr *ia, uint32_t reg_bit) {
    return __builtin_popcount(ANY_REG & reg_bit & ~ia->curr_int_reg_status.in_use);
}

int num_of_free_fp_regs(const inst_attr *ia) {
    return NUMBER_OF_FP_WORK_REG - __builtin_popcount(ia->curr_fp_reg_status.in_use);
}

bool is_exception_live_local(const inst_attr *ia, int local) {
    if (Is_no_livevar_minfo(ia->minfo)) return true;
    if (ia->mb->exception_table_length == 0) return false;
    return live_in_handlers(ia->minfo).has(local);
}

bool is_exit_live_local(const inst_attr *ia, int local) {
    if (Is_no_livevar_minfo(ia->minfo)) return true;
    return live_at_exit(ia->minfo, ia->BB_tbl[ia->current_bb]).has(local);
}

bool is_entry_live_local(const inst_attr *ia, int bb, int local) {
    if (Is_no_livevar_minfo(ia->minfo)) return true;
    return live_at_entry(ia->minfo, ia->BB_tbl[bb]).has(local);
}

bool is_in_try_region(const inst_attr *ia) {
    return ia->current_bb > 0 && Is_intry_bbattr(ia->BB_tbl[ia->current_bb]);
}

// The gates that resolve references save the live x87 stack by it: number of values, and which are doubles,
// the top first, in byte 0 and once more below byte 3.
uint32_t encode_hw_fp_stack(const inst_attr *ia) {
    const int n = ia->hw_fp_stack_top - ia->hw_fp_stack_bottom;
    uint32_t doubles = 0;
    for (int i = 0; i < n; ++i) {
        const op_desc &op = freg_op(ia, fp_slot(ia->hw_fp_stack_top - 1 - i));
        doubles |= uint32_t{is_op_double(op)} << i;
    }
    return n == 0 ? 0 : doubles | doubles << (24 - n) | n << 8 | n << 24;
}
