"""Doubles that grow for some rounds and shrink in the others: what was infinite or 0 stays it."""

RULES = r"""
code: $start $loop3 return $answer; | $start $loop3 $loop3 return $answer;
# Locals, as what a field held may leave the range and come back
start: double f = 1, g = 1, h = 1, q = 1, r = 1, limit = 1 / 0.0; o.d = sd = da[1] = 2; k = w = n & 63;
type: double
variables+: double[] da = new double[9]
members+:
    static double sd = 1;
    static double times(double x, double f) { return x * f; }
    static double same(double x) { return x; }
d: g | h | q | r
i: k | w
a: b
answer: g + (h > r ? 1 : 2) + (q == r ? 4 : 0) + k
# Powers of two, so that every number is exact
factor: f = ($i & 31) < 16 ? 1.2676506002282294e30 : 7.888609052210118e-31;
    f = $i % 40 < 20 ? 1.2676506002282294e30 : 7.888609052210118e-31;
any: $d | $d | $d | $d | -$d | Math.abs($d) | Math.rint($d) | o.d | sd | da[1] | same($d)
test:
    ($i & 3) == 0 | $d > 0 | $d < $d | b[w & 15] > 3 | (k & 7) > 5 | $d == 1 / 0.0 | $d < limit
 *4 $far < $far | $far == limit
far: $d * f | $place * $place | $place * $d | $place + $place | $d
place: o.d | sd | da[1]
step:
 *6 $d = $d * f;
 *2 $d *= f; | $d = $any;
    o.d = $d * f; | sd *= f; | da[1] = $d; | $d = times($d, f); | if ($test) { $step } | if ($test) { $step } else { $step }
    { double @t = $d; $d = $d; $d = @t * f; } | switch (k & 3) { case 0: $step case 1: $step break; default: $step }
    if ($test) break; | if ($test) continue; | if ($i > 1000) return $answer;
steps: $step | $step $step | $step $loop | $loop $step | $step $loop $step
# Each round chooses f anew, and the first one always runs: a product of two numbers that rounds hand on may leave the range
# of a double and come back.
loop:
    for (int @k = 0; @k < 50; @k++) { k++; $factor $steps }
    for (int @k = 0; @k < 3; @k++) { $factor $d *= f; $d *= f; }
    { int @k = 0; do { w++; $factor $steps } while (++@k < 45); }
    { do { w++; k += 3; $factor $steps } while (--fuel > 0); }
"""
