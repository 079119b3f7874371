// Lines of the dumps, and the checks of the form: each must notice the one thing that is wrong.

#include "dump/dump.h"

#include <functional>

#include "bytecode/bytecode.h"
#include "ir/method_status.h"
#include "quad_form.h"
#include "trace/assert.h"
#include "unit.h"

namespace {

std::string printed(const std::function<void(FILE *)> &print) {
    char *text = nullptr;
    size_t size = 0;
    FILE *stream = open_memstream(&text, &size);
    print(stream);
    std::fclose(stream);
    std::string all(text, size);
    std::free(text);
    return all;
}

void small_tables() {
    const uint32_t bits[] = {0xF0000005, 0xA};
    CHECK(printed([&](FILE *f) { dump_bv(bits, 5, f); }) == "1010 0\n");
    CHECK(printed([&](FILE *f) { dump_bv(bits, 36, f); }) ==
          "1010 0000 0000 0000 0000 0000 0000 1111 0101\n");
    methodblock mb{};
    CHECK(printed([&](FILE *f) { dump_compile_status(&mb, f); }) == "NotCompiled ");
    mb.compile_status = 0x2101;
    CHECK(printed([&](FILE *f) { dump_compile_status(&mb, f); }) == "Fast Level2 Inlinable ");
    CHECK(std::string(operator_name(OP_MIN)) == ".min." && std::string(operator_name(OP_BOOLNOT)) == ".???.");
    CHECK(std::string(compare_sign(JMP_GE)) == ">=" && std::string(compare_sign(JMP_AB)) == ".???.");
}

// ---- Single records

struct Row {
    const char *what;
    int opc, type;
    uint32_t attr;
    int op1, index, index2, imm32;
    const char *text;  // behind the 30 characters that say where the operation stands
};

const Row stack_form[] = {
    {"load", OPC_ILOAD, 0, 0, 0, 3, 0, 0, "iload         3 "},
    {"dead store of a long", OPC_LSTORE, 0, CATTR_DEAD_STORE, 0, 7, 0, 0, " lstore       7(dead store)"},
    {"shift", OPC_IOP2, 0, 0, 0, OP_SHL, 0, 0, "iop2-shl  "},
    {"shift of a value that is not negative", OPC_IOP2, 0, CATTR_NOT_NEGATIVE, 0, OP_SHL, 0, 0,
     "iop2-shl   (PX)"},
    {"float 2", OPC_FCONST, 0, 0, 0, 0, 0, -2, "FCONST          2.0"},
    {"array element", OPC_IALOAD, IALOAD_OP_UB, 0, 0, 0, 0, 0, "iaload-ub  "},
    {"fused compare", OPC_FCMP2_JMP, 0, 0, 12, JMP_LE, JMP_GT, 0, "ifFcmp2g-le    12"},
    {"element address", OPC_EADDR, T_LONG, 0, 0x02FF, 0, 0, 0, "eaddr-l    offset=[  -1,   2]"},
    {"element type without a letter", OPC_EALOAD, T_BOOLEAN, 0, 0, 4, 0xFFFF, 0,
     "eaload-4      4  offset=  -1"},
};

// The line of a record that stands alone in block 1.
std::string line_of(methodinformation *minfo, cattr *c) {
    return printed([&](FILE *f) { dump_one_codeattr(minfo, f, 1, 0, 0, 0, nullptr, &c, false); });
}

void single_records() {
    bbattribute blocks[3] = {};
    bbattribute *table[] = {blocks, blocks + 1, blocks + 2};
    methodinformation minfo{};
    minfo.bb_table = table;
    minfo.n_bb = 3;
    for (const Row &row : stack_form) {
        cattr c{};
        c.attr = row.opc | row.type << 16 | row.attr;
        c.op1 = row.op1;
        c.index = row.index;
        c.index2 = row.index2;
        Set_IMM32(&c, row.imm32);
        CHECK_CASE(line_of(&minfo, &c) == std::string("       [   1] [ 0]   0(   0):  ") + row.text + "\n",
                   row.what);
    }

    minfo.method_attrib = MATTR_QUADRUPLE;
    cattr add{};
    add.attr = OPC_IOP2;
    add.index = OP_ADD;
    add.quadruple.quad_flags = 2 | QF_NO_BOUNDS;
    set_unit(dest_cattr(&add)->u, MC_LOCAL, QTYPE_INT, 4);
    set_unit(src1_cattr(&add)->u, MC_LOCAL, QTYPE_INT, 5);
    src1_cattr(&add)->u.tag |= TAG_LASTUSE;
    src1_cattr(&add)->next_use = 3;
    src1_cattr(&add)->reg_mask = 0x0C;
    set_unit(src2_cattr(&add)->u, MC_NEG_LITERAL, QTYPE_INT, 9);
    CHECK(std::string(unit_text(&minfo, &add, src1_cattr(&add))) == "  (L 3)(  0C)LI5  ");
    minfo.method_attrib |= MATTR_NO_LIVEVAR | MATTR_NO_MEANTIME;
    CHECK(line_of(&minfo, &add) ==
          "       [   1] [ 0]   0(   0):   -N   LI4  =  LI5  ,  NI-9      iop2-add  \n");
    src1_cattr(&add)->u.tag |= TAG_UNSIGNED;
    CHECK(std::string(unit_text(&minfo, &add, src1_cattr(&add))) == "  LU5  ");
    add.quadruple.quad_flags |= QF_REMOVED | QF_EXCEPTION_FREE;
    CHECK(line_of(&minfo, &add) ==
          "       [   1] [ 0]   0(   0):        --- removed ---           iop2-add  \n");
}

// ---- Checks

// Breaks one thing of a method that passes, and sees the check fail.
struct Damage {
    const char *what;
    void (*check)(const methodinformation *);
    void (*damage)(methodinformation *);
};

const Damage damages[] = {
    {"count of operations", check_ncode_minfo, [](methodinformation *m) { ++m->n_code; }},
    {"a long in the last local", check_lvar_index,
     [](methodinformation *m) {
         cattr *c = m->bb_table[1]->code[0];
         Set_OPC(c, OPC_LLOAD);
         c->index = m->nlocals - 1;
     }},
    {"a subroutine entry without its sign", check_bb_table,
     [](methodinformation *m) { m->bb_table[0]->fwd_entry[1] = std::abs(m->bb_table[0]->fwd_entry[1]); }},
    {"successor out of range", check_bb_table,
     [](methodinformation *m) { m->bb_table[1]->fwd_entry[0] = m->n_bb; }},
    {"an uncounted way to the exit", check_bb_table,
     [](methodinformation *m) { m->bb_table[2]->fwd_entry[0] = m->n_bb - 1; }},
    {"a number out of order", check_bb_table, [](methodinformation *m) { --term_bb_minfo(m)->bb_id; }},
};

cattr *first_branch(methodinformation *m) {
    for (bbattribute *bb : reachable_blocks(m))
        if (bb->n_code > 0 && Is_branch_cattr(last_code_bbattr(bb))) return last_code_bbattr(bb);
    return nullptr;
}

const Damage quad_damages[] = {
    {"a local that does not exist", check_quadruples,
     [](methodinformation *m) { src1_cattr(first_branch(m))->u.d.data = m->nlocals; }},
    {"a source without a place", check_quadruples,
     [](methodinformation *m) { clear_unit(src1_cattr(first_branch(m))->u); }},
    {"a branch that its block does not know", check_quadruples,
     [](methodinformation *m) { ++first_branch(m)->op1; }},
    {"an edge that is not counted", check_quadruples,
     [](methodinformation *m) { ++m->bb_table[1]->n_bwd_entry; }},
};

bool passes(void (*check)(const methodinformation *), const methodinformation *minfo) {
    try {
        check(minfo);
        return true;
    } catch (const AttemptAbandoned &) {
        return false;
    }
}

void checks(ExecEnv *ee) {
    methodblock *mb = host::find_method(host::find_class("Corners", ee), "nestedSubroutines", "(I)I");
    for (const Damage &d : damages) {
        test_compile compile(mb, ee);
        CHECK(JITTraverseNativeCode(&compile.minfo, ee, 0));
        CHECK_CASE(passes(d.check, &compile.minfo), d.what);
        d.damage(&compile.minfo);
        CHECK_CASE(!passes(d.check, &compile.minfo), d.what);
    }
    mb = host::find_method(host::find_class("Shapes", ee), "nestedLoops", "(I)I");
    for (const Damage &d : quad_damages) {
        test_compile compile(mb, ee, 1);  // the branches keep their locals
        CHECK(quad_form::translate(compile));
        CHECK_CASE(passes(d.check, &compile.minfo), d.what);
        d.damage(&compile.minfo);
        CHECK_CASE(!passes(d.check, &compile.minfo), d.what);
    }
}

// ---- Constant pool

void signatures() {
    const struct {
        const char *text;
        int words;
        char result;
    } table[] = {{"()V", 0, 'V'},
                 {"(JI[Ljava/lang/Object;)V", 4, 'V'},
                 {"([[JDLjava/lang/String;Z)[I", 5, '['},
                 {"(FD)Ljava/lang/Object;", 3, 'L'}};
    const methodinformation minfo{};
    for (const auto &row : table) {
        CHECK_CASE(sig_args_size(&minfo, row.text) == row.words, row.text);
        CHECK_CASE(sig_return_type(row.text) == row.result, row.text);
    }
}

int test(ExecEnv *ee) {
    small_tables();
    single_records();
    signatures();
    checks(ee);
    return finish();
}

}  // namespace

int main() { run_in_machine<test>(); }
