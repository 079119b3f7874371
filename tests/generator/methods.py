"""Writes Java classes with random static methods: the same ones for the same seed.

A class is a tree, which the shrinker cuts down. Each node has a type: that of an expression, `S` for a statement, `M` for
a method. Any node may be replaced by a node of its type from below it, and any statement by nothing, and the text is
still Java that ends; what then fails to compile (a method that is gone) just fails.

Floating-point expressions carry the range of what they can become, as powers of two: `low` is the exponent of a number
of which every value is a multiple, `high` that of a number above all. So nothing overflows, and nothing is subnormal.
"""

import random

FEATURES = {
    "longs": "long variables, fields and operators",
    "arrays": "elements of arrays, with indexes in range",
    "ends": "loops over arrays that may pass both ends",
    "sums": "indexes of such loops that are sums of several locals, or grow in some rounds only",
    "texts": "strings in place of some of these arrays",
    "fields": "static fields",
    "switches": "switch statements",
    "calls": "calls of other generated methods",
    "recursion": "methods that call themselves",
    "objects": "fields of objects, virtual, interface and private calls",
    "floats": "float and double",
    "classes": "small classes of their own, initialised and resolved at first use",
    "casts": "conversions between number types",
    "math": "methods of java.lang.Math with exact results",
    "exceptions": "try, catch and finally; indexes, divisors and references that may be wrong",
    "allocation": "new arrays and objects",
    "types": "instanceof and casts of references",
    "owned": "objects that a method makes for itself, and mostly keeps",
    "monitors": "synchronized blocks and methods",
    "strings": "constants and concatenations",
}
LEVELS = {
    "ends": {"longs", "arrays", "ends"},
    "sums": {"arrays", "ends", "sums"},
    "texts": {"arrays", "ends", "sums", "texts"},
    "ints": {"longs", "arrays", "fields", "switches", "calls", "recursion", "objects", "classes", "casts"},
    "owned": {"longs", "floats", "fields", "objects", "allocation", "types", "exceptions", "owned"},
    "all": set(FEATURES) - {"sums", "texts", "owned"},
}


def features(text):
    """Reads a level with changes to it, like "ints", "ints+floats" or "all-monitors-types"."""
    level, *changes = text.replace("+", " +").replace("-", " -").split()
    chosen = set(LEVELS[level])
    for change in changes:
        if change[1:] not in FEATURES:
            raise ValueError(f"no feature {change[1:]}; there are {', '.join(FEATURES)}")
        (chosen.add if change[0] == "+" else chosen.discard)(change[1:])
    return chosen


class Node:
    __slots__ = "type", "parts", "fixed", "low", "high"

    def __init__(self, type, *parts, fixed=False, low=0, high=0):
        self.type, self.parts = type, parts
        self.fixed = fixed  # not to be replaced by what is below it
        self.low, self.high = low, high

    def write(self, out):
        for part in self.parts:
            if isinstance(part, str):
                out.append(part)
            else:
                part.write(out)

    def text(self):
        out = []
        self.write(out)
        return "".join(out)


DEFAULTS = {"I": "1", "J": "1L", "F": "1f", "D": "1.0", "Z": "true", "O": "plain", "S": ""}
JAVA = {"I": "int", "J": "long", "F": "float", "D": "double", "O": "Thing"}
INTS = """
    0 1 2 3 -1 -2 5 7 8 10 31 32 33 63 100 127 128 255 256 -128 -129 1000 32767 -32768 65535 0x10000
    0x12345678 0x55555555 0x7FFFFFFF 0x80000000 0x80000001 -1000000000
""".split()
LONGS = """
    0L 1L 2L -1L -2L 3L 10L 31L 32L 33L 63L 64L 0xFFFFFFFFL 0x100000000L 0x80000000L -0x80000000L
    0x7FFFFFFFFFFFFFFFL 0x8000000000000000L 0x123456789ABCDEFL -1000000000000L 0x5555555555555555L
""".split()
# Each with the exponents of its last bit and of a power above it.
FLOATS = [
    ("0f", 0, 0),
    ("1f", 0, 1),
    ("-1f", 0, 1),
    ("2f", 0, 2),
    ("0.5f", -1, 0),
    ("-0f", 0, 0),
    ("3.25f", -2, 2),
    ("-100f", 0, 7),
    ("1000f", 0, 10),
]
DOUBLES = [
    ("0.0", 0, 0),
    ("1.0", 0, 1),
    ("-1.0", 0, 1),
    ("2.0", 0, 2),
    ("0.5", -1, 0),
    ("-0.0", 0, 0),
    ("3.25", -2, 2),
    ("-100.0", 0, 7),
    ("1000000.0", 0, 20),
]
# Variables with an even number keep to the narrow range, the others to the wide one.
NARROW = {"F": (-10, 10), "D": (-20, 20)}
WIDE = {"F": (-70, 70), "D": (-500, 500)}
LIMIT = {"F": (-120, 120), "D": (-1000, 1000)}
BITS = {"F": 24, "D": 53}

LATE_CLASSES = 8
LATE_CLASS = """
class @Late# {
static int value = Generated.i1 += #;
static {
Generated.l0 ^= value;
}
int own = value + Generated.i2;

static int call(int x) { return x * value; }
}
"""

COST_LIMIT = 3000  # statements that one call may execute, about


class Method:
    """What later methods need to know to call this one."""

    def __init__(self, name, result, parameters, is_small):
        self.name, self.result, self.parameters, self.cost = name, result, parameters, 0
        self.is_small = is_small  # callers take it in


class Writer:
    """Writes one method after the other."""

    def __init__(self, seed, chosen, size):
        self.random = random.Random(seed)
        self.has, self.size = chosen, size
        self.numbers = ["I"] + ["J"] * ("longs" in chosen) + ["F", "D"] * ("floats" in chosen)
        self.methods = []

    # ---- Choices

    def chance(self, percent):
        return self.random.random() * 100 < percent

    def pick(self, options):
        """One of (weight, feature or None, function) whose feature is chosen."""
        options = [option for option in options if option[1] is None or option[1] in self.has]
        return self.random.choices([option[2] for option in options], [option[0] for option in options])[0]()

    def number_type(self):
        return "I" if self.chance(40) else self.random.choice(self.numbers)

    # ---- Expressions

    def leaf(self, type):
        return self.pick(
            [
                (3, None, lambda: self.constant(type)),
                (8, None, lambda: self.variable(type)),
                (2, "fields", lambda: self.field(type)),
                (2, "arrays", lambda: self.element(type, 0)),
                (1, "objects", lambda: self.member(type, 0)),
                (6, "owned", lambda: self.member(type, 0)),
            ]
        )

    def constant(self, type):
        if type == "I":
            return Node(type, self.random.choice(INTS))
        if type == "J":
            return Node(type, self.random.choice(LONGS))
        text, low, high = self.random.choice(FLOATS if type == "F" else DOUBLES)
        return Node(type, text, low=low, high=high)

    def variable(self, type, assigned=False):
        names = self.variables[type] if assigned or type != "I" else self.variables[type] + self.counters
        name = self.random.choice(names)
        low, high = self.range_of(type, name)
        return Node(type, name, low=low, high=high)

    def range_of(self, type, name):
        if type not in NARROW:
            return 0, 0
        return (NARROW if name[-1] in "02468" else WIDE)[type]

    def field(self, type):
        names = {"I": ["i0", "i1", "i2", "b0", "s0", "c0"], "J": ["l0", "l1"], "F": ["f0"], "D": ["d0"]}[type]
        low, high = NARROW.get(type, (0, 0))
        return Node(
            type, "Generated." if self.chance(10) else "", self.random.choice(names), low=low, high=high
        )

    def array(self, type):
        if type == "I" and self.chance(10):
            return "iaa[1]"
        return self.random.choice(
            {"I": ["ia", "ia", "ia", "ba", "sa", "ca"], "J": ["la"], "F": ["fa"], "D": ["da"]}[type]
        )

    def index(self, depth):
        if "exceptions" in self.has and self.chance(1):
            return self.expression("I", depth)
        if self.counters and self.chance(40):
            return Node("I", self.random.choice(self.counters), " & 7", fixed=True)
        if self.chance(40):
            return Node("I", str(self.random.randrange(8)), fixed=True)
        return Node("I", self.expression("I", depth), " & 7", fixed=True)

    def element(self, type, depth):
        low, high = NARROW.get(type, (0, 0))
        return Node(type, self.array(type), "[", self.index(depth), "]", low=low, high=high)

    def thing(self, depth):
        options = [
            (6, None, lambda: Node("O", self.random.choice(self.variables["O"]))),
            (3, None, lambda: Node("O", self.random.choice(["plain", "special"]))),
        ]
        if depth > 0:
            options += [
                (3, None, lambda: Node("O", self.thing(depth - 1), ".next")),
                (
                    1,
                    "allocation",
                    lambda: Node(
                        "O",
                        "new ",
                        self.random.choice(["Thing(", "Special("]),
                        self.expression("I", depth - 1),
                        ")",
                    ),
                ),
                (
                    1,
                    None,
                    lambda: Node(
                        "O",
                        "(",
                        self.condition(depth - 1),
                        " ? ",
                        self.thing(depth - 1),
                        " : ",
                        self.thing(depth - 1),
                        ")",
                    ),
                ),
                (
                    1,
                    "types",
                    lambda: Node("O", "((Special) ", self.thing(depth - 1), ")")
                    if "exceptions" in self.has and self.chance(20)
                    else self.thing(0),
                ),
            ]
        return self.pick(options)

    def member(self, type, depth):
        names = {"I": ["i", "i", "own", "b", "c"], "J": ["l"], "F": ["f"], "D": ["d"]}[type]
        low, high = NARROW.get(type, (0, 0))
        return Node(type, self.thing(depth), ".", self.random.choice(names), low=low, high=high)

    def expression(self, type, depth):
        if depth <= 0:
            return self.leaf(type)
        options = [
            (4, None, lambda: self.leaf(type)),
            (2, "arrays", lambda: self.element(type, depth - 1)),
            (2, "objects", lambda: self.member(type, depth - 1)),
            (2, None, lambda: self.conditional(type, depth - 1)),
            (2, None, lambda: self.negated(type, depth - 1)),
            (4, "casts", lambda: self.converted(type, depth - 1)),
            (2, "calls", lambda: self.call(type, depth - 1) or self.leaf(type)),
            (1, "math", lambda: self.mathematics(type, depth - 1)),
        ]
        if type in "FD":
            options += [(14, None, lambda: self.float_operation(type, depth - 1))]
        else:
            options += [
                (16, None, lambda: self.operation(type, depth - 1)),
                (3, None, lambda: self.division(type, depth - 1)),
                (4, None, lambda: self.shift(type, depth - 1)),
            ]
        if type == "I":
            options += [
                (2, "objects", lambda: self.object_call(depth - 1)),
                (1, "classes", lambda: self.late(depth - 1)),
                (1, "strings", lambda: self.string(depth - 1)),
                (1, "types", lambda: self.type_test(depth - 1)),
                (1, "arrays", lambda: Node("I", self.random.choice(["ia", "la", "iaa"]), ".length")),
                (1, None, lambda: Node("I", "(", *self.increment(), ")")),
            ]
        if type == "J":
            options += [
                (
                    1,
                    "objects",
                    lambda: Node(
                        "J",
                        self.thing(depth - 1),
                        ".wide(",
                        self.expression("J", depth - 1),
                        ", ",
                        self.expression("I", depth - 1),
                        ")",
                    ),
                )
            ]
        return self.pick(options)

    def operation(self, type, depth):
        operator = self.random.choice(["+", "+", "-", "-", "*", "*", "&", "|", "^"])
        return Node(
            type, "(", self.expression(type, depth), f" {operator} ", self.expression(type, depth), ")"
        )

    def division(self, type, depth):
        divisor = self.expression(type, depth)
        if "exceptions" not in self.has or self.chance(70):
            divisor = (
                Node(type, "(", divisor, " | 1)", fixed=True)
                if self.chance(50)
                else Node(
                    type, self.random.choice(["2", "3", "-1", "7", "10", "16", "-8", "1000"]), fixed=True
                )
            )
        return Node(type, "(", self.expression(type, depth), self.random.choice([" / ", " % "]), divisor, ")")

    def shift(self, type, depth):
        operator = self.random.choice([" << ", " >> ", " >>> "])
        count = (
            self.number(31 if type == "I" else 63)
            if self.chance(50)
            else self.expression(self.random.choice(["I", "I", "J"]) if "longs" in self.has else "I", depth)
        )
        return Node(type, "(", self.expression(type, depth), operator, count, ")")

    def number(self, highest):
        return Node("I", str(self.random.randint(0, highest)))

    def negated(self, type, depth):
        operand = self.expression(type, depth)
        operator = "~" if type in "IJ" and self.chance(50) else "-"
        return Node(type, f"({operator} ", operand, ")", low=operand.low, high=operand.high)

    def conditional(self, type, depth):
        a, b = self.expression(type, depth), self.expression(type, depth)
        return Node(
            type,
            "(",
            self.condition(depth),
            " ? ",
            a,
            " : ",
            b,
            ")",
            low=min(a.low, b.low),
            high=max(a.high, b.high),
        )

    def increment(self):
        return [self.variable("I", assigned=True), self.random.choice(["++", "--"])]

    def float_operation(self, type, depth):
        a, b = self.expression(type, depth), self.expression(type, depth)
        operator = self.random.choice("++--***//%")
        if operator in "+-":
            low, high = min(a.low, b.low), max(a.high, b.high) + 1
        elif operator == "*":
            low, high = a.low + b.low, a.high + b.high
        elif operator == "/":
            low, high = a.low - b.high - BITS[type], a.high - b.low
        else:
            low, high = min(a.low, b.low), a.high
        # Never a smaller range than those of the operands, which may take the place of the whole.
        low, high = min(low, a.low, b.low), max(high, a.high, b.high)
        if low < LIMIT[type][0] or high > LIMIT[type][1]:
            return a
        return Node(type, "(", a, f" {operator} ", b, ")", low=low, high=high)

    def converted(self, type, depth):
        source = self.number_type()
        operand = self.expression(source, depth)
        cast = JAVA[type]
        if type == "I" and self.chance(40):
            cast = self.random.choice(["byte", "short", "char"])
        elif source == type:
            return operand
        low, high = 0, 0
        if type in "FD":
            low, high = WIDE[type] if source in "IJ" else (operand.low, operand.high)
            if low < LIMIT[type][0] or high > LIMIT[type][1]:
                return self.leaf(type)
        return Node(type, f"(({cast}) ", operand, ")", low=low, high=high)

    def mathematics(self, type, depth):
        a, b = self.expression(type, depth), self.expression(type, depth)
        low, high = min(a.low, b.low), max(a.high, b.high)
        name = self.random.choice(["abs", "min", "max"])
        if type == "D" and self.chance(30) and a.low // 2 - 53 >= LIMIT["D"][0]:
            return Node(type, "Math.sqrt(", a, ")", low=min(a.low, a.low // 2 - 53), high=a.high)
        if name == "abs":
            return Node(type, "Math.abs(", a, ")", low=a.low, high=a.high)
        return Node(type, f"Math.{name}(", a, ", ", b, ")", low=low, high=high)

    def object_call(self, depth):
        names = ["virtual", "virtual", "callsHidden", "single", "single"]
        names += ["locked"] * ("monitors" in self.has) + ["checked", "divided"] * ("exceptions" in self.has)
        if self.chance(25):
            return Node(
                "I", "((Callable) ", self.thing(depth), ").viaInterface(", self.expression("I", depth), ")"
            )
        return Node(
            "I", self.thing(depth), f".{self.random.choice(names)}(", self.expression("I", depth), ")"
        )

    def type_test(self, depth):
        return Node(
            "I",
            "(",
            self.thing(depth),
            " instanceof ",
            self.random.choice(["Thing", "Special", "Callable"]),
            " ? 1 : 0)",
        )

    def late(self, depth):
        name = f"@Late{self.random.randrange(LATE_CLASSES)}"
        if self.chance(40):
            return Node("I", name, ".value")
        if "allocation" in self.has and self.chance(30):
            return Node("I", "new ", name, "().own")
        return Node("I", name, ".call(", self.expression("I", depth), ")")

    def string(self, depth):
        if self.chance(40):
            return Node("I", '"generated".charAt(', self.index(depth), ")")
        operand = self.expression(self.random.choice(["I", "J"]) if "longs" in self.has else "I", depth)
        return Node("I", '("x" + ', operand, self.random.choice([").length()", ").hashCode()"]))

    def condition(self, depth):
        type = self.number_type()

        def compare():
            operator = self.random.choice(["<", "<=", "==", ">=", ">", "!="])
            other = (
                Node(type, DEFAULTS[type].replace("1", "0", 1))
                if self.chance(30)
                else self.expression(type, depth)
            )
            return Node("Z", "(", self.expression(type, depth), f" {operator} ", other, ")")

        if depth <= 0:
            return compare()
        return self.pick(
            [
                (12, None, compare),
                (1, "fields", lambda: Node("Z", "z0")),
                (1, "arrays", lambda: Node("Z", "za[", self.index(depth - 1), "]")),
                (
                    2,
                    None,
                    lambda: Node(
                        "Z",
                        "(",
                        self.condition(depth - 1),
                        self.random.choice([" && ", " || ", " ^ ", " & "]),
                        self.condition(depth - 1),
                        ")",
                    ),
                ),
                (1, None, lambda: Node("Z", "!", self.condition(depth - 1))),
                (
                    1,
                    "objects",
                    lambda: Node(
                        "Z",
                        "(",
                        self.thing(depth - 1),
                        self.random.choice([" == ", " != "]),
                        self.thing(depth - 1),
                        ")",
                    ),
                ),
            ]
        )

    def call(self, type, depth):
        """A call of an earlier method with this result, 0 when there is none that is cheap enough here."""
        affordable = [
            method
            for method in self.methods[-30:]
            if method.result == type and method.cost * self.repeats + self.cost < COST_LIMIT
        ]
        if not affordable:
            return None
        small = [method for method in affordable if method.is_small]
        method = self.random.choice(small if small and self.chance(60) else affordable)
        self.cost += method.cost * self.repeats
        low, high = WIDE.get(type, (0, 0))
        return Node(
            type, method.name, "(", *self.arguments(method.parameters, depth), ")", low=low, high=high
        )

    def arguments(self, parameters, depth):
        parts = []
        for i, (type, name) in enumerate(parameters):
            value = self.thing(depth) if type == "O" else self.fitted(type, self.range_of(type, name), depth)
            parts += [", ", value] if i else [value]
        return parts

    def fitted(self, type, bounds, depth):
        """An expression within these bounds."""
        value = self.expression(type, depth)
        if value.low < bounds[0] or value.high > bounds[1]:
            low, high = NARROW[type]
            return Node(type, "cut(", value, ")", fixed=True, low=low, high=high)
        return value

    # ---- Statements

    def block(self, depth, most=4):
        return Node("S", *[self.statement(depth) for _ in range(self.random.randint(1, most))])

    def statement(self, depth):
        self.cost += self.repeats
        options = [(20, None, self.assignment), (2, None, lambda: Node("S", *self.increment(), ";\n"))]
        if depth > 0:
            options += [
                (6, None, lambda: self.branch(depth - 1)),
                (2, "switches", lambda: self.switch(depth - 1)),
                (1, "exceptions", lambda: self.attempt(depth - 1)),
                (12, "owned", lambda: self.owner(depth - 1)),
                (
                    1,
                    "monitors",
                    lambda: Node("S", "synchronized (", self.thing(0), ") {\n", self.block(depth - 1), "}\n"),
                ),
                (
                    1,
                    "exceptions",
                    lambda: Node(
                        "S",
                        "if ",
                        Node("Z", "(", self.condition(0), ")", fixed=True),
                        " throw new ",
                        self.random.choice(
                            ["IllegalStateException", "ArithmeticException", "NullPointerException"]
                        ),
                        "();\n",
                    ),
                ),
            ]
            if self.repeats * 4 < 500:
                options += [
                    (5, None, lambda: self.loop(depth - 1)),
                    (12, "ends", lambda: self.walk(depth - 1)),
                ]
            if self.chance(15):
                options += [
                    (
                        3,
                        None,
                        lambda: Node(
                            "S",
                            "if ",
                            Node("Z", "(", self.condition(1), ")", fixed=True),
                            " return ",
                            self.result(1),
                            ";\n",
                        ),
                    )
                ]
        return self.pick(options)

    def assignment(self):
        type = self.number_type()
        if "objects" in self.has and self.chance(7):
            return Node(
                "S",
                self.random.choice([*self.variables["O"], *self.variables["O"], "plain.next"]),
                " = ",
                self.thing(2),
                ";\n",
            )
        if "arrays" in self.has and self.chance(4):
            return Node("S", "za[", self.index(1), "] = ", self.condition(2), ";\n")
        target = self.pick(
            [
                (8, None, lambda: self.variable(type, assigned=True)),
                (2, "fields", lambda: self.field(type)),
                (3, "arrays", lambda: self.element(type, 1)),
                (1, "objects", lambda: self.member(type, 1)),
                (6, "owned", lambda: self.member(type, 0)),
            ]
        )
        if target.text().endswith(".own"):
            target = self.variable(type, assigned=True)
        target = Node("target", *target.parts, low=target.low, high=target.high)
        if type in "IJ" and self.chance(35):
            operator = self.random.choice(["+=", "-=", "*=", "&=", "|=", "^=", "<<=", ">>=", ">>>="])
            return Node("S", target, f" {operator} ", self.expression(type, 2), ";\n")
        # Bytes, shorts and chars are among the targets: a compound assignment converts by itself.
        if type == "I":
            return Node("S", target, " = (", self.narrow_type(target), ") ", self.expression(type, 3), ";\n")
        return Node("S", target, " = ", self.fitted(type, (target.low, target.high), 3), ";\n")

    @staticmethod
    def narrow_type(target):
        text = target.text().replace("Generated.", "")
        for start, name in (
            ("b0", "byte"),
            ("ba[", "byte"),
            ("s0", "short"),
            ("sa[", "short"),
            ("c0", "char"),
            ("ca[", "char"),
        ):
            if text.startswith(start):
                return name
        return {".b": "byte", ".c": "char"}.get(text[-2:], "int")

    def branch(self, depth):
        parts = ["if ", Node("Z", "(", self.condition(2), ")", fixed=True), " {\n", self.block(depth)]
        if self.chance(50):
            parts += ["} else {\n", self.block(depth)]
        return Node("S", *parts, "}\n")

    def loop(self, depth):
        """Ends by a counter of its own, and often earlier."""
        self.loops += 1
        counter, rounds = f"k{self.loops}", self.random.choice([1, 2, 3, 5, 8])
        head, tail = self.random.choice(
            [
                (f"for (int {counter} = 0; {counter} < {rounds}; {counter}++) {{\n", "}\n"),
                (f"for (int {counter} = {rounds}; --{counter} >= 0;) {{\n", "}\n"),
                (f"for (int {counter} = {rounds * 3}; {counter} > 0; {counter} -= 3) {{\n", "}\n"),
                (f"{{\nint {counter} = 0;\ndo {{\n", f"}} while (++{counter} < {rounds});\n}}\n"),
            ]
        )
        self.counters.append(counter)
        repeats, self.repeats = self.repeats, self.repeats * rounds
        parts = [head]
        if self.chance(30):
            parts += [self.block(depth, 2), self.leave()]
        parts += [self.block(depth), tail]
        self.repeats = repeats
        self.counters.pop()
        return Node("S", *parts)

    def owner(self, depth):
        """Most of what the block does to objects it does to its own."""
        self.loops += 1
        name, others = f"o{self.loops}", self.variables["O"]
        made = Node("O", "new ", self.random.choice(["Thing(", "Special("]), self.expression("I", 1), ")")
        self.variables["O"] = [*others, *[name] * 3 * len(others)]
        block = self.block(depth)
        self.variables["O"] = others
        return Node("S", f"{{\nThing {name} = ", made, ";\n", block, "}\n")

    def walk(self, depth):
        """Goes over an array, and often one element too far. What the loop writes until then counts, too."""
        self.loops += 1
        number = self.loops
        name, counter, first, end = (f"{name}{number}" for name in "akfn")
        type, source = self.random.choice(
            [("int", "ia"), ("int[]", "iaa"), ("byte", "ba"), ("char", "ca"), ("short", "sa")]
            + [("long", "la")] * ("longs" in self.has)
        )
        if "texts" in self.has and self.chance(70):
            type, name = "String", f"text{number}"
            source = self.random.choice(['"abcdefgh"', '"  texts  ".substring(1)', '"some text".substring(1, 9)'])
        row = self.random.choice(["1", f"{self.random.choice(self.variables['I'])} & 1"])
        array = f"{name}[{row}]" if source == "iaa" else name
        if self.chance(5):
            source = f"(({self.random.choice(self.variables['I'])} & 3) == 0 ? null : {source})"

        def around(*places):
            """A number near these, which the compiler may know or not."""
            place = self.random.choice(places) + self.random.choice([-2, -1, -1, 0, 0, 0, 1, 1, 2])
            return str(place) if self.chance(40) else f"({self.expression('I', 1).text()} & 1) + {place}"

        up, step, strict = self.chance(65), self.random.choice([1, 1, 1, 1, 2, 3]), self.chance(60)
        low, high = around(0, 0, 0, 3), around(8, 8, 8, 4)
        wraps = self.chance(8)
        if wraps:  # sums with these do, the counter never
            step, strict = 1, True
            low, high = self.random.choice(
                [("0x7FFFFFF8", "0x7FFFFFFF"), ("0x80000000", "0x80000007"), ("0x7FFFFFFE", "0x7FFFFFFF")]
            )
        elif self.chance(20):
            high = f"{name} == null ? 3 : {array}.length{'()' * (type == 'String')}{self.random.choice(['', '', ' - 1', ' + 1'])}"
        begin, limit = (low, high) if up else (high, low)
        test = f"{counter} {'<' if up else '>'}{'' if strict else '='} {end}"
        advance = f"{counter} {'+' if up else '-'}= {step}"
        if self.chance(20):
            tests = [test, self.condition(0).text()]
            self.random.shuffle(tests)
            test = " && ".join(tests)

        others = f"int {first} = {begin}, {end} = {limit}, {counter} = {first};\n"
        indexes = [counter] * 7 + [first]
        if "sums" in self.has:
            fixed, second = f"w{number}", f"m{number}"
            others += f"int {fixed} = {around(0, 1, 2)}, {second} = {around(0, 0, 8)};\n"
            indexes = [counter, second, f"{fixed} + {counter}", f"{second} + {fixed}", f"{counter} - {fixed}"]
            indexes += [f"{end} - {counter}", f"{fixed} + {counter} - {first}", f"({counter} & 7)"]
            indexes = [self.random.choice(indexes) for _ in range(2)]
            if self.chance(20) and not wraps:
                advance = f"{counter} {'+' if up else '-'}= {fixed} & 3 | 1"
            change = self.random.choice(["++", "++", "--", f" = {counter}"])
            if self.chance(20) and not wraps:
                test, change = f"{counter} {'<' if up else '>'} {second}", "--" if up else "++"

        self.counters.append(counter)
        repeats, self.repeats = self.repeats, self.repeats * 10
        body = [self.step_of_walk(depth, array, indexes) for _ in range(self.random.randint(1, 4))]
        if "sums" in self.has:
            body.append(self.perhaps(second + change) if self.chance(50) else Node("S", f"{second}{change};\n"))
        if self.chance(10):
            body.insert(self.random.randint(0, len(body)), self.perhaps("break"))
        if self.chance(10):
            body += [self.perhaps(advance)][wraps:]
        self.repeats = repeats
        self.counters.pop()
        head, tail = self.random.choice(
            [
                (f"for (; {test}; {advance}) {{\n", "}\n"),
                (f"while ({test}) {{\n", f"{advance};\n}}\n"),
                ("do {\n", f"{advance};\n}} while ({test});\n"),
            ]
        )
        return Node(
            "S",
            f"{{\n{type}{'[]' * (type != 'String')} {name} = {source};\n",
            others,
            head,
            *body,
            tail,
            "}\n",
        )

    def perhaps(self, step):
        return Node("S", "if ", Node("Z", "(", self.condition(1), ")", fixed=True), f" {step};\n")

    def step_of_walk(self, depth, array, indexes):
        def element():
            offset = self.random.choice(["", "", "", " + 1", " - 1", " + 2", " - 3"])
            index = self.random.choice([*indexes, str(self.random.randrange(9))])
            return f"{array}.charAt({index}{offset})" if is_text else f"{array}[{index}{offset}]"

        is_text = array.startswith("text")
        kind = self.random.randrange(5 if is_text else 0, 10)
        if kind < 5:
            operator = self.random.choice(["+=", "^=", "-="])
            return Node("S", f"{element()} {operator} ", self.expression("I", 1), ";\n")
        if kind < 7:
            return Node("S", self.variable("I", assigned=True), f" += {element()};\n")
        if kind < 8:
            target = self.variable("I", assigned=True).text() if is_text else element()
            return Node("S", f"{target} = {element()};\n")
        if kind < 9 and depth > 0:
            inner = [self.step_of_walk(depth - 1, array, indexes) for _ in range(2)]
            condition = Node("Z", "(", self.condition(0), ")", fixed=True)
            return Node("S", "if ", condition, " {\n", inner[0], "} else {\n", inner[1], "}\n")
        return self.statement(depth)

    def leave(self):
        return Node(
            "S",
            "if ",
            Node("Z", "(", self.condition(1), ")", fixed=True),
            self.random.choice([" break;\n", " continue;\n"]),
        )

    def switch(self, depth):
        base, step = self.random.choice([(0, 1), (-2, 1), (0, 1), (10, 3), (-1000, 777), (0x7FFFFFF0, 2)])
        parts = [
            "switch ((int) ",
            self.expression("I", 2),
            *[f" % {self.random.randint(2, 9)}"] * self.chance(60),
            ") {\n",
        ]
        keys = [base + i * step for i in range(self.random.randint(1, 6))]
        default = self.random.choice([*keys, None])
        for key in keys:
            parts.append(f"case {key}:\n")
            if key == default:
                parts.append("default:\n")
            if self.chance(80):
                parts.append(self.block(depth, 2))
            if self.chance(70):
                parts.append(Node("S", "if (true) break;\n"))  # what follows counts as reachable
        return Node("S", *parts, "}\n")

    def attempt(self, depth):
        parts = ["try {\n", self.block(depth)]
        catches = self.random.sample(
            [
                "ArithmeticException",
                "NullPointerException",
                "IndexOutOfBoundsException",
                "ClassCastException",
            ],
            self.random.randint(0, 2),
        )
        catches += ["RuntimeException"] * self.chance(40)
        for name in catches:
            self.loops += 1
            parts += [f"}} catch ({name} e{self.loops}) {{\n", self.block(depth, 2)]
        if not catches or self.chance(40):
            parts += ["} finally {\n", self.block(depth, 2)]
        return Node("S", *parts, "}\n")

    # ---- Methods

    def result(self, depth):
        type = self.method.result
        return self.fitted(type, WIDE.get(type, (0, 0)), depth)

    def next_method(self):
        number = len(self.methods)
        self.variables = {type: [] for type in "IJFDO"}
        parameters = []
        for i in range(self.random.choice([0, 1, 2, 2, 3, 3, 4, 6])):
            type = "O" if "objects" in self.has and self.chance(15) else self.number_type()
            parameters.append((type, f"{type.lower()}p{i}"))
            self.variables[type].append(f"{type.lower()}p{i}")
        is_small = "calls" in self.has and self.chance(30)
        self.method = Method(f"m{number}", self.number_type(), parameters, is_small)
        self.counters, self.loops, self.repeats, self.cost = [], 0, 1, 1

        parts = []
        for type in [*self.numbers, *["O"] * ("objects" in self.has)]:
            needed = 0 if self.variables[type] else 1
            for i in range(needed if is_small else self.random.choice([1, 1, 2, 2, 3, 4, 7])):
                name = f"{type.lower()}v{i}"
                value = self.random.choice(["plain", "special"]) if type == "O" else self.constant(type)
                parts.append(Node("declaration", f"{JAVA[type]} {name} = ", value, ";\n"))
                self.variables[type].append(name)
        recursive = "recursion" in self.has and self.method.result in "IJ" and not is_small and self.chance(15)
        if recursive:
            parameters.insert(0, ("I", "depth"))
            self.counters.append("depth")
        for _ in range(self.random.randint(0, 2) if is_small else self.random.randint(1, self.size)):
            parts.append(self.statement(1 if is_small else 3))
        if recursive:
            arguments = self.arguments(parameters[1:], 1)
            target = self.variable(self.method.result, assigned=True)
            parts.append(
                Node(
                    "S",
                    "if ((depth & 7) > 0) ",
                    target,
                    f" ^= {self.method.name}((depth & 7) - 1",
                    *[", "] * bool(arguments),
                    *arguments,
                    ");\n",
                )
            )
            self.cost *= 8
        parts.append(Node("S", "return ", self.result(1 if is_small else 2), ";\n"))

        self.method.cost = self.cost
        self.methods.append(self.method)
        declared = ", ".join(f"{JAVA[type]} {name}" for type, name in parameters)
        modifiers = "static synchronized" if "monitors" in self.has and self.chance(10) else "static"
        head = f"\n{modifiers} {JAVA[self.method.result]} {self.method.name}({declared}) {{\n"
        return Node("M", head, *parts, "}\n")

    def test(self, method):
        """Calls a method with different arguments; an exception is a result, too."""
        calls = []
        for _ in range(3):
            arguments = []
            for type, _ in method.parameters:
                arguments.append(
                    self.random.choice(["plain", "special"]) if type == "O" else self.constant(type).text()
                )
            calls.append(
                Node(
                    "S",
                    f"try {{\nadd({method.name}({', '.join(arguments)}));\n}} catch (RuntimeException e) {{\nadd(e);\n}}\n",
                )
            )
        return Node("M", f"\nprivate static void t{method.name[1:]}() {{\n", *calls, "}\n")


def write_class(seed, count, chosen, size=8):
    """A class with so many methods, as a tree. "@" stands for its name."""
    writer = Writer(seed, chosen, size)
    methods = [writer.next_method() for _ in range(count)]
    tests = [writer.test(method) for method in writer.methods]
    cases = [Node("S", f"case {i}: t{i}(); break;\n") for i in range(count)]
    return Node(
        "class",
        "class @ extends Generated {\n",
        f"",
        "\nvoid test(int method) {\nswitch (method) {\n",
        *cases,
        "}\n}\n",
        *tests,
        *methods,
        "}\n",
        *[Node("late", LATE_CLASS.replace("#", str(i))) for i in range(LATE_CLASSES) if "classes" in chosen],
    )


def source(tree, name):
    """The text, indented."""
    lines, depth = [], 0
    for line in tree.text().replace("@", name).split("\n"):
        depth -= line.startswith("}")
        lines.append("    " * depth + line if line else "")
        depth += line.endswith("{")
    return "\n".join(lines)
