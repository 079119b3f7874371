"""Calls lead from room to room of the compiler in one direction: python3 rooms.py BUILD_FOLDER

Reads who defines and who uses each symbol from the object files of a build. Fails for each circle of rooms, and names
the calls that close it.
"""

import collections
import re
import subprocess
import sys
from pathlib import Path

from machine import ROOT

# A gate compiles the method that it stands for.
ALLOWED = {("runtime", "control")}


def symbols(objects):
    """Yields room, kind as `nm` gives it, and name."""
    listing = subprocess.run(["nm", "-A", "-P", *objects], capture_output=True, text=True, check=True).stdout
    for line in listing.splitlines():
        path, name, kind = re.match(r"(.*): (\S+) (\S)", line).groups()
        yield re.search(r"/compiler\.dir/compiler/(\w+)/", path)[1], kind, name


def calls_between_rooms(build):
    """By pair of rooms, the names that the first takes from the second."""
    folder = build / "CMakeFiles/compiler.dir"
    # A build keeps the objects of files that have moved.
    objects = [path for path in folder.rglob("*.o") if (ROOT / path.relative_to(folder).with_suffix("")).exists()]
    home, used = {}, collections.defaultdict(set)
    for room, kind, name in symbols(objects):
        if kind == "U":
            used[name].add(room)
        elif kind in "TDBR":
            home[name] = room
    calls = collections.defaultdict(set)
    for name, rooms in used.items():
        for room in rooms - {home.get(name)}:
            if name in home and (room, home[name]) not in ALLOWED:
                calls[room, home[name]].add(name)
    return calls


def reachable(calls, start):
    found, left = set(), [start]
    while left:
        room = left.pop()
        new = {to for of, to in calls if of == room} - found
        found |= new
        left += new
    return found


def main():
    calls = calls_between_rooms(Path(sys.argv[1]).resolve())
    reach = {room: reachable(calls, room) for pair in calls for room in pair}
    closing = [(of, to) for of, to in calls if of in reach[to]]
    for of, to in sorted(closing, key=lambda pair: len(calls[pair])):
        names = sorted(calls[of, to])
        names = subprocess.run(["c++filt", *names[:3]], capture_output=True, text=True).stdout.splitlines()
        print(f"{of} -> {to}, part of a circle: {', '.join(names)}")
    print(f"{len(reach) - len({of for of, _ in closing})} passed, {len({of for of, _ in closing})} failed")
    return 1 if closing else 0


if __name__ == "__main__":
    sys.exit(main())
