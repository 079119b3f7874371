"""More numbers than registers, and operations that ask for the same one twice."""

RULES = r"""
variables+:
    byte[] rb = ba | short[] rs = sa | char[] rc = ca | long[] rl = la
    int q = 1 | int r = 2 | int w = 3 | int t = 4 | int u = 5 | int g = 6 | int h = 7
i: i | j | k | n | q | r | w | u | g | h
l: l | v
all: (i + 3 * j ^ k - 5 * n ^ q + 7 * r ^ w - 9 * t ^ u + 11 * g ^ h)
row: a | a | b | rb | rs | rc | rl
code: $some t = $all; $some return t ^ $all + $result; | for (int @c = 0; @c < 4; @c++) { $some t ^= $all; } return t ^ $all + $result;
some: $one | $one $one | $one $one $one
one:
    if (i < $row[i]) k++; | if ($row[j] > j) n--; | if ($row[k] == k) q++; | while (i < $row[i]) { i++; if (--fuel < 0) break; }
    if (l < $row[(int) l]) r++; | if ($row[(int) v] != v) w++; | t = l > $row[(int) l & 7] ? i : j; | if (rl[i & 7] < (i & 7)) h++;
    rl[(int) l] = l; | rl[(int) v & 7] = v; | rl[(int) l & 7] += l; | rl[i & 7] = i & 7; | a[i] = i; | a[j & 7] -= j & 7; | rb[n] += n;
    a[a[i & 7] & 7] = i; | a[i & 7] = a[a[i & 7] & 7]; | m[i & 1][i & 1] = i; | rc[k & 7] *= k; | rs[q] = (short) q; | a[u & 7] ^= u;
    $l = $l << $l; | $l = $l >> $l; | $l >>>= (int) $l; | $l *= $l; | $l -= $l >> 32; | $l = $l * (int) ($l >> 32) - $l; | $l ^= $l << 1;
    l = l / (l \| 1); | v = v % (v \| 3); | l = l - v * l; | v = (v & l) + v; | l = i * (long) i; | v = (long) j * k + j; | l = -l;
    $i = $i $shift $i; | $i *= $i; | i = i / (i \| 1); | j = j % (j \| 1) + j; | k = k * k - k; | n -= n << 2; | q = (q ^ r) - q; | r = -r;
    $i = $i $op $i; | $i = $row.length - $i; | $i = (byte) $i + $i; | $i = (int) ($l >> 32) - (int) $l; | $i = Math.max($i, $i) - $i;
    $i = $l < $l ? $i : $i; | if ($l > $l) $i = $i; | $i = (int) d + $i; | d = cut(i + d * j); | $i = $i < $i ? $i : $i;
"""
