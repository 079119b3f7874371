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

static int test(ExecEnv *ee) {
    check_pass(QUADRUPLES, local_copies, ee, [](methodinformation *minfo) {
        dfq_attr dfq{};
        minfo->method_attrib &= ~MATTR_NO_LIVEVAR;
        dataflow_Q_livevar(minfo, &dfq);
        remove_local_copies(minfo);
    });
    return finish();
}

int main() { run_in_machine<test>(); }
