"""Loops over arrays that change a few fields, each from what the last round has left there."""

RULES = r"""
code: d0 = 0.5; f0 = 3; $all
all: $rounds $tell | $rounds $rounds $tell | $rounds $change $rounds $tell | try { $rounds } catch (RuntimeException @e) { log($whole); } $tell
variables+: Thing o = new Thing(5, plain) | Thing p = $other | float f = 1.5f
other: o | o | plain | new Thing(9)
tell: o = o == null ? plain : o; log(o.i + (int) o.l); log((int) cut(o.d + o.f)); log(plain.i); log((int) cut(plain.d)); return i0 + (int) cut(d0 - f0) + $result;
o: o | o | o | p
whole:
 *4 $field | $a[$counter]
    $i | $counter | $number | ($whole $op $whole) | (- $whole) | ($whole * $whole) | ($whole $shift $small) | ($whole / $counter)
field: $o.i | $o.i | i0
real: $o.d | $o.d | $o.f | d0 | f0 | d | f | $a[$counter] | ($real + $real) | ($real - $real) | ($real * 0.5) | ($real * 0.3f)
test: $field $compares $whole1 | $real1 < $real1 | ($counter & 1) == 0 | $o == $o
change:
 *7 $field = $whole2; | $field $op= $whole1; | $field = $whole1 $op $field;
 *6 $o.d = $real2; | $o.f = (float) $real2; | d0 = $real2; | f0 = (float) $real2;
    d = $real2; | $i = $whole2; | $o.l += $whole1; | $a[$counter] = $whole2; | $i = $field++; | $i = $o.virtual($i); | $o = $o.next; | $o = $o;
    if ($test) { $change } | if ($test) { $change } else { $change } | try { $change } catch (RuntimeException @e) { $change }
some: $change | $change $change | $change $change $change
rounds:
 *4 for (int @k = 0; @k < a.length; @k++) { $some }
    for (int @k = a.length; --@k >= 0;) { $some if ($test) continue; $some if ($test) break; }
    for (int @k = 0; @k < 5; @k++) { $some for (int @m = @k; @m < a.length; @m++) { $some } $some }
"""
