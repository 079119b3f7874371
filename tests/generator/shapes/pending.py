"""Values that wait on the operand stack while others are computed in several blocks: what is known of them must still hold."""

RULES = r"""
variables+: Object[] t = new Thing[5] | Object[] u = new Special[4] | Thing[] h = new Thing[6] | Object[] r = iaa
members+:
    static int first(int x, int y) { return x < y ? x : y; }
    static int last(int x, int y) { if (x >= 0 && x < 8) return x; return y & 7; }
    static Thing any(Thing x, Thing y, int z) { return z > 0 ? x : y; }
    static Thing fresh(int x) { return x > 0 ? new Thing(x) : new Special(x); }
i: i | j | k | n
a: a | b | ia
off: | | | + 1 | - 1
int:
 *4 $i | $i $off | $number
 *3 ($test1 ? $int2 : $int2) | ($test1 ? $i++ : --$i) | first($int1, $int1) | last($int1, $int1)
    $a[$i $off] | ($i = $int1) | $a.length | ($int1 + $int1) | ($int1 & 7) | $o.i | (byte) $int1 | (char) $int1
test: $i < $i | $i >= 0 && $i < $a.length | $i < $number | $o == $o | $o != null | $i == 0 | ($i & 1) == 0
thing:
 *2 $o | h[$i & 3] | null
 *2 any($thing1, $thing1, $int1) | ($test1 ? $thing1 : $thing1) | fresh($int1)
    new Thing($int2) | new Special($int2) | ($o = $thing1) | (h = new Special[$i & 7])[$i & 3]
things: t | u | h | h | ((Object[]) h) | ($test1 ? t : h) | (t = h) | ((Thing[]) t)
statement:
 *4 $a[$int2] = $int2; | $a[$i $off] = $int2 + $int2; | $i = $a[$int1] + $a[$int2] - $int2;
 *3 $a[$i $off] += $int2; | $a[$int1] $op= $int2; | $i = ($i $off) * $int2; | $a[$i] = $a[$i = $int2];
 *4 $things[$int2] = $thing2; | h[$i & 3] = $thing2; | $things[$i & 3] = $thing2; | r[$i & 1] = $test1 ? (Object) $a : $o;
    $i = $int2; | $o = $thing2; | if ($test2) { $body } | $o.i = $int2; | ($test1 ? $o : $thing1).i = $int2;
    for (int @k = 0; @k < 5; @k++) { $body } | for (int @k = 0; @k < 5; @k++) $things[@k] = $thing2;
    try { $body } catch (RuntimeException @e) { $statement } | $i = first($int2, $a[$int1]) - $int2;
"""
