// Calls: which sequence serves a call, and its result.
//
// Arguments stand in their places, the volatile registers hold nothing else but what the call dispatches on,
// the x87 stack is empty.

#include "sequences/calls.h"

#include <cstdlib>
#include <initializer_list>

#include "machine/link_vector.h"
#include "memory/code.h"
#include "runtime/runtime.h"
#include "trace/trace.h"
#include "sequences/accesses.h"
#include "sequences/direct_calls.h"
#include "sequences/late_binding.h"
#include "sequences/fp_operands.h"
#include "x86/data_table.h"
#include "x86/instruction.h"
#include "x86/line_map.h"
#include "sequences/sources.h"
#include "sequences/sequences.h"

static methodblock *caller_of(const inst_attr *ia) { return ia->BB_tbl[ia->current_bb]->mb; }

static void print_call(const inst_attr *ia, const char *kind, const methodblock *callee) {
    print_codefile_ia(ia, "%s : %s/%s %s\n", kind, callee->fb.clazz->name, callee->fb.name,
                      callee->fb.signature);
}

// No argument has to give way. What is needed behind the call has to survive it, too.
static int read_dispatch_value(inst_attr *ia, const op_desc &op, uint32_t arguments) {
    const uint32_t regs = is_lastuse_oprnd(op) ? ANY_REG & ~arguments : uint32_t{CALLEE_SAVED_REGS};
    return ireg_to_reg(_set_rd_int_oprnd(ia, op, regs, ESCAPE_REGS));
}
static int work_register(inst_attr *ia, uint32_t regs = CALLEE_SAVED_REGS) {
    return ireg_to_reg(_alloc_int_reg(ia, regs, ESCAPE_REGS));
}

// ================ Resolved

static const char *name_of_virtual_call(const methodblock *callee) {
    return callee->fb.access & ACC_PRIVATE        ? "opc_invokenonvirtual_quick"
           : callee->fb.clazz == *vm.class_Object ? "opc_invokevirtualobject_quick"
                                                  : "opc_invokevirtual_quick";
}

void gen_resolved_invoke(inst_attr *ia, const op_desc &receiver, uint32_t arguments, cattr **slot) {
    const auto *callee = static_cast<const methodblock *>((*slot)->resolved);
    UnscheduledCode here(ia);
    switch (Get_INVOKE_OP(*slot)) {
        case INVOKE_OP_STATIC:
        case INVOKE_OP_STATIC_QUICK:
            print_call(ia, "opc_invokestatic_quick", callee);
            return gen_direct_call(ia, callee);
        case INVOKE_OP_NONVIRTUAL:
        case INVOKE_OP_NONVIRTUAL_QUICK:
            print_call(ia, "opc_invokenonvirtual_quick", callee);
            return gen_direct_call(ia, callee);
        case INVOKE_OP_SUPER_QUICK:
            print_call(ia, "opc_invokesuper_quick", callee);
            return gen_direct_call(ia, callee);
        case INVOKE_OP_ONLY_TARGET:
            print_call(ia, "opc_invokevirtual_direct", callee);
            _gen_call_through(ia, intptr_t(&static_cast<code_info *>(callee->code_info)->only_target));
            return;
        case INVOKE_OP_VIRTUAL:
        case INVOKE_OP_VIRTUAL_QUICK:
        case INVOKE_OP_VIRTUAL_QUICK_W: {
            print_call(ia, name_of_virtual_call(callee), callee);
            const int method = read_dispatch_value(ia, receiver, arguments);
            _gen_call_mreg(ia, method, offsetof(methodblock, CompiledCode));
            release(ia, method);
            return invalidate_lastuse_oprnd(ia, receiver);
        }
        case INVOKE_OP_VIRTUAL_OBJECT_QUICK: {
            print_call(ia, name_of_virtual_call(callee), callee);
            const int table = read_dispatch_value(ia, receiver, arguments);
            const int method = work_register(ia, ANY_REG & ~arguments);
            gen_invokevirtualobject_call(ia, table, method, callee);
            discard(ia, method);
            release(ia, table);
            return invalidate_lastuse_oprnd(ia, receiver);
        }
        case INVOKE_OP_INTERFACE:
        case INVOKE_OP_INTERFACE_QUICK: {
            print_call(ia, "opc_invokeinterface_quick", callee);
            const void *word = interface_call_word(callee);
            if (!word) give_up_method("no memory for calls through an interface");
            _gen_call_through(ia, intptr_t(word));
            return;
        }
        default:
            print_codefile_ia(ia, "Incorrect optimized INVOKE : opc=%s !!\n", opc_name_table[Get_OPC(*slot)]);
            std::fprintf(stderr, "Incorrect optimized INVOKE : op=%d !!\n", Get_INVOKE_OP(*slot));
            std::exit(-1);
    }
}

// ================ Unresolved

// The resolver writes the finished call into the room behind the two pops, where the first call then goes on;
// the jump at the start comes to lead there.
static void gen_late_virtual_call(inst_attr *ia, int index) {
    const int method = work_register(ia);
    note_register(ia, method);  // the instructions that use it are not written here
    const ForwardJump to_call = gen_jcc_forward(ia, JMP_UNCOND);
    gen_land_here(ia, to_call);
    save_for_gate(ia, VIRTUAL_SITE_SAVES);
    _gen_move_gr_i4(ia, EAX, index);
    _gen_move_gr_i4(ia, EBX, intptr_t(caller_of(ia)));
    _gen_call_runtime(ia, ofs_invokevirtual);
    restore_after_gate(ia, VIRTUAL_SITE_SAVES);
    const VirtualSiteRoom room = {INVOKE_OP_VIRTUAL, EAX, uint32_t(method), {}};
    uint32_t words[sizeof room / 4];
    std::memcpy(words, &room, sizeof room);
    for (uint32_t word : words) _gen_raw_dword(ia, word);
    discard(ia, method);
}

// The callee returns behind the data.
static void gen_late_interface_call(inst_attr *ia, const cattr *c) {
    const int pool = work_register(ia, RM_EBX), index = work_register(ia, RM_EDI);
    _gen_move_gr_i4(ia, pool, intptr_t(caller_of(ia)->fb.clazz->constantpool));
    _gen_move_gr_i4(ia, index, Get_INVOKE_INDEX(c));
    keep_whole(ia, 1, 4);
    _gen_call_runtime(ia, ofs_invokeinterface);
    for (uint32_t word : {TARGET_PATCHED_LATER, new_data_cell(ia, 0), uint32_t(Get_INVOKE_ARGS(c))})
        _gen_raw_dword(ia, word);
    discard(ia, index);
    discard(ia, pool);
}

void gen_unresolved_invoke(inst_attr *ia, const op_desc &receiver, cattr **slot) {
    const cattr *c = *slot;
    const int kind = Get_INVOKE_OP(c), index = Get_INVOKE_INDEX(c);
    UnscheduledCode here(ia);
    switch (kind) {
        case INVOKE_OP_STATIC:
        case INVOKE_OP_NONVIRTUAL:
            print_codefile_ia(ia, "opc_invokestatic/special : method_index=%d\n", index);
            gen_unresolved_direct_call(ia, caller_of(ia), index, kind == INVOKE_OP_STATIC);
            break;
        case INVOKE_OP_VIRTUAL:
            print_codefile_ia(ia, "opc_invokevirtual : method_index=%d\n", index);
            gen_late_virtual_call(ia, index);
            break;
        case INVOKE_OP_INTERFACE:
            print_codefile_ia(ia, "opc_invokeinterface : method_index=%d\n", index);
            gen_late_interface_call(ia, c);
            break;
        default:
            print_codefile_ia(ia, "Incorrect normal INVOKE : op=%d !!\n", kind);
            std::fprintf(stderr, "Incorrent normal INVOKE : op=%d !!\n", kind);
            std::exit(-1);
    }
    note_line(ia, ia->md.place.line);  // callees may return behind the data
    invalidate_lastuse_oprnd(ia, receiver);
}

// ================ Result

void gen_invoke_result(inst_attr *ia, const op_pair &result, cattr **slot) {
    jit_assert(num_of_free_fp_regs(ia) == NUMBER_OF_FP_WORK_REG);
    switch (Get_OPC(*slot)) {
        case OPC_VINVOKE:
            return;
        case OPC_FINVOKE:
        case OPC_DINVOKE: {
            jit_assert(IS_EMPTY_HW_FP_STACK(ia) && ia->N_FP_CACHE_REG == 0);
            return gen_set_fp_result(ia, result.low, _alloc_fp_reg(ia), true);
        }
        case OPC_LINVOKE: {
            const int low = work_register(ia, RM_EAX), high = work_register(ia, RM_EDX);
            bind_result(ia, result.low, low);
            return bind_result(ia, result.high, high);
        }
        default:
            bind_result(ia, result.low, work_register(ia, RM_EAX));
    }
}
