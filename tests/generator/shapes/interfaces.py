"""Calls through interfaces whose classes come one after the other, in the middle of the calls: few of them, and very many."""

RULES = r"""
code:
    $declare for (int @k = 0; @k < 12; @k++) { $calls } return $result;
 *2 $declare for (int @k = 0; @k < 12; @k++) try { $calls } catch (RuntimeException @e) { log(@k); } return $result;
    $declare for (int @k = 0; @k < 60; @k++) { i += $classOf.next(@k).one(@k); i = i * 31 + $answer; } return $result;
declare: $classAny f = $classOf.next(3), g = $classOf.next($small);
target: f | f | g | $classOf.next($counter) | $classOf.next($counter)
calls: $call | $call $call | $call $call $call
call:
 *8 i = i * 31 + $answer;
 *3 f = $classOf.next($counter); | g = f; | f = null; | if ($test1) { $call } | l += $target.wide($long1, $int1);
    if ($test1) { $call } else { $call } | d += $target.real($int1, $double1);
answer:
    $target.none() | $target.one($int1) | $target.one($int1) | $target.two($int1, $int1) | $target.two($target.one($int1), $int1)
    $target.many($int1, $long1, $double1, $int1, $target) | $target.hashCode() % 1
classes:
    interface $classNone { int none(); } \
    interface $classMore { long wide(long l, int x); double real(int x, double d); } \
    interface $classAny extends $classNone, $classMore { int one(int x); int two(int x, int y); \
      int many(int x, long l, double d, int y, $classNone o); } \
    $more
"""


def more(writer, _):
    """Up to 45 classes, of which each comes when it is first asked for."""
    name, random = writer.fixed["class"], writer.random
    count = random.choice([1, 2, 3, 5, 9, 45])
    texts = [
        f"class {name}Of {{ static {name}Any[] all = new {name}Any[{count}];\n"
        f"static {name}Any next(int n) {{ n = (n & 0x7FFFFFFF) % {count}; if (all[n] == null) try {{\n"
        f'all[n] = ({name}Any) Class.forName("{name}I" + n).newInstance(); }} catch (Exception e) {{ throw new Error(e.toString()); }}\n'
        "return all[n]; } }"
    ]
    for n in range(count):
        above = random.choice(["", "", f" extends {name}I{random.randrange(n)}"]) if n else ""
        interfaces = random.choice([f"{name}Any", f"Runnable, {name}Any", f"{name}None, Cloneable, {name}Any"])
        texts.append(
            f"class {name}I{n}{above} implements {interfaces} {{ public {name}I{n}() {{ }} public void run() {{ }}\n"
            f"public int none() {{ return {n}; }} public int one(int x) {{ return x * {n} + 1; }}\n"
            f"public int two(int x, int y) {{ return x - y * {n}; }}\n"
            f"public long wide(long l, int x) {{ return l * {n + 2} - x; }}\n"
            f"public double real(int x, double d) {{ return Generated.cut(d + x + {n}); }}\n"
            f"public int many(int x, long l, double d, int y, {name}None o) {{\n"
            f"return x + (int) l * 3 + (int) Generated.cut(d) * 5 + y * 7 + (o == null ? {n} : o.none()); }} }}"
        )
    return "\n".join(texts)


FUNCTIONS = {"more": more}
