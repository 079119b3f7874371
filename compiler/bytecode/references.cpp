// Translates the instructions that name a constant-pool entry: constants, fields, classes, calls.
//
// What the machine can resolve now is bound into the operation; the rest is marked and resolved when the
// compiled code first gets there, with the exception that this may raise.

#include <cstring>

#include "bytecode/idioms.h"
#include "bytecode/traversal.h"
#include "machine/link_vector.h"

// While the machine loads classes for us it is not compiling: its hooks may end in assertions that must not
// unwind through it.
struct machine_call {
    explicit machine_call(ExecEnv *ee) : ee(ee), mode(ee->exec_mode) { ee->exec_mode = EXEC_BYTECODE; }
    ~machine_call() { ee->exec_mode = mode; }
    ExecEnv *ee;
    int32_t mode;
};

bool resolve_entry(ExecEnv *ee, cp_item *cp, int index, CpTag tag) {
    const machine_call call(ee);
    if (vm.resolve(cp, index, ee, 0, 0, 0, 1 << tag)) return true;
    if (ee->exception_pending && ee->exception &&
        std::strcmp(class_of(ee->exception)->name, "java/lang/ThreadDeath") != 0) {
        ee->exception_pending = 0;
        ee->exception = nullptr;
    }
    return false;
}

namespace {

bool has_entry(traversal &t, int index, CpTag tag) {
    return cp_resolved(t.cp, index) || resolve_entry(t.ee, t.cp, index, tag);
}

void leave_unresolved(traversal &t, cattr *c) {
    c->attr |= CATTR_UNRESOLVED;
    ++t.minfo->n_unresolve;
}

// ---- Constants

int32_t address_of(const traversal &t, int index) { return reinterpret_cast<int32_t>(t.cp + index); }

[[noreturn]] void bad_constant(const traversal &t, int pc, const char *name, int index) {
    const int type = cp_type(t.cp, index);
    std::fprintf(stderr, "Bad %s Index=%d Type=%x Op=%x (pc: %x)\n", name, index, type, t.code[pc], pc);
    print_debugfile_minfo(t.minfo, "Bad %s Index=%d Type=%x Op=%x (pc: %x)\n", name, index, type, t.code[pc],
                          pc);
    assertion_failed("constant of the right type", __FILE__, __LINE__);
}

void translate_ldc(traversal &t, int pc, int index) {
    switch (cp_tag(t.cp, index)) {
        case CONSTANT_Integer:
            Set_IMM32(add_cattr(t, pc, OPC_ICONST), t.cp[index].i);
            return;
        case CONSTANT_Float:
            Set_IMM32(add_cattr(t, pc, OPC_FCONST), address_of(t, index));
            return;
        case CONSTANT_String: {
            cattr *c = add_cattr(t, pc, OPC_SCONST);
            c->op1 = index;
            Set_IMM32(c, address_of(t, index));
            if (has_entry(t, index, CONSTANT_String)) {
                c->resolved = t.cp[index].string;
            } else {
                leave_unresolved(t, c);
            }
            return;
        }
        default:
            bad_constant(t, pc, "ldc", index);
    }
}

void translate_ldc2(traversal &t, int pc, int index) {
    const int tag = cp_tag(t.cp, index);
    if (tag != CONSTANT_Long && tag != CONSTANT_Double) bad_constant(t, pc, "ldc2", index);
    cattr *c = add_cattr(t, pc, tag == CONSTANT_Long ? OPC_LCONST : OPC_DCONST);
    Set_IMM32(c, address_of(t, index));
    if (tag == CONSTANT_Long && t.cp[index + 1].i == t.cp[index].i >> 31) Set_LCONST_INT(c);
}

// ---- Fields

int type_of_letter(char letter) {  // in the order I, L, F, D, A of the access opcodes
    switch (letter) {
        case 'J':
            return 1;
        case 'F':
            return 2;
        case 'D':
            return 3;
        case 'L':
        case '[':
            return 4;
        default:
            return 0;
    }
}

fieldblock *resolved_field(traversal &t, int index) {
    fieldblock *fb = has_entry(t, index, CONSTANT_Fieldref) ? t.cp[index].fb : nullptr;
    print_debugfile("##### RESOLVE STATUS %s (0x%08x) of FIELDREF (gencode_traverse) #####\n",
                    fb ? "TRUE" : "FALSE", fb ? reinterpret_cast<unsigned>(fb->clazz) : -9);
    return fb;
}

// Only the class itself may write its final fields; the resolver raises the error at run time.
bool is_foreign_final(const traversal &t, const fieldblock *fb) {
    return (fb->access & ACC_FINAL) && fb->clazz != t.cb;
}

void translate_static(traversal &t, int pc, bool store, int index) {
    const bool quick = t.code[pc] >= opc_getstatic_quick;
    const int type = type_of_letter(fieldref_type(t.cb, t.ee, index));
    cattr *c = add_cattr(t, pc, static_cast<Opcode>((store ? OPC_IPUTSTATIC : OPC_IGETSTATIC) + type));
    c->index = index;
    fieldblock *fb = resolved_field(t, index);
    if (!fb || !(fb->access & ACC_STATIC) || (store && !quick && is_foreign_final(t, fb))) {
        leave_unresolved(t, c);
        return;
    }
    if (Get_OPC(c) == OPC_IGETSTATIC && (fb->access & ACC_FINAL) && is_initialized(fb->clazz)) {
        print_debugfile_minfo(t.minfo, "##### Change FINAL IGETSTATIC -> ICONST %d\n", fb->u.static_value);
        Set_OPC(c, OPC_ICONST);
        c->index = 0;
        Set_IMM32(c, fb->u.static_value);
        return;
    }
    c->resolved = fb;
}

void translate_field(traversal &t, int pc, bool store, int index) {
    jit_assert(index > 0);
    const int type = type_of_letter(fieldref_type(t.cb, t.ee, index));
    cattr *c = add_cattr(t, pc, static_cast<Opcode>((store ? OPC_IPUTFIELD : OPC_IGETFIELD) + type));
    c->op1 = index;
    fieldblock *fb = resolved_field(t, index);
    if (!fb || (fb->access & ACC_STATIC) || (store && is_foreign_final(t, fb))) {
        leave_unresolved(t, c);
    } else {
        c->resolved = fb;
    }
}

// ---- Classes

ClassClass *resolved_class(traversal &t, int index) {
    if (cp_resolved(t.cp, index) && (t.cp[index].clazz->flags & CCF_RESOLVED)) return t.cp[index].clazz;
    return resolve_entry(t.ee, t.cp, index, CONSTANT_Class) ? t.cp[index].clazz : nullptr;
}

void translate_class(traversal &t, int pc, Opcode opc, int index) {
    cattr *c = add_cattr(t, pc, opc);
    c->index = index;
    const ClassClass *cb = resolved_class(t, index);
    const bool type_test = opc == OPC_CHECKCAST || opc == OPC_INSTANCEOF;
    t.n_type_checks += type_test;
    if (!cb || (opc == OPC_NEW &&
                ((cb->access & (ACC_INTERFACE | ACC_ABSTRACT)) || !vm.may_access(t.cb, t.cp[index].clazz)))) {
        leave_unresolved(t, c);
    } else if (!type_test) {
        c->resolved = t.cp[index].clazz;
    }
}

// ---- Calls

methodblock *method_of_superclass(const traversal &t, int slot) {
    return t.cb->superclass->cbMethodTable->methods[slot];
}

methodblock *resolved_method(traversal &t, int pc, int index) {
    const int opcode = t.code[pc];
    if (opcode == opc_invokesuper_quick) return method_of_superclass(t, index);
    if (cp_resolved(t.cp, index)) return t.cp[index].mb;
    print_debugfile("##### RESOLVE opc_%s (pc: %d) : \n", bytecode_name_table[opcode], pc);
    const CpTag tag = opcode == opc_invokeinterface || opcode == opc_invokeinterface_quick
                          ? CONSTANT_InterfaceMethodref
                          : CONSTANT_Methodref;
    if (resolve_entry(t.ee, t.cp, index, tag)) return t.cp[index].mb;
    const member_names names = get_memberref_names(t.cb, t.ee, index);
    return resolve_java_lang_methodref(t.cb, index, names.class_name, names.name, names.signature, t.ee)
               ? t.cp[index].mb
               : nullptr;
}

// A call through the receiver's method table, or straight to the method where no class can override it.
InvokeOp virtual_kind(const methodblock *mb, InvokeOp kind) {
    const ClassClass *cb = mb->fb.clazz;
    if ((mb->fb.access & (ACC_FINAL | ACC_PRIVATE)) || (cb->access & ACC_FINAL)) {
        return INVOKE_OP_NONVIRTUAL_QUICK;
    }
    return cb == *vm.class_Object ? INVOKE_OP_VIRTUAL_OBJECT_QUICK : kind;
}

// Kind of the call. `mb` becomes null when the call is left to the run-time resolver.
InvokeOp invoke_kind(const traversal &t, int opcode, methodblock *&mb) {
    const bool wants_static = opcode == opc_invokestatic || opcode == opc_invokestatic_quick;
    if (mb && is_static(mb) != wants_static) mb = nullptr;
    switch (opcode) {
        case opc_invokestatic:
            return INVOKE_OP_STATIC;
        case opc_invokestatic_quick:
            return INVOKE_OP_STATIC_QUICK;
        case opc_invokespecial:
            if (!mb) return INVOKE_OP_NONVIRTUAL;
            if (vm.is_super_call(t.cb, mb)) mb = method_of_superclass(t, mb->fb.u.offset);
            return INVOKE_OP_NONVIRTUAL_QUICK;
        case opc_invokenonvirtual_quick:
            return INVOKE_OP_NONVIRTUAL_QUICK;
        case opc_invokesuper_quick:
            return INVOKE_OP_SUPER_QUICK;
        case opc_invokeinterface:
        case opc_invokeinterface_quick:
            if (!mb) return INVOKE_OP_INTERFACE;
            // Interfaces inherit the methods of java/lang/Object, which no interface table lists.
            if (!is_interface(mb->fb.clazz)) return virtual_kind(mb, INVOKE_OP_VIRTUAL);
            return INVOKE_OP_INTERFACE_QUICK;
        case opc_invokevirtual:
            return mb ? virtual_kind(mb, INVOKE_OP_VIRTUAL) : INVOKE_OP_VIRTUAL;
        case opc_invokevirtualobject_quick:
            return INVOKE_OP_VIRTUAL_OBJECT_QUICK;
        default:
            return mb ? virtual_kind(mb, INVOKE_OP_VIRTUAL_QUICK_W) : INVOKE_OP_VIRTUAL_QUICK_W;
    }
}

Opcode invoke_opcode(const traversal &t, int pc, char type) {
    switch (type) {
        case 'J':
            return OPC_LINVOKE;
        case 'F':
            return OPC_FINVOKE;
        case 'D':
            return OPC_DINVOKE;
        case 'L':
        case '[':
            return OPC_AINVOKE;
        case 'V':
            return OPC_VINVOKE;
        case 'B':
        case 'C':
        case 'I':
        case 'S':
        case 'Z':
            return OPC_IINVOKE;
    }
    std::fprintf(stderr, "Bad Invoke Signature=%c opcode=%d (at %x)\n", type, t.code[pc], pc);
    print_debugfile_minfo(t.minfo, "Bad Invoke Signature=%c opcode=%d (at %x)\n", type, t.code[pc], pc);
    assertion_failed("return type of a signature", __FILE__, __LINE__);
}

bool is_arraycopy(const member_names &names) {
    return std::strcmp(names.name, "arraycopy") == 0 &&
           std::strcmp(names.class_name, "java/lang/System") == 0 &&
           std::strcmp(names.signature, "(Ljava/lang/Object;ILjava/lang/Object;II)V") == 0;
}

bool translate_math(traversal &t, const member_names &names) {
    if (t.minfo->option_a & A_NPSEUDOOP || Is_attr_minfo(t.minfo, MATTR_NO_OPTIMIZE)) return false;
    const math_operation math = find_math_operation(names);
    if (math.opcode == OPC_OTHERS) return false;
    add_cattr(t, -1, math.opcode)->index = math.subop;
    return true;
}

void translate_invoke(traversal &t, int pc, int index) {
    const int opcode = t.code[pc];
    methodblock *mb = resolved_method(t, pc, index);
    const member_names names = mb ? member_names{mb->fb.name, mb->fb.signature, mb->fb.clazz->name}
                                  : get_memberref_names(t.cb, t.ee, index);
    const InvokeOp kind = invoke_kind(t, opcode, mb);

    const bool is_static_call = kind == INVOKE_OP_STATIC || kind == INVOKE_OP_STATIC_QUICK;
    if (is_static_call && translate_math(t, names)) return;

    cattr *c = add_cattr(t, pc, invoke_opcode(t, pc, sig_return_type(names.signature)), kind);
    c->index = index;
    int args;
    if (mb) {
        c->resolved = mb;
        args = mb->args_size;
    } else {
        leave_unresolved(t, c);
        args = sig_args_size(t.minfo, names.signature) + !is_static_call;
    }
    const bool has_count = opcode == opc_invokeinterface || opcode == opc_invokeinterface_quick;
    c->index2 = args | (has_count ? t.code[pc + 3] << 8 : 0);
    ++t.minfo->n_invoke;
    if (args > t.minfo->max_nargments) t.minfo->max_nargments = args;
    if (is_arraycopy(names)) t.minfo->contents |= CONTENTS_ARRAYCOPY;
}

}  // namespace

int translate_reference(traversal &t, int pc) {
    const uint8_t *at = t.code + pc;
    const int opcode = *at, length = bytecode_length_table[opcode], index = read_u2(at + 1);
    switch (opcode) {
        case opc_ldc:
        case opc_ldc_quick:
            translate_ldc(t, pc, at[1]);
            break;
        case opc_ldc_w:
        case opc_ldc_w_quick:
            translate_ldc(t, pc, index);
            break;
        case opc_ldc2_w:
        case opc_ldc2_w_quick:
            translate_ldc2(t, pc, index);
            break;
        case opc_getstatic:
        case opc_getstatic_quick:
        case opc_getstatic2_quick:
            translate_static(t, pc, false, index);
            break;
        case opc_putstatic:
        case opc_putstatic_quick:
        case opc_putstatic2_quick:
            translate_static(t, pc, true, index);
            break;
        case opc_getfield:
        case opc_getfield_quick_w:
            translate_field(t, pc, false, index);
            break;
        case opc_putfield:
        case opc_putfield_quick_w:
            translate_field(t, pc, true, index);
            break;
        case opc_getfield_quick:
        case opc_getfield2_quick:
            translate_field(t, pc, false, at[2]);
            break;
        case opc_putfield_quick:
        case opc_putfield2_quick:
            translate_field(t, pc, true, at[2]);
            break;
        case opc_new:
        case opc_new_quick:
            translate_class(t, pc, OPC_NEW, index);
            break;
        case opc_anewarray:
        case opc_anewarray_quick:
            translate_class(t, pc, OPC_ANEWARRAY, index);
            break;
        case opc_multianewarray:
        case opc_multianewarray_quick:
            translate_class(t, pc, OPC_MULTIANEWARRAY, index);
            t.bb->code[t.idx - 1]->index2 = at[3];
            break;
        case opc_checkcast:
        case opc_checkcast_quick:
            translate_class(t, pc, OPC_CHECKCAST, index);
            break;
        case opc_instanceof:
        case opc_instanceof_quick:
            translate_class(t, pc, OPC_INSTANCEOF, index);
            break;
        case opc_invokevirtual_quick:
        case opc_invokevirtualobject_quick:
            translate_invoke(t, pc, at[2]);
            break;
        default:
            if (is_invoke_bytecode(opcode)) {
                translate_invoke(t, pc, index);
                break;
            }
            const methodblock *mb = t.mb;
            std::fprintf(stderr, "illegal OPCODE is found (opcode no=%d at %x in %s/%s)\n", opcode, pc,
                         t.cb->name, mb->fb.name);
            print_debugfile_minfo(t.minfo, "illegal OPCODE is found (opcode no=%d[opc_%s] at %x in %s/%s)\n",
                                  opcode, bytecode_name_table[opcode], pc, t.cb->name, mb->fb.name);
            assertion_failed("legal opcode", __FILE__, __LINE__);
    }
    return length;
}
