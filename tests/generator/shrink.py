"""Cuts a generated class down while one of its methods still fails in the same way.

Knows nothing of how the text was made: it takes out methods, statements and blocks, and puts a part of an expression, or a
constant, in place of the whole. Many changes are tried at once, as classes of one compilation, and those that work are made
together if they can be. What is no correct Java then, or does not end, does not fail in the same way.
"""

import re

TRIES = 96  # changes for one call of the source compiler
TOKEN = re.compile(
    r"""\s*("(?:[^"\\]|\\.)*"|'(?:[^'\\]|\\.)+'|[A-Za-z_$][\w$]*|\.?\d[\w.]*|>>>=|<<=|>>=|>>>|\+\+|--|&&|\|\||<<|>>|[-+*/%&|^=!<>]=|\S)"""
)
OPEN, CLOSE = "([{", ")]}"
CONSTANTS = "0", "1", "0L", "0.0", "true", "false", "null"
KEYWORDS = "if", "while", "for", "switch", "synchronized"
OPERATORS = set("+ - * / % & | ^ << >> >>> && || < <= > >= == != ? : = += -= *= &= |= ^=".split())


def tokens(text):
    """The words and signs, each with a blank before it where the text has one."""
    return [" " * match[0][0].isspace() + match[1] for match in TOKEN.finditer(text)]


def word_by_word(text):
    """Gives each word of Java a line, so that a stack trace tells which part of an expression it comes from."""
    if text.startswith(".class"):
        return text
    return "".join("\n" + word[1:] if word[0] == " " else word for word in tokens(text))


def partners(words):
    """For each bracket that opens, where it closes."""
    ends, open_at = {}, []
    for i, word in enumerate(words):
        if word.strip() in OPEN:
            open_at.append(i)
        elif word.strip() in CLOSE:
            ends[open_at.pop()] = i
    return ends


def in_lines(text):
    """Gives lines and indents to a text that has none."""
    words, lines, line, depth, inside = tokens(text), [], "", 0, 0
    ends = partners(words)
    for i, word in enumerate(words):
        sign, before = word.strip(), words[i - 1].strip() if i else ""
        following = words[i + 1].strip() if i + 1 < len(words) else ""
        if i >= inside and sign in OPEN and (sign != "{" or before in ("=", "]")):
            inside = ends[i]  # up to there all stands in one line
        if sign == "}" and i > inside:
            depth -= 1
        line = line + word if line else sign
        if i < inside or not (
            sign == "{"
            or sign == ";"
            or sign == ":" and re.match("case|default", line)
            or sign == "}" and i > inside and following not in ("else", "catch", "finally", "while", ";")
        ):
            continue
        lines.append("    " * (depth - bool(re.match("case|default", line))) + line)
        line = ""
        depth += sign == "{"
    return "\n".join([*lines, line, ""])


def shrink(text, name, number, kind, machine, settings):
    """Answers the text of the small class."""

    def fail(variants):
        """Whether each of these lists of words fails in this way."""
        texts = {f"Try{i}x": word_by_word("".join(words)).replace(name, f"Try{i}x") for i, words in enumerate(variants)}
        machine.compile(texts, "-proceedOnError")  # a method that is no correct Java throws an error, both ways
        found = machine.failures([(variant, number) for variant in texts], settings)
        return [found.get((variant, number), [""])[0] == kind for variant in texts]

    if text.startswith(".class"):
        words = re.sub(rf"\.method static m(?!{number}\()(?s:.*?)\.end method\n", "", text).splitlines(True)
        changes, pretty = changes_of_assembly, str
    else:
        words = only(tokens(text), number)
        changes, pretty = changes_of_java, in_lines
    if not fail([words])[0]:
        return f"it does not fail alone, so here is the whole class:\n{text}"
    useless, last_success = set(), True  # changes that did not work; tried again when nothing else is left
    while True:
        options = sorted(changes(words), key=lambda change: change[0] - change[1] + len(change[2]))
        options = [change for change in options if key(words, change) not in useless]
        tried = options[:TRIES]
        good = []
        for change, failed in zip(tried, fail([apply(words, [change]) for change in tried]) if tried else []):
            if not failed:
                useless.add(key(words, change))
            elif all(change[1] <= other[0] or change[0] >= other[1] for other in good):
                good.append(change)
        if good:
            together = [apply(words, good), apply(words, good[: len(good) // 2 + 1]), apply(words, good[:1])]
            words = together[(fail(together[:2]) + [True]).index(True)]
            last_success = True
        elif len(options) <= TRIES:
            if not useless or not last_success:
                return pretty("".join(words))
            useless.clear()
            last_success = False


def key(words, change):
    """The same for a change before and after others were made elsewhere."""
    begin, end, new = change
    return "".join(words[max(0, begin - 6) : end + 3]), tuple(new)


def apply(words, chosen):
    words = list(words)
    for begin, end, new in sorted(chosen, reverse=True):
        words[begin:end] = new
    return words


def only(words, number):
    """The class with nothing but this method and those that it may call."""
    ends = partners(words)
    begin = words.index(" {")
    members, at = [], begin + 1
    while at < ends[begin]:
        end = at
        while words[end].strip() not in ("{", ";") or words[end - 1].strip() in ("=", "]"):
            end = ends.get(end, end) + 1
        end = ends.get(end, end) + 1
        members.append(words[at:end])
        at = end
    numbered, others = {}, []
    for member in members:
        text = "".join(member)
        declared = re.match(r"[^=(]*\b(m\d+)\(", text)
        if declared:
            numbered[declared[1]] = member
        else:  # `switch (method)` calls each of them
            case = r"\s*case (\d+):(?:(?!case ).)*?\bm\1\([^;]*;(\s*break;)?"
            others.append(re.sub(case, lambda c: c[0] if c[1] == str(number) else "", text, flags=re.DOTALL))
    needed, open_names = set(), re.findall(r"\bm\d+\b", "".join([*others, *words[ends[begin] :]]))
    while open_names:
        method = open_names.pop()
        if method in numbered and method not in needed:
            needed.add(method)
            open_names += re.findall(r"\bm\d+\b", "".join(numbered[method]))
    kept = [word for method, member in numbered.items() if method in needed for word in member]
    kept += [word for other in others for word in tokens(other)]
    return words[: begin + 1] + kept + words[ends[begin] :]


def changes_of_assembly(lines):
    """Statements stand between two comments. Each may go, or leave those within it."""
    found, open_at = [], []
    for i, line in enumerate(lines):
        if line == ";(\n":
            open_at.append(i)
        elif line == ";)\n":
            begin = open_at.pop()
            found.append((begin, i + 1, []))
            depths, inner = 0, []
            for other in lines[begin + 1 : i]:
                depths += other == ";(\n"
                inner += [other] if depths else []
                depths -= other == ";)\n"
            found.append((begin, i + 1, inner))
    return [change for change in found if len(change[2]) < change[1] - change[0]]


def changes_of_java(words):
    """(begin, end, new words) for whatever might be left out or be simpler."""
    ends = partners(words)
    signs = [word.strip() for word in words]

    def statement(at):
        """Where the statement or member ends that begins here; notes what may take its place."""
        sign = signs[at]
        if sign == "{":
            found.append((at, ends[at] + 1, words[at + 1 : ends[at]]))
            return ends[at] + 1
        if sign in ("if", "while", "for", "switch", "synchronized") and signs[at + 1] == "(":
            body = ends[at + 1] + 1
            end = statement(body)
            found.append((at, end, words[body:end]))
            if sign == "if" and signs[end : end + 1] == ["else"]:
                after = statement(end + 1)
                found.extend([(at, after, words[end + 1 : after]), (end, after, [])])
                return after
            return end
        if sign == "do":
            body = statement(at + 1)
            end = ends[body + 1] + 2
            found.append((at, end, words[at + 1 : body]))
            return end
        if sign == "try":
            end = body = ends[at + 1] + 1
            parts = []
            while signs[end : end + 1] in (["catch"], ["finally"]):
                begin = end
                end = ends[end + 2 + ends[end + 1] - end - 1] + 1 if signs[end] == "catch" else ends[end + 1] + 1
                parts.append((begin, end, []))
            found.append((at, end, words[at + 1 : body]))
            found.extend(parts if len(parts) > 1 else [])
            return end
        if sign in ("case", "default"):
            return signs.index(":", at) + 1
        end = at
        while signs[end] not in (";", "{") or signs[end] == "{" and signs[end - 1] in ("=", "]"):
            end = ends.get(end, end) + 1
        return ends.get(end, end) + 1

    found = []
    for begin, end in ends.items():
        if signs[begin] == "{" and signs[begin - 1] not in ("=", "]", ",", "{"):
            at = begin + 1
            while at < end:
                after = statement(at)
                found.append((at, after, []))
                at = after
        elif signs[begin] != "{" and not (signs[end + 1 : end + 2] in (["{"], ["throws"]) and signs[begin - 1] not in KEYWORDS):
            expressions(words, signs, ends, begin + 1, end, found)
    for at, sign in enumerate(signs):
        if sign in ("=", "return") or sign[-1:] == "=" and sign in OPERATORS:
            end = at + 1
            while end < len(signs) and signs[end] not in (";", ",", ")"):
                end = ends.get(end, end) + 1
            expressions(words, signs, ends, at + 1, end, found)
    return [change for change in found if len(change[2]) < change[1] - change[0]]


def expressions(words, signs, ends, begin, end, found):
    """Each part between commas may become one of its operands, or a constant."""
    at = first = begin
    operands, parts = [], []
    while at <= end:
        if at == end or signs[at] in (",", ";"):
            parts.append((first, at, [*operands, (begin, at)]))
            first = begin = at + 1
            operands = []
        elif signs[at] in OPERATORS and at > begin:
            operands.append((begin, at))
            begin = at + 1
        at = ends.get(at, at) + 1 if at < end else at + 1
    for first, after, operands in parts:
        if after - first < 2:
            continue
        found += [(first, after, [" " + constant]) for constant in CONSTANTS]
        if len(operands) > 1:
            found += [(first, after, words[a:b]) for a, b in operands if b > a]
        # What stands in brackets within, of which the type may be the same.
        found += [(first, after, words[i : ends[i] + 1]) for i in range(first + 1, after) if signs[i] == "("]
