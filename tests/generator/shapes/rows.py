"""Nests of loops over rows that are none, short, the same one or exchanged meanwhile."""

RULES = r"""
code: $nest return $result; | $nest $nest return $result;
    try { $nest } catch (RuntimeException @e) { k += 1000; } return $result;
variables+: int[] r = ia
nest: for (int @i = $first; @i < $end; @i++) { $some for (int @j = $first; @j < $width; @j++) { if (--fuel < 0) break; \
        $some } $some }
    for (int @i = $first; @i < $end; @i++) { $some for (int @j = $width - 1; @j >= $first; @j--) { if (--fuel < 0) break; \
        $some } $some }
counter: (k & 3) | 0 | 1
first: 0 | 0 | 0 | 1 | $counter | (x & 3)
end: m.length | m.length | m.length - 1 | 4 | (n & 3)
width: $row.length | $row.length | m[$counter].length | n | b[1] | b[$counter] | (x & 15) | o.i
row: m[$counter] | m[$counter] | m[1] | m[n & 3] | m[$counter - 1] | m[$counter + 1] | r | a | m[b[1] & 3]
cell: $row[$counter] | $row[$counter] | $row[$counter + 1] | $row[$counter - 1] | $row[k] | $row[0]
some: | $change | $change | $change $change
change:
 *4 $cell = $cell; | $cell += $cell; | k += $cell; | $cell = $counter;
 *2 k = k * 31 + $counter; | if ($choice) { $change }
    m[$counter] = $row; | r = $row; | m[n & 3] = new int[9]; | m[$counter] = null; | b[$counter] = 1; | w += b[1]--;
    if ($choice) break; | if ($choice) continue; | { int @t = $cell; $cell = $cell; $cell = @t; }
choice: $cell > $cell | m[$counter] != null | m[$counter] == m[0] | $counter > $counter | $cell == 0 | k > 500
    $counter >= 0 && $counter < $row.length
"""
