"""Numbers of several words: products and sums of longs that are ints, and what goes from round to round as a carry."""

RULES = r"""
type: long | long | int
variables+: long[] la = longs()
i: i | j | k
l: l | v
mask: 0xFFFFFFFFL | 0xFFFFFFFFL | 0xFFFFFFFFL | 0x7FFFFFFFL | 0x1FFFFFFFFL | 0xFFFFFFFEL
word: $i | $a[$counter & 7] | (int) $l | (int) ($l >>> 32) | $number
element: la[$counter & 7]
widened:
 *6 ($word & $mask)
 *2 ($l & $mask) | ($element & $mask)
    ($l >>> 32) | ($l >>> 33) | ($element >>> 32) | ($widened $op $widened) | $l | $wide
 *3 ((long) $word)
long:
 *3 ($widened * $widened + $widened)
    ($widened * $widened) | ($widened + $widened) | ($widened - $widened) | ($l + $widened * $widened) | ($widened * $l)
    ($l - $widened) | (($widened $op $widened) $op $widened) | ($test ? $widened : $widened) | ($element $op $widened)
    ($widened $op $element)
carried: >>> 32 | >>> 32 | >>> 32 | >> 32 | >>> 31 | & 0xFFFFFFFFL
test: $l $compares $widened | $i $compares $word | $l < 0 | $l % $wide == 0
code: $statements $rounds $statements return $result; | $l = $widened; $rounds return $result; | $l = $widened; v = $widened; $rounds $rounds return $result;
rounds:
 *4 for (int @k = 0; @k < 6; @k++) { long @t = $long + $l; $a[@k & 7] = (int) @t; $l = @t $carried; }
 *2 for (int @k = 0; @k < 6; @k++) { long @t = $l * ($a[@k & 7] & $mask) + ($a[@k + 1 & 7] & $mask) + v; $a[@k & 7] = (int) @t; v = @t $carried; }
    for (int @k = 0; @k < 6; @k++) { $l += $long; $a[@k & 7] = (int) $l; $l >>>= 32; if ($test) $l = $widened; }
    for (int @k = 0; @k < 6; @k++) { $statement $l = $l $carried; }
    for (int @k = 0; @k < 3; @k++) { long @f = $widened; for (int @m = 0; @m < 4; @m++) { $l += @f * $widened; la[@m] = $l; $l = $l $carried; } }
    try { for (int @k = 5; @k >= -1; @k--) { $l = ($l & $mask) * $widened; a[@k] = (int) ($l >>> 32); } } catch (RuntimeException @e) { $i += (int) ($l >>> 32); }
statement: $l = $long; | $l = $long; | $i = (int) $long; | $element = $long; | if ($test) $l = $widened; | if ($test) $l = $long; | $l = $l $carried;
"""
