"""Runs the kernels of a release build: python3 measure.py BUILD_FOLDER EMULATOR [-count] [NAME...]

A name is one of a kernel, of a program, which is measured alike, or of their folders.

Each kernel runs in Java, interpreted and compiled, and in C, one after the other. It prints its checksum, which must
be the same for all three, and the times of some samples, of which the median counts. The first rounds, in which methods
are compiled, are not among them. A kernel that fails is left out of the summary, and makes the status 1.

Then an emulator counts the instructions that a round executes, in compiled Java and in C. They are no times: a division
counts as much as a move. With -count they are all that is measured.

EMULATOR is the command that runs 32-bit programs, empty where the kernel does.
"""

import mmap
import re
import subprocess
import sys
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path
from statistics import median
from tempfile import NamedTemporaryFile

SAMPLES, MILLISECONDS = 7, 40
MEMORY, LARGE_PAGE = 2 << 30, 2 << 20  # more than any of them takes in that time
COUNTED = 10  # rounds
BUILD, EMULATOR, NAMES = Path(sys.argv[1]), sys.argv[2].split(), sys.argv[3:]
ONLY_COUNT = NAMES[:1] == ["-count"]
if ONLY_COUNT:
    del NAMES[0]
FOLDERS = {
    folder: sorted(path.stem for path in Path(__file__).parent.glob(f"{folder}/*.java"))
    for folder in ("kernels", "programs")
}
COUNTER = ["qemu-i386", "-plugin", f"{BUILD}/bench/instructions.so"]


class Failure(Exception):
    """What went wrong, for the reader."""


def run(*command, emulator=EMULATOR):
    done = subprocess.run([*emulator, *map(str, command)], stdout=subprocess.PIPE, text=True)
    if done.returncode:
        raise Failure(f"{' '.join(map(str, command))} ended with status {done.returncode}")
    return done.stdout


def fetch_memory():
    """A virtual machine may have given its free memory back to its host, and whoever takes it first waits for it."""
    with mmap.mmap(-1, MEMORY, flags=mmap.MAP_PRIVATE | mmap.MAP_ANONYMOUS) as memory:
        memory.madvise(mmap.MADV_HUGEPAGE)
        for place in range(0, MEMORY, LARGE_PAGE):
            memory[place] = 1


def measure(*command):
    """Answers the checksum, and the milliseconds of a round."""
    fetch_memory()
    checksum, *times = map(int, run(*command, SAMPLES, MILLISECONDS).split())
    return checksum, median(times) / 1e6


def count(*command):
    """Answers the executed instructions, and what the command prints."""
    with NamedTemporaryFile() as file:
        out = run(*command, emulator=[*COUNTER[:2], f"{COUNTER[2]},to={file.name}"])
        return int(Path(file.name).read_text()), out


def can_count():
    """Some systems have an emulator that takes no plug-ins."""
    return subprocess.run([*COUNTER[:1], "-plugin", "help"], capture_output=True, text=True).stderr.find("unknown option") < 0


def count_rounds(java, c):
    """Answers the instructions of one round in Java and in C: what more rounds need more."""
    commands = [[*program, rounds, 0] for program in (java, c) for rounds in (2 + COUNTED, 2)]
    with ThreadPoolExecutor() as pool:
        many_java, few_java, many_c, few_c = (number for number, _ in pool.map(lambda words: count(*words), commands))
    return (many_java - few_java) / COUNTED, (many_c - few_c) / COUNTED


def compare(kernel, counting):
    """Prints the kernel's line; answers how many times as long as C the compiled code takes, and as many instructions."""
    java, c = [BUILD / "morav", "-cp", BUILD / "bench/classes", kernel], [BUILD / "bench" / kernel]
    line, ratios = f"{kernel:14}", {}
    if not ONLY_COUNT:
        results = [measure(java[0], "-int", *java[1:]), measure(*java), measure(*c)]
        checksums, (interpreted, compiled, native) = zip(*results)
        if len(set(checksums)) > 1:
            raise Failure("{} has the checksums {} interpreted, {} compiled, {} in C".format(kernel, *checksums))
        ratios["compiled/C"] = compiled / native
        line += f"{interpreted:12.3f}{compiled:12.3f}{native:12.3f}{interpreted / compiled:14.2f}{compiled / native:12.2f}"
    if counting:
        compiled, native = count_rounds(java, c)
        ratios["instructions"] = compiled / native
        line += f"{compiled:14.0f}{native:12.0f}{compiled / native:12.2f}"
    print(line, flush=True)
    return ratios


def print_heading(counting):
    first, second = " " * 14, f"{'kernel':14}"
    if not ONLY_COUNT:
        first += f"{'milliseconds a round':62}"
        second += f"{'interpreted':>12}{'compiled':>12}{'C':>12}{'int/compiled':>14}{'compiled/C':>12}"
    if counting:
        first += "    instructions a round"
        second += f"{'compiled':>14}{'C':>12}{'compiled/C':>12}"
    if EMULATOR:
        print(f"All under {EMULATOR[0]}, which emulates the processor")
    print(first.rstrip(), second, sep="\n", flush=True)


def main():
    known = sum(FOLDERS.values(), [])
    chosen = sum((FOLDERS.get(name, [name]) for name in NAMES or ["kernels"]), [])
    unknown = [name for name in chosen if name not in known]
    if unknown:
        sys.exit(f"bench: no {', '.join(unknown)}; there are {', '.join([*FOLDERS, *known])}")
    counting = can_count()
    if not counting:
        print("bench: this system's qemu-i386 takes no plug-ins: instructions are not counted", file=sys.stderr)
        if ONLY_COUNT:
            return 1
    print_heading(counting)
    failures = 0

    def attempt(step, *arguments):
        nonlocal failures
        try:
            return step(*arguments)
        except Failure as failure:
            failures += 1
            print(f"bench: {failure}", file=sys.stderr, flush=True)
            return None

    results = [ratios for kernel in chosen if (ratios := attempt(compare, kernel, counting))]
    if not ONLY_COUNT:
        print(attempt(run, BUILD / "bench/compile_speed") or "", end="")
    if counting and not NAMES and (counted := attempt(count, BUILD / "bench/compile_speed")):
        times, size = map(int, re.search(r"(\d+) times: (\d+) bytes", counted[1]).groups())
        print(f"compiling: {counted[0] / times / size:.0f} instructions a byte of bytecode")
    summary = []
    for what in results[0] if results else []:
        values = [ratios[what] for ratios in results]
        summary.append(f"{what}: median {median(values):.2f}, worst {max(values):.2f}")
    print("; ".join(summary))
    return 1 if failures else 0


sys.exit(main())
