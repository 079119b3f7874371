"""Counters that begin, end and step anywhere, and arrays read and written beside them."""

RULES = r"""
code: $early $walk return $result;
variables+: int q = 2 | byte[] c = new byte[12] | int step = $step
i: k | w | k | w | q
counter: i | j
a: a | a | b | b | m[1] | m[q & 3] | ia
early: | | w = a.length; | w = a[0] + b.length; | if (n < 0) return -1; | if (q >= 0 && n <= a.length) w = 1; | ia[2] = 2;
step: 1 | 1 | 2 | 3 | -1 | 0x40000000 | 0x7FFFFFFF | 268435455
start: $number | $number | q | n | x | $a.length | $a.length - 1 | o.i | q $plus $small | ia[1]
limit: n | n | $a.length | $a.length | s.length() | $number | $number | j | n $plus $small | $a.length $plus $small | o.i
    ia[1]
plus: + | -
advance: i++ | i++ | i++ | i += 2 | i += 3 | i += 7 | i-- | i-- | i -= 2
begin: i = $start; j = $start;
compares: < | < | <= | > | >= | !=
while: i $compares $limit | i $compares $limit | $limit $compares i | i >= 0 && i < $a.length | i $compares $limit && $test1
index:
 *6 $counter
 *3 $counter $plus $small
    $i + $counter | $i - $counter | $counter + j | ($counter & 7) | $small | k++
# What ends every loop: it reads or writes at its counter, or has fuel.
anchor: $a[i] = 7; | w += $a[i]; | $a[i]++; | c[i $plus $small] = 3; | w += $a[i $plus $small]; | w += s.charAt(i);
    if (--fuel < 0) break;
walk:
    $begin do { $anchor $steps $advance; } while ($while);
    $begin while ($while) { $steps $anchor $advance; }
    $begin for (; $while; $advance) { $anchor $steps }
    $begin for (; $while; $advance) { $steps $anchor $steps }
    $begin for (; $while; $advance, j++) { if (--fuel < 0) break; $steps }
    $begin for (; $while; i $plus= step) { if (--fuel < 0) break; $anchor $steps }
    $begin do { if (--fuel < 0) break; w += $a[$index]; i $plus= q; } while ($while);
    $begin while (i $plus $small < j $plus $small) { if (--fuel < 0) break; $anchor i++; j--; }
    $begin for (;;) { if (--fuel < 0) break; $steps if (i $plus $small >= $limit) break; $anchor $advance; }
    { int @t = $near; for (int @m = $near; @m < a.length; @m++) { w += a[@t]; $sometimes @t = @m $plus $near; } }
    { int @m = $near, @t = $near; if (@t < a.length) do w += a[@m]; while (++@m < a.length); }
    $walk $walk
    try { $walk } catch (RuntimeException @e) { k += 1000 + i; }
near: $small | $small | $i & 7
sometimes: | if ((w & 1) == 0) | if ($test1)
steps: | $statement | $statement $statement | $statement $statement $statement
statement:
 *3 $a[$index] = $int1; | w += $a[$index]; | $i += $counter;
 *2 $a[$index] += $int1; | if ($test1) { $statement } | k += $small;
    $a[$index] = $a[$index]; | if ($test1) break; | if ($test1) { $statement } else { $statement } | b = $a; | a = $a;
    m[$small] = $a; | o.i = $int1; | w = w * 31 + i; | if (i >= x) throw new ArithmeticException();
    if (--fuel < 0) break; s += i;
    System.arraycopy(a, 0, b, $counter & 3, 2); | k = $i % $small; w += $i / $number; | j $op= $small; | x = $counter;
    for (int @k = 0; @k < $limit; @k++) { if (--fuel < 0) break; $statement $statement }
    if ($i >= 0) { $statement if ($i < $a.length) { $statement } }
"""
