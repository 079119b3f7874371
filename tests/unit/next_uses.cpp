// How far the next use of each local is, and whether a call comes before it.

#include "pass_rows.h"
#include "quads/live/live_locals.h"

// Of each operation its local operands, the result first: the local, the distance to where it is named next
// ("-": never), and "c" where a call comes first. (II)I: the parameters lie in the two locals behind the
// stack's slots.
struct Row {
    const char *what, *code, *operands;
};

static const Row rows[] = {
    {"one after the other", "iload_0 iload_1 iadd ireturn",
     "10:2; 11:2; 8:2 10:-; 9:1 11:-; 8:1 9:- 8:1; 8:-"},
    {"where ways part, the mean of both",
     "iload_0 ifeq 0 7 iload_1 iload_1 iadd ireturn iconst_3 iload_1 iadd ireturn",
     "10:2; 11:3; 8:1 10:-; 8:- | 8:2 11:1; 9:1 11:-; 8:1 9:- 8:1; 8:- | 8:2; 9:1 11:-; 8:1 9:- 8:1; 8:-"},
    {"a call comes first", "iload_0 iload_1 i2l iload_1 i2l ldiv l2i iadd iload_0 iadd ireturn",
     "13:2; 14:2; 8:7c 13:8c; 9:1 14:2; 9:3 9:3; 11:1 14:-; 11:1 11:1; 9:1 11:- 9:1c; 9:1 9:-; 8:2 9:- 8:2; "
     "9:1 13:-; 8:1 9:- 8:1; 8:-"},
};

static std::string text_of_operand(const dunit *operand) {
    if (!is_local_dunit(operand)) return "";
    const std::string distance = operand->next_use == MEANTIME_FAR ? "-" : std::to_string(operand->next_use);
    return " " + std::to_string(data_dunit(operand)) + ":" + distance +
           (operand->u.tag & TAG_CALLDOM ? "c" : "");
}

static std::string text_of_operands(const methodinformation *minfo) {
    std::string text;
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        if (bb->n_code == 0) continue;
        if (!text.empty()) text += " |";
        for (int i = 0; i < bb->n_code; ++i) {
            std::string operation;
            for_each_operand_backward(
                bb->code[i], [&](const dunit *operand, bool) { operation += text_of_operand(operand); });
            if (!operation.empty()) text += (i ? ";" : "") + operation;
        }
    }
    return text.substr(text.find_first_not_of(' '));
}

static int test(ExecEnv *ee) {
    for (const Row &row : rows) {
        std::vector<uint8_t> code = assemble(row.code);
        std::vector<exceptiontable> handlers;
        bytecode_method mb(code, handlers, ee);
        mb.nlocals = mb.maxstack = 8;
        test_compile compile(&mb, ee);
        methodinformation *minfo = &compile.minfo;
        CHECK_CASE(JITTraverseNativeCode(minfo, ee, 0), row.what);
        make_quadruples(minfo);
        dfq_attr dfq{};
        minfo->method_attrib &= ~(MATTR_NO_LIVEVAR | MATTR_NO_MEANTIME);
        dataflow_Q_livevar(minfo, &dfq);
        dataflow_Q_meantime(minfo, &dfq);
        dataflow_Q_calldom(minfo, &dfq);
        const std::string actual = text_of_operands(minfo);
        CHECK_CASE(actual == row.operands,
                   (std::string(row.what) + ": " + actual + "\n" + text_of_operations(minfo)).c_str());
    }
    return finish();
}

int main() { run_in_machine<test>(); }
