"""Loops that compute floats and doubles of which only the last round's matter."""

RULES = r"""
variables+: double r = 1 | double q = 3 | float f = 0 | float g = 2 | double t = 0
d: d | e | r | q | t
i: k | k | w | x
counter: i | j
real: 3.0 | 0.5 | 7.0f | 0.25f | -2.5
code: $loop return $result; | $loop $loop return $result; | for (int @y = 0; @y < 3; @y++) { $loop k += @y; } return $result;
double: $d | $d | f | g | $i | $counter | $real | ($d * $real) | ($d / $real) | ($double + $double) | ($double - $double)
some: $one $one | $one $one $one | $one $one $one $one | $one $one $one $one $one $one
one:
 *7 $d = $double3;
 *2 f = (float) $double2; | g = (float) $double2; | $i $op= $i; | $i = $counter + $small;
    o.d = cut($double2); | d0 = cut($double1); | f0 = (float) cut($double1); | $d = $d; | if ($i < $i) { $one }
    $d = Math.abs($double2);
    k = (int) cut($double2); | a[$counter & 7] = $i; | $d = b[$counter & 3]; | $d = Math.sqrt(Math.abs($d));
loop:
    i = 0; do { $some i++; if (--fuel < 0) break; } while (i < (n & 15)); | i = 0; do { i++; $some } while (i < 12);
    for (i = 0; i < 9; i++) { $some }
    i = 1; j = 20; while (i < j) { $some i++; j--; }
    i = 0; j = 0; while (j < (n & 15) + 7) { $some i++; j += 2; if (--fuel < 0) break; }
    for (i = n & 15; i > 0; i--) { $some if (--fuel < 0) break; } | i = 30; do { $some i -= 3; } while (i > 0);
"""
