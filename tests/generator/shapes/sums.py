"""Many floats and doubles alive at a time, read where they lie, stored while still wanted, over calls and joins."""

RULES = r"""
variables+: double r = 1 | double q = 3 | float f = 0.5f | float g = 2 | float h = -3 | float[] rf = fa | double[] rd = da
d: d | e | r | q
f: f | g | h
all: (d + e * 3 - r + q * 5 - f + g * 7 - h)
double:
 *3 $d | $f
 *2 ($double + $double) | ($double - $double) | ($double * $d) | ($f * $f) | (- $double)
    rd[$index] | rf[$index] | $o.d | $o.f | $i | $l | o.next.f | f0 | d0 | (float) $double | (int) cut($double) | Math.abs($double)
    cut($double) | ($test ? $double : $double) | ($d = cut($double)) | ($f = (float) cut($double)) | near($double, $f) | $real
    Math.sqrt(Math.abs($double)) | ($o.d = cut($double)) | ($o.f = (float) cut($double)) | (rf[$index] = $f) | (rd[$index] = $f)
test: $double1 < $double1 | $double1 >= $double1 | $d == $d | $f > $d | $d != $f | $i < $i | $o == p
members+: static double near(double x, float y) { return x > y ? y : x * 0.5; }
one:
 *3 $d = cut($double3); | $f = (float) cut($double3); | $d = $f; | $f = (float) $d; | $d = rf[$index]; | $f = rf[$index];
    $d += $f; | $f -= $f; | $d = cut($d * $d); | $f = cut($f * $f); | rf[$index] += $f; | rd[$index] -= $d; | $o.f = $f = $o.f + 1;
    $d = $o.d; $o = $o.next; | { double @v = $o.f; $o = p; $d = cut($d + @v); } | { double @v = rf[$i & 7]; $i++; $d = cut($d - @v); }
    if ($test2) { $one } else { $one } | if ($test2) $d = $d; | $i = (int) cut($double2); | $l = (long) cut($double2); | $i++;
    for (int @k = 0; @k < 5; @k++) { $one $one } | for (int @k = 0; @k < 7; @k++) { $d = cut($d + rf[@k] * rd[@k + 1]); $one }
    try { $one $one } catch (RuntimeException @e) { $f = $f; } | synchronized (special) { $one } | $i = a[$i & 7] / $i;
some: $one $one | $one $one $one | $one $one $one $one
code: $some d = cut($all); $some return (int) cut($all) + $result; | for (int @c = 0; @c < 4; @c++) { $some } return (int) cut($all) + $result;
"""
