; Initialised before its subclass Constants, whose constants it reads.

.source ConstantsParent.j
.class public ConstantsParent
.super java/lang/Object

.field static seen Ljava/lang/String;

.method static <clinit>()V
    .limit stack 3
    .limit locals 0
    getstatic Constants/TEXT Ljava/lang/String;
    getstatic Constants/NUMBER J
    invokestatic java/lang/String/valueOf(J)Ljava/lang/String;
    invokevirtual java/lang/String/concat(Ljava/lang/String;)Ljava/lang/String;
    putstatic ConstantsParent/seen Ljava/lang/String;
    return
.end method
