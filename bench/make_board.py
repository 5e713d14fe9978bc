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

MM, MIL = 100_000, 2_540  # in units of 10 nm
CIRCLE, HALF, QUARTER = 32766, 16383, 8191

# Layers are named as in a design file: X, Y along which tracks run, U any way, P a power plane.
# track, power and gap are widths and the spacing, in `unit`; `traits` are explained where they are asked for.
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


def edges(points, bulges=()):
    return [(a.real, a.imag, b.real, b.imag, bulge) for a, b, bulge in
            zip(points, points[1:] + points[:1], list(bulges) or [0] * len(points))]


def circle(centre, diameter):
    return [(centre.real - diameter / 2, centre.imag, centre.real + diameter / 2, centre.imag, CIRCLE)]


def box(low, high, corner=0, bulge=0):
    """A rectangle, its corners cut or rounded."""
    if not corner:
        return edges([low, complex(high.real, low.imag), high, complex(low.real, high.imag)])
    centre, half = (low + high) / 2, (high - low) / 2
    points = []
    for x, y in (1, -1), (1, 1), (-1, 1), (-1, -1):
        cut = [complex(x * (half.real - corner), y * half.imag), complex(x * half.real, y * (half.imag - corner))]
        points += [centre + point for point in (cut if x * y < 0 else cut[::-1])]
    return edges(points, [bulge, 0] * 4)


def shape(text_edges):
    return f'{len(text_edges)}\n' + '\n'.join(' '.join(str(round(v)) for v in edge) for edge in text_edges)


# ---- the library: a pad is (outline, runs through the board), a footprint a size and pins (place, pad, way out)

def make_pads():
    def plain(width, height):
        return box(-complex(width, height) * MM / 2, complex(width, height) * MM / 2)

    def oval(width, height):
        half, radius = complex(width, height) * MM / 2, height * MM / 2
        return edges([complex(radius - half.real, -radius), complex(half.real - radius, -radius),
                      complex(half.real - radius, radius), complex(radius - half.real, radius)], [0, HALF, 0, HALF])
    tab = [x + 1j * y for x, y in ((-3, -2.5), (3, -2.5), (3, 1), (1.5, 1), (1.5, 2.5), (-1.5, 2.5), (-1.5, 1), (-3, 1))]
    return {'chip': (plain(0.8, 0.9), False), 'lead': (plain(1.5, 0.6), False), 'fine': (oval(1.2, 0.28), False),
            'ball': (circle(0, 0.35 * MM), False), 'tab': (edges([point * MM for point in tab]), False),
            'hole': (circle(0, 1.6 * MM), True), 'square': (plain(1.6, 1.6), True), 'long hole': (oval(2.2, 1.4), True),
            'eight': (box(-(1 + 1j) * MM, (1 + 1j) * MM, 0.6 * MM), True), 'bare': (plain(4, 4), False)}


def make_footprints():
    def rows(count, pitch, distance, pad, size):
        half = count // 2
        return size, [(complex(-distance / 2, (half - 1) / 2 * pitch - i * pitch), pad, -1) for i in range(half)] + \
            [(complex(distance / 2, i * pitch - (half - 1) / 2 * pitch), pad, 1) for i in range(half)]

    def quad(count, pitch):
        side = count // 4
        reach = (side + 1) * pitch / 2 + 1.2
        pins = [(turn * complex(-reach, (side - 1) / 2 * pitch - i * pitch), 'fine' if turn.imag == 0 else 'fine 90', -turn)
                for turn in (1 + 0j, 1j, -1 + 0j, -1j) for i in range(side)]
        return complex(2 * reach + 1.4, 2 * reach + 1.4), pins + [(0j, 'bare', 0)] * (count == 32)

    def balls(side, pitch):
        places = [complex(x, y) - complex(side - 1, side - 1) / 2 for y in range(side) for x in range(side)]
        return complex(side, side) * pitch + 1 + 1j, [(place * pitch, 'ball', 0) for place in places]

    def header(count):
        return complex(5.4, count / 2 * 2.54), [(complex(x, (i - count / 4 + 0.5) * 2.54), 'hole', 1) for i in range(count // 2)
                                                for x in (-1.27, 1.27)]
    tab = 9 + 9j, [(-2.3 - 3.6j, 'lead 90', -1j), (2.3 - 3.6j, 'lead 90', -1j), (1.5j, 'tab', 1j)]
    return {'chip': (2.9 + 1.3j, [(-0.8 + 0j, 'chip', -1), (0.8 + 0j, 'chip', 1)]), 'tab': tab,
            'so8': rows(8, 1.27, 5.4, 'lead', 7.4 + 5.4j), 'so16': rows(16, 1.27, 5.4, 'lead', 7.4 + 10.4j),
            'dip8': rows(8, 2.54, 7.62, 'long hole', 10.4 + 10.4j), 'dip14': rows(14, 2.54, 7.62, 'long hole', 10.4 + 18j),
            'quad32': quad(32, 0.8), 'quad64': quad(64, 0.5), 'quad100': quad(100, 0.5), 'balls64': balls(8, 0.8),
            'balls100': balls(10, 1.0), 'screws': (6 + 17j, [(complex(0, y), 'eight', 1) for y in (-5, 0, 5)]),
            'header10': header(10), 'header40': header(40)}


PADS, FOOTPRINTS = make_pads(), make_footprints()


class Part:
    def __init__(self, name, kind, at, angle, side):
        self.name, self.kind, self.angle, self.side = name, kind, angle % 360, side
        self.at = complex(round(at.real), round(at.imag))
        self.size, self.pins = FOOTPRINTS[kind]
        self.nets = {}  # of the pins that have one
        self.through = PADS[self.pins[0][1].removesuffix(' 90')][1]

    def turned(self, offset):
        offset *= cmath.rect(1, math.radians(self.angle))
        return -offset.conjugate() if self.side else offset

    def pin(self, number):
        return self.at + self.turned(self.pins[number][0] * MM)

    def corners(self):
        return [self.at + self.turned(complex(x * self.size.real, y * self.size.imag) * MM / 2)
                for x, y in ((-1, -1), (1, -1), (1, 1), (-1, 1))]

    def free_pins(self):
        return [number for number in range(len(self.pins)) if number not in self.nets]

    def overlaps(self, other, room):
        """Whether two turned rectangles with `room` between them meet: no side of either parts them."""
        if self.side != other.side and not self.through and not other.through:
            return False
        if abs(self.at - other.at) > (abs(self.size) + abs(other.size)) / 2 * MM + room:
            return False
        corners = self.corners(), other.corners()
        for part in self, other:
            for axis in part.turned(1), part.turned(1j):
                first, second = ([(corner * axis.conjugate()).real for corner in own] for own in corners)
                if max(first) + room <= min(second) or max(second) + room <= min(first):
                    return False
        return True


class Board:
    def __init__(self, kind, seed, blocks):
        self.__dict__.update(KINDS[kind])
        self.random = random.Random(f'{kind} {seed}')
        self.blocks = blocks or self.blocks
        self.traits = self.traits.split()
        self.track, self.power, self.gap, self.grid, self.via = (
            round(value * self.unit) for value in (self.track, self.power, self.gap, self.grid, self.via))
        self.placed, self.nets, self.routes = [], {}, []
        self.place_blocks()
        for part in list(self.placed):
            self.supply(part)
        self.join_neighbours()
        self.join_across()

    def has(self, trait):
        return trait in self.traits

    # ---- placement

    def is_inside(self, point):
        if self.has('round'):
            return abs(point) < self.half.real - MM
        return abs(point.real) < self.half.real - MM and abs(point.imag) < self.half.imag - (3 if self.has('notch') else 1) * MM

    def add(self, kind, at, angle=0, side=0, room=0.3 * MM):
        """Places a part where it fits; gives nothing where it does not."""
        if self.has('on-grid'):
            at = complex(round(at.real / self.grid) * self.grid, round(at.imag / self.grid) * self.grid)
        part = Part(f'{kind[0].upper()}{len(self.placed) + 1}', kind, at, angle, side)
        if not all(map(self.is_inside, part.corners())) or any(part.overlaps(other, room) for other in self.placed):
            return None
        self.placed.append(part)
        return part

    def angle(self):
        odd = self.has('angles') and self.random.random() < 0.4
        return self.random.choice([45, 315, 30, 17.5] if odd else [0, 90, 180, 270])

    def place_blocks(self):
        kinds = [self.parts[i % len(self.parts)] for i in range(self.blocks)]
        self.random.shuffle(kinds)
        room = 7 if self.has('sparse') else 5
        cell = max(abs(FOOTPRINTS[kind][0]) if self.has('angles') else max(FOOTPRINTS[kind][0].real, FOOTPRINTS[kind][0].imag)
                   for kind in kinds) * MM + room * MM
        columns = math.ceil(math.sqrt(self.blocks * 1.3))
        lines = math.ceil(self.blocks / columns)
        self.half = complex(columns * cell / 2 + 9 * MM, max(lines * cell / 2 + 4 * MM, 16 * MM))
        if self.has('round'):
            self.half = complex(1, 1) * (abs(complex(columns, lines)) * cell / 2 + 9 * MM)
        edge = self.half.real - (7 if self.has('round') else 5) * MM
        for x in (-edge, edge):
            kind = 'screws' if x < 0 or self.has('sparse') else 'header40' if self.half.imag > 30 * MM and not self.has('round') else 'header10'
            self.add(kind, complex(x, 0), 0)
            if self.half.imag > 30 * MM and not self.has('round'):
                self.add('header10', complex(x, self.half.imag - 12 * MM), 180)
        for number, kind in enumerate(kinds):
            at = complex(number % columns - (columns - 1) / 2, number // columns - (lines - 1) / 2) * cell
            at += complex(self.random.uniform(-1, 1), self.random.uniform(-1, 1)) * MM
            side = int(self.has('both-sides') and 'balls' not in kind and self.random.random() < 0.4)
            self.add(kind, at, self.angle(), side)

    # ---- nets

    def connect(self, name, part, pin):
        self.nets.setdefault(name, []).append((part, pin))
        part.nets[pin] = name

    def supply_of(self, part):
        return 'VDD' if self.has('split') and part.at.real > 0 else 'VCC'

    def beside(self, part, pin, net, other_net):
        """A capacitor or resistor in front of a pin."""
        way = part.turned(part.pins[pin][2] or 1)
        for distance in 2.2, 2.8, 3.5, 4.5:
            at = part.pin(pin) + way * distance * MM
            angle = math.degrees(cmath.phase(way if not part.side else -way.conjugate()))
            if part.pins[pin][2] == 0:  # pins in the middle: on the other side of the board, when parts stand there
                at, angle = part.pin(pin) + way * (distance - 2.2) * MM * 3, 0
            chip = self.add('chip', at, angle, part.side if part.pins[pin][2] or not self.has('both-sides') else 1 - part.side)
            if chip:
                self.connect(net, chip, 0)
                self.connect(other_net, chip, 1)
                if self.has('routed') and distance < 3 and part.pins[pin][2] and part.angle % 90 == 0:
                    self.routes.append((net, part, pin, chip, self.random.choice('FFU')))
                return

    def supply(self, part):
        count = len(part.pins)
        step = 6 if part.kind == 'screws' or part.kind.startswith('header') else 10
        for pin in range(count):
            if pin % step in (1, 2) or pin == 32:
                self.connect('GND' if pin % step == 2 or pin == 32 else self.supply_of(part), part, pin)
        for pin, net in list(part.nets.items()):
            if step == 10 and net != 'GND' and (part.pins[pin][2] or self.random.random() < 0.5):
                self.beside(part, pin, net, 'GND')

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
                    self.beside(a, one, name, self.supply_of(a))

    def join_across(self):
        parts = [part for part in self.placed if part.kind != 'chip']
        for number in range(0 if self.has('sparse') else self.blocks // 2):
            for part in self.random.sample(parts, min(len(parts), self.random.randint(2, 5))):
                if part.free_pins():
                    self.connect(f'LONG{number}', part, self.random.choice(part.free_pins()))

    # ---- the file

    def write(self, out):
        def put(*lines):
            print(*lines, sep='\n', file=out)
        last = len(self.layers)
        ordered = [name for name in self.nets if name.startswith('LONG') and self.has('ordered')]
        blind = 'B U Y ' if self.has('blind') else f'B A 1 2 {last - 1} {last} 2 {last - 1} Y ' if self.has('listed-blind') else ''
        put('.rif 5', '.btp', '0 0 0 0', f'P {blind}{self.grid} {self.grid}', '.rol')
        put(*(f'{number} "L{number}" {letter}' for number, letter in enumerate(self.layers, 1)), '.spc')
        put(*(f'{rule} {self.gap * (2 if rule[-1] == "R" else 1)}' for rule in
              'T-P T-V T-T T-C T-R V-P V-V V-C V-R P-P P-C P-R'.split()))
        put('.osp', *(f'{rule} {self.gap * 3 // 2}' for rule in ('T-P', 'T-V', 'T-T')))
        holes = self.write_outline(put)
        put('.uni', 'METRIC 25.4 "mm" 3' if self.unit == MM else 'IMPERIAL 1000 "thou" 1')
        if ordered:
            put('.cla', '"CHAIN" -1 SPO "1"')
        if self.has('classes'):
            put(*(f'.scl\n"QUIET" "LOUD" {layer} {self.gap * 2}' for layer in range(1, last + 1)))
        for name in self.nets:
            self.write_net(put, name, name in ordered)
        self.write_areas(put, holes)
        self.write_library(put)
        self.write_parts(put, ordered)
        for net, part, pin, chip, fixed in self.routes:
            a, b = part.pin(pin), chip.pin(0)
            put('.rou', f'"{net}"', f'{last if part.side else 1} {self.track} {fixed} '
                f'{a.real:.0f} {a.imag:.0f} {b.real:.0f} {b.imag:.0f}')
        put('.eof')

    def write_outline(self, put):
        half, holes = self.half, []
        if self.has('round'):
            outline = circle(0, 2 * half.real)
        elif self.has('notch'):
            x, y = half.real, half.imag
            outline = edges([complex(-x, -y), complex(x, -y), complex(x, y), complex(4 * MM, y), complex(4 * MM, y - 2 * MM),
                             complex(-4 * MM, y - 2 * MM), complex(-4 * MM, y), complex(-x, y)])
        else:
            outline = box(-half, half, 3 * MM, QUARTER if self.has('arcs') else 0)
            holes = [complex(x * (half.real - 4 * MM), -half.imag + 4 * MM) for x in (-1, 1)]
            holes = [hole for hole in holes if all(abs(part.pin(pin) - hole) > 4 * MM for part in self.placed
                                                   for pin in range(len(part.pins)))]
        put('.boa', shape(outline), *(['C'] if holes else []), *(shape(circle(hole, 3 * MM)) for hole in holes))
        return holes

    def write_net(self, put, name, ordered):
        power = name in ('GND', 'VCC', 'VDD')
        width = f'{self.track}'
        if self.has('widths') and not power and len(self.layers) > 2:  # thinner on a layer inside
            width += f' {len(self.layers) // 2} {self.track * 3 // 4}'
        if power:
            width += f' U {self.power}'
        line = f'"{name}" U {"P" if power else "S"} {width} V "VIA"'
        if self.has('blind') or self.has('listed-blind'):
            line += f' VE 1 2 "SMALL VIA" {len(self.layers) - 1} {len(self.layers)} "SMALL VIA"'
        if ordered:
            line += ' C "CHAIN"'
        if self.has('classes') and not power:
            line += ' S "LOUD"' if name.endswith('7') else ' S "QUIET"' if name.endswith('3') else ''
        put('.net', line + (' D' if ordered else ''))

    def write_areas(self, put, holes):
        last, edge = len(self.layers), self.half - (0.5 + 0.5j) * MM
        for hole in holes:
            put('.trn', f'1 {last}', shape(circle(hole, 5 * MM)), '.vin', f'1 {last}', shape(circle(hole, 5 * MM)))
        if self.has('areas'):  # none of them over a pin
            for kind, layers in ('.trn', '1 1'), ('.vin', f'1 {last}'), ('.trn', f'{last} {last}'):
                for _ in range(200):
                    at = complex(self.random.uniform(-1, 1) * self.half.real, self.random.uniform(-1, 1) * self.half.imag) * 0.7
                    if all(abs(part.pin(pin) - at) > 4 * MM for part in self.placed for pin in range(len(part.pins))):
                        put(kind, layers, shape(box(at - (2 + 2j) * MM, at + (2 + 2j) * MM, 1 * MM)))
                        break
        if self.has('copper'):
            part = next((part for part in self.placed if part.kind == 'tab' and not part.angle % 90 and 2 in part.nets), None)
            if part:
                put('.cop', f'"{part.nets[2]}"', '1', shape(box(part.pin(2) - (2.5 + 2.5j) * MM, part.pin(2) + (2.5 + 2.5j) * MM)))
        planes = [number for number, letter in enumerate(self.layers, 1) if letter == 'P']
        for count, layer in enumerate(planes):
            if count % 2 == 0:
                put('.pop', '"GND"', layer, shape(box(-edge, edge)))
            elif self.has('split'):
                middle = complex(0.25 * MM, edge.imag)
                put('.pop', '"VCC"', layer, shape(box(-edge, complex(-middle.real, edge.imag))))
                put('.pop', '"VDD"', layer, shape(box(complex(middle.real, -edge.imag), edge)))
            else:
                put('.pop', '"VCC"', layer, shape(box(-edge, edge)))

    def write_library(self, put):
        last = len(self.layers)
        small = self.via * 3 // 5
        stacks = {'VIA': (circle(0, self.via), True), 'SMALL VIA': (circle(0, small), True)}
        for name, (outline, through) in PADS.items():
            stacks[name] = outline, through
            stacks[f'{name} 90'] = [(-y1, x1, -y2, x2, bulge) for x1, y1, x2, y2, bulge in outline], through
        for name, (outline, through) in stacks.items():
            seen = [(-x2, y2, -x1, y1, bulge) for x1, y1, x2, y2, bulge in reversed(outline)]  # through the board
            first, second = (f'1 {last}', f'1 {last}') if through else ('1 1', f'{last} {last}')
            put('.pad', f'"{name}" {self.via // 2 if through else 0}', first, shape(outline), 'S', second, shape(seen))
        kinds = sorted({part.kind for part in self.placed})
        for kind in kinds:
            put('.sym', f'"{kind}" {len(FOOTPRINTS[kind][1])} "A"',
                *(f'{at.real * MM:.0f} {at.imag * MM:.0f}' for at, *_ in FOOTPRINTS[kind][1]))
        for kind in kinds:
            put('.pak', f'"{kind}" "{kind}" {len(FOOTPRINTS[kind][1])} "A"', *(f'"{pad}" 15' for _, pad, _ in FOOTPRINTS[kind][1]))
        put(*(f'.par\n"{kind}" "{kind}" 0' for kind in kinds))

    def write_parts(self, put, ordered):
        for part in self.placed:
            put('.com', f'"{part.name}" "{part.kind}" "A" {part.at.real:.0f} {part.at.imag:.0f} {part.angle:g} {part.side}'
                + (' PIN 1 PAD "square"' if part.kind.startswith('header') else ''))
        for name, pins in self.nets.items():
            put('.con', f'"{name}"', *(f'"{part.name}" {pin + 1}' + (f' O "{order}"' if name in ordered else '')
                                       for order, (part, pin) in enumerate(pins, 1)))


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument('kind', choices=KINDS)
    parser.add_argument('out')
    parser.add_argument('--seed', type=int, default=1)
    parser.add_argument('--blocks', type=int, help='how many integrated circuits (each kind has a number of its own)')
    given = parser.parse_args()
    with open(given.out, 'w', encoding='latin-1') as out:
        Board(given.kind, given.seed, given.blocks).write(out)


if __name__ == '__main__':
    main()
