"""Runs the tests of a debug build: python3 run.py BUILD_FOLDER [NAME...]

Unit programs report for themselves, and so do random methods. Every Java program runs interpreted, and its output is
compared with the file NAME.out where there is one; then it runs compiled, and must print the same. A program fails,
too, when it ends with an unexpected status, hangs, or when the compiler reports a failed assertion or a method that
it could only compile at a lower level.

Comments at the head of a program say how to run it (";" in place of "//" in assembly):
    // run: VORL_COMPILEOPT=... 5 7    environment and arguments of one run; as many such lines as one likes
    // status: 1                       what it ends with, when that is not 0
    // compiles: Race..m\\d 200       how many methods that match are compiled, without inlining
No method may be compiled twice.
"""

import difflib
import os
import re
import sys
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

from machine import ROOT, STEPWISE, Failure, complains, run, tail

TESTS = ROOT / "tests"
# Seeds with hundred methods each, their shapes (all when none is named), and how they are compiled: as usual, at the lower
# levels, for older processors, copied and entered in the copy, and as the optimiser leaves them, without machine code: there
# traces lack the frames of inlined methods.
RANDOM_METHODS = [
    ("1", [], []),
    ("5", ["mixed"], ["VORL_INJECT=code:2:fail"]),
    ("7", ["mixed"], ["VORL_INJECT=code:2:fail,code:1:fail"]),
    ("9", ["mixed"], ["VORL_PROCESSOR_TYPE=5"]),
    ("11", ["mixed"], ["VORL_PROCESSOR_TYPE=4", "VORL_COMPILEOPT=SCHEDULE"]),
    ("13", ["mixed"], ["VORL_COMPILEOPT=NSCHEDULE"]),
    ("15", ["mixed"], [], "unit/test_copied_blocks"),
    ("17", ["mixed"], ["VORL_COMPILEOPT=NBBRENUMBERING"], "unit/test_copied_blocks"),
    ("19", ["mixed", "loops", "halves"], ["VORL_COMPILEOPT=NINLINING"], "unit/test_quads"),
]

VARIABLES = {"test_hierarchy": STEPWISE}  # of unit programs


def difference(expected, actual, expected_name, actual_name):
    lines = difflib.unified_diff(
        expected.splitlines(), actual.splitlines(), expected_name, actual_name, "", "", 1, ""
    )
    return "\n".join(list(lines)[:40])


class Program:
    """A Java program of tests/programs or examples, or of the benchmark, which then runs one round."""

    def __init__(self, build, source):
        self.machine, self.classes, self.source = build / "morav", build / "programs", source
        self.runs, self.status, self.compiles = [], 0, []
        for line in source.read_text().splitlines():
            directive = re.match(r"(?://|;) (run|status|compiles):(.*)", line)
            if directive and directive[1] == "status":
                self.status = int(directive[2])
            elif directive and directive[1] == "compiles":
                pattern, count = directive[2].split()
                self.compiles.append((pattern, int(count)))
            elif directive:
                words = directive[2].split()
                variables = [word.split("=", 1) for word in words if re.match(r"[A-Z_]+=", word)]
                self.runs.append((variables, [word for word in words if not re.match(r"[A-Z_]+=", word)]))
            elif not line.startswith(("//", ";")):
                break
        self.runs = self.runs or [([], [])]

    def output(self, options, variables, arguments):
        status, out, err = run(
            [self.machine, *options, "-cp", self.classes, self.source.stem, *arguments], variables
        )
        if status != self.status:
            raise Failure(f"status {status}, not {self.status}; printed:\n{tail(out)}\n{tail(err)}")
        if complains(err, variables):
            raise Failure(tail(err))
        if not options:
            self.check_history(err, variables)
        return out

    def check_history(self, text, settings):
        begun = [line for line in text.splitlines() if line.startswith("Compiling ")]
        twice = {line for line in begun if begun.count(line) > 1}
        if twice:
            raise Failure("compiled twice:\n" + tail("\n".join(sorted(twice))))
        done = ".*" if "VORL_INJECT" in dict(settings) else ".*(?<! FAILED)"
        compiled = re.findall(f"^[0-9a-f]{{8}}  {done}$", text, re.MULTILINE)
        for pattern, count in self.compiles if "NINLINING" in dict(settings).get("VORL_COMPILEOPT", "") else []:
            matching = sum(bool(re.search(pattern, line)) for line in compiled)
            if matching != count:
                raise Failure(f"{matching} compiled methods match {pattern}, not {count}")

    def test(self):
        """Runs interpreted once for each list of arguments, then compiled for each run; yields a failure or None."""
        interpreted = {}
        for variables, arguments in self.runs:
            key = tuple(arguments)
            if key not in interpreted:
                interpreted[key] = None
                yield self.attempt("interpreted", arguments, lambda: self.interpret(interpreted, key))
            if interpreted[key] is None:
                continue
            for resolving in [], [("MORAV_RESOLVE", "late")]:
                settings = [*variables, *resolving]
                what = " ".join(["compiled", *("=".join(pair) for pair in settings)])
                yield self.attempt(
                    what, arguments, lambda: self.compare(interpreted[key], settings, arguments)
                )

    def attempt(self, what, arguments, step):
        try:
            step()
            return None
        except Failure as failure:
            return f"{self.source.relative_to(ROOT)} {' '.join(arguments)} ({what}): {failure}"

    def interpret(self, interpreted, arguments):
        out = interpreted[arguments] = self.output(["-int"], [], arguments)
        kept = self.source.with_suffix(".out")
        if kept.exists() and out != kept.read_text():
            raise Failure("\n" + difference(kept.read_text(), out, kept.name, "interpreted"))

    def compare(self, expected, variables, arguments):
        out = self.output([], [("VORL_COMPILING", "stderr"), *variables], arguments)
        out = re.sub(r"^Skipped Compiling .*\n", "", out, flags=re.MULTILINE)  # what VORL_SKIPSUBOPT=OFF says
        if out != expected:
            raise Failure("\n" + difference(expected, out, "interpreted", "compiled"))


def test_unit(command, variables=()):
    """A program that counts its own checks."""
    name = " ".join(Path(word).name for word in command if word != sys.executable)
    try:
        status, out, err = run(command, variables)
    except Failure as failure:
        return 0, [f"{name}: {failure}"]
    counts = re.search(r"(\d+) passed, (\d+) failed\s*\Z", out)
    if not counts:
        return 0, [f"{name}: ended with status {status} before its last line\n{tail(out)}\n{tail(err)}"]
    passed, failed = int(counts[1]), int(counts[2])
    if status and not failed:
        failed = 1
    # One text for each failed check keeps the count right; the first says it all.
    return passed, [f"{name}:\n{tail(out + err)}"] + [""] * (failed - 1) if failed else []


def test_with_variables(job):
    variables, command = job
    return test_unit(command, [variable.split("=", 1) for variable in variables])


def test_program(program):
    results = list(program.test())
    return results.count(None), [result for result in results if result is not None]


def all_programs(build):
    sources = [
        *TESTS.glob("programs/*.java"),
        *TESTS.glob("programs/*.j"),
        *ROOT.glob("examples/*.java"),
        *ROOT.glob("bench/*/*.java"),
    ]
    return [
        Program(build, source)
        for source in sorted(sources)
        if re.search(r"void main\(|static main\(", source.read_text())
    ]


def main():
    build, words = Path(sys.argv[1]), sys.argv[2:]
    unit = sorted(path for path in (build / "unit").glob("test_*") if os.access(path, os.X_OK))
    jobs = [(path.name, test_with_variables, (VARIABLES.get(path.name, []), [path])) for path in unit]
    for seeds, shapes, variables, *program in RANDOM_METHODS:
        command = [sys.executable, TESTS / "generator/compare.py", *shapes, "--build", build, "--seeds", seeds, "--no-shrink"]
        command += ["--program", *program] if program else []
        jobs.append((" ".join(["random", *shapes, *variables, *program]), test_with_variables, (variables, command)))
    stress = [sys.executable, TESTS / "stress/stress.py", "--build", build, "--seconds", "5", "--families", "30"]
    jobs.append(("stress", test_unit, stress))
    jobs.append(("rooms", test_unit, [sys.executable, TESTS / "rooms.py", build]))
    jobs += [(program.source.stem, test_program, program) for program in all_programs(build)]
    for word in words:
        if not any(word in name for name, *_ in jobs):
            sys.exit(f"check: no test's name holds {word}")
    if words:
        jobs = [job for job in jobs if any(word in job[0] for word in words)]

    passed = failed = 0
    with ThreadPoolExecutor(os.cpu_count()) as pool:
        for count, failures in pool.map(lambda job: job[1](job[2]), jobs):
            passed += count
            failed += len(failures)
            for failure in filter(None, failures):
                print(failure, end="\n\n", flush=True)
    print(f"{passed} passed, {failed} failed")
    return 1 if failed else 0


if __name__ == "__main__":
    sys.exit(main())
