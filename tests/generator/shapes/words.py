"""Longs beside ints that are one of their words."""

RULES = r"""
variables+: long[] la = longs() | long[] lb = longs() | double[] da = doubles()
type: long | long | int
i: i | j | k
l: l | v
word: (int) $l | (int) $l | (int) ($l >> 32) | (int) ($l >>> 32) | (int) ~$l
elements: la | la | lb
int:
 *6 ($word) | $i
 *2 (($word) $op ($word)) | a[$word] | ($int $op $word)
    a[$word] & ($word) | a.length | (($word) $shift ($word)) | (int) ($elements[$word] $op $l) | (($word) / ($word|1)) | o.single($word)
    ($test ? $word : $int) | Math.max($word, $word) | (int) da[$word] | wide($l, $word)
long:
 *6 $l
 *6 ($l $op $elements[$word]) | ($elements[$word] $op $l) | ($l $op ($word)) | (($word) $op $l)
 *2 ($l $shift ($word)) | ($l $shift $l) | ($elements[$word] $shift $l) | ($l / ($elements[$word]|1)) | ($l % (($word)|1)) | Math.max($l, $elements[$word])
    ($long $op $long) | ($elements[$word] = $l) | ($elements[$word] $op= $l) | ($l = $l $op $elements[$word]) | ($l $op= $word) | ($test ? $l : $long) | (long) ($word)
    (- $l) | ($l * $number) | o.wide($word, $i) | more($word, $l, $l) | ($l & 0xFFFFFFFFL) | Math.abs($l)
double: (double) $l | da[$word] * $l | da[$word] + $word
test: ($l $compares $elements[$word]) | ($l $compares ($word)) | (($word) $compares ($word)) | ($elements[$word] == $l) | (($l & $wide) != 0) | ($l == 0)
members+:
    static int wide(long l, int i) { return (int) l - i; }
    static long more(int i, long l, long v) { return l * i - v; }
code:
 *3 l &= 7; v &= 3; $statements return $result; | l = i & 7; $l = $long3; return $result; | l = i & 7; v = (long) (i & 3) << 32; $l = $long3; return $result;
    v = i & 3; l &= 5; int @n = $int3; $l = $long2; return $result;
statement:
 *4 $l = $long3; | $i = $int3; | $elements[$word] = $long2; | $l &= 7; | $l = $i & 7;
    a[$word] = $word; | if ($test) { $body } | for (long @m = 0; @m < 5; @m++) { $l = $l $op $elements[(int) @m]; $body } | { long @m = $l & 7; $l = @m $op $elements[(int) @m]; }
 *6 { long @m = $l & 7; $l = @m $op $elements[(int) @m]; } | { long @m = $l & 7; $i = (int) (@m $op $elements[(int) @m]) + $i; }
 *3 { long @m = $l $op $l; $l = @m $op (int) (@m >> 32); } | { long @m = $i & 7; $elements[(int) @m] $op= @m; } | { long @m = $long2; $i = (int) @m ^ (int) (@m >>> 32); }
    if ($test) return $result; | $l = $l & 7; $l = $l $op $elements[(int) $l];
"""
