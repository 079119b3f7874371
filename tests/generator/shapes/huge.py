"""Sums and products of loops beyond the range of a double, with which other loops and what follows compute."""

RULES = r"""
code: $sums $reads $tell | $sums $loop $reads $tell | $sums for (int @i = 0; @i < h.length; @i++) { $reads } $tell
    $sums for (int @k = 0; @k < h.length; @k++) { $loop $reads } $tell
tell: return k; | add($sum); return k; | add($one); return k;
variables+: double[] h = huge() | Thing t = new Thing(1)
members+:
    static double[] huge() { double[] all = new double[next(4) + 3], of = {1e308, 5e307, 1e308, 1e200, 3, 7e307, 1e160}; \
        for (int i = 0; i < all.length; i++) all[i] = of[next(of.length)]; return all; }
classes: class $classCell { double d; }
sum: sum | sum | less | product
# Locals, as what no loop has made, or a field held, may leave the range and come back
sums: double sum = 0, less = 0, product = 1; for (int @i = 0; @i < h.length; @i++) { sum += h[@i]; less -= h[@i]; product *= h[@i]; }
loop:
    for (int @i = 0; @i < h.length; @i++) sum += h[@i] * h[@i];
    $classCell @c = new $classCell(); @c.d = $other * $other; d0 = @c.d $op $other; | t.d = $other * $other; d0 = t.d $op $other;
    t.d = $other * $other; if (t.d / $other $compares $other) k++;
    for (int @i = 0; @i < h.length; @i++) sum += h[@i]; | for (int @i = 0; @i < h.length; @i++) less -= h[@i];
    for (int @i = 0; @i < h.length; @i++) { sum += h[@i]; $reads } | for (int @i = 0; @i < h.length; @i++) { $reads product *= h[@i]; }
other: h[0] | h[0] | h[h.length - 1] | 1e308 | 3 | 2.5 | 1e200
one:
    $sum - $other | - $sum - $other | $other - $sum | Math.abs($sum) - $other | $sum / $other | $sum * $other | $sum * $other / $other
    Math.sqrt($sum) | Math.sqrt($sum * $other) | - $sum | $sum / $sum
op: / | / | * | -
limit: 1 / 0.0 | 1 / 0.0 | -1 / 0.0 | $sum | $other
reads:
    if ($one $compares $limit) k++; | if ($one $compares $limit) k += 3; else k ^= 5; | if ($sum $compares $limit) k += 7;
    d0 = $one; | da[k & 7] = $one; | k = k * 3 + (int) ($one);
"""
