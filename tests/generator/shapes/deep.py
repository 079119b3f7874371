"""Deep expressions: registers and the floating-point stack run out."""

RULES = r"""
variables+: int t = 1 | long u = -1 | double g = 0.25 | double h = 3 | float f = 1 | int[] x = ia
i: i | j | k | n | t
l: l | v | u
d: d | e | g | h
join: + | - | + | - | * | & | ^
code: $deep return $result; | $deep $deep return $result; | $deep $deep $deep return $result;
deep: $i = $int9; | $l = $long9; | $d = cut($double9); | $i = $int6; | $d = cut($double12); | log((int) $long9);
    o.d = cut($double9); | a[k & 7] = $int9;
leaf: $i | $i | $i | o.i | b[k & 7] | 7 | ((int) $l) | p.c | i0
wideleaf: $l | $l | $l | o.l | l0 | 7L | ((long) $i) | p.l
realleaf: $d | $d | $d | o.d | d0 | 0.5 | ((double) $i) | ((double) f) | p.d | ((double) $l)
int:
 *9 ($leaf $join $int) | ($int $join $leaf)
 *2 ($leaf $join ($int $join $int2)) | $leaf
    ($leaf > $leaf ? $int : $int2) | ($int / 3) | ($int / ($i|1)) | ($leaf << $int) | ($int % -7) | m[1][$int & 7]
    o.virtual($int) | twice($int)
long:
 *9 ($wideleaf $join $long) | ($long $join $wideleaf)
 *2 ($wideleaf $join ($long $join $long2)) | $wideleaf
    ($wideleaf > $wideleaf ? $long : $long2) | ($long / 8) | ($long / ($l|1)) | ($wideleaf << $int2) | o.wide($long, $int2)
double:
 *9 ($realleaf + $double) | ($double - $realleaf) | ($realleaf - $double)
 *2 ($realleaf + ($double - $double2)) | $realleaf
    ($realleaf > $realleaf ? $double : $double2) | ($double * 0.5) | Math.abs($double) | cut($double)
"""
