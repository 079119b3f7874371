"""A long and what is made of it, in few operations: its words find elements, and die apart."""

# Adding 0 leaves copies that are taken away last.
RULES = r"""
type: int
variables: int k = 3 | int[] a = ia
members:
    static long few() { return (aLong() * 7 + anInt()) & 0x7FFFFFFFFL; }
    static long[] fews() { long[] all = new long[8]; for (int i = 0; i < 8; i++) all[i] = few(); return all; }
code: long[] all = fews(); long zero = 0, one = 1, p = $source; $rest
rest:
 *2 return (int) (($made) & $wide) $op ($other); | return (int) (($made) $shift ($word)) $op ($other); | return ($other) $op (int) ($made);
 *5 long q = $made; return $answer;
 *2 int w = $word; long q = $made; return $answer + w;
    long q = $made; int w = $of; return w * 7 + ($word); | long q = p; p = $made; return $answer;
    long q = $made; all[$index] = q; return ($word) + (int) all[0]; | long q = $made; if ($of < ($word)) q = $made; return $answer;
    long q = 0; for (int @i = 0; @i < 3; @i++) { q = $made; k += $word; } return $of + k;
    long q = 0; try { q = $made; p = $made; } catch (RuntimeException @e) { return $answer; } return $answer;
source: zero + all[0] | all[0] - zero | all[k & 7] * one | zero + all[2] | zero + few() | few() | all[0]
high: (int) (p >>> 32) | (int) (p >> 32)
word: $high | $high | $high | $high | (int) p | (int) p & 7
other: i0 | k | a[$index] | $word
index: $high | $high | (int) p & 7
made:
 *3 p $op all[$index] | all[$index] $op p
    zero + all[$index] | p * one | (zero + p) $op all[$index] | zero + p | p $op ($word) | ($word) $op p | all[$index]
    p $shift ($word) | all[$index] $shift ($word) | p $op p | a[$index] $op p | -p | p $op (p >>> 32) | p $op (p << 32)
    (long) a[$index] | all[$index] $op all[$index] | p / ($word\|1) | Math.max(p, all[$index])
of: (int) q | (int) (zero + q) | (int) (q >>> 32) | (int) (q >> 32) | (int) (q >>> 33)
answer: $of * 31 + ($word) | $of - a[$index] | $of + (int) all[$index] | $of ^ ($word) | ($word) + (int) (q - p) | $of
"""
