"""Loops inside each other, whose starts, limits, steps and indexes depend on the counters around them."""

RULES = r"""
code: $early $outer return $result; | $early $outer return $result; | $outer $outer return $result;
    try { $outer } catch (RuntimeException @e) { k += 1000 + i * 7 + j; } return $result;
variables+: int q = 2 | int u = 0 | int[] r = ia | int step = $step
early: | | w = a.length; | if (n < 0) return -1; | if (q >= 0 && n <= a.length) w = 1; | a = new int[n & 15]; | if (x > 1000) x = 9;
step: 1 | 1 | 2 | 3 | -1 | 0x40000000 | 0x7FFFFFFF
a: a | a | a | b | b | r | m[1] | m[i]
counter: i | j | i | j | u

# i goes round outside, j inside, and u inside that.
outer:
 *6 $iup { $burn $some $inner $some } | $iup { $burn $inner }
 *2 $idown { $burn $some $inner $some }
    $iup { $burn $some $inner $inner }
inner:
 *6 $jup { $burn $some } | $jup { $burn $some $some }
 *2 $jdown { $burn $some }
 *3 $jup { $burn $some $innermost $some } | $jup { $burn $innermost }
    if ($condition) { $jup { $burn $some } }
innermost: for (u = $jstart; u $up $jlimit; u++) { $burn $some } | for (u = j $plus $small; u $up $jlimit; u++) { $burn $some }
    for (u = $jlimit; u $down $jstart; u--) { $burn $some }
burn: if (--fuel < 0) break; | if (--fuel < 0) throw new ArithmeticException();
iup: for (i = $start; i $up $limit; i++) | for (i = $start; i $up $limit; i++) | for (i = $start; $limit > i; i += 2)
    for (i = $start; i $up $limit; i += step) | for (i = $start; i $up $limit && $condition; i++) | for (i = 0; i $up $limit; i++)
idown: for (i = $limit; i $down $start; i--) | for (i = $limit - 1; i $down $start; i--)
jup:
 *3 for (j = $jstart; j $up $jlimit; j++) | for (j = 0; j $up $jlimit; j++)
    for (j = $jstart; j $up $jlimit; j += i) | for (j = i + i; j < $limit; j += i) | for (j = $jstart; j $up $jlimit; j += 3)
    for (j = $jstart; j $up $jlimit && $condition; j++)
jdown: for (j = $jlimit; j $down $jstart; j--) | for (j = $jlimit - 1; j $down $jstart; j--) | for (j = i - 1; j $down $small; j--)
up: < | < | < | <= | !=
down: > | > | >=
plus: + | -
start: 0 | 0 | 0 | 1 | 2 | -1 | q | x | n | $number | o.i
limit: n | n | n | $a.length | $a.length | $a.length - 1 | n $plus $small | $number | q | x | m.length | 9
jstart: $start | i | i | i + 1 | i + 1 | i - 1 | i $plus $small | i * 2 | n - i
jlimit: $limit | $limit | i | i | i + 1 | i - 1 | i $plus $small | n - i | n - i - 1 | $a.length - i

index:
 *6 $counter
 *3 $counter $plus $small
    $counter + $counter | $counter - $counter | n - $counter | $counter * n + $counter | k | ($counter & 7) | q + $counter
some: | $change | $change | $change $change | $change $change $change
change:
 *4 $a[$index]++; | w += $a[$index]; | $a[$index] = $counter; | $a[$index] += $a[$index] * $counter;
 *2 if ($condition) { $change } | k += 3; | k += $counter; | if ($a[$index] > $a[k]) k = $counter;
    if ($condition) break; | if ($condition) continue; | if ($index >= $limit) throw new ArithmeticException();
    if ($index < $start) throw new ArithmeticException(); | { int @t = $a[$index]; $a[$index] = $a[$index]; $a[$index] = @t; }
    a = $a; | b = $a; | r = m[$counter]; | m[$small] = $a; | n--; | n++; | o.i = $counter; | w += 100 / $a[$index]; | $statement1
condition: $counter $compares $limit | $a[$index] $compares $small | ($counter & 1) == 0 | $index >= 0 && $index < $a.length | w > 99
"""
