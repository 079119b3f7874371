// One method, twice over its operations: the first pass counts bytes and writes into a scratch area, the
// second writes into a block of exactly the counted size.
//
// Both passes decide alike. What the first one learnt - sizes of jumps, used registers and frame slots - the
// second one uses.

#include "sequences/generate.h"

#include <algorithm>
#include <cstdlib>

#include "bytecode/bytecode.h"
#include "ir/processor.h"
#include "machine/link_vector.h"
#include "memory/code.h"
#include "memory/compile_frame.h"
#include "regs/regs.h"
#include "trace/trace.h"
#include "sequences/dispatch.h"
#include "x86/address_map.h"
#include "x86/line_map.h"
#include "x86/monitors.h"
#include "x86/schedule.h"
#include "sequences/sequences.h"

namespace {

// One method at a time is generated in the process. Left on every way out, exceptions included.
class CodeGenerationMonitor {
  public:
    CodeGenerationMonitor() : ee(vm.current_ee()) { vm.monitors->enter(key(), ee); }
    ~CodeGenerationMonitor() { vm.monitors->exit(key(), ee); }
    CodeGenerationMonitor(const CodeGenerationMonitor &) = delete;
    CodeGenerationMonitor &operator=(const CodeGenerationMonitor &) = delete;

  private:
    static Object *key() { return reinterpret_cast<Object *>(CODE_GENERATION_KEY); }
    ExecEnv *ee;
};

// ================ A pass

// Emitters hang what they leave for later on these; each pass sees its own.
void reset_lists(inst_attr *ia) {
    ia->direct_calls = nullptr;
    ia->virtualobject_calls = nullptr;
    ia->class_cache_sites = nullptr;
    ia->store_check_sites = nullptr;
    ia->new_object_sites = nullptr;
    ia->monitor_sites = nullptr;
    ia->resolve_sites = nullptr;
    ia->guarded_calls = nullptr;
    ia->invalid_fop_sites = nullptr;
    ia->datatable = nullptr;
    ia->linked_tables = nullptr;
    ia->next_patch = 0;
    ia->links.n = 0;
    reset_throws(ia);
    reset_scopes(ia);
}

constexpr struct {
    const char *banner;
    void (*emit)(inst_attr *);
} sections[] = {
    {"========== BLOCK LINKAGE SECTION =========\n", gen_edge_stubs},
    {"========== EXCEPTION JUMP SECTION =========\n", gen_exception_jump_section},
    {"========== INVOCATION JUMP SECTION =========\n", gen_invocation_jump_sections},
    {"========== CLASS CACHE MISS HANDLING SECTION =========\n", class_cache_miss},
    {"========== NEW OBJECT SECTION =========\n", gen_new_object_section},
    {"========== SYNC SLOW PATH SECTION =========\n", gen_sync_slow_paths},
    {"", gen_exception_jump_section},  // of the tests that the sections before have made
    {"========== RUNTIME RESOLVER CALL SECTION =========\n", gen_resolver_call_section},
    {"========== INVALID FOP RECOVERY SECTION =========\n", gen_invalid_fop_recovery},
    {"========== DATATABLE SECTION =========\n", gen_datatable_section},
};

void emit_trailer(inst_attr *ia) {
    _gen_align(ia, 0, 4);
    _gen_raw_dword(ia, 0xCCCCCCCC);
    _gen_raw_dword(ia, reinterpret_cast<uintptr_t>(ia->mb));
}

void print_used_registers(const inst_attr *ia) {
    print_codefile_ia(ia, "USE_REGS (%02xh) = ", ia->md.USE_REGS);
    const char *separator = "";
    for (int reg = EAX; reg <= EDI; ++reg) {
        if (!(ia->md.USE_REGS & reg_mask(reg))) continue;
        print_codefile_ia(ia, "%s%s", separator, reg_name(reg));
        separator = ", ";
    }
    print_codefile_ia(ia, "\n");
}

// `glue_size` is measured by the first pass. Gives the method's first byte.
uint8_t *JITGenNativeCode_core(inst_attr *ia, int pass, int *glue_size) {
    methodinformation *minfo = ia->minfo;
    const methodblock *mb = ia->mb;
    begin_pass(ia, pass);
    ia->current_bb = 0;
    print_codefile_ia(ia, "Entering %dth pass: %s/%s %s (CodePtr=0x%x, CodeLength=%d, ee=%x)\n", pass,
                      mb->fb.clazz->name, mb->fb.name, mb->fb.signature, unsigned(uintptr_t(mb->code)),
                      mb->code_length, unsigned(uintptr_t(vm.current_ee())));

    reset_lists(ia);
    init_use_regs(ia);
    align_method_entry_point(ia, mb, *glue_size);
    uint8_t *const start = ia->CP;
    print_map_start(ia);
    initialize_reg_alloc(ia, minfo->wsid);
    for (int i = 0; i < minfo->n_bb; ++i) ia->BB_tbl[i]->attr &= ~BBATTR_MARKED;

    gen_prologue(ia, glue_size);
    prepare_reg_alloc(ia);
    for (bbattribute *bb : reachable_blocks(minfo))
        bb->initial_sp_offset =
            bb->attr2 & (BBATTR2_NO_FRAME | BBATTR2_BUILDS_FRAME) ? 0 : -get_frame_size(ia);
    jit_assert(minfo->dfs_list[0] == 0 && minfo->dfs_list[1] == 1 &&
               minfo->dfs_list[minfo->n_dfs_list - 1] == minfo->n_bb - 1);
    emit_blocks(ia, minfo->dfs_list + 1, minfo->n_dfs_list - 2);
    for (int i = 0; i < minfo->n_jsr_entry; ++i)
        emit_blocks(ia, minfo->jsr_entry[i].dfs_list, minfo->jsr_entry[i].n_dfs_list);

    for (const auto &section : sections) {
        print_codefile_ia(ia, "%s", section.banner);
        section.emit(ia);
    }
    emit_trailer(ia);
    print_used_registers(ia);
    return start;
}

// ================ Both

void prepare(inst_attr *ia, methodinformation *minfo) {
    const int n_bb = minfo->n_bb;
    wpc *pool = minfo->wsid_local;
    ia->mb = minfo->mb;
    ia->minfo = minfo;
    ia->BB_tbl = minfo->bb_table;
    ia->CP = ia->scratch;
    ia->pool = pool;
    ia->patches.pool = ia->links.pool = pool;
    ia->md.throws.pool = ia->md.scopes.pool = ia->md.lines.bytes.pool = pool;
    ia->bb_address = wmem_new<uintptr_t>(pool, n_bb);
    ia->bb_bytes = wmem_new<int32_t>(pool, n_bb);
    ia->spill_table = wmem_new<local_spill>(pool, minfo->nlocals);
    ia->n_spilled_locals = minfo->nlocals;
    ia->flags = CG_NOT_SCHEDULED;
    ia->md.n_regs_for_passing = std::clamp(count_lvar_across_invocation(ia) + 3, 3, 7);
}

// Of the second pass. The older processors take their instructions in order, so there one has to ask for it.
void choose_scheduling(inst_attr *ia) {
    const methodinformation *minfo = ia->minfo;
    const bool by_default = processor_type == PENTIUM || processor_type == PENTIUM_PRO;
    const bool wanted = by_default ? !is_set(minfo, A_NSCHEDULE) : is_set(minfo, A_SCHEDULE);
    print_codefile_minfo(minfo, wanted ? "Applying CODE SCHEDULING\n" : "NOT Applying CODE SCHEDULING\n");
    if (!wanted) return;
    ia->flags &= ~CG_NOT_SCHEDULED;
    cs_method_init(ia);
}

[[noreturn]] void code_outgrew_its_block(const inst_attr *ia, int allocated, int needed) {
    static constexpr char format[] = "Code buffer is not enough at %s/%s. Allocated=%x, Needed=%x\n";
    const char *class_name = ia->mb->fb.clazz->name, *name = ia->mb->fb.name;
    print_codefile_minfo(ia->minfo, format, class_name, name, allocated, needed);
    std::fprintf(stderr, format, class_name, name, allocated, needed);
    std::exit(-1);
}

void print_sizes(const methodinformation *minfo, int size, int counted) {
    print_codefile_minfo(minfo, "generated codesize = %x, estimatesize=%x: Ratio=%d%%\n", size, counted,
                         100 * size / counted);
    if (minfo->mb->code_length)
        print_codefile_minfo(minfo, "Ratio of Code Compiled/Byte: %d\n", size / int(minfo->mb->code_length));
}

}  // namespace

bool JITGenNativeCode_state(methodinformation *minfo) {
    const methodblock *mb = minfo->mb;
    print_codefile_minfo(minfo, "Entering JITGenNativeCode_state: %s (n_code=%d, n_loops=%d)\n", mb->fb.name,
                         minfo->n_code, minfo->n_loops);
    if (mb->fb.access & ACC_MACHINE_COMPILED) return false;

    auto *ia = wmem_new<inst_attr>(minfo->wsid_local);
    prepare(ia, minfo);
    CodeGenerationMonitor one_at_a_time;
    int glue_size = 0;
    choose_place_of_frame(ia);
    JITGenNativeCode_core(ia, 1, &glue_size);
    if (ia->md.frame_is_missed) build_frame_at_entry(ia);
    const int size = ia->byte_count + ia->out_of_line_bytes;
    decide_jump_sizes(ia);
    assign_spill_slots(ia);
    choose_scheduling(ia);

    auto *const start = static_cast<uint8_t *>(alloc_committed_memory(&minfo->committed_chain, size));
    if (!start || !alloc_data_cells(ia)) {
        std::fprintf(stderr, "JIT GENCODE: Out of Memory (3)\n");
        return false;
    }
    ia->CP = ia->md.code_start = start;
    uint8_t *const invoker = JITGenNativeCode_core(ia, 2, &glue_size);
    uint8_t *const end = ia->CP;
    if (end - start > size) code_outgrew_its_block(ia, size, end - start);
    jit_assert((ia->md.USE_REGS & CALLEE_SAVED_REGS & ~ia->md.callee_saved) == 0);
    jit_assert(!ia->md.frame_is_missed);
    patch_jumps(ia);

    // A call of the method may be patched over its first bytes.
    constexpr int LEAST_BODY = 8;
    uint8_t *const entry = invoker + glue_size + BACKPATCH_ENTRY_SIZE;
    shrink_committed_memory(start, std::max(end, entry + LEAST_BODY - 1));
    end_lines(ia);
    create_sp(ia, minfo, end - start);  // takes what has just been given back: no gap stays
    create_scope_map(ia, minfo);
    create_patch_sites(ia, minfo);
    minfo->actual_code_size = end - start;
    if (mb->exception_table_length)
        set_cf_jit_handlers(minfo, reinterpret_cast<void *const *>(ia->bb_address));
    compile_frame *frame = current_compile_frame();
    frame->code_start = reinterpret_cast<char *>(start);
    frame->code_end = reinterpret_cast<char *>(end);
    frame->entry = reinterpret_cast<char *>(entry);
    frame->invoker = reinterpret_cast<char *>(invoker);
    print_sizes(minfo, end - start, size);
    print_map_end(ia, invoker);
    return true;
}
