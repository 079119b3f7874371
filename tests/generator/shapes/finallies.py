"""Code that only `finally` leads to: they leave their `try` by break, continue and return, alone or together."""

RULES = r"""
variables+: Thing q = aThing()
code: $place $statements return $result; | $place $place return $result; | $round return $result;
    try { $place $few } finally { $few } return $result;
round: for (int @k = 0; @k < $rounds; @k++) { $place $few }
    @l: for (int @k = 0; @k < $rounds; @k++) { try { $may } finally { $few if ($test2) $out @l; } $few }
    @l: while (--fuel > 0) { try { $place $may } finally { $few if ($test2) $out @l; } $few }
out: break | continue | break
place:
 *3 @l: { if ($test2) { try { $few $ends } finally { $few if ($test2) break @l; } } \
        try { $few $ends } finally { $few if ($test2) break @l; } } $few
    @l: { try { $few $ends } finally { $few if ($test2) break @l; } } $few
    @l: { try { try { $few $ends } finally { $few if ($test2) break @l; } } finally { $few if ($test2) break @l; $few } } $few
    @l: { try { $few $ends } catch (RuntimeException @e) { $few } finally { $few if ($test2) break @l; } } $few
    @l: { switch ($int1 & 3) { case 0: try { $ends } finally { if ($test2) break @l; } \
        case 1: try { $ends } finally { $few if ($test2) break @l; } default: try { $ends } finally { if ($test2) break @l; } } } $few
    $round | try { $few } finally { while (true) { try { $few } finally { if (--fuel < 0 || $test2) break; } } }
ends: if (i0 != 123) return $result; | if ($test2) return $result; | return $result;
    if ($test2) throw new $exception(); return $result;
may: if ($test2) return $result; | if ($test2) throw new $exception(); | if ($test2) continue;
few: $step | $step $step | $step $step $step
step: $statement | i = $thing.single(i); | i0 += $thing.i; | j += $a[$index]; | $o = $thing; | if ($test2) { $place }
    $o.i = $int2; | synchronized ($o) { $statement }
o: o | p | q
"""
