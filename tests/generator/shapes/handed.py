"""Floats and doubles that loops hand on from one to the other: one is wanted in the end, the others die anywhere."""

RULES = r"""
type: float | double | double
code: $first $walk return $result; | $walk $walk return $result; | $walk return $result;
variables+:
    float f = 0.1f | float g = 3.3f | double d = 0.1 | double e = 3.3 | double u = 0.7 | float[] fa = floats() | double[] da = doubles()
members+:
    static float sf = 0.9f, tf = 2.5f; static double sd = 0.9; static volatile double vd = 1.7; static volatile float vf = 0.3f;
    static double half(double x) { return x * 0.5; }
    static float less(float x) { return x - 1.5f; }
i: i | j
f: f | g
d: d | e | u
at: $counter | $counter | $counter | $i & 7
float: $f | $floats | ($f + $f) | (float) $d
floats: Generated.fa[$at & 7] | fa[$at] | sf | tf | $o.f | Generated.fa[$at & 7] | vf
doubles: Generated.da[$at & 7] | da[$at] | sd | $o.d | vd
first: $f = $floats; | $d = $doubles; | $d = $floats; | $i = (int) $d; | $floats = $f;
walk:
 *4 for (int @k = 0; @k < 8; @k++) { $some $some $some }
 *2 for (int @k = 0; @k < fa.length; @k++) { $some $some }
    for (int @k = 0; @k < 5; @k++) { $some for (int @n = @k; @n < 6; @n++) { $some $some } $some }
    int @k = $small; do { $some $some } while (++@k < 8);
    try { for (int @k = 0; @k < 9; @k++) { $some $some } } catch (RuntimeException @e) { $first }
some: $step $step | $step $step $step | $step | $step $step $step $step
step:
 *2 $f = $floats; $d = $f; $f = $floats; | if ($counter == $small) $d = Math.exp($d); | if ($counter == 100) $d = half($d);
 *5 $f = $floats; | $d = $f; | $d = $floats; | $d += $f; | $d += $d; | $d -= $d * 0.5;
 *3 $d = $doubles; | $d = ($d + $d) * 0.25; | $f = $f; | $f += $floats; | $f = (float) $d; | $f = $f * 0.5f;
 *3 if ($when) $step | if ($when) { $step $step } | if ($when) { $step } else { $step }
    $floats = $f; | $doubles = $d; | $floats = $f + $f; | $doubles = $d + $f; | $doubles = $floats; | $floats += $f; | $doubles -= $d; | $d *= 0.5;
    $d = $i; | $f = $i; | $i = (int) $d; | $i = (int) $f; | $d = -$d; | $f = -$f;
    $d = half($d); | $f = less($f); | $d = Math.abs($d); | $d = Math.sqrt(Math.abs($d));
    $d = l; | l = (long) $d; | add($d); | $d = $d % 3.5; | $d = $d / 3; | $f = $f / 4;
    { float @m = $f; $f = $f; $f = @m; } | { double @m = $d; $d = $d; $d = @m; }
    if ($when) continue; | if ($when) break; | $d = Math.max($d, $f); | $d = $when ? $d : $f;
    { double @m = $floats; $step $d += @m; } | { float @m = $floats; $step $f = @m; $step $d -= @m; }
when:
 *2 ($counter & 1) == 0 | $counter != $small | $counter > $small
    $d $compares $d | $f $compares $d | $f $compares $f | $d $compares $floats | $f $compares 0 | $d != $d | $i > $small
"""
