"""Small objects that loops make, look into and drop: most can stay in locals, some are wanted on rare ways or in handlers."""

RULES = r"""
variables:
    int i = 3 | int j = -1 | int n = 5 | int w = $small | long l = $wide | double d = 1.5 | int[] a = ia
    $classPoint p = new $classPoint(1, 2L, 3) | $classPoint q = null
code: $round return $result; | $statement $round $round return $result; | $round if ($test2) { $round } return $result;
round:
    for (int @k = 0; @k < $rounds; @k++) { $act $act } | for (int @k = 0; @k < 7; @k++) { if ($asks) continue; $act $act }
    for (int @k = $rounds; --@k >= 0;) { $act if ($asks) break; $act }
    for (int @k = 0; @k < $a.length; @k++) { $act $a[@k] ^= $x; }
i: i | j | n | w
l: l
d: d
z: z0
s: "text"
o: plain
a: a
m: iaa
p: p | p | p | q
point:
 *5 new $classPoint($i, $l, $small) | $p | new $classPoint($x, $l, $d) | new $classPoint($i, p)
    $p.plus($i) | $p.both($point) | $p.next | $classPoint.most($point, $point) | ($asks ? $point : $point) | $point.me()
    new $classSpecial($i)
x:
 *2 $i | $p.a | $p.get() | ($i + $p.a) | $p.add($i) | (int) $p.b | $small | $point.a | $point.get() | $a[$i & 7]
    $classPoint.less($point, $point) | $a[$small]
asks:
    $x > $i | $p == null | $p != null | $p.more() | ($i & 3) == 1 | $point instanceof $classSpecial | p == q | $p.b > $l
    $p.c < $d | $point.more()
act:
 *6 { $classPoint t = $point; $use $use } | { $classPoint t = new $classPoint($i, $l, $small); $uses $uses }
 *4 { $classBare e = new $classBare(); try { $bare $bare } catch ($exception @x) { $after } $bare }
 *4 { $classBare e = new $classBare(); $bare try { $bare $bare } catch ($exception @x) { $after } }
 *4 { $classBare e = new $classBare(); $bare try { $bare $bare if ($asks) kept = e; } catch ($exception @x) { $i++; } }
 *4 { $classBare e = new $classBare(); $bare $bare $bare if ($asks) { $bare kept = e; } }
 *3 try { $classBare e = new $classBare(); $bare $bare $bare } catch ($exception @x) { $i += 3; }
 *3 { $classPoint t = new $classPoint($i, $l, 2), u = t; u.a += $i; if ($asks) t = $point; u.b++; $i ^= t.a + u.get(); }
 *2 { $classPoint t = new $classPoint($i, $l, 2), u = new $classPoint($x, t); t.a += u.a; u.next.b += u.a; $i ^= t.a + (int) t.b; }
 *2 { $classRange @r = new $classRange($small, $small); while (@r.more()) { $i += @r.next(); $act } }
    try { $classBare e = new $classBare(); $bare $bare if ($asks) { kept = e; } } finally { $i ^= 5; }
    { $classBare e = null; try { if ($asks) e = new $classBare(); $bare $bare } catch ($exception @x) { $after } }
    { $classBare e = new $classBare(), g = e; e.a = $i; if ($asks) { g = new $classBare(); g.a = 4; } $i += g.a + e.a; $bare }
    p = $point; | q = $point; | $i += $x; | $l += $p.b; | if ($asks) { $act } | if ($asks) { $act } else { $act }
    $p.a = $x; | $p.next = $point; | log($i);
bare:
    e.a = $x; | e.b += $l; | e.c = $d; | $i += e.a; | $l ^= e.b; | $d = cut(e.c + $d); | e.a += $a[$index]; | $a[$index] = e.a;
    $i = 10 / e.a; | e.f += 0.5f; | e.s = (short) $i; | $i += e.s + (int) e.f; | if (e.p == null) $i++; | e.p = $point;
    $i += e.p.a;
after: $i += e.a; | $i++; | $l += e == null ? 1 : e.b; | e = new $classBare(); | $bare
use:
    $i += t.a; | $i ^= t.get(); | $l += t.b; | $d = cut(t.c + $d); | t.a = $x; | t.next = $p; | if ($asks) kept = t;
    if ($asks) p = t; | if (t.more()) $i++; | t = t.plus($i);
uses:
 *2 $use
    if ($asks) { t.b = $l; show(t); } | if ($asks) { t.a++; }
    switch ($i & 3) { case 0: t.a = 5; case 1: $i += t.a; break; case 2: p = t; default: t.b += 3; }
members+:
    static Object kept;
    static int show($classPoint t) { kept = t; log(t.a += 3); try { log((int) t.b); } finally { t.b++; } return t.a; }
classes:
    class $classBare { int a; long b; double c; float f; short s; $classPoint p; } \
    class $classPoint { int a; long b; double c; $classPoint next; byte s; float f; boolean z; \
    $classPoint(int a, long b, double c) { this.a = a; this.b = b; this.c = c; } \
    $classPoint(int a, $classPoint o) { this.a = a; next = o; f = 1.5f; s = (byte) a; z = a > 3; } \
    $classPoint plus(int k) { return new $classPoint(a + k, b, c); } \
    $classPoint both($classPoint o) { return new $classPoint(a, b + o.b, o.c); } \
    static $classPoint most($classPoint x, $classPoint y) { return x.a > y.a ? x : y; } \
    static int less($classPoint x, $classPoint y) { return x.a - y.a + x.s - (y.z ? 1 : 0); } \
    $classPoint me() { return this; } int get() { return a + s; } int add(int k) { return a += k; } boolean more() { return a-- > 0; } } \
    final class $classSpecial extends $classPoint { $classSpecial(int a) { super(a, null); b = a; } int get() { return a * 2; } } \
    final class $classRange { private int at; private final int end; $classRange(int at, int n) { this.at = at; end = at + n; } \
    boolean more() { return at < end; } int next() { return at++; } }
"""
