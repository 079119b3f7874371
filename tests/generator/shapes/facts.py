"""Tests and accesses that follow from each other: what is known behind one of them must not act where it was not passed."""

RULES = r"""
variables+: int[] own = new int[30] | byte[] c = new byte[12] | char[] h = new char[20] | long[] y = new long[10]
i: i | j | k | n
a: a | a | b | own | own | m[1] | m[$i]
divisor: 7 | 8 | 3 | 10 | 2 | -3 | 16 | 1000 | 0x7FFFFFFF | -1 | $i | ($i & 3) | ($i & 7|1)
off: | | | + 1 | - 1 | + 2
int:
 *4 $i | $i
 *2 ($i + $i) | ($i - $number) | ($i + 1) | ($i * $small) | $number | ($i & 7) | ($i & 31) | ($i|$i) | ($i >>> 28)
 *2 ($i >> $small)
 *4 ($i / $divisor) | ($i % $divisor) | (($i $off) % $divisor)
 *2 $a[$i $off] | $a.length
    Math.abs($i) | Math.max($i, $number) | Math.min($i, $i) | ((byte) $i) | ((char) $i) | ((short) $i)
    ($i < 0 ? $divisor : $i)
    i0 | o.i | c[$i] | h[$i] | s.charAt($i) | ($i * $small / ($small + 1)) | (int) y[$i]
test:
 *4 $i < $i | $i >= $i
 *3 $i >= 0 | $i < $a.length | $i >= 0 && $i < $a.length | $i < 0 || $i >= $a.length
    $i < 0 | $i > 0 | $i != 0 | $i == 0 | $i < $number | $i > $number | $i < $i | $i <= $int | $i >= $int | $i == $int
    $i != $int
    ($i & 1) == 0 | $a == $a | m[$i & 3] == a | $int < $int | $i >= 0 && $i < $number
statement:
 *4 $i = $a.length; | $i = s.length(); | k += s.charAt($i);
    s = s.substring(s.length() / 2);
 *5 $i = $int2; | if ($test2) { $statements }
 *2 $i++; | $i--; | $a[$i $off] = $int2; | $a[$i $off] += $int2; | k += $a[$i $off]; | $i = $i;
    if ($test2) { $statements } else { $statement } | if ($test2) return $result; | $i = $test1 ? $int1 : $int1;
    i0 = $int2; | i1 += $int2; | l0 = $int2; | o.i ^= $i; | own = $a; | own = new int[8]; | c[$i] = (byte) $int2;
    m[$i] = own; | y[$i] += $int2;
    l0 += $i / (long) $divisor; | l0 = (long) $i % $divisor; | i0 = $a[($int1) & 7]; | $i = $i / 7; $statement $i = $i % 7;
    d = cut($int2 * 0.5);
    for (int @z = 0; @z < $rounds; @z++) { $statement $statement } | for (int @z = 0; @z < 20; @z++) { $statement $statement }
    try { $statements } catch ($exception @e) { $statement }
code: $statements $statements return $result; | $statements $statements $statements return $result;
    $statement $statements $statements $statements return $result;
"""
