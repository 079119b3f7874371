"""Objects that a method makes, links, compares and hands on, and their monitors."""

RULES = r"""
variables+: Thing q = new Thing(7) | Thing r = new Thing(2, plain) | Thing t = null
type: int | int | int | Thing
o: o | p | q | q | r | r | t
f: i | i | i | b | c
int:
 *5 $i | $number | ($int $op $int)
 *6 $o.$f | $o.get() | $o.own
    $o.locked($i) | $o.virtual($i) | $o.single($i) | $o.callsHidden($i) | $o.checked($i) | $o.divided($i) | $o.me().get()
    $o.self($i).i
    ((Callable) $o).viaInterface($i) | (int) $o.l | (int) $o.d | (int) $o.f | held($o) | depth($o) | ($test ? $int : $int)
    sink($o)
    ($o.same($o) ? 3 : 4) | $o.set($int).i | ($o.more($i) ? 1 : 0)
long: $l | $o.l | $o.wide($l, $i) | ($long + $wide) | $int
double: $d | $o.d | ($o.d * 0.5) | $int
test: $int $compares $int | $o == $o | $o != $o | $o == null | $o != null | $o instanceof Special | $o.more($i & 7)
    $o.same($o) | ($i & $small) == 0
thing:
 *4 new Thing($int1) | $o | $o | new Special($int1) | new Thing($int1, $o)
    $o.me() | $o.set($int) | $o.last() | $o.self($small) | $o.next | Thing.or($o.next, $o) | Thing.most($o, $o)
    Thing.kept($o, $i)
    ($test ? $o : $thing) | plain | special | ($o = $thing) | null | Thing.or($o, $thing) | new Thing($int).me()
    (Special) $o
statement:
 *6 $o = $thing3; | $o.i = $int2; | $o.$f $op= $int1;
 *2 $i = $int3; | $i $op= $int2; | $o.next = $o; | $o.link($thing1); | $o.i++; | $o.set($int1); | Thing.swap($o, $o);
 *2 $o.l = $long2; | $o.d = cut($double2);
    kept = $o; | log($int1); | $l = $long2; | $d = cut($double1); | $o.c--; | $o.f = (float) cut($o.d); | sink($o);
 *5 if ($test2) { $body } else { $body }
 *4 if ($test2) { $body } | for (int @k = 0; @k < $rounds; @k++) { $rest }
    for (int @k = 0; @k < 4 && ($test1); @k++) { $rest }
    { int @k = $rounds; while (@k-- > 0 && $o.more($i & 15)) { $rest } }
    try { $body } catch ($exception @e) { $body } | synchronized ($o) { $body } | try { $body } finally { $body }
    if ($test2) return $result;
members+:
    static int depth(Thing t) { int n = 0; while (t != null && n < 6) { n++; t = t.next; } return n; }
    static int sink(Thing t) { kept = t; return log(held(t)); }
"""
