"""Cuts a generated class down while one of its methods still fails in the same way.

Many changes are tried at once, as classes of one compilation, and those that work are made together if they can be.
"""

import re

from methods import DEFAULTS, Node, source

TRIES = 96  # changes for one call of the source compiler


def shrink(tree, method, kind, machine):
    """Answers the text of the small class."""

    def fail(variants):
        return fails(variants, method, kind, machine)

    alone = only(tree, method)
    if not fail([(alone, [])])[0]:
        return "it does not fail alone, so here is the whole class:\n" + source(tree, "Whole")
    last_success = True
    useless = set()  # changes that did not work; tried again when nothing else is left
    while True:
        changes = [change for change in all_changes(alone) if change[:2] not in useless]
        changes.sort(key=lambda change: -change[2])
        tried = changes[:TRIES]
        good = []
        for change, failed in zip(tried, fail([(alone, [change]) for change in tried])):
            good.append(change) if failed else useless.add(change[:2])
        if good:
            half = good[: len(good) // 2 + 1]
            together = fail([(alone, good), (alone, half)])
            apply(good if together[0] else half if together[1] else good[:1])
            alone = only(alone, method)
            last_success = True
        elif len(changes) <= TRIES:
            if not useless or not last_success:
                return source(alone, "Small")
            useless.clear()
            last_success = False


def only(tree, method):
    """The class with nothing but this method's test and what it needs."""
    named = {}  # methods and small classes
    for part in tree.parts:
        if isinstance(part, Node) and part.type in ("M", "late") and part.parts:
            named[re.search(r"\b([mt]\d+|Late\d+)\b", part.text())[1]] = part
    needed, open_names = set(), [f"t{method}"]
    while open_names:
        name = open_names.pop()
        if name in named and named[name] not in needed:
            needed.add(named[name])
            open_names += re.findall(r"\b(m\d+|Late\d+)\b", named[name].text())
    parts = [
        part
        for part in tree.parts
        if isinstance(part, str) or part in needed or part.text().startswith(f"case {method}:")
    ]
    return Node("class", *parts)


def all_changes(tree):
    """(node, its new parts, characters saved)"""
    changes = []

    def visit(node):
        size = len(node.text())
        if node.type in ("S", "declaration", "late") and size:
            changes.append((node, (), size))
        elif node.type in DEFAULTS and size > len(DEFAULTS[node.type]):
            changes.append((node, (DEFAULTS[node.type],), size - len(DEFAULTS[node.type])))
        if not node.fixed and node.type in DEFAULTS:
            for child in nearest(node, node.type):
                if len(child.text()) < size:
                    changes.append((node, child.parts, size - len(child.text())))
        for part in node.parts:
            if isinstance(part, Node):
                visit(part)

    visit(tree)
    return changes


def nearest(node, type):
    """The nodes of the type below this one that have none of the type between."""
    for part in node.parts:
        if isinstance(part, Node):
            if part.type == type:
                yield part
            else:
                yield from nearest(part, type)


def apply(changes):
    """Answers how to take it back."""
    old = []
    for node, parts, _ in changes:
        old.append((node, node.parts, 0))
        node.parts = parts
    return old[::-1]


def fails(variants, method, kind, machine):
    """For each (tree, changes): whether it fails in this way."""
    texts = {}
    for i, (tree, changes) in enumerate(variants):
        old = apply(changes)
        texts[f"X{i}"] = source(tree, f"X{i}")
        apply(old)
    # A method that is no correct Java throws an error, both ways.
    machine.compile(texts, "-proceedOnError")
    found = machine.failures([f"{name}:{method}" for name in texts], 0) if texts else {}
    return [found.get(f"{name}:{method}", [""])[0] == kind for name in texts]
