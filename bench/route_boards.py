#!/usr/bin/python3
"""Routes every design (.rif) of a folder, once in a single pass (job F) and once in several (job M), and prints
what came out: route_boards.py KAVIT FOLDER [--keep FOLDER]

Errors are connections that were made too close to something else. Seconds are of the whole process, files
included; memory is its peak.
"""
import argparse
import re
import subprocess
import sys
import tempfile
import time
from pathlib import Path

sys.path.insert(0, str(Path(__file__).resolve().parent.parent / 'examples'))
from summary import MM, connections, copper, read_records  # noqa: E402

JOBS = {'F': 'F 5', 'M': 'M 10 10 4'}
HEADER = f'{"board":20} job  connections  completed  errors  vias  length mm  seconds  memory MB'


def run(command):
    """Exit status, seconds and peak memory in MB.

    The peak is watched while the process runs: what the system tells afterwards is never below the memory of
    this script, from which the process was started. 0 when the run was over too soon to be seen."""
    start, peak = time.monotonic(), 0
    process = subprocess.Popen(command)
    while process.poll() is None:
        found = re.search(r'VmHWM:\s*(\d+)', Path(f'/proc/{process.pid}/status').read_text())
        peak = int(found[1]) / 1024 if found else peak
        time.sleep(0.002)
    return process.returncode, time.monotonic() - start, peak


def route(kavit, design, job, folder):
    """Routes a design and prints its line. Gives the numbers of the line, nothing when the run failed."""
    control, result, status = (folder / f'{design.stem}-{job}.{kind}' for kind in ('rcf', 'rif', 'sta'))
    control.write_text(f'.rcf 2\n.job {JOBS[job]}\n.lay 0\n.sig "*"\n.eof\n')
    status.unlink(missing_ok=True)
    code, seconds, memory = run([kavit, '-rcf', *map(str, (control, design, result, status))])
    records = read_records(status) if status.exists() else {}
    name = f'{design.stem[:20]:20}  {job} '
    if code or records.get('.status', [])[-1:] != [['F']]:
        reasons = [str(error[0]) for error in records.get('.err', [])]
        print(f'{name}  failed with status {code}. {" ".join(reasons)}', flush=True)
        return None
    total, failed, errors = connections(records) or (0, 0, 0)
    vias, length = copper(records)
    numbers = [total, total - failed, errors, vias or 0, (length or 0) * MM, seconds, memory]
    print(name + line(numbers), flush=True)
    return numbers


def line(numbers):
    *others, memory = numbers
    return '{:13}{:11}{:8}{:6}{:11.0f}{:9.2f}'.format(*others) + f'{f"{memory:.0f}" if memory else "?":>11}'


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument('kavit')
    parser.add_argument('folder', type=Path)
    parser.add_argument('--keep', type=Path, metavar='FOLDER', help='where the results stay')
    given = parser.parse_args()
    designs = sorted(given.folder.glob('*.rif'))
    if not designs:
        sys.exit(f'There is no design (.rif) in {given.folder}.')

    lines = {job: [] for job in JOBS}
    with tempfile.TemporaryDirectory() as scratch:
        results = given.keep or Path(scratch)
        results.mkdir(parents=True, exist_ok=True)
        print(HEADER)
        for design in designs:
            for job in JOBS:
                lines[job].append(route(given.kavit, design, job, results))
    for job, found in lines.items():
        done = [numbers for numbers in found if numbers]
        if done:
            *sums, memory = zip(*done)
            print(f'{"all":20}  {job} ' + line([*map(sum, sums), max(memory)]))
    sys.exit(any(numbers is None for found in lines.values() for numbers in found))


if __name__ == '__main__':
    main()
