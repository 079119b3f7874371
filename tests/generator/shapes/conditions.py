"""Conditions and indexes with assignments, steps and calls in them, and exceptions in the middle of expressions."""

RULES = r"""
int+:
 *9 $assigned
 *3 $s.charAt($index & 7) | $a[$index & 7] | ($a = $a)[$index] | ($o = $thing).i | ($s = $string).length()
    (7 - ($int & 7)) | (15 - ($i & $small)) | (1 - ($test ? 1 : 0)) | $decided
    die($int) | new int[$int & 63].length | ((Thing) things[$i & 3]).i | $o.callsHidden($int) | $o.checked($int)
assigned+: ($i = $length) | ($o.i = ($i = $int)) | (i0 = $int) | ++$a[$index] | ($a[$index] = $i = $int)
length: $a.length | $a.length | $s.length() | $s.length() | $o.i | i0
index+: *3 $i++ | ($i = $int1) | --$i | $i-- - 1
test:
 *3 $i >= 0 && $i < $length | ($i < 0 || $i >= $length) | ($i >= 0 && $i < ($i = $length)) | $length > $i && $i >= 0
 *2 ($i = $int) >= 0 && $i < $length | (($test) && ($test)) | (($test) || ($test)) | !($test)
 *3 $int $compares $int | ($i = $int) $compares ($i = $int)
    ($z = $test) | $z | ($o = $thing) != null | $o == $thing | ($a = $a) == $a | ($l = $long) $compares $l | $z ^ ($test)
    $z & ($test)
statement:
 *5 if ($test3) { $body } | if ($test3) { $body } else { $body }
 *3 $i = $int3; | $i $op= $int3; | $i = i $compares $beside ? i : -i; | $i = i $compares $beside ? -i : i;
    $a[$index] $op= $int2; | $a[$index]++; | i0 = $a[$index] + $int2; | $o.i = $int2; | things[$i & 3] = $any;
    b = new int[$i & 15];
 *2 { int @n = $i; @n = $decided; if (@n $compares $small) { $body } else $i = @n; } | $i = $decided; if ($i $compares $small) { $body }
    if ($test2) return $result; | log($int1); | $l = $long2; | $z = $test3; | s += $i; | { $steady }
    try { $statements } catch ($exception @e) { $body } | try { $statements } finally { $body }
    switch ((int) $int2) { $cases } | switch ($int1 & 7) { $cases } | @l: { $body if ($test2) break @l; $body }
    @l: for (int @q = 0; @q < 4; @q++) { $body for (int @r = @q; @r < 4; @r++) { if ($test1) continue @l; if ($test1) break \
        @l; $body } }
 *3 { int @q = 0; while (@q++ < 9 && ($test2)) { $body } } | { int @q = 0; do { $body } while (($test2) && ++@q < 7); }
 *2 for (int @q = 0; @q < $rounds; @q++) { $rest }
beside: $i | $i | $small | $length
decided: decided($i) | decided($int1) | counted($a, $i)
steady: int @t = $i; if (@t >= 0) { $body if (@t < $length) { $a[@t] = $int1; } }
any: $o | $s | things | $a | new Special($i)
members+:
    static Object[] things = new Thing[4];
    static int decided(int x) { if (x > 5) return 0; if (x < 0) return 7; return x == 3 ? 1 : x - 1; }
    static int counted(int[] a, int x) { int n = x; while (n >= 0 && n < a.length && a[n] != 3) n++; return n > x + 1 ? n - x : 0; }
    static int die(int x) { i1 += x; if ((x & 3) == 1) throw new ArithmeticException(); return x + 1; }
"""
