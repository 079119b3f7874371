"""A little of everything."""

RULES = r"""
type: int | int | long | double | Thing
modifiers: static | static | static | static synchronized
variables+: float f = 1 | long u = 3 | int t = -7 | double g = 0.5 | short[] fs = new short[8] | Thing q = new Special(i0)
i: i | j | k | n | w | x | t
l: l | v | u
d: d | e | g
o: o | p | q
int+:
    ($o instanceof Special ? 1 : 0) | ((Callable) $o).viaInterface($int) | ("x" + $int).length() | ("x" + $long).hashCode()
    ((int) f) | s0 | b0
    fs[$index] | "generated".charAt($index) | m[$small].length | $o.callsHidden($int) | $o.divided($int) | $o.locked($int)
    new Thing($int).own
long+: $o.wide($long, $int) | l1 | ((long) $double)
double+: f | f0 | ($d * $d) | ($d / $real) | Math.sqrt($double) | $o.f
statement+:
    f = (float) cut($double2); | fs[$index] = (short) $int2; | f0 = f; | za[$index & 7] = $test1;
    ba[$i & 7] = (byte) $int2; | ca[$i & 7] $op= $int1; | s += $int1;
    @l: for (int @k = 0; @k < 5; @k++) { for (int @j = 0; @j < $rounds; @j++) { if ($test1) continue @l; $body } if \
        ($test1) break @l; }
"""
