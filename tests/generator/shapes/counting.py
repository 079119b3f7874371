"""Loops that do nothing but count, begin and end anywhere, and leave some of what they have counted."""

RULES = r"""
code: $count return $result; | $count $count return $result; | $count $statement $count return $result;
    for (int @i = 0; @i < $rounds; @i++) { $count } return $result;
    try { $count $i = $a[$index]; } catch (RuntimeException @e) { k += 1000; } return $result;
variables+: int q = 4
begin: $i | $i | $number | $number | $i + $small | $a.length
far: $small | $small | 8 | 20 | (n & 15) | -1
# Few rounds, and no step beyond the last int.
count:
 *3 { int @w = $begin, @e = @w + $far; if (@e >= @w && @e < 0x7FFFFFFF) for (; @w < @e; @w++) { $adds } }
 *3 { int @w = $begin, @e = @w + $far; if (@e >= @w && @e < 0x7FFFFFFF) for (; @w < @e; @w++) { $adds } $i += @w; }
    { int @w = $begin, @e = @w - $far; if (@e <= @w && @e > 0x80000000) for (; @w > @e; @w--) { $adds } }
    { int @w = $begin, @e = @w - $far; if (@e <= @w && @e > 0x80000000) for (; @w > @e; @w--) { $adds } $i += @w; }
    { int @w = $begin, @e = @w + $far; if (@e >= @w && @e < 0x7FFFFFFF) do { $adds @w++; } while (@w < @e); }
    { int @w = $begin, @e = @w + $far; if (@e >= @w && @e < 0x7FFFFFFF) do { $adds @w++; } while (@w < @e); $i += @w; }
    { int @w = $begin, @e = @w + $far; if (@e >= @w && @e < 0x7FFFFFF0) for (; @w <= @e; @w += 2) { $adds } }
    { int @w = $begin, @e = @w + $far; if (@e >= @w && @e < 0x7FFFFFF0) for (; @w <= @e; @w += 2) { $adds } $i += @w; }
    { int @w = $begin, @e = @w + $far; if (@e >= @w && @e < 0x7FFFFFFF) while (@w != @e) { $adds @w++; } }
    { int @w = $begin, @e = @w + $far; if (@e >= @w && @e < 0x7FFFFFFF) while (@w != @e) { $adds @w++; } $i += @w; }
    for (int @w = 0; @w < a.length; @w++) { $adds } | for (int @w = n & 31; @w >= 0; @w--) { $adds }
    { int @w; for (@w = 0x7FFFFFF9; @w < 0x7FFFFFFF; @w++) { $adds } k += @w; }
    { int @w; for (@w = 0x80000005; @w > 0x80000000; @w--) { $adds } k += @w; }
adds: | $add | $add $add | $add $add $add | if ($odd) { $add } $add
add:
 *2 k++; | k += 3; | w -= 5; | x += q; | x -= j; | w = $counter; | x = $counter + 2; | k = 5; | w = q; | w = j - 4;
    q = x; | k = k * 31 + 1; | x += $counter; | x ^= w; | l += 2; | v = j; | d = 0.5; | y = z; | a = b; | j = k; | k = w; w = x;
    for (int @j = 0; @j < $small; @j++) { $add }
odd: ($counter & 1) == 0 | k > w
"""
