"""Random texts from rules. compare.py says how they are written."""

import random
import re
from functools import reduce

HEAD = re.compile(r"([a-z]+)(\+?):(?=\s|$)")
BETWEEN = re.compile(r"(?:^|(?<=\s))\|(?=\s|$)")
NAME = re.compile(r"(\$[a-z]+\d*|@[a-z]+)")


def read(*texts):
    """The rules of several texts, of which later ones replace or extend those before.

    Answers for each name its ways: (parts, whether they may lead back to this rule). A part is a text, ("@", name, whether it is
    declared as an int), or (name of a rule, how deep that may go, whether no deeper than what is around it).
    """
    ways = {}
    for text in texts:
        for line in re.sub(r"\\\n\s*", "", text).splitlines():
            head = HEAD.match(line)
            if head:
                name = head[1]
                ways[name] = list(ways.get(name, [])) if head[2] else []
                line = line[head.end() :]
            weight, line = re.match(r"\s*(?:\*(\d+)\s)?(.*)", line).groups()
            if line and not line.startswith("#"):
                ways[name] += [way.strip().replace("\\|", "|") for way in BETWEEN.split(line)] * int(weight or 1)
    uses = {name: {inner for way in mine for inner in re.findall(r"\$([a-z]+)", way)} for name, mine in ways.items()}
    reach = {name: reached(uses, name) for name in ways}
    return {name: [parse(way, name, reach) for way in mine] for name, mine in ways.items()}


def reached(uses, name):
    """The names of all rules that one leads to."""
    found, open_names = set(), [name]
    while open_names:
        new = uses.get(open_names.pop(), set()) - found
        found |= new
        open_names += new
    return found


def parse(way, name, reach):
    parts, returns = [], False
    for i, part in enumerate(NAME.split(way)):
        if i % 2 == 0:
            parts += [part] if part else []
        elif part[0] == "@":
            parts.append(("@", part[1:], re.search(r"\bint $", "".join(NAME.split(way)[:i]))))
        else:
            inner, budget = re.match(r"\$([a-z]+)(\d*)", part).groups()
            back = inner == name or name in reach.get(inner, ())
            returns |= back
            parts.append((inner, int(budget or 99), back or not budget))
    return parts, returns


# What a method is called with for a parameter of each type, or of this very name; see Generated.java.
ARGUMENTS = {
    "int few": "aFew()",
    "int": "anInt()",
    "long": "aLong()",
    "double": "aDouble()",
    "float": "aFloat()",
    "boolean": "aBoolean()",
    "byte": "(byte) anInt()",
    "char": "(char) anInt()",
    "short": "(short) anInt()",
    "int[]": "ints()",
    "long[]": "longs()",
    "byte[]": "bytes()",
    "char[]": "chars()",
    "double[]": "doubles()",
    "short[]": "shorts()",
    "float[]": "floats()",
    "boolean[]": "booleans()",
    "int[][]": "rows()",
    "String": "aText()",
    "Thing": "aThing()",
    "Object": "anObject()",
}

# How a variable of each type takes part in what a method answers.
AS_INT = {"int": "{}", "long": "(int) {}", "boolean": "({} ? 7 : 0)", "double": "(int) cut({})", "float": "(int) cut({})"}


class Writer:
    """Writes one class after the rules. `functions` write the texts of some names themselves."""

    def __init__(self, rules, seed, class_name, functions=()):
        self.rules, self.random = rules, random.Random(seed)
        self.functions = dict(functions)  # each is called with this writer and the depth that is left
        self.fixed = {"class": class_name}
        self.counters = []  # of the loops around
        self.names = 0
        self.methods = []  # (result, parameters, how many calls it may lead to) of those that are ready
        self.has_fields = self.random.random() < 0.4  # then its methods are not static
        self.fields = set()
        self.asked = [0]  # keys of its switch
        self.type = None  # what the method answers that is being written

    def text(self, name, depth=3):
        """One text for this rule, in which rules may stand within themselves `depth` times."""
        if name in self.fixed:
            return self.fixed[name]
        if name in self.functions:
            return self.functions[name](self, depth)
        if name == "counter" and self.counters and self.random.random() < 0.8:
            return self.random.choice(self.counters)
        if name == "result":
            return "EVERYTHING" if self.type == "int" and self.random.random() < 0.8 else self.text(self.type.lower(), 1)
        return self.ways(name, depth)

    def ways(self, name, depth):
        """One of the ways of a rule, also of one that a function stands for."""
        if name not in self.rules:
            raise SystemExit(f"no rule ${name}; there are {', '.join(sorted(self.rules))}")
        ways = self.rules[name]
        if depth <= 0:
            ways = [way for way in ways if not way[1]] or ways
        return self.fill(*self.random.choice(ways), depth) if ways else ""

    def all(self, name):
        """Every way of a rule."""
        return "\n".join(self.fill(*way, 3) for way in self.rules[name])

    def fill(self, parts, returns, depth):
        depth -= returns
        out, own, declared, blocks = [], {}, [], []
        for part in parts:
            if isinstance(part, str):
                out.append(part)
                for brace in re.findall("[{}]", part):
                    if brace == "{":  # within, $counter may be what was declared before
                        self.counters += declared
                        blocks.append(len(declared))
                        declared = []
                    elif blocks:
                        del self.counters[len(self.counters) - blocks.pop() :]
            elif part[0] == "@":
                if part[1] not in own:
                    self.names += 1
                    own[part[1]] = f"{part[1]}{self.names}"
                    if part[2]:
                        declared.append(own[part[1]])
                out.append(own[part[1]])
            else:
                inner, budget, within = part
                out.append(self.text(inner, min(budget, depth) if within else budget))
        return "".join(out)

    def class_text(self, count):
        calls, methods = zip(*(self.method() for _ in range(count)))
        fields = "".join(f"{field}; " for field in sorted(self.fields))
        cases = "".join(f"case {i}: {call} break;\n" for i, call in enumerate(calls))
        return (
            f"class {self.fixed['class']} extends Generated {{ {fields}{self.all('members')}\n"
            f"void test(int method) throws Throwable {{ switch (method) {{\n{cases}}} }}\n"
            + "\n".join(methods)
            + f" }}\n{self.all('classes')}\n"
        )

    def method(self):
        """A call, and a method around a text for `code`. Of `variables`, what that names is a parameter, a local or a field."""
        self.type = self.text("type")
        code = self.text("code")
        variables = self.variables(code)
        share = self.random.choice([0.3, 0.7, 0.7, 1])
        parameters = [name for name in variables if name == "int few" or self.random.random() < share]
        self.random.shuffle(parameters)
        local = {name: value for name, value in variables.items() if name not in parameters}

        name = f"m{len(self.methods)}"
        called = [self.methods[int(number)][2] for number in re.findall(r"\bm(\d+)\(", code)]
        cost = 1 if "fuel" in code else 1 + sum(called) * (5 if "for (" in code else 1)
        self.methods.append((self.type, parameters, cost))
        code = re.sub("AGAIN", lambda _: f"{name}({self.own_arguments(parameters, variables)})", code)
        code = code.replace("EVERYTHING", self.everything(variables, local))
        modifiers, fields = self.text("modifiers"), set()
        if self.has_fields:
            modifiers = modifiers.replace("static", "")
            fields = {variable for variable in local if not called and self.random.random() < share}
            self.fields |= fields
        head = f"{modifiers} {self.type} {name}({', '.join(parameters)})"
        declared = "".join(f"{v.split()[1] if v in fields else v} = {value}; " for v, value in local.items())
        arguments = [argument(parameter, variables[parameter]) for parameter in parameters]
        return f"add({name}({', '.join(arguments)}));", f"{head} {{ {declared}{code} }}"

    def variables(self, code):
        """Types and names that the code needs, with the value of each."""
        texts = [self.fill(*way, 0).partition(" = ") for way in self.rules["variables"]]
        last = {name.split()[1]: (name, value) for name, _, value in texts}  # a shape may give a name another type
        words = set(re.findall(r"\w+", code))
        return dict(last[name] for name in last if name in words)

    def everything(self, variables, local):
        """A sum over all numbers, and over what some objects hold that nobody else knows."""
        typed = [variable.split() for variable in variables]
        terms = [AS_INT[type].format(name) for type, name in typed if type in AS_INT]
        made = [variable.split()[1] for variable, value in local.items() if value.startswith("new ")]
        terms += [f"within({name})" for name in made if self.random.random() < 0.5]
        return reduce(lambda sum, term: f"({sum} * 31 + {term})", terms) if terms else "0"

    def own_arguments(self, parameters, variables):
        """Of a call by which the method calls itself: what it has at hand."""
        arguments = []
        for type, name in map(str.split, parameters):
            same_type = [other for other_type, other in map(str.split, variables) if other_type == type]
            other = name if self.random.random() < 0.6 else self.random.choice(same_type)
            arguments.append("few - 1" if name == "few" else f"{other} - 1" if name == "i" else other)
        return ", ".join(arguments)


def argument(parameter, value):
    """What a test gives for a parameter; the value that a local would have where that is a call, and for unknown types."""
    if re.match(r"\w+\(", value):
        return value
    return ARGUMENTS.get(parameter) or ARGUMENTS.get(parameter.split()[0], value)


def assembly_class(name, calls, methods):
    """A class for the assembler. Each of `calls` has the lines that call a method and add up what it answers."""
    numbers = range(len(calls))
    lines = [f".class {name}", ".super Generated", ".method <init>()V", "aload_0", "invokespecial Generated/<init>()V", "return"]
    lines += [".end method", ".method test(I)V", ".limit stack 20", ".limit locals 2", "iload_1", "tableswitch 0"]
    lines += [*(f"C{i}" for i in numbers), "default : C0"]
    for i in numbers:
        lines += [f"C{i}:", *calls[i], "return"]
    return "\n".join([*lines, ".end method", *methods, ""])
