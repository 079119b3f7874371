// The code of methods without bytecode: native and abstract ones.
//
// It lays the arguments out for a C++ routine, marks the caller for walks over the stack, and returns the
// result or raises what the routine has left pending. The frame itself is in no walk.

#include "sequences/native_glue.h"

#include <algorithm>
#include <cstring>

#include "machine/link_vector.h"
#include "machine/native.h"
#include "memory/code.h"
#include "memory/compile_frame.h"
#include "runtime/runtime.h"
#include "trace/trace.h"
#include "x86/encode.h"
#include "x86/emit.h"
#include "x86/frame.h"
#include "x86/sp_map.h"

namespace {

// From esp upwards, while the routine runs.
constexpr int ROUTINE_ARGUMENT = 0;
constexpr int ARGUMENTS = 4;
constexpr int RESULT = ARGUMENTS + sizeof(NativeArguments);
constexpr int LAST_FRAME = RESULT + 8;  // previous, address of the return address, 0
constexpr int WORDS = LAST_FRAME + 12;

struct Glue {
    inst_attr *ia;
    const methodblock *mb;
    NativeRoutine routine;
    bool is_leaf;

    int size() const { return WORDS + 4 * mb->args_size; }
    int return_slot() const { return size() + (is_leaf ? 0 : 4); }  // behind the saved register

    void load(int reg, int place) const { _gen_move_gr_mem(ia, reg, ESP, 0, 0, place, SZ_DWORD, SEG_NONE); }
    void store(int place, int reg) const { _gen_move_mm_gr(ia, ESP, 0, 0, place, reg, SZ_DWORD); }
    void store_constant(int place, const void *value) const {
        _gen_move_mm_i4(ia, ESP, 0, 0, place, intptr_t(value), SZ_DWORD);
    }
    void store_address(int place, int of) const {
        _gen_lea_gr_mm(ia, EAX, ESP, 0, 0, of);
        store(place, EAX);
    }
    void load_ee(int reg, int offset) const {
        _gen_move_gr_mem(ia, reg, ESI, 0, 0, offset, SZ_DWORD, SEG_NONE);
    }
    void store_ee(int offset, int reg) const { _gen_move_mm_gr(ia, ESI, 0, 0, offset, reg, SZ_DWORD); }
};

constexpr int place_of(size_t field) { return ARGUMENTS + int(field); }
constexpr int SELF = place_of(offsetof(NativeArguments, self));

// ---- Steps

void gather_words(const Glue &g) {
    int positions[N_PASSED_INT_REG];
    const int n = words_in_registers(g.mb, positions), all = g.mb->args_size;
    for (int i = 0; i < n; ++i) g.store(WORDS + 4 * positions[i], ARGUMENT_REGS[i]);
    for (int word = 0; word < all; ++word) {
        if (std::find(positions, positions + n, word) != positions + n) continue;
        g.load(EAX, g.return_slot() + 4 * (all - word));
        g.store(WORDS + 4 * word, EAX);
    }
}

// Walks begin at the caller.
void link_last_frame(const Glue &g) {
    g.store_address(LAST_FRAME + 4, g.return_slot() + 1);
    g.store_constant(LAST_FRAME + 8, nullptr);
    g.load_ee(EAX, offsetof(ExecEnv, last_frame));
    g.store(LAST_FRAME, EAX);
    _gen_lea_gr_mm(g.ia, EAX, ESP, 0, 0, LAST_FRAME);
    g.store_ee(offsetof(ExecEnv, last_frame), EAX);
}

void fill_arguments(const Glue &g, int environment) {
    g.store_constant(place_of(offsetof(NativeArguments, mb)), g.mb);
    g.store(place_of(offsetof(NativeArguments, ee)), environment);
    if (is_static(g.mb)) {
        g.store_constant(SELF, g.mb->fb.clazz);
    } else {
        g.load(EAX, WORDS);
        g.store(SELF, EAX);
    }
    g.store_address(place_of(offsetof(NativeArguments, words)), WORDS + (is_static(g.mb) ? 0 : 4));
    g.store_address(place_of(offsetof(NativeArguments, result)), RESULT);
    g.store_address(ROUTINE_ARGUMENT, ARGUMENTS);
}

void call_monitor(const Glue &g, void(VREG *routine)(Object *, ExecEnv *)) {
    if (!(g.mb->fb.access & ACC_SYNCHRONIZED)) return;
    g.load(EAX, SELF);
    _gen_move_gr_gr(g.ia, EDX, ESI);
    _gen_call(g.ia, intptr_t(routine));
}

void release_frame(const Glue &g) {
    _gen_ARITHMETIC_gr_i4(g.ia, gen_add, ESP, g.size(), SZ_DWORD);
    if (!g.is_leaf) _gen_pop_gr(g.ia, ESI);
}

void return_result(const Glue &g) {
    switch (g.mb->result_type) {
        case 'F':
        case 'D':
            _gen_FLD_mm(g.ia, ESP, 0, 0, RESULT, g.mb->result_type == 'F');
            break;
        case 'J':
            g.load(EDX, RESULT + 4);
            [[fallthrough]];
        default:
            g.load(EAX, RESULT);
    }
    release_frame(g);
    _gen_ret(g.ia);
}

void gen_body(const Glue &g) {
    inst_attr *ia = g.ia;
    _gen_push_gr(ia, ESI);
    _gen_ARITHMETIC_gr_i4(ia, gen_sub, ESP, g.size(), SZ_DWORD);
    gather_words(g);
    _gen_move_gr_fs(ia, ESI, 0);
    _gen_move_gr_mem(ia, ESI, ESI, 0, 0, -4, SZ_DWORD, SEG_NONE);  // the thread's environment from here on
    link_last_frame(g);
    fill_arguments(g, ESI);

    call_monitor(g, vm.monitors->enter);
    _gen_call(ia, intptr_t(g.routine));
    call_monitor(g, vm.monitors->exit);

    g.load(EAX, LAST_FRAME);
    g.store_ee(offsetof(ExecEnv, last_frame), EAX);
    _gen_cmp_mm_i4(ia, ESI, offsetof(ExecEnv, zone_open), 0);
    const ForwardJump is_guarded = gen_jcc_forward(ia, JMP_EQ);
    _gen_call(ia, intptr_t(rearm_guard));
    gen_land_here(ia, is_guarded);
    _gen_cmp_mm_i4(ia, ESI, offsetof(ExecEnv, exception_pending), 0);
    const ForwardJump has_thrown = gen_jcc_forward(ia, JMP_NE);
    const int sp_offset = current_sp_offset_ia_md(ia);
    return_result(g);

    continue_at_sp_offset(ia, sp_offset);
    gen_land_here(ia, has_thrown);
    release_frame(g);
    _gen_jcc(ia, JMP_UNCOND, intptr_t(get_ofs_table()[ofs_exc_thrown]), 2);
}

// ---- Natives of the library that neither throw nor run Java: nobody walks the stack while they run

bool is_leaf(const methodblock *mb) {
    static constexpr struct {
        const char *class_name, *name;  // 0 = all of the class
    } leaves[] = {
        {"java/lang/Object", "getClass"},
        {"java/lang/Object", "hashCode"},
        {"java/lang/System", "identityHashCode"},
        {"java/lang/System", "currentTimeMillis"},
        {"java/lang/Thread", "currentThread"},
        {"java/lang/Math", nullptr},
        {"java/lang/Float", nullptr},
        {"java/lang/Double", nullptr},
    };
    if (mb->fb.access & ACC_SYNCHRONIZED) return false;
    for (const auto &leaf : leaves) {
        if (!std::strcmp(mb->fb.clazz->name, leaf.class_name) &&
            (!leaf.name || !std::strcmp(mb->fb.name, leaf.name)))
            return true;
    }
    return false;
}

void gen_leaf_body(const Glue &g) {
    inst_attr *ia = g.ia;
    _gen_ARITHMETIC_gr_i4(ia, gen_sub, ESP, g.size(), SZ_DWORD);
    gather_words(g);
    _gen_move_gr_fs(ia, EDX, 0);
    _gen_move_gr_mem(ia, EDX, EDX, 0, 0, -4, SZ_DWORD, SEG_NONE);
    fill_arguments(g, EDX);
    _gen_call(ia, intptr_t(g.routine));
    g.load(ECX, place_of(offsetof(NativeArguments, ee)));
    _gen_cmp_mm_i4(ia, ECX, offsetof(ExecEnv, zone_open), 0);
    const ForwardJump is_guarded = gen_jcc_forward(ia, JMP_EQ);
    _gen_call(ia, intptr_t(rearm_guard));
    gen_land_here(ia, is_guarded);
    return_result(g);
}

// ---- Entries and body, twice

struct Entries {
    uint8_t *invoker, *body;
};

Entries gen_glue(const Glue &g, int pass, int *glue_size) {
    begin_pass(g.ia, pass);
    align_method_entry_point(g.ia, g.mb, *glue_size);
    Entries entries = {g.ia->CP, nullptr};
    const int length = gen_invoker_entry_glue(g.ia, *glue_size);
    if (pass == 1) *glue_size = length;
    gen_backpatch_entry(g.ia);
    entries.body = g.ia->CP;
    if (g.is_leaf)
        gen_leaf_body(g);
    else
        gen_body(g);
    return entries;
}

}  // namespace

bool JITGenNativeCode_glue(methodinformation *minfo) {
    const methodblock *mb = minfo->mb;
    print_codefile_minfo(minfo, "Entering JITGenNativeCode_glue: %s\n", mb->fb.name);
    minfo->wsid = wmem_create();
    if (!minfo->wsid) return false;
    auto *ia = wmem_new<inst_attr>(minfo->wsid);
    ia->mb = minfo->mb;
    ia->minfo = minfo;
    ia->flags = CG_NOT_SCHEDULED;
    ia->CP = ia->scratch;
    const NativeKind kind = native_kind(minfo->mb);
    print_codefile_minfo(minfo, "Gen glue for %s method : %s\n", kind.name, mb->fb.name);
    const auto linked = reinterpret_cast<NativeRoutine>(mb->native_code);  // by the machine itself
    const Glue glue = {ia, mb, kind.routine, is_leaf(mb) && kind.routine == linked};

    int glue_size = 0;
    gen_glue(glue, 1, &glue_size);
    const int size = ia->byte_count;
    auto *start = static_cast<uint8_t *>(alloc_committed_memory(&minfo->committed_chain, size));
    if (!start) {
        std::fprintf(stderr, "JIT GENCODE: Out of Memory (3)\n");
        return false;
    }
    ia->CP = ia->md.code_start = start;
    ia->md.current_sp_offset = 0;
    const Entries entries = gen_glue(glue, 2, &glue_size);
    jit_assert(ia->CP <= start + size);
    shrink_committed_memory(start, ia->CP);
    create_sp(ia, minfo, ia->CP - start);

    minfo->actual_code_size = ia->CP - start;
    compile_frame *frame = current_compile_frame();
    frame->code_start = reinterpret_cast<char *>(start);
    frame->code_end = reinterpret_cast<char *>(ia->CP);
    frame->entry = reinterpret_cast<char *>(entries.body);
    frame->invoker = reinterpret_cast<char *>(entries.invoker);
    print_codefile_minfo(minfo,
                         "Exitting from JITGenNativeCode_glue generated size=%x, estimate=%x: Ratio=%d%%\n",
                         minfo->actual_code_size, size, 100 * minfo->actual_code_size / size);
    wmem_free(minfo->wsid);
    minfo->wsid = nullptr;
    return true;
}
