// From instructions to operations: what each becomes, and which idioms are folded or left alone.

#include "pass_rows.h"

static const PassRow rows[] = {
    {"division by a constant 0", "iconst_5 iconst_0 idiv ireturn", "iconst 5; iconst 0; iop2-div; ireturn"},
    {"division of constants", "bipush 6 iconst_3 idiv ireturn", "iconst 2; ireturn"},
    {"remainder of constants", "bipush 0xF9 iconst_3 irem ireturn", "iconst -1; ireturn"},
    {"constants are folded again, up to the smallest int",
     "sipush 0x40 0 sipush 0x40 0 imul bipush 8 imul iconst_m1 idiv ireturn",
     "iconst -2147483648; iconst -1; iop2-div; ireturn"},
    {"shift of constants", "iconst_2 iconst_3 ishl ireturn", "iconst 16; ireturn"},
    {"local minus constant", "iload_1 iconst_1 isub istore_1 iload_1 ireturn", "iinc 1 -1; iload 1; ireturn"},
    {"the long form of a short store", "iload_1 iconst_1 isub istore 1 iload_1 ireturn",
     "iload 1; iconst 1; iop2-sub; istore 1; iload 1; ireturn"},
    {"constant plus local", "iconst_1 iload 5 iadd istore 5 iload_1 ireturn", "iinc 5 1; iload 1; ireturn"},
    {"constant minus local", "iconst_1 iload_1 isub istore_1 iload_1 ireturn",
     "iconst 1; iload 1; iop2-sub; istore 1; iload 1; ireturn"},
    {"store to another local", "iload 5 iconst_1 iadd istore 6 iload_1 ireturn",
     "iload 5; iconst 1; iop2-add; istore 6; iload 1; ireturn"},
    {"a constant whose negative does not fit", "iload_1 sipush 0x80 0 isub istore_1 iload_1 ireturn",
     "iload 1; iconst -32768; iop2-sub; istore 1; iload 1; ireturn"},
    {"the smallest constant that fits", "sipush 0x80 0 iload_1 iadd istore_1 iload_1 ireturn",
     "iinc 1 -32768; iload 1; ireturn"},
    {"a store that is jumped to",
     "iconst_3 iload_0 ifeq 0 7 pop iload_1 iconst_1 iadd istore_1 iload_1 ireturn",
     "iconst 3; iload 0; ificmp1-eq 3 | POP; iload 1; iconst 1; iop2-add | istore 1; iload 1; ireturn"},
    {"dup of a local", "iload_0 dup imul ireturn", "iload 0; iload 0; iop2-mul; ireturn"},
    {"dup of a result", "iload_0 ineg dup imul ireturn", "iload 0; iop1-neg (X); DUP; iop2-mul; ireturn"},
    {"the only jsr becomes a jump, its ret as well", "jsr 0 5 iload_0 ireturn astore_2 iinc 0 1 ret 2",
     "goto 3 (stack_base_bb=0) | iload 0; ireturn | nop; iinc 0 1; goto 2 (stack_base_bb=0)"},
    {"a jump to the first instruction makes an empty block before it",
     "iinc 0 0xFD iload_0 ifgt 0xFF 0xFC iload_0 ireturn",
     "nop | iinc 0 -3; iload 0; ificmp1-gt 2 | iload 0; ireturn"},
    {"small floating-point constants", "fconst_2 f2i dconst_1 d2l l2i iadd ireturn",
     "FCONST 2.0; f2i; DCONST 1.0; d2l; L2I; iop2-add; ireturn"},
    {"wide operands", "wide iinc 0 6 0xFE 0x0C wide iload 0 6 ireturn", "iinc 6 -500; iload 6; ireturn"},
    {"quick forms", "aload_0_quick nonnull_quick iload_1 ifne_quick_nottaken 0 4 nop iconst_0 ireturn",
     "aload 0; popn 1 c; iload 1; ificmp1-ne 3 | nop | iconst 0; ireturn"},
};

static int test(ExecEnv *ee) {
    check_pass(STACK_FORM, rows, ee, [](methodinformation *) {});
    return finish();
}

int main() { run_in_machine<test>(); }
