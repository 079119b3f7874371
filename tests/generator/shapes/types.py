"""Loops that ask objects for their class, and only then look into them."""

RULES = r"""
variables+: Object q = anObject() | Object r = anObject() | int t = 0
code: $before for (int @i = 0; @i < (n & 7); @i++) { $looks } return $result;
    $before for (int @i = 0; @i < 5; @i++) { $looks } return $result;
    $before for (int @i = 0; @i < 4; @i++) { $looks for (int @j = $small; @j < 5; @j++) { $looks } $looks } return $result;
before: | | t = q.hashCode() & 0; | t = q == r ? 1 : 0; | if (r != null) t = r.hashCode() & 0; | t = b.length;
x: q | q | q | r
at: $counter | $counter | $small | 0 | 1 | 1
looks: | $look | $look $look | $look $look $look
look:
 *4 if ($x instanceof int[]) t += ((int[]) $x)[$at]; | if (q instanceof Thing) t += ((Thing) q).i;
 *2 if (q instanceof int[]) t += ((int[]) q)[$at] + ((int[]) q).length;
 *2 if ($x instanceof int[][]) t ^= ((int[][]) $x)[1][$at];
    if (q instanceof int[][]) t += ((int[][]) q)[$at][$at];
    if (q instanceof int[][]) t += ((int[][]) q)[1].length; else if (q instanceof int[]) t += ((int[]) q)[1];
    if (q instanceof String) t += ((String) q).charAt($at); | if (q instanceof String) t += ((String) q).length();
    if (q instanceof long[]) t += (int) ((long[]) q)[$at];
    if (q instanceof Thing) t += ((Thing) q).next.i + (int) ((Thing) q).l;
    if (q instanceof Special) t = t * 3 + ((Special) q).get(); | if (q instanceof Thing) t += ((Thing) q).next.next.c;
    if (q instanceof Object[]) t += ((Object[]) q).length;
    if (q instanceof Object[]) t += ((Object[]) q)[$at] == null ? 1 : 2;
    if (q instanceof Integer) t += ((Integer) q).intValue();
    if (r instanceof Object[] && ((Object[]) r)[1] instanceof int[]) t += ((int[]) ((Object[]) r)[1])[$at];
    if (q instanceof char[]) t += ((char[]) q)[$at];
    if (q instanceof Thing) { Thing @v = (Thing) q; t += @v.i + @v.own; @v.i = t; }
    if (q instanceof int[]) { int[] @v = (int[]) q; t += @v[$at]; @v[$at] = t; }
    if (k == $small) t += ((int[]) $x)[$at]; | if (k == $small) t += ((Thing) $x).i;
    if (k == $small) t += ((String) $x).length();
    Thing @v = (Thing) $x; t += @v.i; | Special @v = (Special) $x; t++; t += @v.i; | int[] @v = (int[]) $x; t += @v.length;
    Thing @v = (Thing) $x; b[$at] += t; t += @v.i; | Thing @v = (Thing) $x; if (@v != null) t += @v.i;
    t++; | b[$at] += t; | if (t > 1000) r = q; | t += ((Thing) q).i; | if (!(q instanceof Thing)) continue;
    if (q == null) break; | k = $counter;
"""
