"""Ordinary loops over rows and lists of all types: what was read waits while the index, the row or the object moves on."""

from random import Random

RULES = r"""
variables+:
    byte[] rb = ba | short[] rs = sa | char[] rc = ca | long[] rl = la | float[] rf = fa | double[] rd = da | float f = 2
    byte h = 100 | short q = -300 | char c = 'x' | int t = 0 | int r = 9
other: a | rb | rs | rc | rl | rf | rd
any: rb[$i & 7] | rs[$i & 7] | rc[$i & 7] | rl[$i & 7] | a[$i & 7] | h | q | c | $small
i: i | j | k
some: | | $more | $more $more
more: t ^= $i; | $i++; | d = cut(d * 3 + $i); | a[$i & 7]++; | l += $i; | p.f = $i; | r -= rl[$i & 7]; | f = cut(f + h); | h += $i; | c -= q;

# How a sum grows: by @v, the value that was read.
walk:
    $loops { $kind @v = ($kind) $row[i]; i++; t += @v; $leave }
    $loops { $kind @v = ($kind) $row[i]; i++; l += @v; $some $leave }
 *2 $loops { $kind @v = ($kind) $row[i]; $some i++; d = cut(d + @v); $leave }
    $loops { $kind @v = ($kind) $row[i]; $some i++; f = cut(f + (float) @v); $leave }
    $loops { $kind @v = ($kind) $row[i++], @w = ($kind) $row[i]; t -= @v; d = cut(d - @w); $leave }
    $loops { $kind @v = ($kind) $row[i], @w = ($kind) $other[j & 7]; j = i++; if (@v > @w) t += j; else d = cut(@w - @v); $leave }
    $loops { $kind @v = ($kind) $row[i]; $row[i] = $row[i + 1]; $row[++i] = ($element) @v; $leave }
    $loops { $row[i] $adds $any; i++; $some $leave } | $loops { $row[i++] $adds $any; $some $leave }
    $loops { $row[i] = ($element) $other[$small & 7]; $row[$small]++; i += 2; $some $leave }
    for (o = o; o != null; o = o.next) { $kind @v = ($kind) o.$field; $some t += @v; d = cut(d + @v); $leave }
 *2 while (o != null) { $kind @v = ($kind) o.$field; $some o = o.next; d = cut(d + @v); t += @v; $leave }
    while (o != null) { $kind @v = ($kind) o.$field, @w = ($kind) p.$field; p = o; $some o = o.next; t += @v - @w; $leave }
    for (int @k = 0; @k < $row.length; @k++) { $kind @v = ($kind) $row[@k]; $some if (@v > t) t = @k; else d = cut(d - @v); }
    for (int @k = $row.length; --@k >= 0;) { $kind @v = ($kind) $row[@k]; $row[@k] = ($element) (@v + 1); l += @v; $some }
field: i | l | b | c | f | f | d | d | own
adds: += | += | -= | *=
loops: while (i < $row.length) | while (i < 8) | for (; i < n;) | while (i < $row[i])
leave: if (--fuel < 0) break;
code: i = $small; $walk return $result; | i = $small; $walk i = 0; $walk return $result;
"""


ROWS = {"a": "int", "rb": "byte", "rs": "short", "rc": "char", "rl": "long", "rf": "float", "rd": "double"}


def of_method(writer, choices, what):
    """The same one wherever a method asks for it."""
    return Random(f"{writer.fixed['class']} {len(writer.methods)} {what}").choice(choices)


FUNCTIONS = {
    "kind": lambda writer, _: of_method(writer, list(ROWS.values()), "kind"),
    "row": lambda writer, _: of_method(writer, list(ROWS), "row"),
    "element": lambda writer, _: ROWS[of_method(writer, list(ROWS), "row")],
}
