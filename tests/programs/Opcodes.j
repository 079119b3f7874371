; Instructions that the source compiler never or rarely emits: every form of dup, wide operands, subroutines.

.source Opcodes.j
.class public Opcodes
.super java/lang/Object

.field static trace I

.method public static main([Ljava/lang/String;)V
    .limit stack 10
    .limit locals 1
    invokestatic Opcodes/stack()V
    ldc "wide operands"
    invokestatic Opcodes/wide()I
    ldc 1143
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "subroutines"
    iconst_0
    invokestatic Opcodes/subroutines(I)I
    ldc 123123
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "subroutine left for good"
    iconst_1
    invokestatic Opcodes/subroutines(I)I
    iconst_m1
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "long jumps"
    invokestatic Opcodes/longJumps()I
    bipush 42
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "paths that join with values on the stack"
    iconst_0
    invokestatic Opcodes/join(I)I
    iconst_1
    invokestatic Opcodes/join(I)I
    bipush 100
    imul
    iadd
    ldc 7357
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "comparison of NaN"
    fconst_0
    dup
    fdiv
    invokestatic Opcodes/nan(F)I
    bipush 27
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "loop of references on the stack"
    invokestatic Opcodes/stackLoop()I
    bipush 55
    invokestatic Check/equal(Ljava/lang/String;II)V
    invokestatic Check/done()V
    return
.end method

; The digits that each form of dup leaves, as one number: the lowest of the stack comes first.
.method static stack()V
    .limit stack 20
    .limit locals 0
    ldc "dup_x1"
    iconst_1
    iconst_2
    dup_x1
    invokestatic Opcodes/digits(III)I
    ldc 212
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "dup_x2 of ints"
    iconst_1
    iconst_2
    iconst_3
    dup_x2
    invokestatic Opcodes/digits(IIII)I
    ldc 3123
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "dup_x2 over a long"
    ldc2_w 5
    iconst_3
    dup_x2
    invokestatic Opcodes/digits(IJI)I
    ldc 353
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "dup2 of ints"
    iconst_1
    iconst_2
    dup2
    invokestatic Opcodes/digits(IIII)I
    ldc 1212
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "dup2 of a long"
    ldc2_w 7
    dup2
    invokestatic Opcodes/digits(JJ)I
    ldc 77
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "dup2_x1 of ints"
    iconst_1
    iconst_2
    iconst_3
    dup2_x1
    invokestatic Opcodes/digits(IIIII)I
    ldc 23123
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "dup2_x1 of a double"
    iconst_1
    ldc2_w 7.0
    dup2_x1
    invokestatic Opcodes/digits(DID)I
    ldc 717
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "dup2_x2 of ints"
    iconst_1
    iconst_2
    iconst_3
    iconst_4
    dup2_x2
    invokestatic Opcodes/digits(IIIIII)I
    ldc 341234
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "dup2_x2 of a long over ints"
    iconst_1
    iconst_2
    ldc2_w 7
    dup2_x2
    invokestatic Opcodes/digits(JIIJ)I
    ldc 7127
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "dup2_x2 of ints over a double"
    ldc2_w 7.0
    iconst_1
    iconst_2
    dup2_x2
    invokestatic Opcodes/digits(IIDII)I
    ldc 12712
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "dup2_x2 of longs"
    ldc2_w 7
    ldc2_w 8
    dup2_x2
    invokestatic Opcodes/digits(JJJ)I
    ldc 878
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "swap"
    iconst_1
    iconst_2
    swap
    invokestatic Opcodes/digits(II)I
    ldc 21
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "swap of references"
    aconst_null
    ldc "x"
    swap
    ifnonnull Bad
    invokevirtual java/lang/String/length()I
    ldc 1
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "pop and pop2"
    iconst_1
    iconst_2
    iconst_3
    iconst_4
    pop2
    pop
    ldc2_w 5
    pop2
    nop
    ldc 1
    invokestatic Check/equal(Ljava/lang/String;II)V
    return
Bad:
    new java/lang/InternalError
    dup
    invokespecial java/lang/InternalError/<init>()V
    athrow
.end method

.method static digits(III)I
    .limit stack 3
    .limit locals 3
    iconst_0
    bipush 10
    imul
    iload 0
    iadd
    bipush 10
    imul
    iload 1
    iadd
    bipush 10
    imul
    iload 2
    iadd
    ireturn
.end method

.method static digits(IIII)I
    .limit stack 3
    .limit locals 4
    iconst_0
    bipush 10
    imul
    iload 0
    iadd
    bipush 10
    imul
    iload 1
    iadd
    bipush 10
    imul
    iload 2
    iadd
    bipush 10
    imul
    iload 3
    iadd
    ireturn
.end method

.method static digits(IJI)I
    .limit stack 3
    .limit locals 4
    iconst_0
    bipush 10
    imul
    iload 0
    iadd
    bipush 10
    imul
    lload 1
    l2i
    iadd
    bipush 10
    imul
    iload 3
    iadd
    ireturn
.end method

.method static digits(JJ)I
    .limit stack 3
    .limit locals 4
    iconst_0
    bipush 10
    imul
    lload 0
    l2i
    iadd
    bipush 10
    imul
    lload 2
    l2i
    iadd
    ireturn
.end method

.method static digits(IIIII)I
    .limit stack 3
    .limit locals 5
    iconst_0
    bipush 10
    imul
    iload 0
    iadd
    bipush 10
    imul
    iload 1
    iadd
    bipush 10
    imul
    iload 2
    iadd
    bipush 10
    imul
    iload 3
    iadd
    bipush 10
    imul
    iload 4
    iadd
    ireturn
.end method

.method static digits(DID)I
    .limit stack 3
    .limit locals 5
    iconst_0
    bipush 10
    imul
    dload 0
    d2i
    iadd
    bipush 10
    imul
    iload 2
    iadd
    bipush 10
    imul
    dload 3
    d2i
    iadd
    ireturn
.end method

.method static digits(IIIIII)I
    .limit stack 3
    .limit locals 6
    iconst_0
    bipush 10
    imul
    iload 0
    iadd
    bipush 10
    imul
    iload 1
    iadd
    bipush 10
    imul
    iload 2
    iadd
    bipush 10
    imul
    iload 3
    iadd
    bipush 10
    imul
    iload 4
    iadd
    bipush 10
    imul
    iload 5
    iadd
    ireturn
.end method

.method static digits(JIIJ)I
    .limit stack 3
    .limit locals 6
    iconst_0
    bipush 10
    imul
    lload 0
    l2i
    iadd
    bipush 10
    imul
    iload 2
    iadd
    bipush 10
    imul
    iload 3
    iadd
    bipush 10
    imul
    lload 4
    l2i
    iadd
    ireturn
.end method

.method static digits(IIDII)I
    .limit stack 3
    .limit locals 6
    iconst_0
    bipush 10
    imul
    iload 0
    iadd
    bipush 10
    imul
    iload 1
    iadd
    bipush 10
    imul
    dload 2
    d2i
    iadd
    bipush 10
    imul
    iload 4
    iadd
    bipush 10
    imul
    iload 5
    iadd
    ireturn
.end method

.method static digits(JJJ)I
    .limit stack 3
    .limit locals 6
    iconst_0
    bipush 10
    imul
    lload 0
    l2i
    iadd
    bipush 10
    imul
    lload 2
    l2i
    iadd
    bipush 10
    imul
    lload 4
    l2i
    iadd
    ireturn
.end method

.method static digits(II)I
    .limit stack 3
    .limit locals 2
    iconst_0
    bipush 10
    imul
    iload 0
    iadd
    bipush 10
    imul
    iload 1
    iadd
    ireturn
.end method

; 1143 from locals beyond 255, of every type.
.method static wide()I
    .limit stack 6
    .limit locals 400
    sipush 1000
    istore 300
    iinc 300 -1000
    iinc 300 1000
    ldc2_w 100
    lstore 301
    ldc 40.0
    fstore 303
    ldc2_w 2.0
    dstore 304
    ldc "x"
    astore 306
    jsr Sub
    iload 300
    lload 301
    l2i
    iadd
    fload 303
    f2i
    iadd
    dload 304
    d2i
    iadd
    aload 306
    invokevirtual java/lang/String/length()I
    iadd
    ireturn
Sub:
    astore 399
    ret 399
.end method

; Three calls of a subroutine that itself calls another one, with other locals alive each time; or, when the argument is
; not 0, a subroutine that never goes back.
.method static subroutines(I)I
    .limit stack 4
    .limit locals 6
    iconst_0
    istore 1
    iload 0
    ifne Leave
    iconst_1
    istore 2
    jsr Twice
    ldc2_w 2
    lstore 2
    lload 2
    l2i
    istore 2
    jsr Twice
    ldc 3.0
    fstore 2
    fload 2
    f2i
    istore 2
    jsr Twice
    iload 1
    ireturn
Leave:
    jsr Never
    iload 1
    ireturn
Never:
    pop
    iconst_m1
    ireturn
; Appends the digit of local 2 at both ends of three: here by 1001 times its place.
Twice:
    astore 4
    jsr Append
    ret 4
Append:
    astore 5
    iload 2
    sipush 1001
    imul
    iconst_3
    iload 2
    isub
Scale:
    dup
    ifle Scaled
    swap
    bipush 10
    imul
    swap
    iconst_1
    isub
    goto Scale
Scaled:
    pop
    iload 1
    iadd
    istore 1
    ret 5
.end method

.method static longJumps()I
    .limit stack 2
    .limit locals 1
    goto_w Over
Back:
    ldc_w 42
    ireturn
Over:
    jsr Sub
    goto_w Back
Sub:
    astore_0
    ret 0
.end method

; Both paths leave an int, a long and a reference.
.method static join(I)I
    .limit stack 8
    .limit locals 1
    iload_0
    ifeq Other
    bipush 70
    ldc2_w 1
    ldc "ab"
    goto Both
Other:
    bipush 50
    ldc2_w 4
    ldc "abc"
Both:
    invokevirtual java/lang/String/length()I
    i2l
    ladd
    l2i
    iadd
    ireturn
.end method

; Bit by bit: fcmpl < 0, fcmpg > 0, dcmpl > 0, dcmpl < 0, dcmpg > 0.
.method static nan(F)I
    .limit stack 6
    .limit locals 1
    iconst_0
    fload_0
    fconst_1
    fcmpl
    ifge A
    iconst_1
    ior
A:
    fconst_1
    fload_0
    fcmpg
    ifle B
    iconst_2
    ior
B:
    fload_0
    f2d
    dconst_1
    dcmpl
    ifle C
    iconst_4
    ior
C:
    fload_0
    f2d
    dconst_1
    dcmpl
    ifge D
    bipush 8
    ior
D:
    dconst_1
    fload_0
    f2d
    dcmpg
    ifle E
    bipush 16
    ior
E:
    ireturn
.end method

; Sums 1 to 10 with nothing but the stack.
.method static stackLoop()I
    .limit stack 4
    .limit locals 0
    iconst_0
    bipush 10
Next:
    dup_x1
    iadd
    swap
    iconst_1
    isub
    dup
    ifne Next
    pop
    ireturn
.end method
