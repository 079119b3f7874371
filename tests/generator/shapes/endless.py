"""Loops that only an exception ends, and references that are null in some rounds, or in all."""

RULES = r"""
code: $endless | $endless | $statements $endless | try { $endless } catch (RuntimeException @e) { log(k); } $endless
variables+: int[] r = ia | Thing q = aThing()
o: o | p | q
a: a | b | r
# Each round begins with an access, which comes to the array's end.
endless:
    for (int @i = 0;; @i++) { $a[@i]++; $some } | { int @i = $small; while (true) { $a[@i++] += k; $some } }
    { int @i = $a.length; do { $a[--@i]--; $some } while (true); }
some: $one $one | $one $one $one | $one $one $one $one
one:
 *4 if ($missing) continue; | if (!($missing)) { $reads } | $reads
    if ($missing) { $change } else { $reads } | if (k > $number) return $result; | if ($missing && $test1) return $result; | $change
missing:
 *2 $o == null | $row == null
    $o.next == null | s == null | $counter < $small | ($counter & 1) == 0
row: a | b | r | m[$small]
reads:
    k += $o.next.i; | k += $o.i; | k += $o.next.next.own + 1; | k += $row[$small]; | k += $row.length; | k += m[$small][$small];
    k += s.length(); | l += $o.next.l; | d = cut(d + $o.next.d); | k += $o.virtual(k); | k += $o.next.single(k); | k += s.charAt($small);
change: $o = $o.next; | $o = $thing; | $o.i = k; | $o.next = $o; | $row[$small] = k; | r = a; | r = b; | q = null; | k ^= $counter; | $i = $int2;
"""
