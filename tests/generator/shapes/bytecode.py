"""Bytecode that no source compiler writes: jumps into loops, subroutines, values that wait on the stack."""

import re

from rules import Writer, assembly_class, read

# " ; " ends a line. Locals: 0 1 ints, 2 3 arrays of ints, 4 of bytes, 5 an object; then 6 to 10 ints, 11 the fuel, 12 a long,
# 14 an array, 15 an exception, 16 where a subroutine returns to, 17 an object.
RULES = r"""
i: 0 | 1 | 6 | 7 | 8 | 9
w: 1 | 7 | 8 | 9
array: aload 2 | aload 2 | aload 3 | aload 3 | aload 14 | getstatic Generated/ia [I | aload 2 ; aload 3 ; astore 14
    aload 3 ; dup ; astore 14
    bipush 9 ; newarray int ; dup ; astore 14 | getstatic Generated/iaa [[I ; $index ; aaload
o: 5 | 17
const: iconst_0 | iconst_1 | iconst_2 | iconst_3 | iconst_5 | iconst_m1 | bipush 7 | bipush 127 | bipush -128 | sipush 255
    sipush 1000 | sipush -129
    ldc 2147483647 | ldc -2147483648 | ldc 2147483646 | iconst_1 | iconst_2
calculates: iadd | isub | iadd | isub | imul | iand | ior | ixor | ishl | ishr | iushr
int:
 *9 iload $i
 *3 $const | $int ; $int ; $calculates | $int ; $const ; $calculates | $array ; $index ; iaload
 *2 $array ; arraylength | aload $o ; getfield Thing/i I
    $int ; $int ; idiv | $int ; $const ; irem | $int ; i2b | $int ; i2c | $int ; i2s | $int ; ineg | aload 4 ; $index ; baload
    $int ; $int ; invokestatic java/lang/Math/max(II)I | $int ; invokestatic java/lang/Math/abs(I)I | getstatic Generated/i0 I
    aload $o ; invokevirtual Thing/get()I | aload $o ; $int ; invokevirtual Thing/virtual(I)I
    aload $o ; $int ; invokevirtual Thing/checked(I)I
    $int ; invokestatic Generated/log(I)I | iload 7 ; iinc 7 1 | iload 8 ; iinc 8 -3 | iload 9 ; iinc 9 127
    $int ; dup ; istore $w
    $if @a ; $int ; goto @b ; @a: ; $int ; @b: | lload 12 ; l2i | $int ; $int ; swap ; isub
    getstatic Generated/la [J ; $index ; laload ; l2i
    $int ; i2d ; getstatic Generated/d0 D ; dadd ; d2i | $int ; $int ; dup_x1 ; isub ; ixor
    $int ; $int ; $int ; dup2_x1 ; isub ; iadd ; iadd ; iadd
    lload 12 ; $int ; dup_x2 ; i2l ; ladd ; l2i ; iadd
    $int ; @t: ; iinc 11 -1 ; iinc 9 1 ; iload 11 ; iconst_3 ; irem ; ifgt @t
    ldc "some text" ; $index ; invokevirtual java/lang/String/charAt(I)C
index: iload $i | iload $i | iload $i ; iconst_1 ; iadd | iload $i ; iconst_1 ; isub | iload $i ; bipush 7 ; iand | iconst_0
    iconst_2 | bipush 7 | iload 6
compares: lt | ge | le | gt | eq | ne
if:
 *3 iload $i ; $array ; arraylength ; if_icmp$compares | $int ; $int ; if_icmp$compares | $int ; if$compares
    aload $o ; ifnull | aload 14 ; ifnonnull | $array ; $array ; if_acmpeq | lload 12 ; $int ; i2l ; lcmp ; if$compares
fuel: iinc 11 -1 ; iload 11 ; ifle END
statements: $statement | $statement ; $statement | $statement ; $statement ; $statement
simple:
 *3 $int3 ; istore $w | $array ; $index ; $int2 ; iastore | iload 10 ; $int3 ; ixor ; sipush 31 ; imul ; istore 10
 *2 $array ; $index ; dup2 ; iaload ; $int2 ; iadd ; iastore | iinc $w 1 | iinc $w -200 | $choice
    aload 4 ; $index ; $int1 ; bastore | $array ; $index ; $int1 ; dup_x2 ; iastore ; pop | $array ; astore 14
    aload 5 ; getfield Thing/next LThing; ; astore 17
    aload $o ; $int2 ; putfield Thing/i I | $int2 ; putstatic Generated/i1 I | $int1 ; i2l ; lload 12 ; ladd ; lstore 12
    $int2 ; pop | aload 5 ; astore 17 | aload $o ; getfield Thing/i I ; pop | aload $o ; getfield Thing/l J ; pop2
    aload 2 ; iconst_1 ; aload 3 ; iconst_0 ; iload 8 ; invokestatic \
        java/lang/System/arraycopy(Ljava/lang/Object;ILjava/lang/Object;II)V
# In a subroutine
within: $simple | $simple | $if1 @a ; $simple ; @a: | @t: ; $simple ; iinc 11 -1 ; iload 11 ; iconst_3 ; irem ; ifgt @t
    $if1 @a ; $simple ; ret 16 ; @a:
# One of two values, as a minimum, a sign or an absolute value
choice: iload $i ; iload $i ; if_icmp$compares @a ; $one ; istore $w ; goto @b ; @a: ; $one ; istore $w ; @b:
    iload $i ; if$compares @a ; $one ; goto @b ; @a: ; $one ; @b: ; istore $w
    lload 12 ; lconst_0 ; lcmp ; if$compares @a ; lload 12 ; goto @b ; @a: ; lload 12 ; lneg ; @b: ; lstore 12
    iload $i ; ifne @t ; iload $i ; ifne @t ; iload $i ; ifeq @e ; @t: ; $one ; istore $w ; @e:
one: iload $i | iload $i | iload $i ; ineg | $const | iconst_0 | iconst_1
statement:
 *6 $simple | MARK ; $simple
 *2 $if2 @a ; $statements ; @a: | $if2 @a ; $statements ; goto @b ; @a: ; $statements ; @b:
 *3 $loop
 *2 $fuel ; $if1 @a ; goto ANYWHERE ; @a:
    jsr S0 ; nop | jsr S1 ; nop | jsr S3 ; nop | @a: ; $statements ; nop ; @b: ; CATCH $exception @a @b
    $if1 @a ; jsr S2 ; @a: ; nop | $if1 @a ; aconst_null ; goto S2 ; @a: ; nop
    $int2 ; tableswitch 0 ; @a ; @b ; @c ; default : @d ; @a: ; $simple ; goto @e ; @b: ; $simple ; @c: ; $simple ; goto @e \
        ; @d: ; $simple ; @e:
    $int1 ; lookupswitch ; -5 : @a ; 0 : @b ; 1 : @a ; 1000 : @c ; default : @e ; @a: ; $simple ; @b: ; $one ; istore $w ; \
        goto @e ; @c: ; $statement ; @e:
    $int2 ; lookupswitch ; -2 : @b ; -1 : @c ; 0 : @a ; 1 : @b ; 2 : @c ; 4 : @b ; 5 : @c ; 6 : @a ; 7 : @b ; 8 : @c \
        ; default : @e ; @a: ; $simple ; @b: ; $simple ; goto @e ; @c: ; $statement ; @e:
    $int2 ; lookupswitch ; default : @a ; @a: | $fuel ; $int1 ; tableswitch 0 ; ANYWHERE ; @a ; default : ANYWHERE ; @a:
    $fuel ; $int1 ; lookupswitch ; default : ANYWHERE
exception: java/lang/ArrayIndexOutOfBoundsException | java/lang/NullPointerException | java/lang/ArithmeticException
    java/lang/RuntimeException | all
first: iconst_0 | iconst_0 | iconst_1 | iconst_m1 | iload $i | ldc 2147483640
last: aload 2 ; arraylength | aload 3 ; arraylength | $array ; arraylength | iload 0 | iload 1 | bipush 8 | bipush 6
    ldc 2147483647
step: iinc $k 1 | iinc $k 1 | iinc $k 1 | iinc $k 2 | iinc $k 3 | iload $k ; iconst_1 ; iadd ; istore $k
# Tested at the begin, at the end, entered in the middle, and backwards
loopform:
    $first ; istore $k ; @t: ; iload $k ; $last ; if_icmpge @e ; $fuel ; $statements ; $step ; goto @t ; @e:
    $first ; istore $k ; goto @x ; @t: ; $fuel ; $statements ; $step ; @x: ; iload $k ; $last ; if_icmplt @t
    $first ; istore $k ; @t: ; $fuel ; $statements ; $step ; iload $k ; $last ; if_icmp$compares @t
    $last ; istore $k ; @t: ; iinc $k -1 ; iload $k ; iflt @e ; $fuel ; $statements ; goto @t ; @e:
    @t: ; $fuel ; $if1 @e ; $statements ; $if1 @t ; $statements ; goto @t ; @e:
    $first ; istore $k ; @t: ; $fuel ; $statements ; $step ; $int1 ; lookupswitch ; 0 : @e ; 5 : @t ; default : @t ; @e:
counting: 6 | 6 | 7 | 8 | 9
"""
KNOWN = read(RULES)
TYPE = "(II[I[I[BLThing;)I"
ARGUMENTS = [f"invokestatic Generated/{name}" for name in "anInt()I anInt()I ints()[I ints()[I bytes()[B aThing()LThing;".split()]
HEAD = f""".method static m%d{TYPE}
.limit stack 80
.limit locals 19
iconst_0 ; istore 6 ; iload 0 ; istore 7 ; iconst_2 ; istore 8 ; iload 1 ; istore 9 ; iconst_1 ; istore 10
bipush 60 ; istore 11 ; lconst_1 ; lstore 12 ; aload 2 ; astore 14 ; aconst_null ; astore 15 ; aload 5 ; astore 17 ; BEGIN: ; nop"""
RESULT = "END: ; iload 10 ; {} ; lload 12 ; l2i ; ixor ; ireturn".format(
    " ; ".join(f"sipush 31 ; imul ; iload {i} ; iadd" for i in (6, 7, 8, 9))
)
HANDLER = "astore 15 ; iinc 11 -2 ; iload 10 ; iload 7 ; ixor ; istore 10 ; iload 11 ; ifle END ; goto"


def statement(writer, depth):
    """Between comments, so that it can be cut out."""
    return f";( ; {writer.ways('statement', depth)} ; ;)"


def loop(writer, depth):
    outer = writer.fixed.get("k")
    writer.fixed["k"] = writer.text("counting")
    text = writer.text("loopform", depth)
    writer.fixed["k"] = outer
    return text


def method(writer, number):
    """Unlike expressions, statements find nothing on the stack, so that jumps may lead to any of them that is marked."""
    body = " ; ".join(writer.text("statements") for _ in range(writer.random.randint(1, 4)))
    marks = [f"MARK{i}" for i in range(len(re.findall(r"MARK", body)))]
    names = iter(marks)
    body = re.sub("MARK", lambda _: f"{next(names)}:", body)
    body = re.sub("ANYWHERE", lambda _: writer.random.choice(marks or ["END"]), body)
    tables, handlers = [], []

    def protect(match):
        kind, begin, end = match.groups()
        handlers.append(f"H{len(handlers)}: ; {HANDLER} {writer.random.choice([end, end, *marks])}")
        tables.append(f".catch {kind} from {begin} to {end} using H{len(handlers) - 1}")
        return "nop"

    body = re.sub(r"CATCH (\S+) (\S+) (\S+)", protect, body)
    subroutines = [f"S{i}: ; astore 16 ; {writer.text('within')} ; {writer.text('simple')} ; ret 16" for i in (0, 1)]
    leaves = f"{writer.text('simple')} ; {writer.text('fuel')} ; goto {writer.random.choice([*marks, 'END'])}"
    subroutines.append(f"S3: ; astore 18 ; jsr S0 ; {writer.text('simple')} ; jsr S{writer.random.choice([0, 1])} ; ret 18")
    subroutines.append(f"S2: ; astore 16 ; {leaves}")  # so that a goto may lead there, too
    if writer.random.random() < 0.3:
        tables.append(".catch all from BEGIN to END using OUT")
        handlers.append("OUT: ; astore 15 ; iload 10 ; iload 6 ; iadd ; iload 7 ; ixor ; ireturn")
    parts = [HEAD % number, body, RESULT, *handlers, *subroutines, *tables, ".end method"]
    return "\n".join(parts)


def write_class(name, seed, count):
    writer = Writer(KNOWN, seed, name, {"statement": statement, "loop": loop})
    calls = [[*ARGUMENTS, f"invokestatic {name}/m{i}{TYPE}", "invokestatic Generated/add(I)V"] for i in range(count)]
    return assembly_class(name, calls, [method(writer, i).replace(" ; ", "\n") for i in range(count)])
