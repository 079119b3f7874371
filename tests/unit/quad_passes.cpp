// Single passes over quadruples, an operation or two at a time.

#include "loops/loops.h"
#include "pass_rows.h"
#include "graph/graph.h"
#include "values/values.h"

#define PARAMETERS "LI10 = aI0 ILOCALCOPY; LI11 = aI1 ILOCALCOPY; "
#define ONE_SLOT "LI9 = aI0 ILOCALCOPY; LI10 = aI1 ILOCALCOPY; "

static const PassRow local_copies[] = {
    {"an operation reads and writes the method's own locals", "iload_0 iload_1 iadd istore_2 iload_2 ireturn",
     PARAMETERS "LI8 = LI10, LI11 iop2-add; UI0 = LI8 ireturn"},
    {"two readers of one copy", "iload_0 dup imul ireturn",
     PARAMETERS "LI8 = LI10, LI10 iop2-mul; UI0 = LI8 ireturn"},
    {"a copy stays when its original changes before it is read", "iload_0 iinc 0 1 iload_0 isub ireturn",
     PARAMETERS "LI8 = LI10 iload; LI10 = LI10, PI1 iop2-add; LI8 = LI8, LI10 iop2-sub; UI0 = LI8 ireturn"},
    {"a copy that lives on is read in place of its original",
     "iload_0 iload_1 irem istore_2 iload_1 istore_0 iload_2 istore_1 iload_2 ifeq 0 5 iload_1 ireturn "
     "iload_0 ireturn",
     PARAMETERS "LI2 = LI10, LI11 iop2-rem; LI10 = LI11 istore; LI11 = LI2 istore; LI11 ificmp1-eq 3 | "
                "UI0 = LI11 ireturn | UI0 = LI10 ireturn"},
};

// (II)I has no references, so what is here is arithmetic; tests/programs/CommonValues.java has the rest.
static const PassRow common_values[] = {
    {"a product is at hand", "iload_0 iload_1 imul istore_2 iload_0 iload_1 imul iload_2 iadd ireturn",
     PARAMETERS "LI12 = LI10, LI11 iop2-mul; LI8 = LI12, LI12 iop2-add; UI0 = LI8 ireturn"},
    {"one of its factors has changed",
     "iload_0 iload_1 imul istore_2 iinc 0 1 iload_0 iload_1 imul iload_2 iadd ireturn",
     PARAMETERS "LI2 = LI10, LI11 iop2-mul; LI10 = LI10, PI1 iop2-add; LI8 = LI10, LI11 iop2-mul; "
                "LI8 = LI8, LI2 iop2-add; UI0 = LI8 ireturn"},
    {"both ways compute it: once, before they part",
     "iload_0 ifeq 0 7 iload_0 iload_1 imul istore_2 iload_0 iload_1 imul ireturn",
     PARAMETERS "LI12 = LI10, LI11 iop2-mul; LI10 ificmp1-eq 3 | UI0 = LI12 ireturn"},
};

static const PassRow constants[] = {
    {"a select whose outcome is known", "iconst_1 istore_2 iload_2 ifeq 0 7 iload_0 goto 0 4 iload_1 ireturn",
     "LI12 = aI0 ILOCALCOPY; LI13 = aI1 ILOCALCOPY | UI0 = LI12 ireturn"},
    {"... and a constant", "iconst_1 istore_2 iload_2 ifne 0 7 iload_0 goto 0 4 iconst_5 ireturn",
     "LI12 = aI0 ILOCALCOPY; LI13 = aI1 ILOCALCOPY | UI0 = PI5 ireturn"},
    {"0 << x", "iconst_0 iload_0 ishl ireturn",
     "LI10 = aI0 ILOCALCOPY; LI11 = aI1 ILOCALCOPY; UI0 = PI0 ireturn"},
    {"1 * x", "fconst_1 iload_0 i2f fmul f2i ireturn",
     "LI11 = aI0 ILOCALCOPY; LI12 = aI1 ILOCALCOPY; LF10 = LI11 I2F; LI8 = LF10 f2i; UI0 = LI8 ireturn"},
    {"x / -1", "iload_0 i2f fconst_1 fneg fdiv f2i ireturn",
     "LI11 = aI0 ILOCALCOPY; LI12 = aI1 ILOCALCOPY; LF9 = LI11 I2F; LF9 = LF9 fop1-neg; LI8 = LF9 f2i; "
     "UI0 = LI8 ireturn"},
};

#define NEGATED(local) "iconst_1 istore_2 iload_" #local " ifeq 0 7 iconst_0 goto 0 4 iconst_1 ireturn"
static const PassRow negations[] = {
    {"a local that only holds 0 and 1", NEGATED(2),
     ONE_SLOT "LI8 = PI1 iconst 1; LI2 = LI8 istore; LI8 = LI2 iload; LI8 = LI8 iop1-boolnot (X) | "
              "UI0 = LI8 ireturn"},
    {"any other int", NEGATED(0),
     ONE_SLOT "LI8 = PI1 iconst 1; LI2 = LI8 istore; LI8 = LI9 iload; LI8 = LI8 iop1-not (X) | "
              "UI0 = LI8 ireturn"},
};

static const PassRow empty_blocks[] = {
    {"a branch whose ways meet", "iload_0 ifle 0 4 nop iload_1 ireturn",
     ONE_SLOT "LI8 = LI9 iload | LI8 = LI10 iload; UI0 = LI8 ireturn"},
    {"both ways are the same one", "iload_0 ifle 0 3 iload_1 ireturn",
     ONE_SLOT "LI8 = LI9 iload | LI8 = LI10 iload; UI0 = LI8 ireturn"},
};

static void take_copies_away(methodinformation *minfo) {
    dfq_attr dfq{};
    minfo->method_attrib &= ~MATTR_NO_LIVEVAR;
    dataflow_Q_livevar(minfo, &dfq);
    remove_local_copies(minfo);
}

// Conversions, whose result takes the place of what they convert.
static const PassRow folded_loads[] = {
    {"a float that becomes a double", "fconst_2 f2d d2i ireturn",
     "LI11 = aI0 ILOCALCOPY; LI12 = aI1 ILOCALCOPY; mLF9 = PF2 FCONST 2.000000; mLD9 = mLF9 F2D; LI8 = mLD9 "
     "D2I; UI0 = LI8 ireturn"},
    {"an int that becomes a long", "iload_0 iload_1 iadd i2l l2d d2i ireturn",
     "LI12 = aI0 ILOCALCOPY; LI13 = aI1 ILOCALCOPY; LI8 = LI12, LI13 iop2-add; mLL8 = LI8 I2L; LD10 = mLL8 "
     "L2D; LI8 = LD10 D2I; UI0 = LI8 ireturn"},
};

// What a folded operation reads is read by its user last.
static void fold_and_check(methodinformation *minfo) {
    fold_loads(minfo);
    for (const bbattribute *bb : reachable_blocks(minfo))
        for (cattr *c : operations(bb))
            for_each_source(c, [&](const dunit *source) {
                const bool is_folded = tag_dunit(dest_cattr(c)) & TAG_FROM_MEMORY;
                CHECK(!is_folded || !is_local_dunit(source) || Get_lastuse_tag(tag_dunit(source)));
            });
}

// `iinc x -n` takes (even) or gives back (odd) the monitor of the object in x: pair n / 10, record in locals
// 6 and 7 or 4 and 5.
static const PassRow monitors[] = {
    {"an inner monitor of the same object goes",
     "iinc 0 -20 iinc 0 -30 iinc 1 1 iinc 0 -31 iinc 0 -21 iload_1 ireturn",
     ONE_SLOT "LL6 = LO9 syncenter 6 id=2 Object (9); LI10 = LI10, PI1 iop2-add; LL6 syncexit 6 id=2; "
              "LI8 = LI10 iload; UI0 = LI8 ireturn"},
    {"one of another object stays", "iinc 0 -20 iinc 1 -30 iinc 1 -31 iinc 0 -21 iload_1 ireturn",
     ONE_SLOT "LL6 = LO9 syncenter 6 id=2 Object (9); LL4 = LO10 syncenter 4 id=3 Object (10); LL4 "
              "syncexit 4 id=3; LL6 syncexit 6 id=2; LI8 = LI10 iload; UI0 = LI8 ireturn"},
    {"the same object again: the monitor is kept",
     "iinc 0 -20 iinc 0 -21 iinc 1 1 iinc 0 -40 iinc 0 -41 iload_1 ireturn",
     ONE_SLOT "LL6 = LO9 syncenter 6 id=2 Object (9); LI10 = LI10, PI1 iop2-add; LL6 syncexit 6 id=2; "
              "LI8 = LI10 iload; UI0 = LI8 ireturn"},
    {"another object in the same local",
     "iinc 0 -20 iinc 0 -21 iinc 0 1 iinc 0 -40 iinc 0 -41 iload_1 ireturn",
     ONE_SLOT
     "LL6 = LO9 syncenter 6 id=2 Object (9); LL6 syncexit 6 id=2; LI9 = LI9, PI1 iop2-add; LL6 = LO9 "
     "syncenter 6 id=4 Object (9); LL6 syncexit 6 id=4; LI8 = LI10 iload; UI0 = LI8 ireturn"},
};

#define THRICE(text) text text text
static const PassRow idioms[] = {
    {"a || b in a try region",
     "iload_0 ifne 0 7 iload_1 ifeq 0 5 iconst_1 ireturn iconst_2 ireturn pop iconst_3 ireturn",
     "iload 0; iload 1; iop2-or; ificmp1-eq 4 | iconst 1; ireturn | iconst 2; ireturn | POP; iconst 3; "
     "ireturn",
     12},
    {"if (a || b) break", "iload_0 ifne 0 13 iload_1 ifeq 0 6 goto 0 6 iinc 0 1 iload_0 ireturn",
     "iload 0; iload 1; iop2-or; ificmp1-eq 4 | goto 5 (stack_base_bb=0) | iinc 0 1 | iload 0; ireturn"},
    {"a switch before a goto, which only its default reaches",
     "iload_0 tableswitch 0 0  0 0 0 57  0 0 0 0  0 0 0 8 " THRICE(
         THRICE("0 0 0 51 ")) "bipush 31 istore_2 goto 0 6 goto 0 3 iload_2 ireturn",
     "iload 0; iconst 8; ificmp2-ab 3 | iload 0; ldctable 9 type= 10 31 31 31 31 31 31 31 31 31; istore 2; "
     "goto 4 (stack_base_bb=0) | goto 4 (stack_base_bb=0) | iload 2; ireturn"},
};

// `ineg` stands for NOT, for which there is no bytecode.
static const PassRow not_chains[] = {
    {"an even number", "iload_0 ineg ineg ireturn", "iload 0; iop1-i2z (X); ireturn"},
    {"an odd number", "iload_0 ineg ineg ineg ireturn", "iload 0; iop1-not (X); ireturn"},
    {"through a local", "iload_0 ineg istore_0 iload_0 ineg istore_0 iload_0 ireturn",
     "iload 0; iop1-i2z (X); istore 0; iload 0; ireturn"},
    {"another local keeps the first one's value",
     "iload_0 ineg ineg istore_0 iload_0 ineg istore_1 iload_0 ireturn",
     "iload 0; iop1-i2z (X); istore 0; iload 0; iop1-not (X); istore 1; iload 0; ireturn"},
    {"of two blocks", "iload_0 ineg goto 0 3 ineg ireturn",
     "iload 0; goto 2 (stack_base_bb=0) | iop1-i2z (X); ireturn"},
    {"the next block branches by it", "iload_0 ineg goto 0 3 ifeq 0 5 iconst_1 ireturn iconst_2 ireturn",
     "iload 0; ificmp1-ne 4 | iconst 1; ireturn | iconst 2; ireturn"},
    {"other ways lead to the branch",
     "iload_1 ifeq 0 8 iload_0 ineg goto 0 4 iload_0 ifeq 0 5 iconst_1 ireturn iconst_2 ireturn",
     "iload 1; ificmp1-eq 3 | iload 0; ificmp1-ne 6 | iload 0 | ificmp1-eq 6 | iconst 1; ireturn | iconst 2; "
     "ireturn"},
};

// The parameters are a char and a short.
static const PassRow known_values[] = {
    {"a char has no sign", "iload_0 bipush 8 irem iload_1 bipush 8 irem iadd ireturn",
     "iload 0; iconst 8; iop2-rem (PP); iload 1; iconst 8; iop2-rem (XP); iop2-add (PX); ireturn"},
    {"what equals a constant is one", "iload_0 bipush 7 if_icmpne 0 5 iload_0 ireturn iload_0 ireturn",
     "iload 0; iconst 7; ificmp2-ne 3 | iconst 7; ireturn | iload 0; ireturn"},
    {"so is the key in a case",
     "iload_0 lookupswitch 0 0 0 0 0 21 0 0 0 1 0 0 0 9 0 0 0 19 iload_0 ireturn iload_0 ireturn",
     "iload 0; switch-lok [ 2]: 3 2 | iconst 9; ireturn | iload 0; ireturn"},
};

static void make_nots(methodinformation *minfo) {
    for (bbattribute *bb : reachable_blocks(minfo))
        for (cattr *c : operations(bb))
            if (Get_OPC(c) == OPC_IOP1) c->index = OP_NOT;
    reduce_not_chains(minfo);
    remove_nops(minfo);
}

static void make_monitors(methodinformation *minfo) {
    for (bbattribute *bb : reachable_blocks(minfo))
        for (cattr *c : operations(bb)) {
            if (Get_OPC(c) != OPC_IOP2 || Get_memclass_dunit(src2_cattr(c)) != MC_NEG_LITERAL) continue;
            const int number = data_dunit(src2_cattr(c)), object = data_dunit(dest_cattr(c));
            const bool enters = number % 2 == 0;
            dunit record{};
            set_unit(record.u, MC_LOCAL, QTYPE_LONG, number / 10 % 2 ? 4 : 6);
            c->attr = enters ? OPC_SYNCENTER : OPC_SYNCEXIT;
            Set_TYPE(c, SYNCENTER_OP_OBJECT);
            c->op1 = object;
            c->index = number / 10;
            c->index2 = data_dunit(&record);
            c->quadruple = {};
            c->quadruple.quad_flags = 1;
            *(enters ? dest_cattr(c) : src1_cattr(c)) = record;
            if (enters) set_unit(src1_cattr(c)->u, MC_LOCAL, QTYPE_OBJECT, object);
        }
    minfo->n_syncpairs = 10;
}

static const PassRow loop_sums[] = {
    {"what a loop only counts beside its work is computed before it",
     "iconst_0 istore_2 iconst_5 istore_3 iload_0 iload_0 imul istore_0 iinc 3 3 iinc 2 1 iload_2 bipush 10 "
     "if_icmplt 255 243 iload_0 iload_3 iadd ireturn",
     PARAMETERS "LI2 = PI0 iconst 0 | LI8 = LI10, LI10 iop2-mul; LI10 = LI8 istore; LI2 = LI2, PI1 iop2-add; "
                "LI2, PI10 ificmp2-lt 3 | LI8 = LI10, PI35 iop2-add; UI0 = LI8 ireturn"},
};

static int test(ExecEnv *ee) {
    check_pass(QUADRUPLES, loop_sums, ee, [](methodinformation *minfo) {
        dfq_attr dfq{};
        dataflow_Q_copypropa(minfo, &dfq, true);
        dataflow_Q_deadstore(minfo, &dfq);
        version_loops(minfo, &dfq);
        dataflow_Q_copypropa(minfo, &dfq, false);
        dataflow_Q_deadstore(minfo, &dfq);
    });
    check_pass(QUADRUPLES, local_copies, ee, take_copies_away);
    check_pass(QUADRUPLES, common_values, ee, [](methodinformation *minfo) {
        dfq_attr dfq{};
        dataflow_Q_commoning(minfo, &dfq);
        take_copies_away(minfo);
    });
    check_pass(QUADRUPLES, constants, ee, [](methodinformation *minfo) {
        dfq_attr dfq{};
        dataflow_Q_copypropa(minfo, &dfq, true);
        dataflow_Q_deadstore(minfo, &dfq);
        take_copies_away(minfo);
    });
    check_pass(STACK_FORM, idioms, ee, [](methodinformation *) {});  // made by pass 1
    check_pass(STACK_FORM, not_chains, ee, make_nots);
    check_pass(STACK_FORM, known_values, ee, [](methodinformation *minfo) {
        minfo->mb->fb.signature = const_cast<char *>("(CS)I");
        order_blocks(minfo);
        use_known_values(minfo);
    });
    check_pass(QUADRUPLES, folded_loads, ee, [](methodinformation *minfo) {
        take_copies_away(minfo);
        fold_and_check(minfo);
    });
    check_pass(QUADRUPLES, negations, ee, [](methodinformation *) {});
    check_pass(QUADRUPLES, empty_blocks, ee, [](methodinformation *minfo) {
        skip_empty_blocks(minfo);
        put_blocks_in_order(minfo);
    });
    check_pass(QUADRUPLES, monitors, ee, [](methodinformation *minfo) {
        dfq_attr dfq{};
        make_monitors(minfo);
        dataflow_Q_syncopt(minfo, &dfq);
    });
    return finish();
}

int main() { run_in_machine<test>(); }
