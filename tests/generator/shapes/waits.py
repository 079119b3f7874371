"""Loops that never end until another thread has written; each must end then."""

from random import Random

# What is asked: before the other thread has written, and after.
SIGNS = [
    ("x[0] == 0", "x[0] != 0"), ("ref == null", "ref != null"), ("wide == 0", "wide != 0"), ("w.o == null", "w.o != null"),
    ("w.l == 0", "w.l != 0"), ("w.d == 0", "w.d != 0"), ("f[1] == 0", "f[1] != 0"), ("all[0] == null", "all[0] != null"),
    ("w.n.o == null", "w.n.o != null"), ("times == 0", "times != 0"), ("!z[2]", "z[2]"),
    ("w.object() == null", "w.object() != null"), ("w.locked() == null", "w.locked() != null"),
    ("w.array()[0] == 0", "w.array()[0] != 0"), ("none()", "!none()"), ("v.elementAt(0) == null", "v.elementAt(0) != null"),
    ("w.m[0][0] == 0", "w.m[0][0] != 0"), ("w.text.length() < 2", "w.text.length() > 1"), ("fast == 0", "fast != 0"),
    ("late == 0L", "late != 0L"), ("w.k.o == null", "w.k.o != null"), ("w.k.g[0] == 0", "w.k.g[0] != 0"),
    ("w.k.k.d + w.k.l == 0", "w.k.k.d + w.k.l != 0"), ("(G[0] == null || G[0].o == null)", "(G[0] != null && G[0].o != null)"),
]  # fmt: skip
COMPARES = {"<": int.__lt__, ">": int.__gt__, "==": int.__eq__, "!=": int.__ne__, "<=": int.__le__, ">=": int.__ge__}


LARGEST = 2**31 - 1
FAR = [LARGEST, LARGEST, LARGEST - 1, LARGEST - 2, -LARGEST - 1, -LARGEST]


class Late(Exception):
    """The loop has run for longer than it may."""


class Outside(Exception):
    """It has read an element that is none."""


class Loop:
    """A loop over i and j as a tree, which can be run here to see when it ends, and written as Java."""

    def __init__(self, random):
        self.random = random
        self.kind, self.condition = random.choice(["for", "while", "do", "for"]), self.some_condition()
        self.body = [self.some_statement(2) for _ in range(random.randint(1, 3))]
        self.start = {"i": random.choice([0, 0, 1, 5]), "j": random.choice([0, 3, 5, 10])}
        if random.random() < 0.3:
            self.start[random.choice("ij")] = random.choice(FAR)

    def some_condition(self):
        kind = self.random.random()
        if kind < 0.3:
            return "sign", self.random.random() < 0.6
        if kind < 0.42:
            return self.random.choice(["&&", "||"]), self.some_condition(), self.some_condition()
        other = self.random.choice([self.random.randint(-1, 6), self.random.choice(FAR), "i", "j"])
        return "compare", self.random.choice("ij"), self.random.choice(list(COMPARES)), other

    def some_statement(self, depth):
        kind = self.random.random()
        if kind < 0.45 or depth == 0:
            return "+=", self.random.choice("iij"), self.random.choice([1, 1, 1, -1, 2])
        if kind < 0.6:
            return "=", self.random.choice("ij"), self.random.choice([0, -1, 1, 3, "i", "j"])
        if kind < 0.65:
            return "&=", self.random.choice("ij"), self.random.choice([1, 3, 7])
        if kind < 0.73:
            return "read", self.random.choice("ij"), self.random.choice([0, 0, 1, -1])
        body = [self.some_statement(depth - 1) for _ in range(self.random.randint(1, 2))]
        return self.random.choice(["while", "if", "if", "if", "break"]), self.some_condition(), body

    def ends(self, written, most, **values):
        """Whether it ends within so many questions, when the other thread writes after `written` of them."""
        self.asked, self.written, self.most = 0, written, most
        values = {**self.start, **values}
        try:
            while self.kind == "do" or self.holds(self.condition, values):
                if self.run(self.body, values):
                    break
                if self.kind == "for":
                    values["i"] = wrapped(values["i"] + 1)
                if self.kind == "do" and not self.holds(self.condition, values):
                    break
            return True
        except Late:
            return False
        except Outside:
            return True

    def holds(self, condition, values):
        self.asked += 1
        if self.asked > self.most:
            raise Late
        if condition[0] == "sign":
            return (self.asked < self.written) == condition[1]
        if condition[0] == "compare":
            return COMPARES[condition[2]](values[condition[1]], values.get(condition[3], condition[3]))
        first = self.holds(condition[1], values)
        return self.holds(condition[2], values) if first == (condition[0] == "&&") else first

    def run(self, statements, values):
        """Answers whether it comes to a `break`."""
        for kind, first, second in statements:
            if kind == "while":
                while self.holds(first, values):
                    if self.run(second, values):
                        break
            elif kind in ("if", "break"):
                if self.holds(first, values) and (self.run(second, values) or kind == "break"):
                    return True
            elif kind == "read":
                if not 0 <= wrapped(values[first] + second) < 8:
                    raise Outside
            else:
                value = values.get(second, second)
                values[first] = wrapped({"=": value, "+=": values[first] + value, "&=": values[first] & value}[kind])
        return False

    def text(self):
        sign = self.random.choice(SIGNS)

        def asks(condition):
            if condition[0] == "sign":
                return sign[not condition[1]]
            if condition[0] == "compare":
                return f"{condition[1]} {condition[2]} {condition[3]}"
            return f"({asks(condition[1])} {condition[0]} {asks(condition[2])})"

        def does(statements):
            texts = []
            for kind, first, second in statements:
                if kind in ("while", "if", "break"):
                    leave = " break;" if kind == "break" else ""
                    texts.append(f"{kind.replace('break', 'if')} ({asks(first)}) {{ {does(second)}{leave} }}")
                elif kind == "read":
                    texts.append(f"e[{first} + {second}]++;")
                else:
                    texts.append(f"{first} {kind} {second};")
            return " ".join(texts)

        head = {"for": f"for (; {asks(self.condition)}; i++)", "while": f"while ({asks(self.condition)})", "do": "do"}[self.kind]
        tail = f" while ({asks(self.condition)});" if self.kind == "do" else ""
        return f"int i = {self.start['i']}, j = {self.start['j']}; {head} {{ {does(self.body)} }}{tail} return 1;"


def wrapped(number):
    return (number + LARGEST + 1) % 2**32 - LARGEST - 1


def write_class(name, seed, count):
    random = Random(seed)
    methods = []
    while len(methods) < count:
        loop = Loop(random)
        # On a busy machine the other thread may have written before the loop begins.
        ends = all(loop.ends(first + k, 3000) for first in (0, 40, 120, 250, 500) for k in range(20))
        # Or write so late that what the loop counts has come to the end of all numbers.
        ends = ends and all(loop.ends(200, 3000, **{name: LARGEST - 50}) for name in "ij")
        ends = ends and all(loop.ends(200, 3000, **{name: 50 - LARGEST}) for name in "ij")
        if ends and not loop.ends(10**9, 1000) and loop.asked > 1000:
            methods.append(f"static int m{len(methods)}({name} w, int[] x, float[] f, int[] e) {{ {loop.text()} }}")
    cases = " ".join(f"case {i}: return m{i}(this, X, F, EIGHT);" for i in range(count))
    return f"""class {name} extends Generated implements Runnable {{
static int[] X = new int[1]; static float[] F = new float[2]; static boolean[] z = new boolean[3]; static Object[] all = new Object[1];
static final int[] EIGHT = new int[8]; static final {name}[] G = new {name}[1];
static Object ref; static long wide; static int times; static volatile int fast; static volatile long late;
static java.util.Vector v = new java.util.Vector();
Object o; long l; double d; {name} n = this; int[][] m = {{{{0}}}}; String text = "x"; int which, result;
final {name} k = this; final int[] g = new int[1];
Object object() {{ return o; }} synchronized Object locked() {{ return o; }} int[] array() {{ return X; }}
static boolean none() {{ return ref == null; }}
int rounds() {{ return 1; }}
int call() {{ switch (which) {{ {cases} }} return 0; }}
public void run() {{ try {{ result = call(); }} catch (ArrayIndexOutOfBoundsException e) {{ result = 1; }} }}
void test(int method) throws Throwable {{
X[0] = 0; F[1] = 0; ref = null; wide = 0; times = 0; all[0] = null; z[2] = false; fast = 0; late = 0; G[0] = null;
v.removeAllElements(); v.addElement(null);
{name} w = new {name}(); w.which = method; Thread t = new Thread(w); t.setDaemon(true); t.start(); Thread.sleep(5);
X[0] = 1; F[1] = 1; ref = w; wide = 1; times = 1; all[0] = w; z[2] = true; fast = 1; late = 1;
w.o = w; w.l = 1; w.d = 1; w.m[0][0] = 1; v.setElementAt(w, 0); w.text = "go"; w.g[0] = 1; G[0] = w;
t.join(); add(w.result); }}
{chr(10).join(methods)} }}
"""
