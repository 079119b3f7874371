"""The rules that every shape begins with: typed names, expressions, conditions and statements. compare.py explains them.

A rule named after a Java type answers an expression of that type, a rule with one letter one of its variables:
i ints, l longs, d doubles, s strings, o objects (Thing), a arrays of ints, m rows. Most may be assigned to.
"""

RULES = r"""
code: $statements $statements return $result; | $statements $statements $statements return $result;
type: int
modifiers: static
variables:
    int i = 3 | int j = -1 | int n = 5 | int x = $number | int k = 0 | int w = $small | long l = $wide | long v = 7
    double d = 1.5
    double e = 0 | boolean z = false | boolean y = true | int[] a = ia | int[] b = new int[9] | int[][] m = iaa
    String s = "some text" | Thing o = plain | Thing p = new Thing(4)
members:
    static int twice(int x) { return x * 2; }
    static int at(int[] a, int x) { return a[x]; }
    static int put(int[] a, int x, int y) { return a[x] = y; }
classes:

# Names
i: i | j | k | n | w | x
counter: $i
l: l | v
d: d | e
z: z | y
s: s
o: o | p
a: a | b | a | b | m[$small] | ia
m: m

# Numbers as the source has them
small: 0 | 0 | 0 | 1 | 1 | 2 | 3 | 4 | 5 | 7
number:
    $small | $small | $small | $small | -1 | -2 | -5 | 8 | 9 | 10 | 15 | 16 | 20 | 31 | 32 | 33 | 63 | 100 | 127 | 128
    255 | 256 | -128 | -129 | 1000 | 32767 | -32768 | 65535 | 65536 | 0x12345678 | 0x1FFFFFFF | 0x20000000 | 0x40000000
    0x7FFFFFFF | 0x7FFFFFFE | 0x7FFFFFF8 | 0x80000000 | 0x80000001 | -1000000000
wide:
    0L | 1L | 2L | 3L | -1L | -2L | 7L | 10L | 16L | 31L | 32L | 64L | 255L | 1000L | 0x7FFFFFFFL | 0x80000000L
    0xFFFFFFFFL | 0x100000000L | -0x80000000L | -0x80000001L | 0x7FFFFFFFFFFFFFFFL | 0x8000000000000000L
    0xFFFFFFFF00000000L | 0x123456789ABCDEFL | -1000000000000L
real: 0.0 | 1.0 | -1.0 | 2.0 | 0.5 | 0.25 | 3.0 | 10.0 | -0.0 | -2.25 | 16.0

# Expressions
int:
 *6 $i | $counter
 *3 $number
 *4 ($int $op $int)
    ($int $op $number) | ($int $shift $int) | ($int / $number) | ($int % $number) | ($int / $int) | ($int % ($int|1))
    (- $int) | (~ $int) | ((byte) $int) | ((char) $int) | ((short) $int) | ((int) $long) | ((int) $double)
    ($test ? $int : $int) | Math.min($int, $int) | Math.max($int, $int) | Math.abs($int)
 *2 $a[$index]
    $a[$int & 7] | $a.length | $s.length() | $s.charAt($index) | $o.i | $o.b | $o.c | i0 | b0 | c0 | $assigned
    twice($int) | at($a, $index) | $o.virtual($int) | $o.single($int)
assigned: $i++ | --$i | ($i = $int) | ($i $op= $int) | ($o.i = $int) | ($a[$index] = $int) | $o.i++ | $a[$index]--
op: + | + | - | - | * | & | \| | ^
shift: << | >> | >>>
long:
 *6 $l
 *2 $wide | (long) $i
 *3 ($long $op $long)
    ($long $shift $int) | ($long / $wide) | ($long % ($long|1)) | (- $long) | ((long) $int) | $o.l | l0
    Math.max($long, $long)
    ($test ? $long : $long) | ($l = $long) | $l++
double:
 *6 $d
 *2 $real | $o.d
    ($double + $double) | ($double - $double) | ($d * $real) | ((double) $i) | (- $double) | d0
    ($test ? $double : $double) | Math.abs($double)
boolean: $test
string: $s | $s | "some text" | ("x" + $int1) | ($s + $i)
test:
 *4 ($int $compares $int) | ($i $compares $number)
    ($long $compares $long) | ($double $compares $double) | $z | ($test && $test) | ($test || $test) | !$test
    ($o == $o) | ($o != null) | (($i & $small) == 0) | ($a == $a) | ($z = $test)
    ($i >= 0 && $i < $a.length) | ($i < 0 || $i >= $a.length)
compares: < | <= | > | >= | == | !=
index:
 *4 $counter | $i
    $small | $counter + 1 | $counter - 1 | $i + $small | $i - $small | $i++ | --$i | ($i & 7)
thing: $o | $o | $o | new Thing($int1) | new Special($int1) | plain | special | $o.next | ($test ? $o : $o)

# Statements
statements: $statement | $statement $statement | $statement $statement $statement
body: $statement | $statement $statement
statement:
 *8 $i = $int3;
 *3 $i $op= $int3;
 *3 $a[$index] = $int2;
 *2 $l = $long3;
    $l $op= $long2; | $d = cut($double3); | $z = $test2; | $a[$index] $op= $int2; | $o.i = $int3; | $o.l = $long2;
    $o.d = cut($double2); | $o = $thing; | $i++; | i0 = $int2; | l0 = $long2; | $o.b = (byte) $int2; | log($int1);
 *5 if ($test2) { $body }
 *2 if ($test2) { $body } else { $body }
 *3 $loop
    if ($test2) return $result; | switch ((int) $int2) { $cases } | switch ($int1 & 3) { $cases }
    try { $body } catch ($exception @e) { $body } | try { $body } finally { $body }
    if ($test2) throw new $exception(); | synchronized ($o) { $body }
cases:
    case 0: $body break; case 1: $body default: $body
    case 3: $body case 1: $body break; case 2: $body break; case 0: $body
    default: $body break; case -1: case 7: $body
exception: RuntimeException | ArithmeticException | NullPointerException | ArrayIndexOutOfBoundsException
loop:
    for (int @k = 0; @k < $rounds; @k++) { $rest }
    for (int @k = $rounds; --@k >= 0;) { $rest }
    for (int @k = 0; @k < $a.length; @k++) { $rest }
    { int @k = 0; do { $rest } while (++@k < $rounds); }
    while (($test2) && --fuel >= 0) { $rest }
rounds: 1 | 2 | 3 | 5 | ($i & 7)
rest: $body | $body | $body | $body if ($test2) break; | if ($test2) continue; $body
"""
