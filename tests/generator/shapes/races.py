"""What another thread changes all the time: who reads once goes on with that value, and nobody writes elsewhere."""

import re

from rules import Writer, read

RULES = r"""
code: $again $value | $again $value $value | $part | $part $part | $part $part $part | $part $part $part $part
part:
 *2 $value | $again | $element | $element | $element | $row | $object
    if ($number > 4) { $part } else { $part }
    for (int @i = 0; @i < 3; @i++) { $part } | for (int @i = 0; @i < b.length; @i++) { $part }

# MADE<x> stands for what the method makes of all numbers that it reads.
value:
    { $type @v = $number; $again second = MADE<@v>; first = @v; } | { $type @v; second = MADE<@v = $number>; first = @v; }
    { $type @v = $number; third = MADE<@v>; } | { $type @v; third = MADE<@v = $number>; }
again: sum += MADE<$number>; | if (MADE<$number> > 20) sum++; | rest = MADE<$number>;
number: o.$short | o.$short | s$short | o.next.$short | o.e$short[1] | o.get$short()

# All elements are 1, and what lies behind an array is 0.
element:
    $at *= $at; | $at = $at; | $at = 1; | if ($at != 1) bad++; | if ($at + $at != 2) bad++; | if ($at >= 0) $at = 1;
    if ($index >= 0 && $index < $array.length) $at = 1; | { int @k = $index; $array[@k] = 1; if ($array[@k] != 1) bad++; }
    { int[] @a = $array; $again @a[@a.length - 1] = 1; } | if ($array[1] + $array[2] + $array[3] != 3) bad++;
    System.arraycopy($array, 1, $array, 0, $array.length - 1);
row:
    for (int @i = 0; @i < $array.length; @i++) $array[@i] = 1;
    for (int @i = $array.length; --@i >= 0;) if ($array[@i] != 1) bad++;
    { int[] @a = $array; for (int @i = 0; @i < @a.length; @i++) { if (@a[@i] != 1) bad++; $array[@i] = 1; } }
    { int @n = $array.length; for (int @i = 0; @i < @n; @i++) $array[@i] = $array[@i]; }
    for (int @i = 0; @i < 2; @i++) for (int @k = 0; @k < o.m[@i].length; @k++) o.m[@i][@k] = 1;
at: $array[$index] | $array[$index] | b[$index]
array: o.a | o.a | sa | o.m[1] | o.next.a | o.array()
index: o.k | o.k | sk | o.next.k | o.m[0].length | o.k + 1 | x

object:
    if ($any instanceof $classLeft && (($classLeft) $any).f != 11) bad++;
    (($classLeft) $any).f = 11; | (($classRight) $any).g = 22;
    { Object @o = $any; if (@o instanceof $classRight && (($classRight) @o).g != 22) bad++; } | if ($any.hashCode() > 22) bad++;
    { $classLeft @o = ($classLeft) $any; if (@o.f != 11 \|\| @o.hashCode() != 11) bad++; } | lefts[0] = ($classLeft) $any;
any: o.any | o.any | sany | o.next.any
"""

MADE = [
    "X * X", "X * X", "X * 7", "X * 7 - X", "X * X * X", "X / 2 + X", "-X",
    "(X > 4 ? X : 0)", "(X + 1) * (X + 1)", "(X - 1) * (X + 2)",
]  # fmt: skip
TYPES = {"int": "n", "long": "l", "double": "d", "float": "f"}

CLASS = """
class NAME extends Generated implements Runnable {
static volatile boolean ends; static volatile int changes; static int bad, behind; static double first, second, third, sum;
static int[][] all = new int[8][]; static NAMELeft[] lefts = new NAMELeft[1];
static int[] ours = ones(8), small = ones(2), middle = ones(7), large = ones(40);
static NAMELeft left = new NAMELeft(); static NAMERight right = new NAMERight();
int k = 1; int[] a = middle; int[][] m = {middle, middle}; Object any = left; NAME next;
static int sk = 1; static int[] sa = middle; static Object sany = left;
%(fields)s
int[] array() { return a; }
static int[] ones(int n) {
    int[] a = new int[n]; all[behind++] = a; all[behind++] = new int[60];
    for (int i = 0; i < n; i++) a[i] = 1;
    return a;
}
int rounds() { return 1; }
void set(int number, int index, int[] array, Object object) {
    %(changes)s
    k = sk = next.k = index; a = sa = m[1] = next.a = array; any = sany = next.any = object;
}
public void run() {
    while (!ends) {
        set(5, 20, large, right); set(3, 3, small, left); set(5, -20, middle, left); set(3, 1, null, null);
        set(3, 1, middle, left); changes++;
    }
}
void test(int method) throws Throwable {
    next = new NAME(); next.next = this; ends = false; bad = changes = 0; set(3, 1, middle, left);
    Thread other = new Thread(this); other.setDaemon(true); other.start();
    while (changes == 0) Thread.yield();
    for (int i = 0; i < 12000; i++) {
        first = 3; second = third = made(method, 3);
        try { call(method); } catch (RuntimeException e) { continue; }
        if (second != made(method, first) || third != made(method, 3) && third != made(method, 5)) bad++;
    }
    ends = true; other.join();
    for (int i = 0; i < behind; i++)
        for (int k = 0; k < all[i].length; k++) if (all[i][k] != 1 - (i & 1)) { bad++; all[i][k] = 1 - (i & 1); }
    if (lefts[0] != null && lefts[0].f != 11 || left.f != 11 || right.g != 22 || right.d != 1e300) bad++;
    lefts[0] = null; left.f = 11; right.g = 22; right.d = 1e300;
    add(bad);
}
void call(int method) { switch (method) { %(calls)s } }
static double made(int method, double read) { switch (method) { %(made)s } return 0; }
%(methods)s }
class NAMELeft { int f = 11; public int hashCode() { return f; } }
class NAMERight { int[] none; double d = 1e300; int g = 22; public int hashCode() { return g; } }
"""


def made_of(form, number, name=None):
    """With a name, the number is read once, and kept under that."""
    first = f"({name} = {number})" if name else number
    return f"({form.replace('X', first, 1).replace('X', name or number)})"


def write_class(name, seed, count):
    writer = Writer(read(RULES), seed, name)
    methods, calls, made = [], [], []
    for i in range(count):
        type, short = writer.random.choice(list(TYPES.items()))
        form = writer.random.choice(MADE)
        writer.fixed = {"class": name, "type": type, "short": short}
        for one in "number", "array", "index", "any":  # most often all of a method is about the same
            if writer.random.random() < 0.7:
                writer.fixed[one] = writer.text(one)
        code = re.sub(r"MADE<(?:(\w+) = )?(.*?)>", lambda found: made_of(form, found[2], found[1]), writer.text("code"))
        methods.append(f"static void m{i}({name} o, int[] b, int x) {{ {type} rest = 0; {code} sum += rest; }}")
        calls.append(f"case {i}: m{i}(this, ours, 1); break;")
        made.append(f"case {i}: {{ {type} x = ({type}) read; return {made_of(form, 'x')}; }}")
    texts = {
        "fields": "\n".join(
            f"{type} {short} = 3; static {type} s{short} = 3; {type}[] e{short} = {{3, 3}};"
            f"{type} get{short}() {{ return {short}; }}"
            for type, short in TYPES.items()
        ),
        "changes": " ".join(f"{short} = s{short} = next.{short} = e{short}[1] = number;" for short in TYPES.values()),
        "calls": " ".join(calls),
        "made": " ".join(made),
        "methods": "\n".join(methods),
    }
    return CLASS.replace("NAME", name) % texts
