"""Final fields that loops of every kind read, while their objects change, are made, or hold null."""

RULES = r"""
code: $declare $statements $loop return $result; | $declare $loop $loop return $result;
    $declare try { $statements $loop } catch (RuntimeException @e) { log(k); } $loop return $result;
declare: $classHolder g = new $classHolder(3, null), h = new $classHolder($small, g);
h: h | h | h | g | h.next
a: a | $h.data | $h.data | $h.data | $h.data | $h.rows[$small] | $h.rows[$small]
statement+:
 *3 h = $h; | h = new $classHolder($small, $h); | $a[$index] = $int2; | $a[$index] = $a[$index]; | k += $h.at($i);
 *2 if ($h.data == null) { $body } | $h.rows[$small] = $a; | $h.rows[$small] = $h.rows[$small]; | $h.fill($i);
    if ($h != null) { $body }
loop+:
 *5 { int @k = $small; while (true) { if (--fuel < 0) break; $rest int @c = 2 * @k + 1; if (@c >= $a.length) break; $a[@k] = $a[@c]; @k = @c; } }
 *5 for (int @k = 0; @k < $rounds; @k++) { int @c = $a[@k]; while ($a[@c & 3] == $i && --fuel > 0) @c += $i; $rest }
 *3 while (--fuel > 0) { $rest if ($a[$index] == $int1) break; }
classes:
    class $classHolder { final int[] data; final int[][] rows; final $classHolder next; int n; \
    $classHolder(int n, $classHolder next) { this.next = next; rows = new int[][] {Generated.ia, null, new int[n], new int[4], new int[9], Generated.ia, null, new int[n]}; \
      for (int i = 0; i < n; i++) this.n += rows[2][i] + (next == null ? 1 : next.data[i & 1]); data = n == 1 ? null : new int[n * 2]; } \
    int at(int i) { return data[i]; } \
    void fill(int x) { for (int i = 0; i < data.length; i++) { if (data[i] != 0) continue; data[i] = x; rows[i & 7] = rows[7 - (i & 7)]; } } }
"""
