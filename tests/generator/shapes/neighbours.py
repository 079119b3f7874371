"""Elements side by side, read and written in a row, while indexes wrap, arrays are exchanged and handlers look at what is done."""

RULES = r"""
code:
 *3 $lines return $result;
    try { $lines } catch ($failure @e) { w = w * 31 + x * 7 + k; } return $result;
    try { $lines } catch ($failure @e) { $line } finally { w += x; } return $result;
variables+: long[] f = la | byte[] c = ba | char[] h = ca | double[] g = da
failure: RuntimeException | ArrayIndexOutOfBoundsException | NullPointerException
lines: $line | $line $line | $line $line $line | $line $line $line $line $line
line:
 *4 $sum = $values;
 *3 $element = $values; | $element += $value; | $element = $value; $element = $value; $element = $value;
    c[$near] = (byte) $value; c[$near] = (byte) ($value >> 8); c[$near] = (byte) $value;
    f[$near] = f[$near] + $value; f[$near] += $value; | g[$near] = cut(g[$near] + g[$near]); | h[$near]++;
    log(k); | $change | $change | if ($choice) { $lines }
    for (int @k = 0; @k < $rounds; @k++) { if (--fuel < 0) break; $line $line }
    for (k = 0; k < a.length - $small; k++) { if (--fuel < 0) break; $line $line }
sum: w | w | x
values: $value + $value | $value - $value + $value | ($value ^ $value) + $value - $value | $value * $value + $value * $value + $value
value: $element | $element | $element | $element | c[$near] | c[$near] | (int) f[$near] | h[$near] | (int) cut(g[$near]) | (x / j) | $i
element: a[$near] | a[$near] | a[$near] | a[$near] | b[$near] | b[$near] | ia[$near] | m[1][$near]
near:
 *4 k | k + 1 | k + 2 | k + 3 | k - 1 | k - 2
    1 + k | k + $number | 3 - k | k++ | --k | j | j + 1 | (k + 1) - 2 | k + j | k + j + 1 | n | n + 1
 *2 0 | 1 | 2 | 3
    4 | 7 | -1
change:
    a = b; | b = a; | a = ia; | k = $small; | k++; | k--; | k += 2; | j = k; | k = n; | n = k + 1; | a = new int[$int1 & 7]; | b = null;
    c = new byte[k & 3]; | f = la; | m[1] = a;
choice: a[$near] > a[$near] | k >= 0 | k < a.length | x > w | k >= 0 && k < b.length | c[$near] == c[$near]
"""
