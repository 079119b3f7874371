"""Many doubles at the same time: they end in any order, are compared, passed on and meet."""

RULES = r"""
type: double | double | double | int
variables+: double da = $real | double db = -2 | double dc = 3 | double dd = 0.25 | double de = $real | double df = 1
d: d | e | da | db | dc | dd | de | df
members+:
    static double weigh(double x, double y) { return x - y * 0.5; }
    static double pick(int i, double x, double y, double z) { return i > 2 ? x : i == 0 ? y : z + x; }
    static void keep(Thing o, double x) { if (o.i > 3) return; o.d += x; }
double:
 *9 $d
 *2 $real | $o.d
 *4 ($double + $double) | ($double - $double) | ($d * $real) | ($d * $d) | ($d + $d)
    ($d / 4) | (- $double) | ((double) $i) | d0 | ($test ? $double : $double) | weigh($double, $double) | ($d = cut($double))
    pick($i, $double, $double, $d) | Math.sqrt(Math.abs($double)) | Math.max($d, $double) | ($o.d - $o.d) | $o.d++
    new Thing($i).d | (o = new Special($i)).d
test: ($double $compares $double) | ($double $compares $double) | ($d == $d) | ($d != 0) | !($d == $real) | ($i $compares $number) | ($test && $test)
statement:
 *9 $d = cut($double3);
 *2 $o.d = cut($double2); | $i = $int2; | if ($test2) { $body } else { $body }
    if ($test2) { $body } | $loop | $loop | keep($o, $d); | if ($test2) return $result;
    try { $body $a[$index]++; $body } catch ($exception @e) { $body } | { double @old = $d; $d = $d; $d = @old; }
"""
