// Random straight-line programs over floats and doubles, and conversions, compiled by the code sequences and
// run, against their meaning to the last bit.
//
// Operands are locals, also the destination's own, and corner values as constants on either side. None, some
// or most of the floating-point locals are kept on the x87 stack. Some programs stand in a try region, where
// every value must have reached memory. Results beyond the range of their type, where compiled code may
// differ, are kept out.

#include <cmath>
#include <cstring>
#include <random>

#include "operators.h"
#include "straight_code.h"

constexpr int N_INTS = 4, N_LONGS = 3, N_FLOATS = 6, N_DOUBLES = 5;

struct State {
    int32_t ints[N_INTS];
    float floats[N_FLOATS];
    int64_t longs[N_LONGS];
    double doubles[N_DOUBLES];
};
constexpr int FIRST_LONG = N_INTS + N_FLOATS, FIRST_DOUBLE = FIRST_LONG + 2 * N_LONGS;
constexpr int N_LOCALS = FIRST_DOUBLE + 2 * N_DOUBLES;
static_assert(FIRST_LONG % 2 == 0 && sizeof(State) == 4 * N_LOCALS);

constexpr double INF = std::numeric_limits<double>::infinity(),
                 NAN_ = std::numeric_limits<double>::quiet_NaN();
// The first ones are the constants that instructions have.
const double VALUES[] = {0,
                         1,
                         2,
                         -0.0,
                         -1,
                         0.1,
                         -3.7,
                         1.5,
                         16777217,
                         33554435,
                         2147483647,
                         -2147483648.0,
                         2147483648.5,
                         -2147483649.0,
                         0.5,
                         -0.49999999999999994,
                         9007199254740991,
                         9.223372036854775e18,
                         -9.223372036854775e18,
                         9.3e18,
                         -9.3e18,
                         1e30,
                         -3e-20,
                         INF,
                         -INF,
                         NAN_};
constexpr int N_VALUES = std::size(VALUES), N_SMALL = 2;
const int32_t INTS[] = {0, 1, 2, -1, 7, 16777217, -33554435, 0x7FFFFF41, INT32_MAX, INT32_MIN};
const int64_t LONGS[] = {0,         1,         -1,        (1LL << 53) + 1,      (1LL << 54) + 3,
                         INT64_MAX, INT64_MIN, 1LL << 62, 0x7FFFFFBFFFFFFFFFLL, (1LL << 60) + 129};

enum Type { INT, FLOAT, LONG, DOUBLE };

struct Operation {
    enum Kind { BINARY, UNARY, MOVE, COMPARE, JUMP, CONVERT, N_KINDS } kind;
    int subop;  // or compare kind
    int unordered;
    Type type, dst_type;  // of the sources
    int dst, src[2];      // local of its type; -1 - i: constant i
    bool dies[2];
};

// ================ Meaning

template <typename T>
T value(const State &s, int src);
template <>
int32_t value(const State &s, int src) {
    return src < 0 ? INTS[-1 - src] : s.ints[src];
}
template <>
int64_t value(const State &s, int src) {
    return src < 0 ? LONGS[-1 - src] : s.longs[src];
}
template <>
float value(const State &s, int src) {
    return src < 0 ? VALUES[-1 - src] : s.floats[src];
}
template <>
double value(const State &s, int src) {
    return src < 0 ? VALUES[-1 - src] : s.doubles[src];
}

void store(State *s, int dst, int32_t value) { s->ints[dst] = value; }
void store(State *s, int dst, int64_t value) { s->longs[dst] = value; }
void store(State *s, int dst, float value) { s->floats[dst] = value; }
void store(State *s, int dst, double value) { s->doubles[dst] = value; }

template <typename T>
bool is_normal(T a) {
    return a == 0 || std::isnan(a) || std::isinf(a) || std::fabs(a) >= std::numeric_limits<T>::min();
}

// False: the result lies beyond the type's range.
template <typename T>
bool compute(State *s, const Operation &o) {
    const T a = value<T>(*s, o.src[0]);
    if (o.kind == Operation::MOVE) return store(s, o.dst, a), true;
    if (o.kind == Operation::UNARY) {
        const T result = unary_operator(o.subop, a);
        store(s, o.dst, result);
        return is_normal(result) && (std::isinf(a) || !std::isinf(result) || o.subop == OP_LOG);
    }
    const T b = value<T>(*s, o.src[1]);
    if (o.kind == Operation::COMPARE || o.kind == Operation::JUMP) {
        const int order = compare_values(a, b, o.unordered == JMP_LT ? -1 : 1);
        store(s, o.dst, o.kind == Operation::JUMP ? int(condition_holds(o.subop, order, 0)) : order);
        return true;
    }
    T result;
    binary_operator(o.subop, a, b, &result);
    store(s, o.dst, result);
    const bool may_vanish = o.subop == OP_MUL || o.subop == OP_DIV || o.subop == OP_POW;
    if (may_vanish && result == 0 && a != 0 && b != 0 && !std::isinf(a) && !std::isinf(b)) return false;
    const bool may_overflow = !std::isinf(a) && !std::isinf(b) && !(o.subop == OP_DIV && b == 0);
    return is_normal(result) && !(std::isinf(result) && may_overflow);
}

template <typename From>
bool convert(State *s, const Operation &o) {
    const From a = value<From>(*s, o.src[0]);
    if constexpr (std::is_integral_v<From>) {
        o.dst_type == FLOAT ? store(s, o.dst, static_cast<float>(a))
                            : store(s, o.dst, static_cast<double>(a));
    } else if (o.dst_type == INT) {
        store(s, o.dst, to_integer<int32_t>(a));
    } else if (o.dst_type == LONG) {
        store(s, o.dst, to_integer<int64_t>(a));
    } else if (o.dst_type == FLOAT) {
        const float result = a;
        store(s, o.dst, result);
        return is_normal(result) && std::isinf(result) == std::isinf(a) && (result != 0) == (a != 0);
    } else {
        store(s, o.dst, static_cast<double>(a));
    }
    return true;
}

bool execute(State *s, const Operation &o) {
    if (o.kind != Operation::CONVERT) return o.type == FLOAT ? compute<float>(s, o) : compute<double>(s, o);
    return o.type == INT     ? convert<int32_t>(s, o)
           : o.type == LONG  ? convert<int64_t>(s, o)
           : o.type == FLOAT ? convert<float>(s, o)
                             : convert<double>(s, o);
}

// ================ Programs

struct Program {
    State start, end;
    bool lives[4][6];  // at the end, by type
    std::vector<Operation> operations;

    explicit Program(int seed) {
        std::mt19937 random(seed);
        const auto pick = [&](int n) { return int(random() % n); };
        for (int32_t &i : start.ints)
            i = pick(2) ? INTS[pick(std::size(INTS))] : int32_t(random()) >> pick(32);
        for (int64_t &l : start.longs)
            l = pick(2) ? LONGS[pick(std::size(LONGS))]
                        : int64_t(uint64_t(random()) << 32 | random()) >> pick(64);
        const auto number = [&] {
            return pick(2) ? VALUES[pick(N_VALUES)]
                           : std::ldexp(int32_t(random()) + random() * 0x1p-32, pick(60) - 50);
        };
        for (float &f : start.floats) f = number();
        for (double &d : start.doubles) d = number();
        end = start;
        std::memset(lives, true, sizeof lives);

        static const int counts[] = {N_INTS, N_FLOATS, N_LONGS, N_DOUBLES};
        static const int n_constants[] = {std::size(INTS), N_VALUES, std::size(LONGS), N_VALUES};
        static const int binary[] = {OP_ADD, OP_SUB, OP_MUL, OP_DIV, OP_REM, OP_POW};
        static const int unary[] = {OP_NEG, OP_ABS, OP_SQRT, OP_RINT, OP_SIN,
                                    OP_COS, OP_TAN, OP_EXP,  OP_LOG,  OP_ROUND};
        for (int n = 1 + pick(20); n > 0; --n) {
            Operation o{};
            o.kind = Operation::Kind(pick(Operation::N_KINDS));
            o.type = o.dst_type = pick(2) ? FLOAT : DOUBLE;
            int n_sources = 2;
            switch (o.kind) {
                case Operation::BINARY:
                    o.subop = binary[pick(o.type == DOUBLE ? 6 : 5)];
                    break;
                case Operation::UNARY:
                    o.subop = unary[pick(o.type == DOUBLE ? std::size(unary) : 2)];
                    n_sources = 1;
                    break;
                case Operation::MOVE:
                    n_sources = 1;
                    break;
                case Operation::CONVERT:
                    n_sources = 1;
                    o.type = Type(pick(4));
                    do o.dst_type = Type(pick(4));
                    while (o.dst_type == o.type || (o.type + o.dst_type == INT + LONG));
                    break;
                default:
                    o.subop = JMP_EQ + pick(6);
                    o.unordered = pick(2) ? JMP_LT : JMP_GT;
                    o.dst_type = INT;
            }
            o.dst = pick(counts[o.dst_type]);
            for (int i = 0; i < n_sources; ++i) {
                const int local = pick(counts[o.type]);
                o.src[i] = lives[o.type][local] && pick(4) ? local : -1 - pick(n_constants[o.type]);
            }
            State next = end;
            if (!execute(&next, o)) continue;
            end = next;
            // Of equal sources only the last one is marked as the last use.
            for (int i = n_sources - 1; i >= 0; --i) {
                if (o.src[i] < 0 || !lives[o.type][o.src[i]]) continue;
                if ((o.type == o.dst_type && o.src[i] == o.dst) || pick(3)) continue;
                o.dies[i] = true;
                lives[o.type][o.src[i]] = false;
            }
            lives[o.dst_type][o.dst] = true;
            operations.push_back(o);
        }
    }

    template <typename T>
    bool agree(Type type, const T *expected, const T *actual, int n) const {
        for (int i = 0; i < n; ++i) {
            const bool both_nan = expected[i] != expected[i] && actual[i] != actual[i];
            if (lives[type][i] && !both_nan && std::memcmp(expected + i, actual + i, sizeof(T))) return false;
        }
        return true;
    }
    bool is_end(const State &s) const {
        return agree(INT, end.ints, s.ints, N_INTS) && agree(FLOAT, end.floats, s.floats, N_FLOATS) &&
               agree(LONG, end.longs, s.longs, N_LONGS) && agree(DOUBLE, end.doubles, s.doubles, N_DOUBLES);
    }
};

// ================ Code

// reg, which is 0, becomes 1 where the branch is taken; equality of floats takes two jumps.
void set_if(inst_attr *ia, int reg, int cond) {
    if (cond != JMP_FEQ && cond != JMP_FNE) {
        gen_setcc(ia, reg, cond, SZ_BYTE);
        return;
    }
    UnscheduledCode here(ia);
    const bool equal = cond == JMP_FEQ;
    const ForwardJump unordered = gen_jcc_forward(ia, JMP_B);
    const ForwardJump not_taken = gen_jcc_forward(ia, equal ? JMP_NE : JMP_EQ);
    if (!equal) gen_land_here(ia, unordered);
    _gen_move_gr_i4(ia, reg, 1);
    gen_land_here(ia, not_taken);
    if (equal) gen_land_here(ia, unordered);
}

struct Compiler : StraightCode {
    dunit units[2];

    Compiler() : StraightCode(N_LOCALS, FIRST_LONG) {}

    static op_desc local(Type type, int i, const dunit *u) {
        static const int first[] = {0, N_INTS, FIRST_LONG, FIRST_DOUBLE};
        static const char letters[] = {OP_TYPE_INT, OP_TYPE_FLOAT, OP_TYPE_INT, OP_TYPE_DOUBLE};
        return {OP_KIND_LOCAL, letters[type], 0, first[type] + (type >= LONG ? 2 * i : i), u};
    }
    static op_pair pair(Type type, int i, const dunit *u) {
        op_pair p = {local(type, i, u), VACANT_OP};
        if (type != LONG) return p;
        p.high = p.low;
        ++p.low.value;
        return p;
    }
    static op_desc constant(Type type, int i) {
        static float floats[N_VALUES];
        for (int k = 0; k < N_VALUES; ++k) floats[k] = VALUES[k];
        const char letter = type == FLOAT ? OP_TYPE_FLOAT : OP_TYPE_DOUBLE;
        if (i < N_SMALL + (type == FLOAT)) return {OP_KIND_CONST, letter, 0, i, nullptr};
        const void *address = type == FLOAT ? static_cast<const void *>(floats + i) : VALUES + i;
        const OpKind kind = i % 2 ? OP_KIND_CONST_ADDR : OP_KIND_CONST_TABLE;
        return {kind, letter, 0, reinterpret_cast<int32_t>(address), nullptr};
    }
    op_pair source(const Operation &o, int i) {
        units[i] = {};
        if (o.dies[i]) units[i].u.tag |= TAG_LASTUSE;
        if (o.src[i] >= 0) return pair(o.type, o.src[i], &units[i]);
        const int k = -1 - o.src[i];
        if (o.type == INT) return {int_constant(INTS[k]), VACANT_OP};
        if (o.type == LONG) return {int_constant(LONGS[k]), int_constant(LONGS[k] >> 32)};
        return {constant(o.type, k), VACANT_OP};
    }

    void emit(const Operation &o) {
        static constexpr dunit no_mark{};
        const op_pair dst = pair(o.dst_type, o.dst, &no_mark);
        const op_pair src1 = source(o, 0), src2 = source(o, 1);
        switch (o.kind) {
            case Operation::BINARY:
                gen_fop2(ia, o.subop, dst.low, src1.low, src2.low, &slot);
                break;
            case Operation::UNARY:
                gen_fop1(ia, o.subop, dst.low, src1.low, &slot);
                break;
            case Operation::MOVE:
                gen_fmove(ia, dst.low, src1.low, &slot);
                break;
            case Operation::COMPARE:
                gen_fcmp2(ia, o.unordered, dst.low, src1.low, src2.low, &slot);
                break;
            case Operation::JUMP: {
                const int reg = _alloc_int_reg(ia, RM_EDX | RM_ECX | RM_EBX);
                gen_move_gr_i4(ia, ireg_to_reg(reg), 0);
                const int cond = gen_fcmp2_jmp(ia, o.unordered, o.subop, src1.low, src2.low, &slot);
                set_if(ia, ireg_to_reg(reg), cond);
                _assoc_int_oprnd(ia, dst.low, reg);
                break;
            }
            default:
                if (o.type == INT)
                    gen_i2fd(ia, dst.low, src1.low, &slot);
                else if (o.type == LONG)
                    gen_l2fd(ia, dst.low, src1, &slot);
                else if (o.dst_type == INT)
                    gen_f2i(ia, dst.low, src1.low, &slot);
                else if (o.dst_type == LONG)
                    gen_f2l(ia, dst, src1.low, &slot);
                else
                    gen_fmove(ia, dst.low, src1.low, &slot);
        }
        CHECK(ia->curr_int_reg_status.hot == 0 && ia->curr_fp_reg_status.hot == 0);
    }

    // The first floats and doubles, in turn, lie at the bottom of the stack.
    void keep_on_stack(int n) {
        for (int i = 0; i < n; ++i) {
            const op_desc op = local(i % 2 ? DOUBLE : FLOAT, i / 2, nullptr);
            const int top = get_wt_fp_oprnd(ia, op);
            _assoc_fp_oprnd(ia, op, top);
        }
        ia->N_FP_CACHE_REG = n;
    }

    bool runs_right(const Program &program, int processor, bool scheduled, int n_on_stack, bool in_try) {
        blocks[1].attr = in_try ? uint32_t{BBATTR_WITHIN_TRY_RANGE} : 0;
        State state = program.start;
        run(&state, processor, scheduled, [&] {
            keep_on_stack(n_on_stack);
            for (const Operation &o : program.operations) {
                emit(o);
                CHECK(!in_try || !ia->curr_fp_reg_status.dirty);
            }
        });
        return program.is_end(state);
    }
};

int main(int argc, char **argv) {
    Compiler compiler;
    const int first = argc > 1 ? std::atoi(argv[1]) : 0, last = argc > 2 ? std::atoi(argv[2]) : first + 1000;
    for (int seed = first; seed < last; ++seed) {
        const Program program(seed);
        for (int processor : {PENTIUM, PENTIUM_PRO}) {
            for (bool scheduled : {false, true}) {
                for (int n_on_stack : {0, 1, 5}) {
                    if (!CHECK(compiler.runs_right(program, processor, scheduled, n_on_stack, seed % 4 == 0)))
                        std::fprintf(stderr, "    seed %d, processor %d, scheduled %d, on stack %d\n", seed,
                                     processor, scheduled, n_on_stack);
                }
            }
        }
    }
    return finish();
}
