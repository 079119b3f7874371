// Code sequences of operations that only the optimiser makes: fills of arrays, loads folded into their users,
// and the monitors of inlined methods.

#include <numeric>

#include "host/kernel/kernel.h"
#include "host/threads.h"
#include "machine/offsets.h"
#include "sequences/joined.h"
#include "sequences/sources.h"
#include "straight_code.h"

namespace {

struct Words {
    void *object;
    int32_t start, end, unused;
    uint32_t record[2], inner[2];
};
enum Local { OBJECT, START, END, RECORD = 4, INNER = 6, N_LOCALS = 8 };
static_assert(sizeof(Words) == 4 * N_LOCALS);

op_desc local(int i) { return {OP_KIND_LOCAL, OP_TYPE_INT, 0, i, nullptr}; }

// ================ Fills

struct Array {
    int32_t length;
    uint32_t lock;
    uint8_t elements[128];
};

void test_fills(StraightCode &code) {
    constexpr struct {
        int type, size, value;
    } kinds[] = {{T_INT, 4, -7}, {T_CHAR, 2, 0x1234}, {T_SHORT, 2, -3}, {T_BYTE, 1, 0x5A}, {T_BYTE, 1, -1}};
    constexpr int ranges[][2] = {{0, 16}, {0, 0}, {5, 3}, {1, 2}, {3, 12}, {7, 15}, {1, 20}};
    for (const auto &kind : kinds) {
        for (const auto &range : ranges) {
            Array before{32, array_low_byte(kind.type), {}};
            std::iota(std::begin(before.elements), std::end(before.elements), 100);
            Array array = before, expected = before;
            for (int i = range[0]; i < range[1]; ++i)
                std::memcpy(expected.elements + kind.size * i, &kind.value, kind.size);

            Words words{&array, range[0], range[1], 0, {}, {}};
            code.record = {};
            Set_TYPE(&code.record, kind.type);
            code.record.op1 = kind.value;
            for (const op_desc &start : {local(START), int_constant(range[0])}) {
                array = before;
                code.run(&words, PENTIUM_PRO, false,
                         [&] { gen_array_fill(code.ia, local(OBJECT), start, local(END), &code.slot); });
                CHECK(!std::memcmp(&array, &expected, sizeof array) && words.start == range[0] &&
                      words.end == range[1]);
            }
        }
    }
}

// ================ Folded loads

constexpr int VALUE = 3;  // what is loaded for the next operation alone

dunit marked(QuadType type, bool is_read) {
    dunit operand{};
    set_unit(operand.u, MC_LOCAL, type, VALUE);
    operand.u.tag |= TAG_FROM_MEMORY | (is_read ? TAG_LASTUSE : 0);
    return operand;
}

// Runs a load and its user as one block; the load must make no code. `emit_user` gets the user's place.
template <typename Load, typename User>
void run_folded(StraightCode &code, Words *words, cattr *load, cattr *user, Load emit_load, User emit_user) {
    cattr *operations[] = {load, user};
    code.blocks[1].code = operations;
    code.blocks[1].n_code = 2;
    code.run(words, PENTIUM_PRO, false, [&] {
        const int before = code.ia->byte_count;
        emit_load(&operations[0]);
        CHECK(code.ia->byte_count == before);
        emit_user(&operations[1]);
    });
    code.blocks[1].code = &code.slot;
    code.blocks[1].n_code = 1;
}

// The same with the load of an element of the array at OBJECT.
template <typename User>
void run_folded_element(StraightCode &code, Words *words, int type, int index, cattr *user, User emit_user) {
    const bool is_long = type == T_LONG;
    cattr load{};
    Set_OPC(&load, OPC_EALOAD);
    Set_TYPE(&load, type);
    *dest_cattr(&load) = marked(is_long ? QTYPE_LONG : QTYPE_INT, false);
    set_unit(src1_cattr(&load)->u, MC_LOCAL, QTYPE_EADDR, OBJECT);
    src1_cattr(&load)->u.tag |= TAG_LASTUSE;
    set_unit(src2_cattr(&load)->u, MC_POS_LITERAL, QTYPE_INT, index);
    Set_UD_FORM(&load, 2);
    const auto emit_load = [&](cattr **slot) {
        if (is_long)
            gen_aload_long(code.ia, set_operand_long(&load, dest_cattr(&load)), local(OBJECT),
                           int_constant(index), slot);
        else
            gen_aload_int(code.ia, set_operand_int(&load, dest_cattr(&load)), local(OBJECT),
                          int_constant(index), slot);
    };
    run_folded(code, words, &load, user, emit_load, emit_user);
}

// end - element and element - end, whose result takes the place of the address.
void test_folded_element(StraightCode &code) {
    int32_t elements[] = {5, 70, 900};
    for (bool first : {false, true}) {
        cattr user{};
        Set_OPC(&user, OPC_IOP2);
        user.index = OP_SUB;
        *(first ? src1_cattr(&user) : src2_cattr(&user)) = marked(QTYPE_INT, true);
        set_unit((first ? src2_cattr(&user) : src1_cattr(&user))->u, MC_LOCAL, QTYPE_INT, END);
        Set_UD_FORM(&user, 2);

        Words words{elements, 0, 7, 0, {}, {}};
        run_folded_element(code, &words, T_INT, 2, &user, [&](cattr **slot) {
            gen_iop2(code.ia, OP_SUB, local(START), set_operand_int(&user, src1_cattr(&user)),
                     set_operand_int(&user, src2_cattr(&user)), slot);
        });
        CHECK(words.start == (first ? 893 : -893) && words.end == 7);
    }
}

// (byte) a[i] and the like: one instruction reads and cuts, unless the element is narrower than that.
void test_cut_element(StraightCode &code) {
    constexpr int TWO_LOADS = 7;  // of the address and the element
    static constexpr struct {
        int type, subop, result;
        bool is_cut;
    } cases[] = {{T_INT, OP_I2B, -127, true},     {T_INT, OP_I2S, -32639, true},
                 {T_INT, OP_I2C, 0x8081, true},   {T_CHAR, OP_I2S, -32639, true},
                 {T_SHORT, OP_I2C, 0x8081, true}, {T_BYTE, OP_I2S, -127, false},
                 {T_BYTE, OP_I2C, 0xFF81, false}};
    for (const auto &test : cases) {
        uint32_t element = 0x12348081;
        cattr user{};
        Set_OPC(&user, OPC_IOP1);
        *src1_cattr(&user) = marked(QTYPE_INT, true);
        Set_UD_FORM(&user, 1);

        Words words{&element, 0, 7, 0, {}, {}};
        int length = 0;
        run_folded_element(code, &words, test.type, 0, &user, [&](cattr **slot) {
            const uint8_t *start = code.ia->CP;
            gen_iop1(code.ia, test.subop, slot, local(START), set_operand_int(&user, src1_cattr(&user)));
            length = code.ia->CP - start;
        });
        CHECK(words.start == test.result && (length == TWO_LOADS) == test.is_cut);
    }
}

// An element as the second argument of a call is loaded into edx at once.
void test_folded_argument(StraightCode &code) {
    constexpr int TWO_LOADS = 6;  // of the address and the element
    uint32_t element = 5;
    cattr user{};
    Set_OPC(&user, OPC_IARGCOPY);
    set_unit(dest_cattr(&user)->u, MC_ARGUMENT, QTYPE_INT, 0);
    dest_cattr(&user)->u.d.data_pair = {1, 1};
    *src1_cattr(&user) = marked(QTYPE_INT, true);
    Set_UD_FORM(&user, 1);

    Words words{&element, 0, 7, 0, {}, {}};
    run_folded_element(code, &words, T_INT, 0, &user, [&](cattr **slot) {
        const uint8_t *start = code.ia->CP;
        gen_register_arguments(code.ia, slot);
        CHECK(code.ia->CP - start <= TWO_LOADS);
        pop_stack(code.ia, 2, 0);
    });
}

// A guard compares the method table where the object names it.
void test_folded_guard(StraightCode &code) {
    static methodtable tables[2];
    ClassClass guarded{};
    guarded.cbMethodTable = &tables[0];
    methodblock method{};
    method.fb.clazz = &guarded;
    for (methodtable &table : tables) {
        Object object{{&table}, 0};
        cattr load{}, user{};
        Set_OPC(&load, OPC_METHODTABLELOAD);
        *dest_cattr(&load) = marked(QTYPE_VMPTR, false);
        set_unit(src1_cattr(&load)->u, MC_LOCAL, QTYPE_OBJECT, OBJECT);
        Set_UD_FORM(&load, 1);
        Set_OPC(&user, OPC_MTADDRESSCHECK);
        user.op2 = reinterpret_cast<int32_t>(&method);
        *src1_cattr(&user) = marked(QTYPE_VMPTR, true);
        Set_UD_FORM(&user, 1);

        Words words{&object, 9, 0, 0, {}, {}};
        inst_attr *ia = code.ia;
        run_folded(
            code, &words, &load, &user,
            [&](cattr **slot) {
                gen_methodtable_load(ia, set_operand_int(&load, dest_cattr(&load)), local(OBJECT), slot);
            },
            [&](cattr **slot) {
                const int answer = _alloc_int_reg(ia, RM_EAX | RM_EDX);
                gen_move_gr_i4(ia, ireg_to_reg(answer), 0);
                gen_mtaddress_check(ia, set_operand_int(&user, src1_cattr(&user)), slot);
                gen_setcc(ia, ireg_to_reg(answer), JMP_EQ, SZ_BYTE);
                _assoc_int_oprnd(ia, local(START), answer);
            });
        CHECK(words.start == (&table == &tables[0]));
    }
}

// A long is compared where it lies, with one that is in no register.
void test_folded_long(StraightCode &code) {
    constexpr struct {
        int kind, length;
        bool holds;
    } cases[] = {{JMP_LT, 17, false}, {JMP_GT, 17, true}, {JMP_EQ, 19, false}};
    for (const auto &test : cases) {
        int64_t elements[] = {0, (7LL << 32) + 5};
        cattr user{};
        Set_OPC(&user, OPC_LCMP2_JMP);
        *src1_cattr(&user) = marked(QTYPE_LONG, true);
        Set_UD_FORM(&user, 1);

        Words words{elements, 0, 0, 0, {}, {9, 6}};
        inst_attr *ia = code.ia;
        int length = 0;
        run_folded_element(code, &words, T_LONG, 1, &user, [&](cattr **slot) {
            const int holds = new_register(ia, RM_EAX);
            gen_move_gr_i4(ia, holds, 0);
            const uint8_t *start = ia->CP;
            const int cond = gen_long_compare_jump(ia, test.kind, set_operand_long(&user, src1_cattr(&user)),
                                                   {local(INNER + 1), local(INNER)}, slot);
            length = ia->CP - start;
            gen_setcc(ia, holds, cond, SZ_BYTE);
            bind_result(ia, local(START), holds);
        });
        CHECK(words.start == test.holds);
        CHECK_CASE(length == test.length, std::to_string(length).c_str());
    }
}

// 1 + (long) x * y in place: nothing is stored, and the constant goes into the instructions.
void test_long_in_place(StraightCode &code) {
    constexpr int LOAD_AND_MULTIPLY = 6, ADD = 6;
    constexpr op_pair result = {{OP_KIND_LOCAL, OP_TYPE_INT, 0, RECORD + 1, nullptr},
                                {OP_KIND_LOCAL, OP_TYPE_INT, 0, RECORD, nullptr}};
    Words words{nullptr, -3, 1 << 30, 0, {}, {}};
    inst_attr *ia = code.ia;
    int length = 0;
    code.run(&words, PENTIUM_PRO, false, [&] {
        bind_result(ia, result.high, copy_operand(ia, local(START), VACANT_OP, RM_EAX));
        const uint8_t *start = ia->CP;
        gen_long_op2(ia, OP_MUL, result, {result.high, VACANT_OP}, {local(END), VACANT_OP}, &code.slot);
        gen_long_op2(ia, OP_ADD, result, {int_constant(1), int_constant(0)}, result, &code.slot);
        length = ia->CP - start;
    });
    CHECK(words.record[0] == (1u << 30) + 1 && words.record[1] == -1u);
    CHECK_CASE(length == LOAD_AND_MULTIPLY + ADD, std::to_string(length).c_str());
}

// 2x * 2y on the x87 stack, where 2y dies: the product alone is left.
void test_last_double(StraightCode &code) {
    dunit last{};
    last.u.tag = TAG_LASTUSE;
    const op_desc x = {OP_KIND_LOCAL, OP_TYPE_DOUBLE, 0, RECORD, nullptr},
                  y = {OP_KIND_LOCAL, OP_TYPE_DOUBLE, 0, INNER, &last};
    Words words{};
    const double factors[] = {3, 5};
    std::memcpy(words.record, factors, sizeof factors);
    inst_attr *ia = code.ia;
    int left = 0;
    code.run(&words, PENTIUM_PRO, false, [&] {
        for (op_desc factor : {y, x}) {
            factor.origin = nullptr;
            gen_fop2(ia, OP_ADD, factor, factor, factor, &code.slot);
        }
        gen_fop2(ia, OP_MUL, x, x, y, &code.slot);
        left = ia->hw_fp_stack_top - ia->hw_fp_stack_bottom;
    });
    double product;
    std::memcpy(&product, words.record, sizeof product);
    CHECK(product == 60 && left == 1);
}

// (a[i] & x) != 0 needs no compare, unless the element may be a byte that is loaded without its sign.
void test_flags(StraightCode &code) {
    constexpr struct {
        int subop, constant;  // 0: the local that gets the result
        bool first, are_set;  // the element is the first source
    } cases[] = {{OP_AND, 4, true, true},     {OP_AND, 0, true, true},  {OP_XOR, 0xFF, true, true},
                 {OP_AND, 0xFF, true, false}, {OP_ADD, 0, true, false}, {OP_ADD, 0, false, true}};
    for (const auto &test : cases) {
        cattr operation{}, compare{};
        Set_OPC(&operation, OPC_IOP2);
        operation.index = test.subop;
        set_unit(dest_cattr(&operation)->u, MC_LOCAL, QTYPE_INT, START);
        *(test.first ? src1_cattr(&operation) : src2_cattr(&operation)) = marked(QTYPE_INT, true);
        set_unit((test.first ? src2_cattr(&operation) : src1_cattr(&operation))->u,
                 test.constant ? MC_POS_LITERAL : MC_LOCAL, QTYPE_INT,
                 test.constant ? test.constant : int{START});
        Set_UD_FORM(&operation, 2);
        Set_OPC(&compare, OPC_ICMP1);
        compare.index = JMP_NE;
        set_unit(src1_cattr(&compare)->u, MC_LOCAL, QTYPE_INT, START);
        Set_UD_FORM(&compare, 1);
        cattr *operations[] = {&operation, &compare};
        code.blocks[1].code = operations;
        code.blocks[1].n_code = 2;
        code.ia->current_bb = 1;
        CHECK_CASE(has_flags_of_operand(code.ia, &operations[1]) == test.are_set,
                   subop_name_table[test.subop]);
    }
    code.blocks[1].code = &code.slot;
    code.blocks[1].n_code = 1;
}

// ================ Monitors

struct HeldMonitor {
    HeldMonitor *next;
    Object *object;
};
HeldMonitor *&held_monitors() {
    return *reinterpret_cast<HeldMonitor **>(reinterpret_cast<char *>(host::chain_head()) +
                                             REG_HELD_MONITORS);
}

void emit_monitor(StraightCode &code, bool enter, int record, bool may_be_null) {
    cattr &c = code.record = {};
    set_unit(src1_cattr(&c)->u, MC_LOCAL, enter ? QTYPE_OBJECT : QTYPE_LONG, enter ? int{OBJECT} : record);
    set_unit(dest_cattr(&c)->u, MC_LOCAL, QTYPE_LONG, record);
    Set_UD_FORM(&c, 1);
    if (may_be_null) c.quadruple.quad_flags2 |= QF2_NULLCHECK;
    (enter ? gen_sync_enter : gen_sync_exit)(code.ia, &code.slot);
}

// How far a monitor is entered and left again, and what that leaves.
void test_monitors(StraightCode &code, ExecEnv *ee) {
    static const struct {
        const char *steps;  // e: enter, n: enter once more, x and y: their exits
        uint32_t entries;
    } cases[] = {{"e", 1}, {"ex", 0}, {"en", 2}, {"eny", 1}, {"enyx", 0}};
    for (const auto &test : cases) {
        for (int variant = 0; variant < 4; ++variant) {
            const bool is_null = variant & 1, is_alone = variant & 2;
            host::plain_locks = is_alone ? LOCK_COUNT_ONE : 0;
            constexpr uint32_t LOW_BYTE = 5;
            Object object{{nullptr}, LOW_BYTE};
            Words words{is_null ? nullptr : &object, 0, 0, 0, {}, {}};
            held_monitors() = nullptr;
            code.run(&words, PENTIUM_PRO, false, [&] {
                for (const char *step = test.steps; *step; ++step)
                    emit_monitor(code, *step == 'e' || *step == 'n',
                                 *step == 'e' || *step == 'x' ? RECORD : INNER, is_null);
            });
            const uint32_t entries = is_null ? 0 : test.entries;
            CHECK_CASE(object.lock == (entries ? ee->lock_id | (entries - 1) << 8 | LOW_BYTE : LOW_BYTE),
                       test.steps);
            CHECK_CASE((held_monitors() != nullptr) == (entries > 0), test.steps);
            held_monitors() = nullptr;
        }
    }
}

void test(ExecEnv *ee) {
    StraightCode code(N_LOCALS, RECORD);
    test_fills(code);
    test_folded_element(code);
    test_cut_element(code);
    test_folded_argument(code);
    test_folded_guard(code);
    test_folded_long(code);
    test_long_in_place(code);
    test_last_double(code);
    test_flags(code);
    static MonitorLink no_slow_path{};  // a call of it would crash
    vm.monitors = &no_slow_path;
    vm.plain_locks = &host::plain_locks;
    vm.wanted_lock = &host::wanted_lock;
    test_monitors(code, ee);
    const int status = finish();
    std::fflush(stdout);
    std::_Exit(status);
}

}  // namespace

int main() { host::run_first_thread(test); }
