; Exception ranges, subroutines, loops and switches as no source compiler lays them out.
;
; run:
; run: VORL_COMPILEOPT=NDUPLPCNTR

.source Corners.j
.class public Corners
.super java/lang/Object
.implements java/lang/Runnable

.field static sign Ljava/lang/Object;
.field static counter I
.field static initial I

; The loop is entered while it runs, behind the only call of its subroutine.
.method static <clinit>()V
    .limit stack 2
    .limit locals 2
    jsr Sum
    getstatic Corners/initial I
    iconst_3
    imul
    putstatic Corners/initial I
    return
Sum:
    astore_1
    iconst_0
    istore_0
Next:
    getstatic Corners/initial I
    iload_0
    iadd
    putstatic Corners/initial I
    iinc 0 1
    iload_0
    ldc 300000
    if_icmplt Next
    ret 1
.end method

.method public static main([Ljava/lang/String;)V
    .limit stack 10
    .limit locals 1
    ldc "region behind a subroutine"
    bipush 8
    iconst_0
    invokestatic Corners/regionAfterSubroutine(II)I
    bipush 77
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "range that begins with dead code"
    iconst_0
    invokestatic Corners/rangeOverDeadCode(I)I
    bipush 78
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "subroutine that throws"
    iconst_1
    invokestatic Corners/endlessSubroutine(I)I
    bipush 79
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "subroutine that the method runs into"
    iconst_0
    invokestatic Corners/runsIntoSubroutine(I)I
    iconst_2
    invokestatic Corners/runsIntoSubroutine(I)I
    imul
    bipush 27
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "subroutine that is only called behind one that leaves"
    iconst_1
    invokestatic Corners/lostSubroutine(I)I
    iconst_4
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "subroutine in a subroutine"
    iconst_3
    invokestatic Corners/nestedSubroutines(I)I
    sipush 2051
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "range that ends at a folded store"
    iconst_0
    invokestatic Corners/rangeOverIncrement(I)I
    bipush 81
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "range of which nothing is reached"
    iconst_5
    invokestatic Corners/deadRange(I)I
    iconst_2
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "handler that guards itself against another class"
    iconst_0
    invokestatic Corners/overlap(I)I
    bipush 82
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "jump to a handler"
    bipush 20
    invokestatic Corners/jumpToHandler(I)I
    bipush 25
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "exception to the same handler"
    iconst_0
    invokestatic Corners/jumpToHandler(I)I
    bipush 105
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "double that grows in a loop with two ways in"
    iconst_0
    invokestatic Corners/doublings(I)I
    sipush 1024
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "the same loop, entered the other way"
    iconst_1
    invokestatic Corners/doublings(I)I
    sipush 1025
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "handler for every object"
    iconst_0
    invokestatic Corners/catchObject(I)I
    bipush 84
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "index stored while it waits on the stack"
    iconst_0
    invokestatic Corners/storedIndex(I)I
    bipush -5
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "index counted while it waits on the stack"
    iconst_2
    invokestatic Corners/countedIndex(I)I
    bipush -5
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "array exchanged while it waits on the stack"
    iconst_2
    invokestatic Corners/exchangedArray(I)I
    bipush -5
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "two branches in a row before a loop"
    bipush 9
    bipush 12
    invokestatic Corners/branchPair(II)I
    sipush 186
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "largest operand stack"
    iconst_5
    iconst_3
    invokestatic Corners/largestStack(II)I
    iconst_3
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "switch without cases before a common return"
    bipush 9
    invokestatic Corners/noCases(I)I
    bipush 18
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "loop that only a switch closes"
    bipush 8
    invokestatic Corners/switchLoop(I)I
    bipush 71
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "more locals than a frame can hold"
    iconst_2
    bipush 7
    invokestatic Corners/manyLocals(II)I
    bipush 10
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "recursion whose arguments change places"
    invokestatic Corners/overflows()I
    bipush 83
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "words below a result"
    invokestatic Corners/callsLeaver()I
    sipush 1000
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "initialiser's loop in a subroutine"
    getstatic Corners/initial I
    ldc 1855563824
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "inherited field that hides another"
    getstatic Fields$Heir/rank I
    getstatic Fields$Faced/rank I
    isub
    bipush 28
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "handler that dead code calls"
    iconst_0
    invokestatic Corners/deadCall(I)Ljava/lang/Object;
    instanceof java/lang/ArithmeticException
    iconst_1
    invokestatic Check/equal(Ljava/lang/String;II)V
    ldc "recursion with the largest operand stack"
    ldc2_w 2
    aconst_null
    invokestatic Corners/largestStackRecursion(J[I)J
    l2i
    iconst_1
    invokestatic Check/equal(Ljava/lang/String;II)V
    new java/lang/Thread
    dup
    new Corners
    dup
    invokespecial Corners/<init>()V
    invokespecial java/lang/Thread/<init>(Ljava/lang/Runnable;)V
    astore_0
    aload_0
    invokevirtual java/lang/Thread/start()V
    ldc2_w 50
    invokestatic java/lang/Thread/sleep(J)V
    ldc "sign"
    putstatic Corners/sign Ljava/lang/Object;
    aload_0
    invokevirtual java/lang/Thread/join()V
    invokestatic Corners/foreignMonitor()V
    invokestatic Check/done()V
    return
.end method

.method public <init>()V
    .limit stack 1
    .limit locals 1
    aload_0
    invokespecial java/lang/Object/<init>()V
    return
.end method

.method public run()V
    .limit stack 2
    .limit locals 1
    iconst_0
    iconst_5
    invokestatic Corners/waits(II)V
    return
.end method

; The inner loop ends by itself, the one around it has two ways in and waits for the sign.
.method static waits(II)V
    .limit stack 2
    .limit locals 3
    iconst_0
    istore_2
    iload_0
    ifeq Inner
    goto Sign
Inner:
    iinc 2 1
    iload_2
    iload_1
    if_icmplt Inner
    iconst_0
    istore_2
Sign:
    getstatic Corners/sign Ljava/lang/Object;
    ifnull Inner
    return
.end method

; Rounds until 1 has become infinite. Each hands on the double by way of another local.
.method static doublings(I)I
    .limit stack 4
    .limit locals 6
    iconst_0
    istore_1
    dconst_1
    dstore_2
    dconst_1
    dstore 4
    iload_0
    ifne Second
First:
    dload_2
    dload_2
    dadd
    dstore 4
Second:
    dload 4
    dstore_2
    iinc 1 1
    dload_2
    dload_2
    dsub
    dconst_0
    dcmpl
    ifeq First
    iload_1
    ireturn
.end method

; The trace names the method that leaves a monitor of nobody.
.method static foreignMonitor()V
    .limit stack 2
    .limit locals 0
    .catch java/lang/IllegalMonitorStateException from begin to end using end
begin:
    ldc "monitor"
    monitorexit
    return
end:
    getstatic java/lang/System/out Ljava/io/PrintStream;
    invokevirtual java/lang/Throwable/printStackTrace(Ljava/io/PrintStream;)V
    return
.end method

.method static catchObject(I)I
    .limit stack 2
    .limit locals 1
Start:
    iconst_1
    iload_0
    idiv
    ireturn
End:
Handler:
    pop
    bipush 84
    ireturn
    .catch java/lang/Object from Start to End using Handler
.end method

; The handler is entered with null from the code that it guards, too.
.method static jumpToHandler(I)I
    .limit stack 2
    .limit locals 3
Start:
    bipush 100
    iload_0
    idiv
    istore_0
    aconst_null
    goto Handler
End:
Handler:
    astore_2
    aload_2
    ifnull NoException
    iinc 0 100
NoException:
    iload_0
    iconst_5
    iadd
    bipush 15
    if_icmpgt Large
    iload_0
    bipush 20
    iadd
    ireturn
Large:
    iload_0
    iconst_5
    iadd
    ireturn
    .catch java/lang/ArithmeticException from Start to End using Handler
.end method

; The subroutine lies outside the range and is called from both sides of its border.
.method static regionAfterSubroutine(II)I
    .limit stack 3
    .limit locals 3
    jsr Sub
Start:
    jsr Sub
    iload_0
    iload_1
    idiv
    ireturn
End:
Handler:
    pop
    bipush 77
    ireturn
Sub:
    astore_2
    iinc 0 1
    ret 2
    .catch java/lang/ArithmeticException from Start to End using Handler
.end method

.method static rangeOverDeadCode(I)I
    .limit stack 3
    .limit locals 1
    goto Alive
Dead:
    iinc 0 1
    iinc 0 2
Alive:
    bipush 100
    iload_0
    idiv
    ireturn
End:
Handler:
    pop
    bipush 78
    ireturn
    .catch java/lang/ArithmeticException from Dead to End using Handler
.end method

; The last instruction calls a subroutine that never comes back.
.method static endlessSubroutine(I)I
    .limit stack 3
    .limit locals 2
    iload_0
    ifgt Call
    iload_0
    ifeq Other
    iconst_3
    ireturn
Other:
    jsr Thrower
Sub:
    iinc 0 5
    goto Other
Handler:
    pop
    iload_0
    bipush 78
    iadd
    ireturn
Thrower:
    astore_1
    aconst_null
    athrow
Call:
    jsr Thrower
End:
    .catch java/lang/NullPointerException from Thrower to Call using Handler
.end method

; The only jsr stands behind one that leaves.
.method static runsIntoSubroutine(I)I
    .limit stack 1
    .limit locals 2
    iload_0
    ifeq Plain
    jsr Leaver
    jsr Subroutine
Plain:
    aconst_null
Subroutine:
    astore_1
    iinc 0 3
    goto End
Leaver:
    astore_1
    bipush 9
    ireturn
End:
    iload_0
    ireturn
.end method

.method static lostSubroutine(I)I
    .limit stack 1
    .limit locals 2
    jsr Leaver
    jsr Lost
    iload_0
    ireturn
Leaver:
    astore_1
    iinc 0 3
    goto End
Lost:
    astore_1
    iload_0
    ifgt End
    ret 1
End:
    iload_0
    ireturn
.end method

.method static nestedSubroutines(I)I
    .limit stack 3
    .limit locals 4
    jsr Outer
    jsr Inner
    jsr Outer
    iload_0
    ireturn
Outer:
    astore_1
    jsr Inner
    iload_0
    sipush 1000
    if_icmpgt Back
    iinc 0 100
    jsr Inner
Back:
    ret 1
Inner:
    astore_2
    iload_0
    iconst_2
    imul
    istore_0
    iinc 0 5
    ret 2
.end method

; The range ends with a store that becomes part of one operation with the load before it.
.method static rangeOverIncrement(I)I
    .limit stack 3
    .limit locals 2
    iconst_5
    istore_1
Start:
    iload_1
    iload_0
    idiv
    istore_1
    iload_1
    iconst_1
    iadd
    istore_1
End:
    iload_1
    ireturn
Handler:
    pop
    bipush 81
    ireturn
    .catch java/lang/ArithmeticException from Start to End using Handler
.end method

.method static deadRange(I)I
    .limit stack 3
    .limit locals 1
    bipush 10
    iload_0
    idiv
    ireturn
Start:
    iconst_1
    iconst_0
    idiv
    ireturn
End:
Handler:
    pop
    iconst_m1
    ireturn
    .catch all from Start to End using Handler
.end method

; The second range begins within the first and ends behind it.
.method static overlap(I)I
    .limit stack 3
    .limit locals 2
    iconst_1
    istore_1
First:
    iinc 1 1
Second:
    bipush 10
    iload_0
    idiv
    istore_1
FirstEnd:
    aconst_null
    athrow
SecondEnd:
Null:
    pop
    bipush 83
    ireturn
Arithmetic:
    pop
    bipush 82
    ireturn
    .catch java/lang/NullPointerException from First to FirstEnd using Null
    .catch java/lang/ArithmeticException from Second to SecondEnd using Arithmetic
.end method

.method static storedIndex(I)I
    .limit stack 4
    .limit locals 3
    iconst_3
    newarray int
    invokestatic Corners/same([I)[I
    astore_1
Start:
    aload_1
    iload_0
    bipush 6
    istore_0
    iaload
    pop
    aload_1
    iload_0
    iaload
    ireturn
End:
Handler:
    pop
    bipush -5
    ireturn
    .catch java/lang/ArrayIndexOutOfBoundsException from Start to End using Handler
.end method

.method static countedIndex(I)I
    .limit stack 4
    .limit locals 3
    iconst_3
    newarray int
    invokestatic Corners/same([I)[I
    astore_1
Start:
    aload_1
    iload_0
    iinc 0 1
    iaload
    pop
    aload_1
    iload_0
    iaload
    ireturn
End:
Handler:
    pop
    bipush -5
    ireturn
    .catch java/lang/ArrayIndexOutOfBoundsException from Start to End using Handler
.end method

.method static exchangedArray(I)I
    .limit stack 4
    .limit locals 3
    iconst_3
    newarray int
    invokestatic Corners/same([I)[I
    astore_1
Start:
    aload_1
    iload_0
    iconst_1
    newarray int
    astore_1
    iaload
    pop
    aload_1
    iload_0
    iaload
    ireturn
End:
Handler:
    pop
    bipush -5
    ireturn
    .catch java/lang/ArrayIndexOutOfBoundsException from Start to End using Handler
.end method

; What one round leaves for the next: n &= 15; t = 1; do { s += t; ...; t = 3 * n; ... } while (--n > 0);
.method static branchPair(II)I
    .limit stack 2
    .limit locals 4
    iload_0
    bipush 15
    iand
    istore_0
    iconst_1
    istore_2
    iconst_0
    istore_3
    iload_0
    iload_1
    ifeq Drop
    ifne Loop
    goto Loop
Drop:
    pop
Loop:
    iload_3
    iload_2
    iadd
    istore_3
    iload_0
    iconst_1
    iand
    ifeq Even
    iinc 3 5
Even:
    iload_0
    iconst_3
    imul
    istore_2
    iload_0
    iconst_2
    iand
    ifeq Next
    iinc 3 7
Next:
    iinc 0 -1
    iload_0
    ifgt Loop
    iload_3
    ireturn
.end method

.method static same([I)[I
    .limit stack 1
    .limit locals 1
    aload_0
    areturn
.end method

.method static noCases(I)I
    .limit stack 2
    .limit locals 1
    iload_0
    ifle Negative
    iload_0
    bipush 7
    if_icmpgt Large
    iinc 0 5
    iload_0
    lookupswitch
        default : Return
Negative:
    iinc 0 7
    iload_0
    lookupswitch
        default : Return
Large:
    iinc 0 9
    iload_0
    lookupswitch
        default : Return
Return:
    iload_0
    ireturn
.end method

; n & 7 | 8 rounds. The first adds 1, the others 10: what local 2 holds at the top changes.
.method static switchLoop(I)I
    .limit stack 2
    .limit locals 3
    iload_0
    bipush 7
    iand
    bipush 8
    ior
    istore_0
    iconst_0
    istore_1
    iconst_3
    istore_2
Top:
    iload_2
    iconst_3
    if_icmpne Other
    iinc 1 1
    goto Join
Other:
    iinc 1 10
Join:
    iload_0
    iconst_2
    irem
    istore_2
    iinc 0 -1
    iload_0
    tableswitch 0 0
        Out
        default : Top
Out:
    iload_1
    ireturn
.end method

.method static largestStack(II)I
    .limit stack 65535
    .limit locals 2
    iload_0
    ifle First
    iload_1
    goto Return
First:
    iload_0
Return:
    ireturn
.end method

.method static deadCall(I)Ljava/lang/Object;
    .limit stack 2
    .limit locals 2
Start:
    iconst_1
    iload_0
    idiv
    pop
    aconst_null
    areturn
End:
Handler:
    astore_1
    aload_1
    areturn
    jsr Handler
    aconst_null
    areturn
    .catch all from Start to End using Handler
.end method

; n - f(n - 1): a loop in its place would want more. The second parameter is for nobody.
.method static largestStackRecursion(J[I)J
    .limit stack 65535
    .limit locals 3
    lload_0
    lconst_0
    lcmp
    ifgt On
    lconst_0
    lreturn
On:
    lload_0
    lload_0
    lconst_1
    lsub
    aconst_null
    invokestatic Corners/largestStackRecursion(J[I)J
    lsub
    lreturn
.end method

; Ends by calling itself, for which the compiler would want one more.
.method static manyLocals(II)I
    .limit stack 4
    .limit locals 65535
    iload_0
    ifgt On
    iload_1
    ireturn
On:
    iload_0
    iload_0
    iconst_1
    isub
    iload_1
    invokestatic Corners/manyLocals(II)I
    iadd
    ireturn
.end method

; The second parameter is always 5, though 1 less than it is computed before. The third one is for nobody.
.method static endless(II[I)I
    .limit stack 5
    .limit locals 3
    iload_1
    ifgt On
    iload_1
    ireturn
On:
    iconst_0
    iconst_0
    aconst_null
    invokestatic Corners/endless(II[I)I
    iconst_5
    iload_1
    iconst_1
    isub
    swap
    aconst_null
    invokestatic Corners/endless(II[I)I
    iadd
    ireturn
.end method

.method static overflows()I
    .limit stack 3
    .limit locals 0
Begin:
    iconst_5
    iconst_5
    aconst_null
    invokestatic Corners/endless(II[I)I
    ireturn
End:
    pop
    bipush 83
    ireturn
    .catch java/lang/StackOverflowError from Begin to End using End
.end method

; Returns 1 and leaves 100 below it. The branch keeps the body out of the calling block.
.method static leavesWord(I)I
    .limit stack 3
    .limit locals 1
    bipush 100
    iload_0
    ifeq Return
    getstatic Corners/counter I
    iconst_1
    iadd
    putstatic Corners/counter I
Return:
    iconst_1
    ireturn
.end method

; 100 for each round: 3 + 1 is less than 50.
.method static callsLeaver()I
    .limit stack 3
    .limit locals 2
    iconst_0
    istore_0
    iconst_0
    istore_1
Round:
    iconst_3
    iload_0
    iconst_1
    iand
    invokestatic Corners/leavesWord(I)I
    iadd
    bipush 50
    if_icmplt Small
    iinc 1 1
    goto Next
Small:
    iinc 1 100
Next:
    iinc 0 1
    iload_0
    bipush 10
    if_icmplt Round
    iload_1
    ireturn
.end method
