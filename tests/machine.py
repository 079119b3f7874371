"""Runs the programs of a build, which are 32-bit ones: by an emulator where the kernel runs none."""

import errno
import os
import re
import signal
import subprocess
import sys
from functools import cache
from pathlib import Path

ROOT = Path(__file__).resolve().parent.parent
TIMEOUT = 900  # seconds for one process; far more than any needs, since others share the processors

# Where a thread runs code that another one patches, the emulator must look at it after each instruction, as processors do:
# otherwise it ends a whole block in the old code. Its versions name that differently.
STEPWISE = ["QEMU_SINGLESTEP=1", "QEMU_ONE_INSN_PER_TB=1"]

# Ctrl-C ends every process of a test run at once; Python would wait for its threads first.
if signal.getsignal(signal.SIGINT) == signal.default_int_handler:
    signal.signal(signal.SIGINT, signal.SIG_DFL)


class Failure(Exception):
    """What went wrong, for the reader."""


@cache
def emulator():
    try:
        subprocess.run(["/lib/ld-linux.so.2", "--version"], capture_output=True)
        return []
    except OSError as error:
        if error.errno != errno.ENOEXEC:
            raise
        return ["qemu-i386"]


def run(command, variables=(), timeout=TIMEOUT):
    """Answers status, standard output and standard error. Python programs run as they are."""
    prefix = [] if command[0] == sys.executable else emulator()
    try:
        done = subprocess.run(
            [*prefix, *command],
            env={**os.environ, **dict(variables)},
            stdin=subprocess.DEVNULL,
            capture_output=True,
            timeout=timeout,
        )
    except subprocess.TimeoutExpired as late:
        raise Failure(
            f"no end after {timeout} seconds; printed so far:\n"
            + tail((late.stdout or b"").decode(errors="replace"))
        ) from None
    return done.returncode, done.stdout.decode(errors="replace"), done.stderr.decode(errors="replace")


def complains(err, variables=()):
    """Whether the compiler reports what the program itself survives: a broken invariant, or a method that ended at a
    lower level. Where faults are injected, the level is no news.
    """
    if re.search("assertion", err, re.IGNORECASE):
        return True
    injected = "VORL_INJECT" in {**os.environ, **dict(variables)}
    return not injected and "with opt=" in err


def tail(text, lines=30):
    return "\n".join(text.splitlines()[-lines:])


def build_tests():
    """Installs and builds what is missing, as `./check` does; answers the build's folder."""
    script = 'source "$0/tools/build.sh" && install_missing && build_tests && echo "$FORCE_CLASSPATH"'
    done = subprocess.run(["bash", "-c", script, ROOT], stdout=subprocess.PIPE, text=True)
    if done.returncode:
        sys.exit(done.returncode)
    if done.stdout.strip():
        os.environ["FORCE_CLASSPATH"] = done.stdout.strip()
    return ROOT / "build/debug"


def compile_java(library, output, sources, *options):
    """Compiles against a build's class library; answers what the source compiler says."""
    output.mkdir(parents=True, exist_ok=True)
    command = [
        "ecj",
        "-nowarn",
        "-g",
        "-source",
        "1.3",
        "-target",
        "1.1",
        "-bootclasspath",
        library,
        *options,
        "-d",
        output,
        *sources,
    ]
    # Over before the better of its two compilers would pay.
    quick = {"JAVA_ARGS": "-XX:+UseSerialGC -XX:TieredStopAtLevel=1", **os.environ}
    return subprocess.run(command, env=quick, stdin=subprocess.DEVNULL, capture_output=True, text=True).stderr
