// The hand-written routines that compiled code calls: arithmetic, switches, copies, method monitors, calls
// that are patched, calls through interfaces. Each is called from compiled code, which shows what it keeps.

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "machine/offsets.h"
#include "tests/unit/compiled_code.h"

namespace {

const void *routine(int slot) { return get_ofs_table()[slot]; }

template <typename F>
F *function(int slot) {
    return reinterpret_cast<F *>(const_cast<void *>(routine(slot)));
}

// ---- Arithmetic

void test_longs() {
    const int64_t edges[] = {0,
                             1,
                             -1,
                             2,
                             7,
                             -7,
                             INT32_MAX,
                             INT32_MIN,
                             1LL << 32,
                             (1LL << 32) - 1,
                             -(1LL << 32),
                             INT64_MAX,
                             INT64_MIN,
                             INT64_MIN + 1,
                             0x123456789ABCDEF,
                             -0x123456789ABCDEF};
    auto *mul = function<int64_t(int64_t, int64_t)>(ofs_ll_mul);
    auto *div = function<int64_t(int64_t, int64_t)>(ofs_ll_div);
    auto *rem = function<int64_t(int64_t, int64_t)>(ofs_ll_rem);
    auto *div_int = function<int64_t(int64_t, int32_t)>(ofs_li_div);
    auto *rem_int = function<int64_t(int64_t, int32_t)>(ofs_li_rem);
    for (int64_t a : edges) {
        for (int64_t b : edges) {
            CHECK(mul(a, b) == static_cast<int64_t>(static_cast<uint64_t>(a) * b));
            if (b == 0) continue;
            int64_t q = div(a, b), r = rem(a, b);
            CHECK(static_cast<int64_t>(static_cast<uint64_t>(q) * b + r) == a);
            CHECK(r == 0 || (r < 0) == (a < 0));
            CHECK(r == 0 || static_cast<uint64_t>(r < 0 ? -r : r) < (b < 0 ? -static_cast<uint64_t>(b) : b));
            if (b == static_cast<int32_t>(b)) CHECK(div_int(a, b) == q && rem_int(a, b) == r);
        }
    }
}

// With other values below the operands. Leaves the unit with its full precision, which the C library's
// functions want.
double x87_call(const void *routine, std::initializer_list<double> operands, int n_others) {
    const uint16_t own_precision = X87_CONTROL_WORD;
    const double others[] = {M_PI, -0.1, 1e300, 5e-324, -INFINITY, -0.0, 7};
    std::vector<double> stack(others, others + n_others);
    stack.insert(stack.end(), operands);
    double left[8];
    const double *from = stack.data();
    double *to = left;
    const void *eax = routine;
    int ecx = stack.size(), edx = n_others + 1;
    asm volatile(
        "fninit; fldcw %5\n"
        "1: fldl (%3); add $8, %3; dec %1; jnz 1b\n"
        "call *%0\n"
        "2: fstpl (%4); add $8, %4; dec %2; jnz 2b\n"
        "fninit"
        : "+a"(eax), "+c"(ecx), "+d"(edx), "+S"(from), "+D"(to)
        : "m"(own_precision)
        : "cc", "memory", "xmm0", "xmm1", "xmm2", "xmm3", "xmm4", "xmm5", "xmm6", "xmm7");
    CHECK(eax == routine && ecx == 0 && to == left + n_others + 1);
    std::reverse(left, to);
    CHECK(!std::memcmp(left, others, n_others * sizeof *left));
    return left[n_others];
}

void test_powers() {
    constexpr double INF = std::numeric_limits<double>::infinity();
    const struct {
        double x, y, result;
    } rows[] = {{0, 0, 1},  {0, 3, 0},         {0, -2, INF},  {-2, 3, -8},
                {-2, 2, 4}, {2, 0.5, M_SQRT2}, {1, INF, NAN}, {-2, 0.5, NAN}};
    for (auto [x, y, expected] : rows) {
        const double result = x87_call(routine(ofs_powerof), {x, y}, 1);
        CHECK(std::isnan(expected) ? std::isnan(result) : result == expected);
    }
    for (int i = 0; i < 1000; ++i) {
        const double x = std::pow(1.03, i - 500), y = i / 300.0, expected = std::pow(x, y);
        CHECK(x87_call(routine(ofs_powerof), {x, y}, i % 7) == expected);
    }
}

// To the last bit what the C library answers with the unit's full precision, which not all routines set.
void test_functions() {
    const struct {
        const char *name;
        const void *routine;
        double (*function)(double);
    } rows[] = {{"exp", routine(ofs_expof), std::exp},
                {"log", routine(ofs_logof), std::log},
                {"sin", reinterpret_cast<const void *>(sineof), std::sin},
                {"cos", reinterpret_cast<const void *>(cosineof), std::cos},
                {"tan", reinterpret_cast<const void *>(tangentof), std::tan}};
    for (const auto &row : rows) {
        for (int i = 0; i < 1000; ++i) {
            const double x = std::pow(1.03, i - 500);
            const double expected = row.function(x);
            CHECK_CASE(x87_call(row.routine, {x}, i % 8) == expected, row.name);
        }
        for (double x : {0.0, 1.0, HUGE_VAL, -HUGE_VAL}) {
            const double expected = row.function(x), result = x87_call(row.routine, {x}, 0);
            CHECK_CASE(std::isnan(expected) ? std::isnan(result) : result == expected, row.name);
        }
    }
}

void test_failed_conversions() {
    const struct {
        double value;
        uint32_t eax, edx;
    } rows[] = {{NAN, 0, 0},
                {-NAN, 0, 0},
                {1e20, 0x7FFFFFFF, 0xFFFFFFFF},
                {-1e20, 0x80000000, 0},
                {INFINITY, 0x7FFFFFFF, 0xFFFFFFFF},
                {-INFINITY, 0x80000000, 0},
                {2147483648.0, 0x7FFFFFFF, 0xFFFFFFFF}};
    for (const auto &row : rows) {
        uint32_t eax, edx;
        double left;
        asm volatile("fldl %3; call *%4; fstpl %2"
                     : "=&a"(eax), "=&d"(edx), "=m"(left)
                     : "m"(row.value), "r"(routine(ofs_get_correct_f2i))
                     : "cc", "memory");
        CHECK_CASE(eax == row.eax && edx == row.edx, std::to_string(row.value).c_str());
    }
}

// ---- lookupswitch: a method that answers which target was taken, 0 the default's.

void test_switch(ExecEnv *ee, const std::vector<int> &keys) {
    std::vector<uint32_t> table(2 * keys.size() + 2);
    for (size_t i = 0; i < keys.size(); ++i) table[2 * i + 2] = __builtin_bswap32(keys[i]);
    Method *m = make_method("switch", "(I)I");
    CodeWriter code;
    code.entry(m).open_frame(m, 0x78, 0);
    code.bytes({0x89, 0xC1, 0xB8}).word(&table[2]);                   // mov ecx, eax; mov eax, pairs
    code.bytes({0xBA}).word(static_cast<uint32_t>(keys.size()) - 1);  // mov edx, last
    code.call_runtime(ofs_lookupswitch);
    constexpr int TARGET_SIZE = 10;
    int depth = code.depth;
    uint32_t targets = reinterpret_cast<uintptr_t>(code.here()) + 4 * (keys.size() + 1);
    for (size_t i = 0; i <= keys.size(); ++i) code.word(targets + TARGET_SIZE * i);
    int end = TARGET_SIZE * (keys.size() + 1);
    for (size_t i = 0; i <= keys.size(); ++i) {  // mov eax, i; jmp behind all
        end -= TARGET_SIZE;
        code.bytes({0xB8}).word(static_cast<uint32_t>(i)).bytes({0xE9}).word(static_cast<uint32_t>(end));
    }
    CHECK(code.depth == depth);
    code.close_frame().install(m);

    auto target = [&](int key) {
        for (size_t i = 0; i < keys.size(); ++i) {
            if (keys[i] == key) return static_cast<int>(i) + 1;
        }
        return 0;
    };
    std::vector<int> probes = {INT32_MIN, INT32_MAX, 0};
    for (int key : keys)
        probes.insert(probes.end(), {key, static_cast<int>(key + 1u), static_cast<int>(key - 1u)});
    for (int key : probes) {
        CHECK_CASE(call_int(ee, m, {key}) == target(key), std::to_string(key).c_str());
    }
}

// ---- Copies

void copy(int slot, const void *source, void *destination, int n) {
    asm volatile("push %%ebp; call *%%eax; pop %%ebp"
                 : "+S"(source), "+D"(destination), "+b"(n)
                 : "a"(routine(slot))
                 : "ecx", "edx", "cc", "memory", "xmm0");
}

void test_copies() {
    uint8_t start[200], expected[200], memory[200];
    std::iota(start, start + sizeof start, 1);
    for (int log = 0; log < 4; ++log) {
        int size = 1 << log;
        for (int n = 0; n <= 40 / size * 2; ++n) {
            for (int from : {0, 1, 3, 9}) {
                for (int to : {0, 1, 2, 3, 8, 9, 10}) {
                    int source = 8 + from * size, destination = 8 + to * size;
                    std::memcpy(expected, start, sizeof start);
                    std::memmove(expected + destination, start + source, n * size);
                    std::memcpy(memory, start, sizeof start);
                    if (to > from) {
                        copy(ofs_system_arraycopy_1byte_r + log, memory + source + n * size,
                             memory + destination + n * size, n);
                    } else {
                        copy(ofs_system_arraycopy_1byte + log, memory + source, memory + destination, n);
                    }
                    CHECK(!std::memcmp(memory, expected, sizeof memory));
                }
            }
        }
    }
}

// ---- Method monitors: entered again from within, left by return and by an exception, with and without a
// record of the method's own, and with x87 registers to keep.

Method *make_synchronized(bool with_try, const std::function<void(ExecEnv *)> *inside) {
    Method *inner = make_interpreted("inner", "()V", ACC_STATIC,
                                     {[=](ExecEnv *ee, Object *, const int *, void *) { (*inside)(ee); }});
    Method *m = make_method("locked", "(II)I", ACC_SYNCHRONIZED);
    if (with_try) {
        m->exception_table = new exceptiontable{};
        m->exception_table_length = 1;
    }
    CodeWriter code;
    code.entry(m).open_frame(m, 0x78, 1);
    code.bytes({0x01, 0xD0, 0x01, 0xC8, 0x89, 0x84, 0x24})
        .word(code.local(0) + code.depth);  // eax += edx + ecx
    code.call_method(inner);
    code.bytes({0x8B, 0x84, 0x24}).word(code.local(0) + code.depth);
    code.close_frame().install(m);
    return m;
}

void test_method_monitors(ExecEnv *ee) {
    constexpr uint32_t LOW = 0x5A;
    Object o{};
    o.lock = LOW;
    for (bool with_try : {false, true}) {
        std::function<void(ExecEnv *)> inside;
        Method *m = make_synchronized(with_try, &inside);
        auto call = [&] { return call_int(ee, m, {reinterpret_cast<int>(&o), 5, 8}); };
        int sum = reinterpret_cast<int>(&o) + 13;

        inside = [&](ExecEnv *) { CHECK(o.lock == (ee->lock_id | LOW)); };
        CHECK(call() == sum && o.lock == LOW);

        int depth = 0;
        inside = [&](ExecEnv *) {
            if (depth < 300) CHECK((o.lock & LOCK_INFLATED) || o.lock == (ee->lock_id | depth << 8 | LOW));
            if (++depth < 200) CHECK(call() == sum);
        };
        CHECK(call() == sum && o.lock == LOW && depth == 200);

        depth = 0;
        inside = [&](ExecEnv *ee) {
            if (++depth < 3) {
                call();
            } else {
                host::throw_object(ee, make_exception("Own", ""));
            }
        };
        call();
        CHECK(host::take_exception(ee) && o.lock == LOW);

        // beyond the count of the lock word: the machine takes over, and keeps the monitor for the second
        // round
        depth = 0;
        inside = [&](ExecEnv *) {
            if (++depth < 300) CHECK(call() == sum);
        };
        CHECK(call() == sum && depth == 300 && (o.lock & LOCK_INFLATED));
        CHECK(call() == sum);
        o.lock = LOW;
    }
}

void test_x87_kept(ExecEnv *ee) {
    Object o{};
    uint32_t node[3];
    const double values[] = {1.25, -2.5, 3.75, 1e300};
    for (int slot : {ofs_enter_sync_method_int01_fp4, ofs_enter_sync_method_mp_int01_fp4}) {
        {
            double out[4];
            asm volatile(
                "fldl 0(%1); fldl 8(%1); fldl 16(%1); fldl 24(%1)\n"
                "push %%ebp; mov %3, %%ebp; call *%4; pop %%ebp\n"
                "fstpl 24(%2); fstpl 16(%2); fstpl 8(%2); fstpl 0(%2)"
                :
                : "a"(&o), "S"(values), "D"(out), "b"(node + 2), "r"(routine(slot))
                : "edx", "cc", "memory");
            CHECK(!std::memcmp(out, values, sizeof out) && o.lock == ee->lock_id);
            asm volatile("push %%ebp; mov %0, %%ebp; call *%1; pop %%ebp"
                         :
                         : "b"(node + 2), "r"(routine(ofs_exit_sync_method))
                         : "ecx", "cc", "memory");
            CHECK(o.lock == 0);
        }
    }
}

// ---- Direct calls: the first one patches the caller.

void test_backpatching(ExecEnv *ee) {
    Method *callee = make_method("callee", "(I)I");
    CodeWriter code;
    code.entry(callee).bytes({0x40}).ret().install(callee);  // inc eax
    Method *caller = make_method("caller", "(I)I");
    CodeWriter calling;
    calling.entry(caller).call(nullptr);
    uint8_t *behind_call = calling.here();
    calling.ret();
    uint8_t *stub = calling.here();
    calling.bytes({0x68}).word(callee).bytes({0xE9});
    calling.word(reinterpret_cast<uintptr_t>(routine(ofs_invokestatic_initial_target)) -
                 reinterpret_cast<uintptr_t>(calling.here()) - 4);
    uint32_t to_stub = stub - behind_call;
    std::memcpy(behind_call - 4, &to_stub, 4);
    calling.install(caller);
    for (int round = 0; round < 2; ++round) {
        CHECK(call_int(ee, caller, {41}) == 42);
        uint32_t displacement;
        std::memcpy(&displacement, behind_call - 4, 4);
        CHECK(behind_call + displacement == callee->CompiledCode);
    }
}

// ---- Calls through interfaces: receivers whose classes implement 1, 2 and 5 interfaces, in changing order.

void test_interfaces(ExecEnv *ee) {
    constexpr int SLOTS = 8, WANTED = 2;  // the method's place in its interface
    Method *interface_method = make_method("run", "(I)I", 0);
    ClassClass *interface = make_class("Runnable", object_class);
    interface->access = ACC_INTERFACE;
    interface_method->fb.clazz = interface;
    interface_method->fb.u.offset = WANTED;

    struct Table {
        int32_t count;
        interfaceentry entries[5];
    };
    struct Methods {
        ClassClass *cb;
        methodblock *slots[SLOTS];
    };
    std::vector<Object> receivers;
    const int sizes[] = {1, 2, 5, 5, 0};
    for (int i = 0; i < 5; ++i) {
        auto *table = new Table{sizes[i], {}};
        auto *methods = new Methods{};
        ClassClass *cb = make_class("Receiver", object_class);
        methods->cb = cb;
        int slot = 3 + i;
        for (int k = 0; k < sizes[i]; ++k) {
            bool is_wanted = k == (i == 3 ? 1 : sizes[i] - 1);
            table->entries[k] = {is_wanted ? interface : object_class,
                                 new int32_t[3]{0, 0, is_wanted ? slot : 1}};
        }
        Method *m = make_method("run", "(I)I", 0);
        CodeWriter code;
        code.entry(m).bytes({0x8D, 0x42, i}).ret().install(m);  // lea eax, [edx + i]
        methods->slots[slot] = m;
        cb->interfaces = reinterpret_cast<interfacetable *>(table);
        cb->cbMethodTable = reinterpret_cast<methodtable *>(methods);
        receivers.emplace_back().methods = cb->cbMethodTable;
    }

    uint8_t types[] = {0, CONSTANT_InterfaceMethodref | CONSTANT_RESOLVED};
    cp_item pool[2];
    pool[0].types = types;
    pool[1].mb = interface_method;
    Method *caller = make_method("caller", "(Ljava/lang/Object;I)I");
    static uint32_t guess;
    CodeWriter code;
    code.entry(caller).open_frame(caller, 0x78, 0);
    code.bytes({0xBB}).word(pool).bytes({0xBF}).word(1u);  // mov ebx, pool; mov edi, index
    code.call_runtime(ofs_invokeinterface).word(0xCAFEBABEu).word(&guess).word(2u);
    code.close_frame().install(caller);

    for (int i : {0, 0, 1, 2, 3, 2, 0, 3, 1}) {
        CHECK(call_int(ee, caller, {reinterpret_cast<int>(&receivers[i]), 100}) == 100 + i);
    }
    call_method(ee, caller, {reinterpret_cast<int>(&receivers[4]), 100});
    auto *error = static_cast<TestException *>(host::take_exception(ee));
    CHECK(error && error->text == "class Receiver does not implement interface Runnable");
    call_method(ee, caller, {0, 100});
    error = static_cast<TestException *>(host::take_exception(ee));
    CHECK(error && !std::strcmp(class_of(error)->name, "java/lang/NullPointerException"));
}

void run_tests(ExecEnv *ee) {
    bind_runtime();
    test_longs();
    test_powers();
    test_functions();
    test_failed_conversions();
    for (const std::vector<int> &keys : std::vector<std::vector<int>>{
             {}, {7}, {INT32_MIN, INT32_MAX}, {-5, 0, 3}, {-100, -1, 0, 1, 2, 50, 1 << 30}}) {
        test_switch(ee, keys);
    }
    test_copies();
    test_method_monitors(ee);
    test_x87_kept(ee);
    test_backpatching(ee);
    test_interfaces(ee);
    host::exit_machine(finish());
}

}  // namespace

int main() { host::run_first_thread(run_tests); }
