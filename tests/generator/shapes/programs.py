"""Programs of several classes that call and override each other, alone and in four threads at a time."""

RULES = r"""
code:
 *2 $classA q = $new; return $ask + q.end();
 *2 $classA q = $new, r = $new; q.other = r; r.other = $new; int t = $ask; t += r.g$digit(n, q); return t + q.end() + r.end();
    $classA q = $new; int t = 0; for (int @i = 0; @i < (n & 7); @i++) t = t * 31 + $ask; return t + q.end();
 *2 $classWork[] all = new $classWork[4]; for (int @i = 0; @i < 4; @i++) (all[@i] = new $classWork($new, $digit, n + \
        @i)).start(); \
        int t = 0; for (int @i = 0; @i < 4; @i++) { await(all[@i]); t = t * 31 + all[@i].result + all[@i].q.end(); } return t;
new: new $classA($small) | new $classB($small) | new $classC($small) | new $classC($small)
ask: q.g$digit(n, $new) | q.g$digit($small, q) | q.g$digit(n, q)
digit: 0 | 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9 | 9
members+: int rounds() { return 4; }
classes: $program

# Within the classes: the vocabulary's names are fields
int+: $inner | $inner | $inner | f | other.i
statement+: $i = $inner; | other = q; | $inner; | synchronized (this) { $body } | synchronized (LOCK) { total += 3; }
within: $statement return $int2; | $statements return $inner; | $statements $statement return i + k; | return $int2;
"""

FIELDS = """
    int i = 3, j = -1, n = 5, x = 9, k, w = 2, i0 = 5, i1, f, fuel = 60, own; long l = 7, v = -1, l0 = 0x123456789ABCDEFL;
    double d = 1.5, e, d0 = 0.25; boolean z, y = true; byte b0 = -100; short s0 = 300; char c0 = 50000; String s = "some text";
    int[] ia = {1, 2, 3, 4, 5, 6, 7, 8}, a = ia, b = new int[9]; int[][] m = {a, b, {4, 5, 6}, null};
    Thing plain = new Thing(3), special = new Special(4), o = plain, p = special;
    static int total; static final Object LOCK = new Object();
    static double cut(double d) { return Generated.cut(d); }
    static int twice(int x) { return x * 2; }
    static int at(int[] a, int x) { return a[x]; }
    int log(int x) { return own = own * 31 + x; }
    int end() {
        int t = i + j * 3 + n * 5 + x * 7 + k * 11 + w * 13 + i0 * 17 + f * 19 + own + (int) l + (int) (v >> 7);
        t += (int) cut(d + e) + (z ? 1 : 0) + plain.i;
        for (int q = 0; q < ia.length; q++) t = t * 31 + ia[q];
        return t + Generated.held(this);
    }
"""


def program(writer, _):
    """Three classes with ten methods; each calls those before it, so that all calls end."""
    name = writer.fixed["class"]
    writer.fixed["result"] = "i + k"

    def methods(numbers):
        texts = []
        for k in numbers:
            lower = [f"g{writer.random.randrange(max(0, k - 3), k)}" for _ in range(3)] if k else []
            calls = [text for call in lower for text in (f"{call}(n, q)", f"q.{call}(k & 3, this)")]
            writer.functions["inner"] = lambda writer, _, calls=calls: writer.random.choice(calls) if calls else "log(n)"
            modifiers = writer.random.choice(["", "", "", "synchronized "])
            texts.append(f"{modifiers}int g{k}(int n, {name}A q) {{ if (--fuel < 0) return n; {writer.text('within', 2)} }}")
        return "\n".join(texts)

    texts = [f"class {name}A {{ {FIELDS} {name}A other; {name}A(int f) {{ this.f = f; }}\n{methods(range(10))} }}"]
    for sub, above in ("B", "A"), ("C", writer.random.choice("AB")):
        chosen = [k for k in range(10) if writer.random.random() < 0.4]
        head = f"class {name}{sub} extends {name}{above} {{ {name}{sub}(int f) {{ super(f + 1); }}"
        texts.append(f"{head}\n{methods(chosen)} }}")
    cases = " ".join(f"case {k}: return q.g{k}(n, q);" for k in range(10))
    texts.append(
        f"class {name}Work extends Thread {{ {name}A q; int which, n, result;\n"
        f"{name}Work({name}A q, int which, int n) {{ this.q = q; this.which = which; this.n = n; }}\n"
        f"int work() {{ switch (which) {{ {cases} }} return 0; }}\n"
        f"public void run() {{ try {{ result = work(); }}\n"
        f"catch (RuntimeException e) {{ result = e.getClass().getName().hashCode(); }} }} }}"
    )
    return "\n".join(texts)


FUNCTIONS = {"program": program}
