#!/usr/bin/env python3
"""Fails on an #include that climbs: a room may include itself, the rooms it stands on, and what those stand on.

The rooms and programs are read from src/CMakeLists.txt, which states them once.
"""
import pathlib
import re
import sys


def read_floors(cmake_file):
    """For each room or program, the set of rooms that it may include."""
    allowed = {}
    for kind, words in re.findall(r"^(room|program)\(([^)]*)\)", cmake_file.read_text(), re.MULTILINE):
        name, *below = words.split()
        allowed[name] = {name}.union(*(allowed[room] for room in below))
    return allowed


def climbing_includes(source_dir, allowed):
    for path in sorted(source_dir.rglob("*")):
        if path.suffix not in (".h", ".cpp"):
            continue
        room = path.relative_to(source_dir).parts[0]
        for number, line in enumerate(path.read_text().splitlines(), 1):
            include = re.match(r'\s*#\s*include\s*"([^"]*)"', line)
            if include and include[1].split("/")[0] not in allowed.get(room, ()):
                yield f"{path}:{number}: {room} must not include {include[1]}"


def main():
    source_dir = pathlib.Path(sys.argv[1])
    allowed = read_floors(source_dir / "CMakeLists.txt")
    if "runtime" not in allowed:
        sys.exit("No rooms found in src/CMakeLists.txt")
    complaints = list(climbing_includes(source_dir, allowed))
    sys.exit("\n".join(complaints) or 0)


if __name__ == "__main__":
    main()
