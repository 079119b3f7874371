"""Numbers of all types at the ends of their ranges, conversions, and more of them at a time than there are registers."""

RULES = r"""
variables+: int t = 1 | long u = -1 | long q = 5 | double g = 0.25 | double h = 3 | float f = 1 | float r = 0.5f
    Thing o = special
type: int | int | long | double
i: i | j | k | n | w | x | t
l: l | v | u | q
d: d | e | g | h
f: f | r
shifted: 0 | 1 | 2 | 3 | 4 | 5 | 7 | 8 | 15 | 16 | 24 | 27 | 30 | 31 | 32 | 33 | 40 | 47 | 48 | 62 | 63 | 64 | -1
int:
 *5 $i | ($int $op $int)
 *3 $number | ($int $op $number) | ($int $shift $shifted)
 *2 ($int / $number) | ($int % $number) | ($number $op $int) | ((int) $long) | ($int $shift $int)
    ($int / $int) | ($int % $int) | (($i << $small)|($i >>> $small)) | (- $int) | (~ $int) | ((byte) $int) | ((short) $int)
    ((char) $int)
    ((int) $double) | ((int) $float) | Math.min($int, $int) | Math.max($int, $int) | Math.abs($int) | ($test ? $int : $int)
    $assigned
    o.i | o.b | o.c | a[$i & 7] | i0 | b0 | c0 | s0 | (($i << 24) >> 24) | ($i & 0xFF) | ($i * $i)
long:
 *5 $l | ($long $op $long)
 *3 $wide | ($long $op $wide) | ($long $shift $shifted)
 *2 ((long) $int) | ($long / $wide) | ($long % $wide) | ($wide $op $long) | ($long $shift $int)
    ($long / $long) | ($long % $long) | (- $long) | (~ $long) | ((long) $double) | Math.min($long, $long)
    Math.max($long, $long) | Math.abs($long)
    ($test ? $long : $long) | ($l = $long) | $l++ | --$l | o.l | l0 | (long) $i | ($long & 0xFFFFFFFFL) | ($long >>> 32)
    ((long) $i * $i) | ($l $op= $long)
real: 0.0 | 1.0 | 2.0 | -1.0 | 0.5 | 4.0 | 0.25 | 3.0 | 10.0 | -0.0 | 8.0 | -2.0 | 0.1 | 1e10 | -0.5 | 16.0
leaf: $d | $d | $real | o.d | d0 | ((double) $i) | ((double) $l) | ((double) $f)
double:
 *6 $leaf | ($double + $double) | ($double - $double)
 *6 $product
    (- $double) | ((double) $int) | ((double) $long) | ((double) $float) | Math.abs($double) | Math.sqrt($double)
    Math.rint($double) | Math.floor($double)
    Math.ceil($double) | Math.min($double, $double) | Math.max($double, $double) | ($test ? $double : $double)
    ($d = $double)
product: ($leaf * $leaf) | ($leaf / $leaf) | ($leaf % $leaf) | ($product * $leaf) | ($leaf / $product) | ($product - $leaf)
float:
 *4 $f | $f | ($float + $float) | ($float - $float)
    ($f * 3f) | ($f * $f) | ($f * $f / $f) | ($f / 7f) | ($f % 0.1f) | (- $float) | ((float) $int) | ((float) $long)
    ((float) $d) | f0 | o.f | Math.abs($float) | 0.1f | 2f
test:
 *3 ($int $compares $int) | ($int $compares $number) | ($long $compares $long) | ($long $compares $wide)
    ($double $compares $double) | ($float $compares $float) | ($double $compares $real) | ($test && $test)
    ($test || $test) | !$test
    (($i & $number) == 0) | (($i & $number) != $number) | (($l & $wide) == 0) | (($l & $wide) != $wide)
    (($i % $small) == $small) | ($i == $i / 4 * 4)
statement:
 *6 $i = $int4; | $l = $long4;
 *3 $i $op= $int3; | $l $op= $long3; | $d = cut($double4); | $i = $int6;
    $i $shift= $shifted; | $l $shift= $shifted; | $f = (float) cut($float3); | o.i = $int3; | o.l = $long3;
    o.b = (byte) $int3; | o.c = (char) $int3;
    a[$i & 7] = $int3; | i0 = $int3; | l0 = $long3; | d0 = cut($double3); | s0 = (short) $int2; | $i /= $int2;
    $l %= $long2; | $i++; | $l--;
 *3 if ($test3) { $body }
    if ($test3) { $body } else { $body } | for (int @k = 0; @k < $rounds; @k++) { $body } | if ($test2) return $result;
    log($int2);
"""
