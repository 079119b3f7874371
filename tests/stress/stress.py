#!/usr/bin/env python3
"""Eight threads of mixed work while classes are being loaded: stress.py [--build FOLDER] [--seconds N] [--families N]

Compares with one thread, interpreted. References are resolved early and late, in turn; other environment variables reach
the compiler. The last line reads "N passed, N failed", with one check for each run of the program; runs begin until the
seconds are over.
"""

import argparse
import difflib
import os
import re
import shutil
import sys
import time
from pathlib import Path

HERE = Path(__file__).resolve().parent
sys.path.insert(0, str(HERE.parent))

from machine import STEPWISE, Failure, build_tests, compile_java, complains, run, tail  # noqa: E402

LONGEST_RUN = 3600  # seconds
MOST_FAILURES = 10
PATTERN = b"00000"  # the number in the names and constants of the family that the others are copied from


def make_families(build, folder, count):
    shutil.rmtree(folder, ignore_errors=True)
    errors = compile_java(build / "classes", folder, HERE.glob("*.java"))
    if errors:
        raise SystemExit(errors)
    for path in list(folder.glob(f"*{PATTERN.decode()}.class")):
        original = path.read_bytes()
        for number in range(1, count + 1):
            name = path.name.replace(PATTERN.decode(), f"{number:05}")
            (folder / name).write_bytes(original.replace(PATTERN, b"%05d" % number))


def difference(expected, actual):
    lines = difflib.unified_diff(
        expected.splitlines(), actual.splitlines(), "one thread", "together", "", "", 0, ""
    )
    return "\n".join(list(lines)[:20])


def check_run(command, resolving, expected):
    """Answers what is wrong, or nothing."""
    try:
        variables = [word.split("=") for word in (f"MORAV_RESOLVE={resolving}", *STEPWISE)]
        status, out, err = run(command, variables, LONGEST_RUN)
    except Failure as failure:
        return str(failure)
    if status or complains(err):
        return f"status {status}; printed:\n{tail(out)}\n{tail(err)}"
    return "" if out == expected else difference(expected, out)


def main():
    parser = argparse.ArgumentParser(
        description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter
    )
    parser.add_argument("--build", type=Path, help="a build as it is; else that of ./check, up to date")
    parser.add_argument("--seconds", type=int, default=600)
    parser.add_argument("--families", type=int, default=200)
    options = parser.parse_args()
    options.build = options.build or build_tests()

    folder = options.build / "stress" / str(os.getpid())
    make_families(options.build, folder, options.families)
    command = [options.build / "morav", "-cp", folder, "Stress", options.families]
    command = [str(word) for word in command]
    status, expected, err = run([command[0], "-int", *command[1:], "1"], timeout=LONGEST_RUN)
    if status or not re.search(r"^0 differences$", expected, re.MULTILINE):
        raise SystemExit(f"one thread, interpreted: status {status}\n{tail(expected)}\n{tail(err)}")

    end = time.monotonic() + options.seconds
    passed = failed = 0
    while passed + failed < 2 or (time.monotonic() < end and failed < MOST_FAILURES):
        resolving = ["early", "late"][(passed + failed) % 2]
        wrong = check_run([*command, "8"], resolving, expected)
        if wrong:
            print(f"run {passed + failed + 1}, with {resolving} resolution: {wrong}", flush=True)
        passed, failed = passed + (not wrong), failed + bool(wrong)
    shutil.rmtree(folder)
    print(f"{passed} passed, {failed} failed")
    return 1 if failed else 0


if __name__ == "__main__":
    sys.exit(main())
