#!/usr/bin/env python3
"""Fails on an #include that climbs: a room may include itself, the rooms it stands on, and what those stand on.
Where a room has storeys, its files include those of their own storey and of the lower ones.

Rooms, programs and storeys are read from src/CMakeLists.txt, which states them once.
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


def read_storeys(cmake_file):
    """For each room that has them, its folders from the lowest up."""
    stated = re.findall(r"^storeys\((\w+) ([^)]*)\)", cmake_file.read_text(), re.MULTILINE)
    return {room: folders.split() for room, folders in stated}


def height(parts, folders):
    """Of a file in its room, given as the parts of its path. What lies in none of the folders stands on top."""
    return folders.index(parts[1]) if parts[1] in folders else len(folders) - 1


def climbing_includes(source_dir, allowed, storeys):
    for path in sorted(source_dir.rglob("*")):
        if path.suffix not in (".h", ".cpp"):
            continue
        place = path.relative_to(source_dir).parts
        room = place[0]
        for number, line in enumerate(path.read_text().splitlines(), 1):
            include = re.match(r'\s*#\s*include\s*"([^"]*)"', line)
            if not include:
                continue
            included = include[1].split("/")
            if included[0] not in allowed.get(room, ()):
                yield f"{path}:{number}: {room} must not include {include[1]}"
            elif included[0] == room in storeys and height(included, storeys[room]) > height(place, storeys[room]):
                yield f"{path}:{number}: {room}/{place[1]} must not include {include[1]}"


def main():
    source_dir = pathlib.Path(sys.argv[1])
    cmake_file = source_dir / "CMakeLists.txt"
    allowed = read_floors(cmake_file)
    if "runtime" not in allowed:
        sys.exit("No rooms found in src/CMakeLists.txt")
    complaints = list(climbing_includes(source_dir, allowed, read_storeys(cmake_file)))
    sys.exit("\n".join(complaints) or 0)


if __name__ == "__main__":
    main()
