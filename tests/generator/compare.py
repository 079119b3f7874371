#!/usr/bin/env python3
"""Random methods, interpreted and compiled: they must agree.

    compare.py [--level LEVEL] [--seeds FIRST-LAST] [--methods N] [--size N] [--build FOLDER] [--program FILE]
               [--write FOLDER] [--no-shrink]

Each seed is a class of N methods, G1:0 the first method of seed 1. A method fails when its checksum differs, when the compiler
reports a failed assertion or a lower level, and when the machine dies over it; the first that fails is cut down and printed.
The last line reads "N passed, N failed". Environment variables reach the compiler. With --write, sources and classes are only
written.

LEVEL is "ints", "ends" or "sums" (loops over arrays), "texts" (and strings), "owned" (objects) or "all", and may add or leave out features: "ints+floats", "all-monitors".
"""

import argparse
import ctypes
import os
import shutil
import signal
import sys
from concurrent.futures import ProcessPoolExecutor, ThreadPoolExecutor
from itertools import repeat
from pathlib import Path

HERE = Path(__file__).resolve().parent
sys.path.insert(0, str(HERE.parent))

from machine import TIMEOUT, Failure, build_tests, compile_java, complains, run, tail  # noqa: E402
from methods import FEATURES, features, source, write_class  # noqa: E402
from shrink import shrink  # noqa: E402

CLASSES_A_RUN = 8


class Machine:
    """Compiles and runs generated classes in a folder of their own."""

    def __init__(self, build, folder, compiled=None):
        self.program, self.library, self.folder = build / "morav", build / "classes", folder
        self.compiled = build / compiled if compiled else self.program
        shutil.rmtree(folder, ignore_errors=True)
        folder.mkdir(parents=True)

    def compile(self, texts, *options):
        """`texts`: the sources by class name."""
        for name, text in texts.items():
            (self.folder / f"{name}.java").write_text(text)
        return compile_java(
            self.library,
            self.folder,
            [*HERE.glob("*.java"), *(self.folder / f"{name}.java" for name in texts)],
            *options,
        )

    def failures(self, items, count):
        """Runs classes of `count` methods, or single methods, both ways. Answers (kind, text) for each method that fails.

        All run together; only when that goes wrong as a whole, one by one.
        """
        kind, text = self.together(items)
        if kind == "ends":
            return text
        if len(items) == 1:
            if ":" in items[0]:
                return {items[0]: (kind, text)}
            items = [f"{items[0]}:{i}" for i in range(count)]
        found = {}
        with ThreadPoolExecutor(os.cpu_count()) as pool:
            for failures in pool.map(lambda item: self.failures([item], count), items):
                found.update(failures)
        return found

    def together(self, items):
        arguments = ["-cp", self.folder, "RunGenerated", *items]
        timeout = 30 if ":" in items[0] else TIMEOUT
        try:
            status, expected, err = run([self.program, "-int", *arguments], timeout=timeout)
            if status:
                return "fails interpreted", tail(err)
            status, out, err = run([self.compiled, *arguments], timeout=timeout)
        except Failure as failure:
            return "hangs", str(failure)
        if complains(err):
            return "breaks the compiler", tail(err)
        if status:
            return "dies", tail(err) or f"status {status}"
        return "ends", {
            line.split()[0]: ("differs", f"{line.split()[1]}, compiled {other.split()[1]}")
            for line, other in zip(expected.splitlines(), out.splitlines())
            if line != other
        }


def check_batch(options, chosen, seeds):
    """Answers the failures among these seeds' methods."""
    machine = Machine(options.build, options.scratch / f"{options.level}-{seeds[0]}", options.program)
    texts = {
        f"G{seed}": source(write_class(seed, options.methods, chosen, options.size), f"G{seed}")
        for seed in seeds
    }
    errors = machine.compile(texts)
    if errors:
        raise SystemExit(f"seeds {seeds}: the generator wrote wrong Java\n{errors}")
    failures = machine.failures(list(texts), options.methods)
    shutil.rmtree(machine.folder)
    return failures


def end_with_parent():
    """A worker of a killed run would wait for ever."""
    ctypes.CDLL(None).prctl(1, signal.SIGTERM)  # PR_SET_PDEATHSIG


def write_only(options, chosen, seeds):
    machine = Machine(options.build, options.write)
    print(
        machine.compile(
            {
                f"G{seed}": source(write_class(seed, options.methods, chosen, options.size), f"G{seed}")
                for seed in seeds
            }
        ),
        end="",
    )


def main():
    parser = argparse.ArgumentParser(
        description=__doc__,
        formatter_class=argparse.RawDescriptionHelpFormatter,
        epilog="features:\n" + "\n".join(f"  {name:12}{text}" for name, text in FEATURES.items()),
    )
    parser.add_argument("--level", default="all")
    parser.add_argument("--seeds", default="1-8")
    parser.add_argument("--methods", type=int, default=100)
    parser.add_argument("--size", type=int, default=8, help="most statements at the top of a method")
    parser.add_argument("--build", type=Path, help="a build as it is; else that of ./check, up to date")
    parser.add_argument("--program", help="in the build, what runs the compiled half in place of the machine")
    parser.add_argument("--write", type=Path)
    parser.add_argument("--no-shrink", action="store_true", help="do not cut down the first failure")
    options = parser.parse_args()
    options.build = options.build or build_tests()
    chosen = features(options.level)
    first, _, last = options.seeds.partition("-")
    seeds = list(range(int(first), int(last or first) + 1))
    if options.write:
        return write_only(options, chosen, seeds)

    options.scratch = options.build / "generated" / str(os.getpid())
    batches = [seeds[i : i + CLASSES_A_RUN] for i in range(0, len(seeds), CLASSES_A_RUN)]
    failures = {}
    with ProcessPoolExecutor(initializer=end_with_parent) as pool:
        for batch, found in zip(batches, pool.map(check_batch, repeat(options), repeat(chosen), batches)):
            for item, (kind, text) in found.items():
                print(f"{item} {kind}: {text}", flush=True)
            failures.update(found)
            if sys.stderr.isatty():
                print(f"\rseed {batch[-1]}, {len(failures)} failures ", end="", file=sys.stderr)
    if failures and not options.no_shrink:
        item, (kind, _) = next(iter(failures.items()))
        seed, method = map(int, item[1:].split(":"))
        tree = write_class(seed, options.methods, chosen, options.size)
        print(
            f"\n{item}, cut down:\n{shrink(tree, method, kind, Machine(options.build, options.scratch / 'shrink', options.program))}"
        )
    shutil.rmtree(options.scratch, ignore_errors=True)
    print(f"{len(seeds) * options.methods - len(failures)} passed, {len(failures)} failed")
    return 1 if failures else 0


if __name__ == "__main__":
    sys.exit(main())
