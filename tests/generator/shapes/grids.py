"""Arrays of arrays of every type, as mathematics, games and tables use them."""

from random import Random

RULES = r"""
variables+: $element[][] g = grid(anInt()) | $element[][] h = grid(anInt()) | $element[] line = grid(anInt())[1] | $element one = ($element) 3
members+:
    static $element[][] grid(int n) {
        $element[][] g = new $element[4 + (n & 1)][];
        for (int i = 0; i < g.length; i++) {
            g[i] = (n & 7) == 6 && i > 1 ? g[i - 1] : new $element[5 + (n & 2)];
            for (int j = 0; j < g[i].length; j++) g[i][j] = ($element) (i * 3 - j * (n & 3) + 1);
        }
        if ((n & 15) == 9) g[2] = new $element[2];
        if ((n & 31) == 17) g[3] = null;
        return g;
    }
    static int sum($element[][] g) {
        int t = 0;
        for (int i = 0; i < g.length; i++) for (int j = 0; g[i] != null && j < g[i].length; j++) t = t * 31 + (int) cut((double) g[i][j]);
        return t;
    }
x: g | g | h
over: for (int @i = 0; @i < $x.length; @i++) | for (int @i = 1; @i < 4; @i++) | for (int @i = 3; @i > 0; @i--)
code: $walk return sum(g) + sum(h) + $result; | $walk $walk return sum(h) - sum(g) + $result;
walk:
    for (int @i = 0; @i < $x.length; @i++) for (int @j = 0; @j < $x[@i].length; @j++) { d += $x[@i][@j]; $body }
    for (int @i = 1; @i < 4; @i++) for (int @j = 1; @j < 4; @j++) { $x[@i][@j] = ($element) cut($x[@i - 1][@j] + $x[@i][@j + 1] - $x[@j][@i]); $body }
    for (int @i = 0; @i < 4; @i++) for (int @j = 0; @j < @i; @j++) { $element @t = $x[@i][@j]; $x[@i][@j] = $x[@j][@i]; $body $x[@j][@i] = @t; }
    for (int @i = 0; @i < 4; @i++) for (int @j = 0; @j < 4; @j++) { d = 0; for (int @k = 0; @k < 4; @k++) d += g[@i][@k] * h[@k][@j]; $x[@i][@j] = ($element) cut(d); }
    for (int @i = 0; @i < 4; @i++) { $element[] @r = $x[@i]; for (int @j = 0; @j < @r.length; @j++) { @r[@j] += $x[3 - @i][@j]; $body } }
    for (int @i = 3; @i >= 0; @i--) { line = $x[@i]; for (int @j = line.length; --@j > 0;) { line[@j] -= line[@j - 1]; $body } $body }
    for (int @i = 0; @i + 1 < $x.length; @i++) { $element[] @t = $x[@i]; $x[@i] = $x[@i + 1]; $x[@i + 1] = @t; $body }
    for (int @j = 0; @j < 5; @j++) for (int @i = 0; @i < 4; @i++) { if ($x[@i][@j] > one) { one = $x[@i][@j]; k = @i; n = @j; } $body }
    i = 0; while (i < 4 && $x[i][$small] != one) { if (--fuel < 0) break; i++; $body } | for (int @i = 0; @i < 4; @i++) $x[@i][@i]++;
body: | | | $one | $one $one
one:
    one = $x[$i & 3][$i & 3]; | $x[$i & 3][$small] $adds one; | line = $x[$i & 3]; | $i++; | d = cut(d * 3); | $x[$i & 3] = line;
    line[$small] = one; | if (one < line[$i & 3]) $one | if (--fuel < 0) break; | $x = h; | $i = $x[$i & 3].length; | one $adds line[$i & 3];
adds: += | -= | = | *=
"""


def element(writer, _):
    """The type of a class's numbers."""
    return Random(writer.fixed["class"]).choice(["double", "double", "float", "long", "char", "byte", "short", "int"])


FUNCTIONS = {"element": element}
