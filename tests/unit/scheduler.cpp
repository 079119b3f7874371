// Random straight-line code must leave the same registers and memory however it is scheduled.
//
// Each sequence is emitted three times, unscheduled, for the two pipes of a Pentium and for the three
// decoders of a Pentium Pro, and run on equal data. Some sequences leave through a failed run-time test: then
// a handler could see fields and elements, and the stub the register that the test named.

#include <random>

#include "codegen_context.h"
#include "unit.h"

constexpr int FRAME_SLOTS = 16;
constexpr int REGISTERS[] = {EAX, EDX, ECX, EBX};  // esi is free for the emitters, edi and ebp hold addresses

struct State {
    uint32_t regs[4];
    uint32_t frame[FRAME_SLOTS];
    uint32_t fields[16];
    uint32_t elements[16];
    uint32_t left_through;  // number of the failed test, from 1
    uint32_t named_register;
    double fp[8];

    bool seen_alike(const State &other) const {
        const bool shared = !std::memcmp(fields, other.fields, sizeof fields) &&
                            !std::memcmp(elements, other.elements, sizeof elements);
        if (left_through != other.left_through || !shared) return false;
        if (left_through) return named_register == other.named_register;
        return !std::memcmp(regs, other.regs, sizeof regs) &&
               !std::memcmp(frame, other.frame, sizeof frame) && !std::memcmp(fp, other.fp, sizeof fp);
    }
};

struct Sequence {
    codegen_context &c;
    inst_attr *ia;
    std::mt19937 random;
    int pushed = 0;
    struct Test {
        int reg;
        int sp_offset;
    };
    std::vector<Test> tests;

    int pick(int n) { return random() % n; }
    int reg() { return REGISTERS[pick(4)]; }

    void enter() {
        ia->md.current_sp_offset = 0;
        for (int saved : {EBX, EBP, ESI, EDI}) _gen_push_gr(ia, saved);
        _gen_ARITHMETIC_gr_i4(ia, gen_sub, ESP, 4 * FRAME_SLOTS, SZ_DWORD);
        _gen_move_gr_mem(ia, EDI, ESP, 0, 0, 4 - ia->md.current_sp_offset, SZ_DWORD, SEG_NONE);
        for (int i = 0; i < FRAME_SLOTS; ++i) {
            _gen_move_gr_mm(ia, EAX, EDI, 0, 0, offsetof(State, frame) + 4 * i);
            _gen_move_mm_gr(ia, ESP, 0, 0, 4 * i, EAX, SZ_DWORD);
        }
        _gen_lea_gr_mm(ia, EBP, EDI, 0, 0, offsetof(State, elements));
        for (int i = 0; i < 4; ++i) _gen_move_gr_mm(ia, REGISTERS[i], EDI, 0, 0, 4 * i);
    }

    void leave() {
        if (ia->md.current_sp_offset != -16)
            _gen_ARITHMETIC_gr_i4(ia, gen_add, ESP, -16 - ia->md.current_sp_offset, SZ_DWORD);
        _gen_fninit(ia);
        for (int saved : {EDI, ESI, EBP, EBX}) _gen_pop_gr(ia, saved);
        _gen_ret(ia);
    }

    void finish_body() {
        for (int i = 0; i < 4; ++i) _gen_move_mm_gr(ia, EDI, 0, 0, 4 * i, REGISTERS[i], SZ_DWORD);
        for (int i = 0; ia->hw_fp_stack_top > 0; --ia->hw_fp_stack_top)
            _gen_FST_mm(ia, EDI, 0, 0, offsetof(State, fp) + 8 * i++, true, false);
        for (int i = 0; i < FRAME_SLOTS; ++i) {
            _gen_move_gr_mm(ia, EAX, ESP, 0, 0, slot(i));
            _gen_move_mm_gr(ia, EDI, 0, 0, offsetof(State, frame) + 4 * i, EAX, SZ_DWORD);
        }
        leave();
        for (size_t i = 0; i < tests.size(); ++i) {
            uint8_t *const field = reinterpret_cast<uint8_t *>(ia->md.throws[i].patch);
            const int distance = ia->CP - (field + 4);
            std::memcpy(field, &distance, 4);
            ia->md.current_sp_offset = tests[i].sp_offset;
            _gen_move_mm_gr(ia, EDI, 0, 0, offsetof(State, named_register), tests[i].reg, SZ_DWORD);
            _gen_move_mm_i4(ia, EDI, 0, 0, offsetof(State, left_through), i + 1, SZ_DWORD);
            leave();
        }
    }

    int slot(int i) const { return 4 * i - 16 - 4 * FRAME_SLOTS - ia->md.current_sp_offset; }

    // Base, displacement and class of a random piece of memory; a width of 8 takes an even word.
    struct Place {
        uint32_t base;
        int disp;
        uint32_t mem_class;
    };
    Place place(int size) {
        const int inside = size < 4 ? pick(4 / size) * size : 0, word = size == 8 ? 2 * pick(8) : pick(16);
        switch (pick(4)) {
            case 0:
                return {EDI, int(offsetof(State, fields)) + 4 * word + inside, MEM_FIELD | MEM_MAY_FAULT};
            case 1:
                return {EDI, int(offsetof(State, fields)) + 4 * word + inside, MEM_FIELD};
            case 2:
                return {EBP, 4 * word + inside, MEM_ELEMENT | (pick(2) ? uint32_t{MEM_MAY_FAULT} : 0)};
            default:
                return {ESP, slot(word) + inside, LOCAL_LOAD};
        }
    }

    void x87() {
        int &top = ia->hw_fp_stack_top;
        Place p = place(8);
        if (top < 6 && (top < 2 || pick(2))) {
            const int kind = pick(3);
            if (kind == 0)
                gen_fild_mm(ia, p.base, 0, 0, p.disp, pick(2) ? SZ_DWORD : SZ_QWORD, p.mem_class);
            else if (kind == 1)
                gen_fld_real8(ia, p.base, 0, 0, p.disp, p.mem_class);
            else
                gen_fld_const(ia, 1);
            ++top;
            return;
        }
        const int other = pick(top - 1);
        switch (pick(4)) {
            case 0:
                gen_fadd_fr_fr(ia, top - 1, other, false);
                break;
            case 1:
                gen_fmul_fr_fr(ia, other, top - 1, true), --top;
                break;
            case 2:
                gen_fxch_fr(ia, top - 1, other);
                break;
            case 3:
                gen_fst_real8(ia, top - 1, p.base, 0, 0, p.disp, true, p.mem_class | Mem_Write_OP), --top;
                break;
        }
    }

    void one() {
        const int r = reg(), s = reg(), value = pick(5) ? pick(300) - 150 : int(random());
        const int size = 1 << pick(3);
        const Place p = place(size), q = place(4);
        const int op = pick(5);
        switch (pick(24)) {
            case 0:
                gen_move_gr_gr(ia, r, s);
                break;
            case 1:
                gen_move_gr_i4(ia, r, value);
                break;
            case 2:
                gen_move_gr_mm_cs(ia, r, p.base, 0, 0, p.disp, size, p.mem_class);
                break;
            case 3:
                gen_move_mm_gr_cs(ia, p.base, 0, 0, p.disp, r, size, p.mem_class | Mem_Write_OP);
                break;
            case 4:
                gen_move_mm_i4_cs(ia, p.base, 0, 0, p.disp, value, size, p.mem_class | Mem_Write_OP);
                break;
            case 5:
                gen_alu_gr_gr(ia, op, r, s);
                break;
            case 6:
                gen_alu_gr_i4(ia, op, r, value);
                break;
            case 7:
                gen_alu_gr_xmm(ia, op, r, q.base, 0, 0, q.disp, q.mem_class);
                break;
            case 8:
                gen_alu_xmm_gr(ia, op, q.base, 0, 0, q.disp, r, SZ_DWORD, q.mem_class | Mem_Write_OP);
                break;
            case 9:
                gen_alu_xmm_i4(ia, op, q.base, 0, 0, q.disp, value, SZ_DWORD, q.mem_class | Mem_Write_OP);
                break;
            case 10:
                gen_imul_gr_gr(ia, r, s);
                break;
            case 11:
                gen_shift_gr_i4(ia, pick(3), r, pick(32));
                break;
            case 12:
                gen_lea_gr_mm(ia, r, s, reg(), 1 << pick(4), value);
                break;
            case 13:  // the flags cross one instruction that keeps them
                gen_cmp_gr_gr(ia, r, s);
                gen_move_gr_i4_flags(ia, reg(), value);
                gen_setcc(ia, reg(), 2 + pick(10), pick(2) ? SZ_BYTE : SZ_BYTEH);
                break;
            case 14:
                gen_alu_gr_gr(ia, gen_addc, r, s);
                gen_alu_gr_gr(ia, gen_adc, s, reg());
                break;
            case 15:
                gen_cmp_gr_xmm(ia, r, q.base, 0, 0, q.disp, q.mem_class), gen_cmovcc(ia, JMP_LT, s, reg());
                break;
            case 16:
                gen_set_reg_cond(ia, r, s, 2 + pick(7), reg(), value);
                break;
            case 17:  // through an index that was just made
                gen_alu_gr_i4(ia, gen_and, r, 15);
                if (pick(2))
                    gen_move_gr_mm_cs(ia, s, EBP, r, 4, 0, SZ_DWORD, ELEMENT_LOAD);
                else
                    gen_move_mm_gr_cs(ia, EBP, r, 4, 0, s, SZ_DWORD, ELEMENT_STORE);
                break;
            case 18:
                if (pushed < 6) gen_push_gr(ia, r), ++pushed;
                break;
            case 19:
                if (pushed > 0) gen_pop_gr(ia, r), --pushed;
                break;
            case 20:
                if (pushed > 0)  // a slot of the operand stack
                    gen_move_mm_gr_cs(ia, ESP, 0, 0, 4 * pick(pushed), r, SZ_DWORD, STACK_STORE);
                break;
            case 21:
                if (tests.size() < 3) {
                    ia->md.throws.add();
                    gen_cmp_gr_i4(ia, r, value);
                    gen_jcc_cs(ia, pick(8) ? JMP_EQ : 2 + pick(10), 2, tests.size(), reg_mask(r));
                    tests.push_back({r, ia->md.current_sp_offset});
                }
                break;
            default:
                x87();
        }
    }
};

// esp at the instruction that begins at `address`, less its value at entry, as the map has it.
static int mapped_sp_offset(const inst_attr *ia, uintptr_t address) {
    const sp_entry *entry = ia->md.sp_list;
    while (entry && entry->code_offset > address - uintptr_t(ia->md.code_start)) entry = entry->next;
    return entry ? -4 * entry->sp_words : 0;
}

static std::string emit(codegen_context &c, int seed, int processor, bool scheduled) {
    processor_type = processor;
    inst_attr *ia = &c.ia;
    c.start_pass(2);
    ia->flags = scheduled ? 0 : uint32_t{CG_NOT_SCHEDULED};
    ia->md.throws.n = 0;
    ia->hw_fp_stack_top = 0;
    ia->curr_int_reg_status.in_use = ANY_REG & ~RM_ESI;
    Sequence s{c, ia, std::mt19937(seed), 0, {}};
    s.enter();
    uint8_t *const body = ia->CP;
    if (scheduled) open_CS_scope(ia);
    for (int i = 10 + s.pick(50); i > 0; --i) s.one();
    close_CS_scope(ia);
    std::string code(body, ia->CP);
    for (size_t i = 0; i < s.tests.size(); ++i)
        CHECK(mapped_sp_offset(ia, ia->md.throws[i].patch - 2) == s.tests[i].sp_offset);
    s.finish_body();
    return code;
}

static State run(const codegen_context &c, int seed) {
    State state{};
    std::mt19937 random(seed);
    for (uint32_t *word = state.regs; word != &state.left_through; ++word) *word = random() >> random() % 32;
    reinterpret_cast<void (*)(State *)>(c.code)(&state);
    return state;
}

// Loads through a reference that was just loaded, then of a static. Another thread may tell in which order:
// that of the bytecode where one of them is volatile.
static std::string emit_loads(codegen_context &c, bool scheduled, uint32_t field, uint32_t static_field) {
    inst_attr *ia = &c.ia;
    c.start_pass(2);
    ia->flags = scheduled ? 0 : uint32_t{CG_NOT_SCHEDULED};
    uint8_t *const start = ia->CP;
    if (scheduled) open_CS_scope(ia);
    gen_move_gr_mm_cs(ia, EAX, EAX, 0, 0, 12, SZ_DWORD, FIELD_LOAD | MEM_MAY_FAULT);
    gen_move_gr_mm_cs(ia, EAX, EAX, 0, 0, 8, SZ_DWORD, field);
    gen_move_gr_mm_cs(ia, EDX, 0x12345678, 0, 0, 0, SZ_DWORD, static_field);
    close_CS_scope(ia);
    return {start, ia->CP};
}

static void check_volatile_fields(codegen_context &c) {
    constexpr uint32_t FIELD = FIELD_LOAD | MEM_MAY_FAULT, ELEMENT = ELEMENT_LOAD | MEM_MAY_FAULT;
    for (int processor : {PENTIUM, PENTIUM_PRO}) {
        processor_type = processor;
        const std::string in_order = emit_loads(c, false, FIELD, FIELD_LOAD);
        CHECK(emit_loads(c, true, FIELD | MEM_VOLATILE, FIELD_LOAD) == in_order);
        CHECK(emit_loads(c, true, FIELD, FIELD_LOAD | MEM_VOLATILE) == in_order);
        CHECK(emit_loads(c, true, ELEMENT, FIELD_LOAD | MEM_VOLATILE) == in_order);
        CHECK(emit_loads(c, true, FIELD, FIELD_LOAD) != in_order);  // the comparison means something
    }
}

int main() {
    codegen_context c;
    c.minfo.code_file = nullptr;
    cs_method_init(&c.ia);
    IS_CMOV_SUPPORTED = 1;
    check_volatile_fields(c);
    int reordered = 0, left_early = 0;
    constexpr int SEQUENCES = 3000;
    for (int seed = 0; seed < SEQUENCES; ++seed) {
        for (int processor : {PENTIUM, PENTIUM_PRO}) {
            const std::string plain = emit(c, seed, processor, false);
            const State expected = run(c, seed);
            const std::string scheduled = emit(c, seed, processor, true);
            const State found = run(c, seed);
            left_early += expected.left_through != 0;
            reordered += plain != scheduled && plain.size() == scheduled.size();
            if (!CHECK(plain.size() == scheduled.size() && found.seen_alike(expected)))
                std::fprintf(stderr, "    seed %d, processor %d\n", seed, processor);
        }
    }
    CHECK(reordered > SEQUENCES);  // the comparison means something
    CHECK(left_early > SEQUENCES / 10);
    return finish();
}
