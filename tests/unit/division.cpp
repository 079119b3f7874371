// Quotients, remainders and products of ints by constants: the code sequences against C++.
//
// Every divisor meets the dividends at which a reciprocal that is a little too small or too large would show:
// both neighbours of its multiples, near 0 and at the ends of the range.

#include "operators.h"
#include "straight_code.h"
#include "unit.h"

constexpr int N_LOCALS = 2;  // operand, result
struct Words {
    int32_t operand, result;
};

static std::vector<int32_t> constants() {
    std::vector<int32_t> all;
    for (int i = 0; i <= 130; ++i) all.push_back(i);
    for (int power = 7; power < 32; ++power)
        for (int i = -2; i <= 2; ++i) all.push_back((1u << power) + i);
    for (int i : {641, 1000, 3600, 10000, 60000, 86400, 100000, 1000000, 10000000, 1000000007, 1431655765,
                  1431655766})
        all.push_back(i);
    for (int i = all.size() - 1; i >= 0; --i) all.push_back(-uint32_t(all[i]));
    return all;
}

static std::vector<int32_t> operands(int32_t constant) {
    std::vector<int32_t> all;
    const int64_t size = constant ? std::abs(int64_t(constant)) : 1;
    for (int64_t n : {int64_t(0), int64_t(1), int64_t(2), int64_t(7), INT32_MAX / size / 2,
                      INT32_MAX / size - 1, INT32_MAX / size, INT32_MAX / size + 1})
        for (int i = -1; i <= 1; ++i)
            for (int sign : {1, -1}) all.push_back(sign * (n * size + i));
    for (int32_t n : {INT32_MIN, INT32_MIN + 1, INT32_MAX, INT32_MAX - 1, 0x55555555, 0x2AAAAAAB})
        all.push_back(n);
    return all;
}

struct Case {
    int subop;
    bool not_negative;  // the operand is known to be
    bool dies;          // the operand gives its register
    bool in_place;      // the result is the operand's local
};

int main() {
    StraightCode code(N_LOCALS, N_LOCALS);
    const auto emit = [&](const Case &c, int32_t constant) {
        dunit source{}, result{};
        if (c.dies || c.in_place) source.u.tag |= TAG_LASTUSE;
        code.record.attr = c.not_negative ? uint32_t{CATTR_NOT_NEGATIVE} : 0;
        const op_desc x = {OP_KIND_LOCAL, OP_TYPE_INT, 0, 0, &source};
        gen_iop2(code.ia, c.subop, {OP_KIND_LOCAL, OP_TYPE_INT, 0, !c.in_place, &result}, x,
                 int_constant(constant), &code.slot);
        CHECK(code.ia->curr_int_reg_status.hot == 0);
    };
    for (int subop : {OP_DIV, OP_REM, OP_MUL}) {
        for (int form = 0; form < 6; ++form) {
            const Case c = {subop, form >= 3, form % 3 == 1, form % 3 == 2};
            for (int32_t constant : constants()) {
                if (constant == 0 && subop != OP_MUL) continue;
                for (int processor : {I486, PENTIUM_PRO}) {
                    Words words{};
                    code.run(&words, processor, true, [&] { emit(c, constant); });
                    for (int32_t operand : operands(constant)) {
                        if (c.not_negative && operand < 0) continue;
                        words = {operand, 0};
                        reinterpret_cast<void (*)(void *)>(code.c.code)(&words);
                        int32_t expected = 0;
                        binary_operator(subop, operand, constant, &expected);
                        if (!CHECK((c.in_place ? words.operand : words.result) == expected))
                            std::fprintf(stderr, "    %d %s %d, form %d, processor %d\n", operand,
                                         subop_name_table[subop], constant, form, processor);
                    }
                }
            }
        }
    }
    return finish();
}
