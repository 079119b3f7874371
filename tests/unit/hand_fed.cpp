// Code fed by hand to the encoders runs as a method of the machine, called from interpreted Java, in frames
// of every size.
//
// The method is Math.max. `new BitSet(0).set(bit)` asks it how far to grow; the answer shows in `size()`.

#include "codegen_context.h"
#include "host/classes.h"
#include "host/threads.h"
#include "runtime/saved_registers.h"
#include "unit.h"

using namespace host;

constexpr int EXTRA_WORDS = 3;  // what our max adds, to be told from the interpreted one

static const struct {
    int frame_size;
    uint8_t saved;
} frames[] = {{0, 0},
              {16, 0},
              {16, CALLEE_SAVED_REGS},
              {200, CALLEE_SAVED_REGS},
              {200, RM_ESI},
              {20000, CALLEE_SAVED_REGS}};

// Keeps its arguments at both ends of its locals and destroys every register that it saved.
static void emit_max(inst_attr *ia, int n_locals) {
    if (n_locals) {
        _gen_move_mm_gr(ia, ESP, 0, 0, 0, EAX, SZ_DWORD);
        _gen_move_mm_gr(ia, ESP, 0, 0, 4 * (n_locals - 1), EDX, SZ_DWORD);
    }
    for (Reg reg : CSR_ORDER)
        if (ia->md.callee_saved & reg_mask(reg)) _gen_move_gr_i4(ia, reg, 0x55555555);
    _gen_push_gr(ia, ECX);
    if (n_locals > 1) {
        _gen_move_gr_mm(ia, EAX, ESP, 0, 0, 4);
        _gen_move_gr_mm(ia, EDX, ESP, 0, 0, 4 * n_locals);
    }
    _gen_cmp_gr_gr(ia, EAX, EDX);
    ForwardJump done = gen_jcc_forward(ia, JMP_GE);
    _gen_move_gr_gr(ia, EAX, EDX);
    gen_land_here(ia, done);
    _gen_ARITHMETIC_gr_i4(ia, gen_add, EAX, EXTRA_WORDS, SZ_DWORD);
    gen_restore_csr(ia);
    gen_frame_release(ia);
    _gen_ret(ia);
}

// Both passes; the invoker's entry.
static void *generate(codegen_context &c, methodblock *mb, int frame_size, uint8_t saved) {
    inst_attr *ia = &c.ia;
    ia->mb = c.minfo.mb = mb;
    c.minfo.args_size = mb->args_size;
    ia->md.callee_saved = saved;
    ia->md.n_callee_saved = __builtin_popcount(saved);
    const int n_locals = frame_size / 4 - ia->md.n_callee_saved;
    c.minfo.nlocals = ia->n_spilled_locals = mb->args_size + n_locals;
    c.minfo.n_invoke = 1;  // a method that calls nobody has no probes
    int glue_size = 0;
    uint8_t *start = nullptr;
    for (int pass : {1, 2}) {
        c.start_pass(pass);
        align_method_entry_point(ia, mb, glue_size);
        start = ia->CP;
        gen_prologue(ia, &glue_size);
        CHECK(pass == 1 || get_frame_size(ia) == frame_size);
        CHECK(pass == 1 || ia->md.current_sp_offset == -frame_size);
        if (pass == 2) {
            const uint8_t *body = start + glue_size + BACKPATCH_ENTRY_SIZE;
            CHECK(uintptr_t(body) % METHOD_ALIGNMENT == 0);
            const bool is_push = (body[0] & 0xF8) == 0x50;
            CHECK(saved ? is_push
                        : body[0] ==
                              (frame_size ? frame_size > 127 ? 0x81 : 0x83 : 0x3B));  // sub esp, or the probe
        }
        emit_max(ia, n_locals);
        CHECK(ia->md.current_sp_offset == 0);
    }
    CHECK(ia->CP - c.code <= ia->byte_count);
    return start;
}

static void saved_registers_are_found_again() {
    const uint32_t save_area[] = {11, 22};
    constexpr uint32_t INFO = (RM_EBX | RM_ESI) << 24 | 8;
    uint32_t value = 0;
    CHECK(get_saved_csr(save_area, INFO, RM_ESI, &value) && value == 22);
    CHECK(!get_saved_csr(save_area, INFO, RM_EBP | RM_EDI, &value));
}

static int size_after_setting(int bit, ExecEnv *ee) {
    ClassClass *bitset = find_class("java/util/BitSet", ee);
    if (!bitset || !init_class(bitset, ee)) return -1;
    Object *set = new_object(bitset, ee);
    MethodResult result;
    for (const auto &[name, signature, argument] :
         {std::tuple{"<init>", "(I)V", 0}, {"set", "(I)V", bit}, {"size", "()I", 0}}) {
        const int args[] = {reinterpret_cast<int>(set), argument};
        if (!call_java(find_method(bitset, name, signature), set, args, &result, ee)) return -1;
    }
    return result.i;
}

static void body(ExecEnv *ee) {
    saved_registers_are_found_again();
    if (!load_base_classes(ee)) exit_machine(1);
    methodblock *max = find_method(find_class("java/lang/Math", ee), "max", "(II)I");
    CHECK(size_after_setting(64 * 9, ee) == 64 * 10);
    void *interpreter = max->invoker;
    for (const auto &frame : frames) {
        codegen_context c;
        max->invoker = generate(c, max, frame.frame_size, frame.saved);
        const int size = size_after_setting(64 * 9, ee);
        max->invoker = interpreter;
        if (!CHECK(size == 64 * (10 + EXTRA_WORDS)))
            std::fprintf(stderr, "    frame of %d bytes, saved %02x: %d\n", frame.frame_size, frame.saved,
                         size);
    }
    exit_machine(finish());
}

int main(int, char **argv) {
    const std::string program = argv[0];
    set_class_path((program.substr(0, program.rfind('/') + 1) + "../classes").c_str());
    run_first_thread(body);
}
