; The constants of a class are there before anything of it runs, its superclass's initialiser included.

.source Constants.j
.class public Constants
.super ConstantsParent

.field public static final TEXT Ljava/lang/String; = "a constant"
.field public static final NUMBER J = 5000000000

.method public static main([Ljava/lang/String;)V
    .limit stack 2
    .limit locals 1
    getstatic java/lang/System/out Ljava/io/PrintStream;
    getstatic ConstantsParent/seen Ljava/lang/String;
    invokevirtual java/io/PrintStream/println(Ljava/lang/String;)V
    getstatic java/lang/System/out Ljava/io/PrintStream;
    getstatic Constants/TEXT Ljava/lang/String;
    invokevirtual java/io/PrintStream/println(Ljava/lang/String;)V
    return
.end method
