#!/usr/bin/env python3
"""Makes a larger design by laying copies of a board side by side: repeat_board.py BOARD.rif COLUMNS ROWS OUT.rif

Every copy has components and nets of its own, except for the nets named with --join, which run through all of
them. Tracks and vias are copied too. For measuring how the time of router and editor grows with a design.
"""
import argparse
import re

TOKEN = re.compile(r'"(?:\\.|[^"\\])*"|\S+')


def sections(path):
    """(keyword, tokens) of each section, in file order."""
    found = []
    for token in TOKEN.findall(open(path, encoding='latin-1').read()):
        if token.startswith('.') and token[1:].isalpha():
            found.append((token, []))
        else:
            found[-1][1].append(token)
    return found


def write_section(out, keyword, tokens):
    lines = [tokens[i:i + 20] for i in range(0, len(tokens), 20)]  # a reader takes lines of 1000 characters
    out.write('\n'.join([keyword] + [' '.join(line) for line in lines]) + '\n')


def outline_box(tokens):
    numbers = [int(t) for t in tokens if t.lstrip('-').isdigit()]
    edges = [numbers[i:i + 5] for i in range(1, 1 + 5 * numbers[0], 5)]
    xs, ys = [e[0] for e in edges] + [e[2] for e in edges], [e[1] for e in edges] + [e[3] for e in edges]
    return min(xs), min(ys), max(xs), max(ys)


def moved(tokens, places, copy):
    """The tokens, with the points that begin at these places moved to the copy."""
    tokens = list(tokens)
    for i in places:
        tokens[i:i + 2] = str(int(tokens[i]) + copy[1]), str(int(tokens[i + 1]) + copy[2])
    return tokens


def track_points(tokens):
    """Both ends of a track follow its letters; only an A has a bulge behind it instead."""
    return [i + step for i, token in enumerate(tokens)
            if token.isalpha() and token != 'A' and not tokens[i + 1].isalpha() for step in (1, 3)]


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument('board')
    parser.add_argument('columns', type=int)
    parser.add_argument('rows', type=int)
    parser.add_argument('out')
    parser.add_argument('--join', nargs='*', default=[], metavar='NET')
    arguments = parser.parse_args()

    parts = sections(arguments.board)
    left, bottom, right, top = outline_box(next(t for k, t in parts if k == '.boa'))
    copies = [(f'{column}.{row}', column * (right - left), row * (top - bottom))
              for row in range(arguments.rows) for column in range(arguments.columns)]
    joined = {f'"{name}"' for name in arguments.join}

    def renamed(name, copy):
        return name if name in joined else f'"{copy[0]}/{name[1:]}'

    with open(arguments.out, 'w', encoding='latin-1') as out:
        for keyword, tokens in parts:
            if keyword == '.boa':
                x, y = left + arguments.columns * (right - left), bottom + arguments.rows * (top - bottom)
                corners = [(left, bottom), (x, bottom), (x, y), (left, y), (left, bottom)]
                write_section(out, keyword, ['4'] + [f'{a} {b} {c} {d} 0' for (a, b), (c, d) in zip(corners, corners[1:])])
            elif keyword == '.net':
                for copy in copies if tokens[0] not in joined else copies[:1]:
                    write_section(out, keyword, [renamed(tokens[0], copy)] + tokens[1:])
            elif keyword in ('.com', '.via', '.rou'):
                places = {'.com': [3], '.via': [2]}.get(keyword) or track_points(tokens)
                for copy in copies:
                    write_section(out, keyword, [renamed(tokens[0], copy)] + moved(tokens, places, copy)[1:])
            elif keyword == '.con':
                for copy in copies:
                    nodes = [renamed(t, copy) if t.startswith('"') else t for t in tokens[1:]]
                    write_section(out, keyword, [renamed(tokens[0], copy)] + nodes)
            else:
                write_section(out, keyword, tokens)


if __name__ == '__main__':
    main()
