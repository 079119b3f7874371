"""Elements beside the very index that finds them, in loops with little else: both want its register."""

RULES = r"""
type: int
variables: int[] a = places() | long[] b = longPlaces() | byte[] h = bytePlaces() | double[] e = realPlaces() | int n = 0 | long v = 3 | int w = 1
members:
    static int[] places() { int[] all = new int[8]; for (int i = 0; i < 8; i++) all[i] = next(8); return all; }
    static long[] longPlaces() { long[] all = new long[8]; for (int i = 0; i < 8; i++) all[i] = next(8); return all; }
    static byte[] bytePlaces() { byte[] all = new byte[8]; for (int i = 0; i < 8; i++) all[i] = (byte) next(8); return all; }
    static double[] realPlaces() { double[] all = new double[8]; for (int i = 0; i < 8; i++) all[i] = next(8); return all; }
code:
 *3 for (int c = 0; c < a.length; c++) { int k = $from; $one $tell } return n + w + (int) v;
    for (int c = 0; c < a.length; c++) { int k = $from; $one $one $tell } return n + w; | int c = 3, k = $from; $one $tell return n + (int) v;
from: a[c] | a[c] | c | (int) b[c] | (int) v & 7
tell: n += k; | n += k; | w ^= k; | n = n * 3 + w; | v += k; v &= 7; | | n += c;
row: b | b | b | a | h
element: b[k] | b[k] | b[k] | a[k] | h[k] | $row[w & 7] | $row[(int) v & 7]
beside: k | k | k | v | w | $element
one:
 *4 if ($element $compares $beside) n++; | if ($beside $compares $element) n++; else w--;
 *2 k = (int) Math.min($element, $beside); | k = (int) Math.max(v, b[k]) & 7; | k = $element $compares $beside ? k : w & 7;
 *2 k = (int) ($element $op $beside) & 7; | v = $element $op $beside; v &= 7; | k = (int) ($beside $op $element) & 7; | v = v $op $element & 7;
    b[k] = k; | a[k] ^= k; a[k] &= 7; | b[k] = b[k] $op $beside & 7; | if (e[k] $compares $beside) n++; | w = (int) (e[k] * k - e[w & 7]); | e[k] = k;
    while (k < $row[k]) { k++; w += k; } | k = (int) ($beside $shift $element) & 7; | k = (int) ($beside / ($element + 1)) & 7; | b[(int) v & 7] = v & 7;
    k = (int) ($element / ($beside \| 1)) & 7; | k = (int) ($element % ($beside + 1)) & 7; | k = (int) ($element $shift $beside) & 7; | h[k] += k; h[k] &= 7;
    b[k] -= k; b[k] &= 7; | k = a[a[k]]; | k = a[(int) b[k]] - k & 7; | if ((b[k] & k) == 0) n++; | if (b[k] - k < 0) n++; | k = (int) -b[k] + k & 7;
"""
