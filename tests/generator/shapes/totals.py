"""Nests of loops that their counters alone end, and what they add up on the way: the same in each round, or nearly."""

RULES = r"""
code: $outer return $result; | $early $outer return $result; | $outer $outer return $result;
    try { $outer } catch (RuntimeException @e) { k = k * 31 + w; } return $result;
variables+: int q = 2 | byte[] c = new byte[12]
early: q &= 7; | x = n & 15; | if (n < 0) return -1; | if (q >= n) return -1; | a = new int[n & 31]; | x = 0; | q = b.length;
i: k | w | k | w | x | q
counter: i | j
a: a | a | b
begin: 0 | 0 | 0 | 1 | 2 | (q & 3) | -1 | 7
end: (n & 15) | (n & 15) | a.length | a.length | b.length | b.length - 1 | 9 | 20 | (q & 7) + $small | c.length
from: $begin | $begin | i | i + 1 | (i & 3) | i - 1
to: $end | $end | $end | i | i + 1 | i + 3 | a.length - i
outer:
 *3 for (i = $begin; i < $end; i++) { $some $some }
 *6 for (i = $begin; i < $end; i++) { $some for (j = $from; j < $to; j++) { $some } $some }
 *2 for (i = $begin; i < $end; i++) { $some for (j = $to; j > $from; j--) { $some } $some }
    for (i = $begin; i < $end; i += 2) { $some for (j = $from; j <= $to; j += 3) { $some } $some }
    for (i = $end; i > $begin; i--) { $some for (j = $from; j < $to; j++) { $some } $some }
    for (i = $end; --i >= 0;) { $some for (j = $from; j < $to; j++) { $some } $some }
    i = $begin; do { $some j = $from; do { $some j++; } while (j < $to); $some i++; } while (i < $end);
    i = $begin; do { $some i++; } while (i < $end); | i = $end; do { $some i -= 2; } while (i > $begin);
some: | $add | $touch | $add $touch | $touch $add | $add $touch $add
add:
 *6 k += 3; | w -= 5; | k += x; | w -= q;
    k++; | w += q; | x += q; | k += $counter; | w = $counter; | k += 2; k -= 5; | w = 7 - w; | x = $counter; | k = w; | n = k;
    if ($when) { $add } | if ($when) k += 3; else k += 3;
touch:
 *4 $a[$at]++; | $a[$at] = $small; | $a[$at] += $a[$at]; | c[$at]++;
    $a[$at] ^= k; | w ^= $a[$at]; | a = b; | if ($when) { $touch } | if ($at >= $end) throw new ArithmeticException();
at: $counter | $counter | $counter | $counter + 1 | $counter - 1 | i + j | i - j | k | x + $counter | 0 | 3 | ($counter & 3) | q
when: $a[$at] > $small | ($counter & 1) == 0 | k > w | $counter > q | x == 3
"""
