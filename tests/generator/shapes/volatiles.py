"""Volatile fields of every type, while doubles, floats and longs wait in registers, and calls with many arguments."""

RULES = r"""
type: double | long | int | float
classes:
    class $classCells { volatile int i = 3; volatile long l = 0x123456789L; volatile double d = 1.5; volatile float f = 2; \
    volatile Object o; volatile byte b; volatile char c; int pi; long pl; double pd; float pf; }
members+:
    static volatile int si; static volatile long sl; static volatile double sd; static volatile float sf; static volatile short ss;
    static volatile Object so; static $classCells shared = new $classCells();
    static long many(int a, long b, double c, float d, int e, long f) { \
        return a + 3 * b + (long) c * 5 + (int) d * 7 + e * 11L + f * 13; }
    static double real(double a, float b, int c, long d) { return a - b * 2 + c - d; }
variables+:
    double da = 2 | double db = -2 | double dc = 3 | double dd = 0.25 | double de = $real | float f = 1 | float g = 0.5f
    long u = 3 | int t = 5 | Thing[] things = new Thing[4] | $classCells q = new $classCells()
d: d | e | da | db | dc | dd | de
f: f | g
l: l | v | u
q: q | q | shared
vi: $q.i | si | $q.b | ss | $q.c | $q.pi
vl: $q.l | sl | $q.pl
vd: $q.d | sd | $q.pd
vf: $q.f | sf | $q.pf
float:
 *2 $f | $vf
    ($float + $float) | ($float - $float) | ($f * 3f) | ($f * $f) | (- $float) | ((float) $i) | ((float) $l) | ((float) $d) | o.f
    ($vf = $float) | $vf++ | ($vf += $float) | ($f % 0.75f) | ($f / 4f)
double:
 *6 $d | $vd
 *3 ($double + $double) | ($double - $double) | ($d * $real) | ($d * $d) | ($double - $d)
    ((double) $vi) | ((double) $vl) | ((double) $float) | ((double) $long) | ($vd = $double) | ($vd += $double) | $vd++
    ($d % 0.75) | ($d / 8) | ($test ? $double : $double) | new Thing($i).d | real($double, $float, $int, $long)
long:
 *6 $l | $vl
 *2 ($long + $long) | ($long - $long) | ($long ^ $vl) | ($vl & $long)
    ((long) $double) | ((long) $float) | ((long) $vi) | ($vl = $long) | ($vl += $long) | $vl++ | --$vl | ($vl << $int)
    ($vl >>> 7) | ($vl * $long) | ($vl / ($l|1)) | ($test ? $long : $vl) | many($int, $long, $double, $float, $int, $long)
int:
 *4 $i | $vi
 *2 ($int + $int) | ($int ^ $vi) | ($vi - $int)
    ((int) $vl) | ((int) $double) | ((int) $float) | ((int) ($vl >> 32)) | ($vi = $small) | ($vi += $small) | $vi++ | --$vi
    ($vi << $i) | ($int * $vi) | ($int / ($vi|1)) | $a[$vi & 7] | ($test ? $int : $vi)
test:
    ($double $compares $double) | ($vl $compares $long) | ($vi $compares $int) | ($vd $compares $d) | ($vf $compares $float)
    ($vl == 0) | ($vl < 0) | ($vi == 0) | (($vi & 4) == 0) | ($q.o == null) | (so == o) | ($vi += $small) < 0
statement:
 *4 $d = cut($double3); | $f = cut($float3); | $l = $long3; | $i = $int3;
 *2 $vd = cut($double2); | $vf = cut($float2); | $vl = $long2; | $vi $op= $small; | $vl $op= $long2; | $vi = $small;
    things[$index] = $thing; | $q.o = $thing; | so = $o; | $a[$index] = $vi; | o.d = $vd; | o.l = $vl; | o.f = $vf; | $vd = o.d;
    $vl = o.l; | $vf = o.f; | $loop | $loop | $q = new $classCells(); | $q = shared; | synchronized ($q) { $body }
 *2 if ($test2) { $body } else { $body } | if ($test2) { $body }
    try { $body $a[$index]++; $body } catch ($exception @e) { $body }
code+: shared = q; $statements $statements $statements return $result;
"""
