; Locals that hold different types at different times, parameters among them, and words that wait on the stack while
; others are exchanged or a subroutine runs.

.source Slots.j
.class public Slots
.super java/lang/Object

.method public static main([Ljava/lang/String;)V
    .limit stack 10
    .limit locals 1
    ldc "long in the slot of an int parameter"
    iconst_5
    invokestatic Slots/longOverInt(I)J
    l2i
    sipush 2505
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "long that takes the next local along"
    iconst_3
    iconst_4
    invokestatic Slots/longOverLast(II)I
    sipush 3489
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "long in the slot of a parameter on the stack"
    iconst_1
    iconst_2
    iconst_3
    iconst_4
    invokestatic Slots/longOverStack(IIII)I
    sipush 4009
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "double in the slot of a float parameter"
    ldc 1.5
    invokestatic Slots/doubleOverFloat(F)I
    sipush 150
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "double over an int and half a double"
    iconst_3
    ldc2_w 2.5
    iconst_4
    invokestatic Slots/doubleOverHalf(IDI)I
    bipush 59
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "float in the slot of an int parameter"
    bipush 7
    invokestatic Slots/floatOverInt(I)I
    bipush 77
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "int in the slot of a float parameter"
    ldc 2.5
    invokestatic Slots/intOverFloat(F)I
    bipush 13
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "int over half a double, longs over the rest"
    ldc2_w 1.5
    ldc 2.5
    iconst_4
    invokestatic Slots/wordsOverFloats(DFI)I
    sipush 808
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "return address in the slot of a float parameter"
    ldc 2.5
    invokestatic Slots/addressOverFloat(F)I
    bipush 22
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "int, float and half a double in one slot"
    bipush 6
    invokestatic Slots/threeTypes(I)I
    sipush 1221
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "and in a handler"
    iconst_0
    invokestatic Slots/threeTypes(I)I
    sipush 3100
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "swap on a full stack"
    bipush 9
    invokestatic Slots/swap(I)I
    bipush 29
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "words of a long that has moved by one"
    ldc2_w 12884901893
    lconst_0
    invokestatic Slots/movedLong(JJ)I
    sipush 158
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "a word that waits for a branch in such a long"
    ldc2_w 12884901893
    lconst_0
    invokestatic Slots/movedWord(JJ)I
    bipush 99
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "doubles below and above"
    iconst_2
    invokestatic Slots/mixedStack(I)I
    sipush 5432
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "subroutine under words that wait"
    iconst_1
    invokestatic Slots/overSubroutine(I)I
    sipush 1357
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "handler that reads what a subroutine stores"
    iconst_0
    invokestatic Slots/thrownInSubroutine(I)I
    bipush 42
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "index that a subroutine leaves beside a good one"
    iconst_5
    iconst_1
    invokestatic Slots/leftIndexes(II)I
    bipush 77
    invokestatic Check/equal(Ljava/lang/String;II)V
    invokestatic Check/done()V
    return
.end method

; a * 500 + a
.method static longOverInt(I)J
    .limit stack 4
    .limit locals 3
    iload_0
    istore_2
    iload_0
    i2l
    lstore_0
    lload_0
    ldc2_w 500
    lmul
    iload_2
    i2l
    ladd
    lreturn
.end method

; Local 2 is an int before and after the long in 1 and 2.
.method static longOverLast(II)I
    .limit stack 5
    .limit locals 3
    iload_1
    istore_2
    iinc 2 5
    iload_0
    iload_2
    imul
    iload_1
    i2l
    lstore_1
    lload_1
    ldc2_w 1000
    lmul
    l2i
    iadd
    istore_2
    iload_2
    sipush 538
    isub
    ireturn
.end method

; The long also takes the next local, which lies on the other side of the return address.
.method static longOverStack(IIII)I
    .limit stack 4
    .limit locals 5
    iload_3
    i2l
    ldc2_w 1000
    lmul
    lstore_3
    invokestatic java/lang/System/currentTimeMillis()J
    pop2
    lload_3
    l2d
    d2i
    bipush 9
    iadd
    ireturn
.end method

.method static doubleOverFloat(F)I
    .limit stack 4
    .limit locals 2
    fload_0
    f2d
    ldc2_w 100.0
    dmul
    dstore_0
    invokestatic java/lang/System/currentTimeMillis()J
    pop2
    dload_0
    d2i
    ireturn
.end method

.method static doubleOverHalf(IDI)I
    .limit stack 4
    .limit locals 4
    dload_1
    iload_0
    i2d
    dadd
    dstore_0
    invokestatic java/lang/System/currentTimeMillis()J
    pop2
    dload_0
    ldc2_w 10.0
    dmul
    d2i
    iload_3
    iadd
    ireturn
.end method

.method static floatOverInt(I)I
    .limit stack 2
    .limit locals 1
    iload_0
    i2f
    fstore_0
    fload_0
    ldc 11.0
    fmul
    f2i
    istore_0
    iload_0
    ireturn
.end method

.method static intOverFloat(F)I
    .limit stack 2
    .limit locals 1
    fload_0
    ldc 5.0
    fmul
    f2i
    istore_0
    iinc 0 1
    iload_0
    ireturn
.end method

.method static wordsOverFloats(DFI)I
    .limit stack 4
    .limit locals 4
    dload_0
    fload_2
    f2d
    dadd
    iload_3
    i2d
    dadd
    d2l
    lstore_2
    iconst_5
    istore_1
    iinc 1 3
    lload_2
    ldc2_w 100
    lmul
    iload_1
    i2l
    ladd
    lstore_0
    lload_0
    l2i
    ireturn
.end method

.method static addressOverFloat(F)I
    .limit stack 1
    .limit locals 2
    fload_0
    f2i
    istore_1
    jsr Add
    jsr Add
    iload_1
    ireturn
Add:
    astore_0
    iinc 1 10
    ret 0
.end method

; Local 1 is an int, a float, then half of the double in 0 and 1; in the handler it is the int.
.method static threeTypes(I)I
    .limit stack 4
    .limit locals 4
    bipush 31
    istore_1
    iload_0
    istore_3
Try:
    iload_1
    iload_3
    idiv
    istore_2
End:
    iload_2
    i2f
    fstore_1
    iload_3
    ifeq Join
    fload_1
    ldc 4.0
    fmul
    fstore_1
Join:
    fload_1
    f2d
    dstore_0
    dload_0
    ldc2_w 61.0
    dmul
    d2i
    istore_1
    iload_1
    iconst_1
    iadd
    ireturn
Handler:
    pop
    iload_1
    bipush 100
    imul
    ireturn
.catch java/lang/ArithmeticException from Try to End using Handler
.end method

; The parameter's place follows those of the stack.
.method static swap(I)I
    .limit stack 2
    .limit locals 1
    ldc 30.0
    ldc 10.0
    swap
    fsub
    f2i
    iload_0
    swap
    isub
    ireturn
.end method

; 31 times the low word of a ^ b, and the high one. The int goes below the long, which moves over half of itself.
.method static movedLong(JJ)I
    .limit stack 8
    .limit locals 5
    lload_0
    lload_2
    lxor
    iconst_1
    dup_x2
    pop
    dup2
    l2i
    bipush 31
    imul
    istore 4
    bipush 32
    lushr
    l2i
    iload 4
    iadd
    ireturn
.end method

; 31 times the high word of a ^ b, then the low one and 1: here the low word is read behind the branch.
.method static movedWord(JJ)I
    .limit stack 8
    .limit locals 5
    lload_0
    lload_2
    lxor
    iconst_1
    dup_x2
    pop
    dup2
    bipush 32
    lushr
    l2i
    bipush 31
    imul
    istore 4
    iload 4
    ifeq NoHighWord
    l2i
    iadd
    iload 4
    iadd
    ireturn
NoHighWord:
    l2i
    iadd
    ireturn
.end method

; A double and a float wait while a double is chosen above them.
.method static mixedStack(I)I
    .limit stack 10
    .limit locals 1
    ldc2_w 5000.0
    ldc 400.0
    iload_0
    ifeq Other
    iload_0
    i2d
    ldc2_w 30.0
    dadd
    goto Join
Other:
    ldc2_w 9.0
Join:
    dup2_x1
    pop2
    f2d
    dadd
    dadd
    d2i
    ireturn
.end method

; An int and a double wait on the stack while the subroutine runs; each caller keeps something else in its locals.
.method static overSubroutine(I)I
    .limit stack 8
    .limit locals 6
    sipush 1000
    istore_1
    iload_0
    istore 4
    bipush 7
    ldc2_w 50.0
    jsr Hundredfold
    iload_1
    iload 4
    iadd
    i2d
    dadd
    d2i
    iadd
    istore_2
    iconst_2
    istore 4
    iload_2
    ldc2_w 0.5
    jsr Hundredfold
    d2i
    iadd
    iload 4
    iadd
    ireturn
Hundredfold:
    astore_3
    iload 4
    bipush 100
    imul
    istore 4
    ldc2_w 4.0
    dmul
    ldc2_w 4.0
    ddiv
    ret 3
.end method

; The subroutine overwrites local 1 only after the division that raises.
.method static thrownInSubroutine(I)I
    .limit stack 3
    .limit locals 3
    bipush 42
    istore_1
    jsr Divide
    jsr Divide
    iload_1
    ireturn
Divide:
    astore_2
Try:
    iconst_1
    iload_0
    idiv
    pop
End:
    iconst_0
    istore_1
    ret 2
Handler:
    pop
    iload_1
    ireturn
.catch java/lang/ArithmeticException from Try to End using Handler
.end method

; array[a] = array[b], both indexes exchanged on the stack by a subroutine.
.method static leftIndexes(II)I
    .limit stack 5
    .limit locals 4
    iconst_2
    newarray int
    astore_3
Begin:
    iconst_0
    iconst_0
    jsr Both
    aload_3
    dup_x2
    swap
    iaload
    iastore
End:
    iload_0
    ireturn
Caught:
    pop
    bipush 77
    ireturn
Both:
    astore_2
    pop2
    iload_0
    iload_1
    ret 2
.catch java/lang/ArrayIndexOutOfBoundsException from Begin to End using Caught
.end method
