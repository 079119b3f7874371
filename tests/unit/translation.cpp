// From instructions to operations: what each becomes, and which idioms are folded or left alone.

#include <sstream>

#include "bytecode/bytecode.h"
#include "dump/dump.h"
#include "ir/bytecodes.h"
#include "java_machine.h"
#include "trace/assert.h"
#include "unit.h"

namespace {

struct Row {
    const char *what;
    std::vector<uint8_t> code;
    const char *operations;
};

const Row rows[] = {
    {"division by a constant 0",
     {opc_iconst_5, opc_iconst_0, opc_idiv, opc_ireturn},
     "iconst 5; iconst 0; iop2-div; ireturn"},
    {"division of constants", {opc_bipush, 6, opc_iconst_3, opc_idiv, opc_ireturn}, "iconst 2; ireturn"},
    {"remainder of constants", {opc_bipush, 0xF9, opc_iconst_3, opc_irem, opc_ireturn}, "iconst -1; ireturn"},
    {"constants are folded again, up to the smallest int",
     {opc_sipush, 0x40, 0, opc_sipush, 0x40, 0, opc_imul, opc_bipush, 8, opc_imul, opc_iconst_m1, opc_idiv,
      opc_ireturn},
     "iconst -2147483648; iconst -1; iop2-div; ireturn"},
    {"shift of constants",
     {opc_iconst_2, opc_iconst_3, opc_ishl, opc_ireturn},
     "iconst 2; iconst 3; iop2-shl; ireturn"},
    {"local minus constant",
     {opc_iload_1, opc_iconst_1, opc_isub, opc_istore_1, opc_iload_1, opc_ireturn},
     "iinc 1 -1; iload 1; ireturn"},
    {"the long form of a short store",
     {opc_iload_1, opc_iconst_1, opc_isub, opc_istore, 1, opc_iload_1, opc_ireturn},
     "iload 1; iconst 1; iop2-sub; istore 1; iload 1; ireturn"},
    {"constant plus local",
     {opc_iconst_1, opc_iload, 5, opc_iadd, opc_istore, 5, opc_iload_1, opc_ireturn},
     "iinc 5 1; iload 1; ireturn"},
    {"constant minus local",
     {opc_iconst_1, opc_iload_1, opc_isub, opc_istore_1, opc_iload_1, opc_ireturn},
     "iconst 1; iload 1; iop2-sub; istore 1; iload 1; ireturn"},
    {"store to another local",
     {opc_iload, 5, opc_iconst_1, opc_iadd, opc_istore, 6, opc_iload_1, opc_ireturn},
     "iload 5; iconst 1; iop2-add; istore 6; iload 1; ireturn"},
    {"a constant whose negative does not fit",
     {opc_iload_1, opc_sipush, 0x80, 0, opc_isub, opc_istore_1, opc_iload_1, opc_ireturn},
     "iload 1; iconst -32768; iop2-sub; istore 1; iload 1; ireturn"},
    {"the smallest constant that fits",
     {opc_sipush, 0x80, 0, opc_iload_1, opc_iadd, opc_istore_1, opc_iload_1, opc_ireturn},
     "iinc 1 -32768; iload 1; ireturn"},
    {"a store that is jumped to",
     {opc_iconst_3, opc_iload_0, opc_ifeq, 0, 7, opc_pop, opc_iload_1, opc_iconst_1, opc_iadd, opc_istore_1,
      opc_iload_1, opc_ireturn},
     "iconst 3; iload 0; ificmp1-eq 3; POP; iload 1; iconst 1; iop2-add; istore 1; iload 1; ireturn"},
    {"dup of a local", {opc_iload_0, opc_dup, opc_imul, opc_ireturn}, "iload 0; iload 0; iop2-mul; ireturn"},
    {"dup of a result",
     {opc_iload_0, opc_ineg, opc_dup, opc_imul, opc_ireturn},
     "iload 0; iop1-neg (X); DUP; iop2-mul; ireturn"},
    {"the only jsr becomes a jump, its ret as well",
     {opc_jsr, 0, 5, opc_iload_0, opc_ireturn, opc_astore_2, opc_iinc, 0, 1, opc_ret, 2},
     "goto 3 (stack_base_bb=0); iload 0; ireturn; nop; iinc 0 1; goto 2 (stack_base_bb=0)"},
    {"a jump to the first instruction makes an empty block before it",
     {opc_iinc, 0, 0xFD, opc_iload_0, opc_ifgt, 0xFF, 0xFC, opc_iload_0, opc_ireturn},
     "nop; iinc 0 -3; iload 0; ificmp1-gt 2; iload 0; ireturn"},
    {"small floating-point constants",
     {opc_fconst_2, opc_f2i, opc_dconst_1, opc_d2l, opc_l2i, opc_iadd, opc_ireturn},
     "FCONST 2.0; f2i; DCONST 1.0; d2l; L2I; iop2-add; ireturn"},
    {"wide operands",
     {opc_wide, opc_iinc, 0, 6, 0xFE, 0x0C, opc_wide, opc_iload, 0, 6, opc_ireturn},
     "iinc 6 -500; iload 6; ireturn"},
    {"quick forms",
     {opc_aload_0_quick, opc_nonnull_quick, opc_iload_1, opc_ifne_quick_nottaken, 0, 4, opc_nop, opc_iconst_0,
      opc_ireturn},
     "aload 0; popn 1 c; iload 1; ificmp1-ne 3; nop; iconst 0; ireturn"},
};

// The operations of all blocks, their columns closed up.
std::string operations_of(const methodinformation *minfo) {
    char *text = nullptr;
    size_t size = 0;
    FILE *stream = open_memstream(&text, &size);
    dump_codeattr(minfo, stream);
    std::fclose(stream);
    std::istringstream lines(std::string(text, size));
    std::free(text);
    std::string all;
    for (std::string line; std::getline(lines, line);) {
        const size_t start = line.find("):  ");
        if (start == std::string::npos) continue;
        if (!all.empty()) all += ";";
        std::istringstream words(line.substr(start + 4));
        for (std::string word; words >> word;) all += all.empty() ? word : " " + word;
    }
    return all;
}

int test(ExecEnv *ee) {
    for (const Row &row : rows) {
        std::vector<uint8_t> code = row.code;
        std::vector<exceptiontable> handlers;
        bytecode_method mb(code, handlers, ee);
        mb.nlocals = 8;
        test_compile compile(&mb, ee);
        CHECK_CASE(JITTraverseNativeCode(&compile.minfo, ee, 0), row.what);
        const std::string actual = operations_of(&compile.minfo);
        CHECK_CASE(actual == row.operations, (std::string(row.what) + ": " + actual).c_str());
    }
    return finish();
}

}  // namespace

int main() { run_in_machine<test>(); }
