"""Loops that fill arrays and new rows, each a little different from the one that a compiler knows."""

RULES = r"""
variables+:
    byte[] fb = new byte[12] | char[] fc = new char[12] | long[] fl = longs() | double[] fd = doubles()
    short[] fs = new short[9]
    boolean[] fz = new boolean[9] | float[] ff = new float[9]
code: $fill return $result; | $fill $fill return $result;
    try { $fill } catch (RuntimeException @e) { k += 100; } return $result;
array: $a | $a | $a | $a | fb | fc | fl | fd | fs | fz | ff
begin: 0 | 0 | 0 | 0 | 1 | 3 | -1 | n | (n & 3)
end: i < $a.length | i < $a.length | $a.length > i | i != $a.length | i <= $a.length | i < n | i < 0 | i < 8 | i <= n
    i < fb.length
step: i++ | i++ | i++ | i++ | i += 1 | i += 2
value: 0 | 0 | 7 | -1 | 100000 | n | i
set:
 *6 $a[i] = $value;
    fb[i] = 3; | fb[i] = -1; | fc[i] = 'x'; | fc[i] = 0; | fl[i] = $value; | fd[i] = 0; | fd[i] = 2.5; | fs[i] = 300;
    fz[i] = true; | fz[i] = false; | ff[i] = 1;
    $a[i] = 7; k++; | $a[i] = 7; if (i == 9) a = b; | $a[i] = 7; a[0] = 5; | $a[i] = 7; b[i] = 7; | $a[i + 1] = 7;
    $a[i] = $a[i];
fill:
 *3 for (i = $begin; $end; $step) { $set }
    i = $begin; while ($end) { $set $step; } | i = $begin; do { $set $step; } while ($end);
    for (i = $begin; $end; $step) { $set if (--fuel < 0) break; }
    for (i = $a.length - 1; i >= 0; i--) { $set } | for (i = n; i >= $small; i--) { $set if (--fuel < 0) break; }
    for (int @q = 0; @q < 3; @q++) { $fill }
    i = $begin; if (i < a.length) { $between do { a[i] = $value; i++; } while (i < a.length); }
 *3 for (i = 0; i < $rowcount; i++) { $made for (j = $first; j < $length; j++) { $cell } k = k * 3 + j; if (--fuel < 0) \
        break; }
first: 0 | 0 | 0 | 1 | 3 | (n & 3)
rowcount: m.length | m.length | 3
length: (n & 15) | (n & 15) | (n & 15) | (w & 31) | m[i].length | $small | (k & 7)
made: m[i] = new int[$length]; | m[i] = new int[$length]; | int[] @r = m[i] = new int[$length];
    m[i] = new int[$length]; k++;
between: | i++; | i--; | i = $begin; | k++;
cell: m[i][j] = $value; | m[i][j] = 7; | m[i][i] = 7; | m[j][i] = 7; | m[i][j] = 7; w = 3; | m[i][j] = j;
    if (--fuel < 0) break; m[i][j] = 1;
"""
