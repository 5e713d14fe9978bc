"""Outlines, pads and packages for designs that make_board.py makes. Places are complex numbers."""
import cmath
import math

MM, MIL = 100_000, 2_540  # in units of 10 nm
CIRCLE, HALF, QUARTER = 32766, 16383, 8191  # bulges of arcs


# ---- outlines: edges (x1, y1, x2, y2, bulge), anticlockwise

def edges(points, bulges=()):
    ends = points[1:] + points[:1]
    return [(a.real, a.imag, b.real, b.imag, bulge)
            for a, b, bulge in zip(points, ends, list(bulges) or [0] * len(points))]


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


def plain(width, height):
    half = complex(width, height) * MM / 2
    return box(-half, half)


def oval(width, height):
    straight, radius = (width - height) * MM / 2, height * MM / 2
    corners = [complex(x * straight, y * radius) for x, y in ((-1, -1), (1, -1), (1, 1), (-1, 1))]
    return edges(corners, [0, HALF, 0, HALF])


def turned(outline):
    return [(-y1, x1, -y2, x2, bulge) for x1, y1, x2, y2, bulge in outline]


def seen_through_board(outline):
    return [(-x2, y2, -x1, y1, bulge) for x1, y1, x2, y2, bulge in reversed(outline)]


# ---- pads: outline, and whether they run through the board

TAB = (-3, -2.5), (3, -2.5), (3, 1), (1.5, 1), (1.5, 2.5), (-1.5, 2.5), (-1.5, 1), (-3, 1)
PADS = {
    'chip': (plain(0.8, 0.9), False),
    'lead': (plain(1.5, 0.6), False),
    'fine': (oval(1.2, 0.28), False),
    'ball': (circle(0, 0.35 * MM), False),
    'bare': (plain(4, 4), False),
    'tab': (edges([complex(x, y) * MM for x, y in TAB]), False),
    'hole': (circle(0, 1.6 * MM), True),
    'square': (plain(1.6, 1.6), True),
    'long hole': (oval(2.2, 1.4), True),
    'eight': (box(-(1 + 1j) * MM, (1 + 1j) * MM, 0.6 * MM), True),
}
PADS |= {f'{name} 90': (turned(outline), through) for name, (outline, through) in PADS.items()}


# ---- packages: size and pins (place, pad, way out) in mm. Pins without a way out stand among others.

def two_rows(count, pitch, distance, pad, size):
    half = count // 2
    lines = [(i - (half - 1) / 2) * pitch for i in range(half)]
    left = [(complex(-distance / 2, -y), pad, -1) for y in lines]
    return size, left + [(complex(distance / 2, y), pad, 1) for y in lines]


def four_rows(count, pitch, bare=False):
    side = count // 4
    reach = (side + 1) * pitch / 2 + 1.2
    pins = []
    for turn, pad in (1, 'fine'), (1j, 'fine 90'), (-1, 'fine'), (-1j, 'fine 90'):
        pins += [(turn * complex(-reach, ((side - 1) / 2 - i) * pitch), pad, -turn) for i in range(side)]
    return complex(1, 1) * (2 * reach + 1.4), pins + [(0j, 'bare', 0)] * bare


def ball_grid(side, pitch):
    lines = [(i - (side - 1) / 2) * pitch for i in range(side)]
    return complex(1, 1) * (side * pitch + 1), [(complex(x, y), 'ball', 0) for y in lines for x in lines]


def header(count):
    lines = [(i - count / 4 + 0.5) * 2.54 for i in range(count // 2)]
    return complex(5.4, count * 1.27), [(complex(x, y), 'hole', 1) for y in lines for x in (-1.27, 1.27)]


PACKAGES = {
    'chip': (2.9 + 1.3j, [(-0.8 + 0j, 'chip', -1), (0.8 + 0j, 'chip', 1)]),
    'tab': (9 + 9j, [(-2.3 - 3.6j, 'lead 90', -1j), (2.3 - 3.6j, 'lead 90', -1j), (1.5j, 'tab', 1j)]),
    'so8': two_rows(8, 1.27, 5.4, 'lead', 7.4 + 5.4j),
    'so16': two_rows(16, 1.27, 5.4, 'lead', 7.4 + 10.4j),
    'dip8': two_rows(8, 2.54, 7.62, 'long hole', 10.4 + 10.4j),
    'dip14': two_rows(14, 2.54, 7.62, 'long hole', 10.4 + 18j),
    'quad32': four_rows(32, 0.8, bare=True),
    'quad64': four_rows(64, 0.5),
    'quad100': four_rows(100, 0.5),
    'balls64': ball_grid(8, 0.8),
    'balls100': ball_grid(10, 1.0),
    'screws': (6 + 17j, [(complex(0, y), 'eight', 1) for y in (-5, 0, 5)]),
    'header10': header(10),
    'header40': header(40),
}


class Part:
    """A placed part."""

    def __init__(self, name, kind, at, angle, side):
        self.name, self.kind, self.angle, self.side = name, kind, angle % 360, side
        self.at = complex(round(at.real), round(at.imag))
        self.size, self.pins = PACKAGES[kind]
        self.nets = {}  # of the pins that have one
        self.through = PADS[self.pins[0][1]][1]

    def turned(self, offset):
        offset *= cmath.rect(1, math.radians(self.angle))
        return -offset.conjugate() if self.side else offset

    def pin(self, number):
        return self.at + self.turned(self.pins[number][0] * MM)

    def way_out(self, number):
        return self.turned(self.pins[number][2])

    def free_pins(self):
        return [number for number in range(len(self.pins)) if number not in self.nets]

    def is_near(self, point, distance):
        return any(abs(self.pin(number) - point) <= distance for number in range(len(self.pins)))

    def corners(self):
        return [self.at + self.turned(complex(x * self.size.real, y * self.size.imag) * MM / 2)
                for x, y in ((-1, -1), (1, -1), (1, 1), (-1, 1))]

    def overlaps(self, other, room):
        """Whether two turned rectangles with `room` between them meet: no side of either parts them."""
        if self.side != other.side and not self.through and not other.through:
            return False
        if abs(self.at - other.at) > (abs(self.size) + abs(other.size)) / 2 * MM + room:
            return False
        for part in self, other:
            for axis in part.turned(1), part.turned(1j):
                first, second = ([(corner * axis.conjugate()).real for corner in own.corners()]
                                 for own in (self, other))
                if max(first) + room <= min(second) or max(second) + room <= min(first):
                    return False
        return True
