; What a class asks for and does not get: each case is tried twice and prints the error that it ends with.
;
; run:
; run: MORAV_RESOLVE=late

.source Linkage.j
.class public Linkage
.super java/io/OutputStream

.field static s I
.field i I

.method public <init>()V
    .limit stack 1
    .limit locals 1
    aload_0
    invokespecial java/io/OutputStream/<init>()V
    return
.end method

.method public static main([Ljava/lang/String;)V
    .limit stack 3
    .limit locals 3
    iconst_0
    istore_1
next:
    iload_1
    bipush 56
    if_icmpge done
    iload_1
    iconst_1
    ishr
    invokestatic Linkage/run(I)V
    getstatic java/lang/System/out Ljava/io/PrintStream;
    ldc "no error"
    invokevirtual java/io/PrintStream/println(Ljava/lang/String;)V
    goto after
tried:
    astore_2
    getstatic java/lang/System/out Ljava/io/PrintStream;
    aload_2
    invokevirtual java/io/PrintStream/println(Ljava/lang/Object;)V
after:
    iinc 1 1
    goto next
done:
    return
.catch java/lang/Throwable from next to tried using tried
.end method

.method static native missing()V
.end method

.method static withHandler()V
    .limit stack 2
    .limit locals 0
start:
    iconst_1
    iconst_0
    idiv
    pop
end:
    return
handler:
    pop
    return
.catch no/such/Exception from start to end using handler
.end method

.method static run(I)V
    .limit stack 4
    .limit locals 2
    new Linkage
    dup
    invokespecial Linkage/<init>()V
    astore_1
    iload_0
    tableswitch 0
        c0
        c1
        c2
        c3
        c4
        c5
        c6
        c7
        c8
        c9
        c10
        c11
        c12
        c13
        c14
        c15
        c16
        c17
        c18
        c19
        c20
        c21
        c22
        c23
        c24
        c25
        c26
        c27
        default: none
c0:
    getstatic Linkage/t I
    pop
    return
c1:
    getstatic Linkage/s J
    pop2
    return
c2:
    invokestatic Linkage/run()V
    return
c3:
    aload_1
    lconst_0
    invokevirtual Linkage/run(J)V
    return
c4:
    new no/such/Type
    pop
    return
c5:
    aload_1
    getfield Linkage/s I
    pop
    return
c6:
    iconst_1
    putstatic Linkage/i I
    return
c7:
    invokestatic Linkage/flush()V
    return
c8:
    aload_1
    iconst_0
    invokevirtual Linkage/run(I)V
    return
c9:
    new java/lang/Runnable
    pop
    return
c10:
    new java/lang/Number
    pop
    return
c11:
    ldc "text"
    getfield java/lang/String/count I
    pop
    return
c12:
    iconst_0
    putstatic java/lang/Integer/MAX_VALUE I
    return
c13:
    aload_1
    invokeinterface java/lang/Runnable/run()V 1
    return
c14:
    aload_1
    iconst_0
    invokevirtual Linkage/write(I)V
    return
c15:
    invokestatic Linkage/missing()V
    return
c16:
    new java/lang/Natural
    pop
    return
c17:
    invokestatic Linkage/withHandler()V
    return
c18:
    iconst_2
    anewarray no/such/Type
    pop
    return
c19:
    aload_1
    checkcast no/such/Type
    pop
    return
c20:
    aload_1
    invokevirtual java/lang/Runnable/run()V
    return
c21:
    iconst_0
    newarray int
    invokeinterface java/lang/Runnable/run()V 1
    return
c22:
    aload_1
    invokeinterface java/lang/Runnable/hashCode()I 1
    pop
    return
c23:
    iconst_0
    newarray int
    invokeinterface java/lang/Runnable/hashCode()I 1
    pop
    return
; Whoever is asked for is found before anybody sees that the receiver is null.
c24:
    aconst_null
    invokevirtual no/such/Type/run()V
    return
c25:
    aconst_null
    invokeinterface no/such/Type/run()V 1
    return
c26:
    aconst_null
    invokevirtual java/lang/Object/hashCode()I
    pop
    return
c27:
    aconst_null
    invokeinterface java/lang/Runnable/run()V 1
none:
    return
.end method
