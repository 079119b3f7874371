"""Loops of few rounds behind and in each other, whose counters feed the next one."""

RULES = r"""
variables+: int u = 1 | int q = 2 | int t = 0 | int few = 3
i: i | j | k | t
counter: i | j | k | u | q
a: a | ia
value: $i | $counter | $counter | $number | $small | $a[$counter & 7] | ($counter $op $counter)
when: $value $compares $value | $value $compares $value | $counter == $small
code: $loop $set return $result; | $loop $loop return $result; | $loop $set $loop $loop return $result;
    @b: { $loop return $result; }
    @b: { for (int @i = $from; @i < $to; @i++) { $some if ($when) break @b; $some } return $result; } return $result;
set: | | $i = $value; | t = t * 31 + $value; | $i $op= $value; | $a[$value & 7] = $value; | u = $counter; | q += $value;
some: $set | $set $set | $set $loop | if ($when) { $set } $set | $set if ($when) break; | if ($when) continue; $set
    if ($when) return $result;
from: 0 | 0 | 1 | 2 | -3 | $small
to: 1 | 2 | 3 | 4 | 5 | 6 | 9 | 4 | 3 | (u & 7) | (q & 7)
loop:
 *3 for (int @i = $from; @i < $to; @i++) { $some }
    for (int @i = $to; @i > $from; @i--) { $some } | for (int @i = $to; --@i >= 0;) { $some }
    for (int @i = $from; @i < $to; @i += 2) { $some }
    for (int @i = $from; @i == $small; @i++) { $some }
    for (int @i = 0; @i != $small; @i++) { if (--fuel < 0) break; $some }
    { int @i = $from; do { $set $set } while (++@i < $to); }
    i = $from; do { if (--fuel < 0) return $result; $some i++; } while (i < $to);
    j = $from; while (j < $to) { if (--fuel < 0) return $result; j++; $set $set }
    for (k = $from; k < $to; k++) { if (--fuel < 0) break; $some }
    for (i = $value; i < $to; i += 3) { if (--fuel < 0) break; $some }
    @l: for (int @i = $from; @i < $to; @i++) { for (int @j = 0; @j < $to; @j++) { $set if ($when) continue @l; if ($when) \
        break @l; $set } $set }
"""
