"""Values that go through locals, line by line, to objects that may be missing: the first line that asks for one must be named."""

RULES = r"""
type: int
variables:
    Thing o = null | Thing p = plain | Thing q = null | int i = $small | int k = 1 | int[] a = ia | byte[] ba = bytes()
    long[] la = longs() | float[] fa = null | double[] da = doubles()
o: o | o | p | q | q | o.next
x: $o.i | $o.i | i0 | i | a[i] | a[k] | $o.c | $o.b | ba[i] | $small | a.length | (int) $o.l | $o.get()
wide: $o.l | $o.l | l0 | la[i] | la[k] | (long) $o.i | 5L | -1L | i
real: $o.d | $o.d | d0 | da[i] | da[k] | 1.0 | 0.5 | (double) $o.i | f0 | $o.f
short: $o.f | $o.f | f0 | fa[k] | 1.0f | 0.5f | (float) d0
thing: $o.next | $o | $o | null | plain | $o.me()
some: $one | $one $one | $one $one $one
one:
 *6 u = $x; | w = $wide; | r = cut($real); | g = $short; | t = $thing;
 *3 $o.i = u; | $o.i = u + v; | $o.l = w; | $o.d = r; | $o.f = g; | $o.next = t; | $o.b = (byte) u; | $o.c = (char) u;
 *2 r = d0; | g = f0; | r = $real; | g = $short;
 *2 v = $x; | v = u; | v = u + v; | r = cut(r + $real); | w += $wide; | w = w * y; | y = $wide; | $o.d = g; | $o.l = w + y;
 *2 $o.l += w; | $o.i += u; | $o.i++; | $o.i = v; | a[i] = u; | a[k] += v; | la[i] = w; | da[k] = r; | da[i] = $o.d;
 *2 $o.d = da[i]; | $o.f = f0; | $o.d = d0; | $o.l = l0; | $o.i = i0; | l0 = w; | d0 = r; | i0 = u;
    if (u > v) { $some } | v = (int) $o.l; | log(u); | u = $x / v; | u = $x + $x; | w = $wide + $wide; | if ($x > u) v++;
    if ($o == t) v++; | $o.d = cut(r * $real);
code: int u = 0, v = 1; long w = 2, y = 3; double r = 4; float g = 5; Thing t = null; $some $some $some $tell
tell:
    return u; | return v; | return (int) w; | return (int) r; | return (int) g; | return $small; | return u + v;
    try { $some } catch (RuntimeException @e) { log(u); throw @e; } return u;
"""
