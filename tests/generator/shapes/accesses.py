"""Accesses whose value hardly matters, but which may fail: inside operations that swallow it, and in a certain order."""

RULES = r"""
variables+:
    int z = 0 | long[] la = longs() | byte[] ba = bytes() | char[] ca = chars() | double[] da = doubles()
    Object y = "object"
    int[][] rows = iaa | long u = 0
type: int | int | long | double
i: i | j | k | n | z
l: l | v | u
z: i > 0
access:
 *2 o.i | a[i] | a[j + 1] | (i / j) | (i % k)
    o.b | o.c | o.next.i | a.length | rows[i][j] | rows[i].length | s.length() | s.charAt(i) | ((Thing) y).i | o.next.next.i
    ba[i] | ca[j]
    new int[i & 0x800000FF].length | o.get() | o.next.get() | o.single(i) | ((int[]) y).length | ((String) y).length()
wideaccess: o.l | la[i] | la[j + 1] | (l / v) | (l % j) | (l / (v & 0)) | o.next.l | o.wide(3, i)
realaccess: o.d | da[i] | da[j] | o.next.d
swallow: 0 | 0 | 0 | -1 | 1 | 2 | 32 | 31 | 8 | z | 0x80000000 | -8 | 3
swallowwide: 0L | 0L | 0 | -1L | 1L | 2 | 64 | 63 | 32 | u | z | 0xFFFFFFFFL | 0x100000000L | -8L | 3L
calculates: * | * | & | \| | ^ | - | + | / | % | / | % | << | >> | >>>
int:
 *4 $access | ($int $calculates $swallow) | ($access $calculates $swallow)
    $i | ((byte) $int) | ((char) $int) | ((int) $long) | ((int) $double) | ($swallow $calculates $int) | ($test ? 1 : 0)
    ($test ? $int : $int)
    Math.min($int, 0x80000000) | Math.max($int, $swallow)
long:
 *4 $wideaccess | ($long $calculates $swallowwide) | ($wideaccess $calculates $swallowwide)
    $l | ((long) $int) | ((long) $double) | ((long) $swallow $calculates $long)
double:
 *4 $realaccess | ($double * 0.0) | ($double * 1.0) | ($double % 1.0)
    d | ((double) $int) | ((double) $long) | ($double + 0.0) | ($double / -1.0) | ($double - $double)
test: ($int $compares $swallow) | ($long $compares $swallowwide) | ($double $compares 0.0) | ($int $compares $int)
code:
 *3 return $result; | int @u = $int2; return $small; | long @u = $long2; return $small; | double @u = $double2; return $small;
 *2 if ($test2) return $small; return $small; | int @u = $int2; i0 = 5; return (int) (@u * 0); | i0 = 3; $place; return i0;
    i0 = 5; int @u = $access; i0 = 6; int @v = $access; i0 = 7; return @u == @v ? 1 : 0;
    for (int @q = 0; @q < 4; @q++) { i0 += @q; int @u = $int2; if (@q == 2) { int @v = $access; } } return i0;
    int @q = 0; do { long @u = $long2; i0++; } while (++@q < 3); return i0;
    if (i > 1) { int @u = $access; } else { int @u = $access; i0 = 9; } int @w = $access; return 1;
    try { i0 = 1; int @u = $int2; i0 = 2; long @v = $long1; i0 = 3; return @u; } catch (NullPointerException @e) { return \
        i0 + 10; } \
        catch (ArithmeticException @e) { return i0 + 20; } catch (IndexOutOfBoundsException @e) { return i0 + 30; }
    switch ($int2) { case 0: return 3; case 1: return $small; } return 4;
    while (i1 < 3) { i1++; int @u = $access; if (@u == $access) continue; i0 = 1000; } return 5;
place: o.i $calculates= $swallow | a[i] $calculates= $swallow | la[j] $calculates= $swallow | o.l $calculates= $swallowwide
    ba[i] $calculates= $swallow | da[i] *= 0
"""
