// The scheduling buffer.
//
// A window of up to eight stages, one for each issue cycle, oldest first. A stage has the slots of the
// processor: the U and V pipes of a Pentium, the three decoders of a Pentium Pro, of which the first alone
// takes complex instructions. An instruction goes into the earliest stage and slot that its address
// registers, registers and memory accesses allow; code is written in the order of stages and slots, so an
// instruction never overtakes one that it depends on.

#include "x86/schedule.h"

#include <algorithm>
#include <initializer_list>

#include "ir/processor.h"
#include "trace/trace.h"
#include "x86/address_map.h"
#include "x86/line_map.h"
#include "x86/sp_map.h"

#define TRACE(...) (ia->minfo && ia->minfo->debug_file ? print_debugfile_ia(ia, __VA_ARGS__) : void(0))

// A place in the window. `stage` counts from the oldest, which changes when a stage is written.
struct Place {
    int stage;
    int slot;
};

static int n_slots() { return processor_type == PENTIUM_PRO ? 3 : 2; }
static bool is_used(const cs_record *r) { return r->mem_class != 0; }
static int ring(const cs_ctrl *cs, int stage) { return (cs->start_index + stage) % CS_STAGES; }
static cs_record *&slot_at(cs_ctrl *cs, int stage, int slot) { return cs->slots[ring(cs, stage)][slot]; }
static uint32_t &reserved_in(cs_ctrl *cs, int stage) { return cs->reserve_regs[ring(cs, stage)]; }

static void empty_record(cs_record *r) {
    r->mem_class = 0;
    r->latency = 1;
    r->throw_index = -1;
    r->sp_node = nullptr;
    r->operation = nullptr;
    if (r->text) r->text[0] = 0;
}

// ================ Writing

static void write_slot(inst_attr *ia, cs_record *r, int slot, int stage) {
    cs_ctrl *cs = ia->cs_ctrl;
    uint8_t *start = cs->native_code;
    std::memcpy(start, r->code, r->len);
    cs->native_code += r->len;

    TRACE("\tOutput Inst Count:Slot = %d:%d\t Native Code Address = %x - %x\t", r->count, slot,
          uintptr_t(start), uintptr_t(cs->native_code));
    for (uint32_t b = 0; b < r->len; ++b) TRACE("%02x", r->code[b]);
    if (processor_type == PENTIUM_PRO)
        print_codefile_ia(ia, "[D%d-%d]%s\n", slot, stage, r->text);
    else
        print_codefile_ia(ia, "[%s%d]%s\n", slot ? "V" : "U", stage, r->text);

    if ((r->mem_class & MEM_MAY_FAULT) && r->throw_index < 0) note_line(ia, r->line, cs->native_code);
    if (r->operation) print_map_place(ia, r->operation, start);
    if (r->throw_index >= 0) ia->md.throws[r->throw_index].patch = uintptr_t(cs->native_code) - r->patch_pos;
    if (r->sp_node) fix_sp_entry(ia, r->sp_node, cs->native_code);
    empty_record(r);
}

static void write_stage(inst_attr *ia, int stage) {
    cs_ctrl *cs = ia->cs_ctrl;
    reserved_in(cs, stage) = 0;
    for (int slot = 0; slot < n_slots(); ++slot) {
        cs_record *r = slot_at(cs, stage, slot);
        if (is_used(r)) write_slot(ia, r, slot, ring(cs, stage));
    }
}

uint8_t *flush_cs_buffer(inst_attr *ia) {
    TRACE("========\t Flush CS buffer \n");
    cs_ctrl *cs = ia->cs_ctrl;
    for (int stage = 0; stage < cs->n_entry; ++stage) write_stage(ia, stage);
    cs->n_entry = 0;
    cs->start_index = 0;
    cs->inst_count = 0;
    return cs->native_code;
}

// ================ Stages

// Appends an empty stage; when all are in use the oldest is written first, and `places` move with the window.
static void open_stage(inst_attr *ia, std::initializer_list<Place *> places) {
    cs_ctrl *cs = ia->cs_ctrl;
    if (cs->n_entry == CS_STAGES) {
        write_stage(ia, 0);
        cs->start_index = ring(cs, 1);
        for (Place *p : places) --p->stage;
    } else {
        ++cs->n_entry;
    }
}

static void open_up_to(inst_attr *ia, Place &place) {
    while (place.stage >= ia->cs_ctrl->n_entry) open_stage(ia, {&place});
}

static Place behind(Place place) {
    return place.slot + 1 < n_slots() ? Place{place.stage, place.slot + 1} : Place{place.stage + 1, 0};
}

// ================ Dependences

// An address register must be ready a stage before the instruction issues.
static Place behind_address_registers(inst_attr *ia, const cs_record *r) {
    cs_ctrl *cs = ia->cs_ctrl;
    for (int stage = cs->n_entry - 1; r->rd_areg && stage >= 0; --stage) {
        uint32_t written = reserved_in(cs, stage);
        for (int slot = 0; slot < n_slots(); ++slot) {
            const cs_record *other = slot_at(cs, stage, slot);
            if (is_used(other)) written |= other->wt_reg;
        }
        if (!(written & r->rd_areg)) continue;
        TRACE("========\t There is AGI dependence in stage=%d\n", stage);
        return {stage + 2, 0};
    }
    TRACE("========\t There is no AGI dependence \n");
    return {0, 0};
}

static bool registers_conflict(const cs_record *r, const cs_record *earlier) {
    const uint32_t reads = r->rd_dreg | r->rd_areg, earlier_reads = earlier->rd_dreg | earlier->rd_areg;
    return (earlier->wt_reg & (reads | r->wt_reg)) || (earlier_reads & r->wt_reg);
}

static Place behind_registers(inst_attr *ia, const cs_record *r, Place earliest) {
    cs_ctrl *cs = ia->cs_ctrl;
    const auto report = [ia](Place place) {
        TRACE("========\t There is register dependence in stage=%d slot=%d\n", place.stage, place.slot);
        return place;
    };
    for (int stage = cs->n_entry - 1; stage >= earliest.stage; --stage) {
        if (reserved_in(cs, stage) & (r->wt_reg | r->rd_dreg)) return report({stage + 1, 0});
        for (int slot = n_slots() - 1; slot >= 0; --slot) {
            const cs_record *other = slot_at(cs, stage, slot);
            if (is_used(other) && registers_conflict(r, other)) return report(behind({stage, slot}));
        }
    }
    TRACE("========\t There is no register dependence \n");
    return earliest;
}

// Two loads that hit the same cache bank do not pair.
static bool same_bank(const cs_record *r, const cs_record *other) {
    const uint32_t kind = r->mem_class & MEM_KIND;
    return kind && kind != MEM_ELEMENT && (other->mem_class & MEM_KIND) && r->Mofst % 32 == other->Mofst % 32;
}

static bool memory_conflicts(const cs_record *r, const cs_record *earlier) {
    // To a handler, or to another thread.
    constexpr uint32_t VISIBLE = MEM_FIELD | MEM_ELEMENT | MEM_WRITE_IN_TRY;
    const uint32_t a = r->mem_class, b = earlier->mem_class;
    if (a == MEM_NONE || b == MEM_NONE) return false;

    const bool a_visible = (a & Mem_Write_OP) && (a & VISIBLE),
               b_visible = (b & Mem_Write_OP) && (b & VISIBLE);
    const bool a_ordered = (a & MEM_MAY_FAULT) || a_visible, b_ordered = (b & MEM_MAY_FAULT) || b_visible;
    if (a_ordered && b_ordered) return true;
    constexpr uint32_t SHARED = MEM_FIELD | MEM_ELEMENT;
    if ((a | b) & MEM_VOLATILE && a & SHARED && b & SHARED) return true;

    if (!((a | b) & Mem_Write_OP)) return same_bank(r, earlier);
    if ((a & MEM_KIND) != (b & MEM_KIND)) return false;
    if (a & MEM_ELEMENT) return true;
    const uint32_t distance = uint32_t(r->Mofst) - earlier->Mofst;  // addresses may lie on both sides of 2 GB
    return distance < earlier->width || -distance < r->width;
}

static Place behind_memory(inst_attr *ia, const cs_record *r, Place earliest) {
    cs_ctrl *cs = ia->cs_ctrl;
    for (int stage = cs->n_entry - 1; stage >= earliest.stage; --stage) {
        const int first_slot = stage == earliest.stage ? earliest.slot : 0;
        for (int slot = n_slots() - 1; slot >= first_slot; --slot) {
            const cs_record *other = slot_at(cs, stage, slot);
            if (!is_used(other) || !memory_conflicts(r, other)) continue;
            TRACE("========\t There is memory dependence in stage %d slot %d\n", stage, slot);
            return behind({stage, slot});
        }
    }
    TRACE("========\t There is no memory dependence \n");
    return earliest;
}

// ================ Slots

constexpr int NO_SLOT_FOUND = -1;

static int pentium_slot(cs_ctrl *cs, const cs_record *r, int stage) {
    const cs_record *u = slot_at(cs, stage, 0), *v = slot_at(cs, stage, 1);
    const uint32_t pipe = r->use_ALU & 0xFFFF;
    if (!is_used(u) && !is_used(v)) return pipe == i386_PIPE_PV ? 1 : 0;
    if (is_used(u) && is_used(v)) return NO_SLOT_FOUND;
    if (is_used(u)) {
        const uint32_t u_pipe = u->use_ALU & 0xFFFF;
        const bool pairs = (pipe == i386_PIPE_UV || pipe == i386_PIPE_PV) &&
                           (u_pipe == i386_PIPE_UV || u_pipe == i386_PIPE_PU) && !same_bank(r, u);
        return pairs ? 1 : NO_SLOT_FOUND;
    }
    const bool fits_before =
        (pipe == i386_PIPE_UV || pipe == i386_PIPE_PU) && (v->use_ALU & 0xFFFF) == i386_PIPE_PV;
    return fits_before ? 0 : NO_SLOT_FOUND;
}

static int pentium_pro_slot(cs_ctrl *cs, const cs_record *r, int stage) {
    cs_record *&complex = slot_at(cs, stage, 0), *&simple1 = slot_at(cs, stage, 1),
              *&simple2 = slot_at(cs, stage, 2);
    if (!(r->use_ALU & i386_SIMPLE_DECODE))
        return is_used(complex) || is_used(simple1) || is_used(simple2) ? NO_SLOT_FOUND : 0;
    if (!is_used(simple1) && !is_used(simple2)) return 1;
    if (!is_used(simple2)) return 2;
    if (is_used(complex)) return NO_SLOT_FOUND;
    std::swap(complex, simple1);  // the first decoder takes simple ones too
    std::swap(simple1, simple2);
    return 2;
}

static int find_slot(cs_ctrl *cs, const cs_record *r, Place from, int stage) {
    const int slot =
        processor_type == PENTIUM_PRO ? pentium_pro_slot(cs, r, stage) : pentium_slot(cs, r, stage);
    return stage == from.stage && slot < from.slot ? NO_SLOT_FOUND : slot;
}

static Place find_place(inst_attr *ia, const cs_record *r) {
    cs_ctrl *cs = ia->cs_ctrl;
    Place earliest{0, 0};
    if (r->mem_class & MEM_FIXED) {
        earliest = {cs->n_entry, 0};
    } else {
        earliest = behind_address_registers(ia, r);
        TRACE("========\t top_vail_stage = %d  \n", earliest.stage);
        earliest = behind_registers(ia, r, earliest);
        earliest = behind_memory(ia, r, earliest);
        TRACE("========\t top_avail_stage( %d ) ---> current_stage( %d ) \n", earliest.stage,
              cs->n_entry - 1);
    }
    open_up_to(ia, earliest);
    for (int stage = earliest.stage; stage < cs->n_entry; ++stage) {
        const int slot = find_slot(cs, r, earliest, stage);
        if (slot == NO_SLOT_FOUND) continue;
        TRACE("========\t slot found ( stage=%d, slot=%d )\n", stage, slot);
        return {stage, slot};
    }
    TRACE("========\t No slot found \n");
    open_stage(ia, {});
    const int last = cs->n_entry - 1;
    const int found_slot = find_slot(cs, r, {last, 0}, last);
    jit_assert(found_slot != NO_SLOT_FOUND);
    return {last, found_slot};
}

// ================ The door

void add_cs_instruction(inst_attr *ia) {
    cs_ctrl *cs = ia->cs_ctrl;
    cs_record *r = cs->input;
    r->count = ++cs->inst_count;
    TRACE("Inst Count=%d\t attr=%x  rd_areg=%d  rd_dreg=%d  wt_reg=%d\n ", r->count, r->mem_class, r->rd_areg,
          r->rd_dreg, r->wt_reg);
    if (processor_type == PENTIUM_PRO)
        r->latency = 0;
    else if (r->latency > CS_STAGES)
        r->latency = 7;

    Place place = find_place(ia, r);
    std::swap(cs->input, slot_at(cs, place.stage, place.slot));
    jit_assert(!is_used(cs->input));
    for (uint32_t ahead = 0; ahead < r->latency; ++ahead) {
        while (place.stage + int(ahead) >= cs->n_entry) open_stage(ia, {&place});
        reserved_in(cs, place.stage + ahead) |= r->wt_reg;
    }
}

void init_cs_buffer(inst_attr *ia, uint8_t *position) {
    TRACE("========\t Init CS buffer %x\n", uintptr_t(position));
    cs_ctrl *cs = ia->cs_ctrl;
    jit_assert(cs->n_entry == 0);
    cs->native_code = position;
}

bool cs_method_init(inst_attr *ia) {
    TRACE("========\t Method Init  \n");
    cs_ctrl *cs = ia->cs_ctrl = wmem_new<cs_ctrl>(ia->minfo->wsid);
    if (ia->minfo->code_file) {
        for (cs_record &r : cs->pool) r.text = wmem_new<char>(ia->minfo->wsid, LISTING_TEXT);
    }
    cs_record *next = cs->pool;
    for (auto &stage : cs->slots)
        for (cs_record *&slot : stage) empty_record(slot = next++);
    empty_record(cs->input = next);
    return true;
}

void open_CS_scope(inst_attr *ia) {
    if (is_CS_scope(ia) || !is_scheduled(ia) || ia->pass == 1) return;
    init_cs_buffer(ia, ia->CP);
    ia->flags |= CG_SCHEDULING_SCOPE;
    ia->CP = nullptr;  // encoders are reached through the wrappers alone now
}

void close_CS_scope(inst_attr *ia) {
    if (!is_CS_scope(ia)) return;
    ia->flags &= ~CG_SCHEDULING_SCOPE;
    ia->CP = flush_cs_buffer(ia);
    cs_record *next = ia->cs_ctrl->input;
    if (next->operation) print_map_place(ia, next->operation, ia->CP);  // its code begins outside the scope
    next->operation = nullptr;
}

void cs_dump(const inst_attr *ia) {
    cs_ctrl *cs = ia->cs_ctrl;
    TRACE("************* Code Scheduling Data Sturucture Dump ****************\n");
    TRACE("  start_index = %d\t", cs->start_index);
    TRACE("  n_entry     = %d\t", cs->n_entry);
    TRACE("  native_code = %x\t", uintptr_t(cs->native_code));
    TRACE("  input_buf   = %x\t", uintptr_t(cs->input));
    TRACE("  inst_pool   = %x\n", uintptr_t(cs->pool));
    for (int stage = 0; stage < cs->n_entry; ++stage) {
        TRACE("   >>> stage_index = %d\treserve_regs = %x\n", ring(cs, stage), reserved_in(cs, stage));
        for (int slot = 0; slot < n_slots(); ++slot) {
            const cs_record *r = slot_at(cs, stage, slot);
            TRACE("    ::::::  slot_index = %d\t cs_buf address = %x\n", slot, uintptr_t(r));
            if (is_used(r))
                TRACE("RR=%x RR=%x WR=%x ALU =%x OPAttr =%x Mofst  =%d\n  ", r->rd_dreg, r->rd_areg,
                      r->wt_reg, r->use_ALU, r->mem_class, r->Mofst);
        }
    }
}
