// dup and swap on two operand stacks do what they do on Java's one.
//
// Every combination of types that the instructions allow is played on labelled words.

#include "java_machine.h"
#include "quads/form/transform.h"
#include "unit.h"

namespace {

struct Value {
    int kind;
    int label;
};
using Values = std::vector<Value>;

// The labels on the integer (0) or floating-point (1) stack, slot by slot.
std::vector<int> slots(const Values &values, bool fp) {
    std::vector<int> labels;
    for (const Value &value : values) {
        if ((value.kind == DUP_FLOAT || value.kind == DUP_DOUBLE) != fp) continue;
        labels.push_back(value.label);
        if (value.kind == DUP_LONG) labels.push_back(value.label + 100);
    }
    return labels;
}

const std::vector<Values> singles = {{{DUP_INT, 0}}, {{DUP_FLOAT, 0}}, {{DUP_REF, 0}}};

std::vector<Values> two_words() {
    std::vector<Values> groups = {{{DUP_LONG, 0}}, {{DUP_DOUBLE, 0}}};
    for (const Values &lower : singles)
        for (const Values &upper : singles) groups.push_back({lower[0], upper[0]});
    return groups;
}

int kinds(const Values &group) {
    if (group.empty()) return 0;
    if (group.size() == 2) return group[0].kind << 4 | group[1].kind;
    const bool wide = group[0].kind == DUP_LONG || group[0].kind == DUP_DOUBLE;
    return wide ? group[0].kind << 4 | group[0].kind : group[0].kind;
}

void play(test_compile &compile, int opcode, Values under, Values copied) {
    for (size_t i = 0; i < under.size(); i++) under[i].label = 10 + i;
    for (size_t i = 0; i < copied.size(); i++) copied[i].label = 20 + i;
    const Value below[] = {{DUP_INT, 1}, {DUP_DOUBLE, 2}};
    Values before(below, below + 2), after = before;
    for (const Values *group : {&under, &copied}) before.insert(before.end(), group->begin(), group->end());
    if (opcode == OPC_SWAP) {
        after.insert(after.end(), {copied[1], copied[0]});
    } else {
        for (const Values *group : {&copied, &under, &copied})
            after.insert(after.end(), group->begin(), group->end());
    }

    bbattribute bb{};
    cattr c{};
    Set_OPC(&c, opcode);
    c.op1 = kinds(under) << 24 | kinds(copied) << 16;
    if (opcode != OPC_SWAP)
        c.op1 |= (slots(before, true).size() - 1) << 8 | (slots(before, false).size() - 1);
    std::vector<int> stacks[2];
    for (bool fp : {false, true}) stacks[fp] = slots(before, fp);
    c.int_stack_top_in = stacks[0].size() - 1;
    c.fp_stack_top_in = stacks[1].size() - 1;
    Expansion x{&compile.minfo, &bb, &c, wmem_new<cattr *>(compile.minfo.wsid, 32), 0, 32};
    char name[40];
    std::snprintf(name, sizeof name, "%s %08x", opc_name_table[opcode], c.op1);
    CHECK_CASE(expand_shuffle(x) == 0, name);

    for (std::vector<int> &stack : stacks) stack.resize(20);
    for (int i = 0; i < x.n; i++) {
        const cattr *move = x.code[i];
        const int opc = Get_OPC(move), to = GET_DEST(move), from = GET_SRC1(move);
        if (Is_nop_cattr(move)) continue;
        std::vector<int> &stack = stacks[opc == OPC_FMOVE || opc == OPC_DMOVE];
        const int upper = stack[from + 1];  // both words are read before one is written
        stack[to] = stack[from];
        if (opc == OPC_LMOVE) stack[to + 1] = upper;
    }
    for (bool fp : {false, true}) {
        const std::vector<int> expected = slots(after, fp);
        stacks[fp].resize(expected.size());
        CHECK_CASE(stacks[fp] == expected, name);
    }
}

int test(ExecEnv *ee) {
    test_compile compile(host::class_Object->methods, ee);
    const Values none;
    for (const Values &copied : singles) {
        play(compile, OPC_DUP, none, copied);
        for (const Values &under : singles) play(compile, OPC_DUPX1, under, copied);
        for (const Values &under : two_words()) play(compile, OPC_DUPX2, under, copied);
        for (const Values &upper : singles) play(compile, OPC_SWAP, none, {copied[0], upper[0]});
    }
    for (const Values &copied : two_words()) {
        play(compile, OPC_DUP2, none, copied);
        for (const Values &under : singles) play(compile, OPC_DUP2X1, under, copied);
        for (const Values &under : two_words()) play(compile, OPC_DUP2X2, under, copied);
    }
    return finish();
}

}  // namespace

int main() { run_in_machine<test>(); }
