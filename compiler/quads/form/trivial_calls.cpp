// Writes the body of a trivial method in place of its call: a constant, a move, an access to a field.
//
// The operations are those that the same bytecode would have become in the caller, with the same checks. They
// take the arguments from where the call finds them and leave the result where the call would. Before them
// stands what the call itself does first: a null receiver raises its exception, and the class of a static
// method is initialised.

#include "inline/inline.h"
#include "machine/link_vector.h"
#include "memory/pool.h"
#include "quads/form/transform.h"
#include "trace/trace.h"

namespace {

// Tops of both operand stacks.
struct Tops {
    int ints, fps;
};

Opcode typed(int first, char kind) {  // of the five opcodes for I, J, F, D, L
    constexpr char order[] = "IJFDL";
    int i = 0;
    while (order[i] != kind) ++i;
    return static_cast<Opcode>(first + i);
}

bool is_fp(char kind) { return kind == 'F' || kind == 'D'; }

struct TrivialCall {
    Expansion &x;
    cattr *call;
    const trivial_body &body;
    Tops before_arguments;
    Tops result;

    // The tops when the argument that begins at `word` is the newest value. False: another type was passed.
    bool top_at_argument(int word, char kind, Tops *tops) const {
        const auto *map = static_cast<const stackmap *>(Get_INVOKE_STACKMAP(call));
        const stackmap_entry *arguments = &map->entries[map->n_entries - Get_INVOKE_ARGS(call)];
        *tops = before_arguments;
        const int last = word + (kind == 'J' || kind == 'D');
        if (last >= Get_INVOKE_ARGS(call)) return false;
        for (int i = 0; i <= last; ++i) {
            tops->ints += !!(arguments[i].attrib & LREG_INT_KINDS);
            tops->fps += !!(arguments[i].attrib & (LREG_FLOAT_TYPE | LREG_DOUBLE1_TYPE));
        }
        return !(arguments[word].attrib & LREG_FP_KINDS) == !is_fp(kind);
    }

    // Written with its checks. The record names no entry of a constant pool, which would be the callee's.
    cattr *write(Opcode opc, Tops in, Tops out, void *resolved = nullptr) const {
        cattr *c = wmem_new<cattr>(x.minfo->wsid);
        c->attr = opc | (call->attr & CATTR_NO_NULLCHECK);
        c->int_stack_top_in = in.ints;
        c->fp_stack_top_in = in.fps;
        c->int_stack_top_out = out.ints;
        c->fp_stack_top_out = out.fps;
        c->bytecode_index = call->bytecode_index;
        c->resolved = resolved;
        if (in.ints >= 0) need_int_slot(x, in.ints);
        if (in.fps >= 0) need_fp_slot(x, in.fps);
        x.c = c;
        if (!expand_checked(x)) emit(x, c);
        x.c = call;
        return c;
    }

    void write_constant(Tops out) const {
        const cp_item *cp = static_cast<const methodblock *>(call->resolved)->fb.clazz->constantpool;
        const Tops in = before_arguments;
        switch (body.kind) {
            case 'I':
                return Set_IMM32(write(OPC_ICONST, in, out), body.constant);
            case 'F':
                return Set_IMM32(write(OPC_FCONST, in, out),
                                 reinterpret_cast<intptr_t>(cp + body.pool_index));
            default:
                if (!body.pool_index) return void(write(OPC_ACONST, in, out));
                Set_IMM32(write(OPC_SCONST, in, out, cp[body.pool_index].string),
                          reinterpret_cast<intptr_t>(cp + body.pool_index));
        }
    }

    void write_getstatic() const {
        fieldblock *fb = body.field;
        const char kind = body.kind;
        if (kind == 'I' && (fb->access & ACC_FINAL) && is_initialized(fb->clazz))
            Set_IMM32(write(OPC_ICONST, before_arguments, result), fb->u.static_value);
        else
            write(typed(OPC_IGETSTATIC, kind), before_arguments, result, fb);
    }

    // The receiver is the newest value but for what is stored.
    void write_getfield(Tops receiver) const {
        if (body.type == TRIVIAL_GETFIELD)
            return void(write(typed(OPC_IGETFIELD, body.kind), receiver, result, body.field));
        Tops value = before_arguments;
        (is_fp(body.kind) ? value.fps : value.ints) += body.kind == 'J' ? 2 : 1;
        if (body.kind == 'D') x.minfo->double_vector[value.fps] = 1;
        write(typed(OPC_IGETFIELD, body.kind), receiver, value, body.field);
        cattr *c = write(static_cast<Opcode>(body.conversion), value, result);
        c->index = body.conversion == OPC_F2I ? OP_F2I : body.conversion == OPC_D2L ? OP_D2L : OP_NONE;
    }
};

int count_arguments(const cattr *c, uint32_t kinds) {
    const auto *map = static_cast<const stackmap *>(Get_INVOKE_STACKMAP(c));
    int n = 0;
    for (int i = 0; i < Get_INVOKE_ARGS(c); i++) n += !!(map->entries[map->n_entries - 1 - i].attrib & kinds);
    return n;
}

void trace_expansion(const methodinformation *minfo, const methodblock *callee) {
    static const char *const names[] = {"",           "NULL_METHOD", "return2byte", "return3byte",
                                        "getXstatic", "putXstatic",  "getAfield",   "putAfield",
                                        "getAfield2"};
    print_genfile_minfo(minfo, "========== translate %s to Quadruple ========== \n",
                        names[Get_Triv_Method_Type_mb(callee)]);
    print_genfile_minfo(minfo, "### %s.%s, %s ###\n", callee->fb.clazz->name, callee->fb.name,
                        callee->fb.signature);
}

}  // namespace

bool expand_trivial_call(Expansion &x) {
    cattr *call = x.c;
    auto *callee = static_cast<methodblock *>(call->resolved);
    trivial_body body;
    if (!(call->attr & CATTR_TRIVIAL_CALLEE) || !check_triv_method_inline(vm.current_ee(), callee, &body))
        return false;
    TrivialCall t{x,
                  call,
                  body,
                  {x.int_top() - count_arguments(call, LREG_INT_KINDS),
                   x.fp_top() - count_arguments(call, LREG_FLOAT_TYPE | LREG_DOUBLE1_TYPE)},
                  {call->int_stack_top_out, call->fp_stack_top_out}};
    const Tops receiver = {t.before_arguments.ints + 1, t.before_arguments.fps};
    Tops value = {};
    if (body.value == trivial_body::ARGUMENT && !t.top_at_argument(body.argument_word, body.kind, &value))
        return false;
    trace_expansion(x.minfo, callee);
    --x.bb->n_invoke_bb;

    const bool accesses_receiver = body.type >= TRIVIAL_GETFIELD;
    if (is_static(callee))
        emit_class_check(x, callee->fb.clazz, 0);
    else if (!accesses_receiver)
        emit_null_check(x, receiver.ints, true);
    if (body.value == trivial_body::CONSTANT && (body.type == TRIVIAL_PUTSTATIC || accesses_receiver)) {
        value = {receiver.ints + 1, receiver.fps};
        t.write_constant(value);
    }
    switch (body.type) {
        case TRIVIAL_SMALL_CONSTANT:
        case TRIVIAL_CONSTANT:
            if (body.value == trivial_body::CONSTANT) {
                t.write_constant(t.result);
            } else if (value.ints != t.result.ints) {
                cattr *move = emit_copy(x, OPC_AMOVE);
                set_src1_slot(move, value.ints);
                set_dest_slot(move, t.result.ints);
            }
            break;
        case TRIVIAL_GETSTATIC:
            t.write_getstatic();
            break;
        case TRIVIAL_PUTSTATIC:
            t.write(typed(OPC_IPUTSTATIC, body.kind), value, t.result, body.field);
            break;
        case TRIVIAL_PUTFIELD:
            t.write(typed(OPC_IPUTFIELD, body.kind), value, t.result, body.field);
            break;
        case TRIVIAL_GETFIELD:
        case TRIVIAL_GETFIELD_CONVERTED:
            t.write_getfield(receiver);
            break;
        default:
            break;
    }
    emit_nop(x);  // a block is never empty
    return true;
}
