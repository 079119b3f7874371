"""Work with strings and buffers: what is inlined of them, and lengths, ends and characters beyond both."""

RULES = r"""
variables+: String t = "aXbXc" | String u = "" | StringBuffer f = new StringBuffer("buffer")
    StringBuffer g = new StringBuffer(1) | char[] c = new char[6]
s: s | t | u
string: $s | $s | $s | $word | f.toString() | g.toString() | ($s + $i) | $s.substring($place) | $s.substring($place, $place)
    $s.concat($s) | $s.trim()
    $s.replace('a', 'R') | $s.toUpperCase() | String.valueOf($int) | new String(c) | $s.toLowerCase() | new String(f)
    ($test ? $string : $s)
word: "" | "a" | "hello" | "  pad " | "longer text of some size" | "aXbXc" | "0" | "abababababababab"
place: 0 | 1 | 2 | $small | $s.length() | $s.length() - 1 | $counter | ($i & 7) | ($i & 7) | $i
buffer: f | f | g
int:
 *3 $i | $small | $s.length() | $s.charAt($place) | $buffer.length()
    $s.indexOf($s) | $s.indexOf('a') | $s.lastIndexOf('X') | $s.hashCode() | $buffer.charAt($place) | c[$place]
    ($int $op $int) | $s.compareTo($s)
test: $s.equals($s) | $s == $s | $s.startsWith($s) | $s.endsWith($s) | $i < $s.length() | $int $compares $int | $s != null
    $s.length() == 0
statement:
 *4 $buffer.append($string); | $s = $string2; | $i = $int2;
 *2 $buffer.append($int1); | $buffer.append('q'); | $buffer.insert($place, $s); | $buffer.setLength($i & 15);
 *2 $buffer.setCharAt($place, 'W');
    $buffer.insert($place, $i); | $buffer.append(c, $place, $place); | $buffer.reverse();
    $s.getChars($place, $place, c, $place); | $buffer.append($long1);
    $buffer.append($s).append($i).append($z); | c[$place] = 'y'; | $buffer.append((Object) $s); | $buffer.append(d);
    $buffer.getChars($place, $place, c, $place);
 *3 if ($test2) { $body } | try { $body } catch (RuntimeException @e) { $i = 7; $body }
 *3 if ($buffer.length() > 300) $buffer.setLength(3);
    if ($test2) { $body } else { $body } | for (int @k = 0; @k < $rounds; @k++) { $short $body }
    for (int @k = 0; @k < $s.length(); @k++) { if (--fuel < 0) break; $short $body }
short: if (f.length() + g.length() + length(s) + length(t) + length(u) > 2000) break;
code: $statements $statements $statements $statements $end
    try { $statements $statements $statements } catch (RuntimeException @e) { $statement } $end
end: add($s); add(f.toString()); add(g.toString()); add(new String(c)); return $result;
"""
