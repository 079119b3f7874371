#!/usr/bin/env python3
"""Random methods, interpreted and compiled: they must agree.

    compare.py [SHAPE...] [--seeds FIRST-LAST] [--methods N] [--jobs N] [--switches] [--build FOLDER] [--program FILE]
               [--write FOLDER] [--no-shrink]

Each seed is a class of N methods for each shape, and Loops1:0 the first method of seed 1 of the shape `loops`. A method fails
when its results or effects differ, when the compiler reports a failed assertion or a lower level, and when it dies or does
not end. The first that fails is cut down and printed. The last line reads "N passed, N failed". Environment variables reach
the compiler; --switches compiles each class with some optimisations off, or on that are off as a rule.

A SHAPE is a file of shapes/: Java of a kind that somebody expects to be dangerous. To add one, write what is special about it
as rules, over those of vocabulary.py. This is a whole shape:

    '''Rows that are changed while a loop goes over them.'''

    RULES = r'''
    code: $walk return $result; | $walk $walk return $result;
    variables+: int[] row = ia
    walk: for (int @k = 0; @k < $rows.length; @k++) { $change $body }
    rows: m[1] | m[$i & 3] | m[$counter] | row
    change:
        m[$small] = $rows;
     *3 $rows[$counter] = $int2;
        if ($test2) { $change } else { $change }
    '''

- `code` is the body of a method. What it names of `variables` is declared: as parameter, which gets numbers near 0 and near the
  ends, arrays and objects of all sizes that may be the same or null, or as a local or a field with that value. The static fields
  and functions of Generated.java are at hand, too.
- `name:` opens a rule, or one in place of the vocabulary's; `name+:` adds to it. Each line, and each part of a line between
  " | ", is one way to write it (Java's own operator needs no blanks: a|b). *3 makes the ways of a line three times as likely.
- $name stands for any text of that rule. It may lead back to itself a few times; $name2 says how often.
- @name is a new name, the same one within the way. If it is declared as `int @name`, $counter finds it in what the way holds.
- $result is what the method answers; most often a sum of all its variables.
- Where the value in `variables` is a call, as in `int[] row = ints()`, a parameter gets it, too.
- All ways of `members` stand in each class, those of `classes` beside it; $class is its name, with which theirs begin.
- Every loop must end: by a counter that nobody else changes, or by `while (($test) && --fuel >= 0)`. There, $test alone would be no
  correct Java where it happens to be constant and false.

Try it with `compare.py NAME --write /tmp/NAME --seeds 1`, which says what is no correct Java, then with many seeds. What needs
more than rules is a function that writes the text of a name, in the shape's FUNCTIONS (calls.py), or a `write_class` of its own
(slots.py).
"""

import argparse
import ast
import ctypes
import importlib
import os
import random
import re
import select
import shutil
import signal
import subprocess
import sys
import time
from concurrent.futures import ProcessPoolExecutor
from itertools import repeat
from pathlib import Path
from typing import NamedTuple

HERE = Path(__file__).resolve().parent
sys.path[:0] = [str(HERE), str(HERE.parent)]

import vocabulary  # noqa: E402
from machine import ROOT, build_tests, compile_java, complains, emulator, tail  # noqa: E402
from rules import Writer, read  # noqa: E402
from shrink import in_lines, shrink, word_by_word  # noqa: E402

BATCH = 1500  # methods for one start of the source compiler, and of the machine
PATIENCE = 8, 200  # seconds of work, and of waiting, until a method counts as endless


# ---- Shapes


class Shape:
    def __init__(self, name):
        self.name, self.title = name, name.capitalize()
        self.module = importlib.import_module(f"shapes.{name}")
        if not hasattr(self.module, "write_class"):
            self.rules = read(vocabulary.RULES, self.module.RULES)

    def write_class(self, seed, count):
        """Name and text of a class."""
        name = f"{self.title}{seed}"
        if hasattr(self.module, "write_class"):
            return name, self.module.write_class(name, seed, count)
        writer = Writer(self.rules, f"{seed}", name, getattr(self.module, "FUNCTIONS", ()))
        return name, writer.class_text(count)


# ---- Running


class Machine:
    """Compiles and runs generated classes in a folder of their own."""

    def __init__(self, build, folder, compiled=None):
        self.program, self.library, self.folder = build / "morav", build / "classes", folder
        self.compiled = build / compiled if compiled else self.program
        shutil.rmtree(folder, ignore_errors=True)
        folder.mkdir(parents=True)

    def compile(self, texts, *options):
        """`texts`: the sources by class name, in Java or for the assembler."""
        java, assembly = list(HERE.glob("*.java")), []
        for name, text in texts.items():
            is_assembly = text.startswith(".class")
            path = self.folder / f"{name}.{'j' if is_assembly else 'java'}"
            path.write_text(text)
            (assembly if is_assembly else java).append(path)
        errors = compile_java(self.library, self.folder, java, *options)
        if assembly:
            done = subprocess.run(["jasmin", "-d", self.folder, *assembly], capture_output=True, text=True)
            errors += "" if all(path.with_suffix(".class").exists() for path in assembly) else done.stdout + done.stderr
        return errors

    def failures(self, items, settings):
        """Runs methods, each as (class, number), both ways. Answers (kind, text) for those that fail."""
        expected = self.run([self.program, "-int"], items, settings)
        actual = self.run([self.compiled], items, settings)
        found = {}
        for item in items:
            result, noise = expected[item]
            other, complaints = actual[item]
            if result is None:
                found[item] = "fails interpreted", noise
            elif other is None:
                found[item] = "hangs" if complaints.endswith("no end") else "dies", complaints
            elif complains(complaints):
                found[item] = "breaks the compiler", complaints
            elif result != other:
                found[item] = "differs", f"{result}, compiled {other}"
        return found

    def run(self, command, items, settings):
        """Answers (checksum or None, what else was printed) for each method. Those behind one that dies run in a new process."""
        results = {}
        while len(results) < len(items):
            rest, noise = items[len(results) :], []
            arguments = [settings.threads, *ranges(rest)]
            for line in lines([*command, "-cp", self.folder, "RunGenerated", *arguments], settings.variables):
                result = re.fullmatch(r"(\w+):(\d+) ([0-9a-f]+)", line)
                due = items[len(results) : len(results) + 1]
                if result and (result[1], int(result[2])) in due:  # miscompiled, it may name another one
                    results[result[1], int(result[2])] = result[3], tail("\n".join(noise))
                    noise = []
                else:
                    noise.append(line)
            if len(results) < len(items):
                results[items[len(results)]] = None, tail("\n".join(noise))
        return results


def ranges(items):
    """The arguments for RunGenerated: each stands for several methods of a class."""
    texts, first = [], 0
    for i in range(1, len(items) + 1):
        if i == len(items) or items[i] != (items[i - 1][0], items[i - 1][1] + 1):
            texts.append(f"{items[first][0]}:{items[first][1]}-{items[i - 1][1]}")
            first = i
    return texts


def lines(command, variables=()):
    """Yields what a program prints, line by line. The last one says how it ended, if not well."""
    process = subprocess.Popen(
        [*emulator(), *command],
        env={**os.environ, **dict(variables)},
        stdin=subprocess.DEVNULL,
        stdout=subprocess.PIPE,
        stderr=subprocess.STDOUT,
        preexec_fn=end_with_parent,
    )
    rest, seen, begun = b"", time.monotonic(), 0
    while True:
        ready, _, _ = select.select([process.stdout], [], [], 1)
        if ready:
            data = os.read(process.stdout.fileno(), 65536)
            *whole, rest = (rest + data).split(b"\n")
            yield from (line.decode(errors="replace") for line in whole)
            if not data:
                break
            seen, begun = time.monotonic(), seconds_of(process)
        elif seconds_of(process) - begun > PATIENCE[0] or time.monotonic() - seen > PATIENCE[1]:
            process.kill()
            process.wait()
            yield "no end"
            return
    if process.wait():
        yield rest.decode(errors="replace") + f"status {process.returncode}"


def seconds_of(process):
    """The processor time that it has used. Others may have the machine, so that no clock tells whether it works."""
    fields = Path(f"/proc/{process.pid}/stat").read_text().rpartition(")")[2].split()
    return (int(fields[11]) + int(fields[12])) / os.sysconf("SC_CLK_TCK")


def end_with_parent():
    """What a killed run leaves would wait for ever."""
    ctypes.CDLL(None).prctl(1, signal.SIGTERM)  # PR_SET_PDEATHSIG


class Settings(NamedTuple):
    """How a class runs."""

    threads: str  # monitors are cheap while there is "one" thread, so that half of the classes have "two"
    resolving: str  # "late": methods are compiled before the names that they use are known
    switches: str

    @property
    def variables(self):
        return [("MORAV_RESOLVE", self.resolving), *[("VORL_COMPILEOPT", self.switches)] * bool(self.switches)]

    @staticmethod
    def of(name, options):
        chance = random.Random(name)
        how = chance.choice(["one", "two"]), chance.choice(["early", "early", "late"])
        if not options.switches:
            return Settings(*how, "")
        names = re.findall(r"^OPTION_.\((?!NALL)(\w+)", (ROOT / "compiler/ir/options.def").read_text(), re.MULTILINE)
        return Settings(*how, ";".join(chance.sample(names, chance.choice([1, 1, 2, 3, 5]))))


# ---- The whole


def check_batch(options, seeds):
    """Answers the failures among the classes of these (shape, seed)."""
    shapes = {name: Shape(name) for name, _ in seeds}
    texts = dict(shapes[name].write_class(seed, options.methods) for name, seed in seeds)
    machine = Machine(options.build, options.scratch / "-".join(map(str, seeds[0])), options.program)
    # A method that is no correct Java, as some are by bad luck, throws an error.
    errors = machine.compile({name: word_by_word(text) for name, text in texts.items()}, "-proceedOnError")
    for error in re.findall(r"ERROR in \S+?(\w+)\.java(?s:.*?)(.*)\n-{10}", errors)[:3]:
        print(f"{error[0]} is not all correct Java: {error[1]}", file=sys.stderr)
    groups, failures = {}, {}  # the classes that run in the same way go into one process
    for name in texts:
        groups.setdefault(Settings.of(name, options), []).extend((name, number) for number in range(options.methods))
    for settings, items in groups.items():
        for item, (kind, text) in machine.failures(items, settings).items():
            failures[item] = kind, f"{text} {settings.switches}".rstrip()
    shutil.rmtree(machine.folder)
    return failures


def main():
    paths = sorted((HERE / "shapes").glob("*.py"))
    parser = argparse.ArgumentParser(
        description=__doc__,
        formatter_class=argparse.RawDescriptionHelpFormatter,
        epilog="shapes:\n" + "\n".join(f"  {path.stem:12}{ast.get_docstring(ast.parse(path.read_text()))}" for path in paths),
    )
    parser.add_argument("shapes", nargs="*", metavar="SHAPE", help="all when none is named")
    parser.add_argument("--seeds", default="1-8")
    parser.add_argument("--methods", type=int, default=100)
    parser.add_argument("--jobs", type=int, default=os.cpu_count(), help="processes at the same time")
    parser.add_argument("--switches", action="store_true")
    parser.add_argument("--build", type=Path, help="a build as it is; else that of ./check, up to date")
    parser.add_argument("--program", help="in the build, what runs the compiled half in place of the machine")
    parser.add_argument("--write", type=Path, help="only write sources and classes")
    parser.add_argument("--no-shrink", action="store_true", help="do not cut down the first failure")
    options = parser.parse_args()
    known = [path.stem for path in paths]
    unknown = [name for name in options.shapes if name not in known]
    if unknown:
        parser.error(f"no shape {', '.join(unknown)}; there are {', '.join(known)}")
    options.build = options.build or build_tests()
    names = options.shapes or known
    first, _, last = options.seeds.partition("-")
    seeds = [(name, seed) for seed in range(int(first), int(last or first) + 1) for name in names]
    if options.write:
        texts = dict(Shape(name).write_class(seed, options.methods) for name, seed in seeds)
        texts = {name: text if text.startswith(".class") else in_lines(text) for name, text in texts.items()}
        return print(Machine(options.build, options.write).compile(texts), end="")

    options.scratch = options.build / "generated" / str(os.getpid())
    size = max(1, min(BATCH // options.methods, -(-len(seeds) // options.jobs)))
    batches = [seeds[i : i + size] for i in range(0, len(seeds), size)]
    failures = {}
    with ProcessPoolExecutor(options.jobs, initializer=end_with_parent) as pool:
        for batch, found in zip(batches, pool.map(check_batch, repeat(options), batches)):
            for (name, number), (kind, text) in found.items():
                print(f"{name}:{number} {kind}: {text}", flush=True)
            failures.update(found)
            if sys.stderr.isatty():
                print(f"\r{batch[-1]}, {len(failures)} failures ", end="", file=sys.stderr)
    if failures and not options.no_shrink:
        (name, number), (kind, _) = next(iter(failures.items()))
        shape, seed = re.fullmatch(r"(\D+)(\d+)", name).groups()
        text = Shape(shape.lower()).write_class(int(seed), options.methods)[1]
        machine = Machine(options.build, options.scratch / "shrink", options.program)
        small = shrink(text, name, number, kind, machine, Settings.of(name, options))
        print(f"\n{name}:{number}, cut down:\n{small}")
    shutil.rmtree(options.scratch, ignore_errors=True)
    print(f"{len(seeds) * options.methods - len(failures)} passed, {len(failures)} failed")
    return 1 if failures else 0


if __name__ == "__main__":
    sys.exit(main())
