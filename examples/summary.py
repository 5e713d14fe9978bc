#!/usr/bin/python3
"""Tells in a few lines how a routing run went: summary.py STATUS_FILE"""
import re
import sys
from collections import defaultdict

MM = 0.00254                                    # lengths are in 0.0001 inch, times in tenths of a second


def read_records(path):
    """The values of each kind of record, in the order of the file."""
    records, values = defaultdict(list), []
    with open(path, encoding='utf-8') as file:
        for word in re.findall(r'"(?:\\.|[^"\\])*"|\S+', file.read()):
            if word.startswith('.'):
                values = []
                records[word].append(values)
            else:
                values.append(int(word) if word.isdigit() else word.strip('"'))
    return records


def summary(records):
    passes, smoothing = records['.mp_end'], records['.sm_end']
    time = sum(end[-1] for end in records['.sp_end'] + smoothing) + sum(end[6] for end in passes)
    if passes:
        total = records['.mp_str'][0][3]
        _, errors, failed, *board = [end for end in passes if end[-1] == 'S'][-1]
        routed = total - errors - failed
    elif records['.sp_end']:
        total = records['.sp_str'][0][1]
        routed, *board = records['.sp_end'][0]
        errors, failed = 0, total - routed
    else:
        return 'Nothing was left to route.'
    if smoothing:
        board = smoothing[-1][1:]
    tracks, vias, length = board[:3]
    trouble = f', {errors} too close to others, {failed} without a way' if routed < total else ''
    duration = f', routed in {time / 10:.1f} seconds' if time else ''
    return (f'{routed} of {total} connections are routed{trouble}.\n'
            f'{tracks} tracks, {vias} vias, {length * MM:.0f} mm{duration}.')


if __name__ == '__main__':
    status = read_records(sys.argv[1])
    print(summary(status))
    for error, in status['.err']:
        print('Error:', error)
