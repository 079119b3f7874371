// Code sequences of operations that only the optimiser makes: fills of arrays, and the monitors of inlined
// methods.

#include <numeric>

#include "host/kernel/kernel.h"
#include "host/threads.h"
#include "machine/offsets.h"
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
    uint8_t elements[64];
};

void test_fills(StraightCode &code) {
    constexpr struct {
        int type, size, value;
    } kinds[] = {{T_INT, 4, -7}, {T_CHAR, 2, 0x1234}, {T_SHORT, 2, -3}, {T_BYTE, 1, 0x5A}, {T_BYTE, 1, -1}};
    constexpr int ranges[][2] = {{0, 16}, {0, 0}, {5, 3}, {1, 2}, {3, 12}, {7, 15}};
    for (const auto &kind : kinds) {
        for (const auto &range : ranges) {
            Array before{16, array_low_byte(kind.type), {}};
            std::iota(before.elements, before.elements + 64, 100);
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
        for (bool is_null : {false, true}) {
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
    static MonitorLink no_slow_path{};  // a call of it would crash
    vm.monitors = &no_slow_path;
    test_monitors(code, ee);
    const int status = finish();
    std::fflush(stdout);
    std::_Exit(status);
}

}  // namespace

int main() { host::run_first_thread(test); }
