#!/usr/bin/python3
"""Tells in a few lines how a routing run went: summary.py STATUS_FILE"""
import re
import sys
from collections import defaultdict

MM = 0.00254                                    # lengths are in 0.0001 inch, times in tenths of a second


def read_records(path):
    """The values of each kind of record, in the order of the file."""
    records, values = defaultdict(list), []
    with open(path, encoding='latin-1') as file:
        for word in re.findall(r'"(?:\\.|[^"\\])*"|\S+', file.read()):
            if word.startswith('.'):
                values = []
                records[word].append(values)
            else:
                values.append(int(word) if word.isdigit() else word.strip('"'))
    return records


def outcome(records):
    """What the board came to: connections, errors, vias, mm and seconds. None when nothing was routed."""
    passes, smoothing, mitring = records['.mp_end'], records['.sm_end'], records['.mi_end']
    if passes:
        total = records['.mp_str'][0][3]
        _, errors, failed, *board = [end for end in passes if end[-1] == 'S'][-1]
    elif records['.sp_end']:
        total = records['.sp_str'][0][1]
        routed, *board = records['.sp_end'][0]
        errors, failed = 0, total - routed
    else:
        return None
    if smoothing:
        board = smoothing[-1][1:]
    _, vias, length = board[:3]
    if mitring:
        length = mitring[-1][0]
    tenths = sum(end[6] for end in passes) + sum(end[-1] for end in records['.sp_end'] + smoothing + mitring)
    return {'total': total, 'routed': total - failed, 'errors': errors, 'smoothed': bool(smoothing), 'vias': vias,
            'mm': length * MM, 'seconds': tenths / 10}


def summary(records):
    board = outcome(records)
    if not board:
        return 'Nothing was routed.'
    errors = f'{board["errors"]} of them too close to others' if board['errors'] else 'no new errors'
    if board['errors'] and board['smoothed']:   # which may settle them, but only the board tells
        errors += ' before smoothing'
    return (f'Connections  {board["routed"]} of {board["total"]} routed, {errors}\n'
            f'Copper       {board["vias"]} vias, {board["mm"]:.0f} mm of track\n'
            f'Time         {max(board["seconds"], 0.1):.1f} seconds')


if __name__ == '__main__':
    if len(sys.argv) != 2:
        sys.exit(__doc__)
    status = read_records(sys.argv[1])
    print(summary(status))
    for error, in status['.err']:
        print('Error       ', error)
    if status['.status'][-1:] != [['F']]:
        sys.exit('The run did not come to its end.')
