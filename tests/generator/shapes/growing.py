"""Doubles that only grow, or only shrink, in locals, fields and elements, until they are infinite or 0."""

RULES = r"""
code: $start $larger $larger $end | $start $larger $end | $start $smaller $smaller $end | $start $smaller $end
start: d = e = r = q = da[0] = da[1] = da[2] = d0 = sd = o.d = p.d = p.e = 1; k = w = 0;
end: add($d); add($d); add($places); return $result;
type: int
variables+:
    $classTwo o = new $classTwo() | $classTwo p = new $classTwo() | double r = 1 | double q = 1 | double[] da = new double[9]
members+:
    static double sd = 1;
    static double half(double x) { return x / 2; }
    static double twice(double x) { return x * 2; }
    static double both($classTwo t) { return t.d * t.e; }
    static double shrink($classTwo t) { return t.d /= 2; }
    static double grow($classTwo t) { t.d = t.d * 3; return t.d; }
    static double lower($classTwo t, double x) { t.e *= 0.5; return t.e * x; }
classes: class $classTwo extends Thing { double e = 1; $classTwo() { super(2); } double area() { return d * e; } }
d: d | e | r | q
i: k | w
a: b
o: o | p
places: $o.d | $o.e | sd | d0 | da[0] | da[1] | da[2] | da[n & 3]
any: $d | $d | $d | $places
test:
    $any == 0 | $any > 0 | $any != 0 | $any < 1 / 0.0 | Double.isInfinite($any) | $any < $any | $any == $any | (k & 7) == 3
    $any * $any > 0 | $any * $any != 1 / 0.0 | $o.area() > 0 | both($o) == 0
count: if ($test) k++; | if ($test) k++; else w++; | if ($test) w += 3; | if ($test) break;

# Halves are exact below the smallest normal double, too
up: 2 | 3.0 | 4 | 10 | 1.5 | 1e5
down: 0.5 | 0.25 | 0.125 | 0.5f
product: $any * $any | both($o) | $o.area() | $any
more: $any * $up | $any * $up | $product | $any + $any | twice($any) | grow($o) | Math.max($any, $any)
less: $any * $down | $any / 4 | $product | $any / 2 | half($any) | shrink($o) | lower($o, $any) | Math.min($any, $any)
grow:
 *2 $d = $more; | $count
    $places = $more; | synchronized ($o) { $grow } | if ($test) { $grow }
    { double @t = $more; $places = @t; if (@t == 1 / 0.0) k++; } | try { $grow b[w & 15]++; } catch (RuntimeException @x) { k++; }
shrink:
 *2 $d = $less; | $count
    $places = $less; | synchronized ($o) { $shrink } | if ($test) { $shrink }
    { double @t = $less; $places = @t; if (@t == 0) k++; } | try { $shrink b[w & 15]++; } catch (RuntimeException @x) { k++; }
larger:
    for (int @k = 0; @k < 1100; @k++) { $grow $grow $grow } | while (($test) && --fuel >= -2000) { $grow $grow }
    for (int @k = 0; @k < 700; @k++) { $grow for (int @j = 0; @j < 3; @j++) { $grow } $grow }
smaller:
    for (int @k = 0; @k < 1100; @k++) { $shrink $shrink $shrink } | while (($test) && --fuel >= -2000) { $shrink $shrink }
    for (int @k = 0; @k < 700; @k++) { $shrink for (int @j = 0; @j < 3; @j++) { $shrink } $shrink }
"""
