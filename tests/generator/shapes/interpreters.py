"""Loops around a switch, to which most cases come straight back, each with other values in the registers."""

RULES = r"""
code: $machine return $result; | $act $machine $act return $result; | $act $machine $machine return $result;
variables+: int[] ops = ints() | byte[] codes = bytes() | int pc = 0 | int u = 5 | int t = 6 | float f = 0.1f | float g = 3.3f
i: i | j | k | n | w | u | t
machine:
 *6 out: for (;;) { switch ($next) { $keys } }
 *2 out: for (;;) { $act switch ($next) { $keys } }
    try { out: for (;;) { switch ($next) { $keys } } } catch (ArrayIndexOutOfBoundsException @e) { $act }
    out: for (;;) { try { switch ($next) { $keys } } catch (ArithmeticException @e) { $act } }
    out: for (;;) { try { switch ($next) { $keys } } catch (RuntimeException @e) { if (--fuel < 0) break; $act } }
    out: for (;;) { switch ($next) { $keys } $act } | out: for (;;) { synchronized (plain) { switch ($next) { $keys } } }
    for (int @n = 0; @n < 3; @n++) { pc = 0; out: for (;;) { switch ($next) { $keys } } }
next: ops[pc++] & 15 | ops[pc++] & 15 | ops[pc++] | codes[pc++] & 7 | codes[pc++] & 15 | (ops[pc++] ^ $i) & 15 | (t = codes[pc++]) & 15
keys: $few $end | $few $more $end | $few $more $end | $few $end $more default: $do
few: case 0: $do case 1: $do case 2: $do case 3: $do case 4: $do case 5: $do case 6: $do
more: case 7: $do case 8: $do case 9: $do case 10: $do case 11: $do case 12: $do case 13: $do case 14: $do case 15: $do
end: case 18: break out; | case 17: case 18: break out;
do: { $way } | { $act $way } | { $act $way } | { $act $act $way } | { $act $act $act $way }
way:
 *15 break;
    | continue; | if (--fuel > 0) pc = 0; break; | if ($test2) break; $act break; | if ($test2) { $act break; } $act break;
    if ($test2) { $act } else { $act } break; | for (int @c = 0; @c < 3; @c++) { $act } break; | try { $act } finally { $act } break;
    if ($test2) throw new ArithmeticException(); break;
    switch (ops[pc++] & 7) { case 0: $act break; case 1: $act case 2: $act break; case 5: $act continue; case 6: break; case 7: $act } break;
act:
 *3 $i += $i; | $i = $small; | $i ^= $i; | $i++; | $i = a[$i & 7]; | a[$i & 7] = $i; | a[$i] = $i; | $l += $i; | $l *= $l; | $i = (int) $l;
 *2 $d = cut($d + $i); | f += g; | g = f; | f = cut(f * g); | $i = (int) $d; | $i = $i / $i; | $o.i += $i; | $i = $o.i; | i0 += $i; | $i = i0;
    $statement | $i = twice($i); | $i = $o.virtual($i); | log($i); | $o = $thing; | b = a; | ops = b; | o = new Thing($i);
"""
