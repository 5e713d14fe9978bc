#!/usr/bin/python3
"""Draws a design with its routing: draw.py DESIGN.rif OUT.svg

Any browser shows the picture, and names the net or pin under the mouse.
"""
import math
import re
import sys
from collections import defaultdict
from html import escape

MM = 100_000                                    # lengths are integers of 10 nm
CIRCLE = 32766                                  # an edge's bulge is its share of a full circle
LAYERS = ['#d9534f', '#4a90d9', '#5cb85c', '#b06fd0', '#f0a030', '#30b0b8']
THROUGH, VIA, BOARD, KEEP_OUT = '#d8b45a', '#eeeeee', '#12352b', '#7fa89b'


def sections(path):
    """keyword -> the tokens of each of its sections; quoted texts keep their opening quote."""
    found = defaultdict(list)
    with open(path, encoding='latin-1') as file:
        for token in re.findall(r'"(?:\\.|[^"\\])*"|\S+', file.read()):
            if re.fullmatch(r'\.[a-z]+', token):
                found[token].append([])
                section = found[token][-1]
            else:
                is_number = re.fullmatch(r'-?\d+', token)
                section.append(int(token) if is_number else token[:-1] if token[0] == '"' else token)
    return found


def is_text(tokens, at):
    return at < len(tokens) and str(tokens[at]).startswith('"')


def shapes(tokens, at):
    """Outlines from `at` on, each a list of edges, and where they end."""
    found = []
    while at < len(tokens) and isinstance(tokens[at], int):
        end = at + 1 + 5 * tokens[at]
        found.append([tokens[i:i + 5] for i in range(at + 1, end, 5)])
        at = end
    return found, at


def outlines(tokens, at):
    """Outlines with the cut-outs behind them."""
    found, at = shapes(tokens, at)
    return found + (shapes(tokens, at + 1)[0] if tokens[at:at + 1] == ['C'] else [])


def number(value):
    return f'{value / MM:.3f}'.rstrip('0').rstrip('.')


def lighter(colour):
    return '#' + ''.join(f'{(int(colour[i:i + 2], 16) + 255) // 2:02x}' for i in (1, 3, 5))


def path_to(x1, y1, x2, y2, bulge=0):
    """SVG path from the edge's start, where the pen is, to its end."""
    if not bulge:
        return f'L{number(x2)} {number(y2)}'
    turn = int(bulge > 0)
    if abs(bulge) >= CIRCLE:
        radius = number(math.dist((x1, y1), (x2, y2)) / 2)
        half = f'A{radius} {radius} 0 0 {turn} '
        return f'{half}{number(x2)} {number(y2)}{half}{number(x1)} {number(y1)}'
    radius = number(math.dist((x1, y1), (x2, y2)) / 2 / math.sin(math.pi * abs(bulge) / CIRCLE))
    return f'A{radius} {radius} 0 {int(abs(bulge) > CIRCLE / 2)} {turn} {number(x2)} {number(y2)}'


def outline_path(found):
    return ''.join(f'M{number(edges[0][0])} {number(edges[0][1])}' + ''.join(path_to(*edge) for edge in edges) + 'Z'
                   for edges in found if edges)


def pad_definitions(design):
    """name -> for both sides of the board a list of (first layer, last layer, edges)."""
    pads = {}
    for name, _, *tokens in design['.pad']:
        pads[name], side, at = ([], []), 0, 0
        while at < len(tokens):
            if tokens[at] == 'S':
                side, at = 1, at + 1
                continue
            end = at + 3 + 5 * tokens[at + 2]
            pads[name][side].append((*tokens[at:at + 2], [tokens[i:i + 5] for i in range(at + 3, end, 5)]))
            at = end
    return pads


def pin_positions(design):
    """(symbol, alternate) -> the place of each pin."""
    places = {}
    for name, count, *tokens in design['.sym']:
        at = 0
        while at < len(tokens):
            if is_text(tokens, at):
                places[name, tokens[at]] = [tokens[i:i + 2] for i in range(at + 1, at + 1 + 2 * count, 2)]
                at += 2 * count
            at += 1
    return places


def pin_pads(design):
    """(package, alternate) -> the pad of each pin."""
    pads = {}
    for name, _, count, *tokens in design['.pak']:
        texts = [token for token in tokens if str(token).startswith('"')]
        for at in range(0, len(texts), count + 1):
            pads[name, texts[at]] = texts[at + 1:at + 1 + count]
    return pads


def turned(x, y, degrees):
    angle = math.radians(degrees)
    return x * math.cos(angle) - y * math.sin(angle), x * math.sin(angle) + y * math.cos(angle)


def pins(design):
    """(name, net, x, y, degrees, mirrored, edges, first layer, last layer) of all pads of components."""
    net_of = {(con[i], con[i + 1]): con[0][1:] for con in design['.con'] for i in range(1, len(con) - 1)
              if is_text(con, i)}
    definitions, places, pads = pad_definitions(design), pin_positions(design), pin_pads(design)
    packages, parts = {pak[0]: pak for pak in design['.pak']}, {par[0]: par for par in design['.par']}
    for name, part, alternate, x, y, degrees, side, *rest in design['.com']:
        package = packages[parts[part][1]]
        second = bool(side) and 'N' not in package[3:4]
        moved = second and 'N' not in parts[part][3:4]            # its pins change places from left to right
        angle = -float(degrees) if moved else float(degrees)
        own = {rest[i - 1]: rest[i + 1] for i, word in enumerate(rest) if word == 'PAD'}
        for pin, (place, pad) in enumerate(zip(places[package[1], alternate], pads[package[0], alternate]), 1):
            dx, dy = turned(*place, float(degrees))
            for first, last, edges in definitions.get(own.get(pin, pad), ([], []))[second]:
                yield (f'{name[1:]}.{pin}', net_of.get((name, pin), 'not connected'), x + (-dx if moved else dx),
                       y + dy, angle, second and not moved, edges, first, last)


def track_paths(design):
    """(layer, net, width) -> SVG path of all such tracks."""
    paths = defaultdict(str)
    for net, *tokens in design['.rou']:
        at = 0
        while at < len(tokens):
            layer, width = tokens[at:at + 2]
            at += 4 if tokens[at + 3] == 'E' else 3               # behind the fix letter and the error mark
            edge, at = tokens[at:at + 4], at + 4
            if tokens[at:at + 1] == ['A']:
                edge, at = edge + [tokens[at + 1]], at + 2
            paths[layer, net, width] += f'M{number(edge[0])} {number(edge[1])}{path_to(*edge)}'
    return sorted(paths.items())


def filled(edges, colour, place, title):
    return (f'<path d="{outline_path([edges])}" fill="{colour}" transform="{place}">'
            f'<title>{escape(title)}</title></path>')


def copper(design):
    """From the lowest layer up; vias last."""
    table = design['.rol'][0]
    layers = sorted(token for i, token in enumerate(table) if isinstance(token, int) and table[i - 1] != 'S')
    tracks, pads, definitions = track_paths(design), list(pins(design)), pad_definitions(design)
    for i, layer in reversed(list(enumerate(layers))):
        colour = LAYERS[i % len(LAYERS)]
        for (on, net, width), path in tracks:
            if on == layer:
                yield (f'<path d="{path}" stroke="{colour}" stroke-width="{number(width)}">'
                       f'<title>{escape(net[1:])}</title></path>')
        for name, net, x, y, degrees, mirrored, edges, first, last in pads:
            if first == layer:
                place = (f'translate({number(x)} {number(y)})' + (f'rotate({degrees:g})' if degrees else '')
                         + ('scale(-1 1)' if mirrored else ''))
                yield filled(edges, lighter(colour) if first == last else THROUGH, place, f'{name}: {net}')
    for net, pad, x, y, *_ in design['.via']:
        for _, _, edges in definitions[pad][0][:1]:
            yield filled(edges, VIA, f'translate({number(x)} {number(y)})', net[1:])


def draw(design):
    board = [edges for tokens in design['.boa'] for edges in outlines(tokens, 0)]
    corners = [(x, y) for edges in board for edge in edges for x, y in (edge[:2], edge[2:4])]
    corners += [(com[3], com[4]) for com in design['.com']]
    left, right = min(x for x, _ in corners), max(x for x, _ in corners)
    bottom, top = min(y for _, y in corners), max(y for _, y in corners)
    margin = MM
    view = [left - margin, -top - margin, right - left + 2 * margin, top - bottom + 2 * margin]
    yield (f'<svg xmlns="http://www.w3.org/2000/svg" viewBox="{" ".join(map(number, view))}" width="1000">\n'
           '<g transform="scale(1 -1)" fill="none" stroke-linecap="round" stroke-linejoin="round">')
    yield f'<path d="{outline_path(board)}" fill="{BOARD}" fill-rule="evenodd"/>'
    for tokens in design['.trn'] + design['.vin']:
        area = outline_path(outlines(tokens, 3 if is_text(tokens, 0) else 2))
        yield f'<path d="{area}" stroke="{KEEP_OUT}" stroke-width=".1" stroke-dasharray=".5"/>'
    yield from copper(design)
    yield ('</g>\n<g font-family="sans-serif" font-size="1" text-anchor="middle" fill="#fff" '
           f'stroke="{BOARD}" stroke-width=".3" paint-order="stroke">')
    for name, _, _, x, y, *_ in design['.com']:
        yield f'<text x="{number(x)}" y="{number(-y + 0.35 * MM)}">{escape(name[1:])}</text>'
    yield '</g>\n</svg>'


if __name__ == '__main__':
    if len(sys.argv) != 3:
        sys.exit(__doc__)
    picture = '\n'.join(draw(sections(sys.argv[1])))
    with open(sys.argv[2], 'w', encoding='utf-8') as out:
        out.write(picture + '\n')
