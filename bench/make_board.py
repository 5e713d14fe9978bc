#!/usr/bin/env python3
"""Makes a design to try the router on: make_board.py KIND OUT.rif [--seed N] [--blocks N]

Parts stand in blocks as a person would place them: an integrated circuit, its capacitors and pull-ups beside
their pins, connectors at the edges. Most nets join facing pins of neighbours, some run across the board. The
seed changes parts, angles and nets, --blocks the size. The same words give the same file.
"""
import argparse
import cmath
import math
import random

from board_parts import MIL, MM, PACKAGES, PADS, QUARTER, Part, box, circle, edges, seen_through_board

# Layers are named as in a design file: X, Y along which tracks run, U any way, P a power plane. track and power
# are widths and gap the spacing, like grid and via in `unit`. What a trait means is said where has() asks for it.
KINDS = {
    'lamp': dict(layers='U', blocks=3, parts=['so8', 'tab'], unit=MM, track=0.4, power=0.8, gap=0.3, grid=0.1,
                 via=1.0, traits='sparse'),
    'relay': dict(layers='XY', blocks=6, parts=['dip14', 'dip8', 'tab'], unit=MIL, track=12, power=40, gap=10,
                  grid=25, via=50, traits='notch areas on-grid'),
    'sensor': dict(layers='XY', blocks=4, parts=['so8', 'quad32', 'tab'], unit=MM, track=0.2, power=0.5, gap=0.15,
                   grid=0.05, via=0.6, traits='round angles areas'),
    'drive': dict(layers='YX', blocks=9, parts=['so16', 'quad32', 'tab'], unit=MIL, track=8, power=30, gap=7,
                  grid=5, via=28, traits='notch angles copper classes routed'),
    'radio': dict(layers='XPPY', blocks=8, parts=['quad64', 'so16', 'balls64'], unit=MM, track=0.15, power=0.4,
                  gap=0.125, grid=0.025, via=0.45, traits='both-sides areas arcs routed widths'),
    'camera': dict(layers='XPYXPY', blocks=9, parts=['balls100', 'so16', 'quad64'], unit=MM, track=0.1, power=0.25,
                   gap=0.1, grid=0.01, via=0.45, traits='both-sides blind classes ordered'),
    'line-card': dict(layers='YPXYPX', blocks=16, parts=['quad64', 'so16', 'dip14', 'quad100'], unit=MIL, track=6,
                      power=20, gap=6, grid=1, via=24, traits='notch ordered split widths'),
    'server': dict(layers='XPYPXYPX', blocks=30, parts=['balls100', 'quad100', 'so16', 'quad64'], unit=MM, track=0.12,
                   power=0.3, gap=0.12, grid=0.05, via=0.5, traits='both-sides split listed-blind classes arcs'),
}
POWER = 'GND', 'VCC', 'VDD'


class Board:
    """Parts in their places and the nets between them."""

    def __init__(self, kind, seed, blocks):
        rules = KINDS[kind]
        self.layers, self.traits = rules['layers'], rules['traits'].split()
        self.track, self.power, self.gap, self.grid, self.via = (
            round(rules[name] * rules['unit']) for name in ('track', 'power', 'gap', 'grid', 'via'))
        self.metric = rules['unit'] == MM
        self.random = random.Random(f'{kind} {seed}')
        self.placed, self.nets, self.routes = [], {}, []
        self.place_blocks(rules['parts'], blocks or rules['blocks'])
        for part in list(self.placed):
            self.supply(part)
        self.join_neighbours()
        if not self.has('sparse'):
            self.join_across((blocks or rules['blocks']) // 2)

    def has(self, trait):
        return trait in self.traits

    # ---- placement

    def is_inside(self, point):
        if self.has('round'):
            return abs(point) < self.half.real - MM
        top = 3 if self.has('notch') else 1
        return abs(point.real) < self.half.real - MM and abs(point.imag) < self.half.imag - top * MM

    def add(self, kind, at, angle=0, side=0):
        """Places a part where it fits; gives nothing where it does not."""
        if self.has('on-grid'):
            at = complex(round(at.real / self.grid) * self.grid, round(at.imag / self.grid) * self.grid)
        part = Part(f'{kind[0].upper()}{len(self.placed) + 1}', kind, at, angle, side)
        if not all(map(self.is_inside, part.corners())):
            return None
        if any(part.overlaps(other, 0.3 * MM) for other in self.placed):
            return None
        self.placed.append(part)
        return part

    def angle(self):
        odd = self.has('angles') and self.random.random() < 0.4
        return self.random.choice([45, 315, 30, 17.5] if odd else [0, 90, 180, 270])

    def place_blocks(self, parts, count):
        kinds = [parts[i % len(parts)] for i in range(count)]
        self.random.shuffle(kinds)
        sizes = [PACKAGES[kind][0] for kind in kinds]
        largest = max(abs(size) if self.has('angles') else max(size.real, size.imag) for size in sizes)
        cell = (largest + (7 if self.has('sparse') else 5)) * MM
        columns = math.ceil(math.sqrt(count * 1.3))
        lines = math.ceil(count / columns)
        if self.has('round'):
            self.half = complex(1, 1) * (abs(complex(columns, lines)) * cell / 2 + 9 * MM)
        else:
            self.half = complex(columns * cell / 2 + 9 * MM, max(lines * cell / 2 + 4 * MM, 16 * MM))
        self.place_connectors()
        for number, kind in enumerate(kinds):
            at = complex(number % columns - (columns - 1) / 2, number // columns - (lines - 1) / 2) * cell
            at += complex(self.random.uniform(-1, 1), self.random.uniform(-1, 1)) * MM
            side = int(self.has('both-sides') and 'balls' not in kind and self.random.random() < 0.4)
            self.add(kind, at, self.angle(), side)

    def place_connectors(self):
        edge = self.half.real - (7 if self.has('round') else 5) * MM
        tall = self.half.imag > 30 * MM and not self.has('round')
        for x in -edge, edge:
            self.add('screws' if x < 0 or self.has('sparse') else 'header40' if tall else 'header10', complex(x, 0))
            if tall:
                self.add('header10', complex(x, self.half.imag - 12 * MM), 180)

    def is_free(self, place):
        return not any(part.is_near(place, 4 * MM) for part in self.placed)

    def free_place(self):
        for _ in range(200):
            x, y = self.random.uniform(-0.7, 0.7), self.random.uniform(-0.7, 0.7)
            place = complex(x * self.half.real, y * self.half.imag)
            if self.is_free(place):
                return place
        return None

    # ---- nets

    def connect(self, name, part, pin):
        self.nets.setdefault(name, []).append((part, pin))
        part.nets[pin] = name

    def supply_of(self, part):
        return 'VDD' if self.has('split') and part.at.real > 0 else 'VCC'

    def place_beside(self, part, pin, net, other_net):
        """A capacitor or resistor in front of a pin; below the board for one that stands among others."""
        outside = part.way_out(pin)
        way = outside or part.turned(1)
        side = part.side if outside or not self.has('both-sides') else 1 - part.side
        for distance in 2.2, 2.8, 3.5, 4.5:
            if outside:
                at = part.pin(pin) + way * distance * MM
                angle = math.degrees(cmath.phase(-way.conjugate() if side else way))
            else:
                at, angle = part.pin(pin) + way * (distance - 2.2) * 3 * MM, 0
            chip = self.add('chip', at, angle, side)
            if chip:
                self.connect(net, chip, 0)
                self.connect(other_net, chip, 1)
                if self.has('routed') and outside and distance < 3 and part.angle % 90 == 0:
                    self.routes.append((net, part, pin, chip, self.random.choice('FFU')))
                return

    def supply(self, part):
        is_connector = part.kind == 'screws' or part.kind.startswith('header')
        for pin in range(len(part.pins)):
            place = pin % (6 if is_connector else 10)
            if place == 2 or part.pins[pin][1] == 'bare':
                self.connect('GND', part, pin)
            elif place == 1:
                self.connect(self.supply_of(part), part, pin)
        for pin, net in list(part.nets.items()):
            if not is_connector and net != 'GND' and (part.way_out(pin) or self.random.random() < 0.5):
                self.place_beside(part, pin, net, 'GND')

    def join_neighbours(self):
        """Buses between facing pins, in an order in which few tracks cross."""
        parts = [part for part in self.placed if part.kind != 'chip']
        pairs = sorted((abs(a.at - b.at), i, j) for i, a in enumerate(parts) for j, b in enumerate(parts[:i]))
        for rank, (_, i, j) in enumerate(pairs[:len(parts) * 2]):
            a, b = parts[i], parts[j]
            count = min(len(a.free_pins()), len(b.free_pins()), max(2, min(len(a.pins), len(b.pins)) // 4))
            if self.has('sparse') or rank > len(parts):  # the farther ones
                count = min(count, 2)

            def facing(part, other):
                near = sorted(part.free_pins(), key=lambda pin: abs(part.pin(pin) - other.at))[:count]
                return sorted(near, key=lambda pin: ((part.pin(pin) - a.at) * (b.at - a.at).conjugate()).imag)
            first, second = facing(a, b), facing(b, a)
            for k in range(1, count):
                if self.random.random() < 0.1:
                    second[k - 1], second[k] = second[k], second[k - 1]
            for one, two in zip(first, second):
                name = f'{a.name}-{one + 1}'
                self.connect(name, a, one)
                self.connect(name, b, two)
                if self.random.random() < 0.12:
                    self.place_beside(a, one, name, self.supply_of(a))

    def join_across(self, count):
        parts = [part for part in self.placed if part.kind != 'chip']
        for number in range(count):
            for part in self.random.sample(parts, min(len(parts), self.random.randint(2, 5))):
                if part.free_pins():
                    self.connect(f'LONG{number}', part, self.random.choice(part.free_pins()))


def shape(outline):
    return f'{len(outline)}\n' + '\n'.join(' '.join(str(round(value)) for value in edge) for edge in outline)


class Writer:
    """Writes a board as a design file."""

    def __init__(self, board, out):
        self.board, self.out, self.last = board, out, len(board.layers)
        self.holes = []
        self.ordered = [name for name in board.nets if name.startswith('LONG') and board.has('ordered')]

    def put(self, *lines):
        print(*lines, sep='\n', file=self.out)

    def write(self):
        self.write_rules()
        self.write_outline()
        self.put('.uni', 'METRIC 1 "mm" 3' if self.board.metric else 'IMPERIAL 1000 "thou" 1')
        if self.ordered:
            self.put('.cla', '"CHAIN" -1 SPO "1"')
        if self.board.has('classes'):
            self.put(*(f'.scl\n"QUIET" "LOUD" {layer} {self.board.gap * 2}' for layer in range(1, self.last + 1)))
        for name in self.board.nets:
            self.write_net(name)
        self.write_areas()
        self.write_planes()
        self.write_library()
        self.write_parts()
        for net, part, pin, chip, fixed in self.board.routes:
            a, b = part.pin(pin), chip.pin(0)
            self.put('.rou', f'"{net}"', f'{self.last if part.side else 1} {self.board.track} {fixed} '
                     f'{a.real:.0f} {a.imag:.0f} {b.real:.0f} {b.imag:.0f}')
        self.put('.eof')

    def write_rules(self):
        board, last = self.board, self.last
        spans = ('B U Y ' if board.has('blind') else
                 f'B A 1 2 {last - 1} {last} 2 {last - 1} Y ' if board.has('listed-blind') else '')
        self.put('.rif 5', '.btp', '0 0 0 0', f'P {spans}{board.grid} {board.grid}', '.rol')
        self.put(*(f'{number} "L{number}" {letter}' for number, letter in enumerate(board.layers, 1)), '.spc')
        for rule in 'T-P T-V T-T T-C T-R V-P V-V V-C V-R P-P P-C P-R'.split():
            self.put(f'{rule} {board.gap * (2 if rule[-1] == "R" else 1)}')
        self.put('.osp', *(f'{rule} {board.gap * 3 // 2}' for rule in ('T-P', 'T-V', 'T-T')))

    def write_outline(self):
        board, half = self.board, self.board.half
        if board.has('round'):
            outline = circle(0, 2 * half.real)
        elif board.has('notch'):
            low = half.imag - 2 * MM
            notch = [complex(x * MM, y) for x, y in ((4, half.imag), (4, low), (-4, low), (-4, half.imag))]
            outline = edges([-half, half.conjugate(), half, *notch, -half.conjugate()])
        else:
            outline = box(-half, half, 3 * MM, QUARTER if board.has('arcs') else 0)
            places = [complex(x * (half.real - 4 * MM), 4 * MM - half.imag) for x in (-1, 1)]
            self.holes = [place for place in places if board.is_free(place)]
        self.put('.boa', shape(outline), *(['C'] if self.holes else []),
                 *(shape(circle(hole, 3 * MM)) for hole in self.holes))

    def write_net(self, name):
        board, is_power = self.board, name in POWER
        line = f'"{name}" U {"P" if is_power else "S"} {board.track}'
        if is_power:
            line += f' U {board.power}'
        elif board.has('widths'):  # thinner on a layer inside
            line += f' {self.last // 2} {board.track * 3 // 4}'
        line += ' V "VIA"'
        if board.has('blind') or board.has('listed-blind'):
            line += f' VE 1 2 "SMALL VIA" {self.last - 1} {self.last} "SMALL VIA"'
        if name in self.ordered:
            line += ' C "CHAIN"'
        if board.has('classes') and not is_power and name[-1] in '37':
            line += ' S "LOUD"' if name[-1] == '7' else ' S "QUIET"'
        self.put('.net', line + (' D' if name in self.ordered else ''))

    def write_areas(self):
        board, everywhere = self.board, f'1 {self.last}'
        for hole in self.holes:
            for kind in '.trn', '.vin':
                self.put(kind, everywhere, shape(circle(hole, 5 * MM)))
        if board.has('areas'):
            for kind, layers in ('.trn', '1 1'), ('.vin', everywhere), ('.trn', f'{self.last} {self.last}'):
                at = board.free_place()
                if at is not None:
                    self.put(kind, layers, shape(box(at - (2 + 2j) * MM, at + (2 + 2j) * MM, 1 * MM)))
        if board.has('copper'):  # around the large pad of a regulator
            reach = (2.5 + 2.5j) * MM
            tabs = [part for part in board.placed if part.kind == 'tab' and part.angle % 90 == 0 and 2 in part.nets]
            for part in tabs[:1]:
                self.put('.cop', f'"{part.nets[2]}"', '1', shape(box(part.pin(2) - reach, part.pin(2) + reach)))

    def write_planes(self):
        edge = self.board.half - (0.5 + 0.5j) * MM
        planes = [number for number, letter in enumerate(self.board.layers, 1) if letter == 'P']
        for count, layer in enumerate(planes):
            if count % 2 == 0:
                self.put('.pop', '"GND"', layer, shape(box(-edge, edge)))
            elif self.board.has('split'):
                self.put('.pop', '"VCC"', layer, shape(box(-edge, complex(-0.25 * MM, edge.imag))))
                self.put('.pop', '"VDD"', layer, shape(box(complex(0.25 * MM, -edge.imag), edge)))
            else:
                self.put('.pop', '"VCC"', layer, shape(box(-edge, edge)))

    def write_library(self):
        via, last = self.board.via, self.last
        vias = {'VIA': (circle(0, via), True), 'SMALL VIA': (circle(0, via * 3 // 5), True)}
        for name, (outline, through) in (vias | PADS).items():
            first, second = (f'1 {last}', f'1 {last}') if through else ('1 1', f'{last} {last}')
            self.put('.pad', f'"{name}" {via // 2 if through else 0}', first, shape(outline),
                     'S', second, shape(seen_through_board(outline)))
        kinds = {kind: PACKAGES[kind][1] for kind in sorted({part.kind for part in self.board.placed})}
        for kind, pins in kinds.items():
            places = [at * MM for at, *_ in pins]
            self.put('.sym', f'"{kind}" {len(pins)} "A"', *(f'{at.real:.0f} {at.imag:.0f}' for at in places))
        for kind, pins in kinds.items():
            self.put('.pak', f'"{kind}" "{kind}" {len(pins)} "A"', *(f'"{pad}" 15' for _, pad, _ in pins))
        self.put(*(f'.par\n"{kind}" "{kind}" 0' for kind in kinds))

    def write_parts(self):
        for part in self.board.placed:
            first_pin = ' PIN 1 PAD "square"' if part.kind.startswith('header') else ''
            self.put('.com', f'"{part.name}" "{part.kind}" "A" {part.at.real:.0f} {part.at.imag:.0f} {part.angle:g} '
                     f'{part.side}{first_pin}')
        for name, pins in self.board.nets.items():
            self.put('.con', f'"{name}"')
            for order, (part, pin) in enumerate(pins, 1):
                self.put(f'"{part.name}" {pin + 1}' + (f' O "{order}"' if name in self.ordered else ''))


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument('kind', choices=KINDS)
    parser.add_argument('out')
    parser.add_argument('--seed', type=int, default=1)
    parser.add_argument('--blocks', type=int, help='how many integrated circuits (each kind has a number of its own)')
    given = parser.parse_args()
    board = Board(given.kind, given.seed, given.blocks)
    with open(given.out, 'w', encoding='latin-1') as out:
        Writer(board, out).write()


if __name__ == '__main__':
    main()
