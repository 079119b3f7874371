"""Runs the kernels of a release build: python3 measure.py BUILD_FOLDER EMULATOR [NAME...]

Each kernel runs in Java, interpreted and compiled, and in C, one after the other. It prints its checksum, which must
be the same for all three, and the times of some samples, of which the median counts. The first rounds, in which methods
are compiled, are not among them. A kernel that fails is left out of the summary, and makes the status 1.

EMULATOR is the command that runs 32-bit programs, empty where the kernel does.
"""

import subprocess
import sys
from pathlib import Path
from statistics import median

SAMPLES, MILLISECONDS = 7, 60
BUILD, EMULATOR, NAMES = Path(sys.argv[1]), sys.argv[2].split(), sys.argv[3:]
KERNELS = sorted(path.stem for path in Path(__file__).parent.glob("kernels/*.java"))


class Failure(Exception):
    """What went wrong, for the reader."""


def run(*command):
    done = subprocess.run([*EMULATOR, *map(str, command)], stdout=subprocess.PIPE, text=True)
    if done.returncode:
        raise Failure(f"{' '.join(map(str, command))} ended with status {done.returncode}")
    return done.stdout


def measure(*command):
    """Answers the checksum, and the milliseconds of a round."""
    checksum, *times = map(int, run(*command, SAMPLES, MILLISECONDS).split())
    return checksum, median(times) / 1e6


def compare(kernel):
    """Prints the kernel's line; answers how many times as long as C the compiled code takes."""
    machine, java = BUILD / "morav", ["-cp", BUILD / "bench/classes", kernel]
    results = [measure(machine, "-int", *java), measure(machine, *java), measure(BUILD / "bench" / kernel)]
    checksums, (interpreted, compiled, c) = zip(*results)
    if len(set(checksums)) > 1:
        raise Failure("{} has the checksums {} interpreted, {} compiled, {} in C".format(kernel, *checksums))
    print(f"{kernel:14}{interpreted:12.3f}{compiled:12.3f}{c:12.3f}{interpreted / compiled:14.2f}{compiled / c:12.2f}",
          flush=True)
    return compiled / c


def main():
    unknown = [name for name in NAMES if name not in KERNELS]
    if unknown:
        sys.exit(f"bench: no kernel {', '.join(unknown)}; there are {', '.join(KERNELS)}")
    print("Milliseconds a round" + (f", all under {EMULATOR[0]}, which emulates the processor" if EMULATOR else ""))
    print(f"{'kernel':14}{'interpreted':>12}{'compiled':>12}{'C':>12}{'int/compiled':>14}{'compiled/C':>12}")
    failures = 0

    def attempt(step, *arguments):
        nonlocal failures
        try:
            return step(*arguments)
        except Failure as failure:
            failures += 1
            print(f"bench: {failure}", file=sys.stderr, flush=True)
            return None

    ratios = [ratio for kernel in NAMES or KERNELS if (ratio := attempt(compare, kernel))]
    print(attempt(run, BUILD / "bench/compile_speed") or "", end="")
    if ratios:
        print(f"compiled/C: median {median(ratios):.2f}, worst {max(ratios):.2f}")
    return 1 if failures else 0


sys.exit(main())
