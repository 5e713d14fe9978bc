#!/usr/bin/python3
"""Tells in a few lines how a routing run went: summary.py STATUS_FILE"""
import re
import sys
from collections import defaultdict

MM = 0.00254                                    # lengths are in 0.0001 inch, times in tenths of a second


def plain(word):
    """A word of the file, without the quotes around a text and the escapes in it."""
    if not word.startswith('"'):
        return word
    return word[1:-1].encode('latin-1').decode('unicode_escape').encode('latin-1').decode(errors='replace')


def read_records(path):
    """The values of each kind of record, in the order of the file."""
    records, values = defaultdict(list), []
    with open(path, encoding='latin-1') as file:
        for word in re.findall(r'"(?:\\.|[^"\\])*"|\S+', file.read()):
            if word.startswith('.'):
                values = []
                records[word].append(values)
            else:
                values.append(int(word) if word.isdigit() else plain(word))
    return records


def connections(records):
    """How many there are, remain open and have errors. None when nothing was routed."""
    if records['.mp_end']:
        _, errors, failed, *_ = [end for end in records['.mp_end'] if end[-1] == 'S'][-1]
        return records['.mp_str'][0][3], failed, errors
    if records['.sp_end']:
        total = records['.sp_str'][0][1]
        return total, total - records['.sp_end'][0][0], 0
    return None


def copper(records):
    """Vias and length of track, of the last stage that tells them; None for what none does."""
    passes, smoothing, mitring = records['.mp_end'], records['.sm_end'], records['.mi_end']
    vias = length = None
    if passes:
        vias, length = [end for end in passes if end[-1] == 'S'][-1][4:6]
    elif records['.sp_end']:
        vias, length = records['.sp_end'][0][2:4]
    if smoothing:
        vias, length = smoothing[-1][2:4]
    if mitring:
        length = mitring[-1][0]
    return vias, length


def summary(records):
    lines = []
    if connections(records):
        total, failed, errors = connections(records)
        text = f'{errors} of them too close to others' if errors else 'no new errors'
        if errors and records['.sm_end']:       # which may settle them, but only the board tells
            text += ' before smoothing'
        lines.append(f'Connections  {total - failed} of {total} routed, {text}')
    if records['.mr_end']:
        possible, routed, _ = records['.mr_end'][-1]
        lines.append(f'Memory       {routed} of {possible} connections routed')
    vias, length = copper(records)
    if length is not None:
        vias = f'{vias} vias, ' if vias is not None else ''
        lines.append(f'Copper       {vias}{length * MM:.0f} mm of track')
    if not lines:
        return 'Nothing was routed, smoothed or mitred.'
    tenths = sum(end[6] for end in records['.mp_end'])
    tenths += sum(end[-1] for kind in ('.sp_end', '.sm_end', '.mi_end', '.mr_end') for end in records[kind])
    lines.append(f'Time         {max(tenths / 10, 0.1):.1f} seconds')
    return '\n'.join(lines)


if __name__ == '__main__':
    if len(sys.argv) != 2:
        sys.exit(__doc__)
    status = read_records(sys.argv[1])
    print(summary(status))
    for error, in status['.err']:
        print('Error       ', error)
    if status['.status'][-1:] != [['F']]:
        sys.exit('The run did not come to its end.')
