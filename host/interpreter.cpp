// Interprets bytecode that the loader has checked.
//
// Operand stack and locals are words in ascending order; longs and doubles have the high half first. Constant
// pool entries are resolved when an instruction first needs them; the bytecode is never rewritten.

#include <alloca.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <limits>

#include "host/bytecodes.h"
#include "host/execution.h"
#include "host/link_vector.h"
#include "host/members.h"

namespace host {

namespace {

// ---- Arithmetic where the processor or C++ differ from Java

int32_t divide(int32_t a, int32_t b) { return b == -1 ? -a : a / b; }
int32_t remainder(int32_t a, int32_t b) { return b == -1 ? 0 : a % b; }
int64_t divide(int64_t a, int64_t b) { return b == -1 ? -a : a / b; }
int64_t remainder(int64_t a, int64_t b) { return b == -1 ? 0 : a % b; }

// Rounds toward zero; what does not fit becomes the nearest value, NaN zero.
template <typename Int, typename Float>
Int to_integer(Float x) {
    // A power of 2 once rounded.
    constexpr Float limit = static_cast<Float>(std::numeric_limits<Int>::max()) + 1;
    if (x != x) return 0;
    if (x >= limit) return std::numeric_limits<Int>::max();
    if (x < -limit) return std::numeric_limits<Int>::min();
    return static_cast<Int>(x);
}

template <typename Number>
int32_t compare(Number a, Number b, int32_t if_nan) {
    return a < b ? -1 : a == b ? 0 : a > b ? 1 : if_nan;
}

// ---- Fields. A volatile long or double goes at once, and others see a volatile store before the thread
// reads on.

int64_t load_at_once(const void *field) {
    return __atomic_load_n(static_cast<const int64_t *>(field), __ATOMIC_RELAXED);
}
void store_at_once(void *field, int64_t value) {
    __atomic_store_n(static_cast<int64_t *>(field), value, __ATOMIC_RELAXED);
}
void end_store(const fieldblock *fb) {
    if (fb->access & ACC_VOLATILE) std::atomic_thread_fence(std::memory_order_seq_cst);
}

// ---- Arrays

template <typename T>
T &element(int32_t *p) {  // p: reference and index
    return elements<T>(get_ref(p))[p[1]];
}

bool may_store(Object *array, Object *value) {
    return !value || is_kind_of(class_of_object(value), element_class(array));
}

const uint8_t *switch_target(const uint8_t *code, const uint8_t *pc, int32_t key) {
    const uint8_t *operands = switch_operands(code, pc);
    if (*pc == op_tableswitch) {
        int32_t low = read_s4(operands + 4), high = read_s4(operands + 8);
        return pc + read_s4(key < low || key > high ? operands : operands + 12 + 4 * (key - low));
    }
    int low = 0, high = read_s4(operands + 4) - 1;
    while (low <= high) {
        int middle = (low + high) / 2;
        const uint8_t *pair = operands + 8 + 8 * middle;
        int32_t value = read_s4(pair);
        if (value == key) return pc + read_s4(pair + 4);
        if (value < key) {
            low = middle + 1;
        } else {
            high = middle - 1;
        }
    }
    return pc + read_s4(operands);
}

// ---- Long loops of static initialisers. Every other method is compiled at its first call.

struct RunningLoops {
    static constexpr int UNWATCHED = 2000, WATCHED = 2000, PATIENT = 30000, NEVER = INT32_MAX;
    int patience;      // backward jumps until they are watched
    int monitors = 0;  // held by the method
    int watched = 0;
    const uint8_t *top = nullptr, *bottom = nullptr;  // the widest loop around the last jump

    explicit RunningLoops(const methodblock *mb)
        : patience(mb->never_compile == COMPILED_IN_LOOPS_ONLY ? UNWATCHED : NEVER) {}

    // Leaves at a jump of the outermost loop, if that comes round soon: the inner loops are whole then.
    bool go_on_compiled(methodblock *mb, const uint8_t *pc, const uint8_t *target, bool stack_is_empty) {
        const bool is_outermost = target <= top && pc >= bottom;
        if (target > bottom || target < top) top = target;
        if (pc > bottom) bottom = pc;
        patience = 1;
        if (++watched < WATCHED || !(is_outermost || watched > PATIENT) || !stack_is_empty || monitors)
            return false;
        patience = NEVER;  // one refusal lasts
        return can_leave_loop(mb, pc);
    }
};

// The interpreted activation has ended: the machine itself calls what is left of the method. Its exceptions
// have been offered to the method's handlers there. The code keeps floats and doubles apart from all else, so
// it gets the locals twice.
void run_compiled_loop(methodblock *mb, const int32_t *locals, MethodResult *result, ExecEnv *ee) {
    const int n = mb->nlocals;
    auto *arguments = static_cast<int32_t *>(alloca(2 * n * sizeof(int32_t)));
    std::copy_n(locals, n, std::copy_n(locals, n, arguments));
    HostFrame frame;
    push_frame(&frame, ee, &machine_method);
    host_call(&frame, mb, mb->fb.clazz, 2 * n, arguments, true, 0, result);
    pop_frame(&frame);
}

}  // namespace

void interpret(methodblock *mb, const int32_t *args, MethodResult *result, ExecEnv *ee) {
    int n_words = mb->nlocals + mb->maxstack;
    if (!stack_has_room(ee, 4 * n_words)) {
        throw_error(ee, "java/lang/StackOverflowError", nullptr);
        return;
    }
    auto locals = static_cast<int32_t *>(alloca(4 * n_words + 4));
    int32_t *const stack = locals + mb->nlocals;
    memcpy(locals, args, 4 * mb->args_size);

    HostFrame frame;
    push_frame(&frame, ee, mb);
    ClassClass *const cb = mb->fb.clazz;
    cp_item *const cp = cb->constantpool;
    const uint8_t *const code = mb->code;
    const uint8_t *pc = code;
    int32_t *sp = stack;  // next free word

    const char *error, *error_text;  // for `fail`
    // For `call`.
    methodblock *callee;
    Object *receiver;
    int length;
    RunningLoops loop(mb);

#define NEXT(n)    \
    {              \
        pc += (n); \
        continue;  \
    }
#define FAIL(name, text)           \
    {                              \
        error = "java/lang/" name; \
        error_text = text;         \
        goto fail;                 \
    }
#define BINARY(type, get, put, words, expression)              \
    {                                                          \
        type a = get(sp - 2 * (words)), b = get(sp - (words)); \
        put(sp - 2 * (words), expression);                     \
        sp -= (words);                                         \
        NEXT(1)                                                \
    }
#define JUMP(distance)                                            \
    {                                                             \
        int offset = (distance);                                  \
        if (offset < 0 && --loop.patience == 0) goto loop_is_hot; \
        NEXT(offset)                                              \
    }
#define BRANCH(taken) JUMP((taken) ? read_s2(pc + 1) : 3)
#define CHECK_ELEMENT(p)                                                              \
    if (!get_ref(p)) FAIL("NullPointerException", nullptr)                            \
    if (static_cast<uint32_t>((p)[1]) >= static_cast<uint32_t>(get_ref(p)->length)) { \
        frame.pc = pc;                                                                \
        fail_index((p)[1], ee);                                                       \
        goto thrown;                                                                  \
    }
#define LOAD_ELEMENT(type)              \
    {                                   \
        CHECK_ELEMENT(sp - 2)           \
        sp[-2] = element<type>(sp - 2); \
        --sp;                           \
        NEXT(1)                         \
    }
#define STORE_ELEMENT(type)                                \
    {                                                      \
        CHECK_ELEMENT(sp - 3)                              \
        element<type>(sp - 3) = static_cast<type>(sp[-1]); \
        sp -= 3;                                           \
        NEXT(1)                                            \
    }
#define CONVERT(from_words, to_words, put, get, type)           \
    {                                                           \
        auto value = static_cast<type>(get(sp - (from_words))); \
        sp += (to_words) - (from_words);                        \
        put(sp - (to_words), value);                            \
        NEXT(1)                                                 \
    }

    auto get_int = [](const int32_t *p) { return *p; };
    auto put_int = [](int32_t *p, int32_t value) { *p = value; };

    for (;;) {
        switch (*pc) {
            case op_nop:
                NEXT(1)
            case op_aconst_null:
                *sp++ = 0;
                NEXT(1)
            case op_iconst_m1:
            case op_iconst_0:
            case op_iconst_1:
            case op_iconst_2:
            case op_iconst_3:
            case op_iconst_4:
            case op_iconst_5:
                *sp++ = *pc - op_iconst_0;
                NEXT(1)
            case op_lconst_0:
            case op_lconst_1:
                put_long(sp, *pc - op_lconst_0);
                sp += 2;
                NEXT(1)
            case op_fconst_0:
            case op_fconst_1:
            case op_fconst_2:
                put_float(sp++, *pc - op_fconst_0);
                NEXT(1)
            case op_dconst_0:
            case op_dconst_1:
                put_double(sp, *pc - op_dconst_0);
                sp += 2;
                NEXT(1)
            case op_bipush:
                *sp++ = read_s1(pc + 1);
                NEXT(2)
            case op_sipush:
                *sp++ = read_s2(pc + 1);
                NEXT(3)
            case op_ldc:
            case op_ldc_w: {
                int index = *pc == op_ldc ? pc[1] : read_u2(pc + 1);
                if (cp_type(cp, index) == CONSTANT_String) {
                    frame.pc = pc;
                    if (!resolve(cp, index, ee, 1 << CONSTANT_String)) goto thrown;
                }
                *sp++ = cp[index].i;
                NEXT(*pc == op_ldc ? 2 : 3)
            }
            case op_ldc2_w: {
                int index = read_u2(pc + 1);
                sp[0] = cp[index + 1].i;
                sp[1] = cp[index].i;
                sp += 2;
                NEXT(3)
            }

            // ---- Locals
            case op_iload:
            case op_fload:
            case op_aload:
                *sp++ = locals[pc[1]];
                NEXT(2)
            case op_lload:
            case op_dload:
                sp[0] = locals[pc[1]];
                sp[1] = locals[pc[1] + 1];
                sp += 2;
                NEXT(2)
#define LOAD_LOCAL(n)          \
    case op_iload_##n:         \
    case op_fload_##n:         \
    case op_aload_##n:         \
        *sp++ = locals[n];     \
        NEXT(1)                \
    case op_lload_##n:         \
    case op_dload_##n:         \
        sp[0] = locals[n];     \
        sp[1] = locals[n + 1]; \
        sp += 2;               \
        NEXT(1)
                LOAD_LOCAL(0)
                LOAD_LOCAL(1)
                LOAD_LOCAL(2)
                LOAD_LOCAL(3)
            case op_istore:
            case op_fstore:
            case op_astore:
                locals[pc[1]] = *--sp;
                NEXT(2)
            case op_lstore:
            case op_dstore:
                sp -= 2;
                locals[pc[1]] = sp[0];
                locals[pc[1] + 1] = sp[1];
                NEXT(2)
#define STORE_LOCAL(n)         \
    case op_istore_##n:        \
    case op_fstore_##n:        \
    case op_astore_##n:        \
        locals[n] = *--sp;     \
        NEXT(1)                \
    case op_lstore_##n:        \
    case op_dstore_##n:        \
        sp -= 2;               \
        locals[n] = sp[0];     \
        locals[n + 1] = sp[1]; \
        NEXT(1)
                STORE_LOCAL(0)
                STORE_LOCAL(1)
                STORE_LOCAL(2)
                STORE_LOCAL(3)
            case op_iinc:
                locals[pc[1]] += read_s1(pc + 2);
                NEXT(3)
            case op_wide: {
                int index = read_u2(pc + 2);
                switch (pc[1]) {
                    case op_iload:
                    case op_fload:
                    case op_aload:
                        *sp++ = locals[index];
                        NEXT(4)
                    case op_lload:
                    case op_dload:
                        *sp++ = locals[index];
                        *sp++ = locals[index + 1];
                        NEXT(4)
                    case op_istore:
                    case op_fstore:
                    case op_astore:
                        locals[index] = *--sp;
                        NEXT(4)
                    case op_lstore:
                    case op_dstore:
                        locals[index + 1] = *--sp;
                        locals[index] = *--sp;
                        NEXT(4)
                    case op_iinc:
                        locals[index] += read_s2(pc + 4);
                        NEXT(6)
                    default:  // ret
                        pc = code + locals[index];
                        continue;
                }
            }

            // ---- Arrays
            case op_iaload:
            case op_faload:
            case op_aaload:
                LOAD_ELEMENT(int32_t)
            case op_baload:
                LOAD_ELEMENT(int8_t)
            case op_caload:
                LOAD_ELEMENT(uint16_t)
            case op_saload:
                LOAD_ELEMENT(int16_t)
            case op_laload:
            case op_daload:
                CHECK_ELEMENT(sp - 2)
                put_long(sp - 2, element<int64_t>(sp - 2));
                NEXT(1)
            case op_iastore:
            case op_fastore:
                STORE_ELEMENT(int32_t)
            case op_bastore:
                if (get_ref(sp - 3) && array_type(get_ref(sp - 3)) == T_BOOLEAN) sp[-1] &= 1;
                STORE_ELEMENT(int8_t)
            case op_castore:
                STORE_ELEMENT(uint16_t)
            case op_sastore:
                STORE_ELEMENT(int16_t)
            case op_lastore:
            case op_dastore:
                CHECK_ELEMENT(sp - 4)
                element<int64_t>(sp - 4) = get_long(sp - 2);
                sp -= 4;
                NEXT(1)
            case op_aastore:
                CHECK_ELEMENT(sp - 3)
                if (!may_store(get_ref(sp - 3), get_ref(sp - 1))) FAIL("ArrayStoreException", nullptr)
                STORE_ELEMENT(int32_t)
            case op_arraylength:
                if (!get_ref(sp - 1)) FAIL("NullPointerException", nullptr)
                sp[-1] = get_ref(sp - 1)->length;
                NEXT(1)

            // ---- Stack
            case op_pop:
                --sp;
                NEXT(1)
            case op_pop2:
                sp -= 2;
                NEXT(1)
            case op_dup:
                sp[0] = sp[-1];
                ++sp;
                NEXT(1)
            case op_dup_x1:
                sp[0] = sp[-1];
                sp[-1] = sp[-2];
                sp[-2] = sp[0];
                ++sp;
                NEXT(1)
            case op_dup_x2:
                sp[0] = sp[-1];
                sp[-1] = sp[-2];
                sp[-2] = sp[-3];
                sp[-3] = sp[0];
                ++sp;
                NEXT(1)
            case op_dup2:
                sp[0] = sp[-2];
                sp[1] = sp[-1];
                sp += 2;
                NEXT(1)
            case op_dup2_x1:
                sp[1] = sp[-1];
                sp[0] = sp[-2];
                sp[-1] = sp[-3];
                sp[-2] = sp[1];
                sp[-3] = sp[0];
                sp += 2;
                NEXT(1)
            case op_dup2_x2:
                sp[1] = sp[-1];
                sp[0] = sp[-2];
                sp[-1] = sp[-3];
                sp[-2] = sp[-4];
                sp[-3] = sp[1];
                sp[-4] = sp[0];
                sp += 2;
                NEXT(1)
            case op_swap: {
                int32_t top = sp[-1];
                sp[-1] = sp[-2];
                sp[-2] = top;
                NEXT(1)
            }

            // ---- Arithmetic
            case op_iadd:
                BINARY(int32_t, get_int, put_int, 1, a + b)
            case op_ladd:
                BINARY(int64_t, get_long, put_long, 2, a + b)
            case op_fadd:
                BINARY(float, get_float, put_float, 1, a + b)
            case op_dadd:
                BINARY(double, get_double, put_double, 2, a + b)
            case op_isub:
                BINARY(int32_t, get_int, put_int, 1, a - b)
            case op_lsub:
                BINARY(int64_t, get_long, put_long, 2, a - b)
            case op_fsub:
                BINARY(float, get_float, put_float, 1, a - b)
            case op_dsub:
                BINARY(double, get_double, put_double, 2, a - b)
            case op_imul:
                BINARY(int32_t, get_int, put_int, 1, a * b)
            case op_lmul:
                BINARY(int64_t, get_long, put_long, 2, a * b)
            case op_fmul:
                BINARY(float, get_float, put_float, 1, a *b)
            case op_dmul:
                BINARY(double, get_double, put_double, 2, a *b)
            case op_idiv:
                if (sp[-1] == 0) FAIL("ArithmeticException", "/ by zero")
                BINARY(int32_t, get_int, put_int, 1, divide(a, b))
            case op_ldiv:
                if (get_long(sp - 2) == 0) FAIL("ArithmeticException", "/ by zero")
                BINARY(int64_t, get_long, put_long, 2, divide(a, b))
            case op_fdiv:
                BINARY(float, get_float, put_float, 1, a / b)
            case op_ddiv:
                BINARY(double, get_double, put_double, 2, a / b)
            case op_irem:
                if (sp[-1] == 0) FAIL("ArithmeticException", "/ by zero")
                BINARY(int32_t, get_int, put_int, 1, remainder(a, b))
            case op_lrem:
                if (get_long(sp - 2) == 0) FAIL("ArithmeticException", "/ by zero")
                BINARY(int64_t, get_long, put_long, 2, remainder(a, b))
            case op_frem:
                BINARY(float, get_float, put_float, 1, std::fmod(a, b))
            case op_drem:
                BINARY(double, get_double, put_double, 2, std::fmod(a, b))
            case op_ineg:
                sp[-1] = -sp[-1];
                NEXT(1)
            case op_lneg:
                put_long(sp - 2, -get_long(sp - 2));
                NEXT(1)
            case op_fneg:
                sp[-1] ^= INT32_MIN;
                NEXT(1)
            case op_dneg:
                sp[-2] ^= INT32_MIN;
                NEXT(1)
            case op_ishl:
                BINARY(int32_t, get_int, put_int, 1, a << (b & 31))
            case op_ishr:
                BINARY(int32_t, get_int, put_int, 1, a >> (b & 31))
            case op_iushr:
                BINARY(uint32_t, get_int, put_int, 1, a >> (b & 31))
            case op_lshl:
                --sp;
                put_long(sp - 2, get_long(sp - 2) << (*sp & 63));
                NEXT(1)
            case op_lshr:
                --sp;
                put_long(sp - 2, get_long(sp - 2) >> (*sp & 63));
                NEXT(1)
            case op_lushr:
                --sp;
                put_long(sp - 2, static_cast<uint64_t>(get_long(sp - 2)) >> (*sp & 63));
                NEXT(1)
            case op_iand:
                BINARY(int32_t, get_int, put_int, 1, a & b)
            case op_land:
                BINARY(int64_t, get_long, put_long, 2, a & b)
            case op_ior:
                BINARY(int32_t, get_int, put_int, 1, a | b)
            case op_lor:
                BINARY(int64_t, get_long, put_long, 2, a | b)
            case op_ixor:
                BINARY(int32_t, get_int, put_int, 1, a ^ b)
            case op_lxor:
                BINARY(int64_t, get_long, put_long, 2, a ^ b)

            // ---- Conversions
            case op_i2l:
                CONVERT(1, 2, put_long, get_int, int64_t)
            case op_i2f:
                CONVERT(1, 1, put_float, get_int, float)
            case op_i2d:
                CONVERT(1, 2, put_double, get_int, double)
            case op_l2i:
                CONVERT(2, 1, put_int, get_long, int32_t)
            case op_l2f:
                CONVERT(2, 1, put_float, get_long, float)
            case op_l2d:
                CONVERT(2, 2, put_double, get_long, double)
            case op_f2i:
                sp[-1] = to_integer<int32_t>(get_float(sp - 1));
                NEXT(1)
            case op_f2l:
                put_long(sp - 1, to_integer<int64_t>(get_float(sp - 1)));
                ++sp;
                NEXT(1)
            case op_f2d:
                CONVERT(1, 2, put_double, get_float, double)
            case op_d2i:
                sp[-2] = to_integer<int32_t>(get_double(sp - 2));
                --sp;
                NEXT(1)
            case op_d2l:
                put_long(sp - 2, to_integer<int64_t>(get_double(sp - 2)));
                NEXT(1)
            case op_d2f:
                CONVERT(2, 1, put_float, get_double, float)
            case op_i2b:
                sp[-1] = static_cast<int8_t>(sp[-1]);
                NEXT(1)
            case op_i2c:
                sp[-1] = static_cast<uint16_t>(sp[-1]);
                NEXT(1)
            case op_i2s:
                sp[-1] = static_cast<int16_t>(sp[-1]);
                NEXT(1)

            // ---- Comparisons and branches
            case op_lcmp:
                sp[-4] = compare(get_long(sp - 4), get_long(sp - 2), 0);
                sp -= 3;
                NEXT(1)
            case op_fcmpl:
            case op_fcmpg:
                sp[-2] = compare(get_float(sp - 2), get_float(sp - 1), *pc == op_fcmpg ? 1 : -1);
                --sp;
                NEXT(1)
            case op_dcmpl:
            case op_dcmpg:
                sp[-4] = compare(get_double(sp - 4), get_double(sp - 2), *pc == op_dcmpg ? 1 : -1);
                sp -= 3;
                NEXT(1)
            case op_ifeq:
            case op_ifnull:
                --sp;
                BRANCH(sp[0] == 0)
            case op_ifne:
            case op_ifnonnull:
                --sp;
                BRANCH(sp[0] != 0)
            case op_iflt:
                --sp;
                BRANCH(sp[0] < 0)
            case op_ifge:
                --sp;
                BRANCH(sp[0] >= 0)
            case op_ifgt:
                --sp;
                BRANCH(sp[0] > 0)
            case op_ifle:
                --sp;
                BRANCH(sp[0] <= 0)
            case op_if_icmpeq:
            case op_if_acmpeq:
                sp -= 2;
                BRANCH(sp[0] == sp[1])
            case op_if_icmpne:
            case op_if_acmpne:
                sp -= 2;
                BRANCH(sp[0] != sp[1])
            case op_if_icmplt:
                sp -= 2;
                BRANCH(sp[0] < sp[1])
            case op_if_icmpge:
                sp -= 2;
                BRANCH(sp[0] >= sp[1])
            case op_if_icmpgt:
                sp -= 2;
                BRANCH(sp[0] > sp[1])
            case op_if_icmple:
                sp -= 2;
                BRANCH(sp[0] <= sp[1])
            case op_goto:
                JUMP(read_s2(pc + 1))
            case op_goto_w:
                JUMP(read_s4(pc + 1))
            case op_jsr:
                *sp++ = pc + 3 - code;
                NEXT(read_s2(pc + 1))
            case op_jsr_w:
                *sp++ = pc + 5 - code;
                NEXT(read_s4(pc + 1))
            case op_ret:
                pc = code + locals[pc[1]];
                continue;
            case op_tableswitch:
            case op_lookupswitch:
                pc = switch_target(code, pc, *--sp);
                continue;

            // ---- Return
            case op_ireturn:
            case op_freturn:
            case op_areturn:
                result->i = sp[-1];
                pop_frame(&frame);
                return;
            case op_lreturn:
            case op_dreturn:
                result->l = get_long(sp - 2);
                pop_frame(&frame);
                return;
            case op_return:
                pop_frame(&frame);
                return;

            // ---- Fields
            case op_getstatic: {
                frame.pc = pc;
                fieldblock *fb = field_operand(cb, read_u2(pc + 1), true, false, ee);
                if (!fb) goto thrown;
                if (is_wide(fb->signature)) {
                    put_long(sp, load_at_once(fb->u.static_address));
                    sp += 2;
                } else {
                    *sp++ = fb->u.static_value;
                }
                NEXT(3)
            }
            case op_putstatic: {
                frame.pc = pc;
                fieldblock *fb = field_operand(cb, read_u2(pc + 1), true, true, ee);
                if (!fb) goto thrown;
                if (is_wide(fb->signature)) {
                    sp -= 2;
                    store_at_once(fb->u.static_address, get_long(sp));
                } else {
                    fb->u.static_value = *--sp;
                }
                end_store(fb);
                NEXT(3)
            }
            case op_getfield: {
                frame.pc = pc;
                fieldblock *fb = field_operand(cb, read_u2(pc + 1), false, false, ee);
                if (!fb) goto thrown;
                Object *o = get_ref(sp - 1);
                if (!o) FAIL("NullPointerException", nullptr)
                if (is_wide(fb->signature)) {
                    put_long(sp - 1, load_at_once(&field_at<int64_t>(o, fb->u.offset)));
                    ++sp;
                } else {
                    sp[-1] = field_at<int32_t>(o, fb->u.offset);
                }
                NEXT(3)
            }
            case op_putfield: {
                frame.pc = pc;
                fieldblock *fb = field_operand(cb, read_u2(pc + 1), false, true, ee);
                if (!fb) goto thrown;
                sp -= is_wide(fb->signature) ? 3 : 2;
                Object *o = get_ref(sp);
                if (!o) FAIL("NullPointerException", nullptr)
                if (is_wide(fb->signature)) {
                    store_at_once(&field_at<int64_t>(o, fb->u.offset), get_long(sp + 1));
                } else {
                    field_at<int32_t>(o, fb->u.offset) = sp[1];
                }
                end_store(fb);
                NEXT(3)
            }

            // ---- Calls
            case op_invokevirtual:
                frame.pc = pc;
                callee = method_operand(cb, read_u2(pc + 1), CONSTANT_Methodref, false, ee);
                if (!callee) goto thrown;
                receiver = get_ref(sp - callee->args_size);
                if (!receiver) FAIL("NullPointerException", nullptr)
                callee = find_virtual(receiver, callee);
                length = 3;
                goto call;
            case op_invokespecial:
                frame.pc = pc;
                callee = method_operand(cb, read_u2(pc + 1), CONSTANT_Methodref, false, ee);
                if (!callee) goto thrown;
                receiver = get_ref(sp - callee->args_size);
                if (!receiver) FAIL("NullPointerException", nullptr)
                if (is_super_call(cb, callee))
                    callee = cb->superclass->cbMethodTable->methods[callee->fb.u.offset];
                length = 3;
                goto call;
            case op_invokestatic:
                frame.pc = pc;
                callee = method_operand(cb, read_u2(pc + 1), CONSTANT_Methodref, true, ee);
                if (!callee) goto thrown;
                receiver = reinterpret_cast<Object *>(callee->fb.clazz);
                length = 3;
                goto call;
            case op_invokeinterface:
                frame.pc = pc;
                callee = method_operand(cb, read_u2(pc + 1), CONSTANT_InterfaceMethodref, false, ee);
                if (!callee) goto thrown;
                receiver = get_ref(sp - callee->args_size);
                if (!receiver) FAIL("NullPointerException", nullptr)
                callee = find_implementation(receiver, callee, ee);
                if (!callee) goto thrown;
                length = 5;
                goto call;

            // ---- Objects
            case op_new: {
                frame.pc = pc;
                ClassClass *of = class_operand(cb, read_u2(pc + 1), ee);
                Object *o = of ? new_instance(of, ee) : nullptr;
                if (!o) goto thrown;
                put_ref(sp++, o);
                NEXT(3)
            }
            case op_newarray:
            case op_anewarray: {
                frame.pc = pc;
                ClassClass *of = *pc == op_anewarray ? class_operand(cb, read_u2(pc + 1), ee) : nullptr;
                if (*pc == op_anewarray && !of) goto thrown;
                if (sp[-1] < 0) FAIL("NegativeArraySizeException", nullptr)
                Object *o = of ? new_reference_array(of, sp[-1], ee) : new_array(pc[1], sp[-1], ee);
                if (!o) goto thrown;
                put_ref(sp - 1, o);
                NEXT(*pc == op_anewarray ? 3 : 2)
            }
            case op_multianewarray: {
                frame.pc = pc;
                ClassClass *of = class_operand(cb, read_u2(pc + 1), ee);
                if (!of) goto thrown;
                int dimensions = pc[3];
                sp -= dimensions;
                for (int i = 0; i < dimensions; ++i) {
                    if (sp[i] < 0) FAIL("NegativeArraySizeException", nullptr)
                }
                Object *o = new_multi_array(of, dimensions, sp, 1, ee);
                if (!o) goto thrown;
                put_ref(sp++, o);
                NEXT(4)
            }
            case op_checkcast:
            case op_instanceof: {
                Object *o = get_ref(sp - 1);
                bool test = *pc == op_instanceof;
                if (!o) NEXT(3)  // null passes the cast, and 0 is the answer of the test
                frame.pc = pc;
                ClassClass *of = class_operand(cb, read_u2(pc + 1), ee);
                if (!of) goto thrown;
                bool is_kind = is_kind_of(class_of_object(o), of);
                if (test) {
                    sp[-1] = is_kind;
                } else if (!is_kind) {
                    fail_cast(o, ee);
                    goto thrown;
                }
                NEXT(3)
            }
            case op_athrow:
                if (!get_ref(sp - 1)) FAIL("NullPointerException", nullptr)
                throw_object(ee, get_ref(sp - 1));
                goto thrown;
            case op_monitorenter:
                if (!get_ref(sp - 1)) FAIL("NullPointerException", nullptr)
                monitor_enter(get_ref(--sp), ee);
                ++loop.monitors;
                NEXT(1)
            case op_monitorexit:
                if (!get_ref(sp - 1)) FAIL("NullPointerException", nullptr)
                frame.pc = pc;
                if (!monitor_exit(get_ref(--sp), ee)) goto thrown;
                --loop.monitors;
                NEXT(1)
            default:
                FAIL("InternalError", "unknown instruction")
        }

    loop_is_hot : {
        const uint8_t *target = pc + (*pc == op_goto_w ? read_s4(pc + 1) : read_s2(pc + 1));
        if (!loop.go_on_compiled(mb, pc, target, sp == stack)) {
            pc = target;
            continue;
        }
        pop_frame(&frame);
        run_compiled_loop(mb, locals, result, ee);
        return;
    }

    call : {
        sp -= callee->args_size;
        MethodResult returned;
        if (!runs_in_machine(callee)) {
            host_call(&frame, callee, receiver, callee->args_size, sp, is_static(callee) != 0,
                      result_kind(callee), &returned);
        } else if (callee->fb.access & (ACC_SYNCHRONIZED | ACC_NATIVE | ACC_ABSTRACT)) {
            run_method(callee, receiver, sp, &returned, ee);
        } else {
            interpret(callee, sp, &returned, ee);
        }
        if (ee->exception_pending) goto thrown;
        if (callee->result_type == 'J' || callee->result_type == 'D') {
            put_long(sp, returned.l);
            sp += 2;
        } else if (callee->result_type != 'V') {
            *sp++ = returned.i;
        }
        pc += length;
        continue;
    }

    fail:
        frame.pc = pc;
        throw_error(ee, error, error_text);
    thrown:
        const exceptiontable *handler = find_handler(mb, pc - code, ee);
        if (!handler) {
            pop_frame(&frame);
            return;
        }
        pc = code + handler->handler_pc;
        sp = stack;
        put_ref(sp++, take_exception(ee));
    }
}

}  // namespace host
