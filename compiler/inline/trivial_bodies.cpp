// What a trivial method does, read from its bytecode.
//
// Nobody has verified types: a body whose loads, field and return disagree with each other or with the
// method's signature stays a method. The machine may be rewriting the bytecode into its quick forms
// meanwhile.

#include <sched.h>

#include <cstring>

#include "bytecode/bytecode.h"
#include "inline/inline.h"
#include "ir/bytecodes.h"
#include "machine/link_vector.h"

namespace {

// All that an int holds is one kind, and so are all references.
char kind_of(char letter) {
    switch (letter) {
        case 'J':
        case 'F':
        case 'D':
        case 'V':
            return letter;
        case 'L':
        case '[':
            return 'L';
        default:
            return 'I';
    }
}

constexpr char KINDS[] = "IJFDL";  // in the order of loads and returns

// Kind of the argument that begins at the word, or 0.
char kind_of_argument(const methodblock *mb, int word) {
    int at = 0;
    if (!is_static(mb) && at++ == word) return 'L';
    for (const char *p = mb->fb.signature + 1; *p != ')'; ++p) {
        if (at == word) return kind_of(*p);
        at += *p == 'J' || *p == 'D' ? 2 : 1;
        while (*p == '[') ++p;
        if (*p == 'L') p = std::strchr(p, ';');
    }
    return 0;
}

bool read_value(const methodblock *mb, int opcode, trivial_body *body) {
    if (opcode == opc_aconst_null || (opcode >= opc_iconst_0 && opcode <= opc_iconst_2)) {
        body->value = trivial_body::CONSTANT;
        body->kind = opcode == opc_aconst_null ? 'L' : 'I';
        body->constant = opcode == opc_aconst_null ? 0 : opcode - opc_iconst_0;
        return true;
    }
    const int load = opcode - opc_iload_0;
    jit_assert(load >= 0 && load < 20);
    body->value = trivial_body::ARGUMENT;
    body->kind = KINDS[load / 4];
    body->argument_word = load % 4;
    return kind_of_argument(mb, body->argument_word) == body->kind;
}

bool read_pool_constant(ExecEnv *ee, const methodblock *mb, trivial_body *body) {
    cp_item *cp = mb->fb.clazz->constantpool;
    body->value = trivial_body::CONSTANT;
    body->pool_index = mb->code[1];
    switch (cp_tag(cp, body->pool_index)) {
        case CONSTANT_Integer:
            body->kind = 'I';
            body->constant = cp[body->pool_index].i;
            return true;
        case CONSTANT_Float:
            body->kind = 'F';
            return true;
        case CONSTANT_String:
            body->kind = 'L';
            return cp_resolved(cp, body->pool_index) ||
                   resolve_entry(ee, cp, body->pool_index, CONSTANT_String);
        default:
            return false;
    }
}

// The access at `pc`; only the class itself may write its final fields. A trivial call has no frame, so it
// must not initialise a class besides that of the method.
bool read_field(ExecEnv *ee, const methodblock *mb, int pc, trivial_body *body) {
    const uint8_t *at = mb->code + pc;
    while (*const_cast<const volatile uint8_t *>(at) == opc_being_rewritten) sched_yield();
    const bool by_byte = *at >= opc_getfield_quick && *at <= opc_putfield2_quick;
    const int index = by_byte ? at[2] : read_u2(at + 1);
    const bool wants_static = body->type == TRIVIAL_GETSTATIC || body->type == TRIVIAL_PUTSTATIC;
    const bool stores = body->type == TRIVIAL_PUTSTATIC || body->type == TRIVIAL_PUTFIELD;
    ClassClass *cb = mb->fb.clazz;
    cp_item *cp = cb->constantpool;
    if (!cp_resolved(cp, index) && !resolve_entry(ee, cp, index, CONSTANT_Fieldref)) return false;
    body->field = cp[index].fb;
    const ClassClass *owner = body->field->clazz;
    if (wants_static && !is_initialized(owner) && !is_superclass_of(owner, cb)) return false;
    const int access = body->field->access;
    if (!stores) body->kind = kind_of(*body->field->signature);
    return !(access & ACC_STATIC) != wants_static && !(stores && (access & ACC_FINAL) && owner != cb);
}

bool read_body(ExecEnv *ee, const methodblock *mb, trivial_body *body) {
    const uint8_t *code = mb->code;
    const char result = kind_of(sig_return_type(mb->fb.signature));
    switch (body->type) {
        case TRIVIAL_EMPTY:
            return result == 'V';
        case TRIVIAL_SMALL_CONSTANT:
            return read_value(mb, code[0], body) && body->kind == result;
        case TRIVIAL_CONSTANT:
            return read_pool_constant(ee, mb, body) && body->kind == result;
        case TRIVIAL_GETSTATIC:
            return read_field(ee, mb, 0, body) && body->kind == result;
        case TRIVIAL_PUTSTATIC:
            return result == 'V' && read_value(mb, code[0], body) && read_field(ee, mb, 1, body) &&
                   kind_of(*body->field->signature) == body->kind;
        // The bytecode of a getter in a static method reads a field of its argument, and nobody has tested
        // that.
        case TRIVIAL_GETFIELD:
            return !is_static(mb) && read_field(ee, mb, 1, body) && body->kind == result;
        case TRIVIAL_PUTFIELD:
            return !is_static(mb) && result == 'V' && read_value(mb, code[1], body) &&
                   read_field(ee, mb, 2, body) && kind_of(*body->field->signature) == body->kind;
        case TRIVIAL_GETFIELD_CONVERTED: {
            static constexpr struct {
                uint8_t bytecode, operation;
                char from, to;
            } conversions[] = {
                {opc_i2l, OPC_I2L, 'I', 'J'}, {opc_i2f, OPC_I2F, 'I', 'F'}, {opc_i2d, OPC_I2D, 'I', 'D'},
                {opc_l2i, OPC_L2I, 'J', 'I'}, {opc_l2f, OPC_L2F, 'J', 'F'}, {opc_l2d, OPC_L2D, 'J', 'D'},
                {opc_f2i, OPC_F2I, 'F', 'I'}, {opc_f2l, OPC_F2L, 'F', 'J'}, {opc_f2d, OPC_F2D, 'F', 'D'},
                {opc_d2i, OPC_D2I, 'D', 'I'}, {opc_d2l, OPC_D2L, 'D', 'J'}, {opc_d2f, OPC_D2F, 'D', 'F'}};
            if (is_static(mb) || !read_field(ee, mb, 1, body)) return false;
            for (const auto &c : conversions) {
                if (c.bytecode != code[4]) continue;
                body->conversion = c.operation;
                return body->kind == c.from && c.to == result;
            }
            return false;
        }
        default:
            return false;
    }
}

}  // namespace

bool check_triv_method_inline(ExecEnv *ee, methodblock *mb, trivial_body *body) {
    *body = {};
    if (!mb) return false;
    body->type = Get_Triv_Method_Type_mb(mb);
    return body->type >= TRIVIAL_EMPTY && body->type <= TRIVIAL_GETFIELD_CONVERTED && read_body(ee, mb, body);
}
