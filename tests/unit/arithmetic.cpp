// Random straight-line programs over ints and longs, compiled by the code sequences and run, against their
// meaning.
//
// Operands are locals, also the destination's own, and corner values as constants on either side. Locals die
// and come back to life, so registers are handed over, stored and displaced in every way. All processor
// models, with and without scheduling; the second pass never writes more than the first counted.

#include <random>

#include "operators.h"
#include "straight_code.h"
#include "unit.h"

constexpr int N_INTS = 8, N_LONGS = 4, N_LOCALS = N_INTS + 2 * N_LONGS;
constexpr int32_t INTS[] = {0,  1,  -1, 2,   -2,  3,    5,     7,         -6,        10,           31,
                            32, 33, 64, 255, 256, -128, 65535, INT32_MAX, INT32_MIN, INT32_MIN + 1};
constexpr int64_t LONGS[] = {0,           1,          -1,          2,
                             -5,          10,         63,          INT32_MAX,
                             INT32_MIN,   4000000000, 0x100000000, -0x100000001,
                             0x5DEECE66D, INT64_MAX,  INT64_MIN,   0x123456789ABCDEF};

struct State {
    int32_t ints[N_INTS];
    int64_t longs[N_LONGS];
};

enum Kind {
    INT2,
    INT1,
    INT_MOVE,
    INT_COMPARE,
    SELECT,
    LONG2,
    LONG_SHIFT,
    LONG1,
    LONG_MOVE,
    LONG_COMPARE,
    LONG_JUMP,
    I2L,
    L2I,
    N_KINDS
};

// Operands count ints from 0 and longs from 0; -1 - i is constant i.
struct Operation {
    Kind kind;
    int subop;  // or compare kind
    int dst;
    int src[4];
    bool dies[4];
    bool widened[4];  // the source of an operation on longs is an int
    bool low_alone;   // the result is an int, the low word of a long
};

static int32_t int_value(const State &s, int src) { return src < 0 ? INTS[-1 - src] : s.ints[src]; }
static int64_t long_value(const State &s, const Operation &o, int i) {
    const int src = o.src[i];
    return o.widened[i] ? int_value(s, src) : src < 0 ? LONGS[-1 - src] : s.longs[src];
}

// ================ Meaning

template <typename T>
static bool binary(int subop, T a, T b, T *result) {
    // the machine's handler for the trap is not there
    if ((subop == OP_DIV || subop == OP_REM) && sizeof(T) == 4 && a == std::numeric_limits<T>::min() &&
        b == -1)
        return false;
    return binary_operator(subop, a, b, result);
}

template <typename T>
static T unary(int subop, T a) {
    switch (subop) {
        case OP_I2Z:
            return a != 0;
        case OP_I2UB:
            return a & 0xFF;
        default:
            return unary_operator(subop, a);
    }
}

// False: the operation raises an exception.
static bool execute(State *s, const Operation &o) {
    const int *src = o.src;
    if (o.low_alone) {
        State longs = *s;
        Operation whole = o;
        whole.low_alone = false;
        whole.dst = 0;
        if (!execute(&longs, whole)) return false;
        s->ints[o.dst] = longs.longs[0];
        return true;
    }
    switch (o.kind) {
        case INT2:
            return binary(o.subop, int_value(*s, src[0]), int_value(*s, src[1]), &s->ints[o.dst]);
        case INT1:
            s->ints[o.dst] = unary(o.subop, int_value(*s, src[0]));
            break;
        case INT_MOVE:
            s->ints[o.dst] = int_value(*s, src[0]);
            break;
        case INT_COMPARE:
            s->ints[o.dst] = condition_holds(o.subop, int_value(*s, src[0]), int_value(*s, src[1]));
            break;
        case SELECT: {
            const bool holds = condition_holds(o.subop, int_value(*s, src[0]), int_value(*s, src[1]));
            s->ints[o.dst] = int_value(*s, src[holds ? 2 : 3]);
            break;
        }
        case LONG2:
            return binary(o.subop, long_value(*s, o, 0), long_value(*s, o, 1), &s->longs[o.dst]);
        case LONG_SHIFT:
            return binary<int64_t>(o.subop, long_value(*s, o, 0), int_value(*s, src[1]), &s->longs[o.dst]);
        case LONG1:
            s->longs[o.dst] = unary(o.subop, long_value(*s, o, 0));
            break;
        case LONG_MOVE:
            s->longs[o.dst] = long_value(*s, o, 0);
            break;
        case LONG_COMPARE:
            s->ints[o.dst] = compare_values(long_value(*s, o, 0), long_value(*s, o, 1), 0);
            break;
        case LONG_JUMP:
            s->ints[o.dst] = condition_holds(o.subop, long_value(*s, o, 0), long_value(*s, o, 1));
            break;
        case I2L:
            s->longs[o.dst] = int_value(*s, src[0]);
            break;
        default:
            s->ints[o.dst] = long_value(*s, o, 0);
    }
    return true;
}

// ================ Programs

static bool has_long_source(const Operation &o, int i) {
    const Kind kind = o.kind;
    if (o.widened[i]) return false;
    return kind == LONG2 || kind == LONG1 || kind == LONG_MOVE || kind == LONG_COMPARE || kind == LONG_JUMP ||
           kind == L2I || (kind == LONG_SHIFT && i == 0);
}
static bool has_long_result(const Operation &o) {
    const Kind kind = o.kind;
    if (o.low_alone) return false;
    return kind == LONG2 || kind == LONG_SHIFT || kind == LONG1 || kind == LONG_MOVE || kind == I2L;
}

struct Program {
    State start, end;
    bool int_lives[N_INTS], long_lives[N_LONGS];  // at the end
    std::vector<Operation> operations;

    explicit Program(int seed) {
        std::mt19937 random(seed);
        const auto pick = [&](int n) { return int(random() % n); };
        for (int32_t &i : start.ints)
            i = pick(2) ? INTS[pick(std::size(INTS))] : int32_t(random()) >> pick(32);
        for (int64_t &l : start.longs)
            l = pick(2) ? LONGS[pick(std::size(LONGS))]
                        : int64_t(uint64_t(random()) << 32 | random()) >> pick(64);
        end = start;
        std::fill_n(int_lives, N_INTS, true);
        std::fill_n(long_lives, N_LONGS, true);

        static const int int2[] = {OP_ADD, OP_SUB, OP_MUL, OP_AND, OP_OR,  OP_XOR, OP_MAX,
                                   OP_MIN, OP_DIV, OP_REM, OP_SHL, OP_SHR, OP_USHR};
        static const int int1[] = {OP_NEG, OP_I2B, OP_I2C, OP_I2S, OP_ABS, OP_NOT, OP_I2Z, OP_I2UB};
        static const int n_sources[N_KINDS] = {2, 1, 1, 2, 4, 2, 2, 1, 1, 2, 2, 1, 1};
        for (int n = 1 + pick(25); n > 0; --n) {
            Operation o{};
            o.kind = Kind(pick(N_KINDS));
            o.subop = o.kind == INT2         ? int2[pick(13)]
                      : o.kind == LONG2      ? int2[pick(10)]
                      : o.kind == LONG_SHIFT ? int2[10 + pick(3)]
                      : o.kind == INT1       ? int1[pick(8)]
                      : o.kind == LONG1      ? (pick(2) ? OP_NEG : OP_ABS)
                                             : JMP_EQ + pick(6);
            const bool is_long2 = o.kind == LONG2 || o.kind == LONG_JUMP;
            o.widened[0] = (is_long2 || o.kind == LONG_SHIFT) && pick(4) == 0;
            o.widened[1] = is_long2 && pick(4) == 0;
            o.low_alone = (o.kind == LONG2 || o.kind == LONG_SHIFT || o.kind == LONG1) && pick(4) == 0;
            o.dst = pick(has_long_result(o) ? N_LONGS : N_INTS);
            bool constants = true;
            for (int i = 0; i < n_sources[o.kind]; ++i) {
                const bool is_long = has_long_source(o, i);
                const bool *lives = is_long ? long_lives : int_lives;
                const int local = pick(is_long ? N_LONGS : N_INTS);
                o.src[i] =
                    lives[local] && pick(4) ? local : -1 - pick(is_long ? std::size(LONGS) : std::size(INTS));
                constants &= o.src[i] < 0;
            }
            if (constants && n_sources[o.kind] > 1) continue;  // folded by earlier passes
            State next = end;
            if (!execute(&next, o)) continue;
            end = next;
            // Of equal sources only the last one is marked as the last use.
            for (int i = n_sources[o.kind] - 1; i >= 0; --i) {
                if (o.src[i] < 0) continue;
                const bool is_long = has_long_source(o, i),
                           is_dst = is_long == has_long_result(o) && o.src[i] == o.dst;
                bool *lives = is_long ? long_lives : int_lives;
                if (!lives[o.src[i]] || !(is_dst || pick(3) == 0)) continue;
                o.dies[i] = true;
                lives[o.src[i]] = false;
            }
            (has_long_result(o) ? long_lives : int_lives)[o.dst] = true;
            operations.push_back(o);
        }
    }
};

// ================ Code

struct Compiler : StraightCode {
    dunit units[4];

    Compiler() : StraightCode(N_LOCALS, N_INTS) {}

    // Local of word 0 of each; a long's high word comes first.
    static int int_local(int i) { return i; }
    static int long_local(int i) { return N_INTS + 2 * i; }

    op_pair operand(const Operation &o, int i) {
        dunit &u = units[i] = {};
        if (o.dies[i]) u.u.tag |= TAG_LASTUSE;
        const int src = o.src[i];
        if (!has_long_source(o, i))
            return {src < 0 ? int_constant(INTS[-1 - src]) : local(int_local(src), &u), VACANT_OP};
        if (src >= 0) return {local(long_local(src) + 1, &u), local(long_local(src), &u)};
        const int64_t value = LONGS[-1 - src];
        return {int_constant(value), int_constant(value >> 32)};
    }
    static op_desc local(int index, const dunit *u) { return {OP_KIND_LOCAL, OP_TYPE_INT, 0, index, u}; }

    // dst = 1 when the condition that the flags show holds, else 0.
    void bind_condition(const op_desc &dst, int reg, int cond) {
        gen_setcc(ia, ireg_to_reg(reg), cond, SZ_BYTE);
        _assoc_int_oprnd(ia, dst, reg);
    }
    int zero() {
        const int reg = _alloc_int_reg(ia, RM_EAX | RM_EDX | RM_ECX | RM_EBX);
        gen_move_gr_i4(ia, ireg_to_reg(reg), 0);
        return reg;
    }

    void emit(const Operation &o) {
        static constexpr dunit no_mark{};
        op_pair src[4];
        for (int i = 0; i < 4; ++i) src[i] = operand(o, i);
        const op_desc dst = local(int_local(o.dst), &no_mark);
        const op_pair long_dst =
            o.low_alone ? op_pair{dst, VACANT_OP}
                        : op_pair{local(long_local(o.dst) + 1, &no_mark), local(long_local(o.dst), &no_mark)};
        switch (o.kind) {
            case INT2:
                gen_iop2(ia, o.subop, dst, src[0].low, src[1].low, &slot);
                break;
            case INT1:
                gen_iop1(ia, o.subop, &slot, dst, src[0].low);
                break;
            case INT_MOVE:
                gen_move_II(ia, dst, src[0].low, true);
                break;
            case INT_COMPARE: {
                const int reg = zero();
                gen_cmp_II(ia, src[0].low, src[1].low, &slot, true);
                bind_condition(dst, reg, o.subop);
                break;
            }
            case SELECT:
                record.index = o.subop;
                gen_cmove_II(ia, dst, src[0].low, src[1].low, src[2].low, src[3].low, &slot);
                break;
            case LONG2:
                gen_long_op2(ia, o.subop, long_dst, src[0], src[1], &slot);
                break;
            case LONG_SHIFT:
                gen_long_shift(ia, o.subop, long_dst, src[0], src[1].low, &slot);
                break;
            case LONG1:
                gen_long_op1(ia, o.subop, long_dst, src[0], &slot);
                break;
            case LONG_MOVE:
                gen_move_LL(ia, long_dst, src[0]);
                break;
            case LONG_COMPARE:
                gen_long_compare(ia, dst, src[0], src[1]);
                break;
            case LONG_JUMP: {
                const int reg = zero();
                bind_condition(dst, reg, gen_long_compare_jump(ia, o.subop, src[0], src[1], &slot));
                break;
            }
            case I2L:
                gen_i2l(ia, long_dst, src[0].low);
                break;
            default:
                gen_l2i(ia, dst, src[0]);
        }
        CHECK(ia->curr_int_reg_status.hot == 0);
    }

    bool runs_right(const Program &program, int processor, bool scheduled) {
        State state = program.start;
        run(&state, processor, scheduled, [&] {
            for (const Operation &o : program.operations) emit(o);
        });
        bool same = true;
        for (int i = 0; i < N_INTS; ++i)
            same &= !program.int_lives[i] || state.ints[i] == program.end.ints[i];
        for (int i = 0; i < N_LONGS; ++i)
            same &= !program.long_lives[i] || state.longs[i] == program.end.longs[i];
        return same;
    }
};

// The bytes of an operation whose sources are in registers; only the second one dies.
static int length_of(Compiler &compiler, Kind kind, int subop) {
    State state{};
    int length = 0;
    compiler.run(&state, PENTIUM_PRO, false, [&] {
        for (int i : {0, 1}) compiler.emit({kind == INT2 ? INT1 : LONG1, OP_NEG, i, {i}, {true}, {}, false});
        const uint8_t *start = compiler.ia->CP;
        compiler.emit({kind, subop, 2, {0, 1}, {false, true}, {}, false});
        length = compiler.ia->CP - start;
    });
    return length;
}

int main(int argc, char **argv) {
    Compiler compiler;
    // The result takes the place of the source that dies, so nothing is copied.
    CHECK(length_of(compiler, INT2, OP_AND) == 2 && length_of(compiler, LONG2, OP_ADD) == 4);
    const int first = argc > 1 ? std::atoi(argv[1]) : 0, last = argc > 2 ? std::atoi(argv[2]) : first + 1500;
    for (int seed = first; seed < last; ++seed) {
        const Program program(seed);
        for (int processor : {I486, PENTIUM, PENTIUM_PRO}) {
            for (bool scheduled : {false, true}) {
                if (!CHECK(compiler.runs_right(program, processor, scheduled)))
                    std::fprintf(stderr, "    seed %d, processor %d, scheduled %d\n", seed, processor,
                                 scheduled);
            }
        }
    }
    return finish();
}
