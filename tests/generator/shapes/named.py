"""Elements that wait under names of their own while the index that found them gets its next value."""

RULES = r"""
variables+: long[] rl = la | byte[] rb = ba | float[] rf = fa | int t = 0
code: a = ia; m = iaa; n &= 7; for (w = 0; w < n; w++) { $group } return t + $result;
    a = ia; m = iaa; n &= 7; for (w = 0; w < n; w++) { $group $group } return t + $result;
group: int @i = x & 7; { $uses } x += $changed;
changed: w | t | k | 3
uses:
 *3 int @a = $cell, @b = $cell; $index = $next; int @c = @a $op $value, @d = @b $op $index; t += @c * 31 + @d;
    int @a = $cell, @b = $cell; $index = $next; int @c = @b $op $index, @d = @a $op $value; t += @c * 31 + @d;
    int @a = $cell, @b = $cell, @e = $cell; $index = $next; int @c = @a $op @e, @d = @b $op $index; t += @c * 31 + @d;
    int @a = $cell; $index = $next; int @b = $cell, @d = @a $op $index; t += @b * 31 + @d;
cell:
 *3 a[$index] | $row[$index & 3] | $row[$index]
    a[w] | a[w + 1] | rb[$index] | (int) rl[$index] | (int) rf[$index] | o.i | o.next.i | p.b | $index
row: m[$index & 1] | m[w & 1] | m[1] | a
value: x | x | k | w | $small | $index | $index
next: x + $number | x - k | x ^ k | k - x | x * 3 | -x | x & 7 | x >> 1
"""
FUNCTIONS = {"index": lambda writer, _: (writer.counters or "w")[-1]}
