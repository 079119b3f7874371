// Single passes over quadruples, an operation or two at a time.

#include "pass_rows.h"

#define PARAMETERS "LI10 = aI0 ILOCALCOPY; LI11 = aI1 ILOCALCOPY; "

static const PassRow local_copies[] = {
    {"an operation reads and writes the method's own locals", "iload_0 iload_1 iadd istore_2 iload_2 ireturn",
     PARAMETERS "LI8 = LI10, LI11 iop2-add; UI0 = LI8 ireturn"},
    {"two readers of one copy", "iload_0 dup imul ireturn",
     PARAMETERS "LI8 = LI10, LI10 iop2-mul; UI0 = LI8 ireturn"},
    {"a copy stays when its original changes before it is read", "iload_0 iinc 0 1 iload_0 isub ireturn",
     PARAMETERS "LI8 = LI10 iload; LI10 = LI10, PI1 iop2-add; LI8 = LI8, LI10 iop2-sub; UI0 = LI8 ireturn"},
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

static void take_copies_away(methodinformation *minfo) {
    dfq_attr dfq{};
    minfo->method_attrib &= ~MATTR_NO_LIVEVAR;
    dataflow_Q_livevar(minfo, &dfq);
    remove_local_copies(minfo);
}

static int test(ExecEnv *ee) {
    check_pass(QUADRUPLES, local_copies, ee, take_copies_away);
    check_pass(QUADRUPLES, common_values, ee, [](methodinformation *minfo) {
        dfq_attr dfq{};
        dataflow_Q_commoning(minfo, &dfq);
        take_copies_away(minfo);
    });
    return finish();
}

int main() { run_in_machine<test>(); }
