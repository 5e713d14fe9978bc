#!/usr/bin/env python3
"""Makes variants of an unrouted board: vary_board.py BOARD.rif COUNT FOLDER [--wider FACTOR] [--angle DEGREES]

A variant is the same task, turned by quarters, shifted against the grid and with its nets in another order. What
the router makes of one board is much a matter of luck; sums over variants tell whether a change is a gain.
Wider tracks make a board harder, up to impossible, and so does an odd angle for all of it.
"""
import argparse
import cmath
import math
import random
import sys
from pathlib import Path

from repeat_board import sections, write_section

PLACED = '.rar', '.pro', '.txt', '.cop', '.via', '.bpd', '.rou'
AREAS = {'.boa': 0, '.trn': 2, '.vin': 2, '.pop': 2}  # what stands before their outlines: net or layers


class Variant:
    def __init__(self, number, wider, angle):
        self.random = random.Random(number)
        self.quarters, self.wider = number % 4, wider
        self.angle = 90 * self.quarters + angle
        self.shift = [self.random.randrange(0, 100_000, 100) if number else 0 for _ in 'xy']

    def point(self, x, y):
        at = complex(int(x), int(y)) * cmath.rect(1, math.radians(self.angle)) + complex(*self.shift)
        return [str(round(at.real)), str(round(at.imag))]

    def outline(self, tokens):
        moved, at = [], 0
        while at < len(tokens):
            moved.append(tokens[at])
            edges = 0 if tokens[at] == 'C' else int(tokens[at])
            for first in range(at + 1, at + 1 + 5 * edges, 5):
                x1, y1, x2, y2, bulge = tokens[first:first + 5]
                moved += self.point(x1, y1) + self.point(x2, y2) + [bulge]
            at += 1 + 5 * edges
        return moved

    def component(self, tokens):
        turn = self.angle * (-1 if tokens[6] == '1' else 1)  # the second side is seen through the board
        return tokens[:3] + self.point(*tokens[3:5]) + [f'{(float(tokens[5]) + turn) % 360:g}'] + tokens[6:]

    def section(self, keyword, tokens):
        if keyword in AREAS:
            start = AREAS[keyword]
            return tokens[:start] + self.outline(tokens[start:])
        if keyword == '.com':
            return self.component(tokens)
        if keyword == '.rol' and self.quarters % 2:
            return [{'X': 'Y', 'Y': 'X'}.get(token, token) for token in tokens]
        if keyword == '.net':
            return tokens[:3] + [str(round(int(tokens[3]) * self.wider))] + tokens[4:]
        return tokens

    def write(self, board, path):
        nets = [tokens for keyword, tokens in board if keyword == '.net']
        if self.shift != [0, 0]:
            self.random.shuffle(nets)
        with open(path, 'w', encoding='latin-1') as out:
            for keyword, tokens in board:
                write_section(out, keyword, self.section(keyword, nets.pop(0) if keyword == '.net' else tokens))


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument('board', type=Path)
    parser.add_argument('count', type=int)
    parser.add_argument('folder', type=Path)
    parser.add_argument('--wider', type=float, default=1, metavar='FACTOR')
    parser.add_argument('--angle', type=int, default=0, metavar='DEGREES')
    given = parser.parse_args()
    board = sections(given.board)
    if any(keyword in PLACED for keyword, _ in board):
        sys.exit(f'{given.board} has texts or routing, which are not turned.')
    given.folder.mkdir(parents=True, exist_ok=True)
    for number in range(given.count):
        Variant(number, given.wider, given.angle).write(board, given.folder / f'{given.board.stem}-{number}.rif')


if __name__ == '__main__':
    main()
