"""Random texts from rules. compare.py says how they are written."""

import random
import re

HEAD = re.compile(r"([a-z]+)(\+?):(?=\s|$)")
BETWEEN = re.compile(r"(?:^|(?<=\s))\|(?=\s|$)")
NAME = re.compile(r"(\$[a-z]+\d*|@[a-z]+)")


def read(*texts):
    """The rules of several texts, of which later ones replace or extend those before.

    Answers for each name its ways: a list of (parts, whether it may lead back to the rule). A part is a text, or a tuple: a name
    and how deep it may go, where the rule says so and the name leads back, it may go no deeper than what is around it.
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
    reach = {name: everything(uses, name) for name in ways}
    return {name: [parse(way, name, reach) for way in mine] for name, mine in ways.items()}


def everything(uses, name):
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
        cases = "".join(f"case {i}: {call} break;\n" for i, call in enumerate(calls))
        return (
            f"class {self.fixed['class']} extends Generated {{ {self.all('members')}\n"
            f"void test(int method) throws Throwable {{ switch (method) {{\n{cases}}} }}\n"
            + "\n".join(methods)
            + f" }}\n{self.all('classes')}\n"
        )

    def method(self):
        """A call, and a method around a text for `code`. What that names of `variables` becomes a parameter, or a local."""
        self.type = self.text("type")
        code = self.text("code")
        words = set(re.findall(r"\w+", code))
        declared = [self.fill(*way, 0).partition(" = ") for way in self.rules["variables"]]
        last = {name.split()[1]: (name, value) for name, _, value in declared}  # a shape may give a name another type
        declared = [last[name] for name in last if name in words]
        share = self.random.choice([0.3, 0.7, 0.7, 1])
        parameters = [name for name, _ in declared if name == "int few" or self.random.random() < share]
        self.random.shuffle(parameters)
        terms = [AS_INT[name.split()[0]].format(name.split()[1]) for name, _ in declared if name.split()[0] in AS_INT]
        for name, value in declared:
            if name not in parameters and value.startswith("new ") and self.random.random() < 0.5:
                terms.append(f"within({name.split()[1]})")
        everything = terms[0] if terms else "0"
        for term in terms[1:]:
            everything = f"({everything} * 31 + {term})"
        head = f"{self.text('modifiers')} {self.type} m{len(self.methods)}({', '.join(parameters)})"
        called = [self.methods[int(number)][2] for number in re.findall(r"\bm(\d+)\(", code)]
        cost = 1 if "fuel" in code else 1 + sum(called) * (5 if "for (" in code else 1)
        self.methods.append((self.type, parameters, cost))
        rest = "".join(f"{name} = {value}; " for name, value in declared if name not in parameters)
        code = re.sub("AGAIN", lambda _: f"m{len(self.methods) - 1}({self.own_arguments(parameters, declared)})", code)
        values = dict(declared)
        arguments = [
            values[name]
            if re.match(r"\w+\(", values[name])
            else ARGUMENTS.get(name) or ARGUMENTS.get(name.split()[0], values[name])
            for name in parameters
        ]
        call = f"add(m{len(self.methods) - 1}({', '.join(arguments)}));"
        return call, f"{head} {{ {rest}{code.replace('EVERYTHING', everything)} }}"

    def own_arguments(self, parameters, declared):
        """Of a call by which the method calls itself: what it has at hand."""
        arguments = []
        for parameter in parameters:
            same_type = [name.split()[1] for name, _ in declared if name.split()[0] == parameter.split()[0]]
            name = parameter.split()[1] if self.random.random() < 0.6 else self.random.choice(same_type)
            step = " - 1" if name == "few" or parameter == "int i" else ""
            arguments.append("few - 1" if parameter == "int few" else name + step)
        return ", ".join(arguments)
