"""Bytecode that uses the slots of parameters and locals again, for values of other types and sizes."""

from random import Random

from rules import assembly_class

SIZE = {"I": 1, "F": 1, "J": 2, "D": 2, "A": 1}
LETTER = {"I": "i", "F": "f", "J": "l", "D": "d", "A": "a"}
DESCRIPTOR = {"A": "Ljava/lang/String;"}
ARGUMENT = {"I": "anInt()I", "F": "aFloat()F", "J": "aLong()J", "D": "aDouble()D", "A": "aText()Ljava/lang/String;"}
CONSTANT = {"I": "iconst_3", "J": "ldc2_w 7", "F": "ldc 1.5", "D": "ldc2_w 2.5", "A": 'ldc "abc"'}
# What source compilers do not write: for each result, what has to be on the stack, and what is done to it.
ODD = {
    "I": [
        ("JJ", "lcmp"), ("DD", "dcmpg"), ("DD", "dcmpl"), ("FF", "fcmpg"), ("FI", "dup_x1 i2f fadd f2i iadd"),
        ("JI", "dup_x2 i2l ladd l2i iadd"), ("DI", "dup_x2 i2d dadd d2i iadd"), ("IF", "dup2 f2i iadd i2f fadd f2i iadd"),
        ("III", "dup2_x1 isub iadd iadd iadd"),
        ("JI", "dup_x2 pop dup2 l2i i2l lxor iconst_4 iconst_3 ishl lushr l2i iadd"),
        ("JI", "dup_x2 pop dup2 l2i dup_x2 pop iconst_4 iconst_3 ishl lushr l2i isub iadd"),
    ],
    "J": [
        ("IJ", "dup2_x1 l2i iadd i2l ladd"), ("DJ", "dup2_x2 l2d dadd d2l ladd"), ("FJ", "dup2_x1 l2f fadd f2l ladd"),
        ("JII", "dup2_x2 iadd i2l ladd dup2_x2 pop2 iadd i2l ladd"),
    ],
    "D": [("ID", "dup2_x1 d2i iadd i2d dadd"), ("JD", "dup2_x2 d2l ladd l2d dadd"), ("FD", "dup2_x1 d2f fadd f2d dadd")],
    "F": [("IF", "swap i2f fadd"), ("IF", "dup_x1 f2i iadd i2f fadd"), ("JF", "dup_x2 f2l ladd l2f fadd")],
}  # fmt: skip


class Method:
    """Keeps in mind of which type each slot is, and gives back at each end of a loop or branch what was there at its begin."""

    def __init__(self, random):
        self.random, self.lines, self.tables, self.labels = random, [], [], 0
        self.signature = [random.choice("IIIJFDA") for _ in range(random.randrange(6))]
        self.types, self.end = {}, 0
        for type in self.signature:
            self.types[self.end] = type
            self.end += SIZE[type]
        self.end += random.randrange(1, 6)
        self.locked, self.written = set(), []  # slots of counters; slots written within each protected range around

    def put(self, *lines):
        self.lines += lines

    def convert(self, type, wanted):
        if type == "A":
            self.put("invokestatic Generated/length(Ljava/lang/String;)I")
            type = "I"
        if type != wanted:
            self.put(f"{LETTER[type]}2{LETTER[wanted]}")

    def load(self, wanted):
        slot, type = self.random.choice([*self.types.items(), (None, wanted)])
        self.put(CONSTANT[type] if slot is None else f"{LETTER[type]}load {slot}")
        self.convert(type, wanted)

    def value(self, type):
        if self.random.random() < 0.5:
            needed, operations = self.random.choice(ODD[type])
            for other in needed:
                self.load(other)
            self.put(*operations.split())
        else:
            self.load(type)
        for _ in range(self.random.randrange(3)):
            self.load(type)
            self.put(LETTER[type] + self.random.choice(["add", "sub", "add", *["mul"] * (type in "IJ")]))

    def store(self, slot, type):
        for other, old in list(self.types.items()):
            if other < slot + SIZE[type] and slot < other + SIZE[old]:
                del self.types[other]
        for written in self.written:
            written.update(range(slot, slot + SIZE[type]))
        self.put(f"{LETTER[type]}store {slot}")
        self.types[slot] = type

    def anywhere(self, type):
        free = [i for i in range(self.end - SIZE[type] + 1) if not self.locked & set(range(i, i + SIZE[type]))]
        if free:
            self.store(self.random.choice(free), type)
        else:
            self.put("pop2" if SIZE[type] == 2 else "pop")

    def restore(self, types):
        for slot, type in types.items():
            if self.types.get(slot) != type:
                self.put(CONSTANT[type])
                self.store(slot, type)
        self.types = {slot: type for slot, type in types.items() if self.types.get(slot) == type}

    def label(self):
        self.labels += 1
        return f"L{self.labels}"

    def steps(self, depth, most):
        for _ in range(self.random.randint(1, most)):
            kind = self.random.choice(["loop", "branch", "protected", "subroutine", "call", "text", "step", *["value"] * 6]) if depth else "value"
            if kind == "value":
                type = self.random.choice("IJFDJD")
                self.value(type)
                self.anywhere(type)
            elif kind == "step":
                ints = [slot for slot, type in self.types.items() if type == "I" and slot not in self.locked]
                if ints:
                    self.put(f"iinc {self.random.choice(ints)} 7")
            elif kind == "text":
                self.put('ldc "some text"')
                self.anywhere("A")
            elif kind == "call":
                self.value("D")
                self.put("invokestatic Generated/cut(D)D")
                self.anywhere("D")
            else:
                getattr(self, kind)(depth - 1)

    def loop(self, depth):
        counter, again = self.end, self.label()
        self.end += 1
        self.locked.add(counter)
        self.put("iconst_3")
        self.store(counter, "I")
        before = dict(self.types)
        self.put(f"{again}:")
        self.steps(depth, 4)
        self.restore(before)
        self.put(f"iinc {counter} -1", f"iload {counter}", f"ifgt {again}")

    def branch(self, depth):
        past, before = self.label(), dict(self.types)
        self.value("I")
        self.put(f"{self.random.choice(['ifgt', 'ifeq', 'ifle'])} {past}")
        self.steps(depth, 3)
        self.restore(before)
        self.put(f"{past}:")

    def subroutine(self, depth):
        """Called once or twice; the address may lie in the slot of a parameter."""
        begin, past, before = self.label(), self.label(), dict(self.types)
        free = [slot for slot in range(self.end) if slot not in self.locked]
        address = self.random.choice(free) if free else self.end
        self.end = max(self.end, address + 1)
        self.put(*[f"jsr {begin}"] * self.random.choice([1, 2]), f"goto {past}", f"{begin}:")
        self.store(address, "A")
        del self.types[address]
        self.locked.add(address)
        self.steps(depth, 3)
        self.locked.discard(address)
        before = {slot: type for slot, type in before.items() if not slot <= address < slot + SIZE[type]}
        self.restore(before)
        self.put(f"ret {address}", f"{past}:")

    def protected(self, depth):
        begin, end, handler, past = (self.label() for _ in range(4))
        before = dict(self.types)
        self.written.append(set())
        self.put(f"{begin}:")
        self.steps(depth, 3)
        self.value("I")
        self.value("I")
        self.put("iconst_3", "iand", "idiv")
        self.anywhere("I")
        self.put("nop", f"{end}:")
        written = self.written.pop()
        self.restore(before)
        after = dict(self.types)
        self.put(f"goto {past}", f"{handler}:", "pop")
        self.tables.append(f".catch all from {begin} to {end} using {handler}")
        self.types = {slot: type for slot, type in before.items() if not written & set(range(slot, slot + SIZE[type]))}
        self.restore(before)
        self.put(f"{past}:")
        self.types = {slot: type for slot, type in after.items() if self.types.get(slot) == type}

    def text(self, name):
        self.steps(self.random.randrange(3), self.random.choice([4, 11]))
        self.put("lconst_0")
        for slot, type in self.types.items():
            self.put("ldc2_w 31", "lmul", f"{LETTER[type]}load {slot}")
            self.convert(type, "J")
            self.put("ladd")
        head = [f".method static {name}({self.descriptor()})J", ".limit stack 24", f".limit locals {self.end + 2}"]
        return "\n".join([*head, *self.tables, *self.lines, "lreturn", ".end method", ""])

    def descriptor(self):
        return "".join(DESCRIPTOR.get(type, type) for type in self.signature)


def write_class(name, seed, count):
    random = Random(seed)
    methods = [Method(random) for _ in range(count)]
    texts = [method.text(f"m{i}") for i, method in enumerate(methods)]
    calls = []
    for i, method in enumerate(methods):
        arguments = [f"invokestatic Generated/{ARGUMENT[type]}" for type in method.signature]
        calls.append([*arguments, f"invokestatic {name}/m{i}({method.descriptor()})J", "invokestatic Generated/add(J)V"])
    return assembly_class(name, calls, texts)
