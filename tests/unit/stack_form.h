// What the operations of the stack form do, for the evaluator.
#pragma once

#include "bytecode/bytecode.h"
#include "evaluate.h"
#include "operators.h"

namespace stack_form {

inline bool raise(evaluation &e, const char *name) {
    host::throw_error(e.ee, (std::string("java/lang/") + name).c_str(), nullptr);
    return false;
}

inline const cp_item *constants(const evaluation &e) { return e.minfo->mb->fb.clazz->constantpool; }

// ---- Arithmetic

template <typename T, typename Count = T>
bool binary(evaluation &e, const cattr *c) {
    const T b = static_cast<T>(e.pop_as<Count>()), a = e.pop_as<T>();
    T result;
    if (!binary_operator<T>(Get_SUBOP(c), a, b, &result)) return raise(e, "ArithmeticException");
    return e.push_as(result), true;
}

template <typename T>
bool unary(evaluation &e, const cattr *c) {
    return e.push_as(unary_operator<T>(Get_SUBOP(c), e.pop_as<T>())), true;
}

template <typename From, typename To>
bool convert(evaluation &e) {
    const From value = e.pop_as<From>();
    if constexpr (std::is_floating_point_v<From> && std::is_integral_v<To>) {
        e.push_as(to_integer<To>(value));
    } else {
        e.push_as(static_cast<To>(value));
    }
    return true;
}

template <typename T>
bool compare(evaluation &e, int unordered) {
    const T b = e.pop_as<T>(), a = e.pop_as<T>();
    return e.push_as(compare_values(a, b, unordered)), true;
}

// ---- Memory

template <typename T>
bool load(evaluation &e, const cattr *c) {
    return e.push_as(evaluation::get<T>(&e.locals.at(c->index))), true;
}

template <typename T>
bool store(evaluation &e, const cattr *c) {
    const T value = e.pop_as<T>();
    return evaluation::put(&e.locals.at(c->index), value), true;
}

template <typename T>
T *element(evaluation &e) {
    const int index = e.pop();
    Object *array = e.pop_as<Object *>();
    if (!array) return raise(e, "NullPointerException"), nullptr;
    if (index < 0 || index >= array->length) return raise(e, "ArrayIndexOutOfBoundsException"), nullptr;
    return elements<T>(array) + index;
}

template <typename T, typename Word = T>
bool load_element(evaluation &e) {
    const T *p = element<T>(e);
    return p && (e.push_as(static_cast<Word>(*p)), true);
}

template <typename T, typename Word = T>
bool store_element(evaluation &e) {
    const Word value = e.pop_as<Word>();
    T *p = element<T>(e);
    return p && (*p = static_cast<T>(value), true);
}

inline bool store_reference(evaluation &e) {
    Object *value = e.pop_as<Object *>();
    Object *array = reinterpret_cast<Object *>(e.stack.end()[-2]);
    Object **p = element<Object *>(e);
    if (!p) return false;
    if (value && !host::is_kind_of(host::class_of_object(value), element_class(array))) {
        return raise(e, "ArrayStoreException");
    }
    return *p = value, true;
}

inline bool access_integer_element(evaluation &e, const cattr *c) {
    const bool is_load = Get_OPC(c) == OPC_IALOAD;
    switch (Get_TYPE(c)) {
        case IALOAD_OP_I:
            return is_load ? load_element<int32_t>(e) : store_element<int32_t>(e);
        case IALOAD_OP_B:
            return is_load ? load_element<int8_t, int32_t>(e) : store_element<int8_t, int32_t>(e);
        case IALOAD_OP_S:
            return is_load ? load_element<int16_t, int32_t>(e) : store_element<int16_t, int32_t>(e);
        case IALOAD_OP_C:
            return is_load ? load_element<uint16_t, int32_t>(e) : store_element<uint16_t, int32_t>(e);
    }
    jit_assert(!"a type of elements");
}

// The place of a field. Static ones of 4 bytes stand in the field block.
inline void *field_place(evaluation &e, const cattr *c) {
    auto *fb = static_cast<fieldblock *>(c->resolved);
    jit_assert(fb != nullptr);
    if (fb->access & ACC_STATIC) {
        if (!host::init_class(fb->clazz, e.ee)) return nullptr;
        return host::is_wide(fb->signature) ? fb->u.static_address : &fb->u.static_value;
    }
    Object *object = e.pop_as<Object *>();
    if (!object) return raise(e, "NullPointerException"), nullptr;
    return &field_at<int32_t>(object, fb->u.offset);
}

template <typename T>
bool get_field(evaluation &e, const cattr *c) {
    const void *p = field_place(e, c);
    return p && (e.push_as(*static_cast<const T *>(p)), true);
}

template <typename T>
bool put_field(evaluation &e, const cattr *c) {
    const T value = e.pop_as<T>();
    void *p = field_place(e, c);
    return p && (*static_cast<T *>(p) = value, true);
}

// ---- Constants

template <typename T>
bool push_constant(evaluation &e, const cattr *c) {
    const int imm32 = Get_IMM32(c), last = sizeof(T) == 4 ? -2 : -1;
    e.push_as(imm32 <= 0 && imm32 >= last ? static_cast<T>(-imm32) : *reinterpret_cast<const T *>(imm32));
    return true;
}

// ---- Objects and calls

inline ClassClass *class_at(evaluation &e, const cattr *c) { return constants(e)[c->index].clazz; }

inline bool push_object(evaluation &e, Object *object) { return object && (e.push_as(object), true); }

inline bool new_array(evaluation &e, const cattr *c) {
    const int length = e.pop();
    if (length < 0) return raise(e, "NegativeArraySizeException");
    return push_object(e, Get_OPC(c) == OPC_NEWARRAY
                              ? host::new_array(c->index, length, e.ee)
                              : host::new_reference_array(class_at(e, c), length, e.ee));
}

inline bool new_multi_array(evaluation &e, const cattr *c) {
    const int n = c->index2;
    const int32_t *sizes = &*(e.stack.end() - n);
    for (int i = 0; i < n; ++i) {
        if (sizes[i] < 0) return raise(e, "NegativeArraySizeException");
    }
    Object *array = host::new_multi_array(class_at(e, c), n, sizes, 1, e.ee);
    e.stack.resize(e.stack.size() - n);
    return push_object(e, array);
}

inline bool test_type(evaluation &e, const cattr *c) {
    Object *object = e.pop_as<Object *>();
    const bool fits = object && host::is_kind_of(host::class_of_object(object), class_at(e, c));
    if (Get_OPC(c) == OPC_INSTANCEOF) return e.push(fits), true;
    if (object && !fits) return raise(e, "ClassCastException");
    return e.push_as(object), true;
}

inline methodblock *callee(const cattr *c, Object *receiver) {
    auto *mb = static_cast<methodblock *>(c->resolved);
    const int kind = Get_INVOKE_OP(c);
    if (kind < INVOKE_OP_VIRTUAL) return mb;
    return host::find_method(host::class_of_object(receiver), mb->fb.name, mb->fb.signature);
}

inline bool invoke(evaluation &e, const cattr *c) {
    jit_assert(c->resolved != nullptr);
    const int n_args = Get_INVOKE_ARGS(c);
    const bool has_receiver = Get_INVOKE_OP(c) > INVOKE_OP_STATIC_QUICK;
    const int32_t *args = e.stack.data() + e.stack.size() - n_args;
    Object *receiver = has_receiver ? reinterpret_cast<Object *>(args[0]) : nullptr;
    if (has_receiver && !receiver) return raise(e, "NullPointerException");
    methodblock *mb = callee(c, receiver);
    if (!has_receiver && !host::init_class(mb->fb.clazz, e.ee)) return false;
    host::MethodResult result{};
    if (!host::call_java(mb, receiver, args, &result, e.ee)) return false;
    e.stack.resize(e.stack.size() - n_args);
    switch (Get_OPC(c)) {
        case OPC_VINVOKE:
            break;
        case OPC_LINVOKE:
        case OPC_DINVOKE:
            e.push_as(result.l);
            break;
        default:
            e.push(result.i);
    }
    return true;
}

// ---- Stack

// Copies the top `n` words and puts them under the `under` words below them.
inline bool dup(evaluation &e, int n, int under) {
    const std::vector<int32_t> copy(e.stack.end() - n, e.stack.end());
    e.stack.insert(e.stack.end() - n - under, copy.begin(), copy.end());
    return true;
}

// ---- Ends of blocks

template <typename T>
bool jump_if(evaluation &e, const cattr *c, T a, T b) {
    return e.way = condition_holds(Get_COMPARE(c), a, b), true;
}

inline bool choose_case(evaluation &e, const cattr *c) {
    const int key = e.pop();
    if (Get_SWITCH_OP(c) == SWITCH_OP_TABLE) {
        const int low = Get_TBLSWITCH_LOW(c), high = Get_TBLSWITCH_HIGH(c);
        return e.way = key >= low && key <= high ? key - low + 1 : 0, true;
    }
    const auto *pairs = reinterpret_cast<const uint8_t *>(c->op2) + 8;
    for (int i = 0; i < Get_LUPSWITCH_NPAIRS(c); ++i) {
        const uint8_t *p = pairs + 8 * i;
        if ((p[0] << 24 | p[1] << 16 | p[2] << 8 | p[3]) == key) return e.way = i + 1, true;
    }
    return e.way = 0, true;
}

inline bool finish_method(evaluation &e, int n_words) {
    if (n_words == 1) e.result.i = e.pop();
    if (n_words == 2) e.result.l = e.pop_as<int64_t>();
    return e.returned = true;
}

inline bool go_to(evaluation &e, int bb) {
    e.bb = bb;
    e.way = -1;
    return true;
}

inline bool execute_others(evaluation &e, const cattr *c) {
    switch (Get_OTHERS_OP(c)) {
        case OTHERS_OP_RETURN:
            return finish_method(e, 0);
        case OTHERS_OP_RET:
            return go_to(e, e.locals.at(Get_RET_INDEX(c)));
        default:
            return true;
    }
}

inline bool throw_top(evaluation &e) {
    Object *exception = e.pop_as<Object *>();
    if (!exception) return raise(e, "NullPointerException");
    host::throw_object(e.ee, exception);
    return false;
}

inline bool execute(evaluation &e, const cattr *c) {
    switch (Get_OPC(c)) {
        case OPC_OTHERS:
            return execute_others(e, c);
        case OPC_ILOAD:
        case OPC_FLOAD:
        case OPC_ALOAD:
            return load<int32_t>(e, c);
        case OPC_LLOAD:
        case OPC_DLOAD:
            return load<int64_t>(e, c);
        case OPC_ISTORE:
        case OPC_FSTORE:
        case OPC_ASTORE:
            return store<int32_t>(e, c);
        case OPC_LSTORE:
        case OPC_DSTORE:
            return store<int64_t>(e, c);
        case OPC_IINC:
            return e.locals.at(Get_IINC_INDEX(c)) += Get_IINC_VALUE(c), true;
        case OPC_ICONST:
        case OPC_ACONST:
            return e.push(Get_IMM32(c)), true;
        case OPC_SCONST:
            return e.push_as(static_cast<Object *>(c->resolved)), true;
        case OPC_LCONST:
            return push_constant<int64_t>(e, c);
        case OPC_FCONST:
            return push_constant<float>(e, c);
        case OPC_DCONST:
            return push_constant<double>(e, c);
        case OPC_IOP2:
            return binary<int32_t>(e, c);
        case OPC_LOP2:
            return binary<int64_t>(e, c);
        case OPC_LOP15:
            return binary<int64_t, int32_t>(e, c);
        case OPC_FOP2:
            return binary<float>(e, c);
        case OPC_DOP2:
            return binary<double>(e, c);
        case OPC_IOP1:
            return unary<int32_t>(e, c);
        case OPC_LOP1:
            return unary<int64_t>(e, c);
        case OPC_FOP1:
            return unary<float>(e, c);
        case OPC_DOP1:
            return unary<double>(e, c);
        case OPC_I2L:
            return convert<int32_t, int64_t>(e);
        case OPC_I2F:
            return convert<int32_t, float>(e);
        case OPC_I2D:
            return convert<int32_t, double>(e);
        case OPC_L2I:
            return convert<int64_t, int32_t>(e);
        case OPC_L2F:
            return convert<int64_t, float>(e);
        case OPC_L2D:
            return convert<int64_t, double>(e);
        case OPC_F2I:
            return convert<float, int32_t>(e);
        case OPC_F2L:
            return convert<float, int64_t>(e);
        case OPC_F2D:
            return convert<float, double>(e);
        case OPC_D2I:
            return convert<double, int32_t>(e);
        case OPC_D2L:
            return convert<double, int64_t>(e);
        case OPC_D2F:
            return convert<double, float>(e);
        case OPC_LCMP2:
            return compare<int64_t>(e, 0);
        case OPC_FCMP2:
            return compare<float>(e, Get_COMPARE(c) == JMP_GT ? 1 : -1);
        case OPC_DCMP2:
            return compare<double>(e, Get_COMPARE(c) == JMP_GT ? 1 : -1);
        case OPC_IALOAD:
        case OPC_IASTORE:
            return access_integer_element(e, c);
        case OPC_AALOAD:
        case OPC_FALOAD:
            return load_element<int32_t>(e);
        case OPC_LALOAD:
        case OPC_DALOAD:
            return load_element<int64_t>(e);
        case OPC_AASTORE:
            return store_reference(e);
        case OPC_FASTORE:
            return store_element<int32_t>(e);
        case OPC_LASTORE:
        case OPC_DASTORE:
            return store_element<int64_t>(e);
        case OPC_ARRAYLENGTH: {
            const Object *array = e.pop_as<Object *>();
            return array ? (e.push(array->length), true) : raise(e, "NullPointerException");
        }
        case OPC_LGETFIELD:
        case OPC_DGETFIELD:
        case OPC_LGETSTATIC:
        case OPC_DGETSTATIC:
            return get_field<int64_t>(e, c);
        case OPC_LPUTFIELD:
        case OPC_DPUTFIELD:
        case OPC_LPUTSTATIC:
        case OPC_DPUTSTATIC:
            return put_field<int64_t>(e, c);
        case OPC_IGETFIELD:
        case OPC_FGETFIELD:
        case OPC_AGETFIELD:
        case OPC_IGETSTATIC:
        case OPC_FGETSTATIC:
        case OPC_AGETSTATIC:
            return get_field<int32_t>(e, c);
        case OPC_IPUTFIELD:
        case OPC_FPUTFIELD:
        case OPC_APUTFIELD:
        case OPC_IPUTSTATIC:
        case OPC_FPUTSTATIC:
        case OPC_APUTSTATIC:
            return put_field<int32_t>(e, c);
        case OPC_NEW: {
            ClassClass *cb = class_at(e, c);
            return host::init_class(cb, e.ee) && push_object(e, host::new_object(cb, e.ee));
        }
        case OPC_NEWARRAY:
        case OPC_ANEWARRAY:
            return new_array(e, c);
        case OPC_MULTIANEWARRAY:
            return new_multi_array(e, c);
        case OPC_CHECKCAST:
        case OPC_INSTANCEOF:
            return test_type(e, c);
        case OPC_MONITOR: {
            Object *object = e.pop_as<Object *>();
            if (!object) return raise(e, "NullPointerException");
            if (Get_TYPE(c) == MONITOR_OP_EXIT) return host::monitor_exit(object, e.ee);
            return host::monitor_enter(object, e.ee), true;
        }
        case OPC_IINVOKE:
        case OPC_LINVOKE:
        case OPC_FINVOKE:
        case OPC_DINVOKE:
        case OPC_AINVOKE:
        case OPC_VINVOKE:
            return invoke(e, c);
        case OPC_POP:
            return e.pop(), true;
        case OPC_POP2:
            return e.pop(), e.pop(), true;
        case OPC_DUP:
            return dup(e, 1, 0);
        case OPC_DUPX1:
            return dup(e, 1, 1);
        case OPC_DUPX2:
            return dup(e, 1, 2);
        case OPC_DUP2:
            return dup(e, 2, 0);
        case OPC_DUP2X1:
            return dup(e, 2, 1);
        case OPC_DUP2X2:
            return dup(e, 2, 2);
        case OPC_SWAP:
            return std::swap(e.stack.end()[-1], e.stack.end()[-2]), true;
        case OPC_ICMP1:
        case OPC_ACMP1:
            return jump_if(e, c, e.pop(), 0);
        case OPC_ICMP2:
        case OPC_ACMP2: {
            const int32_t b = e.pop(), a = e.pop();
            return jump_if(e, c, a, b);
        }
        case OPC_SWITCH:
            return choose_case(e, c);
        case OPC_LDCTABLE:
            return e.push(Get_LDCTABLE_TABLE(c)[e.pop()]), true;
        case OPC_ICMOVE_I:
        case OPC_ACMOVE_I: {
            const int32_t other = e.pop(), taken = e.pop(), b = e.pop(), a = e.pop();
            return e.push(condition_holds(Get_COMPARE(c), a, b) ? taken : other), true;
        }
        case OPC_GOTO:
            return true;
        case OPC_JSR:
            e.push(e.bb + 1);
            return go_to(e, Get_JSR_TARGET(c));
        case OPC_ATHROW:
            return throw_top(e);
        case OPC_IRETURN:
        case OPC_FRETURN:
        case OPC_ARETURN:
            return finish_method(e, 1);
        case OPC_LRETURN:
        case OPC_DRETURN:
            return finish_method(e, 2);
        default:
            jit_assert(!"an operation that the evaluator knows");
    }
}

}  // namespace stack_form
