// Finds the methods whose bytecode is one of a few short patterns.
//
// Only the method's own bytes count; nothing is resolved.

#include <initializer_list>

#include "inline/inline.h"
#include "ir/bytecodes.h"

namespace {

struct OpcodeSet {
    uint32_t words[8] = {};
    constexpr OpcodeSet(std::initializer_list<Bytecode> opcodes) {
        for (int opc : opcodes) words[opc / 32] |= 1u << opc % 32;
    }
    constexpr bool has(int opcode) const { return words[opcode / 32] >> opcode % 32 & 1; }
};

constexpr OpcodeSet INVOKE = {
    opc_invokevirtual,          opc_invokespecial,     opc_invokestatic,       opc_invokevirtual_quick,
    opc_invokenonvirtual_quick, opc_invokesuper_quick, opc_invokestatic_quick, opc_invokevirtualobject_quick,
    opc_invokevirtual_quick_w};
constexpr OpcodeSet RETURN_VALUE = {opc_ireturn, opc_lreturn, opc_freturn, opc_dreturn, opc_areturn};
constexpr OpcodeSet RETURN_WORD = {opc_ireturn, opc_freturn, opc_areturn};
constexpr OpcodeSet RETURN_WORDS = {opc_lreturn, opc_dreturn};
constexpr OpcodeSet GETFIELD = {opc_getfield, opc_getfield_quick_w, opc_getfield_quick, opc_getfield2_quick};
constexpr OpcodeSet PUTFIELD = {opc_putfield, opc_putfield_quick_w, opc_putfield_quick};
constexpr OpcodeSet LDC = {opc_ldc, opc_ldc_quick};

// One instruction of a pattern; its operand bytes may hold anything.
struct Step {
    OpcodeSet opcodes;
    int length;
};
constexpr Step one(std::initializer_list<Bytecode> opcodes) { return {opcodes, 1}; }

struct Pattern {
    TrivialType type;
    Step steps[5];  // a length of 0 ends them
};

constexpr Pattern patterns[] = {
    {TRIVIAL_EMPTY, {one({opc_return})}},
    {TRIVIAL_SMALL_CONSTANT, {one({opc_iconst_0, opc_iconst_1, opc_iconst_2}), one({opc_ireturn})}},
    {TRIVIAL_SMALL_CONSTANT, {one({opc_aconst_null, opc_aload_0, opc_aload_1}), one({opc_areturn})}},
    {TRIVIAL_CONSTANT, {{LDC, 2}, {RETURN_WORD, 1}}},

    {TRIVIAL_GETSTATIC, {{{opc_getstatic}, 3}, {RETURN_VALUE, 1}}},
    {TRIVIAL_GETSTATIC, {{{opc_getstatic_quick}, 3}, {RETURN_WORD, 1}}},
    {TRIVIAL_GETSTATIC, {{{opc_getstatic2_quick}, 3}, {RETURN_WORDS, 1}}},
    {TRIVIAL_PUTSTATIC,
     {one({opc_iconst_1, opc_iconst_0, opc_iload_0, opc_lload_0, opc_fload_0, opc_dload_0, opc_aconst_null,
           opc_aload_0}),
      {{opc_putstatic}, 3},
      one({opc_return})}},
    {TRIVIAL_PUTSTATIC,
     {one({opc_iconst_1, opc_iconst_0, opc_iload_0, opc_fload_0, opc_aconst_null, opc_aload_0}),
      {{opc_putstatic_quick}, 3},
      one({opc_return})}},
    {TRIVIAL_PUTSTATIC, {one({opc_lload_0, opc_dload_0}), {{opc_putstatic2_quick}, 3}, one({opc_return})}},

    {TRIVIAL_GETFIELD, {one({opc_aload_0}), {GETFIELD, 3}, {RETURN_VALUE, 1}}},
    {TRIVIAL_PUTFIELD,
     {one({opc_aload_0}),
      one({opc_iload_1, opc_lload_1, opc_fload_1, opc_dload_1, opc_iconst_1, opc_aconst_null}),
      {PUTFIELD, 3},
      one({opc_return})}},
    {TRIVIAL_PUTFIELD,
     {one({opc_aload_0}),
      one({opc_iload_1, opc_lload_1, opc_fload_1, opc_dload_1, opc_iconst_1}),
      {{opc_putfield2_quick}, 3},
      one({opc_return})}},
    {TRIVIAL_GETFIELD_CONVERTED,
     {one({opc_aload_0}), {GETFIELD, 3}, one({opc_l2i, opc_f2i, opc_d2i}), one({opc_ireturn})}},
    {TRIVIAL_GETFIELD_CONVERTED,
     {one({opc_aload_0}), {GETFIELD, 3}, one({opc_i2l, opc_f2l, opc_d2l}), one({opc_lreturn})}},
    {TRIVIAL_GETFIELD_CONVERTED,
     {one({opc_aload_0}), {GETFIELD, 3}, one({opc_i2f, opc_l2f, opc_d2f}), one({opc_freturn})}},
    {TRIVIAL_GETFIELD_CONVERTED,
     {one({opc_aload_0}), {GETFIELD, 3}, one({opc_i2d, opc_l2d, opc_f2d}), one({opc_dreturn})}},

    {TRIVIAL_DELEGATES, {one({opc_aload_0, opc_aload_1}), {INVOKE, 3}, one({opc_return})}},
    {TRIVIAL_DELEGATES, {one({opc_aload_1}), {INVOKE, 3}, one({opc_pop}), one({opc_return})}},
    {TRIVIAL_DELEGATES_TRUE, {one({opc_aload_0}), one({opc_iconst_1}), {INVOKE, 3}, {RETURN_VALUE, 1}}},
    {TRIVIAL_DELEGATES_TRUE,
     {one({opc_aload_1}), {INVOKE, 3}, one({opc_pop}), one({opc_iconst_1}), one({opc_ireturn})}},
    {TRIVIAL_DELEGATES_FALSE, {one({opc_aload_0}), one({opc_iconst_0}), {INVOKE, 3}, {RETURN_VALUE, 1}}},
    {TRIVIAL_DELEGATES_FALSE,
     {one({opc_aload_1}), {INVOKE, 3}, one({opc_pop}), one({opc_iconst_0}), one({opc_ireturn})}},
    {TRIVIAL_DELEGATES_ARGUMENT,
     {one({opc_aload_0}),
      one({opc_iload_1, opc_lload_1, opc_fload_1, opc_dload_1, opc_aload_1}),
      {INVOKE, 3},
      one({opc_return})}},
    {TRIVIAL_DELEGATES_ARGUMENT, {one({opc_aload_0}), {{opc_bipush}, 2}, {INVOKE, 3}, {RETURN_VALUE, 1}}},
};

bool matches(const Pattern &pattern, const uint8_t *code, int length) {
    int at = 0;
    for (const Step &step : pattern.steps) {
        if (step.length == 0) break;
        if (at + step.length > length || !step.opcodes.has(code[at])) return false;
        at += step.length;
    }
    return at == length;
}

TrivialType classify_triv_method(const methodblock *mb) {
    constexpr int LONGEST = 7;
    if (mb->fb.access & (ACC_NATIVE | ACC_ABSTRACT) || mb->exception_table_length > 0) return TRIVIAL_NOT;
    if (mb->code_length == 0) return TRIVIAL_EMPTY;
    if (mb->code_length > LONGEST || !mb->code) return TRIVIAL_NOT;
    for (const Pattern &pattern : patterns)
        if (matches(pattern, mb->code, mb->code_length)) return pattern.type;
    return TRIVIAL_NOT;
}

}  // namespace

void set_triv_method_types(ClassClass *cb) {
    for (methodblock *mb = cb->methods; mb != cb->methods + cb->cbMethodsCount; ++mb)
        set_trivial_type(mb, classify_triv_method(mb));
}
