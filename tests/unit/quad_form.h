// Runs methods in their quadruple form, to compare them with the interpreter.
//
// The evaluator believes nothing: it knows what kind of word each local holds, and forgets a local as soon as
// the liveness analysis calls it dead. A wrong operand, a mark on the wrong use or an exception from an
// operation that raises none is an assertion, not a wrong result somewhere later.
#pragma once

#include <functional>
#include <map>
#include <utility>

#include "control/driver.h"
#include "evaluate.h"
#include "hierarchy/hierarchy.h"
#include "host/members.h"
#include "java_machine.h"
#include "operators.h"
#include "ir/local_set.h"

namespace quad_form {

enum Word : uint8_t { UNKNOWN, INT, LONG_HIGH, LONG_LOW, FLOAT, DOUBLE_HIGH, DOUBLE_LOW };

template <typename T>
constexpr Word first_word = sizeof(T) == 4 ? (std::is_floating_point_v<T> ? FLOAT : INT)
                                           : (std::is_floating_point_v<T> ? DOUBLE_HIGH : LONG_HIGH);

struct Argument {  // of a call that is being prepared
    int64_t value;
    QuadType type;
    int number;
};

struct Frame : evaluation {
    HostFrame *caller = nullptr;  // of whatever the machine does for the method: where it stands
    std::vector<Word> words;
    const int32_t *parameters = nullptr;
    std::map<int, Argument> outgoing;  // by word position
    std::map<int, Object *> held;      // monitors of inlined methods, by the local of their record
};

inline bool raise(Frame &f, const char *name, const char *text = nullptr) {
    host::throw_error(f.ee, (std::string("java/lang/") + name).c_str(), text);
    return false;
}

// ---- Operands

// An int may be a word of a long.
template <typename T>
T read_local(const Frame &f, int local) {
    const Word word = f.words.at(local);
    jit_assert(word == first_word<T> || (first_word<T> == INT && (word == LONG_HIGH || word == LONG_LOW)));
    if constexpr (sizeof(T) == 8) jit_assert(f.words.at(local + 1) == first_word<T> + 1);
    return evaluation::get<T>(&f.locals[local]);
}

template <typename T>
T read(const Frame &f, const cattr *c, const dunit *operand) {
    const int data = data_dunit(operand), imm32 = Get_IMM32(c);
    const QuadType type = Get_type_dunit(operand);
    if constexpr (std::is_same_v<T, int64_t>) {
        const bool is_unsigned = tag_dunit(operand) & TAG_UNSIGNED;
        if (Get_OPC(c) == OPC_LOP2 && type == QTYPE_INT && (is_unsigned || is_local_dunit(operand))) {
            const int32_t value = read<int32_t>(f, c, operand);
            return is_unsigned ? int64_t{uint32_t(value)} : int64_t{value};
        }
    }
    switch (Get_memclass_dunit(operand)) {
        case MC_LOCAL:
            jit_assert(IS_2WORD(type) == (sizeof(T) == 8) && is_fp_type(type) == std::is_floating_point_v<T>);
            return read_local<T>(f, data);
        case MC_POS_LITERAL:
            return static_cast<T>(data);
        case MC_NEG_LITERAL:
            return static_cast<T>(-data);
        case MC_IdxLITERAL:
        case MC_IMM_LITERAL:
            if (type == QTYPE_INT || type == QTYPE_VMPTR) return static_cast<T>(imm32);
            return *reinterpret_cast<const T *>(imm32);
        default:
            jit_assert(!"a source");
    }
}

inline Object *read_object(const Frame &f, const cattr *c, const dunit *operand) {
    return reinterpret_cast<Object *>(read<int32_t>(f, c, operand));
}

template <typename T>
bool write(Frame &f, const cattr *c, T value) {
    const dunit *operand = dest_cattr(c);
    const QuadType type = Get_type_dunit(operand);
    const int local = data_dunit(operand);
    if (Get_memclass_dunit(operand) == MC_NOT_USE) return true;  // nobody reads it
    jit_assert(is_local_dunit(operand));
    if constexpr (std::is_same_v<T, int64_t>)
        if (type == QTYPE_INT) return write(f, c, static_cast<int32_t>(value));  // the low word is enough
    jit_assert(IS_2WORD(type) == (sizeof(T) == 8) && is_fp_type(type) == std::is_floating_point_v<T>);
    evaluation::put(&f.locals.at(local + sizeof(T) / 4 - 1) - (sizeof(T) / 4 - 1), value);
    f.words[local] = first_word<T>;
    if constexpr (sizeof(T) == 8) f.words[local + 1] = static_cast<Word>(first_word<T> + 1);
    return true;
}

inline bool write_object(Frame &f, const cattr *c, const void *object) {
    return write<int32_t>(f, c, reinterpret_cast<int32_t>(object));
}

inline const dunit *source(const cattr *c, int n) {
    if (Get_UD_FORM(c) != QF_LIST) return n == 0 ? src1_cattr(c) : src2_cattr(c);
    const qoperand *node = c->quadruple.source.list;
    while (n-- > 0) node = node->next;
    return &node->source;
}

// ---- Arithmetic

template <typename T, typename Count = T>
bool binary(Frame &f, const cattr *c) {
    T result;
    const T a = read<T>(f, c, source(c, 0)), b = static_cast<T>(read<Count>(f, c, source(c, 1)));
    if (!binary_operator<T>(Get_SUBOP(c), a, b, &result)) return raise(f, "ArithmeticException", "/ by zero");
    return write(f, c, result);
}

template <typename T>
bool unary(Frame &f, const cattr *c) {
    return write(f, c, unary_operator<T>(Get_SUBOP(c), read<T>(f, c, source(c, 0))));
}

template <typename From, typename To>
bool convert(Frame &f, const cattr *c) {
    const From value = read<From>(f, c, source(c, 0));
    if constexpr (std::is_floating_point_v<From> && std::is_integral_v<To>) {
        return write(f, c, to_integer<To>(value));
    } else {
        return write(f, c, static_cast<To>(value));
    }
}

template <typename T>
int compare(const Frame &f, const cattr *c, int unordered_kind) {
    return compare_values(read<T>(f, c, source(c, 0)), read<T>(f, c, source(c, 1)),
                          unordered_kind == JMP_GT ? 1 : -1);
}

// ---- Memory

// The characters of a string may be reached from a place within the array, which is an int then.
template <typename T>
T *element_place(const Frame &f, const cattr *c) {
    Object *array = read_object(f, c, source(c, 0));
    const int index = read<int32_t>(f, c, source(c, 1)) + Get_INDEX_OFFSET(c);
    jit_assert(array && (Get_type_dunit(source(c, 0)) == QTYPE_INT || (index >= 0 && index < array->length)));
    return elements<T>(array) + index;
}

template <typename T, typename Stored = T>
bool load_element(Frame &f, const cattr *c) {
    return write(f, c, static_cast<T>(*element_place<Stored>(f, c)));
}

template <typename T, typename Stored = T>
bool store_element(Frame &f, const cattr *c) {
    return *element_place<Stored>(f, c) = static_cast<Stored>(read<T>(f, c, source(c, 2))), true;
}

template <typename T>
bool fill(Frame &f, const cattr *c) {
    Object *array = read_object(f, c, source(c, 0));
    const int end = read<int32_t>(f, c, source(c, 2));
    for (int i = read<int32_t>(f, c, source(c, 1)); i < end; ++i) {
        jit_assert(i >= 0 && i < array->length);
        elements<T>(array)[i] = static_cast<T>(c->op1);
    }
    return true;
}

inline bool fill_array(Frame &f, const cattr *c) {
    switch (Get_TYPE(c)) {
        case T_INT:
        case T_FLOAT:
            return fill<int32_t>(f, c);
        case T_CHAR:
        case T_SHORT:
            return fill<int16_t>(f, c);
        default:
            return fill<int8_t>(f, c);
    }
}

inline bool access_integer_element(Frame &f, const cattr *c) {
    const bool loads = Get_OPC(c) == OPC_IALOAD;
    switch (Get_TYPE(c)) {
        case IALOAD_OP_I:
            return loads ? load_element<int32_t>(f, c) : store_element<int32_t>(f, c);
        case IALOAD_OP_B:
            return loads ? load_element<int32_t, int8_t>(f, c) : store_element<int32_t, int8_t>(f, c);
        case IALOAD_OP_S:
            return loads ? load_element<int32_t, int16_t>(f, c) : store_element<int32_t, int16_t>(f, c);
        case IALOAD_OP_C:
            return loads ? load_element<int32_t, uint16_t>(f, c) : store_element<int32_t, uint16_t>(f, c);
    }
    jit_assert(!"a type of elements");
}

inline ClassClass *running_class(const Frame &f) { return f.minfo->bb_table[f.bb]->mb->fb.clazz; }
inline cp_item *constants(const Frame &f) { return running_class(f)->constantpool; }

// The class or member that an operation names: in its record, or by the entry `index`, which may have to be
// resolved first.
template <typename T>
T *named(Frame &f, const cattr *c, int index, int tags) {
    if (!Is_UnResolve(c) && c->resolved) return static_cast<T *>(c->resolved);
    return host::resolve(constants(f), index, f.ee, tags) ? static_cast<T *>(constants(f)[index].p) : nullptr;
}
inline ClassClass *named_class(Frame &f, const cattr *c) {
    return named<ClassClass>(f, c, c->index, 1 << CONSTANT_Class);
}

template <typename T>
T *field_place(Frame &f, const cattr *c, bool stores) {
    const bool is_static_access = opc_within(c, OPC_IGETSTATIC, OPC_APUTSTATIC);
    const int index = is_static_access ? c->index : c->op1;
    const fieldblock *fb = Is_UnResolve(c)
                               ? host::prepare_field(running_class(f), index, is_static_access, stores, f.ee)
                               : named<fieldblock>(f, c, index, 1 << CONSTANT_Fieldref);
    if (!fb) return nullptr;
    if (!is_static_access) {
        Object *object = read_object(f, c, source(c, 0));
        jit_assert(object);
        return &field_at<T>(object, fb->u.offset);
    }
    jit_assert(is_initialized(fb->clazz) || fb->clazz->initializing);
    if (sizeof(T) == 8) return static_cast<T *>(fb->u.static_address);
    return const_cast<T *>(reinterpret_cast<const T *>(&fb->u.static_value));
}

template <typename T>
bool get_field(Frame &f, const cattr *c) {
    const T *place = field_place<T>(f, c, false);
    if (!place) return false;
    T value;
    __atomic_load(place, &value, __ATOMIC_RELAXED);  // a volatile long goes at once
    return write(f, c, value);
}

template <typename T>
bool put_field(Frame &f, const cattr *c) {
    T *place = field_place<T>(f, c, true), value = read<T>(f, c, source(c, Is_putfield_cattr(c) ? 1 : 0));
    if (place) __atomic_store(place, &value, __ATOMIC_SEQ_CST);
    return place;
}

// ---- Objects

inline bool make_array(Frame &f, const cattr *c) {
    const int length = read<int32_t>(f, c, source(c, 0));
    ClassClass *element = nullptr;
    if (Get_OPC(c) == OPC_ANEWARRAY && !(element = named_class(f, c))) return false;
    if (length < 0) return raise(f, "NegativeArraySizeException");
    Object *array =
        element ? host::new_reference_array(element, length, f.ee) : host::new_array(c->index, length, f.ee);
    return array && write_object(f, c, array);
}

inline bool make_arrays(Frame &f, const cattr *c) {
    std::vector<int32_t> sizes;
    for (int i = 0; i < c->index2; i++) sizes.push_back(read<int32_t>(f, c, source(c, i)));
    ClassClass *arrays = named_class(f, c);
    if (!arrays) return false;
    for (int size : sizes)
        if (size < 0) return raise(f, "NegativeArraySizeException");
    Object *array = host::new_multi_array(arrays, sizes.size(), sizes.data(), 1, f.ee);
    return array && write_object(f, c, array);
}

inline bool test_type(Frame &f, const cattr *c) {
    Object *object = read_object(f, c, source(c, 0));
    if (!object && c->quadruple.quad_flags2 & QF2_NULL_FAULTS) {  // as the access behind it would
        f.caller->pc = f.minfo->mb->code + Get_IMM32(c);
        return raise(f, "NullPointerException");
    }
    if (!object) return Get_OPC(c) == OPC_CHECKCAST || write(f, c, 0);
    ClassClass *wanted = named_class(f, c);
    if (!wanted) return false;
    const bool fits = host::is_kind_of(host::class_of_object(object), wanted);
    if (Get_OPC(c) == OPC_INSTANCEOF) return write<int32_t>(f, c, fits);
    return fits || (host::fail_cast(object, f.ee), false);
}

inline methodtable *table_of(Object *object) { return host::class_of_object(object)->cbMethodTable; }

// ---- Calls

inline bool prepare_argument(Frame &f, const cattr *c) {
    const QuadType type = GET_TYPE_DEST(c);
    const dunit *operand = source(c, 0);
    int64_t value;
    switch (type) {
        case QTYPE_LONG:
            value = read<int64_t>(f, c, operand);
            break;
        case QTYPE_DOUBLE:
            value = __builtin_bit_cast(int64_t, read<double>(f, c, operand));
            break;
        case QTYPE_FLOAT:
            value = __builtin_bit_cast(int32_t, read<float>(f, c, operand));
            break;
        default:
            value = read<int32_t>(f, c, operand);
    }
    const auto pair = dest_cattr(c)->u.d.data_pair;
    f.outgoing[pair.second] = {value, type, pair.first};
    return true;
}

// The arguments of a call must be those that were prepared for it, numbered as the calling convention does.
inline std::vector<int32_t> take_arguments(Frame &f, const cattr *c, const qoperand *list) {
    std::vector<int32_t> words;
    int ints = 0, fps = 0;
    for (; list; list = list->next) {
        const dunit *operand = &list->source;
        const auto pair = operand->u.d.data_pair;
        const QuadType type = Get_type_dunit(operand);
        jit_assert(Get_memclass_dunit(operand) == MC_ARGUMENT && pair.second == words.size());
        const Argument &argument = f.outgoing.at(pair.second);
        jit_assert(argument.type == type && argument.number == pair.first);
        jit_assert(pair.first == (is_fp_type(type) ? fps : ints));
        if (IS_2WORD(type)) words.push_back(static_cast<int32_t>(argument.value >> 32));
        words.push_back(static_cast<int32_t>(argument.value));
        (is_fp_type(type) ? fps : ints) += type == QTYPE_LONG ? 2 : 1;
    }
    jit_assert(static_cast<int>(words.size()) == Get_INVOKE_ARGS(c));
    f.outgoing.clear();
    return words;
}

bool call(methodblock *mb, Object *receiver, const int32_t *args, host::MethodResult *result, ExecEnv *ee);

inline methodblock *dispatch(Frame &f, const cattr *c, methodblock *named, Object *receiver) {
    const int kind = Get_INVOKE_OP(c);
    if (kind < INVOKE_OP_VIRTUAL) return named;
    methodblock *wanted = host::find_implementation(receiver, named, f.ee);
    if (kind > INVOKE_OP_VIRTUAL_OBJECT_QUICK || Is_UnResolve(c)) return wanted;
    const auto value = read<int32_t>(f, c, source(c, 0));
    const bool by_table = kind == INVOKE_OP_VIRTUAL_OBJECT_QUICK;
    jit_assert(value ==
               reinterpret_cast<int32_t>(by_table ? static_cast<void *>(table_of(receiver)) : wanted));
    return wanted;
}

inline bool invoke(Frame &f, const cattr *c) {
    const int kind = Get_INVOKE_OP(c);
    const bool dispatches =
        kind >= INVOKE_OP_VIRTUAL && kind <= INVOKE_OP_VIRTUAL_OBJECT_QUICK && !Is_UnResolve(c);
    const bool has_receiver = kind > INVOKE_OP_STATIC_QUICK;
    const qoperand *list = Get_UD_FORM(c) == QF_LIST ? c->quadruple.source.list : nullptr;
    const std::vector<int32_t> args = take_arguments(f, c, dispatches ? list->next : list);
    Object *receiver = has_receiver ? reinterpret_cast<Object *>(args[0]) : nullptr;

    const int tag = cp_tag(constants(f), c->index);
    auto *callee = Is_UnResolve(c)
                       ? host::prepare_method(running_class(f), c->index, tag, !has_receiver, f.ee)
                       : named<methodblock>(f, c, c->index, 1 << tag);
    if (!callee) return false;
    if (has_receiver && !receiver) {
        jit_assert(Is_UnResolve(c));  // all others have been tested
        return raise(f, "NullPointerException");
    }
    methodblock *mb = dispatch(f, c, callee, receiver);
    if (!mb) return false;
    host::MethodResult result{};
    if (!call(mb, receiver, args.data(), &result, f.ee)) return false;
    switch (Get_OPC(c)) {
        case OPC_VINVOKE:
            return true;
        case OPC_LINVOKE:
            return write(f, c, result.l);
        case OPC_FINVOKE:
            return write(f, c, result.f);
        case OPC_DINVOKE:
            return write(f, c, result.d);
        default:
            return write(f, c, result.i);
    }
}

// A parameter arrives: its first three integer words in registers, the others in memory.
template <typename T>
bool receive(Frame &f, const cattr *c) {
    const auto pair = src1_cattr(c)->u.d.data_pair;
    jit_assert(Get_memclass_dunit(src1_cattr(c)) == MC_ARGUMENT && pair.first < N_PASSED_INT_REG);
    return write(f, c, evaluation::get<T>(f.parameters + pair.second));
}

// ---- Monitors of inlined methods

inline void enter_inlined(Frame &f, const cattr *c) {
    const int record = data_dunit(dest_cattr(c));
    if (GET_TYPE_SRC1(c) == QTYPE_LONG) return;  // before a call, if that has not been done
    f.held[record] =
        GET_MEMCLASS_SRC1(c) == MC_LOCAL
            ? read_object(f, c, src1_cattr(c))
            : reinterpret_cast<Object *>(reinterpret_cast<methodblock *>(Get_IMM32(c))->fb.clazz);
    if (f.held[record]) host::monitor_enter(f.held[record], f.ee);
}

inline void leave_inlined(Frame &f, int record) {
    if (f.held.at(record)) host::monitor_exit(f.held[record], f.ee);
    f.held.erase(record);
}

// ---- Ends of blocks

inline bool jump_if(Frame &f, bool taken) { return f.way = taken, true; }

inline bool choose_case(Frame &f, const cattr *c) {
    const int key = read<int32_t>(f, c, source(c, 0));
    int chosen = 0;
    if (Get_SWITCH_OP(c) == SWITCH_OP_TABLE) {
        const int low = Get_TBLSWITCH_LOW(c), high = Get_TBLSWITCH_HIGH(c);
        if (key >= low && key <= high) chosen = key - low + 1;
    } else {
        const auto *pairs = reinterpret_cast<const uint8_t *>(c->op2) + 8;
        for (int i = 0; i < Get_LUPSWITCH_NPAIRS(c) && !chosen; ++i) {
            const uint8_t *p = pairs + 8 * i;
            if ((p[0] << 24 | p[1] << 16 | p[2] << 8 | p[3]) == key) chosen = i + 1;
        }
    }
    jit_assert(chosen < f.minfo->bb_table[f.bb]->n_fwd_entry);
    return f.way = chosen, true;
}

inline bool go_to(Frame &f, int bb) {
    f.bb = bb;
    f.way = -1;
    return true;
}

template <typename T>
bool finish(Frame &f, const cattr *c) {
    jit_assert(GET_MEMCLASS_DEST(c) == MC_RETURN);
    const T value = read<T>(f, c, source(c, 0));
    std::memcpy(&f.result, &value, sizeof value);
    return f.returned = true;
}

// ---- One operation

inline bool perform(Frame &f, const cattr *c) {
    const auto a = [&] { return read<int32_t>(f, c, source(c, 0)); };
    const auto b = [&] { return read<int32_t>(f, c, source(c, 1)); };
    switch (Get_OPC(c)) {
        case OPC_OTHERS:
            if (Get_OTHERS_OP(c) == OTHERS_OP_RETURN) f.returned = true;
            return Get_OTHERS_OP(c) != OTHERS_OP_RET || go_to(f, a());
        case OPC_ILOAD:
        case OPC_ICONST:
        case OPC_ISTORE:
        case OPC_IMOVE:
        case OPC_ALOAD:
        case OPC_ACONST:
        case OPC_ASTORE:
        case OPC_AMOVE:
            return write(f, c, a());
        case OPC_SCONST: {
            if (!Is_UnResolve(c)) return write(f, c, a());
            const Object *text = named<Object>(f, c, c->op1, 1 << CONSTANT_String);
            return text && write_object(f, c, text);
        }
        case OPC_LLOAD:
        case OPC_LCONST:
        case OPC_LSTORE:
        case OPC_LMOVE:
            return write(f, c, read<int64_t>(f, c, source(c, 0)));
        case OPC_FLOAD:
        case OPC_FCONST:
        case OPC_FSTORE:
        case OPC_FMOVE:
            return write(f, c, read<float>(f, c, source(c, 0)));
        case OPC_DLOAD:
        case OPC_DCONST:
        case OPC_DSTORE:
        case OPC_DMOVE:
            return write(f, c, read<double>(f, c, source(c, 0)));
        case OPC_IOP2:
            return binary<int32_t>(f, c);
        case OPC_LOP2:
            return binary<int64_t>(f, c);
        case OPC_LOP15:
            return binary<int64_t, int32_t>(f, c);
        case OPC_FOP2:
            return binary<float>(f, c);
        case OPC_DOP2:
            return binary<double>(f, c);
        case OPC_IOP1:
            return unary<int32_t>(f, c);
        case OPC_LOP1:
            return unary<int64_t>(f, c);
        case OPC_FOP1:
            return unary<float>(f, c);
        case OPC_DOP1:
            return unary<double>(f, c);
        case OPC_I2L:
            return convert<int32_t, int64_t>(f, c);
        case OPC_I2F:
            return convert<int32_t, float>(f, c);
        case OPC_I2D:
            return convert<int32_t, double>(f, c);
        case OPC_L2I:
            return convert<int64_t, int32_t>(f, c);
        case OPC_L2F:
            return convert<int64_t, float>(f, c);
        case OPC_L2D:
            return convert<int64_t, double>(f, c);
        case OPC_F2I:
            return convert<float, int32_t>(f, c);
        case OPC_F2L:
            return convert<float, int64_t>(f, c);
        case OPC_F2D:
            return convert<float, double>(f, c);
        case OPC_D2I:
            return convert<double, int32_t>(f, c);
        case OPC_D2L:
            return convert<double, int64_t>(f, c);
        case OPC_D2F:
            return convert<double, float>(f, c);
        case OPC_LCMP2:
            return write(f, c, compare<int64_t>(f, c, 0));
        case OPC_FCMP2:
            return write(f, c, compare<float>(f, c, Get_COMPARE(c)));
        case OPC_DCMP2:
            return write(f, c, compare<double>(f, c, Get_COMPARE(c)));
        case OPC_LCMP2_JMP:
            return jump_if(f, condition_holds(Get_COMPARE(c), compare<int64_t>(f, c, 0), 0));
        case OPC_FCMP2_JMP:
            return jump_if(f, condition_holds(Get_COMPARE(c), compare<float>(f, c, c->index2), 0));
        case OPC_DCMP2_JMP:
            return jump_if(f, condition_holds(Get_COMPARE(c), compare<double>(f, c, c->index2), 0));
        case OPC_ICMP1:
        case OPC_ACMP1:
            return jump_if(f, condition_holds(Get_COMPARE(c), a(), 0));
        case OPC_ICMP2:
        case OPC_ACMP2:
            return jump_if(f, condition_holds(Get_COMPARE(c), a(), b()));
        case OPC_SWITCH:
            return choose_case(f, c);
        case OPC_LDCTABLE:
            return write(f, c, Get_LDCTABLE_TABLE(c)[a()]);
        case OPC_ICMOVE_I:
        case OPC_ACMOVE_I: {
            const bool taken = condition_holds(Get_COMPARE(c), a(), b());
            return write(f, c, read<int32_t>(f, c, source(c, taken ? 2 : 3)));
        }
        case OPC_GOTO:
            return true;
        case OPC_JSR:
            write(f, c, f.minfo->bb_table[f.bb]->fwd_entry[0]);
            return go_to(f, Get_JSR_TARGET(c));
        case OPC_IRETURN:
        case OPC_ARETURN:
            return finish<int32_t>(f, c);
        case OPC_LRETURN:
            return finish<int64_t>(f, c);
        case OPC_FRETURN:
            return finish<float>(f, c);
        case OPC_DRETURN:
            return finish<double>(f, c);
        case OPC_ATHROW:
            host::throw_object(f.ee, reinterpret_cast<Object *>(a()));
            return false;
        case OPC_OBJECTLINK: {
            jit_assert(f.stack.size() == 1);
            return write(f, c, f.pop());
        }
        case OPC_NULLCHECK:
            return a() || raise(f, "NullPointerException");
        case OPC_ARRAYLENGTH:
            jit_assert(a());
            return write(f, c, read_object(f, c, source(c, 0))->length);
        case OPC_SIZECHECK:
            if (static_cast<uint32_t>(a()) < static_cast<uint32_t>(b())) return true;
            return host::fail_index(a(), f.ee), false;
        case OPC_TARGETTYPELOAD: {
            Object *array = read_object(f, c, source(c, 0));
            jit_assert(array->length == b());
            return write_object(f, c, element_class(array));
        }
        case OPC_CLASSTYPECHECK: {
            Object *value = read_object(f, c, source(c, 1));
            const bool has_array = c->quadruple.quad_flags2 & QF2_NO_SUBCLASS;
            ClassClass *wanted = has_array ? element_class(read_object(f, c, source(c, 0)))
                                           : reinterpret_cast<ClassClass *>(a());
            return !value || host::is_kind_of(host::class_of_object(value), wanted) ||
                   raise(f, "ArrayStoreException");
        }
        case OPC_IALOAD:
        case OPC_IASTORE:
            return access_integer_element(f, c);
        case OPC_AALOAD:
            return load_element<int32_t>(f, c);
        case OPC_LALOAD:
            return load_element<int64_t>(f, c);
        case OPC_FALOAD:
            return load_element<float>(f, c);
        case OPC_DALOAD:
            return load_element<double>(f, c);
        case OPC_AASTORE:
            return store_element<int32_t>(f, c);
        case OPC_LASTORE:
            return store_element<int64_t>(f, c);
        case OPC_FASTORE:
            return store_element<float>(f, c);
        case OPC_DASTORE:
            return store_element<double>(f, c);
        case OPC_IGETFIELD:
        case OPC_AGETFIELD:
        case OPC_IGETSTATIC:
        case OPC_AGETSTATIC:
            return get_field<int32_t>(f, c);
        case OPC_LGETFIELD:
        case OPC_LGETSTATIC:
            return get_field<int64_t>(f, c);
        case OPC_FGETFIELD:
        case OPC_FGETSTATIC:
            return get_field<float>(f, c);
        case OPC_DGETFIELD:
        case OPC_DGETSTATIC:
            return get_field<double>(f, c);
        case OPC_IPUTFIELD:
        case OPC_APUTFIELD:
        case OPC_IPUTSTATIC:
        case OPC_APUTSTATIC:
            return put_field<int32_t>(f, c);
        case OPC_LPUTFIELD:
        case OPC_LPUTSTATIC:
            return put_field<int64_t>(f, c);
        case OPC_FPUTFIELD:
        case OPC_FPUTSTATIC:
            return put_field<float>(f, c);
        case OPC_DPUTFIELD:
        case OPC_DPUTSTATIC:
            return put_field<double>(f, c);
        case OPC_NEW: {
            ClassClass *cb = named_class(f, c);
            if (!cb) return false;
            Object *object = Is_UnResolve(c) ? host::new_instance(cb, f.ee) : host::new_object(cb, f.ee);
            return object && write_object(f, c, object);
        }
        case OPC_CLSINITIALIZE:
            return host::init_class(reinterpret_cast<ClassClass *>(Get_IMM32(c)), f.ee);
        case OPC_NEWARRAY:
        case OPC_ANEWARRAY:
            return make_array(f, c);
        case OPC_MULTIANEWARRAY:
            return make_arrays(f, c);
        case OPC_CHECKCAST:
        case OPC_INSTANCEOF:
            return test_type(f, c);
        case OPC_MONITOR: {
            Object *object = read_object(f, c, source(c, 0));
            if (Get_TYPE(c) == MONITOR_OP_EXIT) return host::monitor_exit(object, f.ee);
            return host::monitor_enter(object, f.ee), true;
        }
        case OPC_SYNCENTER:
            return enter_inlined(f, c), true;
        case OPC_SYNCEXIT:
            return leave_inlined(f, data_dunit(src1_cattr(c))), true;
        case OPC_CHA_PATCH: {
            methodblock *bound = Get_CHAPATCH_MB(c);
            return jump_if(f, IsDirectBind(nullptr, bound) != bound);
        }
        case OPC_MEMSET:
            return fill_array(f, c);
        case OPC_METHODTABLELOAD:
            return write_object(f, c, table_of(read_object(f, c, source(c, 0))));
        case OPC_METHODBLOCKLOAD:
            return write_object(f, c, reinterpret_cast<methodtable *>(a())->methods[b()]);
        case OPC_IARGCOPY:
        case OPC_LARGCOPY:
        case OPC_FARGCOPY:
        case OPC_DARGCOPY:
        case OPC_AARGCOPY:
            return prepare_argument(f, c);
        case OPC_ILOCALCOPY:
        case OPC_ALOCALCOPY:
            return receive<int32_t>(f, c);
        case OPC_LLOCALCOPY:
            return receive<int64_t>(f, c);
        case OPC_IINVOKE:
        case OPC_LINVOKE:
        case OPC_FINVOKE:
        case OPC_DINVOKE:
        case OPC_AINVOKE:
        case OPC_VINVOKE:
            return invoke(f, c);
        default:
            jit_assert(!"an operation that the evaluator knows");
    }
}

// ---- What the liveness analysis calls dead is forgotten

inline void forget_dead_at_entry(Frame &f, const bbattribute *bb) {
    if (Is_no_livevar_minfo(f.minfo)) return;
    const LocalSet live = live_at_entry(f.minfo, bb);
    for (int i = 0; i < f.minfo->nlocals; i++)
        if (!live.has(i)) f.words[i] = UNKNOWN;
}

inline void forget_last_use(Frame &f, const dunit *operand) {
    const LocalWords words = words_of(operand);
    if (Get_lastuse_tag(tag_dunit(operand))) std::fill_n(&f.words[words.first], words.n, UNKNOWN);
}

inline bool execute(Frame &f, cattr *c) {
    const bbattribute *bb = f.minfo->bb_table[f.bb];
    if (c == bb->code[0]) forget_dead_at_entry(f, bb);
    if (Get_REMOVED(c)) return true;
    if (!perform(f, c)) {
        jit_assert(!Get_ALL_EXCEPTION_FREE(c));
        Object *exception = host::take_exception(f.ee);
        while (!f.held.empty()) leave_inlined(f, f.held.begin()->first);
        host::throw_object(f.ee, exception);
        return false;
    }
    if (Is_no_livevar_minfo(f.minfo)) return true;
    const dunit *result = dest_cattr(c);
    const bool is_folded = tag_dunit(result) & TAG_FROM_MEMORY;
    for_each_source(c, [&](const dunit *operand) {
        // An address where a folded load has its result dies with who reads that.
        if (!is_folded || !words_of(operand).overlap(words_of(result))) forget_last_use(f, operand);
    });
    forget_last_use(f, result);
    return true;
}

// ---- Whole methods

inline std::function<void()> other_thread;  // acts before each operation

// The compiler's passes. The machine itself shall interpret while the evaluator runs, so it is left with
// none.
inline const std::span<const Pass> passes = std::exchange(compile_passes, {});

// Runs the passes up to code generation. False: the method stays interpreted.
inline bool translate(test_compile &compile) {
    compile.minfo.option_b |= B_NINLINE_ARRAYCOPY;
    Attempt attempt{&compile.minfo, compile.ee, compile.level};
    try {
        for (const Pass &pass : passes) {
            if (pass.only_optimizing && Is_attr_minfo(&compile.minfo, MATTR_NO_OPTIMIZE)) continue;
            if (pass.number < CODE_GENERATION && !pass.run(attempt)) return false;
        }
    } catch (const AttemptAbandoned &abandoned) {
        if (abandoned.for_good) return false;
        throw;
    }
    return true;
}

// The translated method, kept for good; null: it stays interpreted.
inline const methodinformation *translation(methodblock *mb, ExecEnv *ee) {
    static std::map<methodblock *, const methodinformation *> known;
    if (auto found = known.find(mb); found != known.end()) return found->second;
    void *frames = ee->compile_frames;
    auto *compile = new test_compile(mb, ee);
    const bool done = !is_too_large(mb) && translate(*compile);
    ee->exec_mode = EXEC_BYTECODE;
    ee->compile_frames = frames;  // the pools of this one stay
    return known[mb] = done ? &compile->minfo : nullptr;
}

// Parameters that arrive on the stack stand in their locals, unless all come in registers.
inline void place_parameters(Frame &f) {
    const methodinformation *minfo = f.minfo;
    if (minfo->n_expand_locals_by_arg > 0) return;
    int word = 0, ints = 0;
    const auto place = [&](Word kind, bool integer) {
        if (!integer || ints++ >= N_PASSED_INT_REG) {
            f.locals[word] = f.parameters[word];
            f.words[word] = kind;
        }
        word++;
    };
    if (!is_static(minfo->mb)) place(INT, true);
    for (const char *s = minfo->mb->fb.signature + 1; *s != ')'; s++) {
        if (*s == 'J')
            place(LONG_HIGH, true), place(LONG_LOW, true);
        else if (*s == 'D')
            place(DOUBLE_HIGH, false), place(DOUBLE_LOW, false);
        else
            place(*s == 'F' ? FLOAT : INT, *s != 'F');
        while (*s == '[') s++;
        if (*s == 'L') s = std::strchr(s, ';');
    }
}

inline bool run_body(const methodinformation *minfo, const int32_t *args, host::MethodResult *result,
                     ExecEnv *ee) {
    Frame f{};
    f.minfo = minfo;
    f.ee = ee;
    f.parameters = args;
    f.locals.resize(minfo->nlocals);
    f.words.resize(minfo->nlocals);
    place_parameters(f);
    HostFrame frame;
    host::push_frame(&frame, ee, minfo->mb);
    f.caller = &frame;
    const bool returned = evaluate(f, [&](evaluation &, cattr *c) {
        if (other_thread) other_thread();
        if (c->bytecode_index >= 0) frame.pc = minfo->mb->code + c->bytecode_index;
        return execute(f, c);
    });
    host::pop_frame(&frame);
    *result = f.result;
    return returned;
}

// Calls a method; those that the compiler translates run in their quadruple form, and all that they call.
inline bool call(methodblock *mb, Object *receiver, const int32_t *args, host::MethodResult *result,
                 ExecEnv *ee) {
    if (!mb->code || mb->fb.access & (ACC_NATIVE | ACC_ABSTRACT))
        return host::call_java(mb, receiver, args, result, ee);
    if (!host::stack_has_room(ee))
        return host::throw_error(ee, "java/lang/StackOverflowError", nullptr), false;
    const methodinformation *minfo = translation(mb, ee);
    if (!minfo) return host::call_java(mb, receiver, args, result, ee);

    Object *lock = receiver ? receiver : reinterpret_cast<Object *>(mb->fb.clazz);
    const bool synchronized = mb->fb.access & ACC_SYNCHRONIZED;
    if (synchronized) host::monitor_enter(lock, ee);
    const bool returned = run_body(minfo, args, result, ee);
    if (synchronized) {
        Object *exception = host::take_exception(ee);
        if (host::monitor_exit(lock, ee) && exception) host::throw_object(ee, exception);
    }
    return returned && !ee->exception_pending;
}

}  // namespace quad_form
